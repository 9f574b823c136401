"""Matches, tournaments, and those who watch."""
import asyncio
import time
import unittest.mock
from types import SimpleNamespace

from players import Client, PlayersTest, read     # it finds the realm, too
from companion import Companion
from connection import Refused, carry_out
from deeds import find_skill
from fights import Ground, Shot
from game import GameConnection
from game_map import Maps
from inventory import Item
from match import TEAMS, Match
from place import OWN_SIDE, Agent, Place
from use import Use
from words import AgentEventKind, AgentType, ChatChannel, MusicMood, PartyResult
from world import Account, Character, Guild, Map, Ticket, count_tournaments


class Matches(PlayersTest):
    async def test_who_only_watches_a_match_has_neither_heroes_nor_a_pet(self):
        self.hero.party = None
        with self.assertRaises(Refused):
            await self.hero.add_hero(1)
        with self.assertRaises(Refused):
            self.hero.call_pet()
        self.assertEqual(self.hero.take("PartyResult"), [(PartyResult.CANNOT_NOW,)] * 2)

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

    async def test_what_others_would_see_is_refused_to_whoever_watches(self):
        """They know nobody who drops things, or looks otherwise now."""
        watcher, asked = GameConnection(self.realm, None, None), []
        watcher.ticket, watcher.agent = self.hero.ticket, self.hero.agent
        with unittest.mock.patch.multiple(GameConnection, log=lambda *_: None), \
                unittest.mock.patch("connection.MessageConnection.answer", side_effect=lambda _, message, __: asked.append(message)):
            for watcher.ticket.observes in False, True:
                for message in "GoldDrop", "ItemDrop", "AppearanceChange", "TitleClear", "ProfessionSet", "ChatSend", "TravelToMap":
                    await watcher.answer(None, message, ())
        self.assertEqual(asked[7:], ["ChatSend", "TravelToMap"])

    async def test_who_leaves_a_fight_of_a_match_has_been_beaten(self):
        """Else nobody would beat those who lose the connection each time, or two would arrange ten victories in a minute."""
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        match = arena.match = Match(arena)
        foe = Client(self.realm, arena, "Foe")
        foe.agent.tag = TEAMS[1]
        for name, points, counted in ("Whole", 0, 0), ("Wounded", 50, 1), ("Fallen", 10000, 2), ("Fallen Before", 10000, 3):
            person = Client(self.realm, arena, name)
            match.live()
            if points:
                arena.hurt(foe.agent, person.agent, points)
            if name == "Fallen Before":
                match.live()
            await person.leave()
            self.assertEqual(match.points, [0, counted], name)
            back = Client(self.realm, arena, name)
            back.ticket.character.block = person.ticket.character.block
            back.take_part()
            match.live()
            self.assertEqual((back.agent.is_dead, match.points), (counted > 0, [0, counted]), "they lie there as long as others")

    async def test_nobody_wins_by_coming_at_the_end_or_by_leaving_before_it(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        match = arena.match = Match(arena)
        first, cut_off, loser, turncoat = people = [Client(self.realm, arena, name) for name in ("First", "Cut Off", "Loser", "Turncoat")]
        loser.agent.tag = turncoat.agent.tag = TEAMS[1]
        with unittest.mock.patch("time.monotonic", return_value=time.monotonic() + 100):
            arena.tick()
        match.live()
        late, guest = Client(self.realm, arena, "Late"), Client(self.realm, arena, "Guest")
        guest.agent.tag = TEAMS[1]
        match.points = [9, 5]
        for person in loser, guest, cut_off, turncoat:
            person.ticket.character.streak = 3
            await person.leave()
        for person in cut_off, turncoat:
            self.assertEqual(match.find_side(person)[1], person.agent.tag, "whoever comes back finds the same team")
            Client(self.realm, arena, person.name).ticket = person.ticket       # on the side that leads
        match.live()
        match.tell_end()
        self.assertEqual([person.ticket.character.streak for person in (*people, late, guest)], [1, 4, 0, 0, 0, 3])

    async def test_who_wins_matches_wins_the_tournament_for_the_guild(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        match, world = Match(arena), self.realm.world
        ropes, knots = world.guilds = [Guild("Ropes", "Rope", ["First"]), Guild("Knots", "Knot", ["Second"])]
        for name, team in ("First", TEAMS[0]), ("Second", TEAMS[1]):
            Client(self.realm, arena, name).agent.tag = team
        match.begin()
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

    async def test_whoever_wins_a_match_hears_it_for_a_while(self):
        for has_won, heard in (True, [(MusicMood.VICTORY,), (MusicMood.USUAL,)]), (False, []), (None, []):
            with unittest.mock.patch("game_looks.FANFARE", 0):
                self.hero.end_match(has_won)
                await asyncio.gather(*self.hero.timers)
            self.assertEqual(self.hero.take("MusicSet"), heard)

    async def test_no_guild_wins_by_having_somebody_on_both_sides(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        match = Match(arena)
        guild, = self.realm.world.guilds = [Guild("Ropes", "Rope", ["First", "Second", "Third"])]
        for name, team, victories in ("First", 0, 1), ("Second", 1, 1), ("Third", 0, 2):
            Client(self.realm, arena, name).agent.tag = TEAMS[team]
            match.begin()
            match.points = [10, 3]
            match.tell_end()
            self.assertEqual(guild.victories[count_tournaments()], victories, name)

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

    async def test_a_party_in_a_match_goes_by_the_guild_of_who_leads_it(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match = Match(arena)
        ropes, knots = self.realm.world.guilds = [Guild("Ropes", "Rope", ["Leader", "First"]), Guild("Knots", "Knot", ["Second"], emblem=range(7))]
        first, second, third = people = [Client(self.realm, arena, *who) for who in (("First", 7, False, "Leader"), ("Second",), ("Third", 9))]
        for person, side in zip(people, (0, 1, 1)):
            person.agent.tag = TEAMS[side]
            person.take_part()
        told = [message for message in third.told if message[0] in ("MatchPartyAdd", "MatchPartyGuild")]
        self.assertEqual(told, [("MatchPartyAdd", first.party.id, 1, 2 | 4, 1, 7, "Leader"),
                                ("MatchPartyGuild", first.party.id, *ropes.emblem, 0, 0, "Ropes", "Rope"),
                                ("MatchPartyAdd", second.party.id, 2, 2 | 4, 2, 7, "Second"),
                                ("MatchPartyGuild", second.party.id, *range(7), 0, 0, "Knots", "Knot"),
                                ("MatchPartyAdd", third.party.id, 2, 0, 2, 7, "Third")])

    async def test_who_takes_part_hears_of_later_arrivals_once(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        self.addCleanup(lambda: arena.task.cancel())
        arena.match, arena.banners = Match(arena), {77: 1, 78: 2}
        first = Client(self.realm, arena, "First")
        first.take_part()
        first.take("MatchPartyAdd")
        self.assertEqual(first.take("GadgetParty"), [(77, 1)])
        late = Client(self.realm, arena, "Late")
        late.agent.tag = TEAMS[1]
        late.take_part()
        self.assertEqual(first.take("MatchPartyAdd"), [(late.party.id, 2, 0, 2, 7, "Late")])
        self.assertEqual(first.take("GadgetParty"), [(78, 2)], "the banner of the other team is theirs")
        self.assertEqual(read("".join(text for text, in first.take("TextPiece"))), "Late joins the other team.")
        self.assertEqual(late.take("TextPiece"), [])
        third = Client(self.realm, arena, "Third")
        third.take_part()
        self.assertEqual([name for *_, name in late.take("MatchPartyAdd")], ["First", "Late", "Third"])
        self.assertEqual(read("".join(text for text, in first.take("TextPiece"))), "Third joins your team.")

        for number in range(20):
            Client(self.realm, arena, f"Guest {number}").take_part()
        self.assertLess(len(first.take("TextNoticeEnd")), 6, "clients show one after the other, for seconds each")
        first.take("TextPiece")

        first.invite(third)
        third.join_party(first.party)
        await third.go_alone()
        self.assertEqual(first.take("TextPiece"), [], "who leaves the party only has been in the team before")

    async def test_players_in_an_arena_fight_each_other_but_not_their_party(self):
        arena = Place(Map(12, 1, companion=[{"team": 1, "at": (-9.0, 0.0)}, {"team": 2, "at": (9.0, 0.0)}]))
        match, found = Match(arena), []
        for party in 0, 7, 7, 0:
            comes = unittest.mock.Mock(ticket=Ticket(Account(), Character("New"), arena.map, party))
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


if __name__ == "__main__":
    unittest.main()
