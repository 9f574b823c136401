"""What the realm keeps until it runs again."""
import asyncio
import contextlib
import copy
import io
import json
import os
import pickle
import re
import resource
import shutil
import signal
import subprocess
import tempfile
import time
import unittest.mock
from pathlib import Path
from types import SimpleNamespace

from stage import PROJECT     # it finds the realm, too
from players import Client, NewCharacter, PlayersTest, load_run
import ledger
from authentication import AuthenticationConnection
from game_equipment import ITEMS, UNLOCKS, MatchKind
from game_looks import FIRST_MERCENARY
from inventory import KINDS, Inventory, Item, armour
from keep import Keeper
from ledger import ACCOUNT
from words import FriendKind, FriendStatus, GuildRank, ItCliContainerKind, TransferKind
from world import FULL_CHANGES, STYLE_CHANGES, Account, Character, Guild, Ticket, World

FRESH = {"Character": {"is_greeted", "is_advised", "missions"}, "Account": {"has_come"}, "Guild": {"number", "new_cape_at"}, "Inventory": {"player"}, "Item": {"id"}}


def find_kept(thing):
    return vars(thing).keys() - FRESH.get(type(thing).__name__, set())


def parts(value, met):
    """What it consists of, down to numbers and texts. Things that were met before have a number, as they may be in a circle."""
    if isinstance(value, dict):
        return {key: parts(part, met) for key, part in value.items()}
    if isinstance(value, (list, tuple)):
        return [parts(part, met) for part in value]
    if not hasattr(value, "__dict__"):
        return value
    if id(value) in met:
        return met[id(value)]
    met[id(value)] = len(met)
    return type(value).__name__, parts({name: getattr(value, name) for name in sorted(find_kept(value))}, met)


def pick(value, wanted):
    """Of what is found, as much as was expected."""
    if isinstance(wanted, dict):
        return {name: pick(value.get(name), part) for name, part in wanted.items()}
    if isinstance(wanted, list) and len(value) == len(wanted):
        return [pick(*both) for both in zip(value, wanted)]
    return value


class Kept(unittest.TestCase):
    """The next day there is another realm."""

    def setUp(self):
        self.folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.path = self.folder / "players"

    def begin(self, described=PROJECT / "realm/world.toml"):
        world = World(described)
        keeper = Keeper(world, self.path)
        self.addCleanup(lambda: keeper.lock and keeper.lock.close())
        return world, keeper

    def end(self, keeper):
        keeper.save()
        keeper.lock.close()

    def test_players_find_what_they_had(self):
        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        hero = account.find("Test Hero")
        pelt = Item(KINDS["pelt"], 3)
        hero.inventory.receive(pelt)
        hero.inventory.add_gold(100)
        hero.map, hero.quests, hero.inventory.player = 2, {1: True}, unittest.mock.MagicMock()
        account.characters += [Character("Newcomer", profession=3, items=[(4031, 3)], owns=["quarterstaff"])]
        world.guilds.append(Guild("New Friends", "New", ["Newcomer"]))
        self.end(keeper)

        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        hero, newcomer = account.find("Test Hero"), account.find("Newcomer")
        self.assertEqual((hero.map, hero.quests, hero.inventory.gold, hero.inventory.player), (2, {1: True}, 600, None))
        found = next(item for item in hero.inventory.items if item.kind is KINDS["pelt"])
        self.assertEqual(found.quantity, 3)
        self.assertGreater(found.id, pelt.id)       # clients mix up nothing
        worn = [item.kind.name for item in newcomer.inventory.equipment.items]
        self.assertEqual((worn, newcomer.inventory.equipment.kind), (["quarterstaff", "coat"], ItCliContainerKind.EQUIPMENT))
        self.assertEqual(next(guild for guild in world.guilds if "Newcomer" in guild.members).name, "New Friends")
        self.assertEqual(len({guild.number for guild in world.guilds}), len(world.guilds))

    def test_clients_come_back_to_where_they_were(self):
        """With what the realm before has given them, once they have logged in to this one."""
        for kept, wakes in (19, 19), (12, 1):       # nobody wakes in a match
            world, keeper = self.begin()
            account = world.find_account("tester@example.test")
            account.find("Test Hero").map = kept
            world.admit(Ticket(account, account.find("Test Hero"), world.maps[kept]))
            [shown] = world.tickets
            self.end(keeper)
            world, keeper = self.begin()
            account = world.find_account("tester@example.test")
            self.assertIsNone(world.take_ticket(shown))
            ticket = world.take_former(shown, account, account.find("Test Hero").block)
            self.assertEqual((ticket.character.name, ticket.map.id, ticket.character.map), ("Test Hero", wakes, wakes))
            keeper.lock.close()

    def test_each_thing_comes_back_as_it_was(self):
        made = [kind.improve(list(UNLOCKS)[row % len(UNLOCKS):][:row % 4]) for row, kind in ITEMS.items()]
        kinds = [*KINDS.values(), Item.gold(70).kind, *map(armour, range(1, 11)), *made]
        items = [Item(kind, 1 + number % 3, number % 10) for number, kind in enumerate(kinds)]
        items[0].upgrades, items[1].pages = [KINDS["sharp edge"], KINDS["iron pommel"]], 0b101
        world, keeper = self.begin()
        account = Account("keeps@example.test", "secret")
        account.characters = [Character("Owner")]
        inventory = account.characters[0].inventory
        place = inventory.add(ItCliContainerKind.STORAGE, 99, len(items))
        for slot, item in enumerate(items):
            inventory.put(item, place, slot)
        world.accounts.append(account)
        self.end(keeper)
        self.assertLess(len(ledger.encode(ledger.ACCOUNT.write(account))) / len(items), 150, "accounts are full of what costs nothing")

        inventory = self.begin()[0].find_account(account.name).find("Owner").inventory
        for item, found in zip(items, inventory.containers[place.id].items, strict=True):
            with self.subTest(item.kind.name):
                self.assertEqual((found.kind, type(found.kind)), (item.kind, type(item.kind)))
                self.assertEqual(found.description[2:], item.description[2:])       # all but the id
                self.assertEqual((found.quantity, found.color, found.slot), (item.quantity, item.color, item.slot))

    def test_what_is_made_for_matches_outlives_its_row(self):
        """And that of what improves it, also when other realms keep it after that."""
        kinds = [ITEMS[row].improve(list(UNLOCKS)) for row in list(ITEMS)[::40]]
        world, keeper = self.begin()
        for kind in kinds:
            world.accounts[0].chosen.inventory.receive(Item(kind))
        self.end(keeper)
        self.assertTrue(any(kind.improved for kind in kinds))
        for dropped in ITEMS, UNLOCKS, {}, {}:
            with unittest.mock.patch.dict(dropped, clear=True):
                world, keeper = self.begin()
                self.assertEqual([item.kind for item in world.accounts[0].chosen.inventory.items if isinstance(item.kind, MatchKind)], kinds)
                self.end(keeper)

    def test_all_that_players_have_done_comes_back(self):
        """Whatever a character, an account or a guild keeps is changed here, and compared one by one."""
        hero, friend, account = Character("Hero"), Character("Friend"), Account("tests@example.test", "secret")
        guild, ally = Guild("Ropes", "Rope"), Guild("Knots", "Knot", ["Friend"])
        inventory, gear, left, worn = Inventory(), Inventory(), Inventory(), Item(KINDS["blade"])
        gear.wear_or_carry(Item(KINDS["quarterstaff"]))
        changed = [
            (hero, dict(
                name="Heroine", map=2, profession=3, secondary_profession=4, level=7, chapter=2, appearance=99, items=((4031, 3),),
                owns=("blade",), gold=5, skills=(1, 2), status=107, block=bytes(range(16)), summary=b"summary",
                bar=[(2, 0), (1, 1)], ranks={3: 4}, experience=5000, skill_points=6, earned_points=9, quests={1: True, 2: False},
                books={3}, followed=2, title=3, seen={1: 0b110000}, company=[28, 2], pet="wolf", left_at=7, town=3, on_mission=True, deeds={4: 9}, wins=2, streak=1, unused={2: 0b101}, visibility=0x0F, captured=(7, 8), preferences=b"preferences",
                henchmen=(("Wen", 420050, 6, 10),), hero_gear={4: gear}, hero_bars={4: [1, 2, 0, 0, 0, 0, 0, 0]}, hero_professions={4: 5},
                modes={(4, False): 2}, inventory=inventory, described="Test Hero")),
            (account, dict(
                name="renamed@example.test", region=2, agreed=17, confirmed=False, card=True, banned=5, reason=3, slots=8, renames=1, renamed=1,
                offers=2, credential=b"credential", characters=[hero, friend], played="Friend", block=bytes(range(1, 17)),
                settings=b"settings", personal_data=("Name",) * 7, friends={"Friend": 1, "Foe": 2}, ignored_by=["10"], mercenaries={28: "Friend"},
                style_changes={STYLE_CHANGES: 4, FULL_CHANGES: 1}, skills={7}, improvements={60},
                described={"name": "renamed@example.test"}, left=left)),
            (guild, dict(
                guid=bytes(range(2, 18)), name="Cords", tag="Cord", emblem=(7, 6, 5, 4, 3, 2, 1),
                members={"Heroine": 5, "Foe": 2}, message="Welcome", author="Heroine", invited={"Friend": "Heroine"},
                news=[(45336, "Founder")], holds=(1,), hall=5, allies=[guild, ally], asked=[ally], victories={1000: 3})),
        ]
        inventory.wear_or_carry(worn)
        inventory.wear_or_carry(Item(KINDS["pouch"]))
        inventory.wear_bag(next(item for item in inventory.items if item.kind.slots), None)
        inventory.put(Item(KINDS["pelt"], 3), next(each for each in inventory.containers.values() if each.kind == ItCliContainerKind.STORAGE), 4)
        left.stored = 40
        inventory.gold, inventory.stored, inventory.sets[2], inventory.active = 70, 30, [worn, None], 1
        world, keeper = self.begin()
        for owner, values in changed:
            self.assertEqual(values.keys(), find_kept(owner) - ({"described"} if owner is guild else set()), "what it keeps has a value here")
            for name, value in values.items():
                self.assertNotEqual(getattr(owner, name), value, name)
                setattr(owner, name, value)
        world.accounts.append(account)
        world.guilds += [guild, ally]
        self.end(keeper)

        world = self.begin()[0]
        found = world.find_account(account.name)
        for before, now in (account, found), (hero, found.characters[0]), (inventory, found.characters[0].inventory), (
                guild, world.guilds[-2]):
            for name in find_kept(before):
                with self.subTest(f"{type(before).__name__}: {name}"):
                    self.assertEqual(parts(getattr(now, name), {}), parts(getattr(before, name), {}))

    def test_storages_that_were_filled_apart_become_one(self):
        mine, other = Inventory(), Inventory()
        for inventory, count in (mine, 200), (other, 100):
            materials, pane = inventory.storage[:2]
            iron = Item(KINDS["iron"], count)
            inventory.put(iron, materials, iron.kind.material)
            inventory.put(Item(KINDS["blade"]), pane, 3)
        mine.take_storage(other)
        self.assertEqual(sorted((item.kind.name, item.quantity) for item in mine.items), [("blade", 1), ("blade", 1), ("iron", 250)])
        self.assertEqual([item.quantity for item in other.items], [50], "what has no room stays")

    def test_the_file_of_the_world_counts_where_it_was_changed(self):
        """But for characters that somebody has played, and for guilds that players have founded."""
        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        account.find("Test Hero").inventory.stored = 40
        second = account.find("Second Hero")
        second.level, second.seen = 21, {1: 0b110000}
        account.characters += [Character("Newcomer")]
        account.friends, account.skills, account.settings = {"Old Friend": FriendKind.FRIEND}, {7}, b"settings"
        world.guilds.append(Guild("New Friends", "New", ["Test Hero"]))
        world.guilds[0].allies.append(world.guilds[-1])
        world.guilds[-1].allies = world.guilds[0].allies
        self.end(keeper)
        changed, described = self.folder / "world.toml", (PROJECT / "realm/world.toml").read_text()
        for former, new in ("gold = 500", "gold = 70"), ("level = 20", "level = 2"), ("region = 2 ", "region = 3 "), ("The First Light", "Dawn"):
            self.assertIn(former, described)
            described = described.replace(former, new)
        changed.write_text(described)
        (self.folder / "news.txt").touch()

        world = self.begin(changed)[0]
        account = world.find_account("tester@example.test")
        self.assertEqual((account.region, account.find("Test Hero").inventory.gold, account.find("Second Hero").level), (3, 70, 21))
        self.assertEqual((account.friends, account.skills, account.settings), ({"Old Friend": FriendKind.FRIEND}, {7}, b"settings"))
        self.assertEqual(sorted(character.name for character in account.characters), ["Newcomer", "Second Hero", "Test Hero"])
        self.assertEqual(account.left.stored, 40, "the storage was with who played last")
        self.assertEqual((world.guilds[0].name, world.guilds[0].members), ("Dawn", {"Mira": GuildRank.OFFICER}))
        self.assertEqual((world.find_guild("Test Hero").name, world.find_guild("Test Hero").allies), ("New Friends", world.guilds[-1:]))

    def test_mercenaries_keep_what_they_have(self):
        """Also who was never played himself."""
        world, keeper = self.begin()
        account = world.find_account("tester@example.test")
        second, account.mercenaries = account.find("Second Hero"), {28: "Second Hero"}
        second.inventory.wear_or_carry(Item(KINDS["blade"]))
        self.end(keeper)
        changed, described = self.folder / "world.toml", (PROJECT / "realm/world.toml").read_text()
        changed.write_text(described.replace("level = 20", "level = 2"))
        (self.folder / "news.txt").touch()
        account = self.begin(changed)[0].find_account("tester@example.test")
        self.assertEqual(account.mercenaries, {28: "Second Hero"})
        self.assertIn("blade", [item.kind.name for item in account.find("Second Hero").inventory.items])

    def test_guilds_keep_what_players_have_made_of_them(self):
        """Also when the file says something else of them now, unless that is what they have changed."""
        described = (PROJECT / "realm/world.toml").read_text()
        changed = self.folder / "world.toml"
        (self.folder / "news.txt").touch()
        for own, expected in (None, "Come along"), ("We meet at eight", "We meet at eight"):
            with self.subTest(own=own):
                self.path.unlink(missing_ok=True)
                world, keeper = self.begin()
                guild = world.guilds[0]
                changed.write_text(described.replace(guild.message, "Come along").replace(guild.name, guild.name.upper()))
                guild.members["Newcomer"], guild.message = GuildRank.LOWEST, own or guild.message
                self.end(keeper)
                world, keeper = self.begin(changed)
                guild = world.find_guild("Newcomer")
                self.assertEqual((guild.message, [*guild.members], len(world.guilds)), (expected, ["Test Hero", "Mira", "Newcomer"], 2))
                self.end(keeper)

    def test_guilds_are_kept_of_which_an_older_file_said_more(self):
        world, keeper = self.begin()
        world.described_guilds = [{**values, "news": ["Mira has joined"]} for values in world.described_guilds]
        world.guilds[0].members["Newcomer"] = GuildRank.LOWEST
        self.end(keeper)
        self.assertTrue(self.begin()[0].find_guild("Newcomer"))

    def describe(self, described):
        """Another file of the world."""
        (self.folder / "news.txt").touch()
        (self.folder / "world.toml").write_text(described)
        return self.folder / "world.toml"

    def test_nobody_is_described_twice(self):
        """Players would find the one after this start, and the other after the next."""
        described = (PROJECT / "realm/world.toml").read_text()
        for twice in ('[[account]]\nname = "Tester@example.test"', '[[account]]\nname = "a@b"\ncharacter = [{name = "old friend"}]',
                      '[[guild]]\nname = "The Long Table"\ntag = "Oak"'):
            with self.subTest(twice), self.assertRaisesRegex(SystemExit, "There are 2 of the"):
                World(self.describe(f"{described}\n{twice}\n"))

    def test_who_is_left_out_of_the_file_loses_nothing(self):
        """Nor stays locked out."""
        described = (PROJECT / "realm/world.toml").read_text()
        ada = Account("ada@example.test", "own")
        ada.characters = [Character("Ada")]
        world, keeper = self.begin()
        world.accounts.append(ada)
        world.find_guild("Odo").members["Ada"] = GuildRank.LOWEST
        world.guilds.append(Guild("Ropes", "Rope", ["Old Friend"]))
        self.end(keeper)
        banned = '\n[[account]]\nname = "Ada@example.test"\nbanned = 90\nreason = 7\n'
        for text, minutes in ((described + banned, 90), (described.replace("The Long Table", "The Table"), 0), (described + banned, 90),
                              (described.replace('["Odo"]', '["Odo", "Old Friend"]'), 0)):
            world, keeper = self.begin(self.describe(text))
            found = world.find_account("ada@example.test")
            self.assertEqual((found.banned, found.credential, found.block), (minutes, ada.credential, ada.block))
            self.assertEqual((world.find_guild("Ada").name, world.find_guild("Old Friend").name), ("The Long Table", "Ropes"))
            self.end(keeper)

    def test_what_the_file_says_of_one_changes_no_other(self):
        """Nor brings back whom the player has renamed."""
        described = (PROJECT / "realm/world.toml").read_text() + '\n[[guild]]\nname = "The Fourth Light"\ntag = "Four"\nmembers = []\n'
        changed = self.folder / "world.toml"
        changed.write_text(described)
        (self.folder / "news.txt").touch()
        world, keeper = self.begin(changed)
        account, guild = world.find_account("tester@example.test"), world.find_guild("Mira")
        guild.members["Second Hero"] = GuildRank.OFFICER
        world.rename(account, account.find("Test Hero"), "Renamed")
        self.end(keeper)
        changed.write_text(described.replace('"Four"', '"Five"').replace("gold = 500", "gold = 70"))
        world = self.begin(changed)[0]
        self.assertEqual(world.find_guild("Mira").members, guild.members)
        self.assertEqual([found.tag for found in world.guilds if found.name == "The Fourth Light"], ["Five"])
        self.assertEqual(sorted(character.name for character in world.find_account("tester@example.test").characters), ["Renamed", "Second Hero"])

    def test_files_of_former_realms_are_read(self):
        """Whoever changes what the file says puts one of the former kind here."""
        kept = Path(__file__).with_name("kept")
        expected = json.loads((kept / "second").read_text())
        for name in "pickled", "first", "second":
            strays = []
            with self.subTest(name):
                found = json.loads("".join(ledger.write(*ledger.read((kept / name).read_bytes(), strays))))
                self.assertEqual(strays, [])
                for things in "accounts", "guilds", "described":
                    self.assertEqual(pick(found[things], expected[things]), expected[things])

    def test_names_that_players_have_taken_are_theirs(self):
        """Whatever the world's file calls so now."""
        world, keeper = self.begin()
        tester, new = world.find_account("tester@example.test"), Account("tester@example.test", "secret")
        world.rename(tester, tester.find("Test Hero"), "Renamed")
        tester.name, tester.credential = "moved@example.test", b"own"
        new.characters = [Character("Test Hero"), Character("Third Hero")]
        world.accounts.append(new)
        world.guilds.append(Guild("Ropes", "Rope", ["Third Hero"]))
        self.end(keeper)
        changed, described = self.folder / "world.toml", (PROJECT / "realm/world.toml").read_text()
        (self.folder / "news.txt").touch()
        changed.write_text(described.replace("throw-away", "changed", 1).replace("gold = 500", "gold = 70") + """
            [[account]]
            name = "moved@example.test"
            [[account]]
            name = "late@example.test"
            character = [{name = "Third Hero"}, {name = "Fourth Hero"}]
            [[guild]]
            name = "ropes"
            tag = "File"
            """)
        with unittest.mock.patch("keep.warn") as warn:
            again = self.begin(changed)[0]
        late = again.find_account("late@example.test")
        self.assertEqual([character.name for character in late.characters], ["Fourth Hero"])
        again.accounts.remove(late)
        self.assertEqual(*([(account.name, account.credential, account.block, [each.block for each in account.characters])
                            for account in each.accounts if account.name in (tester.name, new.name)] for each in (again, world)))
        self.assertEqual((len(again.accounts), [(guild.tag, guild.guid) for guild in again.guilds if guild.name.lower() == "ropes"]),
                         (len(world.accounts), [("Rope", world.guilds[-1].guid)]))
        self.assertEqual(warn.call_count, 4)

    def test_who_was_never_played_follows_the_file(self):
        """To another account, or into the same one with another name, and back again."""
        described = (PROJECT / "realm/world.toml").read_text()
        own = {"tester@example.test": ["Second Hero", "Test Hero"], "friend@example.test": ["Old Friend"]}

        def exchange(one, other):
            return described.replace(one, "?").replace(other, one).replace("?", other)

        for text, expected in (
                (exchange("tester@example.test", "friend@example.test"), dict(zip(own, reversed(own.values())))),
                (exchange("Test Hero", "Old Friend"), {"tester@example.test": ["Old Friend", "Second Hero"], "friend@example.test": ["Test Hero"]}),
                (described.replace("tester@", "moved@"), {"moved@example.test": own["tester@example.test"], "tester@example.test": []})):
            self.path.unlink(missing_ok=True)
            for each, names in (described, own), (text, expected), (described, own):
                with self.subTest(expected), unittest.mock.patch("keep.warn") as warn:
                    world, keeper = self.begin(self.describe(each))
                    self.assertEqual({name: sorted(one.name for one in world.find_account(name).characters) for name in names}, names)
                    warn.assert_not_called()
                self.end(keeper)

    def test_what_cannot_be_read_is_put_aside(self):
        """And nothing that it asks for is done."""
        class Trap:
            def __reduce__(self):
                return Path.touch, (trap,)

        trap, account = self.folder / "trap", ACCOUNT.write(Account("stray@example.test"))
        bare = account | {"left": account["left"] | {"containers": []}}
        strays = b"\x80damaged", pickle.dumps(([Trap()], [], [])), *(json.dumps(text).encode() for text in (
            {"form": 1, "kinds": [], "accounts": [bare], "guilds": [], "described": []},
            {"form": 1000, "kinds": [], "accounts": [account], "guilds": [], "described": []}))
        for number, stray in enumerate(strays, 1):
            with self.subTest(stray[:30]):
                self.path.write_bytes(stray)
                world, keeper = self.begin()
                self.assertTrue(world.find_account("tester@example.test").find("Test Hero"))
                self.assertFalse(world.find_account("stray@example.test"))
                self.assertEqual(self.path.with_name(f"players.unreadable-{number}").read_bytes(), stray)
                self.end(keeper)
        self.assertFalse(trap.exists())

    def test_who_forgets_a_comma_reads_where(self):
        """And nobody begins anew because of it."""
        self.end(self.begin()[1])
        sound = self.path.read_bytes()
        line = next(number for number, line in enumerate(sound.splitlines(), 1) if b'"tester@example.test"' in line)
        for former, new in (b"},\n", b"}\n"), (b"},\n", b"},,\n"), (b"tester@", b"t\xe9ster@"):
            with self.subTest(new):
                head, account = sound[:sound.index(b'"tester@')], sound[sound.index(b'"tester@'):]
                self.path.write_bytes(head + account.replace(former, new, 1))
                before = self.path.read_bytes()
                with self.assertRaisesRegex(SystemExit, f"mistyped in line {line}, behind"):
                    self.begin()
                self.assertEqual(self.path.read_bytes(), before)
        self.path.write_bytes(b"\xff\xfe\xe9")
        with self.assertRaisesRegex(SystemExit, "mistyped in line 1, behind"):
            self.begin()

    def test_who_mistypes_what_everybody_needs_reads_where(self):
        """And nobody begins anew because of it."""
        world, keeper = self.begin()
        world.accounts[0].chosen.inventory.receive(Item(ITEMS[min(ITEMS)]))
        self.end(keeper)
        text = json.loads(self.path.read_text())
        for name, value, told in (
                ("form", "1", '"form": "1" can\'t stand'), ("form", None, '"form": null can\'t stand'), ("accounts", None, '"accounts": '),
                ("kinds", [{"name": "sword", "file": "much", "type": 0, "value": 0}], '"kinds": "much" can\'t stand'),
                ("match_kinds", [text["match_kinds"][0] | {"value": "much"}], '"match_kinds": "much" can\'t stand'),
                ("described", [{"tag": "nameless"}], '"described": .*name'), ("described", [], '"described": there is no ')):
            self.path.write_text(json.dumps(text | {name: value}))
            before = self.path.read_bytes()
            with self.subTest(told), self.assertRaisesRegex(SystemExit, f"mistyped at {told}"):
                self.begin()
            self.assertEqual(self.path.read_bytes(), before)

    def test_who_mistypes_one_account_harms_no_other(self):
        """And reads where that was."""
        world, keeper = self.begin()
        world.accounts += [Account("ada@example.test"), Account("bea@example.test")]
        for account in world.accounts[-2:]:
            account.characters = [Character(account.name[:3].title())]
        self.end(keeper)
        text = json.loads(self.path.read_text())
        text["kinds"][0]["value"] = "much"          # items.toml says it, too
        for place, value, told in (
                (["slots"], "four", 'ada@example.test, "slots": "four" can\'t stand where others have something like 4'),
                (["slots"], 70000, "ada@example.test: "), (["name"], 5, '5, "name": '), (["described"], None, '"described": null'),
                (["skills"], ["Lance"], '"skills": .*Lance'), (["characters", 0, "level"], None, '"characters", Ada, "level": null'),
                (["characters", 0, "name"], "Ada of the long name", "ada@example.test: a text of 20"),
                (["friends"], {"Bea": "friend"}, '"friends": "friend" can\'t'), (["mercenaries"], {"28": 4}, '"mercenaries": 4 can\'t'),
                (["characters", 0, "bar"], [[1, 0], [2]], 'Ada, "bar": \\[2\\] can\'t'),
                (["characters", 0, "hero_bars"], {"4": [1, "x"]}, 'Ada, "hero_bars": "x" can\'t'),
                (["characters", 0, "inventory", "containers", 0, "position"], "left", 'Ada, "inventory": "left" can\'t'),
                (["characters", 0, "inventory", "containers", 0, "items"], {"0": {"kind": {"name": "Sword", "file": "x", "type": 1}}},
                 'Ada, "inventory".*"x" can\'t'),
                (["characters", 0, "inventory", "gold"], "100", '"characters", Ada, "inventory": "100"'),
                (["characters", 0, "inventory", "containers", 0, "items"], {"0": {"kind": "blde"}}, "there is no 'blde'")):
            changed = copy.deepcopy(text)
            part = next(account for account in changed["accounts"] if account["name"] == "ada@example.test")
            for step in place[:-1]:
                part = part[step]
            part[place[-1]] = value
            self.path.write_text(json.dumps(changed))
            with self.subTest(told), unittest.mock.patch("keep.warn") as warn:
                world, keeper = self.begin()
                warn.assert_called_once()
                self.assertRegex(*warn.call_args.args, told)
                aside = max(self.folder.glob("*unreadable*"), key=lambda file: file.stat().st_mtime_ns)
                self.assertEqual((json.loads(aside.read_text()), aside.stat().st_mode & 0o777), (changed, 0o600))
                self.assertEqual((world.find_account("ada@example.test"), world.find_character("Bea").name), (None, "Bea"))
                self.end(keeper)
                warn.assert_called_once()

    def test_who_mistypes_an_account_plays_on_a_full_disk(self):
        self.end(self.begin()[1])
        mistyped = self.path.read_bytes().replace(b'"slots": 4', b'"slots": "four"', 1)
        self.path.write_bytes(mistyped)
        most = resource.getrlimit(resource.RLIMIT_FSIZE)
        resource.setrlimit(resource.RLIMIT_FSIZE, (len(mistyped) // 2, most[1]))
        try:
            keeper = self.begin()[1]
        finally:
            resource.setrlimit(resource.RLIMIT_FSIZE, most)
        self.end(keeper)
        self.assertNotEqual(self.path.read_bytes(), mistyped)
        self.assertEqual(self.path.with_name("players.unreadable-1").read_bytes(), mistyped)

    def test_what_cannot_be_opened_stays(self):
        """Its owner gives the rights back, say. Nobody waits for a pipe."""
        for name, make in ("players", Path.mkdir), ("players", os.mkfifo), ("players.lock", os.mkfifo):
            with self.subTest(name, make=make), tempfile.TemporaryDirectory() as folder:
                self.path = Path(folder, "players")
                stray = self.path.with_name(name)
                make(stray)
                with self.assertRaises(OSError):
                    self.begin()
                self.assertTrue(stray.exists())

    def test_what_lies_on_another_disk_stays_there(self):
        """Also while that is missing."""
        disk, away = self.folder / "disk", self.folder / "away"
        disk.mkdir()
        self.end(self.begin()[1])
        self.path.rename(disk / "players")
        self.path.symlink_to(disk / "players")
        disk.rename(away)
        with self.assertRaises(FileNotFoundError):
            self.begin()
        away.rename(disk)
        world, keeper = self.begin()
        world.accounts.append(Account("ada@example.test"))
        self.end(keeper)
        self.assertIn("ada@example.test", (disk / "players").read_text())

    def test_what_is_moved_while_everybody_plays_is_kept_where_it_is(self):
        """With its folder or without."""
        self.path = self.folder / "realm/players"
        world, keeper = self.begin()
        keeper.save()
        (self.folder / "realm").rename(self.folder / "other")
        for name, folder in ("Ada", self.folder / "other"), ("Bea", self.folder):
            for file in (self.folder / "other").iterdir():
                file.rename(folder / file.name)
            world.accounts[0].characters[0].name = name
            with unittest.mock.patch("keep.warn") as warn:
                keeper.save()
                keeper.save()
            self.assertEqual([name in (folder / "players").read_text(), *self.folder.glob("realm")], [True])
            warn.assert_called_once()
            self.assertIn(str(folder / "players"), *warn.call_args.args)

    def test_what_is_deleted_with_its_folder_is_written_anew(self):
        """But not with all that was around that. Whoever shares the folder still may."""
        self.path = self.folder / "project/realm/players"
        world, keeper = self.begin()
        keeper.save()
        rights = self.path.parent.stat().st_mode
        shutil.rmtree(self.path.parent)
        keeper.save()
        self.assertTrue(keeper.is_kept)
        self.assertEqual(self.path.parent.stat().st_mode, rights)
        self.end(keeper)
        again, keeper = self.begin()
        self.assertEqual(len(again.accounts), len(world.accounts))
        shutil.rmtree(self.folder / "project")
        keeper.save()
        self.assertFalse(keeper.is_kept or (self.folder / "project").exists())

    def test_what_is_deleted_while_everybody_plays_is_written_anew(self):
        """But not over what another realm keeps there since."""
        keeper = self.begin()[1]
        keeper.save()
        for _ in range(2):
            for file in self.folder.iterdir():
                file.unlink()
            keeper.save()
            self.assertTrue(keeper.is_kept and self.path.exists())
        for file in self.folder.iterdir():
            file.unlink()
        other = self.begin()[1]
        other.world.accounts.append(Account("ada@example.test"))
        for ends in other.save, other.lock.close:
            ends()
            other.new.touch()           # that one writes again
            with unittest.mock.patch("keep.warn") as warn:
                keeper.save(is_last=True)
            self.assertIn("another realm", *warn.call_args.args)
            self.assertTrue("ada@example.test" in self.path.read_text() and other.new.exists())

    def test_nobody_else_reads_the_files(self):
        """Not even those of a realm that let them."""
        names = "players", "players.new", "players.lock", "players.unreadable-1"
        for name in names:
            (self.folder / name).write_bytes(b"\x80damaged")
            (self.folder / name).chmod(0o644)
        for _ in range(2):
            self.end(self.begin()[1])
            self.assertEqual({file.stat().st_mode & 0o777 for file in self.folder.iterdir()}, {0o600})
        self.assertTrue((self.folder / "players.unreadable-2").exists())

    def test_who_plays_until_the_realm_ends_was_there_then(self):
        world, keeper = self.begin()
        hero = world.find_account("tester@example.test").find("Test Hero")
        account = world.find_account("tester@example.test")
        account.find("Second Hero").left_at = 5
        world.clients += [SimpleNamespace(character=hero, status=FriendStatus.ONLINE),
                          SimpleNamespace(character=account.find("Second Hero"), status=FriendStatus.OFFLINE)]
        self.end(keeper)
        world = self.begin()[0]
        for passed, away in (60, 60), (-60, 0):        # the clock was set back
            with unittest.mock.patch.object(time, "time", lambda now=time.time() + passed: now):
                self.assertAlmostEqual(world.find_presence(["Test Hero"])["Test Hero"][0], away, delta=2)
        self.assertEqual(world.find_character("Second Hero").left_at, 5, "whoever hides stays hidden")

    def test_what_a_newer_realm_says_besides_is_kept_for_it(self):
        world, keeper = self.begin()
        self.end(keeper)
        text = self.path.read_text()
        for known in "renamed", "earned_points", "guid", "quantity":        # of accounts, characters, guilds and items
            text = text.replace(f'"{known}"', f'"glows": "{known}", "{known}"')
        self.path.write_text(text)
        self.end(self.begin()[1])
        self.assertEqual(*(sorted(re.findall(r'"glows": "(\w+)"', each)) for each in (self.path.read_text(), text)))

    def test_a_disk_that_takes_nothing_ends_no_game(self):
        keeper = self.begin()[1]
        keeper.save()
        before = self.path.read_bytes()
        in_the_way = self.path.with_suffix(".new")
        in_the_way.mkdir()
        keeper.save()
        self.assertEqual(self.path.read_bytes(), before)
        in_the_way.rmdir()
        self.path.unlink()
        keeper.save()
        self.assertTrue(self.path.exists())

    def test_a_full_disk_is_told_once_and_costs_nothing(self):
        """Also if what the realm writes first finds room."""
        world, keeper = self.begin()
        keeper.save()
        before, most = self.path.read_bytes(), resource.getrlimit(resource.RLIMIT_FSIZE)
        world.accounts[0].friends["Old Friend"] = FriendKind.FRIEND
        with contextlib.redirect_stdout(io.StringIO()) as told:
            resource.setrlimit(resource.RLIMIT_FSIZE, (len(before) // 2, most[1]))
            try:
                for is_last in False, False, False, True:
                    keeper.save(is_last)
                    self.assertEqual((self.path.read_bytes(), keeper.new.exists()), (before, False))
            finally:
                resource.setrlimit(resource.RLIMIT_FSIZE, most)
            self.assertEqual(told.getvalue().count("Beware"), 2, "as it begins and as the realm ends")
            for _ in range(2):
                keeper.save()
        self.assertEqual(told.getvalue().count("\n"), 3, "and when it works again")
        self.end(keeper)
        self.assertEqual(self.begin()[0].accounts[0].friends, world.accounts[0].friends)

    def end_realm(self, meanwhile=lambda: None, by=()):
        """What one answers to whoever has started it, perhaps by something else."""
        settings, network = self.folder / "Ky.ini", f"127.{os.getpid() % 200 + 20}.{os.getpid() // 200 % 250}"
        settings.write_text((PROJECT / "data/settings/Ky.ini").read_text())
        state = self.folder / "state"
        realm = subprocess.Popen([*by, PROJECT / "realm/run", settings, "--network", network, "--keys", state / "keys.json",
                                  "--content", self.folder / "none", "--keep", state / "players"], stdout=subprocess.PIPE, text=True)
        with realm:
            while "The realm is ready" not in realm.stdout.readline():
                self.assertIsNone(realm.poll())
            meanwhile()
            realm.terminate()
        return realm.returncode

    def test_whoever_started_the_realm_hears_that_nothing_is_kept(self):
        """Also where its log says nothing, as that stands on the same full disk, and when somebody has deleted all that is around."""
        self.folder /= "all"        # in /tmp, another user may take the name at once
        self.folder.mkdir()
        state = self.folder / "state"
        for hinder in (state / "players.new").mkdir, lambda: shutil.rmtree(self.folder):
            self.assertEqual(self.end_realm(hinder), load_run().LOSES)

    def test_a_realm_runs_where_the_system_tells_nothing_of_processes(self):
        hidden = "unshare", "--map-root-user", "--mount", "sh", "-c", 'mount -t tmpfs none /proc && exec "$0" "$@"'
        if subprocess.run([*hidden, "true"], capture_output=True).returncode:
            self.skipTest("nobody may hide that here")
        self.assertEqual(self.end_realm(by=hidden), 0)

    def test_everybody_plays_on_while_the_realm_writes(self):
        """What is kept is how things were as it began, or else what one gives another could be with both or with nobody."""
        world, keeper = self.begin()
        giver, taker = (account.chosen.inventory for account in world.accounts[:2])
        giver.gold, taker.gold, write = 70, 30, ledger.write

        async def play():
            writing = asyncio.create_task(keeper.save_aside())
            await asyncio.sleep(0)
            while not writing.done():
                giver.gold, taker.gold = giver.gold - 1, taker.gold + 1
                await asyncio.sleep(0.01)

        with unittest.mock.patch("ledger.write", lambda *things: time.sleep(0.5) or write(*things)):
            asyncio.run(play())
        self.assertLess(giver.gold, 60)
        keeper.lock.close()
        self.assertEqual([account.chosen.inventory.gold for account in self.begin()[0].accounts[:2]], [70, 30])

    def test_the_realm_writes_by_itself_when_its_copy_was_killed(self):
        """Also where whoever started it ignores how others end."""
        keeper, realm, write = self.begin()[1], os.getpid(), ledger.write
        self.addCleanup(signal.signal, signal.SIGCHLD, signal.signal(signal.SIGCHLD, signal.SIG_IGN))

        def write_unless_copied(*things):
            if os.getpid() != realm:
                os.kill(os.getpid(), signal.SIGKILL)
            return write(*things)

        with unittest.mock.patch("ledger.write", write_unless_copied):
            asyncio.run(keeper.save_aside())
        self.assertTrue(keeper.is_kept and self.path.exists())

    def test_the_next_realm_waits_for_the_copy_of_one_that_was_killed(self):
        """Also before the copy has closed what it doesn't need, such as the lock of the realm."""
        for gold, (module, slow) in enumerate(((ledger, "write"), (os, "closerange")), 12345):
            with self.subTest(slow):
                world, keeper = self.begin()
                keeper.save()
                world.accounts[0].chosen.inventory.gold, act, has_begun = gold, getattr(module, slow), self.folder / slow

                def act_slowly(*things):
                    has_begun.touch()
                    time.sleep(1)
                    return act(*things)

                realm = os.fork()
                if not realm:
                    with unittest.mock.patch.object(module, slow, act_slowly):
                        asyncio.run(keeper.save_aside())
                    os._exit(0)
                keeper.lock.close()
                while not has_begun.exists():       # the copy has
                    time.sleep(0.01)
                os.kill(realm, signal.SIGKILL)
                os.waitpid(realm, 0)
                world, keeper = self.begin()
                keeper.lock.close()
                self.assertEqual(world.accounts[0].chosen.inventory.gold, gold)

    def test_only_one_realm_keeps_them(self):
        keeper, other = self.begin()[1], self.begin()[1]
        other.save()
        self.assertFalse(self.path.exists())
        keeper.save()
        self.assertTrue(self.path.exists())

    def test_files_with_any_name_are_kept(self):
        """Also where they end as those that the realm writes beside them, and where two differ only in their ends."""
        for name in "players.new", "players.lock", "players.old":
            self.path = self.folder / name
            world, keeper = self.begin()
            world.accounts.append(Account("ada@example.test"))
            keeper.save()
            keeper.lock.close()
            world, keeper = self.begin()
            keeper.lock.close()
            self.assertTrue(world.find_account("ada@example.test"), name)


class Changes(PlayersTest):
    async def test_each_is_there_when_the_realm_runs_again(self):
        """As all else is."""
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.enterContext(unittest.mock.patch.object(time, "time", lambda: 1e9))
        world, self.realm.game_address, self.realm.places = self.realm.world, ("127.0.0.4", 6112), {}
        ada, password, tester = Client(self.realm, self.place, "Ada"), bytes(range(20)), world.find_account("tester@example.test")
        ada.ticket.account.name, ada.ticket.account.characters = "ada@example.test", [ada.ticket.character]
        world.accounts.append(ada.ticket.account)
        tester.find("Test Hero").status, ada.ticket.account.renames = 107, 1        # who needs another name, and who may have one
        line = unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)})
        client, other, somebody = (AuthenticationConnection(self.realm, None, line) for _ in range(3))
        for each in client, other, somebody:
            each.send, each.knows_password = unittest.mock.Mock(), lambda *values: True
            each.greet()
        client.enter(tester, tester.chosen)
        other.enter(ada.ticket.account, ada.ticket.character)
        first, second = NewCharacter(self.realm), NewCharacter(self.realm)
        for new, account in (first, tester), (second, ada.ticket.account):
            new.ticket.account = account
            await new.show_creation()
            await new.try_profession(1, 2)
        keeper, before = Keeper(world, folder / "players"), None
        self.addCleanup(keeper.lock.close)
        for change, deed in {
            "an address": client.change_account_name(1, 0, b"", password, "moved@example.test"),
            "whose former one somebody else takes": somebody.create_account(1, "tester@example.test", password, ""),
            "a password": client.change_password(1, 0, b"", password[::-1]),
            "a new character": first.create_character("Newcomer", bytes(8)),
            "a name": client.rename_character(1, "Test Hero", "Renamed"),
            "whose former one somebody else takes, too": second.create_character("Test Hero", bytes(8)),
            "a journey": client.transfer(1, TransferKind.ANYWHERE, 2, 0, 0, 0),
            "a friend": client.change_friend(1, FriendKind.FRIEND, "Test Hero"),
            "a friend's name": other.rename_character_paid(1, "Test Hero", "Ada Lee"),
            "a mercenary": ada.set_mercenary(FIRST_MERCENARY, 1),
            "a guild": ada.found_guild(0, "Ropes", "Rope"),
            "its capes": ada.set_emblem(0, 7, 6, 5, 4, 3, 2, 1),
            "its end": ada.leave_guild(0),
            "a character less": client.delete_character(1, "Second Hero"),
        }.items():
            with self.subTest(change):
                await deed
                keeper.save()
                there = parts([world.accounts, world.guilds], {})
                self.assertNotEqual(there, before, "it has worked")
                copy, before = folder / change, there
                copy.write_bytes(keeper.path.read_bytes())
                again = World(PROJECT / "realm/world.toml")
                Keeper(again, copy).lock.close()
                self.assertEqual(parts([again.accounts, again.guilds], {}), there)

    async def test_names_and_passwords_wait_for_no_minute(self):
        """A realm that is killed has them."""
        path = Path(self.enterContext(tempfile.TemporaryDirectory())) / "players"
        run, world, line = load_run(), self.realm.world, unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)})
        run.RESTS = 0.01
        realm = run.Realm.__new__(run.Realm)
        realm.world, realm.keeper, stop = world, Keeper(world, path), asyncio.Event()
        self.addCleanup(realm.keeper.lock.close)
        running = asyncio.create_task(realm.keep(stop))
        self.addCleanup(running.cancel)
        client, maker = AuthenticationConnection(self.realm, None, line), NewCharacter(self.realm)
        client.send, client.knows_password = unittest.mock.Mock(), lambda *values: True
        client.greet()
        await client.create_account(1, "ada@example.test", bytes(20), "")
        maker.ticket.account = client.account
        await maker.show_creation()
        await maker.try_profession(1, 2)
        client.account.renames = 1
        for deed, sign in ((None, "ada@example.test"), (client.change_account_name(1, 0, b"", bytes(20), "eve@example.test"), "eve@"),
                           (client.set_personal_data(1, "Ada", *["Somewhere"] * 6), "Somewhere"),
                           (maker.create_character("Newcomer", bytes(8)), "Newcomer"),
                           (client.rename_character_paid(1, "Newcomer", "Ada Lee"), "Ada Lee")):
            with self.subTest(sign):
                if deed:
                    await deed
                async with asyncio.timeout(30):
                    while not path.exists() or sign not in path.read_text("utf-8"):
                        await asyncio.sleep(0.01)
        await client.delete_character(1, "Ada Lee")
        async with asyncio.timeout(30):
            while "Ada Lee" in path.read_text("utf-8"):
                await asyncio.sleep(0.01)


if __name__ == "__main__":
    unittest.main()
