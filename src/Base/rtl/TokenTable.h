// Tables of keywords and the numbers that they stand for: markup, chat commands, quest texts.
//
// A table is filled once and only read afterwards. It doesn't own the names, which are static text. Upper and lower
// case of A-Z are the same.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Types.h"

#include <span>

struct TokenName
{
    const char16_t* name;
    int32_t token;
};

constexpr int32_t TOKEN_NONE = -1;

struct TokenTable
{
    struct Slot
    {
        const char16_t* name;     // null: empty
        int32_t token;
        uint32_t hash;
        uint32_t length;
    };

    Array<Slot> slots;
    size_t hashLength = 0;     // of the shortest name: all that a hash looks at
    size_t mask = 0;
};

void TokenTableInit(TokenTable& table, std::span<const TokenName> names);

// The token of a name, or TOKEN_NONE.
int32_t TokenTableFind(const TokenTable& table, const char16_t* name);

// The token whose name begins the text at the cursor, which then moves behind it; else TOKEN_NONE. Of two names
// where one begins the other, the one listed first is found.
int32_t TokenTableMatch(const TokenTable& table, const char16_t** cursor);
