"""./play, as far as it needs no client."""

import contextlib
import fcntl
import os
import shutil
import signal
import socket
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
        for name in "play", "check", "tools/build-alone":
            shutil.copy(PROJECT / name, folder / name)
        return folder

    def play(self, folder, *words, program="play", **others):
        path = f"{folder}/programs:{os.environ['PATH']}"
        return subprocess.Popen([folder / program, *words], env=os.environ | {"PATH": path}, **{"stdout": subprocess.DEVNULL} | others)

    def test_two_of_the_same_build_one_after_the_other(self):
        """While somebody plays, what the tests need is built beside it."""
        folder = self.make({"tools/configure": """echo begins >>$1
            timeout 20 bash -c "until ls release sanitize &>/dev/null; do sleep 0.1; done" || echo alone >>$1
            sleep 0.5
            echo ends >>$1
            exit 1"""})
        players = [self.play(folder, program=program) for program in ("play", "check") * 2]
        for player in players:
            self.assertEqual(player.wait(60), 1)
        for preset in "release", "sanitize":
            self.assertEqual((folder / preset).read_text().split(), ["begins", "ends"] * 2)

    def test_whoever_waits_reads_that_the_other_build_was_stopped(self):
        """As by Ctrl+Z, after which it would wait for good."""
        folder = self.make({"tools/configure": "echo begins >>log\nread <go\nexit 1"})
        os.mkfifo(folder / "go")
        first = self.play(folder, start_new_session=True)
        while not (folder / "log").exists():
            time.sleep(0.1)
        os.killpg(first.pid, signal.SIGSTOP)
        with self.play(folder, start_new_session=True, stdout=subprocess.PIPE, text=True) as second:
            told = second.stdout.readline()
            for player in first, second:
                os.killpg(player.pid, signal.SIGKILL)
        first.wait()
        self.assertIn("stopped", told)

    def make_client(self, **others):
        """One that takes a while to end, as does its realm."""
        waits = "while true; do sleep 0.1; done"
        return self.make({
            "tools/configure": "", "programs/cmake": "", "build/release/bin/archive": "", "build/release/bin/Ky.dat": "",
            "build/release/bin/Ky.ini": "",
            "build/release/bin/Ky.exe": f"trap 'sleep 0.5; echo client >>log; exit' INT HUP QUIT\necho begins >>log\n{waits}",
            "realm/run": f"trap 'echo realm >>log; exit' INT HUP QUIT TERM\necho The realm is ready\n{waits}"} | others)

    def test_the_realm_outlives_a_client_that_ends_with_the_terminal(self):
        """As the client then tells it what to keep."""
        for number in signal.SIGINT, signal.SIGHUP, signal.SIGQUIT:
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

    def test_who_shares_a_clone_has_a_place_of_his_own(self):
        """Only its owner may close a folder."""
        folder = self.make_client(**{
            "programs/chmod": '[ "${!#}" != build/release/play ]', "build/release/bin/Ky.exe": 'echo "$0" >told'})
        self.assertEqual(self.play(folder).wait(60), 0)
        self.assertEqual((folder / "told").read_text(), f"build/release/play-{os.getuid()}/Ky.exe\n")

    def test_it_plays_on_after_the_machine_has_stopped(self):
        """Then only the name may have got to the disk of what nobody waited for."""
        folder = self.make_client(**{
            "programs/sync": 'echo "$@" >>synced', "programs/mv": 'grep -qx "$1" synced || : >"$1"\n/bin/mv "$@"',
            "build/release/bin/Ky.exe": "", "build/release/bin/Ky.ini": "settings", "build/release/bin/Ky.dat": "content"})
        played, made = folder / "build/release/play", folder / "build/release/bin"
        for _ in range(2):
            self.assertEqual(self.play(folder).wait(60), 0)
            for name in "Ky.exe", "Ky.ini", "Ky.dat":
                with self.subTest(name):
                    self.assertEqual((played / name).read_text(), (made / name).read_text())
                os.truncate(played / name, 0)       # as what the realm or the client has written since

    def test_what_was_built_last_is_played(self):
        """Also where the clock was ahead when the one before was copied."""
        folder = self.make_client()
        for text in "old", "new":
            (folder / "build/release/bin/Ky.exe").write_text(f"#!/bin/bash\necho {text} >told")
            self.assertEqual(self.play(folder).wait(60), 0)
            self.assertEqual((folder / "told").read_text(), f"{text}\n")
            os.utime(folder / "build/release/play/Ky.exe", (2 ** 32, 2 ** 32))

    def make_pictured(self, **others):
        """A client that goes into the valley at once."""
        waits = "while true; do sleep 0.1; done"
        return self.make_client(**{
            "tools/alone": '"$@"', "tools/on-display": 'shift\n"$@"', "programs/convert": "echo 1",
            "programs/import": 'case ${!#} in *%*) ;; *.png) echo picture >"${!#}" ;; esac',        # numbers stand for %d, say
            "build/release/bin/Ky.exe": waits,
            "realm/run": f"echo The realm is ready\necho tester@example.test plays One\necho is logged in, enters map\n{waits}"} | others)

    def test_a_picture_can_be_taken_while_a_game_is_open_under_wine(self):
        """There, only one can be open in the same Windows."""
        folder = self.make_pictured(**{
            "build/windows/Kyrovan/Ky.exe": "", "build/windows/Kyrovan/Ky.ini": "",
            "tools/wine": '[ "${KY_ROOT-}" ] || exit 1\nwhile true; do sleep 0.1; done'})
        self.assertEqual(self.play(folder, "windows", "picture", folder / "picture.png").wait(60), 0)

    def test_wine_begins_anew_after_a_first_start_that_did_not_end(self):
        folder = self.make({"programs/wineboot": 'cd "$WINEPREFIX"\nmkdir -p drive_c/users\n[ ! -e system.reg ] && [ -e wineserver ]',
                            "programs/wine": "", "programs/wineserver": 'touch "$WINEPREFIX/wineserver"'})
        shutil.copy(PROJECT / "tools/wine", folder / "tools")
        left = folder / "build/windows/wine/system.reg"
        left.parent.mkdir(parents=True)
        left.touch()
        self.assertEqual(self.play(folder, program="tools/wine", cwd=folder).wait(60), 0)

    def test_wine_is_whole_after_the_machine_has_stopped(self):
        """Then only the names may have got to the disk of what nobody waited for."""
        folder = self.make({
            "programs/wineboot": 'mkdir -p "$WINEPREFIX/drive_c/users"\necho Windows >"$WINEPREFIX/system.reg"',
            "programs/wine": "", "programs/wineserver": "", "programs/sync": "/bin/touch synced",
            "programs/touch": '[[ $1 != */.is-whole || -e synced ]] || : >"$WINEPREFIX/system.reg"\n/bin/touch "$@"'})
        shutil.copy(PROJECT / "tools/wine", folder / "tools")
        self.assertEqual(self.play(folder, program="tools/wine", cwd=folder).wait(60), 0)
        self.assertEqual((folder / "build/windows/wine/system.reg").read_text(), "Windows\n")

    def test_the_first_start_of_wine_ends_at_once(self):
        """Its programs take Ctrl+C for themselves, and go on."""
        folder = self.make({"programs/wineboot": "trap '' INT\necho $$ >log\nexec sleep 30", "programs/wine": "", "programs/wineserver": ""})
        shutil.copy(PROJECT / "tools/wine", folder / "tools")
        player = self.play(folder, program="tools/wine", cwd=folder, start_new_session=True,
                           preexec_fn=lambda: signal.signal(signal.SIGINT, signal.SIG_DFL))
        while not (folder / "log").exists():
            time.sleep(0.1)
        os.killpg(player.pid, signal.SIGINT)
        self.assertEqual(player.wait(20), 130)

    def test_it_tells_why_wine_does_not_start(self):
        folder = self.make({"programs/wineboot": "echo No room >&2\nexit 1", "programs/wine": "", "programs/wineserver": ""})
        shutil.copy(PROJECT / "tools/wine", folder / "tools")
        with self.play(folder, program="tools/wine", cwd=folder, stderr=subprocess.PIPE, text=True) as player:
            self.assertIn("No room", player.stderr.read())

    # --- Other users of the machine, who mean harm ---

    def test_they_can_not_read_a_password(self):
        """Neither from ./play nor from what it starts, on Wine too, which shows everybody the options of a program."""
        options = "src/Platform/Main/Param.cpp"
        made = {options: (PROJECT / options).read_text(), "build/windows/Kyrovan/Ky.ini": "", "build/windows/Kyrovan/Ky.exe": ""}
        native, wine = ("build/release/bin/Ky.exe",), ("tools/wine", "windows")
        for (program, *system), words in ((native, ["-password=it's mine"]), (native, ["/Password:it's mine"]),
                                          (native, ["-passwordit's mine"]), (wine, ["-password", "it's mine"])):
            folder = self.make_client(**made | {
                program: """echo "$KY_PASSWORD" >told; tr '\\0' ' ' </proc/$PPID/cmdline >seen; echo "$@" >>seen"""})
            with self.subTest(words):
                self.assertEqual(self.play(folder, *system, "-mute", *words, "-email=me@example.test").wait(60), 0)
                self.assertEqual((folder / "told").read_text(), "it's mine\n")
                self.assertRegex((folder / "seen").read_text(), "-mute -email=me@example.test\n$")
                self.assertNotIn("mine", (folder / "seen").read_text())

    def test_they_can_not_keep_anybody_from_playing(self):
        """By locks on all that anybody could lock, and one address."""
        folder = self.make_client(**{
            "programs/flock": '[[ ${!#} != [89] ]]', "build/release/bin/Ky.exe": "",
            "realm/run": 'echo "$@" >told\necho The realm is ready\nexec sleep 60'})
        line = self.enterContext(socket.socket())
        with contextlib.suppress(OSError):      # somebody else has it
            line.bind(("127.0.20.2", 6112))
        self.assertEqual(self.play(folder).wait(60), 0)
        self.assertRegex((folder / "told").read_text(), r"--network 127\.0\.(?!20 )\d+ ")

    def test_they_can_not_keep_anybody_waiting_for_the_words_of_a_program(self):
        """A pipe stands for memory that they give to nobody."""
        folder = self.make_client(**{
            "programs/flock": '[ "${!#}" != 9 ]', "build/release/bin/Ky.exe": "", "realm/run": "echo The realm is ready\nexec sleep 60"})
        os.mkfifo(folder / "words")
        theirs = 1
        if os.getuid() == 0:
            program = self.enterContext(subprocess.Popen(["sleep", "600"], user=65534))
            self.addCleanup(program.kill)
            theirs = program.pid
        alone = "unshare", "--map-root-user", "--mount", "bash", "-c"
        closes = f"mount --bind words /proc/{theirs}/cmdline"
        if subprocess.run([*alone, closes], cwd=folder, capture_output=True).returncode:
            self.skipTest("This user can't have a file of other contents")
        player = self.play(folder, "-s", "KILL", "60", *alone, f"{closes} && ./play", program="/usr/bin/timeout", cwd=folder)
        self.assertEqual(player.wait(), 0)

    def test_they_can_not_take_all_addresses(self):
        """Neither before the realm begins nor as it does: it has some in a network of its own."""
        ready = "echo The realm is ready\nexec sleep 60"
        for taken in ({"programs/python3": "echo \"${APART:+1 }\"", "realm/run": ready},
                      {"realm/run": f'[ "$APART" ] || {{ echo "The realm can\'t begin: Address already in use"; exit 1; }}\n{ready}'}):
            folder = self.make_client(**{"tools/alone": 'APART=1 exec "$@"', "build/release/bin/Ky.exe": 'printf "%s\\n" "$@" >told'} | taken)
            with self.subTest(taken):
                player = self.play(folder, "two words", stderr=subprocess.PIPE, text=True)
                self.assertIn("a network of their own", player.communicate(timeout=60)[1])
                self.assertEqual(player.returncode, 0)
                self.assertIn("two words", (folder / "told").read_text().splitlines())

    def test_they_can_not_take_all_ports_for_clients(self):
        alone = "--map-root-user", "--net", "bash", "-c"
        closes = "ip link set lo up && echo 40000 40000 >/proc/sys/net/ipv4/ip_local_port_range"
        if subprocess.run(["unshare", *alone, closes], capture_output=True).returncode:
            self.skipTest("This user can't have a network")
        folder = self.make_client(**{"build/release/bin/Ky.exe": "", "realm/run": "echo The realm is ready\nexec sleep 60"})
        shutil.copy(PROJECT / "tools/alone", folder / "tools")
        takes = 'import os, socket; line = socket.create_server(("", 40000)); line.set_inheritable(True); os.execv("play", ["./play"])'
        player = self.play(folder, *alone, f"{closes} && python3 -c '{takes}'", program="/usr/bin/unshare", cwd=folder,
                           stderr=subprocess.PIPE, text=True)
        self.assertIn("a network of their own", player.communicate(timeout=60)[1])
        self.assertEqual(player.returncode, 0)

    def test_nobody_hears_of_a_network_that_the_system_does_not_allow(self):
        folder = self.make_client(**{"tools/alone": 'exec "$@"', "programs/python3": "echo"})
        player = self.play(folder, stderr=subprocess.PIPE, text=True)
        self.assertRegex(player.communicate(timeout=60)[1], "^Another program has port 6112")
        self.assertEqual(player.returncode, 1)

    def test_they_can_not_have_a_folder_of_the_player_locked(self):
        """Which the client needs."""
        folder = self.make_client(**{
            "alone": 'exec unshare --map-root-user --mount "$BASH" -c "mount --bind . shared/${PWD##*/} && mount --rbind shared /tmp && $1"',
            "build/release/bin/Ky.exe": "flock -n own true && echo free >told"})
        for name in "own", f"shared/{folder.name}":
            (folder / name).mkdir(parents=True)
        for number in range(1, 21):
            (folder / f"shared/kyrovan-play.{number}").symlink_to(folder / "own")
        if self.play(folder, "true", program="alone", cwd=folder).wait(60):
            self.skipTest("This user can't have a folder of other contents")
        self.assertEqual(self.play(folder, folder / "play", program="alone", cwd=folder).wait(60), 0)
        self.assertEqual((folder / "told").read_text(), "free\n")

    def test_they_can_not_lead_a_picture_to_a_file_of_the_player(self):
        """Which may be called anything."""
        folder = self.make_pictured()
        own, picture = folder / "own.png", folder / "a %dream"
        own.write_text("dear")
        picture.symlink_to(own)
        self.assertEqual(self.play(folder, "picture", picture).wait(60), 0)
        self.assertEqual((own.read_text(), picture.read_text()), ("dear", "picture\n"))

    def test_they_can_not_change_what_it_makes(self):
        """Also where whoever plays lets everybody do so with new files. A group that shares the clone can, whatever its members let it do."""
        for folder_mode, umask, mode in (0o700, 0, 0o664), (0o770, 0o77, 0o660):
            folder = self.make({"tools/configure": "touch made\nexit 1"})
            folder.chmod(folder_mode)
            self.play(folder, umask=umask).wait(60)
            with self.subTest(umask):
                self.assertEqual((folder / "made").stat().st_mode & 0o777, mode)

    def test_they_can_not_empty_its_options(self):
        """By filling the disk, while those are taken over into new content."""
        folder = self.make_client(**{
            "build/release/bin/archive": '[ "$1" != extract ] || echo "$3/3 can\'t be written"', "build/release/bin/Ky.exe": ""})
        content = folder / "build/release/play/Ky.dat"
        content.parent.mkdir()
        content.write_text("dear")
        self.assertEqual(self.play(folder).wait(60), 0)
        self.assertEqual(content.read_text(), "dear")

    def test_they_can_not_change_content_where_wine_plays(self):
        """The client lets everybody write to it there."""
        folder = self.make_client(**{
            "build/windows/Kyrovan/Ky.exe": "", "build/windows/Kyrovan/Ky.ini": "", "tools/wine": "chmod 777 build/windows/play/Ky.dat"})
        self.assertEqual(self.play(folder, "windows").wait(60), 0)
        self.assertEqual((folder / "build/windows/play").stat().st_mode & 0o777, 0o700)

    def test_they_can_not_use_a_display_of_its_own(self):
        def asks(*program):
            return subprocess.run([PROJECT / "tools/on-display", "640x480", *program, "xdotool", "getdisplaygeometry"],
                                  capture_output=True).stdout
        self.assertEqual(asks(), b"640 480\n")
        self.assertEqual(asks("env", "-u", "XAUTHORITY", "HOME=/nowhere"), b"")

    def test_they_can_not_keep_a_display_from_beginning(self):
        """By a folder of theirs, where displays listen, by files there, also one that comes as a display begins, or by what stands where
        displays write their keyboards."""
        for closes in ("mkdir -p /tmp/.X11-unix && mount -t tmpfs -o ro none /tmp/.X11-unix",
                       "mkdir -p /tmp/.X11-unix && mount -t tmpfs none /tmp/.X11-unix && (cd /tmp/.X11-unix && touch X{0..32999})",
                       "mount -t tmpfs none /tmp && mkdir /tmp/server-{0..999}.xkm && "
                       "{ [ ! -d /var/lib/xkb ] || mount -t tmpfs -o ro none /var/lib/xkb; }",       # where root's would write
                       "mount -t tmpfs none /tmp && mkdir -p /tmp/.X11-unix /tmp/late && PATH=/tmp/late:$PATH && printf '%s\\n' "
                       "'#!/bin/bash' 'mkdir /tmp/.X11-unix/X${7#:}' 'exec /usr/bin/unshare \"$@\"' >/tmp/late/unshare && "
                       "chmod +x /tmp/late/unshare"):
            alone = "unshare", "--map-root-user", "--mount", "bash", "-c"
            if subprocess.run([*alone, closes], capture_output=True).returncode:
                self.skipTest("This user can't have a folder of other contents")
            size = subprocess.run([*alone, f"{closes} && tools/on-display 640x480 xdotool getdisplaygeometry"], cwd=PROJECT,
                                  capture_output=True).stdout
            with self.subTest(closes):
                self.assertEqual(size, b"640 480\n")

    def test_they_can_not_have_a_display_open_a_folder_of_the_player(self):
        """To everybody, as the one where it listens."""
        alone = "unshare", "--map-root-user", "--mount", "bash", "-c"
        leads = "mount -t tmpfs none /tmp && mkdir -m 700 /tmp/own && ln -s own /tmp/.X11-unix"
        if subprocess.run([*alone, leads], capture_output=True).returncode:
            self.skipTest("This user can't have a folder of other contents")
        mode = subprocess.run([*alone, f"{leads} && tools/on-display 640x480 stat -c %a /tmp/own"], cwd=PROJECT,
                              capture_output=True).stdout
        self.assertEqual(mode, b"700\n")

    def test_they_can_not_call_what_other_tests_start(self):
        """There, whoever calls first is taken for the client."""
        if subprocess.run(["unshare", "--map-root-user", "--net", "true"], capture_output=True).returncode:
            self.skipTest("This user can't have a network")
        folder = self.make({"tools/configure": "", "tools/check-modules": "", "programs/cmake": "", "programs/ctest":
                            "readlink /proc/self/ns/net >>told"})
        shutil.copy(PROJECT / "tools/alone", folder / "tools")
        self.assertEqual(self.play(folder, program="check").wait(60), 0)
        told = (folder / "told").read_text().split()
        self.assertEqual((len(told), told.count(os.readlink("/proc/self/ns/net"))), (2, 0))

    def test_they_can_not_keep_wine_from_starting(self):
        """By a lock, or in a folder where its server would listen, also one that nobody may look at."""
        for answer in "echo 12345", "exit 1":
            folder = self.make({"programs/stat": answer, "programs/wine": "ls build/windows/wine >>log"})
            shutil.copy(PROJECT / "tools/wine", folder / "tools")
            prefix, lock = folder / "build/windows/wine", folder / "build/windows/wine.lock"
            prefix.mkdir(parents=True)
            lock.touch()
            for name in ".is-whole", "wineserver":
                (prefix / name).touch()
            with self.subTest(answer):
                self.assertEqual(self.play(folder, program="tools/wine", cwd=folder).wait(60), 0)
                self.assertEqual((folder / "log").read_text(), "")
                self.assertEqual(prefix.stat().st_mode & 0o777, 0o700)
                self.assertEqual(lock.stat().st_mode & 0o777, 0o600)

    def test_they_can_not_keep_its_fonts_under_wine(self):
        """By a lock on what the player's other programs know of them: when there are new ones, it would wait for that."""
        reads = """python3 -c 'import ctypes; ctypes.CDLL("libfontconfig.so.1").FcInitLoadConfigAndFonts()'"""
        folder = self.make({"programs/wine": reads, "fonts/first": ""})
        (folder / "fonts.conf").write_text(
            f'<fontconfig><dir>{folder}/fonts</dir><cachedir prefix="xdg">fontconfig</cachedir></fontconfig>')
        shutil.copy(PROJECT / "tools/wine", folder / "tools")
        (folder / "build/windows/wine").mkdir(parents=True)
        (folder / "build/windows/wine/.is-whole").touch()
        surroundings = os.environ | {"PATH": f"{folder}/programs:{os.environ['PATH']}", "XDG_CACHE_HOME": f"{folder}/known",
                                     "FONTCONFIG_FILE": f"{folder}/fonts.conf"}
        subprocess.run(reads, shell=True, check=True, env=surroundings)
        (folder / "fonts/second").touch()
        with contextlib.ExitStack() as locks:
            known = [locks.enter_context(path.open()) for path in folder.glob("known/fontconfig/*.cache-*")]
            for file in known:
                fcntl.lockf(file, fcntl.LOCK_SH)
            self.assertTrue(known)
            self.assertEqual(subprocess.run("tools/wine", cwd=folder, env=surroundings, timeout=60).returncode, 0)

    def test_they_can_not_end_what_plays_sounds_under_wine(self):
        """By memory of a name that PulseAudio's library looks for. It can't be read while there is no room for it."""
        folder = self.make({"programs/wine": """exec python3 -c '
from ctypes import CDLL, c_void_p
pulse = CDLL("libpulse.so.0")
pulse.pa_mainloop_new.restype = pulse.pa_mainloop_get_api.restype = c_void_p
pulse.pa_context_new(c_void_p(pulse.pa_mainloop_get_api(c_void_p(pulse.pa_mainloop_new()))), b"")'"""})
        shutil.copy(PROJECT / "tools/wine", folder / "tools")
        (folder / "build/windows/wine").mkdir(parents=True)
        (folder / "build/windows/wine/.is-whole").touch()
        alone = "unshare", "--map-root-user", "--mount", "bash", "-c"
        closes = "mount -t tmpfs -o size=4k none /dev/shm && truncate -s 4k /dev/shm/pulse-shm-1 && head -c 4k /dev/zero >/dev/shm/rest"
        if subprocess.run([*alone, closes], capture_output=True).returncode:
            self.skipTest("This user can't have a folder of other contents")
        path = f"{folder}/programs:{os.environ['PATH']}"
        self.assertEqual(subprocess.run([*alone, f"{closes} && exec tools/wine"], cwd=folder, env=os.environ | {"PATH": path}).returncode, 0)


if __name__ == "__main__":
    unittest.main()
