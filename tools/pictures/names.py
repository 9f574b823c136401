#!/usr/bin/env python3
"""Makes the C++ header with the names of pictures.

    names.py FILE... ArtNames.h      a constant ART_BUTTON_DOWN for the line  134704 ButtonDown 32x32 framed ...
"""
import re
import sys
from pathlib import Path

LINE = re.compile(r"^(\d+) +(\w+) +(\d+)x(\d+)(?: +(framed|strip|cells (\d+)x(\d+)))?(?: +(added|doubled))?(?= |$)",
                  re.MULTILINE)
BLENDS = {"added": ", GR_OP_ADD_BY_ALPHA", "doubled": ", GR_OP_MULTIPLY_TWICE, GR_LAYER_OVER_PART_COLOR", None: ""}


def archive_name(file):
    """Two characters, neither of them below 256 (FileIdToName)."""
    return r'u"\x{:04X}\x{:04X}"'.format((file - 1) % 0xFF00 + 0x100, (file - 1) // 0xFF00 + 0x100)


def constant(file, name, width, height, fit, cell_width, cell_height, blend):
    name = re.sub(r"(?<=[a-z0-9])(?=[A-Z])", "_", name).upper()
    texture = f"{{{archive_name(int(file))}, {{{width}, {height}}}{BLENDS[blend]}}}"
    shown = f", UiFit::CELLS, {{{cell_width}, {cell_height}}}" if cell_width else ", UiFit::FRAMED" if fit else ""
    return f"constexpr UiArt ART_{name}{{{texture}{shown}}};\n"


def main():
    if len(sys.argv) < 3:
        print(__doc__.strip(), file=sys.stderr)
        return 2
    *sources, out = map(Path, sys.argv[1:])
    header = "// Made from data/pictures by tools/pictures/names.py.\n#pragma once\n\n#include \"Ui/GameControls/UiArt.h\"\n\n"
    for source in sources:
        header += "".join(constant(*(part or None for part in match)) for match in LINE.findall(source.read_text("utf-8")))
    # What stays the same isn't compiled again.
    if not out.exists() or out.read_text("utf-8") != header:
        out.parent.mkdir(parents=True, exist_ok=True)
        out.write_text(header, "utf-8")


if __name__ == "__main__":
    sys.exit(main())
