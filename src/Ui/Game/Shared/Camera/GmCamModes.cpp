#include "Ui/Game/Shared/Camera/GmCamModes.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Engine/Map/Map.h"
#include "Messages/AgentTag.h"
#include "Text/TextNames.h"
#include "Ui/Frame/FrKey.h"
#include "Ui/Game/Shared/Camera/GmCam.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float NEAREST = 25, FARTHEST = 750;
constexpr float EYE_SHARE = 0.92f, LYING_SHARE = 0.33f;     // of the height of whoever is followed
constexpr float SETTLED = 0.25f;                            // seconds without the mouse

// Where and how somebody stands.
struct Anchor
{
    Vec3 target;
    Vec2 facing;
};
Anchor AnchorAt(AgentId agent, float share)
{
    Vec3 place = AvAgentGetPosition(agent);
    place.z -= share * AvAgentGetHeight(agent);
    return {place, AvAgentGetFacing(agent)};
}

// The player turned with keys after whatever moved the camera or the character by itself, or has done nothing of it yet: the
// camera then turns to whom the character fights.
bool HasSteered(const GmCamState& state)
{
    return state.since.input >= state.since.steer && state.since.actionMove >= state.since.steer;
}
bool HasSettled(const GmCamState& state)
{
    return state.since.input >= SETTLED && state.since.reset >= SETTLED;
}

void DragFreely(GmCamState& state, uint32_t buttons, const Vec2& move)
{
    state.SetFreePitch();
    state.Drag(buttons, move);
}
void WheelFreely(GmCamState& state, int32_t steps)
{
    state.SetFreePitch();
    state.Wheel(steps);
}

// The way that a mode starts with; nobody has looked anywhere yet after a reset.
float YawNow(const GmCamState& state, const Vec2& otherwise)
{
    const Vec3 direction = state.Direction();
    return direction.x == 0 && direction.y == 0 ? std::atan2(otherwise.y, otherwise.x)
                                                : std::atan2(direction.y, direction.x);
}
}

// --- Behind somebody ---

constinit const GmCamFollowStyle GM_CAM_FOLLOWS = {GM_CAM_RATE, true, true, false};
constinit const GmCamFollowStyle GM_CAM_STEERS = {8, true, false, true};
constinit const GmCamFollowStyle GM_CAM_AUTO_WALKS = {0.8f, false, false, true};

void GmCamera::SetFollowLimits()
{
    if (isFirstPerson)
        state.SetLimits(1, 2);
    else if (isHigh)
        state.SetLimits(400, 550);
    else
        state.SetLimits(NEAREST, FARTHEST);
}

GmCamFollow::GmCamFollow(GmCamera& camera, const GmCamFollowStyle& style) : m_style(&style)
{
    camera.state.RestoreOwnView();
    if (&style == &GM_CAM_FOLLOWS && HasSettled(camera.state))
        camera.state.SetYaw(CharCliGetOwnFacing());
}

void GmCamFollow::LeaveFirstPerson(GmCamera& camera, float seconds)
{
    constexpr float FAR_ENOUGH = 2, FORGETS = 0.5f;     // steps of the wheel, and those a second
    if (!camera.isFirstPerson || camera.wheelOut <= FAR_ENOUGH)
    {
        camera.wheelOut = std::max(camera.wheelOut - FORGETS * seconds, 0.0f);
        return;
    }
    camera.wheelOut = 0;
    camera.isFirstPerson = false;
    camera.SetFollowLimits();
    Wheel(camera, -1);
}

bool GmCamFollow::Update(GmCamera& camera, float seconds)
{
    if (!AvAgentIsValid(camera.agent))
        return false;
    GmCamState& state = camera.state;
    const bool isFollowing = m_style == &GM_CAM_FOLLOWS;
    if (m_style->turnsPlayer)
        LeaveFirstPerson(camera, seconds);
    const bool lies = isFollowing && AvCharGetFlags(camera.agent) & CHAR_STANDS_2;
    auto [target, facing] = AnchorAt(camera.agent, lies ? LYING_SHARE : EYE_SHARE);
    const Vec3 place = AvAgentGetPosition(camera.agent);
    if (camera.isHigh)
        target = {place.x + 150 * facing.x, place.y + 150 * facing.y, place.z - 180};
    else if (camera.isRaised)
        target = {place.x, place.y, place.z - 80};

    if (isFollowing)
    {
        const bool hasSteered = HasSteered(state);
        m_isAligned = state.IsBehindPlayer() || (hasSteered && m_isAligned);
        if (hasSteered && m_isAligned)
        {
            CharCliOwnSetFacing(facing);
            // Whoever runs up to somebody, too: those who walk by keys have a way of their own.
            if (CharCliOwnHasRecentTarget() || AvAgentGetVelocity(camera.agent) != Vec3())
                state.SetYaw(facing);
        }
    }
    else if (HasSettled(state) && m_style == &GM_CAM_AUTO_WALKS)
        state.SetYaw(facing);
    else if (HasSettled(state) && !state.isFreeLook)
        state.SetYaw(CharCliGetOwnFacing());

    constexpr float UNTOUCHED = 60, SPEED = 5, COMFORTABLE = 275;     // seconds, units a second, units
    if (m_style->zoomsBySelf && state.since.moveOrder >= UNTOUCHED && state.since.actionMove >= UNTOUCHED &&
        state.since.zoom == GM_CAM_UNSET && state.Distance() > COMFORTABLE)
        state.Zoom(std::max(COMFORTABLE - state.Distance(), -SPEED * seconds));

    camera.SetFollowLimits();
    state.Solve(seconds, m_style->rate, target, facing);
    return true;
}

void GmCamFollow::Drag(GmCamera& camera, uint32_t buttons, const Vec2& move)
{
    if (!m_style->turnsPlayer)
        return;
    camera.state.Drag(buttons, move);
    if (!camera.state.isFreeLook)
        camera.state.TurnPlayer();
}

void GmCamFollow::Wheel(GmCamera& camera, int32_t steps)
{
    if (!m_style->turnsPlayer)
        return;
    if (camera.isFirstPerson)
    {
        camera.wheelOut += static_cast<float>(std::max(-steps, 0));
        return;
    }
    camera.state.Wheel(steps);
    if (!m_style->firstPerson)
        return;
    camera.state.TurnPlayer();
    camera.isFirstPerson = camera.state.Distance() == NEAREST;
}

void GmCamFollow::Leave(GmCamera& camera)
{
    camera.state.SetLimits(NEAREST, FARTHEST);
}

// --- Two ---

GmCamPair::GmCamPair(GmCamera& camera)
{
    camera.state.RestoreOwnView();
    camera.state.SetLimits(NEAREST, FARTHEST);
}

bool GmCamPair::Update(GmCamera& camera, float seconds)
{
    if (!AvAgentIsValid(camera.agent))
        return false;
    constexpr float BESIDE = -0.2007129f;
    GmCamState& state = camera.state;
    Anchor own = AnchorAt(camera.agent, EYE_SHARE);
    const bool hasSteered = HasSteered(state);
    m_isAligned = state.IsBehindPlayer() || (hasSteered && m_isAligned);

    std::vector<AgentId> partners = AvEnumAgents(FILTER_NPCS);
    std::erase_if(partners, [](AgentId agent) { return AgGetAgentTag(agent) != TAG_PEACEFUL; });
    if (partners.empty())
        partners = AvEnumAgents(FILTER_ENEMIES);
    if (partners.empty())
    {
        if (hasSteered && m_isAligned)
            CharCliOwnSetFacing(own.facing);
        state.SetLimits(NEAREST, FARTHEST);
        state.Solve(seconds, GM_CAM_RATE, own.target, own.facing);
        return true;
    }
    Vec3 partner = AvAgentGetPosition(partners.front());
    partner.z -= EYE_SHARE * AvAgentGetHeight(camera.agent);
    const Vec3 way = partner - own.target;
    const Vec2 facing = {std::cos(BESIDE) * way.x - std::sin(BESIDE) * way.y,
                         std::cos(BESIDE) * way.y + std::sin(BESIDE) * way.x};
    if (hasSteered && HasSettled(state))
        state.SetYaw(facing);
    state.SetLimits(600, 800);
    state.Solve(seconds, GM_CAM_RATE, own.target + way / 2, facing);
    return true;
}

void GmCamPair::Drag(GmCamera& camera, uint32_t buttons, const Vec2& move)
{
    DragFreely(camera.state, buttons, move);
}
void GmCamPair::Wheel(GmCamera& camera, int32_t steps)
{
    WheelFreely(camera.state, steps);
}

// --- Cinematics ---

bool GmCamCinematic::Update(GmCamera& camera, float seconds)
{
    constexpr float RATE = 10;
    const CiCliCamera scene = CiCliGetCamera(seconds);
    hasEnded = scene.hasEnded;
    if (scene.angle <= 0)
        return false;     // it has told nothing yet
    GmCamState& state = camera.state;
    const Vec3 behind = {2 * scene.target.x - scene.eye.x, 2 * scene.target.y - scene.eye.y, scene.eye.z};
    if (!scene.isMoving)
    {
        state.eye.Jump(scene.eye);
        state.mirror.Jump(behind);
        state.target.Jump(scene.target);
        state.angle = scene.angle;
        return true;
    }
    state.eye.Orbit(seconds, scene.eye, scene.target);
    state.mirror.Orbit(seconds, behind, scene.target);
    if (!state.target.JumpIfFar(scene.target))
        state.target.Approach(seconds, RATE, scene.target);
    state.angle = std::lerp(state.angle, scene.angle, std::min(seconds * RATE, 1.0f));
    return true;
}

// --- Round the dead ---

GmCamOrbit::GmCamOrbit(GmCamera& camera)
{
    const Vec2 facing = AvAgentGetFacing(camera.agent);
    const float yaw = YawNow(camera.state, facing), faced = std::atan2(facing.y, facing.x);
    m_sign = (yaw < faced) == (std::abs(faced - yaw) < PI) ? 1.0f : -1.0f;
    camera.state.SetLimits(150, FARTHEST);
    camera.state.SetPitchCurve(PI / 12, PI / 4, 150, 700);
    camera.state.SetHeight(0);
    camera.state.SetView(yaw, 700);
}

bool GmCamOrbit::Update(GmCamera& camera, float seconds)
{
    if (!AvAgentIsValid(camera.agent))
        return false;
    constexpr float RADIANS_PER_SECOND = 0.04f, RISE = 100, RATE = 0.2f;
    const Anchor anchor = AnchorAt(camera.agent, 0);
    if (m_isOrbiting)
        camera.state.Turn(seconds * m_sign * RADIANS_PER_SECOND);
    const bool isDead = AvCharGetFlags(camera.agent) & CHAR_DEAD;
    const float wanted = isDead ? 0 : -EYE_SHARE * AvAgentGetHeight(camera.agent);
    m_height += std::clamp(wanted - m_height, -RISE * seconds, RISE * seconds);
    camera.state.SetHeight(m_height);
    camera.state.Solve(seconds, RATE, anchor.target, anchor.facing);
    return true;
}

void GmCamOrbit::Drag(GmCamera& camera, uint32_t buttons, const Vec2& move)
{
    m_isOrbiting = false;
    DragFreely(camera.state, buttons, move);
}
void GmCamOrbit::Wheel(GmCamera& camera, int32_t steps)
{
    m_isOrbiting = false;
    WheelFreely(camera.state, steps);
}

void GmCamOrbit::Leave(GmCamera& camera)
{
    camera.state.SetHeight(0);
    camera.state.SetLimits(NEAREST, FARTHEST);
}

// --- Free flight ---

namespace
{
enum FlightKeys : uint32_t
{
    FORWARD = 0x1,
    BACK = 0x2,
    LEFT = 0x4,
    RIGHT = 0x8,
    UP = 0x10,
    DOWN = 0x20,
    PRINT = 0x40,
    TURN_LEFT = 0x80,
    TURN_RIGHT = 0x100,
    PITCH_UP = 0x200,
    PITCH_DOWN = 0x400,
    MOVES = 0x3F,
    TURNS = 0x780
};
struct FlightKey
{
    uint32_t key, on, off;     // the opposite ends
    float speed = 1;           // that each press multiplies
    bool isOnlyHeard = false;
};
constexpr FlightKey FLIGHT_KEYS[] = {
    {'W', FORWARD, BACK},           {'A', LEFT, RIGHT},
    {'S', BACK, FORWARD},           {'D', RIGHT, LEFT},
    {'Q', TURN_LEFT, TURN_RIGHT},   {'E', TURN_RIGHT, TURN_LEFT},
    {'2', PITCH_UP, PITCH_DOWN},    {'Z', PITCH_DOWN, PITCH_UP},
    {KEY_PAGE_UP, UP, DOWN},        {KEY_PAGE_DOWN, DOWN, UP},
    {KEY_ALT, PRINT, 0, 1, true},   {KEY_MINUS, 0, 0, 0.75f},
    {KEY_EQUALS, 0, 0, 1.3333334f},
};

// They outlast the flight: a key that is still held counts when the next one begins.
struct
{
    uint32_t keys = 0;
    float speed = 1;
} s_flight;

const FlightKey* FindFlightKey(uint32_t key)
{
    const auto* found = std::ranges::find(FLIGHT_KEYS, key, &FlightKey::key);
    return found == std::end(FLIGHT_KEYS) ? nullptr : found;
}

void PrintPlace(const GmCamState& state)
{
    constexpr float DEGREES = 180 / PI;
    const Vec3 target = state.target.now, eye = state.eye.now, way = target - eye;
    const float distance = std::sqrt(Vec3LengthSquared(way));
    float yaw = (std::atan2(way.y, way.x) - PI) * DEGREES;
    if (yaw < 0)
        yaw += 360;
    const float pitch = distance > 0 ? std::asin(way.z / distance) * DEGREES : 0;
    char16_t line[256];
    StrPrintfW(line, std::size(line),
               u"TargetPos: (%.0f, %.0f, %.0f)    CameraPos: (%.0f, %0.f, %0.f)    Angle: (%.0f, %.0f)    "
               u"ViewDistance: (%.0f)    Fov: (%.0f)",
               target.x, target.y, target.z, eye.x, eye.y, eye.z, yaw, pitch, distance, state.angle * DEGREES);
    CommCliShowText(CHAT_GAME, {TEXT_STRING, Lit1(line)});
}
}

void GmCamBindFreeKeys(FrameId frame)
{
    for (const FlightKey& key : FLIGHT_KEYS)
        FrKeyBind(frame, key.key, FR_KEY_ANY);
}

bool GmCamFreeKeyDown(uint32_t key)
{
    const FlightKey* found = FindFlightKey(key);
    if (!found)
        return false;
    s_flight.keys = (s_flight.keys | found->on) & ~found->off;
    s_flight.speed *= found->speed;
    return !found->isOnlyHeard;
}

bool GmCamFreeKeyUp(uint32_t key)
{
    const FlightKey* found = FindFlightKey(key);
    if (!found)
        return false;
    s_flight.keys &= ~found->on;
    return found->on && !found->isOnlyHeard;
}

GmCamFlight::GmCamFlight(GmCamera& camera)
{
    constexpr uint32_t FAR = 1;
    m_place = camera.state.eye.IsSet() ? camera.state.eye.now : GmCamGetView().eye;
    camera.state.SetHeight(0);
    camera.state.RestoreOwnView();
    camera.state.clearance = GmCamClearance::NONE;
    MapSetTerrainRange(FAR);
}

bool GmCamFlight::Update(GmCamera& camera, float seconds)
{
    constexpr float TURN = PI / 3600, CLIMB = 0.2f;
    constexpr float SLOWEST = 50, FASTEST = 5000, GAIN = 1750, LOSS = 3500;
    GmCamState& state = camera.state;
    const uint32_t keys = s_flight.keys;
    const auto axis = [&](uint32_t plus, uint32_t minus)
    { return static_cast<float>((keys & plus) != 0) - static_cast<float>((keys & minus) != 0); };
    if (keys & (TURN_LEFT | TURN_RIGHT))
        state.Turn(axis(TURN_LEFT, TURN_RIGHT) * m_turnSpeed * seconds * TURN, GmCamSnap::YES);
    if (keys & (PITCH_UP | PITCH_DOWN))
        state.Pitch(axis(PITCH_UP, PITCH_DOWN) * m_turnSpeed * seconds * TURN, GmCamSnap::YES);

    const Vec3 ahead = Vec3NormalizeTo(state.Direction());
    const float step = m_speed * seconds;
    m_place += ahead * (axis(FORWARD, BACK) * step);
    m_place += Vec3{-ahead.y, ahead.x, 0} * (axis(LEFT, RIGHT) * step);
    m_place.z -= axis(UP, DOWN) * CLIMB * step;
    const auto accelerate = [&](float& speed, bool isHeld)
    {
        const float factor = s_flight.speed;
        speed = isHeld ? std::min(speed + GAIN * factor * seconds, FASTEST * factor)
                       : std::max(speed - LOSS * factor * seconds, SLOWEST * factor);
    };
    accelerate(m_speed, keys & MOVES);
    accelerate(m_turnSpeed, keys & TURNS);

    state.SetLimits(NEAREST, FARTHEST);
    if (keys & PRINT && !m_hasPrinted)
        PrintPlace(state);
    m_hasPrinted = keys & PRINT;
    state.Solve(seconds, GM_CAM_RATE, m_place, {1, 0});
    return true;
}

void GmCamFlight::Drag(GmCamera& camera, uint32_t buttons, const Vec2& move)
{
    camera.state.Drag(buttons, move);
    if (!camera.state.isFreeLook)
        camera.state.TurnPlayer();
}
void GmCamFlight::Wheel(GmCamera& camera, int32_t steps)
{
    camera.state.Wheel(steps);
    camera.state.TurnPlayer();
}

void GmCamFlight::Leave(GmCamera& camera)
{
    constexpr uint32_t USUAL = 0;
    MapSetTerrainRange(USUAL);
    camera.state.clearance = GmCamClearance::CLOSE;
}

// --- Watching ---

namespace
{
constexpr float OVER_GROUND = 100;
constexpr Vec2 NORTH = {0, 1};
}

GmCamObserver::GmCamObserver(GmCamera& camera, const Range& range) : m_agent(camera.agent)
{
    GmCamState& state = camera.state;
    state.SetLimits(range.leastDistance, range.mostDistance);
    state.clearance = GmCamClearance::HIGH;
    if (state.HasOwnView())
    {
        state.SetPitchCurve(range.nearPitch, range.farPitch, range.leastDistance, range.mostDistance);
        state.SetHeight(0);
        state.SetView(YawNow(state, NORTH), range.distance);
    }
    Vec3 spot = AvAgentGetPosition(m_agent);
    if (m_agent == AgentId{})
        if (const CharCliMarker* marker = CharCliMarkerGet(camera.marker))
            spot = {marker->place.x, marker->place.y, MapGetAltitude(marker->place)};
    spot.z -= OVER_GROUND;
    m_focus = {state.target.IsSet() ? state.target.now : spot, spot};
}

GmCamObserver::GmCamObserver(GmCamera& camera) : GmCamObserver(camera, Range{150, 1400, PI / 12, PI / 5, 700})
{
}

bool GmCamObserver::Update(GmCamera& camera, float seconds)
{
    constexpr float RATE = 2.5f;
    if (m_agent != AgentId{} && !AvAgentIsValid(m_agent))
        return false;
    Vec3 goal = m_focus.goal;
    if (m_agent != AgentId{})
    {
        goal = AvAgentGetPosition(m_agent);
        goal.z -= OVER_GROUND;
    }
    m_focus.Approach(seconds, RATE, goal);
    camera.state.Solve(seconds, GM_CAM_RATE, m_focus.now, NORTH);
    return true;
}

void GmCamObserver::Leave(GmCamera& camera)
{
    camera.state.SetLimits(NEAREST, FARTHEST);
    camera.state.clearance = GmCamClearance::CLOSE;
}

GmCamDirector::GmCamDirector(GmCamera& camera) : GmCamObserver(camera, Range{500, 2250, PI / 8, PI / 4, 500})
{
}

namespace
{
constexpr float CROWD = 168;
constexpr uint32_t FIGHTERS = FILTER_ENEMIES | FILTER_NPCS;

// The middle of those who stand around, or the place itself. A tag leaves one side out.
Vec3 CrowdAround(const Vec3& centre, float inner, float outer, std::optional<uint32_t> without)
{
    Vec3 sum;
    float count = 0;
    for (const AgentId agent : AvQueryRect(RectAround({centre.x, centre.y}, outer), FIGHTERS))
    {
        const Vec3 place = AvAgentGetPosition(agent);
        const float away = std::hypot(place.x - centre.x, place.y - centre.y);
        if (away < inner || away > outer || (without && AgGetAgentTag(agent) == *without))
            continue;
        sum += place;
        ++count;
    }
    return count > 0 ? sum / count : centre;
}
}

bool GmCamDirector::Update(GmCamera& camera, float seconds)
{
    if (m_agent != AgentId{} && !AvAgentIsValid(m_agent))
        return false;
    constexpr float INNER = 1000, OUTER = 2000;
    const bool isAgent = m_agent != AgentId{};
    Vec3 crowd = CrowdAround(isAgent ? AvAgentGetPosition(m_agent) : m_focus.goal, 0, CROWD, {});
    if (crowd != m_focus.goal)
        crowd.z -= OVER_GROUND;
    const Vec3 opponents =
        CrowdAround(crowd, INNER, OUTER, isAgent ? std::optional(AgGetAgentTag(m_agent)) : std::nullopt);
    Lead(camera, seconds, crowd, opponents);

    const bool isThere = Vec3LengthSquared(m_focus.now - crowd) <= CROWD * CROWD;
    m_followSpeed = std::clamp(m_followSpeed + (isThere ? -seconds : seconds), 0.0f, 2.0f);
    const float view = 0.002f * camera.state.Distance();
    m_focus.Approach(seconds, m_followSpeed * 0.8f, crowd, 300 * std::min(view * view, 6.0f));
    camera.state.Solve(seconds, GM_CAM_RATE, m_focus.now, NORTH);
    return true;
}

// Turns towards the opponents, and takes in more while the crowd is far away. The player's own hand has a few seconds.
void GmCamDirector::Lead(GmCamera& camera, float seconds, const Vec3& crowd, const Vec3& opponents)
{
    constexpr float FAR = 1000, LEAD = 600, EIGHTH = PI / 4;
    constexpr float LOST = 2000, WIDE = 2250, CLOSE = 500;
    constexpr float CALM = PI / 16, HANDS_OFF = 2, HANDED_OVER = 7;
    GmCamState& state = camera.state;
    Vec2 look = {crowd.x, crowd.y};
    if (const Vec2 way = {opponents.x - crowd.x, opponents.y - crowd.y}; Vec2LengthSquared(way) > FAR * FAR)
    {
        const float angle = std::round(std::atan2(way.y, way.x) / EIGHTH) * EIGHTH;
        look += LEAD * Vec2{std::cos(angle), std::sin(angle)};
    }
    const float distance = Vec3LengthSquared(m_focus.now - crowd) >= LOST * LOST ? WIDE : CLOSE;
    const Vec3 eye = state.eye.IsSet() ? state.eye.now : m_focus.now;
    const float yaw = state.Yaw() == GM_CAM_UNSET ? std::atan2(NORTH.y, NORTH.x) : state.Yaw();
    const float turn = std::remainder(std::atan2(look.y - eye.y, look.x - eye.x) - yaw, 2 * PI);
    m_turnSpeed = std::clamp(m_turnSpeed + (std::abs(turn) <= CALM ? -seconds : seconds), 0.0f, 2.0f);
    const float idle = state.since.input;
    const float share = idle >= HANDED_OVER ? 1 : std::max(idle - HANDS_OFF, 0.0f) / (HANDED_OVER - HANDS_OFF);
    const float part = std::min(1.0f, share * seconds);
    const float pitch = state.PitchFor(distance) - state.PitchWanted();
    state.Turn(std::min(1.0f, share * m_turnSpeed * seconds) * turn);
    state.Pitch(part * pitch);
    state.Zoom(part * (distance - state.Distance()));
}
