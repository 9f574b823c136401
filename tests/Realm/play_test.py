"""./play, as far as it needs no client."""

import contextlib
import fcntl
import os
import shutil
import signal
import subprocess
import tempfile
import termios
import time
import unittest
from pathlib import Path

PROJECT = Path(__file__).resolve().parents[2]


class Play(unittest.TestCase):
    def make(self, programs):
        """A folder with ./play and stand-ins for what it starts, of which each says in the log what it does."""
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        for name, text in {"src/Platform/Main/Param.cpp": "", "tools/install-packages": "", "programs/xdotool": "", **programs}.items():
            file = folder / name
            file.parent.mkdir(parents=True, exist_ok=True)
            file.write_text(f"#!/bin/bash\n{text}\n")
            file.chmod(0o755)
        shutil.copy(PROJECT / "play", folder)
        return folder

    def play(self, folder, **others):
        path = f"{folder}/programs:{os.environ['PATH']}"
        return subprocess.Popen([folder / "play"], env=os.environ | {"PATH": path}, stdout=subprocess.DEVNULL, **others)

    def test_two_at_once_build_one_after_the_other(self):
        folder = self.make({"tools/configure": "echo begins >>log\nsleep 0.5\necho ends >>log\nexit 1"})
        players = [self.play(folder) for _ in range(3)]
        for player in players:
            self.assertEqual(player.wait(60), 1)
        self.assertEqual((folder / "log").read_text().split(), ["begins", "ends"] * 3)

    def make_client(self):
        """One that takes a while to end, as does its realm."""
        waits = "while true; do sleep 0.1; done"
        return self.make({
            "tools/configure": "", "programs/cmake": "", "build/release/bin/archive": "", "build/release/bin/Ky.dat": "",
            "build/release/bin/Ky.ini": "",
            "build/release/bin/Ky.exe": f"trap 'sleep 0.5; echo client >>log; exit' INT HUP\necho begins >>log\n{waits}",
            "realm/run": f"trap 'echo realm >>log; exit' INT HUP TERM\necho The realm is ready\n{waits}"})

    def test_the_realm_outlives_a_client_that_ends_with_the_terminal(self):
        """As the client then tells it what to keep."""
        for number in signal.SIGINT, signal.SIGHUP:
            folder = self.make_client()
            player = self.play(folder, start_new_session=True, preexec_fn=lambda: signal.signal(number, signal.SIG_DFL))
            log = folder / "log"
            while not log.exists() and player.poll() is None:
                time.sleep(0.1)
            os.killpg(player.pid, number)
            player.wait(60)
            with self.subTest(number):
                self.assertEqual(log.read_text().split(), ["begins", "client", "realm"])

    def test_the_client_ends_with_a_terminal_that_runs_nothing_else(self):
        folder = self.make_client()
        log = folder / "log"
        terminal, end = os.openpty()
        player = self.play(folder, stdin=end, start_new_session=True, preexec_fn=lambda: (
            signal.signal(signal.SIGHUP, signal.SIG_DFL), fcntl.ioctl(0, termios.TIOCSCTTY, 0)))
        os.close(end)
        while not log.exists() and player.poll() is None:
            time.sleep(0.1)
        os.close(terminal)
        latest = time.monotonic() + 20
        while "realm" not in log.read_text() and time.monotonic() < latest:
            time.sleep(0.1)
        with contextlib.suppress(ProcessLookupError):       # they have ended
            os.killpg(player.pid, signal.SIGKILL)
        player.wait(60)
        self.assertEqual(log.read_text().split(), ["begins", "client", "realm"])


if __name__ == "__main__":
    unittest.main()
