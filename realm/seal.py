"""Sealed lines: nobody on the way can read what is said there, or change, repeat, move or leave out any of it."""

import asyncio
import functools
import hashlib
import hmac
import secrets
import struct

from wire import BadMessage

GENERATOR = 2
PRIME = int('FFFFFFFFFFFFFFFFC90FDAA22168C234C4C6628B80DC1CD129024E088A67CC74020BBEA63B139B22514A08798E3404DD'     # group 5 of RFC 3526
            'EF9519B3CD3A431B302B0A6DF25F14374FE1356D6D51C245E485B576625E7EC6F44C42E9A637ED6B0BFF5CB6F406B7ED'
            'EE386BFB5A899FA5AE9F24117C4B1FE649286651ECE45B3DC2007CB8A163BF0598DA48361C55D39A69163FA8FD24CF5F'
            '83655D23DCA3AD961C62F356208552BB9ED529077096966D670C354E4ABC9804F1746C08CA237327FFFFFFFFFFFFFFFF', 16)
SIZE = 192          # of a client's value, by which the realm knows that it seals its lines
NONCE = 32          # bytes of the server's, for one line only
HEAD = struct.Struct('<H16s')       # of a record: how long it is, and a check value
MOST = 4096         # bytes of one
CLIENT, SERVER = 0, 1


def make_secret(keys):
    """The private value, which needs no place of its own: copies of older keys are as good."""
    known = keys['credential_secret'].to_bytes(256, 'little')
    return int.from_bytes(hmac.digest(known, b'sealed lines', 'sha256'), 'little')


@functools.cache
def make_mask(secret):
    """A factor that only the realm knows, and what takes it away again once it was raised with the secret."""
    factor = secrets.randbelow(PRIME - 2) + 2
    return [factor, pow(factor, -secret, PRIME)]


def agree(value, secret):
    """On what both sides know then, from the client's value. With some of these, the time that it takes to raise them would tell the
    secret, bit by bit: small numbers on the way are quick."""
    number = int.from_bytes(value, 'little')
    if not 1 < number < PRIME - 1:
        raise BadMessage('a value that anybody could guess')
    mask = make_mask(secret)
    factor, rest = mask
    mask[:] = [each * each % PRIME for each in mask]        # or somebody could try out which values make small numbers with it
    agreed = pow(number * factor, secret, PRIME) * rest % PRIME
    return hmac.digest(value, agreed.to_bytes(SIZE, 'little'), 'sha256')


def stretch(key, text, size):
    """HMAC-SHA-256 of the text and 1, of the text and 2, and so on, which a single round of PBKDF2 is."""
    return hashlib.pbkdf2_hmac('sha256', key, text, 1, size)


class Seal:
    """One direction of a line."""

    def __init__(self, secret, nonce, protocol, speaker):
        keys = stretch(secret, nonce + bytes([protocol, speaker]), 64)
        self.cipher_key, self.check_key = keys[:32], keys[32:]
        self.count = 0          # records so far
        self.heard = b''        # what nobody has taken yet

    def turn(self, data):
        stream = stretch(self.cipher_key, struct.pack('<Q', self.count), len(data))
        return (int.from_bytes(data, 'little') ^ int.from_bytes(stream, 'little')).to_bytes(len(data), 'little')

    def check(self, data):
        return hmac.digest(self.check_key, struct.pack('<QH', self.count, len(data)) + data, 'sha256')[:16]

    def crypt(self, data):
        """As records."""
        records = []
        for start in range(0, len(data), MOST):
            part = self.turn(data[start:start + MOST])
            records += HEAD.pack(len(part), self.check(part)), part
            self.count += 1
        return b''.join(records)

    async def read(self, reader, size):
        while len(self.heard) < size:
            length, check = HEAD.unpack(await reader.readexactly(HEAD.size))
            if not 0 < length <= MOST:
                raise BadMessage('a record that is empty or too long')
            part = await reader.readexactly(length)
            if not hmac.compare_digest(check, self.check(part)):
                raise BadMessage('a record that was changed on the way, or the client has another key')
            self.heard += self.turn(part)
            self.count += 1
            await asyncio.sleep(0)          # everybody else has their turn, as records may be tiny
        taken, self.heard = self.heard[:size], self.heard[size:]
        return taken
