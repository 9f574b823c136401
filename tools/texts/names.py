#!/usr/bin/env python3
"""Makes the C++ header with the names of texts.

    names.py en.txt TextNames.h        a constant TEXT_CANCEL for the line  24<tab>CANCEL<tab>Cancel
    names.py en.txt TextNames.h PROJECT FOLDER...
                                       besides, FOLDER/Text/TextNames.h for each of these folders of the project, with
                                       only those names that its sources say: so a new text compiles no others
    names.py PROJECT                   lists the folders whose sources include the header, as CMake wants them

Each constant knows the placeholders of its text, so the compiler tells where parameters don't fit.
"""
import re
import sys
from pathlib import Path

PLACEHOLDERS = ["num1", "num2", "num3", "num4", "num5", "num6", "str1", "str2", "str3"]
NAMED = re.compile(r"^(\d+)\t([A-Z]\w*)\t(.*)$", re.MULTILINE)


def constant(number, name, text):
    used = sum(1 << PLACEHOLDERS.index(word) for word in set(re.findall(r"%(num[1-6]|str[1-3])%", text)))
    return f"constexpr TextName<{used:#x}> TEXT_{name}{{{number}}};\n"


def write(out, constants):
    header = "// Made from data/texts by tools/texts/names.py.\n#pragma once\n\n#include \"Text/TextApi.h\"\n\n"
    header += "".join(constants)
    # What stays the same isn't compiled again.
    if not out.exists() or out.read_text("utf-8") != header:
        out.parent.mkdir(parents=True, exist_ok=True)
        out.write_text(header, "utf-8")


def list_folders(project):
    paths = (path for top in ("src", "tests", "tools", "bench") for path in (project / top).rglob("*.*"))
    found = {path.parent.relative_to(project).as_posix() for path in paths
             if path.suffix in (".h", ".cpp") and "#include \"Text/TextNames.h\"" in path.read_text("utf-8")}
    print(*sorted(found), sep=";", end="")


def read_with_rows(path, project):
    """A source together with the tables of rows that it includes."""
    text = path.read_text("utf-8")
    rows = re.findall(r'^#include "(.+\.inc)"', text, re.MULTILINE) if path.suffix == ".cpp" else []
    return text + "".join((project / "src" / name).read_text("utf-8") for name in rows if (project / "src" / name).exists())


def write_for_folders(out, constants, project, folders):
    said, by_headers = {}, set()
    for folder in folders:
        for path in (project / folder).glob("*.*"):
            if path.suffix in (".h", ".cpp"):
                names = set(re.findall(r"\bTEXT_([A-Z]\w*)", read_with_rows(path, project)))
                said.setdefault(folder, set()).update(names)
                by_headers |= names if path.suffix == ".h" else set()     # which anybody may include
    for folder, names in said.items():
        write(out.parent / folder / "Text" / out.name,
              (line for name, line in constants.items() if name in names | by_headers))


def main():
    if len(sys.argv) < 2:
        print(__doc__.strip(), file=sys.stderr)
        return 2
    if len(sys.argv) == 2:
        return list_folders(Path(sys.argv[1]))
    source, out = map(Path, sys.argv[1:3])
    constants = {match[1]: constant(*match) for match in NAMED.findall(source.read_text("utf-8"))}
    write(out, constants.values())
    if len(sys.argv) > 3:
        write_for_folders(out, constants, Path(sys.argv[3]), sys.argv[4:])


if __name__ == "__main__":
    sys.exit(main())
