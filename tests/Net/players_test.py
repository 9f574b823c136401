"""Several players in the realm: what one does reaches the others, and nothing that they own comes or goes."""
import asyncio
import contextlib
import gc
import itertools
import math
import pickle
import random
import re
import tempfile
import time
import unittest
import unittest.mock
import warnings
from importlib.machinery import SourceFileLoader
from importlib.util import module_from_spec, spec_from_loader
from pathlib import Path
from types import SimpleNamespace

from stage import PROJECT, KnowsParty, Told     # it finds the realm, too
import coded
import mastery
import week
import wire
from authentication import AuthenticationConnection
from companion import ECHO, Companion
from connection import Refused, carry_out
from deeds import SPELLS, find_skill
from fights import Ground, Shot
from game import GameConnection
from game_calls import Calls
from game_creation import Creation
from game_equipment import FOUND_OUT, ITEMS, UNLOCKS, Equipment, MatchKind
from game_guild import LEADER, LOWEST, OFFICER, Guilds
from game_hero_gear import HeroGear
from game_heroes import AVOIDS, FIGHTS, GUARDS
from game_items import BOOK_EXPERIENCE, BOOK_GOLD
from game_match import Matches
from game_mission import FOES, SECONDS, Missions
from game_looks import CHAMPION, FIRST_MERCENARY, FIRST_TIERS, OLD_SOLDIER, SEX, TITLES
from game_map import Maps
from game_quests import FAVOURS, QUESTS, shorten
from game_skills import SKILLS
from game_trade import Merchants, Trade, Trades
from inventory import KINDS, MOST_GOLD, MOST_STORED_GOLD, NOWHERE, PAGES, STACK, Inventory, Item, Kind, armour
from keep import Keeper
from life import populate
from match import TEAMS, Match
from motion import distance
from place import ELBOW_ROOM, FOE, OWN_SIDE, Agent, Place
from shared import DATA, TEXTS, read_table
from use import DEAD_PET, NO_PET, Use
from words import AgentEventKind, AgentType, CallKind, ChatChannel, DealKind, DealRefusal, FriendKind, FriendStatus, GuildInvitationKind, GuildRank, GuildResult, ItCliContainerKind, ItemFlags, ItemModifierKind, ItemType, LessonFlags, PartyResult, PointCounter, ServerResult, SkillTarget, TradeResult, TransferKind
from world import CREATION, FIRST_PIECE, FULL_CHANGES, PIECES, STYLE_CHANGES, Account, Character, District, Guild, Map, Ticket, World, count_tournaments


class Realm:
    def __init__(self):
        self.world = World(PROJECT / "realm/world.toml")


class Client(KnowsParty, Told, Equipment, HeroGear, Calls, Matches, Trades, Merchants, Guilds, Missions):
    send_away = GameConnection.send_away

    def __init__(self, realm, place, name, party=0, leads=False, leader=""):
        super().__init__()
        self.realm, self.place, self.has_left = realm, place, False
        self.ticket = Ticket(Account(), Character(name), place.map, party, leads, leader=leader)
        self.heroes, self.pets, self.hired, self.timers = [], [], [], []
        self.number = next(place.numbers)
        self.make_agent((0.0, 0.0))
        place.look(self)
        self.appear()
        realm.world.players.append(self)
        self.inventory.player = self
        self.begin_party()

    def log(self, text):
        self.told.append(("log", text))

    async def leave(self):
        self.leave_party()
        self.place.leave(self)

    def send(self, *message):
        super().send(*message)
        self.hear_of_party(*message)

    def own(self, kind, count=1):
        item = Item(KINDS[kind], count)
        self.inventory.receive(item)
        return item


def load_run():
    loader = SourceFileLoader("run", str(PROJECT / "realm/run"))
    run = module_from_spec(spec_from_loader("run", loader))
    loader.exec_module(run)
    return run


class Players(unittest.IsolatedAsyncioTestCase):
    async def asyncSetUp(self):
        asyncio.get_running_loop().slow_callback_duration = 60
        self.enterContext(unittest.mock.patch("week.factor", lambda event: 1))
        self.realm, self.place = Realm(), Place(Map(1, 410000))
        self.hero, self.friend = (Client(self.realm, self.place, name) for name in ("Hero", "Old Friend"))
        self.addCleanup(self.place.task.cancel)

    async def test_arrive_side_by_side(self):
        crowd = [self.hero, self.friend, *(Client(self.realm, self.place, f"Guest {number}") for number in range(100))]
        self.assertEqual(len({client.agent.at for client in crowd}), len(crowd))

    async def test_are_heard_on_the_map_and_number_their_lines(self):
        await self.hero.chat("!Good day", 0)
        self.assertEqual(self.friend.take("ChatPlayerLine"), [(self.hero.number, 3)])
        for _ in range(16):
            await self.hero.chat('"Old Friend,Psst', 0)
        self.assertEqual(self.hero.take("ChatForward"), [(number % 16,) for number in range(1, 17)])

    async def test_whole_lines_are_heard_whatever_is_typed(self):
        """Some characters take the room of two, and the field may have cut one in half."""
        for words in "x" * 118 + "\N{GRINNING FACE}", "\N{GRINNING FACE}" * 59 + "\uD83D", "x" * 119 + "\uD83D":
            await self.hero.chat("!" + words, 0)
            heard = "".join(piece for piece, in self.friend.take("ChatPiece"))
            units = lambda text: text.encode("utf-16-le", "surrogatepass")
            self.assertIn(units(words), units(heard))

    async def test_what_one_drops_another_takes(self):
        blade = self.hero.own("blade")
        await self.hero.drop_item(blade.id, 1)
        lying = next(agent for agent in self.place.agents.values() if agent.item is blade)
        self.friend.agent.motion.place = self.hero.agent.at
        await self.friend.go_and_take(lying)
        self.assertEqual((self.hero.inventory.items, self.friend.inventory.items), ([], [blade]))
        self.assertEqual(len(self.friend.take("ItemPlace")), 1)

    async def test_what_does_not_fit_changes_nothing(self):
        mine, pelts = self.hero.inventory, self.hero.own("pelt", STACK)
        for _ in range(19):
            self.hero.own("blade")
        for request in (lambda: mine.receive(Item(KINDS["blade"])), lambda: mine.add_gold(-1),
                        lambda: mine.split_gold(5, 5), lambda: mine.move(pelts, *mine.find_place(2, 1), 3),
                        lambda: mine.find_place(2, 20), lambda: mine.find(0), lambda: mine.equip(pelts)):
            with self.assertRaises(Refused):
                request()
        self.assertEqual((len(mine.items), pelts.quantity, mine.gold), (20, STACK, 0))

    async def test_a_party_can_stay_before_its_mission_starts(self):
        await self.hero.enter_any(0)
        with self.assertRaises(Refused):
            await self.hero.enter_any(0)
        await self.hero.cancel_start()
        self.assertIsNone(self.hero.party.start)
        await self.hero.enter_any(0)
        self.friend.party.absorb(self.hero.party)
        self.assertIsNone(self.hero.party.start, "who joins others goes where they go")
        await self.friend.enter_any(0)
        third = Client(self.realm, self.place, "Third")
        self.friend.party.absorb(third.party)
        self.assertEqual([mode for mode, *_ in third.take("PartyMode")], [1], "who comes later sees it, too")
        self.friend.told.clear()
        await self.hero.cancel_start()
        self.assertEqual(read("".join(text for text, in self.friend.take("TextPiece"))), "Hero declines.")

    async def test_who_is_ready_stays_so_when_the_party_joins_another_one(self):
        await self.friend.set_ready(True)
        self.hero.party.absorb(self.friend.party)
        self.assertEqual(self.hero.party.ready, {self.friend})

    async def test_a_mission_does_not_start_while_its_leader_goes_elsewhere(self):
        self.hero.party.absorb(self.friend.party)
        await self.hero.enter_any(0)
        self.hero.has_left = True
        self.friend.take("PartyMode")
        self.hero.start_mission(self.hero.party, self.hero.find_missions()[0])
        self.assertEqual([mode for mode, *_ in self.friend.take("PartyMode")], [0], "who stays no longer sees it begin")

    async def test_nobody_waits_for_a_choice_of_those_who_are_gone(self):
        """As long as it lasts, clients let nobody leave or be ready."""
        hero, friend = self.hero, self.friend
        for leaves, stays in (hero, friend), (friend, hero):
            hero.party.absorb(friend.party)
            await hero.open_battles()
            await leaves.go_alone()
            self.assertEqual(leaves.take("BattlesClosed"), [()])
            if leaves is friend:
                await hero.close_battles()
            self.assertEqual(stays.take("BattlesClosed"), [()])
        hero.party.absorb(friend.party)
        await hero.enter_any(0)
        await friend.go_alone()
        self.assertEqual([mode for mode, *_ in friend.take("PartyMode")], [1, 0])

    async def test_the_choice_among_battles_goes_on_when_somebody_joins(self):
        hero, friend = self.hero, self.friend
        await hero.open_battles()
        hero.party.absorb(friend.party)
        self.assertEqual((hero.take("BattlesClosed"), friend.take("BattlesOpened")), ([], [()]))
        await hero.close_battles()
        self.assertEqual((hero.take("BattlesClosed"), friend.take("BattlesClosed")), ([()], [()]))

    async def test_everybody_reads_of_battles_in_their_language(self):
        self.hero.party.absorb(self.friend.party)
        self.realm.world.clients.append(unittest.mock.Mock(character=self.hero.ticket.character, language=3))
        await self.hero.open_battles()
        self.assertEqual([name for player in (self.hero, self.friend) for _, _, name, *_ in player.take("BattleAdd")],
                         ["Der Übungshof", "The Sparring Yard"])

    async def test_all_know_who_is_in_their_party(self):
        people = [self.hero, self.friend, *(Client(self.realm, self.place, name) for name in ("Third", "Fourth"))]
        pick, largest = random.Random(3), 1
        for _ in range(3000):
            who, other = pick.sample(people, 2)
            party = pick.choice(people).party.id
            deed = pick.choice([lambda: who.invite_player(other.agent.id), lambda: who.accept_invitation(party),
                                lambda: who.decline_invitation(party), lambda: who.take_back_invitation(party),
                                who.go_alone, lambda: who.expel_player(other.number)])
            await carry_out(who, deed())
            largest = max(largest, who.party.size)
            for person in people:
                person.check_party()
        self.assertEqual(largest, len(people))

    async def test_parties_have_room_for_eight_with_their_heroes(self):
        """More of them would be torn apart on the way to the next map."""
        hero, friend = self.hero, self.friend
        hero.party.absorb(friend.party)
        await hero.announce(0, "To the bridge", 0)
        hero.quests.update({2: True, 4: True})
        for number in self.realm.world.heroes:
            await carry_out(hero, hero.add_hero(number))
        self.assertEqual((hero.party.size, len(hero.heroes)), (8, 6))
        self.assertEqual(len(hero.take("PartyResult")), 1)
        self.assertEqual(hero.take("SearchEntryValues45"), [(hero.party.id, size, 8) for size in range(3, 9)], "others see it, too")
        here = read_table("Mission")[self.place.map.id]
        self.assertEqual(here.partyMaximum - here.partyOthers, 8, "clients tell so")

    async def test_who_only_watches_a_match_has_neither_heroes_nor_a_pet(self):
        self.hero.party = None
        with self.assertRaises(Refused):
            await self.hero.add_hero(1)
        with self.assertRaises(Refused):
            self.hero.call_pet()
        self.assertEqual(self.hero.take("PartyResult"), [(PartyResult.CANNOT_NOW,)] * 2)

    async def test_a_henchman_whom_two_have_hired_comes_once(self):
        hero, friend = self.hero, self.friend
        ines = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420060), (0.0, 0.0), "Ines", OWN_SIDE))
        for player in hero, friend:
            await player.add_henchman(ines.id)
        hero.party.absorb(friend.party)
        self.assertEqual(hero.party.henchmen, [ines])

    async def test_whoever_is_asked_back_joins(self):
        third = Client(self.realm, self.place, "Third")
        await self.hero.announce(0, "To the bridge", 0)
        hosts = self.hero.party
        await self.friend.ask_to_join(hosts.id)
        await third.ask_to_join(hosts.id)
        await third.ask_no_longer(hosts.id)
        with self.assertRaises(Refused):
            await third.ask_no_longer(hosts.id)
        asking = self.friend.party.id
        await self.hero.ask_to_join(third.party.id)
        self.assertEqual(len(hosts.players), 1, "she has taken it back")
        await self.hero.ask_to_join(asking)
        self.assertEqual(hosts.players, [self.hero, self.friend])
        self.assertEqual(self.friend.take("SearchAsked")[-1], (hosts.id, third.party.id), "who may lead the party later")
        self.assertEqual(third.take("SearchEntryRemove"), [(asking,)])
        self.assertEqual(third.take("SearchEntryValues45"), [(hosts.id, 2, 8)])
        third.take("SearchEntry"), self.hero.take("SearchOwnEntry")
        await self.hero.go_alone()
        self.assertEqual(self.hero.take("SearchOwnEntry"), [(0,)])
        self.assertEqual([name for *_, name, _, _, _, _ in third.take("SearchEntry")], ["Old Friend"])
        await self.friend.leave()
        self.assertEqual(third.take("SearchEntryRemove"), [(hosts.id,)])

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

    async def test_keys_lead_nobody_on_who_does_something_else(self):
        """The client leaves the walk to that, also when nothing comes of it. Who has clicked on a place goes on to it."""
        hero, friend, place = self.hero, self.friend, self.place
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (900.0, 0.0), "Foe", FOE, most_health=100))
        foe.health = 0.0
        kept = place.lay((200.0, 100.0), Item(KINDS["pelt"]), None, friend.agent)
        friend.asker = friend
        for deed in (lambda: hero.attack(foe.id, False), lambda: hero.pick_up(kept.id, False), lambda: hero.speak(foe.id, False),
                     lambda: hero.ask_agent_to_trade(friend.agent.id)):
            for by_keys in True, False:
                place.slide(hero.agent, hero.agent.spot, (900.0, 0.0)) if by_keys else place.walk(hero.agent, (900.0, 0.0))
                await asyncio.sleep(0.01)
                hero.told.clear()
                await carry_out(hero, deed())
                await asyncio.sleep(0.01)
                place.tick()
                self.assertEqual(hero.agent.is_walking, not by_keys)
                self.assertTrue(hero.take("AgentMove"))         # which the client follows from then on

    async def test_what_waits_for_a_skill_on_the_way_ends_the_walk(self):
        hero, place, lance = self.hero, self.place, self.find_lance()
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (400.0, 0.0), "Wolf", FOE, most_health=1000))
        ARCING_FOCUS = 315
        hero.ticket.character.bar[:2] = (ARCING_FOCUS, 0), (lance, 0)
        hero.agent.inventory = None         # so no weapon is a wrong one
        for deed in lambda: hero.attack(wolf.id, 0), lambda: hero.use_skill(lance, 0, wolf.id, 0):
            place.slide(hero.agent, hero.agent.spot, (-900.0, 0.0))
            await hero.use_skill(ARCING_FOCUS, 0, 0, 0)
            self.assertTrue(hero.agent.use.has_begun and hero.agent.is_walking)
            await deed()
            await asyncio.sleep(0.01)
            place.tick()
            self.assertFalse(hero.agent.is_walking)
            hero.stop_acting()
            hero.agent.resting.clear()

    async def test_who_travels_together_stays_together(self):
        elsewhere = Place(Map(2, 410000))
        self.addCleanup(lambda: elsewhere.task.cancel())
        first, second, alone = (Client(self.realm, elsewhere, name, party) for name, party in
                                (("First", 7), ("Second", 7), ("Alone", 0)))
        self.assertEqual((first.party.players, alone.party.players), ([first, second], [alone]))
        self.assertEqual([len(person.parties[person.own_party]) for person in (first, second, alone)], [2, 2, 1])

    async def test_who_arrives_late_leads_no_strangers(self):
        """Whom the others have joined meanwhile."""
        elsewhere = Place(Map(2, 410000))
        self.addCleanup(lambda: elsewhere.task.cancel())
        cora, ben = Client(self.realm, elsewhere, "Cora"), Client(self.realm, elsewhere, "Ben", 7)
        cora.party.absorb(ben.party)
        Client(self.realm, elsewhere, "Anna", 7, leads=True)
        self.assertEqual([player.name for player in cora.party.players], ["Cora", "Ben", "Anna"])

    async def test_whoever_leads_takes_the_party_to_another_district(self):
        world, town, international = self.realm.world, self.realm.world.maps[2], 254
        self.realm.game_address = "127.0.0.4", 6112
        self.hero.party.absorb(self.friend.party)
        for person in self.hero, self.friend:
            person.ticket.map, person.shown = town, b""
        here = self.hero.ticket.district
        with unittest.mock.patch.multiple(Client, create=True, travel=GameConnection.travel, transfer=GameConnection.transfer):
            for region, language in (District.CURRENT, 255), (here.region, 0):
                with self.assertRaises(Refused):
                    await GameConnection.travel_to(self.hero, town.id, region, 0, language, 0)
                self.assertTrue(self.hero.take("PartyResult"), "the client waits for an answer")
            for _ in range(2):              # a double click is one journey
                await carry_out(self.hero, GameConnection.travel_to(self.hero, town.id, international, 0, 0, 0))
        self.assertEqual([(ticket.map, ticket.district.region) for ticket in world.tickets.values()], [(town, international)] * 2)
        self.assertEqual([order[2] for order in self.friend.take("TransferOrder")], [international])

    async def test_whoever_leaves_the_party_by_the_map_is_not_taken_along(self):
        """Though the leader goes before they are gone."""
        self.realm.game_address = "127.0.0.4", 6112
        self.hero.party.absorb(self.friend.party)
        self.hero.shown = self.friend.shown = b""
        with unittest.mock.patch.multiple(Client, create=True, travel=GameConnection.travel, transfer=GameConnection.transfer):
            self.friend.travel(377)
            self.hero.travel(2)
        self.assertEqual([order[3] for person in (self.friend, self.hero) for order in person.take("TransferOrder")], [377, 2])

    async def test_nobody_leaves_the_party_that_travels_already(self):
        """The others would read that he is gone, and yet arrive together with him."""
        self.realm.game_address = "127.0.0.4", 6112
        self.hero.party.absorb(self.friend.party)
        self.hero.shown = self.friend.shown = b""
        with unittest.mock.patch.multiple(Client, create=True, travel=GameConnection.travel, transfer=GameConnection.transfer):
            self.hero.travel(2)
        self.hero.take("TextPiece")
        with self.assertRaises(Refused):
            await self.friend.go_alone()
        self.assertEqual((self.hero.take("TextPiece"), self.friend.party), ([], self.hero.party))

    async def test_members_see_each_other_come_and_go(self):
        hero, friend = self.hero, AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        friend.send = unittest.mock.Mock()
        friend.greet()
        self.realm.world.guilds = [Guild("Ropes", "Rope", [hero.name, "Old Friend"])]
        friend.enter(Account(), Character("Old Friend"))
        hero.show_guild()
        self.assertEqual([rest[-2] for name, *rest in hero.take("GuildMemberAdd") if name == "Old Friend"], [1])
        friend.character.left_at = 1
        await friend.set_status(FriendStatus.OFFLINE)       # to choose a character
        friend.leave()
        self.assertEqual(hero.take("GuildMemberValues"), [(0, 1), (0, 0), (0, 0)])
        self.assertEqual(hero.take("GuildMemberCommit"), [("Old Friend",)] * 3)

    async def test_whoever_is_in_the_game_before_the_log_in_sees_themselves_as_here_after_it(self):
        """As after a lost connection."""
        hero, client = self.hero, AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, hero.ticket.character.left_at = unittest.mock.Mock(), 1
        client.greet()
        self.realm.world.guilds = [Guild("Ropes", "Rope", [hero.name])]
        hero.show_guild()
        client.enter(Account(), hero.ticket.character)
        self.assertEqual((hero.take("GuildMemberValues"), hero.take("GuildMemberCommit")), ([(0, 1)], [(hero.name,)]))

    async def test_whoever_loses_the_connection_comes_back_to_the_party(self):
        people = [self.hero, self.friend, Client(self.realm, self.place, "Third")]
        self.hero.party.absorb(self.friend.party)
        for name, expected in ("Old Friend", ["Hero", "Old Friend"]), ("Hero", ["Hero", "Old Friend"]):
            lost = next(person for person in people if person.name == name)
            lost.keep_party()
            await lost.leave()
            self.assertIsNone(lost.party)
            people.append(Client(self.realm, self.place, name, lost.ticket.party, lost.ticket.leads))
            people.remove(lost)
            self.assertEqual([player.name for player in people[-1].party.players], expected)

    async def test_whoever_starts_the_client_anew_soon_comes_back_too(self):
        world, hero = self.realm.world, self.hero.ticket.character
        client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, self.realm.game_address = unittest.mock.Mock(), ("127.0.0.4", 6112)
        client.greet()
        client.enter(Account(), hero)
        self.friend.ticket.party, self.friend.ticket.map, now = 7, world.maps[2], time.monotonic()
        for lost_at, party, comes_back in (now - 60, 7, True), (now - 3600, 7, False), (now - 60, 8, False), (0, 7, False):
            with self.subTest(now - lost_at, party=party):
                lost = Ticket(client.account, hero, world.maps[1], party, lost_at=lost_at)
                world.tickets = {b"shown": lost}
                await client.transfer(1, TransferKind.ANYWHERE, 1, 0, 0, 0)
                [*_, ticket] = world.tickets.values()
                self.assertEqual((ticket is lost, ticket.map.id), (comes_back, 2 if comes_back else 1))

    async def test_whoever_comes_back_is_led_to_where_the_party_has_gone(self):
        """Also when the client still shows what it had there."""
        world, self.realm.game_address = self.realm.world, ("127.0.0.4", 6112)
        self.friend.ticket = Ticket(Account(), Character("Old Friend"), world.maps[2], 7)
        for how, lost_at in ("was cut off", time.monotonic()), ("loads long", 0):
            with self.subTest(how):
                world.tickets = {b"shown": Ticket(Account(), Character("Hero"), world.maps[19], 7, on_mission=True, lost_at=lost_at)}
                world.tickets[b"shown"].character.on_mission = True
                client = GameConnection(self.realm, None, unittest.mock.Mock())
                client.send = unittest.mock.Mock()
                client.admit(bytes(12) + b"shown")
                client.greet()
                self.assertEqual([call.args[0] for call in client.send.call_args_list], ["TransferOrder"])
                [ticket] = world.tickets.values()
                self.assertEqual((ticket.map.id, ticket.character.map, ticket.on_mission, ticket.character.on_mission), (2, 2, False, False))

    async def test_whoever_comes_back_is_on_the_mission_of_the_others(self):
        """Who may have begun another one on the same map."""
        world = self.realm.world
        self.friend.ticket = Ticket(Account(), Character("Old Friend"), world.maps[19], 7, on_mission=True, mission_ends=900)
        for ends in 900, 300:
            lost = Ticket(Account(), Character("Hero"), world.maps[19], 7, on_mission=True, mission_ends=ends, lost_at=time.monotonic())
            self.assertTrue(world.lead_back(lost))
            self.assertEqual(lost.mission_ends, 900)

    async def test_who_leads_a_party_follows_it_after_a_match_that_he_has_watched(self):
        world, self.realm.game_address = self.realm.world, ("127.0.0.4", 6112)
        self.friend.ticket = Ticket(Account(), Character("Old Friend"), world.maps[19], 7)
        client = GameConnection(self.realm, None, unittest.mock.Mock())
        client.send, client.shown = unittest.mock.Mock(), b"there"
        client.ticket = Ticket(Account(), Character("Hero"), world.maps[12], 7, leads=True, observes=True)
        client.travel(2)
        [ticket] = world.tickets.values()
        self.assertTrue(world.lead_back(ticket))
        self.assertEqual((ticket.map.id, ticket.leads), (19, True))

    async def test_whoever_is_away_comes_back_to_those_whom_the_party_has_joined(self):
        world, party = self.realm.world, self.friend.party
        late = [Ticket(Account(), Character("Late"), self.place.map, party.number, leads=True, lost_at=lost_at)
                for lost_at in (time.monotonic(), 0)]                       # was cut off, or is on the way
        world.tickets = dict(enumerate(late))
        self.hero.party.absorb(party)
        self.hero.ticket.map = world.maps[377]
        await self.friend.leave()
        world.players.remove(self.friend)
        for ticket in late:
            self.assertTrue(world.lead_back(ticket))
            self.assertEqual((ticket.map.id, ticket.leads), (377, False))

    async def test_whoever_waits_for_files_follows_the_party(self):
        world, self.realm.game_address, account = self.realm.world, ("127.0.0.4", 6112), Account()
        self.realm.place = lambda map, district: self.place
        self.friend.ticket = Ticket(account, Character("Old Friend"), world.maps[2], 7, leads=True)
        client = GameConnection(self.realm, None, unittest.mock.Mock())
        client.send, client.shown, client.ticket = unittest.mock.Mock(), b"there", Ticket(account, Character("Hero"), world.maps[2], 7)
        client.greet()
        self.friend.ticket.map = world.maps[19]
        await client.enter()
        order, _, _, _, map, *_ = client.send.call_args.args
        self.assertEqual((order, map), ("TransferOrder", 19))
        self.assertEqual(world.take_ticket(b"there").map.id, 19, "also when it is killed on the way")

    async def test_two_who_are_cut_off_are_together_again(self):
        """Whoever led does so again, whichever of them comes first."""
        world = self.realm.world
        for order in itertools.permutations(("Hero", "Old Friend")):
            for is_cut_off_first in "Hero", "Old Friend":
                with self.subTest(order=order, is_cut_off_first=is_cut_off_first):
                    people = {name: Client(self.realm, self.place, name) for name in ("Hero", "Old Friend")}
                    people["Hero"].party.absorb(people["Old Friend"].party)
                    for name in sorted(people, key=lambda name: name != is_cut_off_first):
                        person = people[name]
                        person.ticket.character.map, person.ticket.lost_at = 1, time.monotonic()
                        world.tickets[name] = person.ticket
                        person.keep_party()
                        await person.leave()
                        world.players.remove(person)
                    for name in order:
                        ticket = world.take_lost(people[name].ticket.character)
                        people[name] = Client(self.realm, self.place, name, ticket.party, ticket.leads)
                    self.assertEqual([player.name for player in people["Hero"].party.players], ["Hero", "Old Friend"])

    async def test_whoever_comes_back_to_a_full_party_hears_so_and_belongs_to_it_no_longer(self):
        party, self.hero.ticket.party = self.hero.party, 7
        party.henchmen = [self.friend.agent] * 7
        late = Client(self.realm, self.place, "Late", party=7, leads=True)
        self.assertIn("Together you would be too many", read(late.take("ChatPiece")[0][0]))
        self.assertNotEqual(late.party.number, party.number, "or it would lead the others on the next map")

    async def test_henchmen_of_a_town_wait_for_whoever_was_alone_with_them(self):
        world, hero = self.realm.world, self.hero
        ines = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420060), (0.0, 0.0), "Ines", OWN_SIDE))
        for company in [], [ines]:
            hero.party.henchmen[:] = company
            hero.ticket.character.map, hero.ticket.lost_at, hero.ticket.waiting = 1, time.monotonic(), hero.find_waiting()
            world.tickets = {b"lost": hero.ticket}
            self.assertEqual(world.take_lost(hero.ticket.character), hero.ticket if company else None)

    async def test_whoever_left_in_a_match_comes_back_from_watching_to_the_town(self):
        world, hero = self.realm.world, Character("Hero", map=12)
        client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, self.realm.game_address = unittest.mock.Mock(), ("127.0.0.4", 6112)
        client.greet()
        client.enter(Account(), hero)
        await client.transfer(1, TransferKind.ANYWHERE, 362, 0, 0, 0)
        world.tickets = {b"shown": Ticket(client.account, hero, world.maps[12], observes=True, lost_at=time.monotonic())}
        await client.transfer(2, TransferKind.ANYWHERE, 362, 0, 0, 0)
        [ticket] = world.tickets.values()
        self.assertEqual((ticket.map.id, ticket.observes), (362, False))

    async def test_only_members_wake_in_a_guilds_hall(self):
        world, hall, no_map = self.realm.world, 468, 0
        client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, self.realm.game_address = unittest.mock.Mock(), ("127.0.0.4", 6112)
        client.greet()
        for name, wakes in ("Test Hero", hall), ("A Guest", 1):
            client.enter(Account(), Character(name))
            await client.transfer(1, TransferKind.ANYWHERE, hall, 0, 0, 0)
            self.assertEqual([*world.tickets.values()][-1].map.id, wakes, name)
            client.enter(Account(), Character(name, map=19))            # where the hall's people went on a mission
            client.character.on_mission = True
            await client.transfer_with_block(1, TransferKind.ANYWHERE, no_map, 0, 0, world.find_host(world.maps[hall]).guid)
            ticket = [*world.tickets.values()][-1]
            self.assertEqual((ticket.map.id, ticket.on_mission), (wakes, False), name)
        for guild in world.find_host(world.maps[hall]).guid, bytes(16):         # one that has expelled the guest, or has ended
            client.character.map, client.character.town, client.character.on_mission = 19, 2, True
            await client.transfer_with_block(1, TransferKind.ANYWHERE, no_map, 0, 0, guild)
            ticket = [*world.tickets.values()][-1]
            self.assertEqual((ticket.map.id, ticket.on_mission), (2, False), "who was there comes back to the town from before")

    async def test_one_client_at_a_time_plays_an_account(self):
        world, account = self.realm.world, Account()
        former = GameConnection(self.realm, None, unittest.mock.Mock())
        former.send, former.shown, former.ticket = unittest.mock.Mock(), b"shown", Ticket(account, Character("Hero"), world.maps[1])
        world.players.append(former)
        client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, self.realm.game_address = unittest.mock.Mock(), ("127.0.0.4", 6112)
        first = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        first.send = unittest.mock.Mock()
        for each in first, client:
            each.greet()
            each.enter(account, former.ticket.character)
        await client.transfer(1, TransferKind.ANYWHERE, 1, 0, 0, 0)
        self.assertIs(world.find_client("Hero"), client, "it gets the whispers")
        self.assertTrue(world.is_online("Hero"))
        former.send.assert_called_with("ServerError", ServerResult.LOGGED_IN_ELSEWHERE)
        former.writer.close.assert_called()
        self.assertNotIn(former, world.players)
        self.assertIsNone(world.take_ticket(former.shown), "it can't come back beside the new one")

    async def test_who_comes_back_after_a_crash_finds_the_place_free(self):
        """Though the client that has crashed still shows its report, and is connected."""
        world, shown = self.realm.world, b"shown".ljust(44)
        former, back = (GameConnection(self.realm, None, unittest.mock.Mock()) for _ in range(2))
        former.send, former.shown, former.ticket = unittest.mock.Mock(), shown, Ticket(Account(), Character("Hero"), world.maps[1])
        world.players.append(former)
        self.assertEqual(back.admit(bytes(12) + shown + bytes(8)), 0)
        self.assertEqual((back.ticket, former in world.players), (former.ticket, False))

    async def test_whoever_is_cut_off_on_the_way_may_show_what_they_had_before(self):
        """A client that was killed may not have kept where it was going."""
        world, hero = self.realm.world, self.hero
        hero.shown, self.realm.game_address = b"before", ("127.0.0.4", 6112)
        GameConnection.transfer(hero, world.maps[2], 0)
        self.assertIsNone(world.take_ticket(b"another"))
        self.assertEqual(world.take_ticket(b"before").map.id, 2)
        self.assertIsNone(world.take_ticket(b"before"), "once")

    async def test_those_who_stay_hear_who_leaves_and_who_leads_them_then(self):
        third, mira = Client(self.realm, self.place, "Third"), Companion(self.realm, self.place, (50.0, 0.0), name="Mira")
        for person in mira, self.friend, third:
            self.hero.party.absorb(person.party)
        await self.hero.go_alone()
        heard = [[read(text) for text, in person.take("ChatPiece")] for person in (self.hero, self.friend, third)]
        self.assertEqual(heard, [[], ["Hero has left the party.", "You lead the party now."],
                                 ["Hero has left the party.", "Old Friend leads the party now."]])
        self.assertEqual((self.friend.leads, third.parties[third.own_party]), (True, [
            person.number for person in (self.friend, third, mira)]))
        await self.friend.expel_player(third.number)
        self.assertEqual([read(text) for text, in self.friend.take("ChatPiece")], ["Third is no longer in the party."])
        self.assertEqual([read(text) for text, in third.take("TextPiece")], ["You are no longer in the party."])

    async def test_those_who_stay_hear_when_who_led_them_is_back_and_does_so_again(self):
        third = Client(self.realm, self.place, "Third")
        for person in self.friend, third:
            self.hero.party.absorb(person.party)
        for lost, heard in (third, ["Third is back."]), (self.hero, ["Hero is back.", "Hero leads the party now."]):
            lost.keep_party()
            await lost.leave()
            self.friend.take("ChatPiece")
            lost.ticket.lost_at = time.monotonic()
            lost.begin_party()
            self.assertEqual([read(text) for text, in self.friend.take("ChatPiece")], heard)

    async def test_the_party_hears_who_goes_to_watch_a_match(self):
        self.hero.party.absorb(self.friend.party)
        match = SimpleNamespace(number=1, place=SimpleNamespace(map=None))
        with unittest.mock.patch.multiple(Client, create=True, find_matches=lambda _: [match], transfer=unittest.mock.DEFAULT):
            await self.hero.observe_match(1)
        self.assertEqual([read(text) for text, in self.friend.take("ChatPiece")], ["Hero watches a match, and comes back."])

    async def test_those_who_have_watched_a_match_come_back_to_the_party(self):
        """One after the other, as their clients leave it."""
        world, arena = self.realm.world, self.realm.world.maps[12]
        self.realm.game_address, match = ("127.0.0.4", 6112), SimpleNamespace(number=1, place=SimpleNamespace(map=arena))
        self.hero.party.absorb(self.friend.party)
        ines = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420060), (0.0, 0.0), "Ines", OWN_SIDE))
        await self.hero.add_henchman(ines.id)
        watchers = self.hero, self.friend
        with unittest.mock.patch.multiple(Client, create=True, find_matches=lambda _: [match], transfer=GameConnection.transfer):
            for watcher in watchers:
                watcher.shown = watcher.name.encode()
                await watcher.observe_match(1)
                await watcher.leave()
                watcher.ticket = [*world.tickets.values()][-1]
        back = []
        for watcher in watchers:
            self.assertEqual((watcher.ticket.map, watcher.ticket.observes), (arena, True))
            watcher.ticket.lost_at = time.monotonic()
            world.players.remove(watcher)
            ticket = world.take_lost(watcher.ticket.character)
            self.assertEqual((ticket.map.id, ticket.observes), (self.place.map.id, False))
            back.append(Client(self.realm, self.place, watcher.name, ticket.party, ticket.leads))
            back[-1].ticket = ticket
            back[-1].bring_company()
            self.assertEqual(back[0].party.henchmen, [ines] if watcher is self.friend else [], "she waits for who was here last")
        self.assertEqual(back[0].party.players, back, "who led does so again")

        alone = Client(self.realm, self.place, "Alone")
        alone.shown = b"Alone"
        await alone.add_henchman(ines.id)
        alone.ticket.on_mission, alone.ticket.mission_ends = True, 900
        with unittest.mock.patch.multiple(Client, create=True, find_matches=lambda _: [match], transfer=GameConnection.transfer):
            await alone.observe_match(1)
        again = Client(self.realm, self.place, "Alone")
        again.ticket = [*world.tickets.values()][-1]
        again.bring_company()
        self.assertEqual((again.party.henchmen, again.hired), ([ines], []))
        self.assertEqual((again.ticket.on_mission, again.ticket.mission_ends), (True, 900))

    async def test_whoever_watches_too_long_leads_nobody(self):
        world = self.realm.world
        world.tickets = {b"shown": Ticket(Account(), Character("Away"), world.maps[12], 7, True, True, lost_at=time.monotonic() - 3600)}
        self.hero.ticket.party = 7
        self.hero.party.absorb(self.friend.party)
        self.friend.keep_party()
        self.assertTrue(self.hero.ticket.leads)

    async def test_those_who_watch_a_match_hear_each_other(self):
        third = Client(self.realm, self.place, "Third")
        for watcher in self.hero, self.friend:
            watcher.ticket.observes = True
        await self.hero.chat("#Look at that", 0)
        self.assertEqual([person.take("ChatSenderLine") for person in (self.hero, self.friend, third)],
                         [[(ChatChannel.PARTY, "Hero", "")]] * 2 + [[]])

    async def test_whoever_watches_does_nothing_there(self):
        """Their keys and windows still ask for it, and the log calls it a fault of the realm unless it is refused."""
        hero = self.hero
        hero.leave_party()
        self.place.lives.remove(hero.life)
        hero.life, hero.ticket.observes = None, True
        for deed in (hero.cancel(), hero.set_ready(1), hero.cancel_start(), hero.accept_invitation(1), hero.decline_invitation(1),
                     hero.take_back_invitation(1), Maps.draw(hero, 1, [2]), hero.attack(self.friend.agent.id, 1), hero.go_and_speak(self.friend.agent),
                     hero.go_and_take(self.place.lay((9.0, 0.0), Item.gold(1))),
                     GameConnection.turn(hero, 1.0, 1.0)):
            await carry_out(hero, deed)
        self.assertEqual((hero.inventory.gold, self.friend.take("AgentTurn"), self.friend.take("AgentMove")), (0, [], []))

    async def test_players_lead_those_whom_the_realm_plays(self):
        """Whoever asked whom. But fighters stay in their match."""
        ines = Companion(self.realm, self.place, (50.0, 0.0), name="Ines", looks_for="Company")
        await self.hero.ask_to_join(ines.party.id)
        await ines.ask_to_join(self.hero.party.id)
        self.assertEqual((self.hero.party.players, self.hero.leads), ([self.hero, ines], True))
        self.assertEqual(self.friend.take("SearchEntry")[-1][8], "Hero")
        arena = next(map for map in self.realm.world.maps.values() if map.arena)
        self.hero.begin_mission(arena.id, [arena])
        self.assertEqual(read("".join(text for text, in self.hero.take("ChatPiece"))), "Ines does not come along into battles.")
        await self.hero.cancel_start()
        await self.hero.end_search()
        await self.hero.go_alone()
        self.assertEqual(self.friend.take("SearchEntry")[-1][7:9], ("Company", "Ines"), "she looks for others again")

        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        arena.match = Match(arena)
        self.realm.place = lambda map, district: self.place
        runa = Companion(self.realm, arena, (-9.0, 0.0), team=1, name="Runa")
        runa.transfer(self.place.map, 7)
        self.assertIs(runa.place, arena)

    async def test_who_wins_matches_wins_the_tournament_for_the_guild(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        match, world = Match(arena), self.realm.world
        ropes, knots = world.guilds = [Guild("Ropes", "Rope", ["First"]), Guild("Knots", "Knot", ["Second"])]
        for name, team in ("First", TEAMS[0]), ("Second", TEAMS[1]):
            Client(self.realm, arena, name).agent.tag = team
        standings = lambda: [entry[:2] for entry in self.hero.take("TournamentRoundEntry")]
        for match.points, seen in ([10, 3], [(1, "Ropes"), (0, "Knots")]), ([2, 5], [(1, "Knots"), (1, "Ropes")]), ([4, 4], []), ([1, 10], [(2, "Knots"), (1, "Ropes")]):
            match.tell_end()
            self.assertEqual(standings(), seen, "also in a window that is open")
        self.assertEqual([person.ticket.character.wins for person in arena.people], [1, 2], "the most one after the other: a draw ends nothing")
        now = count_tournaments()
        self.assertEqual(world.rank_guilds(now), [(knots, 2), (ropes, 1)])
        with unittest.mock.patch("game_match.count_tournaments", lambda: now + 1):
            await self.hero.begin_tournament(now)
        for piece in "TextPiece", "ChatPiece":
            self.assertEqual(read("".join(text for text, in self.hero.take(piece))), "Knots has won the tournament.")
        self.assertEqual(standings(), [(0, "Knots"), (0, "Ropes")], "all begin anew")

        match.points = [10, 1]
        match.tell_end()
        with unittest.mock.patch("game_match.count_tournaments", lambda: now + 1):
            await self.hero.begin_tournament(now)
        self.assertEqual(len(self.hero.take("TextNoticeEnd")), 1 + 2, "both have as many victories now")

    async def test_parties_in_a_match_are_the_same_for_whoever_arrives_first(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match, named = Match(arena), []
        for name in "Second", "First":
            person = Client(self.realm, arena, name, 7, name == "First", "First")
            person.agent.tag = TEAMS[0]
            person.take_part()
            named += person.take("MatchPartyAdd")
        self.assertEqual([player.name for player in person.party.players], ["First", "Second"])
        self.assertEqual(named, [(person.party.id, 1, 0, 1, 7, "First")] * 2)
        person.call_pet()
        self.assertEqual([team for _, team, _ in person.take("MinionAdd")], [1])        # by which the client finds its party

        Companion(self.realm, arena, (9.0, 0.0), team=2, name="Oda")
        for name, team, expected in ("Foe", 1, ["First", "Foe"]), ("Late", 0, ["Late", "Foe"]):
            person = Client(self.realm, arena, name)
            person.agent.tag = TEAMS[team]
            person.take_part()
            self.assertEqual([name for *_, name in person.take("MatchPartyAdd")], expected)

    async def test_other_news_does_not_wait_for_the_greeting_to_end(self):
        self.place.map.greets = "Maren"
        self.addCleanup(setattr, self.place.map, "greets", "")
        self.hero.show_quests()
        self.hero.notify(1)
        self.hero.notify(1)
        told = [message for message, *_ in self.hero.told if message in ("Hint", "HintRemove", "TextNoticeEnd")]
        self.assertEqual(told, ["Hint", "HintRemove", "TextNoticeEnd", "TextNoticeEnd"])

    async def test_pets_are_as_strong_as_those_to_whom_they_belong(self):
        for level, expected in (1, 5), (20, 20):
            self.hero.ticket.character.level = level
            self.hero.call_pet()
            self.assertEqual(self.hero.pets[0].agent.level, expected)
            self.hero.call_pet()

    async def test_a_companion_comes_when_it_is_called(self):
        """From a fight far away, and back to life. Those of heroes are others."""
        hero, place = self.hero, self.place
        hero.quests[2] = True
        hero.add(2)
        self.assertEqual(([pet.agent.name for pet in hero.pets], hero.agent.pets), (["Bear"], []))
        call = find_skill(4)
        place.tell(*place.affect(hero.agent, hero.agent, call, 0, call.deeds))
        pet, = hero.agent.pets
        for health in 1.0, 0.0:
            pet.health, pet.motion.place = health, (3000.0, 0.0)
            place.tell(*place.affect(hero.agent, hero.agent, call, 0, call.deeds))
            self.assertLess(distance(pet.at, hero.agent.at), 200)
            self.assertGreater(pet.health, 0)
        pounce = Use(hero.life, find_skill(300), 0, place.add(Agent(
            place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100)))
        self.assertNotIn(pounce.find_hindrance(), (DEAD_PET, NO_PET))
        pet.health = 0
        self.assertEqual(pounce.find_hindrance(), DEAD_PET)

    async def test_pets_come_along_into_another_party(self):
        self.friend.call_pet()
        pet = self.friend.pets[0].agent.id
        self.hero.party.invite(self.friend.party)
        self.friend.told.clear()
        await self.friend.accept_invitation(self.hero.party.id)
        told = [(message, fields[0]) for message, *fields in self.friend.told if pet in fields[:1] or message == "MatchPartyAdd"]
        steps = [("AgentRemove", pet), ("AgentGone", pet), ("AgentSpawn", pet), ("MatchPartyAdd", self.hero.party.id), ("MinionAdd", pet)]
        self.assertEqual([step for step in told if step in steps], steps)
        self.assertEqual(self.hero.take("MinionAdd") + self.hero.take("AgentGone"), [])

    async def test_who_takes_part_hears_of_later_arrivals_once(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match = Match(arena)
        first = Client(self.realm, arena, "First")
        first.take_part()
        first.take("MatchPartyAdd")
        late = Client(self.realm, arena, "Late")
        late.agent.tag = TEAMS[1]
        late.take_part()
        self.assertEqual(first.take("MatchPartyAdd"), [(late.party.id, 2, 0, 2, 7, "Late")])
        self.assertEqual(read("".join(text for text, in first.take("TextPiece"))), "Late joins the other team.")
        self.assertEqual(late.take("TextPiece"), [])
        third = Client(self.realm, arena, "Third")
        third.take_part()
        self.assertEqual([name for *_, name in late.take("MatchPartyAdd")], ["First", "Late", "Third"])
        self.assertEqual(read("".join(text for text, in first.take("TextPiece"))), "Third joins your team.")

        first.invite(third)
        third.join_party(first.party)
        await third.go_alone()
        self.assertEqual(first.take("TextPiece"), [], "who leaves the party only has been in the team before")

    async def test_who_cannot_be_invited_is_named(self):
        """Nor can those who watch a match, who have no party."""
        hero, friend = self.hero, self.friend
        hero.invite(friend)
        with self.assertRaises(Refused):
            hero.invite(friend)
        friend.join_party(hero.party)
        with self.assertRaises(Refused):
            hero.invite(friend)
        await friend.go_alone()
        self.place.match, friend.agent.tag = object(), TEAMS[1]
        hero.take("ChatPiece")
        with self.assertRaises(Refused):
            hero.invite(friend)
        self.assertEqual(read(hero.take("ChatPiece")[0][0]), "Old Friend fights for the other team.")
        hero.party = None
        for deed in hero.invite_by_name(friend.name), hero.go_alone():
            with self.assertRaises(Refused):
                await deed

    async def test_all_know_the_ranks_in_their_guild(self):
        people = [self.hero, self.friend, *(Client(self.realm, self.place, name) for name in ("Third", "Fourth"))]
        await self.hero.found_guild(0, "Testers", "Test")
        guild, pick, most = self.hero.guild, random.Random(9), 1
        known = {}
        for step in range(2000):
            who, other = pick.sample(people, 2)
            deed = pick.choice([who.invite_into_guild, who.promote, who.demote, who.set_leader, who.expel,
                                who.leave_guild])
            if deed == who.leave_guild and len(guild.members) == 1:
                continue        # it would end
            named = [] if deed == who.leave_guild else [other.name]
            await carry_out(who, deed(step, *named, *([GuildInvitationKind.MEMBER] if deed == who.invite_into_guild else [])))
            await carry_out(other, other.accept_guild_invitation(step, guild.guid, GuildInvitationKind.MEMBER))
            self.assertEqual(list(guild.members.values()).count(LEADER), 1)
            most = max(most, len(guild.members))
            for person in people:
                ranks, rank = known.setdefault(person, {}), 0
                for message, *fields in person.told:
                    if message == "GuildMemberAdd":
                        ranks[fields[0]] = fields[-1]
                    elif message == "GuildMemberRank":
                        rank = fields[0]
                    elif message == "GuildMemberCommit":
                        ranks[fields[0]] = rank
                    elif message == "GuildMemberRemove":
                        del ranks[fields[0]]
                    elif message == "OwnGuildLeft":
                        ranks.clear()
                person.told.clear()
                self.assertEqual(ranks, guild.members if person.name in guild.members else {})
        self.assertEqual(most, len(people))

    async def test_strangers_see_whose_cape_one_wears(self):
        def seen(client):
            """The emblem of each cape, as far as the client knows the guild."""
            emblems, capes = {}, []
            for message, *fields in client.told:
                if message == "GuildDescribeInFull":
                    emblems[fields[0]] = fields[6:13]
                elif message == "AgentEvent" and fields[0] == AgentEventKind.GUILD:
                    capes.append(emblems.get(fields[2]))
            return capes

        await self.hero.found_guild(0, "Testers", "Test")
        emblem = list(self.hero.guild.emblem)
        self.assertEqual(seen(self.friend), [emblem])
        self.assertIn(emblem, seen(Client(self.realm, self.place, "Late")))

    async def test_guilds_say_whom_they_can_not_invite_and_who_has_to_go(self):
        hero, friend, MEMBER = self.hero, self.friend, GuildInvitationKind.MEMBER
        await hero.found_guild(0, "Testers", "Test")
        await hero.invite_into_guild(1, friend.name, MEMBER)
        await friend.decline_guild_invitation(1, hero.guild.guid, MEMBER)
        self.assertEqual([read(text) for text, in hero.take("TextPiece")], ["Old Friend declines."])
        await hero.invite_into_guild(1, friend.name, MEMBER)
        await friend.accept_guild_invitation(1, hero.guild.guid, MEMBER)
        for name, said in (friend.name, "Old Friend is in a guild already."), ("Nemo", 'There is no player called "Nemo" here.'):
            with self.assertRaises(Refused):
                await hero.invite_into_guild(1, name, MEMBER)
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")], [said])
            self.assertEqual(hero.take("GuildResult")[-1], (1, GuildResult.TOLD))
        await hero.expel(1, friend.name)
        self.assertEqual([read(text) for text, in friend.take("TextPiece")], ["You are no longer in the guild."])

    async def test_guilds_go_on_while_a_member_loads_a_map(self):
        hero, friend = self.hero, self.friend
        await hero.found_guild(0, "Testers", "Test")
        friend.join_guild(hero.guild)
        friend.leave_party()
        self.place.leave(friend)
        friend.life = friend.agent = None
        await hero.set_emblem(0, 1, 2, 3, 4, 5, 6, 7)
        await hero.expel(1, friend.name)
        self.assertEqual((hero.guild.emblem, list(hero.guild.members)), ((1, 2, 3, 4, 5, 6, 7), [hero.name]))

    async def test_the_guilds_news_name_each_rank(self):
        hero, friend = self.hero, self.friend
        await hero.found_guild(0, "Testers", "Test")
        friend.join_guild(hero.guild)
        hero.take("GuildNews")
        for change in (hero.promote,) * 3 + (hero.demote,) * 3:
            await change(1, friend.name)
        self.assertEqual([news.removeprefix("Old Friend is ") for _, news in hero.take("GuildNews")], [
            "a member now", "a senior member now", "an officer now", "a senior member now", "a member now", "a newcomer now"])

    async def test_invitations_into_guilds_wait_until_one_has_a_guild(self):
        """Clients forget them on the way to another map, and when they hear of an own guild."""
        hero, friend, MEMBER = self.hero, self.friend, GuildInvitationKind.MEMBER
        await hero.found_guild(0, "Testers", "Test")
        for _ in range(2):
            await hero.invite_into_guild(1, friend.name, MEMBER)
            friend.show_guild()
            self.assertEqual([name for _, name, *_ in friend.take("GuildInvitation")], ["Testers"] * 2)
            await friend.found_guild(0, "Friends", "Fr")
            await friend.leave_guild(1)
        await friend.found_guild(0, "Friends", "Fr")
        await hero.invite_into_guild(1, "Friends", GuildInvitationKind.ALLIANCE)
        friend.show_guild()
        self.assertEqual([name for _, name, *_ in friend.take("GuildInvitation")], ["Testers"] * 2)

    async def test_whoever_invites_a_guild_in_vain_reads_why(self):
        hero, friend, ALLIANCE = self.hero, self.friend, GuildInvitationKind.ALLIANCE
        third = Client(self.realm, self.place, "Third")
        for person, name in ((hero, "First"), (friend, "Second"), (third, "Last")):
            await person.found_guild(0, name, name[:4])

        async def read_refusal(person, name):
            with self.assertRaises(Refused):
                await person.invite_into_guild(1, name, ALLIANCE)
            return [read(text) for text, in person.take("ChatPiece")]

        self.assertEqual(await read_refusal(hero, "Seconds"), ['There is no guild called "Seconds".'])
        await hero.invite_into_guild(1, "seco", ALLIANCE)            # as it stands over its people
        await hero.take_back_guild_invitation(1, ALLIANCE, "seco")
        await hero.invite_into_guild(1, "Second", ALLIANCE)
        self.assertEqual(await read_refusal(hero, "Second"), ["Second is invited."])
        await friend.accept_guild_invitation(1, hero.guild.guid, ALLIANCE)
        self.assertEqual(await read_refusal(third, "First"), ["First is in an alliance already."])
        self.assertEqual(await read_refusal(friend, "Last"), ["Only the guild that leads your alliance can invite Last."])
        third.guild.members = {"Somebody Else": GuildRank.LEADER}
        self.assertEqual(await read_refusal(hero, "Last"), ["The leader of Last is not online."])

    async def test_whoever_leads_a_guild_answers_those_that_want_it_as_an_ally(self):
        hero, friend, third, ALLIANCE = self.hero, self.friend, Client(self.realm, self.place, "Third"), GuildInvitationKind.ALLIANCE
        await hero.found_guild(0, "First", "One")
        await friend.found_guild(0, "Second", "Two")
        third.join_guild(friend.guild)
        asking = hero.guild.guid, ALLIANCE
        await hero.invite_into_guild(1, "Second", ALLIANCE)
        await friend.set_leader(1, "Third")
        self.assertEqual(friend.take("GuildInvitationRemove"), [asking])
        self.assertEqual([name for _, name, *_ in third.take("GuildInvitation")], ["First"])

        await friend.leave_guild(1)
        await third.leave_guild(1)
        self.assertEqual((third.take("GuildInvitationRemove"), hero.guild.asked), ([asking], []), "that guild is gone")
        await friend.found_guild(0, "Third", "Three")
        await hero.invite_into_guild(1, "Third", ALLIANCE)
        await hero.leave_guild(1)
        self.assertEqual(friend.take("GuildInvitationRemove"), [asking])

    async def test_guilds_become_allies(self):
        people = [self.hero, self.friend, Client(self.realm, self.place, "Third")]
        for person, name in zip(people, ("First", "Second", "Last")):
            await person.found_guild(0, name, name[:4])
        guilds = [person.guild for person in people]
        for name in "First", "Last":                            # neither answers
            await self.friend.invite_into_guild(1, name, GuildInvitationKind.ALLIANCE)
        for guest, guild in zip(people[1:], guilds[1:]):
            await self.hero.invite_into_guild(1, guild.name.lower(), GuildInvitationKind.ALLIANCE)
            await guest.accept_guild_invitation(1, guilds[0].guid, GuildInvitationKind.ALLIANCE)
        for person in people:
            self.assertEqual([guid for _, guid, _, _ in person.take("AllianceAdd")[-3:]], [guild.guid for guild in guilds])
            person.take("GuildInvitation")
            person.show_guild()
            self.assertEqual(person.take("GuildInvitation"), [], "allies can accept no other alliance")
        for _ in range(2):
            await carry_out(self.friend, self.friend.leave_alliance(1))
            await carry_out(self.hero, self.hero.leave_alliance(1))         # leads it
        self.assertEqual([len(guild.allies) for guild in guilds], [2, 1, 2])
        await people[2].leave_alliance(1)
        self.assertEqual(self.hero.take("AllianceRemove")[-1], (guilds[0].guid,))
        await self.hero.invite_into_guild(1, "Last", GuildInvitationKind.ALLIANCE)
        await people[2].accept_guild_invitation(1, guilds[0].guid, GuildInvitationKind.ALLIANCE)
        self.realm.world.leave_guild(people[2].name)            # the only member is deleted
        self.assertEqual(self.hero.take("AllianceRemove")[-2:], [(guilds[2].guid,), (guilds[0].guid,)])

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

    async def test_quests_come_one_after_the_other(self):
        for name in ("Maren", "Storage Keeper"):
            self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), name))
        hero = self.hero

        async def say(name, expected):
            """The first answer that is offered, and not the same twice."""
            hero.speak_from_afar(name)
            offered = [answer for _, _, answer, _ in hero.take("DialogAnswerOffer")]
            self.assertEqual(len(offered), expected)
            if expected > 1:
                for _ in range(2):
                    await carry_out(hero, hero.choose_answer(offered[0]))

        def signs():
            """Over whose heads they came and went."""
            events = [(kind, hero.find(agent).name) for kind, agent, _ in hero.take("AgentEvent")]
            return [[name for kind, name in events if kind == wanted] for wanted in (AgentEventKind.SIGN, AgentEventKind.NO_SIGN)]

        hero.show_signs()
        self.assertEqual(signs(), [["Maren"], []])
        await say("Storage Keeper", 1)             # has nothing to say yet
        await say("Maren", 2)
        self.assertEqual(signs(), [["Storage Keeper"], ["Maren"]])
        await say("Maren", 1)
        self.assertEqual([quest for quest, *_ in hero.take("QuestAdd")], [1])
        await say("Storage Keeper", 2)
        self.assertIn("Maren has a task for you", read(hero.take("ObjectiveTextAdd")[-1][0]))
        hero.take("DialogPiece")
        await say("Storage Keeper", 1)
        self.assertIn("Maren has a task for you", read("".join(piece for piece, in hero.take("DialogPiece"))))
        await say("Maren", 2)                   # has the next one
        await say("Maren", 1)                   # nothing is done without the pelt
        hero.take("ObjectiveTextAdd")
        for _ in range(2):                      # the second one is no news
            await hero.pick_up(self.place.lay((0.0, 0.0), Item(KINDS["pelt"])).id, 0)
            await self.until(hero.deed.done)
        self.assertEqual([read(text) for text, _ in hero.take("ObjectiveTextAdd")], ["You have what Maren waits for."])
        pelt = next(item for item in hero.inventory.items if item.kind is KINDS["pelt"])
        await say("Maren", 2)
        self.assertEqual(hero.take("QuestReward"), [(250, 0, 20), (500, 1, 100)])
        self.assertEqual((hero.quests, pelt.quantity, hero.inventory.gold), ({1: True, 2: True}, 1, 120))
        how, where = [read(text) for text, _ in hero.take("ObjectiveTextAdd")][-2:]
        self.assertIn("Heroes come along", how)
        self.assertIn("travel to Lamplight Quay", where)
        self.assertIn("in its upper corner", where)

        hero.take("PointCounterAdd")
        hero.gain(1250)                         # with the quests' 750 it is just enough
        self.assertEqual(hero.take("PointCounterAdd"), [(PointCounter.EXPERIENCE, 1250), (PointCounter.LEVEL, 1), (PointCounter.FREE_SKILL_POINTS, 1), (PointCounter.SKILL_POINTS, 1)])
        self.assertIn((AgentEventKind.NEW_LEVEL, hero.agent.id, 2), self.friend.take("AgentEvent"))
        for message in "AttributeFreePoints", "AttributeTotalPoints":
            self.assertEqual(hero.take(message), [(hero.agent.id, 5)])
        hero.gain(182600 - 2000)                # there are twenty levels, but skill points go on
        character = hero.ticket.character
        self.assertEqual((character.level, character.earned_points, hero.most_points), (20, 25, 170))

        hero.quests.clear()
        hero.quests.update((quest.id, True) for quest in QUESTS.values() if quest.map != 1)
        self.place.map = self.realm.world.maps[2]       # where the map opens on the right chapter
        self.assertIn("from which you travel to Hearthwick", read(hero.find_way_on()))
        hero.quests.update(dict.fromkeys(QUESTS, True))
        self.assertIn("missions go on", read(hero.find_way_on()))

    async def test_the_way_on_after_the_last_quest_is_told_again_on_the_next_map(self):
        """Whoever travels at once has not read it."""
        hero, last = self.hero, next(quest for quest in QUESTS.values() if not quest.wants)
        hero.ticket.character.is_greeted = True
        hero.quests.update(dict.fromkeys(QUESTS, True) | {last.id: False})
        hero.end_quest(last)
        hero.told.clear()
        for times in 1, 0:
            hero.show_quests()
            told = [read(text) for text, _ in hero.take("ObjectiveTextAdd")]
            self.assertEqual((["missions go on" in text for text in told], hero.take("Hint")), ([True] * times, []))

    async def test_another_quest_is_followed_once_one_has_ended(self):
        hero, (ended, given_up, left) = self.hero, list(QUESTS)[:3]
        hero.quests.update(dict.fromkeys((ended, given_up, left), False))
        hero.ticket.character.followed = ended
        hero.complete(QUESTS[ended])
        await hero.give_up_quest(given_up)
        self.assertEqual([quest for quest, *_ in hero.take("QuestActivate")], [given_up, left])
        for followed, expected in (ended, [left]), (left, [left]), (0, []):       # none by the player's wish
            hero.ticket.character.followed = followed
            hero.show_quests()
            self.assertEqual([quest for quest, *_ in hero.take("QuestActivate")], expected)
        hero.ticket.character.followed = left
        hero.complete(QUESTS[left])
        self.assertEqual(hero.take("QuestActivate"), [])

    async def test_who_has_no_quest_yet_hears_again_who_has_one_and_how_to_talk(self):
        hero, self.place.map = self.hero, Map(1, 410000, greets="Maren")
        for hints, told in (1, []), (0, ["Maren has a task for you: look for the golden sign. Double-click to talk."]):
            hero.show_quests()
            self.assertEqual((len(hero.take("Hint")), [read(text) for text, _ in hero.take("ObjectiveTextAdd")]), (hints, told))
            hero.end_greeting()         # as a fall or any news does

    async def test_whoever_is_for_matches_only_hears_how_they_begin(self):
        """Until the first deed there, and where the battles are."""
        hero, character = self.hero, self.hero.ticket.character
        character.chapter, character.level = 0, 20
        for map, deeds, hints in (1, {}, 0), (362, {}, 1), (362, {}, 0), (362, {OLD_SOLDIER: 1}, 0):
            self.place.map, character.deeds = self.realm.world.maps[map], deeds
            character.is_greeted = character.is_greeted and not deeds       # who comes back later
            hero.show_quests()
            self.assertEqual(['"Battles" in your party' in read(text) for _, text, *_ in hero.take("Hint")], [True] * hints)

    async def test_the_star_is_at_a_quest_of_the_map(self):
        """While one was taken there, also when the player has followed another one elsewhere."""
        hero, here, far = self.hero, 1, next(quest.id for quest in QUESTS.values() if quest.map != 1)
        hero.quests.update({here: False, far: False})
        for map, followed, expected in (1, far, [here]), (QUESTS[far].map, here, [far]), (12, far, [far]), (1, 0, []):
            self.place.map, hero.ticket.character.followed = Map(map, 410000), followed
            hero.show_quests()
            self.assertEqual([quest for quest, *_ in hero.take("QuestActivate")], expected)

    async def test_what_was_given_up_is_no_task_any_more(self):
        hero = self.hero
        for quest in 1, 2:
            hero.take_quest(QUESTS[quest])
        hero.told.clear()
        await hero.give_up_quest(2)
        told = [message for message, *_ in hero.told if message.startswith("Objective")]
        self.assertEqual(told, ["ObjectiveTextsClear", "ObjectiveTextAdd", "ObjectiveTextAdd"])
        self.assertEqual(read(hero.take("ObjectiveTextAdd")[0][0]), TEXTS[QUESTS[1].name])

    async def test_what_a_quest_wants_may_come_and_go_in_any_way(self):
        maren = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Maren"))
        hero, friend = self.hero, self.friend
        hero.quests.update({1: True, 2: False})
        pelt = friend.own("pelt")
        hero.inventory.receive(friend.inventory.give(pelt))
        self.assertEqual([read(text) for text, _ in hero.take("ObjectiveTextAdd")], ["You have what Maren waits for."])
        self.assertEqual(hero.signs, {maren.id})
        hero.speak_from_afar("Maren")
        reward = hero.take("DialogAnswerOffer")[0][2]
        hero.inventory.change_quantity(pelt, 0)
        self.assertEqual(hero.signs, set())
        self.assertEqual((len(hero.take("ObjectiveTextsClear")), read(hero.take("ObjectiveTextAdd")[0][0])), (1, "The Wolves Are Back"))
        hero.take("DialogText")
        await carry_out(hero, hero.choose_answer(reward))       # the talk is still open
        self.assertEqual((hero.take("DialogText"), hero.take("QuestReward"), hero.quests[2]), ([(0,)], [], False))

    def test_whatever_people_say_is_in_the_texts(self):
        said = {words for quest in QUESTS.values() for words in (quest.offer, quest.taken, quest.done)}
        said |= {words for favour in FAVOURS for words in (favour.says, favour.answer)}
        names = {person["name"] for place in self.realm.world.maps.values()
                 for person in (*place.walker, *place.keeper, *place.chest)}
        things = {kind.name.capitalize() for kind in KINDS.values() if kind.book < 0 and not kind.called}
        self.assertLessEqual(said | names | things, coded.KNOWN.keys())
        self.assertEqual(coded.translate(3, ECHO, "Hallo"), "Ihr habt gesagt: Hallo")

    async def test_everybody_reads_of_the_guild_in_their_language(self):
        self.realm.world.clients.append(unittest.mock.Mock(character=self.hero.ticket.character, language=3))
        guild = Guild("Ropes", "Rope", [self.hero.name], "Mira comes along with whoever invites her")
        self.realm.world.guilds.append(guild)
        self.friend.join_guild(guild)
        self.hero.show_guild()
        news, messages = ([person.take(message) for person in (self.hero, self.friend)] for message in ("GuildNews", "GuildMessage"))
        self.assertEqual(news, [[(0, "Old Friend ist jetzt dabei")] * 2, [(0, "Old Friend has joined")]])
        self.assertEqual(messages, [[("Mira kommt mit, wenn man sie einlädt", "Hero")], [("Mira comes along with whoever invites her", "Hero")]])
        await self.hero.change_language(0)
        self.assertEqual(self.hero.take("GuildMessage"), [("Mira comes along with whoever invites her", "Hero")])
        guild.members.pop(self.hero.name)
        self.friend.show_guild()
        self.assertEqual(self.friend.take("GuildMessage"), [("Mira comes along with whoever invites her", "[Rope]")])

    async def test_long_texts_end_where_a_sentence_or_a_word_ends(self):
        for text, most, expected in (("Short.", 6, "Short."), ("Go. Bring it back", 9, "Go."), ("Go! Bring it", 3, "Go!"),
                                     ("Go and bring it back. Now", 11, "Go and…")):
            self.assertEqual(shorten(text, most), expected)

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

    async def test_talks_last_until_one_answers_or_goes_off(self):
        hero, maren = self.hero, self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Maren"))
        answers, moves = (lambda: hero.choose_answer(0x1001)), (lambda: asyncio.sleep(0, self.place.put(hero.agent, (900.0, 0.0))))
        for end in answers, moves:
            self.assertFalse(hero.is_talking)
            hero.converse(maren, "Will you help?", (1, "Yes", 0x1001))
            self.assertTrue(hero.is_talking)
            await end()
        self.assertFalse(hero.is_talking)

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
        self.hero.inventory.gold = 25
        self.hero.speak_from_afar("trader")
        await self.hero.ask_price(DealKind.TRADE_BUY, 0, 0, [], 0, [iron])
        [(_, price)] = self.hero.take("VendorPrice")
        for _ in range(2):                          # the second one costs too much
            await carry_out(self.hero, self.hero.deal(DealKind.TRADE_BUY, price, [], 0, [iron]))
        self.assertEqual(([(item.kind.name, item.quantity) for item in self.hero.inventory.items], self.hero.inventory.gold),
                         ([("iron", 10)], 5))

    async def test_companions_come_along_and_go_home(self):
        home, away = self.place, Place(Map(2, 410000))
        self.realm.place = lambda map, district: away
        friend = Companion(self.realm, home, (50.0, 0.0), name="Friend")
        self.hero.party.absorb(friend.party)
        Trade(self.friend, friend)
        friend.transfer(away.map, self.hero.party.id)
        self.assertIsNone(self.friend.trade)
        self.assertEqual(([person.name for person in away.people], self.hero.party.size), (["Friend"], 1))
        friend.life.live()
        self.assertIs(friend.place, away)           # waits for the others
        self.hero.place = away
        self.hero.make_agent(away.map.start)
        self.hero.call_pet()                        # a wolf is longer than people
        self.assertGreater(distance(self.hero.pets[0].agent.at, friend.agent.at), 2 * ELBOW_ROOM)
        friend.life.leaves = 0
        await self.until(lambda: friend.place is home)
        away.task.cancel()

    async def test_who_beats_somebody_captures_one_of_its_skills(self):
        hero, beast = self.hero, self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Beast", most_health=100))
        beast.skills = [7, 8]
        for former in 0, 1:
            hero.offer_skills(beast)
            self.assertEqual((hero.take("SkillCaptureListA"), len(hero.take("SkillCaptureOffer"))), ([([7, 8],)], 1))
            self.assertEqual(len(hero.take("SkillCaptureEnd")), former)
        for skill in 9, 8, 7:
            await carry_out(hero, hero.capture(skill))
        character = hero.ticket.character
        self.assertEqual((hero.take("KnownSkillAdd"), character.skills, character.bar[:2]), ([(8, 1)], (8,), [(8, 0), (0, 0)]))
        beast.skills = [8]
        hero.offer_skills(beast)
        self.assertEqual(hero.take("SkillCaptureOffer"), [])
        hero.take("TextPiece")
        character.skills, hero.captured = (), (8,)      # as for another character of the account, to whom the client announces nothing
        await hero.capture(8)
        self.assertEqual((len(hero.take("SkillUnlocked")), read("".join(text for text, in hero.take("TextPiece")))),
                         (1, "You have learned %s." % read(coded.text(SKILLS[8].name))))

        own = range(150, 158)
        character.skills, character.bar = (8, *own), [(skill, 0) for skill in own]      # it is full
        beast.skills = [7]
        hero.offer_skills(beast)
        await hero.capture(7)
        self.assertEqual(hero.take("SkillTest"), [(hero.agent.id, 7)])
        for _ in range(2):                          # there is one to be placed
            await carry_out(hero, hero.choose_place(3))
        self.assertEqual([skill for skill, _ in character.bar], [*own[:3], 7, *own[4:]])
        hero.unplaced = 7                           # the player has dragged it there while the window asked
        await hero.choose_place(5)
        self.assertEqual([skill for skill, _ in character.bar], [*own[:3], own[5], own[4], 7, *own[6:]])

    async def test_all_of_a_party_gain_by_its_fights(self):
        hero, friend = self.hero, self.friend
        await hero.invite_by_name(friend.name)
        await friend.accept_invitation(hero.party.id)
        pet = hero.bring("Wolf", 420100, 5).agent
        for agent in hero.agent, pet, friend.agent:
            beast = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Beast", most_health=100))
            self.place.hurt(agent, beast, 100)
        self.assertEqual([person.ticket.character.experience for person in (hero, friend)], [300, 300])

        beast = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Beast", most_health=100))
        hero.leave_party()                      # an arrow may land after that
        self.place.hurt(hero.agent, beast, 100)
        self.assertTrue(beast.is_dead)

    async def test_heroes_keep_the_order_in_which_they_were_chosen(self):
        """By it keys and flags know them, on each map."""
        self.hero.ticket.character.quests = self.friend.ticket.character.quests = dict.fromkeys(QUESTS, True)
        for number in 3, 1, 2:
            self.hero.add(number)
        self.hero.dismiss(self.hero.heroes[1])
        self.friend.ticket.character.company = self.hero.ticket.character.company
        self.friend.bring_company()
        self.assertEqual([ally.hero.id for ally in self.friend.heroes], [3, 2])

    async def test_mercenaries_come_along_until_they_are_deleted(self):
        hero, gone, stays = self.hero, FIRST_MERCENARY, FIRST_MERCENARY + 1
        character, account = hero.ticket.character, Account()
        hero.ticket.account, account.characters = account, [character, Character("Sister")]
        account.mercenaries = {gone: "Brother", stays: "Sister", stays + 1: character.name}
        character.company = [gone, stays, stays + 1]
        hero.bring_company()
        self.assertEqual(([ally.hero.name for ally in hero.heroes], character.company), (["Sister"], [stays]))

        account.rename(account.find("Sister"), "Twin")
        self.assertEqual(hero.find_mercenary(stays).name, "Twin")
        account.delete(account.find("Twin"))
        account.characters.append(Character("Twin"))
        self.assertIsNone(hero.find_mercenary(stays))

    async def test_the_bar_of_a_mercenary_can_be_changed(self):
        """Also with a skill that nobody has unlocked, and when he has learnt another profession since it was put together."""
        hero, account, sister, NEEDLE, GASH, POWDER, BURST = self.hero, Account(), Character("Sister", secondary_profession=6), 6, 150, 452, 902
        hero.ticket.account, account.characters, account.mercenaries = account, [hero.ticket.character, sister], {FIRST_MERCENARY: "Sister"}
        sister.skills = NEEDLE, GASH
        hero.ticket.character.hero_bars[FIRST_MERCENARY] = [NEEDLE, POWDER]
        hero.add(FIRST_MERCENARY)
        agent = hero.heroes[0].agent
        await hero.put_skill(agent.id, 1, BURST, 0)
        await hero.move_skill(agent.id, NEEDLE, 0, 2)
        self.assertEqual(agent.skills[:3], [0, BURST, NEEDLE])
        for skills in [], [GASH, NEEDLE]:           # as a template is loaded
            await hero.put_skills(agent.id, skills)
        self.assertEqual(agent.skills[:3], [GASH, NEEDLE, 0])

    async def test_a_character_is_one_mercenary(self):
        hero, first = self.hero, FIRST_MERCENARY
        sister = Character("Sister")
        hero.ticket.account.characters = [hero.ticket.character, sister]
        sister.hero_bars, sister.hero_professions, sister.unused = {first: [1]}, {first: 3}, {first: 1}     # of a former one there
        await hero.set_mercenary(first, 1)
        self.assertEqual((sister.hero_bars, sister.hero_professions, sister.unused), ({}, {}, {}))
        with self.assertRaises(Refused):
            await hero.set_mercenary(first + 1, 1)
        await hero.set_mercenary(first, 0)
        await hero.set_mercenary(first + 1, 1)
        self.assertEqual(hero.ticket.account.mercenaries, {first + 1: hero.name})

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

    async def test_friends_see_whichever_character_one_plays(self):
        ada, bo = (AuthenticationConnection(self.realm, None, unittest.mock.Mock()) for _ in range(2))
        ada.send, bo.send, account = unittest.mock.Mock(), unittest.mock.Mock(), Account()
        account.characters = [Character("Bo"), Character("Other")]
        ada.enter(Account(), Character("Ada"))
        ada.account.friends["Bo"] = FriendKind.FRIEND
        for character in account.characters:
            bo.enter(account, character)
            ada.send.assert_called_with("AuthNamesNotice", FriendStatus.ONLINE, "Bo", character.name)
            await ada.whisper('"Bo,Hello')
            bo.send.assert_called_with("AuthTextNotice", 0, "Ada", "Hello")
        self.realm.world.delete(account, account.characters[1])
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.OFFLINE, "Bo", "")
        bo.enter(account, account.characters[0])
        bo.leave()
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.OFFLINE, "Bo", "")

    async def test_who_comes_back_is_there_though_a_dead_connection_ends_later(self):
        ada, dead, bo = (AuthenticationConnection(self.realm, None, unittest.mock.Mock()) for _ in range(3))
        account, character = Account(), Character("Bo")
        for client, *who in (ada, Account(), Character("Ada")), (dead, account, character), (bo, account, character):
            client.send = unittest.mock.Mock()
            client.enter(*who)
        ada.account.friends["Bo"] = FriendKind.FRIEND
        await ada.whisper('"Bo,Hello')
        bo.send.assert_called_with("AuthTextNotice", 0, "Ada", "Hello")
        dead.leave()
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.ONLINE, "Bo", "Bo")

    async def test_taken_names_are_called_so(self):
        client, world = AuthenticationConnection(self.realm, None, unittest.mock.Mock()), self.realm.world
        client.send, account = unittest.mock.Mock(), Account("ada@example.test")
        account.characters = [Character("Ada")]
        client.greet()
        client.enter(account, account.characters[0])
        for deed, answer in ((client.create_account(1, "tester@example.test", b"", ""), ServerResult.NAME_IN_USE),
                             (client.rename_character_paid(1, "Ada", "Test Hero"), ServerResult.CHARACTER_NAME_IN_USE),
                             (client.rename_character_paid(1, "Ada", "The Keeper"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "storage keeper"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "Edric Vale"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "Ada Lee"), ServerResult.DONE)):
            await deed
            client.send.assert_called_with("AuthDone", 1, answer)
        self.assertEqual(account.renamed, 1)

    async def test_companions_are_known_before_they_are_there(self):
        ada = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        ada.send = unittest.mock.Mock()
        ada.enter(Account(), Character("Ada"))
        await ada.change_friend(1, FriendKind.FRIEND, "Ines")
        await ada.whisper('"Ines,Hello')
        ada.send.assert_called_with("AuthTextsNotice", ServerResult.NOT_ONLINE, 0, "Ines", "")
        Companion(self.realm, self.place, (50.0, 0.0), name="Ines")
        ada.send.assert_called_with("AuthNamesNotice", FriendStatus.ONLINE, "Ines", "Ines")

    async def test_are_heard_though_the_log_finds_no_room(self):
        full = unittest.mock.Mock(**{"write.side_effect": OSError, "flush.side_effect": OSError})
        with contextlib.redirect_stdout(load_run().Log(full)):
            print("What was asked", flush=True)
            await self.hero.chat("!Good day", 0)
        self.assertEqual(self.friend.take("ChatPlayerLine"), [(self.hero.number, 3)])

    async def test_companions_can_be_reached_before_anybody_comes_to_their_maps(self):
        run = load_run()
        realm = run.Realm.__new__(run.Realm)
        realm.world, realm.places, realm.maps = self.realm.world, {}, Path("none")
        realm.bring_companions()
        self.assertEqual([name for name in ("Mira", "Odo", "Ines", "Runa") if realm.world.is_online(name)], ["Mira", "Odo", "Ines"])

    async def test_others_see_what_players_show(self):
        """Bits for the cape and the headgear: outside of towns, and there."""
        hero, cap, emblem = self.hero, Item(armour(4015)), lambda: [shown for _, shown in self.friend.take("AgentEmblemShown")]
        hero.inventory.put(cap, hero.inventory.equipment, cap.kind.body_slot)
        for kind, bits, expected in (1, 0b0101, True), (1, 0b1010, False), (0, 0b1010, True), (0, 0b0101, False):
            with self.subTest(kind=kind, bits=bits):
                self.place.map = Map(1, 410000, kind=kind)
                await hero.choose_visible(bits, 0b1111)
                self.assertEqual((emblem(), cap.id in self.friend.take("EquipmentSetAll")[-1]), ([expected], expected))
        await hero.found_guild(0, "Testers", "Test")
        self.assertEqual(emblem(), [False], "also the cape that one has only now")

    async def test_guilds_and_friends_follow_names_and_guilds_outlive_their_leaders(self):
        world, account, ana, ben = self.realm.world, Account(), Character("Ana"), Character("Ben")
        account.characters = [ana, ben]
        guild, other = Guild("Ropes", "Rope", ["Ana", "Cato", "Ben"]), Guild("Knots", "Knot", ["Dora"])
        guild.allies = other.allies = [guild, other]
        world.guilds, other_account = [guild, other], world.accounts[0]
        account.played, other_account.friends = "Ana", {"Ana": 1}
        friend = unittest.mock.Mock(account=other_account, character=None)
        world.clients, other.invited = [friend], {"Ana": "Ben", "Ben": "Ana"}
        world.rename(account, ana, "Anna")
        self.assertEqual((account.played, other_account.friends, other.invited), ("Anna", {"Anna": 1}, {"Anna": "Ben", "Ben": "Anna"}))
        self.assertEqual([call.args for call in friend.send.call_args_list], [
            ("AuthFriend", 0, FriendKind.NONE, "Ana"), ("AuthFriend", 0, FriendKind.FRIEND, "Anna"),
            ("AuthNamesNotice", FriendStatus.OFFLINE, "Anna", "")])
        self.assertEqual(guild.members, {"Anna": LEADER, "Cato": OFFICER, "Ben": LOWEST})
        self.hero.ticket.character.name = "Cato"
        world.rename(account, ana, "Ann")
        self.assertEqual((self.hero.take("GuildMemberRemove"), [name for name, *_ in self.hero.take("GuildMemberAdd")]), ([("Anna",)], ["Ann"]))
        world.delete(account, ana)
        friend.send.assert_called_with("AuthFriend", 0, FriendKind.NONE, "Ann")
        self.assertEqual((guild.members, other_account.friends, [*other.invited]), ({"Cato": LEADER, "Ben": LOWEST}, {}, ["Ben"]))
        self.assertEqual((self.hero.take("GuildMemberRemove"), self.hero.take("OwnGuildRank")), ([("Ann",)], [(LEADER,)]))
        del guild.members["Cato"]
        world.delete(account, ben)
        self.assertEqual((world.guilds, other.allies), ([other], [other]))

    async def test_players_in_an_arena_fight_each_other_but_not_their_party(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        match, found = Match(arena), []
        for party in 0, 7, 7, 0:
            comes = unittest.mock.Mock(ticket=Ticket(Account(), None, arena.map, party))
            found.append(match.find_side(comes))
            Client(self.realm, arena, f"Fighter {len(found)}", party).agent.tag = found[-1][1]
        blue, red = ((-9.0, 0.0), TEAMS[0]), ((9.0, 0.0), TEAMS[1])
        self.assertEqual(found, [blue, red, red, blue])
        arena.match = match
        comes = unittest.mock.Mock()
        arena.look(comes)
        colors = [value for call in comes.send_together.call_args_list for message, kind, _, value in
                  (shown for shown in call.args[0] if shown[0] == "AgentEvent") if kind == AgentEventKind.TEAM_COLOR]
        self.assertEqual(colors, [1, 2, 2, 1])
        arena.leave(comes)

        viewer, WON, WON_BY_POINTS, DRAW = arena.viewers[0], 2, 5, 14
        for points, left, expected in ([10, 3], 1, (WON, 1)), ([3, 4], 0, (WON_BY_POINTS, 2)), ([4, 4], 0, (DRAW, 0)):
            match.points, match.ends = points, arena.clock + left * 1000
            match.live()
            self.assertEqual((viewer.take("MatchStatus"), match.points), ([expected], [0, 0]))

    async def test_the_fallen_of_a_match_begin_again_with_their_team(self):
        """Else whoever rose among those who had won fell again, and the first fight decided the match."""
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-900.0, 0.0)}, {"team": 2, "at": (900.0, 0.0)}]))
        arena.match = match = Match(arena)
        first, second = (Client(self.realm, arena, name) for name in ("First", "Second"))
        second.agent.tag = TEAMS[1]
        arena.hurt(first.agent, second.agent, 10000)
        second.take("AgentPlace")
        second.life.lie()
        second.life.goes = arena.clock
        second.life.lie()
        self.assertEqual((second.agent.health, second.agent.at), (1, (900, 0)))
        self.assertEqual(second.take("AgentPlace"), [(second.agent.id, (900, 0, 0))])

        match.points = [10, 3]              # the next match begins for all of them, and nothing of the last one goes on
        lance, storm, user, victim = find_skill(self.find_lance()), find_skill(912), first.agent, second.agent
        user.use = Use(first.life, lance, 0, victim)
        user.use.lands = arena.clock
        arena.begin_effect(victim, user, lance, 0, {"rate": -5}, 60)
        left = [Shot(arena, user, victim, 1, lambda: arena.wound(user, victim, 50)), Ground(arena, user, victim, storm, 0, storm.deeds)]
        arena.lives += left[:1]
        first.add(1)
        edric, = first.heroes
        await first.set_target(edric.agent.id, victim.id)
        match.live()
        self.assertIsNone(edric.choose())
        self.assertEqual([one.at[0] for one in (user, victim)], [-900, 900])
        for life in left:
            life.lands = life.next = arena.clock
            life.live()
        self.assertEqual((user.use, victim.effects, victim.health), (None, [], 1))
        self.assertTrue(set(left).isdisjoint(arena.lives))

    async def test_henchmen_come_along_until_they_are_sent_away(self):
        hero = self.hero
        hero.ticket.character.henchmen = [("Wen", 420050, 6, 10), ("Hob", 420030, 1, 8)]
        hero.bring_company()
        self.assertEqual(hero.hired, [], "there are others in towns")
        self.place.map.kind = 1
        hero.bring_company()
        (_, wen, *others), _ = hero.take("HenchmanJoin")
        self.assertEqual(others, ["Wen", 6, 10])
        await hero.remove_henchman(wen)
        self.assertEqual([ally.agent.name for ally in hero.hired], ["Hob"])
        self.assertEqual([name for name, *_ in hero.ticket.character.henchmen], ["Hob"], "also for who goes on with the mission later")
        self.assertIsNone(hero.find(wen))
        self.friend.party.absorb(hero.party)
        for left in ["Hob"], []:                # leaves the others, and then only followers
            await hero.go_alone()
            self.assertEqual([henchman.name for henchman in hero.party.henchmen], left)
        pet = hero.bring("Wolf", 420100, 5).agent
        await carry_out(hero, hero.add_henchman(pet.id))
        self.assertNotIn(pet, hero.party.henchmen)
        hero.leave_party()
        self.assertEqual(len(hero.take("HenchmanLeave")), 2)

    async def test_companions_keep_apart_and_friends_are_no_targets(self):
        hero = self.hero
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # some heroes join after one
        for number in hero.realm.world.heroes:
            hero.add(number)
        hero.call_pet()
        allies = [*hero.heroes, *hero.pets]
        await hero.place_flag_for_all((500.0, 0.0, 0))
        self.assertEqual(len({ally.agent.end for ally in hero.heroes}), len(hero.heroes))
        await hero.place_flag_for_all((math.inf, math.inf, 0))
        first, second = allies[:2]
        for ally in first, second:      # as a fight has left them
            ally.agent.motion.stop(self.place.clock)
            ally.agent.motion.place, ally.agent.corners = (60.0, 0.0), []
        second.wander()
        self.assertGreater(distance(second.agent.end, first.agent.end), 45)
        await hero.attack(hero.heroes[0].agent.id, 0)
        self.assertIsNone(hero.life.victim)
        for ally in allies:
            ally.struck(hero.agent)
            self.assertIsNone(ally.victim)
        keepers = {pet.keeper: pet.agent for pet in hero.pets}
        hero.call_pet()
        self.assertEqual(hero.take("AgentGone"), [(keepers.pop(hero.agent).id,)])
        (keeper, pet), = keepers.items()        # a hero's own one, which goes with him
        hero.dismiss(next(ally for ally in hero.heroes if ally.agent is keeper))
        self.assertEqual((hero.take("AgentGone"), hero.pets), ([(pet.id,)], []))

    async def test_who_fights_steps_out_of_the_others_place(self):
        hero, place = self.hero, self.place
        hero.add(1)
        ally, = hero.heroes
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (60.0, 0.0), "Wolf", FOE, most_health=100))
        ally.agent.motion.stop(place.clock)
        ally.agent.motion.place, ally.victim = hero.agent.at, foe       # it has moved between them
        ally.fight()
        self.assertGreater(distance(ally.agent.end, hero.agent.at), ELBOW_ROOM)
        self.assertLess(distance(ally.agent.end, foe.at), ally.agent.reach(foe) + 1)
        ally.agent.motion.place, ally.agent.motion.arrival = hero.agent.at, 0
        for _ in range(2):
            ally.fight()
        self.assertTrue(ally.is_fighting, "where there is no room it strikes all the same")

    async def test_who_finds_no_room_on_a_bridge_waits_behind_the_others(self):
        hero, place = self.hero, self.place
        place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [goal], step=lambda start, way: (
            (start[0] + way[0], start[1] + way[1], start[2]) if abs(start[1] + way[1]) < 22 else None))
        place.remove(self.friend.agent)
        hero.agent.motion.place = (0.0, 0.0)
        hero.add(1)
        ally, = hero.heroes
        wolf = lambda at: place.add(Agent(place, AgentType.CHARACTER, place.define(420100), at, "Wolf", FOE, 200.0, 16.0, 100))
        foe, _ = wolf((80.0, 0.0)), wolf((160.0, 0.0))
        ally.agent.motion.stop(place.clock)
        ally.agent.motion.place = (5.0, 5.0)
        place.approach(ally.agent, foe)
        waits = ally.agent.end
        self.assertGreater(distance(waits, hero.agent.at), ELBOW_ROOM)
        self.assertLess(waits[0], 0)
        hero.agent.health = 0.0                     # the fallen are in nobody's way
        place.approach(ally.agent, foe)
        self.assertLess(distance(ally.agent.end, foe.at), ally.agent.reach(foe) + 1)

    async def test_who_stands_behind_a_bench_is_not_run_into(self):
        place, hero = self.place, self.hero.agent
        place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [(400.0, 300.0, 0), goal], step=lambda start, way: None,
                                      holds=lambda spot: False)
        keeper = place.add(Agent(place, AgentType.CHARACTER, 0, (400.0, 0.0), "Keeper"))
        place.approach(hero, keeper, fights=False)
        self.assertEqual(hero.end[0], 400)
        self.assertAlmostEqual(hero.end[1], hero.arm(keeper), delta=11)

    async def test_one_speaks_to_merchants_across_their_bench(self):
        """But who comes from behind it stays there."""
        place, hero = self.place, self.hero.agent
        place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [goal], holds=lambda spot: True,
                                      step=lambda start, way: None if way[1] < -50 else (start[0] + way[0], start[1] + way[1], 0))
        keeper = place.add(Agent(place, AgentType.CHARACTER, 0, (400.0, 0.0), "Keeper"))
        keeper.motion.face((400.0, -100.0))
        for start, end in ((200.0, -300.0), (400.0, -hero.arm(keeper))), ((400.0, 300.0), (400.0, hero.arm(keeper))):
            hero.motion.place = start
            place.approach(hero, keeper, fights=False)
            self.assertLess(distance(hero.end, end), 1)

    async def test_what_lies_on_a_bridge_is_taken_there(self):
        """And not below it."""
        self.place.paths = SimpleNamespace(find_shut=tuple, find=lambda start, goal: [goal], step=lambda start, way: (
            start[0] + way[0], start[1] + way[1], start[2]))
        self.friend.agent.motion.plane = 1
        self.friend.inventory.add_gold(5)
        await self.friend.drop_gold(5)
        lying = next(agent for agent in self.place.agents.values() if agent.item)
        self.assertTrue(await self.hero.go_to(lying))
        self.assertEqual(self.hero.agent.goal_plane, 1)

    async def test_people_do_favours(self):
        """Each is a command that there is."""
        hero, commands = self.hero, []
        hero.obey = commands.append
        for favour in FAVOURS:
            self.assertIn(favour.does.split()[0], GameConnection.commands)
            friend = Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), favour.who)
            hero.speak_to(friend)
            (_, _, answer, _), goodbye = hero.take("DialogAnswerOffer")
            await hero.choose_answer(answer)
            self.assertEqual((hero.take("DialogText")[-1], commands.pop()), ((0,), favour.does))

    async def test_quests_and_magnifying_glasses_bring_something_new(self):
        """Heroes and things after a quest, and what a magnifying glass shows."""
        hero = self.hero
        hero.quests[1] = False
        hero.end_quest(QUESTS[1])
        waiting, = (each for each in hero.inventory.containers.values() if each.kind == ItCliContainerKind.AUXILIARY)
        self.assertEqual([item.kind.name for item in waiting.items], list(QUESTS[1].sends))
        await hero.take_all(waiting.id)
        self.assertEqual(waiting.items, [])
        self.assertIsNone(hero.find_hero(2))
        hero.complete(QUESTS[2])
        self.assertEqual(([number for number, *_ in hero.take("HeroUnlocked")], hero.find_hero(2).pet), ([2], "bear"))

        blade = hero.own("blade")
        for glass in hero.own("magnifying glass"), hero.own("magnifying glass"):
            await hero.use_item_on(glass.id, blade.id)
        glass = hero.own("magnifying glass")
        with self.assertRaises(Refused):
            await hero.use_item_on(glass.id, hero.own("pelt").id)
        self.assertTrue(glass.container, "it is kept for something that tells more")
        first, second = (row for row, *_ in hero.take("PvpItemUnlocked"))
        self.assertNotEqual(first, second)
        hero.show_unlocks()
        shown = {row for row, _ in hero.take("UnlockedPvpItem")}
        self.assertEqual((first in shown, second in shown, len(shown)), (True, True, len(UNLOCKS) - len(FOUND_OUT) + 2))

    async def test_whoever_watches_is_led_to_where_something_happens(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        match = Match(arena)
        fighters = [Client(self.realm, arena, name) for name in ("First", "Second")]
        fighters[0].ticket.observes = True
        for number in 1, 0:
            for fighter in fighters:
                fighter.life.is_fighting = fighter is fighters[number]
            match.looks = 0
            match.live()
            match.live()
            self.assertEqual(fighters[0].take("ObserverFollowAgent"), [(fighters[number].agent.id, 0)])

    async def test_whoever_watches_chooses_somebody_until_they_leave_or_the_camera_finds_the_action(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match = Match(arena)
        first, second, third, watcher = (Client(self.realm, arena, name) for name in ("First", "Second", "Third", "Watcher"))
        watcher.ticket.observes = True
        arena.remove(watcher.agent)
        seen = lambda: [agent for agent, _ in watcher.take("ObserverFollowAgent")]

        def fights(*people):
            for person in first, second, third:
                person.life.is_fighting = person in people
            arena.match.looks = 0
            arena.match.lead()
            return seen()

        self.assertEqual(fights(first), [first.agent.id])
        await watcher.follow_agent(second.agent.id)
        self.assertEqual((seen(), fights(third)), ([second.agent.id], []))
        await watcher.let_camera_find(1)
        self.assertEqual((seen(), fights(first)), ([third.agent.id], [first.agent.id]))
        await watcher.let_camera_find(0)
        self.assertEqual(fights(third), [])
        arena.leave(first)
        self.assertEqual((seen(), fights(second)), ([third.agent.id], []), "the camera still stays with one")

    async def test_the_dead_who_watch_somebody_see_themselves_when_that_one_leaves(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        hero.agent.health = 0
        await hero.follow_agent(friend.agent.id)
        await friend.leave()
        self.assertEqual(hero.take("ObserverFollowAgent"), [(friend.agent.id, 0), (hero.agent.id, 0)])

    async def test_whoever_watches_a_match_sees_who_is_in_each_party(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match = Match(arena)
        first, watcher = (Client(self.realm, arena, name) for name in ("First", "Watcher"))
        watcher.ticket.observes = True
        watcher.leave_party()
        arena.leave(watcher)
        watcher.parties.clear()
        watcher.watch()
        second, third = (Client(self.realm, arena, name) for name in ("Second", "Third"))
        for person, side in (second, TEAMS[0]), (third, TEAMS[1]):
            person.agent.tag = side
            person.take_part()

        def check():
            seen = {party: members for party, members in watcher.parties.items() if members}
            self.assertEqual(seen, {person.party.id: [player.number for player in person.party.players] for person in arena.people})

        check()
        first.invite(second)
        second.join_party(first.party)
        check()
        await first.go_alone()
        check()
        await third.leave()
        check()

    async def test_whoever_watches_a_match_still_belongs_to_the_guild(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match = Match(arena)
        fighter, watcher = (Client(self.realm, arena, name) for name in ("First", "Test Hero"))
        fighter.agent.tag = TEAMS[0]
        fighter.take_part()
        watcher.ticket.observes = True
        watcher.watch()
        self.assertEqual([guid for _, guid, _ in watcher.take("OwnGuild")], [watcher.guild.guid])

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

    async def test_a_companion_plays_along(self):
        mira = Companion(self.realm, self.place, (50.0, 50.0), name="Mira", gold=100)
        await self.hero.invite_by_name("mira")
        await self.until(lambda: self.hero.party is mira.party)
        await self.hero.chat("#Hello", 0)
        blade = self.hero.own("blade")
        await self.hero.ask_agent_to_trade(mira.agent.id)
        await self.until(lambda: self.hero.trade)
        await self.hero.offer_item(blade.id, 1)
        await self.hero.submit_offer(0)
        await self.until(lambda: self.hero.take("TradePartnerGold") == [(20,)])
        await self.until(lambda: mira.trade.offers_of(mira)[0].is_accepted)
        await self.hero.accept_trade()
        self.assertEqual((mira.inventory.items, self.hero.inventory.gold), ([blade], 20))
        await self.until(lambda: (mira.inventory.items, mira.inventory.gold) == ([], 100))      # for the next one

    async def test_the_party_hears_calls(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        wolf = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Wolf", most_health=100))
        blade, shield = hero.own("blade"), hero.own("shield")
        for call, expected in ((lambda: hero.call_target(10, wolf.id), "My target: Wolf"),
                               (lambda: hero.attack(wolf.id, 1), "My target: Wolf"),
                               (lambda: hero.call_target(0, wolf.id), "Fallen: Wolf"),
                               (lambda: hero.call_target(5, wolf.id), "Wolf has: Health, 100 of 100"),
                               (lambda: hero.call_target(1, hero.agent.id), "I have: Energy, 30 of 30"),
                               (lambda: hero.call_target(2, hero.agent.id), "I have: Level 1"),
                               (lambda: hero.use_skill(150, 0, wolf.id, 1), "I use: Keen Gash. Target: Wolf"),
                               (lambda: hero.call_effect(hero.agent.id, 151), "I have: Drilled Posture"),
                               (lambda: hero.call_effect(wolf.id, 151), "Wolf has: Drilled Posture"),
                               (lambda: hero.call_foreign_use(wolf.id, 1), "Wolf uses: Second Wind"),
                               (lambda: hero.call_weapons(hero.agent.id, blade.id, shield.id), "I have: Blade, Shield")):
            await carry_out(hero, call())
            self.assertEqual((read("".join(text for text, in friend.take("ChatPiece"))), len(friend.take("ChatPlayerLine"))),
                             (expected, 1))
        self.assertEqual(friend.take("PlayerMark"), [(hero.number, wolf.id)] * 2)

    async def test_lines_reach_whom_they_are_for(self):
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        third.party.absorb(friend.party)

        async def hear(line):
            """Who does, and what the speaker is told instead."""
            for person in hero, friend, third:
                person.told.clear()
            await hero.chat(line, 0)
            why = [read(text) for text, in hero.take("ChatPiece")] if hero.take("ChatLine") else []
            return "".join(person.name[0] for person in (hero, friend, third) if person.take("ChatPlayerLine")), *why

        no_guild, no_allies = "You are in no guild.", "Your guild has no allies."
        self.assertEqual([await hear(line) for line in ("!All", "#Party", "@Guild", "%Allies")],
                         [("HOT",), ("H",), ("", no_guild), ("", no_guild)])
        await hero.found_guild(0, "First", "One")
        self.assertEqual([await hear(line) for line in ("@Guild", "%Allies")], [("H",), ("", no_allies)])
        await friend.found_guild(0, "Second", "Two")
        hero.guild.allies = friend.guild.allies = [hero.guild, friend.guild]
        self.assertEqual([await hear(line) for line in ("@Guild", "%Allies")], [("H",), ("HO",)])

        third.leave_party()             # who loads the map knows nobody there, and is told the name
        self.place.viewers.remove(third)
        third.ticket.party = hero.party.number
        self.assertEqual(await hear("#We wait"), ("H",))
        self.assertEqual(third.take("ChatSenderLine"), [(ChatChannel.PARTY, "Hero", "")])

    async def test_who_is_ignored_asks_in_vain(self):
        """With whichever character."""
        hero, friend, world = self.hero, self.friend, self.realm.world
        hero.ticket.account.characters = [hero.ticket.character, Character("Brother")]
        world.accounts += [hero.ticket.account, friend.ticket.account]
        friend.ticket.account.friends = {"Brother": FriendKind.IGNORED}
        world.clients.append(unittest.mock.Mock(character=friend.ticket.character, account=friend.ticket.account, language=0))
        await hero.found_guild(0, "First", "One")
        for player in hero, friend:
            await player.announce(0, "", 0)
        for ask in (lambda: hero.invite_player(friend.agent.id), lambda: hero.ask_agent_to_trade(friend.agent.id),
                    lambda: hero.invite_into_guild(0, friend.name, GuildInvitationKind.MEMBER),
                    lambda: hero.ask_to_join(friend.party.id)):
            hero.told.clear()
            friend.told.clear()
            with self.assertRaises(Refused):
                await ask()
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["Old Friend ignores you."])
            self.assertEqual(friend.told, [])
        for _ in "Brother", "Hero":         # whom the list names once the brother is deleted
            friend.told.clear()
            await hero.chat("!Hello again", 0)
            self.assertEqual(friend.told, [])
            if brother := hero.ticket.account.find("Brother"):
                world.delete(hero.ticket.account, brother)
        self.assertEqual(friend.ticket.account.friends, {"Hero": FriendKind.IGNORED})
        await friend.invite_player(hero.agent.id)
        await hero.invite_player(friend.agent.id)
        self.assertIs(hero.party, friend.party, "who is asked may agree")

    async def test_who_whispers_to_somebody_away_is_told(self):
        clients = []
        for player in self.hero, self.friend:
            client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
            client.send = unittest.mock.Mock()
            client.greet()
            client.enter(player.ticket.account, player.ticket.character)
            clients.append(client)
        for status, expected in ((FriendStatus.ONLINE, []), (FriendStatus.AWAY, ["Old Friend is away, and may answer later."])):
            await clients[1].set_status(status)
            await clients[0].whisper('"old friend,Hello')
            clients[1].send.assert_called_with("AuthTextNotice", 0, "Hero", "Hello")
            self.assertEqual([read(text) for text, in self.hero.take("ChatPiece")], expected)

    async def test_everybody_sees_how_large_a_party_is(self):
        viewer, sizes, links = Client(self.realm, self.place, "Viewer"), {}, {}

        def seen():
            sizes.update(viewer.take("PlayerGroupValue"))
            links.update(viewer.take("PlayerLink"))
            return [sizes[links[person.number]] for person in (self.hero, self.friend, viewer)]

        viewer.show_searches()
        self.assertEqual(seen(), [0, 0, 0])
        self.hero.party.absorb(self.friend.party)
        self.assertEqual(seen(), [2, 2, 0])
        self.hero.party.absorb(viewer.party)
        self.assertEqual(seen(), [3, 3, 3])
        await self.hero.go_alone()              # led them
        self.assertEqual(seen(), [0, 2, 2])

    async def test_who_is_declined_or_removed_is_told(self):
        hero, friend = self.hero, self.friend
        await carry_out(hero, hero.chat("/invite Nobody", 0))
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ['There is no player called "Nobody" here.'])
        await hero.chat("/invite old friend", 0)
        await friend.decline_invitation(hero.party.id)
        self.assertEqual([read(text) for text, in hero.take("TextPiece")], ["Old Friend declines."])
        hero.party.absorb(friend.party)
        await hero.expel_player(friend.number)
        self.assertEqual([read(text) for text, in friend.take("TextPiece")], ["You are no longer in the party."])

    async def test_a_command_without_a_name_means_whom_one_has_chosen(self):
        hero, friend = self.hero, self.friend
        await hero.chat("/report", friend.agent.id)
        self.assertEqual(hero.take("VoteAsked"), [("Old Friend", False)])
        await hero.chat("/invite ", friend.agent.id)
        self.assertEqual(friend.party.received, {hero.party})
        for nobody in 0, hero.agent.id:
            await carry_out(hero, hero.chat("/report", nobody))
            self.assertEqual([read(text) for text, in hero.take("ChatPiece")],
                             ['Write the name behind "/report", or choose the player first.'])

    async def test_the_chat_lets_one_leave_a_party(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        for line in "/Leave ", "/leave":
            await carry_out(hero, hero.chat(line, 0))
        self.assertEqual((friend.party.players, hero.party.players), ([friend], [hero]))
        self.assertEqual([read(text) for text, in hero.take("ChatPiece")], ["You are not in a party."])

    async def test_newcomers_hear_of_missions_later_and_once(self):
        class Traveller(Client, Maps):
            async def explore(self):
                pass

        traveller, heard = Traveller(self.realm, self.place, "Traveller"), []
        for town in 730, 730, 377, 2:
            traveller.place = Place(self.realm.world.maps[town])
            traveller.ticket.map = traveller.place.map
            traveller.show_map()
            heard.append(sorted(map for map, _ in traveller.take("MapReached")))
            await asyncio.sleep(0)
            for timer in traveller.timers:
                timer.cancel()
        self.assertEqual(heard, [[], [], sorted(traveller.find_missions()), []])
        self.assertTrue(heard[2])

    async def test_parties_go_on_missions(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        hero.ticket.on_mission = True
        hero.show_mission()
        friend.told.clear()
        self.assertEqual([len(hero.take(name)) for name in ("CountdownCreate", "ObjectiveAdd", "ProgressCreate")], [1, 1, 1])
        hero.fall(20)
        hero.win()
        for _ in range(FOES):
            friend.win()
        self.assertEqual(friend.take("Morale"), [(hero.agent.id, morale) for morale in (85, 95, 100)])
        self.assertEqual((hero.agent.most_health, hero.agent.most_energy), (100, 30))
        self.assertEqual([round(done, 1) for _, _, _, done, *_ in hero.take("ProgressSet")], [0.2, 0.4, 0.6, 0.8])
        self.assertEqual([len(hero.take(name)) for name in ("ObjectiveComplete", "Announcement", "CountdownRemove")], [1, 1, 1])
        self.assertEqual(friend.take("ObjectiveReplace"), [])
        self.assertEqual((friend.take("AgentPair"), hero.take("EffectCounters")[-1]), ([(hero.agent.id, 1)], (FOES, 0)))
        for kind, said in (7, "The morale of Hero is down."), (4, "All enemies are beaten: 5."), (6, "Enemies beaten by Hero: 1."):
            await hero.call_target(kind, hero.agent.id)
            self.assertEqual(read("".join(text for text, in friend.take("ChatPiece"))), said)
        for player in hero, friend:
            player.ticket.account.characters = [player.ticket.character]
        self.realm.world.accounts = [hero.ticket.account, friend.ticket.account]
        await hero.list_feats(1, 0)
        self.assertEqual([feat[4:6] for feat in hero.take("Feat")], [(FOES, "Hero")], "the friend is on no mission")
        await asyncio.sleep(0)
        hero.timers[0].cancel()

    async def test_parties_see_that_somebody_is_as_strong_as_ever_again(self):
        """Who was weaker as they parted."""
        hero, friend = self.hero, self.friend
        hero.party.absorb(friend.party)
        friend.change_morale(-15)
        await friend.go_alone()
        friend.change_morale(15)
        self.assertEqual(hero.take("Morale")[-1], (friend.agent.id, 85))
        hero.party.absorb(friend.party)
        self.assertIn((friend.agent.id, 100), hero.take("Morale"))

    async def test_who_joins_a_party_on_a_mission_takes_part(self):
        """Also when it is the guest who was on one."""
        host, guest = self.hero, self.friend
        for first, later in (host, guest), (guest, host):
            first.ticket.on_mission, first.ticket.mission_ends, first.beaten = True, 0, 0
            first.show_mission()
            first.win()
            later.ticket.on_mission = later is guest        # on one of his own
            later.show_mission()
            for player in host, guest:
                player.take("ObjectiveAdd")
                player.take("ObjectiveReplace")
            await host.invite_player(guest.agent.id)
            await guest.accept_invitation(host.party.id)
            self.assertEqual(later.ticket.mission_ends, first.ticket.mission_ends)
            self.assertEqual((first.take("ObjectiveAdd"), len(later.take("ObjectiveAdd"))), ([], 1))
            self.assertEqual(later.take("ObjectiveReplace"), [(1, "")] if later is guest else [])
            for _ in range(FOES - 1):
                later.win()
            self.assertEqual([len(player.take("RewardOffer151")) for player in (host, guest)], [1, 1])
            guest.leave_party()
            guest.begin_party()
        for player, beaten in (host, 1), (guest, 2):        # who has left the party meanwhile, and beaten another one
            player.is_on_mission, player.ticket.mission_ends, player.beaten = True, time.monotonic() // 1 + 100, beaten
            player.felled = beaten
        host.fall(20)
        own = host.felled, host.morale
        guest.take("AgentPair")
        host.party.absorb(guest.party)
        host.party.unite_missions()
        self.assertEqual(guest.take("AgentPair"), [(host.agent.id, 1), (guest.agent.id, 2)], "both see who has beaten how many meanwhile")
        self.assertEqual((host.beaten, guest.beaten), (2, 2))
        self.assertEqual((host.felled, host.morale), own, "the party's count changes neither")
        while host.is_on_mission:
            host.count_foe()
        newcomer = Client(self.realm, self.place, "Newcomer")
        guest.leave_party()                                 # before the other won it, and comes back
        guest.begin_party()
        await host.invite_player(guest.agent.id)
        await guest.accept_invitation(host.party.id)
        await host.invite_player(newcomer.agent.id)
        await newcomer.accept_invitation(host.party.id)
        self.assertEqual([player.is_on_mission for player in (newcomer, host)], [True, False], "who has won it does not begin again")
        newcomer.timers.append(asyncio.create_task(newcomer.run_out(0.01)))
        await asyncio.sleep(0)
        newcomer.ticket.mission_ends += 1
        await newcomer.timers[-1]
        self.assertTrue(newcomer.is_on_mission, "the time of a former mission ends no later one")
        for timer in host.timers + guest.timers + newcomer.timers:
            timer.cancel()

    async def test_missions_begin_anew_when_one_has_left_them(self):
        hero, character = self.hero, self.hero.ticket.character
        character.map, hero.ticket.on_mission = 19, True
        hero.show_mission()
        client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
        client.send, self.realm.game_address = unittest.mock.Mock(), ("127.0.0.4", 6112)
        client.greet()
        client.enter(Account(), character)
        for map, expected in (19, True), (2, False), (19, False):
            await client.transfer(1, TransferKind.ANYWHERE, map, 0, 0, 0)
            self.assertEqual([*self.realm.world.tickets.values()][-1].on_mission, expected)
        await asyncio.sleep(0)
        hero.timers[0].cancel()

    async def test_who_grows_keeps_energy_and_gains_health(self):
        hero, agent = self.hero, self.hero.agent
        agent.energy, agent.energy_at, agent.health = 0.1, self.place.clock - 20_000, 0.5
        former = agent.most_health * agent.health
        hero.gain(5000)
        self.assertAlmostEqual(agent.health * agent.most_health, former + agent.most_health - 100)
        self.assertGreater(hero.take("Energy")[-1][1], 0.6)

    async def test_a_mission_whose_time_runs_out_says_so(self):
        hero = self.hero
        hero.ticket.on_mission = True
        hero.show_mission()
        hero.win()
        await hero.run_out(0)
        hero.timers[0].cancel()
        (_, told), = hero.take("ObjectiveReplace")[1:]
        self.assertEqual(read(told), "The time is over. Enemies beaten: 1.")
        (_, _, _, _, counter), = hero.take("BuffTargetAdd")
        self.assertEqual(hero.take("BuffTargetRemove"), [(hero.agent.id, counter)])
        hero.win()
        self.assertEqual(hero.take("ObjectiveReplace"), [])

    async def test_who_did_not_listen_for_a_while_sees_the_time_that_is_left(self):
        hero = self.hero
        hero.ticket.on_mission, hero.ticket.mission_ends = True, time.monotonic() + 100
        hero.show_mission()
        hero.take("CountdownCreate")
        for late, expected in (0, []), (30, [SECONDS - 100]):
            hero.probes = [(time.monotonic() - late, int)]
            with unittest.mock.patch.object(Client, "correct_clocks", GameConnection.correct_clocks, create=True):
                await GameConnection.frame_rate(hero, 60)
            self.assertEqual([elapsed // 1000 for _, _, elapsed, _ in hero.take("CountdownCreate")], expected)
        await asyncio.sleep(0)
        hero.timers[0].cancel()

    async def test_who_has_left_a_mission_may_still_beat_somebody(self):
        """By an arrow that lands later."""
        hero, foe = self.hero, Agent(self.place, AgentType.CHARACTER, self.place.define(420100), (50.0, 0.0), "Wolf", FOE, most_health=100)
        self.place.add(foe)
        hero.ticket.on_mission = True
        hero.show_mission()
        await hero.leave()
        self.place.hurt(hero.agent, foe, 200)
        self.assertTrue(foe.is_dead)
        await asyncio.sleep(0)
        hero.timers[0].cancel()

    async def test_who_comes_back_goes_on_with_the_mission(self):
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        for player, late in (hero, 0), (friend, 40):        # whose map loads longer
            player.ticket.on_mission = True
            with unittest.mock.patch.object(time, "monotonic", lambda now=time.monotonic() + late: now):
                player.show_mission()
        self.assertEqual(hero.ticket.mission_ends, friend.ticket.mission_ends)
        friend.win()
        hero.fall(20)
        await hero.leave()
        friend.win()
        back = Client(self.realm, self.place, "Hero")
        back.ticket = hero.ticket
        friend.party.absorb(back.party)
        with unittest.mock.patch.object(time, "monotonic", lambda now=time.monotonic() + 100: now):
            back.show_mission()
        for player in back, friend:
            self.assertIn((back.agent.id, 85), player.take("Morale"))
        self.assertIn((friend.agent.id, 2), back.take("AgentPair"))
        self.assertAlmostEqual(back.take("CountdownCreate")[0][-2] / 1000, 100, delta=10)
        for _ in range(FOES - 2):
            friend.win()
        self.assertEqual([counts[0] for counts in back.take("EffectCounters")], [2, 3, 4, 5])
        back.show_mission()                         # the reward is had once
        self.assertEqual(back.take("CountdownCreate"), [])
        friend.is_on_mission, friend.beaten, watched = True, 1, Client(self.realm, self.place, "Who has watched a match")
        friend.party.absorb(watched.party)
        friend.party.unite_missions()
        self.assertEqual((back.is_on_mission, watched.is_on_mission), (False, True))
        await asyncio.sleep(0)
        for player in hero, friend, back, watched:
            player.timers[0].cancel()

    async def test_a_mission_is_the_same_for_whoever_comes_back_to_it(self):
        """From another map, or from another mission, as soon as the party is there. Whoever has won it goes on with their own."""
        hero, friend = self.hero, self.friend
        friend.party.absorb(hero.party)
        for player in hero, friend:
            player.ticket.on_mission = True
            player.show_mission()
        hero.win()
        hero.fall(20)
        await hero.leave()
        character = hero.ticket.character
        character.missions[friend.ticket.mission_ends] = 3, 1, 85       # two of them without the friend
        for has_won, on_mission in itertools.product((False, True), repeat=2):
            if has_won:                                     # while the friend was away
                character.missions[friend.ticket.mission_ends] = FOES, 1, 85
            back = Client(self.realm, self.place, "Hero")
            back.ticket = Ticket(Account(), character, self.place.map, on_mission=on_mission)
            with unittest.mock.patch.object(time, "monotonic", lambda now=time.monotonic() + 9: now):
                back.show_mission()
            self.assertEqual((back.felled, back.morale), (0, 100))
            await friend.invite_player(back.agent.id)
            await back.accept_invitation(friend.party.id)
            self.assertEqual((back.is_on_mission, back.felled, back.morale), (on_mission, 0, 100) if has_won else (True, 1, 85))
            self.assertEqual(friend.beaten, 3)
            await back.leave()
            await asyncio.sleep(0)
            for timer in back.timers:
                timer.cancel()
        for player in hero, friend:
            player.timers[0].cancel()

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

    async def test_allies_forget_a_target_that_has_fallen(self):
        hero, (target, other) = self.hero, (self.place.add(Agent(
            self.place, AgentType.CHARACTER, self.place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100)) for _ in range(2))
        hero.add(6)
        ysolde, = hero.heroes
        await hero.set_target(ysolde.agent.id, target.id)
        self.assertIs(ysolde.choose(), target)
        target.health, hero.life.victim, ysolde.mode = 0, other, FIGHTS
        self.assertIs(ysolde.choose(), other)
        self.assertEqual(hero.take("CommanderTarget"), [(ysolde.agent.id, target.id), (ysolde.agent.id, 0)])

    async def test_heroes_leave_a_chosen_foe_when_they_are_called_back(self):
        hero = self.hero
        wolf = self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        hero.add(6)
        ysolde, = hero.heroes
        agent = ysolde.agent.id
        for call_back in (lambda: hero.set_mode(agent, AVOIDS), lambda: hero.place_flag(agent, (-300.0, 0.0, 0)),
                          lambda: hero.place_flag_for_all((-300.0, 0.0, 0))):
            await hero.set_target(agent, wolf.id)
            ysolde.live()
            self.assertIs(ysolde.victim, wolf)
            await call_back()
            ysolde.live()
            self.assertIsNone(ysolde.victim)
            for forget in hero.place_flag(agent, (math.inf, math.inf, 0)), hero.place_flag_for_all((math.inf, math.inf, 0)):
                await forget

    async def test_the_windows_of_heroes_stay_open_when_their_player_leaves_a_party(self):
        """They close when the client hears that one goes."""
        hero, friend = self.hero, self.friend
        hero.add(6)
        friend.party.absorb(hero.party)
        await hero.go_alone()
        self.assertEqual((len(hero.take("HeroLeave")), len(friend.take("HeroLeave"))), (0, 1))
        self.assertEqual((hero.party.heroes, friend.party.heroes), (hero.heroes, []))

    async def test_allies_who_are_left_behind_come_along_and_fight_nobody_there(self):
        hero, place = self.hero, self.place
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        hero.add(6)
        ysolde, = hero.heroes
        place.lives.append(SimpleNamespace(agent=wolf, victim=ysolde.agent))
        for x, mode, foe in (0.0, GUARDS, wolf), (0.0, FIGHTS, wolf), (2000.0, GUARDS, None), (2000.0, FIGHTS, None):
            with self.subTest(x=x, mode=mode):
                hero.agent.motion.place, ysolde.mode, ysolde.victim = (x, 0.0), mode, None
                self.assertIs(ysolde.choose(), foe)
                ysolde.struck(wolf)
                self.assertIs(ysolde.victim, foe)

    def bring_wolf(self, at=(90.0, 0.0)):
        return self.place.add(Agent(self.place, AgentType.CHARACTER, self.place.define(420100, 1), at, "Wolf", FOE, most_health=100))

    async def test_a_map_never_runs_out_of_ids(self):
        """They come again, but not while somebody is there or has just gone, and then whoever saw the former one die forgets it."""
        place, before, wolf = self.place, next(self.place.ids), self.bring_wolf()
        self.assertIn(before, itertools.islice(place.ids, 1 << 16))
        place.remove(wolf)
        self.assertNotEqual(next(place.ids), wolf.id, "it has just gone")
        self.assertIn(before, itertools.islice(place.ids, 1 << 16))
        self.hero.told.clear()
        self.assertEqual(self.bring_wolf().id, wolf.id)
        told = [message for message in self.hero.told if wolf.id in message[1:3]]
        self.assertEqual(told[:3], [("AgentStateFlags", wolf.id, 0), ("AgentEvent", AgentEventKind.FULL_HEALTH, wolf.id, 0),
                                    ("Morale", wolf.id, 100)])
        self.assertIn("AgentSpawn", [name for name, *_ in told[3:]])

    async def test_players_are_told_apart_however_many_came_before(self):
        numbers = set(itertools.islice(self.place.numbers, 1 << 17))
        self.assertEqual((min(numbers), max(numbers)), (3, 65535), "the first two are taken")

    async def test_who_is_alike_is_described_once(self):
        """Else whoever comes to a map hears of all heroes who have ever been there."""
        self.hero.add(1)
        described = len(self.place.definitions)
        self.hero.choose_heroes(1)
        self.friend.add(1)
        self.assertEqual(len(self.place.definitions), described)
        self.assertEqual(self.place.describe_kind(self.friend.heroes[0].agent), self.place.describe_kind(self.hero.heroes[0].agent))

    async def test_parties_are_told_apart_however_many_came_before(self):
        """Also from those who are on their way to another map."""
        world, hero = self.realm.world, self.hero
        away = next(world.party_numbers)
        world.tickets[b""] = Ticket(Account(), Character("Away"), self.place.map, away)
        numbers = set(itertools.islice(world.party_numbers, 1 << 17))
        self.assertEqual(numbers & {away, hero.party.id, self.friend.party.id}, set())
        third = Client(self.realm, self.place, "Third")
        hero.invite(third)
        (party,), = third.take("PartyInvitationReceived")
        await third.accept_invitation(party & 0xFFFF)       # as clients know it
        self.assertIs(third.party, hero.party)

    async def test_heroes_who_guard_somebody_help_them_and_each_other(self):
        hero, wolf = self.hero, self.bring_wolf()
        for number in 1, 6:
            hero.add(number)
        edric, ysolde = hero.heroes
        life = SimpleNamespace(agent=wolf, victim=None)
        self.place.lives.append(life)
        for attacked, fought, helps in ((None, wolf, False), (self.friend.agent, None, False), (self.friend.agent, wolf, True),
                                        (edric.agent, None, True), (hero.agent, None, True)):
            life.victim, hero.life.victim = attacked, fought
            self.assertIs(ysolde.choose(), wolf if helps else None)

    async def test_who_avoids_fights_uses_one_skill_and_no_more(self):
        hero, wolf = self.hero, self.bring_wolf()
        hero.add(1)
        edric, = hero.heroes
        for mode, goes_on in (AVOIDS, None), (GUARDS, wolf):
            edric.mode = mode
            edric.go_on_after_blow(wolf)
            self.assertIs(edric.victim, goes_on)

    async def test_companions_leave_a_fight_that_one_flees_from(self):
        mira, wolf = Companion(self.realm, self.place, (50.0, 0.0), name="Mira"), self.bring_wolf()
        self.hero.party.absorb(mira.party)
        for x, foe in (0.0, wolf), (2000.0, None):
            self.hero.agent.motion.place, self.hero.life.victim = (x, 0.0), wolf
            mira.life.live()
            self.assertIs(mira.life.victim, foe)
        mira.life.until = 0
        mira.life.live()
        self.assertTrue(mira.agent.is_walking)

    async def test_the_seal_is_not_used_up_on_pets(self):
        hero, friend = self.hero, self.friend
        hero.party.absorb(friend.party)
        hero.call_pet()
        pet, (seal,) = hero.pets[0].agent, [skill for skill in map(find_skill, SKILLS) if skill.does("revive")][:1]
        friend.agent.motion.place = 900.0, 0.0
        pet.health = 0
        find = lambda chosen: Use(hero.life, seal, 0, chosen).target
        self.assertEqual((find(None), find(pet)), (None, pet))
        friend.agent.health = 0
        self.assertEqual((find(None), find(self.bring_wolf())), (friend.agent, friend.agent))

    async def test_heroes_use_what_somebody_near_them_needs(self):
        hero, friend, place = self.hero, self.friend, self.place
        hero.party.absorb(friend.party)
        hero.add(6)
        ysolde, = hero.heroes
        agent, HEALS, HEALS_ALL, HASTENS, HASTENS_FRIEND, STRENGTHENS = ysolde.agent, 3, 456, 167, 463, 161
        friend.agent.motion.place = 5000.0, 0.0
        for skill, health, friends, fights, target in (
                (HEALS, 0.5, 0.2, False, hero.agent), (HEALS, 1.0, 0.2, False, None), (HEALS_ALL, 0.5, 1.0, False, agent), (HEALS_ALL, 1.0, 1.0, False, None),
                (HASTENS, 1.0, 1.0, False, agent), (HASTENS, 1.0, 1.0, True, None), (HASTENS_FRIEND, 1.0, 1.0, True, None)):
            with self.subTest(skill, health=health, friends=friends, fights=fights):
                hero.agent.health, friend.agent.health, agent.skills, agent.energy = health, friends, [skill] + [0] * 7, 1.0
                ysolde.victim, ysolde.is_fighting, agent.use, agent.resting = self.bring_wolf(), fights, None, {}
                with unittest.mock.patch.object(ysolde, "use") as use:
                    ysolde.choose_skill()
                self.assertEqual([call.args[0] for call in use.mock_calls], [skill] if target else [])
                if target:
                    self.assertIs(Use(ysolde, find_skill(skill), 0, use.mock_calls[0].args[2]).target, target)

    async def test_heroes_stay_at_their_flag(self):
        """Unless a foe comes there, or the player chooses one for them. Nor do they leave it to heal somebody."""
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde, = hero.heroes
        ysolde.agent.skills = [3] + [0] * 7        # heals a friend
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        await hero.place_flag(ysolde.agent.id, (3000.0, 0.0, 0))
        ysolde.agent.motion.stop(place.clock)
        ysolde.agent.motion.place = (3000.0, 0.0)
        for x, stays in (0.0, True), (2500.0, False):
            hero.agent.motion.place = wolf.motion.place = (x, 0.0)
            hero.life.victim, hero.agent.health = wolf, 0.1
            place.lives.append(SimpleNamespace(agent=wolf, victim=hero.agent))
            for mode in GUARDS, FIGHTS:
                with self.subTest(x=x, mode=mode):
                    ysolde.mode = mode
                    self.assertIs(ysolde.choose(), None if stays else wolf)
            ysolde.choose_skill()
            self.assertEqual(bool(ysolde.agent.use), not stays)
        hero.agent.motion.place = wolf.motion.place = (0.0, 0.0)
        await hero.set_target(ysolde.agent.id, wolf.id)
        self.assertIs(ysolde.choose(), wolf)

    async def test_each_hero_has_a_flag_and_all_have_one(self):
        hero, A, B, NOWHERE = self.hero, (900.0, 0.0), (0.0, 900.0), (math.inf, math.inf)
        for number in 1, 6:
            hero.add(number)
        first, second = hero.heroes
        flags = lambda: [ally.flag and ally.flag[:2] for ally in hero.heroes]
        await hero.place_flag(first.agent.id, (*A, 0))
        await hero.place_flag_for_all((*B, 0))
        self.assertEqual(flags(), [A, B])
        await hero.place_flag(first.agent.id, (*NOWHERE, 0))
        self.assertEqual(flags(), [B, B])
        await hero.place_flag(second.agent.id, (*A, 0))
        await hero.place_flag_for_all((*NOWHERE, 0))
        self.assertEqual(flags(), [None, A])

    async def test_henchmen_heed_the_flag_for_all_and_pets_stay_with_the_player(self):
        hero = self.hero
        hero.ticket.character.henchmen, self.place.map.kind = [("Wen", 420050, 6, 10)], 1
        hero.bring_company()
        hero.call_pet()
        for place in (900.0, 0.0, 0), (math.inf, math.inf, 0):
            await hero.place_flag_for_all(place)
            self.assertEqual([ally.flag for ally in hero.hired + hero.pets], [place if math.isfinite(place[0]) else None, None])

    async def test_one_order_to_attack_does_not_make_a_pet_wild(self):
        hero, place = self.hero, self.place
        hero.call_pet()
        pet, = hero.pets
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100, 1), (90.0, 0.0), "Wolf", FOE, most_health=100))
        await hero.set_target(pet.agent.id, wolf.id)
        await hero.set_mode(pet.agent.id, FIGHTS)
        self.assertEqual((pet.choose(), pet.mode, hero.take("CommanderMode")), (wolf, GUARDS, [(pet.agent.id, GUARDS)]))
        wolf.health = 0
        self.assertIsNone(pet.choose())
        await hero.set_mode(pet.agent.id, FIGHTS)
        self.assertEqual(pet.mode, FIGHTS)

    async def test_heroes_who_lie_on_the_ground_go_to_their_flag_later(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde, = hero.heroes
        agent, lance = ysolde.agent, ysolde.agent.skills[0]
        for how in dict(health=0.0, lies_until=0), dict(health=1.0, lies_until=place.clock + 1000):
            with self.subTest(**how):
                vars(agent).update(how)
                await hero.place_flag(agent.id, (900.0, 0.0, 0))
                self.assertFalse(agent.is_walking)
                if agent.is_dead:
                    with self.assertRaises(Refused):
                        await hero.use_hero_skill(agent.id, lance, 0, 0)
        agent.lies_until = 0
        ysolde.wander()
        self.assertEqual(agent.end, (900.0, 0.0))

    async def test_heroes_end_their_spell_before_they_go_to_a_flag(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde = hero.heroes[0]
        use = ysolde.agent.use = Use(ysolde, find_skill(self.find_lance()), 0, self.bring_wolf())
        use.lands = place.clock + 5000
        await hero.place_flag(ysolde.agent.id, (900.0, 0.0, 0))
        ysolde.live()
        self.assertFalse(ysolde.agent.is_walking)
        use.lands = 1
        use.live()
        ysolde.wander()
        self.assertEqual(ysolde.agent.end, (900.0, 0.0))

    async def test_the_sign_of_what_a_hero_uses_stays(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde = hero.heroes[0].agent
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (80.0, 0.0), "Wolf", FOE, most_health=100))
        used, rests = [skill for skill in ysolde.skills if find_skill(skill).seconds and find_skill(skill).rests][:2]
        ysolde.resting[rests, 0] = math.inf
        for skill in used, used, rests:
            await carry_out(hero, hero.use_hero_skill(ysolde.id, skill, 0, foe.id))
            signs = [message for message in hero.told if message[0].startswith("SkillActive")]
            self.assertEqual(signs[-1], ("SkillActiveSet", ysolde.id, used, 0))

    async def test_what_a_hero_shall_not_use_after_all_breaks_off_nothing_else(self):
        hero, place = self.hero, self.place
        hero.add(6)
        ysolde = hero.heroes[0].agent
        foe = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (80.0, 0.0), "Wolf", FOE, most_health=100))
        first, second = [skill for skill in ysolde.skills if find_skill(skill).seconds and find_skill(skill).rests][:2]
        for skill in first, second:
            await hero.use_hero_skill(ysolde.id, skill, 0, foe.id)
        self.assertEqual((ysolde.use.has_begun, ysolde.use.next.skill.id), (True, second))
        for skill, expected in (second, first), (second, first), (first, None):
            await hero.forget_hero_skill(ysolde.id, skill, 0)
            self.assertEqual((ysolde.use and ysolde.use.skill.id, ysolde.use and ysolde.use.next), (expected, None))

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

    async def test_heroes_keep_their_own_armour(self):
        """What they were given in former times comes back."""
        hero, coat = self.hero, Item(armour(4011))
        hero.inventory.receive(coat)
        hero.add(1)
        with self.assertRaises(Refused):
            await hero.equip_hero(hero.heroes[0].agent.id, coat.id)
        hero.ticket.character.chapter = 0
        made = next(row for row, kind in ITEMS.items() if kind.body_slot == coat.kind.body_slot)
        with self.assertRaises(Refused):
            await hero.make_for_matches(hero.heroes[0].agent.id, made, [], 0, coat.kind.body_slot, 0)
        self.assertEqual(hero.inventory.items, [coat])
        gear = hero.heroes[0].agent.inventory
        gear.receive(hero.inventory.give(coat), (gear.equipment, coat.kind.body_slot))
        hero.dismiss(hero.heroes[0])
        hero.add(1)
        self.assertEqual((hero.inventory.items, gear.equipment.slots[coat.kind.body_slot]), ([coat], None))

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
        hero.merchant = SimpleNamespace(goods=[Item(KINDS["club"])], trade="crafter")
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

    async def test_heroes_stand_in_nobody_where_walls_leave_little_room(self):
        """As between a stall and a house."""
        hero, place = self.hero, self.place
        place.leave(self.friend)
        place.paths = SimpleNamespace(step=lambda start, way: None, holds=lambda spot: spot[0] > 80)
        for number in 1, 6:
            hero.add(number)
        people = [hero.agent, *(ally.agent for ally in hero.heroes)]
        for one, other in itertools.combinations(people, 2):
            self.assertGreater(distance(one.at, other.at), 20)

    async def test_heroes_keep_what_they_are_given(self):
        hero, YSOLDE, STAFF, HERO_CONTAINER = self.hero, 6, 0, 1006
        blade, rod = hero.own("blade"), hero.own("rod")
        hero.add(YSOLDE)
        ysolde = hero.heroes[0].agent
        staff = ysolde.inventory.equipment.slots[STAFF]
        self.assertEqual(hero.take("ItemPlace")[-1], (ysolde.id, staff.id, HERO_CONTAINER, STAFF))
        await hero.equip_hero(ysolde.id, blade.id)
        self.assertEqual((hero.take("ItemPlace")[-1], ysolde.weapon), ((ysolde.id, blade.id, HERO_CONTAINER, STAFF), blade))
        self.assertEqual(self.friend.take("EquipmentSetAll")[-1][:2], (ysolde.id, blade.id))
        self.assertEqual(hero.inventory.items, [staff, rod])
        await hero.unequip_hero(ysolde.id, STAFF, rod.container.id, rod.slot)      # onto another weapon
        self.assertEqual((ysolde.weapon, hero.inventory.items), (rod, [staff, blade]))
        await hero.unequip_hero(ysolde.id, STAFF, 0, 255)
        self.assertEqual((ysolde.weapon, len(hero.inventory.items)), (None, 3))
        with self.assertRaises(Refused):
            await hero.unequip_hero(ysolde.id, STAFF, 0, 255)
        await hero.equip_hero(ysolde.id, rod.id)

        other = self.friend
        other.add(YSOLDE)
        self.assertEqual(other.heroes[0].agent.weapon.kind.name, "quarterstaff", "each player has an own one")
        for change, bar in ((lambda: hero.put_skill(ysolde.id, 4, 900, 0), [902, 901, 903, 3, 900]),
                            (lambda: hero.put_skill(ysolde.id, 4, 903, 0), [902, 901, 903, 3, 900]),       # is there already
                            (lambda: hero.put_skill(ysolde.id, 4, 150, 0), [902, 901, 903, 3, 900]),       # of another profession
                            (lambda: hero.swap_skills(ysolde.id, 902, 0, 901, 0), [901, 902, 903, 3, 900]),
                            (lambda: hero.move_skill(ysolde.id, 901, 0, 5), [0, 902, 903, 3, 900, 901]),
                            (lambda: hero.put_skills(ysolde.id, [3, 904]), [3, 904])):
            await carry_out(hero, change())
            self.assertEqual(ysolde.skills, [*bar, *[0] * 8][:8])
        self.assertEqual([*hero.take("SkillBarLoad")[-1][1]], ysolde.skills)
        AVOIDS = 2
        await hero.set_mode(ysolde.id, AVOIDS)
        hero.dismiss(hero.heroes[0])
        hero.add(YSOLDE)
        self.assertEqual(hero.heroes[0].mode, AVOIDS)
        again = hero.heroes[0].agent
        self.assertEqual((again.weapon, again.skills[:3]), (rod, [3, 904, 0]))

    async def test_heroes_exchange_their_weapons_for_the_client_too(self):
        hero, slots = self.hero, {}
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # some join after one
        for number in 6, 3:
            hero.add(number)
        agents = [ally.agent for ally in hero.heroes]
        weapons = [agent.weapon for agent in agents]
        await hero.equip_hero(agents[1].id, weapons[0].id)
        for message, *fields in hero.told:
            if message == "ItemTake":
                del slots[fields[1]]
            elif message == "ItemPlace":
                self.assertNotIn(fields[2:], slots.values(), "something else lies there")
                slots[fields[1]] = fields[2:]
        self.assertEqual([agent.weapon for agent in agents], weapons[::-1])
        self.assertEqual([slots[agent.weapon.id] for agent in agents], [[1006, 0], [1003, 0]])

    async def test_skills_of_other_professions_wait_until_one_has_them(self):
        hero, character, BARD, SONG = self.hero, self.hero.ticket.character, 4, 601
        character.profession, character.secondary_profession = 1, 3
        hero.learn_and_place(SONG)
        self.assertEqual((SONG in character.skills, character.bar[0]), (True, (0, 0)))
        for has_it in False, True:
            hero.take("ChatPiece")
            await hero.put_skill(hero.agent.id, 0, SONG, 0)
            self.assertEqual((character.bar[0] == (SONG, 0), bool(hero.take("ChatPiece"))), (has_it, not has_it))
            await hero.choose_profession(hero.agent.id, BARD)

    async def test_skills_of_rival_titles_do_not_come_into_one_bar(self):
        hero, NEEDLE, GRIST, THREAD = self.hero, 6, 7, 5
        for skill in NEEDLE, GRIST, THREAD:
            hero.learn_and_place(skill)
        self.assertEqual([skill for skill, _ in hero.ticket.character.bar[:3]], [NEEDLE, THREAD, 0])
        self.assertEqual(read("".join(piece for piece, in hero.take("ChatPiece"))),
                         "Millers' Grist and Weavers' Needle can not be on the skill bar together.")

    async def test_a_typed_build_has_each_skill_once(self):
        """And nothing else that can't be dragged onto one bar."""
        hero, HEALS, NEEDLE, GRIST = self.hero, 1, 6, 7
        hero.add(1)
        ally, hero.ticket.character.skills = hero.heroes[0].agent, (HEALS, NEEDLE, GRIST)
        hero.ticket.account.skills = {NEEDLE, GRIST}
        for agent, read_bar in ((hero.agent.id, lambda: [skill for skill, _ in hero.ticket.character.bar]), (ally.id, lambda: ally.skills)):
            hero.take("SkillBarLoad")
            await hero.put_skills(agent, [HEALS, HEALS, NEEDLE, GRIST, *[HEALS] * 4])
            self.assertEqual(read_bar(), [HEALS, 0, NEEDLE, *[0] * 5])
            self.assertEqual([*hero.take("SkillBarLoad")[-1][1]], read_bar(), "the client has shown all of it")
            await hero.put_skill(agent, 1, HEALS, 1)
            self.assertEqual(read_bar(), [HEALS, 0, NEEDLE, *[0] * 5])

    async def test_a_bar_with_skills_of_other_professions_can_be_changed(self):
        hero, character, SONG = self.hero, self.hero.ticket.character, 601
        character.profession, character.skills, character.bar = 1, (3, 4, SONG), [(SONG, 0), (3, 0), *[(0, 0)] * 6]
        hero.show_skills()
        await hero.put_skill(hero.agent.id, 2, 4, 0)
        self.assertEqual(character.bar[:4], [(0, 0), (3, 0), (4, 0), (0, 0)])

    async def test_who_falls_on_the_way_to_somebody_stays_there(self):
        hero, smith = self.hero, self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (900.0, 0.0), "Smith", most_health=100))
        smith.keeps_storage = True
        way = asyncio.create_task(hero.go_and_speak(smith))
        await asyncio.sleep(0)
        self.assertTrue(hero.agent.is_walking)
        self.place.hurt(smith, hero.agent, math.inf)
        with self.assertRaises(Refused):
            await asyncio.wait_for(way, 5)
        self.assertFalse(hero.agent.is_walking)

    async def test_commands_that_make_no_sense_do_no_harm(self):
        """Nor what such a command has left in a character that is kept."""
        hero = self.hero
        hero.commands = GameConnection.commands
        for line in "pet Wolf", "book 99", "effect 99999", "item 4 4 4", "gold x":
            self.assertIn(": ", GameConnection.obey(hero, line))
        hero.ticket.character.pet = "Wolf"
        hero.inventory.receive(Item(Kind("half of book 99", 420595, ItemType.BOOK, book=99)))
        hero.inventory.enter(hero)
        hero.bring_company()
        self.assertEqual((hero.pets, hero.ticket.character.pet), ([], "Wolf"))

    async def test_who_can_be_hired_says_so(self):
        for kind, has_business in (0, True), (1, False):
            self.place.map = Map(1, 410000, kind=kind, walker=[{"name": "Hob", "model": 420030, "points": [(0.0, 0.0)]}])
            populate(self.place)
            *_, hob = (agent for agent in self.place.agents.values() if agent.name == "Hob")
            self.assertEqual(self.hero.has_business_with(hob), has_business)
        self.place.map.kind = 0
        self.hero.speak_to(hob)
        self.assertIn("I come along", read("".join(piece for piece, in self.hero.take("DialogPiece"))))
        self.hero.party.add_henchman(hob)
        self.hero.speak_to(hob)
        self.assertIn("I am with you", read("".join(piece for piece, in self.hero.take("DialogPiece"))))

    async def test_what_a_hero_may_not_use_by_itself_moves_with_the_skill(self):
        hero = self.hero
        hero.add(1)
        edric, = hero.heroes
        agent, (first, second, third, *_) = edric.agent.id, edric.agent.skills
        await hero.toggle_slot(agent, 0)
        for change, expected in ((lambda: hero.swap_skills(agent, first, 0, third, 0), 0b100), (lambda: hero.move_skill(agent, first, 0, 7), 0x80),
                                 (lambda: hero.put_skill(agent, 7, 1, 0), 0), (lambda: hero.toggle_slot(agent, 1), 0b10),
                                 (lambda: hero.put_skills(agent, [first, second]), 0)):
            await change()
            self.assertEqual(hero.find_unused(edric), expected)

    async def test_builds_of_others_are_loaded_as_far_as_one_has_learnt_them(self):
        hero, character, POWDER, UNKNOWN = self.hero, self.hero.ticket.character, 452, 1
        character.profession, character.level, character.skills = 3, 5, (3, POWDER)
        await hero.put_skills(hero.agent.id, [UNKNOWN, POWDER, 3])
        self.assertEqual([skill for skill, _ in character.bar], [0, POWDER, 3, 0, 0, 0, 0, 0])
        self.assertEqual(hero.take("SkillBarLoad")[-1][1][:3], (0, POWDER, 3))
        REMEDIES, TONICS = mastery.POTIONS[:2]
        await hero.set_attributes(hero.agent.id, [REMEDIES, TONICS], [12, 3])
        self.assertEqual((character.ranks, hero.free_points >= 0), ({REMEDIES: 4, TONICS: 3}, True))
        self.assertEqual(len(hero.take("ChatPiece")), 2)

    async def test_no_former_bar_hides_that_of_a_build(self):
        """Clients show a build at once, whose profession comes first, and would hear later of the bar that was there then."""
        hero, ALCHEMIST, POWDER = self.hero, 3, 452
        hero.ticket.character.skills = (3, POWDER)
        hero.add(1)
        hero.take("SkillBarLoad")
        for agent in hero.agent.id, hero.heroes[0].agent.id:
            for skills in [], [POWDER, 3]:
                await hero.put_skills(agent, skills)
                await hero.choose_profession(agent, ALCHEMIST)
            self.assertEqual(hero.take("SkillBarLoad"), [])
        self.assertEqual(([skill for skill, _ in hero.ticket.character.bar[:3]], hero.heroes[0].agent.skills[:3]), ([POWDER, 3, 0],) * 2)

    async def test_a_refused_change_hides_no_later_one(self):
        """Clients may have made that before they hear of the refusal, and then show the bar as it was."""
        hero, HEALS, RETURN, UNKNOWN = self.hero, 1, 2, 900
        hero.ticket.character.skills = HEALS, RETURN
        hero.ticket.account.skills = {HEALS, RETURN}
        hero.add(1)
        ally = hero.heroes[0].agent
        for agent, read_bar in ((hero.agent.id, lambda: [skill for skill, _ in hero.ticket.character.bar]), (ally.id, lambda: ally.skills)):
            await hero.put_skills(agent, [HEALS, RETURN])
            await hero.put_skill(agent, 4, UNKNOWN, 0)
            hero.take("SkillBarLoad")
            await hero.move_skill(agent, HEALS, 0, 5)
            self.assertEqual(read_bar(), [0, RETURN, 0, 0, 0, HEALS, 0, 0])
            self.assertEqual([[*skills] for _, skills, *_ in hero.take("SkillBarLoad")], [read_bar()])

    async def test_every_hero_learns_another_profession_and_its_skills(self):
        hero, ALCHEMIST, BARD, POWDER = self.hero, 3, 4, 452
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # some join after one
        for number in self.realm.world.heroes:
            with self.subTest(number):
                hero.add(number)
                ally = hero.heroes[0].agent
                bar = list(ally.skills)
                await hero.choose_profession(ally.id, BARD if ally.professions[0] == ALCHEMIST else ALCHEMIST)
                await hero.put_skill(ally.id, 7, POWDER, 0)
                if ally.professions[0] != ALCHEMIST:
                    self.assertEqual((ally.skills[7], ally.skills[:4]), (POWDER, bar[:4]))
                    await hero.choose_profession(ally.id, 8)
                    self.assertEqual(ally.skills[7], 0)
                hero.dismiss(hero.heroes[0])
                hero.add(number)
                self.assertNotEqual(hero.heroes[0].agent.professions[1], 0)
                hero.dismiss(hero.heroes[0])
        character = hero.ticket.character
        character.secondary_profession, character.bar = ALCHEMIST, [(POWDER, 0), (150, 0), (3, 0)]
        await hero.choose_profession(hero.agent.id, BARD)
        self.assertEqual(character.bar, [(0, 0), (150, 0), (3, 0)])

    async def test_skills_count_by_the_ranks_that_are_told(self):
        """Which also raise energy, and potions by Distillation."""
        hero, (YSOLDE, TOBIAS), (BURST, BALM), REMEDIES = self.hero, (6, 3), map(find_skill, (902, 452)), 13
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # he joins after one

        def told():
            agent, lists = hero.take("AttributeRanks")[-1]
            return agent, dict(zip(lists, lists[2 * len(lists) // 3:]))

        for number, skill, rank, energy in (YSOLDE, BURST, 5, 40), (TOBIAS, BALM, 6, 30):
            with self.subTest(number):
                hero.add(number)
                ally, (agent, ranks) = hero.heroes[-1].agent, told()
                self.assertEqual((agent, ranks[skill.attribute], ally.rank(skill)), (ally.id, rank, rank))
                self.assertEqual([most for event, whose, most in hero.take("AgentEvent")
                                  if (event, whose) == (AgentEventKind.MOST_ENERGY, ally.id)][-1], energy)

        character = hero.ticket.character
        character.profession, character.level, character.ranks = 3, 20, {mastery.DISTILLATION: 3, REMEDIES: 6}
        for change, expected in (1, 7), (-1, 6):
            hero.change_rank(mastery.DISTILLATION, 1, change)
            ranks = {attribute: (rank, effective) for _, attribute, rank, effective in hero.take("AttributeRank")}
            self.assertEqual((ranks[REMEDIES], hero.agent.rank(BALM)), ((6, expected), expected))
        hero.change_rank(mastery.DISTILLATION, 1, 1)
        hero.show_professions()
        self.assertEqual(told(), (hero.agent.id, {13: 7, 14: 1, 15: 1, 16: 5}))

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

    async def test_tomes_teach_one_skill(self):
        hero, tome = self.hero, self.hero.own("tome")
        await hero.use_item(tome.id)
        self.assertEqual(hero.take("SkillTomeShow"), [(tome.id, 1, 0)])
        for skill in 300, 155, 156:         # one of another profession, and one too many
            await carry_out(hero, hero.learn_from_tome(tome.id, skill))
        self.assertEqual((hero.take("KnownSkillAdd"), hero.inventory.items), ([(155, 1)], []))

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
        for gold, said in (30, []), (30, []), (30, ["The chest is empty. Come back later."]):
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

    async def test_a_fault_in_one_stops_nobody_else_on_the_map(self):
        broken, other = (SimpleNamespace(agent=None, victim=None, live=unittest.mock.Mock()) for _ in range(2))
        broken.live.side_effect = ZeroDivisionError
        self.place.lives += [broken, other]
        with unittest.mock.patch("traceback.print_exc") as told:
            await self.until(lambda: other.live.call_count > 1)
            told.assert_called_once()
            with unittest.mock.patch.object(self.place, "turn_corner", side_effect=ValueError):
                self.hero.agent.corners = [(0.0, 0.0, 0)]
                count = other.live.call_count
                await self.until(lambda: other.live.call_count > count + 1)
            self.assertEqual(told.call_count, 2)

    async def test_second_thoughts_leave_no_deed_behind(self):
        """A double click on what lies there: the first deed is given up before it began."""
        hero, lying = self.hero, self.place.lay((0.0, 0.0), Item(KINDS["pelt"]))
        with warnings.catch_warnings(record=True) as warned:
            warnings.simplefilter("always")
            for _ in range(2):
                await hero.pick_up(lying.id, 0)
            await self.until(hero.deed.done)
            gc.collect()
        self.assertEqual([str(warning.message) for warning in warned], [])

    async def test_who_fights_on_the_way_speaks_to_nobody(self):
        hero, place = self.hero, self.place
        maren, wolf = (place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (0.0, y), name, side, most_health=1000))
                       for name, y, side in (("Maren", 400.0, OWN_SIDE), ("Wolf", -100.0, FOE)))
        lance = self.find_lance()
        hero.ticket.character.bar[0] = lance, 0
        for deed in lambda: hero.attack(wolf.id, 0), lambda: hero.use_skill(lance, 0, wolf.id, 0):
            await hero.speak(maren.id, 0)
            await asyncio.sleep(0.1)
            self.assertTrue(hero.agent.is_walking)
            await deed()
            await self.until(hero.deed.done)
            self.assertEqual(hero.take("DialogText"), [])
            hero.life.give_up()

    async def test_whoever_changes_their_mind_uses_no_skill_on_the_former_foe(self):
        hero, place = self.hero, self.place
        far, near = (place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (0.0, y), "Wolf", FOE, most_health=1000))
                     for y in (3000.0, -400.0))
        lying = place.lay((300.0, 0.0), Item(KINDS["pelt"]))
        lance = self.find_lance()
        hero.ticket.character.bar[0] = lance, 0
        for target, deed in ((far, lambda: hero.attack(near.id, 0)), (far, lambda: hero.pick_up(lying.id, 0)),
                             (near, lambda: hero.pick_up(lying.id, 0))):
            await hero.use_skill(lance, 0, target.id, 0)
            self.assertEqual(hero.agent.use.has_begun, target is near)
            await deed()
            self.assertIsNone(hero.agent.use)

    def find_lance(self):
        """A spell against foes, which needs nothing but energy."""
        return next(skill for skill in self.hero.unlocked if (it := find_skill(skill)).target == SkillTarget.ENEMY
                    and it.type in SPELLS and it.seconds and not it.adrenaline and not it.row.weapons)

    async def until(self, is_so):
        async with asyncio.timeout(60):
            while not is_so():
                await asyncio.sleep(0.01)


def read(text):
    """What a coded string says in English."""
    signs = list(text)

    def take_number():
        value, goes_on = 0, True
        while goes_on:
            sign = ord(signs.pop(0))
            value, goes_on = value * coded.VALUES + (sign & ~coded.MORE) - coded.FIRST_VALUE, sign & coded.MORE
        return value

    def take_text():
        words = TEXTS[take_number()]
        while signs and signs[0] != coded.END:
            kind = ord(signs.pop(0))
            if kind < coded.PLAIN:
                words = words.replace(f"%num{kind - coded.NUMBER + 1}%", str(take_number()))
                continue
            is_plain = kind < coded.CODED
            value = "".join(iter(lambda: signs.pop(0), coded.END)) if is_plain else take_text()
            words = words.replace(f"%str{kind - (coded.PLAIN if is_plain else coded.CODED) + 1}%", value)
        if signs:
            signs.pop(0)
        return coded.without_tags(words)

    return take_text()


class NewCharacter(Told, Creation):
    def __init__(self, realm):
        super().__init__()
        self.realm, self.ticket = realm, Ticket(Account(), Character(""), CREATION)
        self.log = print


class Creations(unittest.IsolatedAsyncioTestCase):
    async def test_new_characters_wear_what_they_have_tried_on(self):
        new = NewCharacter(Realm())
        await new.show_creation()
        await new.try_profession(1, 2)
        await new.try_profession(2, 8)
        COAT_SLOT = 2
        await new.try_color(COAT_SLOT, 5)
        await new.create_character("Test Hero", bytes(8))
        self.assertEqual(new.told[-1], ("CreationRefused", ServerResult.CHARACTER_NAME_IN_USE))
        await new.create_character("Mira", bytes(8))        # whom the realm plays, once somebody comes to her map
        self.assertEqual(new.told[-1], ("CreationRefused", ServerResult.NAME_IS_RESERVED))
        self.assertFalse(new.ticket.account.characters)

        await new.create_character("New Hero's Friend", bytes([7]) + bytes(7))
        character, = new.ticket.account.characters
        self.assertEqual(new.told[-1][:3], ("CharacterCreated", character.block, "New Hero's Friend"))
        SECOND_CHAPTER = 377
        self.assertEqual((character.appearance, character.items[0], character.map), (8 << 20 | 7, (2081, 5), SECOND_CHAPTER))


def parts(value, met):
    """What it consists of, down to numbers and texts. Things that were met before have a number, as they may be in a circle."""
    if isinstance(value, dict):
        return {key: parts(part, met) for key, part in value.items()}
    if isinstance(value, (list, tuple)):
        return [parts(part, met) for part in value]
    if not hasattr(value, "__dict__"):
        return value
    if id(value) in met:
        return met[id(value)]
    met[id(value)] = len(met)
    kept = {name: part for name, part in vars(value).items() if name not in getattr(value, "FRESH", ())}
    return type(value).__name__, parts(kept, met)


class Kept(unittest.TestCase):
    """The next day there is another realm."""

    def setUp(self):
        self.folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.path = self.folder / "players"

    def begin(self, described=PROJECT / "realm/world.toml"):
        world = World(described)
        keeper = Keeper(world, self.path)
        self.addCleanup(keeper.lock.close)
        return world, keeper

    def end(self, keeper):
        keeper.save()
        keeper.lock.close()

    def test_players_find_what_they_had(self):
        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        hero = account.find("Test Hero")
        pelt = Item(KINDS["pelt"], 3)
        hero.inventory.receive(pelt)
        hero.inventory.add_gold(100)
        hero.map, hero.quests, hero.inventory.player = 2, {1: True}, unittest.mock.MagicMock()
        account.characters += [Character("Newcomer", profession=3, items=[(4031, 3)], owns=["quarterstaff"])]
        world.guilds.append(Guild("New Friends", "New", ["Newcomer"]))
        self.end(keeper)

        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        hero, newcomer = account.find("Test Hero"), account.find("Newcomer")
        self.assertEqual((hero.map, hero.quests, hero.inventory.gold, hero.inventory.player), (2, {1: True}, 600, None))
        found = next(item for item in hero.inventory.items if item.kind is KINDS["pelt"])
        self.assertEqual(found.quantity, 3)
        self.assertGreater(found.id, pelt.id)       # clients mix up nothing
        worn = [item.kind.name for item in newcomer.inventory.equipment.items]
        self.assertEqual((worn, newcomer.inventory.equipment.kind), (["quarterstaff", "coat"], ItCliContainerKind.EQUIPMENT))
        self.assertEqual(next(guild for guild in world.guilds if "Newcomer" in guild.members).name, "New Friends")
        self.assertEqual(len({guild.number for guild in world.guilds}), len(world.guilds))

    def test_clients_come_back_to_where_they_were(self):
        """With what the realm before has given them, unless somebody plays the account since."""
        def admit(world, map):
            account = world.find_account("tester@example.test")
            world.admit(Ticket(account, account.find("Test Hero"), world.maps[map]))
            return [*world.tickets][-1]

        for kept, wakes in (19, 19), (12, 1):       # nobody wakes in a match
            world, keeper = self.begin()
            world.find_account("tester@example.test").find("Test Hero").map = kept
            shown = admit(world, kept)
            self.end(keeper)
            world, keeper = self.begin()
            self.assertIsNone(world.take_ticket(shown[:-1] + bytes([shown[-1] ^ 1])))
            ticket = world.take_ticket(shown)
            self.assertEqual((ticket.character.name, ticket.map.id, ticket.character.map), ("Test Hero", wakes, wakes))
            self.assertIsNone(world.take_ticket(shown), "once")
            keeper.lock.close()
            world, keeper = self.begin()
            admit(world, 1)
            self.assertIsNone(world.take_ticket(shown), "beside another client")
            keeper.lock.close()

    def test_each_thing_comes_back_as_it_was(self):
        made = [kind.improve(list(UNLOCKS)[row % len(UNLOCKS):][:row % 4]) for row, kind in ITEMS.items()]
        kinds = [*KINDS.values(), Item.gold(70).kind, *map(armour, range(1, 11)), *made]
        items = [Item(kind, 1 + number % 3, number % 10) for number, kind in enumerate(kinds)]
        items[0].upgrades, items[1].pages = [KINDS["sharp edge"], KINDS["iron pommel"]], 0b101
        world, keeper = self.begin()
        account = Account("keeps@example.test", "secret")
        account.characters = [Character("Owner")]
        inventory = account.characters[0].inventory
        place = inventory.add(ItCliContainerKind.STORAGE, 99, len(items))
        for slot, item in enumerate(items):
            inventory.put(item, place, slot)
        world.accounts.append(account)
        self.end(keeper)

        inventory = self.begin()[0].find_account(account.name).find("Owner").inventory
        for item, found in zip(items, inventory.containers[place.id].items, strict=True):
            with self.subTest(item.kind.name):
                self.assertEqual((found.kind, type(found.kind)), (item.kind, type(item.kind)))
                self.assertEqual(found.description[2:], item.description[2:])       # all but the id
                self.assertEqual((found.quantity, found.color, found.slot), (item.quantity, item.color, item.slot))

    def test_all_that_players_have_done_comes_back(self):
        """Whatever a character, an account or a guild keeps is changed here, and compared one by one."""
        hero, friend, account = Character("Hero"), Character("Friend"), Account("tests@example.test", "secret")
        guild, ally = Guild("Ropes", "Rope"), Guild("Knots", "Knot", ["Friend"])
        inventory, gear, left, worn = Inventory(), Inventory(), Inventory(), Item(KINDS["blade"])
        gear.wear_or_carry(Item(KINDS["quarterstaff"]))
        changed = [
            (hero, dict(
                name="Heroine", map=2, profession=3, secondary_profession=4, level=7, chapter=2, appearance=99, items=((4031, 3),),
                owns=("blade",), gold=5, skills=(1, 2), status=107, block=bytes(range(16)), summary=b"summary",
                bar=[(2, 0), (1, 1)], ranks={3: 4}, experience=5000, skill_points=6, earned_points=9, quests={1: True, 2: False},
                books={3}, followed=2, title=3, seen={1: {4, 5}}, company=[28, 2], pet="wolf", left_at=7, town=3, on_mission=True, deeds={4: 9}, wins=2, streak=1, unused={2: 0b101}, visibility=0x0F, preferences=b"preferences",
                henchmen=(("Wen", 420050, 6, 10),), hero_gear={4: gear}, hero_bars={4: [1, 2, 0, 0, 0, 0, 0, 0]}, hero_professions={4: 5},
                modes={(4, False): 2}, inventory=inventory)),
            (account, dict(
                name="renamed@example.test", region=2, agreed=17, confirmed=False, card=True, banned=5, reason=3, slots=8, renames=1, renamed=1,
                offers=2, credential=b"credential", characters=[hero, friend], played="Friend", block=bytes(range(1, 17)),
                settings=b"settings", personal_data=("Name",) * 7, friends={"Friend": 1, "Foe": 2}, mercenaries={28: "Friend"},
                style_changes={STYLE_CHANGES: 4, FULL_CHANGES: 1}, skills={7}, improvements={60},
                described={"name": "renamed@example.test"}, left=left)),
            (guild, dict(
                guid=bytes(range(2, 18)), name="Cords", tag="Cord", emblem=(7, 6, 5, 4, 3, 2, 1),
                members={"Heroine": 5, "Foe": 2}, message="Welcome", author="Heroine", invited={"Friend": "Heroine"},
                news=["Founded"], holds=(1,), hall=5, allies=[guild, ally], asked=[ally], victories={1000: 3})),
        ]
        inventory.wear_or_carry(worn)
        inventory.wear_or_carry(Item(KINDS["pouch"]))
        inventory.wear_bag(next(item for item in inventory.items if item.kind.slots), None)
        inventory.put(Item(KINDS["pelt"], 3), next(each for each in inventory.containers.values() if each.kind == ItCliContainerKind.STORAGE), 4)
        left.stored = 40
        inventory.gold, inventory.stored, inventory.sets[2], inventory.active = 70, 30, [worn, None], 1
        world, keeper = self.begin()
        for owner, values in changed:
            self.assertEqual(values.keys(), vars(owner).keys() - set(owner.FRESH), "what it keeps has a value here")
            for name, value in values.items():
                self.assertNotEqual(getattr(owner, name), value, name)
                setattr(owner, name, value)
        world.accounts.append(account)
        world.guilds += [guild, ally]
        self.end(keeper)

        world = self.begin()[0]
        found = world.find_account(account.name)
        for before, now in (account, found), (hero, found.characters[0]), (inventory, found.characters[0].inventory), (
                guild, world.guilds[-2]):
            for name in vars(before).keys() - set(before.FRESH):
                with self.subTest(f"{type(before).__name__}: {name}"):
                    self.assertEqual(parts(getattr(now, name), {}), parts(getattr(before, name), {}))

    def test_storages_that_were_filled_apart_become_one(self):
        mine, other = Inventory(), Inventory()
        for inventory, count in (mine, 200), (other, 100):
            materials, pane = inventory.storage[:2]
            iron = Item(KINDS["iron"], count)
            inventory.put(iron, materials, iron.kind.material)
            inventory.put(Item(KINDS["blade"]), pane, 3)
        mine.take_storage(other)
        self.assertEqual(sorted((item.kind.name, item.quantity) for item in mine.items), [("blade", 1), ("blade", 1), ("iron", 250)])
        self.assertEqual([item.quantity for item in other.items], [50], "what has no room stays")

    def test_the_file_of_the_world_counts_where_it_was_changed(self):
        """But for characters that somebody has played, and for guilds that players have founded."""
        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        account.find("Test Hero").inventory.stored = 40
        second = account.find("Second Hero")
        second.level, second.seen = 21, {1: {(4, 5)}}
        account.characters += [Character("Newcomer")]
        account.friends, account.skills, account.settings = {"Old Friend": FriendKind.FRIEND}, {7}, b"settings"
        world.guilds.append(Guild("New Friends", "New", ["Test Hero"]))
        world.guilds[0].allies.append(world.guilds[-1])
        world.guilds[-1].allies = world.guilds[0].allies
        self.end(keeper)
        changed, described = self.folder / "world.toml", (PROJECT / "realm/world.toml").read_text()
        for former, new in ("gold = 500", "gold = 70"), ("level = 20", "level = 2"), ("region = 2 ", "region = 3 "), ("The First Light", "Dawn"):
            self.assertIn(former, described)
            described = described.replace(former, new)
        changed.write_text(described)
        (self.folder / "news.txt").touch()

        world = self.begin(changed)[0]
        account = world.find_account("tester@example.test")
        self.assertEqual((account.region, account.find("Test Hero").inventory.gold, account.find("Second Hero").level), (3, 70, 21))
        self.assertEqual((account.friends, account.skills, account.settings), ({"Old Friend": FriendKind.FRIEND}, {7}, b"settings"))
        self.assertEqual(sorted(character.name for character in account.characters), ["Newcomer", "Second Hero", "Test Hero"])
        self.assertEqual(account.left.stored, 40, "the storage was with who played last")
        self.assertEqual((world.guilds[0].name, world.guilds[0].members), ("Dawn", {"Mira": GuildRank.LEADER}))
        self.assertEqual((world.find_guild("Test Hero").name, world.find_guild("Test Hero").allies), ("New Friends", world.guilds[-1:]))

    def test_mercenaries_keep_what_they_have(self):
        """Also who was never played himself."""
        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        second, account.mercenaries = account.find("Second Hero"), {28: "Second Hero"}
        second.inventory.wear_or_carry(Item(KINDS["blade"]))
        self.end(keeper)
        changed, described = self.folder / "world.toml", (PROJECT / "realm/world.toml").read_text()
        changed.write_text(described.replace("level = 20", "level = 2"))
        (self.folder / "news.txt").touch()
        account = self.begin(changed)[0].find_account("tester@example.test")
        self.assertEqual(account.mercenaries, {28: "Second Hero"})
        self.assertIn("blade", [item.kind.name for item in account.find("Second Hero").inventory.items])

    def test_guilds_keep_what_players_have_made_of_them(self):
        """Also when the file says something else of them now, unless that is what they have changed."""
        described = (PROJECT / "realm/world.toml").read_text()
        changed = self.folder / "world.toml"
        (self.folder / "news.txt").touch()
        for own, expected in (None, "Come along"), ("We meet at eight", "We meet at eight"):
            with self.subTest(own=own):
                self.path.unlink(missing_ok=True)
                world, keeper = self.begin()
                guild = world.guilds[0]
                changed.write_text(described.replace(guild.message, "Come along"))
                guild.members["Newcomer"], guild.message = GuildRank.LOWEST, own or guild.message
                self.end(keeper)
                world, keeper = self.begin(changed)
                guild = world.find_guild("Newcomer")
                self.assertEqual((guild.message, [*guild.members], len(world.guilds)), (expected, ["Test Hero", "Mira", "Newcomer"], 2))
                self.end(keeper)

    def test_guilds_are_kept_of_which_an_older_file_said_more(self):
        world, keeper = self.begin()
        world.described_guilds = [{**values, "news": ["Mira has joined"]} for values in world.described_guilds]
        world.guilds[0].members["Newcomer"] = GuildRank.LOWEST
        self.end(keeper)
        self.assertTrue(self.begin()[0].find_guild("Newcomer"))

    def test_what_the_file_says_of_one_changes_no_other(self):
        """Nor brings back whom the player has renamed."""
        described = (PROJECT / "realm/world.toml").read_text() + '\n[[guild]]\nname = "The Fourth Light"\ntag = "Four"\nmembers = []\n'
        changed = self.folder / "world.toml"
        changed.write_text(described)
        (self.folder / "news.txt").touch()
        world, keeper = self.begin(changed)
        account, guild = world.find_account("tester@example.test"), world.find_guild("Mira")
        guild.members["Second Hero"] = GuildRank.OFFICER
        world.rename(account, account.find("Test Hero"), "Renamed")
        self.end(keeper)
        changed.write_text(described.replace('"Four"', '"Five"').replace("gold = 500", "gold = 70"))
        world = self.begin(changed)[0]
        self.assertEqual(world.find_guild("Mira").members, guild.members)
        self.assertEqual([found.tag for found in world.guilds if found.name == "The Fourth Light"], ["Five"])
        self.assertEqual(sorted(character.name for character in world.find_account("tester@example.test").characters), ["Renamed", "Second Hero"])

    def test_what_cannot_be_read_is_put_aside(self):
        self.path.write_bytes(b"damaged")
        world, keeper = self.begin()
        self.assertTrue(world.find_account("tester@example.test").find("Test Hero"))
        self.end(keeper)
        stray = pickle.dumps(([Account("stray@example.test")], [], [{"tag": "nameless"}]))
        self.path.write_bytes(stray)
        world = self.begin()[0]
        self.assertTrue(world.find_account("tester@example.test").find("Test Hero"))
        self.assertFalse(world.find_account("stray@example.test"))
        self.assertEqual([self.path.with_name(f"players.unreadable-{number}").read_bytes() for number in (1, 2)], [b"damaged", stray])

    def test_who_plays_until_the_realm_ends_was_there_then(self):
        world, keeper = self.begin()
        hero = world.find_account("tester@example.test").find("Test Hero")
        account = world.find_account("tester@example.test")
        account.find("Second Hero").left_at = 5
        world.clients += [SimpleNamespace(character=hero, status=FriendStatus.ONLINE),
                          SimpleNamespace(character=account.find("Second Hero"), status=FriendStatus.OFFLINE)]
        self.end(keeper)
        world = self.begin()[0]
        for passed, away in (60, 60), (-60, 0):        # the clock was set back
            with unittest.mock.patch.object(time, "time", lambda now=time.time() + passed: now):
                self.assertAlmostEqual(world.count_away("Test Hero"), away, delta=2)
        self.assertEqual(world.find_character("Second Hero").left_at, 5, "whoever hides stays hidden")

    def test_things_of_a_newer_realm_are_recalled(self):
        """As far as this one knows them."""
        for kind in KINDS["blade"], MatchKind("blade", 1, ItemType.BLADE, row=2):
            recall, (values,) = kind.__reduce__()
            self.assertEqual(type(recall({**values, "glows": True})), type(kind))

    def test_a_disk_that_takes_nothing_ends_no_game(self):
        keeper = self.begin()[1]
        keeper.save()
        before = self.path.read_bytes()
        in_the_way = self.path.with_suffix(".new")
        in_the_way.mkdir()
        keeper.save()
        self.assertEqual(self.path.read_bytes(), before)
        in_the_way.rmdir()
        self.path.unlink()
        keeper.save()
        self.assertTrue(self.path.exists())

    def test_only_one_realm_keeps_them(self):
        keeper, other = self.begin()[1], self.begin()[1]
        other.save()
        self.assertFalse(self.path.exists())
        keeper.save()
        self.assertTrue(self.path.exists())


class Weeks(unittest.TestCase):
    def test_events_take_turns(self):
        """As the client tells: at this time the weeks of the collectors and of the tournaments."""
        TUESDAY, WEEK = 1_798_560_000, 7 * 24 * 3600
        for weeks, event in (0, week.COLLECTORS), (1, week.TRADERS), (9, week.COLLECTORS):
            with unittest.mock.patch.object(time, "time", lambda: TUESDAY + weeks * WEEK):
                events = [each for each in (week.COLLECTORS, week.TRADERS, week.MISSIONS) if week.factor(each) == 2]
                self.assertEqual(events, [event])
                self.assertEqual(Item(KINDS["blade"]).worth, 40 if event == week.TRADERS else 20)


class Requests(unittest.TestCase):
    def test_a_dead_line_is_no_fault(self):
        """Whatever the system calls it; but a file that is missing, say, is one."""
        for reason, is_fault in (TimeoutError(110, "Timed out"), False), (OSError(113, "No route"), False), (FileNotFoundError(2, "No file"), True):
            connection = AuthenticationConnection(None, None, unittest.mock.Mock())
            connection.talk, connection.end, connection.log = unittest.mock.AsyncMock(side_effect=reason), unittest.mock.Mock(), lambda text: None
            with self.subTest(reason), self.assertRaises(OSError) if is_fault else contextlib.nullcontext():
                asyncio.run(connection.serve())
            connection.end.assert_called_once()

    def test_a_fault_of_the_realm_costs_one_request(self):
        client = GameConnection(None, None, None)
        client.answer_other, broken = unittest.mock.Mock(), unittest.mock.AsyncMock(side_effect=AttributeError)
        with unittest.mock.patch("traceback.print_exc") as told:
            asyncio.run(client.answer(broken, "TextLanguageSet", (3,)))
        told.assert_called_once()
        client.answer_other.assert_called_once()

    def test_what_is_no_place_leads_nobody_there(self):
        """An altered client may send it."""
        _, fields = wire.Messages("game").from_client["Walk"]
        for value in math.nan, math.inf:
            stream = iter(wire.pack(fields, [(1.0, 2.0, 0), (value, 5.0), 1]))

            async def take(size):
                return bytes(itertools.islice(stream, size))

            client = GameConnection(None, None, None)
            with self.assertRaises((wire.BadMessage, Refused)):
                asyncio.run(client.walk_from(*asyncio.run(wire.read(fields, take))))

    def test_only_the_realms_own_machine_commands_it(self):
        for client, server, is_obeyed in (("127.0.0.1", "127.0.0.3", True), ("192.168.7.5", "192.168.7.5", True), ("192.168.7.6", "192.168.7.5", False)):
            connection = GameConnection(None, None, unittest.mock.Mock(**{"get_extra_info.side_effect": {"peername": (client, 1), "sockname": (server, 2)}.get}))
            connection.obey, connection.tell, connection.say, connection.log = (unittest.mock.Mock(return_value="") for _ in range(4))
            connection.ticket = Ticket(Account(), Character("Ada"), CREATION)
            asyncio.run(connection.chat("!realm gold 500", 0))
            self.assertEqual((connection.obey.called, connection.say.called), (is_obeyed, not is_obeyed))

    def test_whoever_makes_a_character_changes_the_language(self):
        client = GameConnection(Realm(), None, None)
        client.ticket = Ticket(Account(), Character(""), CREATION)
        asyncio.run(client.change_language(3))

    def test_whoever_types_too_little_is_told_what_is_missing(self):
        _, fields = wire.Messages("game").from_server["Hint"]
        self.assertEqual(wire.parse(fields, ["5", "Look", "30", "0", "0"]), (5, "Look", 30, 0, 0))
        with self.assertRaisesRegex(ValueError, "^seconds is missing"):
            wire.parse(fields, ["5", "Look"])

    def test_whatever_clients_send_is_answered_or_needs_no_answer(self):
        lines = re.findall(r"^out +\d+ (\w+)(.*)", (DATA / "messages/game.txt").read_text(), re.MULTILINE)
        explained = {name for name, line in lines if "unanswered: " in line}
        self.assertGreater(len(lines), 100)
        self.assertEqual({name for name, _ in lines} - GameConnection.functions.keys(), explained)


if __name__ == "__main__":
    unittest.main()
