"""What characters own, and where it lies: each item in one slot of one container.

An inventory tells whoever plays the character of each change, and refuses what doesn't fit.
"""

import contextlib
import itertools
import math
import tomllib
from dataclasses import dataclass, replace
from functools import cache
from pathlib import Path

import coded
import week
from connection import Refused, expect
from shared import read_table
from texts import (TEXT_BAGS_ARE_FULL, TEXT_NO_ROOM_THERE, TEXT_PURSE_IS_FULL, TEXT_REST_OF_GOLD_IS_LOST,
                   TEXT_REST_OF_GOLD_IS_STORED)
from words import (EquipRefusal, ItCliContainerKind, ItemFlags, ItemModifierKind as Modifier, ItemSlot, ItemType, ItemUpgradeFlags,
                   SoundType)

HERE = Path(__file__).parent
BAGS, MATERIALS_POSITION, AUXILIARY_POSITION, STORAGE_POSITION, PANES = 5, 5, 6, 7, 4
HANDS, NOWHERE = ItemSlot.COAT, ItemSlot.NONE       # slots on the body: as many as come before clothes; of what isn't worn
WEAPON_SETS = 4
ANY_SLOT = 255
STACK = 250
PAGES = 18                  # of the thickest books
MOST_GOLD, MOST_STORED_GOLD = 100_000, 1_000_000       # as clients reckon
NO_MATERIAL = 41
FIRST_PAGE_KEY, FIRST_MATERIAL_KEY = 0x5001, 0x6001
TYPE_FLAGS = ItemFlags.STACKS | ItemFlags.TWO_HANDED | ItemFlags.USABLE | ItemFlags.WEAPON
UPGRADE_FLAGS = ItemUpgradeFlags.PREFIX | ItemUpgradeFlags.SUFFIX | ItemUpgradeFlags.INSCRIPTION
TYPES = read_table('ItemType')


@dataclass(frozen=True)
class Kind:
    name: str
    file: int
    type: int
    value: int = 0
    slots: int = 0
    dye: int = 0
    flags: int = ItemFlags.DYED
    material: int = NO_MATERIAL     # a row of ItemKind.txt
    upgrades: int = 0               # the type of items that it is for
    kit: int = 0                    # its KitKind
    book: int = -1                  # a row of Book.txt
    pages: int = 0                  # that a new one has: a bit for each
    page: int = -1                  # of books
    part: int = 0                   # of the name of what it improves: a row of ItemText1.txt
    gives: str = ''                 # when it is salvaged
    teaches: bool = False           # a skill of one's profession, and is used up
    called: int = 0                 # the entry of data/texts, unless that has the name itself
    damage: tuple = ()              # points that a blow takes, at level 0 and at level 20
    armor: tuple = ()               # percent of each blow that it keeps off, at those levels

    gains = {}                      # what it does besides for whoever wears it

    @property
    def made(self):
        """How crafters make it: a row of CraftedItem.txt."""
        return 1 if self.gives else 0

    @property
    def stacks(self):
        return self.type in (ItemType.MATERIAL, ItemType.DYE)

    @property
    def key(self):
        """What all pages with one number share, as data/tables/BookPage.txt has it; and all of a material."""
        if self.page >= 0:
            return FIRST_PAGE_KEY + self.page
        return FIRST_MATERIAL_KEY + self.material if self.material != NO_MATERIAL else 0

    @property
    def modifiers(self):
        """What clients read of it: short values stand higher in the word."""
        words = [(Modifier.DYE, self.dye, 0)] if self.type == ItemType.DYE else []
        words += [(Modifier.MATERIAL, self.material, 8)] if self.material != NO_MATERIAL else []
        words += [(Modifier.PLACES, self.slots, 8)] if self.slots else []
        words += [(Modifier.UPGRADES, self.upgrades, 8)] if self.upgrades else []
        words += [(Modifier.KIT, self.kit, 8)] if self.kit else []
        words += [(Modifier.BOOK, self.book, 0)] if self.book >= 0 else []
        words += [(Modifier.BOOK_PAGES, 1 << self.page, 0)] if self.page >= 0 else []
        words += [(Modifier.DAMAGE, self.damage[1] << 8 | self.damage[0], 0)] if self.damage else []
        words += [(Modifier.ARMOR, self.armor[1] << 8 | self.armor[0], 0)] if self.armor else []
        words += [(Modifier.SOUND, SoundType.MAGIC, 8)] if self.type in (ItemType.ROD, ItemType.QUARTERSTAFF) else []
        return [modifier << 20 | value << shift for modifier, value, shift in words]

    @property
    def title(self):
        called = read_table('Book')[self.book].description if self.book in read_table('Book') else self.called
        return coded.text(called) if called else coded.say(self.name.capitalize())

    @property
    def body_slot(self):
        return TYPES[self.type].slot if self.type in TYPES else NOWHERE

    @property
    def type_flags(self):
        return TYPES[self.type].flags if self.type in TYPES else 0

    @property
    def profession(self):
        """For whom clothes are made: nobody else looks dressed in them. 0: for anybody."""
        return (self.file - 1) % 1000 // 10 if self.flags & ItemFlags.COMPOSITE else 0

    @property
    def renewed(self):
        """As items.toml says now, which may have changed since somebody got it."""
        return KINDS.get(self.name, self)


KINDS = {name: Kind(name, **values) for name, values in tomllib.loads((HERE / 'items.toml').read_text()).items()}
LOOSE_PAGE = KINDS.pop('loose page')
LOOSE_PAGES = [replace(LOOSE_PAGE, name=f'{LOOSE_PAGE.name} {page + 1}', page=page) for page in range(PAGES)]
KINDS |= {kind.name: kind for kind in LOOSE_PAGES}


@cache
def armour(composite):
    """The piece that a composite is; each profession has five."""
    name, type = (('coat', ItemType.COAT), ('trousers', ItemType.TROUSERS), ('mitts', ItemType.MITTS), ('shoes', ItemType.SHOES),
                  ('cap', ItemType.CAP))[(composite - 1) % 10 % 5]
    return Kind(name, composite, type, 50, flags=ItemFlags.COMPOSITE | ItemFlags.DYED)


class Item:
    numbers = itertools.count(1)        # never used again, so that clients mix up nothing

    def __init__(self, kind, quantity=1, color=0):
        self.id, self.kind, self.quantity, self.color = next(self.numbers), kind, quantity, color
        self.container, self.slot = None, 0
        self.upgrades = []              # of this piece
        self.pages = kind.pages         # that are in the book

    @classmethod
    def gold(cls, amount):
        return cls(Kind('gold', 420600, ItemType.GOLD, amount))

    @property
    def worth(self):
        """What merchants pay for one: half of what they ask, or all in the week of the traders. Gold is worth itself."""
        is_whole = self.kind.type == ItemType.GOLD or week.factor(week.TRADERS) > 1
        taken_out = (self.kind.pages & ~self.pages).bit_count()
        value = max(self.kind.value - taken_out * LOOSE_PAGE.value, 0)
        return value if is_whole else (value + 1) // 2

    @property
    def description(self):
        return self.describe(self.worth)

    @property
    def improved(self):
        """Its kind, with what its improvements do for it."""
        if not self.upgrades:
            return self.kind
        return replace(self.kind, **{power: tuple(map(sum, zip(*filter(None, (getattr(kind, power) for kind in (
            self.kind, *self.upgrades)))))) for power in ('damage', 'armor')})

    def describe(self, price):
        kind = self.improved
        flags = kind.flags & ~ItemFlags.HAS_VALUE | (ItemFlags.HAS_VALUE if price else 0) | kind.type_flags & TYPE_FLAGS
        if self.upgrades:
            flags |= ItemFlags.UNCOMMON     # so that clients ask before any kit takes it apart
        modifiers = list(kind.modifiers)
        for upgrade in self.upgrades:
            flags |= upgrade.flags & UPGRADE_FLAGS
            if upgrade.part:
                is_behind = bool(upgrade.flags & ItemUpgradeFlags.SUFFIX)
                modifiers.append(Modifier.NAME_PART << 20 | upgrade.part << 1 | is_behind)
        if kind.type == ItemType.BOOK:
            modifiers.append(Modifier.BOOK_PAGES << 20 | self.pages)
        dye, kind_byte = 1, 0
        return ('ItemCreateInFull', self.id, kind.file, kind.type, dye, self.color or kind.dye, kind.made + 1 if kind.made else 0,
                kind_byte, flags, price, kind.key, self.quantity, kind.title, [(word,) for word in modifiers])

    def stacks_with(self, other):
        return self.kind.stacks and other is not self and (self.kind, self.color) == (other.kind, other.color)


class Container:
    def __init__(self, id, kind, position, slots, bag=None):
        self.id, self.kind, self.position, self.bag = id, kind, position, bag
        self.slots = [None] * slots

    @property
    def items(self):
        return [item for item in self.slots if item]


class Inventory:
    def __init__(self):
        self.player = None              # the connection of whoever plays the character
        self.containers = {}
        self.equipment = self.add(ItCliContainerKind.EQUIPMENT, 0, NOWHERE)
        self.add(ItCliContainerKind.BAG, 0, 20, Item(KINDS['backpack']))
        self.add(ItCliContainerKind.MATERIALS, MATERIALS_POSITION, 41)
        for pane in range(PANES):
            self.add(ItCliContainerKind.STORAGE, STORAGE_POSITION + pane, 25)
        self.gold = self.stored = 0
        self.sets, self.active = [[None] * HANDS for _ in range(WEAPON_SETS)], 0

    def add(self, kind, position, slots, bag=None):
        container = Container(max(self.containers, default=0) + 1, kind, position, slots, bag)
        self.containers[container.id] = container
        return container

    # ---------------------------------------------------------------------------------------------- who is told

    @property
    def agent(self):
        return self.player.agent.id if self.player else 0

    def tell(self, *message):
        if self.player:
            self.player.send(*message)

    def enter(self, player):
        """Tells all that there is."""
        self.player = player
        self.tell('InventoryCreate', self.agent, 0)
        for container in self.containers.values():
            if container.bag:
                self.tell(*container.bag.description)
            self.tell_container(container)
        for item in self.items:
            self.tell(*item.description)
            self.tell('ItemPlace', self.agent, item.id, item.container.id, item.slot)
        self.tell('GoldAdd', self.agent, self.gold)
        self.tell('StorageGoldAdd', self.agent, self.stored)
        for number, weapons in enumerate(self.sets):
            self.tell('WeaponSet', self.agent, number, *(item.id if item else 0 for item in weapons))
        self.tell('WeaponSetActive', self.agent, self.active)

    def tell_container(self, container):
        self.tell('ContainerAdd', self.agent, container.kind, container.position, container.id, len(container.slots),
                  container.bag.id if container.bag else 0)

    @property
    def seen(self):
        """What others see of it, by slots: two hands on a weapon leave none for a shield."""
        main, off, *rest = self.equipment.slots
        takes_both = main and main.kind.type_flags & ItemFlags.TWO_HANDED
        return [main, None if takes_both else off, *rest]

    # ---------------------------------------------------------------------------------------------- the account's storage

    @property
    def storage(self):
        return [container for container in self.containers.values()
                if container.kind in (ItCliContainerKind.MATERIALS, ItCliContainerKind.STORAGE)]

    def take_storage(self, other):
        """All characters of an account have one: it is with the one who plays. What has no room stays with the other."""
        for container, former in zip(self.storage, other.storage):
            for item in list(former.items):
                held, panes = container.slots[item.slot], [container]
                if held and container.kind == ItCliContainerKind.MATERIALS:
                    moved = min(item.quantity, STACK - held.quantity)
                    held.quantity, item.quantity = held.quantity + moved, item.quantity - moved
                    if not item.quantity:
                        other.take(item)
                    continue
                if held:
                    panes = [pane for pane in self.storage if pane.kind == container.kind]
                free = [(pane, slot) for pane in panes for slot, there in enumerate(pane.slots) if not there]
                if free:
                    place = free[0] if held else (container, item.slot)
                    other.take(item)
                    self.put(item, *place)
        gold = min(other.stored, MOST_STORED_GOLD - self.stored)
        self.stored, other.stored = self.stored + gold, other.stored - gold

    # ---------------------------------------------------------------------------------------------- questions

    @property
    def items(self):
        return [item for container in self.containers.values() for item in container.items]

    def find(self, id):
        item = next((item for item in self.items if item.id == id), None)
        return expect(item, f'item {id} lies nowhere')

    def find_place(self, container, slot, item=None):
        """Without a container it is any one of what the character carries. Where any slot will do, an item joins others like it."""
        if not container:
            return self.find_room()
        target = expect(self.containers.get(container), f'there is no container {container}')
        if slot == ANY_SLOT:
            like = [other.slot for other in target.items if item and item.stacks_with(other) and other.quantity < STACK]
            free = [number for number, there in enumerate(target.slots) if not there]
            self.need_room(like or free, TEXT_NO_ROOM_THERE)
            slot = (like or free)[0]
        expect(slot < len(target.slots), f'container {container} has no slot {slot}')
        return target, slot

    @property
    def room(self):
        return sum(container.slots.count(None) for container in self.containers.values() if container.kind == ItCliContainerKind.BAG)

    def find_room(self, without=None, kinds=(ItCliContainerKind.BAG,)):
        """The first free slot of what the character carries, perhaps without one of the bags."""
        bags = sorted((container for container in self.containers.values()
                       if container.kind in kinds and container is not without), key=lambda bag: bag.position)
        room = next(((bag, bag.slots.index(None)) for bag in bags if None in bag.slots), None)
        self.need_room(room)
        return room

    def like(self, item):
        """What the character carries that has room for more of it."""
        return [other for other in self.items
                if other.container.kind == ItCliContainerKind.BAG and item.stacks_with(other) and other.quantity < STACK]

    def needs_slot(self, item):
        return bool(self.count_needed([(item, item.quantity)]))

    def has_room(self, *items, leaving=()):
        """Once so many of each of those have gone."""
        return self.count_needed([(item, item.quantity) for item in items], leaving) <= self.count_free(leaving)

    def count_needed(self, coming, leaving=()):
        """Slots that so many of these need, once so many of others have gone: several may join the same stacks."""
        gone, needed, stacks = dict(leaving), 0, {}
        for item, quantity in coming:
            if not item.kind.stacks:        # there may be thousands
                needed += 1
                continue
            first = next((first for first in stacks if item.stacks_with(first)), item)
            stacks[first] = stacks.get(first, 0) + quantity
        for item, quantity in stacks.items():
            held = (other.quantity - gone.get(other, 0) for other in self.items
                    if other.container.kind == ItCliContainerKind.BAG and item.stacks_with(other))
            room = sum(STACK - count for count in held if count)
            needed += math.ceil(max(quantity - room, 0) / STACK)
        return needed

    def count_free(self, leaving):
        """Slots for others, once so many of each of these have gone."""
        return self.room + sum(item.container.kind == ItCliContainerKind.BAG and quantity == item.quantity
                               for item, quantity in leaving)

    def check_room(self, *items, leaving=()):
        self.need_room(self.has_room(*items, leaving=leaving))

    def need_room(self, is_there, text=TEXT_BAGS_ARE_FULL):
        if not is_there:
            if self.player:
                self.player.tell_why_not(text)
            raise Refused('the bags are full', is_told=True)

    @staticmethod
    def fits(item, container, slot):
        needed = {ItCliContainerKind.MATERIALS: item.kind.material, ItCliContainerKind.EQUIPMENT: item.kind.body_slot}
        return needed.get(container.kind, slot) == slot

    def check_fit(self, item, container, slot):
        expect(self.fits(item, container, slot), f'{item.kind.name} does not belong there')
        if container is self.equipment and self.player:
            self.player.check_is_made_for(item.kind)

    # ---------------------------------------------------------------------------------------------- where items lie

    def put(self, item, container, slot):
        """Only this and `take` change where an item lies."""
        assert not container.slots[slot] and not item.container
        container.slots[slot], item.container, item.slot = item, container, slot
        if container.kind == ItCliContainerKind.STORAGE:
            self.leave_sets(item)
        self.follow_hands(container, slot)

    def take(self, item):
        container, item.container = item.container, None
        container.slots[item.slot] = None
        self.follow_hands(container, item.slot)

    def follow_hands(self, container, slot):
        if container is self.equipment and slot < HANDS:
            self.sets[self.active] = container.slots[:HANDS]

    def leave_sets(self, item):
        self.sets = [[None if weapon is item else weapon for weapon in weapons] for weapons in self.sets]

    def show(self, *containers):
        """Everybody sees what is worn now."""
        if self.equipment in containers and self.player:
            self.player.show_equipment()

    def move_to(self, item, container, slot):
        """Into a slot, and what lies there back to where the item was."""
        source, former, other = item.container, item.slot, container.slots[slot]
        expect(other is not item, 'it lies there already')
        self.check_fit(item, container, slot)
        if other:
            self.check_fit(other, source, former)
            self.take(other)
        self.take(item)
        self.put(item, container, slot)
        if other:
            self.put(other, source, former)
            self.tell('ItemSwap', self.agent, item.id, other.id)
        else:
            self.tell('ItemMove', self.agent, item.id, container.id, slot)
        self.show(source, container)

    def move(self, item, container, slot, count=None):
        """Some of it or all, also onto others of its kind. Where something else lies, that changes places with it, or else any slot
        there will do. Answers how many had no room among those others."""
        other, count, left = container.slots[slot], count or item.quantity, 0
        expect(count <= item.quantity, f'there are only {item.quantity}')
        stacks = other and item.stacks_with(other)
        if other and other is not item and not stacks and (count < item.quantity or not self.fits(other, item.container, item.slot)):
            return self.move(item, *self.find_place(container.id, ANY_SLOT, item), count)
        if stacks:
            self.need_room(other is item or other.quantity < STACK, TEXT_NO_ROOM_THERE)
            left = max(count - (STACK - other.quantity), 0)
            count = expect(count - left, 'no more of them fit there')
            self.change_quantity(other, other.quantity + count)
            self.change_quantity(item, item.quantity - count)
        elif count < item.quantity:
            expect(not other, 'it lies there already')
            self.check_fit(item, container, slot)
            self.change_quantity(item, item.quantity - count)
            self.receive(Item(item.kind, count, item.color), (container, slot))
        else:
            self.move_to(item, container, slot)
        return left

    def move_into(self, item, container, slot, count=None):
        """As players ask for it. Where any slot will do, several take what one has no room for."""
        left = self.move(item, *self.find_place(container, slot, item), count)
        with contextlib.suppress(Refused):      # some have moved, and the player reads that the rest has no room
            while left and slot == ANY_SLOT:
                left = self.move(item, *self.find_place(container, slot, item), left)

    def carry(self, item):
        """What has waited joins what is like it, and the rest takes a free slot."""
        for other in self.like(item):
            if item.container:
                self.move(item, other.container, other.slot)
        if item.container:
            self.move_to(item, *self.find_room())

    def change_quantity(self, item, quantity):
        if quantity:
            item.quantity = quantity
            self.tell('ItemQuantity', item.id, quantity)
        else:
            self.destroy(item)

    def receive(self, item, place=None):
        """Something new, or from somebody else. Without a place it joins what is like it, and the rest takes a free slot."""
        if not place:
            self.check_room(item)
            for other in self.like(item):
                count = min(item.quantity, STACK - other.quantity)
                self.change_quantity(other, other.quantity + count)
                item.quantity -= count
                if not item.quantity:
                    return
        container, slot = place or self.find_room()
        self.put(item, container, slot)
        self.tell(*item.description)
        self.tell('ItemPlace', self.agent, item.id, container.id, slot)
        self.show_who_waits()

    def let_wait(self, *kinds):
        """Until the player takes it: a window shows it in the next town."""
        waiting = next((container for container in self.containers.values()
                        if container.kind == ItCliContainerKind.AUXILIARY), None)
        if kinds and not waiting:
            waiting = self.add(ItCliContainerKind.AUXILIARY, AUXILIARY_POSITION, 8)
            self.tell_container(waiting)
        for kind in kinds:
            if None in waiting.slots:
                self.receive(Item(KINDS[kind]), (waiting, waiting.slots.index(None)))

    def give(self, item, count=None):
        """Takes it out for somebody else, or for the ground; a part of it is an item of its own."""
        count = count or item.quantity
        expect(count <= item.quantity, f'there are only {item.quantity}')
        if count < item.quantity:
            self.change_quantity(item, item.quantity - count)
            return Item(item.kind, count, item.color)
        container = item.container
        self.take(item)
        self.leave_sets(item)
        self.tell('ItemTake', self.agent, item.id)
        self.show(container)
        self.show_who_waits()
        return item

    def destroy(self, item):
        container = item.container
        self.take(item)
        self.leave_sets(item)
        self.tell('ItemReplace', 0, item.id)
        self.show(container)
        self.show_who_waits()

    def show_who_waits(self):
        """For something that came or went, however it did."""
        if self.player:
            self.player.show_signs()

    # ---------------------------------------------------------------------------------------------- what is worn

    def equip(self, item):
        slot = item.kind.body_slot
        expect(slot != NOWHERE, f'nobody wears {item.kind.name}')
        expect(item.container is not self.equipment, f'{item.kind.name} is worn already')
        self.move_to(item, self.equipment, slot)

    def wear_or_carry(self, item):
        """What a character has from the start."""
        slot = item.kind.body_slot
        is_worn = slot != NOWHERE and not self.equipment.slots[slot] and not item.kind.slots
        self.receive(item, (self.equipment, slot) if is_worn else None)

    def choose_set(self, number):
        """Takes its weapons in hand. What was there goes where they lay, or else to the first free slot."""
        expect(number < WEAPON_SETS, f'there is no weapon set {number}')
        former, (main, off), held = self.active, self.sets[number], self.equipment.slots[:HANDS]
        if not self.room and not off and main and main.kind.type_flags & ItemFlags.TWO_HANDED:
            off = held[1]           # nobody sees it behind that weapon
        wanted = main, off
        loose = [item for item, new in zip(held, wanted) if item and not new]
        if len(loose) > self.room:
            self.tell('WeaponSetRefused', EquipRefusal.WEAPON_SET, number)
            self.need_room(False)
        if number == former:
            return
        self.active = number
        self.tell('WeaponSetActive', self.agent, number)
        for slot, (item, new) in enumerate(zip(held, wanted)):
            if new and new is not item:
                self.move_to(new, self.equipment, slot)
            elif item and not new:
                self.move_to(item, *self.find_room())
        self.follow_hands(self.equipment, 0)

    @property
    def free_positions(self):
        """For bags. Clients put only what can be worn into the last one."""
        taken = {container.position for container in self.containers.values() if container.kind == ItCliContainerKind.BAG}
        return [position for position in range(1, BAGS - 1) if position not in taken]

    def wear_bag(self, item, position):
        free = self.free_positions
        if position is None:
            position = expect(next(iter(free), None), 'no more bags fit')
        expect(item.kind.slots, f'{item.kind.name} is no bag')
        expect(position in free, f'there is a bag at {position}')
        self.take(item)
        bag = self.add(ItCliContainerKind.BAG, position, item.kind.slots, item)
        self.tell('BagEquip', self.agent, position, bag.id, len(bag.slots), item.id)

    def find_bag(self, id):
        """What is worn as one, or None."""
        return next((bag for bag in self.containers.values() if bag.bag and bag.bag.id == id), None)

    def take_off_bag(self, id, container, slot):
        bag = expect(self.find_bag(id), f'item {id} is not worn as a bag')
        expect(not bag.items, 'the bag is not empty')
        expect(bag.position, 'the backpack stays where it is')
        expect(container is not bag and not container.slots[slot], 'there is no room for the bag')
        self.check_fit(bag.bag, container, slot)
        del self.containers[bag.id]
        self.put(bag.bag, container, slot)
        self.tell('BagUnequip', self.agent, id, container.id, slot)

    def swap_bags(self, first, second):
        bags = {bag.position: bag for bag in self.containers.values() if bag.kind == ItCliContainerKind.BAG}
        expect(first in bags and first != second and second < BAGS - 1, 'no bag is moved so')
        expect(first and second, 'the backpack stays where it is')
        bags[first].position = second
        if second in bags:
            bags[second].position = first
        self.tell('BagSwap', self.agent, first, second)

    # ---------------------------------------------------------------------------------------------- gold

    def add_gold(self, amount):
        """A negative amount is paid."""
        if amount > 0 and self.gold + amount > MOST_GOLD:
            if self.player:
                self.player.tell_why_not(TEXT_PURSE_IS_FULL)
            raise Refused(f'{self.gold} gold and {amount} more is too much', is_told=True)
        expect(self.gold + amount >= 0, f'there is less gold than {-amount}')
        self.gold += amount
        if amount:
            self.tell('GoldAdd' if amount > 0 else 'GoldRemove', self.agent, abs(amount))

    def has_room_for_gold(self, amount):
        """In the purse and the storage."""
        return max(MOST_GOLD - self.gold, 0) + max(MOST_STORED_GOLD - self.stored, 0) >= amount

    def earn_gold(self, amount):
        """What comes with a deed that is done anyway: whoever can't carry all of it hears so, and finds the rest in the storage."""
        fitting = max(min(amount, MOST_GOLD - self.gold), 0)
        stored = min(amount - fitting, MOST_STORED_GOLD - self.stored)
        if fitting < amount and self.player:
            self.player.tell_why_not(TEXT_REST_OF_GOLD_IS_STORED if fitting + stored == amount else TEXT_REST_OF_GOLD_IS_LOST)
        self.add_gold(fitting)
        if stored:
            self.stored += stored
            self.tell('StorageGoldAdd', self.agent, stored)

    def split_gold(self, carried, stored):
        expect(carried + stored == self.gold + self.stored, 'gold would come or go')
        change = stored - self.stored
        expect(change <= 0 or stored <= MOST_STORED_GOLD, 'the storage holds no more gold')
        self.add_gold(-change)
        self.stored = stored
        if change:
            self.tell('StorageGoldAdd' if change > 0 else 'StorageGoldRemove', self.agent, abs(change))
