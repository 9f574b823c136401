"""What the servers' connections share: opening, messages in and out, and faults on the way."""

import asyncio
import errno
import itertools
import random
import secrets
import socket
import struct
import time
import traceback

import ciphers
import wire


class Ended(Exception):
    """The connection is to be closed."""


class Refused(Exception):
    """What a player asks for doesn't fit what the realm keeps."""

    def __init__(self, reason, is_told=False):
        super().__init__(reason)
        self.is_told = is_told          # the player knows why already


class Silent(Exception):
    """The client gets no answer any more."""


def answers(message):
    """Marks the function that answers a message of the client, whose fields are its parameters."""
    def mark(function):
        function.message = message
        return function
    return mark


def command(word):
    """Marks the function that carries out lines of the chat with this word; its parameters are the words that follow."""
    def mark(function):
        function.word = word
        return function
    return mark


def expect(found, otherwise):
    """What must be there, or true; a player who asks for anything else is refused."""
    if not found:
        raise Refused(otherwise)
    return found


async def carry_out(who, deed):
    """What somebody asks for, or else a line in the log that says why not."""
    try:
        await deed
    except Refused as reason:
        who.log(f'refused: {reason}')


# How a line is noticed that is dead: a silent client is asked after so many seconds, and again and again; it, and whatever it
# was told, may go unanswered for so many milliseconds. The system by itself waits for a quarter of an hour, or for ever.
LIFE_SIGNS = ((socket.SOL_SOCKET, socket.SO_KEEPALIVE, 1), (socket.IPPROTO_TCP, socket.TCP_KEEPIDLE, 30),
              (socket.IPPROTO_TCP, socket.TCP_KEEPINTVL, 10), (socket.IPPROTO_TCP, socket.TCP_USER_TIMEOUT, 60_000))

# What the system says of one in the end.
DEAD_LINE = errno.ETIMEDOUT, errno.EHOSTUNREACH, errno.EHOSTDOWN, errno.ENETUNREACH, errno.ENETDOWN

# What can go wrong at any step.
FAULTS = ('delay', 'cut', 'silence')


class Connection:
    """One client's connection, from its first byte to its end."""
    NAME = ''
    STEPS = {'connect': FAULTS}
    numbers = itertools.count(1)

    def __init__(self, realm, reader, writer):
        self.realm, self.reader, self.writer = realm, reader, writer
        self.label = f'{self.NAME} {next(self.numbers)}'

    @property
    def is_local(self):
        """Whether the client runs on the machine of the realm."""
        (client, *_), (server, *_) = map(self.writer.get_extra_info, ('peername', 'sockname'))
        return client == server or client.startswith('127.')

    def log(self, text):
        print(time.strftime('%H:%M:%S'), f'{self.label}: {text}', flush=True)

    async def serve(self):
        try:
            self.log('connected')
            await self.talk()
        except (Ended, wire.BadMessage) as reason:
            self.log(f'closed: {reason}')
        except (asyncio.IncompleteReadError, ConnectionError):
            self.log('closed by the client')
        except OSError as reason:
            if reason.errno not in DEAD_LINE:
                raise
            self.log(f'closed: {reason.strerror}')
        finally:
            self.end()
            self.writer.close()

    async def talk(self):
        try:
            await self.meet_fault('connect')
            await self.run()
        except Silent:
            self.end()
            while await self.reader.read(4096):
                pass
            raise Ended('the client gave up')

    async def run(self):
        raise NotImplementedError

    def end(self):
        """Stops what the connection does by itself."""

    async def meet_fault(self, step, sent=0):
        """Lets happen what the realm's file wants to go wrong here. What the caller has to do itself is answered."""
        fault = self.realm.world.take_fault(f'{self.NAME}.{step}', sent)
        if not fault:
            return None
        self.log(f'fault at {step}: {fault.does}')
        await asyncio.sleep(fault.seconds)
        if fault.does == 'delay':
            return None
        if fault.does == 'cut':
            raise Ended('cut')
        if fault.does == 'silence':
            raise Silent
        return fault


class MessageConnection(Connection):
    """A connection to the authentication or the game server."""
    PREAMBLE = 0            # how long it is
    LEADING_AWAY = ()       # messages after which the client no longer shows what it did

    def __init_subclass__(cls):
        cls.messages = wire.Messages(cls.NAME)
        members = [member for base in reversed(cls.__mro__) for member in vars(base).values()]
        cls.functions = {member.message: member for member in members if hasattr(member, 'message')}
        cls.commands = {member.word: member for member in members if hasattr(member, 'word')}
        assert cls.functions.keys() <= set(cls.messages.names.values()), 'a function answers what no client sends'
        cls.STEPS = cls.STEPS | {'open': FAULTS + ('refuse', 'wrong-key')} | {
            cls.step(message): FAULTS + ('refuse', 'stray', 'any') for message in cls.messages.names.values()}

    @classmethod
    def step(cls, message):
        return cls.functions[message].__name__ if message in cls.functions else message

    async def run(self):
        for sign in LIFE_SIGNS:
            self.writer.get_extra_info('socket').setsockopt(*sign)
        await self.open()
        while True:
            message, fields = await self.messages.read(self.take)
            answer = self.functions.get(message)
            step = self.step(message)
            self.log(f'got {step}')
            fault = await self.meet_fault(step)
            if fault and fault.does == 'stray':
                self.writer.write(self.outgoing.crypt(struct.pack('<H', fault.number)))
            elif fault:
                self.refuse(fault.code, message, fields)
            elif answer:
                await self.answer(answer, message, fields)
            else:
                self.answer_other(message, fields)
            await self.writer.drain()

    async def answer(self, function, message, fields):
        """A fault of the realm costs this request, and not the connection."""
        try:
            await carry_out(self, function(self, *fields))
        except (Ended, Silent, wire.BadMessage, EOFError, OSError):
            raise
        except Exception:
            traceback.print_exc()
            self.answer_other(message, fields)

    async def open(self):
        """Agrees on a key with the client, who knows the server by its public value."""
        preamble = await self.reader.readexactly(self.PREAMBLE)
        kind, length = await self.reader.readexactly(2)
        public = int.from_bytes(await self.reader.readexactly(length - 2), 'little')
        if kind != 0 or public == 0:
            raise Ended('no key exchange')
        keys = self.realm.keys
        fault = await self.meet_fault('open')
        has_wrong_key = fault and fault.does == 'wrong-key'
        refusal = fault.code if fault and fault.does == 'refuse' else self.admit(preamble)
        if refusal:
            self.writer.write(struct.pack('<BBI', 2, 6, refusal))
            raise Ended(f'refused with {refusal}')
        secret = keys['secret'] + (1 if has_wrong_key else 0)
        shared = pow(public, secret, keys['prime']).to_bytes(64, 'little')
        key = secrets.token_bytes(20)
        self.writer.write(bytes([1, 22]) + bytes(a ^ b for a, b in zip(key, shared)))
        mixed = ciphers.mix_key(key)
        self.incoming, self.outgoing = ciphers.Rc4(mixed), ciphers.Rc4(mixed)
        if has_wrong_key:
            # What a client without the key makes of any message. So many bytes can't all look like good ones.
            self.writer.write(secrets.token_bytes(16384))
            await self.reader.read()
            raise Ended('the client has another key')
        self.greet()

    async def meet_fault(self, step, sent=0):
        fault = await super().meet_fault(step, sent)
        if not fault or fault.does != 'any':
            return fault
        self.send_any(fault.number, random, random.randrange(50) == 0)
        return None

    def send_any(self, count, chance, leads_away):
        """As many messages with fields that could be."""
        names = [name for name in self.messages.from_server
                 if isinstance(name, str) and (leads_away or name not in self.LEADING_AWAY)]
        for name in chance.choices(names, k=count):
            values, packed = self.messages.make_up(name, chance, self.realm.library.ids)
            self.log(f'makes up {name} {values}'[:500])
            self.writer.write(self.outgoing.crypt(packed))

    def send_flood(self, message, count, chance):
        """One kind by the thousand."""
        self.log(f'makes up {count} times {message}')
        for _ in range(count):
            self.writer.write(self.outgoing.crypt(self.messages.make_up(message, chance, self.realm.library.ids)[1]))

    async def take(self, size):
        return self.incoming.crypt(await self.reader.readexactly(size)) if size else b''

    def send(self, message, *fields):
        self.writer.write(self.outgoing.crypt(self.messages.pack(message, *fields)))

    def send_together(self, messages):
        """In one write, so that nothing comes between them."""
        self.writer.write(self.outgoing.crypt(self.messages.pack_together(messages)))

    def admit(self, preamble):
        """0, or the code to refuse the client with."""
        return 0

    def greet(self):
        """The client can read messages now."""

    def answer_other(self, message, fields):
        """A message that has no function of its own."""

    def refuse(self, code, message, fields):
        raise NotImplementedError
