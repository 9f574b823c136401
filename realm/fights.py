"""Blows, wounds and what skills do: all that people and creatures do to each other, as a part of their place.

Whatever changes somebody answers the messages that tell of it. They go out in one write, behind the one that ties them to a blow,
a spell or an arrow: clients show them when that lands.
"""

import itertools
import math
import random

from deeds import LASTS, SPELLS, scale
from mastery import BEARING, PERFECT_PITCH, QUICK_HANDS, STEADFASTNESS, SWORN_DUTY, gained_energy, less, longer
from motion import distance
from words import AgentEventKind as Event, AgentTag, AttackResult, ItemType, SkillType, SoundType, SpawnKind

FLIGHT = 1000                   # how far something flies in a second
MOST_ARMOR = 0.8                # of the part that it keeps off
CALM, RECOVERS = 8000, 0.1      # milliseconds since the last blow; part of the health that comes back,
RESTS = 4000                    # so often
SHOWN = 1000                    # until clients have surely shown a blow and its wound
FALLS = 2500                    # until clients have surely shown the fall of somebody
SPARED, RISES = 20000, 1500     # milliseconds, of who has just risen; until it stands
HIT = 25                        # adrenaline that each blow brings
LAPSES = 25000                  # milliseconds after the last blow, until all adrenaline is lost, as clients foresee it
EARSHOT, BESIDE, RING = 1000, 150, 250      # how far skills reach around somebody,
BODY = 40                       # half as long as a large one is
SWEEP, MOST_SWEPT = 130, 2      # how far a glaive reaches, and whom besides the one that it is meant for
STEP = 90                       # how far a snare reaches: it catches those, too, who strike whoever stands on it
SHOWS = 3900                    # milliseconds, until one sees again what a skill has left on the ground
LIES = 90                       # seconds, of a snare
INTERVAL = 1750                 # milliseconds, of blows
EACH_LEVEL, FEEBLEST = 0.04, 0.3        # parts of a blow: what a level more or less than the victim's changes, and what always is left
BOLT = 2                        # an effect
POINTED = ItemType.LONGBOW, ItemType.JAVELIN            # what these send; that of others is magic
SPIRIT, SPIRIT_HEALTH = 420120, 20      # a model, and points for each level
BEAR, SHAKES = 420110, (4.0, 0.3)       # a model; how much the ground shakes at a heavy blow, and for how many seconds
REMOVED = {'ailment': (SkillType.ATTACK, SkillType.SNARE), 'curse': (SkillType.CURSE,),
           'blessing': (SkillType.BLESSING, SkillType.WEAPON_CHARM, SkillType.REFRAIN)}


class Effect:
    """What a skill has changed for a while."""
    numbers = itertools.count(1)

    def __init__(self, skill, rank, user, changes, ends=0):
        self.number, self.skill, self.rank, self.user = next(self.numbers), skill, rank, user
        self.changes, self.ends = changes, ends


class Shot:
    """Flies to where somebody stands, and finds them."""
    agent = victim = None           # it is nobody, and fights nobody

    def __init__(self, place, shooter, aim, effect, outcome, sound=SoundType.MAGIC, told=()):
        """What was told before it flies goes out with it."""
        seconds = distance(shooter.at, aim.at) / FLIGHT
        self.place, self.shooter, self.aim, self.outcome, self.sound = place, shooter, aim, outcome, sound
        self.number, self.lands = next(place.shots), place.clock + seconds * 1000
        place.tell(*told, ('ProjectileLaunch', shooter.id, aim.spot, seconds, effect, self.number, 0))

    def live(self):
        place = self.place
        if place.clock < self.lands:
            return
        place.lives.remove(self)
        outcome = self.outcome() if self.aim.id in place.agents else []
        place.tell(('ProjectileAwait', self.shooter.id, self.number, self.sound), *outcome)


class Ground:
    """What a skill has left on the ground. It reaches whoever is near until its time is over or its user lets it go."""
    agent = victim = None

    def __init__(self, place, user, target, skill, rank, deeds):
        self.place, self.user, self.at, self.skill, self.rank, self.deeds = place, user, target.at, skill, rank, deeds
        self.whom, self.inside, self.next, self.number = deeds[0].whom, {}, place.clock, next(Effect.numbers)
        self.target, self.spot, self.shows = target, target.spot, place.clock + SHOWS
        seconds = LIES if self.whom == 'there' else skill.value(deeds[0].seconds, rank)
        self.ends = place.clock + seconds * 1000 * (longer(user, SWORN_DUTY) if self.whom == 'near' else 1)
        place.lives.append(self)
        if self.whom == 'near':
            user.send('BuffSourceAdd', user.id, user.id, skill.id, rank, self.number)

    def live(self):
        place, user = self.place, self.user
        if place.clock >= self.ends or user.is_dead or user.id not in place.agents:
            return self.end()
        if self.skill.look.ground and self.shows <= place.clock < self.ends - 1000:
            self.show()
        if place.clock < self.next:
            return None
        self.next += 1000
        if self.whom == 'around' and self.target.id in place.agents:
            self.follow()
        if self.whom == 'near':
            return self.hold([other for other in place.agents.values() if user.helps(other) and distance(other.at, self.at) <= RING])
        near = [other for other in place.agents.values()
                if distance(other.at, self.at) <= BESIDE and place.is_opponent(user, other, self.target)]
        if self.whom == 'there' and not any(distance(foe.at, self.at) <= STEP for foe in near):
            return None
        if near:
            place.tell(*(message for foe in near for message in place.affect(user, foe, self.skill, self.rank, self.deeds)))
        return self.end() if self.whom == 'there' else None

    def follow(self):
        """A storm is wherever the one goes on whom it was called."""
        self.at = self.target.at
        if distance(self.at, self.spot) > BESIDE:
            self.spot, self.shows = self.target.spot, self.place.clock

    def show(self):
        """Once more: what one sees of it is short. Only friends know of a snare."""
        self.shows = self.place.clock + SHOWS
        effect = 'GroundEffect', self.spot, self.user.id, self.skill.look.ground, 0, 0
        if self.whom != 'there':
            return self.place.tell(effect)
        self.place.tick()
        for player in {friend.player for friend in self.user.company if friend.player}:
            player.send(*effect)

    def hold(self, friends):
        """Those inside, and lets go of who has left."""
        messages = []
        for friend in [friend for friend in self.inside if friend not in friends]:
            messages += self.place.end_effect(friend, self.inside.pop(friend))
        for friend in [friend for friend in friends if friend not in self.inside]:
            effect = Effect(self.skill, self.rank, self.user, self.skill.find_changes(self.deeds, self.rank), self.ends + 1000)
            self.inside[friend] = effect
            friend.effects.append(effect)
            messages += [('BuffTargetAdd', friend.id, self.user.id, self.skill.id, self.rank, effect.number),
                         *self.place.show_changes(friend, effect.changes)]
        if messages:
            self.place.tell(*messages)

    def end(self):
        self.place.lives.remove(self)
        self.hold([])
        if self.whom == 'near':
            self.user.send('BuffSourceRemove', self.user.id, self.number)


class Spirit:
    """Stands where it was summoned, and sends something at foes. It goes with whoever has summoned it."""
    victim, is_striking = None, False

    def __init__(self, place, agent, points, ends, source):
        """The source is who summoned it, and by which skill."""
        self.place, self.agent, self.points, self.ends, self.next = place, agent, points, ends, place.clock + INTERVAL
        self.source = source
        self.has_fallen = False

    def struck(self, attacker):
        pass

    def is_prey(self, other):
        return self.place.is_opponent(self.agent, other) and self.place.sees(self.agent.at, other.at)

    def live(self):
        place, agent = self.place, self.agent
        if agent.is_dead and not self.has_fallen:
            self.has_fallen, self.ends = True, place.clock + FALLS
        if place.clock >= self.ends or self.source[0].id not in place.agents:
            place.lives.remove(self)
            place.remove(agent)
            return agent.send('AgentGone', agent.id)        # from the party's list
        if agent.is_dead:
            return None
        place.pass_time(agent)
        foe = place.near(agent.at, EARSHOT, self.is_prey) if place.clock >= self.next else None
        if foe:
            self.next = place.clock + INTERVAL
            place.start_blow(agent, foe)
            place.lives.append(Shot(place, agent, foe, BOLT, lambda: place.block(agent, foe) or place.wound(
                agent, foe, max(self.points - foe.total('guard'), 1))))
        return None


class Fights:
    # ---------------------------------------------------------------------------------------------- blows

    def start_blow(self, agent, victim):
        agent.gesture = ()
        self.tell(('AgentEventWithTarget', Event.STRIKES, agent.id, victim.id, 0))

    def stop_fight(self, agent):
        self.tell(('AgentEvent', Event.STOPS, agent.id, 0))

    def is_opponent(self, agent, other, chosen=None):
        """Whoever is struck without being chosen. Animals only once they fight: a bear would come from far away."""
        return agent.harms(other) and (other is chosen or other.tag != AgentTag.ANIMAL or
                                       any(life.agent is other and life.victim for life in self.lives))

    def find_swept(self, agent, victim):
        """Whom a glaive reaches on its way, the nearest first."""
        others = [other for other in self.agents.values()
                  if other is not victim and self.is_opponent(agent, other) and distance(other.at, agent.at) <= SWEEP]
        return sorted(others, key=lambda other: distance(other.at, agent.at))[:MOST_SWEPT]

    def strike(self, agent, victim, skill=None, more=0, and_then=list):
        """The blow lands, or something is shot, which does later. What else comes of it does so only if it hits."""
        def find_outcome(victim=victim, skill=skill, more=more, and_then=and_then):
            if victim.is_dead:
                return []
            if blocked := self.block(agent, victim):
                return blocked
            agent.charge(HIT)
            blow = round(agent.blow * max(1 + EACH_LEVEL * (agent.level - victim.level), FEEBLEST))
            aimed = agent.total('aim') if agent.weapon and agent.weapon.kind.type in POINTED else 0
            points = max(blow + agent.total('might') + aimed + more - victim.total('guard'), 1)
            is_double = random.random() < longer(agent, QUICK_HANDS) - 1
            shakes = [('CameraShakeFromAgent', *SHAKES, victim.id)] if self.is_heavy(agent, skill) else []
            return [message for _ in range(1 + is_double) for message in self.wound(agent, victim, points, skill)] + shakes + and_then()

        done = 'AgentEvent', Event.SKILL_BLOW_LANDS if skill else Event.BLOW_LANDS, agent.id, 0
        if agent.shot:
            sound = SoundType.POINTED if agent.weapon.kind.type in POINTED else SoundType.MAGIC
            self.lives.append(Shot(self, agent, victim, agent.shot, find_outcome, sound, told=[done] if skill else ()))
        else:
            swept = self.find_swept(agent, victim) if agent.weapon and agent.weapon.kind.type == ItemType.GLAIVE else []
            self.tell(done, *find_outcome(), *(message for other in swept for message in find_outcome(other, None, 0, list)))

    def is_heavy(self, agent, skill):
        """The blow of a wild bear, and what one has learnt to do with a maul."""
        if agent.weapon:
            return bool(skill) and agent.weapon.kind.type == ItemType.MAUL
        return not agent.player and agent.spawn_value & SpawnKind.NPC and self.describe_kind(agent)[0] == BEAR

    def block(self, agent, victim):
        """Each posture has a chance of its own."""
        blocks = any(random.random() * 100 < effect.changes.get('block', 0) for effect in victim.effects)
        return [('AgentEventWithTarget', Event.ATTACK_RESULT, victim.id, agent.id, AttackResult.BLOCKED)] if blocks else []

    def hurt(self, agent, victim, points):
        self.tell(*self.wound(agent, victim, points))

    def wound(self, agent, victim, points, skill=None):
        """Armor keeps off a part of the points; infinitely many take what is left."""
        if victim.is_dead or self.clock < victim.spared_until:
            return []
        part = 1 / victim.most_health
        armor = victim.find_armor(skill)
        armor = min(armor, armor * less(agent, STEADFASTNESS), MOST_ARMOR)       # it may be less than none
        part = max(victim.health, part) if points == math.inf else max(round(points * (1 - armor)), 1) * part
        victim.count_wound(agent.player, min(part, victim.health))
        left = victim.health - part
        victim.health = left if left * victim.most_health >= 0.5 else min(left, 0.0)        # clients show whole points
        victim.struck_at = self.clock
        victim.changed_at = self.clock
        messages = [*self.name_cause(victim, skill), ('AgentValueWithTarget', Event.WOUND, victim.id, agent.id, -part)]
        if victim.is_dead:
            victim.gesture = ()
            self.stop(victim)
            self.lie_along(victim)
            messages += self.show_state(victim, 'AgentStateFlagsLater')
            messages += [message for effect in list(victim.effects) for message in self.end_effect(victim, effect)]
        self.provoke(victim, agent)
        # Who does nothing in a match while others fight for them is there all the same.
        if self.match and agent.master and agent.master.agent:
            leader = agent.master.agent
            leader.spared_until = min(leader.spared_until, self.clock + SPARED)
        if victim.is_dead and not victim.connection and (winner := victim.find_winner(agent.player)):
            victim.winner = winner
            winner.win()
        return messages

    def lie_along(self, agent):
        """Whoever falls on a bridge turns to where it has room for a whole body."""
        x, y, plane = agent.spot
        if not plane:
            return
        ahead = math.atan2(*reversed(agent.motion.facing))
        for turn in sorted((step * math.pi / 8 for step in range(-4, 5)), key=abs):
            ends = [(x + side * math.cos(ahead + turn), y + side * math.sin(ahead + turn), plane) for side in (-BODY, BODY)]
            if all(map(self.paths.holds, ends)):
                if turn:
                    self.turn(agent, ahead + turn, 2 * math.pi)
                return

    def provoke(self, victim, attacker):
        for life in self.lives:
            if life.agent is victim is not attacker:
                life.struck(attacker)

    @staticmethod
    def name_cause(agent, skill):
        return [('AgentEvent', Event.CAUSE, agent.id, skill.id)] if skill else []

    # ---------------------------------------------------------------------------------------------- recovering

    def heal(self, agent, target, points, skill=None):
        gain = min(points / target.most_health, 1 - target.health) if target.most_health and not target.is_dead else 0
        if gain <= 0:
            return []
        target.health += gain
        if gain * target.most_health < 0.5:     # clients would show a 0
            return self.describe_health(target)
        target.changed_at = self.clock
        return [*self.name_cause(target, skill), ('AgentValueWithTarget', Event.HEAL, target.id, agent.id, gain)]

    def describe_health(self, agent):
        """Not while a wound or its healing still has to be shown: clients would count that twice."""
        is_shown = self.clock >= agent.changed_at + SHOWN
        return [('AgentValue', Event.HEALTH_FRACTION, agent.id, agent.health)] if is_shown else []

    def rest(self, agent):
        """Now and then, once nobody has struck for a while."""
        if agent.health < 1 and self.clock >= max(agent.struck_at + CALM, agent.rested_at + RESTS):
            agent.rested_at = self.clock
            self.tell(*self.heal(agent, agent, RECOVERS * agent.most_health))

    def raise_up(self, agent, healer):
        """Whoever is alone may have left the game to itself, and is spared until they do something."""
        is_alone = agent.connection and len(agent.company) == 1 and not self.match
        agent.spared_until = math.inf if is_alone else self.clock + SPARED
        self.tell(*self.revive(healer, agent))

    def revive(self, healer, agent, energy=0, skill=None):
        """With half of everything, or by a skill with all of the health and so much energy."""
        if not agent.is_dead:
            return []
        agent.health = 1.0 if skill else 0.5
        agent.rises_until = self.clock + RISES
        if agent.connection:
            agent.connection.rise()
        agent.energy, agent.energy_at = min(energy / agent.most_energy, 1) if skill else 0.5, self.clock
        return [*self.show_state(agent, 'AgentStateFlagsLater'), ('AgentValueWithTarget', Event.HEAL, agent.id, healer.id, agent.health),
                *self.describe_rate(agent), *agent.describe_energy()]

    def pass_time(self, agent):
        """What lasts goes on and ends, and skills have rested."""
        seconds, agent.lived_until = (self.clock - agent.lived_until) / 1000, self.clock
        for used in [used for used, ready in agent.resting.items() if self.clock >= ready]:
            del agent.resting[used]
            agent.send('SkillRechargeClear', agent.id, *used)
        if agent.charges and self.clock >= agent.charged_at + LAPSES:
            agent.charges = {}
            agent.send('AdrenalineClear', agent.id)
        for effect in [effect for effect in agent.effects if self.clock >= effect.ends]:
            self.tell(*self.end_effect(agent, effect))
        part = 0 if agent.is_dead else agent.total('rate') * seconds / agent.most_health
        if part and agent.health + part > 0:
            agent.health = min(agent.health + part, max(agent.health, 1))       # clients foresee it
            agent.struck_at = self.clock if part < 0 else agent.struck_at
        elif part:
            worst = min(agent.effects, key=lambda effect: effect.changes.get('rate', 0))
            self.tell(*self.wound(worst.user, agent, math.inf, worst.skill))

    # ---------------------------------------------------------------------------------------------- what lasts

    def begin_effect(self, target, user, skill, rank, changes, seconds):
        """The same once more only begins anew, unless it is by somebody weaker."""
        former = next((effect for effect in target.effects if effect.skill is skill), None)
        if former and former.rank > rank and former.ends > self.clock + seconds * 1000:
            return []
        effect = former or Effect(skill, rank, user, changes)
        effect.rank, effect.changes, effect.ends = rank, changes, self.clock + seconds * 1000
        if former:
            return [('BuffTargetExtend', target.id, rank, effect.number, seconds), *self.show_changes(target, changes)]
        target.effects.append(effect)
        return [('BuffTargetAddTimed', target.id, skill.id, rank, effect.number, seconds), *self.show_changes(target, changes)]

    def end_effect(self, target, effect):
        if effect not in target.effects:
            return []
        target.effects.remove(effect)
        return [('BuffTargetRemove', target.id, effect.number), *self.show_changes(target, effect.changes)]

    def show_state(self, agent, message='AgentStateFlags'):
        """If it has changed."""
        former, agent.shown_state = agent.shown_state, agent.state
        return [(message, agent.id, agent.state)] if agent.state != former else []

    def show_changes(self, agent, changes):
        """How fast it now walks, strikes and recovers, and the signs beside its name."""
        messages = [] if agent.is_dead else self.show_state(agent)
        if 'speed' in changes:
            self.change_speed(agent)
        if 'pace' in changes:
            messages.append(agent.attack_timing)
        if 'rate' in changes and not agent.is_dead:
            messages += [*self.describe_health(agent), *self.describe_rate(agent)]
        return messages

    @staticmethod
    def describe_rate(agent):
        """Clients forget it when somebody falls."""
        return [('AgentValue', Event.HEALTH_RATE, agent.id, agent.total('rate') / agent.most_health)]

    # ---------------------------------------------------------------------------------------------- skills

    def begin_skill(self, agent, target, skill):
        """What works at once is only told: clients show what begins after the blow or spell in progress."""
        if skill.is_at_once:
            shown = [('AgentEventWithTarget', Event.EFFECT_TOWARDS, agent.id, target.id, skill.look.user)] if skill.look.user else []
            return self.tell(('AgentEvent', Event.SKILL_USED, agent.id, skill.id), *shown)
        agent.gesture = ()
        self.tell(('AgentEventWithTarget', Event.ATTACK_SKILL if skill.type == SkillType.ATTACK else Event.SKILL, agent.id, target.id, skill.id))

    def break_off(self, agent, skill):
        self.tell(('AgentEvent', Event.SKILL_ENDS if skill.type == SkillType.ATTACK else Event.SKILL_CANCELLED, agent.id, 0))

    def end_skill(self, agent, target, skill, rank):
        """All that it does happens now, or when something has flown there."""
        def find_outcome():
            return self.affect_all(agent, target, skill, rank)

        if skill.type == SkillType.ATTACK:
            more = sum(skill.value(deed.much, rank) for deed in skill.deeds if deed.does == 'strike')
            return self.strike(agent, target, skill, more, find_outcome)
        prepared = self.meet_effects(agent, skill)
        done = [] if skill.is_at_once else [('AgentEvent', Event.SKILL_LANDS, agent.id, 0)]
        if skill.look.flight and target is not agent:
            return self.lives.append(Shot(self, agent, target, skill.look.flight, find_outcome, told=[*done, *prepared]))
        return self.tell(*done, *find_outcome(), *prepared)

    def meet_effects(self, agent, skill):
        """What others have done for or against the next spell of somebody; calls and songs renew refrains."""
        messages = []
        for effect in list(agent.effects) if skill.type in SPELLS else ():
            changes = effect.changes
            messages += self.wound(effect.user, agent, changes['echo'], effect.skill) if 'echo' in changes else []
            messages += self.heal(effect.user, agent, changes['hymn'], effect.skill) if 'hymn' in changes else []
            messages += self.end_effect(agent, effect) if changes.keys() & {'hymn', 'thrift'} else []
        if skill.type == SkillType.SONG and (points := gained_energy(agent, PERFECT_PITCH)):
            messages += self.energy(agent, agent, points, skill)
        if skill.type == SkillType.CALL and (most := gained_energy(agent, BEARING)):
            listeners = len(self.find_reached(agent, agent, 'allies')) - 1
            messages += self.energy(agent, agent, min(listeners, most), skill) if listeners else []
        if skill.type in (SkillType.CALL, SkillType.SONG):
            for friend in self.find_reached(agent, agent, 'allies'):
                for effect in [effect for effect in friend.effects if effect.skill.type == SkillType.REFRAIN]:
                    seconds = effect.skill.find_seconds(effect.skill.deeds, effect.rank)
                    messages += self.begin_effect(friend, effect.user, effect.skill, effect.rank, effect.changes, seconds)
        return messages

    def find_reached(self, agent, target, whom):
        if whom in ('self', 'target'):
            return [agent if whom == 'self' else target]
        if whom in ('party', 'pet'):
            return [friend for friend in (agent.company if whom == 'party' else agent.pets) if not friend.is_dead]
        others = [other for other in self.agents.values()
                  if (agent.helps(other) if whom == 'allies' else self.is_opponent(agent, other, target))]
        middle, reach = {'allies': (agent, EARSHOT), 'foes': (agent, RING), 'beside': (target, BESIDE)}[whom]
        return [other for other in others if distance(other.at, middle.at) <= reach]

    def affect_all(self, agent, target, skill, rank):
        messages = []
        for whom in dict.fromkeys(deed.whom for deed in skill.deeds):
            deeds = [deed for deed in skill.deeds if deed.whom == whom]
            if whom in ('near', 'around', 'there'):
                Ground(self, agent, target, skill, rank, deeds)
            else:
                messages += [message for reached in self.find_reached(agent, target, whom)
                             for message in self.affect(agent, reached, skill, rank, deeds)]
        if skill.look.ground:
            messages.append(('GroundEffect', target.spot, agent.id, skill.look.ground, 0, 0))
        return messages

    def affect(self, agent, target, skill, rank, deeds):
        """Those deeds happen to somebody, who shows it."""
        messages = [('AgentEventWithTarget', Event.EFFECT_TOWARDS, target.id, agent.id, skill.look.mark)] if skill.look.mark else []
        for deed in deeds:
            if deed.does in REMOVED:
                messages += self.cleanse(target, REMOVED[deed.does])
            elif deed.does not in (*LASTS, 'strike'):
                messages += getattr(self, deed.does)(agent, target, skill.value(deed.much, rank), skill)
        if agent.harms(target):
            self.provoke(target, agent)
        if (changes := skill.find_changes(deeds, rank)) and not target.is_dead:
            messages += self.begin_effect(target, agent, skill, rank, changes, skill.find_seconds(deeds, rank))
        return messages

    # Each of these is a word of deeds.txt, as are `wound`, `heal` and `revive` above.

    def drain(self, agent, target, points, skill):
        """What the target really loses."""
        before = max(target.health, 0)
        messages = self.wound(agent, target, points, skill)
        return [*messages, *self.heal(agent, agent, (before - max(target.health, 0)) * target.most_health, skill)]

    def energy(self, agent, target, points, skill):
        part = min(points / target.most_energy, 1 - target.rested_energy)
        target.energy, target.energy_at = target.rested_energy + part, self.clock
        return [('AgentValueWithTarget', Event.ENERGY_CHANGE, target.id, agent.id, part), *target.describe_energy()]

    def cleanse(self, target, types):
        """Of one of them, the last."""
        effect = next((effect for effect in reversed(target.effects) if effect.skill.type in types), None)
        return self.end_effect(target, effect) if effect else []

    def interrupt(self, agent, target, points, skill):
        """Whatever it does; if that was a spell, it costs some health."""
        if not target.use or not target.use.has_begun:
            return self.stop_blow(target)
        broken = target.use.skill
        target.use.cancel()
        return self.wound(agent, target, points, skill) if broken.type in SPELLS else []

    def stop_blow(self, agent):
        """One that hasn't landed yet. The next begins from the start."""
        for life in self.lives:
            if life.agent is agent and life.is_striking:
                life.is_fighting = False
                return [('AgentEvent', Event.STOPS, agent.id, 0)]
        return []

    def throw(self, agent, target, seconds, skill):
        """To the ground, if it casts a spell, or did so when the blow began, which takes nearly as long."""
        if target.is_dead or not target.casts and agent.caught is not target:
            return []
        if target.use and target.use.has_begun:
            target.use.cancel()
        target.lies_until = self.clock + seconds * 1000
        self.stop(target)
        return [*self.stop_blow(target), ('AgentValue', Event.FALLS, target.id, seconds), *self.show_state(target)]

    def pounce(self, agent, target, points, skill):
        """The companion goes there, and its next blow is harder."""
        for pet in self.find_reached(agent, target, 'pet'):
            pet.more = points
            next(life for life in self.lives if life.agent is pet).victim = target
        return []

    def call_pet(self, agent, target, points, skill):
        """From wherever it fights, and back to life."""
        if agent.connection and not agent.pets:
            agent.connection.call_pet()
            return []
        messages = []
        for life in [life for life in self.lives if life.agent in agent.pets]:
            life.give_up()
            messages += self.revive(agent, life.agent)
            self.put(life.agent, agent.player.find_place_beside(life))
        return messages

    def spirit(self, agent, target, points, skill):
        """Its level and its time are numbers of the tip, too. It takes the place of a former one."""
        rank = agent.rank(skill)
        level, seconds = scale(skill.row.valueA, rank), scale(skill.row.valueC, rank) * longer(agent, SWORN_DUTY)
        for life in self.lives:
            if isinstance(life, Spirit) and life.source == (agent, skill):
                life.ends = self.clock
        spirit = self.summon(agent, SPIRIT, skill.name, level, SPIRIT_HEALTH * level)
        self.lives.append(Spirit(self, spirit, points, self.clock + seconds * 1000, (agent, skill)))
        return []
