"""One map as the servers have it: its clock, who and what is there, and whom it tells of it.

Connections look on: a player is an agent like any other, and creatures live on while nobody looks. All times are those of
the place's clock, which every client follows. An id of an agent comes again only long after, since clients remember some.
"""

import asyncio
import functools
import itertools
import math
import random
import time
from collections import Counter, defaultdict

import coded
import log
from deeds import SPELLS, find_skill
from fights import HIT, INTERVAL, REMOVED, Fights
from mastery import INNER_SPRING, strengthen
from motion import Motion, distance, single
from sight import crosses
from words import (AgentEventKind as Event, AgentFlags, AgentTag, AgentType, CharCliPiece, CharDefinitionFlags, CharStateFlags,
                   FacingMode, GadgetFlags, GadgetKindFlags, GestureFlags, ItemSlot, ItemType, PlayerFlags, PropAnimateFlags,
                   PropSequence, SkillType, SpawnKind)

STEP = 0.1                      # seconds between two steps of the clock, at most
START = 1000                    # what the clock shows at first; 0 would mean "never"
PLANE = 0                       # the ground; bridges have their own
HANDS_OFF = 56                  # units that fighters keep between them
ELBOW_ROOM = 45                 # units between those of one side, at least
ASIDE = 60                      # units that one goes aside to have that room
FAR = 1_000_000                 # no map reaches so far
QUEUE = range(30, 480, 30)      # so much further back one waits behind others where nobody has it
STRIDE = 10                     # units, by which one looks along a way
LEANS = 40                      # so much further apart one speaks across a bench
SEWS = 2000                     # milliseconds, in which others see no more than one change of somebody's clothes
SHOT = 900                      # how far bows and staffs reach
# Effects: an arrow, what staffs send, and the weapon itself.
SHOTS = {ItemType.LONGBOW: 1, ItemType.ROD: 2, ItemType.QUARTERSTAFF: 2, ItemType.JAVELIN: 143}
FORESEES = 400                  # milliseconds: whoever pursues somebody runs to where they will be then
FISTS = 10, 16                  # points that a blow takes without a weapon, at level 0 and at level 20
FANGS = 3, 23                   # points that a creature's blow takes, at these levels
HEALTH, MORE_HEALTH = 100, 10   # at the first level, and with each other
ENERGY = 30
SLOWEST, FASTEST = 0.3, 1.5     # parts of the usual speed
SLOWEST_LEG, EASE = 0.33, 0.01  # part of the speed that is left along walls, and what the first part of a way has more

# Who walks looks where they did before, or where they go. Players whom their keys lead do the first, and by that their clients
# know that they lead themselves: whoever has turned while the line paused isn't thrown back.
LOOKS_ON, FORWARD = FacingMode.KEPT, FacingMode.FORWARD
# Of those whom keys lead: how much of where they go, and of what is to the left of it, they face.
FACINGS = {FacingMode.FORWARD: (1, 0), FacingMode.FORWARD_LEFT: (2, -1), FacingMode.FORWARD_RIGHT: (2, 1),
           FacingMode.BACK: (-1, 0), FacingMode.BACK_LEFT: (-1, -1), FacingMode.BACK_RIGHT: (-1, 1),
           FacingMode.LEFT: (0, -1), FacingMode.RIGHT: (0, 1)}
SUMMONED = 50.0, 50.0           # ahead and aside of whoever summons somebody
SHUTS_AFTER, REFILLS = 5, 600   # seconds, of a chest
KEPT = 60                       # seconds, in which what somebody has won is for one of the party

# Who can be hired or comes along is chosen by a click, also when they have fallen.
HENCHMAN, HERO = (CharDefinitionFlags.SELECTABLE_DEAD | kind for kind in (CharDefinitionFlags.HENCHMAN, CharDefinitionFlags.PARTY_MEMBER))

GOES_ON, SHOWS_PROFESSION = GestureFlags.LOOP, GestureFlags.AURA | GestureFlags.SPIRIT | GestureFlags.WEAPON


def tag(letters):
    """Who is on whose side: the first letter in the highest byte."""
    return int.from_bytes(letters.encode(), 'big')


# What players show each other: how models name it, and the events before that say how.
GESTURES = {
    'wave': (tag('wave'), ()), 'bow': (tag('bows'), ()), 'cheer': (tag('chee'), ()), 'clap': (tag('clap'), ()),
    'laugh': (tag('laug'), ()), 'point': (tag('poin'), ()), 'shrug': (tag('shru'), ()),
    'dance': (tag('danc'), ((Event.GESTURE_FLAGS, GOES_ON),)), 'sit': (tag('sits'), ((Event.GESTURE_FLAGS, GOES_ON),)),
    'kneel': (tag('knee'), ((Event.GESTURE_FLAGS, GOES_ON),)),
    'show': (0x43394F1D, ((Event.GESTURE_FLAGS, SHOWS_PROFESSION | GOES_ON),)),
    'greet': (0, ((Event.GESTURE_OF_PROFESSION, 1),)),        # each profession has its own
}

SIGNS = [(REMOVED['ailment'], CharStateFlags.AFFLICTED), (REMOVED['curse'], CharStateFlags.CURSED),
         (REMOVED['blessing'], CharStateFlags.BLESSED)]
ANIMAL, PEACEFUL, FOE, OWN_SIDE = AgentTag.ANIMAL, AgentTag.PEACEFUL, tag('foes'), 0x1234


def count_round(find_taken):
    """Numbers of 16 bits, as many messages have them: again and again, without those that are taken, or were so when the half
    before theirs began. What clients still say of whoever had one is over by then."""
    before = ()
    for half in itertools.cycle((range(1, 1 << 15), range(1 << 15, 1 << 16))):
        taken = frozenset(find_taken())
        yield from (number for number in half if number not in before and number not in find_taken())
        before = taken


def shows_piece(visibility, piece, is_town):
    """Of a character, as its player has chosen."""
    return bool(visibility >> 2 * piece + is_town & 1)


def count_health(level):
    return HEALTH + MORE_HEALTH * (level - 1)


class Agent:
    REST = 0.03                         # the part of the energy that comes back each second

    def __init__(self, place, kind, spawn_value, at, name='', tag=0, speed=0.0, radius=12.0, most_health=0):
        self.place, self.id = place, place.take_id()
        self.kind, self.spawn_value, self.name, self.tag = kind, spawn_value, name, tag
        self.usual_speed, self.speed, self.radius = speed, speed, radius
        self.factor, self.manner = 1.0, FORWARD     # of the speed now; where it looks while it walks
        self.pace, self.heading = 1.0, None         # the factor where nothing is in the way; where keys lead
        self.goal_plane = at[2] if len(at) > 2 else PLANE
        self.motion = Motion(at[:2], self.goal_plane)
        self.motion.base = place.clock
        self.target, self.corners = 0, []           # of the way, those after the next one
        self.turns, self.spins = None, False        # where to and how fast, as soon as it stands; on and on
        self.most_health, self.health = most_health, 1.0
        self.energy, self.energy_at = 1.0, place.clock
        self.connection = None          # of who plays it
        self.master = None              # of a hero or a pet: the player whom it follows
        self.winner = None              # the player by whom it fell
        self.wounds = Counter()         # parts of its health that players have taken since it was whole
        self.is_roused = False          # a shy animal that fights
        self.spared_until = 0           # on the place's clock: nobody hurts it
        self.struck_at = self.rested_at = self.lived_until = place.clock
        self.changed_at = 0             # its health, by a wound or by healing
        self.lies_until = 0             # thrown to the ground
        self.rises_until = 0            # after a fall, as others see it: what it did would be shown late
        self.effects, self.use = [], None               # of skills, and the one that it uses
        self.caught = None              # who cast a spell as its own skill began
        self.resting, self.charges = {}, {}             # of skills and their copies: when they can be used again; adrenaline
        self.charged_at = 0                             # when there was more adrenaline last
        self.shown_state = 0            # CharStateFlags that clients know
        self.more = 0                   # points that the next blow takes
        self.combo = None, 0, 0         # whom its last attack of a row has met, which of the row that was, and until when it counts
        self.dropper = None             # of what lies there: the account of whoever left it
        self.item = None                # the item that lies there
        self.owner, self.kept_until = None, 0           # for whom that item is, and until when
        self.bundle = None              # that it carries in both hands
        self.gold, self.filled_at = 0, 0        # what is in a chest, and from when on
        self.opener = None                      # who has opened a chest last
        self.professions = self.ranks = None        # both of a hero, and those of its attributes
        self.skills = ()                # that can be captured from it
        self.shape = 0                  # the kind of creature that it looks like for a while
        self.look = ()                  # of one who looks like a player: kinds of events, their targets and values
        self.gesture = ()               # that goes on: the messages that show it
        self.inventory = None           # of a character who owns something
        self.sewn, self.sewn_until, self.sewing = None, 0, None         # clothes that others see, and when they see the next ones
        self.goods, self.keeps_storage = [], False      # of one who sells, or keeps what others own
        self.trade, self.wants, self.teaches, self.says = 'merchant', None, [], ''      # game_trade.py tells the trades

    @property
    def is_dead(self):
        return bool(self.most_health) and self.health <= 0

    @property
    def is_down(self):
        """Dead, or thrown to the ground."""
        return self.is_dead or self.place.clock < self.lies_until

    @property
    def state(self):
        """What clients show beside its name and by the colour of its health."""
        if self.is_dead:
            return CharStateFlags.DEAD
        signs = [CharStateFlags.HELD] if self.is_down else []
        signs += [sign for effect in self.effects for types, sign in SIGNS if effect.skill.type in types]
        signs += [CharStateFlags.POISONED] if self.total('rate') < 0 else []
        return functools.reduce(int.__or__, signs, 0)

    @property
    def at(self):
        return self.motion.at(self.place.clock)

    @property
    def spot(self):
        return *self.at, self.motion.plane

    @property
    def end(self):
        """Where it will stand."""
        return self.corners[-1] if self.corners else self.motion.goal if self.is_walking else self.at

    @property
    def is_walking(self):
        return bool(self.corners) or self.motion.arrival > self.place.clock

    @property
    def most_energy(self):
        """Two for each rank of a magus."""
        return round((ENERGY + 2 * self.mastery(INNER_SPRING) + self.gain('energy')) * (self.connection.morale if self.connection else 100) / 100)

    @property
    def rested_energy(self):
        return min(self.energy + self.REST * (self.place.clock - self.energy_at) / 1000, 1)

    def spend(self, energy):
        """False when there isn't as much."""
        rested = self.rested_energy
        if energy > rested * self.most_energy:
            return False
        self.energy, self.energy_at = rested - energy / self.most_energy, self.place.clock
        return True

    def describe_energy(self):
        """Also to who foresees it."""
        rested = self.rested_energy
        return [('AgentValue', Event.ENERGY_FRACTION, self.id, rested),
                ('AgentValue', Event.ENERGY_RATE, self.id, self.REST), ('Energy', self.id, rested, self.REST)]

    # ---------------------------------------------------------------------------------------------- fights

    @property
    def casts(self):
        """A spell that has begun."""
        return bool(self.use and self.use.has_begun and self.use.skill.type in SPELLS)

    @property
    def player(self):
        """Who plays it, or to whom it belongs."""
        return self.connection or self.master

    def send(self, *message):
        if self.player:
            self.player.send(*message)

    def send_together(self, messages):
        for message in messages:
            self.send(*message)

    @property
    def level(self):
        return self.connection.ticket.character.level if self.connection else self.place.describe_kind(self)[2]

    @property
    def can_be_hired(self):
        """In towns: elsewhere, clients have no way to part with a henchman again."""
        return (self.kind, self.tag) == (AgentType.CHARACTER, OWN_SIDE) and not (self.player or self.place.map.kind)

    @property
    def shown_tag(self):
        """Players know a shy animal as an enemy as long as it fights."""
        return FOE if self.is_roused else self.tag

    def helps(self, other):
        return other.most_health and not other.is_dead and other.tag == self.tag

    def harms(self, other):
        return other.most_health and not other.is_dead and other.tag not in (self.tag, PEACEFUL)

    def count_wound(self, player, part):
        if self.health >= 1:
            self.wounds.clear()
        if player:
            self.wounds[player] += part

    def find_winner(self, last):
        """To whom it counts that it has fallen: whoever struck last, unless another party here has done more for it."""
        there = {player: self.wounds[player] for player in self.place.people if player in self.wounds}

        def add_up(player):
            return sum(part for other, part in there.items() if other.party is player.party)

        first = max(there, key=lambda player: (add_up(player), there[player]), default=last)
        return first if last and add_up(first) > add_up(last) else last

    @property
    def pets(self):
        return [pet.agent for pet in self.player.pets if pet.keeper is self] if self.player else []

    @property
    def company(self):
        """Its party, as far as it is here."""
        if not self.player or not self.player.party:
            return [self]
        return [agent for agent in self.place.agents.values() if agent.player and agent.player.party is self.player.party]

    def gain(self, stat):
        """By what it wears."""
        return sum(item.kind.gains.get(stat, 0) for item in self.inventory.seen if item) if self.inventory else 0

    def total(self, change):
        """The same, and what skills have done to it for a while."""
        return sum(effect.changes.get(change, 0) for effect in self.effects) + self.gain(change)

    @property
    def full_health(self):
        return count_health(self.level) + self.gain('health')

    @property
    def worn(self):
        """What others see of it, by slots."""
        worn = list(self.inventory.seen)
        if self.bundle:
            worn[:2] = self.bundle, None
        if not self.shows(CharCliPiece.HEADGEAR):
            worn[ItemSlot.CAP] = None
        return worn

    def shows(self, piece):
        """On this map, as the player has chosen."""
        return not self.connection or shows_piece(self.connection.ticket.character.visibility, piece, is_town=not self.place.map.kind)

    @property
    def weapon(self):
        return self.worn[0] if self.inventory else None

    @property
    def shot(self):
        """The effect that its weapon sends; none from one that strikes."""
        return SHOTS.get(self.weapon.kind.type) if self.weapon else None

    def add_up(self, *ranges):
        """What items do for it: more with each level, up to 20."""
        return sum(least + self.level * (most - least) // 20 for least, most in filter(None, ranges))

    @property
    def blow(self):
        """The points that it takes."""
        has_hands = self.connection or self.inventory
        points = self.add_up(self.weapon and self.weapon.improved.damage or (FISTS if has_hands else FANGS))
        return round(points * (1 + self.gain('damage') / 100))

    def find_armor(self, skill):
        """The part of a wound that is kept off. A shield helps only against blows."""
        is_blow = not skill or skill.type == SkillType.ATTACK
        worn = self.add_up(*(item.improved.armor for item in self.inventory.seen if item)) if self.inventory and is_blow else 0
        return (worn + self.total('armor')) / 100

    @property
    def interval(self):
        """Milliseconds between two blows."""
        return INTERVAL / (1 + self.total('pace') / 100)

    @property
    def attack_timing(self):
        return 'AgentAttackTiming', self.id, INTERVAL / 1000, self.interval / INTERVAL

    @property
    def bar(self):
        """The skills that it can use, and their copies."""
        return self.connection.ticket.character.bar if self.connection else [(skill, 0) for skill in self.skills]

    def rank(self, skill):
        """In the skill's attribute. Creatures have all of them."""
        return self.level // 2 if self.known_ranks is None else strengthen(self.known_ranks).get(skill.attribute, 0)

    @property
    def known_ranks(self):
        return self.connection.ticket.character.ranks if self.connection else self.ranks

    def mastery(self, attribute):
        """The rank in one of mastery.py."""
        return (self.known_ranks or {}).get(attribute, 0)

    def is_kept_from(self, other):
        """What lies there is for somebody else, who is still on the map."""
        owner = self.owner
        return bool(owner) and owner is not other and owner.id in self.place.agents and self.kept_until > self.place.clock

    def charge(self, amount):
        """Adrenaline, for all skills that need it and have rested."""
        for used in self.bar:
            if used[0] and used not in self.resting and (most := find_skill(used[0]).adrenaline):
                self.charged_at = self.place.clock
                self.charges[used] = min(self.charges.get(used, 0) + amount, most)
        self.send('AdrenalineGain', self.id, amount)

    def discharge(self, used):
        """That skill, and the others by one hit."""
        self.charges = {other: 0 if other == used else max(charge - HIT, 0) for other, charge in self.charges.items()}
        self.send('AdrenalineSpend', self.id, *used)

    def arm(self, other):
        return self.radius + other.radius + HANDS_OFF

    def reach(self, other):
        return SHOT if self.shot else self.arm(other)


class Place(Fights):
    def __init__(self, map, paths=None, sight=None):
        self.map, self.paths, self.sight, self.started = map, paths, sight, time.monotonic()
        self.clock = START
        self.ids, self.most_id, self.shots = count_round(lambda: self.agents), 0, itertools.count(1)
        self.numbers = count_round(self.find_numbers)
        self.agents, self.viewers = {}, []
        self.definitions, self.things = [], []      # messages that define them, by their index
        self.kinds = {}                 # the index of each definition, by what it says
        self.lives = []                 # of what moves by itself
        self.banners = {}               # of an arena: their agents, and the team of each
        self.match = None               # of an arena
        self.gates = {}                 # which parts of a prop are shut, a bit for each
        self.shut = []                  # their outlines
        self.task = None

    # ------------------------------------------------------------------------------------------------- who is told

    def look(self, connection):
        """Shows somebody all that is here, and from then on whatever happens."""
        self.tick()
        connection.send('ClockBase', self.clock)
        for message in self.definitions + self.things:
            connection.send(*message)
        for prop, shut in self.gates.items():
            connection.send('PropGates', prop, shut, 0xFFFFFFFF)
            connection.send('PropAnimate', prop, PropSequence.IS_SHUT if shut else PropSequence.OPENS, PropAnimateFlags.ONCE)
        for agent in self.agents.values():
            connection.send_together(self.appearance(agent))
        self.viewers.append(connection)
        self.wake()

    def leave(self, connection):
        if connection in self.viewers:
            self.viewers.remove(connection)
        for agent in [agent for agent in self.agents.values() if agent.connection is connection]:
            self.remove(agent)

    def tell(self, *messages):
        """What happens now, after a step that says when that is: else clients would show it too early or late."""
        self.tick()
        self.tell_all(*messages)

    def tell_all(self, *messages):
        for viewer in self.viewers:
            viewer.send_together(messages)

    def tick(self):
        now = START + int((time.monotonic() - self.started) * 1000)
        elapsed, self.clock = now - self.clock, now
        if elapsed:
            self.tell_all(('ClockStep', elapsed))
            for agent in self.agents.values():
                if agent.corners and agent.motion.arrival <= self.clock:
                    self.turn_corner(agent)
                elif agent.turns and not agent.is_walking:
                    self.turn(agent, *agent.turns)

    def wake(self):
        """From then on it lives, also while nobody looks."""
        self.task = self.task or asyncio.create_task(self.run())

    async def run(self):
        """The place lives as long as the realm. Whoever comes to a corner goes on at once."""
        while True:
            corners = [(agent.motion.arrival - self.clock) / 1000 for agent in self.agents.values() if agent.corners]
            await asyncio.sleep(max(min(corners, default=STEP), 0.001) if corners and min(corners) < STEP else STEP)
            self.let_go_on(self.tick)
            for life in list(self.lives):
                self.let_go_on(life.live)

    def let_go_on(self, step):
        """A fault in one must not stop the map for all."""
        try:
            step()
        except Exception as fault:
            log.tell_fault(fault)

    def begin_match(self, match):
        self.match = match(self)
        self.wake()

    def set_gates(self, prop, shut, mask):
        """Shuts or opens the parts of a prop whose bits the mask has: nobody gets through those that are shut."""
        self.gates[prop] = self.gates.get(prop, 0) & ~mask | shut & mask
        for part in range(32 if self.paths else 0):
            if mask >> part & 1:
                self.paths.switch(prop, part, not shut >> part & 1)
        if self.paths:
            self.shut = self.paths.find_shut()
        sequence = PropSequence.SHUTS if shut & mask else PropSequence.OPENS
        self.tell(('PropGates', prop, shut, mask), ('PropAnimate', prop, sequence, PropAnimateFlags.ONCE))

    # --------------------------------------------------------------------------------------------- who is here

    @property
    def people(self):
        """Those who play."""
        return [agent.connection for agent in self.agents.values() if agent.connection]

    def find_numbers(self):
        """Of those who play, and of those who watch them."""
        return {person.number for person in (*self.people, *self.viewers)}

    def take_id(self):
        """Clients keep how somebody was who has gone, for whoever has the id next: once one comes again, they forget it."""
        id, most = next(self.ids), self.most_id
        self.most_id = max(id, most)
        for viewer in self.viewers if id <= most else ():
            viewer.send_together([('AgentStateFlags', id, 0), ('AgentEvent', Event.FULL_HEALTH, id, 0), ('Morale', id, 100),
                                  ('AgentGone', id), ('AgentDataRemove', id)])
        return id

    def define(self, model, level=1, profession=0, flags=0):
        """A kind of creature, once for all who are alike. Answers the value that its agents spawn with."""
        look = model, level, profession, flags
        if look not in self.kinds:
            index = self.kinds[look] = len(self.definitions) + 1       # 0 would be one's own shape
            full_size = 100 << 24
            self.definitions.append(('NpcDefine', index, model, 0, full_size, 0, flags, profession, level, coded.plain('')))
            for viewer in self.viewers:
                viewer.send(*self.definitions[-1])
        return SpawnKind.NPC | self.kinds[look]

    def describe_kind(self, agent):
        """Model, profession and level of a creature."""
        _, _, model, *_, profession, level, _ = self.definitions[(agent.spawn_value ^ SpawnKind.NPC) - 1]
        return model, profession, level

    def define_thing(self, model, name, flags):
        """A kind of what stands there and can be used."""
        kind, full_size = len(self.things), 100
        self.things.append(('GadgetDefine', kind, model, flags, full_size, coded.say(name)))
        for viewer in self.viewers:
            viewer.send(*self.things[-1])
        return kind

    def define_chest(self, model, name):
        return self.define_thing(model, name, GadgetKindFlags.OPENS | GadgetKindFlags.TAKES_ITEMS)

    def add(self, agent):
        self.agents[agent.id] = agent
        self.tell(*self.appearance(agent))
        return agent

    def appearance(self, agent):
        """All messages that show somebody, in their order."""
        motion, turn_end, detours = agent.motion, 0, 0
        motion.rebase(self.clock)
        arrival = motion.arrival
        goal = (*motion.goal, agent.goal_plane) if arrival else (0.0, 0.0, PLANE)
        messages = [agent.item.description] if agent.item else []
        if agent.is_kept_from(None):
            messages.append(('ItemAssign', agent.item.id, agent.owner.id, (agent.kept_until - self.clock) / 1000))
        flags = AgentFlags.PASSABLE if agent.kind == AgentType.ITEM else 0
        player = agent.connection
        if player:
            messages += [self.introduce(agent), ('PlayerTitle', player.number, player.ticket.character.title)]
        messages.append(('AgentSpawn', agent.id, agent.spawn_value, agent.kind, flags,
                         (*motion.place, motion.plane), motion.facing,
                         agent.manner, agent.speed, agent.factor, agent.radius, agent.shown_tag, agent.radius, arrival, turn_end,
                         motion.base, detours, motion.velocity, goal, agent.target, goal))
        if player:
            messages.append(('AgentEvent', Event.LEVEL, agent.id, player.ticket.character.level))
            if player.guild:
                messages += player.cape()
        messages += [('AgentEventWithTarget', kind, agent.id, target, value) for kind, target, value in agent.look]
        if team := self.match and self.match.find_team(agent):
            messages.append(('AgentEvent', Event.TEAM_COLOR, agent.id, team))
        if agent.professions:
            messages.append(('AgentProfessions', agent.id, *agent.professions))
        if agent.inventory:
            messages += self.clothes(agent)
        if agent.most_health:
            messages += [('AgentEvent', Event.MOST_HEALTH, agent.id, agent.most_health), agent.attack_timing]
            if agent.health < 1:
                messages.append(('AgentValue', Event.HEALTH_FRACTION, agent.id, max(agent.health, 0.0)))
            if rate := agent.total('rate'):
                messages.append(('AgentValue', Event.HEALTH_RATE, agent.id, rate / agent.most_health))
            if agent.state:
                messages.append(('AgentStateFlags', agent.id, agent.state))
            messages += [('BuffTargetAddTimed', agent.id, effect.skill.id, effect.rank, effect.number, (effect.ends - self.clock) / 1000)
                         for effect in agent.effects if effect.ends > self.clock]
        if agent.name and not player and agent.kind == AgentType.CHARACTER:
            messages.append(('AgentName', agent.id, coded.say(agent.name)))
        if agent.shape:
            messages.append(('AgentTransform', agent.id, agent.shape))
        return [*messages, *agent.gesture]

    @staticmethod
    def introduce(agent):
        character = agent.connection.ticket.character
        return ('PlayerJoin', agent.connection.number, agent.id, character.appearance, character.secondary_profession,
                0 if character.chapter else PlayerFlags.FOR_MATCHES, 0, character.name)

    @staticmethod
    def clothes(agent):
        """The messages that show what a character wears."""
        worn = agent.worn
        return [*(item.description for item in worn if item),
                ('EquipmentSetAll', agent.id, *(item.id if item else 0 for item in worn))]

    def show_clothes(self, agent):
        """Whoever plays it sees them at once. Others sew new ones first, and would never see somebody who changes them without a rest."""
        self.tick()
        sewn = [item and (item.kind.file, item.color) for item in agent.worn[ItemSlot.COAT:]]
        if agent.sewing:
            agent.sewing.cancel()
            agent.sewing = None
        if agent.id not in self.agents:
            return
        if sewn != agent.sewn and self.clock < agent.sewn_until:
            agent.sewing = asyncio.get_running_loop().call_later((agent.sewn_until - self.clock) / 1000, self.show_clothes, agent)
            return agent.send_together(self.clothes(agent))
        if sewn != agent.sewn:
            agent.sewn, agent.sewn_until = sewn, self.clock + SEWS
        self.tell(*self.clothes(agent))

    def transform(self, agent, model=0):
        """Into the shape of a creature, or back into its own."""
        agent.shape = self.define(model) ^ SpawnKind.NPC if model else 0
        self.tell(('AgentTransform', agent.id, agent.shape))

    def summon(self, user, model, name, level, health):
        """Somebody on the user's side, who is with the party, and where the user looks: clients look through who stands behind."""
        at = self.find_room(user.spot, SUMMONED, facing=user.motion.facing)
        agent = Agent(self, AgentType.CHARACTER, self.define(model, level), at, name, user.tag, most_health=health)
        agent.master = user.player
        self.add(agent)
        if agent.master and agent.master.party:
            agent.master.list_minion(agent)
        return agent

    def lay(self, at, item, source=None, owner=None):
        """An item on the ground; somebody may have dropped it, and somebody may have the first right to it."""
        lying = Agent(self, AgentType.ITEM, item.id, at, item.kind.name)
        lying.item, lying.owner, lying.kept_until = item, owner, self.clock + KEPT * 1000
        self.agents[lying.id] = lying
        first, *rest = self.appearance(lying)
        self.tell(first, *([('ItemDropFrom', lying.id, source.id)] if source else []), *rest)
        return lying

    def remove(self, agent):
        if self.agents.pop(agent.id, None):
            agent.effects = []
            left = [('PlayerLeave', agent.connection.number)] if agent.connection else []
            self.tell(('AgentRemove', agent.id), *left)
            if self.match:
                self.match.forget(agent)
            for viewer in self.viewers:
                viewer.lose_sight(agent)
            if agent.bundle:
                self.lay(agent.spot, agent.bundle)

    def find_ground(self, middle, reach):
        """A place around another where one can stand; the middle when there is none."""
        for _ in range(50):
            spot = tuple(value + random.uniform(-reach, reach) for value in middle)
            if not self.paths or self.paths.holds((*spot, PLANE)):
                return spot
        return tuple(middle)

    def find_room(self, start, way=(0.0, 0.0), who=None, space=60.0, facing=(1.0, 0.0)):
        """The nearest place to the end of a way, ahead and aside, where nobody else stands or is about to, on rings around it;
        beside it first, as whoever arrives looks straight on, and would hide who stands before him. Straight behind the start only
        if the next ring has none, either. One can walk there straight from the start: who is on a bridge finds none below it. Only
        where walls leave no room so is it round a corner."""
        taken = defaultdict(list)               # by squares: there may be hundreds, and as many ways
        for x, y, *_ in (agent.end for agent in self.agents.values() if agent is not who):
            taken[x // space, y // space].append((x, y))
        rings = [(0, 0), *((ring * space, math.tau * (part / (6 * ring) + 0.25)) for ring in range(1, 13) for part in range(6 * ring))]
        around = [(away, way[0] + away * math.cos(angle), way[1] + away * math.sin(angle)) for away, angle in rings]
        around.sort(key=lambda spot: spot[0] + (1.5 * space if spot[1] < 0 and abs(spot[2]) < ELBOW_ROOM / 2 else 0))
        x, y = facing
        ways = [(ahead * x - aside * y, ahead * y + aside * x) for _, ahead, aside in around]

        def is_free(way):                       # quickly told, which most ways are not where many stand
            spot = start[0] + way[0], start[1] + way[1]
            columns, rows = ({(value - space / 2) // space, (value + space / 2) // space} for value in spot)
            return all(distance(spot, end) > space / 2 for square in itertools.product(columns, rows) for end in taken.get(square, ()))

        free = itertools.tee(filter(is_free, ways))
        spots = (leads(start, way) for leads, free_ways in zip((self.step, self.go_round), free) for way in free_ways)
        return next(filter(None, spots), tuple(start))

    def near(self, point, range, wanted):
        """The nearest agent within a range of whom the function says that it is wanted, or none."""
        found = [(distance(agent.at, point), agent.id) for agent in self.agents.values() if wanted(agent)]
        return self.agents[min(found)[1]] if found and min(found)[0] <= range else None

    def sees(self, start, end):
        """Whether no house, wall or shut gate is between two places."""
        return not any(crosses(gate, start, end) for gate in self.shut) and (not self.sight or self.sight.is_free(start, end))

    # --------------------------------------------------------------------------------------------- what they do

    def walk(self, agent, goal, target=None, factor=1.0, manner=FORWARD):
        """Round whatever stands in the way. A goal without a plane is on the ground."""
        self.tick()
        goal = tuple(goal) if len(goal) > 2 else (*goal, PLANE)
        corners = self.paths.find(agent.spot, goal) if self.paths else [goal]
        self.set_out(agent, corners, target, factor, manner)

    def approach(self, agent, other, fights=True):
        """Up to where both have room, and beside whoever stands there; to fight, only as near as the weapon needs, where one
        sees the other, and before those who walk. Where there is no room, as on bridges, whoever isn't a player waits behind the
        others."""
        at, reach = agent.at, agent.reach(other) if fights else agent.arm(other)
        there = other.motion.at(self.clock + FORESEES) if fights else other.at
        ends = [one.end[:2] for one in self.agents.values() if one.most_health and not one.is_dead and one not in (agent, other)]

        def find_room(spot):
            return min((distance(spot, end) for end in ends), default=math.inf)

        def has_room(spot):         # without square roots, since some hundred may ask at once
            x, y = spot[:2]
            return all((x - a) * (x - a) + (y - b) * (y - b) > ELBOW_ROOM * ELBOW_ROOM for a, b in ends)

        is_hidden = fights and not self.sees(at, there)
        if distance(at, there) <= reach and not is_hidden and has_room(at):
            return self.walk(agent, agent.spot, target=other)
        away = min(max(distance(at, there), agent.arm(other)), reach)
        angle, turn = math.atan2(at[1] - there[1], at[0] - there[0]), ASIDE / away
        places = [*((away, angle + part * turn) for part in (0, 1, -1, 2, -2, 3, -3)), (away, angle + math.pi)]
        if not agent.connection:
            places += [(away + further, angle) for further in QUEUE]
        x, y = there[0] - other.at[0], there[1] - other.at[1]
        ways = [(x + far * math.cos(angle), y + far * math.sin(angle)) for far, angle in places]
        ways = [] if is_hidden and away > agent.arm(other) else ways
        free = [way for way in ways if has_room((other.at[0] + way[0], other.at[1] + way[1]))]
        spots = filter(None, (self.step(other.spot, way) for way in [*free, *ways]))        # as far as they are looked at
        first = next(spots, None) or self.stop_before(agent, other, away)
        if not fights and not other.speed and not self.step(other.spot, ways[0]):
            first = next(filter(has_room, self.find_front(agent, other, away, first)), first)
        spot = first if has_room(first) or agent.connection else max([first, *spots], key=find_room)
        if agent.is_walking or distance(at, spot) > 1:      # who waits asks again and again
            self.walk(agent, spot, target=other)

    def find_front(self, agent, other, away, beside):
        """Of the bench behind which somebody stands: where they look, as near as one can stand. Nothing when it is much further than
        the place beside them."""
        def measure(spot):
            return sum(itertools.starmap(distance, itertools.pairwise([agent.spot, *self.paths.find(agent.spot, spot)])))

        x, y = other.motion.facing
        fronts = (self.go_round(other.spot, (far * x, far * y)) for far in range(round(away), round(away) + LEANS, STRIDE))
        front = next(filter(None, fronts), None)
        return [front] if front and measure(front) < measure(beside) + ASIDE else []

    def stop_before(self, agent, other, away):
        """As soon as one is so near on the way to somebody, perhaps round a bench, and sees them."""
        for start, end in itertools.pairwise([agent.spot, *self.paths.find(agent.spot, other.spot)]):
            strides = math.ceil(distance(start, end) / STRIDE) or 1
            for stride in range(strides + 1):
                spot = [a + stride / strides * (b - a) for a, b in zip(start[:2], end)]
                if distance(spot, other.at) <= away and self.sees(spot, other.at):
                    return *spot, start[2]
        return other.spot

    def step(self, start, way):
        """The end of a straight way, if no wall is between: perhaps on a bridge, and not below it."""
        x, y, plane = start if len(start) > 2 else (*start, PLANE)
        return self.paths.step((x, y, plane), way) if self.paths else (x + way[0], y + way[1], plane)

    def go_round(self, start, way):
        """The same end, if one can stand there, whatever is between."""
        x, y, plane = start if len(start) > 2 else (*start, PLANE)
        spot = x + way[0], y + way[1], plane
        return spot if self.paths and self.paths.holds(spot) else None

    def slide(self, agent, start, way, factor=1.0, direction=FORWARD):
        """Straight on, and along walls, as keys lead somebody who says to be at the start. They look where the keys say, also
        along walls."""
        self.tick()
        corners = self.paths.slide(start, way) if self.paths else [(start[0] + way[0], start[1] + way[1], start[2])]
        way_there = [to - at for at, to in zip(agent.at, corners[0] if corners else start)]
        if corners and self.paths and (start[2] != agent.motion.plane or not self.step(agent.spot, way_there)):
            corners, start = self.paths.find(agent.spot, start) + corners, None      # still before a corner, or a bridge
        length = math.hypot(*way)
        heading = (way[0] / length, way[1] / length) if length else None
        if heading and direction in FACINGS:
            ahead, aside = FACINGS[direction]
            agent.motion.face((agent.motion.place[0] + heading[0] * ahead - heading[1] * aside,
                               agent.motion.place[1] + heading[1] * ahead + heading[0] * aside))
            self.tell(('AgentFacing', agent.id, agent.motion.facing, FORWARD))
        self.set_out(agent, corners, None, factor, LOOKS_ON, heading, start)

    def set_out(self, agent, corners, target, pace, manner, heading=None, start=None):
        agent.pace, agent.heading, agent.turns, agent.gesture = pace, heading, None, ()
        if agent.spins:
            agent.spins = False
            self.tell(('AgentTurnEnd', agent.id))       # one that gets nowhere would turn on
        agent.target, agent.corners = target.id if target else 0, corners or [agent.spot]
        self.turn_corner(agent, manner, EASE, start)

    def find_factor(self, agent, goal, ease, start=None):
        """As the client reckons it, from where it begins: walls slow down whoever is led aside by them."""
        way = [to - at for at, to in zip(start or agent.at, goal)]
        length = math.hypot(*way)
        if not agent.heading or not length:
            return agent.pace
        along = sum(part * ahead for part, ahead in zip(way, agent.heading)) / length
        return agent.pace * min(max(along + ease, SLOWEST_LEG), 1)

    def turn_corner(self, agent, manner=None, ease=0, start=None):
        """Onto the next part of the way."""
        motion, former = agent.motion, (agent.factor, agent.manner)
        if motion.arrival and motion.arrival <= self.clock:
            motion.plane = agent.goal_plane
        *goal, agent.goal_plane = agent.corners.pop(0)
        agent.factor, agent.manner = self.find_factor(agent, goal, ease, start), agent.manner if manner is None else manner
        messages = [('AgentPace', agent.id, agent.factor, agent.manner)] if (agent.factor, agent.manner) != former else []
        motion.walk(self.clock, goal, agent.speed, agent.factor, agent.manner == FORWARD)
        where = agent.id, (*goal, agent.goal_plane), motion.plane
        move = ('AgentFollow', *where, agent.target) if agent.target else ('AgentMove', *where)
        self.tell_all(*messages, move, ('AgentChecksum', agent.id, motion.checksum()))

    def stop(self, agent):
        """Where it is; a message to stop would throw back whoever is ahead."""
        if agent.is_walking:
            self.tick()
            self.set_out(agent, [agent.spot], None, agent.pace, agent.manner)

    def put(self, agent, spot):
        """Elsewhere at once, without a way there."""
        agent.corners, agent.goal_plane = [], spot[2] if len(spot) > 2 else PLANE
        agent.motion.stop(self.clock)
        agent.motion.place, agent.motion.plane = tuple(map(single, spot[:2])), agent.goal_plane
        self.tell(('AgentPlace', agent.id, agent.spot))

    def change_speed(self, agent):
        """As skills have it, also on the way."""
        agent.speed = agent.usual_speed * min(max(1 + agent.total('speed') / 100, SLOWEST), FASTEST)
        self.tell(('AgentSpeed', agent.id, agent.speed))
        self.go_on(agent)

    def go_on(self, agent):
        """On the same way, of which clients are told anew."""
        if agent.is_walking:
            self.tick()
            corners = [(*agent.motion.goal, agent.goal_plane), *agent.corners]
            self.set_out(agent, corners, self.agents.get(agent.target), agent.pace, agent.manner, agent.heading)

    def turn(self, agent, angle, rate):
        """Once it stands: clients have no turns before."""
        self.tick()
        agent.turns = (angle, rate) if agent.is_walking else None
        if agent.turns:
            return
        agent.gesture = ()
        agent.spins = math.isinf(angle)
        if not agent.spins:
            agent.motion.facing = math.cos(angle), math.sin(angle)
        self.tell(('AgentTurn', agent.id, angle, rate))

    def turn_to(self, agent, other):
        """As one does before one speaks to somebody."""
        agent.motion.face(other.at)
        x, y = agent.motion.facing
        self.turn(agent, math.atan2(y, x), 2 * math.pi)

    def gesture(self, agent, name):
        sequence, before = GESTURES[name]
        shown = [*(('AgentEvent', kind, agent.id, value) for kind, value in before), ('AgentEvent', Event.GESTURE, agent.id, sequence)]
        self.tell(*shown)
        agent.gesture = shown if any(value & GOES_ON for kind, value in before if kind == Event.GESTURE_FLAGS) else ()

    def open(self, chest):
        """Answers what is in it. It shuts by itself, and stays empty for a while."""
        if self.clock < chest.filled_at:
            return 0
        chest.filled_at = self.clock + REFILLS * 1000
        self.tell(('GadgetFlags', chest.id, GadgetFlags.IS_OPEN | GadgetFlags.OPENS))
        asyncio.get_running_loop().call_later(SHUTS_AFTER, self.tell, ('GadgetFlags', chest.id, GadgetFlags.SHUTS))
        return chest.gold

    def stands_open(self, chest):
        return self.clock < chest.filled_at + (SHUTS_AFTER - REFILLS) * 1000

    def carry(self, agent, bundle):
        """In place of its weapons. With None it has them again."""
        agent.bundle = bundle
        self.tell(*self.clothes(agent))
        agent.send('Bundle', agent.id, bundle.id if bundle else 0)

    def put_down(self, agent):
        bundle = agent.bundle
        self.carry(agent, None)
        self.lay(agent.spot, bundle, agent)

    def take(self, agent, item):
        """What lies there goes to whoever took it."""
        self.tell(('ItemAssignEnd', item.spawn_value, agent.id), ('AgentEvent', Event.TAKES, agent.id, 0))
        self.remove(item)
