"""Missions, from their start to their end."""
import asyncio
import itertools
import time
import unittest.mock

from players import Client, PlayersTest, read     # it finds the realm, too
from authentication import AuthenticationConnection
from game import GameConnection
from game_map import Maps
from game_mission import FOES, SECONDS
from place import FOE, Agent, Place
from words import AgentType, TransferKind
from world import Account, Ticket


class Missions(PlayersTest):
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
        for kind, said in (7, "The morale of Hero is down."), (4, "Enough enemies are beaten: 5."), (6, "Enemies beaten by Hero: 1."):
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

    async def test_whose_time_is_nearly_over_ends_no_mission_of_others(self):
        """Though they have come further."""
        host, guest = self.hero, self.friend
        for player, left, beaten in (host, SECONDS, FOES - 2), (guest, 5, FOES - 1):
            player.ticket.on_mission, player.ticket.mission_ends = True, time.monotonic() + left
            player.show_mission()
            for _ in range(beaten):
                player.count_foe()
        ends = host.ticket.mission_ends
        host.invite(guest)
        guest.join_party(host.party)
        self.assertEqual([(player.ticket.mission_ends, player.beaten) for player in (host, guest)], [(ends, FOES - 1)] * 2)
        guest.win()
        self.assertEqual([len(player.take("RewardOffer151")) for player in (host, guest)], [1, 1])
        await asyncio.sleep(0)
        for timer in host.timers + guest.timers:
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

    async def test_who_still_loads_as_the_party_wins_has_won(self):
        hero, late = self.hero, self.friend
        hero.party.absorb(late.party)
        for player in hero, late:
            player.ticket.on_mission, player.ticket.party = True, hero.party.number
        hero.show_mission()
        while hero.is_on_mission:
            hero.count_foe()
        self.realm.world.lead_back(late.ticket)         # as soon as the map is there
        for rewards in 1, 0:                # and once only
            late.show_mission()
            self.assertEqual((late.is_on_mission, len(late.take("RewardOffer151"))), (False, rewards))
        await asyncio.sleep(0)
        for player in hero, late:
            player.timers[0].cancel()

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


if __name__ == "__main__":
    unittest.main()
