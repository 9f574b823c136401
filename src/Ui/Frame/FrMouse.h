// The mouse: which frame it meets, and who gets its buttons.
//
// A frame that got a press also gets all moves and the release of that button, wherever the mouse is by then.
#pragma once

#include "Platform/Os/OsInput.h"
#include "Ui/Frame/FrClass.h"

// What a frame takes. At first: the left button and hovering.
enum FrMouseMask : uint32_t
{
    FR_MOUSE_LEFT = 0x1,
    FR_MOUSE_MIDDLE = 0x2,
    FR_MOUSE_RIGHT = 0x4,
    FR_MOUSE_DROP = 0x8,
    FR_MOUSE_HOVER = 0x10,
    FR_MOUSE_WHEEL = 0x20,
    FR_MOUSE_ALL = 0xFFFFFFFF
};
void FrSetMouseMask(FrameId frame, uint32_t set, uint32_t clear = 0);

// Takes none of it: the mouse meets what lies behind.
inline void FrIgnoreMouse(FrameId frame)
{
    FrSetMouseMask(frame, 0, FR_MOUSE_ALL);
}

FrameId FrGetHoverFrame();

// Until the button is released the cursor is hidden, and moves arrive as FrMouseLookMsg.
void FrMouseBeginRelative(OsMouseButton button);
bool FrIsMouseButtonDown(OsMouseButton button);
