#include "Engine/Agent/agint.h"

#include "Events/AgentEvents.h"
#include "Messages/AgentMsg.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/GameMsg.h"

#include <utility>

namespace
{
// --- The clock. Times are milliseconds, factors 32nds. ---
constexpr TimeMs SILENCE_BEGINS = 1250, SILENCE_STOPS = 3250;
constexpr TimeMs SILENCE_TOLD = 6000;       // to the player: shorter ones are over before anybody has read it
constexpr TimeMs UNHEARD_TOLD = 10'000;     // too: a slow line, on which each word takes seconds, still works
constexpr TimeMs LONGEST_SILENT_STEP = 250;
constexpr int32_t BEHIND = 250, AHEAD = -50;
constexpr uint32_t FULL_SPEED = 32;

// --- Samples ---
constexpr int32_t SAMPLE_HOLDS = 2500;     // while nothing changes
constexpr int32_t SAMPLE_RENEWED = 3333;
constexpr int32_t SAMPLE_KEPT = 5000;
constexpr size_t FIRST_SAMPLES = 256, MOST_SAMPLES = 1 << 17;     // beyond it the oldest go, however young they are

// --- How far the shown agent may be off its track, in time and on foot ---
constexpr int32_t WINDOW = 250;
constexpr float NEAR = 25;
constexpr float PREDICTION_NEAR = 100, PREDICTION_FAR = 300;
constexpr float CATCHES_UP = 1.3f;         // times as fast as the server's agent
constexpr int32_t ANSWER_TAKES = 1000;     // at most, to what the player does

AgTrackEntry* FindEntry(AgTrack& track, AgentId agent)
{
    return IdNumber(agent) < track.entries.size() ? &track.entries[IdNumber(agent)] : nullptr;
}

AgTrackEntry& GetEntry(AgTrack& track, AgentId agent)
{
    if (IdNumber(agent) >= track.entries.size())
        track.entries.resize(IdNumber(agent) + 1);
    return track.entries[IdNumber(agent)];
}

AgSample* FindSample(AgTrack& track, AgSampleNumber number)
{
    return number >= track.first ? &track.ring[number % track.ring.size()] : nullptr;
}

AgSample& AddSample(AgTrack& track, TimeMs now)
{
    const size_t size = track.ring.size();
    if (track.next - track.first == size)
    {
        if (size >= MOST_SAMPLES || (size && TimeDiff(now, track.ring[track.first % size].time) > SAMPLE_KEPT))
            ++track.first;
        else
        {
            std::vector<AgSample> larger(std::max(2 * size, FIRST_SAMPLES));
            for (AgSampleNumber number = track.first; number < track.next; ++number)
                larger[number % larger.size()] = track.ring[number % size];
            track.ring = std::move(larger);
        }
    }
    return track.ring[track.next++ % track.ring.size()];
}

void Record(const AgAgent& agent)
{
    AgTrack& track = agent.context.track;
    AgTrackEntry& entry = GetEntry(track, agent.id);
    const TimeMs now = agent.Now();
    const PathPos place = agent.Position();
    const bool isMoving = agent.IsMoving();
    const PathPos aim = isMoving ? agent.motion.leg : place;
    const TimeMs aimTime = isMoving ? agent.motion.arrival : now;

    const AgSample* newest = FindSample(track, entry.newest);
    if (newest && TimeDiff(now, newest->time) <= SAMPLE_HOLDS && AgIsSamePlace(aim, entry.aim) &&
        newest->velocity == agent.motion.velocity && newest->baseSpeed == agent.baseSpeed &&
        newest->speedFactor == agent.speedFactor && newest->facingMode == agent.facingMode)
    {
        if (!isMoving)
            entry.aimTime = aimTime;
        return;
    }
    entry.aim = aim;
    entry.aimTime = aimTime;
    AgSample& sample = AddSample(track, now);
    sample = {now, entry.newest, place, agent.motion.velocity, agent.baseSpeed, agent.speedFactor, agent.facingMode};
    entry.newest = track.next - 1;
}

void Release(AgTrackEntry& entry)
{
    if (entry.isPending)
    {
        entry.isPending = false;
        entry.newest = 0;
    }
    entry.isLeft = false;
}

// Whether one walks from one place to the other within a distance. Most are near, or far in a straight line.
bool IsNear(const PathPos& a, const PathPos& b, float limit)
{
    const float straight = Vec2LengthSquared(a.Point() - b.Point());
    if (straight > limit * limit)
        return false;
    return (a.plane == b.plane && straight <= 1) || g_agGround.getDistance(a, b, limit) <= limit;
}

bool IsNearSegment(const PathPos& place, const PathPos& a, const PathPos& b, float limit)
{
    const MathSegmentDistance distance = MathPointSegmentDistSqParam2d(place.Point(), a.Point(), b.Point());
    if (distance.squared >= limit * limit)
        return false;
    constexpr float END = 0.99f;
    PathPos nearest = b;
    if (distance.place < END)
    {
        const Vec2 point = a.Point() + (b.Point() - a.Point()) * distance.place;
        nearest = {point.x, point.y, a.plane};
    }
    return IsNear(nearest, place, limit);
}

// Whether the server follows what the player did. It does when its agent is on the way that was predicted, or can get
// to where the prediction is.
bool Agrees(AgTrackEntry& entry, const AgAgent& agent)
{
    if (agent.IsMoving() && agent.facingMode == FACING_KEPT)
        return true;
    AgTrack& track = agent.context.track;
    AgSample* oldest = nullptr;
    const PathPos* next = &entry.aim;
    for (AgSample* sample = FindSample(track, entry.newest); sample; sample = FindSample(track, sample->older))
    {
        if (IsNearSegment(agent.motion.position, sample->position, *next, PREDICTION_NEAR))
            oldest = sample;
        next = &sample->position;
    }
    if (oldest)
    {
        oldest->older = 0;
        return true;
    }

    const AgAgent* shown = agent.context.shown.FindActive(agent.id);
    if (!shown)
        return true;
    const PathPos from = agent.Position(), to = shown->Position();
    if (!IsNear(from, to, PREDICTION_FAR))
        return false;
    std::array<PathPos, 4> points;
    return g_agGround.findPath(from, to, PREDICTION_FAR, points) && agent.IsWayClear(points[0]);
}

// Where the track has an agent at a time, and where it goes from there.
struct TrackState
{
    PathPos position;
    const PathPos* aim = nullptr;         // or null for one that stands
    const AgSample* sample = nullptr;     // whose pace it has
};

PathPos StateAt(const AgSample& sample, TimeMs time)
{
    const float seconds = 0.001f * static_cast<float>(TimeDiff(time, sample.time));
    return {sample.position.x + sample.velocity.x * seconds, sample.position.y + sample.velocity.y * seconds,
            sample.position.plane};
}

// The clocks differ, so all that the track has within the window is looked at. What is nearest to the agent counts, or
// else what it has at the time itself.
TrackState FindState(AgTrack& track, const AgTrackEntry& entry, const PathPos& place, bool isMoving, TimeMs time)
{
    if (TimeDiff(time, entry.aimTime) > WINDOW)
        return {entry.aim};

    // Each sample holds until the next newer one.
    const PathPos* next = &entry.aim;
    TimeMs end = entry.aimTime;
    AgSample* sample = FindSample(track, entry.newest);
    while (sample && TimeDiff(sample->time, time) > WINDOW)
    {
        next = &sample->position;
        end = sample->time;
        AgSample* older = FindSample(track, sample->older);
        if (!older)
            return {sample->position};
        sample = older;
    }

    TrackState state;
    AgSample* chosen = nullptr;
    float nearest = NEAR * NEAR;
    bool isByDistance = false;
    const auto choose = [&](AgSample& from, TimeMs at)
    {
        const bool stands = from.velocity == Vec2();
        state = {at == end && !stands ? *next : StateAt(from, at), stands ? nullptr : next, &from};
        chosen = &from;
    };
    while (sample)
    {
        const bool stands = sample->velocity == Vec2();
        TimeMs at = sample->time;
        if (TimeDiff(at, time) <= 0)
            at = TimeDiff(end, time) < 0 ? end : time;
        if (!isByDistance && (!chosen || TimeDiff(at, time) >= 0))
            choose(*sample, at);

        TimeMs beside = sample->time;
        if (!stands)
        {
            const MathSegmentDistance distance =
                MathPointSegmentDistSqParam2d(place.Point(), sample->position.Point(), next->Point());
            beside += static_cast<TimeMs>(
                std::lround(distance.place * static_cast<float>(std::max(TimeDiff(end, sample->time), 0))));
            beside = time + static_cast<TimeMs>(std::clamp(TimeDiff(beside, time), -WINDOW, WINDOW));
        }
        if (stands || (TimeDiff(beside, sample->time) >= 0 && TimeDiff(beside, end) <= 0))
        {
            const float distance = Vec2LengthSquared(StateAt(*sample, beside).Point() - place.Point());
            if (distance <= nearest)
            {
                choose(*sample, beside);
                nearest = distance;
                isByDistance = true;
            }
        }
        if ((!isMoving && nearest < NEAR * NEAR) || TimeDiff(time, sample->time) > WINDOW)
            break;
        next = &sample->position;
        end = sample->time;
        sample = FindSample(track, sample->older);
    }
    chosen->older = 0;
    return state;
}

// The shown agent looks where the server's one does, and turns on as that does. Its clock may be behind.
void CopyFacing(AgAgent& shown, const AgAgent& server)
{
    if (shown.motion.turnEnd)
        shown.EndTurn();
    const TimeMs now = shown.Now();
    const bool isBehind = TimeDiff(now, server.motion.baseTime) < 0;
    shown.motion.facing = server.motion.DirectionAt(isBehind ? server.motion.baseTime : now);
    shown.motion.angle = AG_INFINITE;
    if (server.motion.turnEnd && TimeDiff(server.motion.turnEnd, now) > 0 && server.motion.turnRate > 0)
        shown.StartTurn(server.motion.turnTarget, server.motion.turnRate);
}

// The shown agent takes over what the server's one does.
void CopyFrom(AgAgent& shown, const AgAgent& server, bool withFacing)
{
    if (shown.IsMoving())
        shown.Stop();
    const TimeMs now = shown.Now();
    const auto isAhead = [&](TimeMs event)
    { return TimeDiff(now, server.Now()) >= 0 && event && TimeDiff(event, now) >= 0; };
    shown.PlaceAt(AgClampToMap(shown.context, server.motion.PositionAt(now)));
    if (isAhead(server.motion.arrival))
    {
        shown.SetPace(server.speedFactor, server.facingMode);
        shown.MoveTo(server.goal, server.target);
    }
    if (withFacing)
        CopyFacing(shown, server);
}

// Whoever has walked a little too far goes back without turning round for it.
bool StepsBack(const AgAgent& shown, const Vec2& way)
{
    const AgAgent* server = shown.context.server.FindActive(shown.id);
    return server && Vec2LengthSquared(way) < PREDICTION_NEAR * PREDICTION_NEAR &&
           Vec2Dot(way, server->motion.facing) < 0;
}

void LeadTo(AgAgent& shown, PathPos aim, const AgSample* pace)
{
    const bool stepsBack = StepsBack(shown, aim.Point() - shown.Position().Point());
    shown.SetPace(pace ? pace->speedFactor : 1, stepsBack || !pace ? FACING_KEPT : pace->facingMode);
    shown.MoveTo(aim, AgentId{});
}

// Whether it stands nearer to where the server leads it than the server's agent is.
bool StandsAhead(const AgAgent& shown)
{
    const AgAgent* server = shown.context.server.FindActive(shown.id);
    if (!server || !server->IsMoving() || shown.IsMoving())
        return false;
    const Vec2 aim = server->motion.leg.Point();
    return Vec2LengthSquared(aim - shown.Position().Point()) < Vec2LengthSquared(aim - server->Position().Point());
}

// It goes from where it is to where the server leads it by now, or round a corner to where the track has it. False when
// that is far, or somebody is in the way.
bool Rejoins(AgAgent& shown, const AgTrackEntry& entry, const PathPos& track)
{
    if (AgIsSamePlace(entry.aim, shown.goal))
        return true;
    const PathPos place = shown.Position();
    std::array<PathPos, 4> points;
    const auto findWay = [&](const PathPos& to) { return g_agGround.findPath(place, to, PREDICTION_FAR, points) > 0; };
    const bool isStraight = findWay(entry.aim) && AgIsSamePlace(points[0], entry.aim);
    const bool isOtherFloor = Vec2LengthSquared(track.Point() - place.Point()) <= NEAR * NEAR;
    if (!isStraight && (isOtherFloor || !IsNear(place, track, PREDICTION_FAR) || !findWay(track)))
        return false;
    if (!shown.IsWayClear(points[0]))
        return false;
    LeadTo(shown, points[0], FindSample(shown.context.track, entry.newest));
    return true;
}

// Whoever was led on from behind the server's agent goes faster until they have caught up.
void CatchUp(AgAgent& shown, const AgAgent& server)
{
    if (!shown.IsMoving() || shown.flags & AG_DETOUR)
        return;
    const Vec2 way = server.motion.PositionAt(shown.Now()).Point() - shown.Position().Point();
    const bool isBehind = Vec2LengthSquared(way) > NEAR * NEAR && Vec2Dot(way, shown.motion.velocity) > 0;
    const float pace = (server.IsMoving() ? server.speedFactor : 1) * (isBehind ? CATCHES_UP : 1);
    if (pace == shown.speedFactor)
        return;
    shown.SetPace(pace, shown.facingMode);
    shown.MoveTo(shown.goal, shown.target);
}

// Whether the server has stopped it elsewhere than the player did, as it does when the line has paused.
bool IsLeftElsewhere(const AgTrackEntry& entry, const AgAgent& server, const AgAgent& shown)
{
    return entry.isLeft && !server.IsMoving() && !shown.IsMoving() &&
           TimeDiff(shown.Now(), entry.aimTime) > ANSWER_TAKES &&
           Vec2LengthSquared(server.motion.position.Point() - shown.motion.position.Point()) > NEAR * NEAR;
}
}

TimeMs AgTrackRegulateStep(AgContext& context, TimeMs milliseconds)
{
    AgTrack& track = context.track;
    // What the server said during a long step is read only behind it.
    context.silence += std::min(milliseconds, LONGEST_SILENT_STEP);
    const TimeMs silence = context.silence;
    uint32_t speed = FULL_SPEED;
    if (silence >= SILENCE_STOPS)
        speed = 0;
    else if (silence >= SILENCE_BEGINS)
        speed -= FULL_SPEED * (silence - SILENCE_BEGINS) / (SILENCE_STOPS - SILENCE_BEGINS);
    else if (context.drift > BEHIND)
        ++speed;
    else if (context.drift < AHEAD)
        --speed;
    const uint64_t carry = track.stepCarry + uint64_t(milliseconds) * speed;
    track.stepCarry = static_cast<uint32_t>(carry % FULL_SPEED);

    const TimeMs former = std::exchange(track.formerSilence, silence);
    const bool isSilent = silence >= SILENCE_BEGINS, wasSilent = former >= SILENCE_BEGINS;
    if (track.connection && isSilent && !wasSilent)
        GameSend(Out::ClockLost());
    if (track.connection && !isSilent && wasSilent)
        GameSend(Out::ClockFound());
    track.unheard = GcGameIsUnheard() ? track.unheard + std::min(milliseconds, LONGEST_SILENT_STEP) : 0;
    const bool isLong = silence >= SILENCE_TOLD || track.unheard >= UNHEARD_TOLD;
    if (track.connection && std::exchange(track.isSilenceTold, isLong) != isLong)
        GamePost(ServerSilence{isLong});
    return static_cast<TimeMs>(carry / FULL_SPEED);
}

void AgTrackUpdate(AgContext& context)
{
    const TimeMs now = context.shown.timers.Now();
    for (size_t id = 1; id < context.track.entries.size(); ++id)
    {
        const AgTrackEntry& entry = context.track.entries[id];
        if (!entry.newest)
            continue;
        const auto agent = AgentId(static_cast<uint32_t>(id));
        AgAgent* shown = context.shown.FindActive(agent);
        const AgAgent* server = context.server.FindActive(agent);
        if (!shown || !server)
            continue;
        if (IsLeftElsewhere(entry, *server, *shown))
        {
            shown->SetPace(1, FACING_KEPT);
            shown->MoveTo(server->motion.position, AgentId{});
        }
        const AgAgent* source = entry.isPending ? shown : server;
        const AgSample* newest = FindSample(context.track, entry.newest);
        const bool isOld = !newest || TimeDiff(now, newest->time) > SAMPLE_RENEWED;
        if (!entry.isPending)
        {
            AgTrackCorrect(*shown);
            if (agent == context.track.lastCommanded)
                CatchUp(*shown, *server);
        }
        if (isOld)
            Record(*source);
    }
}

void AgTrackCorrect(AgAgent& shown)
{
    AgTrack& track = shown.context.track;
    const AgTrackEntry* entry = FindEntry(track, shown.id);
    if (!entry || !FindSample(track, entry->newest))
        return;
    const PathPos place = shown.Position();
    const TrackState state = FindState(track, *entry, place, shown.IsMoving(), shown.Now());
    const bool isOff = !IsNear(state.position, place, NEAR);
    // What the player does is a round trip ahead of the server. When that leads on, nobody is thrown back or turns round.
    if (shown.id == track.lastCommanded && (StandsAhead(shown) || (isOff && Rejoins(shown, *entry, state.position))))
        return;
    if (isOff)
        shown.PlaceAt(AgClampToMap(shown.context, state.position));
    else if (!state.sample && !shown.IsMoving() && !AgIsSamePlace(state.position, place))
        return LeadTo(shown, state.position, nullptr);     // its last steps began and ended between two frames
    if (state.aim && !AgIsSamePlace(*state.aim, isOff ? state.position : place) &&
        (isOff || !AgIsSamePlace(*state.aim, shown.goal)))
        LeadTo(shown, *state.aim, state.sample);
}

void AgTrackFace(AgAgent& shown)
{
    const AgAgent* server = shown.context.server.FindActive(shown.id);
    if (server && !shown.IsMoving() && !AgTrackIsOwned(shown.context, shown.id))
        CopyFacing(shown, *server);
}

void AgTrackAgentMoved(const AgAgent& agent)
{
    AgTrackEntry& entry = GetEntry(agent.context.track, agent.id);
    if (entry.isLeft && !agent.IsShown() && agent.IsMoving() && agent.facingMode != FACING_KEPT)
        Release(entry);
    if (entry.isPending == agent.IsShown())
        return Record(agent);
    if (!entry.isPending || Agrees(entry, agent))
        return;
    Release(entry);
    Record(agent);
    AgTrackResync();
}

void AgTrackAgentAdded(AgContext& context)
{
    ++context.track.agents;
}

void AgTrackAgentEnded(AgContext& context, AgentId agent)
{
    AgTrack& track = context.track;
    if (AgTrackEntry* entry = FindEntry(track, agent))
        *entry = {};
    if (track.lastCommanded == agent)
        track.lastCommanded = {};
    if (--track.agents)
        return;
    // The next map begins anew, with a clock of its own.
    track.first = track.next;
    track.stepCarry = 0;
    track.formerSilence = track.unheard = 0;
    track.isSilenceTold = false;
}

void AgTrackMarkPending(AgContext& context, AgentId agent)
{
    AgTrackEntry& entry = GetEntry(context.track, agent);
    entry.isLeft = false;
    if (entry.isPending)
        return;
    entry.newest = 0;
    entry.isPending = true;
    context.track.lastCommanded = agent;
}

void AgTrackForget(AgContext& context, AgentId agent)
{
    AgTrackEntry& entry = GetEntry(context.track, agent);
    Release(entry);
    entry.newest = 0;
}

bool AgTrackIsPending(const AgContext& context, AgentId agent)
{
    return IdNumber(agent) < context.track.entries.size() && context.track.entries[IdNumber(agent)].isPending;
}

bool AgTrackIsOwned(const AgContext& context, AgentId agent)
{
    return AgTrackIsPending(context, agent) || context.track.lastCommanded == agent;
}

void AgTrackMoveTimes(AgContext& context, TimeMs serverShift, TimeMs shownShift)
{
    AgTrack& track = context.track;
    // Also those that no track needs any more: the ring reuses them by their age.
    for (AgSampleNumber number = track.first; number < track.next; ++number)
        FindSample(track, number)->time += serverShift;
    for (AgTrackEntry& entry : track.entries)
    {
        entry.aimTime += entry.isPending ? shownShift : serverShift;
        if (entry.isPending)
            for (AgSample* sample = FindSample(track, entry.newest); sample; sample = FindSample(track, sample->older))
                sample->time += shownShift - serverShift;
    }
}

void AgTrackSetConnection(MsgConn* connection)
{
    if (AgContext* context = AgGetContext())
        context->track.connection = connection;
}

void AgTrackRelease(AgentId agent)
{
    AgContext* context = AgGetContext();
    if (AgTrackEntry* entry = context ? FindEntry(context->track, agent) : nullptr)
        Release(*entry);
}

void AgTrackReturn(AgentId agent)
{
    const AgContext* context = AgGetContext();
    const AgAgent* server = context ? context->server.FindActive(agent) : nullptr;
    if (!server)
        return;
    AgTrackRelease(agent);
    Record(*server);
}

void AgTrackResync()
{
    AgContext* context = AgGetContext();
    if (!context)
        return;
    for (size_t id = 1; id < context->shown.agents.size(); ++id)
    {
        const auto agent = AgentId(static_cast<uint32_t>(id));
        AgAgent* shown = context->shown.FindActive(agent);
        const AgAgent* server = context->server.FindActive(agent);
        if (!shown || !server)
            continue;
        AgTrackEntry& entry = GetEntry(context->track, agent);
        Release(entry);
        // Whoever can't walk on yet, since its clock is behind, does so later by its track.
        if (!FindSample(context->track, entry.newest))
            Record(*server);
        CopyFrom(*shown, *server, agent != context->track.lastCommanded);
    }
}

void AgTrackLeave(AgentId agent)
{
    AgContext* context = AgGetContext();
    if (AgTrackEntry* entry = context ? FindEntry(context->track, agent) : nullptr)
        entry->isLeft = entry->isPending;
}
