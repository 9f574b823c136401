"""Titles, and how players look."""
import itertools
import unittest.mock

from players import PlayersTest     # it finds the realm, too
from connection import Refused
from game_looks import CHAMPION, FIRST_TIERS, OLD_SOLDIER, SEX, TITLES
from inventory import Item, armour
from world import FULL_CHANGES, STYLE_CHANGES, Account, Map


class Looks(PlayersTest):
    async def test_others_see_what_players_show(self):
        """Bits for the cape and the headgear: outside of towns, and there."""
        hero, cap, emblem = self.hero, Item(armour(4015)), lambda: [shown for _, shown in self.friend.take("AgentEmblemShown")]
        hero.inventory.put(cap, hero.inventory.equipment, cap.kind.body_slot)
        for kind, bits, expected in (1, 0b0101, True), (1, 0b1010, False), (0, 0b1010, True), (0, 0b0101, False):
            with self.subTest(kind=kind, bits=bits):
                self.place.map, hero.agent.sewn_until = Map(1, 410000, kind=kind), 0
                await hero.choose_visible(bits, 0b1111)
                self.assertEqual((emblem(), cap.id in self.friend.take("EquipmentSetAll")[-1]), ([expected], expected))
        await hero.found_guild(0, "Testers", "Test")
        self.assertEqual(emblem(), [False], "also the cape that one has only now")

    async def test_others_see_also_somebody_who_changes_clothes_without_a_rest(self):
        """Their clients sew new ones first, and would begin anew each time."""
        hero, coats = self.hero, [Item(armour(4011), color=color) for color in (2, 3)]
        for coat in coats:
            hero.inventory.receive(coat)

        def seen(person):
            """One after the other, since there was none."""
            return [coat for coat, _ in itertools.groupby(message[3] for message in person.take("EquipmentSetAll")) if coat]

        with unittest.mock.patch("place.SEWS", 300):
            for coat in coats * 5:
                hero.inventory.equip(coat)
            first, last = (coat.id for coat in coats)
            self.assertEqual((seen(hero), seen(self.friend)), ([first, last] * 5, [first]))
            await self.until(lambda: any(message == "EquipmentSetAll" for message, *_ in self.friend.told))
            self.assertEqual(seen(self.friend), [last])

    async def test_titles_are_shown_by_their_tiers(self):
        deeds = self.hero.ticket.character.deeds
        deeds |= {OLD_SOLDIER: TITLES[OLD_SOLDIER][1] - 1, CHAMPION: 1}
        self.hero.count_foe()               # the second rank
        self.hero.take("Title")
        self.hero.ticket.character.title = 99
        self.hero.show_titles()
        self.assertEqual(self.hero.ticket.character.title, 0)
        told = self.hero.take("Title")
        self.assertEqual([title for title, _, _, _, needed, *_ in told if needed], [OLD_SOLDIER, CHAMPION])
        for title, flags, points, tier, needed, *rest in told:
            if needed:
                await self.hero.select_title(title)
                self.assertEqual(self.friend.take("PlayerTitle")[-1], (self.hero.number, tier))
            else:
                with self.assertRaises(Refused):
                    await self.hero.select_title(title)
        self.assertEqual(len(self.hero.take("TitleTier")), sum(map(len, TITLES.values())))

    async def test_a_title_that_one_wears_grows(self):
        hero, needed, title = self.hero, TITLES[OLD_SOLDIER][1], FIRST_TIERS[OLD_SOLDIER]
        self.friend.told.clear()
        hero.ticket.character.deeds[OLD_SOLDIER] = needed - 2
        for worn, expected in (title, [title + 1]), (title + 1, []), (0, []), (FIRST_TIERS[CHAMPION], []):
            hero.ticket.character.title, hero.ticket.character.deeds[OLD_SOLDIER] = worn, needed - 2
            for _ in range(3):
                hero.do_deed(OLD_SOLDIER)
            self.assertEqual([tier for _, tier in self.friend.take("PlayerTitle")], expected)
        hero.ticket.character.title = title         # kept from when it did not
        hero.show_titles()
        self.assertEqual(hero.ticket.character.title, title + 1)

    async def test_stylists_count_their_changes(self):
        hero, hair = self.hero, 1 << 15
        account = hero.ticket.account = Account()
        for change, left in (hair, {STYLE_CHANGES: 4, FULL_CHANGES: 2}), (SEX, {STYLE_CHANGES: 4, FULL_CHANGES: 1}):
            look = hero.ticket.character.appearance ^ change
            await hero.change_appearance(look)
            self.assertEqual(account.style_changes, left)
            self.assertEqual(self.friend.take("PlayerJoin")[-1][2], look)
            self.assertEqual(len(self.friend.take("AgentModelRebuild")), 1)
        account.style_changes = {STYLE_CHANGES: 0, FULL_CHANGES: 1}
        await hero.change_appearance(look ^ hair)
        with self.assertRaises(Refused):
            await hero.change_appearance(look)


if __name__ == "__main__":
    unittest.main()
