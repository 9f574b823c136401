// What each character on the map carries, and how the own one walks before the server answers.
//
// A walk is a way of several points. The agent store goes to one after the other, and tells of each arrival; keys and clicks
// begin a new way at any time, so what is told of former legs counts for nothing.
#include "Client/Character/ChCliInt.h"

#include "Client/Item/ItCli.h"
#include "Messages/ReportFlags.h"

#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float FULL_TURN_RATE = PI * 2 / 3;     // rad/s
constexpr float SLOWEST_TURN = 0.1f;             // of the full rate; less isn't worth turning for

constexpr TimeMs TURN_DELAY = 250;
constexpr TimeMs FOLLOW_DELAY = 100;
constexpr TimeMs FOLLOW_TIME = 2000;         // after the last move
constexpr int32_t LAST_STEPS_TAKE = 500;     // at most, as pictures are behind the server
constexpr float SAME_PLACE = 1;              // world units
constexpr float SEARCH_RANGE = 10000;

// For each facing mode: slower backwards and aside.
constexpr float PACES[] = {1, 1, 1, 1, 0.66f, 0.66f, 0.66f, 0.75f, 0.75f};
constexpr float SLOWEST_LEG = 0.33f;     // along a wall

float Angle(const Vec2& direction)
{
    return std::atan2(direction.y, direction.x);
}

Vec2 Direction(const PathPos& from, const PathPos& to)
{
    const Vec2 way = to.Point() - from.Point();
    const float length = std::sqrt(Vec2LengthSquared(way));
    return length > 0 ? way / length : Vec2();
}

bool IsOwn(const CharAgentRecord& record)
{
    return s_client->own == &record;
}

bool IsDead(const CharAgentRecord& record)
{
    return record.stateFlags & CHAR_DEAD;
}

bool IsMoving(const CharAgentRecord& record)
{
    return AgGetAgentVelocity(record.agent) != Vec2();
}

// --- Timers ---

void Schedule(CharAgentRecord& record)
{
    const TimeMs times[] = {record.turnDue, record.followDue};
    CharTimerScheduleEarliest(record, (record.turnDue ? 1u : 0) | (record.followDue ? 2u : 0), times);
}

void Arm(CharAgentRecord& record, TimeMs& due, TimeMs delay)
{
    if (IsDead(record) || !IsOwn(record) || due)
        return;
    due = std::max(AgGetServerTime() + delay, TimeMs(1));
    Schedule(record);
}

void ArmTurn(CharAgentRecord& record)
{
    if (!record.isLocked)
        Arm(record, record.turnDue, TURN_DELAY);
}

// From now on the facing follows the way that it walks.
void NoteMove(CharAgentRecord& record)
{
    record.moveTime = AgGetServerTime();
    Arm(record, record.followDue, FOLLOW_DELAY);
}

void SendTurn(CharAgentRecord& record, const CharTurn& turn)
{
    record.sentTurn = turn;
    GameSend(Out::Turn{.angle = turn.angle, .rate = turn.rate});
}

// Whoever stands turns to where they want to look.
void TurnToFacing(CharAgentRecord& record)
{
    if (record.facing == Vec2() || !record.turnsThere)
        return;
    if (record.keyTurnRate != 0 || IsMoving(record))
        return ArmTurn(record);
    const float target = Angle(record.facing);
    const float left = std::abs(std::remainder(target - Angle(AgGetAgentDirection(record.agent)), 2 * PI));
    const float rate = std::min(left * 3 / PI, 1.0f);
    if (rate < SLOWEST_TURN)
        return;
    AgPredictTurn(record.agent, 0, target, rate * FULL_TURN_RATE);
    SendTurn(record, {target, rate});
}

void FollowWalk(CharAgentRecord& record)
{
    if (!record.walk.isByKeys && IsMoving(record))
    {
        CharAgentSetFacing(record, AgGetAgentVelocity(record.agent));
        record.moveTime = AgGetServerTime();
    }
    if (TimeDiff(AgGetServerTime(), record.moveTime) < static_cast<int32_t>(FOLLOW_TIME))
        Arm(record, record.followDue, FOLLOW_DELAY);
}

// --- Walking ---

void EndWay(CharAgentRecord& record)
{
    record.walk.count = record.walk.next = 0;
    record.walk.direction = {};     // before the next way begins, the server may turn it
    record.walk.facesThen = {};
}

// Begins a way, without the points where it stands already; false when none are left.
bool BeginWay(CharWalk& walk, const PathPos& from, size_t count)
{
    walk.isHeldUp = false;
    walk.count = count;
    walk.next = 0;
    walk.facesThen = {};
    while (walk.next < count && walk.way[walk.next].plane == from.plane &&
           g_agGround.getDistance(walk.way[walk.next], from, SAME_PLACE) <= SAME_PLACE)
        ++walk.next;
    return walk.next < count;
}

bool FindWay(CharWalk& walk, const PathPos& from)
{
    return BeginWay(walk, from, g_agGround.findPath(from, walk.goal, SEARCH_RANGE, walk.way));
}

// A wall may lead it aside: then it is slower, the more so the less it gets on. The ease is for the first leg.
void NextLeg(CharAgentRecord& record, const PathPos& from, float ease)
{
    CharWalk& walk = record.walk;
    const PathPos& to = walk.way[walk.next++];
    float speed = walk.factor;
    if (walk.direction != Vec2())
        speed *= std::clamp(Vec2Dot(Direction(from, to), walk.direction) + ease, SLOWEST_LEG, 1.0f);
    AgPredictMove(record.agent, to, speed, walk.isByKeys ? 0 : 1, ++walk.token);
}

// Whether it runs to somebody, and is farther away than that.
bool RunsTo(const CharAgentRecord& record, AgentId other, float distance)
{
    constexpr float STRAIGHT = 0.87f;     // the cosine of 30 degrees
    if (!AgIsAgentActive(other))
        return false;
    const Vec2 way = AgGetAgentPoint(other) - AgGetAgentPoint(record.agent),
               velocity = AgGetAgentVelocity(record.agent);
    const float squared = Vec2LengthSquared(way);
    return squared > distance * distance &&
           Vec2Dot(way, velocity) > STRAIGHT * std::sqrt(squared * Vec2LengthSquared(velocity));
}

// Where it ends isn't where it was last said to be.
bool WalkChanged()
{
    s_client->lastSent = {INFINITY, INFINITY};
    return true;
}

void WalkEnded(CharAgentRecord& record, const AgNotice& notice)
{
    CharWalk& walk = record.walk;
    if (notice.kind == AgNoticeKind::MOVE_ARRIVED && notice.value == walk.token)
    {
        const PathPos from = AgGetAgentPosition(record.agent);
        const bool goesOn =
            walk.next < walk.way.size() ? walk.next < walk.count : !walk.isByKeys && FindWay(walk, from);
        if (goesOn)
            return NextLeg(record, from, 0);
    }
    // What ended may be a leg of before, and it walks again.
    if (notice.value != walk.token && IsMoving(record))
        return;
    const AgentId other = TimeDiff(AgGetServerTime(), walk.facesTime) < LAST_STEPS_TAKE ? walk.facesThen : AgentId{};
    EndWay(record);
    ArmTurn(record);
    CharAgentFace(record, other);
}

// --- What the agent store tells ---

void Created(CharAgentRecord& record)
{
    record.tag = AgGetAgentTag(record.agent);
    record.facing = AgGetAgentDirection(record.agent);
    const PlayerId player{CharCliDefinitionIndex(record.definition)};
    if (CharCliIsPlayerDefinition(record.definition))
    {
        if (player != PlayerId{} && player == s_client->ownPlayer)
            s_client->own = &record;
        AvCharCreatePlayer(record.agent, record.definition, player);
    }
    else if (CharCliIsNpcDefinition(record.definition))
        AvCharCreate(record.agent, record.definition);
    else
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Agent %u is no character and isn't seen",
                     IdNumber(record.agent));
}

void Removed(CharAgentRecord& record)
{
    if (IsOwn(record))
    {
        s_client->own = nullptr;
        WalkChanged();
    }

    // Windows go on showing players of the own side, and henchmen in towns.
    const bool isPlayer = CharCliIsPlayerDefinition(record.definition);
    const CharDefinition* definition = CharCliDefinitionFind(record.definition);
    const bool isHenchman = !isPlayer && definition && definition->flags & CHAR_HENCHMAN;
    const bool isKept = isHenchman && MsCliGetInstanceKind() == InstanceKind::TOWN;
    if (!isPlayer && !isKept && !CharCliMinionFind(record.agent))
        CharAgentForget(record.agent);
    if (isPlayer && record.tag != s_client->ownTag)
        AvCharResetRecord(record.agent);
    AvCharRemove(record.agent);
    delete &record;
}

void Reported(CharAgentRecord& record, uint32_t flags)
{
    const bool isPlayer = CharCliIsPlayerDefinition(record.definition);
    const PlayerId player{isPlayer ? CharCliDefinitionIndex(record.definition) : 0};
    if (flags & REPORT_IS_FIRST)
    {
        s_client->quests.objectives.Clear();
        WalkChanged();
        TextSetPlayerSex(CharDataGetField(APPEARANCE_SEX, CharCliPlayerGetRecord(player).appearance));
    }
    const bool mayMove = flags & REPORT_IS_OWN && isPlayer;
    if (mayMove)
    {
        s_client->ownPlayer = player;
        s_client->own = &record;
    }
    if (flags & REPORT_IS_FIRST)
        GamePost(WorldReported{});
    if (mayMove)
        GamePost(ControlGained{player});
    AvSetViewAgent(record.agent);
}

void Notice(const AgNotice& notice)
{
    auto& record = *static_cast<CharAgentRecord*>(notice.record);
    switch (notice.kind)
    {
    case AgNoticeKind::CREATED:
        return Created(record);
    case AgNoticeKind::REMOVED:
        return Removed(record);
    case AgNoticeKind::REPORTED:
        return Reported(record, notice.value);
    case AgNoticeKind::TAG_CHANGED:
        record.tag = notice.value;
        return AvCharSetAllegiance(record.agent, CharCliAgentGetRelation(record.agent));
    case AgNoticeKind::MOVE_ENDED:
    case AgNoticeKind::MOVE_ARRIVED:
        return WalkEnded(record, notice);
    default:
        return;
    }
}
}

// --- The record ---

AgMade CharAgentCreate(AgentId agent, DefinitionId definition)
{
    auto* record = new CharAgentRecord;
    record->agent = agent;
    record->definition = definition;
    if (const CharCliAgentData* data = s_client->agents.Find(agent))
        record->stateFlags = data->vitals.flags;
    s_client->records.Append(*record);
    return {Notice, record};
}

CharAgentRecord* CharOwnAlive()
{
    CharAgentRecord* own = s_client->own;
    return own && !IsDead(*own) ? own : nullptr;
}

void CharAgentRecord::Fire()
{
    const auto take = [now = AgGetServerTime()](TimeMs& due)
    { return due && TimeDiff(due, now) <= 0 && std::exchange(due, 0); };
    const bool turns = take(turnDue), follows = take(followDue);
    if (IsOwn(*this) && !IsDead(*this))
    {
        if (turns && !isLocked)
            TurnToFacing(*this);
        if (follows)
            FollowWalk(*this);
    }
    Schedule(*this);
}

void CharAgentRecord::MoveTimes(TimeMs shift)
{
    for (TimeMs* time : {&turnDue, &followDue, &targetTime})
        if (*time)
            *time = std::max(*time + shift, TimeMs(1));
    moveTime += shift;
}

void CharAgentSetState(CharAgentRecord& record, uint32_t flags)
{
    const uint32_t changed = std::exchange(record.stateFlags, flags) ^ flags;
    if (changed & flags & (CHAR_DEAD | CHAR_HELD))
    {
        AgPredictStop(record.agent);
        AgTrackReturn(record.agent);
        EndWay(record);
    }
    if (!(changed & CHAR_DEAD))
        return;
    if (IsDead(record))
        CharAgentTurn(record, 0);
    else
        ArmTurn(record);
}

void CharAgentSetValue(CharAgentRecord& record, AgentEventKind kind, AgentId other, uint32_t value)
{
    using enum AgentEventKind;
    switch (kind)
    {
    case STRIKES:
    case ATTACK_SKILL:
        if (AgIsAgentActive(other))
            record.targetTime = std::max(AgGetServerTime(), TimeMs(1));
        return;
    case IS_LOCKED:
        record.isLocked = value;
        if (value)
            CharAgentTurn(record, 0);
        else
            ArmTurn(record);
        return;
    case HIDES_PIECES:
        record.hiddenPieces = value;
        return;
    default:
        return;
    }
}

void CharAgentSetEquipment(CharAgentRecord& record, uint32_t slot, ItemId item)
{
    record.equipment[slot] = item;
    if (slot == 0)
        record.weaponType = ItCliItemExists(item) ? ItCliItemGetData(item).type : uint32_t{ITEM_TYPE_NONE};
}

void CharAgentFace(CharAgentRecord& record, AgentId other)
{
    const CharDefinition* definition = CharCliDefinitionFind(record.definition);
    const bool turns =
        CharCliIsPlayerDefinition(record.definition) || !definition || !(definition->flags & CHAR_NEVER_TURNS);
    if (!turns || !AgIsAgentActive(other))
        return;
    if (IsMoving(record) && !record.walk.count)
    {
        record.walk.facesThen = other;
        record.walk.facesTime = AgGetServerTime();
    }
    if (const Vec2 way = AgGetAgentPoint(other) - AgGetAgentPoint(record.agent); way != Vec2())
        AgPredictTurn(record.agent, 0, Angle(way), FULL_TURN_RATE);
}

// --- How the own character moves ---

bool CharAgentWalk(CharAgentRecord& record, const Vec2& direction, const Vec2& way, uint32_t directionCode)
{
    if (IsDead(record) || record.stateFlags & CHAR_HELD || record.isLocked)
    {
        AgTrackRelease(record.agent);
        return WalkChanged();
    }
    CharWalk& walk = record.walk;
    const PathPos from = AgGetAgentPosition(record.agent);
    if (!BeginWay(walk, from, g_agGround.goStraight(from, way, false, walk.way)))
        return false;

    // Whoever stood may have turned since.
    constexpr float SAME_DIRECTION = 0.0003f;     // squared
    if (!IsMoving(record) || directionCode != walk.directionCode ||
        !(Vec2LengthSquared(direction - walk.direction) < SAME_DIRECTION))
    {
        walk.direction = direction;
        walk.directionCode = directionCode;
        AgPredictFace(record.agent, direction, directionCode);
    }
    walk.isByKeys = true;
    walk.factor = PACES[directionCode];
    NextLeg(record, from, 0.01f);
    AvCharRunOff(record.agent);
    return WalkChanged();
}

bool CharAgentMoveToward(CharAgentRecord& record, const PathPos& point)
{
    const PathPos from = AgGetAgentPosition(record.agent);
    if (const Vec2 direction = Direction(from, point); direction != Vec2())
        CharAgentSetFacing(record, direction);
    NoteMove(record);
    if (record.stateFlags & CHAR_HELD || record.isLocked)
    {
        AgTrackRelease(record.agent);
        return WalkChanged();
    }
    if (g_agGround.getDistance(point, from, SAME_PLACE) <= SAME_PLACE)
        return WalkChanged();

    CharWalk& walk = record.walk;
    walk.goal = point;
    if (!FindWay(walk, from))
        return false;
    walk.direction = {};
    walk.directionCode = FACING_FORWARD;
    walk.isByKeys = false;
    walk.factor = 1;
    NextLeg(record, from, 0);
    AvCharRunOff(record.agent);
    return WalkChanged();
}

void CharAgentHalt(CharAgentRecord& record)
{
    AgPredictStop(record.agent);
    AgTrackRelease(record.agent);
    EndWay(record);
    NoteMove(record);
}

void CharAgentStop(CharAgentRecord& record, AgentId other, float distance)
{
    if (RunsTo(record, other, distance))
        AgTrackRelease(record.agent);
    else
    {
        AgPredictStop(record.agent);
        AgTrackLeave(record.agent);
    }
    EndWay(record);
    record.walk.isHeldUp = false;
    NoteMove(record);
    if (IsOwn(record))
        GamePost(OwnStopped{});
}

void CharAgentTurn(CharAgentRecord& record, float rate)
{
    if (!IsOwn(record))
        return;
    record.keyTurnRate = IsDead(record) || record.isLocked ? 0 : rate;
    CharTurn turn{Angle(AgGetAgentDirection(record.agent)), 1};
    if (record.keyTurnRate == 0)
        AgPredictStopTurn(record.agent, 0);
    else
    {
        turn = {std::copysign(INFINITY, record.keyTurnRate), std::abs(record.keyTurnRate)};
        AgPredictTurn(record.agent, 0, turn.angle, turn.rate * FULL_TURN_RATE);
    }
    if (!IsMoving(record) && turn != record.sentTurn)
        SendTurn(record, turn);
}

void CharAgentSetFacing(CharAgentRecord& record, const Vec2& facing)
{
    record.facing = facing;
    ArmTurn(record);
}

void CharAgentEnableTurn(CharAgentRecord& record, bool on)
{
    record.turnsThere = on;
    if (on && !AvIsCinematic())
        ArmTurn(record);
}
