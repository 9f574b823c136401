"""Who looks for company, and battles: parties announce themselves to all on the map, ask each other, and choose an arena."""

import coded
from connection import Refused, answers, expect
from game_party import MOST, Parties
from game_talk import QUESTION
from life import Walker
from texts import TEXT_FIGHTS_FOR_OTHER_TEAM
from words import PartyResult


class Searches(Parties):
    def show_searches(self):
        """On entering."""
        for party in {person.party.id: person.party for person in self.place.people}.values():
            self.send_together(party.describe_size())
            if party.search is not None:
                self.send(*party.describe_search())
        self.party.show_asked(self)
        for life in self.place.lives:
            if isinstance(life, Walker):            # those who can be hired
                self.send('HenchmanAdd', life.agent.id)

    # --------------------------------------------------------------------------------------------- search

    @answers('SearchPublish')
    async def announce(self, kind, text, entry):
        self.check_leads()
        self.party.search = text
        self.party.tell_neighbours(*self.party.describe_search())
        self.party.tell('SearchOwnEntry', self.party.id)

    @answers('SearchWithdraw')
    async def end_search(self):
        self.check_leads()
        self.party.end_search()

    def find_searching(self, entry):
        self.check_leads()
        parties = (person.party for person in self.place.people if person.party.id == entry)
        party = next(parties, None)
        return expect(party is not self.party and party, f'no other party has the entry {entry}')

    @answers('SearchAsk')
    async def ask_to_join(self, entry):
        """Whoever is asked back joins."""
        other = self.find_searching(entry)
        if self.is_opponent(other.leader):
            self.tell_why_not(TEXT_FIGHTS_FOR_OTHER_TEAM, other.leader.name)
            raise Refused(f'{other.leader.name} is an opponent')
        if self.party.size + other.size > MOST:
            self.refuse_party(PartyResult.TOO_LARGE, 'the party would be too large')
        if self.party.search is None:
            await self.announce(0, '', 0)
        if self.party in other.asked:
            self.party.absorb(other)
            self.party.unite_missions()
        elif other not in self.party.asked:
            self.check_is_welcome(other.leader)
            self.need_attention(QUESTION)
            self.party.asked.add(other)
            for party in self.party, other:
                party.tell('SearchAsked', self.party.id, other.id)

    @answers('SearchTakeBack')
    async def ask_no_longer(self, entry):
        other = self.find_searching(entry)
        expect(other in self.party.asked, 'that party is not asked')
        self.party.asked.remove(other)
        for party in self.party, other:
            party.tell('SearchAskedBack', self.party.id, other.id)

    # --------------------------------------------------------------------------------------------- battles

    def find_arenas(self):
        return [map for map in self.realm.world.maps.values() if map.arena and map is not self.ticket.map]

    @answers('BattlesOpen')
    async def open_battles(self):
        self.check_leads('BattlesResult')
        if self.party.chooses:
            self.refuse_party(PartyResult.CANNOT_NOW, 'the party chooses already', 'BattlesResult')
        self.show_battles(self.party.players)
        self.party.chooses = True

    def show_battles(self, players):
        """Once to each: clients count how often they have to wait."""
        for player in players:
            for index, map in enumerate(self.find_arenas(), 1):
                kind = a = b = tournament = 0
                player.send('BattleAdd', index, kind, player.read(map.arena), a, b, tournament)
            player.send('BattlesOpened')

    @answers('BattlesClose')
    async def close_battles(self):
        self.check_leads('BattlesResult')
        self.party.end_choice()

    @answers('BattleChoose')
    async def choose_battle(self, index, text):
        arenas = self.find_arenas()
        if not 0 < index <= len(arenas):
            self.refuse_party(PartyResult.CANNOT_NOW, f'there is no battle {index}', 'PartyEnterRefused')
        self.begin_mission(arenas[index - 1].id, arenas)
        if text and self.takes_attention():
            self.say('#', coded.plain(text))
