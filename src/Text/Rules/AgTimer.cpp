#include "Text/Rules/AgTimer.h"

namespace
{
thread_local AgTimerSet* s_set = nullptr;
}

void AgTimerSet::Advance(TimeMs now)
{
    m_now = now;
    while (AgTimerNode* first = m_queue.First())
    {
        if (TimeDiff(first->m_due, m_now) > 0)
            return;
        first->TakeOff();
        first->Fire();
    }
}

void AgTimerSet::SetDue(AgTimerNode& timer, TimeMs due)
{
    timer.TakeOff();
    timer.m_due = due;
    timer.m_sequence = m_sequence++;
    m_queue.Insert(timer);
}

void AgTimerUseSet(AgTimerSet* set)
{
    s_set = set;
}

TimeMs AgGetServerTime()
{
    return ED_CHECK(s_set) ? s_set->Now() : 0;
}

void AgTimerSetDue(AgTimerNode& timer, TimeMs due)
{
    if (ED_CHECK(s_set))
        s_set->SetDue(timer, due);
}
