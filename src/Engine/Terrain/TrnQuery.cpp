// Asks the ground itself, however far it is cut where it is drawn. Each cell of the height map is two triangles, on both sides
// of the diagonal from its north-east to its south-west corner: heights are linear in each, and not bilinear over the cell.
// Heights rise as z falls.
#include "Base/rtl/GridWalk.h"
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Core/GrTex.h"

#include <bit>
#include <cmath>
#include <numbers>

namespace
{
constexpr Vec3 UP = {0, 0, -1};
constexpr float LONGEST_RAY = 40000;
constexpr float CELLS_PER_UNIT = 1 / MAP_CELL;

// Of a cell: the north-west half, then the south-east one.
using CellTriangles = std::array<TrnTriangleCorners, 2>;
CellTriangles TrianglesOf(const Terrain& terrain, uint32_t column, uint32_t row)
{
    const float left = terrain.rect.x0 + MAP_CELL * static_cast<float>(column), right = left + MAP_CELL;
    const float top = terrain.rect.y1 - MAP_CELL * static_cast<float>(row), bottom = top - MAP_CELL;
    const float* north = &terrain.heights.At(column, row);
    const float* south = &terrain.heights.At(column, row + 1);
    const Vec3 northEast = {right, top, north[1]}, southWest = {left, bottom, south[0]};
    return {{{{{left, top, north[0]}, northEast, southWest}}, {{{right, bottom, south[1]}, southWest, northEast}}}};
}

// The cell under a point, and the place in it; nothing outside of the terrain.
struct CellPlace
{
    uint32_t column, row;
    Vec2 inside;     // from the north-west corner
};
inline std::optional<CellPlace> FindCell(const Terrain& terrain, const Vec2& point)
{
    const Vec2 place = {point.x - terrain.rect.x0, terrain.rect.y1 - point.y};
    if (!(place.x >= 0 && place.y >= 0 && point.x < terrain.rect.x1 && point.y > terrain.rect.y0))
        return std::nullopt;
    const uint32_t column = std::min(static_cast<uint32_t>(place.x * CELLS_PER_UNIT), terrain.columns - 1);
    const uint32_t row = std::min(static_cast<uint32_t>(place.y * CELLS_PER_UNIT), terrain.rows - 1);
    return CellPlace{column, row, place - Vec2{static_cast<float>(column), static_cast<float>(row)} * MAP_CELL};
}

// --- Where a line meets the ground. Only what is seen from above is met. ---

struct Line
{
    Vec3 from, to;

    std::optional<float> Cross(const Vec3& point, const Vec3& normal) const
    {
        const float start = Vec3Dot(normal, from - point), end = Vec3Dot(normal, to - point);
        if (start < end || (start > 0 && end > 0) || (start < 0 && end < 0))
            return std::nullopt;
        return start == end ? 0 : start / (start - end);
    }
    Vec2 PlaceAt(float fraction) const
    {
        return {from.x + (to.x - from.x) * fraction, from.y + (to.y - from.y) * fraction};
    }
};

bool Overlaps(float a, float b, float low, float high)
{
    return std::max(a, b) >= low && std::min(a, b) <= high;
}

std::optional<float> CrossCell(const Terrain& terrain, const Line& line, const GridWalk& cells, const GridWalk& blocks)
{
    const uint32_t column = static_cast<uint32_t>(blocks.Column()) * TRN_CELLS + static_cast<uint32_t>(cells.Column());
    const uint32_t row = static_cast<uint32_t>(blocks.Row()) * TRN_CELLS + static_cast<uint32_t>(cells.Row());
    for (const TrnTriangleCorners& corners : TrianglesOf(terrain, column, row))
        if (const auto fraction = line.Cross(corners[0], TrnNormalOf(corners));
            fraction && TrnContains(corners, line.PlaceAt(*fraction)))
            return fraction;
    return std::nullopt;
}

std::optional<float> CrossBlock(const Terrain& terrain, const Line& line, const GridWalk& blocks)
{
    const Rect& rect = blocks.CellRect();
    const TerrainBounds& bounds = terrain.bounds[static_cast<uint32_t>(blocks.Row()) * (terrain.columns / TRN_CELLS) +
                                                 static_cast<uint32_t>(blocks.Column())];
    if (!Overlaps(line.from.x, line.to.x, rect.x0, rect.x1) || !Overlaps(line.from.y, line.to.y, rect.y0, rect.y1) ||
        !Overlaps(line.from.z, line.to.z, bounds.top, bounds.bottom))
        return std::nullopt;
    GridWalk cells(rect, TRN_CELLS, TRN_CELLS);
    for (bool on = cells.Begin({line.from.x, line.from.y}, {line.to.x, line.to.y}); on; on = cells.Step())
        if (const auto fraction = CrossCell(terrain, line, cells, blocks))
            return fraction;
    return std::nullopt;
}

std::optional<float> CrossSea(const Terrain& terrain, const Line& line)
{
    const auto fraction = line.Cross({}, UP);
    return fraction && FindCell(terrain, line.PlaceAt(*fraction)) ? fraction : std::nullopt;
}
}

// --- Triangles seen from above. They run clockwise. ---

bool TrnContains(const TrnTriangleCorners& corners, const Vec2& point)
{
    for (uint32_t i = 0; i < 3; ++i)
    {
        const Vec3 &from = corners[i], &to = corners[(i + 1) % 3];
        if (Vec2Cross({to.x - from.x, to.y - from.y}, {point.x - from.x, point.y - from.y}) > 0)
            return false;
    }
    return true;
}

namespace
{
// Calls visit(z) for each corner in the disc, and where sides cross its edge. Corners count from the disc's middle.
template <typename Visit>
void ForEachSideInDisc(const TrnTriangleCorners& corners, float radius, Visit&& visit)
{
    const float squared = radius * radius;
    for (uint32_t i = 0; i < 3; ++i)
    {
        const Vec3& from = corners[i];
        const Vec3 along = corners[(i + 1) % 3] - from;
        const float a = along.x * along.x + along.y * along.y, b = from.x * along.x + from.y * along.y;
        const float c = from.x * from.x + from.y * from.y - squared;
        if (c < 0)
            visit(from.z);
        const float root = b * b - a * c;
        if (root < 0)
            continue;
        const float half = std::sqrt(root);
        for (const float distance : {-b - half, -b + half})
            if (distance >= 0 && distance <= a)
                visit(from.z + along.z * (distance / a));
    }
}

TrnTriangleCorners SeenFrom(const TrnTriangleCorners& corners, const Vec2& centre)
{
    const Vec3 origin = {centre.x, centre.y, 0};
    return {corners[0] - origin, corners[1] - origin, corners[2] - origin};
}
}

bool TrnDisc::Touches(const TrnTriangleCorners& corners) const
{
    bool touches = TrnContains(corners, centre);
    if (!touches)
        ForEachSideInDisc(SeenFrom(corners, centre), radius, [&](float) { touches = true; });
    return touches;
}

void TrnDisc::Add(const TrnTriangleCorners& place)
{
    const TrnTriangleCorners corners = SeenFrom(place, centre);
    bool touchesSide = false;
    ForEachSideInDisc(corners, radius,
                      [&](float height)
                      {
                          touchesSide = true;
                          z = std::min(z, height);
                      });
    if (!touchesSide && !TrnContains(corners, {}))
        return;
    isTouched = true;
    const Vec3 normal = TrnNormalOf(corners);
    normals += Vec3Normalize(normal);

    // The highest point of the slope on the edge of the disc.
    const Vec2 slope = Vec2{normal.x, normal.y} / -normal.z;
    const float steepness = std::sqrt(Vec2LengthSquared(slope));
    if (steepness == 0)
    {
        z = std::min(z, corners[0].z);
        return;
    }
    const Vec2 highest = slope * (-radius / steepness);
    if (!touchesSide || TrnContains(corners, highest))
        z = std::min(z, corners[0].z + Vec2Dot(slope, highest - Vec2{corners[0].x, corners[0].y}));
}

std::optional<float> TrnDisc::Altitude(uint32_t mapFlags) const
{
    if (mapFlags & MAP_SEA_IS_GROUND && z > 0)
        return 0;
    return isTouched ? std::optional(z) : std::nullopt;
}

PartitionRange TrnCellsUnder(const Terrain& terrain, const Rect& rect)
{
    const Rect part = RectClip(rect, terrain.rect);
    if (!(part.x0 < part.x1 && part.y0 < part.y1))
        return {};
    const auto columns = static_cast<int32_t>(terrain.columns), rows = static_cast<int32_t>(terrain.rows);
    return {MathFloorToInt((part.x0 - terrain.rect.x0) / MAP_CELL),
            MathFloorToInt((terrain.rect.y1 - part.y1) / MAP_CELL),
            std::min(MathCeilToInt((part.x1 - terrain.rect.x0) / MAP_CELL), columns),
            std::min(MathCeilToInt((terrain.rect.y1 - part.y0) / MAP_CELL), rows)};
}

namespace
{
constexpr float DIAGONAL = std::numbers::sqrt2_v<float>;

// Takes one triangle after the other. It stands apart, so that the other way stays short.
[[gnu::noinline]] std::optional<TrnGround> FindByTriangles(const Terrain& terrain, const Vec2& point, float radius)
{
    TrnDisc disc = {point, radius};
    const PartitionRange cells = TrnCellsUnder(terrain, RectAround(point, radius));
    const float reach = radius * DIAGONAL + 1;
    for (int32_t row = cells.y0; row < cells.y1; ++row)
        for (int32_t column = cells.x0; column < cells.x1; ++column)
        {
            const CellTriangles triangles =
                TrianglesOf(terrain, static_cast<uint32_t>(column), static_cast<uint32_t>(row));
            const Vec3& corner = triangles[0][0];
            const float beyond = point.x - corner.x + corner.y - point.y - MAP_CELL;     // the diagonal, along x
            if (beyond <= reach)
                disc.Add(triangles[0]);
            if (beyond >= -reach)
                disc.Add(triangles[1]);
        }
    if (terrain.flags & MAP_SEA_IS_GROUND && disc.z > 0 && !cells.IsEmpty())
        return TrnGround();
    return disc.isTouched ? std::optional(TrnGround{disc.z, disc.normals}) : std::nullopt;
}

// A number without its fraction, as both kinds of number at once: conversions would take longer than all else below. It may
// be one less where there is no fraction, and its whole number is very large for what isn't from 0 to 2^22.
struct WholePart
{
    explicit WholePart(float from)
    {
        constexpr float ONES = 0x1p23f;     // from here on the last bit is worth 1
        const float sum = from - 0.5f + ONES;
        value = sum - ONES;
        number = std::bit_cast<uint32_t>(sum) - std::bit_cast<uint32_t>(ONES);
    }
    float value;
    uint32_t number;
};
}

// This is asked all the time.
std::optional<TrnGround> TrnQueryAltitude(const Terrain& terrain, const Vec2& point, float radius)
{
    if (!ED_CHECK(radius >= 0))
        return std::nullopt;
    radius = std::max(radius, 1.0f);

    // Most discs are small and lie within one triangle: then its slope answers at once.
    const Vec2 place = {point.x - terrain.rect.x0, terrain.rect.y1 - point.y};
    const WholePart column(place.x * CELLS_PER_UNIT), row(place.y * CELLS_PER_UNIT);
    const float x = place.x - column.value * MAP_CELL, y = place.y - row.value * MAP_CELL;
    const float beyond = x + y - MAP_CELL;
    if (column.number >= terrain.columns || row.number >= terrain.rows || std::min(x, y) < radius ||
        std::max(x, y) > MAP_CELL - radius || std::abs(beyond) < radius * DIAGONAL)
        return FindByTriangles(terrain, point, radius);

    // Which half it is changes from point to point: so it chooses places, not branches.
    const size_t pitch = terrain.heights.Pitch(), isSecond = beyond > 0;
    const float* north = &terrain.heights.At(column.number, row.number);
    const float *south = north + pitch, *across = north + isSecond * pitch;
    const float east = across[1] - across[0], down = south[isSecond] - north[isSecond];
    const float middle = north[1] + (y * down - (MAP_CELL - x) * east) * CELLS_PER_UNIT;
    const float steepest = std::sqrt(east * east + down * down) * CELLS_PER_UNIT;
    const float z = middle - radius * steepest;
    if (terrain.flags & MAP_SEA_IS_GROUND && z > 0)     // in this order: whether it lies high changes all the time
        return TrnGround();
    return std::optional<TrnGround>(std::in_place, z, Vec3{east, -down, -MAP_CELL});
}

Vec3 TrnCellNormal(const Terrain& terrain, const Vec2& point)
{
    const std::optional<CellPlace> place = FindCell(terrain, point);
    if (!place)
        return UP;
    const bool isSecond = place->inside.x + place->inside.y > MAP_CELL;
    return Vec3Normalize(TrnNormalOf(TrianglesOf(terrain, place->column, place->row)[isSecond]));
}

Vec3 TrnQueryNormal(const Terrain& terrain, const Vec2& point, float radius)
{
    if (!ED_CHECK(radius >= 0) || radius < MAP_CELL)
        return TrnCellNormal(terrain, point);
    // Corners with neighbours on all sides.
    const PartitionRange range = TrnCellsUnder(terrain, RectAround(point, radius));
    const auto lastColumn = static_cast<int32_t>(terrain.columns) - 1, lastRow = static_cast<int32_t>(terrain.rows) - 1;
    Vec3 sum{};
    for (int32_t y = std::max(range.y0, 1); y < std::min(range.y1, lastRow); ++y)
        for (int32_t x = std::max(range.x0, 1); x < std::min(range.x1, lastColumn); ++x)
        {
            const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
            const Vec2 place = {terrain.rect.x0 + MAP_CELL * static_cast<float>(x),
                                terrain.rect.y1 - MAP_CELL * static_cast<float>(y)};
            const float weight = 1 - Vec2LengthSquared(place - point) / (radius * radius);
            if (weight <= 0)
                continue;
            const MsGrid<float>& heights = terrain.heights;
            sum += weight * Vec3Normalize({heights.At(column + 1, row) - heights.At(column - 1, row),
                                           heights.At(column, row - 1) - heights.At(column, row + 1), -2 * MAP_CELL});
        }
    return sum == Vec3{} ? TrnCellNormal(terrain, point) : Vec3Normalize(sum);
}

bool TrnIsInShade(const Terrain& terrain, const Vec2& point)
{
    const std::optional<CellPlace> place = FindCell(terrain, point);
    if (!place)
        return false;
    const TrnLightTexture light = TrnGetChunkLightTexture(terrain, place->column, place->row);
    if (!light.texture)
        return false;
    constexpr uint32_t LEVEL = 2, DARK = 255;
    const Vec2 inBlock =
        (Vec2{static_cast<float>(place->column % TRN_CELLS), static_cast<float>(place->row % TRN_CELLS)} * MAP_CELL +
         place->inside) /
        MAP_BLOCK;
    return GrTextureSampleAlpha(light.texture.get(), inBlock.x, inBlock.y,
                                light.level < LEVEL ? LEVEL - light.level : 0) == DARK;
}

std::optional<float> TrnIntersectLine(const Terrain& terrain, const Vec3& from, const Vec3& to)
{
    const Line line = {from, to};
    const std::optional<float> sea = terrain.flags & MAP_SEA_IS_GROUND ? CrossSea(terrain, line) : std::nullopt;
    GridWalk blocks(terrain.rect, terrain.columns / TRN_CELLS, terrain.rows / TRN_CELLS);
    for (bool on = blocks.Begin({from.x, from.y}, {to.x, to.y}); on; on = blocks.Step())
        if (const auto ground = CrossBlock(terrain, line, blocks))
            return sea ? std::min(*sea, *ground) : ground;
    return sea;
}

bool TrnIntersectSegment(const Terrain& terrain, const Vec3& origin, const Vec3& direction, float& distance)
{
    const float length = std::min(distance, LONGEST_RAY);
    const std::optional<float> fraction = TrnIntersectLine(terrain, origin, origin + direction * length);
    if (fraction)
        distance = length * *fraction;
    return fraction.has_value();
}

uint32_t TrnGetSurface(const Terrain& terrain, const Vec2& point)
{
    const std::optional<CellPlace> place = FindCell(terrain, point);
    return place ? terrain.surfaces[terrain.textures.At(place->column, place->row)] : 0;
}
