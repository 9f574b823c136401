#include "Ui/Frame/FrInt.h"

#include "Base/rtl/BlockPool.h"

#include <cmath>

namespace
{
struct Timer
{
    FrameId frame;
    uint32_t number;
    float interval;     // in seconds
    float elapsed = 0;
    ListLink link;
};
using Timers = List<Timer, &Timer::link>;

BlockPool<Timer> s_pool;
Timers s_running;     // in the order in which they were set
Timers s_due;         // those whose message comes next

template <typename Accept>
void EndTimers(Timers& timers, Accept&& accept)
{
    for (Timer* timer = timers.First(); timer;)
    {
        Timer* next = timers.Next(*timer);
        if (accept(*timer))
            s_pool.Delete(timer);
        timer = next;
    }
}

template <typename Accept>
void EndTimers(Accept&& accept)
{
    EndTimers(s_running, accept);
    EndTimers(s_due, accept);
}
}

void FrTimerSet(FrameId frame, uint32_t number, float seconds)
{
    if (ED_CHECK(std::isfinite(seconds) && seconds >= 0) && FrIsValid(frame))
        s_running.Append(*s_pool.New(frame, number, seconds));
}

void FrTimerKill(FrameId frame, uint32_t number)
{
    EndTimers([&](const Timer& timer) { return timer.frame == frame && timer.number == number; });
}

void FrTimerOnGone(FrFrame& frame)
{
    EndTimers([&](const Timer& timer) { return timer.frame == frame.id; });
}

// Timers that are set meanwhile begin with the next step, so that one which is set anew each time comes to an end.
void FrTimerAdvance(float seconds)
{
    for (Timer* timer = s_running.First(); timer;)
    {
        Timer* next = s_running.Next(*timer);
        timer->elapsed += seconds;
        if (timer->elapsed >= timer->interval)
            s_due.Append(*timer);
        timer = next;
    }
    while (Timer* timer = s_due.First())
    {
        const FrameId frame = timer->frame;
        const FrTimerMsg message{timer->number, timer->elapsed};
        s_pool.Delete(timer);
        FrSendMessage(frame, message);
    }
}
