// A thumb on a track, with which the user chooses a whole number.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a CtlSliderRange. Tells CtlChanged while the thumb moves.
extern const FrClass CtlSliderProc;

enum CtlSliderStyle : uint32_t
{
    CTL_SLIDER_UPRIGHT = 0x800
};

struct CtlSliderRange
{
    int32_t minimum = 0, maximum = 0;
};

void CtlSliderSetValue(FrameId slider, int32_t value);     // tells nobody
int32_t CtlSliderGetValue(FrameId slider);

FR_MESSAGE_LIKE(64, CtlSliderRangeMsg, CtlSliderRange);
FR_MESSAGE(65, CtlSliderValueMsg, int32_t value;);
FR_MESSAGE(66, CtlSliderGetValueMsg, int32_t value;);
FR_MESSAGE(67, CtlSliderLookMsg, float track; FrArea thumb;);     // asked of the skin

FR_MESSAGE(6, CtlSliderPressed);
FR_MESSAGE(8, CtlSliderReleased, int32_t value;);

enum CtlSliderPart : uint32_t
{
    CTL_SLIDER_TRACK = 1,
    CTL_SLIDER_THUMB = 2
};
