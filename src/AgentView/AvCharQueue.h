// The two queues of a character: what it does, and what is to be seen on it.
//
// An action lies in the queue until those before it are done. Some wait for a moment of the movement that plays, the blow
// mostly; `isWaiting` holds back all others until then. An event waits for the action that caused it, or for nothing.
//
//     action  | in m_actions  -> done at once, or
//             | in m_active   -> at the trigger it waits for -> landed
//     event   | in m_events   -> shown; what stands before it there is shown first
#pragma once

#include "AgentView/AvInt.h"

class CharQueue : public IAgentView
{
public:
    explicit CharQueue(AgentId agent) : IAgentView(agent, AV_KIND_CHARACTER) {}
    ~CharQueue() override;

    void QueueAction(const CharAction& action);
    void QueueEvent(const CharEvent& event);

    void ProcessUnboundEvents();     // in each frame, and then:
    void ProcessActions();
    void Reset() override;
    void FlushActions();      // does all that waits at once
    void FinishActions();     // nothing of it is done any more

    bool IsIdle() const { return m_actions.IsEmpty() && m_active.IsEmpty() && m_events.IsEmpty(); }

    // What is at hand. Movements set isWaiting, too.
    bool isWaiting = false;
    SkillId currentSkill{};
    uint8_t actionFlags = 0;     // the streak of what it throws

protected:
    virtual void Run(const CharAction& action) = 0;      // what needs no moment
    virtual void Land(const CharAction& action) = 0;     // the moment is there
    virtual void Show(const CharEvent& event, const QueuedAction* cause) = 0;
    virtual void React(AgentId target, uint32_t flags) = 0;     // to a blow that hits somebody
    virtual void EnterCombatStance() = 0;
    virtual void OnAllShown() {}

    // The moments that actions wait for. Derived classes take the others.
    void OnTrigger(AvTrigger& trigger) override;

private:
    friend class GlobalQueue;

    void DispatchActions();
    template <typename Moment>
    void Attach(QueuedAction& action);
    void AttachToArrival(QueuedAction& action);
    void Activate(QueuedAction& action);
    void BeforeHit(AvTrigger& trigger);
    void CompleteAll(AvTrigger& trigger, bool lands);
    void Complete(QueuedAction& action);
    void Finish(QueuedAction& action);
    void ShowUpTo(QueuedEvent& last);
    void ShowOne(QueuedEvent& event);
    void ShowAll();
    void DeleteEvent(QueuedEvent& event);

    List<QueuedAction, &QueuedAction::inQueue> m_actions, m_active;
    uint32_t m_new = 0;     // actions since the last frame
    List<QueuedEvent, &QueuedEvent::inQueue> m_events;
    uint32_t m_waiting = 0;     // of them
};

// Flags of EvHealth, besides AvWoundFlags.
enum CharHitFlags : uint32_t
{
    HIT_NO_FLINCH = 0x10000,     // it falls instead
    HIT_WAS_SHOWN = 0x20000,     // whoever struck has reacted
    HIT_NO_SOUND = 0x40000,
    HIT_BY_PROJECTILE = 0x80000
};

// For gadgets, which have no queue: what is told next happens when the projectile is there.
void AvCharAwaitGlobal(uint32_t projectile);
void AvCharReleaseGlobalAction(uint32_t projectile);

void AvCharShowGroundEffect(const EvGroundEffect& event);

void AvCharQueueStart();
void AvCharQueueUpdate();     // after all views
void AvCharQueueShutdown();
bool AvCharQueueCongested();
void AvCharResetGlobalView();
