"""What players ask about their items, and what lies on the ground."""

import random
from collections import Counter

import coded
from connection import Refused, answers, command, expect
from inventory import ANY_SLOT, KINDS, LOOSE_PAGES, NOWHERE, PAGES, STACK, Item, Kind
from person import Person
from shared import read_table
from texts import (TEXT_CHOOSE_WEAPON_SET_FIRST, TEXT_FOR_OTHER_PROFESSION, TEXT_HAS_IT_ALREADY, TEXT_ITEMS, TEXT_NO_ROOM_FOR_BAG,
                   TEXT_OF_NO_USE_WITH_FULL_HANDS, TEXT_PAGES_ARE_MISSING, TEXT_RECEIVE_GOLD, TEXT_RESERVED_FOR, TEXT_STORY_1,
                   TEXT_STORY_7, TEXT_STORY_RIDDLE_1, TEXT_STORY_RIDDLE_7, TEXT_STORY_TITLE_1, TEXT_STORY_TITLE_7,
                   TEXT_TAKE_IT_OFF_FIRST, TEXT_THINGS_RECEIVED)
from words import (AccountFeature, AgentType, CharCliPiece, ChatChannel, ItCliContainerKind, ItemType, KitKind, ServiceKind,
                   StorageFlags)

MOST_MATERIALS = 4                                             # of one item
BREAKS = 0.5            # how often an item does when a part is taken from it, as its window says
BOOK_SOUND = 332785
BOOK_EXPERIENCE, BOOK_GOLD = 500, 50            # for a whole one, whose pages cost more
MOST_DROPPED, MOST_LEFT = 100, 500              # things on a map that players of one account have left there, and all players
TITLES, STORIES, RIDDLES = [[*range(first, first + 6), *range(more, more + 12)]
                            for first, more in ((TEXT_STORY_TITLE_1, TEXT_STORY_TITLE_7), (TEXT_STORY_1, TEXT_STORY_7),
                                                (TEXT_STORY_RIDDLE_1, TEXT_STORY_RIDDLE_7))]


def page_texts(page):
    """A title, what a missing page shows, the story, and its riddle."""
    title, story, riddle = (coded.text(texts[page]) for texts in (TITLES, STORIES, RIDDLES))
    return title, title, story, riddle


class Items(Person):
    salvaged = upgraded = upgrade = None        # the kit and the item; the item, and what will improve it
    parts = ()

    @property
    def inventory(self):
        return self.ticket.character.inventory

    def show_inventory(self):
        account = self.ticket.account
        for inventory in (account.left, *(character.inventory for character in account.characters)):
            if inventory is not self.inventory:
                self.inventory.take_storage(inventory)
        self.inventory.enter(self)
        panes = sum(container.kind == ItCliContainerKind.STORAGE for container in self.inventory.containers.values())
        self.send('AccountFeature', AccountFeature.STORAGE_PANES, panes, 0)
        self.send('VisibilityFlags', self.ticket.character.visibility, 0xFFFFFFFF)

    def find_thing(self, id):
        """What one owns, or one of the heroes wears."""
        worn = (item for ally in self.heroes for item in ally.agent.inventory.equipment.items)
        return next((item for item in worn if item.id == id), None) or self.inventory.find(id)

    def take_off(self, id):
        """What one wants to be rid of: a bag that one wears is among the other things then, and a hero holds it no longer.
        Answers it with that hero's agent."""
        if bag := self.inventory.find_bag(id):      # on its way it may lie in the storage
            anywhere = ItCliContainerKind.BAG, ItCliContainerKind.STORAGE
            self.inventory.take_off_bag(id, *self.inventory.find_room(without=bag, kinds=anywhere))
        thing = self.find_thing(id)
        wearer = next((ally.agent for ally in self.heroes if thing in ally.agent.inventory.equipment.items), None)
        if wearer:
            wearer.inventory.give(thing)
            self.show_equipment(wearer)
        return thing, wearer

    def show_thing(self, thing):
        """To all who see somebody wear it."""
        self.send(*thing.description)
        for agent in self.agent, *(ally.agent for ally in self.heroes):
            if thing in agent.worn:
                self.show_equipment(agent)

    def show_equipment(self, agent=None):
        """Of the player, or of a hero."""
        agent = agent or self.agent
        if agent.id in self.place.agents:
            self.place.show_clothes(agent)
            if self.ticket.character.chapter == 0:          # what those wear who are for matches does more
                self.grow(agent)
                self.place.tell(*self.place.show_changes(agent, {'rate': 0}))

    # ---------------------------------------------------------------------------------------------- in the bags

    @answers('ItemMove')
    async def move_item(self, item, container, slot):
        self.inventory.move_into(self.inventory.find(item), container, slot)

    @answers('ItemSplit')
    async def split_item(self, item, count, container, slot):
        self.inventory.move_into(self.inventory.find(item), container, slot, count)

    @answers('ItemDestroy')
    async def destroy_item(self, item):
        thing, wearer = self.take_off(item)
        if wearer:
            self.send('ItemReplace', 0, item)
        else:
            self.inventory.destroy(thing)

    @answers('ItemDye')
    async def dye_item(self, item, dyes):
        """With one or more, which are used up."""
        item, dyes = self.find_thing(item), [self.inventory.find(dye) for dye in dyes]
        expect(dyes and all(dye.kind.type == ItemType.DYE for dye in dyes), 'these are no dyes')
        expect(item.kind.body_slot != NOWHERE, f'{item.kind.name} keeps its colour')       # else one dye would look like another
        expect(all(dyes.count(dye) <= dye.quantity for dye in dyes), 'there are not enough dyes')
        item.color = sum(dye.kind.dye << 4 * index for index, dye in enumerate(dyes))
        for dye in dyes:
            self.inventory.change_quantity(dye, dye.quantity - 1)
        self.show_thing(item)

    @answers('BagEquip')
    async def wear_bag(self, bag, position_plus_one):
        position, free = position_plus_one - 1, self.inventory.free_positions
        if not free:
            self.tell_why_not(TEXT_NO_ROOM_FOR_BAG)
        self.inventory.wear_bag(self.inventory.find(bag), position if position in free else None)

    @answers('BagUnequip')
    async def take_off_bag(self, bag, container, slot_plus_one):
        """Into a slot while that is free, or into any one of a bag on which it was dropped."""
        target, slot = self.inventory.find_place(container, slot_plus_one - 1 if slot_plus_one else ANY_SLOT)
        if target is self.inventory.find_bag(bag):          # it can't go into itself
            target, slot = self.inventory.find_room(without=target)
        elif target.slots[slot]:
            target, slot = self.inventory.find_place(container, ANY_SLOT)
        self.inventory.take_off_bag(bag, target, slot)

    @answers('BagMove')
    async def move_bag(self, position, other):
        self.inventory.swap_bags(position, other)

    @answers('GoldSetSplit')
    async def split_gold(self, carried, stored):
        self.inventory.split_gold(carried, stored)

    # ---------------------------------------------------------------------------------------------- worn

    def check_is_made_for(self, kind):
        if kind.profession not in (0, self.ticket.character.profession):
            self.tell_why_not(TEXT_FOR_OTHER_PROFESSION, coded.text(read_table('Profession')[kind.profession].name))
            raise Refused(f'{kind.name} is for profession {kind.profession}')

    @answers('ItemEquip')
    async def equip(self, item):
        item = self.find_thing(item)
        if item in self.inventory.items:
            self.inventory.equip(item)
            if item not in self.inventory.seen:
                self.tell_why_not(TEXT_OF_NO_USE_WITH_FULL_HANDS)
        else:
            self.hand_over(item, self.agent)

    @answers('ItemUnequip')
    async def unequip(self, equipment_slot, container, slot):
        slots = self.inventory.equipment.slots
        item = expect(equipment_slot < len(slots) and slots[equipment_slot], 'nothing is worn there')
        self.inventory.move_to(item, *self.inventory.find_place(container, slot))

    @answers('WeaponSetSelect')
    async def choose_weapons(self, number):
        self.inventory.choose_set(number)
        if self.agent.bundle:
            self.place.put_down(self.agent)

    @answers('VisibilitySet')
    async def choose_visible(self, bits, mask):
        character = self.ticket.character
        character.visibility = character.visibility & ~mask | bits & mask
        self.send('VisibilityFlags', character.visibility & mask, mask)
        if self.agent.id in self.place.agents:
            self.place.tell(('AgentEmblemShown', self.agent.id, self.agent.shows(CharCliPiece.CAPE)))
            self.place.show_clothes(self.agent)

    # ---------------------------------------------------------------------------------------------- used

    @answers('ItemUse')
    async def use_item(self, item):
        item = self.inventory.find(item)
        if item.kind.type == ItemType.BOOK:
            self.open_book(item)
        elif item.kind.teaches:
            is_elite = 0
            self.send('SkillTomeShow', item.id, self.ticket.character.profession, is_elite)
        elif item.kind.kit == KitKind.OPENS:
            found = Item(KINDS[item.kind.gives], 5)
            self.inventory.check_room(found, leaving=[(item, 1)])
            self.inventory.change_quantity(item, item.quantity - 1)
            self.receive_found(found)
        else:
            self.inventory.change_quantity(item, item.quantity - 1)

    @answers('ItemUseOn')
    async def use_item_on(self, item, other):
        item, other = self.inventory.find(item), self.find_thing(other)
        expect(item.kind.kit == KitKind.IDENTIFIES, f'{item.kind.name} is used on nothing')
        self.identify(other)
        self.inventory.change_quantity(item, item.quantity - 1)
        self.show_thing(other)

    def identify(self, item):
        """What one learns from it."""

    @answers('ItemAcknowledge')
    async def see_item(self, item):
        pass

    @answers('ContainerAcceptAll')
    async def take_all(self, container):
        """What waits for the player: first of all what needs no free slot."""
        waiting = expect(self.inventory.containers.get(container), 'nothing waits there')
        expect(waiting.kind == ItCliContainerKind.AUXILIARY, 'that is no such container')
        for item in sorted(waiting.items, key=self.inventory.needs_slot):
            self.inventory.carry(item)

    # ---------------------------------------------------------------------------------------------- salvage, upgrades

    @answers('SalvageStart')
    async def begin_salvage(self, agent, kit, item):
        """Clients ask first only whether to take improved things apart: others of those that one wears would be gone at once."""
        kit, item = self.inventory.find(kit), self.find_thing(item)
        if item not in self.inventory.items or item.container is self.inventory.equipment and not item.upgrades:
            self.tell_why_not(TEXT_TAKE_IT_OFF_FIRST)
            raise Refused('somebody wears it')
        number = next((number for number, weapons in enumerate(self.inventory.sets, 1) if item in weapons), 0)
        if number and not item.upgrades:
            self.tell_why_not(TEXT_CHOOSE_WEAPON_SET_FIRST, number)
            raise Refused(f'it belongs to weapon set {number}')
        expect(kit.kind.kit in (KitKind.SALVAGES, KitKind.SALVAGES_MATERIALS, KitKind.SALVAGES_PARTS),
               f'{kit.kind.name} is no salvage kit')
        expect(item.kind.gives or item.upgrades, f'{item.kind.name} gives nothing')
        self.salvaged = kit, item
        self.offer_salvage()

    def offer_salvage(self):
        kit, item = self.salvaged
        parts = [Item(part) for part in item.upgrades]
        for part in parts:
            self.send(*part.description)
        self.parts = parts if kit.kind.kit != KitKind.SALVAGES_MATERIALS else []
        self.send('SalvageChoice', 0, item.id, [part.id for part in self.parts])

    def use_up_kit(self, found, leaves=0):
        """For what comes out of the salvaged thing, of which so much leaves; answers that thing. It and the kit may have gone since it
        was asked for, also to somebody else."""
        kit, item = (self.inventory.find(thing.id) for thing in expect(self.salvaged, 'nothing is salvaged'))
        self.inventory.check_room(found, leaving=[(kit, 1), (item, leaves)])
        self.inventory.change_quantity(kit, kit.quantity - 1)
        return item

    @answers('SalvageMaterials')
    async def get_materials(self):
        expect(self.salvaged and self.salvaged[1].kind.gives, 'nothing is salvaged that gives materials')
        found = Item(KINDS[self.salvaged[1].kind.gives], random.randint(1, MOST_MATERIALS))
        item = self.use_up_kit(found, leaves=1)
        self.inventory.change_quantity(item, item.quantity - 1)
        self.receive_found(found)
        self.end_salvage()

    @answers('SalvageComponent')
    async def get_part(self, number):
        expect(self.salvaged and number < len(self.parts), 'there is no such part')
        part, is_safe = self.parts[number].kind, self.salvaged[0].kind.kit == KitKind.SALVAGES_PARTS
        expect(part in self.salvaged[1].upgrades, f'there is another part in place of the {part.name}')
        found = Item(part)
        item = self.use_up_kit(found)
        item.upgrades.remove(part)
        if is_safe or random.random() >= BREAKS:
            self.send(*item.description)
        else:
            self.inventory.destroy(item)
        self.receive_found(found)
        self.end_salvage()

    @answers('Salvage124')
    async def get_rest(self):
        await self.get_materials()

    @answers('SalvageCancel')
    async def leave_salvage(self):
        self.salvaged = None

    def receive_found(self, found):
        """Out of another thing: it may only make a stack larger, which is easily missed."""
        self.tell(ChatChannel.NOTICE, coded.text(TEXT_THINGS_RECEIVED, coded.text(TEXT_ITEMS, found.quantity, found.kind.title)))
        self.inventory.receive(found)

    def end_salvage(self):
        kit, item = self.salvaged
        if kit.container and item.container:
            self.offer_salvage()
        else:
            self.salvaged = None
            self.send('SalvageClose')

    @answers('Item131')
    async def choose_upgraded(self, owner, item):
        self.upgraded, self.upgrade = self.find_thing(item), None
        self.send('UpgradeChoice', 0, item, [])

    @answers('Item130')
    async def choose_upgrade(self, kind, upgrade):
        upgrade = self.inventory.find(upgrade)
        expect(self.upgraded and upgrade.kind.upgrades == self.upgraded.kind.type, 'that improves nothing')
        if upgrade.kind in self.upgraded.upgrades:
            self.tell_why_not(TEXT_HAS_IT_ALREADY)
            raise Refused(f'{self.upgraded.kind.name} has that already')
        self.upgrade = upgrade
        self.send('UpgradeShow', 0, 0)

    @answers('UpgradeAccept')
    async def accept_upgrade(self):
        expect(self.upgraded and self.upgrade, 'nothing is improved')
        item, upgrade = self.find_thing(self.upgraded.id), self.inventory.find(self.upgrade.id)      # they may have gone
        item.upgrades = [other for other in item.upgrades if other.flags != upgrade.kind.flags] + [upgrade.kind]
        self.show_thing(item)
        self.inventory.destroy(upgrade)
        self.upgraded = self.upgrade = None
        self.send('UpgradeClose')

    @answers('UpgradeCancel')
    async def cancel_upgrade(self):
        self.upgraded = self.upgrade = None

    # ---------------------------------------------------------------------------------------------- books

    def open_book(self, book, sound=BOOK_SOUND):
        for page in range(PAGES):
            self.send('BookTexts', book.kind.book, page, *page_texts(page))
        self.send('BookShow', book.id, sound)

    def change_pages(self, book, pages):
        book.pages = pages
        self.send(*book.description)

    @answers('BookOpen')
    async def hand_in(self, book):
        """Whoever has put all pages in is rewarded for it; one learns from a book once."""
        self.send('BookClose', BOOK_SOUND)
        book = self.inventory.find(book)
        expect(book.kind.book in read_table('Book'), f'{book.kind.name} is no book')
        missing = len(read_table('Book')[book.kind.book].pages) - book.pages.bit_count()
        if missing > 0:
            self.tell_why_not(TEXT_PAGES_ARE_MISSING, missing)
            raise Refused('pages are missing')
        self.inventory.destroy(book)
        books = self.ticket.character.books
        self.inventory.earn_gold(BOOK_GOLD)
        if book.kind.book in books:
            return self.notify(TEXT_RECEIVE_GOLD, BOOK_GOLD)
        books.add(book.kind.book)
        self.send('QuestReward', BOOK_EXPERIENCE, 0, BOOK_GOLD)
        return self.gain(BOOK_EXPERIENCE)

    @answers('BookInsertPage')
    async def insert_page(self, book, page, number):
        book, page = self.inventory.find(book), self.inventory.find(page)
        expect(number < PAGES and not book.pages >> number & 1, 'that page is there')
        expect(page.kind.page == number, f'{page.kind.name} is another page')
        self.inventory.change_quantity(page, page.quantity - 1)
        self.change_pages(book, book.pages | 1 << number)

    @answers('BookRemovePage')
    async def remove_page(self, book, number, container, slot):
        book = self.inventory.find(book)
        expect(book.pages >> number & 1, 'that page is missing')
        page, place = Item(LOOSE_PAGES[number]), container and self.inventory.find_place(container, slot)
        if place:
            self.inventory.check_fit(page, *place)
        there = place and place[0].slots[place[1]]
        expect(not there or page.stacks_with(there), 'something else lies there')
        if there and there.quantity < STACK:
            self.inventory.change_quantity(there, there.quantity + 1)
        else:
            self.inventory.receive(page, None if there else place)
        self.change_pages(book, book.pages & ~(1 << number))

    # ---------------------------------------------------------------------------------------------- on the ground

    @answers('ItemDrop')
    async def drop_item(self, item, count):
        self.check_may_drop()
        thing, wearer = self.take_off(item)
        if wearer:
            self.send('ItemTake', wearer.id, item)
        else:
            thing = self.inventory.give(thing, count)
        self.drop(thing)

    def check_may_drop(self):
        left = sum(agent.dropper is self.ticket.account for agent in self.place.agents.values())
        expect(left < MOST_DROPPED, f'{left} things lie there already')

    def drop(self, thing):
        """Where much lies, something vanishes of whoever has left the most there: what has lain there longest."""
        left = [agent for agent in self.place.agents.values() if agent.dropper]
        if len(left) >= MOST_LEFT:
            counts = Counter(agent.dropper for agent in left)
            self.place.remove(max(left, key=lambda agent: counts[agent.dropper]))
        self.place.lay(self.agent.spot, thing, self.agent).dropper = self.ticket.account

    @answers('GoldDrop')
    async def drop_gold(self, amount):
        expect(amount, 'there is nothing to drop')
        self.check_may_drop()
        self.inventory.add_gold(-amount)
        self.drop(Item.gold(amount))

    @answers('ItemPickUp')
    async def pick_up(self, agent, tells_party):
        if tells_party:
            self.call_way(agent)
        self.start(self.go_and_take(self.find(agent)))

    async def go_and_take(self, agent):
        expect(agent and agent.kind == AgentType.ITEM, 'nothing lies there')
        if agent.is_kept_from(self.agent):
            self.tell_why_not(TEXT_RESERVED_FOR, agent.owner.name)
            raise Refused(f'{agent.name} is for {agent.owner.name}')
        if not await self.go_to(agent):
            return
        item = agent.item
        if item.kind.type == ItemType.BUNDLE:
            carrier = next((one for one in (self.agent, *(ally.agent for ally in self.heroes)) if not one.bundle), None)
            self.place.take(self.agent, expect(carrier and agent, 'nobody has a free hand'))
            self.place.carry(carrier, item)
        elif item.kind.name == 'gold':
            self.inventory.add_gold(item.kind.value)
            self.place.take(self.agent, agent)
        else:
            self.inventory.check_room(item)
            self.place.take(self.agent, agent)
            self.inventory.receive(item)

    @answers('BundleDrop')
    async def put_down(self):
        self.place.put_down(expect(self.agent.bundle and self.agent, 'nothing is carried'))

    # ---------------------------------------------------------------------------------------------- commands

    @command('item')
    def make_item(self, *words):
        """KIND [COUNT], as items.toml names them"""
        kind, count = ' '.join(words), '1'
        if kind not in KINDS and words[1:]:
            kind, count = ' '.join(words[:-1]), words[-1]
        kind = expect(KINDS.get(kind), f'there is no "{kind}"; there are: {", ".join(KINDS)}')
        expect(int(count) > 0, f'there can\'t be {count}')
        together = STACK if kind.stacks else 1
        for made in range(0, int(count), together):
            if kind.type == ItemType.BUNDLE:         # nobody has room for it in a bag
                self.place.lay(self.agent.spot, Item(kind))
            else:
                self.inventory.receive(Item(kind, min(together, int(count) - made)))
        return f'{count} {kind.name}'

    @command('items')
    def list_items(self):
        """tells what the player owns: all gold, and of each thing its id, quantity, and where it lies"""
        items = sorted(self.inventory.items, key=lambda item: item.id)
        places = ['worn' if item.container.kind == ItCliContainerKind.EQUIPMENT else str(item.container.position) for item in items]
        gold = f'{self.inventory.gold + self.inventory.stored} gold'
        return ' '.join([gold, *(f'{item.id}x{item.quantity}@{place}.{item.slot}' for item, place in zip(items, places))])

    @command('lose')
    def lose_items(self, count='1'):
        """[COUNT], any of your things vanish"""
        items = sorted(self.inventory.items, key=lambda item: item.id)
        for item in random.sample(items, min(int(count), len(items))):
            if item.container:              # not with a bag that has just vanished
                self.inventory.destroy(item)
        return f'{count} things vanish'

    @command('salvage')
    def make_salvageable(self):
        """gives kits of all kinds, upgrades, and a blade that has them already"""
        for kind in KINDS.values():
            if kind.type in (ItemType.KIT, ItemType.UPGRADE):
                self.inventory.receive(Item(kind))
        blade = Item(KINDS['blade'])
        blade.upgrades = [kind for kind in KINDS.values() if kind.type == ItemType.UPGRADE]
        self.inventory.receive(blade)
        return 'kits, upgrades and a blade'

    @command('book')
    def make_book(self, number='0'):
        """NUMBER, a row of Book.txt: gives the book with half its pages, and some of those that it lacks"""
        number = int(number)
        expect(number in read_table('Book'), f'there is no book {number}')
        book = Item(Kind(f'half of book {number}', 420595, ItemType.BOOK, book=number, pages=0b1010_1011_0111))
        self.inventory.receive(book)
        for kind in [kind for kind in LOOSE_PAGES if not book.pages >> kind.page & 1][:5]:
            self.inventory.receive(Item(kind))
        return book.kind.name

    @command('waiting')
    def make_waiting(self):
        """things that wait until the player takes them; they show in the next town"""
        self.inventory.let_wait('blade', 'pelt', 'red dye', 'shield')
        return 'they wait in the next town'

    @command('storage')
    def open_storage(self):
        """with materials, wherever the player is"""
        self.send('ServiceOpen', self.agent.id, ServiceKind.STORAGE, StorageFlags.HAS_MATERIALS | StorageFlags.HAS_EXTRA_PANE)
        return 'storage'

    @command('gold')
    def make_gold(self, amount):
        """AMOUNT, also a negative one"""
        self.inventory.add_gold(int(amount))
        return f'{self.inventory.gold} gold'
