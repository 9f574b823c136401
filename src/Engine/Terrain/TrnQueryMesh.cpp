// Asks the ground as it is drawn, in the triangles that its blocks are cut into.
#include "Base/rtl/GridWalk.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Polygon.h"
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Core/GrDyn.h"

#include <algorithm>
#include <cmath>

namespace
{
// How a block is drawn; every cell by itself where it isn't.
const TrnChunkBox& BoxOf(const Terrain& terrain, int32_t column, int32_t row)
{
    static const TrnChunkBox& full = *new TrnChunkBox(
        []
        {
            TrnChunkBox box;
            box.SplitAll();
            box.ResetTriangles();
            return box;
        }());
    const TrnChunk* chunk = terrain.mesh ? terrain.mesh->chunks.Find(column, row) : nullptr;
    if (!chunk)
        return full;
    TrnUpdateUntilChunkReady(*terrain.mesh, *chunk);
    return chunk->flags & TRN_CHUNK_NEVER_CUT ? full : chunk->Drawn();
}

// Turns places of a block into those of the world.
struct Block
{
    const Terrain& terrain;
    int32_t column, row;

    Vec3 At(TrnPlace place) const
    {
        const uint32_t x = static_cast<uint32_t>(column) * TRN_CELLS + place.column;
        const uint32_t y = static_cast<uint32_t>(row) * TRN_CELLS + place.row;
        return {terrain.rect.x0 + MAP_CELL * static_cast<float>(x), terrain.rect.y1 - MAP_CELL * static_cast<float>(y),
                terrain.heights.At(x, y)};
    }
    TrnTriangleCorners At(const TrnCorners& corners) const { return {At(corners[0]), At(corners[1]), At(corners[2])}; }
    Rect At(const TrnSquare& square) const
    {
        const Vec3 corner = At(square.corner);
        const float size = MAP_CELL * square.size;
        return {corner.x, corner.y - size, corner.x + size, corner.y};
    }
};

Rect RectOf(const TrnTriangleCorners& c)
{
    const auto [x0, x1] = std::minmax({c[0].x, c[1].x, c[2].x});
    const auto [y0, y1] = std::minmax({c[0].y, c[1].y, c[2].y});
    return {x0, y0, x1, y1};
}

// Visits the drawn triangles of a block that may touch a rectangle; `enters` looks closer at squares.
template <typename Enters, typename Visit>
void WalkBlock(const Block& block, const Rect& rect, Enters&& enters, Visit&& visit)
{
    struct
    {
        const Block& block;
        const Rect& rect;
        Enters& enters;

        bool operator()(const TrnSquare& square) const
        {
            return RectIsValid(RectClip(block.At(square), rect)) && enters(square);
        }
        bool operator()(const TrnCorners& corners) const
        {
            return RectIsValid(RectClip(RectOf(block.At(corners)), rect));
        }
    } touches = {block, rect, enters};
    TrnWalkMesh(BoxOf(block.terrain, block.column, block.row), touches,
                [&](const TrnCorners& corners) { visit(block.At(corners)); });
}

template <typename Visit>
void ForEachBlock(const PartitionRange& cells, Visit&& visit)
{
    constexpr int32_t CELLS = TRN_CELLS;
    if (cells.IsEmpty())
        return;
    for (int32_t row = cells.y0 / CELLS; row <= (cells.y1 - 1) / CELLS; ++row)
        for (int32_t column = cells.x0 / CELLS; column <= (cells.x1 - 1) / CELLS; ++column)
            visit(column, row);
}

// A list for the answer to one question. Most fit into the room that it begins with.
template <typename T>
SpaceVector<T> MakeScratch()
{
    constexpr size_t ROOM = 16376;     // bytes; with what the heap adds, 16 KiB
    SpaceVector<T> list;
    list.reserve(ROOM / sizeof(T));
    return list;
}

// --- The profile along a line ---

struct Bend
{
    float place;     // along the line, from 0 to 1
    Vec3 point;
};

// Which part of a line, from 0 to 1, lies over a triangle. Empty when the end comes before the start.
struct Part
{
    float start = 0, end = 1;
};
Part Clip(const Vec2& from, const Vec2& along, const TrnTriangleCorners& corners)
{
    Part part;
    for (uint32_t i = 0; i < 3; ++i)
    {
        const Vec2 corner = {corners[i].x, corners[i].y};
        const Vec2 side = Vec2{corners[(i + 1) % 3].x, corners[(i + 1) % 3].y} - corner;
        const float distance = Vec2Cross(side, from - corner), change = Vec2Cross(side, along);     // outside: above 0
        if (change == 0 && distance > 0)
            return {1, 0};
        if (change < 0)
            part.start = std::max(part.start, -distance / change);
        if (change > 0)
            part.end = std::min(part.end, -distance / change);
    }
    return part;
}

bool AreClose(const Vec3& a, const Vec3& b)
{
    constexpr float CLOSE = 0.1f;
    return std::abs(a.x - b.x) < CLOSE && std::abs(a.y - b.y) < CLOSE && std::abs(a.z - b.z) < CLOSE;
}

// --- Markings ---

constexpr size_t MOST_VERTICES = 0xFFFF / 3 * 3;     // that indices can name

bool SetMarking(TrnMarking& marking, std::span<const Vec3> vertices)
{
    const uint32_t signature =
        vertices.empty() ? 0
                         : static_cast<uint32_t>(vertices.size()) ^
                               HashBytes({reinterpret_cast<const uint8_t*>(vertices.data()), vertices.size_bytes()});
    if (!vertices.empty() && signature == marking.signature)
        return false;
    marking.signature = signature;
    if (vertices.empty())
    {
        marking.geoset.reset();
        return true;
    }
    if (!marking.geoset)
        marking.geoset.reset(GrDynasetCreate(GR_FVF_POSITION | GR_FVF_NORMAL, 0));
    struct Corner
    {
        Vec3 position, normal;
    };
    auto* corner =
        static_cast<Corner*>(GrDynasetLockVertices(marking.geoset.get(), static_cast<uint32_t>(vertices.size())));
    Vec3 min = vertices[0], max = min;
    for (const Vec3& at : vertices)
    {
        constexpr Vec3 UP = {0, 0, -1};
        *corner++ = {at, UP};
        min = {std::min(min.x, at.x), std::min(min.y, at.y), std::min(min.z, at.z)};
        max = {std::max(max.x, at.x), std::max(max.y, at.y), std::max(max.z, at.z)};
    }
    GrDynasetUnlockVertices(marking.geoset.get(), min, max);
    return true;
}

// The triangles that a shape touches, as far as blocks are near enough to be drawn.
template <typename Touches>
bool Mark(Terrain& terrain, const Rect& rect, TrnMarking& marking, Touches&& touches)
{
    const TerrainMesh& mesh = TrnMeshOf(terrain);
    SpaceVector<Vec3> vertices = MakeScratch<Vec3>();
    ForEachBlock(TrnCellsUnder(terrain, rect),
                 [&](int32_t column, int32_t row)
                 {
                     if (mesh.chunks.Contains(column, row))
                         WalkBlock(
                             {terrain, column, row}, rect, [](const TrnSquare&) { return true; },
                             [&](const TrnTriangleCorners& corners)
                             {
                                 if (vertices.size() < MOST_VERTICES && touches(corners))
                                     vertices.insert(vertices.end(), corners.begin(), corners.end());
                             });
                 });
    return SetMarking(marking, vertices);
}

bool Overlaps(const std::array<Vec2, 4>& quad, const TrnTriangleCorners& corners)
{
    for (const Vec2& corner : quad)
        if (TrnContains(corners, corner))
            return true;
    for (uint32_t i = 0; i < 3; ++i)
    {
        const Vec2 from = {corners[i].x, corners[i].y};
        const Vec2 along = Vec2{corners[(i + 1) % 3].x, corners[(i + 1) % 3].y} - from;
        if (PolygonContainsPoint(from, quad))
            return true;
        for (uint32_t side = 0; side < quad.size(); ++side)
            if (MathSegmentsIntersect2d(from, along, quad[side], quad[(side + 1) % quad.size()] - quad[side]))
                return true;
    }
    return false;
}
}

std::optional<float> TrnMeshAltitude(const Terrain& terrain, const Vec2& point, float radius)
{
    TrnDisc disc = {point, std::max(radius, 1.0f)};
    const Rect rect = RectAround(point, disc.radius);
    const PartitionRange cells = TrnCellsUnder(terrain, rect);
    if (cells.IsEmpty())
        return std::nullopt;
    const auto isInside = [&](const Vec3& corner) {
        return Vec2LengthSquared(Vec2{corner.x, corner.y} - point) < disc.radius * disc.radius;
    };
    ForEachBlock(cells,
                 [&](int32_t column, int32_t row)
                 {
                     const Block block = {terrain, column, row};
                     const TrnChunk* chunk = terrain.mesh ? terrain.mesh->chunks.Find(column, row) : nullptr;
                     // A square that lies wholly in the disc needs no look at its triangles: its highest point counts.
                     const auto enters = [&](const TrnSquare& square)
                     {
                         const TrnPlace corner = square.corner;
                         const auto right = static_cast<uint8_t>(corner.column + square.size);
                         const auto bottom = static_cast<uint8_t>(corner.row + square.size);
                         const Vec3 corners[] = {block.At(corner), block.At(TrnPlace{right, corner.row}),
                                                 block.At(TrnPlace{corner.column, bottom}),
                                                 block.At(TrnPlace{right, bottom})};
                         if (!chunk || chunk->flags & TRN_CHUNK_IS_NEW || square.size == 1 ||
                             !std::ranges::all_of(corners, isInside))
                             return true;
                         const uint32_t number = TrnSquareAt(corner.column, corner.row, square.size);
                         disc.z = std::min(disc.z, block.At(TrnGetTables().vertexPlaces[chunk->summits[number]]).z);
                         disc.isTouched = true;
                         return false;
                     };
                     WalkBlock(block, rect, enters, [&](const TrnTriangleCorners& corners) { disc.Add(corners); });
                 });
    return disc.Altitude(terrain.flags);
}

bool TrnQueryLine(Terrain& terrain, const Vec2& from, const Vec2& to, std::vector<Vec3>& points)
{
    const Vec2 along = to - from;
    const Rect rect = {std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x), std::max(from.y, to.y)};
    const TerrainMesh& mesh = TrnMeshOf(terrain);
    SpaceVector<Bend> bends = MakeScratch<Bend>();
    GridWalk blocks(terrain.rect, terrain.columns / TRN_CELLS, terrain.rows / TRN_CELLS);
    for (bool on = blocks.Begin(from, to); on; on = blocks.Step())
        if (mesh.chunks.Contains(blocks.Column(), blocks.Row()))
        {
            const Block block = {terrain, blocks.Column(), blocks.Row()};
            const auto enters = [&](const TrnSquare& square)
            {
                const Rect place = block.At(square);
                const Vec2 middle = {(place.x0 + place.x1) / 2, (place.y0 + place.y1) / 2};
                // All corners on one side of the line: it passes by.
                const float reach = (std::abs(along.x) + std::abs(along.y)) * (place.x1 - place.x0) / 2;
                return std::abs(Vec2Cross(along, middle - from)) <= reach;
            };
            WalkBlock(
                block, rect, enters,
                [&](const TrnTriangleCorners& corners)
                {
                    const Part part = Clip(from, along, corners);
                    if (part.start > part.end)
                        return;
                    const Vec3 normal = TrnNormalOf(corners);
                    for (const float place : {part.start, part.end})
                    {
                        const Vec2 at = from + along * place;
                        const Vec2 offset = at - Vec2{corners[0].x, corners[0].y};
                        bends.push_back(
                            {place, {at.x, at.y, corners[0].z - Vec2Dot({normal.x, normal.y}, offset) / normal.z}});
                    }
                });
        }
    if (bends.empty())
    {
        points.insert(points.end(), {{from.x, from.y, 0}, {to.x, to.y, 0}});
        return false;
    }
    std::ranges::sort(bends, {}, &Bend::place);
    bends.insert(bends.begin(), {0, {from.x, from.y, TrnMeshAltitude(terrain, from, 1).value_or(0)}});
    for (size_t i = 0; i < bends.size(); ++i)
        if (i + 1 == bends.size() || !AreClose(bends[i].point, bends[i + 1].point))
            points.push_back(bends[i].point);
    return true;
}

bool TrnQueryCircleGeoset(Terrain& terrain, const Vec2& centre, float radius, TrnMarking& marking)
{
    const TrnDisc disc = {centre, radius};
    // A circle without a size marks nothing.
    return Mark(terrain, radius > 0 ? RectAround(centre, radius) : Rect{1, 1, 0, 0}, marking,
                [&](const TrnTriangleCorners& corners) { return disc.Touches(corners); });
}

bool TrnQueryQuadGeoset(Terrain& terrain, const std::array<Vec2, 4>& corners, TrnMarking& marking)
{
    const auto [left, right] = std::ranges::minmax(corners, {}, &Vec2::x);
    const auto [bottom, top] = std::ranges::minmax(corners, {}, &Vec2::y);
    return Mark(terrain, {left.x, bottom.y, right.x, top.y}, marking,
                [&](const TrnTriangleCorners& triangle) { return Overlaps(corners, triangle); });
}
