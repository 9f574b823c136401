// Steps from one target to the next, by how near they are and how far the player would have to turn.
#include "AgentView/AvInt.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float TURN_COST = 10 / std::numbers::pi_v<float>;     // units, for a radian
constexpr float PENALTY = 750;
constexpr float WORST = 4500;

using Visited = List<IAgentView, &IAgentView::inCycle>;
struct State
{
    IAgentView* current = nullptr;
    uint32_t filter = 0;
    Visited visited;     // in the order in which they were reached
};
State s_state;

// From the player's character. Nothing for one that can't be the target.
std::optional<float> Score(const IAgentView& view)
{
    const IAgentView* player = AvManagerFindView(AvGetViewAgent());
    const std::optional<float> penalty = player ? view.MatchesFilter(s_state.filter) : std::nullopt;
    if (!penalty)
        return std::nullopt;
    const Vec2 way = {view.position.x - player->position.x, view.position.y - player->position.y};
    const float turn = std::abs(std::atan2(Vec2Cross(player->facing, way), Vec2Dot(player->facing, way)));
    const float score = turn * TURN_COST + *penalty * PENALTY + std::sqrt(Vec2LengthSquared(way));
    return score <= WORST ? std::optional(score) : std::nullopt;
}

IAgentView* Step(IAgentView& view, bool isForward)
{
    return isForward ? s_state.visited.Next(view) : s_state.visited.Prev(view);
}

// The first from here on that still can be the target. The others are forgotten.
IAgentView* FindVisited(IAgentView* view, bool isForward)
{
    while (view && !Score(*view))
        Visited::Remove(*std::exchange(view, Step(*view, isForward)));
    return view;
}

// Forwards the best of those that weren't reached yet, backwards the worst.
IAgentView* FindNew(bool isForward)
{
    IAgentView* found = nullptr;
    float foundScore = 0;
    AvManagerForEach(
        [&](IAgentView& view)
        {
            const std::optional<float> score = view.inCycle.IsLinked() ? std::nullopt : Score(view);
            if (!score || (found && (isForward ? *score > foundScore : *score < foundScore)))
                return;
            found = &view;
            foundScore = *score;
        });
    return found;
}

void Restart(uint32_t filter)
{
    s_state.current = nullptr;
    s_state.filter = filter;
    s_state.visited.UnlinkAll();
}

IAgentView* Cycle(uint32_t filter, bool isForward)
{
    if (filter != s_state.filter)
        Restart(filter);
    if (s_state.current)
        if (IAgentView* next = FindVisited(Step(*s_state.current, isForward), isForward))
            return next;
    IAgentView* next = FindNew(isForward);
    if (!next)
        next = FindVisited(isForward ? s_state.visited.First() : s_state.visited.Last(), isForward);
    if (next)
        isForward ? s_state.visited.Append(*next) : s_state.visited.Prepend(*next);
    return next;
}

AgentId Target(IAgentView* view)
{
    s_state.current = view;
    const AgentId agent = view ? view->agent : AgentId{};
    AvSelectSetTarget(agent);
    return agent;
}
}

AgentId AvSelectTargetNearest(uint32_t filter)
{
    Restart(filter);
    IAgentView* nearest = nullptr;
    float least = WORST;
    AvManagerForEach(
        [&](IAgentView& view)
        {
            const std::optional<float> score = Score(view);
            if (!score || *score >= least)
                return;
            nearest = &view;
            least = *score;
        });
    if (nearest)
        s_state.visited.Append(*nearest);
    return Target(nearest);
}

AgentId AvSelectTargetNext(uint32_t filter)
{
    return Target(Cycle(filter, true));
}

AgentId AvSelectTargetPrevious(uint32_t filter)
{
    return Target(Cycle(filter, false));
}

void AvCycleForget(IAgentView& view)
{
    if (!view.inCycle.IsLinked())
        return;
    IAgentView* next = s_state.visited.Next(view);
    view.inCycle.Unlink();
    if (s_state.current != &view)
        return;
    next = FindVisited(next, true);
    s_state.current = next ? next : FindVisited(s_state.visited.First(), true);
}
