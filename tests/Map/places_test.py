"""Whether one can stand and walk where the maps of the game want it.

    places_test.py MAPS      MAPS is the folder of the expanded maps
"""
import math
import re
import sys
import unittest
from pathlib import Path

PROJECT = Path(__file__).parents[2]
sys.path.append(str(PROJECT / "realm"))
from paths import Paths

MAPS = Path(sys.argv.pop())
ROOM = 7            # around whoever arrives
PIER = 350          # from where one steps on it to its end


class Places(unittest.TestCase):
    def setUp(self):
        self.worlds = {}
        for file in sorted((PROJECT / "data/world").glob("*.txt")):
            text = file.read_text()
            number = re.search(r"^map +file (\d+)", text, re.M)[1]
            self.worlds[file.stem] = text, Paths((MAPS / f"{number}-1").read_bytes())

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


if __name__ == "__main__":
    unittest.main()
