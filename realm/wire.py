"""Messages on the wire: a 16-bit number and the fields of its format, little-endian, without a length.

tools/messages/messages.py tells how data/messages writes them, and reads it for both.
"""

import math
import re
import socket
import struct
from collections import Counter, defaultdict, deque
from copy import copy
from functools import cache

import coded
from shared import read_messages

ODD_FLOATS = math.inf, -math.inf, math.nan, 1e30, 4.6e-23       # the last one's square has hardly any digits
EDGES = 0, 1 << 8, 1 << 16, 1 << 31         # around which numbers mean nothing, or become others when something is added


def pick_count(random, most):
    """Nothing, as much as there may be, or something between."""
    return random.choice((0, most, random.randint(0, most), min(most, random.randrange(8))))


class Integer:
    empty = 0

    def __init__(self, size):
        self.size = size

    def pack(self, value):
        return (value & (1 << 8 * self.size) - 1).to_bytes(self.size, 'little')

    async def read(self, take):
        return int.from_bytes(await take(self.size), 'little')

    def parse(self, words):
        return int(next(words), 0)

    def any(self, random):
        edge = random.choice(EDGES) + random.randrange(-1, 2)
        return random.choice((random.randrange(64), random.getrandbits(32), edge)) & (1 << 8 * self.size) - 1


class Float:
    empty = 0.0

    def pack(self, value):
        return struct.pack('<f', value)

    async def read(self, take):
        value, = struct.unpack('<f', await take(4))
        if math.isnan(value):
            raise BadMessage('a value that is no number')
        return value

    def parse(self, words):
        return float(next(words))

    def any(self, random):
        return random.choice((random.uniform(-5000, 5000), random.randrange(-1, 64), *ODD_FLOATS))


class Several:
    """A tuple, such as a point or a place."""

    def __init__(self, *fields):
        self.fields = fields
        self.empty = tuple(field.empty for field in fields)

    def pack(self, values):
        return pack(self.fields, values)

    async def read(self, take):
        return await read(self.fields, take)

    def parse(self, words):
        return tuple(field.parse(words) for field in self.fields)

    def any(self, random):
        return tuple(field.any(random) for field in self.fields)


class Block:
    def __init__(self, size):
        self.size = size
        self.empty = bytes(size)

    def pack(self, value):
        assert len(value) == self.size, f'{len(value)} bytes where there are {self.size}'
        return value

    async def read(self, take):
        return await take(self.size)

    def parse(self, words):
        return bytes.fromhex(next(words))

    def any(self, random):
        return random.randbytes(self.size)


# With the largest numbers that it can have.
MARKUP = ('<img=0 size=(2097152,2097152)>', '<img fileId=184320 size=(16384,16384) artSize=(1,1)>', '<quote=4294967295>',
          '<a=4294967295>', '<font=4294967295>', '<indent>', '<li>', '<p>', '<brx>', '</a>', '</li>', '<', '<c=@none>', '[f:"',
          '[sep]', '%str1%', ' three words here ')


class Text:
    empty = ''

    def __init__(self, size):
        self.size = size

    def pack(self, value):
        units = value.encode('utf-16-le', 'surrogatepass')
        assert len(units) // 2 < self.size, f'a text of {len(units) // 2} where there is room for {self.size - 1}'
        return struct.pack('<H', len(units) // 2) + units

    async def read(self, take):
        length = check_count(await take(2), self.size - 1)
        return (await take(2 * length)).decode('utf-16-le', 'surrogatepass')

    def parse(self, words):
        return next(words)

    def any(self, random):
        if random.randrange(4) == 0:        # markup, as far as there is room
            text = coded.plain(''.join(random.choices(MARKUP, k=random.randrange(1, 20))))
            if len(text) < self.size:
                return text
        length = pick_count(random, self.size - 1)
        return ''.join(chr(random.choice((random.randrange(0x100, 0x120), random.randrange(0xD800)))) for _ in range(length))


def split_text(text, most):
    """Into pieces for messages with so much room: some characters take that of two. Readers join the pieces again."""
    units = text.encode('utf-16-le', 'surrogatepass')
    return [units[start:start + 2 * most].decode('utf-16-le', 'surrogatepass') for start in range(0, len(units), 2 * most)]


class Array:
    empty = ()

    def __init__(self, most, size):
        self.most, self.size = most, size

    def pack(self, values):
        assert len(values) <= self.most, f'{len(values)} where {self.most} is the most'
        return struct.pack('<H', len(values)) + b''.join(value.to_bytes(self.size, 'little') for value in values)

    async def read(self, take):
        data = await take(check_count(await take(2), self.most) * self.size)
        if self.size == 1:
            return data
        return [int.from_bytes(data[at:at + self.size], 'little') for at in range(0, len(data), self.size)]

    def parse(self, words):
        return [int(value, 0) for value in parse_list(words)]

    def any(self, random):
        numbers = [Integer(self.size).any(random) for _ in range(64)]
        return random.choices(numbers, k=pick_count(random, self.most))


class Group:
    empty = ()

    def __init__(self, most, fields):
        self.most, self.fields = most, fields

    def pack(self, elements):
        assert len(elements) <= self.most, f'{len(elements)} where {self.most} is the most'
        return bytes([len(elements)]) + b''.join(pack(self.fields, values) for values in elements)

    async def read(self, take):
        return [await read(self.fields, take) for _ in range(check_count(await take(1), self.most))]

    def parse(self, words):
        return [parse(self.fields, element.split(':')) for element in parse_list(words)]

    def any(self, random):
        return [[field.any(random) for field in self.fields] for _ in range(pick_count(random, self.most))]


def pack_address(host, port):
    return struct.pack('<H', socket.AF_INET) + struct.pack('>H', port) + socket.inet_aton(host) + bytes(16)


def pack_bits(numbers):
    """A bit for each, in words."""
    bits = sum(1 << number for number in set(numbers))
    return [bits >> first & 0xFFFFFFFF for first in range(0, bits.bit_length(), 32)]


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


def complete(fields, named):
    """The values of all fields, from those that are told by name: the others are 0 or empty. What a message has several times
    takes a list, and elements of a list are told by name, too."""
    times = Counter(field.name for field in fields)
    assert named.keys() <= times.keys(), f'no field is called {" or ".join(named.keys() - times.keys())}'
    lists = {name: iter(named[name]) for name in named if times[name] > 1}
    values = [next(lists[field.name]) if field.name in lists else named.get(field.name, field.empty) for field in fields]
    return [[complete(field.fields, element) for element in value] if isinstance(field, Group) else value
            for field, value in zip(fields, values)]


def parse_list(words):
    """What is written as 1,2,3 or as [] when there is nothing."""
    word = next(words)
    return word.split(',') if word != '[]' else []


def parse(fields, words):
    """The fields' values from words that somebody has typed."""
    words, values = iter(words), []
    for field in fields:
        try:
            values.append(field.parse(words))
        except StopIteration:
            raise ValueError(f'{field.name} is missing') from None
    if rest := list(words):
        raise ValueError(f'nothing takes {" ".join(rest)}')
    return tuple(values)


POINT = Several(Float(), Float())
WORDS = Integer(4), Float(), POINT, Several(Float(), Float(), Float())
KINDS = {'i': Integer, 'b': Block, 'h': Block, 's': Text, 'a': Array, 'f': lambda size: Float(),
         'w': lambda count, tag=0: WORDS[count], 'p': lambda size: Several(Float(), Float(), Integer(size))}


class Messages:
    """The messages of a protocol, by number and by name."""

    def __init__(self, protocol):
        catalogue = read_messages(protocol)
        self.parts, self.types = catalogue.parts, catalogue.types
        self.from_client, self.from_server, self.names = {}, {}, {}
        self.together = (), b''     # what was sent last to several clients, and how it travels
        self.sent = defaultdict(lambda: deque(maxlen=50))     # the last messages of each number, and values of each kind
        for message in catalogue.messages:
            table = self.from_client if message.direction == 'out' else self.from_server
            table[message.id] = table[message.name] = message.id, self.make(message.fields)
            if message.direction == 'out':
                self.names[message.id] = message.name

    def make(self, fields):
        made = []
        for field in fields:
            numbers = [int(number) for number in re.findall(r'\d+', field.code)]
            if field.code in self.parts:
                made += self.make(self.parts[field.code])
            else:
                one = Group(*numbers, self.make(field.inner)) if field.inner else copy(KINDS[field.code[0]](*numbers))
                one.name, one.kind = field.name, (type(one), self.types.get(field.name, field.name))
                made += [one] * field.times
        return made

    def pack(self, message, *values):
        """A message for the client, by its name or number."""
        number, fields = self.from_server[message]
        self.sent[number].append(values)
        for field, value in zip(fields, values):
            self.sent[field.kind].append(value)
        return struct.pack('<H', number) + pack(fields, values)

    def pack_together(self, messages):
        """Once for all who are told the same, one after the other. Only tuples are remembered: a list could have changed since."""
        if not isinstance(messages, tuple):
            return b''.join(self.pack(*message) for message in messages)
        if messages is not self.together[0]:
            self.together = messages, b''.join(self.pack(*message) for message in messages)
        return self.together[1]

    def make_up(self, message, random, files):
        """A message as it could be: like one that was sent before, with things that there are, or with anything. Its
        values, and how it travels."""
        number, fields = self.from_server[message]
        known = random.choice(self.sent[number] or [None])
        values = []
        for place, field in enumerate(fields):
            others = files if field.kind[1] == 'FileId' else self.sent[field.kind]
            if known and random.randrange(3):
                value = known[place]
            elif others and random.randrange(3):
                value = random.choice(others)
            else:
                value = field.any(random)
            try:
                field.pack(value)
            except (AssertionError, OverflowError, struct.error):     # that thing has no room here
                value = field.any(random)
            values.append(value)
        return values, struct.pack('<H', number) + pack(fields, values)

    async def read(self, take):
        """The name and the fields of the client's next message."""
        number = int.from_bytes(await take(2), 'little')
        if number not in self.from_client:
            raise BadMessage(f'no message has the number {number}')
        return self.names[number], await read(self.from_client[number][1], take)


@cache
def list_game_messages():
    return Messages('game').from_server


def check(message, *values):
    """Whether the game server can send it."""
    pack(list_game_messages()[message][1], values)


def fill(message, /, **named):
    """A message of the game server, as it is sent, from what complete() takes: for those with many fields."""
    return message, *complete(list_game_messages()[message][1], named)
