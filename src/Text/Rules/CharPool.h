// The pools of a character that fill or empty by themselves, such as health and energy.
//
// A pool moves towards its maximum at a rate; its value is worked out whenever somebody asks.
#pragma once

#include "Base/Error/Check.h"
#include "Text/Rules/AgTimer.h"

#include <algorithm>
#include <span>

struct CharPool
{
    float current = 1;
    float maximum = 1;
    float rate = 0;     // a second; negative ones drain the pool down to 0
    TimeMs updated = 0;
};

inline void CharPoolInit(CharPool& pool)
{
    pool = {};
}

inline float CharPoolPeek(const CharPool& pool, TimeMs time)
{
    const float value = pool.current + static_cast<float>(time - pool.updated) * 0.001f * pool.rate;
    return std::max(std::min(pool.current, 0.0f), std::min(value, pool.maximum));
}

// Brings it up to the time and answers the value.
inline float CharPoolUpdate(CharPool& pool, TimeMs time)
{
    pool.current = CharPoolPeek(pool, time);
    pool.updated = time;
    return pool.current;
}

inline void CharPoolSet(CharPool& pool, TimeMs time, float value)
{
    pool.current = std::min(value, pool.maximum);
    pool.updated = time;
}

// Of the maximum, at most 1.
inline void CharPoolSetFraction(CharPool& pool, TimeMs time, float fraction)
{
    if (!ED_CHECK(fraction <= 1))
        return;
    pool.current = fraction * pool.maximum;
    pool.updated = time;
}

// Base and addition, at most the maximum; clamped, a pool isn't drained below 0 either.
inline void CharPoolAdd(CharPool& pool, TimeMs time, float base, float addition, bool clamp)
{
    pool.current = std::min(base + addition, pool.maximum);
    if (clamp)
        pool.current = std::max(pool.current, std::min(base, 0.0f));
    pool.updated = time;
}

// These answer whether anything changed. Adjusted, the current value moves along with the maximum.
inline bool CharPoolSetMax(CharPool& pool, TimeMs time, uint32_t maximum, bool adjust)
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
inline bool CharPoolSetRate(CharPool& pool, TimeMs time, float rate)
{
    if (rate == pool.rate)
        return false;
    CharPoolUpdate(pool, time);
    pool.rate = rate;
    return true;
}

// Sets the timer to the earliest of the times whose bits are set; without any it is taken off.
void CharTimerScheduleEarliest(AgTimerNode& timer, uint32_t selected, std::span<const TimeMs> times);
