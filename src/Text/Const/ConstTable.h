// How the constant tables of the game are reached.
//
// Their data stand in data/tables, one row a line, and tools/tables makes an array of each at build time; a module
// includes that array in its source file:  #include "Tables/Skill.inc"  gives SKILL[]. Row numbers come from servers and
// from other tables, so every access goes through ConstRow, which never leaves the table.
#pragma once

#include "Base/Error/Check.h"

#include <cstddef>

// A row. An index outside the table is reported and answers the safe row instead.
template <typename Row, size_t COUNT>
constexpr const Row& ConstRow(const Row (&rows)[COUNT], size_t index, size_t safeRow = 0,
                              const char* file = __builtin_FILE(), int line = __builtin_LINE())
{
    if (__builtin_expect(index < COUNT, 1))
        return rows[index];
    EdAssertFailed("The table has such a row", EdSourceName(file), line);
    return rows[safeRow];
}
