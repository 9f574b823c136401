"""The client and the realm find their ways on the same path maps, each with code of its own."""
import itertools
import math
import random
import re
import subprocess
import sys
import tempfile
import unittest
import unittest.mock
from pathlib import Path

sys.path.append(str(Path(__file__).parents[2] / "realm"))
from paths import Paths

TOOL = sys.argv.pop(1)


def ask(description):
    """What the client answers, and the realm's path maps."""
    with tempfile.TemporaryDirectory() as folder:
        walls, picture, file = (Path(folder, name) for name in ("walls", "picture", "map"))
        walls.write_text("\n".join(description))
        run = subprocess.run([TOOL, walls, picture, file], capture_output=True, text=True, check=True)
        answers = [[tuple(map(float, pair)) for pair in re.findall(r"\((\S+), (\S+)\)", line)]
                   for line in run.stdout.splitlines()]
        return answers, Paths(file.read_bytes())


def length(start, places):
    return sum(math.dist(a[:2], b[:2]) for a, b in zip([start, *places], places))


class TwoMinds(unittest.TestCase):
    def setUp(self):
        random.seed(5)
        place = lambda: (random.uniform(-990, 990), random.uniform(-990, 990))
        fence = [(-1000, -1000), (1000, -1000), (1000, 1000), (-1000, 1000)]
        self.walls = [f"{a[0]} {a[1]} {b[0]} {b[1]}" for a, b in zip(fence, fence[1:] + fence[:1])]
        for _ in range(30):
            (x, y), angle, size = place(), random.uniform(0, 7), random.uniform(100, 500)
            end = x + size * math.cos(angle), y + size * math.sin(angle)
            if max(map(abs, end)) < 990:
                self.walls.append(f"{x} {y} {end[0]} {end[1]}")
        self.walls += ["point -999 -999"]
        self.pairs = [(place(), place()) for _ in range(200)]

    def compare(self, questions, answer, most_apart):
        answers, paths = ask(self.walls + questions)
        apart = 0
        for (start, other), theirs in zip(self.pairs, answers, strict=True):
            ours = answer(paths, start, other)
            apart += not ours or math.dist(ours[-1][:2], theirs[-1]) > 1 or \
                abs(length(start, ours) - length(start, theirs)) > 0.1 * length(start, theirs) + 1
        self.assertLessEqual(apart, most_apart)

    def test_ways(self):
        self.compare([f"path {a[0]} {a[1]} {b[0]} {b[1]}" for a, b in self.pairs],
                     lambda paths, start, goal: paths.find((*start, 0), (*goal, 0)), 3)

    def test_whoever_asks_for_far_ways_holds_up_nobody(self):
        """Among many rocks, where one doesn't see far: the realm looks no more often than it has to."""
        for _ in range(150):
            x, y, angle = random.uniform(-900, 900), random.uniform(-900, 900), random.uniform(0, 7)
            self.walls.insert(0, f"{x} {y} {x + 60 * math.cos(angle)} {y + 60 * math.sin(angle)}")
        _, paths = ask(self.walls)
        with unittest.mock.patch.object(Paths, "go", autospec=True, side_effect=Paths.go) as looks:
            for start, goal in self.pairs:
                paths.find((*start, 0), (*goal, 0))
        self.assertLess(looks.call_count, 5000)

    def test_ways_take_no_more_memory_where_there_are_more_places(self):
        _, paths = ask(self.walls)
        places, most = [paths.share() for _ in range(4)], 20
        with unittest.mock.patch("paths.MOST_CHAINS", most):
            for place, (start, goal) in itertools.product(places, self.pairs[:60]):
                place.find((*start, 0), (*goal, 0))
        kept = {id(place.chains): len(place.chains) for place in places}
        self.assertLessEqual(sum(kept.values()), most)

    def test_slides(self):
        self.compare([f"slide {a[0]} {a[1]} {b[0]} {b[1]} 700" for a, b in self.pairs],
                     lambda paths, start, way: paths.slide((*start, 0), [700 * part / math.hypot(*way) for part in way]), 3)

    def test_piers_end_where_they_end(self):
        """Whoever slides along the short side comes to a corner with water behind."""
        for corners in ([(463, -1406), (646, -1424), (641, -1474), (458, -1456)],
                        [(339, -175), (701, -175), (701, -225), (339, -225)]):
            walls = [f"{a[0]} {a[1]} {b[0]} {b[1]}" for a, b in zip(corners, corners[1:] + corners[:1])]
            x, y = 550, sum(corner[1] for corner in corners) / 4
            (theirs,), paths = ask(walls + [f"point {x} {y}", f"slide {x} {y} 1 0.1 400"])
            self.assertLess(math.dist(paths.slide((x, y, 0), (398, 39.8))[-1][:2], theirs[-1]), 1)


if __name__ == "__main__":
    unittest.main()
