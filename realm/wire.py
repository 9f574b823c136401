"""Messages on the wire: a 16-bit number and the fields of its format, little-endian, without a length.

The tables in messages/ write a format as field codes:

    i4      an integer of 1 to 4 bytes (k4: the same)
    w0 w1   a 32-bit word; w2 and w3 are two and three of them, a tuple. Floats where a float is given
    b16     just so many bytes (h16: the same)
    s32     a text of less than 32 characters
    a8x4    at most 8 integers of 4 bytes, a list; with elements of one byte (a92x1) it is bytes
    g11{..} at most 11 groups of the fields in braces, a list of tuples
"""

import re
import struct
from pathlib import Path


def pack_word(value):
    return struct.pack('<f', value) if isinstance(value, float) else struct.pack('<I', value & 0xFFFFFFFF)


class Integer:
    def __init__(self, size):
        self.size = size

    def pack(self, value):
        return pack_word(value) if isinstance(value, float) else value.to_bytes(self.size, 'little')

    async def read(self, take):
        return int.from_bytes(await take(self.size), 'little')


class Words:
    def __init__(self, count):
        self.count = count

    def pack(self, values):
        assert len(values) == self.count
        return b''.join(map(pack_word, values))

    async def read(self, take):
        return struct.unpack(f'<{self.count}f', await take(4 * self.count))


class Block:
    def __init__(self, size):
        self.size = size

    def pack(self, value):
        assert len(value) == self.size
        return value

    async def read(self, take):
        return await take(self.size)


class Text:
    def __init__(self, size):
        self.size = size

    def pack(self, value):
        units = value.encode('utf-16-le')
        assert len(units) // 2 < self.size
        return struct.pack('<H', len(units) // 2) + units

    async def read(self, take):
        length = check_count(await take(2), self.size - 1)
        return (await take(2 * length)).decode('utf-16-le', 'replace')


class Array:
    def __init__(self, most, size):
        self.most, self.size = most, size

    def pack(self, values):
        assert len(values) <= self.most
        return struct.pack('<H', len(values)) + b''.join(value.to_bytes(self.size, 'little') for value in values)

    async def read(self, take):
        data = await take(check_count(await take(2), self.most) * self.size)
        if self.size == 1:
            return data
        return [int.from_bytes(data[at:at + self.size], 'little') for at in range(0, len(data), self.size)]


class Group:
    def __init__(self, most, fields):
        self.most, self.fields = most, fields

    def pack(self, elements):
        assert len(elements) <= self.most
        return bytes([len(elements)]) + b''.join(pack(self.fields, values) for values in elements)

    async def read(self, take):
        return [await read(self.fields, take) for _ in range(check_count(await take(1), self.most))]


class BadMessage(Exception):
    """The client sent what no message is."""


def check_count(data, most):
    count = int.from_bytes(data, 'little')
    if count > most:
        raise BadMessage(f'a count of {count} where {most} is the most')
    return count


def pack(fields, values):
    assert len(values) == len(fields), f'{len(values)} values for {len(fields)} fields'
    return b''.join(field.pack(value) for field, value in zip(fields, values))


async def read(fields, take):
    return tuple([await field.read(take) for field in fields])


def parse_field(code):
    if code[0] == 'g':
        most, inner = re.fullmatch(r'g(\d+)\{(.*)\}', code).groups()
        return Group(int(most), [parse_field(part) for part in inner.split(',')])
    numbers = [int(number) for number in re.findall(r'\d+', code)]
    if code in ('w0', 'w1'):
        return Integer(4)
    return {'i': Integer, 'k': Integer, 'w': Words, 'b': Block, 'h': Block, 's': Text, 'a': Array}[code[0]](*numbers)


class Messages:
    """The messages of a protocol, from its table in messages/."""

    def __init__(self, name):
        self.from_client, self.from_server = {}, {}
        for line in (Path(__file__).parent / 'messages' / f'{name}.txt').read_text().splitlines():
            if line and not line.startswith('#'):
                sender, number, *codes = line.split()
                table = self.from_client if sender == 'client' else self.from_server
                table[int(number, 16)] = [parse_field(code) for code in codes]

    def pack(self, number, *values):
        return struct.pack('<H', number) + pack(self.from_server[number], values)

    async def read(self, take):
        """The number and the fields of the client's next message."""
        number = int.from_bytes(await take(2), 'little')
        if number not in self.from_client:
            raise BadMessage(f'no message has the number {number:#06x}')
        return number, await read(self.from_client[number], take)
