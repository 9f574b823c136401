"""What tests of the realm begin with: somebody who is told things, and a place whose time stands still until it is moved."""
import random
import sys
import time
import unittest
from pathlib import Path
from unittest import mock

PROJECT = Path(__file__).parents[2]
sys.path.append(str(PROJECT / "realm"))
import wire
from place import Place
from world import Map


class Told:
    """Writes down what it is told, after it was packed."""
    messages = wire.Messages("game")

    def __init__(self):
        self.told = []

    def send(self, *message):
        self.messages.pack(*message)
        self.told.append(message)

    def send_together(self, messages):
        for message in messages:
            self.send(*message)

    def take(self, name):
        found = [message[1:] for message in self.told if message[0] == name]
        self.told = [message for message in self.told if message[0] != name]
        return found


class KnowsParty:
    """Follows what it is told of parties, as clients do, and refuses what it doesn't know."""
    own_party, leads = None, False

    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.parties, self.sent, self.received = {}, set(), set()

    def hear_of_party(self, message, party=None, *fields):
        if message == "PartyBegin":
            self.parties[party] = []
        elif message == "PartyPlayerAdd":
            self.parties[party].append(fields[0])
        elif message == "PartyPlayerRemove" and party in self.parties:      # else it is one of a match, and over
            self.parties[party].remove(fields[0])
        elif message == "PartyOwn":
            self.own_party, self.leads = party, bool(fields[0])
        elif message == "PartyLeader":
            self.leads = bool(party)
        elif message in ("PartyInvitationSent", "PartyInvitationReceived"):
            assert party in self.parties and party not in self.sent | self.received
            (self.sent if message.endswith("Sent") else self.received).add(party)
        elif message in ("PartyInvitationSentEnd", "PartyInvitationSentAccepted"):
            self.sent.remove(party)
        elif message in ("PartyInvitationReceivedEnd", "PartyInvitationAccepted"):
            self.received.remove(party)

    def check_party(self):
        seen = [self.own_party, self.parties.get(self.own_party), self.leads]
        there = [self.party.id, [player.number for player in self.party.players], self.party.leader is self]
        if self.leads:
            seen += self.sent, self.received
            there += ({other.id for other in others} for others in (self.party.sent, self.party.received))
        assert seen == there, f"{self.name} sees another party than there is: {seen}, not {there}"


class PlaceTest(unittest.TestCase):
    def setUp(self):
        random.seed(1)
        self.now = 100.0
        for patch in (mock.patch.object(time, "monotonic", lambda: self.now),
                      mock.patch("asyncio.create_task", lambda task: task.close() or True)):
            patch.start()
            self.addCleanup(patch.stop)
        self.place = Place(Map(1, 410000))

    def live(self, seconds):
        for _ in range(round(seconds * 10)):
            self.now += 0.1
            self.place.tick()
            for life in list(self.place.lives):
                life.live()
