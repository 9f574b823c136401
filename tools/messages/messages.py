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
"""
import re
import sys
from pathlib import Path

PLAIN = {"i": "uint32_t", "f": "float", "w0": "uint32_t", "w1": "float", "w2": "Vec2", "w3": "Vec3", "p": "MsgPlace"}
ELEMENTS = {"1": "uint8_t", "2": "uint16_t", "4": "uint32_t"}
INDENT = "    "


class BadMessage(Exception):
    pass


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
                        self.parts[name] = fields
                    case ["family", family]:
                        pass
                    case ["in" | "out" as direction, id, name, *fields]:
                        self.add(family, direction, int(id, 0), name, fields, comment.strip())
                    case _:
                        raise BadMessage("no message, family, type or part")
            except (BadMessage, ValueError) as error:
                sys.exit(f"{path}:{number}: {error}")

    def add(self, family, direction, id, name, fields, comment):
        if any(m[1] == direction and (m[2] == id or m[3] == name) for m in self.messages):
            raise BadMessage("another message has this number or name")
        self.messages.append((family, direction, id, name, fields, comment))
        self.tokens(fields)

    def tokens(self, fields):
        """The fields in the client's notation, MsgFormat.h."""
        tokens = []
        for field in fields:
            token, times = self.split(field)[1:]
            if token in self.parts:
                tokens += self.tokens(self.parts[token])
            elif token[0] == "p":
                tokens += ["w2.1", "i" + token[1:]]
            elif token[0] == "g":
                most, inner = re.fullmatch(r"(g\d+)\{(.*)\}", token).groups()
                tokens.append(f"{most}{{{', '.join(self.tokens(inner.split(',')))}}}")
            else:
                tokens += [token.replace("f", "i")] * times
        return tokens

    def split(self, field):
        """Name, what it is, and how many."""
        match = re.fullmatch(r"(?:(\w+):)?([a-z][\d.]+(?:x\d)?(?:\{.*\})?|[A-Z]\w+)(?:\*(\d+))?", field)
        if not match or match[2][0].isupper() and match[2] not in self.parts:
            raise BadMessage(f"'{field}' is no field")
        return match[1], match[2], int(match[3] or 1)

    def cpp_type(self, name, token):
        own = self.types.get(name)
        letter, numbers = token[0], re.findall(r"\d+", token)
        if token in self.parts:
            return "Msg" + token
        if letter in "bh":
            return f"std::array<uint8_t, {numbers[0]}>"
        if letter == "s":
            return f"MsgText<{numbers[0]}>"
        if letter == "a":
            element = ELEMENTS[numbers[1]]
            return f"MsgArray<{own if own and element == 'uint32_t' else element}, {numbers[0]}>"
        if letter == "g":
            inner = re.search(r"\{(.*)\}", token)[1]
            return f"MsgArray<{'Entry' if ':' in inner else self.cpp_type(name, inner)}, {numbers[0]}>"
        plain = PLAIN.get(token[:2]) or PLAIN[letter]
        return own if own and plain == "uint32_t" else plain

    def members(self, fields, indent=INDENT):
        """The fields in memory; those of one type that follow each other share a line."""
        lines, last = [], None
        for field in fields:
            name, token, times = self.split(field)
            if "{" in token and ":" in token:
                entry = self.members(re.search(r"\{(.*)\}", token)[1].split(","), indent + INDENT)
                lines += [f"{indent}struct Entry", f"{indent}{{", *entry, f"{indent}}};"]
            kind = self.cpp_type(name, token)
            if times > 1:
                kind = f"std::array<{kind}, {times}>"
            if kind == last and len(lines[-1]) + len(name) < 110:
                lines[-1] = f"{lines[-1][:-1]}, {name};"
            else:
                lines.append(f"{indent}{kind} {name};")
            last = kind
        return lines


def write(path, lines):
    """Only what changed, so that nothing is compiled in vain."""
    text = "\n".join(lines) + "\n"
    if not path.exists() or path.read_text("utf-8") != text:
        path.write_text(text, "utf-8")


def make(source, out):
    catalogue, protocol = Catalogue(source), {"game": "Game", "authentication": "Auth"}[source.stem]
    head = [f"// Made of data/messages/{source.name}.", "#pragma once", ""]

    names = [*head, "#include <cstdint>", "", "template <uint32_t ID>", f"struct {protocol}In;", "template <uint32_t ID>",
             f"struct {protocol}Out;"]
    for direction in ("In", "Out"):
        names += ["", f"namespace {direction}", "{"]
        names += [f"using {name} = {protocol}{direction}<{id}>;" for _, where, id, name, *_ in catalogue.messages
                  if where == direction.lower()]
        names.append("}")
    write(out / f"{protocol}Names.h", names)

    parts = [*head, '#include "Net/Msg/MsgFields.h"']
    for name, fields in catalogue.parts.items():
        parts += ["", f"struct Msg{name}", "{", *catalogue.members(fields), "};"]
    write(out / f"{protocol}Parts.h", parts)

    families = {message[0]: [] for message in catalogue.messages}
    formats = {"in": [], "out": []}
    for family, direction, id, name, fields, comment in catalogue.messages:
        families[family] += [
            "", f"// {name}{': ' if comment else ''}{comment}", "template <>",
            f"struct {protocol}{direction.capitalize()}<{id}>", "{", f"{INDENT}static constexpr uint32_t ID = {id};",
            f"{INDENT}uint32_t messageId = ID;", *catalogue.members(fields), "};"]
        formats[direction].append(f'MESSAGE({id}, "{", ".join(catalogue.tokens(fields)) or "-"}")')
    for family, records in families.items():
        write(out / f"{family}Msg.h",
              [*head, f'#include "Messages/{protocol}Names.h"', f'#include "Messages/{protocol}Parts.h"', *records])
    write(out / f"{protocol}.h", [*head, *(f'#include "Messages/{family}Msg.h"' for family in families)])
    for direction, lines in formats.items():
        write(out / f"{protocol}{direction.capitalize()}.inc", lines)


if __name__ == "__main__":
    folder, out = map(Path, sys.argv[1:])
    out.mkdir(parents=True, exist_ok=True)
    for path in sorted(folder.glob("*.txt")):
        make(path, out)
