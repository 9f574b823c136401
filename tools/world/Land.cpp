#include "Land.h"

#include "../Support/Noise.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Polygon.h"
#include "Engine/Map/MapFormat.h"

#include <limits>
#include <numbers>

namespace
{
float Distance(const Vec2& a, const Vec2& b)
{
    return std::sqrt(Vec2LengthSquared(b - a));
}

// The smaller of two, rounded where they meet.
float SoftLeast(float a, float b, float roundness)
{
    const float part = std::clamp(0.5f + (b - a) / (2 * roundness), 0.0f, 1.0f);
    return std::lerp(b, a, part) - roundness * part * (1 - part);
}
}

// Patches over the land. Each layer of noise lies askew to the one before: the grid of a single one can be seen.
float Land::Patches(const Vec2& place, float width, uint32_t seed)
{
    Vec2 at = place / width;
    float sum = 0, strength = 0.8f;
    for (uint32_t layer = 0; layer < 5; ++layer, strength *= 0.62f)
    {
        at = Vec2{0.8f * at.x + 0.6f * at.y, 0.8f * at.y - 0.6f * at.x};
        sum += strength * NoiseAt(at, seed + layer);
        at *= 1.45f;
    }
    return sum;
}

// --- Trails ---

// A curve through all points.
Trail::Trail(const Course& course)
    : m_width(course.width), m_depth(course.depth), m_bank(course.bank), m_isPaved(course.isPaved)
{
    constexpr float STEP = 40;
    const std::vector<Vec2>& points = course.points;
    const auto at = [&](size_t i, int by)
    {
        const auto place = static_cast<ptrdiff_t>(i) + by;
        return points[static_cast<size_t>(std::clamp<ptrdiff_t>(place, 0, std::ssize(points) - 1))];
    };
    for (size_t i = 0; i + 1 < points.size(); ++i)
    {
        const Vec2 a = at(i, -1), b = at(i, 0), c = at(i, 1), d = at(i, 2);
        const auto steps = static_cast<uint32_t>(std::ceil(Distance(b, c) / STEP));
        for (uint32_t step = 0; step < steps; ++step)
        {
            const float t = static_cast<float>(step) / static_cast<float>(steps);
            const Vec2 point = 0.5f * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * (t * t) +
                                       (3 * b - a - 3 * c + d) * (t * t * t));
            m_points.push_back({point.x, point.y, 0});
        }
    }
    m_points.push_back({points.back().x, points.back().y, 0});
}

void Trail::Smoothen()
{
    for (int pass = 0; pass < 40; ++pass)
        for (size_t i = 1; i + 1 < m_points.size(); ++i)
            m_points[i].z = (m_points[i - 1].z + 2 * m_points[i].z + m_points[i + 1].z) / 4;
}

Trail::Near Trail::FindNear(const Vec2& place) const
{
    Near near = {std::numeric_limits<float>::max()};
    for (size_t i = 0; i + 1 < m_points.size(); ++i)
    {
        const Vec2 from = {m_points[i].x, m_points[i].y}, step = Vec2{m_points[i + 1].x, m_points[i + 1].y} - from;
        const float part =
            std::clamp(Vec2Dot(place - from, step) / std::max(Vec2LengthSquared(step), 1.0f), 0.0f, 1.0f);
        const float distance = Distance(place, from + step * part);
        if (distance < near.distance)
            near = {distance, std::lerp(m_points[i].z, m_points[i + 1].z, part)};
    }
    return near;
}

void Trail::MarkCorners(const Rect& rect, MsGrid<Mark>& corners) const
{
    const auto cornerOf = [&](const Vec3& point) { return Vec2{point.x - rect.x0, rect.y1 - point.y} / MAP_CELL; };
    for (size_t i = 0; i + 1 < m_points.size(); ++i)
    {
        Vec2 from = cornerOf(m_points[i]), to = cornerOf(m_points[i + 1]);
        const bool runsDown = std::abs(to.y - from.y) > std::abs(to.x - from.x);
        if (runsDown)
            from = {from.y, from.x}, to = {to.y, to.x};
        if (from.x > to.x)
            std::swap(from, to);
        const float count = std::max(std::round(m_width / MAP_CELL), 1.0f);
        // The corners on each line of the grid that it crosses, with those that lead to the next line.
        const float lean = (to.y - from.y) / std::max(to.x - from.x, 0.01f);
        for (auto line = static_cast<int32_t>(std::ceil(from.x)); static_cast<float>(line) <= to.x; ++line)
        {
            const float place = from.y + (static_cast<float>(line) - from.x) * lean;
            const float reach = (count + std::abs(lean)) / 2;
            for (auto across = static_cast<int32_t>(std::ceil(place - reach));
                 static_cast<float>(across) <= place + reach; ++across)
            {
                const auto column = static_cast<uint32_t>(runsDown ? across : line),
                           row = static_cast<uint32_t>(runsDown ? line : across);
                if (column < corners.Columns() && row < corners.Rows())
                    corners.At(column, row) = std::max(corners.At(column, row), m_isPaved ? PAVED : TRODDEN);
            }
        }
    }
}

// --- Heights ---

Land::Land(const WorldDescription& world, const Rect& rect)
    : m_world(world), m_rect(rect), m_paths(world.paths.begin(), world.paths.end()),
      m_brooks(world.brooks.begin(), world.brooks.end())
{
    for (Trail& path : m_paths)
        path.Follow([this](const Vec2& place) { return std::max(RawHeight(place), 24.0f); });
}

// Steep slopes with spurs and gullies, and peaks of different heights.
float Land::RimAt(const Vec2& place) const
{
    if (m_world.rim.height == 0)
        return 0;
    // The corners are round, and spurs reach into the valley.
    const float width = m_world.rim.width;
    const auto beyond = [&](float at, float start, float end) {
        return std::max({start + 2 * width - at, at - end + 2 * width, 0.0f});
    };
    const Vec2 into = {beyond(place.x, m_rect.x0, m_rect.x1), beyond(place.y, m_rect.y0, m_rect.y1)};
    const float ridge = 1 - 2 * std::abs(NoiseAt(place / (0.75f * width), 21));
    const float wander = width * (0.45f * Billows(place / (1.5f * width), 11, 2) - 0.13f * ridge);
    const float part = std::max(1 - (2 * width - std::sqrt(Vec2LengthSquared(into)) + wander) / width, 0.0f);
    constexpr float FOOT = 0.35f;     // from here on it goes straight up
    const float rise = part < FOOT ? part * part / (2 * FOOT) : part - FOOT / 2;
    const float peaks = 0.9f + 0.4f * NoiseAt(place / (1.3f * width), 41);
    const float crags = 1 - 3 * std::abs(Billows(place / (0.3f * width), 31, 2));
    return m_world.rim.height * rise * (peaks + 0.16f * ridge + 0.1f * crags);
}

float Land::RawHeight(const Vec2& place) const
{
    float height = m_world.level;
    uint32_t seed = 100;
    for (const NoiseLayer& layer : m_world.noise)
        height += layer.height * Billows(place / layer.width, seed += 10, 2);
    for (const Bump& bump : m_world.bumps)
    {
        // Nothing in the country is quite round.
        const Vec2 wander = {NoiseAt(place / (0.7f * bump.radius), 51), NoiseAt(place / (0.7f * bump.radius), 52)};
        const float part = Distance(place + wander * (0.24f * bump.radius), bump.place) / bump.radius;
        const float rise = std::max(1 - part * part, 0.0f);
        height += bump.height * rise * rise;
    }
    return height + RimAt(place);
}

float Land::HeightAt(const Vec2& place) const
{
    float height = RawHeight(place);
    for (const Trail& path : m_paths)
    {
        const Trail::Near near = path.FindNear(place);
        height = std::lerp(height, near.height, SmoothStep(1.7f * path.Width(), 0.45f * path.Width(), near.distance));
    }
    for (const PlacedProp& prop : m_world.props)
        if (const float distance = Distance(place, prop.place); distance < 2 * prop.level)
            height = std::lerp(height, prop.lies.value_or(RawHeight(prop.place)),
                               SmoothStep(2 * prop.level, prop.level, distance));
    for (const Trail& brook : m_brooks)
    {
        const float away = std::max(brook.FindNear(place).distance - brook.Width() / 2, 0.0f);
        height = SoftLeast(height, brook.Bank() * away - brook.Depth(), 24);
    }
    return height;
}

bool Land::IsNearBrook(const Vec2& place) const
{
    return std::ranges::any_of(m_brooks, [&](const Trail& brook)
                               { return brook.FindNear(place).distance < 1.2f * brook.Width(); });
}

bool Land::IsFree(const Vec2& place) const
{
    const auto isYard = [&](const PlacedProp& prop) { return Distance(place, prop.place) < 1.2f * prop.level; };
    const auto isPath = [&](const Trail& path) { return path.FindNear(place).distance < path.Width(); };
    return HeightAt(place) > 4 && !IsNearBrook(place) && std::ranges::none_of(m_paths, isPath) &&
           std::ranges::none_of(m_world.props, isYard);
}

// --- What covers the land ---

bool Land::Fits(const GroundRule& rule, const Vec2& place, const Lie& lie, uint32_t number) const
{
    // Borders run to and fro.
    const float ragged = Patches(place, 420, 300 + number);
    if ((rule.slope && lie.slope < *rule.slope + 7 * ragged) ||
        (rule.above && lie.height < *rule.above + 14 * ragged) ||
        (rule.below && lie.height > *rule.below + 14 * ragged) || (rule.isPath && !lie.isPath) ||
        (rule.isPaved && !lie.isPaved))
        return false;
    if (rule.spots)
    {
        // Noise lies around 0, and seldom far from it.
        const float spots = Patches(place, *rule.spots, 400 + number);
        if (spots < 0.9f * (0.5f - rule.share))
            return false;
    }
    if (rule.zone.empty())
        return true;
    const Vec2 moved = place + Vec2{Patches(place, 900, 61), Patches(place, 900, 71)} * 600;
    return std::ranges::any_of(m_world.zones, [&](const GrowingZone& zone)
                               { return zone.name == rule.zone && PolygonContainsPoint(moved, zone.points); });
}

namespace
{
// A cell has room for two layers over its lowest texture, and one that covers two corners across from each other takes
// both. Where there are more, the lowest texture takes a corner of the next: one corner only, as the cells around it
// have to fit as well, and larger changes would eat straight edges into all patches.
void ThinOut(MsGrid<uint8_t>& textures)
{
    for (bool hasChanged = true; hasChanged;)
    {
        hasChanged = false;
        for (uint32_t row = 0; row + 1 < textures.Rows(); ++row)
            for (uint32_t column = 0; column + 1 < textures.Columns(); ++column)
            {
                std::array<uint8_t*, 4> corners = {&textures.At(column, row), &textures.At(column + 1, row),
                                                   &textures.At(column, row + 1), &textures.At(column + 1, row + 1)};
                const uint8_t lowest =
                    **std::ranges::min_element(corners, {}, [](const uint8_t* corner) { return *corner; });
                const auto isPair = [&](size_t a, size_t b)
                { return *corners[a] == *corners[b] && *corners[a] != lowest; };
                const bool isCrossed = isPair(0, 3) || isPair(1, 2);
                std::ranges::sort(corners, {}, [](const uint8_t* corner) { return *corner; });
                uint32_t kinds = 1;
                for (size_t i = 1; i < corners.size(); ++i)
                    kinds += *corners[i] != *corners[i - 1];
                if (kinds < 3 || (kinds == 3 && !isCrossed))
                    continue;
                size_t next = 1;
                while (next < 3 && *corners[next] == lowest)
                    ++next;
                *corners[next] = lowest;
                hasChanged = true;
            }
    }
}
}

// Whether people have trodden the ground around a corner of cells: nothing grows through what they have put there.
bool Land::IsYard(const Vec2& corner) const
{
    return std::ranges::any_of(m_world.props,
                               [&](const PlacedProp& prop)
                               {
                                   const Vec2 away = {std::max(std::abs(corner.x - prop.place.x) - MAP_CELL / 2, 0.0f),
                                                      std::max(std::abs(corner.y - prop.place.y) - MAP_CELL / 2, 0.0f)};
                                   const float radius = prop.model->radius * prop.scale;
                                   return prop.level && Vec2LengthSquared(away) < radius * radius;
                               });
}

void Land::Fill(Terrain& terrain) const
{
    const auto placeOf = [&](uint32_t column, uint32_t row)
    {
        return Vec2{terrain.rect.x0 + MAP_CELL * static_cast<float>(column),
                    terrain.rect.y1 - MAP_CELL * static_cast<float>(row)};
    };
    for (uint32_t row = 0; row < terrain.rows; ++row)
        for (uint32_t column = 0; column < terrain.columns; ++column)
            terrain.heights.At(column, row) = -std::round(HeightAt(placeOf(column, row)));
    terrain.heights.RepeatEdges();
    TrnFindBounds(terrain);

    MsGrid<Trail::Mark> paths(terrain.columns, terrain.rows);
    for (const Trail& path : m_paths)
        path.MarkCorners(terrain.rect, paths);
    for (uint32_t row = 0; row < terrain.rows; ++row)
        for (uint32_t column = 0; column < terrain.columns; ++column)
        {
            const auto height = [&](uint32_t right, uint32_t down)
            { return terrain.heights.At(column + right, row + down); };
            const float across = height(1, 0) - height(0, 0), along = height(0, 1) - height(0, 0);
            const Lie lie = {
                -height(0, 0), std::atan(std::hypot(across, along) / MAP_CELL) * 180 / std::numbers::pi_v<float>,
                paths.At(column, row) || IsYard(placeOf(column, row)), paths.At(column, row) == Trail::PAVED};
            uint8_t& texture = terrain.textures.At(column, row);
            for (uint32_t number = 0; number < m_world.rules.size(); ++number)
                if (Fits(m_world.rules[number], placeOf(column, row), lie, number))
                    texture = m_world.rules[number].texture;
        }
    ThinOut(terrain.textures);
    terrain.textures.RepeatEdges();

    // Each is a group of its own, so all run into each other.
    terrain.groups.clear();
    terrain.surfaces.clear();
    for (const GroundTexture& texture : m_world.textures)
    {
        terrain.groups.push_back(static_cast<uint8_t>(terrain.groups.size() + 1));
        terrain.surfaces.push_back(texture.surface);
    }
}
