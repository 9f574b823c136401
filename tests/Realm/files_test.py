"""The file server, as a client sees it that was written from the protocol alone: files_test.py BLOCKS"""
import asyncio
import hashlib
import struct
import subprocess
import sys
import tempfile
import time
import unittest
import zlib
from pathlib import Path
from types import SimpleNamespace

PROJECT = Path(__file__).parents[2]
sys.path.append(str(PROJECT / "realm"))
import keys
from files import FileConnection, Library
from world import Content, Fault, World

WORLD = "map = []\n"
OLD = bytes(range(256)) * 200
NEW = OLD[:30000] + b"something else" + OLD[30000:]


KEY = keys.make_pair()


class Client:
    """Reads what comes, and acknowledges it by its window."""

    def __init__(self, reader, writer):
        self.reader, self.writer, self.sequence, self.window, self.pending = reader, writer, 0xF1, 16384, 0
        writer.write(bytes([1, 0, 0, 0, 0, 0xF1, 0, 16, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0]))

    def send(self, kind, *words):
        self.writer.write(struct.pack(f"<BBH{len(words)}I", self.sequence, kind, 4 + 4 * len(words), *words))

    async def receive(self, kind):
        _, got, size = struct.unpack("<BBH", await self.reader.readexactly(4))
        assert got == kind, f"message {got} instead of {kind}"
        return await self.reader.readexactly(size - 4)

    async def fetch(self, version, older=0):
        """The file's size, what was sent of it, and its check value."""
        self.send(3, version, older)
        named, size, transfer_size, check = struct.unpack("<4I", await self.receive(5))
        assert named == version
        body = b""
        while len(body) < transfer_size:
            piece = await self.receive(6)
            self.pending += len(piece)
            assert self.pending <= self.window, "more than the window is under way"
            if self.pending == self.window:
                self.send(7, self.pending)
                self.pending = 0
            body += piece
        return size, body, check


class Files(unittest.IsolatedAsyncioTestCase):
    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.folder = Path(folder.name)
        (self.folder / "world.toml").write_text(WORLD)
        (self.folder / "content/texts").mkdir(parents=True)
        for name in ("texts/5000", "texts/5001", "texts/5001-2", "texts.done"):
            (self.folder / "content" / name).write_bytes(OLD)
        (self.folder / "new").write_bytes(NEW)
        self.world = World(self.folder / "world.toml")

    async def connect(self, program_key=(), versions=None):
        """A client, and what the server tells it: the versions of the table and of the program."""
        library = Library(self.world, self.folder / "content", program_key, versions=versions)
        realm = SimpleNamespace(world=self.world, library=library)
        ended = self.ended = asyncio.Semaphore(0)

        async def serve(*ends):
            await FileConnection(realm, *ends).serve()
            ended.release()

        server = await asyncio.start_server(serve, "127.0.0.1", 0)
        self.addCleanup(server.close)
        self.address = server.sockets[0].getsockname()
        return await self.call()

    async def call(self):
        client = Client(*await asyncio.open_connection(*self.address))
        self.addAsyncCleanup(self.ended.acquire)
        self.addCleanup(client.writer.close)
        info = await client.receive(2)
        _, table, program, *_ = struct.unpack("<7I", info)
        return client, table, program

    async def test_serves_what_was_built_and_what_is_newer(self):
        self.world.content = [Content(5001, 0x10000001, "new", needs=(5000,))]
        client, table, _ = await self.connect()
        size, body, check = await client.fetch(table)
        self.assertEqual((size, check), (len(body), zlib.crc32(body + struct.pack("<I", table))))
        self.assertEqual(struct.unpack("<8I", body), (0, 5000, 5000, 0, 0x10000001, 5001, 5000, 0))
        self.assertEqual((await client.fetch(5000))[1], OLD)
        self.assertEqual((await client.fetch(0x10000001))[1], NEW)

        self.world.content[0].version += 1
        self.assertNotEqual((await self.connect())[1], table, "clients would keep the old table")

    async def test_a_model_needs_what_it_names(self):
        names = struct.pack("<3H", 5000 + 255, 256, 0)
        (self.folder / "new").write_bytes(b"ffhd\x02" + struct.pack("<4I", 3005, 8 + len(names), 1, 1) + names + b"cut off")
        self.world.content = [Content(5001, 0x10000001, "new")]
        client, table, _ = await self.connect()
        self.assertEqual(struct.unpack("<8I", (await client.fetch(table))[1]), (0, 5000, 5000, 0, 0x10000001, 5001, 5000, 0))

    def test_refuses_versions_that_clients_could_not_tell_apart(self):
        self.world.content = [Content(id, 0x10000001, "new") for id in (5000, 5001)]
        with self.assertRaises(SystemExit):
            Library(self.world, self.folder / "content", KEY)

    async def test_clients_get_what_changes_from_one_start_to_the_next(self):
        changing, versions = self.folder / "content/texts/5001", self.folder / "kept/versions"
        tables, given = [], []
        for content, expanded in (OLD, OLD), (OLD, OLD), (NEW, OLD), (OLD, OLD), (OLD, OLD), (OLD, NEW):
            changing.write_bytes(content)
            changing.with_name("5001-2").write_bytes(expanded)
            client, table, _ = await self.connect(versions=versions)
            changing.write_bytes(b"of a build while the realm runs")
            _, _, other, _, version, id, _ = struct.unpack("<7I", (await client.fetch(table))[1])
            self.assertEqual((other, id), (5000, 5001))
            self.assertEqual((await client.fetch(version))[1], content)
            tables.append(table)
            given.append(version)
        self.assertEqual([given.index(version) for version in given], [0, 0, 2, 3, 3, 5])
        self.assertNotEqual(given[0], 5001, "clients may have another one from before")
        self.assertEqual([tables.index(table) for table in tables], [0, 0, 2, 3, 3, 5])
        self.assertEqual(tables, sorted(tables), "clients take no lower one")
        self.world.content = [Content(5000, 5000, "new")]
        client, *_ = await self.connect(versions=versions)
        self.assertEqual((await client.fetch(5000))[1], NEW)

    async def test_a_table_that_changes_gets_a_higher_number(self):
        last, tables = self.folder / "content/table", []
        for content, kept in (OLD, None), (OLD, None), (NEW, None), (OLD, None), (OLD, "damaged"), (NEW, "[805306369, 0]"):
            (self.folder / "content/texts/5001").write_bytes(content)
            if kept:
                last.write_text(kept)
            tables.append((await self.connect(KEY))[1])
        self.assertEqual([tables.index(table) for table in tables[:4]], [0, 0, 2, 3])
        self.assertEqual(tables[:4], sorted(tables[:4]))
        for table in tables:
            self.assertAlmostEqual(table - 0x30000000, time.time() / 60, delta=10, msg="by the clock, if nothing else is known")

    async def test_names_what_models_and_maps_need(self):
        names = lambda *ids: "".join(chr(256 + id - 1) + chr(256) + "\0" for id in ids).encode("utf-16-le")
        chunk = lambda kind, body: struct.pack("<II", kind, len(body)) + body
        model = b"ffhd\2" + chunk(3000, names(9)) + chunk(3003, struct.pack("<II", 1, 2) + names(5001, 5000))
        map = b"ffhd\3" + chunk(0x11000002, struct.pack("<IB", 0x29939830, 1) + names(6000))
        (self.folder / "content/texts/6000").write_bytes(model)
        (self.folder / "content/texts/6001").write_bytes(map)
        client, table, _ = await self.connect()
        _, body, _ = await client.fetch(table)
        self.assertEqual(struct.unpack("<16I", body),
                         (0, 5000, 5000, 0, 5001, 5001, 0, 6000, 6000, 5001, 5000, 0, 6001, 6001, 6000, 0))

    async def test_sends_differences_to_who_has_the_older_version(self):
        blocks = lambda *files: subprocess.run([sys.argv[1], *(self.folder / file for file in files)],
                                               check=True, capture_output=True).stdout
        (self.folder / "packed").write_bytes(blocks("new"))
        (self.folder / "difference").write_bytes(blocks("new", "content/texts/5001"))
        self.world.content = [Content(5001, 0x10000001, "new", (), "packed", 5001, "difference")]
        client, *_ = await self.connect()
        whole, other, difference = [await client.fetch(0x10000001, older) for older in (0, 5000, 5001)]
        self.assertEqual(whole, other)
        self.assertEqual((whole[0], whole[2]), (len(NEW), difference[2]))
        self.assertLess(len(whole[1]), len(NEW) / 2)
        self.assertLess(len(difference[1]), 1000)

    async def test_sends_what_was_built_packed(self):
        built = self.folder / "content/texts/5001"
        built.write_bytes(NEW)
        pack = lambda: subprocess.run([sys.argv[1], "-folder", self.folder / "content", self.folder / "content/packed"], check=True)
        pack()
        client, *_ = await self.connect()
        size, body, check = await client.fetch(5001)
        self.assertEqual((size, check), (len(NEW), zlib.crc32(NEW + struct.pack("<I", 5001))))
        self.assertLess(len(body), len(NEW) / 10)
        built.write_bytes(NEW[1:])
        self.assertEqual((await client.fetch(5001))[1], NEW[1:], "not packed yet")
        pack()
        self.assertEqual(len(list(self.folder.glob("content/packed/*"))), 2, "what nobody needs any more goes")
        self.assertLess(len((await client.fetch(5001))[1]), len(NEW) / 10)

    def check_signature(self, body, file, version):
        """What it stands behind."""
        self.assertEqual(body[-4:], b"KySg")
        block = pow(int.from_bytes(body[-260:-4], "little"), keys.RSA_EXPONENT, KEY[0]).to_bytes(256, "big")
        digest = hashlib.sha256(struct.pack("<II", file, version) + body[:-260]).digest()
        self.assertEqual(block[:2] + block[-33:], b"\0\1\x20" + digest)
        return body[:-260]

    async def test_signs_a_program(self):
        self.world.program = {"version": 379381, "path": "new"}
        client, table, program = await self.connect(KEY)
        self.assertEqual(program, 379381)
        self.assertEqual(self.check_signature((await client.fetch(program))[1], 4102, program), NEW)
        body = self.check_signature((await client.fetch(table))[1], 4097, table)
        self.assertEqual(struct.unpack("<10I", body[:40]), (0, 5000, 5000, 0, 5001, 5001, 0, 379381, 4102, 0))
        self.assertEqual(struct.unpack("<I", body[-4:]), (3,))

        client, *_ = await self.connect(KEY, self.folder / "versions")
        (self.folder / "new").write_bytes(b"half of the next one, which is being built")
        self.assertEqual(self.check_signature((await client.fetch(program))[1], 4102, program), NEW)

    async def test_signs_what_all_files_hold(self):
        client, table, _ = await self.connect(KEY)
        body = self.check_signature((await client.fetch(table))[1], 4097, table)
        digest = hashlib.sha256(OLD).digest()
        self.assertEqual(body, struct.pack("<7I", 0, 5000, 5000, 0, 5001, 5001, 0) + 2 * digest + struct.pack("<I", 2))

        # Of what the next build has changed, clients hear by another table.
        (self.folder / "content/texts/5001").write_bytes(NEW)
        self.assertEqual((await client.fetch(5000))[1], OLD)
        with self.assertRaises(asyncio.IncompleteReadError):
            await client.fetch(5001)
        client, new_table, _ = await self.call()
        self.assertNotEqual(new_table, table)
        self.assertIn(hashlib.sha256(NEW).digest(), (await client.fetch(new_table))[1])
        self.assertEqual((await client.fetch(5001))[1], NEW)

    async def test_waits_for_the_client(self):
        client, *_ = await self.connect()
        client.window = 512
        client.send(16, 4, 512)
        self.assertEqual((await client.fetch(5000))[1], OLD)

        client.send(3, 5000, 0)
        client.send(3, 5001, 0)
        await client.receive(5)
        client.send(15)
        sent = client.pending
        while sent < 512:
            sent += len(await client.receive(6))
        self.assertEqual(struct.unpack("<I", await client.receive(15)), (5000,), "no more before it is acknowledged")

    async def test_lets_things_go_wrong(self):
        self.world.faults = [Fault("files.open", "other-program", 1, number=7), Fault("files.data", "damage", 1, bytes=1000),
                             Fault("files.data", "cut", 1, bytes=30000)]
        client, _, program = await self.connect()
        self.assertEqual(program, 7)
        received = b""
        client.send(3, 5000, 0)
        await client.receive(5)
        client.send(16, 4, 1 << 20)
        with self.assertRaises(asyncio.IncompleteReadError):
            while True:
                received += await client.receive(6)
        self.assertGreaterEqual(len(received), 30000)
        self.assertEqual(sum(got != meant for got, meant in zip(received, OLD)), 1)


if __name__ == "__main__":
    unittest.main(argv=sys.argv[:1])
