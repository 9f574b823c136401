#!/usr/bin/env python3
"""Makes C++ tables of the game's constant data, and checks that they fit together.

    tables.py FOLDER OUT [TextNames.h]      for each FOLDER/Name.txt the file OUT/Name.inc with the array NAME

A table file begins with what its rows are, and then has one row a line:

    # Comments and empty lines may stand anywhere.
    type    ConstThing                  the rows' type in C++: a structure, or a plain type if there is one column
    rows    40                          how many there are; those that aren't given consist of the defaults
    column  id       index              the row's own number
    column  level    1..20      1       name (as in the structure, in its order), kind, default
    column  map      Map?       none    a row of another table, or none
    column  name     text               no default: each row must give it
    column  parts[4] file       0       an array; what a row doesn't give of it is the default
    column  icon     file      7000+    each row that is given has 7000 + its number
    column  spells[] Skill              a list of any length, a std::span in C++; empty by default

    row     level name                  the columns that the following rows give, in order
    0       5     1041                  one row
    1..9    2     1042+                 rows 1 to 9; a value with a plus goes up by one with each row
    5       3     1046                  a single row may change one that a range has given
    12      -     1060  parts=7,8..10   - is the default; other columns are given by name

A line that ends in a comma goes on in the next one.

Rows may count from another number than 0:  rows 128..261. Where code names rows, a column of the kind "constant" has these
names, and names.py makes a header of them; the row behind USE_SKILL is USE_SKILL+1 for other tables.

Rows that belong to a grid are numbered by it:  rows 3x40  makes 120 of them, and 1:5 is row 45, 0..2:5 or *:5 the fifth
in each of the three.

Kinds: LOW..HIGH, int, bits (32 of them, unsigned), float, text (its name in en.txt, or its number), file (an id in the
archive), filename (the same as an archive name), string ("..." in UTF-16), utf8 ("..." in UTF-8), index, constant,
the names of tables, and LOW..HIGH/TABLE for such numbers or, by its name, a row there.
"""
import math
import re
import sys
from pathlib import Path

from looks import BadLooks, give_looks

TEXT_NONE = 100267
TEXT_NAMES = {}
TOKEN = re.compile(r'(?:[A-Za-z_]\w*=)?(?:"(?:[^"\\]|\\.)*"(?:,(?="))?|[^\s"#])+')
ELEMENTS = {"text": "TextId", "filename": "const char16_t*", "string": "const char16_t*"}     # of lists, in C++
# The types of tables' numbers, where they have one of their own.
IDS = {"Attrib": "AttributeId", "Effect": "EffectId", "file": "FileId", "Hero": "HeroId", "Mission": "MapId",
       "Profession": "ProfessionId", "Skill": "SkillId", "Title": "TitleId"}
ESCAPES = {"n": "\n", "t": "\t", '"': '"', "\\": "\\"}


class BadTable(Exception):
    pass


def integer(text):
    try:
        return int(text, 0)
    except ValueError:
        raise BadTable(f"'{text}' is no number")


def spread(text):
    """3..5 as 3, 4 and 5."""
    match = re.fullmatch(r"(\d+)\.\.(\d+)", text)
    return [str(i) for i in range(int(match[1]), int(match[2]) + 1)] if match else [text]


def constant_name(name):
    """SKILL_TYPE for SkillType."""
    return re.sub(r"(?<=[a-z0-9])(?=[A-Z])", "_", name).upper()


def count_up(text, step):
    """A value such as 1042+ or MONDAY+ for one of several rows."""
    if re.fullmatch(r"\d+\+", text):
        return str(integer(text[:-1]) + step)
    return f"{text}{step}" if re.fullmatch(r"[A-Z]\w*\+", text) else text


def text_number(text):
    """The number of a text that may be given by its name, or counted on from there."""
    match = re.fullmatch(r"([A-Z]\w*)(?:\+(\d+))?", text)
    if not match:
        return integer(text)
    if match[1] not in TEXT_NAMES:
        raise BadTable(f"no text is named {match[1]}")
    return TEXT_NAMES[match[1]] + int(match[2] or 0)


def unquote(text):
    if len(text) < 2 or text[0] != '"' or text[-1] != '"':
        raise BadTable(f"{text} is no text in quotes")
    return re.sub(r"\\(.)", lambda match: ESCAPES.get(match[1], match[0]), text[1:-1])


def id_literal(table, value):
    kind = IDS.get(table)
    if not kind:
        return f"{value}u" if value > 2**31 - 1 else str(value)
    return f"{kind}{{{value}}}" if value else kind + "{}"


def wide_literal(units):
    """UTF-16 words; hexadecimal ones stand alone, since any digit that follows would belong to them."""
    return " ".join(f'u"{chr(u)}"' if 32 <= u < 127 and u not in (34, 92) else f'u"\\x{u:04x}"' for u in units) or 'u""'


def narrow_literal(data):
    return '"' + "".join(chr(b) if 32 <= b < 127 and b not in (34, 63, 92) else f"\\{b:03o}" for b in data) + '"'


def find_table(tables, name):
    if name not in tables:
        raise BadTable(f"there is no table {name}")
    return tables[name]


class Column:
    def __init__(self, table, name, kind, default):
        match = re.fullmatch(r"(\w+)(?:\[(\d*)\])?", name)
        if not match:
            raise BadTable(f"'{name}' is no name of a column")
        self.table, self.name, self.kind, self.default = table, match[1], kind, default
        self.is_list = match[2] == ""
        self.size = int(match[2]) if match[2] else 0

    def literal(self, text, row, tables):
        """One value as C++ has it."""
        kind = self.kind
        if kind == "index":
            return id_literal(self.table, row)
        if text == "none" and kind in ("string", "utf8"):
            return "nullptr"
        if kind == "string":
            data = unquote(text).encode("utf-16-le")
            return wide_literal(int.from_bytes(data[i : i + 2], "little") for i in range(0, len(data), 2))
        if kind == "utf8":
            return narrow_literal(unquote(text).encode())
        if kind == "float":
            try:
                return repr(float(text)) + "f"
            except ValueError:
                raise BadTable(f"'{text}' is no number")
        none = None
        if kind == "text":
            low, high, none = 0, TEXT_NONE, TEXT_NONE
        elif kind == "int":
            low, high = -(2**31), 2**31 - 1
        elif kind in ("bits", "file", "filename"):
            low, high, none = 0, 2**32 - 1, 0
        elif ".." in kind:
            kind, _, named = kind.partition("/")
            low, high = map(integer, kind.split(".."))
            if named and not text.isdecimal():
                table = find_table(tables, named)
                text, low, high = str(table.find_row(text)), table.first, table.first + table.rows - 1
        else:
            table = find_table(tables, kind.rstrip("?"))
            none = table.first + table.rows
            low, high = table.first, none if kind.endswith("?") else none - 1
        if text == "none" and none is not None:
            value = none
        else:
            value = text_number(text) if kind == "text" else integer(text)
        if not low <= value <= high:
            raise BadTable(f"{value} is outside {low}..{high} ({kind})")
        if kind == "text":
            return f"TextId{{{value}}}" if value else "TextId{}"
        if kind == "filename":
            return wide_literal([(value - 1) % 65280 + 256, (value - 1) // 65280 + 256]) if value else "nullptr"
        return id_literal(kind.rstrip("?"), value)

    def split(self, text):
        """The values of a list."""
        parts = [] if text is None else re.findall(r'"(?:[^"\\]|\\.)*"|[^,]+', text)
        return [value for part in parts for value in spread(part)]

    def value(self, text, row):
        """As Python has it: a number, also of a text or another table's row, words, None, or a list of them."""
        text = self.default if text is None else text
        if not self.is_list and not self.size:
            return self.convert(text, row)
        parts = self.split(text)
        return [self.convert(part, row) for part in parts + [self.default] * (self.size - len(parts))]

    def convert(self, text, row):
        if self.kind == "index":
            return row
        if text is None or text == "none":
            return None
        if self.kind in ("string", "utf8"):
            return unquote(text)
        if self.kind == "constant":
            return text
        return float(text) if self.kind == "float" else text_number(text) if self.kind == "text" else integer(text)

    def field(self, text, row, tables, pool):
        """The field's initialiser; pool takes the values of lists."""
        if text is None:
            text = self.default
        if text is None and not self.is_list and self.kind != "index":
            raise BadTable("a value is missing")
        if not self.is_list and not self.size:
            return self.literal(text, row, tables)
        parts = self.split(text)
        if self.is_list:
            values = [self.literal(part, row, tables) for part in parts]
            if not values:
                return "0"
            pool.extend(values)
            return f"{{@ + {len(pool) - len(values)}, {len(values)}}}"
        if len(parts) > self.size:
            raise BadTable(f"{len(parts)} values, but there is room for {self.size}")
        if len(parts) < self.size:
            if self.default is None:
                raise BadTable(f"{self.size} values are needed")
            parts += [self.default.split(",")[0]] * (self.size - len(parts))
        values = [self.literal(part, row, tables) for part in parts]
        return "0" if all(value == "0" for value in values) else "{" + ", ".join(values) + "}"


class Row:
    """One that is given: row.level is what it says in that column, or the default. In a grid, `place` tells where it stands."""

    def __init__(self, table, number):
        self._columns, self._cells, self._number = table.columns, table.given[number][0], number
        place = []
        for size in reversed(table.grid):
            number, last = divmod(number, size)
            place.insert(0, last)
        self.place = tuple(place)

    def __getattr__(self, name):
        column = next((column for column in self._columns if column.name == name), None)
        if not column:
            raise AttributeError(f"there is no column {name}")
        return column.value(self._cells.get(name), self._number)


class Table:
    def __init__(self, path):
        self.name, self.path = path.stem, path
        self.type, self.first, self.rows, self.columns, self.given = None, 0, None, [], {}
        self.heading, self.single = [], set()
        begun = ""
        for number, line in enumerate(path.read_text("utf-8").splitlines(), 1):
            begun += line.lstrip() if begun else line
            if begun.endswith(",") and not begun.startswith("#"):
                continue
            line, begun = begun, ""
            try:
                self.read(line, number)
            except BadTable as error:
                raise BadTable(f"{path}:{number}: {error}")
        if begun:
            raise BadTable(f"{path}: the last line ends in a comma")
        if not self.type or not self.rows or not self.columns:
            raise BadTable(f"{path}: type, rows or columns are missing")
        self.number_defaults()

    def read_rows(self):
        """Those that are given, by their numbers."""
        return {number: Row(self, number) for number in sorted(self.given)}

    def number_defaults(self):
        for column in self.columns:
            if column.default and re.fullmatch(r"\d+\+", column.default):
                for row, (cells, _) in self.given.items():
                    cells.setdefault(column.name, str(int(column.default[:-1]) + row))
                column.default = "0"

    def read(self, line, number):
        words = [] if line.startswith("#") else TOKEN.findall(re.sub(r'\s#(?=[^"]*$).*', "", line))
        if not words:
            return
        if words[0] == "type":
            self.type = " ".join(words[1:])
        elif words[0] == "rows":
            first, _, last = words[1].partition("..")
            if last:
                self.first = integer(first)
            self.grid = [integer(last) + 1 - self.first] if last else [integer(size) for size in words[1].split("x")]
            self.rows = math.prod(self.grid)
        elif words[0] == "column":
            self.columns.append(Column(self.name, words[1], words[2], words[3] if len(words) > 3 else None))
        elif words[0] == "row":
            self.heading = words[1:]
            self.check_names(self.heading)
        else:
            self.read_row(words, number)

    def numbers(self, text):
        """The rows that 7, 3..9 or 2:0..4 stand for."""
        parts = text.split(":")
        if len(parts) != len(self.grid):
            raise BadTable(f"'{text}' is no number of a row")
        numbers = [0]
        for part, size in zip(parts, self.grid):
            least, most = self.first, self.first + size - 1     # a grid counts from 0
            first, _, last = (f"{least}..{most}" if part == "*" else part).partition("..")
            chosen = range(integer(first), integer(last or first) + 1)
            if not chosen or chosen[0] < least or chosen[-1] > most:
                raise BadTable(f"{part} lies outside {least}..{most}")
            numbers = [number * size + i for number in numbers for i in chosen]
        return numbers

    def read_constants(self):
        """The numbers of the rows that code names; the first of those that share a name."""
        column = next((column.name for column in self.columns if column.kind == "constant"), None)
        constants = {}
        for number, (cells, _) in sorted(self.given.items()):
            if column in cells:
                constants.setdefault(cells[column], number)
        return constants

    def find_row(self, text):
        """The number of a row that may be given by its constant, or counted on from there."""
        match = re.fullmatch(r"([A-Z]\w*)(?:\+(\d+))?", text)
        if not match:
            return integer(text)
        constants = self.read_constants()
        if match[1] not in constants:
            raise BadTable(f"{self.name} has no row {match[1]}")
        return constants[match[1]] + int(match[2] or 0)

    def check_names(self, names):
        for name in names:
            if name not in (column.name for column in self.columns):
                raise BadTable(f"there is no column {name}")

    def read_row(self, words, number):
        if not self.rows:
            raise BadTable("the number of rows must come first")
        rows = self.numbers(words[0])
        named = [word for word in words[1:] if re.match(r"[A-Za-z_]\w*=", word)]
        values = [word for word in words[1:] if word not in named]
        if len(values) != len(self.heading):
            raise BadTable(f"{len(values)} values for {len(self.heading)} columns")
        cells = dict(zip(self.heading, values))
        for word in named:
            name, value = word.split("=", 1)
            self.check_names([name])
            cells[name] = value
        cells = {name: value for name, value in cells.items() if value != "-"}
        for step, row in enumerate(rows):
            before, _ = self.given.get(row, ({}, 0))
            if before and row in self.single:
                raise BadTable(f"row {row} is given twice")
            counted = {name: count_up(value, step) for name, value in cells.items()}
            self.given[row] = (before | counted, number)
        if len(rows) == 1:
            self.single.add(rows[0])

    def generate(self, tables):
        constant = constant_name(self.name)
        columns = [column for column in self.columns if column.kind != "constant"]
        plain = len(columns) == 1 and columns[0].name == "value"
        pools = {column.name: [] for column in columns if column.is_list}
        lines = []
        for row in range(self.first, self.first + self.rows):
            cells, number = self.given.get(row, ({}, 0))
            fields = []
            for column in columns:
                try:
                    value = column.field(cells.get(column.name), row, tables, pools.get(column.name))
                except (BadTable, UnicodeEncodeError) as error:
                    raise BadTable(f"{self.path}:{number}: row {row}, {column.name}: {error}")
                value = value.replace("@", f"{constant}_{column.name.upper()}") if column.is_list else value
                if plain:
                    fields.append(value)
                elif value not in ("0", "0.0f", "nullptr") and not value.endswith("Id{}"):
                    fields.append(f".{column.name} = {value}")
            lines.append(f"    {fields[0]}," if plain else "    {" + ", ".join(fields) + "},")
        out = [f"// Made from {self.path.name} by tools/tables."]
        for column in columns:
            if column.is_list and pools[column.name]:
                element = ELEMENTS.get(column.kind) or IDS.get(column.kind.rstrip("?"), "uint32_t")
                out.append(f"constexpr {element} {constant}_{column.name.upper()}[] = {{{', '.join(pools[column.name])}}};")
        out += [f"constexpr {self.type} {constant}[{self.rows}] = {{", *lines, "};", ""]
        return "\n".join(out)


def main():
    if len(sys.argv) not in (3, 4):
        print(__doc__.strip(), file=sys.stderr)
        return 2
    folder, out, *names = map(Path, sys.argv[1:])
    if names:
        TEXT_NAMES.update((name, int(number)) for name, number in re.findall(r"TEXT_(\w+)\{(\d+)", names[0].read_text()))
    out.mkdir(parents=True, exist_ok=True)
    try:
        tables = {path.stem: Table(path) for path in sorted(folder.glob("*.txt"))}
        if "Skill" in tables:
            give_looks(folder.parent, tables)
        made = {name: table.generate(tables) for name, table in tables.items()}
    except (BadTable, BadLooks) as error:
        sys.exit(str(error))
    for name, text in made.items():
        file = out / f"{name}.inc"
        # What stays the same isn't compiled again.
        if not file.exists() or file.read_text("utf-8") != text:
            file.write_text(text, "utf-8")


if __name__ == "__main__":
    sys.exit(main())
