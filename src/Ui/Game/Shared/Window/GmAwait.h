// Takes a button from the player until the server has answered. The window gives it back then, and when FrTimerMsg tells it that
// no answer has come for long: it may be lost. A GmPlain refreshes itself for both.
#pragma once

#include "Ui/Frame/Frame.h"

constexpr uint32_t GM_AWAIT_TIMER = 1000;     // of the window

inline void GmAwaitOn(FrameId window)
{
    constexpr float SECONDS = 10;
    FrTimerKill(window, GM_AWAIT_TIMER);
    FrTimerSet(window, GM_AWAIT_TIMER, SECONDS);
}

inline void GmAwait(FrameId button)
{
    FrEnable(button, false);
    GmAwaitOn(FrGetParent(button));
}
