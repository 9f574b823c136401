#include "Shadows.h"

#include "Engine/Terrain/TrnCodec.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace
{
constexpr uint32_t PARTS = 8;     // of a cell's side
constexpr int32_t BORDER = 8;     // around each block
constexpr float PART = MAP_CELL / PARTS;

// A bit for each eighth of a cell.
class ShadowMap
{
public:
    explicit ShadowMap(const Terrain& terrain)
        : m_columns(terrain.columns * PARTS), m_rows(terrain.rows * PARTS), m_isDark(size_t{m_columns} * m_rows)
    {
    }

    uint32_t Columns() const { return m_columns; }
    uint32_t Rows() const { return m_rows; }
    void Darken(uint32_t column, uint32_t row) { m_isDark[size_t{row} * m_columns + column] = 1; }

    // Beyond the edge it goes on as there.
    bool IsDark(int32_t column, int32_t row) const
    {
        const auto clamp = [](int32_t at, uint32_t count)
        { return static_cast<size_t>(std::clamp(at, 0, static_cast<int32_t>(count) - 1)); };
        return m_isDark[clamp(row, m_rows) * m_columns + clamp(column, m_columns)];
    }

private:
    uint32_t m_columns, m_rows;
    std::vector<uint8_t> m_isDark;
};

float GroundAt(const MsGrid<float>& heights, uint32_t column, uint32_t row)
{
    const auto split = [](uint32_t at, uint32_t& cell)
    {
        cell = at / PARTS;
        return (static_cast<float>(at % PARTS) + 0.5f) / PARTS;
    };
    uint32_t x, y;
    const float right = split(column, x), down = split(row, y);
    return std::lerp(std::lerp(heights.At(x, y), heights.At(x + 1, y), right),
                     std::lerp(heights.At(x, y + 1), heights.At(x + 1, y + 1), right), down);
}

// The sun stands over the west edge: along each row, what is high keeps the light from what lies behind it.
void CastHills(const Terrain& terrain, ShadowMap& shadows)
{
    const float fall = PART * std::tan(terrain.sunElevation);
    for (uint32_t row = 0; row < shadows.Rows(); ++row)
    {
        float edge = 1e6f;     // of the shadow, downward
        for (uint32_t column = 0; column < shadows.Columns(); ++column)
        {
            constexpr float SPARE = 2;
            const float ground = GroundAt(terrain.heights, column, row);
            edge += fall;
            if (ground > edge + SPARE)
                shadows.Darken(column, row);
            edge = std::min(edge, ground);
        }
    }
}

// The way to the sun from a place, both as the model sees them.
struct Ray
{
    Vec3 from, way;
};

bool IsHidden(const Solid& solid, const Ray& ray)
{
    const auto measure = [&](const Vec3& v) {
        return Vec3{v.x / solid.half.x, v.y / solid.half.y, v.z / solid.half.z};
    };
    const Vec3 from = measure(ray.from - solid.centre), way = measure(ray.way);
    if (!solid.isBox)
    {
        const float along = Vec3Dot(from, way), length = Vec3LengthSquared(way);
        return along < 0 && Vec3LengthSquared(from) - along * along / length < 1;
    }
    float enter = 0, leave = std::numeric_limits<float>::max();
    for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z})
    {
        const float step = std::abs(way.*axis) < 1e-6f ? 1e-6f : way.*axis;
        const float a = (-1 - from.*axis) / step, b = (1 - from.*axis) / step;
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    return enter < leave;
}

void CastThing(const Terrain& terrain, const Standing& thing, ShadowMap& shadows)
{
    float radius = 0, height = 0;
    for (const Solid& solid : thing.model->solids)
    {
        radius = std::max(radius, std::hypot(solid.centre.x, solid.centre.y) + std::max(solid.half.x, solid.half.y));
        height = std::max(height, solid.centre.z + solid.half.z);
    }
    const float turn = thing.turn * std::numbers::pi_v<float> / 180;
    const Vec2 right = Vec2{std::cos(turn), -std::sin(turn)} / thing.scale, forward = {-right.y, right.x};
    const Vec2 sun = {-std::cos(terrain.sunElevation), 0};
    const auto toModel = [&](const Vec2& way, float up) {
        return Vec3{Vec2Dot(way, right), Vec2Dot(way, forward), up / thing.scale - thing.rise * Vec2Dot(way, right)};
    };
    const Vec3 way = toModel(sun, std::sin(terrain.sunElevation));

    // Twice as far as on level ground, as it may fall away behind.
    const float reach = radius * thing.scale, length = 2 * height * thing.scale / std::tan(terrain.sunElevation);
    const auto part = [](float distance, uint32_t count)
    { return static_cast<uint32_t>(std::clamp(std::round(distance / PART), 0.0f, static_cast<float>(count))); };
    const uint32_t x0 = part(thing.place.x - reach - terrain.rect.x0, shadows.Columns()),
                   x1 = part(thing.place.x + reach + length - terrain.rect.x0, shadows.Columns()),
                   y0 = part(terrain.rect.y1 - thing.place.y - reach, shadows.Rows()),
                   y1 = part(terrain.rect.y1 - thing.place.y + reach, shadows.Rows());
    for (uint32_t row = y0; row < y1; ++row)
        for (uint32_t column = x0; column < x1; ++column)
        {
            const Vec2 from = {terrain.rect.x0 + (static_cast<float>(column) + 0.5f) * PART - thing.place.x,
                               terrain.rect.y1 - (static_cast<float>(row) + 0.5f) * PART - thing.place.y};
            const float up = thing.place.z - GroundAt(terrain.heights, column, row);
            const Ray ray = {toModel(from, up), way};
            if (std::ranges::any_of(thing.model->solids, [&](const Solid& solid) { return IsHidden(solid, ray); }))
                shadows.Darken(column, row);
        }
}

TerrainShadow CutBlock(const ShadowMap& shadows, int32_t left, int32_t top)
{
    TerrainShadow shadow;
    TrnShadowMask mask{};
    for (uint32_t row = 0; row < TERRAIN_SHADOW_SIDE; ++row)
        for (uint32_t column = 0; column < TERRAIN_SHADOW_SIDE; ++column)
            if (shadows.IsDark(left + static_cast<int32_t>(column) - BORDER, top + static_cast<int32_t>(row) - BORDER))
                mask[row * TRN_SHADOW_PITCH + column / 8] |= static_cast<uint8_t>(0x80 >> column % 8);
    shadow.code = TrnEncodeShadow(mask);

    // Light from next to a cell softens its edge, so that has to be dark as well.
    constexpr auto SIDE = static_cast<int32_t>(PARTS);
    const auto isWhollyDark = [&](int32_t x, int32_t y)
    {
        for (int32_t row = -1; row <= SIDE; ++row)
            for (int32_t column = -1; column <= SIDE; ++column)
                if (!shadows.IsDark(x + column, y + row))
                    return false;
        return true;
    };
    for (uint32_t cell = 0; cell < MAP_BLOCK_CELLS * MAP_BLOCK_CELLS; ++cell)
        if (isWhollyDark(left + SIDE * static_cast<int32_t>(cell % MAP_BLOCK_CELLS),
                         top + SIDE * static_cast<int32_t>(cell / MAP_BLOCK_CELLS)))
            shadow.darkCells[cell / 8] |= static_cast<uint8_t>(0x80 >> cell % 8);
    return shadow;
}
}

void CastShadows(Terrain& terrain, std::span<const Standing> things)
{
    ShadowMap shadows(terrain);
    CastHills(terrain, shadows);
    for (const Standing& thing : things)
        CastThing(terrain, thing, shadows);
    constexpr auto SIDE = static_cast<int32_t>(MAP_BLOCK_CELLS * PARTS);
    const auto columns = static_cast<int32_t>(terrain.columns / MAP_BLOCK_CELLS);
    for (int32_t block = 0; block < static_cast<int32_t>(terrain.shadows.size()); ++block)
        terrain.shadows[static_cast<size_t>(block)] = CutBlock(shadows, block % columns * SIDE, block / columns * SIDE);
}
