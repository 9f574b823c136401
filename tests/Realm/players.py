"""Players on one map, as tests of what they do together begin with them."""
import asyncio
import unittest.mock
from importlib.machinery import SourceFileLoader
from importlib.util import module_from_spec, spec_from_loader

from stage import PROJECT, KnowsParty, Told     # it finds the realm, too
import coded
from deeds import SPELLS, find_skill
from game import GameConnection
from game_calls import Calls
from game_creation import Creation
from game_equipment import Equipment
from game_guild import Guilds
from game_hero_gear import HeroGear
from game_match import Matches
from game_mission import Missions
from game_trade import Merchants, Trades
from inventory import KINDS, Item
from place import FOE, Agent, Place
from shared import TEXTS
from words import AgentType, SkillTarget
from world import CREATION, Account, Character, Map, Ticket, World


class Realm:
    def __init__(self):
        self.world = World(PROJECT / "realm/world.toml")


class Client(KnowsParty, Told, Equipment, HeroGear, Calls, Matches, Trades, Merchants, Guilds, Missions):
    send_away = GameConnection.send_away

    def __init__(self, realm, place, name, party=0, leads=False, leader=""):
        super().__init__()
        self.realm, self.place, self.has_left = realm, place, False
        self.ticket = Ticket(Account(), Character(name), place.map, party, leads, leader=leader)
        self.heroes, self.pets, self.hired, self.timers = [], [], [], []
        self.number = next(place.numbers)
        self.make_agent((0.0, 0.0))
        place.look(self)
        self.appear()
        realm.world.players.append(self)
        self.inventory.player = self
        self.begin_party()

    def log(self, text):
        self.told.append(("log", text))

    async def leave(self):
        self.leave_party()
        self.place.leave(self)

    def send(self, *message):
        super().send(*message)
        self.hear_of_party(*message)

    def own(self, kind, count=1):
        item = Item(KINDS[kind], count)
        self.inventory.receive(item)
        return item


class NewCharacter(Told, Creation):
    def __init__(self, realm):
        super().__init__()
        self.realm, self.ticket = realm, Ticket(Account(), Character(""), CREATION)
        self.log, self.has_hung_up = print, False


def load_run():
    loader = SourceFileLoader("run", str(PROJECT / "realm/run"))
    run = module_from_spec(spec_from_loader("run", loader))
    loader.exec_module(run)
    return run


def read(text):
    """What a coded string says in English."""
    signs = list(text)

    def take_number():
        value, goes_on = 0, True
        while goes_on:
            sign = ord(signs.pop(0))
            value, goes_on = value * coded.VALUES + (sign & ~coded.MORE) - coded.FIRST_VALUE, sign & coded.MORE
        return value

    def take_text():
        words = TEXTS[take_number()]
        while signs and signs[0] != coded.END:
            kind = ord(signs.pop(0))
            if kind < coded.PLAIN:
                words = words.replace(f"%num{kind - coded.NUMBER + 1}%", str(take_number()))
                continue
            is_plain = kind < coded.CODED
            value = "".join(iter(lambda: signs.pop(0), coded.END)) if is_plain else take_text()
            words = words.replace(f"%str{kind - (coded.PLAIN if is_plain else coded.CODED) + 1}%", value)
        if signs:
            signs.pop(0)
        return coded.without_tags(words)

    return take_text()


class PlayersTest(unittest.IsolatedAsyncioTestCase):
    async def asyncSetUp(self):
        asyncio.get_running_loop().slow_callback_duration = 60
        self.enterContext(unittest.mock.patch("week.factor", lambda event: 1))
        self.realm, self.place = Realm(), Place(Map(1, 410000))
        self.hero, self.friend = (Client(self.realm, self.place, name) for name in ("Hero", "Old Friend"))
        self.addCleanup(self.place.task.cancel)

    def bring_wolf(self, at=(90.0, 0.0)):
        return self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100, 1), at, "Wolf", FOE, most_health=100))

    def find_lance(self):
        """A spell against foes, which needs nothing but energy."""
        return next(skill for skill in self.hero.unlocked if (it := find_skill(skill)).target == SkillTarget.ENEMY
                    and it.type in SPELLS and it.seconds and not it.adrenaline and not it.row.weapons)

    async def until(self, is_so):
        async with asyncio.timeout(60):
            while not is_so():
                await asyncio.sleep(0.01)
