#!/usr/bin/env python3
"""Prints src/Base/rtl/CharCjk.inc: which national character sets hold each ideograph U+4E00 to U+9FA5.

The table never changes; this is kept to show where its bytes come from.
"""

KOREAN, JAPANESE, TRADITIONAL, SIMPLIFIED, SIMPLIFIED_EXTENDED = 0x01, 0x04, 0x10, 0x40, 0x80

# Big5 lists the common characters first, up to here.
LAST_COMMON_IN_BIG5 = b"\xC6\x7E"


def code(character, encoding):
    """The character's two bytes; nothing when it has none or more, as in the supplements of a set."""
    found = character.encode(encoding, "ignore")
    return found if len(found) == 2 else b""


def flags(character):
    result = 0
    if code(character, "euc_kr"):
        result |= KOREAN
    if code(character, "euc_jp"):
        result |= JAPANESE
    big5 = code(character, "big5")
    # Names take the rare characters of Big5 only where the neighbours use them too.
    if big5 and (big5 <= LAST_COMMON_IN_BIG5 or result):
        result |= TRADITIONAL
    return result | (SIMPLIFIED if code(character, "gb2312") else SIMPLIFIED_EXTENDED)


values = [flags(chr(code_point)) for code_point in range(0x4E00, 0x9FA6)]
for row in range(0, len(values), 24):
    print("".join(f"{value}," for value in values[row:row + 24]))
