"""How creatures live: each is a small machine that the place's clock drives."""

import math
import random

import coded
from deeds import SPELLS, find_skill
from fights import FALLS
from inventory import KINDS, Item
from motion import distance
from place import ANIMAL, FOE, HENCHMAN, OWN_SIDE, PEACEFUL, Agent, count_health
from texts import TEXT_THERE_YOU_ARE_AGAIN
from use import REACH, Use, find_line
from words import AgentType, GadgetKindFlags, ItemType, SkillTarget

SIGHT = 600                     # how far bad tempers see players
NEARBY = 2500                   # so near are those who share what a creature leaves
RESTS = 2000, 8000              # milliseconds
AIMS_ANEW = 250                 # at most so often while it pursues, and only when the victim has moved
MOVED = 50
STALKS = 5000                   # so long it follows whoever has struck it, also from far away
KEEPS_OFF, STEPS_BACK = 300, 250        # units, from whoever is spared
LEAVES = 1000                   # milliseconds, until it looks again whether that is enough
LANDS = 100                     # milliseconds before the half of a blow, when it is told
LUNGE = 160                     # units that somebody goes on meanwhile, and is hit all the same: who runs gets away
LIES = 20000                    # milliseconds until somebody dead goes
AWAY = 40000                    # milliseconds from when the dead one has gone until another comes
LITTER = 300000                 # until what it left vanishes, if nobody takes it
COMES_BACK = 10000              # until there is another one of what the map has, after somebody took it
LONGEST_FIGHT = 120000          # so much longer it lies there for those who fight on before they can learn from it
HEALS_WITHIN = 300
THINKS = 2500, 5000             # until it uses another skill
OF_MATERIALS = 10               # that traders sell at once, as crafters need many
HASTE = ('speed', 'self'), ('speed', 'target')      # deeds that help nobody who stands at a foe
WOUNDED = 0.6                   # the part of somebody's health from which on others heal them


class Litter:
    """Lies there for a while."""
    victim = None

    def __init__(self, place, agent):
        self.place, self.agent, self.vanishes = place, agent, place.clock + LITTER

    def live(self):
        if self.agent.id not in self.place.agents or self.place.clock >= self.vanishes:
            self.place.lives.remove(self)
            self.place.remove(self.agent)


class Find:
    """Lies where the map has it, also for whoever comes later: each of a party may need one for a quest."""
    victim = None

    def __init__(self, place, at, kind):
        self.place, self.at, self.kind = place, at, kind
        self.lay()

    def lay(self):
        self.agent, self.taken_at = self.place.lay(self.at, Item(self.kind)), None

    def live(self):
        if self.agent.id in self.place.agents:
            return
        self.taken_at = self.taken_at or self.place.clock
        if self.place.clock >= self.taken_at + COMES_BACK:
            self.lay()


class Creature:
    """Stands and wanders about; fights whoever strikes it, or, with a bad temper, whoever comes near."""
    away = AWAY
    uses_skills = True          # by itself

    def __init__(self, place, agent, range=400.0, is_hostile=False, home=None, drops=None):
        self.place, self.agent, self.range, self.is_hostile = place, agent, range, is_hostile
        self.home, self.drops = home or agent.at, drops
        self.goes = None                    # when it vanishes, once it is dead
        self.has_fallen = False
        self.until = 0                      # when it does something else
        self.victim, self.aimed, self.aims = None, (math.inf, math.inf), 0     # where it was when it was last pursued
        self.has_struck = self.is_fighting = False      # the last blow has landed; there will be another
        self.aim = None                     # for whom the blow is that is on its way
        self.struck_until = 0               # so long it goes after whoever does that
        self.leaves = 0                     # so long it goes away from whoever is spared
        self.thinks = 0                     # when it uses another skill
        self.learners = []                  # players to whom it still has to offer its skills, once it is dead

    def live(self):
        place, agent = self.place, self.agent
        place.pass_time(agent)
        if agent.is_dead:
            return self.lie()
        self.goes = None
        if agent.lies_until:
            if place.clock < agent.lies_until:
                return None
            agent.lies_until = 0
            place.tell(*place.show_state(agent))        # it can walk again
        self.show_temper()
        rises = self.uses_skills and place.clock < agent.rises_until
        if self.uses_skills and place.clock >= self.thinks and not (agent.use or rises):
            self.choose_skill()
        if agent.use and agent.use.live() or rises:
            return None
        if not self.victim and self.is_hostile:
            self.victim = place.near(agent.at, SIGHT, self.is_prey)
        if self.victim:
            return self.fight()
        place.rest(agent)
        if self.is_hostile and place.clock >= self.leaves:
            self.keep_off()
        if agent.is_walking or place.clock < self.until:
            return None
        self.until = place.clock + random.randint(*RESTS)
        return self.wander()

    def show_temper(self):
        agent, is_roused = self.agent, bool(self.victim)
        if agent.tag == ANIMAL and agent.is_roused != is_roused:
            agent.is_roused = is_roused
            self.place.tell(('AgentTag', agent.id, agent.shown_tag))

    def is_prey(self, other):
        """Players and those who are with them."""
        return other.player and self.agent.harms(other) and not self.is_spared(other)

    def is_spared(self, other):
        """Those who are with a player are so for as long."""
        leader = other.master.agent if other.master else other
        return self.place.clock < max(other.spared_until, leader.spared_until)

    def keep_off(self):
        """Whoever is spared sees it go, and neither come nor stand there and wait."""
        place, agent = self.place, self.agent
        other = place.near(agent.at, KEEPS_OFF, lambda other: other.player and agent.harms(other) and self.is_spared(other))
        if not other:
            return
        away = math.atan2(*(a - b for a, b in zip(reversed(agent.at), reversed(other.at))))
        ways = ((STEPS_BACK * math.cos(away + turn), STEPS_BACK * math.sin(away + turn)) for turn in (0, 0.7, -0.7, 1.4, -1.4))
        spot = next(filter(None, (place.step(agent.spot, way) for way in ways)), None)
        if spot:
            self.leaves = place.clock + LEAVES
            place.walk(agent, spot)

    def wander(self):
        if random.random() < 0.3:
            return self.place.turn(self.agent, random.uniform(-math.pi, math.pi), math.pi)
        angle, way = random.uniform(-math.pi, math.pi), self.range * math.sqrt(random.random())
        goal = self.home[0] + way * math.cos(angle), self.home[1] + way * math.sin(angle)
        return self.place.walk(self.agent, goal, factor=0.5)

    def struck(self, attacker):
        self.victim, self.struck_until = self.victim or attacker, self.place.clock + STALKS

    @property
    def is_striking(self):
        """A blow has begun that hasn't landed yet."""
        return self.is_fighting and not self.has_struck

    def fight(self):
        """One blow after the other, each of which takes its time, also when the foe goes on."""
        place, agent, victim = self.place, self.agent, self.victim
        if victim.id not in place.agents or victim.is_dead or not self.pursues_to(victim.at):
            return self.give_up()
        lunge = LUNGE if self.is_striking and self.aim is victim else 0
        if self.pursue(victim, agent.reach(victim) + lunge):
            return None
        if self.is_striking:
            if place.clock >= self.until - agent.interval / 2 - LANDS:
                self.has_struck = True
                more, agent.more = agent.more, 0
                place.strike(agent, victim, more=more)
        elif not self.has_struck or place.clock >= self.until:
            self.is_fighting, self.has_struck, self.aim = True, False, victim
            self.until = place.clock + agent.interval
            place.stop(agent)
            place.start_blow(agent, victim)
        return None

    def pursue(self, other, reach):
        """False when it is there, and sees the other."""
        place, agent, there = self.place, self.agent, other.at
        if distance(agent.at, there) <= reach + 5 and place.sees(agent.at, there):
            return False
        self.is_fighting = False
        if place.clock >= self.aims and (distance(there, self.aimed) > MOVED or not agent.is_walking):
            self.aims, self.aimed = place.clock + AIMS_ANEW, there
            place.approach(agent, other)
        return True

    # ---------------------------------------------------------------------------------------------- skills

    def use(self, skill, copy=0, target=None, player=None):
        """At once, or when the one that it uses has ended, or it stands again."""
        use, agent = Use(self, find_skill(skill), copy, target, player), self.agent
        lies = self.place.clock < agent.lies_until
        line = find_line(agent)
        waiting = [other for other in line if not other.has_begun]
        former = next((other for other in reversed(line) if use.continues(other)), None)
        is_in_use = agent.use and agent.use.has_begun and (agent.use.skill, agent.use.copy) == (use.skill, copy)
        if is_in_use and (use.skill.rests or use.skill.adrenaline):     # the key was pressed twice: a skill can't follow itself
            use.cancel()
        elif use.skill.is_at_once and not lies:
            use.live()
        elif former:                        # a second attack comes behind an opening one that has not landed
            for other in reversed(line[line.index(former) + 1:]):
                other.cancel()
            former.next = use
        elif waiting and player and (reason := use.find_hindrance()):         # it doesn't take the place of what one can do
            player.tell_why_not(reason)
            use.cancel()
        else:
            for other in reversed(waiting):
                other.cancel()
            if agent.use:
                agent.use.next = use
            else:
                agent.use = use
                if not lies:
                    use.live()

    def forget_skills(self, foe=None):
        """Those for other foes that have not begun: the player has chosen again, and goes on with that one after the one that
        has."""
        agent = self.agent
        for use in reversed(find_line(agent)):
            if not use.has_begun and use.target and use.target is not foe and agent.harms(use.target):
                use.cancel()
        if agent.use:
            agent.use.following = foe

    def choose_skill(self):
        """What somebody needs: the fallen and the wounded first."""
        place, agent = self.place, self.agent
        self.thinks = place.clock + random.randint(*THINKS)
        friends = [friend for friend in agent.company if not friend.is_dead and self.comes_near(friend)]
        wounded = min(friends, key=lambda friend: friend.health, default=agent)
        for skill, copy in self.find_ready():
            target = self.victim if skill.target == SkillTarget.ENEMY else wounded
            use = Use(self, skill, copy, target)
            if not self.helps_now(skill, wounded) or use.find_hindrance() or not self.comes_near(use.target):
                continue
            if not any(effect.skill is skill for effect in use.target.effects):
                return self.use(skill.id, copy, target)
        return None

    def comes_near(self, other):
        """Near enough for skills."""
        return distance(other.at, self.agent.at) <= REACH or self.pursues_to(other.at)

    def helps_now(self, skill, wounded):
        """Whether somebody needs it. Most skills for foes only want one."""
        foe = self.victim
        if foe and skill.does('interrupt') and not (foe.use and foe.use.has_begun):
            return False
        if foe and skill.does('echo') and not any(used and find_skill(used).type in SPELLS for used, _ in foe.bar):
            return False
        if skill.target == SkillTarget.ENEMY:
            return True
        if skill.does('heal'):
            healed = (self.place.find_reached(self.agent, wounded, deed.whom) for deed in skill.deeds if deed.does == 'heal')
            return any(friend.health <= WOUNDED for friends in healed for friend in friends)
        if skill.does('call_pet') and not any(pet.is_dead for pet in self.agent.pets):
            return False
        if self.is_fighting and all((deed.does, deed.whom) in HASTE for deed in skill.deeds):
            return False
        return bool(self.victim) or skill.target == SkillTarget.DEAD_PARTY_MEMBER

    def find_ready(self):
        used = [(find_skill(skill), copy) for skill, copy in self.agent.bar if skill and (skill, copy) not in self.agent.resting]
        return sorted(used, key=lambda skill: (not skill[0].does('revive'), not skill[0].does('heal'), random.random()))

    def go_on_after_blow(self, victim):
        """That a skill was: the other half of its time is still to come. Whoever was struck before has to wait."""
        self.victim = victim
        self.is_fighting = self.has_struck = True
        self.until = self.place.clock + self.agent.interval / 2

    def pursues_to(self, point):
        """Not far from home, unless somebody strikes it from there."""
        return distance(point, self.home) <= 2 * self.range + SIGHT or self.place.clock < self.struck_until

    def give_up(self):
        self.stop_fight()
        self.until = self.place.clock + RESTS[0]
        self.place.walk(self.agent, self.home)

    def stop_pursuit(self, other):
        """Of somebody who has fallen meanwhile, or isn't worth it any more."""
        if other and self.victim is not other and self.agent.is_walking and self.agent.target == other.id:
            self.place.stop(self.agent)

    def stop_fight(self):
        if self.is_fighting:
            self.place.stop_fight(self.agent)
        self.victim, self.is_fighting, self.has_struck, self.aimed = None, False, False, (math.inf, math.inf)

    def stop_skills(self):
        while self.agent.use:
            self.agent.use.cancel()

    def lie(self):
        """Until a healer comes, or else it goes and comes back as somebody new."""
        place = self.place
        if self.goes is None:
            self.victim, self.is_fighting, self.has_struck = None, False, False
            self.has_fallen, self.goes = False, place.clock + LIES
            self.stop_skills()
            if self.agent.connection:
                self.agent.connection.fall(LIES // 1000)
        if not self.has_fallen and place.clock >= self.goes - LIES + FALLS:
            self.has_fallen = True
            self.leave_things()
            self.learners = self.find_winners() if self.agent.skills and not self.agent.master else []      # heroes keep theirs
            self.agent.winner = None
        if self.has_fallen:
            self.offer_skills()
        if self.learners:                       # it is named as they choose
            return
        if place.clock >= self.goes and self.away:
            place.remove(self.agent)
        if place.clock >= self.goes + self.away:
            self.return_anew()

    def find_winners(self):
        """The players of the party by whom it fell: none of those who are far off, for whom the others would wait."""
        party = self.agent.winner and self.agent.winner.party
        players = [player for player in party.players if not player.only_follows] if party else []      # the others take nothing
        return [player for player in players if distance(player.agent.at, self.agent.at) < NEARBY]

    def leave_things(self):
        """For one of the players who have won."""
        agent = self.agent
        if self.drops:
            winners = self.find_winners()
            served = [other.owner for other in self.place.agents.values() if other.item and other.item.kind.name == self.drops]
            needy = [winner for winner in winners if winner.needs(self.drops) and winner.agent not in served]       # for a quest
            owner = random.choice(needy or winners).agent if winners else None
            self.place.lives.append(Litter(self.place, self.place.lay(agent.spot, Item(KINDS[self.drops]), agent, owner)))

    def offer_skills(self):
        """To each who has won, once there is time to choose. Nobody can fight on for ever, so that no other one comes."""
        is_late, is_too_late = (self.place.clock >= self.goes + longer for longer in (0, LONGEST_FIGHT))
        for player in list(self.learners):
            if not player.life:             # has left the map
                self.learners.remove(player)
            elif is_too_late or not self.is_in_fight(player) and (is_late or not (player.captured or player.is_talking)):
                self.learners.remove(player)
                player.offer_skills(self.agent)

    def is_in_fight(self, player):
        """Which the window would cover, also when the party goes on with it. A talk or another offer can't keep it waiting for ever."""
        company = player.agent.company
        return player.life.victim or any(life.victim in company for life in self.place.lives)

    def return_anew(self):
        """Where no foe stands who would meet it out of nothing."""
        place, agent = self.place, self.agent
        foes = [other.at for other in place.agents.values() if agent.harms(other)]
        ways = ([random.uniform(-self.range, self.range) for _ in 'xy'] for _ in range(10))
        spots = [spot for way in ways if (spot := place.step(self.home, way))] or [self.home]
        home = max(spots, key=lambda spot: min((distance(spot, foe) for foe in foes), default=0))
        self.agent = place.add(Agent(place, agent.kind, agent.spawn_value, home, agent.name, agent.tag, agent.speed,
                                     agent.radius, agent.most_health))
        self.agent.skills = agent.skills


class Player(Creature):
    """Goes on with a fight, strikes back while it stands about, and recovers at rest; whoever fell rises where they are."""
    uses_skills, away = False, 0
    meant = None                # the foe whom the player has chosen, as far as the realm hears of it
    strikes_back = False        # nobody asked for this fight

    def wander(self):
        """Goes where the player wants."""

    def pursues_to(self, point):
        return True

    def give_up(self):
        self.stop_fight()

    def stop_fight(self):
        super().stop_fight()
        self.strikes_back = False

    def fight(self):
        """Nobody runs after a foe whom they only strike back, nor on to one who has fallen to others."""
        victim = self.victim
        if self.strikes_back and not self.is_striking and not self.reaches(victim):
            self.give_up()
        else:
            super().fight()
        self.stop_pursuit(victim)

    def end_deeds(self):
        """Whatever it was about to do is over."""
        self.stop_fight()
        self.stop_skills()

    def go_on_after_blow(self, victim):
        """It was asked for."""
        super().go_on_after_blow(victim)
        self.strikes_back = False

    def struck(self, attacker):
        """Whoever is on the way somewhere goes on, and nobody runs after an archer. The chosen foe comes first."""
        foe = next((foe for foe in (self.meant, attacker) if foe and self.reaches(foe)), None)
        if foe and not self.victim and not self.agent.is_walking:
            self.victim, self.strikes_back = foe, True

    def choose_foe(self, foe):
        """By a skill; a fight that nobody asked for then goes on with this one."""
        self.meant = foe
        if self.victim and self.strikes_back and self.reaches(foe):
            self.victim = foe

    def reaches(self, foe):
        agent = self.agent
        return foe.id in self.place.agents and not foe.is_dead and distance(agent.at, foe.at) <= agent.reach(foe) + 5 and \
            self.place.sees(agent.at, foe.at)

    def return_anew(self):
        self.place.raise_up(self.agent, self.agent)
        if self.place.match:
            self.place.match.bring_back(self)


class Walker(Creature):
    """Follows its points, waits a little at each, and raises the dead of its own side that it finds. Outside of towns it heals
    others, too, unless they fight."""

    def __init__(self, place, agent, points):
        super().__init__(place, agent)
        self.points, self.next = points, 0

    def wander(self):
        fallen = self.place.near(self.agent.at, HEALS_WITHIN, lambda other: other.is_dead and other.tag == self.agent.tag)
        if fallen:
            if fallen.connection:
                fallen.send('NpcSpeech', self.agent.id, coded.say(self.agent.name), 1, coded.text(TEXT_THERE_YOU_ARE_AGAIN))
            return self.place.raise_up(fallen, self.agent)
        if wounded := self.place.map.kind and self.place.near(self.agent.at, HEALS_WITHIN, self.is_wounded):
            return self.place.tell(*self.place.heal(self.agent, wounded, wounded.most_health))
        self.next = (self.next + 1) % len(self.points)
        if self.agent.says and self.next == 0:
            self.place.tell(('AgentBubble', self.agent.id, coded.say(self.agent.says)))
        return self.place.walk(self.agent, self.points[self.next], factor=0.66)


    def is_wounded(self, other):
        return (other.connection and self.agent.helps(other) and other.health < 1 and
                self.place.clock >= other.struck_at + RESTS[0])


TEMPERS = {'peaceful': (PEACEFUL, False), 'shy': (ANIMAL, False), 'bad': (FOE, True)}

# What the realm's file may say of each that lives or lies on a map.
WORDS = {
    'creature': ('name', 'model', 'at', 'level', 'temper', 'count', 'range', 'speed', 'health', 'skills', 'drops'),
    'walker': ('name', 'model', 'points', 'level', 'says'),
    'keeper': ('name', 'model', 'at', 'level', 'faces', 'says', 'storage', 'trade', 'sells', 'wants', 'teaches'),
    'chest': ('name', 'model', 'at', 'gold'),
    'sign': ('name', 'model', 'at', 'faces', 'says'),
    'banner': ('model', 'at', 'team', 'faces'),
    'item': ('kind', 'at'),
}


def populate(place):
    """Brings in all that the realm's file says of the map."""
    def kind(entry, flags=0):
        return place.define(entry['model'], entry.get('level', 1), flags=flags)

    for entry in place.map.creature:
        side, is_hostile = TEMPERS[entry.get('temper', 'peaceful')]
        for _ in range(entry.get('count', 1)):
            range_ = entry.get('range', 400.0)
            at = place.find_ground(entry['at'], range_ / 2)
            agent = Agent(place, AgentType.CHARACTER, kind(entry), at, entry['name'], side, entry.get('speed', 200.0), 16.0,
                          entry.get('health', count_health(entry.get('level', 1))))
            agent.skills = entry.get('skills', [])
            place.lives.append(Creature(place, place.add(agent), range_, is_hostile, tuple(entry['at']),
                                        entry.get('drops')))
    for entry in place.map.walker:
        described = kind(entry, 0 if place.map.kind else HENCHMAN)
        agent = Agent(place, AgentType.CHARACTER, described, entry['points'][0], entry['name'], OWN_SIDE, 288.0, 12.0, 100)
        agent.says = entry.get('says', '')
        place.lives.append(Walker(place, place.add(agent), entry['points']))
    for entry in place.map.keeper:
        agent = Agent(place, AgentType.CHARACTER, kind(entry), entry['at'], entry['name'], PEACEFUL)
        agent.keeps_storage = entry.get('storage', False)
        agent.trade, agent.wants = entry.get('trade', agent.trade), entry.get('wants')
        agent.goods = [Item(KINDS[good], OF_MATERIALS if agent.trade == 'trader' and KINDS[good].type == ItemType.MATERIAL else 1)
                       for good in entry.get('sells', [])]
        agent.teaches, agent.says = entry.get('teaches', []), entry.get('says', '')
        agent.motion.face(entry.get('faces', place.map.start))
        place.add(agent)
    for entry in place.map.chest:
        chest = Agent(place, AgentType.GADGET, place.define_chest(entry['model'], entry['name']), entry['at'], entry['name'])
        chest.gold = entry.get('gold', 0)
        place.add(chest)
    for entry in place.map.sign:
        thing = place.define_thing(entry['model'], entry['name'], GadgetKindFlags.OPENS)
        sign = Agent(place, AgentType.GADGET, thing, entry['at'], entry['name'])
        sign.says = entry['says']
        sign.motion.face(entry.get('faces', place.map.start))
        place.add(sign)
    for entry in place.map.banner:
        banner = Agent(place, AgentType.GADGET, place.define_thing(entry['model'], '', 0), entry['at'])
        banner.motion.face(entry.get('faces', place.map.start))
        place.banners[place.add(banner).id] = entry['team']
    for entry in place.map.item:
        kind = KINDS[entry['kind']]
        if kind.type == ItemType.BUNDLE:        # it only changes its place
            place.lay(entry['at'], Item(kind))
        else:
            place.lives.append(Find(place, entry['at'], kind))
