"""What the build asks of a machine."""

import os
import subprocess
import tempfile
import unittest
from pathlib import Path

PROJECT = Path(__file__).resolve().parents[2]


class Build(unittest.TestCase):
    def test_users_need_no_home(self):
        folder = self.enterContext(tempfile.TemporaryDirectory())
        Path(folder, "CMakeLists.txt").write_text("cmake_minimum_required(VERSION 3.25)\nproject(Small CXX)\n"
                                                  f"include({PROJECT}/cmake/Toolchain.cmake)\nadd_library(Small OBJECT small.cpp)\n")
        Path(folder, "small.cpp").touch()
        surroundings = {name: value for name, value in os.environ.items() if name not in ("CCACHE_DIR", "XDG_CACHE_HOME")}
        for command in ("-G", "Ninja", "-B", "build"), ("--build", "build"):
            done = subprocess.run(["cmake", *command], cwd=folder, env=surroundings | {"HOME": "/dev/null"}, capture_output=True, text=True)
            self.assertEqual(done.returncode, 0, done.stdout + done.stderr)

    def test_whoever_may_write_content_can_bring_it_up_to_date(self):
        """Where a group shares a clone. Only its owner may date a file."""
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        folder.joinpath("touch").write_text('#!/bin/sh\n[ ! -e "$3" ] && exec /usr/bin/touch "$@"\n')
        folder.joinpath("touch").chmod(0o755)
        for seconds, name in enumerate(("archive", "texts.added", "texts.done")):
            folder.joinpath(name).touch()
            os.utime(folder / name, (seconds, seconds))
        done = subprocess.run([PROJECT / "cmake/add-content", "true", folder / "archive", folder / "texts"],
                              env=os.environ | {"PATH": f"{folder}:{os.environ['PATH']}"})
        self.assertEqual(done.returncode, 0)
        self.assertEqual(folder.joinpath("texts.added").stat().st_mtime, 2)


if __name__ == "__main__":
    unittest.main()
