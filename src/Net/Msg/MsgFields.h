// What the fields of a message are in memory. Records consist of these, of numbers, and of the ids in Base/rtl; the
// headers in Messages/ are made from data/messages.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"
#include "Base/rtl/Str.h"

#include <algorithm>
#include <array>
#include <span>

template <typename T, uint32_t MAX>
struct MsgArray
{
    uint32_t count;
    T items[MAX];

    operator std::span<const T>() const { return {items, count}; }
    const T* begin() const { return items; }
    const T* end() const { return items + count; }

    // False, and nothing is taken, when there are too many.
    bool Assign(std::span<const T> values)
    {
        if (!ED_CHECK(values.size() <= MAX))
            return false;
        std::copy(values.begin(), values.end(), items);
        count = static_cast<uint32_t>(values.size());
        return true;
    }
};

// What is longer than the message can carry is cut.
template <uint32_t SIZE>
struct MsgText
{
    char16_t units[SIZE];

    MsgText() = default;
    MsgText(const char16_t* text) { StrCopyW(units, text, SIZE); }
    operator const char16_t*() const { return units; }
};

// A place on the map; the node doesn't travel.
struct MsgPlace
{
    Vec2 point;
    uint32_t plane = 0;

    constexpr MsgPlace() = default;
    constexpr MsgPlace(const PathPos& position) : point(position.Point()), plane(position.plane) {}
    constexpr operator PathPos() const { return {point.x, point.y, plane}; }
};

// A point of a drawing on the map: two numbers in one word.
struct MsgCell
{
    int16_t x, y;

    bool operator==(const MsgCell&) const = default;
};
