"""What all have in common who play, through a client or led by the realm."""

import asyncio
import contextlib
import math
import time
import types

from connection import carry_out, expect
from life import Player
from motion import distance
from place import OWN_SIDE, Agent
from words import AgentEventKind as Event, AgentType, SpawnKind

SPEED = 288.0               # units a second
USUAL_MORALE = 100
GREETING = 1                # a hint
LAG, LOOKS = 40.0, 0.25     # units that others get ahead before one follows them, and how often one looks, in seconds
RESTS = 10                  # seconds on a map, in which one can leave a party that travels on
CLOCK_LOOKS = 30            # seconds between two looks at the clock, at most


async def wait_by_clock(seconds):
    """Or less: the computer may sleep meanwhile, or its clock be set, so whoever waits looks again."""
    await asyncio.sleep(min(seconds + 1, CLOCK_LOOKS))


@types.coroutine
def resume(deed, awaited):
    yield awaited
    yield from deed


async def go_on(deed, awaited):
    """With what has begun, and waits."""
    await resume(deed, awaited)


class Person:
    realm = ticket = None
    place = agent = life = party = None
    heroes = pets = minions = ()
    served_party = None     # in which the client lists the minions
    number = 0              # on this map
    shown = b''             # by a client, to come in
    deed = None             # what one is about to do
    declined = frozenset()  # those that one didn't want, on this map
    morale = USUAL_MORALE   # on missions
    is_on_mission = False
    is_being_greeted = False    # a hint tells how to walk, and who has a task
    is_talking = False      # with somebody whom the realm plays
    only_follows = False    # leads a party only when nobody else can
    has_left = False        # for another map, or the game
    arrived_at = math.inf   # on this map, by time.monotonic()
    beaten = felled = 0     # enemies there: by the party, and by oneself

    @property
    def name(self):
        return self.ticket.character.name

    @property
    def captured(self):
        """Skills of which one may learn one."""
        return self.ticket.character.captured

    @captured.setter
    def captured(self, skills):
        self.ticket.character.captured = skills

    @property
    def has_rested(self):
        return time.monotonic() >= self.arrived_at + RESTS

    def end_greeting(self):
        """Clients show one notice at a time: whatever else there is to tell would wait for its end."""
        if self.is_being_greeted:
            self.is_being_greeted = False
            self.send('HintRemove', GREETING)

    def gain(self, points):
        """Experience. Those whom the realm plays have enough of it."""

    def win(self):
        """One has beaten somebody, or a hero or pet has."""

    def join_mission(self, ends):
        """That of others of the party, which ends then."""

    def has_won(self, ends):
        """That mission."""
        return False

    def catch_up(self, ends):
        """With the others on that mission."""

    def count_foe(self):
        """The party has beaten one."""

    def end_match(self, has_won):
        """In which one has taken part."""

    def show_victories(self):
        """A guild has another one in the tournament."""

    def fall(self, seconds):
        """One lies there for so long, unless somebody helps."""

    def rise(self):
        """One stands again."""

    def needs(self, drops):
        """That kind of things, for a quest."""
        return False

    def meet_heroes(self, quest):
        """Those who come along from now on, as it is done."""

    def show_signs(self):
        """Over those who have something to say."""

    def introduce_party(self, arrives=True):
        """A new one, to all who see the same match. They also hear who arrives."""

    def show_lessons(self):
        """Once more: the trainer before the player teaches others now, or any at all."""

    def lose_sight(self, agent):
        """Of one who goes, and whom the player may have watched."""

    def look_for_company(self):
        """One is alone in the party."""

    def probe(self, then):
        """Does something as soon as one has heard all that was said so far."""
        then()

    def offer_skills(self, fallen):
        """Those of somebody whom one has beaten."""

    def make_agent(self, at, side=OWN_SIDE):
        self.agent = Agent(self.place, AgentType.CHARACTER, SpawnKind.PLAYER | self.number, self.place.find_room(at), self.name, side, SPEED)
        self.agent.connection, self.agent.inventory = self, self.ticket.character.inventory
        self.agent.most_health = self.agent.full_health

    def grow(self, agent=None):
        """Or shrink: health and energy follow one's level and morale, or what a hero wears. Points are gained and lost, as clients
        reckon."""
        agent = agent or self.agent
        former, morale = agent.most_health, agent.connection.morale if agent.connection else USUAL_MORALE
        agent.most_health = round(agent.full_health * morale / USUAL_MORALE)
        if not agent.is_dead:
            points = min(agent.health * former + agent.most_health - former, agent.most_health)
            agent.health = max(points, 1) / agent.most_health
        self.place.tell(('AgentEvent', Event.MOST_HEALTH, agent.id, agent.most_health))
        self.show_energy(agent)

    def appear(self, life=Player):
        self.life = life(self.place, self.place.add(self.agent))
        self.place.lives.append(self.life)

    async def go_to(self, other, before=0.0):
        """Or so far before it. False when one doesn't get there."""
        if not other or not self.life or self.agent.is_dead:
            return False
        self.life.give_up()
        at, there = self.agent.at, other.at
        part = min(before / max(distance(at, there), 1), 1)
        goal = self.place.step(other.spot, [part * (a - b) for a, b in zip(at, there)]) or other.spot
        self.place.walk(self.agent, goal)
        while self.agent.is_walking:
            await asyncio.sleep(0.05)
        return distance(self.agent.at, goal) < 1 and self.find(other.id) is other      # and nobody else who has its number now

    async def go_along_with(self, other):
        """Beside somebody, wherever they go, until one does something else."""
        self.life.give_up()
        while other and other.id in self.place.agents and not self.agent.is_dead and not self.life.victim:
            if distance(self.agent.end, other.at) > self.agent.arm(other) + LAG:
                self.place.approach(self.agent, other, fights=False)
            await asyncio.sleep(LOOKS)

    def end_key_walk(self):
        """The client leaves it to whatever the player does next, and would run on, or stand there, when nothing comes of that. To a
        place that was clicked on one goes on."""
        if self.life and self.agent.heading:
            self.place.stop(self.agent)
        elif self.life:
            self.place.go_on(self.agent)

    def start(self, deed):
        """One at a time; messages go on meanwhile. It begins at once: to look for a way takes long, and counts as what was asked for."""
        if self.deed:
            self.deed.cancel()
        deed = carry_out(self, deed)
        with contextlib.suppress(StopIteration):
            self.deed = asyncio.create_task(go_on(deed, deed.send(None)))
            self.deed.add_done_callback(lambda _: deed.close())     # it hears of no end but this one while it waits for the first time

    def show_energy(self, agent):
        self.send('AgentEvent', Event.MOST_ENERGY, agent.id, agent.most_energy)
        self.send_together(agent.describe_energy())

    def find(self, agent):
        """Somebody or something that is still there, or None."""
        return self.place.agents.get(agent)

    def find_neighbour(self, who):
        """Another player on the same map, by name or agent."""
        who = who if isinstance(who, int) else who.lower()
        others = (person for person in self.place.people
                  if person is not self and who in (person.agent.id, person.name.lower()))
        return expect(next(others, None), f'{who} is no other player here')
