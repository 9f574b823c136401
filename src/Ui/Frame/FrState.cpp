#include "Ui/Frame/FrInt.h"

namespace
{
int32_t s_interfaceShown = 0;     // hidden below 0

bool Test(FrameId frame, uint32_t state)
{
    const FrFrame* found = FrFind(frame);
    return found && found->state & state;
}

void Set(FrameId frame, uint32_t state, bool on)
{
    const FrHold hold;
    if (FrFrame* found = FrFind(frame))
        FrStateChange(*found, on ? state : 0, on ? 0 : state);
}
}

// --- For other modules ---

void FrStateOnReady(FrFrame& frame)
{
    if (frame.style & FR_STYLE_HIDDEN)
        frame.state |= FR_STATE_HIDDEN;
    if (frame.style & FR_STYLE_DISABLED)
        frame.state |= FR_STATE_DISABLED;
}

void FrStateChange(FrFrame& frame, uint32_t set, uint32_t clear)
{
    constexpr void (*ON_STATE[])(FrFrame&, uint32_t) = {FrCacheOnState, FrContentOnState, FrFadeOnState,
                                                        FrKeyOnState,   FrMouseOnState,   FrRelationOnState};
    const uint32_t before = std::exchange(frame.state, (frame.state & ~clear) | set);
    const uint32_t changed = frame.state ^ before;
    for (const auto onState : ON_STATE)
        if (changed && !frame.hasEnded)
            onState(frame, changed);
}

bool FrIsSeen(const FrFrame& frame)
{
    const FrFrame* hidden = &frame;
    while (hidden && !(hidden->state & FR_STATE_UNSEEN))
        hidden = hidden->parent;
    return !hidden;
}

bool FrCanBeUsed(const FrFrame& frame)
{
    if (frame.hasEnded)
        return false;
    bool isInWindow = true;
    for (const FrFrame* at = &frame; at; at = at->parent)
    {
        if (at->state & FR_STATE_COVERED || (isInWindow && at->state & FR_STATE_DISABLED))
            return false;
        isInWindow = isInWindow && !(at->style & FR_STYLE_WINDOW);
    }
    return true;
}

// --- For everybody ---

void FrShow(FrameId frame, uint32_t isShown)
{
    if (!FrIsValid(frame) || FrIsShown(frame) == (isShown != 0))
        return;
    Set(frame, FR_STATE_HIDDEN, !isShown);
    FrSendMessage(frame, FrShowMsg{isShown});
}

void FrEnable(FrameId frame, uint32_t isEnabled)
{
    if (!FrIsValid(frame) || FrIsEnabled(frame) == (isEnabled != 0))
        return;
    Set(frame, FR_STATE_DISABLED, !isEnabled);
    FrSendMessage(frame, FrEnableMsg{isEnabled});
}

bool FrIsShown(FrameId frame)
{
    return FrIsValid(frame) && !Test(frame, FR_STATE_HIDDEN);
}

bool FrIsVisible(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found && FrIsSeen(*found);
}

bool FrIsEnabled(FrameId frame)
{
    return FrIsValid(frame) && !Test(frame, FR_STATE_DISABLED);
}

bool FrIsEnabledInWindow(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found && FrCanBeUsed(*found);
}

bool FrHasKeyFocus(FrameId frame)
{
    return Test(frame, FR_STATE_FOCUSED);
}

bool FrIsHovered(FrameId frame)
{
    return Test(frame, FR_STATE_HOVERED);
}

void FrEnableCacheMessage(FrameId frame, bool isEnabled)
{
    Set(frame, FR_STATE_NO_DRAW_MESSAGE, !isEnabled);
}

void FrSetInterfaceFrame(FrameId frame, bool isInterface)
{
    Set(frame, FR_STATE_INTERFACE, isInterface);
}

void FrShowInterface(bool isShown)
{
    const bool wasShown = FrIsInterfaceShown();
    s_interfaceShown += isShown ? 1 : -1;
    if (FrIsInterfaceShown() != wasShown)
        FrCacheInvalidateOrder();
}

bool FrIsInterfaceShown()
{
    return s_interfaceShown >= 0;
}
