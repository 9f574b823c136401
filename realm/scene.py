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

WAYS = {'move': 1, 'down': 2, 'up': 4, 'ease-in': 8, 'ease-out': 16}
PREFIX = '<BBBI'             # command, channel, scene, milliseconds

# Number, and what its values are: b, w and d have 8, 16 and 32 bits, s is a text, m are ways. Seconds are ms.
COMMANDS = {
    'wait': (1, 'd'), 'clear': (10, 'w'), 'black': (11, 'w'), 'tint': (12, 'wb'),
    'volume': (13, 'bbw'), 'sound': (14, 'db'), 'music': (16, 'db'), 'voice': (18, 'db'),
    'sound-of': (15, 'ddb'), 'sound-from': (17, 'ddb'), 'voice-of': (19, 'ddb'),
    'air': (20, 'www'), 'shake': (21, 'bd'), 'sway': (22, 'bbd'),
    'orbit': (23, 'wwbm'), 'orbit-back': (24, 'm'), 'angle': (25, 'bm'), 'angle-back': (26, 'm'),
    'rise-to': (27, 'd'), 'rise-back': (28, ''),
    'look-at': (29, 'bm'), 'look-place': (30, 'bm'), 'look-over': (31, 'bmb'), 'look-back': (32, 'm'),
    'follow': (33, 'b'), 'line': (34, 'sb'), 'fade-actor': (37, 'dbw'), 'says': (40, 'ds'), 'says-later': (41, 'dss'),
    'weapons': (44, 'db'), 'play': (50, 'dd'), 'loop': (51, 'dd'), 'stop': (54, 'd'), 'title': (76, 'ssw'),
    'effects-in': (82, 'w'), 'glow': (83, 'b'), 'trails': (84, 'bb'), 'effects-out': (85, 'w'), 'color': (86, 'bbb'),
    'again': (90, 'b'),
}
PLACE, PLACE_ON_GROUND = 8, 9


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
                command = PLACE if len(point) == 3 else PLACE_ON_GROUND
                script += struct.pack(f'<BB{len(point)}i', command, token, *point)
            else:
                command, kinds = COMMANDS[rest[0]]
                script += struct.pack(PREFIX, command, channel, scene, round(float(first) * 1000))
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
