"""How somebody uses a skill: comes near, begins, and it happens; or why not."""

from deeds import FOREVER, SPELLS
from mastery import DEEP_ROOTS, DEVOTION, DRUID, FORESIGHT, ORACLE, less
from motion import distance
from texts import (TEXT_COMPANION_HAS_FALLEN, TEXT_NOBODY_FALLEN, TEXT_NO_ADRENALINE, TEXT_NO_COMPANION, TEXT_NO_ENEMY,
                   TEXT_NO_ENERGY, TEXT_OPENING_ATTACK_FIRST, TEXT_SECOND_ATTACK_FIRST, TEXT_SKILL_NOT_IN_MATCHES,
                   TEXT_WRONG_WEAPON)
from words import AgentEventKind as Event, SkillFlags, SkillTarget, SkillType

FALLEN = SkillTarget.DEAD_PARTY_MEMBER
REACH = 1000
TOLD_BEFORE = 100               # milliseconds, so that clients know in time
OUT_OF_TURN = {2: TEXT_OPENING_ATTACK_FIRST, 3: TEXT_SECOND_ATTACK_FIRST}       # of the second and the third attack in a row
COMBO_LASTS = 20_000


def find_line(agent):
    """The one that it uses or goes to use, and those that wait behind it."""
    line = [agent.use] if agent.use else []
    while line and line[-1].next:
        line.append(line[-1].next)
    return line


def show_orders(agent):
    """One skill of a hero has a sign: what the player wanted last, as long as it isn't over."""
    agent.send('SkillActiveClear', agent.id)
    left = next(reversed(find_line(agent)), None)
    if left and left.player:
        agent.send('SkillActiveSet', agent.id, left.skill.id, left.copy)


class Use:
    def __init__(self, life, skill, copy, target, player=None):
        """The player, if one asked for it, is told why it fails."""
        self.life, self.skill, self.copy, self.player = life, skill, copy, player
        self.place, self.agent = life.place, life.agent
        self.target, self.next, self.lands = self.find_target(target), None, 0
        self.following = self.target        # whom one fights after an attack

    @property
    def has_begun(self):
        return bool(self.lands)

    def find_target(self, chosen):
        """Who was chosen, if the skill is for them, or else who is meant; None when there is nobody."""
        agent, kind = self.agent, self.skill.target
        if kind == SkillTarget.NOBODY:
            return agent
        if kind == SkillTarget.FRIEND:
            return chosen if chosen and agent.helps(chosen) else agent
        if kind == SkillTarget.ENEMY:
            return next((foe for foe in (chosen, self.life.victim) if foe and agent.harms(foe)), None)
        fallen = [friend for friend in agent.company if friend.is_dead and friend is not agent] if kind == FALLEN else []
        people = [friend for friend in fallen if friend not in friend.player.minions]       # pets rise by themselves
        return chosen if chosen in fallen else min(people, key=lambda friend: distance(friend.at, agent.at), default=None)

    def find_hindrance(self):
        """A text that says why it can't begin."""
        agent, skill, target = self.agent, self.skill, self.target
        if not target or self.has_lost_target:
            return TEXT_NOBODY_FALLEN if skill.target == FALLEN else TEXT_NO_ENEMY
        if (skill.does('pounce') or any(deed.whom == 'pet' for deed in skill.deeds)) and all(pet.is_dead for pet in agent.pets):
            return TEXT_COMPANION_HAS_FALLEN if agent.pets else TEXT_NO_COMPANION
        if not skill.fits(agent):
            return TEXT_WRONG_WEAPON
        if self.place.match and skill.row.flags & SkillFlags.THREE_ON_BAR:      # clients bar these there
            return TEXT_SKILL_NOT_IN_MATCHES
        if self.is_out_of_turn:
            return OUT_OF_TURN[skill.row.comboState]
        if agent.charges.get((skill.id, self.copy), 0) < skill.adrenaline:
            return TEXT_NO_ADRENALINE
        return TEXT_NO_ENERGY if self.energy > agent.rested_energy * agent.most_energy else 0

    @property
    def is_out_of_turn(self):
        """Second attacks follow opening ones on the same foe, and third ones follow those."""
        met, step, until = self.agent.combo
        follows = met is self.target and self.place.clock < until and step == self.skill.row.comboState - 1
        return self.skill.row.comboState in OUT_OF_TURN and not follows

    def continues(self, other):
        """The next attack of a row: it can be asked for before the other one has landed."""
        step = self.skill.row.comboState
        return step in OUT_OF_TURN and other.skill.row.comboState == step - 1 and other.target is self.target

    @property
    def has_lost_target(self):
        """Who has gone, died or risen since the player asked for it."""
        return self.target.id not in self.place.agents or self.target.is_dead != (self.skill.target == FALLEN)

    def is_in_vain(self):
        """Whether nobody else would feel it."""
        return self.has_lost_target and (self.target.id not in self.place.agents or
                                         all(deed.whom == 'target' for deed in self.skill.deeds))

    @property
    def energy(self):
        skill, agent = self.skill, self.agent
        part = less(agent, DEEP_ROOTS) if skill.row.profession == DRUID else 1
        part *= less(agent, DEVOTION) if skill.type == SkillType.BLESSING else 1
        return max(round(skill.energy * part) - (agent.total('thrift') if skill.type in SPELLS else 0), 0)

    def live(self):
        """False while the user does something else first."""
        place, agent, skill = self.place, self.agent, self.skill
        if self.lands:
            if self.is_in_vain():
                self.cancel()
            elif place.clock >= self.lands:
                self.finish()
            return True
        if reason := self.find_hindrance():
            if self.player and not (self.target and self.has_lost_target):
                self.player.tell_why_not(reason)
            if self.player and self.player.agent is agent and skill.stops:
                self.player.end_key_walk()
            self.cancel()
            self.life.stop_pursuit(self.target)
            return False
        hurries = skill.does('interrupt', 'throw')          # behind a blow, they would come too late
        waits = not skill.is_at_once and self.life.is_striking and not hurries
        if waits and self.life.aim is self.target:          # who may go on meanwhile
            return False
        reach = agent.reach(self.target) if skill.type == SkillType.ATTACK else REACH
        if self.life.pursue(self.target, reach):
            return True
        if waits:
            return False
        if hurries and not skill.is_at_once:
            place.tell(*place.stop_blow(agent))
        self.begin()
        return True

    def begin(self):
        place, agent, skill = self.place, self.agent, self.skill
        used = skill.id, self.copy
        agent.spared_until = 0
        agent.caught = self.target if self.target.casts else None
        agent.spend(self.energy)
        if self.energy:
            agent.send_together(agent.describe_energy())
        if skill.adrenaline:
            agent.discharge(used)
        if skill.stops:
            place.stop(agent)
        seconds = skill.seconds
        if skill.type in SPELLS and skill.row.profession == ORACLE and agent.mastery(FORESIGHT):
            seconds *= less(agent, FORESIGHT)
            place.tell(('AgentValue', Event.SKILL_SECONDS, agent.id, seconds))
        place.begin_skill(agent, self.target, skill)
        milliseconds = agent.interval / 2 if skill.type == SkillType.ATTACK else seconds * 1000
        self.lands = place.clock + max(milliseconds - TOLD_BEFORE, 0)
        if not milliseconds:
            self.finish()

    def finish(self):
        place, agent, skill = self.place, self.agent, self.skill
        used = skill.id, self.copy
        self.leave()
        if skill.rests == FOREVER:
            agent.resting[used] = float('inf')
            agent.send('SkillRechargeDisable', agent.id, *used)
        elif skill.rests:
            agent.resting[used] = place.clock + skill.rests * 1000
            agent.send('SkillRechargeStart', agent.id, *used, skill.rests)
        if skill.type == SkillType.ATTACK:
            if self.following:
                self.life.go_on_after_blow(self.following)
            agent.combo = self.target, skill.row.comboState, place.clock + COMBO_LASTS
        place.end_skill(agent, self.target, skill, agent.rank(skill))

    def cancel(self):
        """Before it began, nothing was paid. The next attack of its row can't come without it, and needs no reason of its own."""
        if self.next and self.next.continues(self):
            self.next.cancel()
        if self.lands:
            self.place.break_off(self.agent, self.skill)
        self.leave()

    def leave(self):
        """Another one may wait."""
        if self.agent.use is self:
            self.agent.use = self.next
        for before in find_line(self.agent):
            if before.next is self:
                before.next = self.next
        if self.player and self.player.agent is self.agent:
            self.agent.send('SkillPendingRemove', self.agent.id, self.skill.id, self.copy)
        elif self.player:
            show_orders(self.agent)
