"""The authentication server: accounts, their characters, and the way to a game server.

One request of the client waits for the next, so everything that carries a request id must be answered.
"""

import asyncio
import secrets
import struct
import time
import zlib

import ciphers
import coded
import wire
from connection import Ended, MessageConnection, answers, expect
from shared import read_table
from texts import TEXT_IS_AWAY, TEXT_IS_BUSY, TEXT_TOO_MUCH_AT_ONCE
from world import CREATION, Account, Character, District, Ticket
from words import (AddressState, CharacterState, ChatChannel, FriendKind, FriendStatus, ServerResult as Result,
                   TransferKind)

AGREEMENTS = [row.version for row in read_table('Eula').values()]       # by region
CARD_SIDE = 9
PIECE = 4096                        # of a file
NEW_ACCOUNTS = 100                  # that one address, or another user of this machine, may make while the realm runs
MOST_ACCOUNTS = 2000                # that there may be at all: the realm writes them each minute
FREE_TRIES, LONGEST_WAIT = 5, 20    # wrong passwords for one account from one address; for each other, so many seconds more, at most,
FORGETS, MOST_TRIED = 600, 10000    # until there was none for so long. So many accounts and addresses are known at once
MOST_CLIENTS = 3                    # of an account, as each that leaves is told to all friends. One more logs out the first
MOST_FRIENDS = 100                  # on the lists of each
MOST_SETTINGS = 1024                # bytes, as many as a client hears when it logs in
MAY_WAIT = {FriendStatus.AWAY: TEXT_IS_AWAY, FriendStatus.BUSY: TEXT_IS_BUSY}         # what whoever whispers to them is told
EVERYTHING = b'\xFF' * 8            # of the contents that an account may own
NO_BLOCK = bytes(16)

# Messages that tell something and ask for nothing.
NOTICES = {'AuthNames', 'AuthPlayerStatus', 'AuthSystemInfo', 'AuthChatText', 'AuthSystemVersion'}

# All that whoever isn't logged in may say. Clients ask for the card's values last, when the player has agreed to the rest.
BEFORE_LOGIN = {'AuthKeepAlive', 'AuthBuild', 'AuthDataFileCrc', 'AuthLanguage', 'AuthCreateAccount', 'AuthLogin', 'AuthLoginTyped',
                'AuthSecondaryAuth', 'AuthLoginSetting', 'AuthLoginText', 'AuthLogout', 'AuthChatText'}


class AuthenticationConnection(MessageConnection):
    NAME = 'authentication'
    PREAMBLE = 16
    PROTOCOL = 3
    STEPS = MessageConnection.STEPS | {'address': ('wrong-address',)}
    language = 0                    # English, unless the client says otherwise
    status = FriendStatus.OFFLINE
    proof = bytes(16)               # that the client has logged in: nobody else knows it
    machine = None                  # on which the client runs: it makes an id there once
    settings = None                 # as far as they have come, once their size is known

    def greet(self):
        self.account = Account()     # nobody's, until the log-in
        self.character = None
        self.server_value = secrets.randbits(32)

    def end(self):
        self.leave()

    def enter(self, account, character):
        self.leave()
        others = [client for client in self.realm.world.clients if client.account is account]
        if len(others) >= MOST_CLIENTS:
            others[0].log(f'{account.name} is logged out here: {MOST_CLIENTS} others came later')
            others[0].leave()
        self.account, self.character = account, character
        account.played = character.name if character else account.played
        self.realm.world.clients.append(self)
        self.tell_status(FriendStatus.ONLINE)

    def leave(self):
        if self in self.realm.world.clients:
            self.realm.world.clients.remove(self)       # the player may be here by another connection
            self.tell_status(FriendStatus.OFFLINE)
        self.realm.world.logins.pop(self.proof, None)
        self.realm.world.entrants.pop(self, None)
        self.account, self.character = Account(), None

    def tell_status(self, status):
        """To those whose lists have the character, and to the guild: also to the player, whose own row it lists."""
        former, self.status = self.status, status
        if not self.character:
            return
        if status == FriendStatus.OFFLINE != former:        # also who chooses another character
            self.character.left_at = int(time.time())
        name, world = self.character.name, self.realm.world
        world.tell_friends(name, *(character.name for character in self.account.characters))
        presence = world.find_presence([name])[name]
        for member in world.find_members(world.find_guild(name)):
            if member.party or member.ticket.observes:      # whoever still loads a map is told of all members then
                member.tell_presence(name, *presence)

    def done(self, request, code=Result.DONE):
        self.send('AuthDone', request, code)

    async def answer(self, function, message, fields):
        """The client may have lost its connection since it logged in, or owe the values of the card."""
        if self in self.realm.world.clients or message in BEFORE_LOGIN:
            return await super().answer(function, message, fields)
        return self.refuse(Result.NOT_LOGGED_IN, message, fields)

    def refuse(self, code, message, fields):
        if message not in NOTICES and fields:
            self.done(fields[0], code)

    def answer_other(self, message, fields):
        self.refuse(Result.IMPOSSIBLE, message, fields)

    def knows_password(self, account, client_value, challenge):
        return account and challenge == ciphers.challenge_digest(client_value, self.server_value, account.credential)

    async def check_password(self, account, name, *proof):
        """Whoever tries one after the other waits for the answer, also for a good one, or they could hang up and try the next; and on
        several lines for one answer after the other. Nobody else does, so that nobody is kept out by others."""
        tried, who, now = self.realm.world.tried_passwords, (self.whose, name.lower()), time.monotonic()
        count, last, turn = tried.pop(who, (0, now, asyncio.Lock()))
        count = count + 1 if now < last + FORGETS else 1
        tried[who] = count, now, turn
        if len(tried) > MOST_TRIED:
            del tried[next(iter(tried))]
        async with turn:
            if count > FREE_TRIES and self.has_hung_up:
                raise Ended('it waits no longer')
            await asyncio.sleep(min(max(count - FREE_TRIES, 0), LONGEST_WAIT))
        if is_right := self.knows_password(account, *proof):
            tried.pop(who, None)
        return is_right

    def send_account(self, request, account, character):
        block = character.block if character else NO_BLOCK
        has_agreement = account.agreed is None and account.region < len(AGREEMENTS)
        agreed = AGREEMENTS[account.region] if has_agreement else account.agreed or 0
        self.send('AuthLogin', request, account.region, 0, EVERYTHING, EVERYTHING, self.proof, block, 0, account.list_features(),
                  agreed, account.renamed)

    def needs_card(self, account):
        """Clients that have lost their connection log in again by themselves, and ask the player for nothing."""
        world = self.realm.world
        return account.card and not (self.machine and world.machines.get(account) == self.machine and world.is_played(account))

    # ---------------------------------------------------------------------------------------------- the connection

    @answers('AuthKeepAlive')
    async def keep_alive(self, clock):
        self.send('AuthKeepAlive', clock)

    @answers('AuthBuild')
    async def build(self, build, machine):
        self.machine = machine
        no_portal = 0
        self.send('AuthHello', self.server_value, self.realm.world.region, no_portal, no_portal)

    @answers('AuthDataFileCrc')
    async def data_checksum(self, checksum):
        """Sends the news unless the client has them, also that there are none. They aren't packed, which their size tells."""
        news = self.realm.world.news
        if zlib.crc32(news) != checksum:
            file = struct.pack('<II', len(news), zlib.crc32(news)) + news
            for start in range(0, len(file), PIECE):
                self.send('AuthDataFile', file[start:start + PIECE])
        self.send('AuthDataFile', b'')

    # ---------------------------------------------------------------------------------------------- the account

    @answers('AuthLogin')
    async def log_in(self, request, client_value, challenge, name, character, second_name):
        account = self.realm.world.find_account(name)
        if not await self.check_password(account, name, client_value, challenge):
            self.log(f'wrong name or password for {name}')
            return self.done(request, Result.WRONG_PASSWORD)
        if account.banned:
            return self.send('AuthBan', request, account.banned, account.reason, Result.SUSPENDED)
        chosen = account.find(character) or account.chosen
        self.leave()
        self.proof = secrets.token_bytes(len(self.proof))
        for each in sorted(account.characters, key=lambda each: each is not chosen):    # clients take the first as chosen
            is_town = not self.realm.world.find_place(each).kind
            self.send('AuthCharacter', request, each.block, each.status, each.name, each.summarize(is_town))
        self.send('AuthSettings', request, account.settings)
        if self.needs_card(account):        # before which nobody could change the address, as clients would offer
            self.realm.world.entrants[self], self.fields = (account, chosen), secrets.SystemRandom().sample(range(CARD_SIDE ** 2), 3)
            self.send('AuthMatrix', request, struct.pack('<3I', *self.fields))
        elif not account.confirmed:
            self.send('AuthNameKind', request, AddressState.UNCONFIRMED)
        self.send_account(request, account, chosen)
        self.done(request)
        if self not in self.realm.world.entrants:
            self.come_in(account, chosen)

    def come_in(self, account, character):
        self.enter(account, character)
        self.realm.world.logins[self.proof] = self
        for friend, kind in account.friends.items():
            self.send('AuthFriend', 0, kind, friend)
            self.realm.world.tell_of_friend(self, friend)
        self.log(f'{account.name} is logged in')

    @answers('AuthLoginTyped')
    async def log_in_with_password(self, request, client_value, challenge, name, password, character, second_name):
        await self.log_in(request, client_value, challenge, name, character, second_name)

    @answers('AuthLogout')
    async def log_out(self, value):
        self.log(f'{self.account.name} is logged out')
        self.leave()

    @answers('AuthCreateAccount')
    async def create_account(self, request, name, credential, text):
        world = self.realm.world
        account, proof = self.find_new_account(name), ciphers.challenge_digest(0, self.server_value, credential)
        if not account or not await self.check_password(account, name, 0, proof):
            account = Account(name, region=world.region)
            if refusal := world.refuse_account(name) or self.count_new_account(account):
                return self.done(request, refusal)
            account.credential = credential
            world.accounts.append(account)
            world.change.set()
        self.enter(account, None)
        self.send_account(request, account, None)
        self.done(request)

    def find_new_account(self, name):
        """That the player has just made, if the line broke before the client knew, and asks for it again."""
        account = self.realm.world.find_account(name)
        is_own = (self.whose, account) in self.realm.world.new_accounts
        return account if is_own and not account.characters else None

    def count_new_account(self, account):
        """Who isn't logged in could else fill the realm with them."""
        world = self.realm.world
        if len(world.accounts) >= MOST_ACCOUNTS:
            self.log(f'there are {MOST_ACCOUNTS} accounts, and no more')
            return Result.IMPOSSIBLE
        if [whose for whose, _ in world.new_accounts].count(self.whose) >= NEW_ACCOUNTS:
            self.log(f'{self.whose} has made {NEW_ACCOUNTS} accounts, and makes no more')
            return Result.IMPOSSIBLE
        world.new_accounts.append((self.whose, account))
        return Result.DONE

    @answers('AuthLoginSetting')
    async def agree(self, version):
        self.account.agreed = version
        self.log(f'{self.account.name} has agreed to version {version}')

    @answers('AuthSecondaryAuth')
    async def send_mail_again(self, request):
        self.done(request)

    @answers('AuthLoginText')
    async def check_card(self, request, text):
        """Once for each log-in. What the player has agreed to on the way there counts from then on."""
        account, character = self.realm.world.entrants.pop(self, (None, None))
        if not account:
            return self.done(request, Result.NOT_LOGGED_IN)
        if text != ''.join(f'{field:02}' for field in self.fields):
            self.log(f'wrong values of the card for {account.name}')
            return self.done(request, Result.SECURITY_CODE_WRONG)
        account.agreed = self.account.agreed or account.agreed
        self.realm.world.machines[account] = self.machine
        if not account.confirmed:
            self.send('AuthNameKind', request, AddressState.UNCONFIRMED)
        self.done(request)
        self.come_in(account, character)

    @answers('AuthChangeAccount')
    async def change_account_name(self, request, client_value, challenge, credential, name):
        account = self.account
        if not await self.check_password(account, account.name, client_value, challenge):
            return self.done(request, Result.WRONG_PASSWORD)
        if self.account is not account:         # another client took this one's place meanwhile
            return self.done(request, Result.NOT_LOGGED_IN)
        if refusal := name and self.realm.world.refuse_account(name, self.account):
            return self.done(request, refusal)
        self.account.name, self.account.credential = name or self.account.name, credential
        self.realm.world.change.set()
        self.send_others_away()         # they may know only the former password, also those who are still on the way to a map
        for ticket in self.realm.world.tickets.values():
            ticket.is_used = ticket.is_used or ticket.account is self.account
        self.done(request)

    @answers('AuthChangePassword')
    async def change_password(self, request, client_value, challenge, credential):
        await self.change_account_name(request, client_value, challenge, credential, '')

    @answers('AuthSettings')
    async def store_settings(self, request, size):
        """The former ones count until all of these are there."""
        if size > MOST_SETTINGS:
            return self.done(request, Result.IMPOSSIBLE)
        self.settings_size, self.settings = size, b''
        if not size:                 # no piece follows
            await self.store_settings_piece(request, b'')

    @answers('AuthSettingsPart')
    async def store_settings_piece(self, request, piece):
        if self.settings is None:
            return self.done(request, Result.IMPOSSIBLE)
        self.settings = (self.settings + piece)[:self.settings_size]
        if len(self.settings) == self.settings_size:
            self.account.settings, self.settings = self.settings, None
            self.done(request)

    @answers('AuthPersonalData')
    async def get_personal_data(self, request):
        self.send('AuthPersonalData', request, *self.account.personal_data)

    @answers('AuthSetPersonalData')
    async def set_personal_data(self, request, *texts):
        self.account.personal_data = texts
        self.realm.world.change.set()
        self.done(request)

    # ---------------------------------------------------------------------------------------------- its characters

    @answers('AuthSelectCharacter')
    async def play_character(self, request, name):
        character = self.account.find(name)
        if not character:
            return self.done(request, Result.CHARACTER_IS_GONE)
        self.enter(self.account, character)
        self.send_account(request, self.account, character)
        self.done(request)

    @answers('AuthCharacterFlag')
    async def delete_character(self, request, name):
        """Unless another client plays it: all that the player did from then on would be lost."""
        character, world = self.account.find(name), self.realm.world
        if not character:
            return self.done(request, Result.CHARACTER_IS_GONE)
        if world.plays(character):
            return self.done(request, Result.CHARACTER_IS_IN_GAME)
        world.delete(self.account, character)
        self.done(request)

    @answers('AuthCharacterData')
    async def store_character(self, request, name, summary):
        character = self.account.find(name)
        if not character:
            return self.done(request, Result.IMPOSSIBLE)
        character.summary = summary
        self.done(request)

    @answers('AuthRenameCharacter')
    async def rename_character(self, request, old, new):
        """One who needs another name. Whether it works."""
        return self.rename(request, old, new, is_paid=False)

    def rename(self, request, old, new, is_paid):
        character, world = self.account.find(old), self.realm.world
        if not character:
            return self.done(request, Result.CHARACTER_IS_GONE)
        if not (self.account.renamed < self.account.renames if is_paid else character.status):
            return self.done(request, Result.IMPOSSIBLE)
        if world.plays(character):          # with others, who see the former name
            return self.done(request, Result.CHARACTER_IS_IN_GAME)
        if refusal := world.refuse_name(new, character):
            return self.done(request, refusal)
        world.rename(self.account, character, new)
        character.status = CharacterState.FINE
        self.done(request)
        return True

    @answers('AuthRenameCharacter2')
    async def rename_character_paid(self, request, old, new):
        if self.rename(request, old, new, is_paid=True):
            self.account.renamed += 1

    @answers('AuthCharacterSelect')
    async def offers(self, request):
        self.send('AuthQuery', request, self.account.offers)
        self.done(request)

    # ---------------------------------------------------------------------------------------------- to other players

    @answers('AuthChatText')
    async def whisper(self, text):
        """To whoever stands before the first comma, behind the channel's character."""
        name, _, words = text[1:].partition(',')
        other = self.realm.world.find_friend(name)
        if self not in self.realm.world.clients:
            return self.send('AuthTextsNotice', Result.LOG_IN_AGAIN, 0, name, '')
        if not self.realm.world.find_character(name):     # a mistyped name: the client would offer one that it heard of
            self.send('AuthTextsNotice', Result.NO_SUCH_CHARACTER, 0, name, '')
        elif self.account.find(name):
            self.send('AuthTextsNotice', Result.NO_WHISPER_TO_YOURSELF, 0, name, '')
        elif not self.character or not other or other.status == FriendStatus.OFFLINE:
            self.send('AuthTextsNotice', Result.NOT_ONLINE, 0, name, '')
        elif self.realm.world.ignores(other.character.name, self.character.name):
            self.send('AuthTextsNotice', Result.IGNORES_YOU, 0, name, '')
        elif not self.account.takes_attention():
            if player := self.realm.world.find_player(self.character.name):
                player.tell_why_not(TEXT_TOO_MUCH_AT_ONCE)
        else:
            for client in self.realm.world.clients:     # a second one, in which nobody plays, shows them only later
                if client.account is other.account:
                    client.hear(self.character.name, words)
            if player := other.status in MAY_WAIT and self.realm.world.find_player(self.character.name):
                player.tell(ChatChannel.GAME, coded.text(MAY_WAIT[other.status], other.character.name))

    @answers('AuthLanguage')
    async def set_language(self, language):
        self.language = language

    @answers('AuthPlayerStatus')
    async def set_status(self, status):
        expect(status <= FriendStatus.AWAY, f'there is no status {status}')
        self.tell_status(status)

    @answers('AuthFriend')
    async def change_friend(self, request, kind, name):
        """Also takes somebody from the list."""
        world = self.realm.world
        character = world.find_character(name)
        if not character:
            # Who is gone from the realm's files can still be on the list.
            if kind != FriendKind.NONE or not self.account.friends.pop(name, None):
                return self.done(request, Result.NO_SUCH_CHARACTER)
            self.send('AuthFriend', request, kind, name)
            return self.done(request)
        if kind > FriendKind.TRADED:
            return self.done(request, Result.IMPOSSIBLE)
        if kind != FriendKind.NONE and character in self.account.characters:
            return self.done(request, Result.NOT_YOURSELF)
        friends = self.account.friends
        if kind != FriendKind.NONE and character.name not in friends and len(friends) >= MOST_FRIENDS:
            return self.done(request, Result.LIST_IS_FULL)
        if kind == FriendKind.NONE:
            friends.pop(character.name, None)
        else:
            friends[character.name] = kind
        self.send('AuthFriend', request, kind, character.name)
        self.done(request)          # after which clients take it for the character that is played
        if kind != FriendKind.NONE:
            world.tell_of_friend(self, character.name)

    @answers('AuthFriendNames')
    async def add_friend(self, request, kind, character, name):
        await self.change_friend(request, kind, character)

    def hear(self, sender, words):
        self.send('AuthTextNotice', 0, sender, words)

    # ---------------------------------------------------------------------------------------------- into the world

    @answers('AuthDistrictCounts')
    async def district_counts(self, request, kind, map, region):
        """By language."""
        found = {District(self.realm.world.region), *(district for place, district in self.realm.places if place == map)}
        self.send('AuthDistrictCounts', request, [(district.language, 1) for district in found if district.region == region & 0xFF])
        self.done(request)

    @answers('AuthTransfer')
    async def transfer(self, request, kind, map_id, number, region, language):
        character = self.character
        if kind == TransferKind.CREATION:
            character, place = character or Character('', block=NO_BLOCK), CREATION
        elif character:
            place = self.realm.world.find_place(character, map_id)
        else:                           # another client has deleted it
            return self.done(request, Result.CHARACTER_IS_GONE)
        if character.status != CharacterState.FINE and place is not CREATION:
            return self.done(request, Result.IMPOSSIBLE)
        self.send_others_away()
        # Who starts the client anew comes back to the party, wherever that is.
        lost = self.realm.world.take_lost(character) if place is not CREATION else None
        make = Ticket if place is CREATION else self.realm.world.make_ticket
        ticket = lost or make(self.account, character, place, district=District(self.account.region).choose(region, language))
        token, connect_value = self.realm.world.admit(ticket)
        self.realm.world.logins.pop(self.proof, None)       # it comes into the game by that
        place = ticket.map
        host, port = self.realm.game_address
        if await self.meet_fault('address'):
            host = host.rpartition('.')[0] + '.5'     # nobody listens there
        self.send('AuthTransfer', request, token, place.id, wire.pack_address(host, port), connect_value)
        self.done(request)

    def send_others_away(self):
        """Other clients that play the account, make a character for it, or would get the whispers; and those that owe the values of
        its card."""
        world = self.realm.world
        for player in world.find_players_of(self.account):
            player.give_way()
        others = [client for client in world.clients if client.account is self.account and client is not self]
        for client in others + [client for client, (account, _) in world.entrants.items() if account is self.account]:
            client.leave()

    @answers('AuthTransferToBlock')
    async def transfer_with_block(self, request, kind, map_id, value, region, guid):
        """Into that guild's hall: who left on a mission may have come from there. The guild may have ended since."""
        hall = next((guild.hall for guild in self.realm.world.guilds if guild.guid == guid), 0)
        town = self.character.town if self.character else 0
        await self.transfer(request, kind, hall or town or map_id, value, region, 0)

    # ---------------------------------------------------------------------------------------------- the store

    @answers('AuthStorePurchase')
    async def buy(self, request, *fields):
        if ciphers.open_credentials(fields[5], self.realm.keys) is None:
            return self.done(request, Result.IMPOSSIBLE)
        self.log('a purchase came with credentials that open')
        self.done(request)
