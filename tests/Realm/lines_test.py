"""Lines to the realm, as clients open them and others read them."""
import asyncio
import contextlib
import copy
import hashlib
import hmac
import itertools
import os
import socket
import struct
import tempfile
import time
import unittest
import unittest.mock
from collections import Counter
from pathlib import Path
from types import SimpleNamespace

from stage import PROJECT     # it finds the realm, too
from players import load_run
import ciphers
import connection
import keys
import log
import seal
import wire
from authentication import NEW_ACCOUNTS, AuthenticationConnection
from files import MOST_WANTED, FileConnection
from game import GameConnection, pack_rising
from place import Agent, Place
from shared import read_table
from words import AgentType, ManifestKind, ServerResult, TransferKind
from world import Fault, World

KEYS = {"generator": 2, "prime": 2 ** 127 - 1, "secret": 123456789, "public": pow(2, 123456789, 2 ** 127 - 1), "seal_secret": 543212345}
ACCOUNT, PASSWORD, HERO = "tester@example.test", "throw-away", "Test Hero"


class Caller:
    """A client that was written from the protocol alone. What it says in clear can be read on its line."""
    def __init__(self, server, reader, writer):
        self.server, self.messages, self.reader, self.writer = server, wire.Messages(server.NAME), reader, writer
        self.heard = []

    async def open(self, preamble):
        """None, or why the server refuses it."""
        secret = 987654321
        public = pow(KEYS["generator"], secret, KEYS["prime"]).to_bytes(16, "little")
        self.writer.write(preamble + bytes([0, 2 + len(public)]) + public)
        kind, length = await self.reader.readexactly(2)
        answer = await self.reader.readexactly(length - 2 if kind == 1 else 4)
        if kind == 2:
            return struct.unpack("<I", answer)[0]
        shared = pow(KEYS["public"], secret, KEYS["prime"]).to_bytes(64, "little")
        mixed = ciphers.mix_key(bytes(a ^ b for a, b in zip(answer, shared)))
        self.incoming, self.outgoing = ciphers.Rc4(mixed), ciphers.Rc4(mixed)
        return None

    async def open_sealed(self, preamble, seen=bytes(64)):
        """The same, on a line where others see nothing of what lets it in."""
        secret = 987654321
        value, agreed = (pow(base, secret, seal.PRIME).to_bytes(192, "little") for base in (2, pow(2, KEYS["seal_secret"], seal.PRIME)))
        self.writer.write(seen[:len(preamble)] + bytes([0, 194]) + value)
        _, length = await self.reader.readexactly(2)
        nonce = await self.reader.readexactly(length - 2)
        self.outgoing, self.incoming = (
            seal.Seal(hmac.digest(value, agreed, "sha256"), nonce, self.server.PROTOCOL, speaker) for speaker in (seal.CLIENT, seal.SERVER))
        if self.server is GameConnection:
            self.writer.write(self.outgoing.crypt(preamble))
        return struct.unpack("<I", await self.take(4))[0] or None

    def pack(self, message, *values):
        number, fields = self.messages.from_client[message]
        return self.outgoing.crypt(struct.pack("<H", number) + wire.pack(fields, values))

    def say(self, message, *values):
        self.writer.write(self.pack(message, *values))

    async def take(self, size):
        return await self.incoming.read(self.reader, size)

    async def hear(self, wanted):
        """The next message of that name."""
        name = None
        async with asyncio.timeout(60):
            while name != wanted:
                number, fields = self.messages.from_server[int.from_bytes(await self.take(2), "little")]
                name = next(name for name, (other, _) in self.messages.from_server.items() if other == number and isinstance(name, str))
                values = await wire.read(fields, self.take)
                self.heard.append(name)
        return values

    async def is_gone(self):
        with contextlib.suppress(ConnectionError):
            async with asyncio.timeout(60):
                while await self.reader.read(65536):
                    pass


class Lines(unittest.IsolatedAsyncioTestCase):
    async def asyncSetUp(self):
        asyncio.get_running_loop().slow_callback_duration = 60
        self.enterContext(unittest.mock.patch("builtins.print"))
        self.realm = SimpleNamespace(
            world=World(PROJECT / "realm/world.toml"), keys=KEYS, places={}, game_address=("127.0.0.4", 6112),
            library=unittest.mock.Mock(ids=set(), state=1, program_version=1, find_table=unittest.mock.AsyncMock(return_value=1)),
            place=lambda map, district=None: self.realm.places.setdefault(map.id, Place(map)))
        self.ports, self.serving = {}, set()
        for kind in AuthenticationConnection, GameConnection, FileConnection:
            server = connection.Server("127.0.0.1", 0, lambda *ends, kind=kind: self.serve(kind(self.realm, *ends)))
            self.addCleanup(server.close)
            self.ports[kind] = server.line.getsockname()[1]

    async def asyncTearDown(self):
        for line in self.serving:
            line.cancel()
        await asyncio.gather(*self.serving, return_exceptions=True)

    def serve(self, line):
        self.serving.add(asyncio.create_task(line.serve()))

    async def call(self, server, address="127.0.0.1"):
        caller = await asyncio.open_connection("127.0.0.1", self.ports[server], local_addr=(address, 0))
        caller = Caller(server, *caller) if server is not FileConnection else caller
        self.addCleanup((caller[1] if server is FileConnection else caller.writer).close)
        return caller

    async def log_in(self, account=ACCOUNT, hero=HERO):
        """What the client shows from then on: that it has done so, and who plays."""
        caller = await self.call(AuthenticationConnection)
        await caller.open(bytes(16))
        caller.say("AuthBuild", 1, bytes(16))
        challenge, *_ = await caller.hear("AuthHello")
        digest = ciphers.challenge_digest(7, challenge, ciphers.credential_digest(account, PASSWORD))
        caller.say("AuthLogin", 1, 7, digest, account, hero, "")
        login = await caller.hear("AuthLogin")
        return caller, login[5] + login[6]

    async def travel(self, caller, blocks):
        """What it shows to the game server: anybody can read that."""
        caller.say("AuthTransfer", 2, TransferKind.ANYWHERE, 1, 0, 0, 0)
        _, token, map, _, value = await caller.hear("AuthTransfer")
        return self.show(struct.pack("<III", token, map, value), blocks)

    @staticmethod
    def show(ticket, blocks):
        return bytes(12) + ticket + blocks + bytes(8)

    async def play(self, shown, is_sealed=False):
        caller = await self.call(GameConnection)
        return caller, await (caller.open_sealed if is_sealed else caller.open)(shown)

    async def knock(self, shown):
        """It is let in, and has not said yet how it will speak."""
        caller = await self.call(GameConnection)
        caller.writer.write(shown)
        while shown[12:24] in self.realm.world.tickets:
            await asyncio.sleep(0.01)
        return caller

    async def test_whoever_has_read_the_line_does_not_come_in(self):
        caller, blocks = await self.log_in()
        shown = await self.travel(caller, blocks)
        player, refusal = await self.play(shown)
        self.assertIsNone(refusal)
        await player.hear("InstanceInfo")
        world = self.realm.world
        [hero] = [player for player in world.players if player.name == HERO]
        self.assertTrue(hero.is_local)
        with unittest.mock.patch("os.getuid", return_value=os.getuid() + 1):
            self.assertFalse(hero.is_local, "the realm's commands are for who has started it")
        for when in "while one plays", "after one has left":
            with self.subTest(when):
                for said in shown, self.show(bytes(12), blocks):
                    _, refusal = await self.play(said)
                    self.assertEqual(refusal, ServerResult.NOT_LOGGED_IN)
                self.assertEqual(hero in world.players, when == "while one plays")
            player.writer.close()
            while hero in world.players:
                await asyncio.sleep(0.01)

        # The client shows the same again, and what it has just heard besides.
        _, blocks = await self.log_in()
        back = self.show(shown[12:24], blocks)
        player, refusal = await self.play(back)
        self.assertIsNone(refusal)
        self.assertEqual((await self.play(back))[1], ServerResult.NOT_LOGGED_IN)

        await self.travel(*await self.log_in())
        self.assertEqual(await player.hear("ServerError"), (ServerResult.LOGGED_IN_ELSEWHERE,), "the last that it hears")
        await player.is_gone()

    async def test_a_sealed_line_shows_nothing_and_leads_into_the_game(self):
        shown = await self.travel(*await self.log_in())
        player, refusal = await self.play(shown, is_sealed=True)
        self.assertIsNone(refusal)
        one, other = (copy.deepcopy(way).crypt(bytes(100)) for way in (player.incoming, player.outgoing))
        self.assertNotEqual(one[seal.HEAD.size:], other[seal.HEAD.size:], "who knows what one side says could read the other")
        await player.hear("InstanceInfo")
        self.assertEqual((await self.play(shown, is_sealed=True))[1], ServerResult.NOT_LOGGED_IN)

        # Who is on the way may put something there, but leads nobody into another account by that.
        others = await self.travel(*await self.log_in("friend@example.test", "Old Friend"))
        caller = await self.call(GameConnection)
        with self.assertRaises((asyncio.IncompleteReadError, ConnectionError)):
            await caller.open_sealed(shown, seen=others)

    async def test_a_sealed_line_ends_when_anybody_meddles_with_it(self):
        def change(place):
            return lambda one, two, other: one[:place] + bytes([one[place] ^ 1]) + one[place + 1:] + two

        for what, meddle in {
                "nobody does": lambda one, two, other: one + two, "length": change(0), "check": change(2), "text": change(seal.HEAD.size),
                "swapped": lambda one, two, other: two + one, "repeated": lambda one, two, other: one + one,
                "left out": lambda one, two, other: two, "cut": lambda one, two, other: one[:-1] + two,
                "of another line": lambda one, two, other: other, "too long": lambda one, two, other: b"\xFF" * 70000}.items():
            with self.subTest(what):
                caller, neighbour = [await self.call(AuthenticationConnection) for _ in range(2)]
                for each in caller, neighbour:
                    self.assertIsNone(await each.open_sealed(bytes(16)))
                one, two, other = *(caller.pack("AuthKeepAlive", clock) for clock in (1, 2)), neighbour.pack("AuthKeepAlive", 1)
                caller.writer.write(meddle(one, two, other))
                if what == "nobody does":
                    self.assertEqual([await caller.hear("AuthKeepAlive") for _ in range(2)], [(1,), (2,)])
                else:
                    with self.assertRaises((asyncio.IncompleteReadError, ConnectionError)):
                        self.assertEqual(await caller.hear("AuthKeepAlive"), (1,), "what came before")
                        await caller.hear("AuthKeepAlive")

        for value in 1, seal.PRIME - 1, seal.PRIME:
            caller = await self.call(AuthenticationConnection)
            caller.writer.write(bytes(16) + bytes([0, 194]) + value.to_bytes(192, "little"))
            self.assertEqual(await caller.reader.read(), b"", "anybody could guess what both agree on")

    async def test_no_client_chooses_what_the_secret_is_used_on(self):
        """The time that it takes would tell the secret."""
        value, secret = pow(2, 7, seal.PRIME), KEYS["seal_secret"]
        agreed = hmac.digest(value.to_bytes(192, "little"), pow(value, secret, seal.PRIME).to_bytes(192, "little"), "sha256")
        used = [value]
        with unittest.mock.patch("seal.pow", side_effect=pow, create=True) as raised:
            for _ in range(3):
                self.assertEqual(seal.agree(value.to_bytes(192, "little"), secret), agreed)
                used.append(raised.call_args.args[0] % seal.PRIME)
        self.assertEqual(len(set(used)), 4, "who sends a value again could learn from it")

    async def test_credentials_open_without_telling_the_secret_either(self):
        def mask(data, seed):
            stream = b"".join(hashlib.sha1(seed + struct.pack(">I", number)).digest() for number in range(len(data) // 20 + 1))
            return bytes(a ^ b for a, b in zip(data, stream))

        pair = keys.make()
        text, seed = b"name and word", bytes(range(20))
        data = mask(hashlib.sha1().digest() + (b"\1" + text).rjust(215, b"\0"), seed)
        number = pow(int.from_bytes(b"\0" + mask(seed, data) + data), pair["exponent"], pair["modulus"])
        with unittest.mock.patch("ciphers.pow", side_effect=pow, create=True) as raised:
            self.assertEqual(ciphers.open_credentials(number.to_bytes(256), pair), text.decode())
        used = [call.args[0] for call in raised.call_args_list if call.args[1] == pair["credential_secret"]]
        self.assertEqual((len(used), number in used), (1, False))

    async def test_nobody_waits_for_a_message_that_comes_in_tiny_records(self):
        slow, quick = [await self.call(AuthenticationConnection, address) for address in ("127.0.0.2", "127.0.0.3")]
        for each in slow, quick:
            self.assertIsNone(await each.open_sealed(bytes(16)))
        number, fields = slow.messages.from_client["AuthSettingsPart"]
        slow.writer.write(b"".join(
            slow.outgoing.crypt(bytes([byte])) for byte in struct.pack("<H", number) + wire.pack(fields, (1, bytes(512)))))
        quick.say("AuthKeepAlive", 1)
        answers = [asyncio.create_task(each.hear(message)) for each, message in ((slow, "AuthDone"), (quick, "AuthKeepAlive"))]
        await asyncio.wait(answers, return_when=asyncio.FIRST_COMPLETED)
        self.assertEqual([answer.done() for answer in answers], [False, True])
        await answers[0]

    async def test_those_who_come_at_once_leave_time_for_everybody_else(self):
        callers = [await self.call(AuthenticationConnection, f"127.0.0.{number}") for number in range(2, 12)]
        agree, turn, agreed = seal.agree, 0, []
        with (unittest.mock.patch("seal.agree", lambda *values: agreed.append(turn) or agree(*values)),
              unittest.mock.patch("time.thread_time", itertools.count(0, 0.05).__next__)):        # so long it takes
            opened = asyncio.gather(*(caller.open_sealed(bytes(16)) for caller in callers))
            while not opened.done():
                turn += 1
                await asyncio.sleep(0)
        self.assertEqual(await opened, [None] * 10)
        self.assertGreater(len(set(agreed)), 5, "they had the realm's time for themselves")

    async def test_a_realm_on_loopback_addresses_is_its_users_own(self):
        await self.log_in()
        with unittest.mock.patch("os.getuid", return_value=os.getuid() + 1):
            for server in AuthenticationConnection, GameConnection, FileConnection:
                caller = await self.call(server)
                reader = caller[0] if server is FileConnection else caller.reader
                async with asyncio.timeout(60):
                    self.assertEqual(await reader.read(), b"")
        await self.log_in()
        for family, address, device in (
                (socket.AF_INET6, "::ffff:127.0.0.1", b""),         # which the system lists elsewhere
                (socket.AF_INET, "127.0.0.1", b"lo"), (socket.AF_INET6, "::ffff:127.0.0.1", b"lo")):       # or tells only who asks for it
            with (self.subTest(address, device=device), unittest.mock.patch("os.getuid", return_value=os.getuid() + 1),
                  socket.socket(family) as hidden):
                hidden.setsockopt(socket.SOL_SOCKET, socket.SO_BINDTODEVICE, device)
                hidden.connect((address, self.ports[AuthenticationConnection]))
                hidden.settimeout(10)
                self.assertEqual(await asyncio.to_thread(hidden.recv, 1), b"")
        with unittest.mock.patch("os.getuid", return_value=os.getuid() + 1), socket.socket() as listener:
            listener.connect(("127.0.0.1", self.ports[AuthenticationConnection]))
            listener.sendall(bytes(16) + b"\0\x42" + bytes(63) + b"\1")
            listener.shutdown(socket.SHUT_WR)       # who says nothing more can still hear
            listener.settimeout(60)
            with contextlib.suppress(ConnectionResetError):
                self.assertEqual(await asyncio.to_thread(listener.recv, 1), b"")

    def test_who_calls_a_realm_on_loopback_addresses_may_do_so_from_any_address(self):
        me, other = os.getuid(), os.getuid() + 1
        for caller, server, owner, is_anothers in (
                ("127.0.0.1", "127.0.0.3", me, False), ("127.0.0.1", "127.0.0.3", other, True),
                ("192.0.2.6", "127.0.0.3", me, False), ("192.0.2.6", "127.0.0.3", other, True),
                ("192.0.2.7", "127.0.0.3", None, True),         # a neighbour, where the machine passes such packets on
                ("192.0.2.6", "192.0.2.3", other, False), ("127.0.0.1", "192.0.2.3", other, True)):
            ends = {"peername": (caller, 1), "sockname": (server, 6112)}
            line = connection.Connection(None, None, SimpleNamespace(get_extra_info=ends.get))
            with self.subTest(caller=caller, server=server), unittest.mock.patch("connection.find_owner", return_value=owner):
                self.assertEqual(line.is_anothers, is_anothers)

    async def test_who_has_gone_before_anybody_looks_is_no_fault(self):
        ends = {"sockname": ("127.0.0.3", 6112)}
        line = connection.Connection(None, None, unittest.mock.Mock(get_extra_info=ends.get))
        await line.serve()
        self.assertTrue(line.is_closed)

    async def test_somebody_with_many_lines_holds_up_nobody_who_calls(self):
        host = self.enterContext(socket.create_server(("127.0.0.1", 0)))
        for _ in range(300):
            self.enterContext(socket.create_connection(host.getsockname()))
            other = self.enterContext(host.accept()[0])
        line = SimpleNamespace(get_extra_info=lambda end: getattr(other, f"get{end}")())
        began = time.thread_time()
        for _ in range(100):
            self.assertEqual(connection.find_owner(line), os.getuid())
        self.assertLess(time.thread_time() - began, 0.03)
        if connection.can_ask():
            self.assertEqual(connection.look_for_line(*other.getpeername(), *other.getsockname()),
                             connection.ask_for_line(*other.getpeername(), *other.getsockname()))

    async def test_a_server_is_not_taken_for_who_called_from_its_address(self):
        """They may have had that before the server, and break off their line: what they said can still be read, as the server's owner."""
        host = self.enterContext(socket.create_server(("127.0.0.1", 0)))
        with socket.socket() as caller:
            caller.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
            caller.setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack("2i", 1, 0))
            caller.bind(("127.0.0.1", 0))
            ends = *caller.getsockname(), *host.getsockname()
            self.enterContext(socket.create_server(caller.getsockname()))
            caller.connect(host.getsockname())
            self.assertEqual(connection.find_caller(*ends), os.getuid())
        self.assertIsNone(connection.find_caller(*ends))

    async def test_who_calls_without_end_leaves_others_their_turns(self):
        """Also those who call after that. Users of the machine may call from as many addresses as they like."""
        calls = range(connection.MOST_LINES + 100)
        for can_ask, from_where in (False, ["127.0.0.1" for _ in calls]), (True, [f"127.1.{call // 250}.{call % 250 + 1}" for call in calls]):
            turn, let_in, users = 0, [], {}

            def serve(reader, writer):
                let_in.append((turn, writer.get_extra_info("peername")))
                writer.close()

            with (self.subTest(can_ask=can_ask), unittest.mock.patch("connection.can_ask", return_value=can_ask),
                  unittest.mock.patch("connection.ask_for_line", lambda *ends: (users.get(ends[:2], 1), 1))):
                server = connection.Server("127.0.0.1", 0, serve)
                self.addCleanup(server.close)
                for address in from_where:
                    socket.create_connection(server.line.getsockname(), 10, (address, 0)).close()
                newcomer = self.enterContext(socket.create_connection(server.line.getsockname(), 10, ("127.0.0.2", 0))).getsockname()
                users[newcomer] = 2
                while len(let_in) < connection.MOST_LINES or server.waiting:
                    await asyncio.sleep(0)
                    turn += 1
                self.assertLess(max(Counter(turn for turn, _ in let_in).values()), 5)
                self.assertIn(newcomer, [caller for _, caller in let_in][:50])

    async def test_no_message_waits_until_the_client_has_confirmed_the_one_before(self):
        let_in = asyncio.get_running_loop().create_future()
        server = connection.Server("127.0.0.1", 0, lambda reader, writer: let_in.set_result(writer))
        self.addCleanup(server.close)
        self.enterContext(socket.create_connection(server.line.getsockname()))
        writer = await let_in
        self.addCleanup(writer.close)
        self.assertTrue(writer.get_extra_info("socket").getsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY))

    async def test_content_beside_the_settings_is_sent_if_it_is_the_users_own(self):
        folder = Path(self.enterContext(tempfile.TemporaryDirectory())).resolve()
        (folder / "content").mkdir()
        find, settings = load_run().find_content, folder / "bin/Ky.ini"
        self.assertEqual(find(settings), folder / "content")
        with unittest.mock.patch("os.getuid", return_value=os.getuid() + 1):
            self.assertEqual(find(settings), PROJECT / "build/release/content")

    async def test_who_starts_the_realm_of_another_user_hears_that_its_players_stay_out(self):
        """As the keys are that user's alone."""
        run, keys = load_run(), Path(self.enterContext(tempfile.TemporaryDirectory()), "build/realm/keys.json")
        run.HERE = keys.parents[2] / "realm"
        for is_there, is_readable, expected in (
                (False, False, keys), (True, True, keys), (True, False, keys.parents[1] / f"realm-{os.getuid()}/keys.json")):
            if is_there:
                keys.parent.mkdir(parents=True, exist_ok=True)
                keys.touch()
            with (self.subTest(expected), unittest.mock.patch("os.access", return_value=is_readable),
                  unittest.mock.patch.object(run, "warn") as warn):
                self.assertEqual(run.find_keys(), expected)
                self.assertEqual(warn.called, expected != keys)

    async def test_the_shell_finds_a_realm_whose_folder_has_a_long_name(self):
        """And its user only, whoever may change what that user makes."""
        self.addCleanup(os.umask, os.umask(0))
        folder = Path(self.enterContext(tempfile.TemporaryDirectory()), "a" * 100, "b" * 100)
        folder.mkdir(parents=True)
        kind = load_run().Realm
        realm = kind.__new__(kind)
        realm.world, realm.servers, realm.keeper, realm.door = World(PROJECT / "realm/world.toml"), {}, None, folder / "door"
        realm.bring_companions = lambda: None
        running = asyncio.create_task(realm.run())
        self.addCleanup(running.cancel)
        while not realm.door.exists() and not running.done():
            await asyncio.sleep(0.01)
        self.assertEqual(realm.door.stat().st_mode & 0o077, 0)
        self.enterContext(contextlib.chdir(folder))
        reader, writer = await asyncio.open_unix_connection("door")
        self.addCleanup(writer.close)
        writer.write(b"help\n")
        self.assertEqual(await reader.read(), b"Nobody plays\n")

    async def test_nobody_is_there_twice_or_after_their_end(self):
        caller, blocks = await self.log_in()
        world = self.realm.world
        first, second = [await self.knock(await self.travel(caller, blocks)) for _ in range(2)]
        await first.open(b"")
        self.assertEqual(await first.hear("ServerError"), (ServerResult.LOGGED_IN_ELSEWHERE,))
        await second.open(b"")
        await second.hear("InstanceInfo")
        second.writer.close()
        while any(player.name == HERO for player in world.players):
            await asyncio.sleep(0.01)

        late = await self.knock(await self.travel(caller, blocks))
        caller.say("AuthCharacterFlag", 3, HERO)
        while world.find_account(ACCOUNT).find(HERO):
            await asyncio.sleep(0.01)
        await late.open(b"")
        await late.hear("ServerError")
        self.assertFalse(any(player.name == HERO for player in world.players))

    async def test_whoever_needs_another_name_does_not_come_back_either(self):
        _, blocks = await self.log_in("rude@example.test", "Rude Name")
        self.assertEqual((await self.play(self.show(bytes(12), blocks)))[1], ServerResult.CHARACTER_IS_GONE)

    async def test_whoever_makes_a_character_does_nothing_else(self):
        caller, blocks = await self.log_in()
        caller.say("AuthTransfer", 2, TransferKind.CREATION, 0, 0, 0, 0)
        _, token, map, _, value = await caller.hear("AuthTransfer")
        player, _ = await self.play(self.show(struct.pack("<III", token, map, value), blocks))
        player.say("TravelToMap", 1, 0, 0, 0, 0)
        player.say("ReadyAlternate")
        await player.hear("CreationOpen")
        self.assertNotIn("TransferOrder", player.heard)

    async def test_whoever_has_gone_gets_no_character(self):
        """The client lists what there is as soon as it has closed the connection, and says before that it leaves."""
        self.realm.world.faults = [Fault("game.create_character", "delay", seconds=0.5)]
        caller, blocks = await self.log_in()
        caller.say("AuthTransfer", 2, TransferKind.CREATION, 0, 0, 0, 0)
        _, token, map, _, value = await caller.hear("AuthTransfer")
        player, _ = await self.play(self.show(struct.pack("<III", token, map, value), blocks))
        player.say("ReadyAlternate")
        player.say("Character99", 1, 1)
        await player.hear("CreationOpen")
        player.say("CharacterCreate", "Late Hero", bytes(8))
        player.say("Leave")
        for line in player, caller:
            line.writer.close()
        await asyncio.gather(*self.serving)
        self.assertIsNone(self.realm.world.find_account(ACCOUNT).find("Late Hero"))

    async def test_whoever_leaves_and_is_gone_at_once_has_left(self):
        """A client that ends reads no more, so its line breaks while the realm looks at what it said last."""
        player, _ = await self.play(await self.travel(*await self.log_in()))
        await player.hear("InstanceInfo")
        player.say("Leave")
        player.writer.get_extra_info("socket").setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack("ii", 1, 0))
        player.writer.transport.abort()
        world = self.realm.world
        while world.players:
            await asyncio.sleep(0.01)
        self.assertFalse(any(ticket.lost_at for ticket in world.tickets.values()))

    async def test_the_log_has_what_is_asked_however_much_else_is(self):
        """Whoever walks says so several times a second, and others may have the same address."""
        caller = await self.call(AuthenticationConnection)
        await caller.open(bytes(16))
        log.sum_up()
        with unittest.mock.patch.object(log, "MOST_ALIKE", 3), unittest.mock.patch("log.say") as told:
            for number in range(9):
                caller.say("AuthKeepAlive", number)
            caller.say("AuthBuild", 1, bytes(16))
            await caller.hear("AuthHello")
        said = [call.args[0].partition("got ")[2] for call in told.call_args_list]
        self.assertEqual(said, ["keep_alive"] * 3 + ["build"])

    async def test_clients_take_turns_and_too_many_requests_end_one(self):
        done = 0

        async def work(client, *fields):
            nonlocal done
            done, end = done + 1, time.thread_time() + 0.002
            while time.thread_time() < end:
                pass

        greedy, other = [await self.call(AuthenticationConnection) for _ in range(2)]
        for caller in greedy, other:
            await caller.open(bytes(16))
        with unittest.mock.patch.dict(AuthenticationConnection.functions, AuthSecondaryAuth=work):
            for number in range(5000):
                greedy.say("AuthSecondaryAuth", number)
            for number in range(5):
                other.say("AuthKeepAlive", number)
                self.assertEqual(await other.hear("AuthKeepAlive"), (number,))
            self.assertLess(done, 100)
            await greedy.is_gone()
            self.assertLess(done, 2000)

            greedy, done = await self.call(AuthenticationConnection), 0
            await greedy.open(bytes(16))
            for number in range(20000):
                greedy.say("AuthSecondaryAuth", number)
            await greedy.is_gone()
            self.assertLess(done, 100, "so many need not be looked at")
        other.say("AuthKeepAlive", 7)
        self.assertEqual(await other.hear("AuthKeepAlive"), (7,))

    async def test_several_who_ask_for_much_keep_nobody_waiting_for_all_of_them(self):
        done = 0

        async def work(client, *fields):
            nonlocal done
            done, end = done + 1, time.thread_time() + 0.02
            while time.thread_time() < end:
                pass

        greedy = [await self.call(AuthenticationConnection, f"127.0.0.{number}") for number in range(10, 16)]
        other = await self.call(AuthenticationConnection)
        for caller in *greedy, other:
            await caller.open(bytes(16))
        with unittest.mock.patch.dict(AuthenticationConnection.functions, AuthSecondaryAuth=work), \
                unittest.mock.patch("connection.MUCH", 0.03):
            for number in range(40):
                for caller in greedy:
                    caller.say("AuthSecondaryAuth", number)
            while done < 2 * len(greedy):           # as much as each may take at once
                await asyncio.sleep(0.01)
            before = done
            for number in range(10):
                other.say("AuthKeepAlive", number)
                await other.hear("AuthKeepAlive")
        self.assertLess(done - before, 20)

    async def test_whoever_plays_gets_what_there_was_no_time_for_before(self):
        """Such as the icons of skills that they don't have."""
        icon = read_table("Manifest")[2].files[-1]
        self.realm.library.ids = {icon}
        player, _ = await self.play(await self.travel(*await self.log_in()))
        player.say("Ready", *[0] * len(player.messages.from_client["Ready"][1]))
        await player.hear("ManifestRequest")
        player.say("MapFilesDone")
        [manifest] = await player.hear("ManifestPiece")
        kind, map, _ = await player.hear("ManifestRequest")
        self.assertEqual((kind, manifest), (ManifestKind.PLAYING, pack_rising([self.realm.world.maps[map].file, icon])))

    async def test_what_somebody_then_does_counts_as_what_they_asked_for(self):
        """To look for a way to somebody takes longest."""
        done = 0

        def look(*_, **others):
            nonlocal done
            done, end = done + 1, time.thread_time() + 0.02
            while time.thread_time() < end:
                pass

        player, _ = await self.play(await self.travel(*await self.log_in()))
        player.say("Ready", *[0] * len(player.messages.from_client["Ready"][1]))
        player.say("MapFilesDone")
        await player.hear("TransferKeep")
        [hero] = [each for each in self.realm.world.players if each.name == HERO]
        goal = hero.place.add(Agent(hero.place, AgentType.CHARACTER, hero.place.define(420100), (500.0, 0.0), "Wolf"))
        with unittest.mock.patch.object(Place, "approach", look):
            for _ in range(1000):
                player.say("CharacterInteract", goal.id)
            await player.is_gone()
        self.assertLess(done, 200)

    async def test_whoever_opens_many_lines_has_no_more_turns(self):
        done = 0

        async def work(client, *fields):
            nonlocal done
            done, end = done + 1, time.thread_time() + 0.002
            while time.thread_time() < end:
                pass

        lines, other = [await self.call(AuthenticationConnection) for _ in range(40)], await self.call(AuthenticationConnection, "127.0.0.2")
        for caller in *lines, other:
            await caller.open(bytes(16))
        with unittest.mock.patch.dict(AuthenticationConnection.functions, AuthSecondaryAuth=work):
            for caller in lines:
                for number in range(100):
                    caller.say("AuthSecondaryAuth", number)
            while not done:
                await asyncio.sleep(0)
            for number in range(5):
                other.say("AuthKeepAlive", number)
                await other.hear("AuthKeepAlive")
            self.assertLess(done, 80)

    async def test_whoever_fetches_many_files_has_no_more_turns(self):
        """And listens as fast as they come."""
        content, sent = bytes(1 << 25), 0
        self.realm.library.read = lambda *_: (content, content)
        hello = struct.pack("<5B", 1, 0, 0, 0, 0) + struct.pack("<BBH", 0xF1, 0, 16) + bytes(12)
        wanted = struct.pack("<BBHII", 0xF1, 16, 12, 0, 1 << 30) + struct.pack("<BBHII", 0xF1, 3, 12, 1, 0)
        send = FileConnection.send

        def count(line, kind, body=b""):
            nonlocal sent
            sent += len(body)
            send(line, kind, body)

        other = await self.call(AuthenticationConnection, "127.0.0.2")
        await other.open(bytes(16))
        with unittest.mock.patch.object(FileConnection, "send", count):
            for _ in range(20):
                _, writer = await self.call(FileConnection)
                writer.write(hello + wanted)
            while sent < 1 << 16:
                await asyncio.sleep(0)
            other.say("AuthKeepAlive", 1)
            await other.hear("AuthKeepAlive")
            self.assertLess(sent, 1 << 21)

    async def test_strangers_do_not_fill_the_realm(self):
        caller, accounts = await self.call(AuthenticationConnection), self.realm.world.accounts
        await caller.open(bytes(16))
        before = len(accounts)
        for number in range(2 * NEW_ACCOUNTS):
            caller.say("AuthCreateAccount", number, f"{number}@example.test", bytes(20), "")
            await caller.hear("AuthDone")
        self.assertEqual(len(accounts) - before, NEW_ACCOUNTS)

        hello = bytes([1, 0, 0, 0, 0, 0xF1, 0, 16, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0])
        reader, writer = await self.call(FileConnection)
        writer.write(hello)
        wanted = struct.pack("<BBH", 0xF1, 3, 4 + 8 * 100) + bytes(8 * 100)
        with unittest.mock.patch.object(FileConnection, "send_file", lambda *_: asyncio.sleep(60)):
            writer.write(wanted * (MOST_WANTED // 100 + 2))
            async with asyncio.timeout(20):
                await reader.read()

        with unittest.mock.patch.object(connection, "MOST_LINES", 3):
            lines = [await self.call(FileConnection) for _ in range(4)]
            self.assertEqual(await lines[-1][0].read(), b"")
            with unittest.mock.patch("connection.find_owner", return_value=os.getuid() + 1), \
                    unittest.mock.patch.object(connection.Connection, "is_anothers", False):
                reader, writer = await self.call(FileConnection)
                writer.write(hello)
                self.assertNotEqual(await reader.read(1), b"", "another user of the machine has the same address")


if __name__ == "__main__":
    unittest.main()
