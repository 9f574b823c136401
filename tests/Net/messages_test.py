"""The messages' generator: what it makes of their lines, and the mistakes that it finds."""
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

TOOL = Path(__file__).parents[2] / "tools/messages/messages.py"

HEAD = """type ItemId item items
part Place2 x:i2 item:i4
family Thing
in 7 ThingMade item:i4 count:i1      # a comment
"""


class Messages(unittest.TestCase):
    def run_tool(self, lines, words=""):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "game.txt").write_text(HEAD + lines)
            Path(folder, "words.txt").write_text(words)
            run = subprocess.run([sys.executable, TOOL, folder, folder], capture_output=True, text=True)
            made = {path.name: path.read_text() for path in Path(folder).iterdir()}
            return run.stderr, made

    def test_makes_records_and_formats_that_agree(self):
        errors, made = self.run_tool("out 7 ThingAsk at:Place2 items:a3x4 all:i4*2 parts:g5{item:i4,f:f4} place:p2\n")
        self.assertEqual(errors, "")
        self.assertEqual(made["GameIn.inc"], 'MESSAGE(7, "i4, i1")\n')
        self.assertEqual(made["GameOut.inc"], 'MESSAGE(7, "i2, i4, a3x4, i4, i4, g5{i4, i4}, w2.1, i2")\n')
        self.assertIn("using ThingAsk = GameOut<7>;", made["GameNames.h"])
        record = made["ThingMsg.h"].partition("GameOut<7>")[2].split("\n")
        self.assertEqual([line.strip() for line in record[4:-2]],
                         ["MsgPlace2 at;", "MsgArray<ItemId, 3> items;", "std::array<uint32_t, 2> all;", "struct Entry",
                          "{", "ItemId item;", "float f;", "};", "MsgArray<Entry, 5> parts;", "MsgPlace place;"])

    def test_makes_enumerations_of_words(self):
        errors, made = self.run_tool("type Deed deed\nin 8 Done deed:i4\n",
                                     "words Deed  # what is done\n3 JUMPS  # high\n\nwords Color C_\n0 RED\n")
        self.assertEqual(errors, "")
        self.assertIn("// What is done.\nenum class Deed : uint32_t\n{\n    JUMPS = 3,     // high\n};\n", made["Deed.h"])
        self.assertIn("enum Color : uint32_t\n{\n    C_RED = 0,\n};\n", made["Color.h"])
        self.assertIn('#include "Messages/Deed.h"', made["ThingMsg.h"])
        self.assertIn("Deed deed;", made["ThingMsg.h"])
        for words in "3 JUMPS", "words Deed\n3 JUMPS\n3 RUNS", "words Deed\n3 JUMPS\n4 JUMPS", "words Deed\nwords Deed":
            errors, _ = self.run_tool("", words)
            self.assertIn(f"words.txt:{len(words.splitlines())}: neither", errors)

    def test_finds_mistakes(self):
        for line, mistake in {
            "in 7 Other": "ThingMade has this number or name",
            "in 8 ThingMade": "ThingMade has this number or name",
            "in 8 Other a:i5": "'a:i5' is no field",
            "in 8 Other a:Nothing": "there is no part Nothing",
            "in 8 Other i4": "the field i4 has no name",
            "on 8 Other": "no message, family, type or part",
        }.items():
            errors, _ = self.run_tool(line + "\n")
            self.assertIn("game.txt:5: " + mistake, errors)


if __name__ == "__main__":
    unittest.main()
