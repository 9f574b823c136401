#include "AgentView/AvCharQueue.h"

#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Log.h"

namespace
{
// How old the first action may be, in seconds.
constexpr double LATE = 2;                  // before the character hurries
constexpr double HURRIED = 0.05;            // how old an action is at least that the character skips then
constexpr double STUCK = 6;                 // what it waits for never came
constexpr double CONGESTED = 5;             // anybody's: everybody hurries
constexpr double CALM_AT_START = 30;        // as long as much is loaded
constexpr uint32_t MOST_PASSES = 100;       // of all that waits at an end; servers can let more wait than anybody does
constexpr uint32_t MOST_NEW = 1000;         // actions of one character in a frame
constexpr uint32_t MOST_WAITING = 1000;     // events of one character: what flies may take a minute

struct State
{
    BlockPool<QueuedAction> actions;
    BlockPool<QueuedEvent> events;
    List<QueuedAction, &QueuedAction::inAll> all;     // of everybody, and procedures that wait for them
    QueuedAction* context = nullptr;                  // what is told now belongs to it
};
State s_state;

ActJoin JoinOf(const CharAction& action)
{
    return std::visit([](const auto& is) { return is.join; }, action);
}

bool MakesFall(const CharEvent& event)
{
    const auto* state = std::get_if<EvState>(&event);
    return std::holds_alternative<EvKnockDown>(event) || (state && state->flags & CHAR_DEAD);
}

QueuedAction& NewAction(CharQueue* owner, const CharAction& action)
{
    QueuedAction& queued = *s_state.actions.New(owner, action);
    queued.queuedAt = AvTriggerGetClock();
    s_state.all.Append(queued);
    return queued;
}

void DeleteAction(QueuedAction& action)
{
    for (QueuedEvent& event : action.events)
        event.cause = nullptr;
    if (s_state.context == &action)
        s_state.context = nullptr;
    s_state.actions.Delete(&action);
}

CharQueue* FindQueue(AgentId agent)
{
    return static_cast<CharQueue*>(AvManagerFindKind(agent, AV_KIND_CHARACTER));
}
}

CharQueue::~CharQueue()
{
    for (QueuedEvent& event : m_events)
        s_state.events.Delete(&event);
    FinishActions();
}

void CharQueue::QueueAction(const CharAction& action)
{
    if (++m_new > MOST_NEW)
    {
        s_state.context = nullptr;
        return;
    }
    QueuedAction& queued = NewAction(this, action);
    m_actions.Append(queued);
    const bool owns = std::visit([](const auto& is) { return is.owns; }, action);
    s_state.context = owns ? &queued : nullptr;
}

void CharQueue::QueueEvent(const CharEvent& event)
{
    if (const auto* marker = std::get_if<EvMarker>(&event))
    {
        // Only the last one counts, and an end doesn't wait.
        for (QueuedEvent& former : m_events)
            if (std::holds_alternative<EvMarker>(former.event))
                DeleteEvent(former);
        if (!marker->value)
        {
            Show(event, nullptr);
            return;
        }
    }
    if (m_waiting >= MOST_WAITING)
        ShowAll();
    QueuedEvent& queued = *s_state.events.New(*this, event);
    m_events.Append(queued);
    ++m_waiting;
    if (!s_state.context)
        return;
    queued.cause = s_state.context;
    queued.cause->events.Append(queued);
}

// --- Events ---

void CharQueue::ProcessUnboundEvents()
{
    if (m_events.IsEmpty())
        return;
    while (QueuedEvent* event = m_events.First())
    {
        if (event->cause)
            return;
        ShowOne(*event);
    }
    OnAllShown();
}

// A blow that makes somebody fall is known before it is shown.
void CharQueue::ShowUpTo(QueuedEvent& last)
{
    EvHealth* health = nullptr;
    bool falls = false;
    for (QueuedEvent& event : m_events)
    {
        if (auto* change = std::get_if<EvHealth>(&event.event))
            health = change;
        falls |= MakesFall(event.event);
        if (&event == &last)
            break;
    }
    if (health && falls)
        health->flags |= HIT_NO_FLINCH;
    for (bool isLast = false; !isLast && !m_events.IsEmpty();)
    {
        QueuedEvent& event = *m_events.First();
        isLast = &event == &last;
        ShowOne(event);
    }
}

void CharQueue::ShowOne(QueuedEvent& event)
{
    const CharEvent shown = event.event;
    const QueuedAction* const cause = event.cause;
    DeleteEvent(event);
    Show(shown, cause);
}

void CharQueue::ShowAll()
{
    while (QueuedEvent* event = m_events.First())
        ShowOne(*event);
}

void CharQueue::DeleteEvent(QueuedEvent& event)
{
    s_state.events.Delete(&event);
    --m_waiting;
}

// --- Actions ---

void CharQueue::ProcessActions()
{
    m_new = 0;
    const auto age = [this] { return AvTriggerGetClock() - m_actions.First()->queuedAt; };
    if (m_actions.IsEmpty())
        return;
    if (isWaiting)
    {
        if (age() <= STUCK)
            return;
        LogPrint(LOG_FAILURE, "ActionChar queue congestion");
        isWaiting = false;
    }
    if (age() < LATE)
    {
        DispatchActions();
        return;
    }
    while (!m_actions.IsEmpty() && age() >= HURRIED)
    {
        FireTriggers();
        DispatchActions();
    }
}

// Once the character waits, only those go on that wait for the same blow.
void CharQueue::DispatchActions()
{
    for (bool isFirst = true; QueuedAction* action = m_actions.First(); isFirst = false)
        switch (JoinOf(action->action))
        {
        case ActJoin::BEFORE_HIT:
            Attach<AtBeforeHit>(*action);
            break;
        case ActJoin::HIT:
            Attach<AtHit>(*action);
            break;
        case ActJoin::REACTION:
            Attach<AtReaction>(*action);
            break;
        case ActJoin::NONE:
            if (isWaiting && !isFirst)
                return;
            if (std::holds_alternative<ActAwait>(action->action))
            {
                AttachToArrival(*action);
                break;
            }
            Activate(*action);
            Run(action->action);
            Finish(*action);
            break;
        }
}

template <typename Moment>
void CharQueue::Attach(QueuedAction& action)
{
    AvTrigger* trigger = FindTrigger<Moment>();
    (trigger ? *trigger : ScheduleTrigger(0, Moment{})).actions.Append(action);
    EnterCombatStance();
    Activate(action);
    isWaiting = true;
}

// What flies doesn't keep the character from going on. All that doesn't fly arrives together, however much a server names.
void CharQueue::AttachToArrival(QueuedAction& action)
{
    constexpr uint32_t NOT_FLYING = ~0u;
    AvTrigger* trigger = FindArrival(std::get<ActAwait>(action.action).projectile);
    if (!trigger)
        trigger = FindArrival(NOT_FLYING);
    (trigger ? *trigger : ScheduleTrigger(0, AtArrival{{}, NOT_FLYING})).actions.Append(action);
    Activate(action);
    action.inAll.Unlink();
}

void CharQueue::Activate(QueuedAction& action)
{
    m_active.Append(action);
    if (s_state.context == &action)
        s_state.context = nullptr;
}

void CharQueue::Complete(QueuedAction& action)
{
    while (QueuedEvent* event = action.events.First())
    {
        CharQueue& shown = event->owner;
        shown.ShowUpTo(*event);
        shown.ProcessUnboundEvents();
    }
    Finish(action);
}

void CharQueue::Finish(QueuedAction& action)
{
    DeleteAction(action);
}

void CharQueue::FinishActions()
{
    for (auto* list : {&m_actions, &m_active})
        while (QueuedAction* action = list->First())
            Finish(*action);
}

void CharQueue::Reset()
{
    ShowAll();
    FlushActions();
}

void CharQueue::FlushActions()
{
    if (!isWaiting)
        DispatchActions();
    for (uint32_t pass = 0; (HasTriggers() || !m_actions.IsEmpty()) && pass < MOST_PASSES; ++pass)
    {
        SettleTriggers();
        DispatchActions();
    }
    SettleTriggers();
    FinishActions();
    CancelAllTriggers();
}

// --- The moments of a blow ---

void CharQueue::OnTrigger(AvTrigger& trigger)
{
    if (std::holds_alternative<AtBeforeHit>(trigger.moment))
        BeforeHit(trigger);
    else if (std::holds_alternative<AtHit>(trigger.moment))
    {
        isWaiting = false;
        CompleteAll(trigger, true);
    }
    else if (const auto* reaction = std::get_if<AtReaction>(&trigger.moment))
    {
        if (reaction->target != AgentId{})
            React(reaction->target, HIT_NO_FLINCH);
        isWaiting = false;
        CompleteAll(trigger, false);
    }
    else if (std::holds_alternative<AtArrival>(trigger.moment))
        while (QueuedAction* action = trigger.actions.First())
            Complete(*action);
}

// Whoever is hit begins to react a little early, so that it is seen with the hit.
void CharQueue::BeforeHit(AvTrigger& trigger)
{
    EvHealth* health = nullptr;
    AgentId target{};
    bool falls = false;
    for (const QueuedAction& action : trigger.actions)
        for (QueuedEvent& event : action.events)
        {
            if (auto* change = std::get_if<EvHealth>(&event.event))
            {
                health = change;
                target = event.owner.agent;
            }
            falls |= MakesFall(event.event);
        }
    if (health && HasFlag(AV_DRAWN))
    {
        if (falls)
            health->flags |= HIT_NO_FLINCH;
        React(target, health->flags);
        if (AvTrigger* second = FindTrigger<AtReaction>())
            std::get<AtReaction>(second->moment).target = target;
        health->flags |= HIT_WAS_SHOWN;
    }
    if (trigger.actions.IsEmpty())
        return;
    AvTrigger* hit = FindTrigger<AtHit>();
    (hit ? *hit : ScheduleTrigger(0, AtHit{})).actions.Splice(nullptr, trigger.actions);
}

void CharQueue::CompleteAll(AvTrigger& trigger, bool lands)
{
    if (trigger.actions.IsEmpty())
        return;
    while (QueuedAction* action = trigger.actions.First())
    {
        if (lands)
            Land(action->action);
        Complete(*action);
    }
    if (FindUnfiredTrigger<AtReaction>())
        return;
    currentSkill = {};
    actionFlags = 0;
}

// --- What belongs to no character ---

class GlobalQueue final : public CharQueue
{
public:
    GlobalQueue() : CharQueue(AgentId{}) {}

    void Update()
    {
        m_new = 0;
        ProcessUnboundEvents();
    }
    void ShowGroundEffect(const EvGroundEffect& effect)
    {
        QueueEvent(effect);
        if (QueuedEvent& event = *m_events.Last(); !event.cause)
            ShowOne(event);
    }
    void Release(uint32_t projectile)
    {
        for (QueuedAction& action : m_actions)
            if (std::get<ActAwait>(action.action).projectile == projectile)
            {
                Complete(action);
                return;
            }
    }

private:
    void CollectModels(bool, float, std::vector<HGrModel>&) override {}
    void Run(const CharAction&) override {}
    void Land(const CharAction&) override {}
    void Show(const CharEvent& event, const QueuedAction*) override
    {
        AvCharShowGroundEffect(std::get<EvGroundEffect>(event));
    }
    void React(AgentId, uint32_t) override {}
    void EnterCombatStance() override {}
};

namespace
{
std::optional<GlobalQueue> s_global;

// Procedures that nobody has to be waited for any more.
void RunProcs()
{
    while (QueuedAction* first = s_state.all.First())
    {
        if (!first->proc)
            return;
        void (*const proc)() = first->proc;
        DeleteAction(*first);
        proc();
    }
}
}

void AvCharAct(AgentId agent, const CharAction& action)
{
    if (CharQueue* queue = FindQueue(agent))
        queue->QueueAction(action);
}

void AvCharShow(AgentId agent, const CharEvent& event)
{
    if (const auto* effect = std::get_if<EvGroundEffect>(&event))
    {
        if (s_global)
            s_global->ShowGroundEffect(*effect);
    }
    else if (CharQueue* queue = FindQueue(agent))
        queue->QueueEvent(event);
}

void AvCharAwaitGlobal(uint32_t projectile)
{
    if (s_global)
        s_global->QueueAction(ActAwait{{}, projectile, 0});
}

void AvCharReleaseGlobalAction(uint32_t projectile)
{
    if (s_global)
        s_global->Release(projectile);
}

void AvCharRunWhenIdle(void (*proc)())
{
    if (s_state.all.IsEmpty())
        proc();
    else
        NewAction(nullptr, ActSync0{}).proc = proc;
}

void AvCharQueueStart()
{
    s_global.emplace();
}

void AvCharQueueUpdate()
{
    if (s_global)
        s_global->Update();
    RunProcs();
}

void AvCharQueueShutdown()
{
    s_global.reset();
    RunProcs();
}

bool AvCharQueueCongested()
{
    const QueuedAction* first = s_state.all.First();
    const double now = AvTriggerGetClock();
    return first && now > CALM_AT_START && now - first->queuedAt > CONGESTED;
}

void AvCharResetGlobalView()
{
    if (s_global)
        s_global->Reset();
}
