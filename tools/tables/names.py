#!/usr/bin/env python3
"""Makes the C++ header with the names of a table's rows, as its column of constants has them.

    names.py Action.txt ActionNames.h      a constant ACTION_USE_SKILL for the first of the rows USE_SKILL, and ACTION_END
"""
import sys
from pathlib import Path

from tables import BadTable, Table, constant_name


def main():
    if len(sys.argv) != 3:
        print(__doc__.strip(), file=sys.stderr)
        return 2
    source, out = map(Path, sys.argv[1:])
    try:
        table = Table(source)
    except BadTable as error:
        sys.exit(str(error))
    prefix = constant_name(table.name)
    constants = table.read_constants() | {"END": table.first + table.rows}
    header = "\n".join([f"// Made from {source.name} by tools/tables/names.py.", "#pragma once", "", "#include <cstdint>", "",
                        *(f"constexpr uint32_t {prefix}_{name} = {number};" for name, number in constants.items()), ""])
    # What stays the same isn't compiled again.
    if not out.exists() or out.read_text("utf-8") != header:
        out.write_text(header, "utf-8")


if __name__ == "__main__":
    sys.exit(main())
