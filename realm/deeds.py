"""What skills are and do: their rows in data/tables/Skill.txt, and the sentences of their tips, as deeds.txt explains them."""

import re
from collections import namedtuple
from functools import cache
from pathlib import Path

import coded
from shared import DATA, TEXTS, read_table
from looks import Look, read_looks      # of tools/tables, which shared.py finds
from words import ItemType, SkillType, SkillWeapons

Deed = namedtuple('Deed', 'whom does much seconds')
LASTS = {'armor', 'guard', 'block', 'might', 'aim', 'pace', 'speed', 'rate', 'echo', 'hymn', 'thrift'}
ELEMENTS = re.compile(r'\b(fire|cold|lightning|earth|piercing) (?=damage)')
FOREVER = 0x7FFFFFFF        # instead of the seconds that a skill rests
WEAPONS = {ItemType.ROD: SkillWeapons.STAFF, ItemType.QUARTERSTAFF: SkillWeapons.STAFF} | {
    getattr(ItemType, name): bit for name, bit in vars(SkillWeapons).items() if name != 'STAFF'}
SPELLS = {SkillType.SCROLL, SkillType.BLESSING, SkillType.CURSE, SkillType.SPELL, SkillType.SPRING, SkillType.SUMMONING,
          SkillType.CIRCLE, SkillType.WEAPON_CHARM}
ON_THE_WAY = {SkillType.AFFLICTION, SkillType.CALL, SkillType.POSTURE, SkillType.FOCUS}     # while one walks, too


def read_deeds():
    """Those of each sentence."""
    deeds = {}
    for line in Path(__file__).with_name('deeds.txt').read_text().splitlines():
        if found := re.fullmatch(r'(\w+) +(\w+) +(\S+) +(\S+) +(.+)', line.partition('#')[0].rstrip()):
            deeds.setdefault(found[5], []).append(Deed(*found.groups()[:4]))
    return deeds


DEEDS = read_deeds()


def scale(pair, rank):
    """As clients reckon it: from the value at rank 0 to that at rank 15."""
    least, most = pair
    return max(least + round((most - least) * rank / 15), 0)


class Skill:
    def __init__(self, row):
        self.row, self.id, self.look = row, row.id, LOOKS.get(row.id) or Look(0, 0, 0, 0)
        self.name = coded.text(row.name)
        self.type, self.target, self.attribute, self.seconds = row.type, row.targetKind, row.attribute, row.activation
        self.rests, self.energy, self.adrenaline = row.recharge, read_table('SkillCost')[row.costIndex].value, row.charge
        self.stops, self.is_at_once = self.type not in ON_THE_WAY, self.type in ON_THE_WAY and not self.seconds
        tip = ELEMENTS.sub('', TEXTS[row.conciseDescription]).rstrip('.')
        self.deeds = [deed for sentence in tip.split('. ') for deed in DEEDS.get(sentence, ())]

    def value(self, word, rank):
        """Of a deed: a number, or the letter of one in the tip, perhaps less than nothing."""
        sign, letter = (-1, word[1:]) if word[0] == '-' else (1, word)
        pairs = {'A': self.row.valueA, 'B': self.row.valueB, 'C': self.row.valueC}
        return sign * (scale(pairs[letter], rank) if letter in pairs else int(letter or 0))

    def find_changes(self, deeds, rank):
        """Those that last."""
        return {deed.does: self.value(deed.much, rank) for deed in deeds if deed.does in LASTS}

    def find_seconds(self, deeds, rank):
        return float(max(self.value(deed.seconds, rank) for deed in deeds if deed.does in LASTS))

    def fits(self, agent):
        """Whether the agent holds one of the weapons that it needs. Beasts have their own."""
        needed = self.row.weapons
        return not needed or not agent.inventory or bool(agent.weapon and WEAPONS.get(agent.weapon.kind.type, 0) & needed)

    def does(self, *deeds):
        return any(deed.does in deeds for deed in self.deeds)


LOOKS = read_looks(DATA)


@cache
def find_skill(number):
    return Skill(read_table('Skill')[number])
