#!/usr/bin/env python3
"""Describes the icons of all skills for the program pictures.

    skills.py DATA OUT

Each named row of tables/Skill.txt gets the icon 440000 + its number: the profession tells the colour, the last word of the
English name the sign (skill-signs.txt), the other words what lies behind it. Skills of a profession that share a sign differ in
how it is placed, and then in its colour: players have them side by side.
"""
import re
import sys
import zlib
from collections import Counter
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parents[1] / "tables"))
from tables import Table  # noqa: E402

FIRST_ICON = 440000
ELITE = 0x4
PROFESSIONS = ["slate.light", "Knight", "Druid", "Alchemist", "Bard", "Oracle", "Magus", "Duelist", "Warden", "Captain",
               "Pilgrim"]
GROUNDS = ["Rays", "Ripples", "Bands", "Peaks", "Motes", "Rays turn 40", "Ripples turn 180", "Bands turn 90"]
PLACES = [     # of the sign, from plain to rich
    "{0} in 11,11,53,53",
    "{0} in 10,10,54,54 turn 32",
    "{0} in 10,10,54,54 turn -32 flip",
    "{0} in 25,7,57,39 ink*0.6 + {0} in 8,18,46,56",
    "{0} in 7,7,39,39 flip ink*0.6 + {0} in 18,18,56,56 flip",
    "{0} in 11,11,53,53 turn 42 ink*0.72 + {0} in 11,11,53,53 turn -42 flip",
    "{0} in 7,24,33,50 ink*0.66 + {0} in 31,24,57,50 flip ink*0.66 + {0} in 15,10,49,44",
]
TOOLS = {"Sword", "Axe", "Hammer", "Spear", "Bow", "Slash", "Lightning", "Wing", "Star", "Burst", "Chain", "Claws", "Leaf", "Bond"}
INKS = ["parchment", "sun", "haze*1.15", "sand*1.15"]


def describe(number, skill, name, sign, before):
    """Before it, so many of its profession have the same sign."""
    color = PROFESSIONS[skill.profession]
    places = [place for place in PLACES if sign in TOOLS or "turn" not in place]     # others are known upright only
    ground, place = GROUNDS[zlib.crc32(name.encode()) % len(GROUNDS)], places[before % len(places)]
    layers = [f"box 0 {color}*1.15>{color}*0.55", f"{ground} {color}*1.5/0.3", "glow 32,30,32 parchment/0.22",
              f"Placed{number} {INKS[before // len(places) % len(INKS)]}", "hollow 3 r5 s12 shadow/0.8"]
    if skill.flags & ELITE:
        layers.append("halo 6 r5 s6 brass.light/0.9")
    return (f"- Placed{number} 64x64  {place.format(sign)} + rim 1.3 shadow/0.85 + shadow 6\n"
            f"{FIRST_ICON + number} Skill{number} 64x64 blocks  {' + '.join(layers)}\n")


def main():
    if len(sys.argv) != 3:
        print(__doc__.strip(), file=sys.stderr)
        return 2
    data, out = map(Path, sys.argv[1:])
    lines = re.findall(r"^(\w+) +(\w.*)$", (data / "skill-signs.txt").read_text("utf-8"), re.MULTILINE)
    signs = {word: sign for sign, words in lines for word in words.split()}
    texts = dict(re.findall(r"^(\d+)\t(?:[A-Z][A-Z0-9_]*\t)?(.*)$", (data / "texts/en.txt").read_text("utf-8"), re.MULTILINE))
    texts = {int(number): text for number, text in texts.items()}
    skills = Table(data / "tables/Skill.txt").read_rows()
    made, shared = "", Counter()
    for number, skill in skills.items():
        if skill.name is not None:
            name = texts[skill.name]
            sign = signs.get(name.split()[-1], "Star")
            made += describe(number, skill, name, sign, shared[skill.profession, sign])
            shared[skill.profession, sign] += 1
    # What stays the same isn't drawn again.
    if not out.exists() or out.read_text("utf-8") != made:
        out.write_text(made, "utf-8")


if __name__ == "__main__":
    sys.exit(main())
