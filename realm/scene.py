"""Cinematic scripts from readable lines.

    place 1  300 200                    a point on the ground, by a number; or with its height
    scene 1                             the lines below belong to it
    0.0  look-place 1                   a time in seconds, a command and its values
    0.0  orbit 900 45 20                the eye: how far from there, and in which direction (degrees)
    4.0  orbit 500 200 10 move ease-in up
    1.0  line "Far away" 3

Behind a # stands a remark. `ways` tell how a value gets there from the one before: at once, or "move", perhaps with
"ease-in" or "ease-out"; and a yaw that turns "up" or "down" rather than the shorter way.
"""

import re
import struct

import coded
from words import SceneCommand, SceneWay

WAYS = {'move': SceneWay.MOVES, 'down': SceneWay.TURNS_DOWN, 'up': SceneWay.TURNS_UP, 'ease-in': SceneWay.EASES_IN,
        'ease-out': SceneWay.EASES_OUT}
PREFIX = '<BBBI'             # command, channel, scene, milliseconds

# What the values of each command are: b, w and d have 8, 16 and 32 bits, s is a text, m are ways. Seconds are ms.
VALUES = {
    'wait': 'd', 'clear': 'w', 'black': 'w', 'tint': 'wb',
    'volume': 'bbw', 'sound': 'db', 'music': 'db', 'voice': 'db',
    'sound-of': 'ddb', 'sound-from': 'ddb', 'voice-of': 'ddb',
    'air': 'www', 'shake': 'bd', 'sway': 'bbd',
    'orbit': 'wwbm', 'orbit-back': 'm', 'angle': 'bm', 'angle-back': 'm',
    'rise-to': 'd', 'rise-back': '',
    'look-at': 'bm', 'look-place': 'bm', 'look-over': 'bmb', 'look-back': 'm',
    'follow': 'b', 'line': 'sb', 'fade-actor': 'dbw', 'says': 'ds', 'says-later': 'dss',
    'weapons': 'db', 'play': 'dd', 'loop': 'dd', 'stop': 'd', 'title': 'ssw',
    'effects-in': 'w', 'glow': 'b', 'trails': 'bb', 'effects-out': 'w', 'color': 'bbb',
    'again': 'b',
}


def find_command(word):
    """Its number."""
    return getattr(SceneCommand, word.upper().replace('-', '_'))


def pack(kind, word):
    if kind == 's':
        return (coded.say(word) + '\0').encode('utf-16-le')
    size = {'b': 1, 'w': 2, 'd': 4}[kind]
    return (int(word) & (1 << 8 * size) - 1).to_bytes(size, 'little')


def arguments(kinds, words):
    result = b''
    for kind in kinds:
        if kind == 'm':
            ways = sum(WAYS[words.pop(0)] for _ in list(words) if words and words[0] in WAYS)
            result += bytes([ways])
        else:
            result += pack(kind, words.pop(0))
    assert not words, f'"{words[0]}" is too much'
    return result


def compile(text):
    """The script as servers send it."""
    script, scene, channel = b'\x01', 0, 0
    for number, line in enumerate(text.splitlines(), 1):
        words = [quoted or word for quoted, word in re.findall(r'"([^"]*)"|([^\s"]+)', re.sub(r'#.*', '', line))]
        if not words:
            continue
        first, *rest = words
        try:
            if first == 'scene':
                scene = int(rest[0])
            elif first == 'channel':
                channel = int(rest[0])
            elif first == 'place':
                token, *point = map(int, rest)
                command = SceneCommand.PLACE if len(point) == 3 else SceneCommand.PLACE_ON_GROUND
                script += struct.pack(f'<BB{len(point)}i', command, token, *point)
            else:
                kinds = VALUES[rest[0]]
                script += struct.pack(PREFIX, find_command(rest[0]), channel, scene, round(float(first) * 1000))
                script += arguments(kinds, rest[1:])
        except (AssertionError, IndexError, KeyError, ValueError) as error:
            raise ValueError(f'line {number}, "{line.strip()}": {error}') from error
    return script


def messages(text, actors, scene=1):
    """All that starts a scene, and lets it end. Actors are agents by their number, with their names."""
    script, size = compile(text), 1024
    yield from (('CinematicPiece', script[i:i + size]) for i in range(0, len(script), size))
    yield 'CinematicPiece', b''
    yield from (('CinematicActor', number, agent, coded.plain(name)) for number, (agent, name) in actors.items())
    yield from (('CinematicStart',), ('CinematicScene', scene), ('CinematicMayEnd',))
