"""Coded strings: texts as they travel, the same in every language: an entry of data/texts with its parameters."""

from shared import TEXTS

END = '\x01'                 # of a parameter that is a text
FIRST_VALUE, VALUES = 0x100, 0x7F00
MORE = 0x8000                # of all digits but the last
NUMBER, PLAIN, CODED = 0x101, 0x107, 0x10A     # the first parameter of each kind
ANY_TEXT = 8                 # the entry that is its parameter
# What the realm's own people say, and what things there are called. Players read it in their language.
KNOWN = {words: entry for entry, words in TEXTS.items() if 45210 <= entry < 45300}


class Coded(str):
    """A text that is a coded string already."""


def number(value):
    digits = chr(FIRST_VALUE + value % VALUES)
    while value := value // VALUES:
        digits = chr(MORE | FIRST_VALUE + value % VALUES) + digits
    return digits


def text(entry, *parameters):
    """Numbers fill %num1%, %num2% and so on; coded strings and plain texts fill %str1%, %str2% and %str3%."""
    result = number(entry)
    numbers = texts = 0
    for value in parameters:
        if isinstance(value, int):
            result += chr(NUMBER + numbers) + number(value)
            numbers += 1
        else:
            plain = ''.join('\\' * (c in '[\\]') + c for c in value)
            result += chr(CODED + texts) + value + END if isinstance(value, Coded) else chr(PLAIN + texts) + plain + END
            texts += 1
    return Coded(result)


def say(words):
    """In each player's language, if the texts have these words."""
    return text(KNOWN[words]) if words in KNOWN else plain(words)


def plain(words):
    """Any words, in no language's texts."""
    return text(ANY_TEXT, words)
