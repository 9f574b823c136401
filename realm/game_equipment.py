"""Equipment for matches: characters that are for these only make it from what their account has unlocked."""

from dataclasses import dataclass, replace

from coded import without_tags
from connection import answers, expect
from game_items import Items
from inventory import NOWHERE, UPGRADE_FLAGS, Item, Kind
from shared import TEXTS, read_table
from words import ItemModifierKind as Modifier

MOST = 7                    # pieces in a summary


@dataclass(frozen=True)
class MatchKind(Kind):
    row: int = 0
    words: tuple = ()
    improved: tuple = ()    # rows of what improves it

    @property
    def modifiers(self):
        return [Modifier.MATCH_ROW << 20 | self.row, *self.words]

    def improve(self, unlocks):
        return replace(self, improved=tuple(unlocks),
                       flags=self.flags | sum(UNLOCKS[unlock].flags & UPGRADE_FLAGS for unlock in unlocks),
                       words=sum((tuple(UNLOCKS[unlock].modifiers) for unlock in unlocks), self.words))


ITEMS = {number: MatchKind(without_tags(TEXTS[row.name]), row.valid, row.type, flags=row.flags, row=number,
                           words=tuple(row.modifiers))
         for number, row in read_table('PvpItem').items() if row.valid and row.name}
UNLOCKS = {number: row for number, row in read_table('PvpUnlock').items() if row.valid}


class Equipment(Items):
    def show_unlocks(self):
        """All of them."""
        for row in UNLOCKS:
            self.send('UnlockedPvpItem', row, [])
        self.send('UnlockedPvpItemsEnd')

    @answers('EquipmentAskSummary')
    async def sum_up_equipment(self, agent):
        expect(agent == self.agent.id, f'agent {agent} is not this player')
        pieces = [(slot, item) for slot, item in enumerate(self.inventory.equipment.slots)
                  if item and isinstance(item.kind, MatchKind)]
        self.send('EquipmentSummary', agent, [
            (slot, item.kind.row, len(item.kind.improved), *(*item.kind.improved, 0, 0, 0)[:3], item.color)
            for slot, item in pieces[:MOST]])

    @answers('PvpItemCreate')
    async def make_for_matches(self, agent, row, improved, color, slot, c):
        """What was worn there before is gone, when it was made so, too."""
        expect(agent == self.agent.id and self.ticket.character.chapter == 0, f'{self.name} is not for matches only')
        expect(row in ITEMS and all(unlock in UNLOCKS for unlock in improved), f'nobody makes item {row} so')
        item = Item(ITEMS[row].improve(improved), color=color)
        former = self.inventory.equipment.slots[slot] if slot < NOWHERE else None
        self.inventory.receive(item)
        if slot < NOWHERE:
            self.inventory.equip(item)
        if former and isinstance(former.kind, MatchKind):
            self.inventory.destroy(former)
