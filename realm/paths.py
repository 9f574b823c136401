"""Where one can walk on a map: read from the expanded map file, as the client's content has it.

The ground is a navigation mesh: trapezoids between two heights, with openings that lead from one to the next. A place is (x,
y, plane): the ground is plane 0, floors of props are others. Everything here is reckoned by other means than in the client,
so that each checks the other.
"""

import copy
import heapq
import itertools
import math
import struct
from collections import defaultdict
from dataclasses import dataclass, field

PATH_CHUNK, PROP_CHUNK, PARAMETER_CHUNK, PROP_IDS = 0x20000008, 0x20000004, 0x2000000C, 4
NOTHING, SPLIT, LEAF = 0xFFFFFFFF, 0x40000000, 0x80000000
TOP, RIGHT, BOTTOM, LEFT = range(4)     # sides; the ground lies to the right of each
NEAR = 0.01
REACH = 50.0                            # from how far one is put onto the ground
CELL = 256.0                            # side of the squares by which places beside the ground are looked up
NUDGE = 0.05                            # how far off walls one stays: on one, nobody could tell on which side
ALIKE = 100.0                           # units, within which places are alike for somebody who looks for a way
MOST_CHAINS = 2000                      # that all places keep together: a long one takes 30 KB, and towns have many districts
MOST_WALLS = 4                          # that are looked at before one goes to see
LEANING = 0.1                           # how much the place where one leaves a trapezoid leans towards a goal that lies elsewhere


@dataclass(eq=False)
class Trapezoid:
    plane: int
    corners: list                       # from the upper left one, clockwise
    openings: list = field(default_factory=lambda: [[], [], [], []])     # of each side: from, to, what lies behind
    no_way: set = field(default_factory=set)     # trapezoids behind doors through which one may only arrive

    def side(self, number):
        return self.corners[number], self.corners[(number + 1) % 4]


def minus(a, b):
    return a[0] - b[0], a[1] - b[1]


def along(start, way, part):
    return start[0] + part * way[0], start[1] + part * way[1]


def dot(a, b):
    return a[0] * b[0] + a[1] * b[1]


def cross(a, b):
    return a[0] * b[1] - a[1] * b[0]


def find_part(point, start, end):
    """How far along a line its nearest place to the point is: from 0 to 1."""
    way = minus(end, start)
    squared = dot(way, way)
    return min(max(dot(minus(point, start), way) / squared, 0), 1) if squared else 0


def nearest(point, start, end):
    return along(start, minus(end, start), find_part(point, start, end))


def parts(wall, start, end):
    """Whether a wall clearly stands between two places: else one has to go there to know."""
    (x, y), (a, b), (c, d) = start, wall[0], wall[1]
    ahead, aside, along_x, along_y = end[0] - x, end[1] - y, c - a, d - b
    first, second = ahead * (b - y) - aside * (a - x), ahead * (d - y) - aside * (c - x)
    if first * second >= 0:
        return False
    here, there = along_x * (y - b) - along_y * (x - a), along_x * (end[1] - b) - along_y * (end[0] - a)
    return here * there < 0 and min(abs(first), abs(second)) > NEAR * math.hypot(ahead, aside) and (
        min(abs(here), abs(there)) > NEAR * math.hypot(along_x, along_y))


class Reader:
    def __init__(self, data):
        self.data, self.at = data, 0

    def take(self, form):
        values = struct.unpack_from('<' + form, self.data, self.at)
        self.at += struct.calcsize('<' + form)
        return values

    def chunk(self, expected, form, count=1):
        """The records of a sub-chunk, whose length is only worth skipping it."""
        number, _length = self.take('BI')
        assert number == expected, f'sub-chunk {number} in place of {expected}'
        return [self.take(form) for _ in range(count)]


def read_chunks(file):
    """The number and the content of each."""
    at = 5
    while at < len(file):
        number, size = struct.unpack_from('<II', file, at)
        yield number, file[at + 8:at + 8 + size]
        at += 8 + size


def sort_boxes(boxes):
    """By the cells that they touch, each with its number: nobody looks at all of them for one place."""
    cells = defaultdict(list)
    for number, box in enumerate(boxes):
        west, east, low, high = (int(side // CELL) for side in box)
        for cell in itertools.product(range(west, east + 1), range(low, high + 1)):
            cells[cell].append((number, box))
    return dict(cells)


class Paths:
    chains = {}                                 # ways that were found, by their ground and both ends

    def __init__(self, file):
        """Takes the whole content of an expanded map file."""
        self.planes, self.closed, self.props, self.ids, doors = [], set(), [], {}, {}
        self.located = None, None               # the last place, and what is there
        self.ground = object()                  # another one for each place, and when its gates change
        for number, chunk in read_chunks(file):
            if number == PATH_CHUNK:
                self.read(Reader(chunk), doors)
            elif number == PROP_CHUNK:
                self.read_ids(Reader(chunk))
            elif number == PARAMETER_CHUNK:
                self.rect = struct.unpack_from('<IB4f', chunk)[2:]       # west, south, east, north
        for (number, plane, other), sides in doors.items():
            for index, (side, trapezoids, arrivals_only) in enumerate(sides):
                behind = doors.get((number, other, plane), ())
                if plane == other:
                    behind = sides[1 - index:2 - index] if len(sides) == 2 else ()
                for _, far, _ in behind:
                    self.join(trapezoids, side, far)
                    for one in trapezoids if arrivals_only else ():
                        one.no_way.update(far)

    def share(self):
        """The same ground for another place, which has gates of its own: there may be a dozen, and it takes much memory."""
        other = copy.copy(self)
        other.closed, other.located, other.ground = {*self.closed}, (None, None), object()
        return other

    def read(self, data, doors):
        magic, version, _ = data.take('III')
        assert (magic, version) == (0xEEFE704C, 12)
        _, length = data.take('BI')
        data.at += length                       # from where the ground was flooded
        count, = data.chunk(8, 'I')[0]
        for plane in range(count):
            self.read_plane(data, plane, doors)
        props = data.chunk(12, 'H')[0][0]
        self.props = [data.take('H')[0] for _ in range(props)]

    def read_ids(self, data):
        """The numbers by which servers name props."""
        data.take('IB')
        while data.at < len(data.data):
            number, length = data.take('BI')
            if number == PROP_IDS:
                self.ids = dict(struct.iter_unpack('<HH', data.data[data.at + 2:data.at + length]))
            data.at += length

    def switch(self, prop, part, is_open):
        """A part of a prop, such as the floor of a gate."""
        planes = [plane for plane, index in enumerate(self.props) if plane and index == self.ids.get(prop)]
        for plane in planes[part:part + 1]:
            (self.closed.discard if is_open else self.closed.add)(plane)
        self.ground = object()

    def find_shut(self):
        """The outlines of gates that are shut."""
        return [trapezoid.corners[::-1] for plane in self.closed for trapezoid in self.planes[plane][0]]

    def read_plane(self, data, plane, doors):
        points, vertices, trapezoids, lines, splits, leaves, portals, references = data.chunk(0, '8I')[0]
        data.chunk(11, '2f', points)
        vertices = data.chunk(1, '2f', vertices)
        stored = data.chunk(2, '4I2H6f', trapezoids)
        kind, = data.chunk(3, 'B')[0]
        lines, splits = data.chunk(4, '4I', lines), data.chunk(5, '3I', splits)
        leaves, references = data.chunk(6, 'I', leaves), data.chunk(10, 'I', references)
        made = [Trapezoid(plane, [(a, top), (b, top), (d, bottom), (c, bottom)])
                for *_, top, bottom, a, b, c, d in stored]
        boxes = [(min(a, c) - REACH, max(b, d) + REACH, min(top, bottom) - REACH, max(top, bottom) + REACH)
                 for *_, top, bottom, a, b, c, d in stored]
        self.planes.append((made, vertices, lines, splits, leaves, (0, SPLIT, LEAF)[kind], sort_boxes(boxes)))
        for one, (above, above2, below, below2, *_) in zip(made, stored):
            for side, neighbours in (TOP, (above, above2)), (BOTTOM, (below, below2)):
                for other in (made[number] for number in neighbours if number != NOTHING):
                    (x0, y), (x1, _) = sorted(one.side(side))
                    (x2, _), (x3, _) = sorted(other.side(BOTTOM - side))
                    if min(x1, x3) > max(x0, x2):
                        one.openings[side].append(((max(x0, x2), y), (min(x1, x3), y), other))
        for number, (count, first, other, pair, flags) in enumerate(data.chunk(9, '4HB', portals)):
            ours = [made[index] for index, in references[first:first + count]]
            side = LEFT if any(stored[index][4] == number for index, in references[first:first + count]) else RIGHT
            doors.setdefault((pair, plane, other), []).append((side, ours, flags & 4))

    @staticmethod
    def join(trapezoids, side, beyond):
        """Opens a side of some trapezoids to those that lie along the same line, where they are side by side."""
        for one, other in itertools.product(trapezoids, beyond):
            start, end = one.side(side)
            way = minus(end, start)
            if squared := dot(way, way):
                parts = [dot(minus(corner, start), way) / squared for corner in other.side((side + 2) % 4)]
                low, high = max(min(parts), 0), min(max(parts), 1)
                if high > low:
                    one.openings[side].append((along(start, way, low), along(start, way, high), other))

    # ----------------------------------------------------------------------------------------------------- places

    def locate(self, place):
        """The trapezoid under a place and where in it that is: a little off when the place is beside the ground. Many ways are
        tried from the same place, and beside the ground it takes long."""
        place = tuple(place)
        if place != self.located[0]:
            self.located = place, self.look_up(place)
        return self.located[1]

    def look_up(self, place):
        point, plane = tuple(place[:2]), place[2] if len(place) > 2 else 0
        if plane >= len(self.planes):
            return None, point
        trapezoids, vertices, lines, splits, leaves, node, boxes = self.planes[plane]
        for _ in range(10000):
            if node == NOTHING:
                break
            if node >= LEAF:
                return trapezoids[leaves[node - LEAF][0]], point
            if node >= SPLIT:
                vertex, above, below = splits[node - SPLIT]
                x, y = vertices[vertex]
                node = above if (point[1], point[0]) >= (y, x) else below
            else:
                upper, lower, left, right = lines[node]
                start = vertices[upper]
                node = right if cross(minus(vertices[lower], start), minus(point, start)) >= 0 else left
        x, y = point
        around = (number for number, (west, east, low, high) in boxes.get((x // CELL, y // CELL), ())
                  if west <= x <= east and low <= y <= high)
        found = min(((math.dist(spot, point), number, spot) for number in around
                     for spot in (nearest(point, *trapezoids[number].side(side)) for side in range(4))), default=(math.inf,))
        return (trapezoids[found[1]], found[2]) if found[0] <= REACH else (None, point)

    def holds(self, place):
        """Whether one can stand there."""
        trapezoid, spot = self.locate(place)
        return trapezoid is not None and spot == tuple(place[:2])

    def is_open(self, trapezoid):
        return trapezoid.plane not in self.closed

    # --------------------------------------------------------------------------------------------------- straight on

    def exits(self, trapezoid, point, way):
        """Where a way leaves a trapezoid: how far it goes until then, and the sides there."""
        parts = []
        for side in range(4):
            start, end = trapezoid.side(side)
            edge = minus(end, start)
            towards = cross(edge, way)           # above 0 to the outside
            if edge != (0, 0) and towards > 1e-9:
                parts.append((max(cross(edge, minus(start, point)) / towards, 0), side))
        if not any(way):
            return math.inf, []
        if not parts:                            # along a trapezoid without height
            return max(0, *(dot(minus(corner, point), way) / dot(way, way) for corner in trapezoid.corners)), [*range(4)]
        first = min(parts)[0]
        return first, [side for part, side in parts if (part - first) * math.hypot(*way) <= NEAR]

    def go(self, trapezoid, point, way):
        """Straight on to the first wall. Answers the places where the plane changes and the last one, the trapezoid, and
        the wall: its two ends, or None when the way has an end before."""
        places, goal = [], along(point, way, 1)
        for _ in range(2000):
            left = minus(goal, point)
            part, sides = self.exits(trapezoid, point, left)
            if part >= 1:
                return places + [(*goal, trapezoid.plane)], trapezoid, None
            point = along(point, left, part)
            ahead = along(point, left, min(NEAR / (math.hypot(*left) or 1), 1))
            behind = [(math.dist(nearest(ahead, start, end), ahead), number, other)
                      for side in sides for number, (start, end, other) in enumerate(trapezoid.openings[side])
                      if self.is_open(other) and math.dist(nearest(point, start, end), point) <= NEAR]
            if not behind:
                # In a corner, one of them may have no length, or end before it.
                walls = (self.wall(trapezoid, side, point) for side in sides)
                start, end = wall = max(walls, key=lambda ends: (math.dist(nearest(point, *ends), point) <= NEAR, math.dist(*ends)))
                edge, size = minus(end, start), math.dist(start, end) or 1
                off = along(point, (edge[1], -edge[0]), NUDGE / size)
                return places + [(*off, trapezoid.plane)], trapezoid, wall
            before, trapezoid = trapezoid, min(behind, key=lambda found: found[:2])[2]
            if trapezoid.plane != before.plane:
                places.append((*point, trapezoid.plane))
        return places + [(*point, trapezoid.plane)], trapezoid, None

    def step(self, place, way):
        """The end of a straight way, or None when there is a wall before."""
        trapezoid, point = self.locate(place)
        places, _, wall = self.go(trapezoid, point, way) if trapezoid else ((), None, True)
        return None if wall else places[-1]

    def wall(self, trapezoid, side, point):
        """The part of a side around a point that no opening takes."""
        start, end = trapezoid.side(side)
        way = minus(end, start)
        place = dot(minus(point, start), way)
        ends = [(dot(minus(spot, start), way), spot) for first, last, other in trapezoid.openings[side]
                if self.is_open(other) for spot in (first, last)]
        before = max(((part, spot) for part, spot in ends if part <= place), default=(0, start))
        behind = min(((part, spot) for part, spot in ends if part >= place), default=(0, end))
        return before[1], behind[1]

    def slide(self, place, way):
        """Along walls, as somebody walks who is led by keys. Answers the corners of the way."""
        trapezoid, point = self.locate(place)
        length = math.hypot(*way)
        if not trapezoid or not length:
            return []
        direction, places, before = (way[0] / length, way[1] / length), [], None
        for _ in range(200):
            found, trapezoid, wall = self.go(trapezoid, point, along((0, 0), direction, length))
            gone = math.dist(point, found[-1][:2])
            length, before = length - gone, before if gone < 1 else None
            places += found
            point = found[-1][:2]
            if not wall or length < NEAR:
                break
            trapezoid = self.look_up(found[-1])[0] or trapezoid     # off the wall, and perhaps out of one without height
            edge = minus(wall[1], wall[0])
            size = math.hypot(*edge)
            if size < NEAR:
                break
            edge = edge[0] / size, edge[1] / size
            forward = 1 if dot(edge, direction) >= 0 else -1
            if before and dot(along((0, 0), edge, forward), before) < 0:
                break                            # in a corner
            before = along((0, 0), edge, forward)
            left = dot(minus(wall[forward > 0], point), before)
            if left < -NEAR:
                break                            # off the tip of a narrow corner, where no ground follows
            # A little beyond its end: from there one goes on as before.
            rest = min(max(left, 0) + NUDGE, length)
            found, trapezoid, _ = self.go(trapezoid, point, along((0, 0), before, rest))
            length -= rest
            places += found
            point = found[-1][:2]
        return self.corners(place, places)

    # --------------------------------------------------------------------------------------------------- the way

    def find(self, place, goal):
        """The corners of a good way; without one, up to the first wall. Nothing from a place off the ground."""
        first, start = self.locate(place)
        last, end = self.locate(goal)
        if not first:
            return []
        if not last:                             # perhaps below a bridge, over which one gets there
            floors = ((*goal[:2], plane) for plane in range(1, len(self.planes)) if plane not in self.closed)
            last, end = self.locate(next(filter(self.holds, floors), goal))
        places, reached, wall = self.go(first, start, minus(end, start))
        if last and reached is last and not wall:                # as most ways are
            return self.corners(place, places)
        chain = self.find_chain(first, start, last, end) if last else None
        if not chain:
            return self.corners(place, self.go(first, start, minus(goal, start))[0])
        places, walls = [], []                   # those that were in the way, the last ones first
        while first is not last or start != end:
            # As far along the chain as one can see.
            stays = next((number for number, (trapezoid, _) in enumerate(chain) if trapezoid.plane != first.plane), len(chain))
            for number in reversed(range(len(chain))):
                trapezoid, point = chain[number]
                if 0 < number < stays and any(plane == first.plane and parts(wall, start, point) for plane, wall in walls):
                    continue
                found, reached, wall = self.go(first, start, minus(point, start))
                if math.dist(found[-1], (*point, trapezoid.plane)) <= 2 * NEAR:
                    break
                if wall:
                    walls = [(reached.plane, wall), *walls][:MOST_WALLS]
            places += found
            if trapezoid.plane != places[-1][2]:
                places.append((*point, trapezoid.plane))        # who stood in the door has no way through it
            chain = chain[chain.index((trapezoid, point)) + 1:]
            first, start = trapezoid, point
            if not chain:
                break
        return self.corners(place, places)

    def find_chain(self, first, start, last, end):
        """As it was found for somebody who went from nearly the same place to nearly the same: a crowd runs after one."""
        key = self.ground, first, last, *(int(value // ALIKE) for value in (*start, *end))
        if key not in self.chains:
            if len(self.chains) >= MOST_CHAINS:
                self.chains.clear()
            self.chains[key] = self.search(first, start, last, end)
        return self.chains[key] and [*self.chains[key][:-1], (last, end)]

    def search(self, first, start, last, end):
        """The trapezoids of the way, each with the place where one enters it, and the goal at the end. By A*: those that are done keep
        the place and the one before them, and all others that were reached stand in the heap, perhaps several times."""
        order = itertools.count()
        open, done = [(0, next(order), 0, first, start, None)], {}
        while open:
            _, _, cost, one, point, before = heapq.heappop(open)
            if one in done:
                continue
            done[one] = point, before
            if one is last:
                chain = [(last, end)]
                while before:
                    chain.append((one, done[one][0]))
                    one, before = before, done[before][1]
                return chain[::-1]
            for first_end, last_end, other in itertools.chain(*one.openings):
                if other not in done and other not in one.no_way and self.is_open(other):
                    entry = self.entry(point, end, first_end, last_end)
                    way = cost + math.dist(point, entry)
                    left = min(math.dist(nearest(end, *other.side(side)), end) for side in (TOP, BOTTOM))
                    heapq.heappush(open, (way + left, next(order), way, other, entry, one))
        return None

    @staticmethod
    def entry(point, goal, start, end):
        """Where the straight way to the goal goes through an opening, or the end of it that is nearest to that. When the goal lies
        elsewhere, one goes through near to where one is."""
        way, edge = minus(goal, point), minus(end, start)
        turn = cross(way, edge)
        if abs(turn) > 1e-9 and cross(minus(start, point), edge) / turn >= 0:
            part = cross(minus(point, start), way) / -turn
            return along(start, edge, min(max(part, 0), 1))
        part = (1 - LEANING) * find_part(point, start, end) + LEANING * find_part(goal, start, end)
        return along(start, edge, part)

    @staticmethod
    def corners(start, places):
        """Without places that lie on the way between others, or twice at the same. Each tells the plane from there on."""
        kept = [(*start[:2], start[2] if len(start) > 2 else 0)]
        for place in places:
            if math.dist(place[:2], kept[-1][:2]) < 4 * NEAR and kept[-1][2] == place[2]:
                continue
            if len(kept) > 1 and kept[-2][2] == kept[-1][2] == place[2] and \
                    math.dist(nearest(kept[-1][:2], kept[-2][:2], place[:2]), kept[-1][:2]) < 0.1:
                kept.pop()
            kept.append(place)
        return kept[1:]
