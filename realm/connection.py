"""What the servers' connections share: opening, messages in and out, and faults on the way."""

import asyncio
import contextlib
import errno
import functools
import itertools
import os
import random
import secrets
import socket
import struct
import sys
import time
from collections import Counter, deque

import ciphers
import log
import seal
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

# What one address may have open at each server; and how long a client may take until it has said who it is, in seconds.
MOST_LINES, GREETS = 500, 60
MOST_UNREAD = 64 << 20      # bytes that wait for a client, before it is given up: it listens no longer

# Of the realm's time, in seconds: what each client may take at once, and for each second in which it asks for nothing; what a request
# counts for at least, and at most, as one that somebody else would have had to wait for may take long.
MOST_WORK, WORK, LEAST_COST, MOST_COST = 2.0, 0.25, 0.001, 0.05
MOST_ASKED = 16384          # bytes of requests that wait: with twice as many, the line is read no further

# Whoever has taken more of it, at once and for each such second, waits after a request of such clients for as long as that took: several
# who each ask for as much as they may would else leave nothing to everybody else. A request may have waited itself, while others did
# much, and so counts for this at most.
MUCH, LITTLE, MOST_TAKEN = 0.2, 0.05, 0.3

TAKEN = 64                  # lines that a server takes before everybody else has their turn, which costs little

# What can go wrong at any step.
FAULTS = ('delay', 'cut', 'silence')


def is_this_machine(address):
    """Whether it is one of its own."""
    with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as probe:
        try:
            probe.bind((address, 0))
        except OSError as reason:
            return reason.errno == errno.EADDRINUSE         # somebody has all ports of it
    return True


def ask_for_line(host, port, other_host, other_port):
    """Whose line of this machine it is, and as which file they have it open, of which there is none once they have closed it; or None.
    The system finds it at once, however many there are."""
    SOCK_DIAG, SOCK_DIAG_BY_FAMILY, REQUEST, ANY, STATE_AT, FOUND_AT = 4, 20, 1, 0xFFFFFFFF, 17, 80
    LOOPBACK = 1        # the device: it also finds lines that were bound to it, which no other question does
    question = struct.pack('=4BI', socket.AF_INET, socket.IPPROTO_TCP, 0, 0, ANY) + struct.pack('>2H', port, other_port)
    question += b''.join(socket.inet_aton(each).ljust(16, b'\0') for each in (host, other_host)) + struct.pack('=3I', LOOPBACK, ANY, ANY)
    with socket.socket(socket.AF_NETLINK, socket.SOCK_DGRAM, SOCK_DIAG) as system:
        system.send(struct.pack('=I2H2I', 16 + len(question), SOCK_DIAG_BY_FAMILY, REQUEST, 0, 0) + question)
        answer = system.recv(4096)
    kind, = struct.unpack_from('=H', answer, 4)
    LISTENS = 10        # a server at the first end, which may be somebody else's: the system tells of it where that line is gone
    is_found = kind == SOCK_DIAG_BY_FAMILY and answer[STATE_AT] != LISTENS
    return struct.unpack_from('=2I', answer, FOUND_AT) if is_found else None


@functools.cache
def can_ask():
    """Not every system answers: some only list all lines."""
    with contextlib.suppress(OSError), socket.create_server(('127.0.0.1', 0)) as host:
        with socket.create_connection(host.getsockname()) as guest:
            return ask_for_line(*guest.getsockname(), *guest.getpeername()) is not None
    return False


def look_for_line(*ends):
    """The same in those lists, which takes long where somebody has many lines."""
    MAPPED = '0000000000000000FFFF0000'      # the older protocol's address, told in the newer one's
    for path, prefix in ('/proc/net/tcp', ''), ('/proc/net/tcp6', MAPPED):
        wanted = ' '.join(f'{prefix}{int.from_bytes(socket.inet_aton(host), sys.byteorder):08X}:{port:04X}'
                          for host, port in (ends[:2], ends[2:]))
        with contextlib.suppress(FileNotFoundError), open(path, encoding='ascii') as lines:
            for each in lines:
                if f' {wanted} ' in each:
                    return tuple(map(int, each.split()[7:10:2]))
    return None


def find_caller(*ends):
    """The number of the user of this machine who is at the first end, as long as they keep it open."""
    user, file = (ask_for_line if can_ask() else look_for_line)(*ends) or (None, 0)
    return user if file else None       # also if they say nothing more


def find_owner(line):
    """The one at the other end."""
    return find_caller(*line.get_extra_info('peername'), *line.get_extra_info('sockname'))


@contextlib.asynccontextmanager
async def greeting():
    """A client may take its time to say who it is, but not for ever."""
    try:
        async with asyncio.timeout(GREETS):
            yield
    except TimeoutError:
        raise Ended('it does not say who it is') from None


class Server:
    """Lets in one line of each address in turn, and everybody else has theirs in between, as each takes some of the realm's time: somebody
    may call without end, and hang up at once. In the system's queue, such lines would be in the way of others, so all wait here. Each
    user of this machine has a turn instead, as they all may call from each address that it has."""
    def __init__(self, host, port, serve):
        self.is_for_machine = host.startswith('127.')
        self.line = socket.create_server((host, port), backlog=socket.SOMAXCONN)
        self.line.setblocking(False)
        # Lines take that over. Else a message that follows a short one would wait until the client has confirmed that.
        self.line.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        self.serve, self.loop = serve, asyncio.get_running_loop()
        self.waiting, self.has_some = {}, asyncio.Event()       # lines by whose they are
        self.task = self.loop.create_task(self.let_in())
        self.listen()

    def close(self):
        self.task.cancel()
        self.loop.remove_reader(self.line)
        self.line.close()

    def listen(self):
        self.loop.add_reader(self.line, self.take_calls)

    def take_calls(self):
        try:
            for _ in range(TAKEN):
                line, caller = self.line.accept()
                is_from_machine = self.is_for_machine or is_this_machine(caller[0])
                whose = find_caller(*caller, *self.line.getsockname()) if is_from_machine and can_ask() else caller[0]
                lines = self.waiting.setdefault(whose, deque())
                if len(lines) < MOST_LINES:
                    lines.append(line)
                    self.has_some.set()
                else:
                    line.close()
        except (BlockingIOError, ConnectionError):          # these were all, or one is gone
            pass
        except OSError:         # there is no room for more
            self.loop.remove_reader(self.line)
            self.loop.call_later(1, self.listen)

    async def let_in(self):
        while await self.has_some.wait():
            for whose, lines in list(self.waiting.items()):
                line = lines.popleft()
                if not lines:
                    del self.waiting[whose]
                ends = asyncio.StreamReaderProtocol(asyncio.StreamReader(limit=MOST_ASKED), self.serve)
                with contextlib.suppress(OSError):          # that one is gone
                    await self.loop.connect_accepted_socket(lambda ends=ends: ends, line)
            if not self.waiting:
                self.has_some.clear()


class Connection:
    """One client's connection, from its first byte to its end."""
    NAME = ''
    opened = Counter()      # how many lines are open, by the server's name and whose they are
    queues = {}             # the lock with which the lines of each of them take turns
    user = None             # the number of the one whose client it is, if that is another one of this machine
    is_closed = False       # by the realm; a client that hangs up may have said before that it leaves
    STEPS = {'connect': FAULTS}
    server = 0              # the last number of its address, where there are several of a kind
    numbers = itertools.count(1)

    def __init__(self, realm, reader, writer):
        self.realm, self.reader, self.writer = realm, reader, writer
        self.label = f'{self.NAME} {next(self.numbers)}'
        self.unsent = []        # what waits to be said together

    @property
    def is_local(self):
        """Whether the client runs on the machine of the realm, which may have several addresses, and belongs to who has started it."""
        return is_this_machine(self.address) and find_owner(self.writer) == os.getuid()

    @property
    def address(self):
        return (self.writer.get_extra_info('peername') or ('',))[0]     # none when it is closed already

    @property
    def whose(self):
        """Whom limits and turns are for: an address, or another user of this machine, who has the same ones as who has started it."""
        return self.address if self.user is None else f'user {self.user}'

    @property
    def is_anothers(self):
        """Whether it comes from another user of this machine, to a realm on loopback addresses: that is for who has started it, as
        everybody knows the passwords of its accounts. One can call there from any address that the machine has."""
        own_address = (self.writer.get_extra_info('sockname') or ('',))[0]
        if self.address.startswith('127.'):
            return find_owner(self.writer) not in (None, os.getuid())
        return own_address.startswith('127.') and find_owner(self.writer) != os.getuid()

    @property
    def has_hung_up(self):
        """Whether the client has closed the line, though some of what it said before may still wait here."""
        ESTABLISHED = b'\1'
        line = self.writer.get_extra_info('socket')
        return self.writer.is_closing() or line.getsockopt(socket.IPPROTO_TCP, socket.TCP_INFO, 1) != ESTABLISHED

    def log(self, text, kind=None):
        """On one line, whatever players call themselves. What one function says is alike, unless it tells of kinds."""
        if not text.isprintable():
            text = ''.join(sign if sign.isprintable() else ascii(sign)[1:-1] for sign in text)
        log.tell(self.address, kind or sys._getframe(1).f_code, f'{self.label}: {text}')

    async def serve(self):
        if not self.address:        # the client is gone already
            return self.close()
        if self.is_anothers:
            self.log('closed: it is another user\'s')
            self.close()
            return
        if is_this_machine(self.address) and (user := find_owner(self.writer)) != os.getuid():
            self.user = user
        line = self.NAME, self.whose
        self.opened[line] += 1
        self.queue = self.queues.setdefault(line, asyncio.Lock())
        try:
            self.log('connected')
            if self.opened[line] > MOST_LINES:
                raise Ended(f'{self.whose} has too many connections')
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
            self.opened[line] -= 1
            if not self.opened[line]:
                del self.opened[line], self.queues[line]
            self.end()
            self.close()

    def close(self):
        self.is_closed = True
        self.writer.close()

    async def take_turn(self):
        """One for all lines of somebody, after everybody else's: whoever opens many of them, and asks for much, has no more."""
        async with self.queue:
            await asyncio.sleep(0)

    async def talk(self):
        for sign in LIFE_SIGNS:
            self.writer.get_extra_info('socket').setsockopt(*sign)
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
        fault = self.realm.world.take_fault(f'{self.NAME}.{step}', sent, self.server)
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
    PROTOCOL = 0            # which sealed lines are for
    HIDES = False           # whether clients show there, and not before, what lets them in
    LEADING_AWAY = ()       # messages after which the client no longer shows what it did
    rests_until = 0.0       # those who ask for much, by time.monotonic(), at all servers
    agrees_from = 0.0       # on the next key, in the same way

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
        await self.open()
        left, spare = MOST_WORK, MUCH
        while True:
            silent_since = time.monotonic()
            message, fields = await self.messages.read(self.take)
            silence = time.monotonic() - silent_since
            left, spare = min(left + WORK * silence, MOST_WORK), min(spare + LITTLE * silence, MUCH)
            await self.take_turn()
            while spare < 0 and (rest := MessageConnection.rests_until - time.monotonic()) > 0:
                await asyncio.sleep(rest)
            if self.is_closed:
                raise Ended('somebody else has its place')
            began = time.thread_time()
            answer = self.functions.get(message)
            step = self.step(message)
            self.log(f'got {step}', step)
            fault = await self.meet_fault(step)
            if fault and fault.does == 'stray':
                self.write(struct.pack('<H', fault.number))
            elif fault:
                self.refuse(fault.code, message, fields)
            elif answer:
                await self.answer(answer, message, fields)
            else:
                self.answer_other(message, fields)
            cost = min(time.thread_time() - began, MOST_TAKEN)
            left, spare = left - min(max(cost, LEAST_COST), MOST_COST), spare - cost
            if spare < 0:
                MessageConnection.rests_until = time.monotonic() + cost
            is_behind = not (self.writer.transport.is_reading() or self.writer.is_closing())
            if left < 0 or is_behind:
                raise Ended('it asks for too much at once')
            self.flush()
            await self.writer.drain()

    async def answer(self, function, message, fields):
        """A fault of the realm costs this request, and not the connection."""
        try:
            await carry_out(self, function(self, *fields))
        except (Ended, Silent, wire.BadMessage, EOFError, OSError):
            raise
        except Exception as fault:
            log.tell_fault(fault)
            self.answer_other(message, fields)

    async def open(self):
        """Agrees on a key with the client, who knows the server by its public value."""
        async with greeting():
            # At once: whoever reads the line could say the same, and be faster with what follows.
            refusal = self.admit(await self.reader.readexactly(self.PREAMBLE))
            kind, length = await self.reader.readexactly(2)
            value = await self.reader.readexactly(max(length - 2, 0))
        if kind != 0 or not any(value):
            raise Ended('no key exchange')
        fault = await self.meet_fault('open')
        has_wrong_key = fault and fault.does == 'wrong-key'
        is_sealed = len(value) == seal.SIZE
        if is_sealed:
            await self.agree_on_key(self.start_seals, value, has_wrong_key)
            if self.HIDES:
                if not refusal:
                    raise Ended('others could see what lets it in')
                async with greeting():
                    refusal = self.admit(await self.take(self.PREAMBLE))
        refusal = fault.code if fault and fault.does == 'refuse' else refusal
        if is_sealed:
            self.writer.write(self.outgoing.crypt(struct.pack('<I', refusal)))
        elif refusal:
            self.writer.write(struct.pack('<BBI', 2, 6, refusal))
        if refusal:
            raise Ended(f'refused with {refusal}')
        if not is_sealed:
            await self.agree_on_key(self.start_ciphers, value, has_wrong_key)
        if has_wrong_key:
            # What a client without the key makes of any message. So many bytes can't all look like good ones.
            self.writer.write(secrets.token_bytes(16384))
            await self.reader.read()
            raise Ended('the client has another key')
        self.greet()

    async def agree_on_key(self, start, value, has_wrong_key):
        """Takes longer than most of what clients ask for, and anybody can ask for it. So it has half of the realm's time at most."""
        async with self.queue:
            while (rest := MessageConnection.agrees_from - time.monotonic()) > 0:
                await asyncio.sleep(rest)
            began = time.thread_time()
            start(value, 1 if has_wrong_key else 0)
            MessageConnection.agrees_from = time.monotonic() + time.thread_time() - began

    def start_seals(self, value, error):
        secret, nonce = seal.agree(value, self.realm.keys['seal_secret'] + error), secrets.token_bytes(seal.NONCE)
        self.incoming, self.outgoing = (seal.Seal(secret, nonce, self.PROTOCOL, speaker) for speaker in (seal.CLIENT, seal.SERVER))
        self.writer.write(bytes([1, 2 + len(nonce)]) + nonce)

    def start_ciphers(self, value, error):
        """For clients with older settings."""
        keys, key = self.realm.keys, secrets.token_bytes(20)
        shared = pow(int.from_bytes(value, 'little'), keys['secret'] + error, keys['prime']).to_bytes(64, 'little')
        self.writer.write(bytes([1, 22]) + bytes(a ^ b for a, b in zip(key, shared)))
        mixed = ciphers.mix_key(key)
        self.incoming, self.outgoing = ciphers.Rc4(mixed), ciphers.Rc4(mixed)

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
            self.write(packed)

    def send_flood(self, message, count, chance):
        """One kind by the thousand."""
        self.log(f'makes up {count} times {message}')
        self.flush()
        for _ in range(count):
            self.writer.write(self.outgoing.crypt(self.messages.make_up(message, chance, self.realm.library.ids)[1]))

    async def take(self, size):
        return await self.incoming.read(self.reader, size)

    def send(self, message, *fields):
        self.write(self.messages.pack(message, *fields))

    def send_together(self, messages):
        """So that nothing comes between them."""
        self.write(self.messages.pack_together(messages))

    def write(self, packed):
        """With all else that is said in this step: a fight of many has much to tell to each."""
        if not self.unsent:
            asyncio.get_running_loop().call_soon(self.flush)
        self.unsent.append(packed)

    def flush(self):
        """Nothing to a line that has ended, of which others hear a little later, and not for ever to somebody who doesn't listen."""
        packed, self.unsent = b''.join(self.unsent), []
        if not packed or self.writer.is_closing():
            return
        self.writer.write(self.outgoing.crypt(packed))
        if self.writer.transport.get_write_buffer_size() > MOST_UNREAD:
            self.log('does not listen any more')
            self.writer.transport.abort()

    def close(self):
        self.flush()
        super().close()

    def admit(self, preamble):
        """0, or the code to refuse the client with."""
        return 0

    def greet(self):
        """The client can read messages now."""

    def answer_other(self, message, fields):
        """A message that has no function of its own."""

    def refuse(self, code, message, fields):
        raise NotImplementedError
