// Who and what stands on the map, as the game server tells it.
//
// The store holds each agent twice. One follows the server's messages and its clock: client modules read types, records
// and the server's time from there. The other one is shown, and what the player does changes it at once; positions come
// from it. Agents of the server that have gone are unknown to all functions here, which then do nothing. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"
#include "Messages/AgentType.h"
#include "Text/Rules/AgTimer.h"

#include <cmath>
#include <limits>
#include <span>

class MsgConn;

constexpr uint32_t AGENT_IDS_END = 65536;     // many messages carry ids in 16 bits; no agent has a higher one

constexpr uint32_t AGENT_TYPES_END = 9;

// What a character is: an entry of the definitions that the server sends, or a player. Characters spawn with theirs.
enum class DefinitionId : uint32_t
{
};

// --- Types: the module that each belongs to keeps a record for each of its agents ---

// The base of these records.
struct AgRecord
{
};

enum class AgNoticeKind : uint32_t
{
    CREATED = 0,
    REMOVED = 1,          // the record ends
    REPORTED = 2,         // the value: 1 the player's own, 2 for the first time
    TAG_CHANGED = 3,      // the value is the new tag
    MOVE_ENDED = 4,       // short of its goal; the value is the token of the move
    MOVE_ARRIVED = 5,     // at its goal, perhaps another agent; the value is the token of the move
    TURN_STOPPED = 6,
    TURN_DONE = 7
};
struct AgNotice
{
    AgNoticeKind kind;
    AgentId agent;
    AgentType type;
    AgRecord* record;
    AgentId other{};
    AgentType otherType = AgentType::NONE;
    AgRecord* otherRecord = nullptr;
    uint32_t value = 0;
};
using AgNoticeProc = void (*)(const AgNotice& notice);

struct AgMade
{
    AgNoticeProc proc = nullptr;     // never null
    AgRecord* record = nullptr;      // or null for types that keep none
};
using AgFactory = AgMade (*)(AgentId agent, uint32_t spawnValue);

void AgRegisterAgentType(AgentType type, AgFactory factory);

struct AgInfo
{
    AgentType type = AgentType::NONE;
    AgRecord* record = nullptr;
};
AgInfo AgGetAgentInfo(AgentId agent);     // also while its removal hasn't been told yet

// --- The map and the connection ---

// What the store asks about the ground. As it stands here, it is an open plane without anything on it.
struct AgTouch
{
    float seconds = std::numeric_limits<float>::infinity();     // until the agent is there; infinite: never
    Vec2 center;                                                // of what stands in the way
    float radius = 0;
};
struct AgGround
{
    // How far one walks; above the limit it is only known to be that.
    float (*getDistance)(const PathPos& a, const PathPos& b, float limit) =
        [](const PathPos& a, const PathPos& b, float) { return std::hypot(a.x - b.x, a.y - b.y); };

    // The bends of the shortest way with its end, and of the straight one, which ends at walls or slides along them. They
    // write as many as there is room for, and answer how many.
    size_t (*findPath)(const PathPos& from, const PathPos& to, float range, std::span<PathPos> points) =
        [](const PathPos&, const PathPos& to, float, std::span<PathPos> points) { return points[0] = to, size_t(1); };
    size_t (*goStraight)(const PathPos& from, const Vec2& way, bool stopsAtWalls, std::span<PathPos> points) =
        [](const PathPos& from, const Vec2& way, bool, std::span<PathPos> points) {
            return points[0] = {from.x + way.x, from.y + way.y, from.plane}, size_t(1);
        };

    AgTouch (*findObstacle)(const PathPos& from, const Vec2& velocity, float radius, const Rect& area) =
        [](const PathPos&, const Vec2&, float, const Rect&) { return AgTouch(); };
    bool (*isWalkable)(const PathPos& place) = [](const PathPos&) { return true; };
};
extern AgGround g_agGround;

void AgSetMapBounds(const Rect& map);     // after it was loaded, before its agents appear
void AgRemoveAllAgents(bool tellsAtOnce);
void AgSuppressSyncWarnings();
void AgAdvanceTime(uint32_t milliseconds);     // once a frame

void AgTrackSetConnection(MsgConn* connection);     // null when it is gone

// --- As it is shown ---

bool AgIsAgentActive(AgentId agent);
PathPos AgGetAgentPosition(AgentId agent);
Vec2 AgGetAgentPoint(AgentId agent);
Vec2 AgGetAgentDirection(AgentId agent);     // with length 1
Vec2 AgGetAgentVelocity(AgentId agent);      // units a second; zero while it stands
uint32_t AgGetAgentTag(AgentId agent);       // four characters; those of one side share it

// --- What the player does, before the server answers. Tokens come back in notices. ---

void AgPredictMove(AgentId agent, const PathPos& goal, float speedFactor, uint32_t facingMode, uint32_t token);
void AgPredictStop(AgentId agent, uint32_t token = 0);
void AgPredictFace(AgentId agent, const Vec2& direction, uint32_t facingMode);
void AgPredictTurn(AgentId agent, uint32_t token, float angle, float rate);     // rad/s; an infinite angle: on and on
void AgPredictStopTurn(AgentId agent, uint32_t token);

void AgTrackRelease(AgentId agent);     // it follows the server again
void AgTrackReturn(AgentId agent);      // it follows the server again, and goes to where that has it by now
void AgTrackResync();                   // all agents stand where the server has them

// It follows the server again as soon as that leads it somewhere by itself. What is still told of the player's way doesn't.
void AgTrackLeave(AgentId agent);
