"""The file server: the content that the realm's file lists, sent uncompressed.

Each message is {sequence, type, size, body}. The server repeats the sequence of the client's last message.
"""

import asyncio
import struct
import zlib

from connection import FAULTS, Connection, Ended, Silent

HELLO, INFO, REQUEST, HEADER, DATA, KEEP_ALIVE, ALIVE, CANCEL = 0, 2, 3, 5, 6, 8, 9, 15

PREAMBLE = bytes([1, 0, 0, 0, 0])
DEPENDENCIES = 4097                 # id of the table of all files
DEPENDENCIES_VERSION = 5001
EXECUTABLE_VERSION = 379380         # the client's own; with any other it would replace itself
PIECES = (1456, 32768)              # the client reads small messages in place and gathers large ones


class FileConnection(Connection):
    NAME = 'files'
    STEPS = Connection.STEPS | {'open': FAULTS, 'header': FAULTS + ('wrong-check',), 'data': FAULTS}

    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.sequence = 0
        self.wanted = asyncio.Queue()
        self.sending = 0            # version of the file on its way
        self.sender = None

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
        await self.meet_fault('open')
        self.send(INFO, struct.pack('<3I12xI', 0, DEPENDENCIES_VERSION, EXECUTABLE_VERSION, 0))
        self.sender = asyncio.create_task(self.send_wanted())
        while True:
            kind, body = await self.read()
            if kind == REQUEST:
                self.request(body)
            elif kind == KEEP_ALIVE:
                self.send(ALIVE)
            elif kind == CANCEL:
                self.cancel()

    async def read(self):
        self.sequence, kind, size = struct.unpack('<BBH', await self.reader.readexactly(4))
        return kind, await self.reader.readexactly(max(size - 4, 0))

    def request(self, body):
        """Wants files by their versions; the older versions that the client has don't matter here."""
        for version, _older in struct.iter_unpack('<II', body):
            self.wanted.put_nowait(version)

    def cancel(self):
        while not self.wanted.empty():
            self.wanted.get_nowait()
        self.send(CANCEL, struct.pack('<I', self.sending))

    async def send_wanted(self):
        try:
            while True:
                self.sending = await self.wanted.get()
                await self.send_file(self.sending)
                self.sending = 0
        except Silent:
            pass                    # only keep-alives are answered from now on
        except (Ended, OSError) as reason:
            self.log(f'closed: {reason}')
            self.writer.close()

    async def send_file(self, version):
        data = self.content(version)
        self.log(f'sends {version}, {len(data)} bytes')
        fault = await self.meet_fault('header')
        check = zlib.crc32(data + struct.pack('<I', version)) ^ (1 if fault and fault.does == 'wrong-check' else 0)
        self.send(HEADER, struct.pack('<4I', version, len(data), len(data), check))
        at = 0
        while at < len(data):
            await self.meet_fault('data')
            size = PIECES[at > 0]
            self.send(DATA, data[at:at + size])
            await self.writer.drain()
            at += size

    def content(self, version):
        world = self.realm.world
        if version == DEPENDENCIES_VERSION:
            entries = [struct.pack(f'<{3 + len(entry.needs)}I', entry.version, entry.id, *entry.needs, 0)
                       for entry in world.content]
            return bytes(4) + b''.join(entries)
        entry = next((entry for entry in world.content if entry.version == version), None)
        if not entry:
            raise Ended(f'no file has the version {version}')
        return (world.folder / entry.path).read_bytes()
