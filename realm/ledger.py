"""The file of what players have: plain data, from which accounts, their characters and guilds are made again.

It has a line for each account and guild, and its names stay as they are: where the program calls a field otherwise, the lists below
say `name=attribute`. They may get more fields. Whoever changes what one means gives the form another number, and reads the former
ones, too.
"""

import contextlib
import io
import itertools
import json
import pickle
from functools import cache, cached_property

from game_equipment import MatchKind
from game_map import SIDE
from inventory import KINDS, Container, Inventory, Item, Kind, armour
from words import ItCliContainerKind
from world import Account, Character, Guild, World, explain

FORM = 1                    # the number of this one
encode = json.JSONEncoder(check_circular=False).encode


class Record:
    """How things of a class stand in the file: their fields, by how each is written and read. Without that it is the same here and
    there."""
    def __init__(self, make, *fields):
        self.make, self.fields, self.written = make, {}, []
        for names, write, read in fields:
            for name, _, attribute in (name.partition('=') for name in names.split()):
                self.fields[name] = attribute or name, read
                self.written.append((name, attribute or name, write))

    def write(self, thing):
        values = vars(thing)
        return {name: write(values[attribute]) if write else values[attribute]
                for name, attribute, write in self.written} | values.get('unknown', {})

    @cached_property
    def plain(self):
        """How somebody new is written."""
        return self.write(self.make())

    def read(self, written):
        """What an older file doesn't say is as it is for somebody new. What a newer one says besides is kept for the next."""
        thing, called = self.make(), str(written.get('name', ''))
        for name, (attribute, read) in self.fields.items():
            if name in written:
                value = written.pop(name)
                try:
                    vars(thing)[attribute] = read(value) if read else check_value(value, self.plain[name])
                except Exception as reason:
                    reason.add_note(f'"{name}"')
                    reason.add_note(called)
                    raise
        if written:
            thing.unknown = written
        return thing


def check_value(value, plain):
    """Somebody may have typed another one. A tuple is a row of different things; in lists and dictionaries all are like the first."""
    is_row = isinstance(plain, tuple) and len(plain) > 0
    if isinstance(plain, int):
        is_right = isinstance(value, int) and min(plain, 0) <= value < 1 << 32
    else:
        is_right = plain is None or isinstance(value, (list, tuple) if isinstance(plain, tuple) else type(plain))
    if not is_right or is_row and len(value) != len(plain):
        raise ValueError(f'{encode(value)} can\'t stand where others have something like {encode(plain)}')
    if isinstance(plain, (list, tuple, dict)) and plain:
        examples = plain if is_row else itertools.repeat(next(iter(plain.values() if isinstance(plain, dict) else plain)))
        for part, example in zip(value.values() if isinstance(value, dict) else value, examples):
            check_value(part, example)
    return value


def like(example, read=lambda value: value):
    """For what somebody new has nothing of, and what isn't written as it is."""
    return lambda value: read(check_value(value, example))


def by_number(read=None):
    """JSON has only texts as keys."""
    return lambda values: {int(number): read(value) if read else value for number, value in values.items()}


def read_rows(rows):
    return [*map(tuple, rows)]


def read_described(described):
    """All accounts are compared with it."""
    if check_value(described, {}):
        for each in described, *check_value(described.get('character', []), []):
            each['name'].lower()
    return described


def write_kind(kind):
    """There is one of most, which the file describes once. Clothes have a number. What is made for matches costs nothing, and fills many
    an account, so that its whole description stands elsewhere, too."""
    if KINDS.get(kind.name) is kind:
        return kind.name
    if isinstance(kind, MatchKind):
        match_kinds[find_key(kind)] = kind
        return refer_to_match_kind(kind)
    return kind.file if kind == armour(kind.file) else KIND.write(kind)


def find_key(kind):
    return kind.row, kind.improved


@cache
def refer_to_match_kind(kind):
    """Former realms need more than the key."""
    return {'name': kind.name, 'file': kind.file, 'type': kind.type, 'row': kind.row, 'improved': kind.improved}


def write_item(item):
    """`read` knows how most are."""
    return {name: value for name, value in ITEM.write(item).items() if value != PLAIN_ITEM.get(name)}


@cache
def make_plain_kind(make):
    return make('', 0, 0)


def make_kind(described):
    record = MATCH_KIND if 'row' in described else KIND
    plain = vars(make_plain_kind(record.make))
    values = {attribute: check_value(described[name], plain[attribute])
              for name, (attribute, _) in record.fields.items() if name in described}
    return record.make(**{name: tuple(value) if isinstance(value, list) else value for name, value in values.items()})


def read_kind(kind):
    """As it is now, if there still is such a thing."""
    if isinstance(kind, str):
        return KINDS[kind]
    if isinstance(kind, int):
        return armour(kind)
    kind = make_kind(kind)
    return (match_kinds.get(find_key(kind), kind) if isinstance(kind, MatchKind) else kind).renewed


def write_inventory(inventory):
    """Weapon sets say in which container and slot theirs lie."""
    containers = inventory.containers.values()
    return {
        'gold': inventory.gold, 'stored': inventory.stored, 'active': inventory.active,
        'sets': [[item and item.container in containers and (item.container.id, item.slot) or None for item in weapons]
                 for weapons in inventory.sets],
        'containers': [{
            'id': each.id, 'kind': each.kind, 'position': each.position, 'size': len(each.slots), 'bag': each.bag and write_item(each.bag),
            'items': {slot: write_item(item) for slot, item in enumerate(each.slots) if item}} for each in containers]}


def read_inventory(written):
    inventory = Inventory()
    inventory.gold, inventory.stored, inventory.active = (check_value(written[name], 0) for name in ('gold', 'stored', 'active'))
    inventory.containers = {}
    for each in written['containers']:
        bag = each['bag'] and ITEM.read(each['bag'])
        number, *others = (check_value(each[name], 0) for name in ('id', 'kind', 'position', 'size'))
        container = inventory.containers[number] = Container(number, *others, bag)
        for slot, item in each['items'].items():
            item = container.slots[int(slot)] = ITEM.read(item)
            item.container, item.slot = container, int(slot)
    # No next(): where there is none, it would end the list that is read as if that were all.
    inventory.equipment, *_ = (each for each in inventory.containers.values() if each.kind == ItCliContainerKind.EQUIPMENT)
    inventory.sets = [[place and inventory.containers[place[0]].slots[place[1]] for place in weapons] for weapons in written['sets']]
    return inventory


SAME = None, None
BYTES = lambda value: bytes(value).hex(), bytes.fromhex
SET = sorted, lambda values: {*map(int, values)}
NUMBERS, NAMES = (None, like([0])), (None, like(['']))
PAIRS = None, like([(0, 0)], read_rows)
NUMBERED = None, like({'': 0}, by_number())
INVENTORY = write_inventory, read_inventory
KIND_FIELDS = 'name file type value slots dye flags material upgrades kit book pages page part gives teaches called damage armor'

KIND = Record(Kind, (KIND_FIELDS, *SAME))
MATCH_KIND = Record(MatchKind, (KIND_FIELDS + ' row words improved', *SAME))
match_kinds = {}            # those of the accounts that are written or read

ITEM = Record(
    lambda: Item(KINDS['backpack']),
    ('kind', write_kind, read_kind),
    ('quantity color pages', *SAME),
    ('upgrades', lambda kinds: [*map(write_kind, kinds)], lambda kinds: [*map(read_kind, kinds)]))
PLAIN_ITEM = {name: value for name, value in ITEM.write(ITEM.make()).items() if name != 'kind'}

CHARACTER = Record(
    lambda: Character(''),
    ('name described map profession secondary_profession level chapter appearance gold status experience skill_points earned_points '
     'followed title pet left_at town on_mission wins streak visibility', *SAME),
    ('skills company captured', *NUMBERS),
    ('owns', *NAMES),
    ('block summary preferences', *BYTES),
    ('books', *SET),
    ('items bar', *PAIRS),
    ('henchmen', None, like([('', 0, 0, 0)], read_rows)),
    ('ranks quests deeds unused hero_professions', *NUMBERED),
    ('hero_bars', None, like({'': [0]}, by_number())),
    ('seen', lambda maps: {map: f'{cells:x}' for map, cells in maps.items()}, by_number(lambda cells: int(cells, 16))),
    ('modes', lambda modes: [(*ally, mode) for ally, mode in modes.items()],
     like([(0, False, 0)], lambda modes: {(hero, is_pet): mode for hero, is_pet, mode in modes})),
    ('inventory', *INVENTORY),
    ('hero_gear', lambda gear: {hero: write_inventory(each) for hero, each in gear.items()}, by_number(read_inventory)))

ACCOUNT = Record(
    Account,
    ('name region confirmed card banned reason slots renames renamed offers played personal_data', *SAME),
    ('agreed', None, lambda version: version if version is None else check_value(version, 0)),
    ('friends', None, like({'': 0})),
    ('ignored_by', *NAMES),
    ('described', None, read_described),
    ('credential block settings', *BYTES),
    ('skills improvements', *SET),
    ('style_changes', *NUMBERED),
    ('mercenaries', None, like({'': ''}, by_number())),
    ('characters', lambda characters: [*map(CHARACTER.write, characters)], lambda characters: [*map(CHARACTER.read, characters)]),
    ('left', *INVENTORY))

GUILD = Record(
    lambda: Guild('', ''),
    ('name described tag emblem message author hall', *SAME),
    ('members', None, like({'': 0})),
    ('invited', None, like({'': ''})),
    ('holds', *NUMBERS),
    ('guid', *BYTES),
    ('news', None, like([(0, '')], read_rows)),
    ('victories', *NUMBERED),
    ('allies asked', lambda guilds: [guild.guid.hex() for guild in guilds], None))     # until all are read


def write(accounts, guilds, described):
    """Line by line. The last is what the world's file says of guilds."""
    match_kinds.clear()
    yield f'{{"form": {FORM}'
    for name, describe, things in (
            ('kinds', KIND.write, KINDS.values()), ('accounts', ACCOUNT.write, accounts),
            ('match_kinds', MATCH_KIND.write, match_kinds.values()), ('guilds', GUILD.write, guilds), ('described', dict, described)):
        yield f',\n"{name}": ['
        for number, thing in enumerate(things):
            yield (',\n' if number else '\n') + encode(describe(thing))
        yield '\n]'
    yield '}\n'


def read_each(record, things, strays):
    """But for those in which somebody has mistyped something: that would harm others later."""
    for written in things:
        called = str(written.get('name'))
        try:
            thing = record.read(written)
            thing.check()
        except Exception as reason:
            where = filter(None, reversed(getattr(reason, '__notes__', [called])))
            strays.append(f'{", ".join(where)}: {explain(reason)}')
        else:
            yield thing


class Mistyped(Exception):
    """Somebody has mistyped what can't be left out, as everybody needs it."""


@contextlib.contextmanager
def reading(name):
    try:
        yield
    except Exception as reason:
        raise Mistyped(f'"{name}": {explain(reason)}') from reason


def read(text, strays):
    """The second gets the reasons why some are left out."""
    if text.startswith(b'\x80'):
        text = ''.join(write(*read_pickled(text)))
    lists = json.loads(text)
    with reading('form'):
        form = check_value(lists['form'], FORM)
    if form > FORM:
        raise ValueError(f'a newer realm has written it, in form {form}')
    with reading('kinds'):
        for kind in lists['kinds']:         # those that there are no more are still with players
            if kind['name'] not in KINDS:
                KINDS[kind['name']] = read_kind(kind)
    match_kinds.clear()
    with reading('match_kinds'):
        match_kinds.update((find_key(kind), kind) for kind in map(make_kind, lists.get('match_kinds', ())))
    with reading('accounts'):
        accounts = [*read_each(ACCOUNT, lists['accounts'], strays)]
    with reading('guilds'):
        guilds = [*read_each(GUILD, lists['guilds'], strays)]
    if strays and not accounts:
        raise ValueError(strays[0])
    known, shared = {guild.guid.hex(): guild for guild in guilds}, {}
    for guild in guilds:
        guild.asked = [known[guid] for guid in guild.asked if guid in known]
        guild.allies = shared.setdefault(tuple(guild.allies), [known[guid] for guid in guild.allies if guid in known])
    with reading('described'):
        names = {'', *(guild.name.lower() for guild in World.make_former_guilds(lists['described']))}
        for guild in guilds:
            if guild.described.lower() not in names:
                raise KeyError(guild.described)
    return accounts, guilds, lists['described']


# ---------------------------------------------------------------------------------------------- what realms wrote before

class Pickled(pickle.Unpickler):
    """Makes these new and gives them what the file has; nothing else that it names is called."""
    MADE = {('world', 'Account'): ACCOUNT.make, ('world', 'Character'): CHARACTER.make, ('world', 'Guild'): GUILD.make,
            ('inventory', 'Inventory'): Inventory, ('inventory', 'Item'): ITEM.make, ('inventory', 'recall_kind'): make_kind,
            ('inventory', 'Container'): lambda: Container(0, 0, 0, 0)}

    def find_class(self, module, name):
        make = self.MADE[module, name]
        return type(name, (), {'__new__': lambda cls, *values: make(*values)})


def read_pickled(text):
    """They had a set of cells for each map, and didn't say of whom the world's file speaks."""
    accounts, guilds, described = Pickled(io.BytesIO(text)).load()
    for account in accounts:
        names = {values['name'] for values in account.described.get('character', ())}
        for character in account.characters:
            character.described = character.name if character.name in names else ''
            character.company = [*character.company]
            character.seen = {map: sum(1 << row * SIDE + column for column, row in cells) for map, cells in character.seen.items()}
    names = {values['name'] for values in described}
    for guild in guilds:
        guild.described = guild.name if guild.name in names else ''
    return accounts, guilds, described
