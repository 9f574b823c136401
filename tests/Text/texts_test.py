"""What the texts' tools make of names and translations, and the mistakes that they find.

    texts_test.py TEXTS      TEXTS is the program texts
"""
import re
import shutil
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

TOOLS = Path(__file__).parents[2] / "tools/texts"
NAMES = TOOLS / "names.py"
TEXTS = sys.argv.pop()
ENGLISH = "4\tNUMBER\t%num1%\n5\tGIFT\t%str1% gives %num2%%% to %str1%\n7-8\tunnamed\n"


class Texts(unittest.TestCase):
    def run_tool(self, english, german=""):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "en.txt").write_text(english, "utf-8")
            Path(folder, "de.txt").write_text(german, "utf-8")
            run = subprocess.run([TEXTS, folder], capture_output=True, text=True)
            return run.returncode, run.stderr

    def test_header_has_each_name_with_its_placeholders(self):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "en.txt").write_text(ENGLISH, "utf-8")
            out = Path(folder, "made/TextNames.h")
            subprocess.run([sys.executable, NAMES, Path(folder, "en.txt"), out], check=True)
            self.assertEqual(out.read_text().splitlines()[-2:], [
                "constexpr TextName<0x1> TEXT_NUMBER{4};",
                "constexpr TextName<0x42> TEXT_GIFT{5};"])

    def test_folders_have_only_the_names_that_they_say(self):
        with tempfile.TemporaryDirectory() as folder:
            project, out = Path(folder, "project"), Path(folder, "made")
            for name, text in {"src/Gifts/Give.cpp": "TEXT_GIFT", "src/Gifts/Gift.h": "TEXT_NUMBER",
                               "tests/Gifts/GiveTest.cpp": "", "src/Other.cpp": None}.items():
                path = project / name
                path.parent.mkdir(parents=True, exist_ok=True)
                path.write_text("" if text is None else f'#include "Text/TextNames.h"\n{text}\n', "utf-8")
            Path(folder, "en.txt").write_text(ENGLISH + "9\tOTHER\tother\n", "utf-8")
            run = subprocess.run([sys.executable, NAMES, project], capture_output=True, text=True, check=True)
            self.assertEqual(run.stdout, "src/Gifts;tests/Gifts")
            subprocess.run([sys.executable, NAMES, Path(folder, "en.txt"), out / "TextNames.h", out, project,
                            *run.stdout.split(";")], check=True)
            names = lambda path: re.findall(r"TEXT_(\w+)", path.read_text())
            self.assertEqual(names(out / "src/Gifts/Text/TextNames.h"), ["NUMBER", "GIFT"])
            self.assertEqual(names(out / "tests/Gifts/Text/TextNames.h"), ["NUMBER"], "as the header says it")

    def test_finds_mistakes(self):
        self.assertEqual(self.run_tool(ENGLISH, "5\tVon %str1%: %num2%\n"), (0, ""))
        for english, german, mistake in [
            ("9\tGIFT\tagain\n", "", "en.txt:4: another text is named GIFT"),
            ("100267\tthe next one\n", "", "en.txt:4: texts have numbers below 100267"),
            ("9\tgift\tsmall letters\n", "", "en.txt:4: only a single text in English has a name"),
            ("9-10\tGIFTS\tseveral\n", "", "en.txt:4: only a single text in English has a name"),
            ("", "4\tNUMBER\t%num1%\n", "de.txt:1: only a single text in English has a name"),
            ("", "4\t%num1%\n5\tVon %str1%\n", "de.txt:2: it has other placeholders than in English"),
            ("", "9\tallein\n", "de.txt:1: English lacks it"),
        ]:
            status, errors = self.run_tool(ENGLISH + english, german)
            self.assertEqual(status, 1, mistake)
            self.assertIn(mistake, errors)

    def test_composes_sentences_as_the_client_does(self):
        with tempfile.TemporaryDirectory() as folder:
            Path(folder, "en.txt").write_text("1\tDo you want [the] %str1%?\n2\t%num1% %str1%\n3\tpelt[s]\n4\t, [b]\n", "utf-8")
            sentences = Path(folder, "sentences/en.txt")
            sentences.parent.mkdir()
            sentences.write_text("# a remark\n#1(#2(3, #3) + #4 + #3)\tDo you want the 3 pelts, pelt?\n"
                                 "#1(\"Mira\")\tDo you want Mira?\n", "utf-8")
            run = subprocess.run([TEXTS, folder, "compare", sentences], capture_output=True, text=True)
            self.assertEqual((run.returncode, run.stdout), (1, f'{sentences}:3: "Do you want the Mira?"\n'))

    def test_tells_what_a_language_lacks(self):
        with tempfile.TemporaryDirectory() as folder:
            tool, texts = Path(folder, "tools/texts/missing.py"), Path(folder, "data/texts")
            tool.parent.mkdir(parents=True)
            texts.mkdir(parents=True)
            shutil.copy(TOOLS / "missing.py", tool)
            (texts / "en.txt").write_text("# --- Buttons ---\n1\tOK\tOK\n2\tCANCEL\tCancel\n3\t%num1% / %num2%\n\n"
                                          "# --- Keys, the same in all languages ---\n4\tCtrl\n", "utf-8")
            (texts / "de.txt").write_text("1\tOK\n2\tAbbrechen\n", "utf-8")
            (texts / "fr.txt").write_text("2\tAbandonner cette fois\n", "utf-8")

            def tell(*arguments):
                return subprocess.run([sys.executable, tool, *arguments], capture_output=True, text=True).stdout.splitlines()
            self.assertEqual([line.split() for line in tell()],
                             [["de", "0", "of", "2", "missing", "0", "long"], ["fr", "1", "of", "2", "missing", "1", "long"]])
            self.assertEqual(tell("fr", "butt"), ["1\tOK"])
            self.assertEqual(tell("fr", "long"), ["2\tAbandonner cette fois\tCancel"])


if __name__ == "__main__":
    unittest.main()
