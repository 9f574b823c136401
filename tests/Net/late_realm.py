"""The realm's side of LateRealm in ChCliWalkTest.cpp: a hero on an open plane, and a foe who only stands there. Each line that comes
in says when something arrives, and what the hero asks for. What the realm has told until then of how the hero moves goes out, up to
a line with a point."""
import ast
import asyncio
import sys
import time

from stage import Told      # it finds the realm, too
from connection import Refused
from game import GameConnection
from game_fights import Combat
from place import FOE, Agent, Place
from words import AgentType
from world import Account, Character, Map, Ticket

START, FOES_PLACE = (5000.0, 5000.0), (5700.0, 5100.0)
STEP = 100                  # milliseconds
SPELL = 907
TOLD = {'ClockStep', 'AgentMove', 'AgentFollow', 'AgentPace', 'AgentFacing'}


class Hero(Told, Combat):
    party = guild = None
    walk, walk_from, end_walk = GameConnection.walk, GameConnection.walk_from, GameConnection.end_walk

    def __init__(self, place):
        super().__init__()
        self.place, self.number = place, next(place.numbers)
        self.ticket = Ticket(Account(), Character('Hero'), place.map)
        self.ticket.character.bar[0] = SPELL, 0
        self.make_agent(START)
        place.look(self)
        self.appear()

    def tell_why_not(self, text):
        """The test asks for nothing that can't be."""


def flatten(fields):
    return [part for field in fields for part in (field if isinstance(field, tuple) else [field])]


now = 0
time.monotonic = lambda: now / 1000
asyncio.create_task = lambda task: task.close()
place = Place(Map(1, 410000))
hero = Hero(place)
place.add(Agent(place, AgentType.CHARACTER, place.define(420100), FOES_PLACE, 'Foe', FOE, most_health=100_000))
hero.told.clear()
for line in sys.stdin:
    arrives, request, fields = ast.literal_eval(line)
    while now < arrives:
        now = min((now // STEP + 1) * STEP, arrives)
        if now % STEP == 0:
            place.tick()
            for life in place.lives:
                life.live()
    if request:
        try:
            getattr(hero, request)(*fields).send(None)
        except (StopIteration, Refused):
            pass
    for name, *values in hero.told:
        if name in TOLD:
            print(name, *flatten(values))
    hero.told.clear()
    print('.', flush=True)
