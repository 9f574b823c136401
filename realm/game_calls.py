"""What players tell their party with a click: whom they fight, what they use, and what they have."""

import functools

import coded
from connection import answers, expect
from fights import Ground
from game_mission import FOES
from game_skills import SKILLS
from game_talk import Talk
from person import USUAL_MORALE
from texts import (TEXT_CALL_FALLEN, TEXT_CALL_GO_THERE, TEXT_CALL_HAVE, TEXT_CALL_OTHER_HAS, TEXT_CALL_OTHER_USES,
                   TEXT_CALL_TARGET, TEXT_CALL_USE, TEXT_CALL_USE_ON, TEXT_ENOUGH_FOES_ARE_BEATEN, TEXT_FOES_BEATEN_BY, TEXT_LEVEL,
                   TEXT_MORALE_IS_DOWN, TEXT_MORALE_IS_UP, TEXT_MORE_FOES_ARE_LEFT, TEXT_PROGRESS, TEXT_STAT_ENERGY,
                   TEXT_STAT_HEALTH, TEXT_TWO_THINGS)
from words import AgentType, CallKind

# Texts that they say.
SAYS = {CallKind.IS_DEAD: TEXT_CALL_FALLEN, CallKind.GOES_THERE: TEXT_CALL_GO_THERE, CallKind.TARGET: TEXT_CALL_TARGET}
BLESSING_SKILL = 2854


def name_skill(skill):
    return coded.text(expect(SKILLS.get(skill), f'there is no skill {skill}').name)


def list_things(names):
    return functools.reduce(lambda one, other: coded.text(TEXT_TWO_THINGS, one, other), expect(names, 'there is nothing to tell of'))


def name_agent(agent):
    return agent.item.kind.title if agent.item else coded.say(agent.name)


def list_values(kind, agent):
    """How somebody is."""
    if kind == CallKind.LEVEL:
        return [coded.text(TEXT_LEVEL, agent.level)]
    name, part, most = ((TEXT_STAT_HEALTH, agent.health, agent.most_health) if kind == CallKind.HEALTH else
                        (TEXT_STAT_ENERGY, agent.rested_energy, agent.most_energy))
    return [coded.text(name), coded.text(TEXT_PROGRESS, round(max(part, 0) * most), most)]


class Calls(Talk):
    def call(self, text, *parameters):
        """Each member of the party reads it in an own language."""
        if self.takes_attention():
            self.say('#', coded.text(text, *parameters))

    def call_agent(self, agent, kind=CallKind.TARGET):
        """A key chooses what somebody has called last."""
        if other := self.find(agent):
            self.call(SAYS[kind], name_agent(other))
            if kind == CallKind.TARGET and self.party:
                self.party.tell('PlayerMark', self.number, agent)

    def call_way(self, agent):
        self.call_agent(agent, CallKind.GOES_THERE)

    def call_use(self, skill, target):
        if other := target != self.agent.id and self.find(target):
            self.call(TEXT_CALL_USE_ON, name_skill(skill), name_agent(other))
        else:
            self.call(TEXT_CALL_USE, name_skill(skill))

    def call_things(self, agent, names):
        if agent == self.agent.id:
            self.call(TEXT_CALL_HAVE, list_things(names))
        else:
            other = expect(self.find(agent), f'there is no agent {agent}')
            self.call(TEXT_CALL_OTHER_HAS, name_agent(other), list_things(names))

    def find_mate(self, agent):
        """For what opponents keep to themselves."""
        mate = next((mate for mate in self.agent.company if mate.id == agent), None)
        return expect(mate, f'agent {agent} is not in the party')

    @answers('TargetCall')
    async def call_target(self, kind, agent):
        if kind == CallKind.SKILLS:
            other = self.find_mate(agent)
            self.call_things(agent, [name_skill(skill) for skill, _ in other.bar if skill])
        elif kind == CallKind.MORALE:
            other = expect(self.find(agent), f'there is no agent {agent}')
            is_up = other.player and other.player.morale > USUAL_MORALE
            self.call(TEXT_MORALE_IS_UP if is_up else TEXT_MORALE_IS_DOWN, name_agent(other))
        elif kind == CallKind.FOES:
            self.call(TEXT_ENOUGH_FOES_ARE_BEATEN if self.beaten == FOES else TEXT_MORE_FOES_ARE_LEFT, self.beaten)
        elif kind == CallKind.VALUE:
            other = expect(self.find(agent), f'there is no agent {agent}')
            self.call(TEXT_FOES_BEATEN_BY, name_agent(other), other.player.felled if other.player else 0)
        elif kind in (CallKind.HEALTH, CallKind.ENERGY, CallKind.LEVEL):
            other = self.find_mate(agent) if kind == CallKind.ENERGY else self.find(agent)
            expect(other and other.kind == AgentType.CHARACTER, f'agent {agent} is nobody')
            self.call_things(agent, list_values(kind, other))
        elif kind == CallKind.BLESSING:
            self.call_things(agent, [name_skill(BLESSING_SKILL)])
        else:
            expect(kind in SAYS, f'there is no call {kind}')
            self.call_agent(agent, kind)

    @answers('BuffAnnounce')
    async def call_what_is_kept_up(self, agent, buff):
        kept = next((life.skill for life in self.place.lives
                     if isinstance(life, Ground) and (life.user.id, life.number) == (agent, buff)), None)
        self.call_things(agent, [name_skill(expect(kept, f'nobody keeps up effect {buff}').id)])

    @answers('BuffAnnounceSkill')
    async def call_effect(self, agent, skill):
        self.call_things(agent, [name_skill(skill)])

    @answers('SkillMonitorAnnounce')
    async def call_foreign_use(self, agent, skill):
        other = expect(self.find(agent), f'there is no agent {agent}')
        self.call(TEXT_CALL_OTHER_USES, name_agent(other), name_skill(skill))

    @answers('WeaponSetAnnounce')
    async def call_weapons(self, agent, *items):
        self.call_things(agent, [self.inventory.find(item).kind.title for item in items if item])
