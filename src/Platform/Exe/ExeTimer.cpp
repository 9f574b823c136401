#include "Platform/Exe/ExeTimer.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/PriQ.h"
#include "Base/rtl/Prop.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"

#include <utility>

struct ExeTimerRec
{
    PriQLink link;     // queued while it is active
    TimeMs due;
    ExeTimerProc proc;
    ExeTimerDoneProc done;
    uintptr_t parameter;
    PropContext* context;
    uint32_t id;
    bool loggedNegative;
    ListLink deletion;
};

namespace
{
constexpr int32_t NEGATIVE_DELAY_MS = 120'000;

struct State
{
    PriQ<ExeTimerRec, &ExeTimerRec::link, DueFirst<&ExeTimerRec::due>> timers;
    List<ExeTimerRec, &ExeTimerRec::deletion> deletions;
    HANDLE wake = nullptr;
    HANDLE thread = nullptr;
    bool running = false;
    uint32_t lastId = 0;
    uint32_t calledId = 0;     // of the timer whose procedure runs; 0 for none
};
constinit ExeLock s_lock{LockRank::TIMER};
constinit Lasting<State> s_state;

using TimerGuard = std::unique_lock<ExeLock>;

// Runs the procedure without the lock.
template <typename Proc>
auto Call(TimerGuard& guard, const ExeTimerRec& timer, Proc proc)
{
    struct Calling
    {
        TimerGuard& guard;
        ~Calling()
        {
            PropSetContext(nullptr);
            guard.lock();
            s_state->calledId = 0;
        }
    };
    s_state->calledId = timer.id;
    const uintptr_t parameter = timer.parameter;
    PropContext* const context = timer.context;
    guard.unlock();
    Calling calling{guard};
    PropSetContext(context);
    return proc(parameter);
}

void FreeDeleted(TimerGuard& guard)
{
    while (ExeTimerRec* timer = s_state->deletions.First())
    {
        if (timer->done)
            Call(guard, *timer, timer->done);
        delete timer;
    }
}

int32_t ClampDelay(ExeTimerRec& timer, int32_t delay)
{
    if (delay >= 0)
        return delay;
    if (!std::exchange(timer.loggedNegative, true))
        LogPrint(LOG_FAILURE, "ExeTimer: negative sleep from %p", reinterpret_cast<void*>(timer.proc));
    return NEGATIVE_DELAY_MS;
}

void Reschedule(ExeTimerRec& timer, int32_t delay, bool onlyEarlier)
{
    const TimeMs due = ExeTimeGetMs() + static_cast<uint32_t>(delay);
    if (timer.link.IsLinked())
    {
        if (timer.due == due || (onlyEarlier && TimeDiff(timer.due, due) < 0))
            return;
        s_state->timers.Remove(timer);
    }
    timer.due = due;
    s_state->timers.Insert(timer);
}

void WakeWhenFirst(const ExeTimerRec& timer)
{
    if (s_state->timers.First() == &timer)
        SetEvent(s_state->wake);
}

// Calls the first timer when it is due; else answers how long to wait.
uint32_t RunFirst(TimerGuard& guard)
{
    ExeTimerRec* timer = s_state->timers.First();
    if (!timer)
        return INFINITE;
    if (const int32_t wait = TimeDiff(timer->due, ExeTimeGetMs()); wait > 0)
        return static_cast<uint32_t>(wait);
    s_state->timers.Remove(*timer);
    const int32_t delay = Call(guard, *timer, timer->proc);
    if (delay != EXE_TIMER_STOP)
        Reschedule(*timer, ClampDelay(*timer, delay), true);
    return 0;
}

uint32_t ExeTimerThreadMain(ExeThreadRecord*)
{
    TimerGuard guard(s_lock);
    while (s_state->running)
    {
        FreeDeleted(guard);
        const uint32_t wait = RunFirst(guard);
        if (wait == 0)
            continue;
        guard.unlock();
        WaitForSingleObject(s_state->wake, wait);
        guard.lock();
    }
    return 0;
}

void EnsureThread()
{
    if (std::exchange(s_state->running, true))
        return;
    s_state->wake = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    if (!s_state->wake)
        ExeReportSystemError("CreateEvent %u", GetLastError());
    s_state->thread = ExeThreadCreate(ExeTimerThreadMain, nullptr, u"ExeTimer");
}
}

void ExeTimerCreate(ExeTimerRec** out, ExeTimerProc proc, int32_t delay, uintptr_t parameter, PropContext* context)
{
    if (!ED_CHECK(out && proc))
        return;
    auto* timer = new ExeTimerRec{};
    timer->proc = proc;
    timer->parameter = parameter;
    timer->context = context;

    TimerGuard guard(s_lock);
    if (++s_state->lastId == 0)
        ++s_state->lastId;
    timer->id = s_state->lastId;
    *out = timer;     // the procedure may run before this returns
    EnsureThread();
    if (delay != EXE_TIMER_STOP)
    {
        Reschedule(*timer, ClampDelay(*timer, delay), false);
        WakeWhenFirst(*timer);
    }
}

void ExeTimerSet(ExeTimerRec* timer, int32_t delay, uint32_t flags)
{
    if (!ED_CHECK(timer))
        return;
    const bool onlyEarlier = flags & EXE_TIMER_ONLY_EARLIER;
    TimerGuard guard(s_lock);
    if (delay == EXE_TIMER_STOP)
    {
        if (!onlyEarlier)
            timer->link.Unlink();
        return;
    }
    Reschedule(*timer, ClampDelay(*timer, delay), onlyEarlier);
    WakeWhenFirst(*timer);
}

void ExeTimerDestroyAsync(ExeTimerRec* timer, ExeTimerDoneProc done)
{
    if (!ED_CHECK(timer))
        return;
    TimerGuard guard(s_lock);
    if (!ED_CHECK(!timer->deletion.IsLinked()))
        return;
    timer->done = done;
    s_state->deletions.Append(*timer);
    if (done)
        SetEvent(s_state->wake);
}

void ExeTimerDestroy(ExeTimerRec* timer, uint32_t flags)
{
    if (!ED_CHECK(timer))
        return;
    const uint32_t id = timer->id;
    ExeTimerDestroyAsync(timer, nullptr);
    if (!(flags & EXE_TIMER_WAIT))
        return;
    if (!ExeCanWait())
        ED_FAIL("AssertCanWait");
    // Once its procedure has returned, the timer thread frees the timer before it calls any other.
    for (TimerGuard guard(s_lock); s_state->calledId == id; guard.lock())
    {
        guard.unlock();
        ExeSleep(1);
    }
}

void ExeTimerShutdown(uint32_t timeoutMs)
{
    HANDLE thread = nullptr;
    {
        TimerGuard guard(s_lock);
        s_state->running = false;
        thread = std::exchange(s_state->thread, nullptr);
        if (thread)
            SetEvent(s_state->wake);
    }
    if (thread)
    {
        WaitForSingleObject(thread, timeoutMs);
        CloseHandle(thread);
    }
    TimerGuard guard(s_lock);
    if (s_state->wake)
        CloseHandle(std::exchange(s_state->wake, nullptr));
    FreeDeleted(guard);
    ED_CHECK(s_state->timers.IsEmpty());
}
