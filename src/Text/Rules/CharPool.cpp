#include "Text/Rules/CharPool.h"

#include <algorithm>

void CharPoolInit(CharPool& pool)
{
    pool = {};
}

float CharPoolUpdate(CharPool& pool, TimeMs time)
{
    pool.current = CharPoolPeek(pool, time);
    pool.updated = time;
    return pool.current;
}

float CharPoolPeek(const CharPool& pool, TimeMs time)
{
    const float value = pool.current + static_cast<float>(time - pool.updated) * 0.001f * pool.rate;
    if (value > pool.maximum)
        return pool.maximum;
    if (value >= std::min(pool.current, 0.0f))
        return value;
    return pool.current > 0 ? 0 : pool.current;
}

void CharPoolSet(CharPool& pool, TimeMs time, float value)
{
    pool.current = std::min(value, pool.maximum);
    pool.updated = time;
}

void CharPoolSetFraction(CharPool& pool, TimeMs time, float fraction)
{
    if (!ED_CHECK(fraction <= 1))
        return;
    pool.current = fraction * pool.maximum;
    pool.updated = time;
}

void CharPoolAdd(CharPool& pool, TimeMs time, float base, float addition, bool clamp)
{
    pool.current = std::min(base + addition, pool.maximum);
    if (clamp)
        pool.current = std::max(pool.current, std::min(base, 0.0f));
    pool.updated = time;
}

bool CharPoolSetMax(CharPool& pool, TimeMs time, uint32_t maximum, bool adjust)
{
    const auto newMaximum = static_cast<float>(maximum);
    if (!ED_CHECK(maximum) || newMaximum == pool.maximum)
        return false;
    CharPoolUpdate(pool, time);
    const float gain = newMaximum - pool.maximum;
    pool.maximum = newMaximum;
    if (adjust)
        pool.current += gain <= 0 ? gain : std::min(gain, newMaximum - pool.current);
    return true;
}

bool CharPoolSetRate(CharPool& pool, TimeMs time, float rate)
{
    if (rate == pool.rate)
        return false;
    CharPoolUpdate(pool, time);
    pool.rate = rate;
    return true;
}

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
