"""The realm's side of LateRealm in ChCliWalkTest.cpp: a hero on an open plane, and a foe and a thing that only stand there. Each
line that comes in says when something arrives, and what the hero asks for. What the realm has told until then of how the hero moves
goes out, up to a line with a point. A line with an exclamation mark says what it refuses."""
import ast
import asyncio
import sys
import time

from stage import Told      # it finds the realm, too
from connection import carry_out
from game import ARM, GameConnection
from place import FOE, Agent, Place
from words import AgentType
from world import Account, Character, Map, Ticket

START, FOES_PLACE = (5000.0, 5000.0), (5700.0, 5100.0)
SPELL, BLOW = 907, 150
TOLD = {'ClockStep', 'AgentStateFlags', 'AgentStateFlagsLater', 'AgentMove', 'AgentFollow', 'AgentPace', 'AgentFacing'}


class Hero(Told, GameConnection):
    party = guild = None

    def __init__(self, place):
        Told.__init__(self)
        self.place, self.number = place, next(place.numbers)
        self.ticket = Ticket(Account(), Character('Hero'), place.map)
        self.ticket.character.bar[:2] = (SPELL, 0), (BLOW, 0)
        self.make_agent(START)
        self.agent.inventory = None         # hands fit any blow
        place.look(self)
        self.appear()

    def log(self, text):
        print("!", text)

    def tell_why_not(self, text, *parameters):
        self.log(f"text {text}")

    def has_business_with(self, other):
        return True

    def fall(self, seconds):
        """Nobody counts them."""

    def speak_to(self, other):
        """It is enough to be there."""

    async def go_and_take(self, other):
        await self.go_to(other)

    async def go_and_open(self, other, key=None):
        await self.go_to(other, ARM)

    async def meet(self, agent, spot):
        """Somebody is elsewhere now, and the hero is fresh."""
        self.agent.energy, self.agent.energy_at = 1.0, self.place.clock
        self.agent.resting.clear()
        self.place.put(self.place.agents[agent], spot)

    async def be_thrown(self, seconds):
        self.agent.lies_until = self.place.clock + seconds * 1000
        self.place.stop(self.agent)
        self.place.tell(*self.place.show_state(self.agent))

    async def die(self):
        self.agent.spared_until = 0
        self.place.hurt(self.agent, self.agent, float('inf'))


def flatten(fields):
    return [part for field in fields for part in (field if isinstance(field, tuple) else [field])]


async def arrive():
    place = Place(Map(1, 410000))
    hero = Hero(place)
    place.add(Agent(place, AgentType.CHARACTER, place.define(420100), FOES_PLACE, 'Foe', FOE, most_health=100_000_000))
    place.add(Agent(place, AgentType.CHARACTER, place.define(420100), FOES_PLACE, 'Thing'))
    hero.told.clear()
    return hero


now = 0
time.monotonic = lambda: now / 1000
loop = asyncio.new_event_loop()
hero = loop.run_until_complete(arrive())
for line in sys.stdin:
    now, request, fields = ast.literal_eval(line)
    for _ in range(3):          # whoever waits until now goes on
        loop.call_soon(loop.stop)
        loop.run_forever()
    if request:
        loop.run_until_complete(carry_out(hero, getattr(hero, request)(*fields)))
    for name, *values in hero.told:
        if name in TOLD:
            print(name, *flatten(values))
    hero.told.clear()
    print('.', flush=True)
