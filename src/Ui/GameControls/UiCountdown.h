// Seconds that are counted down to 0, for windows that show them. They are negative until then.
#pragma once

#include "Text/TextApi.h"

struct UiCountdown
{
    float seconds = 0;
};

void UiCountdownSet(UiCountdown& countdown, int32_t seconds);

// Answers the whole part, and whether it is another one than before.
int32_t UiCountdownAdvance(UiCountdown& countdown, float seconds, bool& hasChanged);
int32_t UiCountdownFloor(const UiCountdown& countdown);

CodedText UiCountdownText(const UiCountdown& countdown);     // 01:16, whatever the sign
