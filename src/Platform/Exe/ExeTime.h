// The execution layer's clocks. ExeTimeGetMs is the time base of the whole client.
//
// It starts within about a minute of a 32-bit wrap, so that every comparison that isn't a signed difference (TimeDiff)
// shows its fault at once.
#pragma once

#include "Base/rtl/Types.h"

TimeMs ExeTimeGetMs();
uint32_t ExeTimeGetOffset();     // from the system's clock to this one

void ExeTimeSetMs(TimeMs now);     // for tests that cross the wrap; before any thread uses the clock

uint64_t ExeTimeGetFileTime();     // the system's time, UTC

// A clock of finer steps that follows ExeTimeGetMs and never runs backwards. One thread's own.
struct ExeTime
{
    uint64_t frequency;
    uint64_t baseCount;
    TimeMs baseMs;
    TimeMs lastMs;
};
void ExeTimeStart(ExeTime* clock);
TimeMs ExeTimeNow(ExeTime* clock);

// The period of the system's timers, for the life of the process.
void ExeTimePeriodBegin(uint32_t ms);
void ExeTimePeriodEnd();
