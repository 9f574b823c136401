// Takes a button from the player until the server has answered. The window gives it back then, and when FrTimerMsg tells it that
// no answer has come for long: it may be lost. A GmPlain refreshes itself for both.
#pragma once

#include "Ui/Frame/Frame.h"

constexpr uint32_t GM_AWAIT_TIMER = 1000;     // of the window

inline void GmAwait(FrameId button)
{
    constexpr float SECONDS = 10;
    const FrameId window = FrGetParent(button);
    FrEnable(button, false);
    FrTimerKill(window, GM_AWAIT_TIMER);
    FrTimerSet(window, GM_AWAIT_TIMER, SECONDS);
}
