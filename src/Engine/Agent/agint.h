// What the modules of the agent store share.
//
// Each agent is there twice, once in each set. Both live on the server's time line: the clock of one set is the server's,
// as far as it has told it; the other one runs with the frames and is led back when it strays. Motion is never added up:
// a record says where an agent was at its base time and how it goes on from there, until the next event.
//
//     an agent is    what holds                                          which function leaves it
//     standing       arrival 0, velocity 0; with a goal it waits for      MoveTo, Remove
//                    some speed
//     walking        arrival set, leg and goal set; on a detour they      the arrival, StopAt, Remove
//                    differ
//     removed        AG_REMOVED, standing, no footprints, not queued      the delivery of its last notice, which ends it
#pragma once

#include "Base/rtl/BitSet.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Engine/Agent/Agent.h"
#include "Messages/AgentFlags.h"
#include "Messages/FacingMode.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

struct AgContext;
struct AgSet;

constexpr float AG_INFINITE = std::numeric_limits<float>::infinity();
constexpr PathPos AG_NOWHERE = {AG_INFINITE, AG_INFINITE};
constexpr float AG_FARTHEST = 1 << 20;          // no map reaches so far; it bounds agents before one is loaded
constexpr TimeMs AG_LONG_AWAY = 0x1FFFFFFF;     // days from now
constexpr float AG_TYPE_SPACING = 56;           // that agents of one type keep

constexpr bool AgIsSet(const PathPos& place)
{
    return place.x != AG_INFINITE;
}

// As a position is told apart from another one: nodes are only a help.
constexpr bool AgIsSamePlace(const PathPos& a, const PathPos& b)
{
    return a.x == b.x && a.y == b.y && a.plane == b.plane;
}

// Times of events: 0 is none, so an event that falls there comes a millisecond later.
constexpr TimeMs AgEventTime(TimeMs time)
{
    return time ? time : 1;
}

// --- Motion ---

// How an agent goes and turns, as a plain value. Its times are those of the set that it is in.
struct AgMotion
{
    TimeMs baseTime = 0;     // when position and angle hold
    PathPos position = AG_NOWHERE;
    Vec2 velocity;                // units a second
    TimeMs arrival = 0;           // 0: it stands
    PathPos leg = AG_NOWHERE;     // where it arrives
    Vec2 facing = {1, 0};
    float angle = AG_INFINITE;              // of the facing; infinite until somebody needed it
    TimeMs turnEnd = 0;                     // 0: it doesn't turn
    float turnRate = 0, turnTarget = 0;     // the target is infinite for one that turns on and on

    PathPos PositionAt(TimeMs time) const;
    float AngleAt(TimeMs time) const;
    Vec2 DirectionAt(TimeMs time) const;

    void Rebase(TimeMs time);

    // These begin at the base time. Without speed it stands; a turn goes on from the new facing.
    void StartLeg(const PathPos& to, float speed);
    void StartTurn(float target, float rate);
    void SetFacing(const Vec2& direction, uint32_t mode);

    void Stop();
    void StopTurn() { turnEnd = 0, turnRate = turnTarget = 0; }
    void MoveTimes(TimeMs shift);
};

// --- The grid ---

// Cells from (x0, y0) up to, not including, (x1, y1).
struct AgCells
{
    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool operator==(const AgCells&) const = default;
    bool IsEmpty() const { return x0 >= x1 || y0 >= y1; }
};
constexpr float AG_CELL_SIZE = 2048;
AgCells AgMapCellRect(const Vec2& point, float radius);     // that a square covers
Rect AgCellsToWorld(const AgCells& cells);

// Which agents are near. Layer 0 has them as obstacles, layer 1 as those who look for obstacles.
class AgMap
{
public:
    static constexpr size_t LAYERS = 2;

    void Resize(const Rect& world);
    AgCells Clip(const AgCells& cells) const;

    // Answers whether the agent covers others than before; they are clipped.
    bool Move(size_t layer, AgentId agent, AgCells& covered, const AgCells& cells);

    void Query(size_t layer, const AgCells& cells, BitSet& agents) const;
    const AgCells& Cells() const { return m_cells; }

private:
    template <typename Proc>
    void ForEach(const AgCells& cells, Proc proc) const;

    AgCells m_cells;
    std::array<std::vector<BitSet>, LAYERS> m_layers;
};

// --- Agents ---

enum AgFlags : uint32_t     // besides AgentFlags, which servers say
{
    AG_SERVER_FLAGS = 0xFF,
    AG_REMOVED = 0x10000,
    AG_DETOUR = 0x40000     // the leg doesn't end at the goal
};
constexpr uint32_t AG_FACING_MODES = 16;     // that servers may say; FacingMode names those that mean something

struct AgAgent final : AgTimerNode
{
    AgAgent(AgContext& context, AgSet& set, AgentId id) : context(context), set(set), id(id) {}

    AgContext& context;
    AgSet& set;
    const AgentId id;
    uint32_t spawnValue = 0;
    AgentType type = AgentType::NONE;
    uint32_t flags = 0;

    AgMotion motion;
    float baseSpeed = 0, speedFactor = 1;
    uint32_t facingMode = 0;
    PathPos goal = AG_NOWHERE;
    AgentId target{};         // whom it walks to
    uint32_t detours = 0;     // since the last leg straight to the goal
    uint32_t moveToken = 0, turnToken = 0;

    float radius = 0, groupRadius = 0;
    uint32_t tag = 0;
    AgCells covered[AgMap::LAYERS];

    // When to look again whether it leaves its cells, or touches an obstacle or another agent; 0: never.
    TimeMs crossingTime = 0, obstacleTime = 0, contactTime = 0;

    // In the server's set: the module that it belongs to.
    AgMade module;

    bool IsRemoved() const { return flags & AG_REMOVED; }
    bool IsMoving() const { return motion.arrival; }
    bool IsShown() const;     // in the set that is shown
    TimeMs Now() const;
    PathPos Position() const;     // now
    float Speed() const { return baseSpeed * speedFactor; }

    void Appear();
    void Remove();
    void Rebase();
    void MoveTo(const PathPos& goal, AgentId target);
    void Stop();
    void StopAt(const PathPos& place);
    void PlaceAt(const PathPos& place);
    void SetPace(float factor, uint32_t mode);     // from the next move on
    void SetBaseSpeed(float speed);
    void SetFlags(uint32_t flags);
    void SetTag(uint32_t tag);
    void SetFacing(const Vec2& direction, uint32_t mode);
    void StartTurn(float angle, float rate);
    void EndTurn();     // where it has got to
    void Fire() override;
    void ShiftTimes(TimeMs shift);     // the clock was set anew

    // Detours and what follows them keep the facing.
    enum class Leg
    {
        MOVE,
        DETOUR,
        RESUME
    };
    void StartLeg(const PathPos& to, Leg leg);
    void Settle();     // once it goes another way, or other things stop it
    void ScheduleNext();

    // Contacts. Those that answer something tell whether the motion or the cells changed.
    bool UpdateFootprint();
    bool CheckObstacles();
    bool CheckContacts(bool full, bool allDirections = false);
    void UpdateContacts(bool full, bool allDirections = false);     // those who might run into this one
    bool IsWayClear(const PathPos& to) const;

private:
    void Arrive();
    void FinishTurn();
    bool HasLeftMap() const;
    float CoveredRadius() const;
    bool AvoidOrStop(const Vec2& blocker, float clearance);
    std::optional<PathPos> FindDetour(const Vec2& blocker, float clearance);
};

// --- The store ---

// Tells the modules what waits to be told, and ends the agents whose removal they know of then.
void AgNotifyFlush();

struct AgSet
{
    std::vector<std::unique_ptr<AgAgent>> agents;     // by id
    AgMap map;
    AgTimerSet timers{AgNotifyFlush};

    AgAgent* Find(AgentId id) const     // also one that is removed; or null
    {
        return IdNumber(id) < agents.size() ? agents[IdNumber(id)].get() : nullptr;
    }
    AgAgent* FindActive(AgentId id) const
    {
        AgAgent* agent = Find(id);
        return agent && !agent->IsRemoved() ? agent : nullptr;
    }
};

struct AgNotices
{
    struct Waiting
    {
        AgNoticeProc proc;
        AgNotice notice;
    };
    std::vector<Waiting> waiting, delivered;     // the second while they are delivered
    bool isDelivering = false;
};

// --- Tracks: where the server's agents were ---

// Samples have rising numbers; 0 is none, and those below the first that is kept are gone.
using AgSampleNumber = uint64_t;
struct AgSample
{
    TimeMs time = 0;
    AgSampleNumber older = 0;     // of the same agent
    PathPos position;
    Vec2 velocity;
    float baseSpeed = 0, speedFactor = 1;
    uint32_t facingMode = 0;
};

struct AgTrackEntry
{
    bool isPending = false;     // the player commands it, and is ahead of the server,
    bool isLeft = false;        // until that leads it somewhere by itself
    AgSampleNumber newest = 0;
    PathPos aim;     // where it went at the newest sample, and when it gets there
    TimeMs aimTime = 0;
};

struct AgTrack
{
    uint32_t agents = 0;                   // in either set; without any, the history ends
    std::vector<AgTrackEntry> entries;     // by id
    std::vector<AgSample> ring;            // its size is a power of two
    AgSampleNumber first = 1, next = 1;
    AgentId lastCommanded{};
    uint32_t stepCarry = 0;
    TimeMs formerSilence = 0;
    TimeMs unheard = 0;             // for how long the server may have heard nothing of the player
    bool isSilenceTold = false;     // to the player
    MsgConn* connection = nullptr;
};

struct AgContext
{
    AgContext();
    ~AgContext();

    AgFactory factories[AGENT_TYPES_END] = {};
    AgNotices notices;
    AgSet server, shown;     // as the server has the agents, and as the player sees them
    Rect map = {-AG_FARTHEST, -AG_FARTHEST, AG_FARTHEST, AG_FARTHEST};
    int32_t drift = 0;       // how far the server's clock was ahead of the other one at its last step
    TimeMs silence = 0;      // since then
    TimeMs stepTime = 0;     // of that step, by TimeGetMs
    TimeMs ahead = 0;        // how much more time has passed at the server than here
    bool isQuietAboutSync = false;
    AgTrack track;
    mutable BitSet found;     // by the last query of a grid
};
AgContext* AgGetContext();     // or null

PathPos AgClampToMap(const AgContext& context, PathPos place);
float AgClampTurnRate(float rate);

// --- Notices: they wait until the store is done with what it does ---

// What comes from the wrong set isn't told: the server's has who is there, the other one how they move.
void AgNotifyPost(AgNoticeKind kind, const AgAgent& agent, uint32_t value, const AgAgent* other = nullptr);

// --- The tracker ---

TimeMs AgTrackRegulateStep(AgContext& context, TimeMs milliseconds);
void AgTrackUpdate(AgContext& context);
void AgTrackCorrect(AgAgent& shown);     // one that isn't commanded by the player
void AgTrackFace(AgAgent& shown);        // who has come to stand looks where the server says, unless it's the player
void AgTrackAgentMoved(const AgAgent& agent);
void AgTrackAgentAdded(AgContext& context);
void AgTrackAgentEnded(AgContext& context, AgentId agent);
void AgTrackMarkPending(AgContext& context, AgentId agent);
void AgTrackForget(AgContext& context, AgentId agent);     // its samples and that it is commanded
bool AgTrackIsPending(const AgContext& context, AgentId agent);
bool AgTrackIsOwned(const AgContext& context, AgentId agent);
void AgTrackMoveTimes(AgContext& context, TimeMs serverShift, TimeMs shownShift);
