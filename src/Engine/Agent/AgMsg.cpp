// What the game server says of agents. No message of it ends the client: one that makes no sense is dropped whole.
#include "Engine/Agent/agint.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Messages/AgentMsg.h"
#include "Net/Client/Groups/GameMsg.h"

#include <bit>
#include <utility>

namespace
{
constexpr int32_t FAR_AHEAD = 10000, FAR_BEHIND = 1000;     // milliseconds of the shown clock
constexpr uint32_t MOST_AGENTS = 4096;     // at a time: more than any place has, and each meets all that stand near it
constexpr TimeMs MOST_AHEAD = 60 * 60 * 1000;     // what recurs would be caught up on for ever behind a longer step

enum class Sets
{
    SERVER,
    BOTH,
    BOTH_UNLESS_OWNED     // what the player commands stays as it is shown
};

template <typename Message>
void Refuse(const Message& in)
{
    LogPrintOnce(LOG_FAILURE, __FILE__, Message::ID, "Message %u about agents makes no sense and is dropped",
                 in.messageId);
}

// Changes an agent that the server knows, if all numbers of the message can be used.
template <typename Message, typename Proc>
void Change(const Message& in, Sets sets, bool isUsable, Proc change)
{
    AgContext* context = AgGetContext();
    AgAgent* agent = context && isUsable ? context->server.FindActive(in.agent) : nullptr;
    if (!agent)
        return Refuse(in);
    change(*agent);
    const bool isShown = sets == Sets::BOTH || (sets == Sets::BOTH_UNLESS_OWNED && !AgTrackIsOwned(*context, in.agent));
    if (AgAgent* shown = isShown ? context->shown.FindActive(in.agent) : nullptr)
        change(*shown);
    AgNotifyFlush();
}

bool IsUsable(const Vec2& v)
{
    return std::isfinite(v.x) && std::isfinite(v.y);
}

bool IsDirection(const Vec2& v)
{
    return std::isnormal(Vec2LengthSquared(v));     // of what is too short or too long that is nothing to divide by
}

Vec2 WithLengthOne(const Vec2& direction)
{
    return direction / std::sqrt(Vec2LengthSquared(direction));
}

bool IsOnMap(const PathPos& place)
{
    const AgContext* context = AgGetContext();
    return context && IsUsable(place.Point()) && AgIsSamePlace(place, AgClampToMap(*context, place));
}

bool IsLength(float length)
{
    return std::isfinite(length) && length >= 0;
}

bool IsPace(float factor, uint32_t facingMode)
{
    return factor >= 0.01f && factor <= 1 && facingMode < AG_FACING_MODES;
}

void Move(const PathPos& goal, uint32_t plane, AgentId target, AgAgent& agent)
{
    agent.Rebase();
    agent.motion.position.plane = plane;
    agent.MoveTo(goal, target);
}

bool IsUsable(const AgContext& context, const In::AgentSpawn& in)
{
    const bool isMoving = in.arrival;
    return IdNumber(in.agent) >= 1 && IdNumber(in.agent) < AGENT_IDS_END && in.type < AGENT_TYPES_END &&
           context.factories[in.type] && IsOnMap(in.place) && IsUsable(in.facing) && in.facingMode < AG_FACING_MODES &&
           IsLength(in.speed) && std::isfinite(in.speedFactor) && IsLength(in.radius) && IsLength(in.groupRadius) &&
           IsUsable(in.velocity) && (!isMoving || (IsOnMap(in.goal) && IsOnMap(in.leg)));
}

void Spawn(AgContext& context, AgSet& set, const In::AgentSpawn& in)
{
    const size_t index = IdNumber(in.agent);
    if (set.agents.size() <= index)
        set.agents.resize(index + 1);
    set.agents[index] = std::make_unique<AgAgent>(context, set, in.agent);
    AgAgent& agent = *set.agents[index];
    agent.spawnValue = in.spawnValue;
    agent.type = AgentType{in.type};
    agent.flags = in.flags & AG_SERVER_FLAGS;
    agent.baseSpeed = in.speed;
    agent.speedFactor = std::clamp(in.speedFactor, 0.01f, 1.0f);
    agent.facingMode = in.facingMode;
    agent.radius = in.radius;
    agent.groupRadius = std::min(in.groupRadius, in.radius);
    agent.tag = in.tag;

    AgMotion& motion = agent.motion;
    motion.position = in.place;
    motion.baseTime = in.baseTime;
    if (IsDirection(in.facing))
        motion.facing = WithLengthOne(in.facing);
    if (in.turnEnd)
    {
        // Only its end is told, so it keeps its facing until then.
        motion.turnEnd = in.turnEnd;
        motion.turnTarget = motion.angle = motion.AngleAt(in.baseTime);
    }
    if (in.arrival)
    {
        motion.arrival = in.arrival;
        motion.velocity = in.velocity;
        motion.leg = in.leg;
        agent.goal = in.goal;
        agent.target = in.target;
        agent.detours = in.detours;
        if (!AgIsSamePlace(agent.goal, motion.leg))
            agent.flags |= AG_DETOUR;
    }
    motion.MoveTimes(set.timers.Now() - context.server.timers.Now());
}

// The server's time passes as time does here, but for what was held up: more steps would keep the client busy for ever.
bool TakeStep(AgContext& context, TimeMs milliseconds)
{
    const TimeMs now = TimeGetMs();
    const TimeMs passed = now - std::exchange(context.stepTime, now);
    context.ahead = passed >= context.ahead / 2 ? 0 : context.ahead - 2 * passed;
    const bool isTaken = milliseconds <= MOST_AHEAD - context.ahead;
    if (isTaken)
        context.ahead += milliseconds;
    return isTaken;
}

// What the shown agents would do until then isn't done one by one: they are where the server's are.
void SkipShown(AgContext& context, TimeMs milliseconds)
{
    for (const auto& agent : context.shown.agents)
        if (agent)
            agent->TakeOff();
    context.shown.timers.Advance(context.shown.timers.Now() + milliseconds);
    AgTrackResync();
}

struct Receiver
{
    static void On(const In::ClockStep& in)
    {
        AgContext* context = AgGetContext();
        if (!context || !TakeStep(*context, in.milliseconds))
            return Refuse(in);
        AgTimerSet &server = context->server.timers, &shown = context->shown.timers;
        server.Advance(server.Now() + in.milliseconds);
        context->silence = 0;
        context->drift = TimeDiff(server.Now(), shown.Now());
        if (context->drift < -FAR_AHEAD)
        {
            // Half way round the clock; the next step finds it far behind and brings it level.
            SkipShown(*context, 0x7FFFFFFF);
            context->drift = 0;
        }
        if (context->drift > FAR_BEHIND)
        {
            const auto behind = static_cast<TimeMs>(std::exchange(context->drift, 0));
            if (behind > MOST_AHEAD)
                SkipShown(*context, behind);
            else
                shown.Advance(shown.Now() + behind);
        }
        AgNotifyFlush();
    }

    static void On(const In::ClockBase& in)
    {
        AgContext* context = AgGetContext();
        if (!context)
            return Refuse(in);
        AgNotifyFlush();
        context->drift = 0;
        context->silence = 0;
        const TimeMs shifts[] = {in.time - context->server.timers.Now(), in.time - context->shown.timers.Now()};
        AgTrackMoveTimes(*context, shifts[0], shifts[1]);
        const TimeMs* shift = shifts;
        for (AgSet* set : {&context->server, &context->shown})
        {
            set->timers.SetClock(in.time);
            for (const auto& agent : set->agents)
                if (agent)
                    agent->ShiftTimes(*shift);
            ++shift;
        }
    }

    static void On(const In::AgentSpawn& in)
    {
        AgContext* context = AgGetContext();
        if (!context || !IsUsable(*context, in))
            return Refuse(in);
        if (context->server.Find(in.agent))
        {
            // The server uses an id again; whoever had it goes first.
            for (AgSet* set : {&context->server, &context->shown})
                if (AgAgent* former = set->FindActive(in.agent))
                    former->Remove();
            AgNotifyFlush();
            if (context->server.Find(in.agent))
                return Refuse(in);
        }
        if (context->track.agents >= MOST_AGENTS)
            return Refuse(in);

        AgTrackAgentAdded(*context);
        Spawn(*context, context->server, in);
        Spawn(*context, context->shown, in);
        AgAgent& agent = *context->server.Find(in.agent);
        agent.module = context->factories[in.type](in.agent, in.spawnValue);
        if (!ED_CHECK(agent.module.proc))
            agent.module.proc = [](const AgNotice&) {};
        AgNotifyPost(AgNoticeKind::CREATED, agent, 0);
        agent.Appear();
        context->shown.Find(in.agent)->Appear();
        AgNotifyFlush();
    }

    static void On(const In::AgentRemove& in)
    {
        Change(in, Sets::BOTH, true, [](AgAgent& agent) { agent.Remove(); });
    }

    static void On(const In::AgentReport& in)
    {
        AgContext* context = AgGetContext();
        if (in.agent == AgentId{})
            return AgRemoveAllAgents(false);
        if (const AgAgent* agent = context ? context->server.FindActive(in.agent) : nullptr)
            AgNotifyPost(AgNoticeKind::REPORTED, *agent, in.flags, agent);
        AgNotifyFlush();
    }

    static void On(const In::AgentChecksum& in)
    {
        const AgContext* context = AgGetContext();
        const AgAgent* agent = context ? context->server.FindActive(in.agent) : nullptr;
        if (!agent)
            return Refuse(in);
        uint32_t checksum = agent->motion.position.plane;
        for (const float value :
             {agent->motion.position.x, agent->motion.position.y, agent->motion.velocity.x, agent->motion.velocity.y})
            checksum ^= std::bit_cast<uint32_t>(value);
        if (checksum != in.checksum && !context->isQuietAboutSync)
            LogPrint(LOG_FAILURE, "Agent %u position out of sync with server", IdNumber(in.agent));
    }

    static void On(const In::AgentSpawnValue& in)
    {
        Change(in, Sets::BOTH, true, [&](AgAgent& agent) { agent.spawnValue = in.value; });
    }

    static void On(const In::AgentFacing& in)
    {
        Change(in, Sets::BOTH_UNLESS_OWNED, IsDirection(in.facing) && in.facingMode < AG_FACING_MODES,
               [&](AgAgent& agent) { agent.SetFacing(WithLengthOne(in.facing), in.facingMode); });
    }

    static void On(const In::AgentFlags& in)
    {
        Change(in, Sets::BOTH, true, [&](AgAgent& agent) { agent.SetFlags(in.flags); });
    }

    static void On(const In::AgentSpeed& in)
    {
        Change(in, Sets::BOTH, IsLength(in.speed), [&](AgAgent& agent) { agent.SetBaseSpeed(in.speed); });
    }

    static void On(const In::AgentStop& in)
    {
        Change(in, Sets::BOTH, true,
               [](AgAgent& agent)
               {
                   agent.Stop();
                   if (agent.IsShown())
                       AgTrackFace(agent);
               });
    }

    static void On(const In::AgentMove& in)
    {
        Change(in, Sets::SERVER, IsOnMap(in.goal), [&](AgAgent& agent) { Move(in.goal, in.plane, AgentId{}, agent); });
    }

    static void On(const In::AgentFollow& in)
    {
        Change(in, Sets::SERVER, IsOnMap(in.goal), [&](AgAgent& agent) { Move(in.goal, in.plane, in.target, agent); });
    }

    static void On(const In::AgentPace& in)
    {
        Change(in, Sets::SERVER, IsPace(in.speedFactor, in.facingMode),
               [&](AgAgent& agent) { agent.SetPace(in.speedFactor, in.facingMode); });
    }

    static void On(const In::AgentPlace& in)
    {
        Change(in, Sets::BOTH, IsOnMap(in.place),
               [&](AgAgent& agent)
               {
                   // What was recorded of it would draw it back.
                   if (!agent.IsShown())
                       AgTrackForget(agent.context, agent.id);
                   agent.PlaceAt(in.place);
               });
    }

    static void On(const In::AgentTurnEnd& in)
    {
        Change(in, Sets::BOTH_UNLESS_OWNED, true, [](AgAgent& agent) { agent.EndTurn(); });
    }

    static void On(const In::AgentTurn& in)
    {
        Change(in, Sets::BOTH_UNLESS_OWNED, !std::isnan(in.angle) && std::isfinite(in.rate),
               [&](AgAgent& agent) { agent.StartTurn(in.angle, AgClampTurnRate(in.rate)); });
    }

    static void On(const In::AgentTag& in)
    {
        Change(in, Sets::BOTH, true, [&](AgAgent& agent) { agent.SetTag(in.tag); });
    }
};
const GameReceiver<Receiver> s_receiver;
}
