#include "Ui/GameControls/UiCountdown.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/Str.h"
#include "Text/TextNames.h"

#include <cstdlib>

void UiCountdownSet(UiCountdown& countdown, int32_t seconds)
{
    countdown.seconds = static_cast<float>(seconds);
}

int32_t UiCountdownAdvance(UiCountdown& countdown, float seconds, bool& hasChanged)
{
    const int32_t before = UiCountdownFloor(countdown);
    countdown.seconds += seconds;
    const int32_t now = UiCountdownFloor(countdown);
    hasChanged = now != before;
    return now;
}

int32_t UiCountdownFloor(const UiCountdown& countdown)
{
    return MathFloorToInt(countdown.seconds);
}

CodedText UiCountdownText(const UiCountdown& countdown)
{
    const int32_t seconds = std::abs(UiCountdownFloor(countdown));
    char16_t minutes[6], rest[3];
    StrPrintfW(minutes, std::size(minutes), u"%02i", seconds / 60);
    StrPrintfW(rest, std::size(rest), u"%02i", seconds % 60);
    return {TEXT_MINUTES_SECONDS_2, Lit1(minutes), Lit2(rest)};
}
