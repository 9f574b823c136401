// What reading and writing stored preference records share.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Platform/Pref/PrApi.h"

// A section is its letter, the length of its body, and the body.
inline size_t PrBeginSection(ByteWriter& out, char letter)
{
    out.Write(letter);
    out.U16(0);
    return out.Position();
}
inline void PrEndSection(ByteWriter& out, size_t start)
{
    const size_t length = out.Position() - start;
    out.Put(start - sizeof(uint16_t), static_cast<uint16_t>(length));
}

// Records have a byte for what a key is bound to. Actions that it can't hold take the numbers between those of the keys and of
// the first action, as far as there are any.
constexpr uint32_t PR_FIRST_ACTION = 128, PR_FIRST_ACTION_ABOVE = 256;
constexpr uint32_t PR_ACTION_END = PR_FIRST_ACTION_ABOVE + PR_FIRST_ACTION - PR_KEY_COUNT;

constexpr uint8_t PrActionToByte(uint32_t action)
{
    return static_cast<uint8_t>(action < PR_FIRST_ACTION_ABOVE ? action
                                                               : PR_KEY_COUNT + action - PR_FIRST_ACTION_ABOVE);
}
constexpr uint32_t PrActionFromByte(uint8_t value)
{
    return value < PR_KEY_COUNT || value >= PR_FIRST_ACTION ? value : PR_FIRST_ACTION_ABOVE + value - PR_KEY_COUNT;
}
static_assert(PrActionFromByte(PrActionToByte(PR_ACTION_END - 1)) == PR_ACTION_END - 1);

// A placement's flags in one byte: visible, the four anchors, and whether its pairs of edges are short.
constexpr uint8_t PR_PACKED_VISIBLE = 1;
constexpr uint8_t PR_PACKED_ANCHORS = 0x1E;
constexpr uint8_t PR_PACKED_SHORT_HORIZONTAL = 0x20;
constexpr uint8_t PR_PACKED_SHORT_VERTICAL = 0x40;

constexpr uint8_t PrPackPlacementFlags(uint32_t flags)
{
    return static_cast<uint8_t>((flags & PR_PLACEMENT_VISIBLE) | (flags >> 1 & PR_PACKED_ANCHORS));
}
constexpr uint32_t PrUnpackPlacementFlags(uint8_t packed)
{
    return (packed & PR_PACKED_VISIBLE) | (packed & PR_PACKED_ANCHORS) << 1;
}
static_assert(PrUnpackPlacementFlags(PrPackPlacementFlags(PR_PLACEMENT_VISIBLE | PR_PLACEMENT_BOTTOM)) ==
              (PR_PLACEMENT_VISIBLE | PR_PLACEMENT_BOTTOM));
