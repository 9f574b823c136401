"""What becomes of the description of a world, and the mistakes that are found in it.

    world_test.py WORLD      WORLD is the program world
"""
import math
import os
import struct
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

WORLD = sys.argv.pop()
COMPACT, NAMES, END = 0x10000000, 0x01000000, b"\xff"
PLAIN = """map file 7 blocks 2,2
level 20
texture grass 8 surface 16
spawn 10,20 angle 90
camera 0,-900,300 to 0,0,0
"""


class Reader:
    """Takes fields from the start of some bytes."""
    def __init__(self, data):
        self.data = data

    def take(self, form):
        fields = struct.unpack_from("<" + form, self.data)
        self.data = self.data[struct.calcsize("<" + form):]
        return fields if len(fields) > 1 else fields[0]

    def text(self):
        text = ""
        while unit := self.take("H"):
            text += chr(unit)
        return text


class World(unittest.TestCase):
    def run_tool(self, lines, *options, other=None):
        """All files that come out, and what went wrong."""
        with tempfile.TemporaryDirectory() as folder:
            data, out, models = Path(folder, "data"), Path(folder, "out"), Path(folder, "files")
            for place in (data / "world", data / "models", out, models):
                place.mkdir(parents=True)
            (data / "palette.txt").write_text("grass 00FF00\nwater 0000FF\namber FF8000\n")
            (data / "models/all.txt").write_text("model mast 90 radius 10 height 300\nbox grass root 0,0,150 10,10,150\n"
                                                 "model herb 91 radius 5 height 9\nball grass root 0,0,5 5,5,5\n")
            (data / "world/some.txt").write_text(lines)
            if other:
                (data / "world/other.txt").write_text(other)
            arguments = ["-picture", data / "world/some.txt", out / "picture"] if options else [data, models, out]
            run = subprocess.run([WORLD, *arguments], capture_output=True, text=True)
            return {file.name: file.read_bytes() for file in out.iterdir()}, run.stderr

    def chunks(self, lines):
        """The map as it is shipped: a reader for each chunk."""
        files, errors = self.run_tool(lines)
        self.assertEqual(errors, "")
        self.assertEqual(sorted(files), ["7", "7-1"])
        file, chunks = Reader(files["7"]), {}
        self.assertEqual(file.take("4sB"), (b"ffhd", 3))
        while file.data:
            kind, size = file.take("II")
            chunks[kind - COMPACT] = Reader(file.data[:size])
            file.data = file.data[size:]
        return chunks

    def test_props_stand_on_the_ground(self):
        props = self.chunks(PLAIN + "prop mast at 100,-200 turn 90 id 5\n")[4]
        self.assertEqual(props.take("IBBH"), (0x39583392, 17, 0, 1))
        name, x, y, z, pitch, roll, turn, scale, flags, footprint = props.take("HfffBBBBBB")
        self.assertEqual((name, x, y, z, pitch, roll, turn, flags, footprint), (0, 100, -200, -20, 0, 0, 64, 0, 0))
        self.assertAlmostEqual(scale * (2 - 1 / 128) / 256 + 1 / 128, 1, delta=0.005)
        self.assertEqual(props.take("BHHH"), (4, 1, 5, 0))
        self.assertEqual(props.data, END)

    def test_rows_follow_the_ground(self):
        """Where one piece ends, and how high, the next begins."""
        hill = PLAIN + "hill at 1000,0 radius 1500 height 400\nrow mast every 100 along 0,0 400,0\n"
        for row, follows in ((hill, True), (hill.replace("along", "upright along"), False)):
            props = self.chunks(row)[4]
            props.take("IBBH")
            pieces = [props.take("HfffBBBBBB") for _ in range(4)]
            rises = [math.tan(-piece[5] * math.tau / 256) * 50 for piece in pieces]     # at 50 to the east
            self.assertEqual(min(rises) > 10, follows)
            if follows:
                for left, right, rise, next_rise in zip(pieces, pieces[1:], rises, rises[1:]):
                    self.assertAlmostEqual(left[3] - rise, right[3] + next_rise, delta=3)

    def test_zones_name_what_grows(self):
        chunks = self.chunks(PLAIN + "zone heath seed 3 points 0,0 400,0 400,300\n"
                             "plant herb in heath radius 5 density 0.5 scale 0.25 light contour\n"
                             "plant mast in heath radius 30 gap 8 density 1 heavy\n")
        zones = chunks[3]
        self.assertEqual(zones.take("IB"), (0x59220320, 10))
        self.assertEqual(zones.take("BIII"), (1, 0, 1, 1))
        self.assertEqual(zones.text(), "heath")
        self.assertEqual(zones.take("II"), (2, 2))
        self.assertEqual(zones.take("2I2f2f2f2f2B2I2f2I"), (1, 1, 5, 30, 0, 8, 0.5, 1, 0.25, 0, 1, 3, 1, 1, 1, 1, 4, 0))
        self.assertEqual(zones.take("BIBIB"), (2, 6, 1, 0, 0x66))     # only the small one is drawn in clusters
        self.assertEqual(zones.take("BII"), (3, 0, 1))
        self.assertEqual(zones.take("IBHI"), (1, 3, 0x8000, 3))
        self.assertEqual(zones.take("6f"), (400, 300, 400, 0, 0, 0))     # clockwise
        self.assertEqual(zones.take("BI"), (255, 0))
        self.assertEqual(zones.data, b"")

        names = chunks[3 + NAMES]
        names.take("IB")
        self.assertEqual(len({names.text(), names.text()}), 2)
        self.assertEqual(names.data, b"")

    def test_shores_run_around_the_water(self):
        shore = self.chunks(PLAIN + "basin at 0,0 radius 900 depth 200\nwater water 1 base 92 waves 93\n"
                            "air fog grass 10,20\n")[16]
        self.assertEqual(shore.take("III"), (0x53484F52, 3, 1))
        closed, level, alpha, _, count = shore.take("IfffI")
        self.assertEqual((closed, level, alpha), (1, 0, 1))
        points = [shore.take("ff") for _ in range(count)]
        self.assertGreater(sum(a[0] * b[1] - a[1] * b[0] for a, b in zip(points, points[1:] + points[:1])), 0)
        self.assertEqual(shore.take("IBI"), (0, 255, 0))
        self.assertEqual(shore.data, b"")

    def test_small_layers(self):
        chunks = self.chunks(PLAIN + "wall along 0,0 50,60 70,80 passage 1 oneway 0\nsound everywhere 94 music 95\n"
                             "sound 96 at -5,6 reach 10,20,30\nprop mast at 0,0 light 50 amber 5,90\n")
        self.assertEqual(chunks[14].take("IBHHB"), (0xFA9A8550, 0, 1, 3, 3))
        self.assertEqual(chunks[14].take("iiBiiBiiB"), (0, 0, 1, 50, 60, 3, 70, 80, 0))
        self.assertEqual(chunks[18].take("IIBHHBH"), (0x6D736E64, 2, 0, 0, 1, 1, 1))
        self.assertEqual(chunks[18].take("HHiiIII"), (2, 0xFFFF, -5, 6, 10, 30, 20))
        self.assertEqual(chunks[10].take("IIBHffBH"), (0x090923F8, 0, 0, 1, 10, 20, 64, 0))
        self.assertEqual(chunks[15].take("4sBHiiiIIBBB"), (b"LITE", 2, 1, 0, 0, -70, 5, 90, 0x00, 0x80, 0xFF))
        self.assertEqual([chunks[kind].data for kind in (14, 18, 10)], [b"", END, END])

    def test_things_throw_shadows_away_from_the_sun(self):
        files, errors = self.run_tool(PLAIN + "prop mast at 0,0\n", "-picture")
        self.assertEqual(errors, "")
        header, pixels = files["picture"].split(b" 255\n", 1)
        self.assertEqual(header, b"P6 256 256")
        row = [pixels[3 * (128 * 256 + x) + 1] for x in range(256)]     # a pixel for 24 units, with west on the left
        self.assertLess(row[128 + 8], row[128 - 8] - 30)
        self.assertEqual(row[128 + 24], row[128 - 8])     # the shadow ends after 358 units

    def test_yards_are_trodden(self):
        files, _ = self.run_tool(PLAIN + "texture amber 9 surface 4 noplants paths\nprop mast at 0,600 level 20\n"
                                 "prop mast at 0,-600\n", "-picture")
        pixels = files["picture"].split(b" 255\n", 1)[1]
        yard, meadow = (pixels[3 * (row * 256 + 127)] for row in (128 - 24, 128 + 24))
        self.assertGreater(yard, meadow + 50)

    def test_only_squares_are_paved(self):
        files, errors = self.run_tool(PLAIN + "texture water 9 surface 4 paths\ntexture amber 10 surface 4 paved\n"
                                      "path width 384 paved along -960,600 960,600\n"
                                      "path width 384 along -960,-600 960,-600\n", "-picture")
        self.assertEqual(errors, "")
        pixels = files["picture"].split(b" 255\n", 1)[1]
        square, path, meadow = (pixels[3 * (row * 256 + 127):][:3] for row in (128 - 25, 128 + 25, 128))
        self.assertGreater(square[0], square[2] + 50)
        self.assertGreater(path[2], path[0] + 50)
        self.assertGreater(meadow[1], meadow[0] + 50)

    def test_mistakes_are_told_with_their_line(self):
        for line in ("hil at 0,0 radius 5 height 3", "hill at 0,0 radius 5", "hill at 0,0 radius 5 height x",
                     "hill at 0,0 radius 5 height 3 colour", "prop castle at 0,0", "texture lawn 9 surface 3"):
            with self.subTest(line):
                files, errors = self.run_tool(PLAIN + line + "\n")
                self.assertFalse(files)
                self.assertIn("some.txt:6: ", errors)
        self.assertIn("there is no zone heath", self.run_tool(PLAIN + "texture grass 8 in heath\n")[1])
        self.assertIn("another map has the file 7", self.run_tool(PLAIN, other=PLAIN)[1])

    def test_a_killed_build_leaves_nothing_in_the_common_folder(self):
        with tempfile.TemporaryDirectory() as folder:
            models, common = Path(folder, "models"), Path(folder, "common")
            models.mkdir()
            common.mkdir()
            os.mkfifo(models / "5")
            with subprocess.Popen([WORLD, folder, models, folder], env=os.environ | {"TMPDIR": str(common)}) as run:
                with open(models / "5", "wb"):     # once it reads the models
                    run.kill()
                    run.wait()
            self.assertEqual(list(common.iterdir()), [])


unittest.main()
