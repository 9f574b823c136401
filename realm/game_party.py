"""Parties: who plays together. Each player is in one, if only alone; the first of them leads it."""

import asyncio
import math

import coded
import week
from connection import Refused, answers, command, expect
from game_talk import QUESTION
from person import Person
from shared import read_table
from texts import (TEXT_DECLINES, TEXT_FIGHTS_FOR_OTHER_TEAM, TEXT_HAS_LEFT_PARTY, TEXT_IS_BACK, TEXT_IS_IN_PARTY_ALREADY,
                   TEXT_IS_NOT_IN_PARTY_ANY_MORE, TEXT_LEADS_PARTY, TEXT_NOT_IN_PARTY, TEXT_NOT_IN_PARTY_ANY_MORE,
                   TEXT_PARTY_IS_INVITED, TEXT_PARTY_IS_LEAVING, TEXT_STAYS_OUT_OF_BATTLES, TEXT_YOU_LEAD_PARTY)
from wire import fill
from words import ChatChannel, PartyPlayerFlags, PartyResult
from world import MOST_HEARD

MOST = 8
FOE_EXPERIENCE = 100        # for each player of the party that has beaten it
STARTS = 5                  # seconds until a party enters a mission, in which it can still stay
SPARES = 60                 # that a mission may have less than another one of the party, which is not as far


class Party:
    def __init__(self, leader):
        self.id, self.players, self.ready, self.henchmen = next(leader.realm.world.party_numbers), [leader], set(), []
        self.place = leader.place
        self.heroes = []            # allies of its players
        self.start = None           # a mission that it enters soon
        self.on_mission = False     # while it enters one
        self.chooses = False        # among battles; nobody is asked to join or to be ready then
        self.search, self.asked = None, set()       # what it tells those who look for company, and whom it has asked
        self.sent, self.received = set(), set()     # invitations, by the other party

    @property
    def leader(self):
        return self.players[0]

    @property
    def number(self):
        """By which those who belong together know each other on the next map, and on all others after it."""
        return self.leader.ticket.party or self.id

    @property
    def size(self):
        return len(self.players) + len(self.henchmen) + len(self.heroes)

    def tell(self, *message):
        for player in self.players:
            player.send(*message)

    def show(self, *message):
        """Also to those who watch its match."""
        self.tell(*message)
        self.tell_watchers(*message)

    def tell_watchers(self, *message):
        for viewer in self.place.viewers:
            if viewer.ticket.observes:
                viewer.send(*message)

    def describe(self, viewer):
        """The windows of those who watch hear only of members who come behind the end; the own party is told of besides."""
        begin, end = ('PartyBegin', self.id), ('PartyEnd', self.id)
        here, ready = PartyPlayerFlags.IS_REACHABLE, PartyPlayerFlags.IS_READY
        members = [*(('PartyPlayerAdd', self.id, player.number, here | (ready if player in self.ready else 0)) for player in self.players),
                   *(('HenchmanJoin', self.id, *self.introduce(henchman)) for henchman in self.henchmen),
                   *(('HeroJoin', self.id, *self.introduce_hero(ally)) for ally in self.heroes)]
        for message in (begin, end, *members) if viewer.ticket.observes else (begin, *members, end):
            viewer.send(*message)

    @staticmethod
    def introduce(henchman):
        _, profession, level = henchman.place.describe_kind(henchman)
        return henchman.id, henchman.name, profession, level

    def add_henchman(self, henchman):
        self.henchmen.append(henchman)
        self.show('HenchmanJoin', self.id, *self.introduce(henchman))
        self.update_search()

    def remove_henchman(self, henchman):
        self.henchmen.remove(henchman)
        self.show('HenchmanLeave', self.id, henchman.id)
        self.update_search()

    @staticmethod
    def introduce_hero(ally):
        return ally.owner.number, ally.agent.id, ally.hero.id, ally.hero.level

    def add_hero(self, ally):
        self.heroes.append(ally)
        self.show('HeroJoin', self.id, *self.introduce_hero(ally))
        self.update_search()

    def remove_hero(self, ally):
        self.heroes.remove(ally)
        self.show('HeroLeave', self.id, ally.owner.number, ally.agent.id)
        self.update_search()

    def gather(self):
        """Tells all who are in it of the whole party."""
        for player in self.players:
            self.describe(player)
            player.send('PartyOwn', self.id, player is self.leader)
            for other in self.players:
                player.send('Morale', other.agent.id, other.morale)         # both may have changed since they parted
                player.send('AgentPair', other.agent.id, other.felled)
            if player.minions and player.served_party is not self:
                player.list_minions_anew()
        self.show_size()

    def describe_size(self):
        """What everybody else in a town sees: how many they are, over the leader, and over somebody alone what he is."""
        size = len(self.players)
        return [message for player in self.players for message in (
            ('PlayerGroupValue', player.number, size if size > 1 and player is self.leader else 0),
            ('PlayerLink', player.number, self.leader.number))]

    def show_size(self):
        for message in self.describe_size():
            self.tell_neighbours(*message)

    def tell_neighbours(self, *message):
        for person in self.leader.place.people:
            person.send(*message)

    def describe_search(self):
        return fill('SearchEntry', entry=self.id, members=self.size, places=MOST, text=self.search, name=self.leader.name)

    def update_search(self):
        if self.search is not None:
            self.tell_neighbours('SearchEntryMembers', self.id, self.size, MOST)

    def show_asked(self, player):
        """Whom it asks, and who asks it: the player may lead it later."""
        parties = {person.party for person in self.place.people}
        for asking, asked in [(self, other) for other in self.asked] + [(other, self) for other in parties if self in other.asked]:
            player.send('SearchAsked', asking.id, asked.id)

    def end_search(self):
        """Whoever has asked this party does so no longer."""
        if self.search is not None:
            self.tell_neighbours('SearchEntryRemove', self.id)
        for party in {person.party for person in self.leader.place.people}:
            party.asked.discard(self)
        self.search, self.asked = None, set()

    def invite(self, other):
        for party, guest, message in (self, other, 'PartyInvitationSent'), (other, self, 'PartyInvitationReceived'):
            guest.describe(party.leader)
            party.leader.send(message, guest.id)
        self.sent.add(other)
        other.received.add(self)

    def end_invitation(self, other, outcome='End'):
        """One that this party has sent. Its outcome is the end of the messages' names."""
        self.sent.remove(other)
        other.received.remove(self)
        self.leader.send(f'PartyInvitationSent{outcome}', other.id)
        other.leader.send('PartyInvitationReceivedEnd' if outcome == 'End' else 'PartyInvitationAccepted', self.id)

    def end_invitations(self):
        for other in list(self.sent):
            self.end_invitation(other)
        for other in list(self.received):
            other.end_invitation(self)

    def end_start(self):
        if self.start:
            self.start.cancel()
            self.start = None
            self.tell('PartyMode', 0, False, '')

    def end_choice(self):
        if self.chooses:
            self.tell('BattlesClosed')
            self.chooses = False

    def let_go(self, player):
        """From what the others still wait for."""
        if self.start:
            player.send('PartyMode', 0, False, '')
        if self.chooses:
            player.send('BattlesClosed')

    def absorb(self, other, leads=False):
        """The others may bring who leads from now on."""
        players = other.players + self.players if leads else self.players + other.players
        players.sort(key=lambda player: player.only_follows)
        numbers, changes = {self.number, other.number}, players[0] is not self.leader
        if changes:
            self.end_invitations()
            self.end_choice()
            self.search = self.search if other.search is None else other.search         # who leads speaks for all
        other.end_choice()
        other.end_invitations()
        other.end_start()
        other.end_search()
        other.tell_watchers('HenchmenLeave', other.id)
        self.players, self.ready = players, self.ready | other.ready
        self.henchmen += [henchman for henchman in other.henchmen if henchman not in self.henchmen]       # both may have hired one
        self.heroes += other.heroes
        for player in other.players:
            other.tell_watchers('PartyPlayerRemove', other.id, player.number)
            player.party = self
            if self.search is not None:
                player.send('SearchOwnEntry', self.id)
                self.show_asked(player)
        self.expect_back(numbers - {self.number})
        self.gather()
        self.update_search()
        if changes and self.search is not None:
            self.tell_neighbours(*self.describe_search())       # it names who leads
        if self.start:
            self.show_start(other.players)
        if self.chooses:
            self.leader.show_battles(other.players)

    def expect_back(self, numbers):
        """Whoever knows the party by its former numbers, and is away or still loads the map, comes to all of it."""
        world = self.leader.realm.world
        tickets = *world.tickets.values(), *(player.ticket for player in world.players if not player.party)
        away = [ticket for ticket in tickets if ticket.party in numbers]
        for ticket in away:
            ticket.party, ticket.leads = self.number, False
        for player in self.players if away else ():
            player.ticket.party = self.number

    def count_beaten(self, ends):
        """Enemies, on the mission that ends then."""
        return max((player.beaten for player in self.players if player.is_on_mission and player.ticket.mission_ends == ends), default=0)

    def unite_missions(self):
        """Whenever somebody comes: all go on with the one that is furthest, unless they have won it. Where its time is nearly over, they
        go on as far with the one that has the most."""
        on_missions = [player for player in self.players if player.is_on_mission]
        first = max(on_missions, key=lambda player: player.beaten, default=None)
        last = max(on_missions, key=lambda player: player.ticket.mission_ends, default=None)
        if first and last.ticket.mission_ends > first.ticket.mission_ends + SPARES:
            if last.beaten < first.beaten:
                last.beaten = first.beaten
                last.show_beaten()
            first = last
        if first:
            ends = first.ticket.mission_ends
            for player in self.players:
                player.join_mission(ends)
            for player in self.players:
                player.catch_up(ends)

    def show_start(self, players):
        text, left = coded.text(TEXT_PARTY_IS_LEAVING), math.ceil(self.start.when() - asyncio.get_running_loop().time())
        for player in players:
            player.send('PartyMode', 1, True, text)
            player.send('PartyStatusLine', max(left, 0), True, text)

    def remove(self, player):
        """Those who stay may have another leader."""
        led = player is self.leader
        if led:
            self.end_invitations()
            self.end_start()
            self.end_choice()
        self.let_go(player)
        if len(self.players) == 1:
            self.end_search()
        self.players.remove(player)         # whose heroes don't leave him
        for ally in [ally for ally in self.heroes if ally.owner is player]:
            self.remove_hero(ally)
        for henchman in [henchman for henchman in self.henchmen if henchman.master is player]:
            self.remove_henchman(henchman)
        self.ready.discard(player)
        self.show('PartyPlayerRemove', self.id, player.number)
        if self.players:
            self.update_search()
            self.show_size()
        if led and self.players:
            self.leader.send('PartyLeader', 1)
            if self.leader.only_follows:
                self.choose_leader()
            if self.search is not None:
                self.tell_neighbours(*self.describe_search())       # it names who leads
        if len(self.players) == 1:
            self.leader.look_for_company()

    def choose_leader(self):
        """Whoever can lead the others comes first."""
        self.players.sort(key=lambda player: player.only_follows)
        self.gather()


class Parties(Person):
    party = None
    came_to_lead = False        # those who were on this map already
    hired = ()                  # of whoever has some

    def begin_party(self):
        """Alone, or with those who have come here together."""
        self.send('SearchOwnEntry', 0)          # what the party before looks for is no longer the own search
        self.party = Party(self)
        self.party.heroes, self.party.henchmen = list(self.heroes), [ally.agent for ally in self.hired]
        company = (person.party for person in self.place.people
                   if person is not self and self.ticket.party and person.ticket.party == self.ticket.party)
        hosts = next(company, None)
        if hosts and hosts.size + self.party.size <= MOST:
            others = list(hosts.players) if self.ticket.lost_at and self.ticket.account.makes_news() else ()
            for player in others:
                player.tell(ChatChannel.NOTICE, coded.text(TEXT_IS_BACK, self.name))
            hosts.absorb(self.party, self.ticket.leads and hosts.number == self.ticket.party)       # they may have joined others
            self.came_to_lead = hosts.leader is self
            for player in others if hosts.leader is self else ():
                player.tell(ChatChannel.GAME, coded.text(TEXT_LEADS_PARTY, self.name))
        else:
            self.party.gather()
            if hosts:
                self.ticket.party = 0
                self.tell(ChatChannel.GAME, coded.text(read_table('PartyResult')[PartyResult.TOO_LARGE].value, MOST))

    def keep_party(self):
        """For whoever loses the connection or watches a match, and may come back to it."""
        if self.party and len(self.party.players) > 1:
            number = self.party.number
            stands_in = any(ticket.leads for ticket in self.realm.world.find_away(number, self.ticket))     # whoever leads here now
            for player in self.party.players:
                player.ticket.party, player.ticket.leads = number, player is self.party.leader and not stands_in

    def tell_of_leaving(self, how=TEXT_HAS_LEFT_PARTY):
        """Before it: those who stay hear of it, and who leads them then. Not each time of somebody who comes and goes without end; who is
        sent away was invited before."""
        others = [player for player in self.party.players if player is not self] if self.party else []
        others.sort(key=lambda player: player.only_follows)
        is_heard = others and (how == TEXT_IS_NOT_IN_PARTY_ANY_MORE or self.ticket.account.makes_news())
        for player in others if is_heard else ():
            player.tell(ChatChannel.NOTICE, coded.text(how, self.name))
            if self.party.leader is self and len(others) > 1:
                player.tell(ChatChannel.GAME, coded.text(TEXT_YOU_LEAD_PARTY) if player is others[0] else
                            coded.text(TEXT_LEADS_PARTY, others[0].name))

    def leave_party(self):
        """For good, as from the map."""
        if self.party:
            self.party.remove(self)
            self.party = None

    def win(self):
        """Nothing for those whose arrow lands after they have left."""
        if not self.party:
            return
        super().win()
        for player in self.party.players:
            player.gain(FOE_EXPERIENCE * (week.factor(week.HEROES) if player.heroes else 1))
            player.count_foe()

    def refuse_party(self, code, reason, answer='PartyResult'):
        self.send(answer, code)
        raise Refused(reason)

    def need_party(self, answer='PartyResult'):
        """Whoever only watches has none, nor who still loads the map."""
        if not self.party:
            self.refuse_party(PartyResult.CANNOT_NOW, 'there is no party', answer)

    def check_leads(self, answer='PartyResult'):
        """Somebody else may do so since the player asked. Clients that want to enter or to choose a battle ask for nothing more before
        the answer to that."""
        self.need_party(answer)
        if self.party.leader is not self:
            self.refuse_party(PartyResult.NOT_LEADER, 'only who leads a party can do that', answer)

    @property
    def leads_too_early(self):
        """Whoever comes later than the others, and leads them then, gives them time to leave: nobody would be rid of somebody who leads
        them away at once, and is gone again each time."""
        return self.party.leader is self and self.came_to_lead and not self.has_rested and any(
            player.has_rested for player in self.party.players)

    @property
    def has_mates_elsewhere(self):
        """Who may come back, or arrive later."""
        world = self.realm.world
        tickets = *world.tickets.values(), *(player.ticket for player in world.players if not player.party)
        return any(ticket.party == self.party.number and ticket.account is not self.ticket.account for ticket in tickets)

    def is_opponent(self, other):
        """In a match, where each party is a team."""
        return self.place.match and other.agent.tag != self.agent.tag

    def invite(self, other):
        self.check_leads()
        guests = other.party
        hindrance = (TEXT_IS_IN_PARTY_ALREADY if guests is self.party else TEXT_PARTY_IS_INVITED if guests in self.party.sent
                     else TEXT_FIGHTS_FOR_OTHER_TEAM if self.is_opponent(other) else None)
        if hindrance:
            self.tell_why_not(hindrance, other.name)
            raise Refused(f'{other.name} is in the party, invited, or an opponent')
        if guests in self.party.received:
            self.join_party(guests)
        elif self.party.size + guests.size > MOST:
            self.refuse_party(PartyResult.TOO_LARGE, 'the party would be too large')
        else:
            self.check_is_welcome(guests.leader)
            self.need_attention(QUESTION)
            self.party.invite(guests)

    def join_party(self, hosts):
        if self.party.size + hosts.size > MOST:
            self.refuse_party(PartyResult.TOO_LARGE, 'the party would be too large')
        hosts.end_invitation(self.party, 'Accepted')
        guests = self.party
        hosts.absorb(guests)
        hosts.unite_missions()
        self.introduce_party(arrives=False)

    def find_invitation(self, number, is_own=False):
        self.check_leads()
        parties = self.party.sent if is_own else self.party.received
        return expect(next((party for party in parties if party.id == number), None), f'no invitation of party {number}')

    @answers('PartyInvitePlayer')
    async def invite_player(self, agent):
        self.invite(self.find_neighbour(agent))

    @answers('PartyInviteByName')
    async def invite_by_name(self, name):
        self.invite(self.find_named(name))

    @answers('PartyInvitationAccept')
    async def accept_invitation(self, party):
        self.join_party(self.find_invitation(party))

    @answers('PartyInvitationDecline')
    async def decline_invitation(self, party):
        hosts = self.find_invitation(party)
        hosts.end_invitation(self.party)
        hosts.leader.notify(TEXT_DECLINES, self.name)

    @answers('PartyInvitationTakeBack')
    async def take_back_invitation(self, party):
        invited = self.find_invitation(party, is_own=True)
        self.party.end_invitation(invited)

    @answers('PartyLeave')
    async def go_alone(self):
        """Who has led nobody but followers sends them away. One can also leave those who are elsewhere."""
        expect(not self.has_left, 'one is on the way already')
        if not self.party or self.party.size == 1 and not self.has_mates_elsewhere:
            self.tell_why_not(TEXT_NOT_IN_PARTY)
            raise Refused('nobody else is in the party')
        if len(self.party.players) == 1:
            self.send_followers_away()
        self.part(TEXT_HAS_LEFT_PARTY)

    def part(self, how):
        """Also from those whom one would meet again on another map."""
        self.tell_of_leaving(how)
        self.party.remove(self)
        for ticket in self.ticket, *self.realm.world.tickets.values():
            if ticket.account is self.ticket.account:
                ticket.party = 0
        self.begin_party()
        self.introduce_party(arrives=False)

    @answers('PartyRemovePlayer')
    async def expel_player(self, number):
        self.check_leads()
        player = next((player for player in self.party.players if player.number == number), self)
        expect(player is not self, f'no other player {number} is in the party')
        player.part(TEXT_IS_NOT_IN_PARTY_ANY_MORE)
        player.notify_for_good(TEXT_NOT_IN_PARTY_ANY_MORE)

    @answers('PartySetReady')
    async def set_ready(self, is_ready):
        self.need_party()
        self.party.ready = self.party.ready | {self} if is_ready else self.party.ready - {self}
        self.party.tell('PartyPlayerReady', self.party.id, self.number, is_ready)

    # --------------------------------------------------------------------------------------------- missions

    def find_missions(self):
        return [map.id for map in self.realm.world.maps.values()
                if map.kind and not map.arena and map is not self.ticket.map]

    @answers('PartyAskMaps')
    async def list_missions(self):
        """One mission is no choice."""
        missions = self.find_missions()
        self.send('PartyMaps', missions if len(missions) > 1 else [], [])

    @answers('PartyEnter')
    async def enter_any(self, value):
        self.begin_mission(next(iter(self.find_missions()), None))

    @answers('PartyEnterMap')
    async def enter_mission(self, map, option, value):
        self.begin_mission(map)

    def begin_mission(self, map, arenas=()):
        self.check_leads('PartyEnterRefused')
        if self.party.start or self.leads_too_early or map not in [*self.find_missions(), *(arena.id for arena in arenas)]:
            self.refuse_party(PartyResult.CANNOT_NOW, 'the party enters a mission already, has had no time to leave, or there is none',
                              'PartyEnterRefused')
        self.party.start = asyncio.get_running_loop().call_later(STARTS, self.start_mission, self.party, map)
        self.party.show_start(self.party.players)
        stay = [player.name for player in self.party.players if player.only_follows and self.realm.world.maps[map].arena]
        for player in self.party.players if self.ticket.account.makes_news(len(stay)) else [self]:
            for name in stay:
                player.tell(ChatChannel.GAME, coded.text(TEXT_STAYS_OUT_OF_BATTLES, name))

    def start_mission(self, party, map):
        if not party.players or party.leader.has_left:      # for another map, or to watch a match
            return party.end_start()
        party.start = None
        party.leader.came_to_lead = False       # the others could have stayed
        party.on_mission = not self.realm.world.maps[map].arena
        party.leader.travel(map)
        party.on_mission = False

    @answers('PartyCancelStart')
    async def cancel_start(self):
        """The others hear who doesn't want to, but not again and again: who leads them could begin anew each time."""
        if self.party and self.party.start:         # else somebody was faster
            self.party.end_start()
            others = [player for player in self.party.players if player is not self]
            for player in others if others and self.ticket.account.takes_attention(MOST_HEARD, 'declined_until') else ():
                player.notify(TEXT_DECLINES, self.name)
        self.send('PartyCancelResult', PartyResult.DONE)

    @answers('PartyAddHenchman')
    async def add_henchman(self, agent):
        self.check_leads()
        henchman = expect(self.find(agent), f'there is no agent {agent}')
        if not henchman.can_be_hired or henchman in self.party.henchmen:
            self.refuse_party(PartyResult.CANNOT_NOW, f'{henchman.name} is no henchman')
        if self.party.size == MOST:
            self.refuse_party(PartyResult.TOO_LARGE, 'the party is full')
        self.party.add_henchman(henchman)

    @answers('PartyRemoveHenchman')
    async def remove_henchman(self, agent):
        self.check_leads()
        henchman = next((henchman for henchman in self.party.henchmen if henchman.id == agent), None)
        self.party.remove_henchman(expect(henchman, f'agent {agent} is not in the party'))
        if henchman.master:
            henchman.master.dismiss_henchman(henchman)

    @command('party')
    def be_invited(self, name):
        """NAME, who then invites you"""
        self.find_neighbour(name).invite(self)
        return f'{name} invites {self.name}'
