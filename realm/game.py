"""The game server: one map, in which a client's character stands and walks."""

import asyncio
import math
import random
import re
import struct
import time
from pathlib import Path

import coded
import scene
import week
import wire
from connection import Ended, MessageConnection, Refused, answers, command, expect
from game_calls import Calls
from game_creation import Creation
from game_equipment import Equipment
from game_guild import Guilds
from game_hero_gear import HeroGear
from game_items import Items
from game_looks import TREASURE_SEEKER, Looks
from game_map import Maps
from game_match import Matches
from game_mission import Missions
from game_quests import Quests
from game_skills import Skills
from game_trade import Merchants, Trades
from motion import distance
from place import FAR, FORWARD, LOOKS_ON
from shared import read_table
from texts import (TEXT_CHEST_IS_EMPTY, TEXT_GOLD_IS_TAKEN, TEXT_HAS_LOST_CONNECTION, TEXT_HENCHMEN_STAY, TEXT_NOT_IN_PARTY_ANY_MORE,
                   TEXT_PURSE_IS_FULL, TEXT_REST_BRINGS_HEALTH, TEXT_YOU_FIND_GOLD, TEXT_YOU_HAVE_FALLEN)
from world import CREATION, Ticket
from words import (AgentEventKind as Event, AgentType, ChatChannel, FacingMode, ItemType, ManifestKind, PartyResult, ReportFlags,
                   ServerResult)

SCENE = Path(__file__).with_name('valley.scene')
LOADS = 120_000             # milliseconds that whoever arrives is spared, unless they do something
PROBES = 3                  # seconds between two frame-rate queries, at least
AWAY = 1                    # seconds without an answer, from which on the client's clocks may be wrong
FALLEN_HINT, ADVICE, ADVICE_SECONDS = 2, 3, 30
ARM = 40.0                  # how far one reaches into a chest
FACTORS = {FacingMode.BACK: 0.66, FacingMode.BACK_LEFT: 0.66, FacingMode.BACK_RIGHT: 0.66, FacingMode.LEFT: 0.75,
           FacingMode.RIGHT: 0.75}          # of the speed
TURN = 2 * math.pi / 3      # how far one turns in a second at most
SETTLES, SLOWEST_STEP = 0.3, 0.2        # seconds that a last step takes, at least: clients don't follow shorter ones; part of the speed
FIRST_ICON = 440000         # of skills, by their rows


def find_answered(*parts):
    """The messages that these classes answer."""
    return {function.message for part in parts for function in vars(part).values() if hasattr(function, 'message')}


# What clients say while they load a map, and while they make a character.
BEFORE_MAP = {'Leave', 'FrameRate', 'Ready', 'MapFilesDone', 'MapFailed', 'TextLanguageSet', 'PreferencesStore'}
BEFORE_PLAY = {'Leave', 'TextLanguageSet', 'PreferencesStore'} | find_answered(Creation)

# What only those say who play on a map, and don't watch a match there: others would hear of somebody whom they don't know.
AS_PLAYER = find_answered(Items, Equipment, Looks, Skills)


def pack_rising(ids):
    """As the client reads them: most steps from one to the next take a byte."""
    packed = struct.pack('<HI', len(ids), ids[0])
    for step in (after - before for before, after in zip(ids, ids[1:])):
        packed += (struct.pack('<B', step - 1) if step < 255 else
                   struct.pack('<BH', 254, step - 255) if step - 255 <= 0xFFFF else struct.pack('<BI', 255, step))
    return packed


GAME_FILES, LATER_FILES = (set(read_table('Manifest')[list].files) for list in (1, 2))


class GameConnection(Equipment, HeroGear, Looks, Calls, Matches, Trades, Merchants, Quests, Guilds, Maps, Missions, Creation,
                     MessageConnection):
    NAME = 'game'
    PREAMBLE = 64
    HIDES = True
    LEADING_AWAY = {'ServerError', 'ReadyAlternateWanted', 'CreationOpen', 'TransferKeep', 'ErrorRedirect', 'MapReload',
                    'InstanceInfo', 'MapJoin', 'TransferOrder'}
    needs_key = False       # before which the client understands nothing

    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.prober, self.probes = None, []     # the task; when the client was asked for what has no answer yet, and what is done then
        self.timers = []            # of what goes on by itself
        self.ticket, self.has_left = None, False

    def admit(self, preamble):
        """Anybody on the way here may have read it. So it counts once, or for a client that has just logged in, and shows what it
        heard then, too."""
        world, self.shown = self.realm.world, preamble[12:24]
        login, ticket = world.logins.pop(preamble[24:40], None), world.take_ticket(self.shown)
        if not login and not ticket:
            return ServerResult.NOT_LOGGED_IN
        account = (ticket or login).account
        for player in world.find_players_of(account):       # one may have crashed, and show its report
            player.give_way()
        self.ticket = ticket or world.take_former(self.shown, account, preamble[40:56])
        if not self.ticket:
            return ServerResult.CHARACTER_IS_GONE
        world.guests[account], self.needs_key = self, True
        return 0

    def greet(self):
        self.needs_key = False
        if self.has_left:
            self.refuse(ServerResult.LOGGED_IN_ELSEWHERE)
        if self.ticket.map is CREATION:
            return self.open_creation()
        if self.follow_party():
            return
        self.log(f'{self.ticket.character.name} enters map {self.ticket.map.id}')
        self.realm.world.players.append(self)
        self.tell_whereabouts()
        self.place = self.realm.place(self.ticket.map, self.ticket.district)
        self.number = next(self.place.numbers)
        self.send('InstanceInfo', *self.describe_instance())
        self.probe()

    def follow_party(self):
        """False unless it has gone on."""
        former = self.ticket.place
        has_gone = self.realm.world.lead_back(self.ticket) and self.ticket.place != former
        if has_gone:
            self.ticket.hurry_on()
            self.send_away(self.ticket)
        return has_gone

    def describe_instance(self):
        map, district = self.ticket.map, self.ticket.district
        only_one = not map.kind and not self.realm.world.has_districts(map)
        return self.number, map.id, map.kind, 0 if only_one else 1, district.language, int(self.ticket.observes)

    def end(self):
        world = self.realm.world
        if self.ticket and world.guests.get(self.ticket.account) is self:
            del world.guests[self.ticket.account]
        if self.ticket and not self.has_left:
            world.keep_lost(self.shown, self.ticket)        # who lost the connection may come back
            self.ticket.lost_at, self.ticket.waiting, self.ticket.is_used = time.monotonic(), self.find_waiting(), True
            self.ticket.hurries = 0 if self.has_rested else self.ticket.hurries
            if self.life and not self.agent.is_dead:
                self.ticket.stood = self.ticket.place, self.agent.spot
            self.keep_party()
            self.tell_of_leaving(TEXT_HAS_LOST_CONNECTION)
        for ticket in world.tickets.values():
            if self.has_left and ticket.former == self.shown and not ticket.left_at:        # it may never come there
                ticket.left_at = time.monotonic()
        if self in world.players:
            world.players.remove(self)
            self.tell_whereabouts()
            if self.inventory.player is self:       # who travels may have arrived already
                self.inventory.player = None
        for task in (self.prober, self.deed, *self.timers):
            if task:
                task.cancel()
        self.leave_place()

    def give_way(self):
        """To another client that plays the same account, and so takes this one's place."""
        if self.needs_key:
            self.has_left = True        # which it hears then
            return
        if not self.has_left:
            self.send('ServerError', ServerResult.LOGGED_IN_ELSEWHERE)
        self.end()
        self.has_left = True
        self.close()

    async def answer(self, function, message, fields):
        """Whoever makes a character is nobody yet, and nowhere; once it is made, clients go on to its map."""
        goes_on = self.has_made and message == 'TravelToMap'
        if self.ticket.map is CREATION and message not in BEFORE_PLAY and not goes_on:
            return self.log('refused: nobody plays here')
        if self.ticket.map is not CREATION and not self.agent and message not in BEFORE_MAP:
            return self.log('refused: the player is not there yet')
        if self.ticket.observes and message in AS_PLAYER:
            return self.log('refused: who only watches does nothing here')
        return await super().answer(function, message, fields)

    def tell_whereabouts(self):
        self.realm.world.tell_friends(*(character.name for character in self.ticket.account.characters))

    def refuse(self, code, message='', fields=()):
        self.send('ServerError', code)
        raise Ended(f'error {code}')

    def probe(self, then=lambda: None):
        """Asks for the frame rate, and so measures how long an answer takes: clients answer in order."""
        self.probes.append((time.monotonic(), then))
        self.send('FrameRateAsked')

    async def keep_probing(self):
        while True:
            await asyncio.sleep(PROBES)
            if not self.probes:
                self.probe()

    def leave_place(self):
        self.end_trade()
        self.leave_party()
        self.leave_allies()
        if self.life:
            self.place.lives.remove(self.life)
            self.life = None
        if self.place:
            self.place.leave(self)

    def load_map(self):
        place, character = self.ticket.map, self.ticket.character
        facing, load = 0, 0
        self.leave_place()
        match = self.place.match
        self.make_agent(*match.find_side(self) if match else (self.ticket.find_start(),))
        if match:
            self.agent.motion.face(place.start)         # between the teams
        self.send('MapJoin', *self.describe_instance(), place.file, self.agent.spot, facing, load, character.name)
        self.send('ServerOptions', 0)
        self.send('ControlFlags', 0)
        self.send('OwnTag', self.agent.tag)

    def show_interface(self):
        """What the windows of the game show of the character."""
        agent = self.agent.id
        if self.ticket.character.preferences:
            self.send('PreferencesLoad', self.ticket.character.preferences)
        self.show_inventory()
        self.show_unlocks()
        self.show_skills()
        self.show_heroes()
        self.send('AgentEvent', Event.LEVEL, agent, self.ticket.character.level)
        self.send('AgentEvent', Event.MOST_HEALTH, agent, self.agent.most_health)
        self.show_energy(self.agent)
        self.show_progress()
        self.send('ChapterMasks', 255, 255, 255, 255)
        self.send('MapWord', self.ticket.character.chapter)
        self.show_quests()

    def spawn(self):
        self.agent.spared_until = self.place.clock + LOADS      # it isn't there yet
        self.place.look(self)
        self.signs = frozenset()
        self.show_signs()
        self.appear()
        self.begin_party()
        if self.place.match:
            self.take_part()
        self.bring_company()        # pets go where the client knows the party
        self.show_guild()
        self.show_holders()
        self.show_searches()
        self.show_map()
        self.send('AgentReport', self.agent.id, ReportFlags.IS_OWN | ReportFlags.IS_FIRST)
        self.show_mission()         # objectives from before would be those of the last map
        self.party.unite_missions()
        self.show_tournaments()     # now there is a place for the notice
        self.offer_again()
        if self.party.start:        # the others have pressed "Enter" already
            self.party.show_start([self])
        if self.ticket.is_worn_out:
            self.notify_for_good(TEXT_NOT_IN_PARTY_ANY_MORE)
            self.ticket.hurries = 0         # for the next party
        self.send('TransferKeep')

    # ---------------------------------------------------------------------------------------------- the connection

    @answers('Leave')
    async def leave(self):
        if not self.has_left:
            self.tell_of_leaving()
        self.has_left = True
        raise Ended('the player left')

    @answers('FrameRate')
    async def frame_rate(self, frames):
        asked, then = expect(self.probes, 'nobody has asked').pop(0)
        late = time.monotonic() - asked
        then()
        self.send('Latency', min(int(late * 1000), 5000))
        if late > AWAY:
            self.correct_clocks()

    def correct_clocks(self):
        """The client counts from when it hears of them, and has not listened for a while."""
        self.show_countdown()
        if self.place.match and self.agent:
            self.place.match.show_time(self)

    @answers('Ready')
    async def languages(self, shown, spoken):
        """The client has its modules ready for a map, and fetches that first, with all that belongs to it."""
        self.language = shown
        self.want_files(ManifestKind.ENTERING, self.list_files())

    def want_files(self, kind, files):
        """The client fetches what it lacks of them and of the map."""
        listed, most = 1, 1024
        self.send('ManifestBuffer', listed)
        manifest = pack_rising(sorted(files.intersection(self.realm.library.ids) | {self.ticket.map.file}))
        for start in range(0, len(manifest), most):
            self.send('ManifestPiece', manifest[start:start + most])
        self.send('ManifestRequest', kind, self.ticket.map.id, self.realm.library.state)

    @answers('PreferencesStore')
    async def store_preferences(self, preferences):
        self.ticket.character.preferences = preferences

    def list_files(self):
        """What the windows show, who lives there, and the icons of the skills that the character and heroes have."""
        files = {look[2] for look in self.place.definitions + self.place.things}
        character = self.ticket.character
        bars = character.skills, *character.hero_bars.values(), *(hero.skills for hero in self.realm.world.heroes.values())
        files.update(GAME_FILES, (FIRST_ICON + skill for skills in bars for skill in skills))
        return files

    @answers('MapFilesDone')
    async def enter(self):
        expect(not self.agent, 'the player is there already')      # else the player would be as healthy as at first
        if self.follow_party():         # while files came
            return
        self.load_map()
        if self.ticket.observes:
            self.watch()
        else:
            self.show_interface()
            self.spawn()
        self.want_files(ManifestKind.PLAYING, LATER_FILES)      # whoever came here at once lacks them
        self.arrived_at = time.monotonic()
        self.timers.append(asyncio.create_task(self.follow_tournaments()))
        self.prober = self.prober or asyncio.create_task(self.keep_probing())

    @answers('MapFailed')
    async def map_failed(self):
        raise Ended("the client can't load the map")

    # ---------------------------------------------------------------------------------------------- to other maps

    @answers('TravelToMap')
    async def travel_to(self, map, region, number, language, from_event):
        expect(all(guild.hall != map for guild in self.realm.world.guilds), 'a hall is entered through its guild')
        self.travel(map, district=self.ticket.district.choose(region, language))

    @answers('TravelToDefault')
    async def travel_home(self, from_event):
        self.go_home()

    def go_home(self):
        """Out of a guild's hall to where one was before."""
        character, world = self.ticket.character, self.realm.world
        self.travel(world.find_host(self.ticket.map) and character.town or world.find_home(character.chapter).id)

    @command('travel')
    def travel(self, map, *, district=None):
        """MAP, by its number, on which no mission begins; who leads a party takes it along, and who has only watched comes back to it"""
        expect(not self.has_left, 'one is on the way already')
        target = expect(self.realm.world.maps.get(int(map)), f'there is no map {map}')
        district = district or self.ticket.district
        if target is self.ticket.map and (district == self.ticket.district or not self.realm.world.has_districts(target)):
            self.refuse_party(PartyResult.IS_THERE, 'one is there already')
        leads = self.party and self.party.leader is self
        if leads and self.leads_too_early:
            self.refuse_party(PartyResult.CANNOT_NOW, 'the others have had no time to leave')
        if not leads:
            self.tell_of_leaving()
        number = self.party.number if leads else self.ticket.party if self.ticket.observes else 0
        company = [player for player in self.party.players if not player.has_left] if leads else [self]
        for player in company:
            player.transfer(target, number, district=district)
        return f'{self.name} travels to map {map}'

    def transfer(self, target, party, observes=False, district=None):
        if self.realm.world.find_host(target) and self.realm.world.has_districts(self.ticket.map):
            self.ticket.character.town = self.ticket.map.id
        if not observes:                # who only watches comes back to where it was
            self.ticket.character.map, self.ticket.character.on_mission = target.id, False
        district = district or self.ticket.district
        company = self.party if party else None         # nobody while one only watches
        leads = company.leader is self if company and not observes else bool(party) and self.ticket.leads
        self.ticket.character.henchmen, waiting = self.find_henchmen(company if leads else None, target, observes)
        if leads and company and company.henchmen and not (target.kind or observes):
            self.tell(ChatChannel.GAME, coded.text(TEXT_HENCHMEN_STAY))
        on_mission, ends = (self.ticket.on_mission, self.ticket.mission_ends) if observes else (bool(company) and company.on_mission, 0)
        ticket = Ticket(
            self.ticket.account, self.ticket.character, target, party, leads, observes,
            on_mission, company.leader.name if company else '', ends, district=district, waiting=waiting,
            lost_at=time.monotonic() if self.ticket.observes and not observes else 0)
        if company and not (leads or observes or self.has_rested):
            ticket.hurries = self.ticket.hurries
            ticket.hurry_on()
        self.send_away(ticket)

    def send_away(self, ticket):
        self.has_left, ticket.former = True, self.shown
        token, connect_value = self.realm.world.admit(ticket)
        self.send('TransferOrder', wire.pack_address(*self.realm.game_address), token, ticket.district.region,
                  ticket.map.id, ticket.map.kind, connect_value)

    # ---------------------------------------------------------------------------------------------- moving

    @staticmethod
    def check_is_somewhere(*places):
        """Infinite ones take back a flag, and so may be in messages; nobody can walk there."""
        expect(all(abs(value) < FAR for place in places for value in place), 'nobody walks so far')

    def walk(self, goal, factor=1.0, manner=FORWARD):
        self.check_is_somewhere(goal)
        self.stop_acting(walks=True)
        if self.can_act():
            self.place.walk(self.agent, goal, factor=factor, manner=manner)

    @answers('MoveToward')
    async def walk_toward(self, place):
        self.walk(place[:3])

    @answers('Walk')
    async def walk_from(self, place, way, direction):
        """By keys, along walls."""
        self.check_is_somewhere(place, way)
        self.stop_acting(walks=True)
        if self.can_act():
            self.place.slide(self.agent, place, way, FACTORS.get(direction, 1.0), direction)

    @answers('MoveTo')
    async def walk_to(self, place):
        self.walk(place[:3])

    @answers('PositionReport')
    async def end_walk(self, place):
        """Whoever let go of a key stands there already; to stop would throw them back. They don't turn round for it."""
        self.place.tick()
        agent = self.agent
        is_past = sum((there - here) * way for there, here, way in zip(place, agent.at, agent.motion.facing)) < 0
        pace = distance(agent.at, place) / (agent.speed * SETTLES) if agent.speed else 1
        self.walk(place[:3], min(max(pace, SLOWEST_STEP), 1), LOOKS_ON if is_past else agent.manner)

    @answers('Turn')
    async def turn(self, angle, part):
        """So fast, as a part of how fast one can."""
        expect(self.life, 'who only watches turns nobody')
        if part:
            self.place.turn(self.agent, angle, min(max(part, -1), 1) * TURN)
        else:
            self.place.tell(('AgentTurnEnd', self.agent.id))

    # ---------------------------------------------------------------------------------------------- doing

    @answers('CharacterInteract')
    async def follow(self, agent):
        expect(self.can_act(), 'who lies on the ground follows nobody')
        self.start(self.go_along_with(self.find(agent)))

    @answers('GadgetInteract')
    async def use(self, agent, tells_party):
        if tells_party:
            self.call_way(agent)
        self.start(self.go_and_open(self.find(agent)))

    @answers('ItemUseOnAgent')
    async def use_key(self, agent, item):
        self.end_key_walk()         # the client stands there, also when nothing comes of it
        key = self.inventory.find(item)
        expect(key.kind.type == ItemType.TROPHY, f'{key.kind.name} opens nothing')
        self.start(self.go_and_open(self.find(agent), key))

    async def go_and_open(self, chest, key=None):
        """Whoever has a key finds something in an empty one, too."""
        expect(chest and chest.kind == AgentType.GADGET, 'no chest stands there')
        if not await self.go_to(chest, ARM):
            return
        if chest.says:          # it is a sign
            self.read_sign(chest)
            return
        needs_key = key and self.place.clock < chest.filled_at
        reward = chest.gold * (1 if needs_key else week.factor(week.TREASURES))     # keys would bring twice what they cost
        if (key or self.place.clock >= chest.filled_at) and not self.inventory.has_room_for_gold(reward):
            self.tell_why_not(TEXT_PURSE_IS_FULL)        # it stays shut, and full
            raise Refused('purse and storage are full')
        if key:
            key = self.inventory.find(key.id)       # it may have gone on the way
            if needs_key:       # else the chest opens without it
                self.inventory.change_quantity(key, key.quantity - 1)
                chest.filled_at = 0
        if self.place.open(chest):
            chest.opener = self.agent
            self.inventory.earn_gold(reward)
            self.notify(TEXT_YOU_FIND_GOLD, reward)
            self.do_deed(TREASURE_SEEKER)
        elif chest.opener is not self.agent:
            self.tell_why_not(TEXT_CHEST_IS_EMPTY)
        elif not self.place.stands_open(chest):         # else it was a double click
            self.tell_why_not(TEXT_GOLD_IS_TAKEN)

    def fall(self, seconds):
        super().fall(seconds)
        self.end_greeting()
        self.send('HintRemove', ADVICE)         # of the last time, for which this one would wait
        self.send('Hint', FALLEN_HINT, coded.text(TEXT_YOU_HAVE_FALLEN), seconds, 0, 0)

    def rise(self):
        self.send('HintRemove', FALLEN_HINT)
        self.see_usual()        # the dead may have watched somebody else
        character = self.ticket.character
        if not character.is_advised and len(self.agent.company) == 1:
            character.is_advised = True
            self.send('Hint', ADVICE, coded.text(TEXT_REST_BRINGS_HEALTH), ADVICE_SECONDS, 0, 0)

    # ---------------------------------------------------------------------------------------------- commands

    def obey(self, line):
        """Does what the line says, and answers what came of it."""
        word, *values = re.findall(r'"[^"]*"|\S+', line) or ['help']
        if word not in self.commands:
            return f'there is no command "{word}"; "help" lists them'
        function = self.commands[word]
        if word != 'send':
            values = [value.strip('"') for value in values]
            if function.__code__.co_argcount == 2:      # names may have several words
                values = [' '.join(values)] if values else []
        try:
            return function(self, *values)
        except (Refused, TypeError, ValueError, LookupError, OverflowError) as reason:
            # Those of Python: too many words, no number, or none that there is.
            return f'{word}: {reason}'
        except AttributeError:
            if self.agent:
                raise
            return f'{word}: {self.name} still loads the map'

    @command('help')
    def help(self):
        """"""
        return '\n'.join(f'{word} {function.__doc__}'.rstrip() for word, function in sorted(self.commands.items()))

    @command('where')
    def tell_place(self):
        """you stand, as the places in world.toml are written"""
        return '{:.0f}, {:.0f}'.format(*self.agent.at)

    @answers('CinematicSkip')
    async def skip_scene(self):
        self.send('CinematicSkipped')

    @command('scene')
    def play_scene(self):
        """"""
        for message in scene.messages(SCENE.read_text(), {1: (self.agent.id, self.ticket.character.name)}):
            self.send(*message)
        return f'{SCENE.name} begins'

    @command('send')
    def send_typed(self, message, *values):
        """MESSAGE VALUE ..., any one of data/messages/game.txt"""
        message = int(message) if message.isdecimal() else message
        if message not in self.messages.from_server:
            return f'no message is called {message}'
        number, fields = self.messages.from_server[message]
        values = [coded.plain(value[1:-1]) if value[0] == '"' else coded.text(int(value[1:])) if value[0] == '#' else value
                  for value in values]
        try:
            values = wire.parse(fields, values)
            if number == self.messages.from_server['PropGates'][0]:
                self.place.set_gates(*values)       # everybody meets them, also those whom the realm leads
            else:
                self.send(message, *values)
        except (AssertionError, OverflowError, ValueError, struct.error) as error:
            return f'message {number}: {error}'
        return f'message {number} is sent'

    @command('any')
    def make_up(self, count='100', seed='1', others=''):
        """[COUNT [SEED]], as many messages with random fields; with "away" also those that lead out of play"""
        self.send_any(int(count), random.Random(int(seed)), others == 'away')
        return f'{count} messages are sent'

    @command('flood')
    def flood(self, message='', count='10000', seed=''):
        """[MESSAGE [COUNT [SEED]]], as many of one kind with random fields, or of any that doesn't lead out of play"""
        chance = random.Random(seed or None)
        others = self.LEADING_AWAY - {'MapReload'}          # each may take the client as long as many of the rest
        kinds = [name for name in self.messages.from_server if isinstance(name, str) and name not in others]
        message = message or chance.choice(kinds)
        if message not in kinds:
            return f'{message} is no such message'
        self.party.gather()         # the client may have been told that somebody else leads it
        self.send_flood(message, int(count), chance)
        return f'{count} messages {message} are sent'
