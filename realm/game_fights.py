"""What players do in fights: blows, skills, and what they keep up."""

import math

from connection import Refused, answers, command, expect
from deeds import find_skill
from fights import SPARED, Ground
from game_skills import NO_SKILL, SKILLS
from person import Person
from use import find_line
from wire import fill
from words import SkillTarget


class Combat(Person):
    def list_minion(self, agent):
        """Somebody who serves the player, in the party's window."""
        self.minions, self.served_party = [*self.minions, agent], self.party
        match, key = self.place.match, self.party.id
        if match:                   # there the client knows the parties by their teams
            key = match.find_team(self.agent)
        else:
            self.send(*fill('MatchPartyAdd', party=key, partyKey=key))
        self.send('MinionAdd', agent.id, key, agent.spawn_value)

    def list_minions_anew(self):
        """In a party that the player has joined. Clients list somebody in another one only after they have seen them go."""
        here, self.minions = [agent for agent in self.minions if agent.id in self.place.agents], []
        self.place.tick()
        for agent in here:
            self.send_together([('AgentRemove', agent.id), ('AgentGone', agent.id), *self.place.appearance(agent)])
            self.list_minion(agent)

    def can_act(self):
        return self.life and not self.agent.is_down

    def is_alive(self):
        return self.life and not self.agent.is_dead

    def try_skill(self, life, skill, copy, target):
        """As a player asks, also for a hero."""
        expect(life and not life.agent.is_dead, 'the dead use no skills')
        expect((skill, copy) in life.agent.bar and (skill, copy) != NO_SKILL and (skill, copy) not in life.agent.resting,
               f'{life.agent.name} can not use skill {skill} now')
        foe = self.find(target)
        if foe and life.agent.harms(foe) and find_skill(skill).target == SkillTarget.ENEMY:
            life.choose_foe(foe)
        life.use(skill, copy, foe, self)

    @answers('Attack')
    async def attack(self, agent, tells_party):
        """Friends are no targets."""
        victim = self.find(agent)
        if tells_party:
            self.call_agent(agent)
        if self.is_alive() and victim and self.agent.harms(victim):
            self.agent.spared_until = 0
            self.leave_deed()
            self.life.forget_skills(victim)
            self.life.victim = self.life.meant = victim
            self.life.strikes_back = False
            self.place.tick()
            self.life.live()                # until the next step, whoever runs would run on
            if self.agent.use and self.agent.use.has_begun:         # it waits for that
                self.end_key_walk()
        else:
            self.end_key_walk()

    @answers('SkillUse')
    async def use_skill(self, skill, copy, target, tells_party):
        expect(skill in SKILLS, f'there is no skill {skill}')
        if tells_party:
            self.call_use(skill, target)
        try:
            self.try_skill(self.life, skill, copy, target)
            if self.agent.use and find_skill(skill).stops:
                self.leave_deed()
                if self.agent.use.next:         # it waits for one that began on the way
                    self.end_key_walk()
        except Refused:
            self.send('SkillPendingRemove', self.agent.id, skill, copy)
            if find_skill(skill).stops:
                self.end_key_walk()
            raise

    @answers('AttackSkillUse')
    async def use_attack_skill(self, skill, copy, target, tells_party):
        await self.use_skill(skill, copy, target, tells_party)

    @answers('ActionCancel')
    async def cancel(self):
        self.stop_acting()

    def stop_acting(self, walks=False):
        """Whoever goes elsewhere or does something else breaks off a spell, too, but not what one can use on the way. Who only watches
        does nothing."""
        if not self.life:
            return
        self.life.give_up()
        self.agent.spared_until = min(self.agent.spared_until, self.place.clock + SPARED)
        while self.agent.use and (self.agent.use.skill.stops or not walks):
            self.agent.use.cancel()
        for following in reversed(find_line(self.agent)[1:]):
            if following.skill.stops:
                following.cancel()
        self.leave_deed()

    def start(self, deed):
        if self.life:
            self.stop_acting(walks=True)
            self.end_key_walk()
        super().start(deed)

    def leave_deed(self):
        """Else one would go back to somebody in the middle of a fight."""
        if self.deed:
            self.deed.cancel()

    @answers('BuffDrop')
    async def let_go(self, buff):
        """Of something that the player keeps up."""
        ground = next((life for life in self.place.lives
                       if isinstance(life, Ground) and (life.user, life.number) == (self.agent, buff)), None)
        expect(ground, f'effect {buff} is not kept up by {self.name}').end()

    @command('fall')
    def be_beaten(self):
        """you have just been beaten"""
        expect(self.place.map.kind, 'nobody fights here')
        self.agent.spared_until = 0
        self.place.hurt(self.agent, self.agent, math.inf)
        return f'{self.name} has fallen'
