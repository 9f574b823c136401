"""The file server: what the build has made, and before that what the realm's file lists.

Each message is {sequence, type, size, body}. The server repeats the sequence of the client's last message, and never has
more under way than the client's window lets it.
"""

import asyncio
import contextlib
import hashlib
import json
import random
import re
import struct
import time
import zlib
from collections import defaultdict
from functools import cache
from pathlib import Path

import ciphers
from connection import FAULTS, Connection, Ended, Silent
from world import Content

HELLO, INFO, REQUEST, HEADER, DATA, ACKNOWLEDGE, KEEP_ALIVE, ALIVE, CANCEL, WINDOW = 0, 2, 3, 5, 6, 7, 8, 9, 15, 16

PREAMBLE = bytes([1, 0, 0, 0, 0])
FIRST_WINDOW = 16384
MOST_WANTED = 1024                  # files at once: clients want a few dozen
PIECES = 1456, 32768                # the client reads small messages in place and gathers large ones

TABLE, PROGRAM = 4097, 4102
PROGRAM_NUMBER = Path(__file__).parents[1] / 'src/Download/Dn/DnVersion.cpp'
PROGRAM_VERSION = int(re.search(r'\{(\d+)\}', PROGRAM_NUMBER.read_text())[1])     # a client with a lower one replaces itself

# Versions share the client's archive with ids: its backups and files under way lie from 0x40000000 up.
NEW_VERSIONS = range(0x10000000, 0x20000000)
COUNTED_VERSIONS = NEW_VERSIONS[len(NEW_VERSIONS) // 2:]     # the realm gives these itself
FIRST_VERSIONS = COUNTED_VERSIONS[:len(COUNTED_VERSIONS) // 2]
TABLE_VERSIONS = range(0x30000000, 0x40000000)

# Chunked files that name others: the chunks of models with names, and how such chunks of maps begin.
MODELS, MAP = (2, 5), 3
MODEL_NAMES = 3003, 3004, 3005, 3008, 3009
MAP_NAMES = struct.pack('<IB', 0x29939830, 1)


def find_needs(path):
    """The files that a model or a map names: textures, sounds, props and the like. A name is an id in two characters."""
    with open(path, 'rb') as file:
        head = file.read(5)
        if head[:4] != b'ffhd' or head[4] not in (*MODELS, MAP):
            return ()
        content = file.read()
    needs, at = [], 0
    while at + 8 <= len(content):       # it may be damaged
        kind, size = struct.unpack_from('<II', content, at)
        body = content[at + 8:at + 8 + size]
        at += 8 + size
        if head[4] == MAP and body.startswith(MAP_NAMES):
            names = body[len(MAP_NAMES):]
        elif head[4] in MODELS and kind in MODEL_NAMES:
            names = body[8:]
        else:
            continue
        letters = 0, *struct.unpack_from(f'<{len(names) // 2}H', names)
        needs += [(high - 256) * 65280 + low - 255
                  for before, low, high in zip(letters, letters[1:], letters[2:]) if not before and low > 255 and high > 255]
    return tuple(dict.fromkeys(needs))


def unpack(form, body):
    """What a client says, once or several times."""
    if not body or len(body) % struct.calcsize(form):
        raise Ended('a message without its end')
    return [*struct.iter_unpack(form, body)]


@cache
def read_once(path, changed):
    return path.read_bytes()


def read_file(path):
    """Once for all who want it, unless it has changed since."""
    return read_once(path, path.stat().st_mtime_ns)


@cache
def check_once(content):
    return zlib.crc32(content)


@cache
def sign_once(program, version, modulus, secret):
    return ciphers.sign_file(program, PROGRAM, version, modulus, secret)


@cache
def digest_once(content):
    return hashlib.sha256(content).digest()


@cache
def digest_file_once(path, changed):
    """Without keeping it in memory: most files nobody wants."""
    return hashlib.sha256(path.read_bytes()).digest()


def store(value, path):
    """Whole or not at all."""
    path.parent.mkdir(parents=True, exist_ok=True)
    new = path.with_name(f'{path.name}.new')
    new.write_text(json.dumps(value))
    new.replace(path)


def number_table(table, path):
    """Clients go by none with a lower number than one that they have had. The file tells which was the last one, and keeps its
    number as long as it's the same; when it is lost, the clock has a higher one."""
    check, version = zlib.crc32(table), TABLE_VERSIONS[int(time.time()) // 60]
    with contextlib.suppress(FileNotFoundError, TypeError, ValueError):
        last, former = json.loads(path.read_text())
        if check == former:
            return last
        version = max(version, last + 1)
    with contextlib.suppress(OSError):
        store((version, check), path)
    return version


def count_versions(files, folder, path):
    """What the files hold. One that was another the last time gets the next number, or clients would keep what they have; and the
    first time all get new ones, since nobody knows what clients have by then. So does one of which clients would make something else
    now: where one can walk on a map depends on the models there, too."""
    try:
        known = {name: (version, check) for name, (version, check) in json.loads(path.read_text()).items()}
    except (FileNotFoundError, AttributeError, TypeError, ValueError):      # a damaged one tells as little as none
        known = {}
    is_first, last = not known, max((version for version, _ in known.values()), default=random.choice(FIRST_VERSIONS))
    contents, expanded = {}, defaultdict(list)
    for made in sorted(folder.glob('*/*-*')):       # by the build, as clients do
        expanded[made.name.partition('-')[0]].append(made)
    for file in files:
        content = file.path.read_bytes()
        check = zlib.crc32(content)
        for made in expanded[file.path.name]:
            check = zlib.crc32(made.read_bytes(), check)
        file.version, former = known.get(file.path.name, (file.id, None if is_first else check))
        if check != former:
            file.version = last = max(last + 1, COUNTED_VERSIONS[0])
        known[file.path.name] = file.version, check
        contents[file.version] = content
    store(known, path)
    return contents


class Library:
    """What there is to send."""

    def __init__(self, world, folder, program_key, program=None, versions=None):
        """What the build made keeps its id as its version, as in the archive that comes with the client, unless the file
        `versions` tells which ones clients have."""
        made = [Content(int(path.name), int(path.name), path) for path in folder.glob('*/*') if path.name.isdigit()]
        self.made = count_versions(made, folder, versions) if versions else {}     # the next build may change the files
        files = {file.id: file for file in sorted(made, key=lambda file: file.id) + world.content}
        for file in world.content:
            if file.version != file.id and file.version not in NEW_VERSIONS:
                raise SystemExit(f'{file.path}: a new version is a number from {NEW_VERSIONS[0]:#x} to {NEW_VERSIONS[-1]:#x}')
            self.made.pop(file.version, None)       # this one is sent in its place
        self.folder, self.packed = world.folder, folder / 'packed'
        self.by_version = {file.version: file for file in files.values()}
        for file in files.values():
            if self.by_version[file.version] is not file:
                raise SystemExit(f'{file.path}: another file has the version {file.version:#x}, too')
        self.ids = list(files)
        self.records = bytes(4) + b''.join(struct.pack(f'<{len(record)}I', *record) for record in map(self.describe, files.values()))
        self.state = zlib.crc32(self.records)           # by which clients know that nothing is new on a map
        self.last_table = versions.with_name(f'{versions.name}.table') if versions else folder / 'table'
        self.digests, self.table_version, self.making = {}, None, asyncio.Lock()
        self.program_key, self.program, self.program_version = program_key, program, PROGRAM_VERSION
        if world.program:
            self.program, self.program_version = self.folder / world.program['path'], world.program['version']
        if versions and self.program and self.program.exists():     # half of the next one would be signed as well
            self.made[self.program_version] = self.sign_program()

    def describe(self, file):
        return file.version, file.id, *file.needs, *find_needs(self.folder / file.path), 0

    async def find_table(self):
        """Its version. It takes a second to make, so that waits until somebody wants files."""
        async with self.making:
            if not self.table_version:
                self.table_version = await asyncio.to_thread(self.make_table)
        return self.table_version

    def make_table(self):
        """With the program that belongs to it, the digests of all files and a signature, without which clients take neither the
        table nor a file."""
        table = self.records
        has_program = bool(self.program and self.program.exists())
        if has_program:
            table += struct.pack('<3I', self.program_version, PROGRAM, 0)
        if self.program_key:
            self.digests = {version: self.find_digest(file) for version, file in self.by_version.items()}
            digests = [*self.digests.values()] + [bytes(32)] * has_program      # a program has a signature of its own
            table += b''.join(digests) + struct.pack('<I', len(digests))
        version = number_table(table, self.last_table)
        self.made[version] = ciphers.sign_file(table, TABLE, version, *self.program_key) if self.program_key else table
        return version

    def find_digest(self, file):
        if file.version in self.made:
            return digest_once(self.made[file.version])
        path = self.folder / file.path
        try:
            return digest_file_once(path, path.stat().st_mtime_ns)
        except FileNotFoundError:       # the next build has deleted it: it comes to nobody
            return bytes(32)

    def sign_program(self):
        return sign_once(read_file(self.program), self.program_version, *self.program_key)

    def read(self, version, older):
        """The content of a file, and what is sent of it to who has an older version."""
        if version in self.made:
            return self.made[version], self.pack(self.made[version])
        if version == self.program_version and self.program:
            signed = self.sign_program()
            return signed, signed
        file = self.by_version.get(version)
        if not file:
            raise Ended(f'no file has the version {version}')
        content = read_file(self.folder / file.path)
        if self.digests and digest_once(content) != self.digests[version]:
            self.table_version = None
            raise Ended(f'{file.path} was built anew since the client got its table of files')
        packed = file.difference if file.older and file.older == older else file.packed
        return content, read_file(self.folder / packed) if packed else self.pack(content)

    def pack(self, content):
        """As the build did, if it is of one: a line that breaks carries a short file where a long one begins anew each time."""
        try:
            return read_file(self.packed / f'of-{check_once(content):08x}-{len(content)}')
        except FileNotFoundError:
            return content


class FileConnection(Connection):
    NAME = 'files'
    STEPS = Connection.STEPS | {'open': FAULTS + ('other-program',), 'header': FAULTS + ('wrong-check', 'forge', 'forge-table'),
                                'data': FAULTS + ('slow', 'damage', 'any')}

    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.server = int((self.writer.get_extra_info('sockname') or ('0',))[0].rpartition('.')[2])
        self.sequence = 0
        self.wanted = asyncio.Queue()
        self.sending = 0            # version of the file on its way
        self.sender = None
        self.window = FIRST_WINDOW
        self.unacknowledged = 0
        self.has_moved = asyncio.Event()
        self.speed = 0              # bytes a second; 0 for no limit

    def end(self):
        if self.sender:
            self.sender.cancel()

    def send(self, kind, body=b''):
        self.writer.write(struct.pack('<BBH', self.sequence, kind, 4 + len(body)) + body)

    async def run(self):
        if await self.reader.readexactly(len(PREAMBLE)) != PREAMBLE:
            raise Ended('no preamble')
        kind, _ = await self.read()
        if kind != HELLO:
            raise Ended('no hello')
        library = self.realm.library
        fault = await self.meet_fault('open')
        table = await library.find_table()
        program = fault.number if fault else library.program_version
        self.send(INFO, struct.pack('<3I12xI', 0, table, program, 0))
        self.sender = asyncio.create_task(self.send_wanted())
        while True:
            kind, body = await self.read()
            if kind == REQUEST:
                for wanted in unpack('<II', body):
                    self.wanted.put_nowait(wanted)
                if self.wanted.qsize() > MOST_WANTED:
                    raise Ended('it wants too much at once')
            elif kind == ACKNOWLEDGE:
                self.acknowledge(*unpack('<I', body)[0])
            elif kind == WINDOW:
                self.window = unpack('<II', body)[0][1]
                self.has_moved.set()
            elif kind == KEEP_ALIVE:
                self.send(ALIVE)
            elif kind == CANCEL:
                self.cancel()
            else:
                raise Ended(f'an unknown message, {kind}')
            await self.writer.drain()
            await self.take_turn()

    async def read(self):
        self.sequence, kind, size = struct.unpack('<BBH', await self.reader.readexactly(4))
        return kind, await self.reader.readexactly(max(size - 4, 0))

    def acknowledge(self, count):
        if count > self.unacknowledged:
            raise Ended(f'acknowledged {count} bytes, but only {self.unacknowledged} were sent')
        self.unacknowledged -= count
        self.has_moved.set()

    def cancel(self):
        while not self.wanted.empty():
            self.wanted.get_nowait()
        self.send(CANCEL, struct.pack('<I', self.sending))

    async def send_wanted(self):
        try:
            while True:
                self.sending, older = await self.wanted.get()
                await self.send_file(self.sending, older)
                self.sending = 0
        except Silent:
            pass                    # only keep-alives are answered from now on
        except (Ended, OSError) as reason:
            self.log(f'closed: {reason}')
            self.writer.close()

    async def send_file(self, version, older):
        content, body = self.realm.library.read(version, older)
        self.log(f'sends {version}, {len(body)} bytes')
        fault = await self.meet_fault('header')
        does = fault and fault.does
        if does == ('forge-table' if version in TABLE_VERSIONS else 'forge'):
            content = body = content[:-1] + bytes([content[-1] ^ 1])
        check = zlib.crc32(struct.pack('<I', version), check_once(content)) ^ (does == 'wrong-check')
        self.send(HEADER, struct.pack('<4I', version, len(content), len(body), check))
        at = 0
        while at < len(body):
            fault = await self.meet_fault('data', at)
            if fault and fault.does == 'any':
                self.send(random.randrange(WINDOW + 2), random.randbytes(random.randrange(64)))
            if fault and fault.does == 'slow':
                self.speed = fault.speed
            size = min(await self.find_room(), PIECES[at > 0])
            if self.speed:
                size = min(size, self.speed // 10 + 1)
                await asyncio.sleep(size / self.speed)
            piece = body[at:at + size]
            if fault and fault.does == 'damage':
                piece = bytes([piece[0] ^ 1]) + piece[1:]
            self.send(DATA, piece)
            self.unacknowledged += len(piece)
            at += len(piece)
            await self.writer.drain()
            await self.take_turn()

    async def find_room(self):
        """How much may follow what is under way; waits until that is something."""
        while self.unacknowledged >= self.window:
            self.has_moved.clear()
            await self.has_moved.wait()
        return self.window - self.unacknowledged
