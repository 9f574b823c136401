#!/usr/bin/env python3
"""Lists the ideographs that headlines are written in: all of the texts, and those that each script uses every day, for names.

    ideographs.py TEXTS OUT     writes OUT only when that changes it
"""
import sys
from pathlib import Path

# The first bytes of common characters. Rare ones stand behind them.
COMMON = {"gb2312": range(0xB0, 0xD8), "big5": range(0xA4, 0xC7), "euc_jp": range(0xB0, 0xD0)}


def is_ideograph(character):
    return 19968 <= ord(character) < 40870


def main():
    if len(sys.argv) != 3:
        print(__doc__.strip(), file=sys.stderr)
        return 2
    texts, out = map(Path, sys.argv[1:])
    found = {character for path in texts.glob("*.txt") for character in path.read_text("utf-8")}
    for charset, firsts in COMMON.items():
        for first in firsts:
            found.update("".join(bytes([first, second]).decode(charset, "ignore") for second in range(0x40, 0xFF)))
    listed = "".join(map("{}\n".format, sorted(map(ord, filter(is_ideograph, found)))))
    if not out.exists() or out.read_text() != listed:
        out.write_text(listed)
    return 0


if __name__ == "__main__":
    sys.exit(main())
