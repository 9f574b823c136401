#include "AgentView/AvTrigger.h"

#include "Base/rtl/BlockPool.h"

#include <cmath>

namespace
{
struct DueBefore
{
    bool operator()(const AvTrigger& a, const AvTrigger& b) const
    {
        return a.due != b.due ? a.due < b.due : a.number < b.number;
    }
};

struct State
{
    double clock = 0;
    uint64_t nextNumber = 0;
    PriQ<AvTrigger, &AvTrigger::queued, DueBefore> queue;
    BlockPool<AvTrigger> pool;
};
std::optional<State> s_state(std::in_place);
}

// Its owner may end on the way, and cancels it then; that only takes it out of the lists.
void AvTriggerFire(AvTrigger& trigger)
{
    trigger.queued.Unlink();
    trigger.hasFired = true;
    trigger.owner.OnTrigger(trigger);
    s_state->pool.Delete(&trigger);
}

float AvTrigger::Left() const
{
    return static_cast<float>(std::max(due - s_state->clock, 0.0));
}

AvTrigger& AvTriggered::ScheduleTrigger(float seconds, const AvMoment& moment)
{
    const double delay = seconds > 0 ? seconds : 0;
    AvTrigger& trigger = *s_state->pool.New(*this, moment, s_state->clock + delay, s_state->nextNumber++);
    s_state->queue.Insert(trigger);
    m_triggers.Append(trigger);
    return trigger;
}

void AvTriggered::FireTriggers()
{
    const uint64_t end = s_state->nextNumber;
    while (AvTrigger* trigger = Find([end](const AvTrigger& each) { return !each.hasFired && each.number < end; }))
        AvTriggerFire(*trigger);
}

void AvTriggered::SettleTriggers()
{
    const uint64_t end = s_state->nextNumber;
    while (AvTrigger* trigger = Find([end](const AvTrigger& each) { return !each.hasFired && each.number < end; }))
    {
        const bool fires = std::visit([](const auto& moment) { return moment.firesWhenFlushed; }, trigger->moment);
        if (fires)
            AvTriggerFire(*trigger);
        else
            Cancel(*trigger);
    }
}

bool AvTriggered::HasTriggers() const
{
    return Find([](const AvTrigger& trigger) { return !trigger.hasFired; });
}

void AvTriggered::CancelAllTriggers()
{
    for (AvTrigger& trigger : m_triggers)
        Cancel(trigger);
}

void AvTriggered::Cancel(AvTrigger& trigger)
{
    trigger.inList.Unlink();
    if (!trigger.hasFired)
        s_state->pool.Delete(&trigger);
}

double AvTriggerGetClock()
{
    return s_state->clock;
}

void AvTriggerStart()
{
    s_state.emplace();
}

void AvTriggerUpdate(float seconds)
{
    s_state->clock += seconds;
    while (!s_state->queue.IsEmpty() && s_state->queue.First()->due <= s_state->clock)
        AvTriggerFire(*s_state->queue.First());
}

void AvTriggerShutdown()
{
    while (AvTrigger* trigger = s_state->queue.First())
        s_state->pool.Delete(trigger);
    s_state.emplace();
}
