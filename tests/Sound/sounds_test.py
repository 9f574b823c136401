"""What the tool "sounds" makes of descriptions, and which ones it refuses. Its path is the argument."""
import pathlib
import subprocess
import sys
import tempfile
import unittest

TOOL = sys.argv.pop()

# Each with a word of what is said about it.
MISTAKES = {
    "sound 1": "begins with",
    "sound 1 a\n  tone x": "no number",
    "sound 1 a\n  horse 5": "nothing called",
    "sound 1 a\n  tone 500 loud 5": "no option",
    "sound 1 a\n  tone 500 attack 0 fade 0": "clicks",
    "sound 1 a loop 1\n  tone 500.25 attack 0 fade 0": "clicks",
    "sound 1 a\n  tone 500\nsound 2 a\n  tone 500": "two sounds",
    "sound 1 a\n  tone 500\nsound 1 b\n  tone 500": "id of another",
    "music 1 a\n  harp d4 h4": "no note",
    "music 1 a\n  harp d4 d4 | d4 |": "bar",
    "music 1 a\n  harp d4\n  flute d4 d4": "beats",
    "music 1 a\n  horse d4": "no instrument",
    "sound 1 a\n  tone 500\nsound 2 b softer 13\n  tone 500\nscript 3 c\n  play @a\n  play @b": "too loud",
    "script 1 a\n  fly": "no instruction",
    "script 1 a\n  jump away": "no place",
    "script 1 a\n  play @b": "no sound b",
}


class Sounds(unittest.TestCase):
    def make(self, text):
        with tempfile.TemporaryDirectory() as folder:
            root = pathlib.Path(folder)
            (root / "in").mkdir()
            (root / "out").mkdir()
            (root / "in/all.txt").write_text(text)
            run = subprocess.run([TOOL, root / "in", root / "out"], capture_output=True, text=True)
            return run, {file.name: file.read_bytes() for file in (root / "out").iterdir()}

    def test_files_are_named_by_their_ids(self):
        text = """
# Two that differ, a tune, and what plays them.
sound 11..12 step
    noise 500..900 length 0.1
music 13 tune tempo 240 room 0.2
    harp ( d4 f#4:0.5 - ) *2
script 14 walk
    random @step1..2 ; play
    play @tune
"""
        run, files = self.make(text)
        self.assertEqual(run.stderr, "")
        self.assertEqual(set(files), {"11", "12", "13", "14"})
        self.assertNotEqual(files["11"], files["12"])
        self.assertTrue(files["13"].startswith(b"AMP") and files["14"].startswith(b"ffhd"))
        self.assertEqual(self.make(text)[1], files, "the same description gives the same sound")

    def test_mistakes_are_told(self):
        for text, told in MISTAKES.items():
            run, _ = self.make(text)
            self.assertEqual(run.returncode, 1, text)
            self.assertIn(told, run.stderr, text)


unittest.main()
