"""What players carry, wear, improve and store."""
import math
import unittest.mock
from types import SimpleNamespace

from players import PlayersTest, read     # it finds the realm, too
import coded
from connection import Refused, carry_out
from game import GameConnection
from game_equipment import FOUND_OUT, ITEMS
from game_items import BOOK_EXPERIENCE, BOOK_GOLD, MOST_DROPPED
from inventory import KINDS, MOST_GOLD, MOST_STORED_GOLD, NOWHERE, PAGES, STACK, Item, armour
from place import Agent
from words import AgentEventKind, AgentType, CallKind, DealKind, ItCliContainerKind, ItemFlags, ItemModifierKind
from world import FIRST_PIECE, PIECES, Character


class Items(PlayersTest):
    async def test_what_one_drops_another_takes(self):
        blade = self.hero.own("blade")
        await self.hero.drop_item(blade.id, 1)
        lying = next(agent for agent in self.place.agents.values() if agent.item is blade)
        self.friend.agent.motion.place = self.hero.agent.at
        await self.friend.go_and_take(lying)
        self.assertEqual((self.hero.inventory.items, self.friend.inventory.items), ([], [blade]))
        self.assertEqual(len(self.friend.take("ItemPlace")), 1)

    async def test_what_somebody_else_has_taken_is_not_there_twice(self):
        """Also when something else has its number by the time one comes there."""
        gold = self.place.lay((60.0, 0.0), Item.gold(31))
        self.hero.start(self.hero.go_and_take(gold))
        self.place.remove(gold)
        with unittest.mock.patch.object(self.place, "take_id", lambda: gold.id):
            other = self.place.lay((9.0, 0.0), Item.gold(1))
        await self.until(self.hero.deed.done)
        self.assertEqual((self.hero.inventory.gold, self.hero.find(gold.id)), (0, other))

    async def test_nobody_covers_a_map_with_gold(self):
        """It would have no ids left, and whoever comes would see each piece."""
        self.hero.inventory.gold = 2 * MOST_DROPPED
        for _ in range(2 * MOST_DROPPED):
            await carry_out(self.hero, self.hero.drop_gold(1))
        self.assertEqual(self.hero.inventory.gold, MOST_DROPPED)

    async def test_who_covers_a_map_makes_nothing_of_others_vanish(self):
        blade = self.hero.own("blade")
        await self.hero.drop_item(blade.id, 1)
        self.friend.inventory.gold = 20
        with unittest.mock.patch("game_items.MOST_LEFT", 10):
            for _ in range(20):
                await self.friend.drop_gold(1)
        lying = [agent.item for agent in self.place.agents.values() if agent.item]
        self.assertEqual((len(lying), blade in lying), (10, True))

    async def test_what_does_not_fit_changes_nothing(self):
        mine, pelts = self.hero.inventory, self.hero.own("pelt", STACK)
        with self.assertRaises(Refused):
            self.hero.make_item("pelt", "-5")           # the next realm would not take such an account
        for _ in range(19):
            self.hero.own("blade")
        for request in (lambda: mine.receive(Item(KINDS["blade"])), lambda: mine.add_gold(-1),
                        lambda: mine.split_gold(5, 5), lambda: mine.move(pelts, *mine.find_place(2, 1), 3),
                        lambda: mine.find_place(2, 20), lambda: mine.find(0), lambda: mine.equip(pelts)):
            with self.assertRaises(Refused):
                request()
        self.assertEqual((len(mine.items), pelts.quantity, mine.gold), (20, STACK, 0))

    async def test_what_comes_joins_what_is_there(self):
        for _ in range(19):
            self.hero.own("blade")
        mine, pelts = self.hero.inventory, self.hero.own("pelt", STACK - 3)
        self.hero.take("ItemPlace")
        self.hero.own("pelt", 2)
        self.assertEqual((pelts.quantity, self.hero.take("ItemPlace")), (STACK - 1, []))
        with self.assertRaises(Refused):
            self.hero.own("pelt", 2)                # the bags are full, but for one pelt
        self.assertEqual(pelts.quantity, STACK - 1)
        mine.destroy(mine.items[0])
        self.hero.own("pelt", 2)
        self.assertEqual(sorted(item.quantity for item in mine.items if item.kind.name == "pelt"), [1, STACK])
        for blade in mine.items[1:3]:
            mine.destroy(blade)
        self.hero.make_item("pelt", str(2 * STACK))     # a larger stack would show as a small one
        self.assertEqual(sorted(item.quantity for item in mine.items if item.kind.name == "pelt"), [1, STACK, STACK, STACK])

    async def test_names_of_several_words_need_no_quotes_in_a_command(self):
        self.hero.commands = GameConnection.commands
        for line, made in ("red dye", "1 red dye"), ("loose page 1", "1 loose page 1"), ("book 0 2", "2 book 0"), ('"red dye" 3', "3 red dye"):
            with self.subTest(line):
                self.assertEqual(GameConnection.obey(self.hero, "item " + line), made)

    async def test_each_page_comes_out_of_a_book_and_fits_in_again(self):
        hero, book = self.hero, self.hero.own("book 0")
        whole, aside = book.pages, hero.own("loose page 1")
        pages = [page for page in range(PAGES) if whole >> page & 1]
        for page in pages:
            await hero.remove_page(book.id, page, 0, 0)
        self.assertEqual((book.pages, aside.quantity), (0, 2), "it joins those like it")
        for page in pages:
            loose = next(item for item in hero.inventory.items if item.kind.page == page)
            await hero.insert_page(book.id, loose.id, page)
        self.assertEqual((book.pages, aside.quantity), (whole, 1))
        with self.assertRaises(Refused):
            await hero.remove_page(book.id, pages[1], aside.container.id, aside.slot)
        stored = hero.inventory.storage[1]
        hero.inventory.move_to(aside, stored, 3)
        await hero.remove_page(book.id, pages[0], stored.id, 3)
        self.assertEqual((aside.quantity, aside.container), (2, stored))

    async def test_characters_share_the_storage_of_their_account(self):
        hero, ticket = self.hero, self.hero.ticket
        first, sister = ticket.character, Character("Sister")
        ticket.account.characters = [first, sister]
        pelt = hero.own("pelt")
        hero.inventory.move(pelt, hero.inventory.storage[2], 7)
        hero.inventory.stored = 30
        for character in sister, first:
            ticket.character = character
            hero.show_inventory()
            self.assertIs(hero.inventory.storage[2].slots[7], pelt)
            self.assertEqual((first.inventory.stored + sister.inventory.stored, hero.inventory.stored), (30, 30))
        ticket.account.delete(first)
        ticket.character = sister
        hero.show_inventory()
        self.assertEqual((hero.inventory.items, hero.inventory.stored), ([pelt], 30))

    async def test_equipment_for_matches_replaces_itself(self):
        hero, WEAPON, CLUB, BLADE, HILT = self.hero, 0, 1, 11, 11
        await carry_out(hero, hero.make_for_matches(hero.agent.id, CLUB, [], 0, WEAPON, 0))
        self.assertEqual(hero.inventory.items, [])          # others buy theirs
        hero.ticket.character.chapter = 0
        for row, improved in (CLUB, []), (BLADE, [HILT]):
            await hero.make_for_matches(hero.agent.id, row, improved, 4, WEAPON, 0)
        await hero.sum_up_equipment(hero.agent.id)
        self.assertEqual(hero.take("EquipmentSummary"), [(hero.agent.id, [(WEAPON, BLADE, 1, HILT, 0, 0, 4)])])
        [blade] = hero.inventory.items
        *_, price, _, _, title, modifiers = blade.description
        self.assertEqual((price, title), (0, coded.text(ITEMS[BLADE].called)))
        self.assertNotIn(ItemModifierKind.UPGRADES, [word >> 20 for word, in modifiers], "it isn't the hilt itself")

    async def test_what_is_made_for_matches_is_for_nobody_else(self):
        """It costs nothing, and may lie in the storage."""
        hero, CLUB, WEAPON = self.hero, 1, 0
        hero.add(1)
        club, edric = Item(ITEMS[CLUB]), hero.heroes[0].agent
        hero.inventory.receive(club)
        for deed in hero.equip(club.id), hero.move_item(club.id, hero.inventory.equipment.id, WEAPON), hero.equip_hero(edric.id, club.id):
            with self.assertRaises(Refused):
                await deed
        self.assertEqual(read(hero.take("ChatPiece")[0][0]), "This was made for another profession: Tournament fighter.")
        hero.ticket.character.chapter = 0
        await hero.equip(club.id)
        await hero.equip_hero(edric.id, club.id)
        self.assertIs(edric.inventory.equipment.slots[WEAPON], club)

    async def test_what_is_made_for_matches_does_what_its_tip_says(self):
        """A blade with four of its hilts and the last inscription, a piece of clothes, a tome and a staff."""
        hero, BLADE, COAT, TOME, STAFF, HAND = self.hero, 11, 102, 81, 61, 0
        hero.ticket.character.chapter, hero.ticket.character.level = 0, 20
        hero.ticket.account.improvements.add(62)
        measure = lambda: (hero.agent.blow, round(hero.agent.find_armor(None) * 100), hero.agent.most_health, hero.agent.total("rate"),
                           hero.agent.most_energy)
        for row, improved, slot, expected in (
                (BLADE, [], HAND, (28, 0, 290, 0, 30)), (BLADE, [11], HAND, (28, 0, 320, 0, 30)), (BLADE, [12], HAND, (28, 0, 290, 1, 30)),
                (BLADE, [13, 62], HAND, (33, 7, 290, 0, 30)), (COAT, [], 2, (33, 11, 290, 0, 30)), (TOME, [], 1, (33, 11, 302, 0, 30)),
                (STAFF, [], HAND, (30, 4, 290, 0, 40))):
            await hero.make_for_matches(hero.agent.id, row, improved, 0, slot, 0)
            self.assertEqual(measure(), expected)
        hero.add(6)
        ysolde, = hero.heroes
        health = ysolde.agent.most_health
        for improved, more, rate in ([11], 30, 0), ([12], 0, 1):
            hero.told.clear()
            await hero.make_for_matches(ysolde.agent.id, BLADE, improved, 0, HAND, 0)
            most = ysolde.agent.most_health
            self.assertIn((AgentEventKind.MOST_HEALTH, ysolde.agent.id, health + more), hero.take("AgentEvent"))
            self.place.hurt(hero.agent, ysolde.agent, math.inf)
            self.place.raise_up(ysolde.agent, hero.agent)
            self.assertIn((AgentEventKind.HEALTH_RATE, ysolde.agent.id, rate / most), hero.take("AgentValue")[-3:])

    async def test_typed_templates_improve_things_as_the_window_does(self):
        """Once with each kind, with what is for such things, and with what the account has found out."""
        hero, BLADE, COAT, VIGOR, GUARD, FOR_RODS, FOUND = self.hero, 11, 102, 11, 12, 46, FOUND_OUT[0]
        hero.ticket.character.chapter = 0
        hero.ticket.account.improvements.add(FOUND)
        for row, slot, wanted, made in ((BLADE, 0, [VIGOR, VIGOR, GUARD], (GUARD,)), (BLADE, 0, [FOR_RODS, FOUND], (FOUND,)),
                                        (BLADE, 0, [VIGOR, FOUND_OUT[1]], (VIGOR,)), (COAT, 2, [VIGOR, FOUND, FOR_RODS], ())):
            await hero.make_for_matches(hero.agent.id, row, wanted, 0, slot, 0)
            self.assertEqual(hero.inventory.equipment.slots[slot].kind.improved, made)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["You have not found out this improvement yet: Nothing by halves."])

    async def test_whoever_has_no_room_is_told_so(self):
        hero, CLUB = self.hero, 1
        hero.ticket.character.chapter = 0
        while hero.inventory.room:
            hero.own("blade")
        hero.told.clear()
        await carry_out(hero, hero.make_for_matches(hero.agent.id, CLUB, [], 0, NOWHERE, 0))
        self.assertEqual(read("".join(text for text, in hero.take("ChatPiece"))), "Your bags are full.")

    def test_clothes_for_matches_look_like_clothes(self):
        for kind in ITEMS.values():
            if FIRST_PIECE <= kind.body_slot < FIRST_PIECE + PIECES:
                self.assertTrue(kind.flags & ItemFlags.COMPOSITE, kind.name)
                self.assertEqual(kind.type, armour(kind.file).type, kind.name)

    async def test_bundles_are_carried_until_they_are_put_down(self):
        hero, blade = self.hero, self.hero.own("blade")
        hero.inventory.equip(blade)
        for _ in range(2):
            await hero.go_and_take(self.place.lay(hero.agent.at, Item(KINDS["sack"])))
            sack = hero.agent.bundle
            self.assertEqual(self.friend.take("EquipmentSetAll")[-1][1:4], (sack.id, 0, 0))
            self.assertEqual(hero.take("Bundle"), [(hero.agent.id, sack.id)])
            with self.assertRaises(Refused):
                await hero.go_and_take(self.place.lay(hero.agent.at, Item(KINDS["sack"])))
            with self.assertRaises(Refused):
                await hero.choose_weapons(4)
            self.assertIs(hero.agent.bundle, sack)
            await hero.put_down()
            self.assertEqual(self.friend.take("EquipmentSetAll")[-1][1], blade.id)
            self.assertEqual(hero.take("Bundle"), [(hero.agent.id, 0)])
        self.assertEqual([item.kind.name for item in hero.inventory.items], ["blade"])

    async def test_what_lies_there_has_no_level_to_tell(self):
        lying = self.place.lay((0.0, 0.0), Item(KINDS["blade"]))
        with self.assertRaises(Refused):
            await self.hero.call_target(CallKind.LEVEL, lying.id)

    async def test_improvements_count_until_they_are_taken_off(self):
        """An ordinary kit may break the thing."""
        hero, (edge, pommel) = self.hero, (KINDS[name] for name in ("sharp edge", "iron pommel"))
        for kit, chance, is_left in ("salvage kit", 0.6, True), ("salvage kit", 0.4, False), ("fine salvage kit", 0.4, True):
            with self.subTest(kit, chance=chance), unittest.mock.patch("random.random", lambda: chance):
                kit, blade = hero.own(kit), hero.own("blade")
                hero.inventory.equip(blade)
                blow, armor = hero.agent.blow, hero.agent.find_armor(None)
                for upgrade in edge, pommel:
                    await hero.choose_upgraded(hero.agent.id, blade.id)
                    await hero.choose_upgrade(0, hero.own(upgrade.name).id)
                    await hero.accept_upgrade()
                self.assertGreater((hero.agent.blow, hero.agent.find_armor(None)), (blow, armor))
                self.assertGreater(hero.agent.find_armor(None), armor)
                flags = [flags for id, *_, flags, _, _, _, _, _ in hero.take("ItemCreateInFull") if id == blade.id]
                self.assertTrue(flags[-1] & ItemFlags.UNCOMMON, "clients ask before a kit for materials takes it apart")
                await hero.begin_salvage(hero.agent.id, kit.id, blade.id)
                await hero.get_part(0)
                self.assertEqual((blade.upgrades, bool(blade.container)), ([pommel], is_left))
                self.assertIn(edge, [item.kind for item in hero.inventory.items])
                if is_left:
                    self.assertEqual(hero.agent.blow, blow)
                    hero.inventory.destroy(blade)

    async def test_what_heroes_wear_is_improved_too(self):
        """But taken off before it is salvaged, as is what a player has in any weapon set."""
        hero = self.hero
        hero.add(1)
        edric, = hero.heroes
        blade, blow = edric.agent.weapon, edric.agent.blow
        await hero.choose_upgraded(edric.agent.id, blade.id)
        await hero.choose_upgrade(0, hero.own("sharp edge").id)
        await hero.accept_upgrade()
        self.assertGreater(edric.agent.blow, blow)
        await hero.choose_upgraded(edric.agent.id, blade.id)
        edge = hero.own("sharp edge")
        with self.assertRaises(Refused):
            await hero.choose_upgrade(0, edge.id)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["It has that already."])
        hero.inventory.destroy(edge)
        await hero.dye_item(blade.id, [hero.own("red dye").id])
        self.assertEqual((blade.color, hero.inventory.items), (KINDS["red dye"].dye, []))
        red, blue = hero.own("red dye"), hero.own("blue dye")
        with self.assertRaisesRegex(Refused, "keeps its colour"):       # it would be taken for the other one in a trade
            await hero.dye_item(red.id, [blue.id])
        hero.inventory.destroy(red), hero.inventory.destroy(blue)
        with self.assertRaises(Refused):
            await hero.begin_salvage(edric.agent.id, hero.own("salvage kit").id, blade.id)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["Take it off first."])
        club = hero.own("club")
        await hero.equip(club.id)
        with self.assertRaisesRegex(Refused, "wears"):
            await hero.begin_salvage(0, hero.own("salvage kit").id, club.id)
        hero.take("ChatPiece")
        hero.inventory.choose_set(1)
        with self.assertRaises(Refused):
            await hero.begin_salvage(0, hero.own("salvage kit").id, club.id)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["Choose weapon set 1 first, and take it off."])
        hero.inventory.choose_set(0)
        hero.inventory.carry(club)
        await hero.begin_salvage(0, hero.own("salvage kit").id, club.id)

    async def test_what_lies_in_the_storage_is_put_on_at_once(self):
        hero, (blade, club) = self.hero, map(self.hero.own, ("blade", "club"))
        pane = hero.inventory.storage[1]
        hero.inventory.equip(blade)
        hero.inventory.move(club, pane, 3)
        await hero.equip(club.id)
        self.assertEqual((hero.agent.weapon, pane.slots[3]), (club, blade))
        hero.add(1)
        edric, = hero.heroes
        former = edric.agent.weapon
        await hero.equip_hero(edric.agent.id, blade.id)
        self.assertEqual((edric.agent.weapon, pane.slots[3]), (blade, former))

    async def test_whoever_puts_on_what_no_hand_is_left_for_reads_so(self):
        hero, told = self.hero, []
        for thing in "shield", "glaive", "shield":
            await hero.equip(hero.own(thing).id)
            told.append([read(text) for text, in hero.take("ChatPiece")])
        self.assertEqual(told, [[], [], ["Of no use while both hands hold something else."]])

    async def test_weapons_go_from_hand_to_hand(self):
        hero = self.hero
        for number in 1, 6:
            hero.add(number)
        edric, ysolde = (ally.agent for ally in hero.heroes)
        mine, blade, staff = hero.own("club"), edric.weapon, ysolde.weapon
        hero.inventory.equip(mine)
        for deed, expected in ((lambda: hero.equip_hero(edric.id, mine.id), (blade, mine, staff)), (lambda: hero.equip_hero(ysolde.id, mine.id), (blade, staff, mine)),
                               (lambda: hero.equip(mine.id), (mine, staff, blade)), (lambda: hero.destroy_item(staff.id), (mine, None, blade)),
                               (lambda: hero.drop_item(blade.id, 1), (mine, None, None))):
            await deed()
            self.assertEqual((hero.agent.weapon, edric.weapon, ysolde.weapon), expected)

    async def test_whole_books_are_rewarded(self):
        """And teach something once."""
        hero, book = self.hero, self.hero.own("book 0")
        with self.assertRaises(Refused):
            await hero.hand_in(book.id)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["Pages that are still missing: 10."])
        for page in [page for page in range(PAGES) if not book.pages >> page & 1]:
            await hero.insert_page(book.id, hero.own(f"loose page {page + 1}").id, page)
        await hero.hand_in(book.id)
        again = hero.own("book 0")
        again.pages = (1 << PAGES) - 1
        await hero.hand_in(again.id)
        self.assertEqual((hero.inventory.items, hero.inventory.gold, hero.ticket.character.experience), ([], 2 * BOOK_GOLD, BOOK_EXPERIENCE))

    async def test_clothes_of_another_profession_are_not_put_on(self):
        """Nobody would see them."""
        hero, own, other = self.hero, Item(armour(4011)), Item(armour(4061))
        hero.ticket.character.profession = 1
        for coat in own, other:
            hero.inventory.receive(coat)
        await hero.equip(own.id)
        for deed in (hero.equip(other.id), hero.move_item(other.id, hero.inventory.equipment.id, own.slot),
                     hero.unequip(own.slot, other.container.id, other.slot)):
            with self.assertRaises(Refused):
                await deed
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["This was made for another profession: Magus."] * 3)
        self.assertIs(hero.inventory.equipment.slots[own.slot], own)

    async def test_what_is_dropped_on_a_bag_joins_what_is_like_it(self):
        hero, ANY = self.hero, 255
        pane = hero.inventory.storage[1]
        for count in 3, 4:
            await hero.move_item(hero.own("pelt", count).id, pane.id, ANY)
        self.assertEqual([item.quantity for item in pane.items], [7])
        for slot in range(1, len(pane.slots)):
            hero.inventory.put(Item(KINDS["shield"]), pane, slot)
        blade = hero.own("blade")
        with self.assertRaises(Refused):
            await hero.move_item(blade.id, pane.id, ANY)
        pelts = hero.own("pelt", STACK)
        pane.items[0].quantity = STACK
        with self.assertRaises(Refused):
            await hero.move_item(pelts.id, pane.id, 0)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["There is no room for it there."] * 2)

    async def test_what_one_stack_has_no_room_for_begins_another_one(self):
        hero, pane, ANY = self.hero, self.hero.inventory.storage[1], 255
        hero.inventory.receive(Item(KINDS["iron"], 200), (pane, 0))
        iron = hero.own("iron", 100)
        await hero.split_item(iron.id, 60, pane.id, ANY)
        self.assertEqual([item.quantity for item in (*pane.items, iron)], [250, 10, 40])
        await hero.move_item(iron.id, pane.id, ANY)
        self.assertEqual([item.quantity for item in pane.items], [250, 50])
        while None in pane.slots:
            hero.inventory.receive(Item(KINDS["shield"]), (pane, pane.slots.index(None)))
        iron = hero.own("iron", 220)
        await hero.move_item(iron.id, pane.id, ANY)
        self.assertEqual(iron.quantity, 20)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["There is no room for it there."])

    async def test_what_waits_joins_what_is_like_it(self):
        hero, dye = self.hero, self.hero.own("red dye", 3)
        while hero.inventory.room:
            hero.own("shield")
        hero.inventory.let_wait("salvage kit", "red dye")
        waiting = next(each for each in hero.inventory.containers.values() if each.kind == ItCliContainerKind.AUXILIARY)
        with self.assertRaises(Refused):
            await hero.take_all(waiting.id)
        self.assertEqual((dye.quantity, [item.kind.name for item in waiting.items]), (4, ["salvage kit"]))

    async def test_what_has_no_room_where_it_is_dropped_lies_beside_it(self):
        hero, pelts, blade, iron = self.hero, *map(self.hero.own, ("pelt", "blade", "iron"), (9, 1, 5))
        await hero.split_item(pelts.id, 4, blade.container.id, blade.slot)
        self.assertEqual([item.quantity for item in hero.inventory.items if item.kind is pelts.kind], [5, 4])
        shelf, bag = hero.inventory.storage[0], blade.container
        hero.inventory.move(iron, shelf, iron.kind.material)
        await hero.move_item(iron.id, bag.id, blade.slot)
        self.assertEqual((iron.container, blade.slot), (bag, 1))

    async def test_weapon_sets_are_changed_with_full_bags(self):
        """A bow hides the shield."""
        hero, (blade, shield, bow) = self.hero, map(self.hero.own, ("blade", "shield", "longbow"))
        for item in blade, shield:
            hero.inventory.equip(item)
        hero.inventory.sets[1] = [bow, None]
        while hero.inventory.room:
            hero.own("stone", 250)
        for number, expected in (1, bow), (0, blade):
            hero.inventory.choose_set(number)
            self.assertEqual((hero.agent.weapon, hero.inventory.equipment.slots[1]), (expected, shield))

    async def test_a_worn_bag_is_destroyed_while_it_is_empty(self):
        hero, pouch = self.hero, self.hero.own("pouch")
        await hero.wear_bag(pouch.id, 0)
        blade = hero.own("blade")
        bag = hero.inventory.find_bag(pouch.id)
        hero.inventory.move(blade, bag, 0)
        with self.assertRaises(Refused):
            await hero.destroy_item(pouch.id)
        hero.inventory.move(blade, *hero.inventory.find_room(without=bag))
        await hero.destroy_item(pouch.id)
        self.assertEqual((hero.inventory.items, hero.inventory.find_bag(pouch.id)), ([blade], None))

    async def test_an_empty_bag_is_thrown_away_though_the_others_are_full(self):
        hero = self.hero
        for throw_away in hero.destroy_item, lambda id: hero.drop_item(id, 1):
            pouch = hero.own("pouch")
            while hero.inventory.room:
                hero.own("shield")
            await hero.wear_bag(pouch.id, 0)
            blade = hero.own("blade")           # where it lay
            await throw_away(pouch.id)
            self.assertEqual((hero.inventory.find_bag(pouch.id), pouch in hero.inventory.items), (None, False))
            hero.inventory.destroy(blade)

    async def test_only_what_one_still_has_is_salvaged_and_improved(self):
        """It may have gone to somebody else while the window was open."""
        hero, friend, kit, blade, edge = self.hero, self.friend, *map(self.hero.own, ("salvage kit", "blade", "sharp edge"))
        blade.upgrades = [KINDS["iron pommel"]]
        await hero.choose_upgraded(hero.agent.id, blade.id)
        await hero.choose_upgrade(0, edge.id)
        await hero.begin_salvage(hero.agent.id, kit.id, blade.id)
        friend.inventory.receive(hero.inventory.give(blade))
        for deed in hero.get_part(0), hero.get_materials(), hero.accept_upgrade():
            with self.assertRaises(Refused):
                await deed
        self.assertEqual((hero.inventory.items, friend.inventory.items, len(blade.upgrades)), ([kit, edge], [blade], 1))

    async def test_nothing_is_used_up_for_what_has_no_room(self):
        """Things in the storage leave no room in the bags."""
        hero, mine = self.hero, self.hero.inventory
        pane = next(each for each in mine.containers.values() if each.kind == ItCliContainerKind.STORAGE)
        things = kit, blade, gift, timber, iron = [hero.own(kind, count) for kind, count in (
            ("salvage kit", 1), ("blade", 1), ("gift", 1), ("timber", 10), ("iron", 5))]
        blade.upgrades, mine.gold = [KINDS["iron pommel"]], 1
        for slot, thing in enumerate(things):
            mine.move(thing, pane, slot)
        while mine.room:
            hero.own("shield")
        hero.merchant = SimpleNamespace(name="Crafter", goods=[Item(KINDS["club"])], trade="crafter")
        await hero.begin_salvage(hero.agent.id, kit.id, blade.id)
        for deed in (hero.get_part(0), hero.get_materials(), hero.use_item(gift.id),
                     hero.deal_in_parts(DealKind.CRAFT, 1, [timber.id, iron.id], b"", 0, [hero.merchant.goods[0].id], b"")):
            with self.assertRaisesRegex(Refused, "full"):
                await deed
        self.assertEqual((pane.items, mine.gold, len(blade.upgrades)), (things, 1, 1))
        mine.destroy(next(item for item in mine.items if item.kind.name == "shield"))
        stack = hero.own(blade.kind.gives, 1)
        await hero.get_materials()
        self.assertEqual((stack.quantity > 1, pane.items), (True, [gift, timber, iron]), "materials join what is there")

    async def test_what_comes_out_of_a_thing_is_told(self):
        """Where it joins a stack, only a number changes."""
        hero = self.hero
        kit, blade, gift, _ = (hero.own(kind) for kind in ("salvage kit", "blade", "gift", "stone"))
        blade.upgrades = [KINDS["iron pommel"]]
        await hero.use_item(gift.id)
        await hero.begin_salvage(hero.agent.id, kit.id, blade.id)
        await hero.get_part(0)
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")],
                         ["You receive: 5 Stone", "You receive: 1 Iron pommel"], "clients make it \"Stones\"")

    async def test_a_bag_goes_into_the_one_on_which_it_is_dropped(self):
        mine = self.hero.inventory
        for _ in range(2):
            mine.wear_bag(self.hero.own("pouch"), None)
        first, second = (bag for bag in mine.containers.values() if bag.kind == ItCliContainerKind.BAG and bag.position)
        await self.hero.take_off_bag(first.bag.id, second.id, 0)
        self.assertEqual([item.kind.name for item in second.items], ["pouch"])

        pouch, = second.items                   # on a slot that is taken, and on itself
        for target, slot in (second, 1), (first, 0):
            await self.hero.wear_bag(pouch.id, 0)
            first = mine.find_bag(pouch.id)
            second.slots[0] or mine.receive(Item(KINDS["blade"]), (second, 0))
            target = second if target is second else first
            await self.hero.take_off_bag(pouch.id, target.id, slot)
            self.assertIsNone(mine.find_bag(pouch.id))

    async def test_a_double_click_opens_a_chest_once(self):
        hero, chest = self.hero, Agent(self.place, AgentType.GADGET, self.place.define_chest(420480, "Chest"), (0.0, 0.0), "Chest")
        chest.gold = 30
        self.place.add(chest)
        for gold, said in (30, []), (30, []), (30, ["You have already taken the gold. Come back later."]):
            await GameConnection.go_and_open(hero, chest)
            self.assertEqual((hero.inventory.gold, [read(text) for text, in hero.take("ChatPiece")]), (gold, said))
            if hero.take("TextPiece") == []:
                chest.filled_at -= 10_000       # it has shut meanwhile
            await GameConnection.go_and_open(self.friend, chest)
            self.assertEqual(len(self.friend.take("ChatPiece")), 1, "who comes second finds it empty at once")

    async def test_a_chest_keeps_what_one_has_no_room_for(self):
        hero, chest = self.hero, Agent(self.place, AgentType.GADGET, self.place.define_chest(420480, "Chest"), (0.0, 0.0), "Chest")
        chest.gold, hero.inventory.gold, hero.inventory.stored, key = 30, MOST_GOLD, MOST_STORED_GOLD - 29, hero.own("key")
        self.place.add(chest)
        for given in None, key:
            await carry_out(hero, GameConnection.go_and_open(hero, chest, given))
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["You can't carry more gold."])
        self.assertEqual((hero.inventory.items, hero.inventory.stored), ([key], MOST_STORED_GOLD - 29))
        hero.inventory.stored -= 1
        await GameConnection.go_and_open(hero, chest)
        self.assertEqual(hero.inventory.stored, MOST_STORED_GOLD)

    async def test_a_key_is_kept_for_an_empty_chest(self):
        hero, chest = self.hero, Agent(self.place, AgentType.GADGET, self.place.define_chest(420480, "Chest"), (0.0, 0.0), "Chest")
        chest.gold, key = 30, hero.own("key")
        self.place.add(chest)
        with unittest.mock.patch("week.factor", lambda event: 2):
            for gold, things in (60, [key]), (90, []):
                await GameConnection.go_and_open(hero, chest, key)
                self.assertEqual((hero.inventory.gold, hero.inventory.items), (gold, things))


if __name__ == "__main__":
    unittest.main()
