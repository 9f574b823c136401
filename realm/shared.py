"""What stands in the project's data for both clients and servers: tables, messages and texts."""

import re
import sys
from functools import cache
from pathlib import Path

DATA = Path(__file__).parents[1] / 'data'
sys.path += [str(DATA.parent / 'tools' / tool) for tool in ('messages', 'tables')]
from messages import Catalogue, read_words
from tables import Table


@cache
def read_table(name):
    """The rows of data/tables by their numbers; each has its columns by their names."""
    return Table(DATA / 'tables' / f'{name}.txt').read_rows()


@cache
def read_messages(protocol):
    return Catalogue(DATA / 'messages' / f'{protocol}.txt')


def read_lines(language):
    """Number, name if there is one, and words of each text."""
    return re.findall(r'^(\d+)\t(?:([A-Z][A-Z0-9_]*)\t)?(.*)$', (DATA / f'texts/{language}.txt').read_text('utf-8'), re.MULTILINE)


@cache
def read_texts(language):
    """The words of each entry."""
    return {int(entry): words for entry, _, words in read_lines(language)}


def by_id(things):
    """Of two with the same id, one would be missing without a word."""
    found = {}
    for thing in things:
        if found.setdefault(thing.id, thing) is not thing:
            raise SystemExit(f'There are two of {type(thing).__name__} {thing.id}: give one of them a free id')
    return found


TEXTS = read_texts('en')
NAMED_TEXTS = {name: int(entry) for entry, name, _ in read_lines('en') if name}
WORDS = read_words(DATA / 'messages/words.txt')
