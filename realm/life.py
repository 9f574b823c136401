"""How creatures live: each is a small machine that the place's clock drives."""

import math
import random

from inventory import KINDS, Item
from motion import distance
from place import ANIMAL, FOE, OWN_SIDE, PEACEFUL, Agent
from words import AgentType

SIGHT = 600                     # how far bad tempers see players
RESTS = 2000, 8000              # milliseconds
AIMS_ANEW = 250                 # at most so often while it pursues, and only when the victim has moved
MOVED = 50
BLOW, LANDS = 1750, 0.1         # how long one takes, and how much before its half it is told, in seconds
LIES = 20000                    # until somebody dead goes
FALLS = 2500                    # until one sees what is left, since the last blow is told before it lands
AWAY = 40000                    # and then, until another comes
HEALS_WITHIN = 300
HIT = 25                        # adrenaline that each one brings


class Creature:
    """Stands and wanders about; fights whoever strikes it, or, with a bad temper, whoever comes near."""
    away = AWAY
    wound = 0.02                # part of somebody's health that a blow takes: several come at once

    def __init__(self, place, agent, range=400.0, is_hostile=False, home=None, drops=None):
        self.place, self.agent, self.range, self.is_hostile = place, agent, range, is_hostile
        self.home, self.drops = home or agent.at, drops
        self.goes = None                    # when it vanishes, once it is dead
        self.has_fallen = False
        self.until = 0                      # when it does something else
        self.victim, self.aimed = None, (math.inf, math.inf)
        self.has_struck = self.is_fighting = False

    def live(self):
        place, agent = self.place, self.agent
        if agent.is_dead:
            return self.lie()
        self.goes = None
        if not self.victim and self.is_hostile:
            self.victim = place.near(agent.at, SIGHT, self.is_prey)
        if self.victim:
            return self.fight()
        if place.clock < self.until or agent.is_walking:
            return None
        self.until = place.clock + random.randint(*RESTS)
        return self.wander()

    def is_prey(self, other):
        return other.connection and not other.is_dead and self.place.clock >= other.spared_until

    def wander(self):
        if random.random() < 0.3:
            return self.place.turn(self.agent, random.uniform(-math.pi, math.pi), math.pi)
        angle, way = random.uniform(-math.pi, math.pi), self.range * math.sqrt(random.random())
        goal = self.home[0] + way * math.cos(angle), self.home[1] + way * math.sin(angle)
        return self.place.walk(self.agent, goal, factor=0.5)

    def struck(self, attacker):
        self.victim = self.victim or attacker

    def fight(self):
        place, agent, victim = self.place, self.agent, self.victim
        at, there = agent.at, victim.at
        if victim.id not in place.agents or victim.is_dead or not self.pursues_to(there):
            return self.give_up()
        reach = agent.reach(victim)
        if distance(at, there) > reach + 5:
            self.is_fighting = False
            if place.clock >= self.until and (distance(there, self.aimed) > MOVED or not agent.is_walking):
                self.until, self.aimed = place.clock + AIMS_ANEW, there
                place.approach(agent, victim)
            return None
        if not self.is_fighting:
            self.is_fighting, self.has_struck = True, False
            self.until = place.clock + BLOW
            place.stop(agent)
            return place.start_blow(agent, victim)
        if not self.has_struck and place.clock >= self.until - BLOW / 2 - LANDS * 1000:
            self.has_struck = True
            place.strike(agent, victim, agent.blow or self.wound)
            if agent.connection:
                agent.connection.send('AdrenalineGain', agent.id, HIT)
        elif place.clock >= self.until:
            self.until, self.has_struck = place.clock + BLOW, False
            place.start_blow(agent, victim)
        return None

    def pursues_to(self, point):
        return distance(point, self.home) <= 2 * self.range + SIGHT

    def give_up(self):
        if self.is_fighting:
            self.place.stop_fight(self.agent)
        self.victim, self.is_fighting, self.aimed = None, False, (math.inf, math.inf)
        self.until = self.place.clock + RESTS[0]
        self.place.walk(self.agent, self.home)

    def lie(self):
        """Until a healer comes, or else it goes and comes back as somebody new."""
        place = self.place
        if self.goes is None:
            self.victim, self.is_fighting, self.has_fallen, self.goes = None, False, False, place.clock + LIES
            if self.agent.connection:
                self.agent.connection.fall(LIES // 1000)
        if not self.has_fallen and place.clock >= self.goes - LIES + FALLS:
            self.has_fallen = True
            self.leave_things()
        if place.clock >= self.goes + self.away:
            self.return_anew()
        elif place.clock >= self.goes:
            place.remove(self.agent)

    def leave_things(self):
        agent = self.agent
        if self.drops:
            self.place.lay(agent.at, Item(KINDS[self.drops]), agent)
        if agent.skills and agent.winner:
            agent.winner.offer_skills(agent)

    def return_anew(self):
        place, agent = self.place, self.agent
        self.agent = place.add(Agent(place, agent.kind, agent.spawn_value, self.home, agent.name, agent.tag, agent.speed,
                                     agent.radius, agent.most_health))
        self.agent.skills = agent.skills


class Player(Creature):
    """Goes on with a fight, strikes back while it stands about, and recovers at rest; whoever fell rises where they are."""
    wound, away = 0.25, 0

    def wander(self):
        self.place.rest(self.agent)

    def pursues_to(self, point):
        return True

    def give_up(self):
        if self.is_fighting:
            self.place.stop_fight(self.agent)
        self.victim, self.is_fighting, self.aimed = None, False, (math.inf, math.inf)

    def struck(self, attacker):
        """Whoever is on the way somewhere goes on, and nobody runs after an archer."""
        agent = self.agent
        if not agent.is_walking and distance(agent.at, attacker.at) <= agent.reach(attacker) + 5:
            super().struck(attacker)

    def return_anew(self):
        self.place.raise_up(self.agent, self.agent)


class Walker(Creature):
    """Follows its points, waits a little at each, and raises the dead that it finds."""

    def __init__(self, place, agent, points):
        super().__init__(place, agent)
        self.points, self.next = points, 0

    def wander(self):
        fallen = self.place.near(self.agent.at, HEALS_WITHIN, lambda other: other.is_dead)
        if fallen:
            return self.place.raise_up(fallen, self.agent)
        self.next = (self.next + 1) % len(self.points)
        return self.place.walk(self.agent, self.points[self.next], factor=0.66)


TEMPERS = {'peaceful': (PEACEFUL, False), 'shy': (ANIMAL, False), 'bad': (FOE, True)}


def populate(place):
    """Brings in all that the realm's file says of the map."""
    kinds = {}

    def kind(entry):
        look = entry['model'], entry.get('level', 1)
        kinds[look] = kinds[look] if look in kinds else place.define(*look)
        return kinds[look]

    for entry in place.map.creature:
        side, is_hostile = TEMPERS[entry.get('temper', 'peaceful')]
        for _ in range(entry.get('count', 1)):
            range_ = entry.get('range', 400.0)
            at = place.find_ground(entry['at'], range_ / 2)
            agent = Agent(place, AgentType.CHARACTER, kind(entry), at, entry['name'], side, entry.get('speed', 200.0), 16.0,
                          entry.get('health', 100))
            agent.skills = entry.get('skills', [])
            place.lives.append(Creature(place, place.add(agent), range_, is_hostile, tuple(entry['at']),
                                        entry.get('drops')))
    for entry in place.map.walker:
        agent = Agent(place, AgentType.CHARACTER, kind(entry), entry['points'][0], entry['name'], OWN_SIDE, 288.0, 12.0, 100)
        place.lives.append(Walker(place, place.add(agent), entry['points']))
    for entry in place.map.keeper:
        agent = Agent(place, AgentType.CHARACTER, kind(entry), entry['at'], entry['name'], PEACEFUL)
        agent.goods = [Item(KINDS[good]) for good in entry.get('sells', [])]
        agent.keeps_storage = entry.get('storage', False)
        agent.trade, agent.wants = entry.get('trade', agent.trade), entry.get('wants')
        agent.teaches, agent.says = entry.get('teaches', []), entry.get('says', '')
        agent.motion.face(entry.get('faces', place.map.start))
        place.add(agent)
    for entry in place.map.chest:
        chest = Agent(place, AgentType.GADGET, place.define_chest(entry['model'], entry['name']), entry['at'], entry['name'])
        chest.gold = entry.get('gold', 0)
        place.add(chest)
    for entry in place.map.item:
        place.lay(entry['at'], Item(KINDS[entry['kind']]))
