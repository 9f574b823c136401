#include "Text/Rules/CharPool.h"

void CharTimerScheduleEarliest(AgTimerNode& timer, uint32_t selected, std::span<const TimeMs> times)
{
    const TimeMs* earliest = nullptr;
    for (size_t i = 0; i < std::min<size_t>(times.size(), 32); ++i)
        if (selected >> i & 1 && (!earliest || TimeDiff(times[i], *earliest) < 0))
            earliest = &times[i];
    if (earliest)
        AgTimerSetDue(timer, *earliest);
    else
        timer.TakeOff();
}
