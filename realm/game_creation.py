"""A place without a map, where a new character tries on clothes until it has a name."""

import struct
import time
from collections import defaultdict

from connection import answers, expect
from game_looks import HIGHEST_LEVEL
from game_skills import LESSONS, PROFESSION_SKILLS, SKILLS
from inventory import Item, armour
from person import Person
from shared import read_table
from world import CREATION, Character, Ticket
from words import ItCliContainerKind, ServerResult, SkillType

OUTFITS = defaultdict(list)                 # the pieces for each body set and profession
for row in read_table('Outfit').values():
    OUTFITS[row.place[:2]].append(row)
PLAYER = AGENT = CONTAINER = 1              # there is only one of each
SLOTS = 9
GIVEN_SLOTS = 2                         # of each account, besides those that it has bought
NEW_CHARACTERS, HOUR = 20, 3600         # that an account may make in so many seconds: each begins with gold
WEAPONS = {1: ('blade', 'shield'), 2: ('longbow',), 7: ('twin knives',), 9: ('javelin', 'shield'), 10: ('glaive',)}      # by professions


class Creation(Person):
    chapter = profession = 0
    has_made = False                        # the character
    pieces = {}                             # what the character wears, by slots

    def open_creation(self):
        self.send('ReadyAlternateWanted')

    @answers('ReadyAlternate')
    async def show_creation(self):
        """The client asks a second time when it hears of the instance."""
        if self.number:
            return
        self.number, self.pieces = PLAYER, {}
        self.send('InstanceInfo', PLAYER, 0, 0, 0, 0, 0)
        self.send('ChapterMasks', 255, 255, 255, 255)
        self.send('PlayerJoin', PLAYER, AGENT, 0, 0, 0, 0, '')
        self.send('InventoryCreate', AGENT, 0)
        self.send('ContainerAdd', AGENT, ItCliContainerKind.EQUIPMENT, 0, CONTAINER, SLOTS, 0)
        self.send('CreationOpen')

    @answers('CreationReady')
    async def begin_creation(self):
        pass

    @answers('Character99')
    async def try_profession(self, chapter, profession):
        """Characters that are for matches only have chapter 0, and all professions."""
        expect(self.ticket.map is CREATION, 'nobody makes characters elsewhere')
        outfits = [outfit for (body_set, wearer), outfit in OUTFITS.items()
                   if wearer == profession and chapter in (0, body_set + 1)]
        outfit = expect(outfits, f'chapter {chapter} has no profession {profession}')[0]
        self.chapter, self.profession = chapter, profession
        self.send('ProfessionSet', AGENT, profession, 0, 0)
        for item in self.pieces.values():
            self.send('ItemReplace', 0, item.id)
        pieces = [Item(armour(piece.model), color=piece.color) for piece in outfit]
        self.pieces = {item.kind.body_slot: item for item in pieces}
        for slot, item in self.pieces.items():
            self.send(*item.description)
            self.send('ItemPlace', AGENT, item.id, CONTAINER, slot)
            self.send('ItemReplace', item.id, 0)

    @answers('EquipmentSetColor')
    async def try_color(self, slot, color):
        if item := self.pieces.get(slot):
            item.color = color
            self.send(*item.description)
            self.send('ItemReplace', item.id, item.id)

    @answers('CharacterCreate')
    async def create_character(self, name, block):
        expect(self.ticket.map is CREATION and self.profession, 'the character has no profession')
        expect(not self.has_hung_up, 'the player has given it up')
        world, account = self.realm.world, self.ticket.account
        if len(account.characters) >= GIVEN_SLOTS + account.slots:      # another client has made the last one
            return self.send('CreationRefused', ServerResult.NO_ROOM_FOR_CHARACTER)
        made = [at for at in world.new_characters.get(account, ()) if time.monotonic() < at + HOUR]
        if len(made) >= NEW_CHARACTERS:
            return self.send('CreationRefused', ServerResult.IMPOSSIBLE)        # "Please try again later."
        if refusal := world.refuse_name(name):
            return self.send('CreationRefused', refusal)
        first = PROFESSION_SKILLS * self.profession
        own = [skill for skill in range(first, first + LESSONS) if SKILLS[skill].type != SkillType.BEAST_ATTACK]
        character = Character(              # those for matches have all levels
            name, world.find_home(self.chapter).id, self.profession, level=1 if self.chapter else HIGHEST_LEVEL,
            chapter=self.chapter, appearance=struct.unpack_from('<I', block)[0],
            items=[(item.kind.file, item.color) for item in self.pieces.values()],
            owns=WEAPONS.get(self.profession, ('quarterstaff',)), gold=50,
            skills=[1, 3, *own[:3]])
        account.characters.append(character)
        world.ignore_by_name(account, character)
        world.new_characters[account] = [*made, time.monotonic()]
        world.change.set()
        self.ticket, self.has_made = Ticket(account, character, self.ticket.map), True
        self.send('CharacterCreated', character.block, name, character.map, character.summary)
        self.log(f'{name} is created with the appearance 0x{character.appearance:08X}')
