"""What one can't see or shoot through on a map: houses, high walls and large rocks, read from the expanded map file as its
paths are. One looks over what is lower than one's chest, and past what is narrow, such as a tree.
"""

import itertools
import math
import struct

from paths import Reader, read_chunks

SIGHT_CHUNK, BLOCKERS, HULLS = 0x20000011, 1, 2
MAGIC, VERSION = 0x53474854, 2
ONLY_AT_TIMES = 3               # flags of hulls that gates have while they are open, or shut
CHEST, NARROW = 60, 100         # units
FAR = 10000                     # from the middle of any hull to beyond it
CELL = 512


class Sight:
    def __init__(self, file):
        """Takes the whole content of an expanded map file."""
        self.cells = {}                     # the outlines that reach into each square
        for number, chunk in read_chunks(file):
            if number == SIGHT_CHUNK:
                self.read(Reader(chunk))

    def read(self, data):
        assert data.take('II') == (MAGIC, VERSION)
        parts = {}
        while HULLS not in parts:
            number, length = data.take('BI')
            parts[number] = data.data[data.at:data.at + length]
            data.at += length
        shapes = {}                         # of each model
        for place, *to_model, _ in struct.iter_unpack('<I12fI', parts[BLOCKERS]):
            if place not in shapes:
                shapes[place] = list(self.read_hulls(parts[HULLS], place))
            for planes in shapes[place]:
                corners = cut(planes, to_model[0:4], to_model[4:8], to_model[8:12])
                if corners and max(math.dist(a, b) for a, b in itertools.combinations(corners, 2)) >= NARROW:
                    self.add(corners)

    @staticmethod
    def read_hulls(data, place):
        """Each is what lies behind all of its planes."""
        count, = struct.unpack_from('<I', data, place)
        for hull in struct.unpack_from(f'<{count}I', data, place + 4):
            flags, planes = struct.unpack_from('<II', data, hull)
            if not flags & ONLY_AT_TIMES:
                yield [struct.unpack_from('<4f', data, hull + 8 + 16 * index) for index in range(planes)]

    def add(self, corners):
        for cell in find_cells(corners):
            self.cells.setdefault(cell, []).append(corners)

    def is_free(self, start, end):
        """Whether nothing stands between two places. Who is within something, as under a roof, looks out of it."""
        return not any(crosses(corners, start, end)
                       for cell in find_cells((start, end)) for corners in self.cells.get(cell, ()))


def find_cells(points):
    columns, rows = ([int(part // CELL) for part in parts] for parts in list(zip(*points))[:2])
    return itertools.product(range(min(columns), max(columns) + 1), range(min(rows), max(rows) + 1))


def cut(planes, *to_model):
    """The corners of a hull at the height of somebody's chest who stands where its model does; none when it is lower."""
    rows, offsets = [row[:3] for row in to_model], [row[3] for row in to_model]
    squared = sum(part * part for part in rows[0])          # of the scale
    x, y, z = (-sum(row[axis] * offset for row, offset in zip(rows, offsets)) / squared for axis in range(3))
    corners = [(x - FAR, y - FAR), (x + FAR, y - FAR), (x + FAR, y + FAR), (x - FAR, y + FAR)]
    for *normal, away in planes:
        a, b, c = (sum(part * row[axis] for part, row in zip(normal, rows)) for axis in range(3))
        level = c * (z - CHEST) + sum(part * offset for part, offset in zip(normal, offsets)) + away     # z grows downward
        kept = []
        for before, corner in zip(corners[-1:] + corners[:-1], corners):
            one, other = (a * spot[0] + b * spot[1] + level for spot in (before, corner))
            if (one > 0) != (other > 0):
                part = one / (one - other)
                kept.append((before[0] + part * (corner[0] - before[0]), before[1] + part * (corner[1] - before[1])))
            if other <= 0:
                kept.append(corner)
        corners = kept
    return corners


def crosses(corners, start, end):
    """Whether a line runs through an outline, from outside to outside."""
    enters, leaves = 0, 1
    for (x, y), (next_x, next_y) in zip(corners, corners[1:] + corners[:1]):
        one, other = ((next_y - y) * (spot[0] - x) - (next_x - x) * (spot[1] - y) for spot in (start, end))
        if one > 0 and other > 0:
            return False
        if one > 0:
            enters = max(enters, one / (one - other))
        elif other > 0:
            leaves = min(leaves, one / (one - other))
    return 0 < enters < leaves < 1
