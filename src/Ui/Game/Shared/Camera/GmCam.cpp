#include "Ui/Game/Shared/Camera/GmCam.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Random.h"
#include "Client/Character/ChCli.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Shared/Camera/GmCamModes.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{
// --- Shakes: jolts that have nothing to do with each other, or a curve through random points ---

class Shake
{
public:
    // One of no strength, or no time, ends the one before.
    void Start(float amplitude, float seconds)
    {
        if (!std::isfinite(amplitude) || !std::isfinite(seconds))
            return;
        m_amplitude = std::max(amplitude, 0.0f);
        m_seconds = std::max(seconds, 0.0f);
    }
    void StartSmooth(float amplitude, float period, float seconds)
    {
        constexpr float SHORTEST = 0.001f;
        if (!std::isfinite(period) || !std::isfinite(amplitude) || !std::isfinite(seconds))
            return;
        m_curve = {amplitude, period > 0 ? std::max(period, SHORTEST) : 0};
        for (Vec3& point : m_curve.points)
            point = Jolt(amplitude);
        m_amplitude = 0;
        m_seconds = std::max(seconds, 0.0f);
    }

    void Update(float seconds)
    {
        m_seconds = std::max(m_seconds - seconds, 0.0f);
        if (m_seconds == 0)
            m_curve = {};
        else if (m_curve.period > 0)
            m_curve.Advance(seconds);
    }
    Vec3 Offset() const { return m_seconds == 0 ? Vec3() : m_curve.period > 0 ? m_curve.Value() : Jolt(m_amplitude); }

private:
    static Vec3 Jolt(float amplitude)
    {
        const auto component = [&]
        { return (static_cast<float>(RandomEffectNext()) / RANDOM_EFFECT_MAX - 0.5f) * amplitude; };
        const float x = component(), y = component();
        return {x, y, component()};
    }

    // Passes through the middle point at phase 0 and the last one at 1.
    struct Curve
    {
        float amplitude = 0, period = 0, phase = 0;
        std::array<Vec3, 3> points{};

        void Advance(float seconds)
        {
            phase += seconds / period;
            const float whole = std::floor(phase);
            phase -= whole;
            for (int i = 0; i < static_cast<int>(std::min(whole, 3.0f)); ++i)
                points = {points[1], points[2], Jolt(amplitude)};
        }
        Vec3 Value() const
        {
            const float t = phase, t2 = t * t, t3 = t2 * t;
            return points[0] * (0.75f * t2 - 0.25f * t3 - 0.5f * t) + points[1] * (1 - 1.5f * t2 + 0.5f * t3) +
                   points[2] * (0.5f * t + 0.75f * t2 - 0.25f * t3);
        }
    };

    float m_seconds = 0;     // that are left
    float m_amplitude = 0;
    Curve m_curve;
};

// --- The camera ---

enum class Mode : uint8_t
{
    NONE,
    FOLLOW,
    STEER,
    AUTO_WALK,
    PAIR,
    ORBIT,
    CINEMATIC,
    OBSERVER,
    DIRECTOR,
    FLIGHT
};
constexpr struct
{
    GmCamRequest request;
    Mode mode;
} RULES[] = {
    // the first that is requested
    {GmCamRequest::FREE_FLIGHT, Mode::FLIGHT},  {GmCamRequest::DIRECTOR, Mode::DIRECTOR},
    {GmCamRequest::OBSERVER, Mode::OBSERVER},   {GmCamRequest::CINEMATIC, Mode::CINEMATIC},
    {GmCamRequest::ORBIT, Mode::ORBIT},         {GmCamRequest::PAIR, Mode::PAIR},
    {GmCamRequest::AUTO_WALK, Mode::AUTO_WALK}, {GmCamRequest::WALKING, Mode::STEER},
};

struct State
{
    GmCamera camera;
    std::array<bool, size_t(GmCamRequest::COUNT)> requests{};
    Mode mode = Mode::FOLLOW;     // that was chosen
    GmCamAnyMode rules;           // none until somebody is followed
    bool isUpdating = false;      // the rules, which can't be replaced meanwhile
    bool isStale = false;         // the rules are replaced right after their update
    bool isLookingBack = false;
    Shake shake;

    GmCamView view = {{-400, 0, -180}, {0, 0, -80}, GM_CAM_ANGLE};
    Vec3 ahead = {400, 0, 100};     // from the eye that doesn't look back

    AgentId faded{};     // who stands in the way of the eye
    uint32_t opacity = 255;
};
State s_cam;

// Calls the way that rules now, if there is one.
template <typename Call>
bool WithMode(Call call)
{
    return std::visit(
        [&](auto& mode)
        {
            if constexpr (std::is_same_v<std::remove_cvref_t<decltype(mode)>, std::monostate>)
                return false;
            else
                return call(mode), true;
        },
        s_cam.rules);
}

Mode ChooseMode()
{
    for (const auto& rule : RULES)
        if (s_cam.requests[size_t(rule.request)])
            return rule.mode;
    return Mode::FOLLOW;
}

void EndMode()
{
    WithMode([](auto& mode) { mode.Leave(s_cam.camera); });
    s_cam.rules = {};
}

void Rebuild()
{
    if (s_cam.isUpdating)
    {
        s_cam.isStale = true;
        return;
    }
    EndMode();
    GmCamera& camera = s_cam.camera;
    const bool isWatching = s_cam.mode == Mode::OBSERVER || s_cam.mode == Mode::DIRECTOR;
    if (isWatching && camera.agent == AgentId{} && !camera.marker)
        return;
    const bool isSeen = AvAgentIsValid(camera.agent);
    GmCamAnyMode& rules = s_cam.rules;
    if (s_cam.mode == Mode::FLIGHT)
        rules.emplace<GmCamFlight>(camera);
    else if (s_cam.mode == Mode::OBSERVER)
        rules.emplace<GmCamObserver>(camera);
    else if (s_cam.mode == Mode::DIRECTOR)
        rules.emplace<GmCamDirector>(camera);
    else if (s_cam.mode == Mode::CINEMATIC && isSeen)
        rules.emplace<GmCamCinematic>();
    else if (s_cam.mode == Mode::ORBIT && isSeen)
        rules.emplace<GmCamOrbit>(camera);
    else if (s_cam.mode == Mode::PAIR && isSeen)
        rules.emplace<GmCamPair>(camera);
    else if (s_cam.mode == Mode::STEER && isSeen)
        rules.emplace<GmCamFollow>(camera, GM_CAM_STEERS);
    else if (s_cam.mode == Mode::AUTO_WALK && isSeen)
        rules.emplace<GmCamFollow>(camera, GM_CAM_AUTO_WALKS);
    else
        rules.emplace<GmCamFollow>(camera, GM_CAM_FOLLOWS);
}

// --- The view ---

bool IsInWorld(const Vec3& point)
{
    constexpr float FARTHEST = 1'000'000;     // servers may send people anywhere
    return std::abs(point.x) < FARTHEST && std::abs(point.y) < FARTHEST && std::abs(point.z) < FARTHEST;
}

// One that looks straight down has no upper side, so the last one stays.
void StoreView()
{
    const GmCamState& state = s_cam.camera.state;
    const Vec3 offset = s_cam.shake.Offset();
    const Vec3 eye = (s_cam.isLookingBack ? state.mirror.now : state.eye.now) + offset;
    const Vec3 target = state.target.now + offset;
    s_cam.ahead = state.Direction();
    s_cam.view.angle = state.angle;
    if ((eye.x == target.x && eye.y == target.y) || !IsInWorld(eye) || !IsInWorld(target))
        return;
    s_cam.view.eye = eye;
    s_cam.view.target = target;
}

void FadeTo(AgentId agent, uint32_t opacity)
{
    if (agent == s_cam.faded && opacity == s_cam.opacity)
        return;
    if (s_cam.faded != agent && AvAgentIsValid(s_cam.faded))
    {
        AvSetOpacityLevel(s_cam.faded, 255);
        CharCliOwnEnableTurn(false);
    }
    if (AvAgentIsValid(agent))
    {
        AvSetOpacityLevel(agent, opacity);
        CharCliOwnEnableTurn(opacity == 0);
    }
    s_cam.faded = agent;
    s_cam.opacity = opacity;
}

// Whoever is looked at from within isn't seen.
void FadeNearEye()
{
    constexpr float GONE = 55, WHOLE = 65;
    const float distance = std::sqrt(Vec3LengthSquared(s_cam.view.target - s_cam.view.eye));
    if (distance >= WHOLE)
        return FadeTo({}, 255);
    const float part = std::max(distance - GONE, 0.0f) / (WHOLE - GONE);
    FadeTo(AvGetViewAgent(), static_cast<uint32_t>(std::lround(part * 255)));
}

bool IsPairEffect(SkillId skill)
{
    const uint32_t id = IdNumber(skill), map = IdNumber(MsCliGetMapId());
    return map >= 686 && map <= 688 && ((id >= 2310 && id <= 2327) || (id >= 2401 && id <= 2408) || id == 2410);
}
}

// --- Requests ---

void GmCamSetRequest(GmCamRequest request, bool on)
{
    if (!ED_CHECK(request < GmCamRequest::COUNT))
        return;
    s_cam.requests[size_t(request)] = on;
    if (const Mode mode = ChooseMode(); mode != s_cam.mode)
    {
        s_cam.mode = mode;
        Rebuild();
    }
}

bool GmCamGetRequest(GmCamRequest request)
{
    return ED_CHECK(request < GmCamRequest::COUNT) && s_cam.requests[size_t(request)];
}

// --- Its view ---

void GmCamReset()
{
    EndMode();
    FadeTo({}, 255);
    s_cam.requests = {};
    s_cam.mode = Mode::FOLLOW;
    s_cam.camera.agent = {};
    s_cam.camera.marker = 0;
    s_cam.camera.isHigh = s_cam.camera.isRaised = false;
    s_cam.camera.state.Reset();
    s_cam.isLookingBack = false;
    s_cam.shake = {};
}

void GmCamFollowAgent(AgentId agent)
{
    s_cam.camera.marker = 0;
    s_cam.camera.agent = agent;
    Rebuild();
}

void GmCamFollowMarker(uint32_t marker)
{
    s_cam.camera.agent = {};
    s_cam.camera.marker = marker;
    Rebuild();
}

void GmCamForgetAgent(AgentId agent)
{
    if (agent == AgentId{} || agent != s_cam.camera.agent)
        return;
    s_cam.camera.agent = {};
    if (s_cam.mode != Mode::CINEMATIC)
        Rebuild();
}

const GmCamView& GmCamUpdate(float seconds)
{
    s_cam.shake.Update(seconds);
    bool hasView = false;
    s_cam.isUpdating = true;     // a scene that ends tells so, and then somebody else rules
    WithMode([&](auto& mode) { hasView = mode.Update(s_cam.camera, seconds); });
    s_cam.isUpdating = false;
    if (!std::holds_alternative<GmCamCinematic>(s_cam.rules))
        CiCliGetCamera(seconds);     // a scene that nobody sees ends, too
    if (hasView)
    {
        StoreView();
        if (s_cam.camera.isHigh)
            FadeTo({}, 255);
        else
            FadeNearEye();
    }
    if (const auto* scene = std::get_if<GmCamCinematic>(&s_cam.rules); scene && scene->hasEnded)
        GmCamSetRequest(GmCamRequest::CINEMATIC, false);
    if (std::exchange(s_cam.isStale, false))
        Rebuild();
    return s_cam.view;
}

const GmCamView& GmCamGetView()
{
    return s_cam.view;
}

Vec3 GmCamGetViewDirection(bool looksBack)
{
    return looksBack && s_cam.isLookingBack ? s_cam.view.target - s_cam.view.eye : s_cam.ahead;
}

const GmCamView& GmCamLoadView(const Vec2& place, float heading)
{
    constexpr float PITCH = 0.224f, DISTANCE = 400, HEIGHT = 80;
    const Rect map = MapGetRect();
    const Vec2 on = {std::clamp(place.x, map.x0, map.x1), std::clamp(place.y, map.y0, map.y1)};     // as servers say it
    const Vec3 target = {on.x, on.y, MapQueryTerrainAltitude(on) - HEIGHT};
    s_cam.ahead =
        DISTANCE * Vec3{std::cos(heading) * std::cos(PITCH), std::sin(heading) * std::cos(PITCH), std::sin(PITCH)};
    s_cam.view = {target - s_cam.ahead, target, GM_CAM_ANGLE};
    return s_cam.view;
}

// --- What the player does ---

void GmCamDrag(uint32_t buttons, Vec2 move)
{
    if (s_cam.camera.state.invertsY)
        move.y = -move.y;
    WithMode([&](auto& mode) { mode.Drag(s_cam.camera, buttons, move); });
    s_cam.camera.state.since.input = 0;
}

void GmCamWheel(int32_t steps)
{
    WithMode([&](auto& mode) { mode.Wheel(s_cam.camera, steps); });
    s_cam.camera.state.since.input = 0;
}

void GmCamSetFreeLook(bool on)
{
    s_cam.camera.state.isFreeLook = on;
}
bool GmCamIsFreeLook()
{
    return s_cam.camera.state.isFreeLook;
}
void GmCamSetInvertY(bool on)
{
    s_cam.camera.state.invertsY = on;
}
void GmCamSetLookBehind(bool on)
{
    s_cam.isLookingBack = on && (s_cam.isLookingBack || !GmCamGetRequest(GmCamRequest::FREE_FLIGHT));
}

void GmCamNoteSteer()
{
    s_cam.camera.state.since.steer = 0;
}
void GmCamNoteActionMove()
{
    s_cam.camera.state.since.actionMove = 0;
}
void GmCamNoteMoveOrder()
{
    s_cam.camera.state.since.moveOrder = 0;
}

// --- What happens around it ---

namespace
{
void ShakeFromAfar(float amplitude, float distance, float seconds)
{
    constexpr float FADES_PER_UNIT = 0.0032f;
    if (const float left = amplitude - FADES_PER_UNIT * distance; left > 0)
        GmCamShake(left, seconds);
}
}

void GmCamShake(float amplitude, float seconds)
{
    s_cam.shake.Start(amplitude, seconds);
}

void GmCamShakeSmooth(float amplitude, float period, float seconds)
{
    s_cam.shake.StartSmooth(amplitude, period, seconds);
}

void GmCamShakeFrom(AgentId agent, float amplitude, float seconds)
{
    const AgentId viewed = AvGetViewAgent();
    if (!AvAgentIsValid(viewed) || !AvAgentIsValid(agent))
        return;
    const Vec3 way = AvAgentGetPosition(agent) - AvAgentGetPosition(viewed);
    ShakeFromAfar(amplitude, std::sqrt(Vec3LengthSquared(way)), seconds);
}

void GmCamShakeFrom(const PathPos& place, float amplitude, float seconds)
{
    const AgentId viewed = AvGetViewAgent();
    if (!AvAgentIsValid(viewed))
        return;
    const Vec3 from = AvAgentGetPosition(viewed);
    ShakeFromAfar(amplitude, std::hypot(place.x - from.x, place.y - from.y), seconds);
}

void GmCamEffectsChanged()
{
    constexpr SkillId HIGH{2504}, RAISED{3401};
    bool isHigh = false, isRaised = false, isPair = false;
    for (const BuffTarget& buff : CharCliBuffEnumTarget(CharCliPlayerGetAgent()))
    {
        isHigh |= buff.skill == HIGH;
        isRaised |= buff.skill == RAISED;
        isPair |= IsPairEffect(buff.skill);
    }
    s_cam.camera.isHigh = isHigh;
    s_cam.camera.isRaised = isRaised;
    GmCamSetRequest(GmCamRequest::PAIR, isPair);
}
