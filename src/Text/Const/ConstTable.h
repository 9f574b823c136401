// How the constant tables of the game are reached.
//
// Their data stand in data/tables, one row a line, and tools/tables makes an array of each at build time; a module
// includes that array in its source file:  #include "Tables/Skill.inc"  gives SKILL[]. Every access goes through
// ConstRow, which never leaves the table; but a number that it lacks is a failed check, which ends the client. So
// whoever has a number from a server compares it with the table's count first.
#pragma once

#include "Base/Error/Check.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>

// Whether a table has a row of that number; a number that it lacks is reported.
inline bool ConstHasRow(size_t index, size_t rows, const char* file = __builtin_FILE(), int line = __builtin_LINE())
{
    if (__builtin_expect(index < rows, 1))
        return true;
    EdAssertFailed("The table has such a row", EdSourceName(file), line);
    return false;
}

// A row. An index outside the table is reported and answers the safe row instead.
template <typename Row, size_t COUNT>
const Row& ConstRow(const Row (&rows)[COUNT], size_t index, size_t safeRow = 0, const char* file = __builtin_FILE(),
                    int line = __builtin_LINE())
{
    return rows[ConstHasRow(index, COUNT, file, line) ? index : safeRow];
}

// The rows of a group one after the other, then null, from a table that is sorted by groups. The cursor starts at 0.
template <typename Row, size_t COUNT, typename GroupOf>
const Row* ConstNextOfGroup(const Row (&rows)[COUNT], uint32_t group, uint32_t& cursor, GroupOf groupOf)
{
    const size_t next = cursor ? cursor : std::ranges::lower_bound(rows, group, {}, groupOf) - rows;
    if (next >= COUNT || std::invoke(groupOf, rows[next]) != group)
        return nullptr;
    cursor = static_cast<uint32_t>(next + 1);
    return &rows[next];
}
