"""What maps show: signs, what the player has seen of the land, and what the party draws."""

import asyncio
import itertools
import struct
import time

import coded
from connection import answers, carry_out, expect
from motion import distance
from person import Person, wait_by_clock
from texts import TEXT_STORAGE
from words import EnvironmentMode, MpSign

SIDE = 64                   # cells of each map, in both directions
BAND = 16                   # rows that are packed together
STEP = 0.5                  # seconds between two looks around
FAR = 8                     # cells that one sees in each direction
LINE = 0.25                 # what is drawn in one message is so much to see as a part of a signal
MARKET = 450.0              # how far apart signs are, at least

FESTIVAL, FIREWORKS = 900, 300          # seconds, from one to the next, and how long each lasts


def pack_runs(cells):
    """How many cells are unseen, then seen, and so on: in bytes, of which only the last isn't 255."""
    runs = [(seen, len(list(run))) for seen, run in itertools.groupby(cells)]
    if runs[0][0]:
        runs.insert(0, (False, 0))
    packed = bytearray()
    for index, (_, length) in enumerate(runs):
        whole, rest = divmod(length - (index > 0), 255)
        packed += bytes([255] * whole + [rest])
    return bytes(packed)


def pack_map(seen):
    """From a bit for each cell, row by row; the first row is the northern one."""
    cells = [bit == '1' for bit in reversed(f'{seen:0{SIDE * SIDE}b}')]
    bands = [pack_runs(band) for band in zip(*[iter(cells)] * (BAND * SIDE))]
    return b''.join(struct.pack('<H', len(band)) + band for band in bands)


class Maps(Person):
    def show_map(self):
        seen = self.ticket.character.seen
        if seen and self.place.map.id not in seen and not self.place.map.kind:      # newcomers have enough to read
            for mission in self.find_missions():
                if mission not in seen:
                    seen[mission] = 0
                    self.send('MapReached', mission, 1)     # a notice
        packed = pack_map(seen.setdefault(self.place.map.id, 0))
        self.send('ExploredMapStart', SIDE, SIDE, len(packed))
        words = [word for word, in struct.iter_unpack('<I', packed + bytes(-len(packed) % 4))]
        for first in range(0, len(words), 64):
            self.send('ExploredMapPiece', words[first:first + 64])
        for number, (at, name) in enumerate(self.find_markets(), 1):
            self.send('MarkerSet', number, (*at, 0), MpSign.PLACE, 0, 0, coded.text(name) if name else '')
        reached = sum(1 << map for map in self.realm.world.maps)
        self.send('MapProgress', [], [], [], [], [reached >> first & 0xFFFFFFFF for first in range(0, 1024, 32)])
        self.timers.append(asyncio.create_task(carry_out(self, self.explore())))
        if self.place.map.festival:
            self.timers.append(asyncio.create_task(carry_out(self, self.celebrate())))

    async def celebrate(self):
        """Everybody sees the fireworks begin and end at the same time."""
        shown = None
        while True:
            since = time.time() % FESTIVAL
            is_on = since < FIREWORKS
            if is_on is not shown:
                self.send('EnvironmentMode', EnvironmentMode.FIREWORKS if is_on else EnvironmentMode.USUAL)
                shown = is_on
            await wait_by_clock((FIREWORKS if is_on else FESTIVAL) - since)

    def find_markets(self):
        """Where people trade, and its name, if it has one. Those who stand close together share a sign."""
        keepers = [keeper for keeper in self.place.map.keeper if keeper.keys() & {'storage', 'sells', 'trade'}]
        markets = []
        for keeper in sorted(keepers, key=lambda keeper: 'storage' not in keeper):
            if all(distance(keeper['at'], at) > MARKET for at, _ in markets):
                markets.append((keeper['at'], TEXT_STORAGE if 'storage' in keeper else 0))
        return markets

    async def explore(self):
        """Whoever stands somewhere sees the cells around, too."""
        west, south, east, north = self.place.paths.rect
        while True:
            x, y = self.agent.at[:2]
            column, row = int((x - west) / (east - west) * SIDE), int((north - y) / (north - south) * SIDE)
            for i in range(column - FAR, column + FAR + 1, 2):
                for j in range(row - FAR, row + FAR + 1, 2):
                    if (i - column) ** 2 + (j - row) ** 2 <= FAR ** 2:
                        self.mark(i, j)
            await asyncio.sleep(STEP)

    def mark(self, column, row):
        """The client takes the cells around it, too."""
        if not (0 <= column < SIDE and 0 <= row < SIDE):
            return
        first, end = max(column - 1, 0), min(column + 2, SIDE)
        around = sum((1 << end) - (1 << first) << SIDE * each for each in range(max(row - 1, 0), min(row + 2, SIDE)))
        seen, map = self.ticket.character.seen, self.place.map.id
        if around & ~seen[map]:
            seen[map] |= around
            self.send('ExploredMapMark', column, row)

    @answers('CompassDraw')
    async def draw(self, stroke, cells):
        """A single point is a signal."""
        expect(self.party, 'there is nobody to see it')
        self.need_attention(1 if len(cells) == 1 else LINE)
        if len(cells) == 1:
            self.party.tell('CompassPing', cells[0], self.number)
        elif cells:
            self.party.tell('CompassDrawing', self.number, stroke, cells)
