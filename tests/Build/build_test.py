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


if __name__ == "__main__":
    unittest.main()
