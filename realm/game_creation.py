"""Where new characters are made: a stage without a map, on which they put on the clothes of their profession."""

import re
from pathlib import Path
from types import SimpleNamespace

from connection import answers, expect
from inventory import EQUIPMENT, NOWHERE, Item, armour
from world import Character

AGENT, EQUIPMENT_CONTAINER = 1, 1       # on the stage, where nobody else is
MADE_FOR_MATCHES = 0x800
NAME_IN_USE, NAME_RESERVED, NAME_NOT_ALLOWED = 25, 29, 31
LONGEST_NAME = 19
PIECES = 6

OUTFITS = {}        # by body set and profession: composites with their dyes
for body_set, profession, last, first, dye in re.findall(
        r'^(\d+):(\d+):0\.\.(\d+) +(\d+)\+ +(\d+)',
        (Path(__file__).parent.parent / 'data/tables/Outfit.txt').read_text(), re.MULTILINE):
    OUTFITS[int(body_set), int(profession)] = [(int(first) + piece, int(dye)) for piece in range(int(last) + 1)]


def find_outfit(chapter, profession):
    """Characters for matches have no chapter, and so wear what the first one that knows their profession does."""
    sets = [chapter - 1] if chapter else range(len(OUTFITS))
    outfit = next((OUTFITS[body_set, profession] for body_set in sets if (body_set, profession) in OUTFITS), None)
    return expect(outfit, f'chapter {chapter} has no profession {profession}')


class Creation:
    stage = None                # what the character wears, by slots, and its choices so far

    def open_stage(self):
        self.log('makes a character')
        self.send('ReadyAlternateWanted')

    @answers('ReadyAlternate')
    async def set_stage(self):
        """The client says it once more when it hears of the instance."""
        if self.place or self.stage:
            return
        self.stage = SimpleNamespace(worn={}, chapter=1, profession=1)
        is_pvp = self.ticket.is_pvp
        town = district = region = observing = 0
        self.send('InstanceInfo', AGENT, 0, town, district, region, observing)
        self.send('ChapterMasks', 255, 255, 255, 255)
        self.send('PlayerJoin', AGENT, AGENT, 0, 0, MADE_FOR_MATCHES if is_pvp else 0, 0, '')
        self.send('InventoryCreate', AGENT, 0)
        self.send('ContainerAdd', AGENT, EQUIPMENT, 0, EQUIPMENT_CONTAINER, NOWHERE, 0)
        self.send('CreationOpen')

    @answers('Character99')
    async def choose_profession(self, chapter, profession):
        stage = expect(self.stage, 'nobody is on the stage')
        outfit = find_outfit(chapter, profession)
        stage.chapter, stage.profession = chapter, profession
        self.send('ProfessionSet', AGENT, profession, 0, 0)
        clothes = [Item(armour(composite), color=dye) for composite, dye in outfit]
        clothes = {item.kind.body_slot: item for item in clothes}
        for slot, item in clothes.items():
            self.send(*item.description)
            if slot in stage.worn:
                self.send('ItemReplace', item.id, stage.worn[slot].id)
            else:
                self.send('ItemPlace', AGENT, item.id, EQUIPMENT_CONTAINER, slot)
        for slot in stage.worn.keys() - clothes.keys():
            self.send('ItemReplace', 0, stage.worn[slot].id)
        stage.worn = clothes

    @answers('EquipmentSetColor')
    async def dye_clothes(self, slot, dye):
        """Nothing comes back for what isn't worn."""
        item = expect(self.stage, 'nobody is on the stage').worn.get(slot)
        if item:
            item.color = dye
            self.send(*item.description)
            self.send('ItemReplace', item.id, item.id)

    def judge_name(self, name):
        """The code that says why it can't be had, or 0."""
        if not re.fullmatch(r"[^\W\d_]+(?:[ '-][^\W\d_]+)*", name) or not 3 <= len(name) <= LONGEST_NAME:
            return NAME_NOT_ALLOWED
        world = self.realm.world
        if world.find_character(name):
            return NAME_IN_USE
        return NAME_RESERVED if name.lower() in world.reserved_names else 0

    @answers('CharacterCreate')
    async def create_character(self, name, block):
        stage = expect(self.stage, 'nobody is on the stage')
        refusal = self.judge_name(name)
        if refusal:
            return self.send('CreationRefused', refusal)
        clothes = [(item.kind.file, item.color) for _, item in sorted(stage.worn.items())]
        home = next(iter(self.realm.world.maps))
        character = Character(name, home, stage.profession, chapter=stage.chapter, pvp=self.ticket.is_pvp,
                              appearance=int.from_bytes(block[:4], 'little'), items=clothes[:5])
        self.ticket.account.characters.append(character)
        self.ticket.character = character
        self.log(f'{name} is created with the looks {character.appearance:08x}')
        self.send('CharacterCreated', character.block, name, home, character.summary)
