#include "Text/Rules/MsnScore.h"

#include "Base/rtl/Time.h"
#include "Text/Rules/MsnTeam.h"

namespace
{
MsnScoreEntry* FindTimer(const MsnScoreTable& table, uint32_t index)
{
    MsnScoreEntry* entry = index < table.Count() ? table[index].get() : nullptr;
    return entry && entry->flags & MSN_SCORE_TIMER ? entry : nullptr;
}

TimeMs Elapsed(const MsnScoreEntry& timer)
{
    return timer.flags & MSN_SCORE_RUNNING ? TimeGetMs() - timer.time : timer.time;
}
}

void MsnScoreSet(MsnScoreTable& table, uint32_t index, MsnScoreEntry entry)
{
    if (index >= MSN_MAX_ENTRIES)
        return;
    while (table.Count() <= index)
        table.Add(nullptr);
    if (entry.flags & MSN_SCORE_TIMER)
    {
        entry.flags |= MSN_SCORE_RUNNING;
        entry.time = TimeGetMs();
    }
    table[index] = std::make_unique<MsnScoreEntry>(std::move(entry));
}

void MsnScoreRemove(MsnScoreTable& table, uint32_t index)
{
    if (index < table.Count())
        table[index].reset();
}

const MsnScoreEntry* MsnScoreGet(const MsnScoreTable& table, uint32_t index)
{
    return index < table.Count() ? table[index].get() : nullptr;
}

TimeMs MsnScoreGetTime(const MsnScoreTable& table, uint32_t index)
{
    const MsnScoreEntry* timer = FindTimer(table, index);
    if (!timer)
        return 0;
    const TimeMs elapsed = Elapsed(*timer);
    if (!timer->limit)
        return elapsed;
    return elapsed < timer->limit ? timer->limit - elapsed : 0;
}

TimeMs MsnScoreResume(MsnScoreTable& table, uint32_t index)
{
    MsnScoreEntry* timer = FindTimer(table, index);
    if (!timer)
        return 0;
    const TimeMs elapsed = Elapsed(*timer);
    if (!(timer->flags & MSN_SCORE_RUNNING))
    {
        timer->flags |= MSN_SCORE_RUNNING;
        timer->time = TimeGetMs() - elapsed;
    }
    return elapsed;
}

void MsnScoreStop(MsnScoreTable& table, uint32_t index, TimeMs elapsed)
{
    MsnScoreEntry* timer = FindTimer(table, index);
    if (!timer || !(timer->flags & MSN_SCORE_RUNNING))
        return;
    timer->flags &= ~uint32_t{MSN_SCORE_RUNNING};
    timer->time = elapsed;
}

void MsnScoreClear(MsnScoreTable& table)
{
    table.Free();
}
