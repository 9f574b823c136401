// Scroll bars: two arrows, a track and a thumb.
//
// A bar tells with CtlScrollBy and CtlScrollTo where the user wants to go; its owner moves it with CtlScrollPositionMsg.
// Position 0 is at the top or at the left.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

extern const FrClass CtlScrollProc;

enum CtlScrollStyle : uint32_t
{
    CTL_SCROLL_LYING = 0x800,
    CTL_SCROLL_MIRRORED = 0x1000,     // counts from the other end
    CTL_SCROLL_ARROWS_ONLY = 0x2000
};

// The last position that can be reached is maximum + 1 - page.
struct CtlScrollInfo
{
    uint32_t page = 0;
    int32_t minimum = 0, maximum = 0;
    int32_t position = 0;

    bool operator==(const CtlScrollInfo&) const = default;
};
CtlScrollInfo CtlScrollGetRange(FrameId bar);
bool CtlScrollIsNeeded(FrameId bar);     // whether there is more than a page

// Asked of the skin. 0: as it is without one.
FR_MESSAGE(64, CtlScrollLookMsg, float thickness; float arrow;);

enum CtlScrollPart : uint32_t
{
    CTL_SCROLL_NONE,
    CTL_SCROLL_ON,     // the arrow towards the maximum
    CTL_SCROLL_BACK,
    CTL_SCROLL_TRACK,
    CTL_SCROLL_THUMB
};
FR_MESSAGE(65, CtlScrollPressedMsg, CtlScrollPart part;);

FR_MESSAGE_LIKE(66, CtlScrollGetMsg, CtlScrollInfo);               // 67 and 68, too
FR_MESSAGE(69, CtlScrollSlideMsg, int32_t steps;);                 // within a quarter of a second
FR_MESSAGE(70, CtlScrollShowMsg, int32_t first; int32_t end;);     // as far as needed to see that part
FR_MESSAGE(71, CtlScrollPageMsg, uint32_t page;);
FR_MESSAGE(72, CtlScrollPositionMsg, int32_t position;);
FR_MESSAGE(73, CtlScrollRangeMsg, int32_t minimum; int32_t maximum;);
