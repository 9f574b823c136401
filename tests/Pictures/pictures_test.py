"""What becomes of descriptions of pictures, and the mistakes that are found in them.

    pictures_test.py PICTURES      PICTURES is the program pictures
"""
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

NAMES = Path(__file__).parents[2] / "tools/pictures/names.py"
PICTURES = sys.argv.pop()
FONT = "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf"
SIGNS = "- Spot 4x4  box 0 ink\n"


class Pictures(unittest.TestCase):
    def draw(self, lines, figure=b""):
        """The files, and what went wrong. The figure is called Somebody."""
        with tempfile.TemporaryDirectory() as folder:
            data, out = Path(folder, "data"), Path(folder, "out")
            Path(folder, "Somebody.tga").write_bytes(figure)
            (data / "pictures").mkdir(parents=True)
            out.mkdir()
            (data / "palette.txt").write_text("parchment 0000FF\nred FF0000  # a remark\ngreen 00FF00\n")
            (data / "pictures/signs.txt").write_text(SIGNS)
            (data / "pictures/all.txt").write_text(lines)
            run = subprocess.run([PICTURES, data, FONT, out, data / "pictures/all.txt", folder],
                                 capture_output=True, text=True)
            return {int(file.name): file.read_bytes() for file in out.iterdir()}, run.stderr

    def pixels(self, lines, figure=b""):
        """Of the first picture, from its top left, as blue, green, red, alpha."""
        files, errors = self.draw(lines, figure)
        self.assertEqual(errors, "")
        file = files[7]
        width, height = file[12] + 256 * file[13], file[14] + 256 * file[15]
        data, colors = file[18:], []
        if file[2] & 8:     # runs
            while len(colors) < width * height:
                count, isRun = data[0] % 128 + 1, data[0] >= 128
                colors += [data[1:5]] * count if isRun else [data[1 + 4 * i:5 + 4 * i] for i in range(count)]
                data = data[1 + 4 * (1 if isRun else count):]
        else:
            colors = [data[4 * i:4 * i + 4] for i in range(width * height)]
        rows = [colors[y * width:(y + 1) * width] for y in range(height)]
        return [[tuple(color) for color in row] for row in reversed(rows)]

    def test_cells_lie_in_rows_and_signs_take_the_colour_of_their_user(self):
        pixels = self.pixels("7 Lamps 8x8 cells 4x4  Spot red | Spot green |\n   Spot\n")
        self.assertEqual([pixels[1][1], pixels[1][5], pixels[5][1]],
                         [(0, 0, 255, 255), (0, 255, 0, 255), (255, 0, 0, 255)])
        self.assertEqual(pixels[5][5][3], 0)

    def test_cells_may_be_written_once_for_several_words(self):
        pixels = self.pixels("7 Lamps 12x4 cells 4x4  each red green :\n   Spot @ |\n  each red :\n  Spot @\n")
        self.assertEqual([pixel[:3] for pixel in pixels[0][::4]], [(0, 0, 255), (0, 255, 0), (0, 0, 255)])

    def test_pictures_turn_clockwise(self):
        pixels = self.pixels("- Left 8x8  box 0,0,2,8 red\n7 Top 8x8  Left turn 90\n")
        self.assertEqual([pixels[0][4][3], pixels[4][0][3], pixels[7][4][3]], [255, 0, 0])

    def test_figures_stand_on_their_feet(self):
        files, _ = self.draw("7 Suit 4x8  box 0,0,4,4 green + box 0,4,4,8 red")
        pixels = self.pixels("7 Scene 16x16  figure Somebody 8,16,8", files[7])
        self.assertEqual([pixels[9][8], pixels[14][8], pixels[7][8][3], pixels[14][5][3]],
                         [(0, 255, 0, 255), (0, 0, 255, 255), 0, 0])

    def test_finds_mistakes(self):
        for line, mistake in [
            ("7 A 8x8  box 1 blue", 'all.txt:1: "blue" isn\'t understood'),
            ("7 A 8x8  circle 1 red", 'all.txt:1: there is no "circle" above this line'),
            ("7 A 8  box 1 red", 'all.txt:1: "8" is no size'),
            ("7 A 8x8  figure Somebody 4,8,8", "all.txt:1: "),
            ("7 A 8x8  box 1,2,3 red", "all.txt:1: a layer has too few or too many numbers"),
            ("7 A 8x8 cells 8x8  Spot | Spot", "all.txt:1: there are too many cells"),
            ("7 A 8x8  Spot\n7 B 8x8  Spot", "all.txt:2: B has the name or the file id of A"),
            ("7 A 12x12 framed  box 0 r4 red\n8 B 12x12 framed  dot 6,6,2 red", "B: the middle third changes along row"),
        ]:
            _, errors = self.draw(line + "\n")
            self.assertIn(mistake, errors)
            self.assertNotIn(" A: ", errors)

    def test_header_has_each_picture_with_its_archive_name(self):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "a.txt").write_text("- Key 8x8  box 0\n134704 ButtonDown 32x32 framed  Key\n"
                                             "400000 Signs 64x32 cells 16x8  Key\n134700 Light 32x32 doubled Key\n")
            out = Path(folder, "made/ArtNames.h")
            subprocess.run([sys.executable, NAMES, Path(folder, "a.txt"), out], check=True)
            self.assertEqual(out.read_text().splitlines()[-3:], [
                r'constexpr UiArt ART_BUTTON_DOWN{{u"\x112F\x0102", {32, 32}}, UiFit::FRAMED};',
                r'constexpr UiArt ART_SIGNS{{u"\x217F\x0106", {64, 32}}, UiFit::CELLS, {16, 8}};',
                r'constexpr UiArt ART_LIGHT{{u"\x112B\x0102", {32, 32}, GR_OP_MULTIPLY_TWICE, GR_LAYER_OVER_PART_COLOR}};'])


if __name__ == "__main__":
    unittest.main()
