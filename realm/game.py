"""The game server: one map, in which a client's character stands and walks."""

import asyncio
import re
import struct
import time

import coded
import wire
from connection import Ended, MessageConnection, answers

REFUSED = 3
REGION = 4
PLAYER = 1
AGENT = 1
TOWN = 0
DISTRICT = 1
PLANE = 0                   # all ground is on one
TAG = 0x1234                # of the player's agent; the client compares it with the one in the spawn
CLOCK_STEP = 0.1            # seconds; the client's world stops after a second of silence
PROBE_STEPS = 30            # clock steps between two frame-rate queries
SPEED = 288.0               # units a second
RADIUS = 12.0


def now():
    return int(time.monotonic() * 1000) & 0x7FFFFFFF


class GameConnection(MessageConnection):
    NAME = 'game'
    PREAMBLE = 64

    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.clock = None
        self.probed = None

    def admit(self, preamble):
        self.ticket = self.realm.world.tickets.pop(preamble[12:56], None)
        return 0 if self.ticket else REFUSED

    def greet(self):
        self.log(f'{self.ticket.character.name} enters map {self.ticket.map.id}')
        self.realm.players.append(self)
        self.send('InstanceInfo', PLAYER, self.ticket.map.id, TOWN, DISTRICT, REGION, 0)
        self.probe()

    def end(self):
        if self in self.realm.players:
            self.realm.players.remove(self)
        if self.clock:
            self.clock.cancel()

    def refuse(self, code, message, fields):
        self.send('ServerError', code)
        raise Ended(f'error {code}')

    def probe(self):
        """Asks for the frame rate, and so measures how long an answer takes."""
        self.probed = time.monotonic()
        self.send('FrameRateAsked')

    async def run_clock(self):
        last = now()
        for step in range(1, 1 << 62):
            await asyncio.sleep(CLOCK_STEP)
            last, elapsed = now(), now() - last
            self.send('ClockStep', max(elapsed, 0))
            if step % PROBE_STEPS == 0:
                self.probe()

    def load_map(self):
        place, character = self.ticket.map, self.ticket.character
        observing = facing = load = 0
        self.send('MapJoin', PLAYER, place.id, TOWN, DISTRICT, REGION, observing, place.file, (*place.start, PLANE),
                  facing, load, character.name)
        self.send('ServerOptions', 0)
        self.send('ControlFlags', 0)
        self.send('ClockBase', now())
        self.send('OwnTag', TAG)
        self.send('PlayerJoin', PLAYER, AGENT, character.appearance, 0, 0, 0, character.name)

    def show_interface(self):
        """What the windows of the game show of the character."""
        level, most_energy, most_health = 36, 41, 42
        summary = struct.unpack_from('<I', self.ticket.character.summary, 28)[0]
        bag, slots = 1, 20
        self.send('InventoryCreate', AGENT, 0)
        self.send('ContainerAdd', AGENT, bag, 0, 1, slots, 0)
        self.send('SkillBarLoad', AGENT, [0] * 8, [0] * 8, 1)
        self.send('AgentEvent', level, AGENT, summary >> 4 & 31)
        self.send('AgentEvent', most_energy, AGENT, 20)
        self.send('AgentEvent', most_health, AGENT, 100)
        self.send('PointCounters', *[0] * 15)
        self.send('ChapterMasks', 255, 255, 255, 255)

    def spawn(self):
        at, nowhere, type_player = (*self.ticket.map.start, PLANE), (0.0, 0.0), 1
        flags = facing_mode = arrival = turn_end = detours = target = 0
        self.send('AgentSpawn', AGENT, 0x30000000 | PLAYER, type_player, flags, at, (1.0, 0.0), facing_mode, SPEED, 1.0,
                  RADIUS, TAG, RADIUS, arrival, turn_end, now(), detours, nowhere, at, target, at)
        controlled_here, first_report = 1, 2
        self.send('AgentReport', AGENT, controlled_here | first_report)

    # ---------------------------------------------------------------------------------------------- the connection

    @answers('Leave')
    async def leave(self):
        raise Ended('the player left')

    @answers('FrameRate')
    async def frame_rate(self, frames):
        self.send('Latency', min(int((time.monotonic() - self.probed) * 1000), 5000))

    @answers('Ready')
    async def languages(self, *spoken):
        """The client has its modules ready for a map."""
        self.load_map()
        self.show_interface()
        self.spawn()
        self.clock = self.clock or asyncio.create_task(self.run_clock())

    @answers('MapFailed')
    async def map_failed(self):
        raise Ended("the client can't load the map")

    # ---------------------------------------------------------------------------------------------- moving

    @answers('MoveToward')
    async def walk(self, goal):
        self.send('AgentMove', AGENT, goal, PLANE)

    @answers('Walk')
    async def walk_from(self, place, way, direction):
        await self.walk(place)

    @answers('MoveTo')
    async def walk_to(self, goal):
        await self.walk(goal)

    # ---------------------------------------------------------------------------------------------- commands

    @answers('ChatSend')
    async def chat(self, text, agent):
        """The first character is the channel's."""
        word, _, command = text[1:].partition(' ')
        if word == 'realm':
            self.log(self.command(command))

    def command(self, line):
        """Does what the line says, and answers what came of it."""
        words = [coded.plain(text) if text else coded.text(int(word[1:])) if re.fullmatch(r'#\d+', word) else word
                 for text, word in re.findall(r'"([^"]*)"|(\S+)', line)]
        match words:
            case ['send', message, *values]:
                return self.send_typed(message, values)
        return f'there is no command "{line}"'

    def send_typed(self, message, values):
        message = int(message) if message.isdecimal() else message
        if message not in self.messages.from_server:
            return f'no message is called {message}'
        number, fields = self.messages.from_server[message]
        try:
            self.send(message, *wire.parse(fields, values))
        except (AssertionError, OverflowError, ValueError, struct.error) as error:
            return f'message {number}: {error}'
        return f'message {number} is sent'
