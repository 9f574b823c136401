"""What players ask about their items, and what lies on the ground."""

from connection import answers, command, expect
from inventory import DYE, EQUIPMENT, KINDS, STORAGE, Item
from person import Person
from place import ITEM

STORAGE_FEATURE = 100


class Items(Person):
    @property
    def inventory(self):
        return self.ticket.character.inventory

    def show_inventory(self):
        self.inventory.enter(self)
        panes = sum(container.kind == STORAGE for container in self.inventory.containers.values())
        self.send('AccountFeature', STORAGE_FEATURE, panes, 0)
        self.send('VisibilityFlags', self.ticket.character.visibility, 0xFFFFFFFF)

    def show_equipment(self):
        if self.agent.id in self.place.agents:
            self.place.tell(*self.place.clothes(self.agent))

    # ---------------------------------------------------------------------------------------------- in the bags

    @answers('ItemMove')
    async def move_item(self, item, container, slot):
        self.inventory.move(self.inventory.find(item), *self.inventory.find_place(container, slot))

    @answers('ItemSplit')
    async def split_item(self, item, count, container, slot):
        self.inventory.move(self.inventory.find(item), *self.inventory.find_place(container, slot), count)

    @answers('ItemDestroy')
    async def destroy_item(self, item):
        self.inventory.destroy(self.inventory.find(item))

    @answers('ItemDye')
    async def dye_item(self, item, dyes):
        """With one or more, which are used up."""
        item, dyes = self.inventory.find(item), [self.inventory.find(dye) for dye in dyes]
        expect(dyes and all(dye.kind.type == DYE for dye in dyes), 'these are no dyes')
        expect(all(dyes.count(dye) <= dye.quantity for dye in dyes), 'there are not enough dyes')
        item.color = sum(dye.kind.dye << 4 * index for index, dye in enumerate(dyes))
        for dye in dyes:
            self.inventory.change_quantity(dye, dye.quantity - 1)
        self.send(*item.description)
        self.inventory.show(item.container)

    @answers('BagEquip')
    async def wear_bag(self, bag, position_plus_one):
        self.inventory.wear_bag(self.inventory.find(bag), position_plus_one - 1 if position_plus_one else None)

    @answers('BagUnequip')
    async def take_off_bag(self, bag, container, slot_plus_one):
        place = self.inventory.find_place(container, slot_plus_one - 1) if slot_plus_one else self.inventory.find_room()
        self.inventory.take_off_bag(bag, *place)

    @answers('BagMove')
    async def move_bag(self, position, other):
        self.inventory.swap_bags(position, other)

    @answers('GoldSetSplit')
    async def split_gold(self, carried, stored):
        self.inventory.split_gold(carried, stored)

    # ---------------------------------------------------------------------------------------------- worn

    @answers('ItemEquip')
    async def equip(self, item):
        self.inventory.equip(self.inventory.find(item))

    @answers('ItemUnequip')
    async def unequip(self, equipment_slot, container, slot):
        slots = self.inventory.equipment.slots
        item = expect(equipment_slot < len(slots) and slots[equipment_slot], 'nothing is worn there')
        self.inventory.move_to(item, *self.inventory.find_place(container, slot))

    @answers('WeaponSetSelect')
    async def choose_weapons(self, number):
        self.inventory.choose_set(number)

    @answers('VisibilitySet')
    async def choose_visible(self, bits, mask):
        character = self.ticket.character
        character.visibility = character.visibility & ~mask | bits & mask
        self.send('VisibilityFlags', character.visibility & mask, mask)

    # ---------------------------------------------------------------------------------------------- on the ground

    @answers('ItemDrop')
    async def drop_item(self, item, count):
        self.place.lay(self.agent.at, self.inventory.give(self.inventory.find(item), count), self.agent)

    @answers('GoldDrop')
    async def drop_gold(self, amount):
        expect(amount, 'there is nothing to drop')
        self.inventory.add_gold(-amount)
        self.place.lay(self.agent.at, Item.gold(amount), self.agent)

    @answers('ItemPickUp')
    async def pick_up(self, agent, tells_party):
        self.start(self.go_and_take(self.find(agent)))

    async def go_and_take(self, agent):
        expect(agent and agent.kind == ITEM, 'nothing lies there')
        if not await self.go_to(agent):
            return
        item = agent.item
        if item.kind.name == 'gold':
            self.inventory.add_gold(item.kind.value)
            self.place.take(self.agent, agent)
        else:
            room = self.inventory.find_room()
            self.place.take(self.agent, agent)
            self.inventory.receive(item, room)

    # ---------------------------------------------------------------------------------------------- commands

    @command('item')
    def make_item(self, kind, count='1'):
        """KIND [COUNT], as items.toml names them"""
        kind = expect(KINDS.get(kind), f'there is no "{kind}"; there are: {", ".join(KINDS)}')
        for quantity in [int(count)] if kind.stacks else [1] * int(count):
            self.inventory.receive(Item(kind, quantity))
        return f'{count} {kind.name}'

    @command('items')
    def list_items(self):
        """tells what the player owns: id, quantity, and where it lies"""
        items = sorted(self.inventory.items, key=lambda item: item.id)
        places = ['worn' if item.container.kind == EQUIPMENT else str(item.container.position) for item in items]
        return ' '.join(f'{item.id}x{item.quantity}@{place}.{item.slot}' for item, place in zip(items, places))

    @command('gold')
    def make_gold(self, amount):
        """AMOUNT, also a negative one"""
        self.inventory.add_gold(int(amount))
        return f'{self.inventory.gold} gold'
