// How opaque a frame is, and how that changes by itself.
//
// Alpha goes from 0 to 1. Children fade with their parent, except for windows.
#pragma once

#include "Ui/Frame/FrClass.h"

enum FrFadeFlags : uint32_t
{
    FR_FADE_DESTROY = 1,     // at the end
    FR_FADE_FOCUS = 2,       // at the end
    FR_FADE_JUMP = 4         // begins with the start value, not with the present one
};
void FrFade(FrameId frame, uint32_t flags, float start, float end, float seconds);

void FrSetAlpha(FrameId frame, float alpha);
float FrGetAlpha(FrameId frame);     // its own, without its parents'

// The frame's classes apply it themselves, as FrAlphaMsg tells them.
void FrSetOwnAlpha(FrameId frame, bool isOwn);
