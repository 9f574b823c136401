"""What characters have learnt: professions, the ranks of their attributes, and the skills in their bar.

Clients show a change at once, and number those of ranks; each is confirmed, and followed by how things are.
"""

import random
from types import SimpleNamespace

import coded
from connection import answers, command, expect
from mastery import DISTILLATION, POTIONS, list_ranks, strengthen
from person import Person
from shared import read_table
from texts import (TEXT_RANKS_ARE_LOWER, TEXT_SKILLS_ARE_RIVALS, TEXT_SKILLS_ARE_UNKNOWN, TEXT_SKILL_LEARNED,
                   TEXT_SKILL_NEEDS_PROFESSION)
from words import PointCounter, RivalTitle, SkillFlags

COSTS = 1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20      # of each rank
MOST_POINTS = 200
PROFESSIONS = range(1, 11)
NO_SKILL = 0, 0                         # in a slot of the bar: its number, and which copy
PROFESSION_SKILLS, LESSONS = 150, 12        # times the profession: its first row in data/tables/Skill.txt
SLOTS = 8                               # of a bar
LONGEST_WAY = 5000                      # of messages to the client and back, in milliseconds
RIVALS = {*vars(RivalTitle).values()}
ATTRIBUTES, SKILLS = read_table('Attrib'), read_table('Skill')


def count_points(level):
    """Those that each level after the first has brought, as clients tell it."""
    return sum(5 if each <= 10 else 10 if each <= 15 else 15 for each in range(2, level + 1))


def cost(ranks):
    return sum(sum(COSTS[:rank]) for rank in ranks.values())


def make_ranks(level, profession, secondary):
    """Of somebody who doesn't choose them: about as many as players have in the attributes that they use."""
    return {number: level // 2 for number, attribute in ATTRIBUTES.items()
            if attribute.profession == profession or attribute.profession == secondary and not attribute.isPrimary}


def go_together(skill, other):
    """In one bar."""
    first, second = SKILLS[skill], SKILLS[other]
    return skill != other and not first.flags & second.flags & SkillFlags.ELITE and {first.title, second.title} != RIVALS


def leave_fitting(skills, *professions):
    """The places of others are empty: those that these professions can't use, and that can't stand beside one before them."""
    left = []
    for skill in skills:
        fits = SKILLS[skill].profession in (0, *professions) and all(go_together(skill, other) for other in filter(None, left))
        left.append(skill if fits else 0)
    return left


class Skills(Person):
    corrected_until = 0     # by the clock of the place: until then the client may have another bar
    unplaced = 0            # the skill that has no room in the bar, until the player says where to put it

    @property
    def most_points(self):
        return min(count_points(self.ticket.character.level), MOST_POINTS)

    @property
    def free_points(self):
        return self.most_points - cost(self.ticket.character.ranks)

    def show_skills(self):
        character, agent = self.ticket.character, self.agent.id
        if not self.may_have(character.ranks):      # kept from when there were more points
            character.ranks = {}
        self.clear_unusable()
        self.send('AttributePoints', agent, self.free_points, self.most_points)
        self.show_professions()
        self.send('ProfessionSecondaryBits', agent, sum(1 << other for other in PROFESSIONS if other != character.profession))
        known = sum(1 << skill for skill in set(character.skills))
        self.send('KnownSkillLoad', [known >> bit & 0xFFFFFFFF for bit in range(0, known.bit_length(), 32)])
        self.show_bar(is_new=1)

    def show_professions(self):
        character = self.ticket.character
        self.send('ProfessionSet', self.agent.id, character.profession, character.secondary_profession, 0)
        self.send('AttributeRanks', self.agent.id, list_ranks(character.ranks))

    def show_bar(self, is_new=0):
        skills, copies = zip(*self.ticket.character.bar)
        self.send('SkillBarLoad', self.agent.id, skills, copies, is_new)

    # ---------------------------------------------------------------------------------------------- attributes

    def may_have(self, ranks):
        """Whether the character's professions and points allow these."""
        character = self.ticket.character
        professions = character.profession, character.secondary_profession
        return cost(ranks) <= self.most_points and all(
            attribute in ATTRIBUTES and 0 <= rank <= len(COSTS) and
            ATTRIBUTES[attribute].profession in professions[:1 if ATTRIBUTES[attribute].isPrimary else 2]
            for attribute, rank in ranks.items())

    def show_free_points(self):
        """After ranks have changed, on which one's energy may depend."""
        self.send('AttributeFreePoints', self.agent.id, self.free_points)
        self.show_energy(self.agent)

    def change_rank(self, attribute, change, difference):
        character, agent = self.ticket.character, self.agent.id
        ranks = {**character.ranks, attribute: character.ranks.get(attribute, 0) + difference}
        if self.may_have(ranks):
            character.ranks = {attribute: rank for attribute, rank in ranks.items() if rank}
        self.send('AttributeChangeDone', agent, change)
        stronger = strengthen(character.ranks)
        for each in POTIONS if attribute == DISTILLATION else [attribute]:
            self.send('AttributeRank', agent, each, character.ranks.get(each, 0), stronger.get(each, 0))
        self.show_free_points()

    @answers('AttributeRaise')
    async def raise_attribute(self, agent, change, attribute):
        self.change_rank(attribute, change, 1)

    @answers('AttributeLower')
    async def lower_attribute(self, agent, change, attribute):
        self.change_rank(attribute, change, -1)

    @answers('AttributeSetAll')
    async def set_attributes(self, agent, attributes, ranks):
        """As a template has them. One of somebody higher needs more points than there are: the highest ranks give way."""
        wanted = {attribute: min(rank, len(COSTS)) for attribute, rank in zip(attributes, ranks)}
        expect(all(self.may_have({attribute: 0}) for attribute in wanted), 'there are no such attributes for this character')
        if cost(wanted) > self.most_points:
            self.tell_why_not(TEXT_RANKS_ARE_LOWER)
        while cost(wanted) > self.most_points:
            wanted[max(wanted, key=wanted.get)] -= 1
        self.ticket.character.ranks = {attribute: rank for attribute, rank in wanted.items() if rank}
        self.show_professions()
        self.show_free_points()

    @answers('ProfessionSet')
    async def choose_profession(self, agent, profession):
        """Ranks that only the former one had are given back, and its skills leave the bar: without any, clients may be ahead of it."""
        character = self.ticket.character
        expect(agent == self.agent.id and profession in PROFESSIONS and profession != character.profession,
               f'{profession} is no second profession')
        character.secondary_profession = profession
        character.ranks = {attribute: rank for attribute, rank in character.ranks.items() if self.may_have({attribute: rank})}
        self.show_professions()
        self.show_free_points()
        self.place.tell(('AgentProfessions', self.agent.id, character.profession, profession))
        former = character.bar
        self.clear_unusable()
        if character.bar != former:
            self.correct_bar()
        self.show_lessons()

    # ---------------------------------------------------------------------------------------------- new skills

    def earn_skill_points(self, count):
        character = self.ticket.character
        character.skill_points, character.earned_points = character.skill_points + count, character.earned_points + count
        for counter in PointCounter.FREE_SKILL_POINTS, PointCounter.SKILL_POINTS:
            self.send('PointCounterAdd', counter, count)
        self.show_lessons()

    def find_lessons(self, trainer):
        """What everybody can learn there, and the first skills of each of the player's professions."""
        character = self.ticket.character
        return [*trainer.teaches, *(PROFESSION_SKILLS * profession + number for number in range(LESSONS)
                                    for profession in (character.profession, character.secondary_profession) if profession)]

    def take_lesson(self, skill):
        """For a skill point."""
        self.ticket.character.skill_points -= 1
        self.send('PointCounterAdd', PointCounter.FREE_SKILL_POINTS, -1 & 0xFFFFFFFF)
        self.learn_and_place(skill)

    def suits(self, skill):
        """One of the character's professions, which may change."""
        return leave_fitting([skill], self.ticket.character.profession, self.ticket.character.secondary_profession) == [skill]

    def find_rival(self, skill):
        """One in the bar beside which it can't stand, or None."""
        return next((other for other, _ in self.ticket.character.bar if other and not go_together(skill, other)), None)

    def learn(self, skill):
        """It goes into the bar while there is room, and nothing there that it can't stand beside."""
        character = self.ticket.character
        character.skills = (*character.skills, skill)
        self.send('KnownSkillAdd', skill, 1)
        if not self.suits(skill):
            self.tell_why_not(TEXT_SKILL_NEEDS_PROFESSION)
        elif rival := self.find_rival(skill):
            self.tell_why_not(TEXT_SKILLS_ARE_RIVALS, *(coded.text(SKILLS[each].name) for each in (skill, rival)))
        elif NO_SKILL in character.bar:
            self.place_skill(skill, character.bar.index(NO_SKILL))

    def learn_and_place(self, skill):
        """A window asks where, if the bar is full."""
        if NO_SKILL not in self.ticket.character.bar and self.suits(skill) and not self.find_rival(skill):
            self.unplaced = skill
            self.send('SkillTest', self.agent.id, skill)
        self.learn(skill)

    def place_skill(self, skill, slot):
        bar = self.ticket.character.bar
        self.set_bar(self.agent.id, [*bar[:slot], (skill, 0), *bar[slot + 1:]])
        self.correct_bar()

    @answers('SkillPlaceAnswer')
    async def choose_place(self, slot):
        """None is a slot that there isn't."""
        skill, self.unplaced = self.unplaced, 0
        expect(skill, 'no skill waits for a place')
        if (skill, 0) in self.ticket.character.bar:       # the player has put it there meanwhile
            self.swap(self.agent.id, (skill, 0), slot)
            self.correct_bar()
        elif slot < len(self.ticket.character.bar):
            self.place_skill(skill, slot)

    def offer_skills(self, fallen):
        """Offers one of them, unless all are known or a window offers them already. Whoever has declined them hears of them again only
        after going for somebody who has them: others come by themselves, again and again."""
        new = set(fallen.skills) - set(self.ticket.character.skills)
        if new <= set(self.captured) or new <= self.declined and self.life.meant is not fallen:
            return
        if self.captured:               # else the client would decline, which could mean the new offer
            self.send('SkillCaptureEnd')
        self.captured = fallen.skills
        self.send('SkillCaptureListA', fallen.skills)
        self.send('SkillCaptureListB', [fallen.id])
        self.send('SkillCaptureOffer')

    def offer_again(self):
        """What one hasn't chosen from before the line broke, say."""
        skills, self.captured = self.captured, ()
        self.offer_skills(SimpleNamespace(id=self.agent.id, skills=skills))

    @command('capture')
    def offer_by_command(self):
        """skills, as if somebody who used them had fallen"""
        self.declined = frozenset()
        first = PROFESSION_SKILLS * random.choice(PROFESSIONS)
        self.offer_skills(SimpleNamespace(id=self.agent.id, skills=[first, first + 1, first + 2]))
        return f'skills {first} to {first + 2} are there to capture'

    @answers('SkillCaptureChoose')
    async def capture(self, skill):
        expect(skill in self.captured and skill not in self.ticket.character.skills, f'skill {skill} is not there to capture')
        self.captured = ()
        if skill not in self.ticket.account.skills:
            self.ticket.account.skills.add(skill)
            self.end_greeting()
            self.send('SkillUnlocked', skill, 0)
        else:                           # clients announce only what is new to the account
            self.notify(TEXT_SKILL_LEARNED, coded.text(SKILLS[skill].name))
        self.learn_and_place(skill)

    @answers('SkillCaptureCancel')
    async def capture_nothing(self):
        self.captured, self.declined = (), self.declined | set(self.captured)

    # ---------------------------------------------------------------------------------------------- the bar

    def leave_known(self, skills, known):
        """As many as there are slots, and whether that is all of them: the places of others are empty, as the player is told. Somebody
        may have typed a build whose skills can't stand together."""
        found = [skill if skill in known else 0 for skill in skills]
        if found != [*skills]:
            self.tell_why_not(TEXT_SKILLS_ARE_UNKNOWN)
        fitting = leave_fitting(found, *PROFESSIONS)
        return [*fitting, *[0] * SLOTS][:SLOTS], fitting == [*skills]

    def clear_unusable(self):
        """Skills leave the bar that could not be put there, as those of other professions: it could not be changed with them."""
        character = self.ticket.character
        fitting = leave_fitting([skill for skill, _ in character.bar], character.profession, character.secondary_profession)
        character.bar = [used if skill else NO_SKILL for used, skill in zip(character.bar, fitting)]

    def set_bar(self, agent, bar):
        """Whoever asks for what can't be sees the bar as it is."""
        skills = [skill for skill, copy in bar]
        if (agent != self.agent.id or not {0, *self.ticket.character.skills}.issuperset(skills)
                or skills != leave_fitting(skills, *PROFESSIONS)):
            self.correct_bar()
        elif not all(map(self.suits, skills)):
            self.tell_why_not(TEXT_SKILL_NEEDS_PROFESSION)
            self.correct_bar()
        else:
            self.ticket.character.bar = bar
            if self.place.clock < self.corrected_until:
                self.show_bar()

    def correct_bar(self):
        """The client may have changed its own again before it hears of this, and then hears of that, too."""
        self.corrected_until = self.place.clock + LONGEST_WAY
        self.show_bar()

    def swap(self, agent, skill, slot):
        """A skill and its copy, with what another slot holds."""
        bar = list(self.ticket.character.bar)
        if skill in bar and slot < len(bar):
            other = bar.index(skill)
            bar[slot], bar[other] = bar[other], bar[slot]
            self.set_bar(agent, bar)
        else:
            self.correct_bar()

    @answers('SkillBarSetSlot')
    async def put_skill(self, agent, slot, skill, copy):
        bar = self.ticket.character.bar
        expect(slot < len(bar), f'there is no slot {slot}')
        self.set_bar(agent, [*bar[:slot], (skill, copy), *bar[slot + 1:]])

    @answers('SkillBarSetAll')
    async def put_skills(self, agent, skills):
        """As a template has them, without those that one doesn't know."""
        skills, is_whole = self.leave_known(skills, list(filter(self.suits, self.ticket.character.skills)))
        self.set_bar(agent, [(skill, 0) for skill in skills])
        if not is_whole:
            self.correct_bar()

    @answers('SkillBarSwap')
    async def swap_skills(self, agent, skill, copy, other, other_copy):
        bar = self.ticket.character.bar
        self.swap(agent, (skill, copy), bar.index((other, other_copy)) if (other, other_copy) in bar else len(bar))

    @answers('SkillBarMove')
    async def move_skill(self, agent, skill, copy, slot):
        self.swap(agent, (skill, copy), slot)

    # ---------------------------------------------------------------------------------------------- commands

    @command('skills')
    def list_skills(self):
        """tells free points, the ranks of attributes, and the bar with its copies"""
        character = self.ticket.character
        ranks = ''.join(f' {attribute}:{rank}' for attribute, rank in sorted(character.ranks.items()))
        return f'free {self.free_points} ranks{ranks} bar' + ''.join(f' {skill}.{copy}' for skill, copy in character.bar)
