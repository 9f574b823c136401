// The one-shot timers of a context.
#include "Platform/Evt/EvtInt.h"

EvtTimers::~EvtTimers()
{
    while (EvtTimer* timer = m_queue.Pop())
        delete timer;
    while (EvtTimer* timer = m_firing.PopFirst())
        delete timer;
}

void EvtTimers::Add(EvtTimerProc proc, uintptr_t parameter, TimeMs now, TimeMs due)
{
    auto* timer = new EvtTimer{{}, {}, proc, parameter, now, due};
    m_queue.Insert(*timer);
}

void EvtTimers::Remove(EvtTimerProc proc, uintptr_t parameter)
{
    const auto matches = [=](const EvtTimer& timer) { return timer.proc == proc && timer.parameter == parameter; };
    for (EvtTimer& timer : m_firing)
        if (matches(timer))
        {
            delete &timer;
            return;
        }
    for (size_t i = 0; i < m_queue.Count(); ++i)
        if (EvtTimer* timer = m_queue.GetAt(i); matches(*timer))
        {
            delete timer;
            return;
        }
}

void EvtTimers::Run(TimeMs now)
{
    while (m_queue.First() && TimeDiff(m_queue.First()->due, now) <= 0)
        m_firing.Append(*m_queue.Pop());
    while (EvtTimer* timer = m_firing.PopFirst())
    {
        const EvtTimerProc proc = timer->proc;
        const uintptr_t parameter = timer->parameter;
        const float seconds = static_cast<float>(now - timer->added) * 0.001f;
        delete timer;
        proc(parameter, seconds);
    }
}
