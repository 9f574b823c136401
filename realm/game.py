"""The game server: one map, in which a client's character stands and walks."""

import asyncio
import struct
import time

from connection import Ended, MessageConnection, answers

REFUSED = 3
REGION = 4
PLAYER = 1
AGENT = 1
TOWN = 0
DISTRICT = 1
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
        self.send(0x0198, PLAYER, self.ticket.map.id, TOWN, DISTRICT, REGION, 0)
        self.probe()

    def end(self):
        if self.clock:
            self.clock.cancel()

    def refuse(self, code, number, fields):
        self.send(0x000B, code)
        raise Ended(f'error {code}')

    def probe(self):
        """Asks for the frame rate, and so measures how long an answer takes."""
        self.probed = time.monotonic()
        self.send(0x000C)

    async def run_clock(self):
        last = now()
        for step in range(1, 1 << 62):
            await asyncio.sleep(CLOCK_STEP)
            last, elapsed = now(), now() - last
            self.send(0x001F, max(elapsed, 0))
            if step % PROBE_STEPS == 0:
                self.probe()

    def load_map(self):
        place, character = self.ticket.map, self.ticket.character
        observing = plane = facing = load = 0
        self.send(0x01A2, PLAYER, place.id, TOWN, DISTRICT, REGION, observing, place.file, place.start, plane, facing,
                  load, character.name)
        self.send(0x0171, 0)
        self.send(0x005B, 0)
        self.send(0x0020, now())
        self.send(0x00F3, TAG)
        self.send(0x0059, PLAYER, AGENT, character.appearance, 0, 0, 0, character.name)
        self.send(0x009C, AGENT, character.name)

    def show_interface(self):
        """What the windows of the game show of the character."""
        level, most_energy, most_health = 36, 41, 42
        summary = struct.unpack_from('<I', self.ticket.character.summary, 28)[0]
        bag, slots = 1, 20
        self.send(0x0145, AGENT, 0)
        self.send(0x0140, AGENT, bag, 0, 1, slots, 0)
        self.send(0x00DB, AGENT, [0] * 8, [0] * 8, 1)
        self.send(0x00A0, level, AGENT, summary >> 4 & 31)
        self.send(0x00A0, most_energy, AGENT, 20)
        self.send(0x00A0, most_health, AGENT, 100)
        self.send(0x00EA, *[0] * 15)
        self.send(0x017F, 255, 255, 255, 255)

    def spawn(self):
        at, nowhere, plane, type_player = self.ticket.map.start, (0.0, 0.0), 0, 1
        flags = facing_mode = arrival = turn_end = detours = target = 0
        self.send(0x0021, AGENT, 0x30000000 | PLAYER, type_player, flags, at, plane, (1.0, 0.0), facing_mode, SPEED,
                  1.0, RADIUS, TAG, RADIUS, arrival, turn_end, now(), detours, nowhere, at, plane, target, at, plane)
        controlled_here, first_report = 1, 2
        self.send(0x0023, AGENT, controlled_here | first_report)

    # ---------------------------------------------------------------------------------------------- the connection

    @answers(0x0008)
    async def leave(self):
        raise Ended('the player left')

    @answers(0x000A)
    async def frame_rate(self, frames):
        self.send(0x000D, min(int((time.monotonic() - self.probed) * 1000), 5000))

    @answers(0x0095)
    async def languages(self, *spoken):
        """The client has its modules ready for a map."""
        self.load_map()
        self.show_interface()
        self.spawn()
        self.clock = self.clock or asyncio.create_task(self.run_clock())

    @answers(0x008F)
    async def map_failed(self):
        raise Ended("the client can't load the map")

    # ---------------------------------------------------------------------------------------------- moving

    @answers(0x0042)
    async def walk(self, goal, plane):
        self.send(0x002A, AGENT, goal, plane, plane)

    @answers(0x0041)
    async def walk_from(self, goal, plane, point, value):
        await self.walk(goal, plane)

    @answers(0x004C)
    async def walk_to_point(self, goal, plane):
        await self.walk(goal, plane)
