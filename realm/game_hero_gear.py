"""What heroes have: weapons and armour from their player's bags, and a bar of skills that the account has unlocked."""

from connection import Refused, answers, expect
from game_heroes import Heroes
from game_skills import LONGEST_WAY, PROFESSIONS, SLOTS, Skills, leave_fitting, make_ranks
from inventory import HANDS, NOWHERE
from mastery import list_ranks
from texts import TEXT_HEROES_KEEP_ARMOR
from words import ItCliContainerKind

FIRST_CONTAINER = 1000      # behind those of the player; each hero has one


class HeroGear(Heroes, Skills):
    def bring_hero(self, ally):
        agent, worn = ally.agent.id, ally.agent.inventory.equipment
        belongs_to_other = 1
        self.send('InventoryCreate', agent, belongs_to_other)
        self.send('ContainerAdd', agent, ItCliContainerKind.EQUIPMENT, 0, self.find_container(ally), len(worn.slots), 0)
        for item in worn.items:
            if item.slot >= HANDS and not ally.hero.character and self.inventory.room:      # the player's, from former times
                self.inventory.receive(ally.agent.inventory.give(item))
            else:
                self.show_hero_item(ally, item)
        super().bring_hero(ally)
        self.show_hero_ranks(ally)

    def show_hero_ranks(self, ally):
        ranks = ally.agent.ranks = make_ranks(ally.hero.level, *ally.agent.professions)
        self.send('AttributeRanks', ally.agent.id, list_ranks(ranks, has_points=False))
        self.show_energy(ally.agent)        # which they may raise

    def dismiss(self, ally):
        super().dismiss(ally)
        self.send('InventoryDestroy', ally.agent.id)

    @staticmethod
    def find_container(ally):
        return FIRST_CONTAINER + ally.hero.id

    def show_hero_item(self, ally, item):
        self.send(*item.description)
        self.send('ItemPlace', ally.agent.id, item.id, self.find_container(ally), item.slot)

    def find_hero_ally(self, agent):
        ally = self.find_ally(agent)
        return expect(ally.hero and ally, f'{ally.agent.name} is no hero')

    # ---------------------------------------------------------------------------------------------- what they wear

    @answers('HeroItemEquip')
    async def equip_hero(self, agent, item):
        """Also what somebody else holds."""
        ally, item = self.find_hero_ally(agent), self.find_thing(item)
        self.check_hero_wears(item.kind)
        self.hand_over(item, ally.agent)

    def check_hero_wears(self, kind):
        if HANDS <= kind.body_slot < NOWHERE:
            self.tell_why_not(TEXT_HEROES_KEEP_ARMOR)
            raise Refused('heroes keep their own armour')

    def hand_over(self, item, wearer):
        """To a hero, or from one. What was worn there lies where the item was."""
        gears = {agent.inventory: agent for agent in (self.agent, *(ally.agent for ally in self.heroes))}
        source = next(gear for gear in gears if item in gear.items)
        target, place, slot = wearer.inventory, (item.container, item.slot), item.kind.body_slot
        expect(slot < HANDS and source is not target, f'{wearer.name} can not wear {item.kind.name} now')
        self.check_is_made_for(item.kind)
        former = target.equipment.slots[slot]
        source.give(item)
        if former:
            if wearer is not self.agent:
                self.send('ItemTake', wearer.id, former.id)     # clients put nothing where something lies
            source.receive(target.give(former), place)
        target.receive(item, (target.equipment, slot))
        for thing in item, former:
            for ally in self.heroes:
                if thing in ally.agent.inventory.equipment.items:
                    self.show_hero_item(ally, thing)
        for gear in source, target:
            self.show_equipment(gears[gear])

    @answers('HeroItemUnequip')
    async def unequip_hero(self, agent, equipment_slot, container, slot):
        ally = self.find_hero_ally(agent)
        gear, (target, slot) = ally.agent.inventory, self.inventory.find_place(container, slot)
        item = expect(equipment_slot < NOWHERE and gear.equipment.slots[equipment_slot], 'nothing is worn there')
        if other := target.slots[slot]:
            expect(other.kind.body_slot == equipment_slot, f'{other.kind.name} is not worn there')
            return await self.equip_hero(agent, other.id)
        self.inventory.check_fit(item, target, slot)
        self.inventory.receive(gear.give(item), (target, slot))
        self.show_equipment(ally.agent)

    @answers('CommanderDropBundle')
    async def put_down_of_hero(self, agent):
        ally = self.find_hero_ally(agent)
        self.place.put_down(expect(ally.agent.bundle and ally.agent, f'{ally.agent.name} carries nothing'))

    # ---------------------------------------------------------------------------------------------- their bars

    def find_known(self, ally):
        """Mercenaries bring along what they have learnt."""
        return self.unlocked.union(ally.hero.character.skills if ally.hero.character else ())

    def change_hero_bar(self, agent, skills, unused):
        """The client shows a change at once, and sees the bar as it is when that can't be. What the hero may not use by itself has
        a bit for each slot."""
        ally = self.find_hero_ally(agent)
        chosen = [skill for skill in skills if skill]
        if self.find_known(ally).issuperset(chosen) and chosen == leave_fitting(chosen, *ally.agent.professions):
            ally.agent.skills = self.ticket.character.hero_bars[ally.hero.id] = skills
            self.ticket.character.unused[ally.hero.id] = unused
            if self.place.clock < ally.corrected_until:
                self.show_hero_bar(ally)
        else:
            self.correct_hero_bar(ally)

    def correct_hero_bar(self, ally):
        """As with the own one: the client may have changed it again before it hears of this."""
        ally.corrected_until = self.place.clock + LONGEST_WAY
        self.show_hero_bar(ally)

    def exchange_hero_skills(self, agent, skill, slot):
        """With what the hero was told of them."""
        ally = self.find_hero_ally(agent)
        bar, unused = list(ally.agent.skills), self.find_unused(ally)
        if skill in bar and slot < SLOTS:
            other = bar.index(skill)
            bar[slot], bar[other] = bar[other], bar[slot]
            if (unused >> slot ^ unused >> other) & 1:
                unused ^= 1 << slot | 1 << other
            self.change_hero_bar(agent, bar, unused)
        else:
            self.correct_hero_bar(ally)

    @answers('ProfessionSet')
    async def choose_profession(self, agent, profession):
        if agent == self.agent.id:
            return await super().choose_profession(agent, profession)
        ally, character = self.find_hero_ally(agent), self.ticket.character
        expect(profession in PROFESSIONS and profession != ally.hero.profession, f'{profession} is no second profession')
        character.hero_professions[ally.hero.id] = profession
        ally.hero = self.find_hero(ally.hero.id)
        self.show_hero_professions(ally)
        self.show_hero_ranks(ally)
        former = ally.agent.skills
        ally.agent.skills = character.hero_bars[ally.hero.id] = leave_fitting(former, *ally.agent.professions)
        return former == ally.agent.skills or self.correct_hero_bar(ally)

    @answers('SkillBarSetSlot')
    async def put_skill(self, agent, slot, skill, copy):
        if agent == self.agent.id:
            return await super().put_skill(agent, slot, skill, copy)
        ally = self.find_hero_ally(agent)
        bar = ally.agent.skills
        expect(slot < SLOTS, f'there is no slot {slot}')
        return self.change_hero_bar(agent, [*bar[:slot], skill, *bar[slot + 1:]], self.find_unused(ally) & ~(1 << slot))

    @answers('SkillBarSetAll')
    async def put_skills(self, agent, skills):
        if agent == self.agent.id:
            return await super().put_skills(agent, skills)
        ally = self.find_hero_ally(agent)
        skills, is_whole = self.leave_known(skills, self.find_known(ally))
        self.change_hero_bar(agent, skills, 0)
        return is_whole or self.correct_hero_bar(ally)

    @answers('SkillBarSwap')
    async def swap_skills(self, agent, skill, copy, other, other_copy):
        if agent == self.agent.id:
            return await super().swap_skills(agent, skill, copy, other, other_copy)
        bar = self.find_hero_ally(agent).agent.skills
        return self.exchange_hero_skills(agent, skill, bar.index(other) if other in bar else SLOTS)

    @answers('SkillBarMove')
    async def move_skill(self, agent, skill, copy, slot):
        if agent == self.agent.id:
            return await super().move_skill(agent, skill, copy, slot)
        return self.exchange_hero_skills(agent, skill, slot)

    @answers('AttributeSetAll')
    async def set_attributes(self, agent, attributes, ranks):
        expect(agent == self.agent.id, 'heroes have no attributes')
        await super().set_attributes(agent, attributes, ranks)
