"""The ciphers and digests of the protocols."""

import hashlib
import secrets
import struct


def rotate(word, count):
    return (word << count | word >> 32 - count) & 0xFFFFFFFF


def mix_key(key):
    """The 20 bytes that key a connection's cipher: the first five steps of SHA-1 over its 20-byte key."""
    words = struct.unpack('<5I', key.ljust(20, b'\0'))
    a, b, c, d, e = 0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0
    for word in words:
        total = rotate(a, 5) + (b & c | ~b & d) + e + 0x5A827999 + word
        a, b, c, d, e = total & 0xFFFFFFFF, a, rotate(b, 30), c, d
    return struct.pack('<5I', *((word + mixed) & 0xFFFFFFFF for word, mixed in zip(words, (a, b, c, d, e))))


class Rc4:
    """One direction of a connection."""

    def __init__(self, key):
        self.i = self.j = 0
        self.box = list(range(256))
        j = 0
        for i in range(256):
            j = (j + self.box[i] + key[i % len(key)]) % 256
            self.box[i], self.box[j] = self.box[j], self.box[i]

    def crypt(self, data):
        i, j, box, out = self.i, self.j, self.box, bytearray(data)
        for at, byte in enumerate(data):
            i = (i + 1) & 255
            swapped = box[i]
            j = (j + swapped) & 255
            box[i], box[j] = box[j], swapped
            out[at] = byte ^ box[(box[i] + swapped) & 255]
        self.i, self.j = i, j
        return bytes(out)

    async def read(self, reader, size):
        return self.crypt(await reader.readexactly(size)) if size else b''


def digest(data):
    """SHA-1 as the protocols carry it: every group of four bytes is reversed."""
    return struct.pack('<5I', *struct.unpack('>5I', hashlib.sha1(data).digest()))


def credential_digest(account, password):
    lower = ''.join(chr(ord(c) + 32) if 'A' <= c <= 'Z' else c for c in account)
    return digest((password + lower).encode('utf-16-le'))


def challenge_digest(client_value, server_value, credential):
    return digest(struct.pack('<II', client_value, server_value) + credential)


def open_credentials(block, keys):
    """The text that a client encrypted for the store (RSA with OAEP), or nothing when the block is damaged."""
    modulus = keys['modulus']

    def mask(seed, data):
        stream = b''.join(hashlib.sha1(seed + counter.to_bytes(4, 'big')).digest()
                          for counter in range(len(data) // 20 + 1))
        return bytes(a ^ b for a, b in zip(data, stream))

    number = int.from_bytes(block, 'big')
    if number >= modulus:
        return None
    # The secret is never used on what a client chose: the time that it takes would tell it.
    factor = secrets.randbelow(modulus - 2) + 2
    hidden = number * pow(factor, keys['exponent'], modulus) % modulus
    plain = pow(hidden, keys['credential_secret'], modulus) * pow(factor, -1, modulus) % modulus
    plain = plain.to_bytes(len(block), 'big')
    seed = mask(plain[21:], plain[1:21])
    data = mask(seed, plain[21:])
    empty_label, message = data[:20], data[20:].lstrip(b'\0')
    if plain[0] or empty_label != hashlib.sha1().digest() or message[:1] != b'\1':
        return None
    return message[1:].decode('utf-8', 'replace')


# What stands before the digest in a signature, so that it counts as one of SHA-256.
DIGEST_NAME = bytes.fromhex('3031300d060960864801650304020105000420')


def sign_file(data, file, version, modulus, secret):
    """The bytes with a signature as their tail: that they are this version of this file."""
    digest = DIGEST_NAME + hashlib.sha256(struct.pack('<II', file, version) + data).digest()
    block = b'\0\1' + b'\xFF' * (253 - len(digest)) + b'\0' + digest
    signature = pow(int.from_bytes(block, 'big'), secret, modulus)
    return data + signature.to_bytes(256, 'little') + b'KySg'
