"""Several players in the realm: what one does reaches the others, and nothing that they own comes or goes."""
import asyncio
import sys
import unittest
from pathlib import Path

PROJECT = Path(__file__).parents[2]
sys.path.append(str(PROJECT / "realm"))
import wire
from connection import Refused
from game_items import Items
from game_talk import Talk
from inventory import KINDS, STACK, Item
from place import Place
from world import Character, Map, Ticket, World


class Realm:
    def __init__(self):
        self.world = World(PROJECT / "realm/world.toml")


class Client(Items, Talk):
    """Writes down what it is told, after it was packed."""
    messages = wire.Messages("game")

    def __init__(self, realm, place, name):
        self.realm, self.place, self.told = realm, place, []
        self.ticket = Ticket(None, Character(name), place.map)
        self.number = next(place.numbers)
        self.make_agent((0.0, 0.0))
        place.look(self)
        self.appear()
        self.inventory.player = self

    def log(self, text):
        self.told.append(("log", text))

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

    def own(self, kind, count=1):
        item = Item(KINDS[kind], count)
        self.inventory.receive(item)
        return item


class Players(unittest.IsolatedAsyncioTestCase):
    async def asyncSetUp(self):
        self.realm, self.place = Realm(), Place(Map(1, 410000))
        self.hero, self.friend = (Client(self.realm, self.place, name) for name in ("Hero", "Old Friend"))
        self.addCleanup(self.place.task.cancel)

    async def test_arrive_side_by_side(self):
        self.assertNotEqual(self.hero.agent.at, self.friend.agent.at)

    async def test_are_heard_on_the_map_and_number_their_lines(self):
        await self.hero.chat("!Good day", 0)
        self.assertEqual(self.friend.take("ChatPlayerLine"), [(self.hero.number, 3)])
        for _ in range(16):
            await self.hero.chat('"Old Friend,Psst', 0)
        self.assertEqual(self.hero.take("ChatForward"), [(number % 16,) for number in range(1, 17)])

    async def test_what_one_drops_another_takes(self):
        blade = self.hero.own("blade")
        await self.hero.drop_item(blade.id, 1)
        lying = next(agent for agent in self.place.agents.values() if agent.item is blade)
        self.friend.agent.motion.place = self.hero.agent.at
        await self.friend.go_and_take(lying)
        self.assertEqual((self.hero.inventory.items, self.friend.inventory.items), ([], [blade]))
        self.assertEqual(len(self.friend.take("ItemPlace")), 1)

    async def test_what_does_not_fit_changes_nothing(self):
        mine, pelts = self.hero.inventory, self.hero.own("pelt", STACK)
        for _ in range(19):
            self.hero.own("blade")
        for request in (lambda: mine.receive(Item(KINDS["blade"])), lambda: mine.add_gold(-1),
                        lambda: mine.split_gold(5, 5), lambda: mine.move(pelts, *mine.find_place(2, 1), 3),
                        lambda: mine.find_place(2, 20), lambda: mine.find(0), lambda: mine.equip(pelts)):
            with self.assertRaises(Refused):
                request()
        self.assertEqual((len(mine.items), pelts.quantity, mine.gold), (20, STACK, 0))


if __name__ == "__main__":
    unittest.main()
