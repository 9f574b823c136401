"""./play, as far as it needs no client."""

import os
import shutil
import subprocess
import tempfile
import unittest
from pathlib import Path

PROJECT = Path(__file__).resolve().parents[2]


class Play(unittest.TestCase):
    def test_two_at_once_build_one_after_the_other(self):
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        for name, text in {
                "src/Platform/Main/Param.cpp": "", "tools/install-packages": "#!/bin/sh\n", "programs/xdotool": "#!/bin/sh\n",
                "tools/configure": "#!/bin/sh\necho begins >>log\nsleep 0.5\necho ends >>log\nexit 1\n"}.items():
            file = folder / name
            file.parent.mkdir(parents=True, exist_ok=True)
            file.write_text(text)
            file.chmod(0o755)
        shutil.copy(PROJECT / "play", folder)
        path = f"{folder}/programs:{os.environ['PATH']}"
        players = [subprocess.Popen([folder / "play"], env=os.environ | {"PATH": path}, stdout=subprocess.DEVNULL) for _ in range(3)]
        for player in players:
            self.assertEqual(player.wait(60), 1)
        self.assertEqual((folder / "log").read_text().split(), ["begins", "ends"] * 3)

    def test_a_user_without_a_home_builds_too(self):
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
