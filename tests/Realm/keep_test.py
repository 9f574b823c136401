"""What the realm keeps until it runs again."""
import pickle
import tempfile
import time
import unittest.mock
from pathlib import Path
from types import SimpleNamespace

from stage import PROJECT     # it finds the realm, too
from game_equipment import ITEMS, UNLOCKS, MatchKind
from inventory import KINDS, Inventory, Item, armour
from keep import Keeper
from words import FriendKind, FriendStatus, GuildRank, ItCliContainerKind, ItemType
from world import FULL_CHANGES, STYLE_CHANGES, Account, Character, Guild, Ticket, World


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
    kept = {name: part for name, part in vars(value).items() if name not in getattr(value, "FRESH", ())}
    return type(value).__name__, parts(kept, met)


class Kept(unittest.TestCase):
    """The next day there is another realm."""

    def setUp(self):
        self.folder = Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.path = self.folder / "players"

    def begin(self, described=PROJECT / "realm/world.toml"):
        world = World(described)
        keeper = Keeper(world, self.path)
        self.addCleanup(keeper.lock.close)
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
        """With what the realm before has given them, unless somebody plays the account since."""
        def admit(world, map):
            account = world.find_account("tester@example.test")
            world.admit(Ticket(account, account.find("Test Hero"), world.maps[map]))
            return [*world.tickets][-1]

        for kept, wakes in (19, 19), (12, 1):       # nobody wakes in a match
            world, keeper = self.begin()
            world.find_account("tester@example.test").find("Test Hero").map = kept
            shown = admit(world, kept)
            self.end(keeper)
            world, keeper = self.begin()
            self.assertIsNone(world.take_ticket(shown[:-1] + bytes([shown[-1] ^ 1])))
            ticket = world.take_ticket(shown)
            self.assertEqual((ticket.character.name, ticket.map.id, ticket.character.map), ("Test Hero", wakes, wakes))
            self.assertIsNone(world.take_ticket(shown), "once")
            keeper.lock.close()
            world, keeper = self.begin()
            admit(world, 1)
            self.assertIsNone(world.take_ticket(shown), "beside another client")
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

        inventory = self.begin()[0].find_account(account.name).find("Owner").inventory
        for item, found in zip(items, inventory.containers[place.id].items, strict=True):
            with self.subTest(item.kind.name):
                self.assertEqual((found.kind, type(found.kind)), (item.kind, type(item.kind)))
                self.assertEqual(found.description[2:], item.description[2:])       # all but the id
                self.assertEqual((found.quantity, found.color, found.slot), (item.quantity, item.color, item.slot))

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
                books={3}, followed=2, title=3, seen={1: {4, 5}}, company=[28, 2], pet="wolf", left_at=7, town=3, on_mission=True, deeds={4: 9}, wins=2, streak=1, unused={2: 0b101}, visibility=0x0F, preferences=b"preferences",
                henchmen=(("Wen", 420050, 6, 10),), hero_gear={4: gear}, hero_bars={4: [1, 2, 0, 0, 0, 0, 0, 0]}, hero_professions={4: 5},
                modes={(4, False): 2}, inventory=inventory)),
            (account, dict(
                name="renamed@example.test", region=2, agreed=17, confirmed=False, card=True, banned=5, reason=3, slots=8, renames=1, renamed=1,
                offers=2, credential=b"credential", characters=[hero, friend], played="Friend", block=bytes(range(1, 17)),
                settings=b"settings", personal_data=("Name",) * 7, friends={"Friend": 1, "Foe": 2}, mercenaries={28: "Friend"},
                style_changes={STYLE_CHANGES: 4, FULL_CHANGES: 1}, skills={7}, improvements={60},
                described={"name": "renamed@example.test"}, left=left)),
            (guild, dict(
                guid=bytes(range(2, 18)), name="Cords", tag="Cord", emblem=(7, 6, 5, 4, 3, 2, 1),
                members={"Heroine": 5, "Foe": 2}, message="Welcome", author="Heroine", invited={"Friend": "Heroine"},
                news=["Founded"], holds=(1,), hall=5, allies=[guild, ally], asked=[ally], victories={1000: 3})),
        ]
        inventory.wear_or_carry(worn)
        inventory.wear_or_carry(Item(KINDS["pouch"]))
        inventory.wear_bag(next(item for item in inventory.items if item.kind.slots), None)
        inventory.put(Item(KINDS["pelt"], 3), next(each for each in inventory.containers.values() if each.kind == ItCliContainerKind.STORAGE), 4)
        left.stored = 40
        inventory.gold, inventory.stored, inventory.sets[2], inventory.active = 70, 30, [worn, None], 1
        world, keeper = self.begin()
        for owner, values in changed:
            self.assertEqual(values.keys(), vars(owner).keys() - set(owner.FRESH), "what it keeps has a value here")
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
            for name in vars(before).keys() - set(before.FRESH):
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
        second.level, second.seen = 21, {1: {(4, 5)}}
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
        self.assertEqual((world.guilds[0].name, world.guilds[0].members), ("Dawn", {"Mira": GuildRank.LEADER}))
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
                changed.write_text(described.replace(guild.message, "Come along"))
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

    def test_what_cannot_be_read_is_put_aside(self):
        self.path.write_bytes(b"damaged")
        world, keeper = self.begin()
        self.assertTrue(world.find_account("tester@example.test").find("Test Hero"))
        self.end(keeper)
        stray = pickle.dumps(([Account("stray@example.test")], [], [{"tag": "nameless"}]))
        self.path.write_bytes(stray)
        world = self.begin()[0]
        self.assertTrue(world.find_account("tester@example.test").find("Test Hero"))
        self.assertFalse(world.find_account("stray@example.test"))
        self.assertEqual([self.path.with_name(f"players.unreadable-{number}").read_bytes() for number in (1, 2)], [b"damaged", stray])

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
                self.assertAlmostEqual(world.count_away("Test Hero"), away, delta=2)
        self.assertEqual(world.find_character("Second Hero").left_at, 5, "whoever hides stays hidden")

    def test_things_of_a_newer_realm_are_recalled(self):
        """As far as this one knows them."""
        for kind in KINDS["blade"], MatchKind("blade", 1, ItemType.BLADE, row=2):
            recall, (values,) = kind.__reduce__()
            self.assertEqual(type(recall({**values, "glows": True})), type(kind))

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

    def test_only_one_realm_keeps_them(self):
        keeper, other = self.begin()[1], self.begin()[1]
        other.save()
        self.assertFalse(self.path.exists())
        keeper.save()
        self.assertTrue(self.path.exists())


if __name__ == "__main__":
    unittest.main()
