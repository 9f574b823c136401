#!/usr/bin/env python3
"""Makes the C++ header with the names of texts.

    names.py en.txt TextNames.h      a constant TEXT_CANCEL for the line  24<tab>CANCEL<tab>Cancel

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


def main():
    if len(sys.argv) != 3:
        print(__doc__.strip(), file=sys.stderr)
        return 2
    source, out = map(Path, sys.argv[1:])
    header = "// Made from data/texts by tools/texts/names.py.\n#pragma once\n\n#include \"Text/TextApi.h\"\n\n"
    header += "".join(constant(*match) for match in NAMED.findall(source.read_text("utf-8")))
    # What stays the same isn't compiled again.
    if not out.exists() or out.read_text("utf-8") != header:
        out.parent.mkdir(parents=True, exist_ok=True)
        out.write_text(header, "utf-8")


if __name__ == "__main__":
    sys.exit(main())
