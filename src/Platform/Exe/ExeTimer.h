// Timers outside the event system: their procedures run on the thread "ExeTimer", with no lock held.
//
// A timer is made, set and destroyed from any thread. It is gone only once the timer thread has let go of it, so who
// frees what a procedure uses must wait for that, with EXE_TIMER_WAIT or a completion.
#pragma once

#include "Base/rtl/Types.h"

struct ExeTimerRec;
struct PropContext;

constexpr int32_t EXE_TIMER_STOP = -1;

// Answers the delay to its next call in milliseconds, or EXE_TIMER_STOP.
using ExeTimerProc = int32_t (*)(uintptr_t parameter);

// With EXE_TIMER_STOP as first delay it rests until it is set. The procedure runs with the module context given.
void ExeTimerCreate(ExeTimerRec** timer, ExeTimerProc proc, int32_t delay, uintptr_t parameter, PropContext* context);

enum ExeTimerSetFlags : uint32_t
{
    EXE_TIMER_ONLY_EARLIER = 1     // never moves the call to a later time, nor stops the timer
};
void ExeTimerSet(ExeTimerRec* timer, int32_t delay, uint32_t flags);

enum ExeTimerDestroyFlags : uint32_t
{
    EXE_TIMER_WAIT = 1     // until the procedure doesn't run; never from within it
};
void ExeTimerDestroy(ExeTimerRec* timer, uint32_t flags);

// The completion, if any, runs once on the timer thread, after the last call of the timer's procedure.
using ExeTimerDoneProc = void (*)(uintptr_t parameter);
void ExeTimerDestroyAsync(ExeTimerRec* timer, ExeTimerDoneProc done);

void ExeTimerShutdown(uint32_t timeoutMs);     // at the end of the process
