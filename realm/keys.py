"""The servers' keys: made once, the private halves kept here, the public halves written into a client's settings."""

import contextlib
import json
import os
import re
import secrets
import zlib

import seal

RSA_EXPONENT = 65537
NAMES = {'generator', 'prime', 'secret', 'public', 'modulus', 'exponent', 'credential_secret'}


def small_primes(end=20000):
    is_open = bytearray([1]) * end
    for n in range(2, end):
        if is_open[n]:
            yield n
            is_open[n * n::n] = bytes(len(range(n * n, end, n)))


def is_prime(n):
    """By Miller and Rabin."""
    odd, twos = n - 1, 0
    while odd % 2 == 0:
        odd, twos = odd // 2, twos + 1
    for _ in range(20):
        x = pow(secrets.randbelow(n - 3) + 2, odd, n)
        if x != 1 and x != n - 1 and not any((x := x * x % n) == n - 1 for _ in range(twos - 1)):
            return False
    return True


def find_prime(bits, safe=False):
    """A safe prime is prime when halved too, and 2 generates a group of just that order."""
    step, rest = (24, 23) if safe else (2, 1)
    unwanted = (0, 1) if safe else (0,)     # remainders: n, or its half, has a small divisor
    while True:
        start = (secrets.randbits(bits) | 3 << (bits - 2)) // step * step + rest
        places = bytearray([1]) * 100000
        for prime in small_primes():
            if step % prime:
                for remainder in unwanted:
                    first = (remainder - start) * pow(step, -1, prime) % prime
                    places[first::prime] = bytes(len(range(first, len(places), prime)))
        for place in range(len(places)):
            n = start + place * step
            if (places[place] and n.bit_length() == bits and pow(2, n - 1, n) == 1
                    and is_prime(n) and (not safe or is_prime(n // 2))):
                return n


def make_pair():
    """A modulus, and the secret exponent that belongs to it."""
    p, q = (find_prime(1024) for _ in range(2))
    while (p - 1) % RSA_EXPONENT == 0 or (q - 1) % RSA_EXPONENT == 0 or p == q:
        p, q = (find_prime(1024) for _ in range(2))
    return p * q, pow(RSA_EXPONENT, -1, (p - 1) * (q - 1))


def make():
    prime = find_prime(512, safe=True)
    secret = secrets.randbits(500)
    modulus, credential_secret = make_pair()
    return {'generator': 2, 'prime': prime, 'secret': secret, 'public': pow(2, secret, prime),
            'modulus': modulus, 'exponent': RSA_EXPONENT, 'credential_secret': credential_secret}


def load(path, make=make):
    """The keys of a file that only its owner may read, made when it is missing."""
    if not path.exists():
        path.parent.mkdir(parents=True, exist_ok=True)
        mine = path.with_suffix(f'.{os.getpid()}')
        mine.unlink(missing_ok=True)        # of a realm that was killed here, and had the same number
        try:
            with open(os.open(mine, os.O_CREAT | os.O_EXCL | os.O_WRONLY, 0o600), 'w') as file:
                json.dump(make(), file)
                file.flush()
                os.fsync(file.fileno())
            os.link(mine, path)
        except FileExistsError:     # another realm that was faster keeps its own
            pass
        finally:
            mine.unlink(missing_ok=True)
    with contextlib.suppress(ValueError):
        keys = json.loads(path.read_text())
        if isinstance(keys, dict) and keys.keys() >= NAMES:
            return keys | {'seal_secret': seal.make_secret(keys)}
        if isinstance(keys, list) and len(keys) == 2:
            return keys
    raise SystemExit(f'{path} is damaged. Put back a copy of it; without one, remove it, and give all players the new Ky.ini')


def check(*numbers):
    return zlib.crc32(''.join(f'{number:X} ' for number in numbers).encode())


def write_settings(keys, program_key, path):
    """Writes the public halves into the section [Keys] of a client's settings, and leaves the rest as it is."""
    lines = {'ExchangeGenerator': keys['generator'], 'ExchangePrime': keys['prime'], 'ExchangePublic': keys['public'],
             'CredentialModulus': keys['modulus'], 'CredentialExponent': keys['exponent'],
             'ProgramModulus': program_key[0], 'ProgramExponent': RSA_EXPONENT}
    lines['KeyCheck'] = check(*lines.values())
    lines['SealPublic'] = public = pow(seal.GENERATOR, keys['seal_secret'], seal.PRIME)
    lines['SealCheck'] = check(public)
    text = former = path.read_text(encoding='utf-8') if path.exists() else ''
    if not re.search(r'^\[Keys\]', text, re.M):
        text += '\n[Keys]\n'
    for name, number in reversed(lines.items()):     # new lines go right below the header
        line = f'{name} = {number:X}'
        text, found = re.subn(rf'^{name} *=.*$', line, text, flags=re.M)
        if not found:
            text = re.sub(r'^\[Keys\].*\n', lambda header: header[0] + line + '\n', text, flags=re.M)
    if text == former:      # a full disk keeps nobody from playing
        return
    changed = path.with_suffix(f'.{os.getpid()}')
    try:
        changed.write_text(text, encoding='utf-8')
        changed.replace(path)     # whole or not at all: the client may be starting
    finally:
        changed.unlink(missing_ok=True)
