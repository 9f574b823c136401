"""What the build finds wrong with the files that it has made for the client."""
import os
import subprocess
import tempfile
import unittest
from pathlib import Path

PROJECT = Path(__file__).resolve().parents[2]


class Content(unittest.TestCase):
    def test_two_kinds_of_files_have_no_number_in_common(self):
        with tempfile.TemporaryDirectory() as folder:
            for name in "pictures/20001", "sounds/20001", "models/20002", "models/20002-11":
                Path(folder, name).parent.mkdir(exist_ok=True)
                Path(folder, name).touch()
            run = subprocess.run([PROJECT / "tools/check-content", folder], capture_output=True, text=True)
        self.assertEqual([line for line in run.stderr.splitlines() if "both have" in line],
                         ["data: pictures and sounds both have a file 20001; one of them needs another number"])

    def test_what_is_not_made_any_more_goes(self):
        with tempfile.TemporaryDirectory() as folder:
            made = Path(folder, "sounds")
            made.mkdir()
            for files in ["1", "2"], ["2", "3"]:
                for name in files:
                    (made / name).write_text("made anew")
                subprocess.run([PROJECT / "cmake/end-content", made], check=True)
                self.assertEqual(sorted(file.name for file in made.iterdir()), files)

            # With a clock that was set back, all looks old.
            os.utime(f"{made}.done", (2 ** 33, 2 ** 33))
            subprocess.run([PROJECT / "cmake/end-content", made], check=True)
            self.assertEqual(sorted(file.name for file in made.iterdir()), files)


if __name__ == "__main__":
    unittest.main()
