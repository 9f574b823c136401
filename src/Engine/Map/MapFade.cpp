#include "Engine/Map/MapFade.h"

#include "Graphics/Core/GrModel.h"

#include <cmath>

namespace
{
constexpr float NEAR_PLANE = 47, HALF_WIDTH = 30, HALF_HEIGHT = 20;     // of what one sees from the eye

bool Meets(std::span<const HGrModel> models, const Vec3& from, const Vec3& line)
{
    float distance = std::sqrt(Vec3LengthSquared(line));
    return distance > 0 && std::ranges::any_of(models, [&, unit = Vec3NormalizeTo(line)](HGrModel model)
                                               { return GrModelIntersectRay(model, from, unit, 0, distance, 0); });
}
}

MapSightLine::MapSightLine(const Vec3& from, const Vec3& to)
    : eye(from), way(to - from), direction(Vec3NormalizeTo(way)), length(std::sqrt(Vec3LengthSquared(way)))
{
}

std::array<Vec3, 4> MapSightLine::LinesToBody() const
{
    constexpr Vec3 CHEST = {0, 0, 24};     // below the head
    constexpr float SHOULDER = 9;
    const Vec3 aside = Aside() * SHOULDER;
    return {way, way + CHEST, way + CHEST + aside, way + CHEST - aside};
}

std::array<Vec3, 4> MapSightLine::LinesToNearPlane() const
{
    const Vec3 ahead = direction * NEAR_PLANE, right = Aside() * HALF_WIDTH, up = {0, 0, -HALF_HEIGHT};
    return {ahead + right + up, ahead + right - up, ahead - right + up, ahead - right - up};
}

bool MapSightLine::IsCoveredBy(const MathCircle& around, std::span<const HGrModel> models) const
{
    constexpr float CLOSE = 150;     // the walls along a street cover less from so near
    constexpr int COLUMNS = 4, ROWS = 3, MUCH = 4;
    const float reach = std::min(CLOSE, length / 2) / NEAR_PLANE;
    // What is farther from the middle of the lines meets none of them. The meshes of a town's houses take long to look through.
    const Vec3 middle = eye + direction * (NEAR_PLANE * (1 + reach) / 2);
    const float away = std::hypot(around.centre.x - middle.x, around.centre.y - middle.y) - around.radius;
    if (reach <= 1 || away > HALF_WIDTH * reach)
        return false;
    int covered = 0;
    for (int cell = 0; cell < COLUMNS * ROWS; ++cell)
    {
        const float x = static_cast<float>(2 * (cell % COLUMNS) + 1) / COLUMNS - 1;
        const float y = static_cast<float>(2 * (cell / COLUMNS) + 1) / ROWS - 1;
        const Vec3 corner = direction * NEAR_PLANE + Aside() * (x * HALF_WIDTH) + Vec3{0, 0, y * HALF_HEIGHT};
        covered += Meets(models, eye + corner, corner * (reach - 1));
    }
    return covered >= MUCH;
}

MapCover MapSightLine::FindCover(const MathCircle& around, float height, std::span<const HGrModel> models) const
{
    constexpr float LEAST_HEIGHT = 36;     // of what can hide the player
    float enters, leaves;
    if (height <= LEAST_HEIGHT || !(length > 0))
        return MapCover::NONE;
    const bool isMet = MathIntersectSegmentCircle2d(around, {eye.x, eye.y}, {way.x, way.y}, enters, leaves);
    if (isMet && enters <= 0 && IsEyeIn(around, models))
        return MapCover::AROUND_EYE;
    if (IsCoveredBy(around, models))
        return MapCover::BEFORE_TARGET;
    // Whatever the eye stands in meets only who looks back at it.
    if (isMet)
        for (const Vec3& line : LinesToBody())
            if (Meets(models, eye, line) || Meets(models, eye + line, -line))
                return MapCover::BEFORE_TARGET;
    return MapCover::NONE;
}

bool MapSightLine::IsEyeIn(const MathCircle& around, std::span<const HGrModel> models) const
{
    // Along a wall or below its eaves, too.
    for (const Vec3& line : LinesToNearPlane())
        if (Meets(models, eye, line))
            return true;
    // Crowns are open below, where one would see out of them, and nothing but leaves besides.
    const Vec3 aside = Aside();
    const float across = 2 * around.radius;
    return std::ranges::all_of(std::initializer_list<Vec3>{aside, -aside, {-direction.x, -direction.y, 0}},
                               [&](const Vec3& side) { return Meets(models, eye + side * across, side * -across); });
}

void MapFade::Update(MapCover cover, float seconds)
{
    constexpr float AROUND_EYE_MAY_HIDE = 0.2f;     // seconds: only what one runs through stays as it is
    Update(cover != MapCover::NONE, seconds, cover == MapCover::AROUND_EYE ? AROUND_EYE_MAY_HIDE : MAY_HIDE);
}

void MapFade::Update(bool hides, float seconds, float mayHide)
{
    constexpr float LEAST_OPACITY = 0.2f;
    constexpr float FADE_OUT = 2, FADE_IN = 4;     // each second
    constexpr float CLEAR_BEFORE = 0.5f;           // seconds
    if (hides)
    {
        if (hold > 0)
            hold = std::max(std::min(hold, mayHide) - seconds, 0.0f);
        else
            opacity = std::min(opacity, std::max(opacity - FADE_OUT * seconds, LEAST_OPACITY));
    }
    else if (hold < CLEAR_BEFORE)
        hold = std::min(hold + seconds, CLEAR_BEFORE);
    else if (opacity = std::min(opacity + FADE_IN * seconds, 1.0f); opacity >= 1)
        hold = mayHide;
}
