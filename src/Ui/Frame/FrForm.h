// Forms: where a window's children stand, by their names, as texts in data/forms tell.
//
// A form measures from the upper left corner of the size that it was designed for.
#pragma once

#include "Ui/Frame/FrMsg.h"

bool FrFormLoad(const char16_t* file);     // false when it has none

// Places the children that exist already. False when there is no such form.
bool FrFormApply(FrameId frame, const char16_t* form);

// Places one child by a form of its parent. Its siblings stay as they are, whatever form they have.
bool FrFormApplyTo(FrameId child, const char16_t* form);

// --- Forms in code ---

enum FrFormAnchor : uint32_t
{
    FR_FORM_BOTTOM = 0x1,     // keeps its distance to that edge
    FR_FORM_LEFT = 0x2,
    FR_FORM_RIGHT = 0x4,
    FR_FORM_TOP = 0x8,
    FR_FORM_SCREEN = 0x10     // of the screen
};
struct FrFormChild
{
    uint32_t id;
    int32_t x, y;
    uint32_t width, height;
    uint32_t anchors;
    uint32_t minWidth = 0, minHeight = 0;
};
void FrFormDefine(FrameId frame, const char16_t* form, FrArea defSize, std::span<const FrFormChild> children);
