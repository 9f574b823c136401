// The mouse cursor: six standard ones, and those that single frames show while the mouse is over them.
#pragma once

#include "Graphics/Core/GrHandle.h"
#include "Graphics/Image/ImgRect.h"
#include "Ui/Frame/FrClass.h"

enum class FrCursor : uint32_t
{
    POINTER,
    HAND,
    LEFT_RIGHT,
    UP_DOWN,
    RISING,      // along /
    FALLING,     // along the other diagonal
    COUNT
};

// The image of a standard cursor. Hot spots count from its upper left corner.
void FrCursorRegister(FrCursor cursor, const char16_t* image, ImgPoint hotSpot = {});

void FrCursorSetStandard(FrameId frame, FrCursor cursor);
void FrCursorSetImage(FrameId frame, const char16_t* image, ImgPoint hotSpot = {});     // shown at once
void FrCursorSetNamed(FrameId frame, const char16_t* image);                            // laid over the frame's cursor
void FrCursorSetTexture(FrameId frame, HGrTexture image);                               // laid over it, too
void FrCursorReset(FrameId frame);

// Counted: what is hidden twice is shown after the second call.
void FrCursorShow(bool isShown);
