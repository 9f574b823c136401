// Tips: small windows that open while the mouse is over a frame.
#pragma once

#include "Ui/Frame/FrMsg.h"

// The tip is a window of that class, made anew each time. A text or record is copied, but not what the record points to.
void FrTipSet(FrameId frame, const FrClass* proc, const FrParam& parameter = {}, uint32_t style = 0);
void FrTipClear(FrameId frame);     // keeps the placement
bool FrTipHas(FrameId frame);

// The tip's point that meets a point of the frame: edges, or the middle in a direction without one.
enum FrTipAnchor : uint32_t
{
    FR_TIP_BOTTOM = 0x1,
    FR_TIP_LEFT = 0x2,
    FR_TIP_RIGHT = 0x4,
    FR_TIP_TOP = 0x8
};
void FrTipSetPlacement(FrameId frame, uint32_t frameAnchor = FR_TIP_TOP | FR_TIP_RIGHT,
                       uint32_t tipAnchor = FR_TIP_BOTTOM | FR_TIP_LEFT, Vec2 offset = {});
