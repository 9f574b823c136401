"""How agents walk: as the client reckons it, in single precision, so that both agree to the last bit."""

import math
import struct

NOWHERE = (math.inf, math.inf)
LONG_AWAY = 0x1FFFFFFF


def single(value):
    return struct.unpack('<f', struct.pack('<f', value))[0]


def bits(value):
    return struct.unpack('<I', struct.pack('<f', value))[0]


def distance(a, b):
    return math.hypot(a[0] - b[0], a[1] - b[1])


class Motion:
    """Where somebody is at any time of the place's clock. Without an arrival it stands."""

    def __init__(self, place, plane, facing=(1.0, 0.0)):
        self.base, self.plane = 0, plane
        self.place = tuple(map(single, place))
        self.velocity, self.arrival, self.goal = (0.0, 0.0), 0, NOWHERE
        self.facing = facing

    def at(self, time):
        if not self.arrival:
            return self.place
        if time >= self.arrival:
            return self.goal
        seconds = single(single(0.001) * single(time - self.base))
        return tuple(single(at + single(speed * seconds)) for at, speed in zip(self.place, self.velocity))

    def rebase(self, time):
        if self.arrival and time >= self.arrival:
            self.stop(time)
        self.place, self.base = self.at(time), time

    def stop(self, time):
        self.place, self.base = self.at(time), time
        self.velocity, self.arrival, self.goal = (0.0, 0.0), 0, NOWHERE

    def walk(self, time, goal, speed, factor=1.0, turns=True):
        """It turns where it goes, or goes on looking where it looks."""
        self.rebase(time)
        goal, speed = tuple(map(single, goal)), single(single(speed) * single(factor))
        way = tuple(single(to - at) for to, at in zip(goal, self.place))
        squared = single(single(way[0] * way[0]) + single(way[1] * way[1]))
        self.velocity, self.goal = (0.0, 0.0), goal
        if squared <= 1:
            self.place, self.arrival = goal, time + 1
            return
        length = single(math.sqrt(squared))
        direction = tuple(single(part / length) for part in way)
        self.facing = direction if turns else self.facing
        self.velocity = tuple(single(part * speed) for part in direction)
        self.arrival = time + min(int(single(single(length * 1000) / speed)), LONG_AWAY)

    def face(self, point):
        way = point[0] - self.place[0], point[1] - self.place[1]
        if length := math.hypot(*way):
            self.facing = way[0] / length, way[1] / length

    def checksum(self):
        result = self.plane
        for value in self.place + self.velocity:
            result ^= bits(value)
        return result
