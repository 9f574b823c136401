#include "Text/Rules/ItemTimer.h"

ItemTimer::Entry ItemTimer::Take(size_t index)
{
    const Entry entry = m_entries[index];
    m_entries.Remove(index);
    if (m_entries.IsEmpty())
        TakeOff();
    else if (index == 0)
        AgTimerSetDue(*this, m_entries.First().due);
    return entry;
}

void ItemTimer::Fire()
{
    if (m_entries.IsEmpty())
        return;
    const Entry entry = Take(0);
    OnExpire(entry.key, entry.value);
}

void ItemTimer::MoveTimes(TimeMs shift)
{
    for (Entry& entry : m_entries)
        entry.due += shift;
}

void ItemTimerAdd(ItemTimer& timer, uint32_t key, TimeMs delay, uint32_t value)
{
    if (!delay)
        return timer.OnExpire(key, value);
    const TimeMs due = AgGetServerTime() + delay;
    size_t index = 0;
    while (index < timer.m_entries.Count() && TimeDiff(timer.m_entries[index].due, due) < 0)
        ++index;
    timer.m_entries.Insert(index, {due, key, value});
    if (index == 0)
        AgTimerSetDue(timer, due);
}

void ItemTimerCancel(ItemTimer& timer, uint32_t key)
{
    for (size_t i = 0; i < timer.m_entries.Count(); ++i)
        if (timer.m_entries[i].key == key)
        {
            const ItemTimer::Entry entry = timer.Take(i);
            return timer.OnCancel(entry.key, entry.value);
        }
}

void ItemTimerDestroy(ItemTimer* timer)
{
    // Entries that a callback adds on the way end with the timer.
    for (size_t left = timer->m_entries.Count(); left && !timer->m_entries.IsEmpty(); --left)
    {
        const ItemTimer::Entry entry = timer->Take(0);
        timer->OnCancel(entry.key, entry.value);
    }
    delete timer;
}
