#!/usr/bin/env python3
"""Makes the C++ header with the names of texts, data/texts/en.txt: a constant TEXT_CANCEL for the line
24<tab>CANCEL<tab>Cancel. Each constant knows the placeholders of its text, so the compiler tells where parameters don't fit.
"""
import re
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parents[1] / "Support"))
from name_headers import NameHeader

PLACEHOLDERS = ["num1", "num2", "num3", "num4", "num5", "num6", "str1", "str2", "str3"]
NAMED = re.compile(r"^(\d+)\t([A-Z]\w*)\t(.*)$", re.MULTILINE)


def constant(number, name, text):
    used = sum(1 << PLACEHOLDERS.index(word) for word in set(re.findall(r"%(num[1-6]|str[1-3])%", text)))
    return f"constexpr TextName<{used:#x}> TEXT_{name}{{{number}}};\n"


def read_constants(files):
    return {match[1]: constant(*match) for file in files for match in NAMED.findall(file.read_text("utf-8"))}


if __name__ == "__main__":
    header = NameHeader("Text/TextNames.h", "TEXT_", "tools/texts/names.py", "Text/TextApi.h", read_constants)
    sys.exit(header.run(__doc__))
