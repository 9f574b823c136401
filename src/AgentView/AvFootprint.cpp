#include "AgentView/AvFiles.h"
#include "AgentView/AvInt.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Random.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrBound.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrDyn.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatrix.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"

#include <algorithm>
#include <cmath>

namespace
{
#include "Materials/Footprint.inc"

constexpr float TILE = 3072;     // one geoset for each
constexpr float CELL = 96;       // of the terrain: two triangles, with the diagonal from the lower left
constexpr size_t MOST_TILES = 256, MOST_VERTICES = 512;     // in each
constexpr float HALF_LENGTH = 7, HALF_WIDTH = 3.5f;
constexpr float LEAST_STEP = 3, LEAST_GAP = 5;
constexpr float ABOVE_GROUND = 1;
constexpr uint32_t CATEGORY = 2;

// What a step leaves there, by a quarter of the number of the surface. Others are like the first ones.
struct Trace
{
    float strength = 1;
    bool isFaint = false;
};
constexpr Trace TRACES[] = {{0}, {1}, {1}, {4}, {4}, {1}, {0.1f}, {4}, {1}, {1}, {2}, {0.15f}, {4, true}};
constexpr uint32_t WITHOUT_TRACES[] = {8, 12, 28, 40};
constexpr uint32_t SOFT[] = {24, 44, 48};

struct Vertex
{
    Vec3 position, normal, tangent, binormal;
    Vec2 texture;
};
constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL | GR_FVF_TEXCOORD0;
static_assert(sizeof(Vertex) == 56);

struct Footprint
{
    Vec2 place;
    uint32_t vertices, indices;
};
struct Tile
{
    int32_t x, y;
    Owned<HGrDynaset> geoset{GrDynasetCreate(FORMAT, 0)};
    Owned<HGrModel> model;
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    std::vector<Footprint> footprints;     // the oldest first
    uint32_t lastDrawn = 0;
};

struct State
{
    Owned<HGrMaterial> material;
    bool isLit = false;
    std::vector<std::unique_ptr<Tile>> tiles;
    uint32_t frame = 0;
    Vec3 last;     // of anybody
};
State s_state;

int32_t TileOf(float place)
{
    return static_cast<int32_t>(std::floor(place / TILE));
}

// --- The shape: a rectangle that follows the triangles of the ground ---

struct Corner
{
    Vec2 place, texture;
};
struct Polygon
{
    static constexpr size_t MOST = 12;     // of a rectangle within one triangle there are no more than seven
    std::array<Corner, MOST> corners;
    size_t count = 0;

    void Add(const Corner& corner)
    {
        if (count < MOST)
            corners[count++] = corner;
    }
};
using Polygons = std::vector<Polygon>;

// The line has all places whose product with the normal is the distance.
void Cut(Polygons& polygons, const Vec2& normal, float distance)
{
    constexpr float ON_LINE = 1e-4f;
    for (size_t i = polygons.size(); i-- > 0;)
    {
        const Polygon whole = polygons[i];
        Polygon front, back;
        bool hasFront = false, hasBack = false;
        for (size_t k = 0; k < whole.count; ++k)
        {
            const Corner &from = whole.corners[k], &to = whole.corners[(k + 1) % whole.count];
            const float a = Vec2Dot(normal, from.place) - distance, b = Vec2Dot(normal, to.place) - distance;
            hasFront |= a > ON_LINE;
            hasBack |= a < -ON_LINE;
            if (a >= -ON_LINE)
                front.Add(from);
            if (a <= ON_LINE)
                back.Add(from);
            if ((a > ON_LINE && b < -ON_LINE) || (a < -ON_LINE && b > ON_LINE))
            {
                const float part = a / (a - b);
                const Corner between = {from.place + (to.place - from.place) * part,
                                        from.texture + (to.texture - from.texture) * part};
                front.Add(between);
                back.Add(between);
            }
        }
        if (!hasFront || !hasBack)
            continue;
        polygons[i] = front;
        polygons.push_back(back);
    }
}

void CutAlongGround(Polygons& polygons)
{
    Rect box = {INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const Corner& corner : std::span(polygons.front().corners).first(polygons.front().count))
        box = {std::min(box.x0, corner.place.x), std::min(box.y0, corner.place.y), std::max(box.x1, corner.place.x),
               std::max(box.y1, corner.place.y)};
    const auto cutAll = [&](const Vec2& normal, float low, float high)
    {
        for (float line = std::ceil(low / CELL) * CELL; line < high; line += CELL)
            Cut(polygons, normal, line);
    };
    cutAll({1, 0}, box.x0, box.x1);
    cutAll({0, 1}, box.y0, box.y1);
    cutAll({1, -1}, box.x0 - box.y1, box.x1 - box.y0);
}

// --- Tiles ---

Tile& FindTile(const Vec3& foot)
{
    const int32_t x = TileOf(foot.x), y = TileOf(foot.y);
    for (const std::unique_ptr<Tile>& tile : s_state.tiles)
        if (tile->x == x && tile->y == y)
            return *tile;
    if (s_state.tiles.size() >= MOST_TILES)
        s_state.tiles.erase(std::ranges::min_element(s_state.tiles, {}, &Tile::lastDrawn));
    Tile& tile = *s_state.tiles.emplace_back(std::make_unique<Tile>(Tile{x, y}));
    const HGrGeoset geoset = tile.geoset.get();
    const HGrMaterial material = s_state.material.get();
    tile.model.reset(GrModelCreate(std::span(&geoset, 1), std::span(&material, 1)));
    GrModelSetCategory(tile.model.get(), CATEGORY);
    GrModelSetTransform(tile.model.get(), 0, GR_MATRIX_IDENTITY);
    tile.lastDrawn = s_state.frame;
    return tile;
}

void DropOldest(Tile& tile)
{
    const Footprint oldest = tile.footprints.front();
    tile.footprints.erase(tile.footprints.begin());
    tile.vertices.erase(tile.vertices.begin(), tile.vertices.begin() + oldest.vertices);
    tile.indices.erase(tile.indices.begin(), tile.indices.begin() + oldest.indices);
    for (uint16_t& index : tile.indices)
        index = static_cast<uint16_t>(index - oldest.vertices);
}

void Upload(const Tile& tile)
{
    GrBox box;
    for (const Vertex& vertex : tile.vertices)
        box.Add(vertex.position);
    if (void* room = GrDynasetLockVertices(tile.geoset.get(), static_cast<uint32_t>(tile.vertices.size())))
        std::copy(tile.vertices.begin(), tile.vertices.end(), static_cast<Vertex*>(room));
    GrDynasetUnlockVertices(tile.geoset.get(), box.min, box.max);
    GrDynasetSetIndices(tile.geoset.get(), tile.indices);
}

void Add(Tile& tile, const Vec2& place, const Polygons& polygons, const Vertex& frame)
{
    Footprint added = {place};
    for (const Polygon& polygon : polygons)
    {
        added.vertices += static_cast<uint32_t>(polygon.count);
        added.indices += static_cast<uint32_t>(3 * (polygon.count - 2));
    }
    if (added.vertices > MOST_VERTICES)
        return;
    while (tile.vertices.size() + added.vertices > MOST_VERTICES)
        DropOldest(tile);
    for (const Polygon& polygon : polygons)
    {
        const auto first = static_cast<uint16_t>(tile.vertices.size());
        for (const Corner& corner : std::span(polygon.corners).first(polygon.count))
        {
            Vertex vertex = frame;
            vertex.position = {corner.place.x, corner.place.y, MapQueryTerrainAltitude(corner.place) - ABOVE_GROUND};
            vertex.texture = corner.texture;
            tile.vertices.push_back(vertex);
        }
        for (uint16_t k = 2; k < polygon.count; ++k)
            for (const int index : {first + 0, first + k - 1, first + k})
                tile.indices.push_back(static_cast<uint16_t>(index));
    }
    tile.footprints.push_back(added);
    Upload(tile);
}

Trace TraceOn(uint32_t surface)
{
    if (!s_state.isLit)
        return {1, !std::ranges::count(SOFT, surface)};
    return surface / 4 < std::size(TRACES) ? TRACES[surface / 4] : Trace();
}
}

void AvFootprintStartup()
{
    constexpr uint32_t NEEDED = DDI_CAP_PIXEL_SHADERS_2 | DDI_CAP_VERTEX_SHADERS;
    constexpr uint32_t PLAIN_ORDER = 4;
    const uint32_t caps = GrDeviceGetSetting(nullptr, GR_SET_CAPS);
    s_state = {.isLit = (caps & (NEEDED | DDI_CAP_DIRECT3D_8)) == NEEDED};
    const Owned<HGrTexture> texture(
        GrTextureLoad(s_state.isLit ? FILE_LIT_FOOTPRINTS : FILE_FOOTPRINTS, GR_TEX_FULL_DETAIL));
    const HGrTexture lent = texture.get();
    const GrMatLayer layer = {lent, GR_OP_MULTIPLY_TWICE, GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
    s_state.material.reset(s_state.isLit
                               ? GrMaterialCreateFromData(FOOTPRINT_LIT, std::span(&lent, 1))
                               : GrMaterialCreate(std::span(&layer, 1), GR_MATERIAL_NO_DEPTH_WRITE, PLAIN_ORDER));
}

void AvFootprintShutdown()
{
    s_state = {};
}

void AvFootprintAdd(const PathPos& place, const Vec3& foot, const Vec2& facing, float scale, uint32_t side)
{
    const Rect map = MapGetRect();
    const float reach = HALF_LENGTH * scale;
    const bool isInside =
        foot.x - reach >= map.x0 && foot.x + reach <= map.x1 && foot.y - reach >= map.y0 && foot.y + reach <= map.y1;
    if (!isInside || !s_state.material || Vec3LengthSquared(foot - s_state.last) < LEAST_STEP * LEAST_STEP)
        return;
    s_state.last = foot;
    const uint32_t surface = MapGetSurfaceKind(place);
    if (place.plane || std::ranges::count(WITHOUT_TRACES, surface))
        return;
    // They would darken each other, until a dancer stood on black spots.
    const Vec2 at = {foot.x, foot.y};
    Tile& tile = FindTile(foot);
    if (std::ranges::any_of(tile.footprints, [&](const Footprint& other)
                            { return Vec2LengthSquared(other.place - at) < LEAST_GAP * LEAST_GAP; }))
        return;
    const Trace trace = TraceOn(surface);

    const Vec3 up = MapQueryTerrainNormal(place);
    const Vec3 ahead = Vec3NormalizeTo(Vec3Cross(up, Vec3Cross({facing.x, facing.y, 0}, up)));
    const Vec3 aside = Vec3Cross(up, ahead) * (HALF_WIDTH * scale);
    const Vec3 along = ahead * reach;

    // The texture has two footprints for each kind of shoes. The other foot's are mirrored.
    constexpr float COLUMN = 0.25f;
    const bool isOther = side & 1;
    const float column = (side < 2 ? 2 * COLUMN : 0) + (RandomEffectNext() & 1 ? COLUMN : 0);
    const float left = isOther ? column + COLUMN : column, right = isOther ? column : column + COLUMN;
    const float top = trace.isFaint ? 0.5f : 0, bottom = top + 0.5f;
    const auto corner = [&](float x, float y, const Vec2& texture) {
        return Corner{{foot.x + aside.x * x + along.x * y, foot.y + aside.y * x + along.y * y}, texture};
    };
    static Polygons s_polygons;     // keeps its room
    s_polygons.assign(1, {});
    s_polygons[0].Add(corner(-1, 1, {left, top}));
    s_polygons[0].Add(corner(1, 1, {right, top}));
    s_polygons[0].Add(corner(1, -1, {right, bottom}));
    s_polygons[0].Add(corner(-1, -1, {left, bottom}));
    CutAlongGround(s_polygons);
    Add(tile, at, s_polygons,
        {.normal = up,
         .tangent = Vec3NormalizeTo(isOther ? -aside : aside) * trace.strength,
         .binormal = -ahead * trace.strength});
}

void AvFootprintCollect(std::vector<HGrModel>& models, float)
{
    ++s_state.frame;
    const Vec3& eye = AvManagerGetCamera().eye;
    const int32_t x = TileOf(eye.x), y = TileOf(eye.y);
    for (const std::unique_ptr<Tile>& tile : s_state.tiles)
        if (std::abs(tile->x - x) <= 1 && std::abs(tile->y - y) <= 1)
        {
            models.push_back(tile->model.get());
            tile->lastDrawn = s_state.frame;
        }
}
