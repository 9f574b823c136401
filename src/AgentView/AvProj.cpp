#include "AgentView/AvProj.h"

#include "AgentView/AvSound.h"
#include "AgentView/AvStreak.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr size_t MOST_FLYING = 500;     // in no fight as many
constexpr float NEAREST = 12, FARTHEST = 5000;
constexpr float USUAL_FALL = 720, STEEPEST_FALL = 7200, FASTEST_RISE = 5000;
constexpr float STRAIGHT_FLIGHT = 0.25f;     // seconds; shorter ones clear nothing
constexpr float LATE = 1;                    // nobody hears an impact that is so long ago
constexpr ModelSequenceId SEQUENCE_FLIGHT{0xF60D3909};

struct Projectile
{
    AvArc arc;
    float duration, elapsed;
    uint32_t flags, streak;
    Owned<HModel> model;
};

struct State
{
    std::vector<Projectile> flying;
    std::vector<Vec3> ground;     // keeps its room
};
State s_state;

void Place(const Projectile& projectile, float seconds)
{
    Vec3 forward = Vec3NormalizeTo(projectile.arc.VelocityAt(seconds));
    if (projectile.flags & PROJ_BACKWARDS)
        forward = -forward;
    const Vec3 up = Vec3NormalizeTo(
        {forward.x * forward.z, forward.y * forward.z, -(forward.x * forward.x + forward.y * forward.y)});
    ModelSetDirections(projectile.model.get(), projectile.arc.At(seconds), forward, up);
}

// False when it has arrived.
bool Fly(Projectile& projectile, std::vector<HGrModel>& models, float seconds)
{
    const bool isFirst = projectile.elapsed == 0;
    projectile.elapsed += seconds;
    const float left = projectile.duration - projectile.elapsed;
    HModel model = projectile.model.get();
    if (left < 0)
    {
        if (left > -LATE)
            AvSoundPlayModelSlot(model, SOUND_IMPACT, projectile.arc.At(projectile.duration), false);
        return false;
    }
    Place(projectile, projectile.elapsed);
    ModelAnimate(model, &models, seconds);
    if (isFirst && projectile.streak)
        AvStreakCreate(projectile.streak, model, left);
    return true;
}
}

std::optional<AvArc> AvProjPlan(const Vec3& from, const Vec3& to, float seconds, std::span<const Vec3> ground)
{
    const Vec2 way = {to.x - from.x, to.y - from.y};
    const float length = std::sqrt(Vec2LengthSquared(way));
    const float speed = length / seconds;
    if (!(speed > 0))
        return std::nullopt;

    // It never ends below the ground.
    float end = to.z - from.z;
    if (!ground.empty())
        end = std::min(end, ground.back().z - from.z);
    AvArc arc{.start = from, .velocity = {way.x / seconds, way.y / seconds, 0}, .fall = USUAL_FALL};
    const auto aim = [&] { arc.velocity.z = end / seconds - seconds * arc.fall; };
    aim();
    if (seconds > STRAIGHT_FLIGHT && ground.size() > 2)
        for (const Vec3& point : ground.subspan(1, ground.size() - 2))
        {
            const float distance = std::sqrt(Vec2LengthSquared({point.x - from.x, point.y - from.y}));
            const float height = point.z - from.z, passes = distance / speed;
            const float divisor = seconds * distance * (distance - length);
            if (passes * (arc.fall * passes + arc.velocity.z) <= height || divisor == 0)
                continue;
            arc.fall = std::min(speed * (seconds * speed * height - distance * end) / divisor, STEEPEST_FALL);
            aim();
        }
    const bool isPossible = std::abs(arc.fall) <= STEEPEST_FALL && std::abs(arc.velocity.z) <= FASTEST_RISE;
    return isPossible ? std::optional(arc) : std::nullopt;
}

bool AvProjLaunch(FileId file, const Vec3& from, const Vec3& to, float seconds, uint32_t flags, uint32_t streak)
{
    const float squared = Vec2LengthSquared({to.x - from.x, to.y - from.y});
    const bool isInRange = squared >= NEAREST * NEAREST && squared <= FARTHEST * FARTHEST;
    const bool isInTime = seconds > 0 && seconds < PROJ_LONGEST_FLIGHT;
    if (s_state.flying.size() >= MOST_FLYING || !isInTime || file == FILE_ID_NONE || !isInRange || !ModelPreload(file))
        return false;
    std::vector<Vec3>& ground = s_state.ground;
    ground.clear();
    if (!MapQueryTerrainLine({from.x, from.y}, {to.x, to.y}, ground))
        ground.clear();
    const std::optional<AvArc> arc = AvProjPlan(from, to, seconds, ground);
    if (!arc)
        return false;
    Owned<HModel> model(ModelCreate(file, from, MODEL_NO_IMPOSTOR));
    ModelPlaySequence(model.get(), SEQUENCE_FLIGHT, MODEL_PLAY_AT_ONCE | MODEL_PLAY_ONCE);
    s_state.flying.push_back({*arc, seconds, 0, flags, streak, std::move(model)});
    return true;
}

void AvProjCollect(std::vector<HGrModel>& models, float seconds)
{
    std::erase_if(s_state.flying, [&](Projectile& projectile) { return !Fly(projectile, models, seconds); });
}

void AvProjShutdown()
{
    s_state = {};
}
