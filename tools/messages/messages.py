#!/usr/bin/env python3
"""Makes the client's records of the messages in data/messages, which the realm reads too.

    messages.py FOLDER OUT

For FOLDER/game.txt these are OUT/GameNames.h, which declares all messages by name, a header with the records of each
family, OUT/Game.h, which includes them all, and the formats in OUT/GameIn.inc and OUT/GameOut.inc.

A file has one message a line:

    family Item                                             those that follow go into ItemMsg.h
    in 314 ItemQuantity    item:i4 quantity:i4              who gets it, number, name, fields

What a field is:

    i1 to i4        an integer of so many bytes
    f4              a float
    w0 w1 w2 w3     a word of four bytes, a float, a point, a point in space; a tag behind a dot (w0.1) changes nothing
    p2 p4           a place: a point and its plane, in two or four bytes
    b16 h20         so many bytes as they are
    s32             a text of at most 31 characters
    a8x4            a list of at most 8 integers of 4 bytes; a256x1 are bytes
    g6{i4}          a list of at most 6 fields; g6{a:i1,b:i4} of at most 6 records. Nothing follows it
    i4*9            nine fields, one after the other
    Item            the fields of  part Item ...

    type ItemId item items      is the type of fields of these names

FOLDER/words.txt names what numbers in messages mean. Each of its lists becomes an enumeration, OUT/AgentEventKind.h, and may
be the type of fields, too:

    words AgentEventKind        or  words ChatChannel CHAT_  for an enumeration without a scope, whose names begin so
    4 STRIKES                   a number and its name
"""
import re
import sys
from pathlib import Path
from typing import NamedTuple

PROTOCOLS = {"game": "Game", "authentication": "Auth"}
BY_ARGUMENTS = {"Auth"}     # those whose messages are sent from their fields, see MsgArgs.h
TYPES = {"i": "uint32_t", "f": "float", "w0": "uint32_t", "w1": "float", "w2": "Vec2", "w3": "Vec3", "p": "MsgPlace"}
ELEMENTS = {"1": "uint8_t", "2": "uint16_t", "4": "uint32_t"}
INDENT = "    "
FIELD = (r"(?:(\w+):)?(?:(g\d+)\{(.+)\}|"
         r"([if][1-4]|w[0-3](?:\.\d)?|[pbhs]\d+|a\d+x[124]|[A-Z]\w*)(?:\*(\d+))?)")


class BadMessage(Exception):
    pass


class Field(NamedTuple):
    name: str
    code: str
    times: int = 1
    inner: tuple = ()       # of a list of fields

    @staticmethod
    def parse(text):
        match = re.fullmatch(FIELD, text)
        if not match:
            raise BadMessage(f"'{text}' is no field")
        name, group, inner, code, times = match.groups()
        return Field(name, group or code, int(times or 1), tuple(map(Field.parse, inner.split(","))) if inner else ())

    def is_record(self):
        return self.inner and self.inner[0].name


class Message(NamedTuple):
    family: str
    direction: str
    id: int
    name: str
    fields: list
    comment: str


class Word(NamedTuple):
    text: str               # of its number, as it is written
    name: str
    comment: str

    @property
    def number(self):
        return int(self.text, 0)


class WordList(NamedTuple):
    name: str
    prefix: str
    comment: str
    words: list

    def declare(self):
        """The enumeration."""
        lines = [f"// {self.comment[0].upper()}{self.comment[1:]}."] if self.comment else []
        lines += [f"enum {'' if self.prefix else 'class '}{self.name} : uint32_t", "{"]
        lines += [f"{INDENT}{self.prefix}{word.name} = {word.text},{INDENT + ' // ' + word.comment if word.comment else ''}"
                  for word in self.words]
        return [*lines, "};"]


def read_words(path):
    """All lists, by their names."""
    lists, last = {}, None
    for number, line in enumerate(path.read_text("utf-8").splitlines(), 1):
        words, _, comment = map(str.strip, line.partition("#"))
        match words.split():
            case []:
                pass
            case ["words", name, *prefix] if name not in lists and len(prefix) < 2:
                last = lists[name] = WordList(name, *(prefix or [""]), comment, [])
            case [value, name] if last and re.fullmatch(r"\d+|0x[0-9A-F]+", value) and not any(
                    name == word.name or int(value, 0) == word.number for word in last.words):
                last.words.append(Word(value, name, comment))
            case _:
                sys.exit(f"{path}:{number}: neither a new list nor a new number with a new name")
    return lists


class Catalogue:
    def __init__(self, path):
        self.types, self.parts, self.messages = {}, {}, []
        family = None
        for number, line in enumerate(path.read_text("utf-8").splitlines(), 1):
            words, _, comment = line.partition("#")
            try:
                match words.split():
                    case []:
                        pass
                    case ["type", name, *fields]:
                        self.types |= dict.fromkeys(fields, name)
                    case ["part", name, *fields]:
                        self.parts[name] = self.parse(fields)
                    case ["family", family]:
                        pass
                    case ["in" | "out" as direction, id, name, *fields]:
                        self.add(Message(family, direction, int(id, 0), name, self.parse(fields), comment.strip()))
                    case _:
                        raise BadMessage("no message, family, type or part")
            except (BadMessage, ValueError) as error:
                sys.exit(f"{path}:{number}: {error}")

    def parse(self, words):
        fields = list(map(Field.parse, words))
        for field in fields:
            if not field.name:
                raise BadMessage(f"the field {field.code} has no name")
            if field.code[0].isupper() and field.code not in self.parts:
                raise BadMessage(f"there is no part {field.code}")
        return fields

    def add(self, message):
        for other in self.messages:
            if other.direction == message.direction and (other.id == message.id or other.name == message.name):
                raise BadMessage(f"{other.name} has this number or name")
        self.messages.append(message)

    def tokens(self, fields):
        """The fields in the client's notation, MsgFormat.h."""
        tokens = []
        for field in fields:
            if field.code in self.parts:
                tokens += self.tokens(self.parts[field.code])
            elif field.inner:
                tokens.append(f"{field.code}{{{', '.join(self.tokens(field.inner))}}}")
            elif field.code[0] == "p":
                tokens += ["w2.1", "i" + field.code[1:]]
            else:
                tokens += [field.code.replace("f", "i")] * field.times
        return tokens

    def cpp_type(self, field, name):
        """Of one such field; a name of its own may tell more than the code."""
        code, numbers, own = field.code, re.findall(r"\d+", field.code), self.types.get(name)
        if code in self.parts:
            return "Msg" + code
        if field.inner:
            return f"MsgArray<{'Entry' if field.is_record() else self.cpp_type(field.inner[0], name)}, {numbers[0]}>"
        match code[0]:
            case "b" | "h":
                return f"std::array<uint8_t, {numbers[0]}>"
            case "s":
                return f"MsgText<{numbers[0]}>"
            case "a":
                return f"MsgArray<{own if own and numbers[1] == '4' else ELEMENTS[numbers[1]]}, {numbers[0]}>"
        plain = TYPES.get(code[:2]) or TYPES[code[0]]
        return own if own and plain == "uint32_t" else plain

    def members(self, fields, indent=INDENT):
        """The fields in memory; those of one type that follow each other share a line."""
        lines, last = [], None
        for field in fields:
            if field.is_record():
                entry = self.members(field.inner, indent + INDENT)
                lines += [f"{indent}struct Entry", f"{indent}{{", *entry, f"{indent}}};"]
            kind = self.cpp_type(field, field.name)
            if field.times > 1:
                kind = f"std::array<{kind}, {field.times}>"
            if kind == last and len(lines[-1]) + len(field.name) < 110:
                lines[-1] = f"{lines[-1][:-1]}, {field.name};"
            else:
                lines.append(f"{indent}{kind} {field.name};")
            last = kind
        return lines


def give_fields(names):
    """The procedure that gets all fields of a record at once."""
    return [f"{INDENT}template <typename Proc>", f"{INDENT}auto WithFields(Proc proc) const",
            f"{INDENT}{{", f"{INDENT * 2}return proc({', '.join(names)});", f"{INDENT}}}"]


def write(path, lines):
    """Only what changed, so that nothing is compiled in vain."""
    text = "\n".join(lines) + "\n"
    if not path.exists() or path.read_text("utf-8") != text:
        path.write_text(text, "utf-8")


def make(source, lists, out):
    catalogue, protocol = Catalogue(source), PROTOCOLS[source.stem]
    give = give_fields if protocol in BY_ARGUMENTS else lambda names: []
    head = [f"// Made of data/messages/{source.name}.", "#pragma once", ""]
    records = {"in": protocol + "In", "out": protocol + "Out"}

    names = [*head, "#include <cstdint>"]
    for direction, record in records.items():
        names += ["", "template <uint32_t ID>", f"struct {record};", f"namespace {direction.capitalize()}", "{",
                  *(f"using {m.name} = {record}<{m.id}>;" for m in catalogue.messages if m.direction == direction), "}"]
    write(out / f"{protocol}Names.h", names)

    parts = [*head, '#include "Net/Msg/MsgFields.h"']
    for name, fields in catalogue.parts.items():
        parts += ["", f"struct Msg{name}", "{", *catalogue.members(fields), *give(field.name for field in fields), "};"]
    write(out / f"{protocol}Parts.h", parts)

    types = sorted(set(catalogue.types.values()) & lists.keys())
    includes = [f'#include "Messages/{name}.h"' for name in (*types, protocol + "Names", protocol + "Parts")]
    families = {message.family: [*head, *includes] for message in catalogue.messages}
    formats = {direction: [] for direction in records}
    for message in catalogue.messages:
        families[message.family] += [
            "", f"// {message.name}{': ' if message.comment else ''}{message.comment}", "template <>",
            f"struct {records[message.direction]}<{message.id}>", "{",
            f"{INDENT}static constexpr uint32_t ID = {message.id};", f"{INDENT}uint32_t messageId = ID;",
            *catalogue.members(message.fields),
            *(give(["messageId", *(field.name for field in message.fields)]) if message.direction == "out" else []), "};"]
        tokens = ", ".join(catalogue.tokens(message.fields)) or "-"
        formats[message.direction].append(f'MESSAGE({message.id}, "{tokens}")')
    for family, lines in families.items():
        write(out / f"{family}Msg.h", lines)
    write(out / f"{protocol}.h", [*head, *(f'#include "Messages/{family}Msg.h"' for family in families)])
    for direction, lines in formats.items():
        write(out / f"{records[direction]}.inc", lines)


if __name__ == "__main__":
    folder, out = map(Path, sys.argv[1:])
    out.mkdir(parents=True, exist_ok=True)
    lists = read_words(folder / "words.txt")
    for name, words in lists.items():
        write(out / f"{name}.h", ["// Made of data/messages/words.txt.", "#pragma once", "", "#include <cstdint>", "",
                                  *words.declare()])
    for name in PROTOCOLS:
        if (folder / f"{name}.txt").exists():
            make(folder / f"{name}.txt", lists, out)
