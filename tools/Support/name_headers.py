"""Headers of named constants for the project's C++ sources, for the scripts that make them of some data.

There is one with all names. The sources of each folder that includes it find one of their own before it, with only those
names that the folder says: so a new name compiles no other folders.
"""
import re
import sys
from pathlib import Path

USAGE = """
    names.py FILE... HEADER        makes the header
    names.py FILE... HEADER OUT PROJECT FOLDER...
                                   besides, in OUT/FOLDER one for each of these folders of the project
    names.py PROJECT               lists the folders whose sources include the header, as CMake wants them
"""


def write(path, text):
    """What stays the same isn't compiled again."""
    if not path.exists() or path.read_text("utf-8") != text:
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_text(text, "utf-8")


class NameHeader:
    def __init__(self, header, prefix, maker, needs, read_constants):
        """Of the constants, whose names begin with the prefix, read_constants(files) gives {name without it: C++ line}."""
        self.header, self.prefix, self.read_constants = header, prefix, read_constants
        self.begin = f'// Made by {maker}.\n#pragma once\n\n#include "{needs}"\n\n'

    def is_included(self, text):
        return f'#include "{self.header}"' in text

    def list_folders(self, project):
        paths = (path for top in ("src", "tests", "tools", "bench") for path in (project / top).rglob("*.*"))
        return sorted({path.parent.relative_to(project).as_posix() for path in paths
                       if path.suffix in (".h", ".cpp") and self.is_included(path.read_text("utf-8"))})

    def find_names(self, path, project):
        """Those of a source, and of the tables of rows that it includes."""
        text = path.read_text("utf-8")
        rows = re.findall(r'^#include "(.+\.inc)"', text, re.MULTILINE) if path.suffix == ".cpp" else []
        texts = [text] + [file.read_text("utf-8") for file in (project / "src" / row for row in rows) if file.exists()]
        return {name for text in texts for name in re.findall(rf"\b{self.prefix}([A-Z]\w*)", text)}

    def write_for_folders(self, constants, out, project, folders):
        said, by_headers = {}, set()
        for folder in folders:
            said[folder] = set()
            for path in (project / folder).glob("*.*"):
                if path.suffix in (".h", ".cpp"):
                    names = self.find_names(path, project)
                    said[folder] |= names
                    by_headers |= names if path.suffix == ".h" else set()     # which anybody may include
        for folder, names in said.items():
            lines = (line for name, line in constants.items() if name in names | by_headers)
            write(out / folder / self.header, self.begin + "".join(lines))

    def run(self, doc):
        """For the command line."""
        arguments = [Path(argument) for argument in sys.argv[1:]]
        headers = [i for i, path in enumerate(arguments) if path.suffix == ".h"]
        if len(arguments) == 1:
            print(*self.list_folders(arguments[0]), sep=";", end="")
        elif headers and headers[0] > 0:
            sources, made, rest = arguments[:headers[0]], arguments[headers[0]], arguments[headers[0] + 1:]
            constants = self.read_constants(sources)
            write(made, self.begin + "".join(constants.values()))
            if rest:
                self.write_for_folders(constants, *rest[:2], rest[2:])
        else:
            print(doc.strip() + "\n" + USAGE, file=sys.stderr)
            return 2
        return 0
