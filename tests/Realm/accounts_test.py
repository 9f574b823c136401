"""Accounts, and making, naming, choosing and deleting characters."""
import asyncio
import struct
import time
import unittest.mock
from types import SimpleNamespace

from stage import PROJECT     # it finds the realm, too
from players import NewCharacter, PlayersTest, Realm
from authentication import MOST_CLIENTS, AuthenticationConnection
from connection import Ended
from game import GameConnection
from game_creation import HOUR, NEW_CHARACTERS
from inventory import Item, armour
from words import FriendKind, ServerResult, TransferKind
from world import CREATION, SUMMARY, Account, Character, Ticket, World


# What is for those who are logged in.
REQUESTS = (("AuthSelectCharacter", 2, "Test Hero"), ("AuthCharacterFlag", 2, "Test Hero"), ("AuthFriend", 2, FriendKind.FRIEND, "Mira"),
            ("AuthTransfer", 2, TransferKind.CREATION, 0, 0, 0, 0), ("AuthSettings", 2, 0), ("AuthSettingsPart", 2, b"new"),
            ("AuthChangeAccount", 2, 0, b"", b"new", "new@example.test"), ("AuthChangePassword", 2, 0, b"", b"new"),
            ("AuthPersonalData", 2), ("AuthSetPersonalData", 2, *[""] * 7))


class Accounts(unittest.TestCase):
    def setUp(self):
        world = World(PROJECT / "realm/world.toml")
        self.account = world.find_account("tester@example.test")
        self.client, self.told = AuthenticationConnection.__new__(AuthenticationConnection), []
        self.client.realm = SimpleNamespace(world=world, game_address=("127.0.0.4", 6112))
        self.enterContext(unittest.mock.patch.object(AuthenticationConnection, "has_hung_up", False))
        self.client.greet()
        self.client.knows_password, self.client.log = lambda *values: True, lambda text: None
        self.client.send = lambda *message: self.told.append(message)
        self.client.writer = unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)})
        self.account.played = "Second Hero"
        asyncio.run(self.client.log_in(1, 0, b"", self.account.name, "", ""))

    def ask(self, message, *fields):
        """As it comes from the line. Answers what the client hears."""
        self.told.clear()
        asyncio.run(self.client.answer(self.client.functions[message], message, fields))
        return list(self.told)

    def test_who_played_last_is_chosen(self):
        """Clients that name nobody take the first of the list, and go into the world as them."""
        characters = [message[4] for message in self.told if message[0] == "AuthCharacter"]
        self.assertEqual(characters, ["Second Hero", "Test Hero"])
        self.assertEqual(self.client.character.name, "Second Hero")

    def test_who_has_deleted_all_characters_makes_another(self):
        """Clients then come as nobody."""
        for name in "Test Hero", "Second Hero":
            asyncio.run(self.client.delete_character(2, name))
        asyncio.run(self.client.transfer(3, TransferKind.CREATION, 0, 0, 0, 0))
        ticket, = self.client.realm.world.tickets.values()
        self.assertEqual((ticket.character.name, self.account.characters), ("", []))

    def test_nobody_is_deleted_while_another_client_plays_them(self):
        world, hero = self.client.realm.world, self.account.find("Test Hero")
        world.players.append(SimpleNamespace(ticket=SimpleNamespace(character=hero)))
        asyncio.run(self.client.delete_character(2, "Test Hero"))
        self.assertEqual(self.told[-1], ("AuthDone", 2, ServerResult.CHARACTER_IS_IN_GAME))
        self.assertIn(hero, self.account.characters)

    def test_nobody_gets_another_name_in_play(self):
        """Others on the map would go on with the former one."""
        world, hero = self.client.realm.world, self.account.find("Test Hero")
        self.account.renames = 1
        world.players.append(SimpleNamespace(ticket=SimpleNamespace(character=hero)))
        self.assertEqual(self.ask("AuthRenameCharacter2", 2, "Test Hero", "New Hero"), [("AuthDone", 2, ServerResult.CHARACTER_IS_IN_GAME)])
        self.assertEqual((hero.name, self.account.renamed), ("Test Hero", 0))

    def test_whoever_knows_only_the_former_password_is_sent_away(self):
        world, stranger = self.client.realm.world, AuthenticationConnection(self.client.realm, None, None)
        stranger.send, player = unittest.mock.Mock(), unittest.mock.Mock(ticket=SimpleNamespace(account=self.account))
        stranger.greet()
        stranger.enter(self.account, self.account.find("Test Hero"))
        world.players.append(player)
        world.admit(world.make_ticket(self.account, self.account.find("Test Hero"), world.maps[1]))
        self.ask("AuthChangePassword", 2, 0, b"", b"new")
        player.give_way.assert_called_once()
        self.assertIsNone(world.take_ticket(*world.tickets), "of whoever was on the way to a map")
        self.assertEqual(world.clients, [self.client])

    def test_so_is_who_makes_a_character_or_owes_the_values_of_the_card(self):
        world, line = self.client.realm.world, unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)})
        makers = [GameConnection(self.client.realm, None, line) for _ in range(2)]
        for maker, has_key in zip(makers, (True, False)):
            with self.subTest(has_key=has_key):
                token, value = world.admit(Ticket(self.account, Character(""), CREATION))
                self.assertEqual(maker.admit(bytes(12) + struct.pack("<III", token, CREATION.id, value) + bytes(40)), 0)
                maker.send = unittest.mock.Mock()
                if has_key:
                    maker.greet()
                self.ask("AuthChangePassword", 2, 0, b"", b"new")
                if not has_key:
                    self.assertRaises(Ended, maker.greet)
                maker.send.assert_called_with("ServerError", ServerResult.LOGGED_IN_ELSEWHERE)

        self.account.card, stranger = True, AuthenticationConnection(self.client.realm, None, line)
        stranger.send, stranger.knows_password = unittest.mock.Mock(), lambda *values: True
        stranger.greet()
        asyncio.run(stranger.log_in(1, 0, b"", self.account.name, "", ""))
        self.ask("AuthChangePassword", 2, 0, b"", b"newer")
        asyncio.run(stranger.check_card(2, "".join(f"{field:02}" for field in stranger.fields)))
        stranger.send.assert_called_with("AuthDone", 2, ServerResult.NOT_LOGGED_IN)

    def test_nobody_plays_whom_another_client_has_deleted(self):
        """Neither from the choice of characters, nor by coming back to a map."""
        world, hero = self.client.realm.world, self.account.find("Second Hero")
        world.admit(Ticket(self.account, hero, world.maps[1], lost_at=1))
        world.delete(self.account, hero)
        self.assertEqual(world.tickets, {})
        self.told.clear()
        for deed in (self.client.play_character(2, "Second Hero"), self.client.delete_character(2, "Second Hero"),
                     self.client.transfer(2, TransferKind.ANYWHERE, 1, 0, 0, 0)):
            asyncio.run(deed)
        self.assertEqual(self.told, [("AuthDone", 2, ServerResult.CHARACTER_IS_GONE)] * 3)
        guest = GameConnection(self.client.realm, None, None)
        world.logins[b"logged in".ljust(16)] = self.client
        self.assertEqual(guest.admit(bytes(24) + b"logged in".ljust(16) + hero.block + bytes(8)), ServerResult.CHARACTER_IS_GONE)
        guest.end()
        self.assertFalse(world.is_played(self.account), "who was refused isn't there")

    def test_nor_whom_another_client_deletes_while_the_card_is_asked_for(self):
        """The storage would go along, and be lost with the character."""
        world, hero = self.client.realm.world, self.account.find("Second Hero")
        self.account.card = True
        self.ask("AuthLogin", 1, 0, b"", self.account.name, "", "")
        world.delete(self.account, hero)
        self.ask("AuthLoginText", 2, "".join(f"{field:02}" for field in self.client.fields))
        self.assertEqual((self.client.account, self.client.character), (self.account, None))
        self.assertEqual(self.ask("AuthTransfer", 2, TransferKind.ANYWHERE, 1, 0, 0, 0), [("AuthDone", 2, ServerResult.CHARACTER_IS_GONE)])

    def test_who_makes_a_character_goes_on_after_another_client_has_deleted_the_chosen_one(self):
        """But not with the new one, once that is deleted."""
        world, line = self.client.realm.world, unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)})
        maker = GameConnection(self.client.realm, None, line)
        token, value = world.admit(Ticket(self.account, self.account.find("Test Hero"), CREATION))
        maker.admit(bytes(12) + struct.pack("<III", token, CREATION.id, value) + bytes(40))
        maker.send = unittest.mock.Mock()
        maker.greet()
        world.delete(self.account, self.account.find("Test Hero"))
        asyncio.run(maker.try_profession(1, 1))
        with unittest.mock.patch.object(GameConnection, "has_hung_up", False):
            asyncio.run(maker.create_character("New Hero", bytes(8)))
        self.assertFalse(maker.has_left)
        world.delete(self.account, self.account.find("New Hero"))
        maker.send.assert_called_with("ServerError", ServerResult.LOGGED_IN_ELSEWHERE)

    def test_the_choice_of_characters_shows_them_as_they_are(self):
        """Whatever their clients stored last, perhaps while they still loaded the clothes."""
        def see():
            self.told.clear()
            asyncio.run(self.client.log_in(1, 0, b"", self.account.name, "", ""))
            summary = next(message[5] for message in self.told if message[0] == "AuthCharacter" and message[4] == hero.name)
            head, pieces = SUMMARY.unpack_from(summary), [*struct.iter_unpack("<HHB", summary[SUMMARY.size:])]
            self.assertEqual(head[9], len(pieces))
            return head[1:3], head[3], head[8], [piece for piece, *_ in pieces]

        hero, place, cap = self.account.find("Test Hero"), (2, 7), Item(armour(4015))
        asyncio.run(self.client.store_character(2, hero.name, SUMMARY.pack(6, *place, 1, *[0] * 4, 1 << 14, 0, 0)))
        hero.appearance, hero.level = 0x00123456, 9
        hero.inventory.receive(cap, (hero.inventory.equipment, cap.kind.body_slot))
        for visibility, expected in (0xFF, [4011, 4012, 4015, 4014, 4013]), (0, [4011, 4012, 4014, 4013]):
            hero.visibility = visibility
            self.assertEqual(see(), (place, hero.appearance, 1 << 14 | 3 << 10 | 9 << 4 | 1, expected))

    def test_settings_count_once_all_of_them_are_there(self):
        """The realm may keep the account before, or the client be cut off."""
        self.account.settings = b"former"
        for deed, expected in ((self.client.store_settings(2, 6), b"former"), (self.client.store_settings_piece(2, b"new"), b"former"),
                               (self.client.store_settings_piece(2, b"est"), b"newest"), (self.client.store_settings(3, 0), b"")):
            asyncio.run(deed)
            self.assertEqual(self.account.settings, expected)
        self.assertEqual([message for message in self.told if message[0] == "AuthDone"][-2:], [("AuthDone", 2, 0), ("AuthDone", 3, 0)])

    def test_news_go_from_clients_once_there_are_none(self):
        """They keep those of another server else, whatever these say."""
        self.client.realm.world.news = b""
        self.assertEqual(self.ask("AuthDataFileCrc", 1), [("AuthDataFile", bytes(8)), ("AuthDataFile", b"")])
        self.assertEqual(self.ask("AuthDataFileCrc", 0), [("AuthDataFile", b"")])

    def test_new_accounts_belong_to_the_region_of_the_realm(self):
        """It decides which letters names have, and among whom one plays."""
        self.client.leave()
        asyncio.run(self.client.create_account(2, "new.player@example.test", bytes(20), ""))
        self.assertEqual(self.client.account.region, self.client.realm.world.region)

    def test_who_lost_the_line_while_an_account_was_made_may_ask_for_it_again(self):
        """Nobody else does, and whoever guesses its password that way waits as at the log-in."""
        def create(address="127.0.0.1", password=b"his" * 6):
            self.client.leave()
            self.client.writer.get_extra_info.return_value = address, 1
            return self.ask("AuthCreateAccount", 2, "new.player@example.test", password, "")[-1][2]

        del self.client.knows_password
        accounts = self.client.realm.world.accounts
        self.assertEqual((create(), create(), accounts[-2].name), (ServerResult.DONE, ServerResult.DONE, "bad@example.test"))
        self.assertIs(self.client.account, accounts[-1])
        self.assertEqual(create(password=b"guessed"), ServerResult.NAME_IN_USE)
        self.assertEqual(create(address="127.0.0.9"), ServerResult.NAME_IN_USE)
        with unittest.mock.patch("asyncio.sleep") as sleep:
            self.assertEqual({create(password=b"guessed again") for _ in range(30)}, {ServerResult.NAME_IN_USE})
        self.assertEqual(sleep.call_args.args, (20,))
        self.client.realm.world.tried_passwords.clear()
        accounts[-1].characters.append(Character("New Player"))     # a client that asks for a new one believes that there is none
        self.assertEqual(create(), ServerResult.NAME_IN_USE)

    def test_whoever_was_cut_off_logs_in_again(self):
        """The client asks for the password when it hears so."""
        self.client.leave()
        for request in REQUESTS:
            self.assertEqual(self.ask(*request), [("AuthDone", 2, ServerResult.NOT_LOGGED_IN)], request)
        asyncio.run(self.client.whisper('"Mira,Hello'))
        self.assertEqual(self.told[-1], ("AuthTextsNotice", ServerResult.LOG_IN_AGAIN, 0, "Mira", ""))

    def test_the_card_is_asked_for_before_all_else(self):
        """Whatever an altered client says without its values. It has one try for each log-in."""
        client, world = self.client, self.client.realm.world
        careful = world.find_account("careful@example.test")
        careful.agreed, careful.confirmed = 1, False

        def log_in(machine=b"a machine"):
            client.machine = machine
            told = self.ask("AuthLogin", 1, 0, b"", careful.name, "", "")
            self.assertNotEqual(*({message[0] for message in told} >= {name} for name in ("AuthMatrix", "AuthNameKind")))
            return next((struct.unpack("<3I", message[2]) for message in told if message[0] == "AuthMatrix"), None)

        for text in None, "", "000000":
            log_in()
            if text is not None:
                self.assertEqual(self.ask("AuthLoginText", 2, text), [("AuthDone", 2, ServerResult.SECURITY_CODE_WRONG)])
            for request in REQUESTS:
                self.assertEqual(self.ask(*request), [("AuthDone", 2, ServerResult.NOT_LOGGED_IN)], request)
            self.assertNotIn(client.proof, world.logins)
        values = "".join(f"{field:02}" for field in log_in())
        self.ask("AuthLoginSetting", 3)
        self.assertEqual(careful.agreed, 1)
        self.assertIn(("AuthDone", 2, ServerResult.DONE), self.ask("AuthLoginText", 2, values))
        self.assertEqual((client.account, careful.agreed, world.logins), (careful, 3, {client.proof: client}))

        # Whoever plays and has lost this connection only isn't asked again, as the client wouldn't show it.
        self.assertTrue(log_in())
        world.players.append(SimpleNamespace(ticket=Ticket(careful, careful.chosen, world.maps[1]), name="Careful Hero"))
        self.assertIsNone(log_in())
        self.assertTrue(log_in(b"another one"))

    def test_a_password_stays_when_another_client_takes_the_place_of_who_changes_it(self):
        """While the realm lets them wait. They hear so."""
        async def wait(seconds):
            self.client.leave()

        credential = self.account.credential
        with unittest.mock.patch("asyncio.sleep", wait):
            told = self.ask("AuthChangePassword", 2, 0, b"", b"new")
        self.assertEqual((told, self.account.credential), ([("AuthDone", 2, ServerResult.NOT_LOGGED_IN)], credential))

    def test_who_guesses_passwords_waits_and_keeps_nobody_out(self):
        """Also who tries many at once, or knows the next one."""
        client = self.client

        def try_password(address, is_right, name=self.account.name):
            """Answers the seconds until the answer."""
            client.writer.get_extra_info.return_value = address, 1
            client.knows_password = lambda *values: is_right
            with unittest.mock.patch("asyncio.sleep") as sleep:
                told = self.ask("AuthLogin", 1, 0, b"", name, "", "")
            self.assertIn(("AuthDone", 1, ServerResult.DONE if is_right else ServerResult.WRONG_PASSWORD), told)
            return sleep.call_args.args[0]

        waits = [try_password("127.0.0.6", False) for _ in range(100)]
        self.assertEqual((waits[4], waits[9], waits[-1]), (0, 5, 20))
        self.assertEqual(try_password("127.0.0.6", False, "other@example.test"), 0)
        self.assertEqual(try_password("127.0.0.7", True), 0)
        self.assertEqual(try_password("127.0.0.6", True, self.account.name.upper()), 20)
        self.assertEqual(try_password("127.0.0.6", False), 0)

        sleep, waiting, most = asyncio.sleep, 0, 0

        async def wait(seconds):
            nonlocal waiting, most
            waiting += 1
            most = max(most, waiting)
            await sleep(0)
            waiting -= 1

        async def try_at_once():
            await asyncio.gather(*(client.check_password(self.account, self.account.name) for _ in range(20)))

        client.knows_password = lambda *values: False
        with unittest.mock.patch("asyncio.sleep", wait):
            asyncio.run(try_at_once())
        self.assertEqual(most, 1)

    def test_what_players_can_make_the_realm_keep_has_an_end(self):
        world = self.client.realm.world
        with unittest.mock.patch.multiple("authentication", MOST_FRIENDS=1, MOST_ACCOUNTS=len(world.accounts)):
            self.assertIn(("AuthDone", 2, ServerResult.DONE), self.ask("AuthFriend", 2, FriendKind.FRIEND, "Mira"))
            self.assertEqual(self.ask("AuthFriend", 2, FriendKind.FRIEND, "Old Friend"), [("AuthDone", 2, ServerResult.LIST_IS_FULL)])
            self.assertEqual(self.ask("AuthCreateAccount", 2, "newer@example.test", bytes(20), ""), [("AuthDone", 2, ServerResult.IMPOSSIBLE)])
        for shown in b"first", b"second":
            world.keep_lost(shown, Ticket(self.account, self.account.chosen, world.maps[1], lost_at=1))
        self.assertEqual([*world.tickets], [b"second"])

    def test_an_account_has_few_clients_at_once(self):
        """All that are there leave when one of them goes on, and each is told to everybody whose friend it is."""
        world, others = self.client.realm.world, [AuthenticationConnection(self.client.realm, None, self.client.writer) for _ in range(9)]
        for other in others:
            other.send = unittest.mock.Mock()
            other.enter(self.account, self.account.characters[0])
        self.assertEqual([client for client in world.clients if client.account is self.account], others[-MOST_CLIENTS:])

    def test_settings_that_nobody_announced_are_refused(self):
        self.assertEqual(self.ask("AuthSettingsPart", 2, b"new"), [("AuthDone", 2, ServerResult.IMPOSSIBLE)])

    def test_nobody_whispers_to_themselves_or_lists_themselves(self):
        asyncio.run(self.client.whisper('"Second Hero,Hello'))
        self.assertEqual(self.told[-1], ("AuthTextsNotice", ServerResult.NO_WHISPER_TO_YOURSELF, 0, "Second Hero", ""))
        asyncio.run(self.client.change_friend(2, FriendKind.IGNORED, "Test Hero"))
        self.assertEqual((self.told[-1], self.account.friends), (("AuthDone", 2, ServerResult.NOT_YOURSELF), {}))

    def test_friends_who_are_gone_from_the_realms_files_can_be_taken_from_the_list(self):
        self.account.friends = {"Lost Hero": FriendKind.FRIEND}
        no_such = [("AuthDone", 2, ServerResult.NO_SUCH_CHARACTER)]
        self.assertEqual(self.ask("AuthFriend", 2, FriendKind.IGNORED, "Lost Hero"), no_such)
        self.assertEqual(self.ask("AuthFriend", 2, FriendKind.NONE, "Lost Hero"), [
            ("AuthFriend", 2, FriendKind.NONE, "Lost Hero"), ("AuthDone", 2, ServerResult.DONE)])
        self.assertEqual((self.account.friends, self.ask("AuthFriend", 2, FriendKind.NONE, "Lost Hero")), ({}, no_such))


class Names(PlayersTest):
    async def test_taken_names_are_called_so(self):
        line = unittest.mock.Mock(**{"get_extra_info.return_value": ("127.0.0.1", 1)})
        client, world = AuthenticationConnection(self.realm, None, line), self.realm.world
        client.send, account = unittest.mock.Mock(), Account("ada@example.test", renames=1)
        account.characters = [Character("Ada")]
        world.accounts[0].characters.append(Character("\u30D8\u30ED"))
        client.greet()
        client.enter(account, account.characters[0])
        client.knows_password = lambda *values: True
        for deed, answer in ((client.create_account(1, "tester@example.test", b"", ""), ServerResult.NAME_IN_USE),
                             (client.rename_character_paid(1, "Ada", "Test Hero"), ServerResult.CHARACTER_NAME_IN_USE),
                             (client.rename_character_paid(1, "Ada", "The Keeper"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "storage keeper"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "Edric Vale"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "\u30DE\u30FC\u30EC\u30F3"), ServerResult.NAME_IS_RESERVED),
                             (client.rename_character_paid(1, "Ada", "\u3078\u53E3"), ServerResult.CHARACTER_NAME_IN_USE),  # as others look
                             (client.rename_character_paid(1, "Ada", "Test Her0"), ServerResult.CHARACTER_NAME_IN_USE),
                             (client.rename_character_paid(1, "Ada", "llva"), ServerResult.NAME_IS_RESERVED),
                             *((client.rename_character_paid(1, "Ada", name), ServerResult.NAME_IS_FORBIDDEN)
                               for name in ("Ada\nbeats all", "<c=@red>Ada", "Ada  Lee", "\u3164\u3164",
                                            "Test H\u0435ro", "TeSt Lee", "\uFF21da")),
                             (client.change_account_name(1, 0, b"", bytes(20), "ada\n@example.test"), ServerResult.IMPOSSIBLE),
                             (client.rename_character(1, "Ada", "Ada Lee"), ServerResult.IMPOSSIBLE),
                             (client.rename_character_paid(1, "Ada", "Ada Lee"), ServerResult.DONE),
                             (client.rename_character_paid(1, "Ada Lee", "Ada"), ServerResult.IMPOSSIBLE)):
            await deed
            client.send.assert_called_with("AuthDone", 1, answer)
        self.assertEqual(account.renamed, 1)


class Creations(unittest.IsolatedAsyncioTestCase):
    async def test_new_characters_wear_what_they_have_tried_on(self):
        new = NewCharacter(Realm())
        await new.show_creation()
        await new.try_profession(1, 2)
        await new.try_profession(2, 8)
        COAT_SLOT = 2
        await new.try_color(COAT_SLOT, 5)
        await new.create_character("Test Hero", bytes(8))
        self.assertEqual(new.told[-1], ("CreationRefused", ServerResult.CHARACTER_NAME_IN_USE))
        await new.create_character("Mira", bytes(8))        # whom the realm plays, once somebody comes to her map
        self.assertEqual(new.told[-1], ("CreationRefused", ServerResult.NAME_IS_RESERVED))
        self.assertFalse(new.ticket.account.characters)
        new.ticket.account.characters = [Character(f"Hero {letter}") for letter in "ABCDEF"]
        await new.create_character("New Hero's Friend", bytes(8))
        self.assertEqual(new.told[-1], ("CreationRefused", ServerResult.NO_ROOM_FOR_CHARACTER))
        new.ticket.account.characters.clear()

        await new.create_character("New Hero's Friend", bytes([7]) + bytes(7))
        character, = new.ticket.account.characters
        self.assertEqual(new.told[-1][:3], ("CharacterCreated", character.block, "New Hero's Friend"))
        SECOND_CHAPTER = 377
        self.assertEqual((character.appearance, character.items[0], character.map), (8 << 20 | 7, (2081, 5), SECOND_CHAPTER))

    async def test_nobody_earns_gold_by_making_characters(self):
        """It stays in the storage when they are deleted."""
        new = NewCharacter(Realm())
        account = new.ticket.account
        await new.try_profession(1, 1)

        async def make():
            account.characters.clear()
            await new.create_character("New Hero", bytes(8))
            return new.told[-1][0]

        self.assertEqual([await make() for _ in range(NEW_CHARACTERS + 1)], ["CharacterCreated"] * NEW_CHARACTERS + ["CreationRefused"])
        self.assertEqual(new.told[-1], ("CreationRefused", ServerResult.IMPOSSIBLE), "it works again later")
        with unittest.mock.patch("time.monotonic", return_value=time.monotonic() + HOUR):
            self.assertEqual(await make(), "CharacterCreated")


if __name__ == "__main__":
    unittest.main()
