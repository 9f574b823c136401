#include "Text/Rules/AgTimer.h"

namespace
{
constexpr uint32_t CROWD = 3072;
}

constinit AgTimerSet* g_agTimerSet = nullptr;

void AgTimerSet::Advance(TimeMs now)
{
    if (!ED_CHECK(!m_isAdvancing))
        return;
    m_isAdvancing = true;
    TimeMs left = now - m_now;
    for (uint32_t fired = 0;; ++fired)
    {
        if (m_hook)
            m_hook();
        AgTimerNode* first = m_queue.First();
        if (!first)
            break;
        if (const int32_t wait = TimeDiff(first->m_due, m_now); wait > 0)
        {
            if (static_cast<TimeMs>(wait) > left)
                break;
            m_now += static_cast<TimeMs>(wait);
            left -= static_cast<TimeMs>(wait);
            fired = 0;
        }
        m_isCrowded = fired >= CROWD;
        m_queue.Pop();
        first->Fire();
    }
    if (left)
        m_isCrowded = false;
    m_now += left;
    m_isAdvancing = false;
}

void AgTimerSet::SetClock(TimeMs now)
{
    const TimeMs shift = now - m_now;
    Array<AgTimerNode*> queued;
    while (AgTimerNode* first = m_queue.Pop())
        queued.Append(first);
    m_now = now;
    for (AgTimerNode* timer : queued)
    {
        timer->m_due += shift;
        timer->MoveTimes(shift);
        m_queue.Insert(*timer);
    }
}

void AgTimerSet::SetDue(AgTimerNode& timer, TimeMs due)
{
    SetDue(timer, due, m_sequence);
    if (++m_sequence < PLACES)
        m_sequence = PLACES;
}

void AgTimerSet::SetDue(AgTimerNode& timer, TimeMs due, uint32_t place)
{
    timer.TakeOff();
    timer.m_due = m_isCrowded && TimeDiff(due, m_now) <= 0 ? m_now + 1 : due;
    timer.m_sequence = place;
    m_queue.Insert(timer);
}

AgTimerSet* AgTimerUseSet(AgTimerSet* set)
{
    return std::exchange(g_agTimerSet, set);
}

void AgTimerSetDue(AgTimerNode& timer, TimeMs due)
{
    if (ED_CHECK(g_agTimerSet))
        g_agTimerSet->SetDue(timer, due);
}
