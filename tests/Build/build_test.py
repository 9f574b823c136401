"""What the build asks of a machine."""

import os
import shutil
import subprocess
import tempfile
import unittest
from pathlib import Path

PROJECT = Path(__file__).resolve().parents[2]


class Build(unittest.TestCase):
    def make_project(self, text):
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        folder.joinpath("CMakeLists.txt").write_text(f"cmake_minimum_required(VERSION 3.25)\n{text}\n")
        folder.joinpath("CMakePresets.json").write_text(
            '{"version": 6, "configurePresets": [{"name": "small", "generator": "Ninja", "binaryDir": "build/small"}]}')
        folder.joinpath("tools").mkdir()
        shutil.copy(PROJECT / "tools/configure", folder / "tools")
        return folder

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

    def test_packages_whose_files_are_half_there_are_installed_again(self):
        """As a machine leaves them that stopped while it installed. One that nobody has named may be what others need. The list of
        what there is may be empty since, and apt keeps that."""
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        half = "install reinstreq half-installed"
        folder.joinpath("status").write_text("".join(
            f"Package: {name}\nStatus: {state}\nVersion: 1\nArchitecture: all\nMaintainer: Somebody\nDescription: small\n\n"
            for name, state in {"wanted": half, "needed": half, "new": "unknown ok not-installed"}.items()))
        folder.joinpath("list").write_text("wanted\nnew\n")
        for name, text in {"id": "echo 0", "dpkg": "", "apt-get": r"""
                [[ $* == *" Dir::State::lists="* ]] || exit 100
                [[ " $* " == *" --reinstall "* ]] && missing='\(not\|half\)' || missing=not
                for word; do
                    sed -i "/^Package: $word$/,/^$/ s/^Status: .* $missing-installed/Status: install ok installed/" "$DPKG_ADMINDIR/status"
                done"""}.items():
            folder.joinpath(name).write_text(f"#!/bin/bash\n{text}\n")
            folder.joinpath(name).chmod(0o755)
        surroundings = os.environ | {"PATH": f"{folder}:{os.environ['PATH']}", "DPKG_ADMINDIR": str(folder)}
        subprocess.run([PROJECT / "tools/install-packages", folder / "list"], env=surroundings, capture_output=True, check=True)
        self.assertEqual(folder.joinpath("status").read_text().count("Status: install ok installed"), 3)

    def test_whoever_has_no_network_is_told_so(self):
        """apt only warns of it, and then knows no package."""
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        folder.joinpath("list").write_text("wanted\n")
        for name, text in {"id": "echo 0", "dpkg": "", "apt-get": """
                [[ $* != *update* ]] || { [[ $* == *--error-on=any* ]] && echo "E: No network" || exit 0; }
                exit 100"""}.items():
            folder.joinpath(name).write_text(f"#!/bin/bash\n{text}\n")
            folder.joinpath(name).chmod(0o755)
        done = subprocess.run([PROJECT / "tools/install-packages", folder / "list"], capture_output=True, text=True,
                              env=os.environ | {"PATH": f"{folder}:{os.environ['PATH']}", "DPKG_ADMINDIR": str(folder)})
        self.assertEqual((done.returncode, done.stderr), (1, "E: No network\n"))

    def test_what_is_empty_since_the_machine_stopped_is_made_anew(self):
        """Programs have kept their length."""
        folder = self.make_project("project(Small CXX)\nset(CMAKE_RUNTIME_OUTPUT_DIRECTORY bin)\nadd_executable(Small small.cpp)")
        folder.joinpath("small.cpp").write_text("int main() {}\n")
        build = folder / "build/small"
        made, program, content = build / "CMakeFiles/Small.dir/small.cpp.o", build / "bin/Small", build / "content"
        content.joinpath("texts").mkdir(parents=True)
        for name in "texts/1", "texts.done", "forms.done":
            content.joinpath(name).touch()
        for emptied in made, program, None:
            for command in ("tools/configure", "small"), ("ninja", "-C", "build/small"):
                subprocess.run(command, cwd=folder, capture_output=True, check=True)
            self.assertGreater(made.stat().st_size, 0)
            subprocess.run([program], check=True)
            if emptied:
                status = emptied.stat()
                os.truncate(emptied, 0)
                os.truncate(emptied, status.st_size if emptied == program else 0)
                os.utime(emptied, ns=(status.st_mtime_ns, status.st_mtime_ns))
        self.assertEqual([path.name for path in content.glob("*.done")], ["forms.done"])

    def test_sources_that_are_empty_since_the_machine_stopped_are_named(self):
        """With what brings them back, wherever one types it."""
        folder = self.make_project("project(Small NONE)")
        source, log = folder / "tools/small source.cpp", folder / "tools/log"
        source.write_text("int main() {}\n")
        for command in ("init",), ("add", "."):
            subprocess.run(["git", *command], cwd=folder, capture_output=True, check=True)
        os.truncate(source, 0)
        log.touch()     # of which git knows nothing
        told = subprocess.run(["tools/configure", "small"], cwd=folder, capture_output=True, text=True, check=True).stderr
        self.assertIn("are empty", told)
        subprocess.run(told.splitlines()[-1], cwd=folder / "tools", shell=True, capture_output=True)
        self.assertGreater(source.stat().st_size, 0)

    def test_a_group_can_build_in_one_clone(self):
        """CMake lets only their owner write some files, and replaces them. A clock that was ahead has dated all later than now."""
        if os.getuid():
            self.skipTest("Only root can be several users")
        users, group = (40001, 40002), 40000
        folder = self.make_project("project(Small CXX)")
        for path in folder, *folder.rglob("*"):
            os.chown(path, users[0], group)
            path.chmod(0o2775 if path.is_dir() else 0o775)
        typed, terminal = os.openpty()      # a question would wait for somebody there
        os.write(typed, b"n\n" * 1000)
        for user in users[0], *users:
            for path in folder.glob("build/**/*"):
                os.utime(path, (2 ** 32, 2 ** 32))
            for command in ("tools/configure", "small"), ("ninja", "-C", "build/small"):
                done = subprocess.run(command, cwd=folder, user=user, group=group, extra_groups=[], umask=0o002,
                                      env=os.environ | {"HOME": "/dev/null"}, stdin=terminal, capture_output=True, text=True)
                self.assertEqual((done.returncode, done.stderr), (0, ""), done.stdout)


if __name__ == "__main__":
    unittest.main()
