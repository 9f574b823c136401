#include "Client/Character/ChCliInt.h"

#include "Engine/Map/Map.h"

namespace
{
constexpr int32_t TARGET_IS_RECENT = 2500;     // milliseconds
constexpr float WORTH_A_REPORT = 1;            // world units, along either axis

// Forwards, not at all and backwards; and for each to the left, straight on and to the right.
constexpr FacingMode DIRECTION_CODES[3][3] = {{FACING_FORWARD_LEFT, FACING_FORWARD, FACING_FORWARD_RIGHT},
                                              {FACING_LEFT, FACING_FORWARD, FACING_RIGHT},
                                              {FACING_BACK_LEFT, FACING_BACK, FACING_BACK_RIGHT}};

size_t Sign(float value)     // 0 below zero, 1, or 2 above it
{
    return value < 0 ? 0 : value > 0 ? 2 : 1;
}

bool IsOnMap(const PathPos& point)
{
    const Rect map = MapGetRect();
    return point.x >= map.x0 && point.x < map.x1 && point.y >= map.y0 && point.y < map.y1;
}

// The server finds its way; the character stays until it does. Keys that are held lead on as soon as they point elsewhere.
void StopWithoutWay(CharAgentRecord& own, bool isByKeys)
{
    if (isByKeys)
        CharAgentHalt(own);
    else
        CharAgentStop(own);
    if (!g_agGround.isWalkable(AgGetAgentPosition(own.agent)))
        AgTrackResync();
}
}

Vec2 CharCliGetOwnFacing()
{
    return s_client->own ? s_client->own->facing : Vec2();
}

void CharCliOwnSetFacing(const Vec2& facing)
{
    if (CharAgentRecord* own = CharOwnAlive())
        CharAgentSetFacing(*own, facing);
}

void CharCliOwnEnableTurn(bool on)
{
    if (s_client->own)
        CharAgentEnableTurn(*s_client->own, on);
}

bool CharCliOwnIsMovementLocked()
{
    return s_client->own && (s_client->own->isLocked || s_client->own->stateFlags & CHAR_HELD);
}

bool CharCliOwnHasRecentTarget()
{
    const CharAgentRecord* own = s_client->own;
    return own && own->targetTime && TimeDiff(AgGetServerTime(), own->targetTime) < TARGET_IS_RECENT;
}

bool CharCliOwnStoppedInVain()
{
    const CharAgentRecord* own = s_client->own;
    const SkillBar* bar = own && own->walk.isHeldUp ? s_client->skills.bars.Find(own->agent) : nullptr;
    return bar && bar->pending.IsEmpty();
}

void CharCliPlayerWalk(const Vec2& direction, float forward, float length, float strafe, bool sends)
{
    CharAgentRecord* own = CharOwnAlive();
    if (!own)
        return;
    const PathPos from = AgGetAgentPosition(own->agent);
    const Vec2 way = direction * length;
    const uint32_t code = DIRECTION_CODES[2 - Sign(forward)][Sign(strafe)];
    if (!CharAgentWalk(*own, direction, way, code))
        StopWithoutWay(*own, true);
    if (sends)
        GameSend(Out::Walk{.place = from, .way = way, .directionCode = code});
}

void CharCliPlayerMoveToward(const PathPos& point)
{
    CharAgentRecord* own = CharOwnAlive();
    if (!own || !IsOnMap(point))
        return;
    if (!CharAgentMoveToward(*own, point))
        StopWithoutWay(*own, false);
    GameSend(Out::MoveToward{.place = point});
}

void CharCliPlayerMoveTo(const PathPos& point)
{
    if (CharOwnAlive() && IsOnMap(point))
        GameSend(Out::MoveTo{.place = point});
}

void CharCliPlayerTurn(float rate)
{
    CharAgentRecord* own = CharOwnAlive();
    if (ED_CHECK(rate >= -1 && rate <= 1) && own)
        CharAgentTurn(*own, rate);
}

void CharCliPlayerSyncPosition()
{
    const CharAgentRecord* own = CharOwnAlive();
    if (!own)
        return;
    const PathPos place = AgGetAgentPosition(own->agent);
    PathPos& last = s_client->lastSent;
    if (std::abs(place.x - last.x) < WORTH_A_REPORT && std::abs(place.y - last.y) < WORTH_A_REPORT &&
        place.plane == last.plane)
        return;
    last = place;
    if (!(own->stateFlags & CHAR_HELD))     // who is on the way to where the server has them
    {
        AgPredictFace(own->agent, AgGetAgentDirection(own->agent), 1);     // else whom the server leads would go on
        AgPredictStop(own->agent);
    }
    GameSend(Out::PositionReport{.place = place});
}

void CharCliFollowAgent(AgentId agent)
{
    GameSend(Out::AgentFollow{.agent = agent});
}

void CharCliFollowPlayer(PlayerId player)
{
    GameSend(Out::PlayerFollow{.player = player});
}
