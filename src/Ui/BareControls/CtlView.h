// A view onto a frame of any kind that may be larger than the view.
//
// Scroll bars come and go as they are needed. Whatever else a view is told goes to its content, and what the content tells
// goes to the view's parent.
#pragma once

#include "Ui/BareControls/CtlScroll.h"

// The parameter is a CtlViewContent.
extern const FrClass CtlViewProc;

enum CtlViewStyle : uint32_t
{
    CTL_VIEW_LOW = 0x800,            // small content stays below, else above
    CTL_VIEW_RIGHT = 0x1000,         // at the right, else at the left
    CTL_VIEW_BAR_BELOW = 0x2000,     // scrolls sideways, with the bar there
    CTL_VIEW_BAR_ABOVE = 0x10000,
    CTL_VIEW_BAR_LEFT = 0x4000,     // scrolls up and down
    CTL_VIEW_BAR_RIGHT = 0x8000,
    CTL_VIEW_KEEPS_BARS = 0x20000     // also while all is seen
};

struct CtlViewContent
{
    const FrClass* proc = nullptr;
    uint32_t style = 0;
    FrParam parameter{};
};

// They take the place of the last ones, and answer the new frame.
FrameId CtlViewSetContent(FrameId view, const CtlViewContent& content);
FrameId CtlViewSetHeader(FrameId view, const CtlViewContent& header);     // stays above the content

FrameId CtlViewGetContent(FrameId view);
FrameId CtlViewGetHeader(FrameId view);

FR_MESSAGE(0x7FFFFFF3, CtlViewShowHeaderMsg, bool isShown;);
FR_MESSAGE(0x7FFFFFF4, CtlViewScrollYMsg, int32_t position;);
FR_MESSAGE_LIKE(0x7FFFFFF5, CtlViewContentMsg, CtlViewContent);
FR_MESSAGE(0x7FFFFFF6, CtlViewStepMsg, int32_t step;);     // of arrows and the wheel
FR_MESSAGE(0x7FFFFFF7, CtlViewScrollXMsg, int32_t position;);
FR_MESSAGE_LIKE(0x7FFFFFF8, CtlViewHeaderMsg, CtlViewContent);
FR_MESSAGE_LIKE(0x7FFFFFF9, CtlViewShowMsg, Rect);     // as far as needed to see that part of the content
FR_MESSAGE(0x7FFFFFFA, CtlViewShowBarsMsg, bool areShown;);
FR_MESSAGE_LIKE(0x7FFFFFFB, CtlViewGetYMsg, CtlScrollInfo);
FR_MESSAGE(0x7FFFFFFC, CtlViewGetContentMsg, FrameId frame;);
FR_MESSAGE(0x7FFFFFFD, CtlViewBarMsg, const FrClass* skin;);     // asked of the skin
FR_MESSAGE_LIKE(0x7FFFFFFE, CtlViewGetXMsg, CtlScrollInfo);
FR_MESSAGE(0x7FFFFFFF, CtlViewGetHeaderMsg, FrameId frame;);

// The content has another size, or the room in which it is seen.
struct CtlViewPlace
{
    FrArea content;
    CtlScrollInfo x, y;
};
FR_MESSAGE(0x7FFFFFFF, CtlViewResized, CtlViewPlace before; CtlViewPlace now;);
