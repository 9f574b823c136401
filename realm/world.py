"""What the realm's file says: accounts and their characters, maps, content, and what goes wrong."""

import asyncio
import inspect
import itertools
import math
import random
import re
import secrets
import struct
import time
import tomllib
import uuid
from collections import Counter
from dataclasses import dataclass, field

import ciphers
import coded
from connection import Refused
from inventory import KINDS, Inventory, Item, armour
from life import WORDS, populate
from place import Place, count_round, shows_piece
from shared import by_id, read_table
from texts import TEXT_GUILD_HAS_JOINED
from wire import check, fill
from words import (AccountFeature, AccountRegion, CharacterState, CharCliPiece, FriendKind, FriendStatus, GuildInvitationKind,
                   GuildRank, GuildStatus, InstanceKind, ItemSlot, LangId, ServerResult)

STYLE_CHANGES, FULL_CHANGES = AccountFeature.STYLE_CHANGES, AccountFeature.FULL_STYLE_CHANGES
FIRST_PIECE, PIECES, DYE = ItemSlot.COAT, 5, 1      # slots of clothes, and whose colours they have
SUMMARY, SHOWS_ALL = struct.Struct('<HHII4IIBI'), 1 << 14       # the head of one, and a bit that is the client's
TOURNAMENT = 3600           # seconds that one lasts: until the full hour
COMES_BACK = 600            # seconds, in which a party knows somebody who starts the client anew
MOST_HEARD, PAUSE = 20, 2.0     # lines of an account that others hear at once, and seconds for each after those
MOST_HURRIES = 5            # journeys in a row, on which one follows a party without a rest
# As clients let players type them, so that nobody looks like somebody else: of the Latin letters, only capitals begin a word, and stand
# nowhere else; there are digits in Korean names only. Tags of guilds have capitals anywhere.
LETTERS = r'A-Za-z0-9\uAC00-\uD7A3\u4E00-\u9FA5\u3041-\u3094\u30A1-\u30FA\u30FC'
TAG = re.compile(rf"(?!.*  )[{LETTERS}](?:[{LETTERS} '・]*[{LETTERS}])")
NAME = re.compile(r'(?!(.* )?[a-z])(?!.*[A-Za-z][A-Z])(?!(?=.*[0-9])[^\uAC00-\uD7A3]*$)' + TAG.pattern)
# What one takes for something else, each with that behind it: capitals and digits (| is any upright stroke), and kana, like others or
# like kanji.
ALIKE = str.maketrans(dict('I| l| 1| 0O へヘ べベ ぺペ りリ カ力 ロ口 ニ二 エ工 ト卜 ハ八 タ夕 ー一'.split()))
ACCOUNT_NAME = re.compile(r'[\w+\-.@;\\]+')


def are_alike(name, other):
    """Small letters or not, one would be taken for the other."""
    return name.lower() == other.lower() or name.translate(ALIKE).lower() == other.translate(ALIKE).lower()


def experience(level):
    """With which one leaves that level behind."""
    return (300 * level + 1700) * level if level < 22 else 15000 * level - 147400


def count_levels(points):
    """That so much experience has left behind."""
    return next(level for level in itertools.count() if points < experience(level + 1))


@dataclass
class Character:
    name: str
    map: int = 1
    profession: int = 1              # 1 to 10
    secondary_profession: int = 0
    level: int = 1                   # up to 31
    chapter: int = 1                 # 0 for characters that are for matches only
    appearance: int = 0              # the appearance word; its profession comes from above
    items: tuple = ()                # composite id and dye of what it wears; up to five
    owns: tuple = ()                 # kinds of items.toml; weapons are held while a hand is free
    gold: int = 0
    skills: tuple = ()               # that it knows; the first eight are in its bar
    status: int = CharacterState.FINE
    block: bytes = field(default_factory=lambda: uuid.uuid4().bytes)
    summary: bytes = b''             # what the character screen shows; the client sends a new one as the character changes
    described: str = ''              # its name in the world's file

    def __post_init__(self):
        self.look_like(self.appearance)
        self.bar = [(skill, 0) for skill in (*self.skills, *[0] * 8)[:8]]       # with their copies
        self.ranks = {}              # of attributes
        self.experience = experience(self.level - 1)
        self.skill_points = self.earned_points = 2      # those that trainers haven't had yet, and all
        self.quests = {}             # True once they are done
        self.is_greeted = self.is_advised = False       # in this session
        self.captured = ()           # skills of which it may learn one
        self.books = set()           # rows of Book.txt that it has handed in
        self.followed = 0            # the quest that the compass leads to
        self.title = 0               # the tier that others see; 0 for none
        self.seen = {}               # cells of each map, by its id
        self.company, self.pet = [], ''         # numbers of the heroes who come along, in their order, and the kind of the pet
        self.henchmen = ()           # who do so outside of towns: the name, model, profession and level of each
        self.unused = {}             # by their numbers, slots of the bar that they don't use by themselves: a bit for each
        self.modes = {}              # what heroes and pets were told, as game_heroes.py numbers them
        self.hero_gear, self.hero_bars, self.hero_professions = {}, {}, {}      # by their numbers; the second professions
        self.left_at = 0             # by time.time()
        self.town = 0                # from which it went into a guild's hall
        self.on_mission = False      # on its map; who comes back alone begins it anew
        self.missions = {}           # by when they end: enemies beaten there by the party and by oneself, and the morale
        self.deeds = {}              # that count for titles, by these, and others of game_looks.py
        self.streak = self.wins = 0  # matches won one after the other: now, and the most
        self.visibility = 0xFF       # which clothes others see, as the client says it
        self.preferences = b''       # as the client packs them
        self.inventory = Inventory()
        self.inventory.gold = self.gold
        clothes = [Item(armour(piece), color=dye) for piece, dye in self.items]
        for item in clothes + [Item(KINDS[kind]) for kind in self.owns]:
            self.inventory.wear_or_carry(item)
        self.summary = SUMMARY.pack(6, self.map, int.from_bytes(b'newb', 'big'), *[0] * 8)
        self.summary = self.summarize()

    def check(self):
        """Whoever plays it would wait without end for what can't be told."""
        self.check_name()
        for skill in self.skills:
            read_table('Skill')[skill]

    def check_name(self):
        """Which others are told."""
        check(*fill('GuildMemberAdd', name=self.name))

    def look_like(self, appearance):
        """Part of how somebody looks is their profession, whatever a client says."""
        self.appearance = appearance & ~(15 << 20) | self.profession << 20

    @property
    def clothes(self):
        """What people are known by: each piece, or None."""
        return self.inventory.equipment.slots[FIRST_PIECE:FIRST_PIECE + PIECES]

    def summarize(self, is_town=True):
        """As others see the character there now. Clients say it from time to time, and may have ended before, or while they still
        loaded the clothes."""
        if len(self.summary) < SUMMARY.size:
            return self.summary
        version, map, word, _, *guild, packed, _, _ = SUMMARY.unpack_from(self.summary)
        packed = packed & SHOWS_ALL | self.chapter | self.level << 4 | (self.chapter == 0) << 9 | self.secondary_profession << 10
        hidden = None if shows_piece(self.visibility, CharCliPiece.HEADGEAR, is_town) else self.inventory.equipment.slots[ItemSlot.CAP]
        worn = [item for item in self.clothes if item and item is not hidden]
        return SUMMARY.pack(version, map, word, self.appearance, *guild, packed, len(worn), 0) + b''.join(
            struct.pack('<HHB', item.kind.file, item.color, DYE) for item in worn)


@dataclass
class Hero:
    id: int                          # as data/tables/Hero.txt names them
    name: str
    model: int
    level: int = 10
    profession: int = 1
    secondary_profession: int = 0
    skills: tuple = ()               # in its bar
    character: Character = None      # that a mercenary is
    owns: tuple = ()                 # kinds of items.toml
    gear: Inventory = None           # of a player's own one
    pet: str = ''                    # a kind; it follows the hero
    joins_after: int = 0             # a quest
    is_woman: bool = False           # for languages whose professions have two names

    def make_gear(self):
        gear = Inventory()
        for kind in self.owns:
            gear.wear_or_carry(Item(KINDS[kind]))
        return gear


def count_tournaments():
    """The number of the one that goes on."""
    return int(time.time()) // TOURNAMENT


class Guild:
    taken = set()                        # numbers of those that there are
    numbers = count_round(lambda: Guild.taken)
    new_cape_at = -math.inf              # when it has chosen another one, by time.monotonic()

    def __init__(self, name, tag, members=(), message='', holds=(), hall=0,
                 emblem=(1, 2, 9, 0, 1, 2, 0)):
        """The first member leads it, the second is an officer. The hall is a map of its own."""
        self.number, self.guid = next(self.numbers), uuid.uuid4().bytes
        self.taken.add(self.number)
        self.name, self.tag, self.emblem = name, tag, tuple(emblem)
        self.members = dict(zip(members, itertools.chain((GuildRank.LEADER, GuildRank.OFFICER), itertools.repeat(GuildRank.LOWEST))))
        self.message, self.author = message, members[0] if members else ''
        self.invited = {}                # who has invited whom
        self.news = [(TEXT_GUILD_HAS_JOINED, name) for name in members[1:]]       # entries of data/texts, and about whom
        self.holds, self.hall = holds, hall
        self.allies = [self]             # the first of them leads; shared by all
        self.asked = []                  # guilds that it wants as allies
        self.victories = {}              # in matches, by tournaments
        self.described = ''              # its name in the world's file

    def describe(self, flags=0):
        status, region = GuildStatus.HAS_HALL if self.hall else GuildStatus.HAS_EMBLEM, AccountRegion.JAPAN
        faction, points, values = 0, 0, (0, 0, 0)
        return ('GuildDescribeInFull', self.number, self.guid, self.name, self.tag, status, region, *self.emblem,
                faction, points, *values, flags)

    def check(self):
        """Everybody is told of it, and would wait for that without end."""
        members = [fill('GuildMemberAdd', name=name) for name in self.members]
        for message in self.describe(), ('GuildMessage', self.message, ''), *members:
            check(*message)

    def count_victory(self):
        now = count_tournaments()
        self.victories = {now - 1: self.victories.get(now - 1, 0), now: self.victories.get(now, 0) + 1}

    def rename(self, old, new):
        self.members = {new if name == old else name: rank for name, rank in self.members.items()}
        self.author = new if self.author == old else self.author
        self.invited = {new if guest == old else guest: new if host == old else host for guest, host in self.invited.items()}


class Account:
    # Others read for so long what its characters say, or what is told of them, or that they decline, by time.monotonic().
    heard_until = told_until = declined_until = 0.0

    def __init__(self, name='', password='', character=(), region=AccountRegion.JAPAN, agreed=None, confirmed=True, card=False,
                 banned=0, reason=0, slots=4, renames=0, offers=0):
        self.name = name
        self.region, self.agreed = region, agreed        # to which version of the agreement; None: to any
        self.confirmed, self.card = confirmed, card      # the address; whether a security card is asked for
        self.banned, self.reason = banned, reason        # for so many minutes
        self.slots, self.renames = slots, renames        # for characters, besides two; how often one may rename them
        self.renamed = 0                 # how often one has renamed them
        self.offers = offers             # what the store wants to be shown beside the characters
        self.credential = ciphers.credential_digest(name, password)
        self.characters = [make(Character, values, described=values.get('name', '')) for values in character]
        self.played = ''             # the character that was chosen last
        self.block = uuid.uuid4().bytes
        self.settings = b''
        self.personal_data = ('',) * 7
        self.friends = {}            # kinds by the names of characters
        self.ignored_by = []         # blocks of accounts that ignore whoever plays here, while there is no character to name
        self.skills, self.improvements = set(), set()   # for matches, that its characters have captured and found out
        self.mercenaries = {}        # names of its characters, by the heroes that they are for the others
        self.style_changes = {STYLE_CHANGES: 5, FULL_CHANGES: 2}        # that stylists still make
        self.described = {}          # what the world's file says of it
        self.left = Inventory()      # its storage has what a deleted character kept

    def check(self):
        """Nobody could log in."""
        self.list_features()
        for character in self.characters:
            character.check_name()

    def list_features(self):
        return struct.pack('<4H', AccountFeature.CHARACTER_SLOTS, self.slots, AccountFeature.RENAMES, self.renames)

    def takes_attention(self, lines=1, until='heard_until'):
        """Whether others still hear so much of it: else one could fill their chats and screens."""
        now = time.monotonic()
        heard_until = max(getattr(self, until), now) + lines * PAUSE
        is_heard = heard_until <= now + MOST_HEARD * PAUSE
        if is_heard:
            setattr(self, until, heard_until)
        return is_heard

    def makes_news(self, lines=1):
        """The same for what the realm tells of it: others have to know that somebody leaves, however much that one has said."""
        return self.takes_attention(lines, 'told_until')

    @property
    def chosen(self):
        """The character whom one played last, else the first; None without any."""
        return self.find(self.played) or next(iter(self.characters), None)

    def find(self, name):
        return next((character for character in self.characters if character.name.lower() == name.lower()), None)

    def rename(self, character, name):
        self.mercenaries = {hero: name if mine == character.name else mine for hero, mine in self.mercenaries.items()}
        self.played = name if self.played == character.name else self.played
        character.name = name

    def delete(self, character):
        """Whoever gets the name next is no mercenary."""
        self.mercenaries = {hero: mine for hero, mine in self.mercenaries.items() if mine != character.name}
        self.characters.remove(character)
        self.left.take_storage(character.inventory)


@dataclass
class Map:
    id: int
    file: int                        # of its content
    start: tuple = (0.0, 0.0)        # where characters arrive
    kind: int = InstanceKind.TOWN    # or FIELD, where one fights and uses skills
    arena: str = ''                  # its name, when it is for battles between parties
    greets: str = ''                 # who has the first quest: newcomers are told to go there
    festival: bool = False           # there are fireworks now and then
    creature: tuple = ()             # what lives and lies there; life.py reads these
    walker: tuple = ()
    keeper: tuple = ()
    chest: tuple = ()
    sign: tuple = ()
    banner: tuple = ()
    item: tuple = ()
    companion: tuple = ()            # players whom the realm plays, with what characters have


CREATION = Map(0, 0)                 # where new characters are made


@dataclass(frozen=True)
class District:
    """Where players choose to meet: there, each town has people of its own. The first of each language is the only one."""
    REGIONS = {*range(7), 0xFE}          # the last one for players of most of the others
    LANGUAGES = {AccountRegion.EUROPE: {LangId.ENGLISH, LangId.FRENCH, LangId.GERMAN, LangId.ITALIAN, LangId.SPANISH, LangId.POLISH,
                                        LangId.RUSSIAN}}        # of regions with more than English

    region: int
    language: int = LangId.ENGLISH

    def choose(self, region, language):
        """What a client asks for, from here, if there is such a one: each takes memory. It may leave some of it open."""
        region = region & 0xFF if region & 0xFF in self.REGIONS else self.region
        spoken = self.language if region == self.region else 0
        return District(region, language if language in self.LANGUAGES.get(region, {LangId.ENGLISH}) else spoken)


@dataclass
class Content:
    """A file that the file server has. Paths are beside the realm's file."""
    id: int
    version: int
    path: str
    needs: tuple = ()                # ids of the files that must be there first, besides those that it names
    packed: str = ''                 # what tools/blocks makes of it, and is sent instead
    older: int = 0                   # a version that clients may still have
    difference: str = ''             # what tools/blocks makes of it against that version: all that those clients get


@dataclass
class Fault:
    at: str                          # server and step: "authentication.log_in"
    does: str                        # one of those that the connections name in their steps
    times: int = 0                   # how often; 0 for always
    seconds: float = 0.0             # until it happens; a delay is only that
    code: int = 3                    # of a refusal
    number: int = 15                 # of a stray message, one that no client knows, or of another program's version
    bytes: int = 0                   # of a file that are sent before
    speed: int = 10000               # of a slow line, in bytes a second
    chance: float = 1.0              # that it happens when it could
    server: int = 0                  # the last number of the address of the only file server that has it; 0 for all


@dataclass
class Ticket:
    """Lets one character into one map, once."""
    account: Account
    character: Character
    map: Map
    party: int = 0                   # with which one comes from another map
    leads: bool = False              # that party
    observes: bool = False           # only watches the match there
    on_mission: bool = False         # with that party
    leader: str = ''                 # of that party, who may arrive later
    mission_ends: float = 0          # the mission, as time.monotonic() tells it
    lost_at: float = 0               # when the connection was lost, or the match left that one watched, by time.monotonic()
    former: bytes = b''              # what the client showed on the map before
    left_at: float = 0               # when the client ended on that map without showing this ticket, by time.monotonic()
    is_used: bool = False            # it has let the character in
    district: District = None        # that of the account's region, unless one has chosen another
    waiting: tuple = ()              # henchmen in the town to which one comes back
    stood: tuple = (None, None)      # on which map, and where, as the connection was lost
    hurries: int = 0                 # journeys in a row, on which one was led before one could do anything

    def __post_init__(self):
        self.district = self.district or District(self.account.region)

    @property
    def place(self):
        return self.map, self.district

    @property
    def can_come_back(self):
        return time.monotonic() < self.lost_at + COMES_BACK

    def hurry_on(self):
        """Whoever gets no time to leave a party, as it always travels on, belongs to it no longer."""
        self.hurries += 1
        if self.is_worn_out:
            self.party = 0

    @property
    def is_worn_out(self):
        return self.hurries > MOST_HURRIES

    def find_start(self):
        """Where one wakes on the map: once after a lost connection where one stood."""
        (map, spot), self.stood = self.stood, (None, None)
        return spot if map == self.place and self.can_come_back else self.map.start


PARTS = 'news', 'reserved', 'region', 'account', 'guild', 'hero', 'map', 'file', 'program', 'fault'
COMPANION = 'at', 'looks_for', 'team'        # what those whom the realm plays have besides
TYPES = {int: ((int,), 'a whole number'), float: ((int, float), 'a number'), str: ((str,), 'a text in quotes'),
         bool: ((bool,), 'true or false'), tuple: ((list,), 'a list in brackets')}


def explain(reason):
    return f'there is no {reason}' if isinstance(reason, KeyError) else str(reason)


def make(kind, values, **others):
    """Of an entry of the world's file. Whoever has mistyped it reads where: else it would count for something else, or go wrong only
    when somebody comes there."""
    known = inspect.signature(kind).parameters
    called = f'The world\'s file is wrong at the {kind.__name__.lower()} {values.get("name", values.get("id", ""))}'.rstrip()
    for name, value in values.items():
        if name not in known:
            raise SystemExit(f'{called}: "{name}" means nothing there. There are: {", ".join(known)}')
        parameter = known[name]
        typed = type(parameter.default) if parameter.annotation is parameter.empty else parameter.annotation
        types, expected = TYPES.get(typed, ((type(value),), ''))
        if type(value) not in types:
            raise SystemExit(f'{called}: "{name}" has to be {expected}, and is {value!r}')
        if kind in (Account, Character, Guild) and type(value) is int and not 0 <= value < 1 << 32:       # or else it isn't kept
            raise SystemExit(f'{called}: "{name}" can\'t be {value}')
    try:
        thing = kind(**values, **others)
        if kind in (Account, Character, Guild):
            thing.check()
    except (TypeError, ValueError, LookupError, AttributeError, AssertionError, OverflowError, struct.error, Refused) as reason:
        raise SystemExit(f'{called}: {explain(reason)}') from None
    return thing


def check_names(kind, described):
    """Of two who are called the same, players would find now the one, now the other."""
    for name, count in Counter(values.get('name', '').lower() for values in described).items():
        if not name:
            raise SystemExit(f'The world\'s file is wrong: one {kind} has no name')
        if count > 1:
            raise SystemExit(f'There are {count} of the {kind} {name}: give them different names')


class World:
    def __init__(self, path):
        try:
            values = tomllib.loads(path.read_text('utf-8'))
        except ValueError as reason:
            raise SystemExit(f'{path} is mistyped: {reason}') from None
        if strays := values.keys() - PARTS:
            raise SystemExit(f'{path}: "{min(strays)}" means nothing there. There are: {", ".join(PARTS)}')
        if single := [name for name, part in values.items() if isinstance(part, dict) and name != 'program']:
            raise SystemExit(f'{path}: there can be several of {single[0]}, so it is written [[{single[0]}]]')
        self.folder = path.parent
        self.news = self.read_news(values.get('news'))
        self.region = values.get('region', AccountRegion.EUROPE)
        self.heroes = by_id(make(Hero, entry) for entry in values.get('hero', []))
        self.maps = by_id(make(Map, entry) for entry in values.get('map', []))
        self.content = [make(Content, entry) for entry in values.get('file', [])]
        self.check_maps()
        self.program = values.get('program')
        self.faults = [make(Fault, fault) for fault in values.get('fault', [])]
        self.change = asyncio.Event()  # an account or a name, which is kept at once
        self.new_accounts = []       # that players have made since the realm runs: who, and the account
        self.new_characters = {}     # when they have made some lately, by their accounts
        self.tried_passwords = {}    # how many, when the last one, and whose turn it is, by who tries and the account's name
        self.tickets = {}            # by the bytes with which the client shows them
        self.logins = {}             # connections of clients that have logged in and not come into the game, by what proves it
        self.companions = [make(Character, {name: value for name, value in companion.items() if name not in COMPANION})
                           for map in self.maps.values() for companion in map.companion]
        people = *self.companions, *self.heroes.values()
        living = (entry['name'] for map in self.maps.values() for entry in (*map.creature, *map.walker, *map.keeper))
        reserved = *values.get('reserved', []), *(one.name for one in people), *living
        self.reserved = {known for name in reserved for known in coded.list_names(name)}
        self.described_accounts, self.described_guilds = values.get('account', []), values.get('guild', [])
        self.begin_anew()
        check_names('account', self.described_accounts)
        check_names('character', [character for account in self.described_accounts for character in account.get('character', ())])
        check_names('guild', self.described_guilds)
        self.players = []            # those who are in the game
        self.guests = {}             # connections to the game server that were let in last, by their accounts
        self.clients = []            # those to the authentication server whose account is known
        self.entrants = {}           # and those that still owe the values of the security card: an account, and the character chosen
        self.machines = {}           # on which players have given the values of the security card last, by their accounts
        self.party_numbers = count_round(self.find_party_numbers)

    def check_maps(self):
        """Whoever and whatever is there: else it would go wrong as soon as somebody comes."""
        for map in self.maps.values():
            try:
                for part, words in WORDS.items():
                    if strays := {word for entry in getattr(map, part) for word in entry.keys() - words}:
                        raise ValueError(f'"{min(strays)}" means nothing at a {part}. There are: {", ".join(words)}')
                place = Place(map)
                populate(place)
                for companion in map.companion:
                    place.find_room(companion['at'])
            except (TypeError, ValueError, LookupError, AttributeError) as reason:
                raise SystemExit(f'The world\'s file is wrong at what is on map {map.id}: {explain(reason)}') from None

    def begin_anew(self):
        """As the file says."""
        self.accounts = [make(Account, values) for values in self.described_accounts]
        for account, values in zip(self.accounts, self.described_accounts):
            account.described = values
        self.guilds = [make(Guild, values) for values in self.described_guilds]
        for guild in self.guilds:
            guild.described = guild.name

    @staticmethod
    def make_former_guilds(described):
        """As a file said that was for another realm, which took more."""
        known = inspect.signature(Guild).parameters
        return [Guild(**{name: value for name, value in values.items() if name in known}) for values in described]

    def take_lost(self, character):
        """The ticket of somebody who lost the connection not long ago, to where the party is now; None without one. Clients leave
        a match that they watch in the same way, and come back from it, also when nobody of the party is there yet. The others may
        have lost theirs, too, or be henchmen who wait."""
        for shown, ticket in self.tickets.items():
            if ticket.character is character and (ticket.lost_at or ticket.left_at):
                ticket.lost_at = ticket.lost_at or ticket.left_at
                has_watched, ticket.observes = ticket.observes, False
                if self.lead_back(ticket):
                    return self.tickets.pop(shown)
                if ticket.can_come_back and (has_watched or ticket.waiting or self.find_away(ticket.party, ticket)):
                    ticket.map = self.maps[character.map]
                    return self.tickets.pop(shown)
        return None

    def find_party_numbers(self):
        """Of all parties, and those by which travellers find theirs."""
        tickets = *self.tickets.values(), *(player.ticket for player in self.players)
        return {ticket.party for ticket in tickets} | {player.party.id for player in self.players if player.party}

    def find_away(self, party, own):
        """The tickets of others who may come back to a party: they watch a match, or were cut off not long ago."""
        away = [player.ticket for player in self.players if player.ticket.observes]
        away += [ticket for ticket in self.tickets.values() if (ticket.can_come_back if ticket.lost_at else ticket.observes)]
        return [ticket for ticket in away if party and ticket.party == party and ticket is not own]

    def lead_back(self, ticket):
        """To where the party is now, from which somebody was cut off not long ago, or which went on while they loaded its last
        map. False without one. Whoever leads on the way, watches a match, or is played by the realm doesn't follow the others."""
        is_over = not ticket.can_come_back if ticket.lost_at else ticket.leads
        if not ticket.party or ticket.observes or is_over:
            return False
        mates = [player for player in self.players if player.ticket is not ticket and player.ticket.party == ticket.party
                 and not (player.has_left or player.only_follows or player.ticket.observes)]
        mate = max(mates, key=lambda mate: mate.ticket.leads, default=None)         # others may still load the last map, too
        if mate and (mate.ticket.place, mate.ticket.mission_ends) != (ticket.place, ticket.mission_ends):
            has_loaded = ticket.on_mission and not ticket.mission_ends and mate.ticket.place == ticket.place    # perhaps as they won
            ticket.map, ticket.district, ticket.character.map = *mate.ticket.place, mate.ticket.map.id
            ticket.on_mission = ticket.character.on_mission = mate.ticket.on_mission or has_loaded
            ticket.mission_ends = mate.ticket.mission_ends
        return bool(mate)

    def read_news(self, name):
        """As the client stores it."""
        return b'\xFF\xFE' + (self.folder / name).read_text('utf-8').encode('utf-16-le') if name else b''

    def find_home(self, chapter):
        """Where its characters begin."""
        return self.maps.get(read_table('Campaign')[chapter].maps[0]) or next(iter(self.maps.values()))

    def find_account(self, name):
        return next((account for account in self.accounts if account.name.lower() == name.lower()), None)

    def admit(self, ticket):
        """What the client shows to the game server. Others of the account count no longer: somebody would come back beside it."""
        self.tickets = {shown: other for shown, other in self.tickets.items() if other.account is not ticket.account}
        token, connect_value = secrets.randbits(32), secrets.randbits(32)
        self.tickets[struct.pack('<III', token, ticket.map.id, connect_value)] = ticket
        ticket.is_used, ticket.left_at = False, 0
        return token, connect_value

    def keep_lost(self, shown, ticket):
        """One for each account: somebody may lose the connection again and again."""
        self.tickets = {key: other for key, other in self.tickets.items() if other.account is not ticket.account or not other.lost_at}
        self.tickets[shown] = ticket

    def take_ticket(self, shown):
        """Once: whoever reads the line can show it, too."""
        ticket = self.tickets.get(shown)
        if not ticket or ticket.is_used:
            return None
        ticket.is_used = True
        return self.tickets.pop(shown)

    def take_former(self, shown, account, block):
        """The way back for whoever has just logged in, and shows what they had when they were cut off. Who was so on the way to
        another map goes on, and who played when the last realm ended comes to where the character is. Guests of a hall come back to it
        with their party only."""
        character = next((character for character in account.characters if character.block == block and not character.status), None)
        former = next((key for key, ticket in self.tickets.items()
                       if ticket.character is character and shown in (key, ticket.former)
                       and (ticket.party or self.is_at_home(character.name, ticket.map))), None)
        if former:
            ticket = self.tickets.pop(former)
            ticket.is_used, ticket.lost_at = True, ticket.lost_at or ticket.left_at or time.monotonic()
            return ticket
        return character and self.make_ticket(account, character, self.find_place(character), is_used=True)

    @staticmethod
    def make_ticket(account, character, place, **values):
        """For whoever comes into the game, and not from another map."""
        character.on_mission = character.on_mission and character.map == place.id
        character.map = place.id            # whoever left in a match wakes elsewhere
        return Ticket(account, character, place, on_mission=character.on_mission, **values)

    def find_place(self, character, map=0):
        """Where somebody wakes who comes into the game, there or where the character is. Nobody does so in a match, and who is no
        longer at home in a hall comes back to the town from before."""
        place = self.maps.get(map) or self.maps.get(character.map)
        if place and not self.is_at_home(character.name, place):
            place = self.maps.get(character.town)
        return place if place and not place.arena else self.find_home(character.chapter)

    def refuse_name(self, name, character=None):
        """Why nobody, or that character, can be called so; or DONE."""
        if any(are_alike(name, other) for other in self.reserved):
            return ServerResult.NAME_IS_RESERVED
        if any(are_alike(name, other.name) for other in self.characters if other is not character):
            return ServerResult.CHARACTER_NAME_IN_USE
        return ServerResult.DONE if NAME.fullmatch(name) else ServerResult.NAME_IS_FORBIDDEN

    def refuse_account(self, name, account=None):
        """The same of accounts."""
        if self.find_account(name) not in (None, account):
            return ServerResult.NAME_IN_USE
        return ServerResult.DONE if ACCOUNT_NAME.fullmatch(name) else ServerResult.IMPOSSIBLE

    @property
    def characters(self):
        characters = [character for account in self.accounts for character in account.characters]
        characters += [client.character for client in self.clients if client.character]
        return characters + self.companions     # who may not be there yet

    def find_character(self, name):
        return next((character for character in self.characters if character.name.lower() == name.lower()), None)

    def rename(self, account, character, name):
        for guild in self.guilds:
            guild.rename(character.name, name)
        former = character.name
        listed = [(client, client.account.friends[former]) for client in self.clients if former in client.account.friends]
        for other in self.accounts:
            other.friends = {name if friend == former else friend: kind for friend, kind in other.friends.items()}
        account.rename(character, name)
        self.change.set()
        guild = self.find_guild(name)
        for message in [('GuildMemberRemove', former), *self.introduce_members(guild, [name])] if guild else ():
            self.tell_guild(guild, *message)
        for guest in [self.find_player(guest) for guest, host in guild.invited.items() if host == name] if guild else ():
            if guest and guest.party:           # whoever still loads a map is told of all invitations then
                guest.send('GuildInvitationRemove', guild.guid, GuildInvitationKind.MEMBER)
                guest.show_invitation(guild)        # which tells who asks
        self.forget_name(former)
        for client, kind in listed:
            client.send('AuthFriend', 0, kind, name)
            self.tell_of_friend(client, name)
        for player in self.find_players_of(account):
            for ally in [ally for ally in player.heroes if ally.hero.character is character]:       # that is called so from now on
                player.dismiss(ally)
                player.add(ally.hero.id)

    def forget_name(self, name):
        """Which belongs to nobody now. Clients also list whom they have met, which nobody else knows."""
        for client in self.clients:
            client.send('AuthFriend', 0, FriendKind.NONE, name)

    def delete(self, account, character):
        """Who ignores that player does so by the name of another character then, or of the next one."""
        account.delete(character)
        self.change.set()
        guest = self.guests.get(account)
        is_making = guest and guest.ticket and guest.ticket.map is CREATION and not guest.has_made     # another one: that goes on
        if guest and guest.ticket and guest.ticket.character is character and not is_making:
            guest.give_way()                # before it is in the game
        for player in self.find_players_of(account):
            for ally in [ally for ally in player.heroes if ally.hero.character is character]:
                player.dismiss(ally)        # what it is given would be lost
        self.tickets = {shown: ticket for shown, ticket in self.tickets.items() if ticket.character is not character}
        self.entrants = {client: (owner, None if chosen is character else chosen) for client, (owner, chosen) in self.entrants.items()}
        heir = account.chosen
        for client in self.clients:
            if client.character is character:
                client.character = None         # also another one's, that would still play it
        self.forget_name(character.name)
        for other in self.accounts:
            if other.friends.pop(character.name, None) == FriendKind.IGNORED:
                account.ignored_by.append(other.block.hex())
        if heir:
            self.ignore_by_name(account, heir)
        for guild in self.guilds:
            guild.invited.pop(character.name, None)
        self.leave_guilds(character.name)
        self.tell_friends(*(other.name for other in account.characters))       # the player is nobody until they choose another one

    def ignore_by_name(self, account, character):
        """For those who ignored the player by a name that is gone."""
        ignoring, account.ignored_by = account.ignored_by, []
        for other in self.accounts:
            if other.block.hex() in ignoring and character.name not in other.friends:
                other.friends[character.name] = FriendKind.IGNORED
                for client in self.clients:
                    if client.account is other:
                        client.send('AuthFriend', 0, FriendKind.IGNORED, character.name)
                        self.tell_of_friend(client, character.name)

    def rank_guilds(self, tournament):
        """Those with the most victories first, and how many each has."""
        ranked = [(guild, guild.victories.get(tournament, 0)) for guild in self.guilds]
        return sorted(ranked, key=lambda each: (-each[1], each[0].name))

    def remove_guild(self, guild):
        """Whoever was invited can't join it any more."""
        self.leave_allies(guild)
        self.guilds.remove(guild)
        guild.taken.remove(guild.number)
        for asking in self.find_asking(guild):
            asking.asked.remove(guild)
        for guest in guild.asked:
            self.tell_guild(guest, 'GuildInvitationRemove', guild.guid, GuildInvitationKind.ALLIANCE)
        for guest in filter(None, map(self.find_player, guild.invited)):
            guest.send('GuildInvitationRemove', guild.guid, GuildInvitationKind.MEMBER)

    def find_asking(self, guild):
        """Those that want it as an ally."""
        return [other for other in self.guilds if guild in other.asked]

    def tell_guild(self, guild, *message):
        for member in self.find_members(guild):
            member.send(*message)

    def tell_allies(self, allies):
        for guild in allies:
            for member in self.find_members(guild):
                member.show_allies(guild)

    def leave_allies(self, guild):
        for ally in guild.allies if len(guild.allies) > 1 else ():
            self.tell_guild(ally, 'AllianceRemove', guild.guid)
        guild.allies.remove(guild)
        others, guild.allies = guild.allies, [guild]
        if len(others) == 1:            # nobody is an ally alone
            self.tell_guild(others[0], 'AllianceRemove', others[0].guid)
        else:
            self.tell_allies(others)

    def leave_guilds(self, name, besides=None):
        """Whoever led one leaves it to the highest of the others. Those whom the realm plays ask nobody in and make nobody an officer,
        so one of which only they are left waits for the next who joins it."""
        played = {companion.name for companion in self.companions}
        for guild in [guild for guild in self.guilds if name in guild.members and guild is not besides]:
            rank = guild.members.pop(name)
            self.tell_guild(guild, 'GuildMemberRemove', name)
            if not guild.members:
                self.remove_guild(guild)
            elif rank == GuildRank.LEADER and (heirs := [member for member in guild.members if member not in played]):
                self.set_guild_rank(guild, max(heirs, key=guild.members.get), rank)

    def set_guild_rank(self, guild, name, rank):
        """Who leads it answers those that want it as an ally."""
        former, guild.members[name] = guild.members[name], rank
        for member in self.find_members(guild):
            member.send('GuildMemberRank', rank)
            member.send('GuildMemberCommit', name)
            if member.name == name:
                member.send('OwnGuildRank', rank)
                if former == GuildRank.LEADER:
                    member.hide_asking(guild)
                elif rank == GuildRank.LEADER:
                    member.show_invitations()

    def find_player(self, name):
        return next((player for player in self.players if player.name.lower() == name.lower()), None)

    def find_players_of(self, account):
        """Also who is on the way to a map, and may hang there, or makes a character."""
        players = [player for player in self.players if player.ticket.account is account]
        return players + [guest for guest in (self.guests.get(account),) if guest and guest not in players]

    def is_played(self, account):
        """Also by somebody who lost the connection not long ago."""
        return bool(self.find_players_of(account)) or any(
            ticket.account is account and ticket.lost_at and ticket.can_come_back for ticket in self.tickets.values())

    def plays(self, character):
        """Whether somebody does."""
        return any(player.ticket.character is character for player in self.players)

    def find_host(self, map):
        """The guild whose hall the map is."""
        return next((guild for guild in self.guilds if guild.hall and guild.hall == map.id), None)

    def has_districts(self, map):
        return not map.kind and not self.find_host(map)

    def is_at_home(self, name, map):
        """Not in the hall of others, into which only who leads a party takes its guests."""
        host, guild = self.find_host(map), self.find_guild(name)
        return not host or guild is not None and host in guild.allies

    def find_guild(self, name):
        """Of which somebody is a member."""
        return next((guild for guild in self.guilds if name in guild.members), None)

    def find_guild_called(self, name):
        """By the name in full, or by the short one, which stands over its people and which several may have."""
        name = name.lower()
        return next((guild for guild in self.guilds if guild.name.lower() == name),
                    next((guild for guild in self.guilds if guild.tag.lower() == name), None))

    def find_strangers(self):
        """Members of guilds whom there is not, as the world's file may name them, or not with the same letters."""
        names = {character.name for account in self.accounts for character in account.characters} | {one.name for one in self.companions}
        return [(guild, name) for guild in self.guilds for name in guild.members if name not in names]

    def find_members(self, guild):
        """Of a guild, those who are in the game."""
        return [player for player in self.players if guild and player.name in guild.members]

    def find_client(self, name):
        """Of whoever plays a character, for what goes from player to player wherever they are. Who has come back may still have a
        dead connection besides."""
        return next((client for client in reversed(self.clients)
                     if client.character and client.character.name.lower() == name.lower()), None)

    def find_friend(self, name):
        """The client of whoever has a character of that name, and perhaps plays another one."""
        others = (client for client in reversed(self.clients) if client.character and client.account.find(name))
        return self.find_client(name) or next(others, None)

    def describe_friend(self, name):
        """Clients tell of whoever goes by the name of the character who was played last, and list on which map that one is."""
        other = self.find_friend(name)
        if not other or other.status == FriendStatus.OFFLINE:
            return [('AuthNamesNotice', FriendStatus.OFFLINE, name, '')]
        played = other.character.name       # perhaps still on the former map, too
        map = next((player.ticket.map.id for player in reversed(self.players) if player.name == played), 0)
        return [('AuthStatusNotice', map, 0, 0, 0, name), ('AuthNamesNotice', other.status, name, played)]

    def tell_of_friend(self, client, name):
        for message in self.describe_friend(name):
            client.send(*message)

    def tell_friends(self, *names):
        """To whoever has one of them as a friend: whether they are there now, and where. Each is looked for once, as that takes longer
        the more clients there are."""
        descriptions = {name: self.describe_friend(name) for name in names}
        for client in self.clients:
            for friend in client.account.friends.keys() & names:
                for message in descriptions[friend]:
                    client.send(*message)

    def ignores(self, name, other):
        """That player, with whichever character."""
        client = self.find_client(name)
        ignored = [friend for friend, kind in client.account.friends.items() if kind == FriendKind.IGNORED] if client else []
        if not ignored:                 # as most: hundreds may hear what somebody says
            return False
        speaker = self.find_client(other)
        account = speaker.account if speaker else next((account for account in self.accounts if account.find(other)), None)
        return any(each in ignored for each in [other, *(character.name for character in (account.characters if account else ()))])

    def find_presence(self, names):
        """Of each: for how many seconds they are away, 0 for those who are here or never were; and whether they are here, as far as others
        know. At once, as guilds may have hundreds of members."""
        characters = {character.name.lower(): character for character in reversed(self.characters)}
        here = {client.character.name.lower(): client.status != FriendStatus.OFFLINE for client in self.clients if client.character}
        found = {}
        for name in names:
            character, is_here = characters.get(name.lower()), here.get(name.lower(), False)
            is_away = character and character.left_at and not is_here
            found[name] = max(int(time.time()) - character.left_at, 0) if is_away else 0, is_here       # the clock may have been set back
        return found

    def introduce_members(self, guild, names):
        return [fill('GuildMemberAdd', name=name, displayName=name, secondsAway=away, isHere=int(is_here), rank=guild.members[name])
                for name, (away, is_here) in self.find_presence(names).items()]

    def check_faults(self, connections):
        """Finds faults that could never happen."""
        steps = {f'{connection.NAME}.{step}': faults
                 for connection in connections for step, faults in connection.STEPS.items()}
        for fault in self.faults:
            if fault.at not in steps:
                named = ', '.join(step for step in steps if '0x' not in step)
                raise SystemExit(f'There is no step "{fault.at}". There are: {named}; for others the message\'s number')
            if fault.does not in steps[fault.at]:
                raise SystemExit(f'What can go wrong at {fault.at}: {", ".join(steps[fault.at])}; not "{fault.does}"')

    def take_fault(self, step, sent=0, server=0):
        """The fault that happens at this step now, or none."""
        fault = next((fault for fault in self.faults
                      if fault.at == step and sent >= fault.bytes and fault.server in (0, server) and random.random() < fault.chance), None)
        if fault and fault.times:
            fault.times -= 1
            if fault.times == 0:
                self.faults.remove(fault)
        return fault
