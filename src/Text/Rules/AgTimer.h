// Timers on the clock of the game server.
//
// The agent store steps a set of timers as it follows that clock, and names the one that counts; timers here are set
// in it.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/PriQ.h"
#include "Base/rtl/Types.h"

// The base of what wants to be called at a time. It leaves its queue when it ends.
class AgTimerNode
{
public:
    virtual ~AgTimerNode() = default;

    // Called once it is due, with the clock at its time. By then it is off the queue, and may set itself again or end.
    virtual void Fire() = 0;

    // The clock was set anew while this was queued: all times that it remembers move by so much.
    virtual void MoveTimes(TimeMs) {}

    bool IsQueued() const { return m_link.IsLinked(); }
    TimeMs Due() const { return m_due; }
    void TakeOff() { m_link.Unlink(); }

private:
    friend class AgTimerSet;

    TimeMs m_due = 0;
    uint32_t m_sequence = 0;
    PriQLink m_link;
};

class AgTimerSet
{
public:
    // Among equal times, those with a place of their own come first, in its order, then all others as they were set.
    static constexpr uint32_t PLACES = 65536;

    // The hook is called before each timer that fires, and once more at the end.
    explicit AgTimerSet(void (*hook)() = nullptr) : m_hook(hook) {}

    TimeMs Now() const { return m_now; }

    // Moves the clock on, from one due time to the next, and fires what is due there, the earliest first.
    void Advance(TimeMs now);

    // The clock shows another time; what is queued stays as far ahead as it was.
    void SetClock(TimeMs now);

    void SetDue(AgTimerNode& timer, TimeMs due);
    void SetDue(AgTimerNode& timer, TimeMs due, uint32_t place);

private:
    PriQ<AgTimerNode, &AgTimerNode::m_link, DueFirst<&AgTimerNode::m_due, &AgTimerNode::m_sequence>> m_queue;
    void (*m_hook)();
    TimeMs m_now = 0;
    uint32_t m_sequence = PLACES;
    bool m_isAdvancing = false;
    bool m_isCrowded = false;     // so many fire at this instant that new ones have to wait for the next
};

// The set that counts, or null while there is none. The caller keeps owning it. Answers the one before.
AgTimerSet* AgTimerUseSet(AgTimerSet* set);

// What AgTimerUseSet sets; others leave it alone.
extern constinit AgTimerSet* g_agTimerSet;

// Both need a set.
inline TimeMs AgGetServerTime()
{
    return ED_CHECK(g_agTimerSet) ? g_agTimerSet->Now() : 0;
}
void AgTimerSetDue(AgTimerNode& timer, TimeMs due);
