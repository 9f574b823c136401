#include "Base/rtl/TokenTable.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Str.h"

#include <algorithm>
#include <bit>

namespace
{
// The first slot, from the text's own place on, with its hash for which the test holds; null when there is none.
template <typename Test>
const TokenTable::Slot* FindSlot(const TokenTable& table, const char16_t* text, Test&& test)
{
    if (table.slots.IsEmpty())
        return nullptr;
    const uint32_t hash = StrHashIW(text, table.hashLength);
    const TokenTable::Slot* slots = table.slots.Data();
    for (size_t i = hash & table.mask; slots[i].name; i = (i + 1) & table.mask)
        if (slots[i].hash == hash && test(slots[i]))
            return &slots[i];
    return nullptr;
}
}

void TokenTableInit(TokenTable& table, std::span<const TokenName> names)
{
    if (!ED_CHECK(!names.empty()))
        return;
    size_t shortest = SIZE_MAX;
    for (const TokenName& name : names)
        shortest = std::min(shortest, StrLenW(name.name));
    if (!ED_CHECK(shortest != 0))
        return;

    const size_t count = std::bit_ceil(2 * names.size());
    table.hashLength = shortest;
    table.mask = count - 1;
    table.slots.Clear();
    table.slots.Resize(count, TokenTable::Slot{});
    for (const TokenName& name : names)
    {
        const uint32_t hash = StrHashIW(name.name, shortest);
        size_t i = hash & table.mask;
        while (table.slots[i].name)
            i = (i + 1) & table.mask;
        table.slots[i] = {name.name, name.token, hash, static_cast<uint32_t>(StrLenW(name.name))};
    }
}

int32_t TokenTableFind(const TokenTable& table, const char16_t* name)
{
    const auto isWhole = [name](const TokenTable::Slot& slot) { return StrCompareIW(slot.name, name) == 0; };
    const TokenTable::Slot* slot = FindSlot(table, name, isWhole);
    return slot ? slot->token : TOKEN_NONE;
}

int32_t TokenTableMatch(const TokenTable& table, const char16_t** cursor)
{
    const char16_t* text = *cursor;
    const auto begins = [text](const TokenTable::Slot& slot)
    { return StrCompareIW(slot.name, text, slot.length) == 0; };
    const TokenTable::Slot* slot = FindSlot(table, text, begins);
    if (!slot)
        return TOKEN_NONE;
    *cursor = text + slot->length;
    return slot->token;
}
