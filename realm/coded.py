"""Coded strings: texts as they travel, the same in every language: an entry of data/texts with its parameters."""

import re

from shared import TEXTS, read_texts
from texts import TEXT_LINE_BREAK, TEXT_STRING
from words import LangId

END = '\x01'                 # of a parameter that is a text
AND = '\x02'                 # between two texts
FIRST_VALUE, VALUES = 0x100, 0x7F00
MORE = 0x8000                # of all digits but the last
NUMBER, PLAIN, CODED = 0x101, 0x107, 0x10A     # the first parameter of each kind
LANGUAGES = {LangId.ENGLISH: 'en', LangId.KOREAN: 'ko', LangId.FRENCH: 'fr', LangId.GERMAN: 'de', LangId.ITALIAN: 'it',
             LangId.SPANISH: 'es', LangId.CHINESE_TRADITIONAL: 'zh-Hant', LangId.CHINESE_SIMPLIFIED: 'zh-Hans', LangId.JAPANESE: 'ja',
             LangId.POLISH: 'pl', LangId.RUSSIAN: 'ru'}     # files of data/texts


def without_tags(words):
    """As a single thing is called, without what only a sentence around it asks for."""
    return re.sub(r'\[[^]]*\]', '', words)


# What the realm's own people say, what they, things and places there are called, and heroes. Players read it in their language.
KNOWN = {without_tags(words): entry for entry, words in TEXTS.items()
         if 45001 <= entry < 45400 or 45890 <= entry < 45903 or 16420 <= entry < 16508}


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
            plain = ''.join('\\' * (c in '[\\]') + c for c in value if c >= ' ' or c == '\n')     # else players could say any text
            result += chr(CODED + texts) + value + END if isinstance(value, Coded) else chr(PLAIN + texts) + plain + END
            texts += 1
    return Coded(result)


def lines(*texts):
    """Below each other."""
    return Coded((AND + number(TEXT_LINE_BREAK) + AND).join(texts))


def say(words):
    """In each player's language, if the texts have these words."""
    if isinstance(words, Coded):
        return words
    return text(KNOWN[words]) if words in KNOWN else plain(words)


def list_names(name):
    """What somebody is called in any language."""
    return {name, *(without_tags(read_texts(language).get(KNOWN[name], name)) for language in LANGUAGES.values() if name in KNOWN)}


def plain(words):
    """Any words, in no language's texts."""
    return text(TEXT_STRING, words)


def translate(language, entry, words):
    """What only travels as plain text: an entry with the words in it, in the language of who reads it."""
    said = read_texts(LANGUAGES.get(language, 'en')).get(entry) or TEXTS[entry]
    return said.replace('%str1%', words)
