"""Requests of clients, also of altered ones, and lines that break."""
import asyncio
import contextlib
import itertools
import math
import os
import re
import unittest.mock

from players import Realm     # it finds the realm, too
import wire
from authentication import AuthenticationConnection
from connection import Refused
from game import GameConnection
from shared import DATA
from words import ServerResult
from world import CREATION, Account, Character, Ticket


@unittest.mock.patch.object(GameConnection, "has_hung_up", False)
class Requests(unittest.TestCase):
    def test_a_dead_line_is_no_fault(self):
        """Whatever the system calls it; but a file that is missing, say, is one."""
        for reason, is_fault in (TimeoutError(110, "Timed out"), False), (OSError(113, "No route"), False), (FileNotFoundError(2, "No file"), True):
            connection = AuthenticationConnection(None, None, unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)}))
            connection.talk, connection.end, connection.log = unittest.mock.AsyncMock(side_effect=reason), unittest.mock.Mock(), lambda text: None
            with self.subTest(reason), self.assertRaises(OSError) if is_fault else contextlib.nullcontext():
                asyncio.run(connection.serve())
            connection.end.assert_called_once()

    def test_a_fault_of_the_realm_costs_one_request(self):
        client = GameConnection(None, None, None)
        client.ticket = Ticket(Account(), Character("Ada"), CREATION)
        client.answer_other, broken = unittest.mock.Mock(), unittest.mock.AsyncMock(side_effect=AttributeError)
        with unittest.mock.patch("log.tell_fault") as told:
            asyncio.run(client.answer(broken, "TextLanguageSet", (3,)))
        told.assert_called_once()
        client.answer_other.assert_called_once()

    def test_whoever_still_loads_the_map_keeps_no_command_from_others(self):
        """realm/say tells it to all who play, one after the other."""
        client = GameConnection(None, None, None)
        client.ticket = Ticket(Account(), Character("Ada"), CREATION)
        self.assertEqual(client.obey("scene"), "scene: Ada still loads the map")

    def test_what_is_no_place_leads_nobody_there(self):
        """An altered client may send it."""
        _, fields = wire.Messages("game").from_client["Walk"]
        for value in math.nan, math.inf, 1e30:
            stream = iter(wire.pack(fields, [(1.0, 2.0, 0), (value, 5.0), 1]))

            async def take(size):
                return bytes(itertools.islice(stream, size))

            client = GameConnection(None, None, None)
            with self.assertRaises((wire.BadMessage, Refused)):
                asyncio.run(client.walk_from(*asyncio.run(wire.read(fields, take))))

    def test_whoever_plays_makes_no_character(self):
        """Nor becomes one where they stand."""
        client = GameConnection(Realm(), None, None)
        client.ticket = ticket = Ticket(Account(), Character("Ada"), client.realm.world.maps[1])
        client.profession, client.send = 1, unittest.mock.Mock()
        with self.assertRaises(Refused):
            asyncio.run(client.create_character("New Hero's Friend", bytes(8)))
        self.assertEqual((client.ticket, ticket.account.characters), (ticket, []))

    def test_new_characters_go_to_their_map_and_nobody_before_them(self):
        client = GameConnection(Realm(), None, None)
        client.ticket, client.profession, client.chapter = Ticket(Account(), Character(""), CREATION), 1, 1
        client.send, client.send_away = unittest.mock.Mock(), unittest.mock.Mock()
        client.log = print
        home = client.realm.world.find_home(client.chapter)

        def travel():
            asyncio.run(client.answer(type(client).travel_to, "TravelToMap", (home.id, 0, 0, 0, 0)))

        travel()
        client.send_away.assert_not_called()
        asyncio.run(client.create_character("Anna Lee", bytes(8)))
        travel()
        ticket, = client.send_away.call_args.args
        self.assertEqual((ticket.character.name, ticket.map), ("Anna Lee", home))

    def test_an_account_has_so_many_characters(self):
        client = GameConnection(Realm(), None, None)
        client.ticket, client.profession, client.send, client.log = Ticket(Account(slots=0), Character(""), CREATION), 1, unittest.mock.Mock(), print
        for name in "Anna Lee", "Berta Lee", "Carla Lee":
            asyncio.run(client.create_character(name, bytes(8)))
        self.assertEqual([character.name for character in client.ticket.account.characters], ["Anna Lee", "Berta Lee"])
        client.send.assert_called_with("CreationRefused", ServerResult.NO_ROOM_FOR_CHARACTER)

    def test_only_the_realms_own_machine_commands_it(self):
        """Which has several addresses, and connects from another one than the servers'."""
        for client, is_obeyed in ("127.0.0.1", True), ("127.0.0.9", True), ("192.0.2.6", False):
            connection = GameConnection(None, None, unittest.mock.Mock(**{"get_extra_info.return_value": (client, 1)}))
            connection.obey, connection.tell, connection.say, connection.log = (unittest.mock.Mock(return_value="") for _ in range(4))
            connection.ticket = Ticket(Account(), Character("Ada"), CREATION)
            with unittest.mock.patch("connection.find_owner", return_value=os.getuid()):
                asyncio.run(connection.chat("!realm gold 500", 0))
            self.assertEqual((connection.obey.called, connection.say.called), (is_obeyed, not is_obeyed))

    def test_whoever_makes_a_character_changes_the_language(self):
        client = GameConnection(Realm(), None, None)
        client.ticket = Ticket(Account(), Character(""), CREATION)
        asyncio.run(client.change_language(3))

    def test_each_map_begins_in_the_language_that_its_player_reads(self):
        client = GameConnection(Realm(), None, None)
        client.realm.library, client.place = unittest.mock.Mock(ids=set(), state=1), unittest.mock.Mock(definitions=[], things=[])
        client.send, client.ticket = unittest.mock.Mock(), Ticket(Account(), Character("Ada"), client.realm.world.maps[1])
        asyncio.run(client.languages(3, 0))
        self.assertEqual(client.read("Mira comes along with whoever invites her"), "Mira kommt mit, wenn man sie einl\u00E4dt")

    def test_a_message_is_filled_by_names(self):
        self.assertEqual(wire.fill("ScoreSet", index=1, text2="b"), ("ScoreSet", 1, 0, 0, "", 0, "b", 0, 0, 0))
        *_, teams = wire.fill("MatchEntry", teams=[{"name": "Ana", "a": range(7)}])
        self.assertEqual(teams, [[*range(7), 0, 0, "Ana"]])
        with self.assertRaises(AssertionError):
            wire.fill("ScoreSet", place=1)

    def test_whoever_types_too_little_is_told_what_is_missing(self):
        _, fields = wire.Messages("game").from_server["Hint"]
        self.assertEqual(wire.parse(fields, ["5", "Look", "30", "0", "0"]), (5, "Look", 30, 0, 0))
        with self.assertRaisesRegex(ValueError, "^seconds is missing"):
            wire.parse(fields, ["5", "Look"])

    def test_whatever_clients_send_is_answered_or_needs_no_answer(self):
        lines = re.findall(r"^out +\d+ (\w+)(.*)", (DATA / "messages/game.txt").read_text(), re.MULTILINE)
        explained = {name for name, line in lines if "unanswered: " in line}
        self.assertGreater(len(lines), 100)
        self.assertEqual({name for name, _ in lines} - GameConnection.functions.keys(), explained)


if __name__ == "__main__":
    unittest.main()
