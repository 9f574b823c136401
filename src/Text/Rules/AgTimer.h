// Timers on the clock of the game server.
//
// The agent store steps a set of timers as it follows that clock, and names the one that counts; timers here are set
// in it.
#pragma once

#include "Base/rtl/PriQ.h"
#include "Base/rtl/Types.h"

// The base of what wants to be called at a time. It leaves its queue when it ends.
class AgTimerNode
{
public:
    virtual ~AgTimerNode() = default;

    // Called once it is due; by then it is off the queue, and may set itself again or end.
    virtual void Fire() = 0;

    bool IsQueued() const { return m_link.IsLinked(); }
    TimeMs Due() const { return m_due; }
    void TakeOff() { m_link.Unlink(); }

private:
    friend class AgTimerSet;

    TimeMs m_due = 0;
    uint32_t m_sequence = 0;     // among equal times the first one set fires first
    PriQLink m_link;
};

class AgTimerSet
{
public:
    TimeMs Now() const { return m_now; }

    // Moves the clock on and fires what is due, the earliest first.
    void Advance(TimeMs now);
    void SetDue(AgTimerNode& timer, TimeMs due);

private:
    PriQ<AgTimerNode, &AgTimerNode::m_link, DueFirst<&AgTimerNode::m_due, &AgTimerNode::m_sequence>> m_queue;
    TimeMs m_now = 0;
    uint32_t m_sequence = 0;
};

// The set that counts for this thread; null while there is none. The caller keeps owning it.
void AgTimerUseSet(AgTimerSet* set);

// Both need a set.
TimeMs AgGetServerTime();
void AgTimerSetDue(AgTimerNode& timer, TimeMs due);
