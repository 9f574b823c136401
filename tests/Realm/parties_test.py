"""Who belongs to a party, and what its members hear of each other."""
import itertools
import random
import time
import unittest.mock

from players import Client, PlayersTest, read     # it finds the realm, too
from authentication import AuthenticationConnection
from companion import Companion
from connection import Refused, carry_out
from game_trade import Trade
from match import TEAMS
from shared import read_table
from words import FriendStatus, PartyResult
from world import Account, Character, Guild, Ticket


class Parties(PlayersTest):
    async def test_arrive_side_by_side(self):
        crowd = [self.hero, self.friend, *(Client(self.realm, self.place, f"Guest {number}") for number in range(100))]
        self.assertEqual(len({client.agent.at for client in crowd}), len(crowd))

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

    async def test_nobody_fills_the_notices_of_others(self):
        """Clients show one after the other, each for some seconds."""
        self.hero.party.absorb(self.friend.party)
        third = Client(self.realm, self.place, "Third")
        self.hero.party.absorb(third.party)
        now = time.monotonic()
        for seconds, expected in (0, 4), (60, 4):
            with unittest.mock.patch("time.monotonic", lambda seconds=seconds: now + seconds):
                for _ in range(50):
                    for player in self.hero, third:
                        await self.hero.enter_any(0)
                        await player.cancel_start()
            self.assertLessEqual(len(self.friend.take("TextNoticeEnd")), expected)

    async def test_who_leads_keeps_no_notice_on_the_screens_of_others(self):
        """By beginning anew as soon as one has gone."""
        self.hero.party.absorb(self.friend.party)
        now = time.monotonic()
        for seconds in range(0, 120, 6):
            with unittest.mock.patch("time.monotonic", lambda seconds=seconds: now + seconds):
                await self.hero.enter_any(0)
                await self.hero.cancel_start()
        self.assertIn(len(self.friend.take("TextNoticeEnd")), range(1, 5))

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

    async def test_the_choice_among_battles_opens_once(self):
        """Clients count how often they have to wait, and one that was altered may ask again and again."""
        self.hero.party.absorb(self.friend.party)
        await self.hero.open_battles()
        with self.assertRaises(Refused):
            await self.hero.open_battles()
        await self.hero.close_battles()
        self.assertEqual((self.friend.take("BattlesOpened"), self.friend.take("BattlesClosed")), ([()], [()]))

    async def test_who_leads_no_longer_gets_the_answer_for_which_clients_wait(self):
        self.hero.party.absorb(self.friend.party)
        friend = self.friend
        for request, answer in ((friend.enter_any(0), "PartyEnterRefused"), (friend.choose_battle(1, ""), "PartyEnterRefused"),
                                (friend.open_battles(), "BattlesResult"), (friend.close_battles(), "BattlesResult")):
            with self.assertRaises(Refused):
                await request
            self.assertEqual(friend.take(answer), [(PartyResult.NOT_LEADER,)])

    async def test_everybody_reads_of_battles_in_their_language(self):
        self.hero.party.absorb(self.friend.party)
        self.hero.language = 3
        await self.hero.open_battles()
        self.assertEqual([name for player in (self.hero, self.friend) for _, _, name, *_ in player.take("BattleAdd")],
                         ["Der Übungshof", "The Sparring Yard"])

    @unittest.mock.patch("world.MOST_HEARD", 10 ** 6)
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
        self.assertEqual(hero.take("SearchEntryMembers"), [(hero.party.id, size, 8) for size in range(3, 9)], "others see it, too")
        here = read_table("Mission")[self.place.map.id]
        self.assertEqual(here.partyMaximum - here.partyOthers, 8, "clients tell so")
        third = Client(self.realm, self.place, "Third")
        with self.assertRaises(Refused):
            await third.ask_to_join(hero.party.id)
        self.assertEqual(third.take("PartyResult"), [(PartyResult.TOO_LARGE,)], "before anybody is asked")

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
        self.assertEqual(third.take("SearchEntryMembers"), [(hosts.id, 2, 8)])
        third.take("SearchEntry"), self.hero.take("SearchOwnEntry")
        await self.hero.go_alone()
        self.assertEqual(self.hero.take("SearchOwnEntry"), [(0,)])
        self.assertEqual([name for *_, name, _, _, _, _ in third.take("SearchEntry")], ["Old Friend"])
        await self.friend.leave()
        self.assertEqual(third.take("SearchEntryRemove"), [(hosts.id,)])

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

    async def test_who_has_talked_too_much_leaves_and_trades_like_others(self):
        hero, friend, third = self.hero, self.friend, Client(self.realm, self.place, "Third")
        for person in friend, third:
            hero.party.absorb(person.party)
        while hero.ticket.account.takes_attention():
            pass
        Trade(hero, friend)
        await friend.submit_offer(0), await hero.submit_offer(0)
        friend.told.clear()
        await hero.accept_trade()
        await hero.cancel_trade()
        await hero.go_alone()
        self.assertEqual([read(text) for text, in friend.take("ChatPiece")],
                         ["Hero agrees to the trade.", "Hero has left the party.", "You lead the party now."])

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

    async def test_nobody_fills_the_chats_of_others_by_coming_and_going(self):
        self.friend.party.absorb(self.hero.party)
        for _ in range(100):
            self.hero.keep_party()
            self.hero.tell_of_leaving()
            await self.hero.leave()
            self.hero.ticket.lost_at = time.monotonic()
            self.hero.begin_party()
        self.assertLess(len(self.friend.take("ChatPiece")), 50)
        self.assertEqual(self.hero.party, self.friend.party)
        await self.friend.expel_player(self.hero.number)
        self.assertEqual([read(text) for text, in self.friend.take("ChatPiece")], ["Hero is no longer in the party."])

    async def test_the_party_reads_the_word_that_goes_along_with_a_battle(self):
        self.hero.party.absorb(self.friend.party)
        await self.hero.choose_battle(1, "Good luck")
        await self.hero.cancel_start()
        self.assertEqual([read(text) for text, in self.friend.take("ChatPiece")], ["Good luck"])

    async def test_nobody_fills_the_chats_of_others_with_battles_that_never_begin(self):
        hero, friend = self.hero, self.friend
        bram = Client(self.realm, self.place, "Bram")
        bram.only_follows = True
        for other in friend, bram:
            hero.party.absorb(other.party)
        friend.told.clear()
        for _ in range(100):
            await hero.choose_battle(1, "Good luck")
            await hero.cancel_start()
        self.assertIn(len(friend.take("ChatPiece")), range(1, 50))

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
        for ask in hero.invite_player(friend.agent.id), hero.ask_to_join(friend.party.id):
            hero.take("ChatPiece")
            with self.assertRaises(Refused):
                await ask
            self.assertEqual(read(hero.take("ChatPiece")[0][0]), "Old Friend fights for the other team.")
        hero.party = None
        for deed in hero.invite_by_name(friend.name), hero.go_alone():
            with self.assertRaises(Refused):
                await deed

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
        for message in "TextPiece", "ChatPiece":        # also for whoever looked away
            self.assertEqual([read(text) for text, in friend.take(message)], ["You are no longer in the party."])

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


if __name__ == "__main__":
    unittest.main()
