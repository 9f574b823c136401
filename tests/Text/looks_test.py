#!/usr/bin/env python3
"""Skills look like what their tips say."""
import re
import sys
import unittest
from pathlib import Path

ROOT = Path(__file__).resolve().parents[2]
sys.path.insert(0, str(ROOT / "tools/tables"))
from looks import read_looks, read_texts  # noqa: E402
from tables import Table  # noqa: E402


class LooksTest(unittest.TestCase):
    def test_skills_look_like_what_they_do(self):
        data = ROOT / "data"
        looks, texts = read_looks(data), read_texts(data / "texts/en.txt")
        files = {row: int(cells["file"]) for row, (cells, _) in Table(data / "tables/Effect.txt").given.items()}
        spells = (data / "models/Spells.txt").read_text("utf-8")
        elements = re.findall(r"^inks +(\S+)", spells, re.MULTILINE)
        effects = {int(file) + place: f"{family} {element}" for place, element in enumerate(elements)
                   for family, file in re.findall(r"^family +(\S+) +(\d+)", spells, re.MULTILINE)}
        skills = {texts[int(cells["name"])]: skill for skill, (cells, _) in Table(data / "tables/Skill.txt").given.items()
                  if "name" in cells}
        for skill, *shown in [
                ("Restive Burst", "cast storm", "burst storm", "", "flight storm"),        # by its tip
                ("Brittle Burst", "cast frost", "burst frost", "", "flight frost"),
                ("Polished Halt", "cast dream", "break dream", "", ""),                   # by its profession
                ("Owl-Eyed Circle", "cast spirit", "guard spirit", "circle spirit", ""),      # by its attribute
                ("Short-Fuse Snare", "", "burst fire", "trap fire", ""),                  # by hand
                ("Winter Weight", "cast frost", "hex frost", "", "")]:
            if skill not in skills:
                self.fail(f"there is no skill {skill}")
            look = looks[skills[skill]]
            self.assertEqual([effects.get(files.get(effect), "") for effect in
                              (look.user, look.mark, look.ground, look.flight)], shown, skill)


if __name__ == "__main__":
    unittest.main()
