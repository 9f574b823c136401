"""What somebody types wrongly, or a disk has damaged, is told in a sentence when the realm starts."""
import os
import tempfile
import unittest
from pathlib import Path

from stage import PROJECT     # it finds the realm, too
import keys
from world import World

DESCRIBED = (PROJECT / "realm/world.toml").read_text()
MISTAKES = (
    ('password = "throw-away"', 'password = "throw-away', r"world\.toml is mistyped: .*line"),
    ("[[guild]]", "[[gild]]", '"gild" means nothing there. There are: .*guild'),
    (DESCRIBED, "[guild]\nname = 'Ropes'", r"written \[\[guild\]\]"),
    ("[[account]]", "[[account]]\npasword = 1", 'account .*"pasword" means nothing there'),
    ('name = "tester@example.test"', "", "one account has no name"),
    ('members = ["Odo"]', 'members = "Odo"', "guild The Long Table: .*a list in brackets, and is 'Odo'"),
    ("gold = 500", 'gold = "500"', "character Test Hero: .*a whole number, and is '500'"),
    ('"blade", "shield"', '"bladde", "shield"', "character Test Hero: there is no 'bladde'"),
    ('tag = "Dawn"', 'tag = "Dawning"', "guild The First Light: a text of 7 where there is room for 5"),
    ("emblem = [120,", "emblem = [", "guild The Long Table: 18 values"),
    ('"Odo"', '"Odo with all his brothers"', "guild The Long Table: a text of 25"),
    ('name = "Old Friend"', 'name = "Oldest Friend Of All"', "character Oldest Friend Of All: a text of 20"),
    ("skills = [1, 3, 4, 452, 6]", "skills = [99999]", "character Old Friend: there is no 99999"),
    ("renames = 1 ", "renames = 65536 ", "account guest@example.test: .*format"),
    ("banned = 90 ", "banned = -1 ", 'account .*"banned" can\'t be -1'),
    ("profession = 3\n    level = 7", "level = 7\n    prof = 3", "character Old Friend: .*prof"),
    ('drops = "pelt"\n\n    [[map.creature]]\n    name = "Bear"\n    model = 420110', '[[map.creature]]\n    name = "Bear"', "on map 1: there is no 'model'"),
    ("at = [90.0, 120.0]\n", "", "on map 1: there is no 'at'"),
    ('temper = "bad"', 'tmper = "bad"', 'map 1: "tmper" means nothing at a creature. There are: .*temper'),
    ("id = 12\n", "", "the map: .*id"),
)


class Mistyped(unittest.TestCase):
    def setUp(self):
        self.folder = Path(self.enterContext(tempfile.TemporaryDirectory()))

    def test_the_world_s_file(self):
        (self.folder / "news.txt").touch()
        for former, new, told in MISTAKES:
            with self.subTest(new):
                self.assertIn(former, DESCRIBED)
                (self.folder / "world.toml").write_text(DESCRIBED.replace(former, new, 1))
                with self.assertRaisesRegex(SystemExit, told):
                    World(self.folder / "world.toml")

    def test_members_of_guilds_whom_nobody_knows_are_named(self):
        """They are no mistake where somebody will take the name."""
        (self.folder / "news.txt").touch()
        for member, strangers in ("Odo", []), ("odo", ["odo"]):
            (self.folder / "world.toml").write_text(DESCRIBED.replace('["Odo"]', f'["{member}"]'))
            self.assertEqual([name for _, name in World(self.folder / "world.toml").find_strangers()], strangers)

    def test_damaged_keys_stay_for_whoever_can_mend_them(self):
        """New ones would lock out all clients that were given away."""
        path = self.folder / "keys.json"
        for damaged in "", '{"generator": 2, "prime": 17', "{}", "[1]", "null":
            with self.subTest(damaged):
                path.write_text(damaged)
                with self.assertRaisesRegex(SystemExit, r"keys\.json is damaged\. Put back a copy"):
                    keys.load(path)
                self.assertEqual(path.read_text(), damaged)

    def test_keys_are_made_where_a_realm_was_killed_that_made_some(self):
        path = self.folder / "keys.json"
        path.with_suffix(f".{os.getpid()}").touch()
        self.assertEqual(keys.load(path, lambda: [3, 5]), [3, 5])


if __name__ == "__main__":
    unittest.main()
