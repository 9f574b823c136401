"""The constant tables' generator: what it makes of a table, and the mistakes that it finds."""
import re
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

TOOL = Path(__file__).parents[3] / "tools/tables/tables.py"
sys.path.append(str(TOOL.parent))
from tables import Table

HEAD = """type Thing
rows 2x5
column id index
column level 1..20 1
column next Thing? none
column parts[3] Other 0
column names[] text
column label string none
row level
"""


class Tables(unittest.TestCase):
    def run_tool(self, rows):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "Thing.txt").write_text(HEAD + rows, "utf-8")
            Path(folder, "Other.txt").write_text("type uint32_t\nrows 4\ncolumn value bits 7\n")
            names = Path(folder, "TextNames.h")
            names.write_text("constexpr TextName<0x0> TEXT_CANCEL{24};\n")
            run = subprocess.run([sys.executable, TOOL, folder, folder, names], capture_output=True, text=True)
            made = Path(folder, "Thing.inc")
            return run.returncode, run.stderr, made.read_text().splitlines() if made.exists() else []

    def test_makes_rows_with_defaults(self):
        status, errors, lines = self.run_tool(
            '*:1..2 3+ parts=1..2   # a comment\n1:2 9 names=5,none\n0:0 - next=1 label="a\\u00e9 \\"b\\""\n')
        self.assertEqual((status, errors), (0, ""))
        self.assertEqual(lines[1], "constexpr TextId THING_NAMES[] = {TextId{5}, TextId{100267}};")
        rows = lines[3:-1]
        self.assertEqual(len(rows), 10)
        self.assertEqual(rows[1], "    {.id = 1, .level = 3, .next = 10, .parts = {1, 2, 0}},")
        self.assertEqual(rows[6], "    {.id = 6, .level = 5, .next = 10, .parts = {1, 2, 0}},")
        self.assertEqual(rows[7], "    {.id = 7, .level = 9, .next = 10, .parts = {1, 2, 0}, .names = {THING_NAMES + 0, 2}},")
        self.assertEqual(rows[9], "    {.id = 9, .level = 1, .next = 10},")
        self.assertIn(".next = 1, .label = ", rows[0])

    def test_rows_are_read_by_their_columns(self):
        with tempfile.TemporaryDirectory() as folder:
            path = Path(folder, "Thing.txt")
            path.write_text(HEAD + '1:2..3 3+ parts=7,8 names=5,none\n0:4 - next=1 label="b\\n"\n', "utf-8")
            rows = Table(path).read_rows()
        self.assertEqual([(number, row.place, row.id, row.level, row.next) for number, row in rows.items()],
                         [(4, (0, 4), 4, 1, 1), (7, (1, 2), 7, 3, None), (8, (1, 3), 8, 4, None)])
        self.assertEqual((rows[7].parts, rows[7].names, rows[4].names, rows[4].label), ([7, 8, 0], [5, None], [], "b\n"))
        with self.assertRaises(AttributeError):
            rows[4].color

    def test_defaults_may_count_with_the_rows_that_are_given(self):
        _, errors, lines = self.run_tool("column icon file 700+\n1:2 9\n1:3 9 icon=3\n")
        self.assertEqual(errors, "")
        rows = lines[-11:-1]
        self.assertIn(".icon = FileId{707}", rows[7])
        self.assertIn(".icon = FileId{3}}", rows[8])
        self.assertNotIn("icon", rows[6] + rows[9])

    def test_texts_may_be_named(self):
        status, errors, lines = self.run_tool("0:0..1 - names=CANCEL+\n0:2 - names=CANCEL,\n    5\n")
        self.assertEqual((status, errors), (0, ""))
        self.assertEqual(lines[1], "constexpr TextId THING_NAMES[] = {TextId{24}, TextId{25}, TextId{24}, TextId{5}};")

    def test_rows_may_have_names(self):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "KeyAction.txt").write_text("type Thing\nrows 128..131\ncolumn constant constant\ncolumn level 0..9 0\n"
                                                     "row constant level\n128 STOP 1\n129..130 SKILL 2+\n131 - 4\n")
            bound = Path(folder, "Bound.txt")
            bound.write_text("type uint32_t\nrows 4\ncolumn value 0..9/KeyAction\nrow value\n0 STOP\n1..2 SKILL+\n3 7\n")
            subprocess.run([sys.executable, TOOL, folder, folder], check=True)
            header = Path(folder, "Names.h")
            subprocess.run([sys.executable, TOOL.with_name("names.py"), Path(folder, "KeyAction.txt"), header], check=True)
            self.assertIn("KEY_ACTION[4]", Path(folder, "KeyAction.inc").read_text())
            self.assertEqual(Path(folder, "KeyAction.inc").read_text().splitlines()[3], "    {.level = 2},")
            self.assertEqual(Path(folder, "Bound.inc").read_text().split()[-5:], ["128,", "129,", "130,", "7,", "};"])
            self.assertEqual(re.findall(r"KEY_ACTION_(\w+ = \d+);", header.read_text()),
                             ["STOP = 128", "SKILL = 129", "END = 132"])
            for value, mistake in {"JUMP": "KeyAction has no row JUMP", "SKILL+3": "132 is outside 128..131",
                                   "128": "128 is outside 0..9"}.items():
                bound.write_text(f"type uint32_t\nrows 4\ncolumn value 0..9/KeyAction 0\nrow value\n0 {value}\n")
                run = subprocess.run([sys.executable, TOOL, folder, folder], capture_output=True, text=True)
                self.assertIn(mistake, run.stderr)

    def test_finds_mistakes(self):
        for rows, mistake in {
            "0:0 21": "21 is outside 1..20",
            "0:0 x": "'x' is no number",
            "0:0 1 next=11": "11 is outside 0..10",
            "0:0 1 parts=4": "4 is outside 0..3",
            "0:0 1 parts=1,1,1,1": "there is room for 3",
            "0:0 1 names=100268": "100268 is outside",
            "0:0 1 name=5": "there is no column name",
            "0:0 1 names=CANCELS": "no text is named CANCELS",
            "0:0 1 2": "2 values for 1 columns",
            "0:5 1": "5 lies outside 0..4",
            "7 1": "'7' is no number of a row",
            "0:1 1\n0:1 2": "row 1 is given twice",
        }.items():
            status, errors, lines = self.run_tool(rows + "\n")
            self.assertNotEqual(status, 0, rows)
            self.assertIn(mistake, errors)
            self.assertIn("Thing.txt:1", errors, "the message names the line")
            self.assertEqual(lines, [])


if __name__ == "__main__":
    unittest.main()
