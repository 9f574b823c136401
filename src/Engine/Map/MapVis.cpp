// The ground around the camera is a window of columns, each with its highest and its lowest point. From the column of the
// eye, rays run to the border of the window and rise over what they meet: columns that lie below them are hidden.
#include "Engine/Map/MapVis.h"

#include "Base/rtl/Math.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrCull.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"

#include <cmath>
#include <limits>

namespace
{
constexpr int32_t BLOCK_COLUMNS = 16;
constexpr int32_t BLOCKS_AROUND = 8;     // of the eye's own
constexpr int32_t SIDE = (2 * BLOCKS_AROUND + 1) * BLOCK_COLUMNS;
constexpr int32_t CACHE_SIDE = 2 * BLOCKS_AROUND + 2;
constexpr uint32_t COLUMN_CELLS = 2;

constexpr float DEFAULT_BIAS = 240;     // how high things may stand on the ground
constexpr float EYE_MAY_RISE = 50;      // before all is looked at anew
constexpr int32_t SURE_STEPS = 10;      // a ray that runs so far stands for the one beside it
constexpr float ENDLESS = std::numeric_limits<float>::infinity();

// Of the ground in a column. Heights grow downward, so the top is the smaller.
struct Bounds
{
    float top = -ENDLESS, bottom = -ENDLESS;
};
// Off the map there is a wall that hides all behind it.
constexpr Bounds WALL;

// --- Bits, at five sizes of cells ---

constexpr uint32_t SideOf(uint32_t level)
{
    return uint32_t{SIDE} >> level;
}
constexpr uint32_t WordsOf(uint32_t level)
{
    return (SideOf(level) + 31) / 32;
}

struct Pyramid
{
    std::array<std::vector<uint32_t>, MAP_VIS_LEVELS> levels;     // rows of words each

    Pyramid()
    {
        for (uint32_t level = 0; level < MAP_VIS_LEVELS; ++level)
            levels[level].resize(SideOf(level) * WordsOf(level));
    }

    bool Has(uint32_t level, uint32_t column, uint32_t row) const
    {
        return levels[level][row * WordsOf(level) + column / 32] >> column % 32 & 1;
    }
};

// Each pair of bits becomes one: set when either was.
constexpr uint32_t HalveBits(uint32_t word)
{
    word = (word | word >> 1) & 0x55555555;
    word = (word | word >> 1) & 0x33333333;
    word = (word | word >> 2) & 0x0F0F0F0F;
    word = (word | word >> 4) & 0x00FF00FF;
    return (word | word >> 8) & 0x0000FFFF;
}

void BuildLevels(Pyramid& pyramid)
{
    for (uint32_t level = 1; level < MAP_VIS_LEVELS; ++level)
    {
        const std::vector<uint32_t>& finer = pyramid.levels[level - 1];
        const uint32_t words = WordsOf(level), finerWords = WordsOf(level - 1);
        for (uint32_t row = 0; row < SideOf(level); ++row)
        {
            const uint32_t* upper = &finer[2 * row * finerWords];
            const uint32_t* lower = upper + finerWords;
            uint32_t* out = &pyramid.levels[level][row * words];
            std::fill_n(out, words, 0);
            for (uint32_t word = 0; word < finerWords; ++word)
                out[word / 2] |= HalveBits(upper[word] | lower[word]) << word % 2 * 16;
        }
    }
}

// --- What is known ---

struct Block
{
    bool isKnown = false;
    int32_t column = 0, row = 0;
    float top = ENDLESS;     // of all columns
    std::array<Bounds, BLOCK_COLUMNS * BLOCK_COLUMNS> columns;
};

struct State
{
    bool isKnown = false;            // else all is visible
    int32_t column = 0, row = 0;     // of the window's corner on the map, which may lie outside
    bool hasWindow = false;
    std::vector<Bounds> bounds = std::vector<Bounds>(size_t{SIDE} * SIDE);
    std::vector<Block> blocks = std::vector<Block>(size_t{CACHE_SIDE} * CACHE_SIDE);
    float top = ENDLESS;

    // Of the last sweep.
    int32_t eyeColumn = -1, eyeRow = -1;     // in the window
    float eyeZ = ENDLESS;                    // as high as the eye may rise
    float waterZ = 0;

    std::array<std::vector<uint32_t>, MAP_VIEWS> swept;     // as the finest level, in all directions
    std::array<Pyramid, MAP_VIEWS> views;

    bool usesData = true;
    std::vector<Owned<HGrModel>> boxes;
    Owned<HGrModel> picture;

    State()
    {
        for (std::vector<uint32_t>& bits : swept)
            bits.resize(SideOf(0) * WordsOf(0));
    }

    const Bounds& At(int32_t x, int32_t y) const { return bounds[static_cast<size_t>(y * SIDE + x)]; }
    void Mark(uint32_t view, int32_t x, int32_t y)
    {
        const auto column = static_cast<uint32_t>(x);
        swept[view][static_cast<uint32_t>(y) * WordsOf(0) + column / 32] |= 1u << column % 32;
    }
};

State& Get()
{
    static State& state = *new State;     // maps may end after everything else
    return state;
}
}

// --- What a map's file says of columns ---

struct MapVisData
{
    float bias = DEFAULT_BIAS;
    uint32_t blockColumns = 0;
    std::vector<int32_t> firstTops;     // for each block, or -1
    std::vector<float> tops;            // of its columns; endless where the file has none

    // Null for a block that the file doesn't have.
    const float* Find(int32_t column, int32_t row) const
    {
        const int32_t first = firstTops[static_cast<size_t>(row) * blockColumns + static_cast<size_t>(column)];
        return first < 0 ? nullptr : &tops[static_cast<size_t>(first)];
    }
};

namespace
{
// Values come as bytes. One that is there twice is followed by how often it comes again.
bool ReadTops(ByteReader in, std::vector<float>& tops)
{
    const auto stored = in.Read<MapStoredColumns>();
    const float base = stored.base, scale = stored.scale;
    if (!std::isfinite(base) || !std::isfinite(scale))
        return false;
    const size_t end = tops.size() + size_t{BLOCK_COLUMNS} * BLOCK_COLUMNS;
    int32_t last = -1;
    while (tops.size() < end && in.Left())
    {
        const uint8_t value = in.U8();
        const size_t count = value == last ? 1u + in.U8() : 1u;
        last = value == last ? -1 : value;
        tops.insert(tops.end(), count, value ? base + static_cast<float>(value) * scale : ENDLESS);
    }
    return !in.HasFailed() && tops.size() == end;
}
}

void MapVisDataDestroy(MapVisData* data)
{
    delete data;
}

OwnedVisData MapVisDataImport(const MapParams& params, std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    const auto header = in.Read<MapStoredVisibility>();
    const ByteReader content(in.Bytes(header.size));
    if (in.HasFailed() || header.magic != MapStoredVisibility().magic || header.version != 0 ||
        !std::isfinite(header.bias.Get()))
        return nullptr;

    OwnedVisData data(new MapVisData);
    data->bias = header.bias;
    const auto blocks = [](float length) { return static_cast<uint32_t>(std::lround(length / MAP_BLOCK)); };
    data->blockColumns = blocks(params.rect.x1 - params.rect.x0);
    ByteReader offsets = content;
    for (const int32_t offset :
         offsets.ReadList<int32_t>(uint64_t{data->blockColumns} * blocks(params.rect.y1 - params.rect.y0)))
    {
        data->firstTops.push_back(offset < 0 ? -1 : static_cast<int32_t>(data->tops.size()));
        ByteReader entry = content;
        entry.MoveTo(static_cast<uint32_t>(offset));
        if (offset != -1 && !ReadTops(entry, data->tops))
            return nullptr;
    }
    return offsets.HasFailed() ? nullptr : std::move(data);
}

// --- The window ---

namespace
{
Bounds BoundsOfColumn(const MsGrid<float>& heights, uint32_t column, uint32_t row, float bias)
{
    // What lies below the sea counts as its surface.
    float top = 0, bottom = -ENDLESS;
    for (uint32_t y = row; y <= row + COLUMN_CELLS; ++y)
        for (uint32_t x = column; x <= column + COLUMN_CELLS; ++x)
        {
            const float z = std::min(heights.At(x, y), 0.0f);
            top = std::min(top, z);
            bottom = std::max(bottom, z);
        }
    return {top - bias, bottom};
}

const Block& GetBlock(State& state, const Map& map, int32_t column, int32_t row)
{
    Block& block = state.blocks[static_cast<size_t>(column % CACHE_SIDE + row % CACHE_SIDE * CACHE_SIDE)];
    if (block.isKnown && block.column == column && block.row == row)
        return block;
    block.isKnown = true;
    block.column = column;
    block.row = row;
    block.top = ENDLESS;

    const MapVisData* data = state.usesData ? map.visibility.get() : nullptr;
    const float bias = data ? data->bias : DEFAULT_BIAS;
    const float* tops = data ? data->Find(column, row) : nullptr;
    const auto firstX = static_cast<uint32_t>(column) * MAP_BLOCK_CELLS;
    const auto firstY = static_cast<uint32_t>(row) * MAP_BLOCK_CELLS;
    for (uint32_t i = 0; i < block.columns.size(); ++i)
    {
        Bounds& bounds = block.columns[i];
        bounds = BoundsOfColumn(map.terrain->heights, firstX + i % BLOCK_COLUMNS * COLUMN_CELLS,
                                firstY + i / BLOCK_COLUMNS * COLUMN_CELLS, bias);
        if (tops)
            bounds.top = std::min(bounds.top, tops[i]);
        block.top = std::min(block.top, bounds.top);
    }
    return block;
}

void BuildBounds(State& state, const Map& map)
{
    std::ranges::fill(state.bounds, WALL);
    state.top = ENDLESS;
    const auto columns = static_cast<int32_t>(map.terrain->columns / MAP_BLOCK_CELLS);
    const auto rows = static_cast<int32_t>(map.terrain->rows / MAP_BLOCK_CELLS);
    const int32_t x0 = state.column / BLOCK_COLUMNS, y0 = state.row / BLOCK_COLUMNS;
    for (int32_t y = std::max(y0, 0); y < std::min(y0 + SIDE / BLOCK_COLUMNS, rows); ++y)
        for (int32_t x = std::max(x0, 0); x < std::min(x0 + SIDE / BLOCK_COLUMNS, columns); ++x)
        {
            const Block& block = GetBlock(state, map, x, y);
            state.top = std::min(state.top, block.top);
            for (int32_t row = 0; row < BLOCK_COLUMNS; ++row)
                std::copy_n(&block.columns[static_cast<size_t>(row * BLOCK_COLUMNS)], BLOCK_COLUMNS,
                            &state.bounds[static_cast<size_t>(((y - y0) * BLOCK_COLUMNS + row) * SIDE +
                                                              (x - x0) * BLOCK_COLUMNS)]);
        }

    // No ray leaves the window.
    for (int32_t i = 0; i < SIDE; ++i)
        for (const int32_t place : {i, (SIDE - 1) * SIDE + i, i * SIDE, i * SIDE + SIDE - 1})
            state.bounds[static_cast<size_t>(place)] = WALL;
}

// --- The sweep ---

// One ray, from the column of the eye to one on the border. Its line of sight begins steeply and rises to the lowest
// ground that it meets, so nothing is hidden that some part of the column could see.
class Ray
{
public:
    Ray(State& state, float eyeZ) : m_state(state), m_eyeZ(eyeZ) {}

    // Where a ray runs between two columns, an early one takes the further and a late one the nearer. Answers the step
    // at which it first met something hidden.
    int32_t March(int32_t toX, int32_t toY, bool isEarly)
    {
        const int32_t dx = toX - m_state.eyeColumn, dy = toY - m_state.eyeRow;
        const int32_t stepX = dx < 0 ? -1 : 1, stepY = dy < 0 ? -1 : 1;
        const bool isAlongX = std::abs(dx) >= std::abs(dy);
        const int32_t steps = std::max(std::abs(dx), std::abs(dy)), sideSteps = std::min(std::abs(dx), std::abs(dy));

        int32_t x = m_state.eyeColumn, y = m_state.eyeRow, error = isEarly ? steps - 1 : 0, firstHidden = steps;
        m_z = m_slope = ENDLESS;
        m_isOverWater = false;
        for (int32_t step = 1; step <= steps && m_z > m_eyeZ; ++step, m_z += m_slope)
        {
            (isAlongX ? x : y) += isAlongX ? stepX : stepY;
            error += sideSteps;
            if (error >= steps)
            {
                // It touches two columns on its way over a corner. They hide nothing: it may pass either.
                error -= steps;
                Look(x, y);
                (isAlongX ? y : x) += isAlongX ? stepY : stepX;
                Look(isAlongX ? x - stepX : x, isAlongX ? y : y - stepY);
            }
            if (!Look(x, y))
                firstHidden = std::min(firstHidden, step);
            else if (!RiseOver(m_state.At(x, y).bottom, step))
                break;
        }
        return firstHidden;
    }

private:
    // Whether a column can be seen.
    bool Look(int32_t x, int32_t y)
    {
        const Bounds& bounds = m_state.At(x, y);
        if (m_z <= bounds.top)
            return false;
        m_state.Mark(MAP_VIEW_EYE, x, y);
        m_isOverWater |= std::min(m_z, bounds.bottom) >= m_state.waterZ;
        if (m_isOverWater)
            m_state.Mark(MAP_VIEW_WATER, x, y);
        return true;
    }

    // False when all beyond is hidden.
    bool RiseOver(float bottom, int32_t step)
    {
        if (m_z <= bottom)
            return true;
        m_z = bottom;
        m_slope = (bottom - m_eyeZ) / static_cast<float>(step);
        return m_slope > 0;
    }

    State& m_state;
    float m_eyeZ;
    float m_z = 0, m_slope = 0;     // of the line of sight, for each step
    bool m_isOverWater = false;
};

void Sweep(State& state)
{
    for (std::vector<uint32_t>& bits : state.swept)
        std::ranges::fill(bits, 0);

    // From higher up one sees all that one sees from below, and more: so the eye may rise a little, and no column reaches
    // above the line of sight.
    Ray ray(state, std::min(state.eyeZ, state.top - 1));
    state.Mark(MAP_VIEW_EYE, state.eyeColumn, state.eyeRow);
    if (state.At(state.eyeColumn, state.eyeRow).bottom >= state.waterZ)
        state.Mark(MAP_VIEW_WATER, state.eyeColumn, state.eyeRow);

    bool lastWasSure = false;
    const auto look = [&](int32_t x, int32_t y)
    {
        const bool isSure = ray.March(x, y, false) >= SURE_STEPS;
        if (!isSure || !std::exchange(lastWasSure, isSure))
            ray.March(x, y, true);
        lastWasSure = isSure;
    };
    constexpr int32_t last = SIDE - 1;
    for (int32_t i = 0; i < last; ++i)
    {
        look(last, i);
        look(last - i, last);
        look(0, last - i);
        look(i, 0);
    }
}

// --- The direction of the camera ---

void MaskDirection(State& state, const Rect& map)
{
    // The view has rows from the south, and counts from the middle of the world.
    const int32_t west = MathFloorToInt(map.x0 / MAP_COLUMN) + state.column;
    const int32_t north = MathFloorToInt(map.y1 / MAP_COLUMN) - state.row;
    std::array<GrCellSpan, SIDE + 2> spans;     // one more on either side, for maps that lie askew to these columns
    const GrCellRect seen = GrCullGrid({MAP_COLUMN, MAP_COLUMN}, north - SIDE - 1, spans);
    const bool hasView = seen != GrCellRect();

    for (int32_t row = 0; row < SIDE; ++row)
    {
        const GrCellSpan& span = spans[static_cast<size_t>(SIDE - row)];
        const int32_t first = hasView ? std::clamp(span.first - west - 1, 0, SIDE) : 0;
        const int32_t end = !hasView ? SIDE : span.first == span.end ? 0 : std::clamp(span.end - west + 1, 0, SIDE);
        for (uint32_t word = 0; word < WordsOf(0); ++word)
        {
            const int32_t from = std::clamp(first - static_cast<int32_t>(word) * 32, 0, 32);
            const int32_t to = std::clamp(end - static_cast<int32_t>(word) * 32, 0, 32);
            const uint64_t mask = from < to ? (uint64_t{1} << to) - (uint64_t{1} << from) : 0;
            const size_t place = static_cast<size_t>(row) * WordsOf(0) + word;
            for (uint32_t view = 0; view < MAP_VIEWS; ++view)
                state.views[view].levels[0][place] = state.swept[view][place] & static_cast<uint32_t>(mask);
        }
    }
}
}

uint32_t MapVisViews(uint32_t level, int32_t column, int32_t row)
{
    constexpr uint32_t all = (1u << MAP_VIEWS) - 1;
    const State& state = Get();
    if (!state.isKnown || !ED_CHECK(level < MAP_VIS_LEVELS))
        return all;
    const auto x = static_cast<uint32_t>(column - (state.column >> level));
    const auto y = static_cast<uint32_t>(row - (state.row >> level));
    if (x >= SideOf(level) || y >= SideOf(level))
        return all;
    return uint32_t{state.views[MAP_VIEW_EYE].Has(level, x, y)} << MAP_VIEW_EYE |
           uint32_t{state.views[MAP_VIEW_WATER].Has(level, x, y)} << MAP_VIEW_WATER;
}

MapVisUpdated MapVisUpdate(const Vec3& eye, float waterZ)
{
    const Map* map = MapGetCurrent();
    if (!map || map->terrain->heights.IsEmpty())
        return {};
    State& state = Get();
    const Rect& rect = map->params.rect;
    const auto columnOf = [](float distance, uint32_t cells)
    { return std::clamp(MathFloorToInt(distance / MAP_COLUMN), 0, static_cast<int32_t>(cells / COLUMN_CELLS) - 1); };
    const int32_t column = columnOf(std::clamp(eye.x, rect.x0, rect.x1) - rect.x0, map->terrain->columns);
    const int32_t row = columnOf(rect.y1 - std::clamp(eye.y, rect.y0, rect.y1), map->terrain->rows);

    MapVisUpdated updated;
    const auto corner = [](int32_t place) { return (place / BLOCK_COLUMNS - BLOCKS_AROUND) * BLOCK_COLUMNS; };
    if (!state.hasWindow || state.column != corner(column) || state.row != corner(row))
    {
        state.hasWindow = true;
        state.column = corner(column);
        state.row = corner(row);
        BuildBounds(state, *map);
        state.eyeZ = ENDLESS;
        updated.isNew = true;
    }
    const int32_t x = column - state.column, y = row - state.row;
    if (x != state.eyeColumn || y != state.eyeRow || eye.z < state.eyeZ || waterZ != state.waterZ)
    {
        state.eyeColumn = x;
        state.eyeRow = y;
        state.eyeZ = eye.z - EYE_MAY_RISE;
        state.waterZ = waterZ;
        Sweep(state);
        updated.isNew = true;
    }

    MaskDirection(state, rect);
    for (Pyramid& view : state.views)
        BuildLevels(view);
    state.isKnown = true;
    updated.showsWater = std::ranges::any_of(state.views[MAP_VIEW_WATER].levels.back(), std::identity());
    return updated;
}

void MapVisReset()
{
    State& state = Get();
    for (Block& block : state.blocks)
        block.isKnown = false;
    state.hasWindow = false;
}

void MapVisRelease()
{
    State& state = Get();
    MapVisReset();
    state.isKnown = false;
    state.boxes.clear();
    state.picture.reset();
}

void MapVisToggleData()
{
    Get().usesData = !Get().usesData;
    MapVisReset();
}

// --- To look at it ---

namespace
{
constexpr int32_t BOXES_AROUND = 16;
constexpr uint32_t PICTURE_SIDE = 256;
constexpr uint32_t PICTURE_ORDER = 14;     // after all else

struct BoxMesh
{
    std::vector<Vec3> vertices;
    std::vector<uint16_t> indices;

    void Add(const Vec3& min, const Vec3& max)
    {
        // Corner i has its larger x, y and z by the bits of i.
        constexpr uint16_t triangles[] = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                                          2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
        const size_t first = vertices.size();
        for (uint32_t i = 0; i < 8; ++i)
            vertices.push_back({i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z});
        for (const uint16_t index : triangles)
            indices.push_back(static_cast<uint16_t>(first + index));
    }
};

Owned<HGrModel> MakeBoxes(const BoxMesh& mesh, uint32_t argb)
{
    const Owned<HGrGeoset> geoset(GrGeosetCreate(static_cast<uint32_t>(mesh.vertices.size()), GR_FVF_POSITION,
                                                 mesh.vertices.data(), static_cast<uint32_t>(mesh.indices.size()),
                                                 mesh.indices.data()));
    const Owned<HGrMaterial> material(GrBuildColorMaterialEx(argb, GR_MATERIAL_TWO_SIDED, 0));
    if (!geoset || !material)
        return {};
    const HGrGeoset geosets[] = {geoset.get()};
    const HGrMaterial materials[] = {material.get()};
    Owned<HGrModel> boxes(GrModelCreate(geosets, materials));
    GrModelResetTransform(boxes.get(), 0);
    return boxes;
}

void MakePicture(State& state)
{
    // The middle of the window, as there are a few columns more.
    constexpr int32_t margin = (SIDE - static_cast<int32_t>(PICTURE_SIDE)) / 2;
    constexpr uint16_t hidden = 0x4000, visible = 0x03E0, mirrored = 0x041F, eye = 0xFFFF;
    std::vector<uint16_t> pixels;
    for (int32_t y = margin; y < SIDE - margin; ++y)
        for (int32_t x = margin; x < SIDE - margin; ++x)
        {
            const uint32_t views = MapVisViews(0, state.column + x, state.row + y);
            const bool isEye = x == state.eyeColumn && y == state.eyeRow;
            pixels.push_back(isEye ? eye : views & 2 ? mirrored : views & 1 ? visible : hidden);
        }
    auto* level = reinterpret_cast<uint8_t*>(pixels.data());
    const Owned<HGrTexture> texture(
        GrTextureCreate({&level, nullptr, IMG_RGB_565, {PICTURE_SIDE, PICTURE_SIDE}, 1, nullptr}));
    const GrMatLayer layer = {texture.get()};
    const Owned<HGrMaterial> material(GrMaterialCreate(std::span(&layer, 1), GR_MATERIAL_OVERLAY, PICTURE_ORDER));
    state.picture.reset(GrBuildQuadModel({0.6f, 0.5f, 0.95f, 0.95f}, GrBuildTexture::ONCE, 0.5f, material.get()));
    GrModelResetTransform(state.picture.get(), 0);
}
}

void MapVisDebugUpdate()
{
    State& state = Get();
    const Map* map = MapGetCurrent();
    if (!map || !state.isKnown)
        return;
    BoxMesh meshes[3];     // hidden, visible, and that of the eye
    for (int32_t y = state.eyeRow - BOXES_AROUND; y <= state.eyeRow + BOXES_AROUND; ++y)
        for (int32_t x = state.eyeColumn - BOXES_AROUND; x <= state.eyeColumn + BOXES_AROUND; ++x)
        {
            const Bounds& bounds = state.At(x, y);
            if (!std::isfinite(bounds.top))
                continue;
            const bool isEye = x == state.eyeColumn && y == state.eyeRow;
            const float left = map->params.rect.x0 + static_cast<float>(state.column + x) * MAP_COLUMN;
            const float upper = map->params.rect.y1 - static_cast<float>(state.row + y) * MAP_COLUMN;
            const uint32_t seen = MapVisViews(0, state.column + x, state.row + y) & 1;
            meshes[isEye ? 2 : seen].Add({left, upper - MAP_COLUMN, bounds.top},
                                         {left + MAP_COLUMN, upper, bounds.bottom});
        }
    constexpr uint32_t colors[] = {0x40FF0000, 0x4000FF00, 0x40FFFFFF};
    state.boxes.clear();
    for (uint32_t i = 0; i < std::size(meshes); ++i)
        if (!meshes[i].vertices.empty())
            if (Owned<HGrModel> boxes = MakeBoxes(meshes[i], colors[i]))
                state.boxes.push_back(std::move(boxes));
    MakePicture(state);
}

void MapVisDebugCollect(std::vector<HGrModel>& models)
{
    for (const Owned<HGrModel>& boxes : Get().boxes)
        models.push_back(boxes.get());
}

void MapVisDebugOverlay(std::vector<HGrModel>& models)
{
    const HGrModel picture = Get().picture.get();
    if (!picture)
        return;
    GrTransPush(GR_TRANS_PROJECTION);
    GrTransPush(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransOrtho(GR_TRANS_PROJECTION, {0, 0, 1, 1}, 1);
    GrModelBindCurrentView(picture);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);
    models.push_back(picture);
}
