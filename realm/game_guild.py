"""Guilds: their members with ranks, news and allies. Members belong to them also while they are away."""

import asyncio
import time

import coded
from connection import Refused, answers, command, expect
from game_talk import QUESTION
from person import Person
from texts import (TEXT_ALLIANCE_IS_FULL, TEXT_DECLINES, TEXT_GUILD_HAS_JOINED, TEXT_GUILD_HAS_LEFT, TEXT_GUILD_IS_MEMBER,
                   TEXT_GUILD_IS_NEWCOMER, TEXT_GUILD_IS_OFFICER, TEXT_GUILD_IS_SENIOR, TEXT_GUILD_LEADER_IS_OFFLINE, TEXT_GUILD_LEADS,
                   TEXT_GUILD_NAME_IS_TAKEN, TEXT_HAS_LEFT_PARTY, TEXT_IGNORES_YOU, TEXT_IS_IN_ALLIANCE_ALREADY,
                   TEXT_IS_IN_GUILD_ALREADY, TEXT_NOT_IN_GUILD_ANY_MORE, TEXT_NO_SUCH_GUILD, TEXT_NO_SUCH_PLAYER,
                   TEXT_ONLY_LEADING_GUILD_INVITES, TEXT_PARTY_IS_INVITED, TEXT_YOU_LEAD_GUILD)
from world import NAME, TAG, Guild, are_alike
from words import AgentEventKind as Event, AllianceRank, CharCliPiece, GuildFlags, GuildInvitationKind, GuildRank, GuildResult

LOWEST, OFFICER, LEADER = GuildRank.LOWEST, GuildRank.OFFICER, GuildRank.LEADER
MOST_ALLIES = 16            # guilds in an alliance
CAPE_LASTS = 2              # seconds, before its guild has another one: everybody who sees it sews it anew
NEWS, MOST_NEWS = 63, 100   # characters of a piece of news, and how many a guild keeps
RANKS = dict(zip(range(LOWEST, LEADER + 1), (       # who has which one now
    TEXT_GUILD_IS_NEWCOMER, TEXT_GUILD_IS_MEMBER, TEXT_GUILD_IS_SENIOR, TEXT_GUILD_IS_OFFICER, TEXT_GUILD_LEADS)))


def invitation(guild, inviter, kind=GuildInvitationKind.MEMBER):
    return 'GuildInvitation', guild.guid, guild.name, guild.tag, inviter, 0, 0, kind


class Guilds(Person):
    language = 0                    # English, unless the client says otherwise

    @property
    def guild(self):
        return self.realm.world.find_guild(self.name)

    def description(self, guild):
        return guild.describe(GuildFlags.IS_HOST if guild.hall == self.place.map.id else 0)

    def describe_guild(self, guild):
        self.send(*self.description(guild))

    def tell_presence(self, name, away, is_here):
        """A member comes or goes, perhaps the player."""
        self.send('GuildMemberValues', away, int(is_here))
        self.send('GuildMemberCommit', name)

    def show_guild(self):
        guild, host = self.guild, self.realm.world.find_host(self.place.map)
        if host and host is not guild:
            self.describe_guild(host)
        self.send('GuildReset')             # what the client knows from another map
        if guild:
            self.show_own_guild(guild)
        self.show_invitations()

    def show_own_guild(self, guild):
        self.describe_guild(guild)
        self.send('OwnGuild', guild.number, guild.guid, guild.members[self.name])
        if guild.hall:
            self.send('GuildHall', guild.hall)
        for message in self.realm.world.introduce_members(guild, guild.members):
            self.send(*message)
        if guild.message:
            author = guild.author if guild.author in guild.members else f'[{guild.tag}]'      # who may have left
            self.send('GuildMessage', self.read(guild.message), author)
        for event, news in enumerate(guild.news):
            self.send('GuildNews', event, self.read(news)[:NEWS])
        self.show_allies(guild)

    def show_invitations(self):
        """Those that still wait for an answer."""
        own = self.guild
        for guild in self.realm.world.guilds:
            if not own and self.name in guild.invited:
                self.show_invitation(guild)
            elif own in guild.asked and own.members[self.name] == LEADER:
                leader = max(guild.members, key=guild.members.get)
                self.send(*invitation(guild, leader, GuildInvitationKind.ALLIANCE))

    def show_invitation(self, guild):
        self.send(*invitation(guild, guild.invited[self.name]))

    def hide_asking(self, guild):
        """From who leads that guild no longer."""
        for other in self.realm.world.find_asking(guild):
            self.send('GuildInvitationRemove', other.guid, GuildInvitationKind.ALLIANCE)

    @answers('TextLanguageSet')
    async def change_language(self, language):
        """What is said of the guild doesn't travel as numbers, as most texts do."""
        self.language = language
        if self.guild and (self.party or self.ticket.observes):      # else the player is told of the guild on entering
            self.send('OwnGuildLeft')           # the client forgets the news, but no invitations, of which the player has heard
            self.show_own_guild(self.guild)

    def show_holders(self):
        """Who holds which map."""
        for guild in self.realm.world.guilds:
            for map in guild.holds:
                self.send('MapHolderAdd', map, 0, 0, 0, guild.name, guild.tag, *guild.emblem)
        self.send('MapHoldersEnd', 0, 0)

    def read(self, news):
        """What the realm tells, in the player's language. What people write stays as it is, but for the world's file."""
        entry, name = news if isinstance(news, tuple) else (coded.KNOWN.get(news), '')
        return coded.translate(self.language, entry, name) if entry else news

    def tell_news(self, guild, entry, name):
        guild.news = [*guild.news, (entry, name)][-MOST_NEWS:]
        for member in self.realm.world.find_members(guild):
            member.send('GuildNews', len(guild.news) - 1, member.read(guild.news[-1])[:NEWS])

    def check_rank(self, rank, transaction):
        guild = self.guild
        if not guild or guild.members[self.name] < rank:
            self.fail(transaction, GuildResult.RANK_TOO_LOW, 'the rank in the guild is too low')
        return guild

    def fail(self, transaction, code, reason):
        self.send('GuildResult', transaction, code)
        raise Refused(reason)

    def find_member(self, guild, name, transaction):
        if name not in guild.members or name == self.name:
            self.fail(transaction, GuildResult.CANNOT, f'{name} is no other member')

    def set_rank(self, guild, name, rank):
        """Only the last one of each is kept among the news: ranks that change without end would take the place of all others."""
        self.realm.world.set_guild_rank(guild, name, rank)
        guild.news = [news for news in guild.news if news not in [(text, name) for text in RANKS.values()]]
        self.tell_news(guild, RANKS[rank], name)

    def join_guild(self, guild):
        """And lead it, if nobody does."""
        guild.members[self.name] = LOWEST if LEADER in guild.members.values() else LEADER
        for other in self.realm.world.guilds:       # the client forgets them, too
            other.invited.pop(self.name, None)
        introduction, = self.realm.world.introduce_members(guild, [self.name])
        for member in self.realm.world.find_members(guild):
            if member is not self:
                member.send(*introduction)
        self.show_guild()
        self.wear_cape()
        self.tell_news(guild, TEXT_GUILD_HAS_JOINED, self.name)

    def cape(self, event=Event.GUILD):
        """The messages that show it: who sees it may not have heard of the guild."""
        if not (guild := self.guild):
            return [('AgentEvent', event, self.agent.id, 0)]
        return [self.description(guild), ('AgentEvent', event, self.agent.id, guild.number),
                ('AgentEmblemShown', self.agent.id, self.agent.shows(CharCliPiece.CAPE))]

    def wear_cape(self, event=Event.GUILD):
        """Whoever still loads the map, or only watches there, has no body."""
        if self.life:
            self.place.tell(*self.cape(event))

    def may_leave(self, guild):
        return guild.members[self.name] != LEADER or len(guild.members) == 1

    def dismiss_member(self, guild, name):
        member = self.realm.world.find_player(name)
        del guild.members[name]
        self.realm.world.tell_guild(guild, 'GuildMemberRemove', name)
        if member:
            member.wear_cape()
            member.send('OwnGuildLeft')
        self.tell_news(guild, TEXT_GUILD_HAS_LEFT, name)
        if not guild.members:
            self.hide_asking(guild)
            self.realm.world.remove_guild(guild)

    def leave_hall(self, guilds):
        """Of one of these former allies, without those whom the player leads there: clients show the way out to its people only."""
        host = next((guild for guild in guilds if guild.hall and guild.hall == self.ticket.map.id), None)
        is_at_home = self.guild and host in self.guild.allies
        if host and self.party and not (is_at_home or self.has_left or self.only_follows):
            if self.party.leader is self and len(self.party.players) > 1:
                self.part(TEXT_HAS_LEFT_PARTY)
            self.go_home()

    @answers('TravelToGuild')
    async def travel_to_hall(self, guid, from_event):
        """Members go, and allies; who leads a party takes its guests along."""
        host = next((guild for guild in self.realm.world.guilds if guild.guid == guid), None)
        expect(host and host.hall, 'that guild has no hall')
        expect(self.realm.world.is_at_home(self.name, self.realm.world.maps[host.hall]), f'{host.name} asks nobody else in')
        self.travel(host.hall)

    # ---------------------------------------------------------------------------------------------- ranks

    @answers('GuildSetLeader')
    async def set_leader(self, transaction, name):
        guild = self.check_rank(LEADER, transaction)
        self.find_member(guild, name, transaction)
        self.set_rank(guild, name, LEADER)
        self.set_rank(guild, self.name, OFFICER)
        if leader := self.realm.world.find_player(name):
            leader.notify(TEXT_YOU_LEAD_GUILD)
        self.send('GuildResult', transaction, 0)

    @answers('GuildPromote')
    async def promote(self, transaction, name):
        self.change_guild_rank(self.check_rank(OFFICER, transaction), transaction, name, 1)

    @answers('GuildDemote')
    async def demote(self, transaction, name):
        self.change_guild_rank(self.check_rank(LEADER, transaction), transaction, name, -1)

    def change_guild_rank(self, guild, transaction, name, change):
        self.find_member(guild, name, transaction)
        rank = guild.members[name] + change
        if not LOWEST <= rank < guild.members[self.name]:
            self.fail(transaction, GuildResult.CANNOT, f'{name} can not have rank {rank}')
        self.set_rank(guild, name, rank)
        self.send('GuildResult', transaction, 0)

    @answers('GuildExpel')
    async def expel(self, transaction, name):
        guild = self.check_rank(OFFICER, transaction)
        self.find_member(guild, name, transaction)
        if guild.members[name] >= guild.members[self.name]:
            self.fail(transaction, GuildResult.RANK_TOO_LOW, f'{name} has as high a rank')
        self.dismiss_member(guild, name)
        self.send('GuildResult', transaction, 0)
        if member := self.realm.world.find_player(name):
            member.notify_for_good(TEXT_NOT_IN_GUILD_ANY_MORE)
            member.leave_hall(guild.allies)

    @answers('GuildLeave')
    async def leave_guild(self, transaction):
        guild = self.check_rank(LOWEST, transaction)
        if not self.may_leave(guild):
            self.fail(transaction, GuildResult.CANNOT, 'somebody else must lead the guild first')
        self.dismiss_member(guild, self.name)
        self.send('GuildResult', transaction, 0)
        self.leave_hall(guild.allies)

    @answers('GuildSetMessage')
    async def set_guild_message(self, transaction, text):
        guild = self.check_rank(OFFICER, transaction)
        self.check_is_heard(transaction)        # all members read it in their chats
        guild.message, guild.author = text, self.name
        self.realm.world.tell_guild(guild, 'GuildMessage', text, self.name)
        self.send('GuildResult', transaction, 0)

    # ---------------------------------------------------------------------------------------------- invitations

    def check_is_heard(self, transaction):
        if not self.takes_attention(QUESTION):
            self.fail(transaction, GuildResult.TOLD, 'others have heard enough for now')

    @answers('GuildInvite')
    async def invite_into_guild(self, transaction, name, category):
        if category == GuildInvitationKind.ALLIANCE:
            return self.ask_guild(transaction, name)
        guild = self.check_rank(OFFICER, transaction)
        guest = self.realm.world.find_player(name)
        hindrance = (TEXT_NO_SUCH_PLAYER if not guest else TEXT_IS_IN_GUILD_ALREADY if guest.guild
                     else TEXT_PARTY_IS_INVITED if guest.name in guild.invited
                     else TEXT_IGNORES_YOU if self.realm.world.ignores(guest.name, self.name) else None)
        if hindrance:
            self.tell_why_not(hindrance, guest.name if guest else name)
            self.fail(transaction, GuildResult.TOLD, f'{name} can not be invited')
        if category != GuildInvitationKind.MEMBER:
            self.fail(transaction, GuildResult.CANNOT, f'{name} can not be invited')
        self.check_is_heard(transaction)
        guild.invited[guest.name] = self.name
        guest.show_invitation(guild)
        return self.send('GuildResult', transaction, 0)

    @answers('GuildInvitationTakeBack')
    async def take_back_guild_invitation(self, transaction, category, name):
        guild = self.check_rank(OFFICER, transaction)
        if category == GuildInvitationKind.ALLIANCE:
            return self.end_asking(guild, self.realm.world.find_guild_called(name), transaction)
        if not guild.invited.pop(name, None):
            self.fail(transaction, GuildResult.GONE, f'{name} is not invited')
        if guest := self.realm.world.find_player(name):
            guest.send('GuildInvitationRemove', guild.guid, GuildInvitationKind.MEMBER)
        return self.send('GuildResult', transaction, 0)

    def end_guild_invitation(self, transaction, guid):
        guild = next((guild for guild in self.realm.world.guilds if guild.guid == guid), None)
        if not guild or not guild.invited.pop(self.name, None):
            self.fail(transaction, GuildResult.GONE, 'no such guild has invited')
        self.send('GuildInvitationRemove', guid, GuildInvitationKind.MEMBER)
        return guild

    @answers('GuildInvitationAccept')
    async def accept_guild_invitation(self, transaction, guid, category):
        if category == GuildInvitationKind.ALLIANCE:
            return self.join_allies(self.find_asking(transaction, guid), transaction)
        if self.guild:
            self.fail(transaction, GuildResult.CANNOT, 'one can only be in one guild')
        self.join_guild(self.end_guild_invitation(transaction, guid))
        return self.send('GuildResult', transaction, 0)

    @answers('GuildInvitationDecline')
    async def decline_guild_invitation(self, transaction, guid, category):
        if category == GuildInvitationKind.ALLIANCE:
            return self.end_asking(self.find_asking(transaction, guid), self.guild, transaction)
        hosts = {guild.guid: guild.invited.get(self.name) for guild in self.realm.world.guilds}
        self.end_guild_invitation(transaction, guid)
        if host := self.realm.world.find_player(hosts[guid]):
            host.notify(TEXT_DECLINES, self.name)
        return self.send('GuildResult', transaction, 0)

    # ---------------------------------------------------------------------------------------------- allies

    def show_allies(self, guild):
        if len(guild.allies) == 1:
            return
        for ally in guild.allies:
            if ally is not guild:
                self.describe_guild(ally)
            self.send('AllianceAdd', ally.number, ally.guid, AllianceRank.LEADS if ally is guild.allies[0] else AllianceRank.MEMBER, 0)

    def find_leader(self, guild):
        return next((member for member in self.realm.world.find_members(guild) if guild.members[member.name] == LEADER), None)

    def ask_guild(self, transaction, name):
        guild = self.check_rank(LEADER, transaction)
        guest = self.realm.world.find_guild_called(name)
        leader = guest and self.find_leader(guest)
        hindrance = (TEXT_NO_SUCH_GUILD if not guest else TEXT_ONLY_LEADING_GUILD_INVITES if guild.allies[0] is not guild
                     else TEXT_IS_IN_ALLIANCE_ALREADY if len(guest.allies) > 1
                     else TEXT_ALLIANCE_IS_FULL if len(guild.allies) >= MOST_ALLIES
                     else TEXT_PARTY_IS_INVITED if guest in guild.asked
                     else TEXT_GUILD_LEADER_IS_OFFLINE if not leader else None)
        if hindrance:
            self.tell_why_not(hindrance, guest.name if guest else name)
            self.fail(transaction, GuildResult.TOLD, f'{name} can not be an ally')
        if guest is guild:
            self.fail(transaction, GuildResult.CANNOT, f'{name} can not be an ally')
        self.check_is_welcome(leader)
        self.check_is_heard(transaction)
        guild.asked.append(guest)
        leader.send(*invitation(guild, self.name, GuildInvitationKind.ALLIANCE))
        self.send('GuildResult', transaction, 0)

    def find_asking(self, transaction, guid):
        own = self.check_rank(LEADER, transaction)
        guild = next((guild for guild in self.realm.world.guilds if guild.guid == guid and own in guild.asked), None)
        if not guild:
            self.fail(transaction, GuildResult.GONE, 'no such guild has asked')
        return guild

    def take_back_asking(self, guild, guest):
        guild.asked.remove(guest)
        if leader := self.find_leader(guest):
            leader.send('GuildInvitationRemove', guild.guid, GuildInvitationKind.ALLIANCE)

    def end_asking(self, guild, guest, transaction):
        if guest not in guild.asked:
            self.fail(transaction, GuildResult.GONE, 'that guild is not asked')
        self.take_back_asking(guild, guest)
        self.send('GuildResult', transaction, 0)

    def join_allies(self, hosts, transaction):
        """From then on neither of them can accept another alliance, and only the hosts ask others."""
        guest = self.guild
        if len(guest.allies) > 1:
            self.fail(transaction, GuildResult.CANNOT, 'a guild is in one alliance only')
        if len(hosts.allies) >= MOST_ALLIES:            # others were faster
            self.tell_why_not(TEXT_ALLIANCE_IS_FULL)
            self.fail(transaction, GuildResult.TOLD, 'the alliance is full')
        for guild in self.realm.world.guilds:
            for asked in [asked for asked in guild.asked if guild is guest or asked in (hosts, guest)]:
                self.take_back_asking(guild, asked)
        self.send('GuildResult', transaction, 0)
        guest.allies = hosts.allies
        guest.allies.append(guest)
        self.realm.world.tell_allies(guest.allies)

    @answers('AllianceLeave')
    async def leave_alliance(self, transaction):
        guild = self.check_rank(LEADER, transaction)
        if guild.allies[0] is guild:
            self.fail(transaction, GuildResult.CANNOT, 'who leads an alliance stays')
        former = [*guild.allies]
        self.realm.world.leave_allies(guild)
        self.send('GuildResult', transaction, 0)
        for member in [member for ally in former for member in self.realm.world.find_members(ally)]:
            member.leave_hall(former)

    # ---------------------------------------------------------------------------------------------- new ones

    @answers('GuildRegister')
    async def found_guild(self, value, name, tag):
        guilds = self.realm.world.guilds
        is_taken = any(are_alike(name, guild.name) for guild in guilds)
        if not NAME.fullmatch(name) or not TAG.fullmatch(tag) or self.guild or is_taken:
            if is_taken:
                self.tell_why_not(TEXT_GUILD_NAME_IS_TAKEN)
            self.send('VendorRefused', 0)
            raise Refused(f'{self.name} can not found a guild {name}')
        guilds.append(Guild(name, tag))
        self.join_guild(guilds[-1])

    @answers('GuildSetEmblem')
    async def set_emblem(self, value, *emblem):
        guild = self.guild
        if not guild or guild.members[self.name] != LEADER:
            self.send('VendorRefused', 0)
            raise Refused('only who leads a guild can do that')
        await asyncio.sleep(guild.new_cape_at + CAPE_LASTS - time.monotonic())      # the client's window waits for the answer
        if guild.members.get(self.name) != LEADER:          # any more
            self.send('VendorRefused', 0)
            raise Refused('somebody else leads the guild now')
        guild.new_cape_at, guild.emblem = time.monotonic(), emblem
        for member in self.realm.world.find_members(guild):
            member.describe_guild(guild)
            member.send('GuildEmblemChange')
        for member in self.realm.world.find_members(guild):
            member.wear_cape(Event.NEW_CAPE)

    @command('guild')
    def be_invited_into_guild(self, name):
        """NAME, who then takes you into the own guild; an empty one ("") lets you leave yours"""
        if not name:
            guild = expect(self.guild, 'there is none to leave')
            expect(self.may_leave(guild), 'somebody else must lead it first')
            self.dismiss_member(guild, self.name)
            self.leave_hall(guild.allies)
            return f'{self.name} has no guild now'
        expect(not self.guild, f'{self.name} has a guild')
        guild = expect(expect(self.realm.world.find_player(name), f'{name} is not here').guild, f'{name} has no guild')
        guild.invited[self.name] = name
        self.show_invitation(guild)
        return f'{name} invites {self.name} into {guild.name}'

    @command('ally')
    def be_asked_as_ally(self, name):
        """NAME, whose guild then asks yours to be its ally"""
        guild = expect(self.guild, f'{self.name} has no guild')
        expect(self.realm.world.find_player(name), f'{name} is not here').ask_guild(0, guild.name)
        return f'the guild of {name} asks {guild.name}'
