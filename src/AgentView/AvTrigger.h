// Moments ahead: the hit within a movement, the end of a sequence, the arrival of a projectile.
//
// Whoever waits for moments is an AvTriggered. Its triggers lie on one clock, which moves with the frames, and end with it.
#pragma once

#include "AgentView/AvAnim.h"
#include "AgentView/AvCharAct.h"
#include "Base/rtl/List.h"
#include "Base/rtl/PriQ.h"

// What becomes of a trigger when all that waits is done at once: it fires, or nothing happens any more.
template <bool FIRES>
struct MomentRule
{
    static constexpr bool firesWhenFlushed = FIRES;
};
using MomentKept = MomentRule<true>;
using MomentDropped = MomentRule<false>;

// --- Of characters ---

struct AtStanceEnd : MomentKept
{
};
struct AtRelease : MomentKept     // an arrow is taken
{
};
struct AtSequenceEnd : MomentKept
{
    AnimKind kind;
};
struct AtHeldAttack : MomentKept
{
    AnimKind kind;
    AnimSequence sequence;
    uint32_t streak;
};
struct AtHeldSkill : MomentKept
{
    AnimKind kind;
    AnimSequence sequence;
};
struct AtBeforeHit : MomentKept
{
};
struct AtHit : MomentKept
{
};
struct AtReaction : MomentKept
{
    AgentId target;     // who was hit before, if anybody
};
struct AtIdleVariation : MomentDropped
{
};
struct AtStep : MomentDropped
{
    uint32_t foot;
};
struct AtFlashEnd : MomentKept
{
};
struct AtArrival : MomentKept
{
    uint32_t projectile;
};
struct AtPickup : MomentKept
{
};
struct AtSwing : MomentKept
{
};
struct AtGetUp : MomentKept
{
    float seconds;     // that it takes
};
struct AtLinkGone : MomentKept
{
    uint32_t kind, key;
};

// --- Of gadgets, items and ghosts ---

struct AtOpened : MomentDropped
{
};
struct AtGadgetLaunch : MomentKept
{
};
struct AtLanded : MomentDropped
{
};
struct AtGhostEnd : MomentDropped
{
};
struct AtGhostGone : MomentDropped
{
};

using AvMoment = std::variant<AtStanceEnd, AtRelease, AtSequenceEnd, AtHeldAttack, AtHeldSkill, AtBeforeHit, AtHit,
                              AtReaction, AtIdleVariation, AtStep, AtFlashEnd, AtArrival, AtPickup, AtSwing, AtGetUp,
                              AtLinkGone, AtOpened, AtGadgetLaunch, AtLanded, AtGhostEnd, AtGhostGone>;

// --- What characters do and what happens to them, while it waits ---

class CharQueue;

struct QueuedAction;
struct QueuedEvent
{
    CharQueue& owner;
    CharEvent event;
    QueuedAction* cause = nullptr;     // the action that it waits for
    ListLink inQueue, atCause;
};
struct QueuedAction
{
    CharQueue* owner;     // null for a procedure
    CharAction action;
    void (*proc)() = nullptr;
    double queuedAt = 0;
    ListLink inQueue, inAll, atTrigger;
    List<QueuedEvent, &QueuedEvent::atCause> events;
};

class AvTriggered;
struct AvTrigger
{
    AvTriggered& owner;
    AvMoment moment;
    double due;
    uint64_t number;           // rises
    bool hasFired = false;     // it lasts until whoever hears it has returned
    PriQLink queued;
    ListLink inList;
    List<QueuedAction, &QueuedAction::atTrigger> actions;     // that wait for it

    float Left() const;     // seconds
};

class AvTriggered
{
public:
    AvTriggered() = default;
    AvTriggered(const AvTriggered&) = delete;
    AvTriggered& operator=(const AvTriggered&) = delete;

    // A time that is no number counts as 0.
    AvTrigger& ScheduleTrigger(float seconds, const AvMoment& moment);

    // The first of its kind, or null.
    template <typename Moment>
    AvTrigger* FindTrigger() const
    {
        return Find([](const AvTrigger& trigger) { return std::holds_alternative<Moment>(trigger.moment); });
    }
    template <typename Moment>
    AvTrigger* FindUnfiredTrigger() const
    {
        return Find([](const AvTrigger& trigger)
                    { return !trigger.hasFired && std::holds_alternative<Moment>(trigger.moment); });
    }

    AvTrigger* FindArrival(uint32_t projectile) const
    {
        return Find(
            [projectile](const AvTrigger& trigger)
            {
                const auto* arrival = std::get_if<AtArrival>(&trigger.moment);
                return arrival && arrival->projectile == projectile;
            });
    }

    // Those that actions wait for stay.
    template <typename Moment>
    void CancelTriggers()
    {
        while (CancelOneTrigger<Moment>())
        {
        }
    }
    template <typename Moment>
    bool CancelOneTrigger()
    {
        AvTrigger* trigger =
            Find([](const AvTrigger& each)
                 { return !each.hasFired && each.actions.IsEmpty() && std::holds_alternative<Moment>(each.moment); });
        if (trigger)
            Cancel(*trigger);
        return trigger;
    }

    // All that wait now, in their order; those that are added on the way wait on.
    void FireTriggers();
    void SettleTriggers();     // drops what isn't to be done at once
    bool HasTriggers() const;
    void CancelAllTriggers();

protected:
    ~AvTriggered() { CancelAllTriggers(); }

    virtual void OnTrigger(AvTrigger&) {}

private:
    friend void AvTriggerFire(AvTrigger&);

    template <typename Test>
    AvTrigger* Find(Test test) const
    {
        for (AvTrigger& trigger : m_triggers)
            if (test(trigger))
                return &trigger;
        return nullptr;
    }
    void Cancel(AvTrigger& trigger);

    List<AvTrigger, &AvTrigger::inList> m_triggers;
};

double AvTriggerGetClock();     // seconds
void AvTriggerStart();
void AvTriggerUpdate(float seconds);
void AvTriggerShutdown();
