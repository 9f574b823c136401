"""Whether one can stand and walk where the maps of the game want it.

    places_test.py MAPS      MAPS is the folder of the expanded maps
"""
import itertools
import math
import re
import struct
import sys
import time
import unittest
from pathlib import Path
from types import SimpleNamespace

PROJECT = Path(__file__).parents[2]
sys.path += [str(PROJECT / "realm"), str(PROJECT / "tests/Realm")]
from paths import Paths
from place import OWN_SIDE, SHOT, Agent, Place
from players import load_run
from sight import Sight
from words import AgentType
from world import District, Map, World

MAPS = Path(sys.argv.pop())
ROOM = 7            # around whoever arrives
PIER = 350          # from where one steps on it to its end
BRIDGE = 350        # one of ropes, from end to end
DEEPEST = 50        # water that one can stand in
TERRAIN_CHUNK, PARAMETER_CHUNK, SIZE, HEIGHTS = 0x20000002, 0x2000000C, 0, 1
CELL, TILE = 96, 32


class Ground:
    """How deep below the water the ground of an expanded map lies."""

    def __init__(self, file):
        at, chunks = 5, {}
        while at < len(file):
            number, size = struct.unpack_from("<II", file, at)
            chunks[number] = file[at + 8:at + 8 + size]
            at += 8 + size
        self.west, _, _, self.north = struct.unpack_from("<4f", chunks[PARAMETER_CHUNK], 5)
        terrain, at, parts = chunks[TERRAIN_CHUNK], 8, {}
        while HEIGHTS not in parts:
            number, size = struct.unpack_from("<BI", terrain, at)
            parts[number] = terrain[at + 5:at + 5 + size]
            at += 5 + size
        self.columns, _ = struct.unpack_from("<II", parts[SIZE])
        self.heights = struct.unpack(f"<{len(parts[HEIGHTS]) // 4}f", parts[HEIGHTS])

    def corner(self, column, row):
        tile = row // TILE * (self.columns // TILE) + column // TILE
        return self.heights[tile * TILE * TILE + row % TILE * TILE + column % TILE]

    def depth(self, x, y):
        """On the two triangles of a cell."""
        (right, column), (down, row) = (math.modf(way / CELL) for way in (x - self.west, self.north - y))
        column, row = int(column), int(row)
        far = right + down > 1
        start, beside, below = (self.corner(column + far, row + far), self.corner(column + (not far), row + far),
                                self.corner(column + far, row + (not far)))
        if far:
            right, down = 1 - right, 1 - down
        return start + (beside - start) * right + (below - start) * down


def spots(trapezoid, step=16):
    """A grid of places in it."""
    (left, top), (right, _), (right_below, bottom), (left_below, _) = trapezoid.corners
    for row in range(math.ceil(bottom / step), math.ceil(top / step)):
        part = (top - row * step) / (top - bottom)
        first, last = left + (left_below - left) * part, right + (right_below - right) * part
        for column in range(math.ceil(first / step), math.floor(last / step) + 1):
            yield column * step, row * step


class Places(unittest.TestCase):
    def setUp(self):
        self.worlds, self.grounds, self.sights = {}, {}, {}
        for file in sorted((PROJECT / "data/world").glob("*.txt")):
            text = file.read_text()
            number = re.search(r"^map +file (\d+)", text, re.M)[1]
            data = (MAPS / f"{number}-1").read_bytes()
            self.worlds[file.stem] = text, Paths(data)
            self.grounds[file.stem] = Ground(data)
            self.sights[file.stem] = Sight(data)

    def find_all(self, text, what):
        return [(float(x), float(y)) for x, y in re.findall(rf"^{what} +(?:at )?([-\d.]+),([-\d.]+)", text, re.M)]

    def test_whoever_arrives_has_room(self):
        for name, (text, paths) in self.worlds.items():
            for x, y in self.find_all(text, "spawn"):
                for turn in range(8):
                    goal = x + ROOM * math.cos(turn * math.pi / 4), y + ROOM * math.sin(turn * math.pi / 4)
                    way = paths.find((x, y, 0), (*goal, 0))
                    with self.subTest(map=name, spawn=(x, y), turn=turn):
                        self.assertTrue(way)
                        self.assertLess(math.dist(way[-1][:2], goal), 0.1)

    def test_piers_are_walked_to_their_ends(self):
        for name, (text, paths) in self.worlds.items():
            for x, y in self.find_all(text, "prop +pier"):
                end = x - PIER / 2, y
                planes = [plane for plane in range(1, len(paths.planes)) if paths.locate((*end, plane))[0]]
                with self.subTest(map=name, pier=(x, y)):
                    self.assertEqual(len(planes), 1)
                    way = paths.find((*self.find_all(text, "spawn")[0], 0), (*end, planes[0]))
                    self.assertLess(math.dist(way[-1][:2], end), 0.1)
                    off = paths.slide((*end, planes[0]), (-500, 0))[-1]
                    ground, spot = paths.locate(off)
                    self.assertTrue(ground and math.dist(off[:2], spot) < 0.1, "nobody walks on into the air")

    def test_whoever_asks_for_room_where_there_is_none_holds_up_nobody(self):
        """As a player does who sends all heroes off the ground, from where hundreds of things lie. It takes a few times as long as it
        does to see so often what is under a place."""
        def measure(deed):
            times = []
            for _ in range(5):
                began = time.thread_time()
                deed()
                times.append(time.thread_time() - began)
            return min(times)

        for name, (text, paths) in self.worlds.items():
            place, (x, y), south = Place(Map(1, 0), paths), self.find_all(text, "spawn")[0], paths.rect[1] - 900
            place.agents = {number: SimpleNamespace(end=(x + number, south + number)) for number in range(500)}
            usual = measure(lambda: [paths.look_up((x + step / 100, y, 0)) for step in range(500)])
            with self.subTest(map=name):
                self.assertEqual(place.find_room((x, south, 0)), (x, south, 0))
                self.assertLess(measure(lambda: place.find_room((x, south, 0))), 8 * usual)

    def test_who_is_on_a_bridge_has_company_there(self):
        """Or at its ends, and not below it."""
        bridges = 0
        for name, (text, paths) in self.worlds.items():
            for x, y in self.find_all(text, "prop +ropebridge"):
                plane, = (plane for plane in range(1, len(paths.planes)) if paths.holds((x, y, plane)))
                place = Place(Map(1, 0), paths)
                for number in range(6):
                    spot = place.find_room((x, y, plane), (-50.0, 90.0))
                    agent = Agent(place, AgentType.CHARACTER, 0, spot, tag=OWN_SIDE)
                    place.agents[agent.id] = agent
                    with self.subTest(map=name, bridge=(x, y), number=number):
                        self.assertTrue(paths.holds(agent.spot))
                        self.assertEqual(agent.spot[2] == plane, paths.holds((*agent.at, plane)))
                bridges += 1
        self.assertTrue(bridges)

    def test_who_falls_on_a_bridge_lies_along_it(self):
        for name, (text, paths) in self.worlds.items():
            for x, y in self.find_all(text, "prop +ropebridge"):
                plane, = (plane for plane in range(1, len(paths.planes)) if paths.holds((x, y, plane)))
                place = Place(Map(1, 0), paths)
                wolf = place.add(Agent(place, AgentType.CHARACTER, 0, (x, y, plane), most_health=1))
                wolf.motion.facing = 0.0, 1.0
                place.hurt(wolf, wolf, 1)
                with self.subTest(map=name, bridge=(x, y)):
                    self.assertGreater(abs(wolf.motion.facing[0]), 0.8)

    def test_who_stands_at_the_end_of_a_bridge_goes_over_it(self):
        """Each part of a way lies on the plane on which it begins: whoever thinks better of it there is on the bridge."""
        for name, (text, paths) in self.worlds.items():
            for x, y in self.find_all(text, "prop +ropebridge"):
                for side, aside, beyond in itertools.product((-1, 1), (-22, -10, 0, 22), (-60, 60)):
                    start = x - side * BRIDGE / 2, y + aside, 0
                    way = [start, *paths.find(start, (x + side * BRIDGE * 0.6, y + beyond, 0))]
                    for here, there in itertools.pairwise(way):
                        middle = *((a + b) / 2 for a, b in zip(here[:2], there)), here[2]
                        with self.subTest(map=name, start=start, way=way):
                            self.assertTrue(paths.locate(middle)[0])

    def test_who_shoots_goes_round_houses(self):
        """Until they see whom they shoot at. Low fences and water are in nobody's way."""
        houses = 0
        for name, (text, paths) in self.worlds.items():
            for x, y in self.find_all(text, "prop +(?:house|cottage)"):
                place = Place(Map(1, 0), paths, self.sights[name])
                archer, foe = (Agent(place, AgentType.CHARACTER, 0, (x + aside, y), speed=288.0, most_health=100)
                               for aside in (-220, 220))
                way = paths.find(archer.spot, foe.spot)
                if not (paths.holds(archer.spot) and way and math.dist(way[-1][:2], foe.at) < 1):
                    continue
                houses += 1
                archer.reach = lambda other: SHOT
                with self.subTest(map=name, house=(x, y)):
                    self.assertFalse(place.sees(archer.at, foe.at))
                    place.approach(archer, foe)
                    self.assertTrue(place.sees(archer.end, foe.at))
                    self.assertLess(math.dist(archer.end[:2], foe.at), SHOT)
        self.assertTrue(houses)
        valley = self.sights["valley"]
        self.assertTrue(valley.is_free((400, 250), (350, 400)), "over a fence")
        self.assertTrue(valley.is_free((700, -900), (1600, -1900)), "over the lake")

    def test_nobody_shoots_through_a_shut_gate(self):
        text, paths = self.worlds["valley"]
        (x, y, turn), = re.findall(r"^prop +gate +at (\d+),(\d+) +turn (\d+) +id 1", text, re.M)
        away = 100 * math.cos(math.radians(float(turn) + 90)), 100 * math.sin(math.radians(float(turn) + 90))
        ends = [(float(x) + side * away[0], float(y) + side * away[1]) for side in (-1, 1)]
        place, other = (Place(Map(1, 0), paths.share(), self.sights["valley"]) for _ in range(2))
        for is_shut in 1, 0:
            place.set_gates(1, is_shut, 1)
            self.assertEqual(place.sees(*ends), not is_shut)
            self.assertNotEqual(other.paths.find_shut(), place.paths.find_shut(), "each has gates of its own")
            other.set_gates(1, is_shut, 1)

    def test_the_districts_of_a_town_share_its_ground(self):
        """There are a dozen of them, and it takes much memory."""
        kind = load_run().Realm
        realm = kind.__new__(kind)
        realm.world, realm.maps, realm.places = World(PROJECT / "realm/world.toml"), MAPS, {}
        places = [realm.place(realm.world.maps[2], District(region)) for region in (0, 3)]
        self.assertEqual(len({id(place) for place in places}), 2)
        self.assertIs(*(place.paths.planes for place in places))
        self.assertIs(*(place.sight for place in places))

    def test_nobody_walks_under_water(self):
        for name, (_, paths) in self.worlds.items():
            deep = [place for trapezoid in paths.planes[0][0] for place in spots(trapezoid)
                    if self.grounds[name].depth(*place) > DEEPEST]
            with self.subTest(map=name):
                self.assertEqual(deep, [])


if __name__ == "__main__":
    unittest.main()
