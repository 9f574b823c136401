"""What accounts have unlocked: skills, and equipment for matches, of which characters that are for these only make theirs."""

from dataclasses import dataclass, replace

import coded
from coded import without_tags
from connection import Refused, answers, expect
from game_items import Items
from game_skills import LESSONS, PROFESSION_SKILLS, PROFESSIONS, SKILLS
from inventory import NOWHERE, TYPES, UPGRADE_FLAGS, Item, Kind
from shared import TEXTS, read_table
from texts import TEXT_FOR_OTHER_PROFESSION, TEXT_IMPROVEMENT_IS_UNKNOWN, TEXT_NOTHING_MORE_TO_LEARN, TEXT_TOURNAMENT_FIGHTER
from wire import pack_bits
from words import ItemModifierKind as Modifier, ItemType, ItemTypeGroups

MOST = 7                    # pieces in a summary
# What modifiers do, by their rows in data/tables/ItemStat.txt, and from which bit on they say how much.
GAINS = {527: ('armor', 8), 541: ('damage', 8), 558: ('health', 0), 561: ('energy', 8), 563: ('rate', 8)}


@dataclass(frozen=True)
class MatchKind(Kind):
    row: int = 0
    words: tuple = ()
    improved: tuple = ()    # rows of what improves it

    @property
    def modifiers(self):
        return [Modifier.MATCH_ROW << 20 | self.row, *self.words]

    @property
    def gains(self):
        gained = [(*GAINS[word >> 20], word) for word in self.words if word >> 20 in GAINS]
        return {stat: sum(word >> shift & 0xFF for other, shift, word in gained if other == stat) for stat, _, _ in gained}

    @property
    def renewed(self):
        """As long as the tables still have all of it."""
        return ITEMS[self.row].improve(self.improved) if self.row in ITEMS and UNLOCKS.keys() >= {*self.improved} else self

    def takes(self, unlock):
        """Whether it is for such things."""
        types = {self.type} | ({ItemType.ANY_WEAPON} if TYPES[self.type].groups & ItemTypeGroups.WEAPON else set())
        return any(word >> 20 == Modifier.UPGRADES and word >> 8 & 0xFF in types for word in UNLOCKS[unlock].modifiers)

    def improve(self, unlocks):
        """With those that fit, and one of each kind: somebody may have typed a template that has others."""
        unlocks = {UNLOCKS[unlock].flags & UPGRADE_FLAGS: unlock for unlock in unlocks if self.takes(unlock)}.values()
        return replace(self, improved=tuple(unlocks),
                       flags=self.flags | sum(UNLOCKS[unlock].flags & UPGRADE_FLAGS for unlock in unlocks),
                       words=(*self.words, *(word for unlock in unlocks for word in UNLOCKS[unlock].modifiers
                                             if word >> 20 != Modifier.UPGRADES)))      # as the improvement is no more by itself


def find_power(words):
    """At level 0 and at level 20."""
    found = {word >> 20: (word & 0xFF, word >> 8 & 0xFF) for word in words}
    return {'damage': found.get(Modifier.DAMAGE, ()), 'armor': found.get(Modifier.ARMOR, ())}


ITEMS = {number: MatchKind(without_tags(TEXTS[row.name]), row.valid, row.type, called=row.name, flags=row.flags, row=number,
                           words=tuple(row.modifiers), **find_power(row.modifiers))
         for number, row in read_table('PvpItem').items() if row.valid and row.name}
UNLOCKS = {number: row for number, row in read_table('PvpUnlock').items() if row.valid}
FOUND_OUT = tuple(UNLOCKS)[-5:]         # by a magnifying glass
# What trainers teach. Others are captured.
SKILLS_UNLOCKED = {*range(1, 6), *(PROFESSION_SKILLS * profession + number
                                    for profession in PROFESSIONS for number in range(LESSONS))}


class Equipment(Items):
    def show_unlocks(self):
        account = self.ticket.account
        for row in UNLOCKS:
            if row not in FOUND_OUT or row in account.improvements:
                self.send('UnlockedPvpItem', row, [])
        self.send('UnlockedPvpItemsEnd')
        self.send('UnlockedSkills', pack_bits(self.unlocked))

    @property
    def unlocked(self):
        """Skills that heroes and tomes can have: also those that heroes bring along."""
        heroes = self.realm.world.heroes.values()
        return SKILLS_UNLOCKED.union(self.ticket.account.skills, *(hero.skills for hero in heroes))

    def check_is_made_for(self, kind):
        """What costs nothing is for matches: it may lie in the storage, or somebody may have given it away."""
        if isinstance(kind, MatchKind) and self.ticket.character.chapter:
            self.tell_why_not(TEXT_FOR_OTHER_PROFESSION, coded.text(TEXT_TOURNAMENT_FIGHTER))
            raise Refused(f'{kind.name} is for matches only')
        super().check_is_made_for(kind)

    def identify(self, item):
        """Each weapon or piece of armour tells about one more way to improve such things for matches."""
        known = self.ticket.account.improvements
        row = next((row for row in FOUND_OUT if row not in known), None)
        if not row or item.kind.body_slot == NOWHERE:
            self.tell_why_not(TEXT_NOTHING_MORE_TO_LEARN)
            raise Refused(f'{item.kind.name} tells nothing new')
        known.add(row)
        self.send('PvpItemUnlocked', row, 0, [])

    @answers('SkillTomeUse')
    async def learn_from_tome(self, tome, skill):
        tome, character = self.inventory.find(tome), self.ticket.character
        expect(tome.kind.teaches and skill in self.unlocked and skill not in character.skills and
               SKILLS[skill].profession == character.profession, f'{tome.kind.name} does not teach skill {skill}')
        self.inventory.change_quantity(tome, tome.quantity - 1)
        self.learn_and_place(skill)

    @answers('EquipmentAskSummary')
    async def sum_up_equipment(self, agent):
        wearer = self.agent if agent == self.agent.id else self.find_hero_ally(agent).agent
        pieces = [(slot, item) for slot, item in enumerate(wearer.inventory.equipment.slots)
                  if item and isinstance(item.kind, MatchKind)]
        self.send('EquipmentSummary', agent, [
            (slot, item.kind.row, len(item.kind.improved), *(*item.kind.improved, 0, 0, 0)[:3], item.color)
            for slot, item in pieces[:MOST]])

    @answers('PvpItemCreate')
    async def make_for_matches(self, agent, row, improved, color, slot, c):
        """What was worn there before is gone, when it was made so, too."""
        expect(self.ticket.character.chapter == 0, f'{self.name} is not for matches only')
        expect(row in ITEMS and all(unlock in UNLOCKS for unlock in improved), f'nobody makes item {row} so')
        missing = [unlock for unlock in improved if unlock in FOUND_OUT and unlock not in self.ticket.account.improvements]
        item = Item(ITEMS[row].improve(unlock for unlock in improved if unlock not in missing), color=color)
        wearer = self.agent if agent == self.agent.id else self.find_hero_ally(agent).agent
        if slot < NOWHERE and wearer is not self.agent:
            self.check_hero_wears(item.kind)
        former = wearer.inventory.equipment.slots[slot] if slot < NOWHERE else None
        self.inventory.receive(item)
        if slot < NOWHERE and wearer is self.agent:
            self.inventory.equip(item)
        elif slot < NOWHERE:
            await self.equip_hero(agent, item.id)
        if former and isinstance(former.kind, MatchKind):
            self.inventory.destroy(former)
        for unlock in missing:          # as in a template of somebody who has it
            self.tell_why_not(TEXT_IMPROVEMENT_IS_UNKNOWN, coded.text(UNLOCKS[unlock].name))
