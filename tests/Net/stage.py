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
