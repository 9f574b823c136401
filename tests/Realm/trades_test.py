"""Trades between players, and with merchants, crafters and collectors."""
import asyncio
import itertools
import random
import time
import unittest.mock

from players import Client, PlayersTest, read     # it finds the realm, too
import week
from companion import Companion
from connection import Refused, carry_out
from game import GameConnection
from game_items import BOOK_GOLD
from game_quests import QUESTS
from game_skills import SKILLS
from game_trade import ANSWERS, CRAFTED, MOST_OFFERED, Trade
from inventory import KINDS, MOST_GOLD, Item
from life import populate
from place import Agent
from shared import read_table
from words import AgentType, DealKind, DealRefusal, LessonFlags, TradeResult
from world import MOST_HEARD, Map


class Trades(PlayersTest):
    @unittest.mock.patch("world.MOST_HEARD", 10 ** 6)
    @unittest.mock.patch.object(Trade, "MOMENT", 0)
    async def test_nothing_is_lost_in_trades(self):
        people = self.hero, self.friend
        for person in people:
            person.inventory.gold = 100
            person.own("pelt", 40), person.own("blade"), person.own("red dye", 5)
        pick, traded = random.Random(5), 0
        for _ in range(6000):
            who, other = pick.sample(people, 2)
            item = pick.choice(who.inventory.items) if who.inventory.items else Item(KINDS["stone"])
            deed = pick.choice([lambda: who.ask_agent_to_trade(other.agent.id), lambda: who.confirm_trade(other.number),
                                lambda: who.offer_item(item.id, pick.randint(1, 10)), lambda: who.withdraw_item(item.id, 1),
                                lambda: who.submit_offer(pick.randint(0, 30)), who.accept_trade, who.accept_trade,
                                who.retract_acceptance, who.retract_offer if pick.random() < 0.3 else who.accept_trade,
                                who.cancel_trade if pick.random() < 0.05 else who.accept_trade])
            await carry_out(who, deed())
            traded += len(who.take("TradeEnded"))
            items = [item for person in people for item in person.inventory.items]
            amounts = [sum(item.quantity for item in items if item.kind.name == kind) for kind in ("pelt", "blade", "red dye")]
            self.assertEqual(amounts, [80, 2, 10])
            self.assertEqual(sum(person.inventory.gold for person in people), 200)
        self.assertGreater(traded, 20)

    async def test_one_trade_begins_however_many_ask(self):
        """Before the answer comes: twice, back, and somebody else."""
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        for who, other in (friend, hero), (friend, hero), (hero, friend), (third, hero), (third, friend):
            await carry_out(who, who.ask_agent_to_trade(other.agent.id))
        asked = [(person, partner) for person in (hero, friend, third) for partner, in person.take("TradeAsked")]
        self.assertEqual(asked, [(hero, friend.number)])
        self.assertEqual([read(text) for text, in third.take("ChatPiece")], [f"{name} is trading with somebody else." for name in ("Hero", "Old Friend")])
        await hero.confirm_trade(friend.number)
        self.assertIs(hero.trade, friend.trade)
        with self.assertRaises(Refused):
            await hero.confirm_trade(third.number)
        self.assertIsNone(third.trade)

    async def test_a_question_that_was_taken_back_is_over(self):
        """Before the answer comes, which begins no trade then, nor ends that with somebody else who has asked meanwhile."""
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        await friend.ask_agent_to_trade(hero.agent.id)
        await friend.cancel_trade()
        self.assertEqual(hero.take("TradeResult"), [(TradeResult.ENDED,)])
        await third.ask_agent_to_trade(hero.agent.id)
        await carry_out(hero, hero.confirm_trade(friend.number))
        await hero.confirm_trade(third.number)
        self.assertIs(hero.trade, third.trade)
        self.assertEqual((hero.take("TradeResult"), friend.trade), ([], None))

    async def test_nobody_waits_for_ever_for_an_answer(self):
        """Whoever has asked an altered client can trade with others a little later."""
        silent, hero, friend = Client(self.realm, self.place, "Silent"), self.hero, self.friend
        await hero.ask_agent_to_trade(silent.agent.id)
        await carry_out(friend, friend.ask_agent_to_trade(hero.agent.id))
        self.assertEqual(hero.take("TradeAsked"), [])
        with unittest.mock.patch("time.monotonic", return_value=time.monotonic() + ANSWERS + 1):
            await friend.ask_agent_to_trade(hero.agent.id)
            await carry_out(silent, silent.confirm_trade(hero.number))
        self.assertEqual((hero.take("TradeAsked"), hero.trade), ([(friend.number,)], None))

    async def test_nobody_gets_what_they_can_not_see(self):
        """The window has room for so many things."""
        Trade(self.hero, self.friend)
        for _ in range(MOST_OFFERED + 1):
            await self.hero.offer_item(self.hero.own("blade").id, 1)
        await self.hero.submit_offer(0)
        self.assertEqual(len(self.friend.take("TradePartnerItem")), MOST_OFFERED)

    async def test_companions_pay_only_for_what_they_get(self):
        """Also if the offer changes while they still look at it."""
        hero, blade, mira = self.hero, self.hero.own("blade"), Companion(self.realm, self.place, (50.0, 0.0), name="Mira", gold=100)
        mira.think = lambda deed: deed.close()          # of what she hears meanwhile, she thinks later
        Trade(hero, mira)
        with unittest.mock.patch.object(Trade, "MOMENT", 0), unittest.mock.patch("companion.READS", 0.1):
            await hero.offer_item(blade.id, 1)
            await hero.submit_offer(0)
            looks = asyncio.create_task(carry_out(mira, mira.on_TradePartnerGold(0)))
            await self.until(lambda: hero.take("TradePartnerGold"))
            for deed in hero.retract_offer(), hero.withdraw_item(blade.id, 1), hero.submit_offer(0), hero.accept_trade(), looks:
                await deed
        self.assertEqual((hero.inventory.gold, blade in hero.inventory.items), (0, True))

    async def test_both_hear_when_bags_are_too_full_for_a_trade(self):
        hero, friend, blade = self.hero, self.friend, self.friend.own("blade")
        while hero.inventory.room:
            hero.own("blade")
        Trade(hero, friend)
        await friend.offer_item(blade.id, 1)
        await friend.submit_offer(0), await hero.submit_offer(0)
        await friend.accept_trade()
        hero.told.clear()
        await carry_out(hero, hero.accept_trade())
        self.assertEqual(friend.take("TradePartnerLacksRoom"), [()])
        self.assertEqual(read("".join(text for text, in hero.take("ChatPiece"))), "Your bags are full.")
        self.assertIn(blade, friend.inventory.items)

    async def test_what_is_traded_joins_stacks_in_full_bags(self):
        """As far as all of it has room there."""
        hero, friend = self.hero, self.friend
        iron, _ = hero.own("iron", 100), friend.own("blade")
        while hero.inventory.room:
            hero.own("blade")
        for parts, has_room in ((75, 76), False), ((75, 75), True):
            offered = [Item(KINDS["iron"], count) for count in parts]
            for item in offered:
                friend.inventory.receive(item, friend.inventory.find_room())
            Trade(hero, friend)
            for item in offered:
                await friend.offer_item(item.id, item.quantity)
            await friend.submit_offer(0), await hero.submit_offer(0)
            await friend.accept_trade()
            await carry_out(hero, hero.accept_trade())
            self.assertEqual(iron.quantity, 250 if has_room else 100)
            await hero.cancel_trade()

    async def test_a_full_purse_ends_no_deed_half_way(self):
        hero, friend = self.hero, self.friend
        hero.inventory.gold, friend.inventory.gold = MOST_GOLD - 30, 100

        async def refuses(person, deed):
            gold = hero.inventory.gold
            await carry_out(person, deed)
            self.assertEqual(hero.inventory.gold, gold)
            return [[read(text) for text, in one.take("ChatPiece")] for one in (hero, friend)]

        Trade(hero, friend)
        await hero.submit_offer(0), await friend.submit_offer(31)
        await hero.accept_trade()
        friend.told.clear()
        self.assertEqual(await refuses(friend, friend.accept_trade()),
                         [["You can't carry more gold."], ["Hero can't carry more gold."]])
        dropped = self.place.lay((0.0, 0.0), Item.gold(31))
        self.assertEqual(await refuses(hero, hero.go_and_take(dropped)), [["You can't carry more gold."], []])
        self.assertIn(dropped.id, self.place.agents)

        quest = next(quest for quest in QUESTS.values() if quest.sends)
        hero.quests[quest.id], hero.inventory.gold = False, MOST_GOLD - 1
        hero.end_quest(quest)
        self.assertEqual((hero.inventory.gold, hero.inventory.stored), (MOST_GOLD, quest.gold - 1))
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["You can't carry more gold. The rest is in your storage."])
        self.assertLessEqual({KINDS[name] for name in quest.sends}, {item.kind for item in hero.inventory.items})

        hero.inventory.gold = MOST_GOLD + 50        # from before there was a limit
        hero.inventory.add_gold(-10)
        hero.inventory.earn_gold(5)
        self.assertEqual(hero.inventory.gold, MOST_GOLD + 40)

    async def test_whatever_is_traded_is_as_it_was_offered(self):
        hero, friend, blade, kit = self.hero, self.friend, self.hero.own("blade"), self.hero.own("fine salvage kit")
        blade.upgrades = [KINDS["sharp edge"]]
        Trade(hero, friend)
        await hero.offer_item(blade.id, 1)
        await hero.submit_offer(0), await friend.submit_offer(0)
        await friend.accept_trade()
        await hero.begin_salvage(hero.agent.id, kit.id, blade.id)
        await hero.get_part(0)
        with self.assertRaises(Refused):
            await hero.accept_trade()
        self.assertEqual(friend.inventory.items, [])

    async def test_nobody_accepts_an_offer_unseen(self):
        hero, friend, blade = self.hero, self.friend, self.hero.own("blade")
        friend.inventory.gold = 50
        Trade(hero, friend)
        await hero.offer_item(blade.id, 1)
        await hero.submit_offer(0)
        await friend.submit_offer(50)
        await hero.accept_trade()
        self.assertEqual(read("".join(text for text, in friend.take("ChatPiece"))), "Hero agrees to the trade.")
        await friend.retract_offer()
        await friend.submit_offer(1)
        hero.told.clear()
        await hero.accept_trade()                   # was sent before
        self.assertEqual(hero.take("TradeResult"), [(TradeResult.REFUSED,)])
        self.assertFalse(hero.trade.offers_of(hero)[0].is_accepted)

        with unittest.mock.patch.object(Trade, "MOMENT", 0):
            await hero.accept_trade()
            await hero.retract_acceptance()
            self.assertFalse(hero.trade.offers_of(hero)[0].is_submitted)
            self.assertEqual(len(friend.take("TradePartnerRetracted")), 1)
            await hero.submit_offer(0)
            hero.told.clear()
            for person in hero, friend:
                await person.accept_trade()
        self.assertEqual([message for message, *_ in hero.told], [
            "TradeResult", "TradeEnded", "ItemTake", "GoldAdd"])

    async def test_nobody_fills_the_chats_of_others_by_agreeing(self):
        """Again and again, or to what they have no room for."""
        hero, friend = self.hero, self.friend
        for others_agree in False, True:
            while others_agree and hero.inventory.room:
                hero.own("blade")
            Trade(hero, friend)
            await friend.offer_item(friend.own("blade").id, 1)
            await friend.submit_offer(0), await hero.submit_offer(0)
            if others_agree:
                await friend.accept_trade()
            friend.told.clear()
            for _ in range(3 * MOST_HEARD):
                await carry_out(hero, hero.accept_trade())
                if not others_agree:
                    await hero.retract_offer(), await hero.submit_offer(0)
            heard = friend.take("ChatPiece") + friend.take("TradePartnerLacksRoom")
            self.assertIn(len(heard), range(1, MOST_HEARD + 1))
            await hero.cancel_trade()
            hero.ticket.account.told_until = 0

    async def test_an_offer_counts_as_seen_when_the_client_has_heard_of_it(self):
        """However long the line holds that up."""
        hero, friend, blade = self.hero, self.friend, self.hero.own("blade")
        Trade(hero, friend)
        await hero.submit_offer(0), await friend.submit_offer(0)
        probes = friend.probes = []
        friend.probe = lambda then: GameConnection.probe(friend, then)
        friend.correct_clocks = lambda: None
        with unittest.mock.patch.object(Trade, "MOMENT", 0):
            for thing in blade, None:           # it is there, and then it isn't
                await hero.retract_offer()
                await (hero.offer_item(blade.id, 1) if thing else hero.withdraw_item(blade.id, 1))
                await hero.submit_offer(0)
            await hero.accept_trade()
            while probes:
                await friend.accept_trade()
                self.assertTrue(friend.trade)
                await GameConnection.frame_rate(friend, 60)
            await friend.accept_trade()
        self.assertIsNone(friend.trade)

    async def test_merchants_take_what_things_cost(self):
        keeper = Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Merchant")
        keeper.goods = [Item(KINDS["blade"]), Item(KINDS["red dye"])]
        blade, dye = (item.id for item in keeper.goods)
        self.place.add(keeper)
        mine = self.hero.inventory
        mine.gold = 100
        await carry_out(self.hero, self.hero.deal(1, 40, [], 0, [blade]))
        self.assertEqual((mine.items, mine.gold), ([], 100))      # nobody was spoken to
        self.hero.speak_from_afar("merchant")
        for price, wanted, counts in ((40, [blade], b""), (39, [blade], b""), (80, [blade, dye], b"\1\2"), (20, [dye], b"\1"),
                                      (0, [dye], b"\0")):
            await carry_out(self.hero, self.hero.deal_in_parts(1, price, [], b"", 0, wanted, counts))
        self.assertEqual(([item.kind.name for item in mine.items], mine.gold), (["blade", "red dye"], 40))
        for price in 40, 20:                # he pays half
            await carry_out(self.hero, self.hero.deal(11, 0, [mine.items[0].id], price, []))
        self.assertEqual(([item.kind.name for item in mine.items], mine.gold), (["red dye"], 60))
        self.assertEqual(len(self.hero.take("VendorRefused")), 5)
        while mine.has_room(Item(KINDS["blade"])):
            mine.receive(Item(KINDS["blade"]))
        await carry_out(self.hero, self.hero.deal(1, 40, [], 0, [blade]))
        self.assertEqual(self.hero.take("VendorRefused"), [(DealRefusal.TOLD,)], "the bags are full, which is told once")

    async def test_a_large_order_does_not_hold_up_the_others(self):
        """Of thousands of things, for which nobody has room."""
        keeper = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Merchant"))
        keeper.goods = [Item(KINDS["blade"]) for _ in range(16)]
        self.hero.speak_from_afar("merchant")
        compared = itertools.count()
        with unittest.mock.patch.object(Item, "stacks_with", lambda *_: next(compared) < 0):
            await carry_out(self.hero, self.hero.deal_in_parts(
                DealKind.BUY, 40 * 250 * 16, [], b"", 0, [item.id for item in keeper.goods], bytes([250] * 16)))
        self.assertEqual(self.hero.take("VendorRefused"), [(DealRefusal.TOLD,)])
        self.assertLess(next(compared), 10_000)

    async def test_everybody_makes_the_deals_of_their_trade_only(self):
        """And with those who stand before them. An altered client may ask for others."""
        keeper = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Keeper"))
        keeper.goods, keeper.wants, mine = [Item(KINDS["blade"])], ["iron", 2], self.hero.inventory
        for trade, away in ("collector", 0.0), ("crafter", 0.0), ("merchant", 5000.0), ("merchant", 0.0):
            with self.subTest(trade, away=away):
                keeper.trade, mine.gold, self.hero.agent.motion.place = trade, 40, (0.0, 0.0)
                self.hero.speak_from_afar("keeper")
                self.hero.agent.motion.place = away, 0.0
                await carry_out(self.hero, self.hero.deal(DealKind.BUY, 40, [], 0, [keeper.goods[0].id]))
                self.assertEqual(mine.gold, 0 if (trade, away) == ("merchant", 0.0) else 40)

    async def test_crafters_collectors_and_trainers(self):
        keeper = Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Keeper")
        keeper.goods, keeper.trade, keeper.wants = [Item(KINDS["blade"])], "crafter", ["iron", 2]
        self.place.add(keeper)
        mine, made = self.hero.inventory, [keeper.goods[0].id]
        mine.gold = 5
        timber, iron = (mine.receive(Item(KINDS[name], 12)) or mine.items[-1].id for name in ("timber", "iron"))
        self.hero.speak_from_afar("keeper")
        for given, counts in (([timber, iron], b"\12\4"), ([timber, timber], b"\12\5"), ([timber, iron], b"\12\5")):
            await carry_out(self.hero, self.hero.deal_in_parts(3, 1, given, counts, 0, made, b"\1"))
        self.assertEqual(([(item.kind.name, item.quantity) for item in mine.items], mine.gold),
                         ([("timber", 2), ("iron", 7), ("blade", 1)], 4))
        keeper.trade = "collector"
        await carry_out(self.hero, self.hero.deal_in_parts(2, 0, [iron], b"\2", 0, made, b"\1"))
        self.assertEqual([item.quantity for item in mine.items], [2, 5, 1, 1])
        keeper.teaches = [150]
        self.hero.converse(keeper, "Nobody answers this", (1, "Yes", 0x1000))
        for _ in range(2):
            await carry_out(self.hero, self.hero.choose_answer(150))
        self.assertEqual(self.hero.take("KnownSkillAdd"), [(150, 1)])
        self.assertEqual(len(self.hero.take("VendorRefused")), 3)
        for skill in 300, 151, 152:         # of another profession, for the last skill point, and without one
            await carry_out(self.hero, self.hero.choose_answer(skill))
        self.assertEqual(self.hero.take("KnownSkillAdd"), [(151, 1)])
        self.hero.earn_skill_points(1)
        await carry_out(self.hero, self.hero.choose_answer(152))
        self.assertEqual(self.hero.take("KnownSkillAdd"), [(152, 1)])

        keeper.trade = "trainer"
        self.hero.take("VendorListA")
        for away, sees in (3000.0, False), (0.0, True):     # his window has closed far from him
            keeper.motion.place = away, 0.0
            self.hero.show_lessons()
            self.assertEqual(bool(self.hero.take("VendorListA")), sees)
        self.hero.earn_skill_points(1)
        self.assertFalse(any(skill & LessonFlags.IS_MARKED for skill in self.hero.take("VendorListA")[0][0]), "all can be learnt")
        for profession in 4, 5:
            self.hero.take("VendorListA")
            await carry_out(self.hero, self.hero.choose_profession(self.hero.agent.id, profession))
            lessons = [skill for some, in self.hero.take("VendorListA") for skill in some]
            self.assertIn(profession, {SKILLS[skill].profession for skill in lessons})

    async def test_keepers_say_what_is_missing(self):
        await self.friend.found_guild(0, "Rope Makers", "Rope")
        keeper = Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Keeper")
        keeper.goods = [Item(KINDS["blade"])]
        self.place.add(keeper)
        for _ in range(20):
            self.hero.own("blade")
        self.hero.inventory.gold = 40
        self.hero.speak_from_afar("keeper")
        for request, said in ((self.hero.found_guild(0, "rope makers", "Ro"), "Another guild has that name."),
                              (self.hero.deal(DealKind.BUY, 40, [], 0, [keeper.goods[0].id]), "Your bags are full.")):
            with self.assertRaises(Refused):
                await request
            self.assertEqual(read("".join(text for text, in self.hero.take("ChatPiece"))), said)

    async def test_traders_sell_materials_by_the_ten(self):
        self.place.map = Map(1, 410000, keeper=[{"name": "Trader", "model": 420030, "at": (0.0, 0.0), "trade": "trader", "sells": ["iron"]}])
        populate(self.place)
        iron = next(agent for agent in self.place.agents.values() if agent.name == "Trader").goods[0].id
        self.hero.inventory.gold = 35
        self.hero.speak_from_afar("trader")
        await self.hero.ask_price(DealKind.TRADE_BUY, 0, 0, [], 0, [iron])
        [(_, price)] = self.hero.take("VendorPrice")
        for _ in range(2):                          # the second one costs too much
            await carry_out(self.hero, self.hero.deal(DealKind.TRADE_BUY, price, [], 0, [iron]))
        self.assertEqual(([(item.kind.name, item.quantity) for item in self.hero.inventory.items], self.hero.inventory.gold),
                         ([("iron", 10)], 5))

    def test_nobody_earns_gold_with_crafters_or_keys(self):
        """In any week, with materials and keys that they have bought."""
        maps = self.realm.world.maps.values()
        made = {thing for place in maps for keeper in place.keeper if keeper.get("trade") == "crafter" for thing in keeper["sells"]}
        values = {kind.material: kind.value for kind in KINDS.values()}
        chests = [chest for place in maps for chest in place.chest]
        for event in week.CRAFTERS, week.TRADERS, week.TREASURES:
            with unittest.mock.patch.object(week, "factor", lambda other: 1 + (other == event)):
                for kind in map(KINDS.get, made):
                    gold, needs = CRAFTED[kind.made]
                    cost = gold + sum(values[material] * count for material, count in needs.items())
                    self.assertLessEqual(Item(kind).worth * week.factor(week.CRAFTERS), cost, (kind.name, event))
        self.assertLessEqual(max(chest.get("gold", 0) for chest in chests), KINDS["key"].value)

    def test_nobody_earns_gold_with_books(self):
        """By taking them apart, or by handing in whole ones."""
        page = KINDS["loose page 1"]
        for kind in (kind for kind in KINDS.values() if kind.pages):
            book, pages = Item(kind), kind.pages.bit_count()
            self.assertGreater(kind.value + (len(read_table("Book")[kind.book].pages) - pages) * page.value, BOOK_GOLD, kind.name)
            book.pages = 0
            for factor in 1, 2:
                with unittest.mock.patch.object(week, "factor", lambda _: factor):
                    self.assertLessEqual(book.worth + pages * Item(page).worth, kind.value, (kind.name, factor))


if __name__ == "__main__":
    unittest.main()
