#!/usr/bin/env python3
"""Makes the C++ header with the names of pictures, data/pictures: a constant ART_BUTTON_DOWN for the line
134704 ButtonDown 32x32 framed ...
"""
import re
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parents[1] / "Support"))
from name_headers import NameHeader

LINE = re.compile(r"^(\d+) +(\w+) +(\d+)x(\d+)(?: +(framed|strip|cells (\d+)x(\d+)))?(?: +(added|doubled))?(?= |$)",
                  re.MULTILINE)
BLENDS = {"added": ", GR_OP_ADD_BY_ALPHA", "doubled": ", GR_OP_MULTIPLY_TWICE, GR_LAYER_OVER_PART_COLOR", None: ""}


def archive_name(file):
    """Two characters, neither of them below 256 (FileIdToName)."""
    return r'u"\x{:04X}\x{:04X}"'.format((file - 1) % 0xFF00 + 0x100, (file - 1) // 0xFF00 + 0x100)


def constant_name(name):
    return re.sub(r"(?<=[a-z0-9])(?=[A-Z])", "_", name).upper()


def constant(file, name, width, height, fit, cell_width, cell_height, blend):
    texture = f"{{{archive_name(int(file))}, {{{width}, {height}}}{BLENDS[blend]}}}"
    shown = f", UiFit::CELLS, {{{cell_width}, {cell_height}}}" if cell_width else ", UiFit::FRAMED" if fit else ""
    return f"constexpr UiArt ART_{constant_name(name)}{{{texture}{shown}}};\n"


def read_constants(files):
    return {constant_name(match[1]): constant(*(part or None for part in match))
            for file in files for match in LINE.findall(file.read_text("utf-8"))}


if __name__ == "__main__":
    header = NameHeader("Ui/ArtNames.h", "ART_", "tools/pictures/names.py", "Ui/GameControls/UiArt.h", read_constants)
    sys.exit(header.run(__doc__))
