// The pools of a character that fill or empty by themselves, such as health and energy.
//
// A pool moves towards its maximum at a rate; its value is worked out whenever somebody asks.
#pragma once

#include "Text/Rules/AgTimer.h"

#include <span>

struct CharPool
{
    float current = 1;
    float maximum = 1;
    float rate = 0;     // a second; negative ones drain the pool down to 0
    TimeMs updated = 0;
};

void CharPoolInit(CharPool& pool);
float CharPoolUpdate(CharPool& pool, TimeMs time);     // brings it up to the time and answers the value
float CharPoolPeek(const CharPool& pool, TimeMs time);
void CharPoolSet(CharPool& pool, TimeMs time, float value);
void CharPoolSetFraction(CharPool& pool, TimeMs time, float fraction);     // of the maximum, at most 1

// Base and addition, at most the maximum; clamped, a pool isn't drained below 0 either.
void CharPoolAdd(CharPool& pool, TimeMs time, float base, float addition, bool clamp);

// These answer whether anything changed. Adjusted, the current value moves along with the maximum.
bool CharPoolSetMax(CharPool& pool, TimeMs time, uint32_t maximum, bool adjust);
bool CharPoolSetRate(CharPool& pool, TimeMs time, float rate);

// Sets the timer to the earliest of the times whose bits are set; without any it is taken off.
void CharTimerScheduleEarliest(AgTimerNode& timer, uint32_t selected, std::span<const TimeMs> times);
