"""Going to other maps together, and coming back after the line was lost."""
import itertools
import time
import unittest.mock

from players import Client, PlayersTest, read     # it finds the realm, too
from authentication import AuthenticationConnection
from connection import Refused, carry_out
from game import GameConnection
from place import OWN_SIDE, Agent, Place
from words import AgentType, FriendKind, FriendStatus, ServerResult, TransferKind
from world import MOST_HURRIES, Account, Character, District, Map, Ticket


SHOWN = bytes(range(12))


class Travels(PlayersTest):
    def log_in(self, ticket):
        """What a client shows that has just done so, and had the ticket before."""
        ticket.account.characters, proof = [ticket.character], bytes(range(16))
        self.realm.world.logins[proof] = unittest.mock.Mock(account=ticket.account)
        return bytes(12) + SHOWN + proof + ticket.character.block + bytes(8)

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
        world, town, international, current = self.realm.world, self.realm.world.maps[2], 254, 253
        self.realm.game_address = "127.0.0.4", 6112
        self.hero.party.absorb(self.friend.party)
        for person in self.hero, self.friend:
            person.ticket.map, person.shown = town, b""
        here = self.hero.ticket.district
        with unittest.mock.patch.multiple(Client, create=True, travel=GameConnection.travel, transfer=GameConnection.transfer):
            for region, language in (current, 255), (here.region, 0):
                with self.assertRaises(Refused):
                    await GameConnection.travel_to(self.hero, town.id, region, 0, language, 0)
                self.assertTrue(self.hero.take("PartyResult"), "the client waits for an answer")
            for _ in range(2):              # a double click is one journey
                await carry_out(self.hero, GameConnection.travel_to(self.hero, town.id, international, 0, 0, 0))
        self.assertEqual([(ticket.map, ticket.district.region) for ticket in world.tickets.values()], [(town, international)] * 2)
        self.assertEqual([order[2] for order in self.friend.take("TransferOrder")], [international])

    async def test_there_are_only_so_many_districts(self):
        """An altered client asks for others."""
        districts = {District(0).choose(region, language) for region in range(256) for language in range(256)}
        self.assertEqual(len(districts), 14)
        self.assertIn(District(2, 3), districts)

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

    async def test_whoever_is_on_the_way_can_be_expelled(self):
        """An altered client would stay so, and nobody could be rid of it; another one would come back."""
        self.hero.party.absorb(self.friend.party)
        ticket = Ticket(self.friend.ticket.account, self.friend.ticket.character, self.realm.world.maps[12], 7, observes=True)
        self.friend.has_left, self.realm.world.tickets = True, {SHOWN: ticket}
        await self.hero.expel_player(self.friend.number)
        self.assertEqual((self.hero.party.players, ticket.party), ([self.hero], 0))

    async def test_nobody_is_led_on_without_end(self):
        """By somebody who leaves each map before the others have loaded it, whatever these do."""
        world, self.realm.game_address, self.realm.place = self.realm.world, ("127.0.0.4", 6112), lambda *where: self.place
        self.friend.ticket = Ticket(Account(), Character("Old Friend"), world.maps[2], 7)
        ticket, told = Ticket(Account(), Character("Hero"), world.maps[1], 7), []
        for journey in range(20):
            world.tickets, ticket.is_used = {SHOWN: ticket}, False
            client = GameConnection(self.realm, None, unittest.mock.Mock())
            client.send, client.log = unittest.mock.Mock(), unittest.mock.Mock()
            self.assertEqual(client.admit(self.log_in(ticket)), 0)
            client.greet()
            told.append(client.send.call_args_list[0].args[0])
            if told[-1] != "TransferOrder":
                break
            [ticket] = world.tickets.values()
            self.friend.ticket.map = world.maps[1 + journey % 2]
        self.assertEqual((told[-1], ticket.party), ("InstanceInfo", 0))
        self.assertGreater(len(told), 4, "some are in a hurry")

    async def test_who_follows_a_party_has_time_to_leave_it(self):
        self.realm.game_address = "127.0.0.4", 6112
        self.hero.party.absorb(self.friend.party)
        self.hero.shown = self.friend.shown = b""
        now = time.monotonic()
        for arrived_at, stays in (now - 60, True), (now, False):
            self.friend.arrived_at, self.friend.ticket.hurries = arrived_at, MOST_HURRIES
            self.hero.has_left = self.friend.has_left = False
            with unittest.mock.patch.multiple(Client, create=True, travel=GameConnection.travel, transfer=GameConnection.transfer):
                self.hero.travel(2)
            parties = {ticket.character.name: ticket.party for ticket in self.realm.world.tickets.values()}
            self.assertEqual(parties["Old Friend"] == parties["Hero"], stays)

    async def test_whoever_comes_later_again_and_again_leads_nobody_away_at_once(self):
        """Those who are alone meanwhile can leave the party, too."""
        self.realm.game_address = "127.0.0.4", 6112
        self.hero.party.absorb(self.friend.party)
        self.hero.keep_party()
        number, now = self.hero.party.number, time.monotonic()
        await self.hero.leave()
        self.friend.arrived_at, self.friend.shown = now - 60, b""
        for arrived_at, is_mission, leads in (now, False, False), (now, True, True), (now - 60, False, True):
            late = Client(self.realm, self.place, "Hero", number, leads=True)
            late.arrived_at, late.shown = arrived_at, b""
            with unittest.mock.patch.multiple(Client, create=True, travel=GameConnection.travel, transfer=GameConnection.transfer):
                if is_mission:          # whose start everybody could stop
                    late.start_mission(late.party, 19)
                else:
                    await carry_out(late, GameConnection.travel_to(late, 2, 253, 0, 255, 0))
            self.assertEqual((len(self.friend.take("TransferOrder")), len(late.take("PartyResult"))), (leads, not leads))
            await late.leave()
            self.friend.has_left = False
        self.assertIn(number, [ticket.party for ticket in self.realm.world.tickets.values()])
        await self.friend.go_alone()
        self.assertEqual((self.friend.ticket.party, self.friend.party.number == number), (0, False))
        with self.assertRaises(Refused):
            await self.friend.go_alone()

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

    def test_whoever_comes_back_stands_where_the_line_was_cut(self):
        maps, spot, now = self.realm.world.maps, (700.0, 800.0, 0), time.monotonic()
        for map, lost_at, expected in (1, now - 60, spot), (2, now - 60, maps[2].start), (1, now - 3600, maps[1].start):
            ticket = Ticket(Account(), self.hero.ticket.character, maps[1], lost_at=lost_at)
            ticket.stood, ticket.map = (ticket.place, spot), maps[map]
            self.assertEqual(ticket.find_start(), expected)
            self.assertEqual(ticket.find_start(), maps[map].start, "only once")

    async def test_guests_of_a_hall_come_back_to_it_with_their_party_only(self):
        world, guest = self.realm.world, Character("Guest")
        guest.map, guest.town, hall = 468, 2, world.maps[468]
        for party, map in (7, hall.id), (0, guest.town):        # who was expelled from it
            ticket = Ticket(Account(), guest, hall, party, is_used=True, lost_at=time.monotonic())
            world.tickets = {SHOWN: ticket}
            client = GameConnection(self.realm, None, unittest.mock.Mock())
            self.assertEqual((client.admit(self.log_in(ticket)), client.ticket.map.id), (0, map))

    async def test_whoever_comes_back_is_led_to_where_the_party_has_gone(self):
        """Also when the client still shows what it had there."""
        world, self.realm.game_address = self.realm.world, ("127.0.0.4", 6112)
        self.friend.ticket = Ticket(Account(), Character("Old Friend"), world.maps[2], 7)
        for how, lost_at in ("was cut off", time.monotonic()), ("loads long", 0):
            with self.subTest(how):
                ticket = Ticket(Account(), Character("Hero"), world.maps[19], 7, on_mission=True, lost_at=lost_at, is_used=lost_at > 0)
                world.tickets, ticket.character.on_mission = {SHOWN: ticket}, True
                client = GameConnection(self.realm, None, unittest.mock.Mock())
                client.send = unittest.mock.Mock()
                self.assertEqual(client.admit(self.log_in(ticket)), 0)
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
        client = GameConnection(self.realm, None, unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)}))
        client.send, client.shown, client.ticket = unittest.mock.Mock(), b"there", Ticket(account, Character("Hero"), world.maps[2], 7)
        client.greet()
        self.friend.ticket.map = world.maps[19]
        await client.enter()
        order, _, _, _, map, *_ = client.send.call_args.args
        self.assertEqual((order, map), ("TransferOrder", 19))
        account.characters = [client.ticket.character]
        self.assertEqual(world.take_former(b"there", account, client.ticket.character.block).map.id, 19, "also when it is killed on the way")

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
        self.assertEqual(world.find_presence(["Hero"]), {"Hero": (0, True)})
        former.send.assert_called_with("ServerError", ServerResult.LOGGED_IN_ELSEWHERE)
        former.writer.close.assert_called()
        self.assertNotIn(former, world.players)
        self.assertIsNone(world.take_ticket(former.shown), "it can't come back beside the new one")

    async def test_who_comes_back_after_a_crash_finds_the_place_free(self):
        """Though the client that has crashed still shows its report, and is connected."""
        world = self.realm.world
        former, back = (GameConnection(self.realm, None, unittest.mock.Mock()) for _ in range(2))
        former.send, former.shown, former.ticket = unittest.mock.Mock(), SHOWN, Ticket(Account(), Character("Hero"), world.maps[1], is_used=True)
        world.players.append(former)
        self.assertEqual(back.admit(self.log_in(former.ticket)), 0)
        self.assertEqual((back.ticket, former in world.players), (former.ticket, False))

    async def test_whoever_is_cut_off_on_the_way_may_show_what_they_had_before(self):
        """A client that was killed may not have kept where it was going."""
        world, hero = self.realm.world, self.hero
        hero.shown, self.realm.game_address = SHOWN, ("127.0.0.4", 6112)
        GameConnection.transfer(hero, world.maps[2], 0)
        world.players.remove(hero)
        client = GameConnection(self.realm, None, unittest.mock.Mock())
        self.assertEqual(client.admit(self.log_in(hero.ticket)), 0)
        self.assertEqual(client.ticket.map.id, 2)

    async def test_whoever_hangs_as_the_party_leaves_finds_it_again(self):
        """Also the leader, and though the client that hangs is still connected."""
        world, self.realm.game_address = self.realm.world, ("127.0.0.4", 6112)
        self.realm.place = lambda map, district=None: self.place
        for leads in False, True:
            for has_ended in True, False:
                with self.subTest(leads=leads, has_ended=has_ended):
                    stuck = GameConnection(self.realm, None, unittest.mock.Mock())
                    character = Character("Hero")
                    stuck.send, stuck.shown, stuck.ticket = unittest.mock.Mock(), SHOWN, Ticket(Account(), character, world.maps[2], 7)
                    world.players, world.tickets = [stuck, self.friend], {}
                    stuck.send_away(Ticket(stuck.ticket.account, character, world.maps[19], 7, leads))
                    self.friend.ticket = Ticket(Account(), self.friend.ticket.character, world.maps[19], 7)
                    if has_ended:
                        stuck.end()
                    client = AuthenticationConnection(self.realm, None, unittest.mock.Mock())
                    client.send = unittest.mock.Mock()
                    client.greet()
                    client.enter(stuck.ticket.account, character)
                    await client.transfer(1, TransferKind.ANYWHERE, 2, 0, 0, 0)
                    [ticket] = world.tickets.values()
                    self.assertEqual((ticket.map.id, ticket.party, ticket.leads), (19, 7, leads))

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


if __name__ == "__main__":
    unittest.main()
