// Bars that are filled to the part that a value is of its maximum. Tall ones fill upward.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

extern const FrClass CtlProgressProc;

enum CtlProgressStyle : uint32_t
{
    CTL_PROGRESS_PERCENT = 0x800,     // written on it, in place of a label
    CTL_PROGRESS_VALUES = 0x1000      // value and maximum
};

void CtlProgressSet(FrameId bar, uint32_t value, uint32_t maximum);

FR_MESSAGE(64, CtlProgressGetValueMsg, uint32_t value;);
FR_MESSAGE(65, CtlProgressGetMaximumMsg, uint32_t maximum;);
FR_MESSAGE(66, CtlProgressValueMsg, uint32_t value;);
FR_MESSAGE(67, CtlProgressRateMsg,
           float perSecond;);     // moves by itself to one of the ends, then tells CtlProgressEnded
FR_MESSAGE(68, CtlProgressMaximumMsg, uint32_t maximum;);
FR_MESSAGE(69, CtlProgressPercentMsg, uint32_t percent;);
FR_MESSAGE(70, CtlProgressLabelMsg, CodedText label;);
// 71: CtlDrawTextMsg

// The part that is filled, which is painted unless a skin draws the whole bar.
constexpr uint32_t CTL_PROGRESS_PART_FILL = 1;

// What a skin draws in place of the bar.
FR_MESSAGE(
    72, CtlProgressDrawMsg, uint32_t mask; Rect rect; Rect outer; uint32_t value; uint32_t maximum;
    const char16_t* text;     // null: none
    bool Has(uint32_t layer) const { return mask >> layer & 1; });

enum CtlProgressChange : uint32_t
{
    CTL_PROGRESS_VALUE = 0x1,
    CTL_PROGRESS_MAXIMUM = 0x2,
    CTL_PROGRESS_TEXT = 0x4
};
FR_MESSAGE(73, CtlProgressChangedMsg, uint32_t changed;);     // a skin invalidates the layers that it uses

FR_MESSAGE(6, CtlProgressEnded);

float CtlProgressFraction(uint32_t value, uint32_t maximum);     // 0 to 1, whatever they are

// Tall bars are drawn lying, and what was drawn is turned.
bool CtlProgressIsVertical(const Rect& rect);
Rect CtlProgressTurnRect(const Rect& rect);
void CtlProgressTurnModel(HGrModel model);     // null when nobody has drawn it
