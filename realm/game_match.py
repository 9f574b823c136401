"""Watching matches, and the tournament of those who take part in them."""

import time

import coded
from connection import answers, expect
from game_search import Searches
from match import ARENA_MATCH, TEAMS
from person import wait_by_clock
from texts import (TEXT_HAS_WON_TOURNAMENT, TEXT_JOINS_MATCH, TEXT_JOINS_OTHER_TEAM, TEXT_JOINS_YOUR_TEAM, TEXT_TOURNAMENT,
                   TEXT_WATCHES_MATCH)
from wire import fill
from words import AccountRegion, ChatChannel, MatchPartyFlags, ReportFlags, TournamentKind, TournamentPhase, TournamentTeamState
from world import TOURNAMENT, count_tournaments

HAS_ROUND, MOST_GUILDS = 1, 16
CUP_NUMBER, IS_OPEN = 1, 1              # of the only tournament; how it stands


class Matches(Searches):
    chosen = 0              # the agent whom those see who watch
    is_led = True           # by the camera, which finds the action for them
    named = frozenset()     # parties of the match that the client knows

    def find_matches(self):
        """They go on whether anybody is there or not."""
        places = [self.realm.place(map) for map in self.realm.world.maps.values() if map.arena]
        return [place.match for place in places if place.match]

    @answers('MatchesAsk')
    async def list_matches(self):
        for match in self.find_matches():
            teams = [{'name': party.leader.name} for party in match.parties if party]
            self.send(*fill('MatchEntry', match=match.number, a=ARENA_MATCH, teams=teams))
        self.send('MatchesEnd')

    @answers('MatchObserve')
    async def observe_match(self, number):
        match = next((match for match in self.find_matches() if match.number == number), None)
        map = expect(match, f'there is no match {number}').place.map
        expect(map is not self.ticket.map and not self.has_left, 'one is there already, or on the way')
        self.keep_party()
        self.tell_of_leaving(TEXT_WATCHES_MATCH)
        self.transfer(map, self.ticket.party, observes=True)

    def name_parties(self, parties):
        """Each of them once, as clients keep them. They go by the guild of who leads them."""
        for team, party in enumerate(parties, 1):
            if party and party.id not in self.named:
                self.named = self.named | {party.id}
                name = party.leader.ticket.leader or party.leader.name
                guild = self.realm.world.find_guild(name)
                self.send(*fill('MatchPartyAdd', party=party.id, partyKey=team, color=team, state=AccountRegion.UNKNOWN, name=name,
                                flags=MatchPartyFlags.HAS_GUILD | MatchPartyFlags.HAS_EMBLEM if guild else 0))
                if guild:
                    self.send('MatchPartyGuild', party.id, *guild.emblem, 0, 0, guild.name, guild.tag)     # it has no rank
                for banner, owner in self.place.banners.items():
                    if owner == team:
                        self.send('GadgetParty', banner, team)

    def take_part(self):
        """On entering: one's own party stands for its team."""
        parties = self.place.match.parties
        parties[TEAMS.index(self.agent.tag)] = self.party
        self.name_parties(parties)
        self.place.match.show(self)
        self.introduce_party()
        self.place.match.let_lie(self)

    def see_party(self, party, side):
        """Who only watches sees all who are in it."""
        self.name_parties([party if side == other else None for other in TEAMS])
        if self.ticket.observes:
            party.describe(self)

    def introduce_party(self, arrives=True):
        """The others have seen the line-up already."""
        if not self.place.match:
            return
        for viewer in self.place.viewers:
            viewer.see_party(self.party, self.agent.tag)
            if arrives and viewer not in self.party.players and not viewer.has_enough_notices:
                joins = (TEXT_JOINS_MATCH if viewer.ticket.observes else
                         TEXT_JOINS_YOUR_TEAM if viewer.agent.tag == self.agent.tag else TEXT_JOINS_OTHER_TEAM)
                viewer.notify(joins, self.name)

    def watch(self):
        """On entering, instead of taking part."""
        self.place.look(self)
        self.name_parties(self.place.match.parties)
        for party, side in dict.fromkeys((person.party, person.agent.tag) for person in self.place.people):
            self.see_party(party, side)
        self.send('PartyObserving')
        self.place.match.show(self)
        followed = self.place.match.shown.id
        self.send('AgentReport', followed, ReportFlags.IS_FIRST)        # the client shows the map from then on
        self.send('ObserverFollowAgent', followed, 0)
        self.show_guild()
        self.send('TransferKeep')

    @answers('AgentFollow')
    async def follow_agent(self, agent):
        """Those who watch see whomever they have chosen, and the dead somebody of their party."""
        followed = expect(self.find(agent), f'there is no agent {agent}')
        if self.ticket.observes or self.agent.is_dead and followed in self.agent.company:
            self.chosen = agent
            self.send('ObserverFollowAgent', agent, 0)

    @answers('CameraSetFlag')
    async def let_camera_find(self, finds_action):
        """Else it stays with whom it shows."""
        expect(self.ticket.observes, 'only those who watch are led')
        self.is_led = bool(finds_action)
        if self.is_led:
            self.see_usual()
        else:
            self.chosen = self.chosen or self.place.match.shown.id

    def see_usual(self):
        """Whom the realm leads to; the dead see themselves."""
        self.chosen = 0
        self.send('ObserverFollowAgent', (self.place.match.shown if self.ticket.observes else self.agent).id, 0)

    def lose_sight(self, agent):
        if self.chosen == agent.id:
            self.see_usual()
            if not self.is_led:
                self.chosen = self.place.match.shown.id

    @answers('PlayerFollow')
    async def follow_player(self, number):
        player = next((person for person in self.place.people if person.number == number), None)
        await self.follow_agent(expect(player, f'there is no player {number}').agent.id)

    @answers('MarkerSelect')
    async def follow_marker(self, marker):
        expect(self.ticket.observes, 'only those who watch see other places')
        self.send('ObserverFollowMarker', marker, 0)

    # --------------------------------------------------------------------------------------------- tournaments

    def show_tournaments(self):
        """There is always one, for all who fight in an arena."""
        left = TOURNAMENT - int(time.time()) % TOURNAMENT
        self.send('TournamentsBegin')
        self.send(*fill('TournamentAdd', tournament=CUP_NUMBER, kind=TournamentKind.TOLD_IN_GUILD_HALLS, name=TEXT_TOURNAMENT, start=left,
                        format=IS_OPEN, phase=TournamentPhase.IS_OPEN))
        self.send('TournamentsCommit')
        if self.guild and self.guild.victories.get(count_tournaments()):
            self.send('TournamentTeamAdd', CUP_NUMBER, self.guild.number, TournamentTeamState.TAKES_PART, self.guild.name)

    async def follow_tournaments(self):
        """Tells who has won, whenever one ends."""
        number = count_tournaments()
        while True:
            await wait_by_clock(TOURNAMENT - time.time() % TOURNAMENT)
            if count_tournaments() > number:
                ended, number = number, count_tournaments()
                await self.begin_tournament(ended)

    async def begin_tournament(self, ended):
        """The next one: tells who has won the one that ended."""
        ranked = self.realm.world.rank_guilds(ended)
        for winner in [guild for guild, victories in ranked if victories and victories == ranked[0][1]]:
            self.notify(TEXT_HAS_WON_TOURNAMENT, winner.name)
            self.tell(ChatChannel.NOTICE, coded.text(TEXT_HAS_WON_TOURNAMENT, winner.name))       # for whoever looks later
        self.show_victories()

    def show_victories(self):
        """As they stand now, since a window that is open doesn't ask again. Who only watches a match or loads a map has none."""
        if self.party:
            self.show_tournaments()
            self.show_standings()

    @answers('TournamentAskRound')
    async def tell_standings(self, tournament, round, state):
        self.show_standings(tournament, round)

    def show_standings(self, tournament=CUP_NUMBER, round=0):
        for guild, victories in self.realm.world.rank_guilds(count_tournaments())[:MOST_GUILDS]:
            self.send(*fill('TournamentRoundEntry', points=victories, name=guild.name, tag=guild.tag))
        self.send('TournamentRound', tournament, round, HAS_ROUND)
