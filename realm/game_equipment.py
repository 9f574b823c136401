"""Equipment for matches: characters that are for these only make it from what their account has unlocked."""

import re
from dataclasses import dataclass, replace
from pathlib import Path

from connection import answers, expect
from game_items import Items
from inventory import NOWHERE, UPGRADE_FLAGS, Item, Kind

TABLES = Path(__file__).parents[1] / 'data/tables'
ROW = 630                   # a modifier
MOST = 7                    # pieces in a summary


def read_words(text):
    return tuple(int(word, 0) for word in text.split(','))


@dataclass(frozen=True)
class MatchKind(Kind):
    row: int = 0
    words: tuple = ()
    improved: tuple = ()    # rows of what improves it

    @property
    def modifiers(self):
        return [ROW << 20 | self.row, *self.words]

    def improve(self, unlocks):
        return replace(self, improved=tuple(unlocks),
                       flags=self.flags | sum(UNLOCKS[unlock][0] & UPGRADE_FLAGS for unlock in unlocks),
                       words=sum((UNLOCKS[unlock][1] for unlock in unlocks), self.words))


ITEMS = {int(row): MatchKind(name, int(file), int(type), flags=int(flags, 0), row=int(row), words=read_words(words))
         for row, file, type, flags, words, name in re.findall(
             r'^(\d+) +(\d+) +\d+ +(\d+) +\d+ +\d+ +(0x\w+) +(\S+) +# (.+)$', (TABLES / 'PvpItem.txt').read_text(), re.MULTILINE)}
UNLOCKS = {int(row): (int(flags, 0), read_words(words)) for row, flags, words in re.findall(
    r'^(\d+) +1 +\d+ +\d+ +(0x\w+) +(\S+)', (TABLES / 'PvpUnlock.txt').read_text(), re.MULTILINE)}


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
