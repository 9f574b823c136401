#include "Engine/Agent/agint.h"

#include "Net/Client/GcGameCmd.h"
#include "Platform/Main/MainCli.h"

#include <numbers>

constinit AgGround g_agGround = {};

namespace
{
constexpr float MAP_MARGIN = 1024;
constexpr float SLOWEST = 0.01f;     // of the full speed
constexpr float SLOWEST_TURN = std::numbers::pi_v<float> / 100, FASTEST_TURN = 20 * std::numbers::pi_v<float>;

const PropModule s_module(
    PropSlot::AGENTS, []() -> void* { return new AgContext; },
    [](void* state) { delete static_cast<AgContext*>(state); });

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.removeAgents = [] { AgRemoveAllAgents(true); };
    g_gcGameServices.setConnection = AgTrackSetConnection;
    return true;
}();

AgAgent* FindShown(AgentId agent)
{
    AgContext* context = AgGetContext();
    return context ? context->shown.FindActive(agent) : nullptr;
}

void RemoveAll(AgSet& set)
{
    for (size_t id = set.agents.size(); id-- > 1;)
        if (AgAgent* agent = set.agents[id].get())
            agent->Remove();
}
}

AgContext::AgContext()
{
    AgTimerUseSet(&server.timers);
}

AgContext::~AgContext()
{
    if (AgTimerSet* used = AgTimerUseSet(nullptr); used != &server.timers)
        AgTimerUseSet(used);
}

AgContext* AgGetContext()
{
    return PropGet<AgContext>(PropSlot::AGENTS);
}

void AgRegisterAgentType(AgentType type, AgFactory factory)
{
    const auto index = static_cast<uint32_t>(type);
    AgContext* context = AgGetContext();
    if (context && ED_CHECK(index >= 1 && index < AGENT_TYPES_END && factory))
        context->factories[index] = factory;
}

AgInfo AgGetAgentInfo(AgentId id)
{
    const AgContext* context = AgGetContext();
    const AgAgent* agent = context ? context->server.Find(id) : nullptr;
    return agent ? AgInfo{agent->type, agent->module.record} : AgInfo();
}

void AgSetMapBounds(const Rect& map)
{
    AgContext* context = AgGetContext();
    if (!context || !ED_CHECK(RectIsValid(map)))
        return;
    context->map = {map.x0 - MAP_MARGIN, map.y0 - MAP_MARGIN, map.x1 + MAP_MARGIN, map.y1 + MAP_MARGIN};
    for (AgSet* set : {&context->server, &context->shown})
    {
        set->map.Resize(context->map);
        for (const auto& agent : set->agents)
            if (agent)
            {
                std::fill_n(agent->covered, AgMap::LAYERS, AgCells());
                agent->UpdateFootprint();
            }
    }
}

void AgRemoveAllAgents(bool tellsAtOnce)
{
    AgContext* context = AgGetContext();
    if (!context)
        return;
    if (tellsAtOnce)
        AgAdvanceTime(0);
    RemoveAll(context->server);
    RemoveAll(context->shown);
    if (tellsAtOnce)
        AgAdvanceTime(0);
}

void AgSuppressSyncWarnings()
{
    if (AgContext* context = AgGetContext())
        context->isQuietAboutSync = true;
}

void AgAdvanceTime(uint32_t milliseconds)
{
    AgContext* context = AgGetContext();
    if (!context)
        return;
    milliseconds = AgTrackRegulateStep(*context, milliseconds);
    AgTrackUpdate(*context);
    context->shown.timers.Advance(context->shown.timers.Now() + milliseconds);
}

bool AgIsAgentActive(AgentId agent)
{
    return FindShown(agent);
}

PathPos AgGetAgentPosition(AgentId id)
{
    const AgAgent* agent = FindShown(id);
    return agent ? agent->Position() : PathPos();
}

Vec2 AgGetAgentPoint(AgentId agent)
{
    return AgGetAgentPosition(agent).Point();
}

Vec2 AgGetAgentDirection(AgentId id)
{
    const AgAgent* agent = FindShown(id);
    return agent ? agent->motion.DirectionAt(agent->Now()) : Vec2{1, 0};
}

Vec2 AgGetAgentVelocity(AgentId id)
{
    const AgAgent* agent = FindShown(id);
    return agent ? agent->motion.velocity : Vec2();
}

uint32_t AgGetAgentTag(AgentId id)
{
    const AgAgent* agent = FindShown(id);
    return agent ? agent->tag : 0;
}

void AgPredictMove(AgentId id, const PathPos& goal, float speedFactor, uint32_t facingMode, uint32_t token)
{
    AgAgent* agent = FindShown(id);
    if (!agent || !ED_CHECK(std::isfinite(goal.x) && std::isfinite(goal.y)) || !ED_CHECK(speedFactor >= SLOWEST) ||
        !ED_CHECK(speedFactor <= 1))
        return;
    AgTrackMarkPending(agent->context, id);
    agent->SetPace(speedFactor, facingMode % AG_FACING_MODES);
    agent->moveToken = token;
    agent->MoveTo(AgClampToMap(agent->context, goal), AgentId{});
}

void AgPredictStop(AgentId id, uint32_t token)
{
    if (AgAgent* agent = FindShown(id))
    {
        agent->moveToken = token;
        agent->Stop();
    }
}

void AgPredictFace(AgentId id, const Vec2& direction, uint32_t facingMode)
{
    AgAgent* agent = FindShown(id);
    if (!agent || !ED_CHECK(facingMode < AG_FACING_MODES) || !ED_CHECK(direction != Vec2()))
        return;
    AgTrackMarkPending(agent->context, id);
    agent->SetFacing(direction, facingMode);
}

void AgPredictTurn(AgentId id, uint32_t token, float angle, float rate)
{
    AgAgent* agent = FindShown(id);
    if (!agent || !ED_CHECK(!std::isnan(angle)) || !ED_CHECK(rate > 0))
        return;
    agent->turnToken = token;
    agent->StartTurn(angle, AgClampTurnRate(rate));
}

void AgPredictStopTurn(AgentId id, uint32_t token)
{
    if (AgAgent* agent = FindShown(id))
    {
        agent->turnToken = token;
        agent->EndTurn();
    }
}

float AgClampTurnRate(float rate)
{
    return std::clamp(rate, SLOWEST_TURN, FASTEST_TURN);
}
