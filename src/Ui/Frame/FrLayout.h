// Rules that place the children of a frame: at its edges, in its middle, or beside one another.
//
// They are used in their order, both to place the children and to find how large the frame must be.
#pragma once

#include "Ui/Frame/FrClass.h"

// Where several apply, the first one does.
enum FrLayoutFlags : uint32_t
{
    FR_LAYOUT_ABOVE = 0x1,     // the reference: the child that the rule names, or that of the rule before
    FR_LAYOUT_RIGHT_OF = 0x2,
    FR_LAYOUT_LEFT_OF = 0x4,
    FR_LAYOUT_BELOW = 0x8,
    FR_LAYOUT_REGION = 0x10,     // beside all children that stand where the reference does
    FR_LAYOUT_SPACED = 0x20,     // by a line of text
    FR_LAYOUT_BOTTOM = 0x40,
    FR_LAYOUT_CENTRED = 0x80,     // on the reference
    FR_LAYOUT_LEFT = 0x100,
    FR_LAYOUT_RIGHT = 0x200,
    FR_LAYOUT_TOP = 0x400,
    FR_LAYOUT_IN_PARENT = 0x800,        // relative to the parent, as the first rule always is
    FR_LAYOUT_FILL_WIDTH = 0x10000,     // of the room that is left
    FR_LAYOUT_FILL_HEIGHT = 0x20000,
    FR_LAYOUT_NEEDS_NO_HEIGHT = 0x40000,
    FR_LAYOUT_NEEDS_NO_WIDTH = 0x80000,
    FR_LAYOUT_SAME_SIZE = 0x100000,     // as the reference, along the edge that they share
    FR_LAYOUT_AT_MOST = 0x200000,       // that size
    FR_LAYOUT_AT_LEAST = 0x400000,
    FR_LAYOUT_SKIP_HIDDEN = 0x4000000
};
constexpr uint32_t FR_LAYOUT_LAST_CHILD = 0xFFFFFFFF;     // that of the rule before

void FrLayoutAddRule(FrameId frame, uint32_t child, uint32_t flags, uint32_t reference = FR_LAYOUT_LAST_CHILD);
