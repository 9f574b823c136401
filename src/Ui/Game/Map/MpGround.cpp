#include "Ui/Game/Map/MpGround.h"

#include "Base/rtl/Color.h"
#include "Client/Character/ChCli.h"
#include "Engine/Map/Map.h"
#include "Engine/Path/PathApi.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/ImgMem.h"
#include "Platform/Exe/ExeParallel.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <vector>

namespace
{
constexpr uint32_t MOST_SIDE = 1024, LEAST_SIDE = 4;
constexpr float UNIT = 18;     // of a pixel's side, unless the map is too large for that
constexpr uint32_t SAND = 0xFFC9B686, ROCK = 0xFF948B7C, GRASS = 0xFF8C9E58, WATER = 0xFF4F8190, UNSEEN = 0x0B0E12;

Vec3 ColorOf(uint32_t argb)
{
    const auto [red, green, blue, alpha] = ColorFromArgb(argb);
    return {red, green, blue};
}
uint32_t PixelOf(const Vec3& color)
{
    const auto channel = [](float value) { return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return 0xFF000000 | channel(color.x) << 16 | channel(color.y) << 8 | channel(color.z);
}
// What a grid has on a line between two of its rows, and there between the middles of its cells. Beyond its edges it goes on
// as there. Its calls are most of what a picture costs.
template <typename Value>
class Line
{
public:
    template <typename Get>
    Line(float row, uint32_t columns, uint32_t rows, const Get& get) : m_last(static_cast<float>(columns - 1))
    {
        const float y = std::clamp(row, 0.0f, static_cast<float>(rows - 1));
        const auto top = static_cast<uint32_t>(y), bottom = std::min(top + 1, rows - 1);
        const float down = y - static_cast<float>(top);
        m_values.reserve(columns + 1);
        for (uint32_t column = 0; column < columns; ++column)
            m_values.push_back(get(column, top) * (1 - down) + get(column, bottom) * down);
        m_values.push_back(m_values.back());
    }
    Value At(float column) const
    {
        const float x = std::clamp(column, 0.0f, m_last);
        const auto left = static_cast<uint32_t>(x);
        const float across = x - static_cast<float>(left);
        return m_values[left] * (1 - across) + m_values[left + 1] * across;
    }

private:
    std::vector<Value> m_values;
    float m_last;
};

// The colours of the land, lit from the west.
class Land
{
public:
    // Those of a line from west to east, so many pixels long; from the map's upper edge.
    void Draw(float y, std::span<uint32_t> pixels) const
    {
        constexpr float SHALLOW = 6, DEEP = 160, STEP = 48, STRENGTH = 0.8f, BLOCKED = 0.74f;
        const Line<float> depths = Depths(y), blocked = Blocked(y);
        const Line<Vec3> surface = Surface(y);
        const float columns = static_cast<float>(m_walk.columns) / m_size.x;
        for (size_t i = 0; i < pixels.size(); ++i)
        {
            const float x = (static_cast<float>(i) + 0.5f) * m_size.x / static_cast<float>(pixels.size());
            const auto depthAt = [&](float at) { return depths.At(at / m_cell.x); };
            const float depth = depthAt(x);
            if (depth > SHALLOW)
            {
                pixels[i] = PixelOf(m_water * (1.12f - 0.35f * std::min(depth / DEEP, 1.0f)));
                continue;
            }
            const float rise = (depthAt(x - STEP) - depthAt(x + STEP)) / (2 * STEP);
            const float light = std::clamp(1 + STRENGTH * rise, 0.62f, 1.25f);
            pixels[i] =
                PixelOf(surface.At(x / m_cell.x) * light * (1 + (BLOCKED - 1) * blocked.At(x * columns - 0.5f)));
        }
    }

private:
    static constexpr PartitionRange ALL = {0, 0, std::numeric_limits<int32_t>::max(),
                                           std::numeric_limits<int32_t>::max()};

    // Below the water's surface.
    Line<float> Depths(float y) const
    {
        if (m_heights.IsEmpty())
            return {0, 1, 1, [](uint32_t, uint32_t) { return 0.0f; }};
        return {y / m_cell.y, m_heights.Columns(), m_heights.Rows(),
                [this](uint32_t column, uint32_t row) { return m_heights.At(column, row) - m_waterLevel; }};
    }
    Line<Vec3> Surface(float y) const
    {
        constexpr uint32_t STONE = 12, GROWN = 16;     // as sounds know them
        if (m_textures.IsEmpty())
            return {0, 1, 1, [this](uint32_t, uint32_t) { return m_sand; }};
        return {y / m_cell.y, m_textures.Columns(), m_textures.Rows(),
                [this](uint32_t column, uint32_t row)
                {
                    const size_t texture = m_textures.At(column, row);
                    const uint32_t kind = texture < m_surfaces.size() ? m_surfaces[texture] : 0;
                    return kind == GROWN ? m_grass : kind == STONE ? m_rock : m_sand;
                }};
    }
    Line<float> Blocked(float y) const
    {
        if (!m_walk.columns || !m_walk.rows)
            return {0, 1, 1, [](uint32_t, uint32_t) { return 0.0f; }};
        return {y * static_cast<float>(m_walk.rows) / m_size.y - 0.5f, m_walk.columns, m_walk.rows,
                [this](uint32_t column, uint32_t row)
                { return m_walk.cells[size_t(row) * m_walk.columns + column] ? 1.0f : 0.0f; }};
    }

    const Vec3 m_sand = ColorOf(SAND), m_rock = ColorOf(ROCK), m_grass = ColorOf(GRASS), m_water = ColorOf(WATER);
    Vec2 m_cell = MapGetCellSize(MapCellLevel::CELL);
    Vec2 m_size = {MapGetRect().x1 - MapGetRect().x0, MapGetRect().y1 - MapGetRect().y0};
    MsGridView<float> m_heights = MapGetHeights(ALL);
    MsGridView<uint8_t> m_textures = MapGetCellTextures(ALL);
    std::span<const uint8_t> m_surfaces = MapGetSevenBitList();
    PathWalkGrid m_walk = MapGetWalkGrid();
    float m_waterLevel = MapGetWaterLevel();
};

// Where a picture of the whole map lies on its texture.
struct Sheet
{
    Rect map{};
    uint32_t columns = 0, rows = 0;     // of the map
    ImgSize size{};     // of the texture: what lies beyond the map repeats its edge, which else would shine in
};

Sheet MakeSheet(uint32_t columns, uint32_t rows)
{
    const auto side = [](uint32_t used) { return std::bit_ceil(std::max(used, LEAST_SIDE)); };
    return {MapGetRect(), columns, rows, {side(columns), side(rows)}};
}

// The proc draws a line of the map, from the north on.
template <typename Proc>
void Paint(const Sheet& sheet, uint8_t* pixels, const Proc& draw)
{
    const ImgSize& size = sheet.size;
    const std::span<uint32_t> drawn(reinterpret_cast<uint32_t*>(pixels), size_t(size.width) * size.height);
    const auto lineOf = [&](uint32_t row) { return drawn.subspan(size_t(row) * size.width, size.width); };
    constexpr uint32_t ROWS = 16;     // of a call
    ExeParallelFor((sheet.rows + ROWS - 1) / ROWS,
                   [&](uint32_t part)
                   {
                       for (uint32_t row = part * ROWS; row < std::min(sheet.rows, (part + 1) * ROWS); ++row)
                       {
                           const std::span<uint32_t> line = lineOf(row);
                           draw(row, line.first(sheet.columns));
                           std::ranges::fill(line.subspan(sheet.columns), line[sheet.columns - 1]);
                       }
                   });
    for (uint32_t row = sheet.rows; row < size.height; ++row)
        std::ranges::copy(lineOf(sheet.rows - 1), lineOf(row).begin());
}

void PaintGround(const Sheet& sheet, uint8_t* pixels)
{
    const float height = sheet.map.y1 - sheet.map.y0, rows = static_cast<float>(sheet.rows);
    const Land land;
    Paint(sheet, pixels,
          [&](uint32_t row, std::span<uint32_t> line)
          { land.Draw((static_cast<float>(row) + 0.5f) * height / rows, line); });
}

template <typename Proc>
MpPicture MakePicture(const Sheet& sheet, const Proc& paint)
{
    uint8_t** const image = ImgMemAlloc(IMG_ARGB_8888, sheet.size, 1);
    paint(*image);
    return {Owned<HGrTexture>(GrTextureCreate({image, nullptr, IMG_ARGB_8888, sheet.size, 1, nullptr},
                                              GR_TEX_ONE_LEVEL | GR_TEX_FULL_DETAIL | GR_TEX_TAKE_PIXELS)),
            sheet.map,
            {static_cast<float>(sheet.columns) / static_cast<float>(sheet.size.width),
             static_cast<float>(sheet.rows) / static_cast<float>(sheet.size.height)}};
}

MpPicture MakeGround()
{
    const Rect map = MapGetRect();
    const Vec2 size = {map.x1 - map.x0, map.y1 - map.y0};
    if (size.x <= 0 || size.y <= 0)
        return {};
    const float unit = std::max(UNIT, std::max(size.x, size.y) / MOST_SIDE);
    const auto pixels = [unit](float length) { return std::max(static_cast<uint32_t>(length / unit), 1u); };
    const Sheet sheet = MakeSheet(pixels(size.x), pixels(size.y));
    MpPicture picture = MakePicture(sheet, [&](uint8_t* image) { PaintGround(sheet, image); });
    GrTextureSetPainter(picture.texture.get(),
                        [sheet](const ImgView& to)
                        {
                            // Of another map nobody looks at this one any more.
                            if (sheet.map == MapGetRect())
                                PaintGround(sheet, to.levels[0]);
                        });
    return picture;
}
}

Rect MpPicture::Find(const Rect& world) const
{
    const Vec2 size = {map.x1 - map.x0, map.y1 - map.y0};
    return {(world.x0 - map.x0) / size.x * part.x, (map.y1 - world.y1) / size.y * part.y,
            (world.x1 - map.x0) / size.x * part.x, (map.y1 - world.y0) / size.y * part.y};
}

std::shared_ptr<const MpPicture> MpGroundGet()
{
    static constinit std::weak_ptr<const MpPicture> s_ground;
    std::shared_ptr<const MpPicture> ground = s_ground.lock();
    if (!ground)
        s_ground = ground = std::make_shared<const MpPicture>(MakeGround());
    return ground;
}

// A pixel for each cell: what is known gets no corners, since the device blends them into one another.
MpPicture MpGroundMakeUnseen()
{
    constexpr uint32_t DARK = 0xC7000000;     // one makes out where land and water are
    const CharCliExploreMap& seen = CharCliExploreMapGet();
    if (seen.words.IsEmpty())
        return {};
    const uint32_t step = (std::max(seen.columns, seen.rows) + MOST_SIDE - 1) / MOST_SIDE;     // servers tell any size
    const Sheet sheet = MakeSheet((seen.columns + step - 1) / step, (seen.rows + step - 1) / step);
    const auto draw = [&](uint32_t row, std::span<uint32_t> line)
    {
        for (size_t column = 0; column < line.size(); ++column)
        {
            const size_t cell = (size_t(row) * seen.columns + column) * step;
            line[column] = UNSEEN | (seen.words[cell / 32] >> cell % 32 & 1 ? 0 : DARK);
        }
    };
    return MakePicture(sheet, [&](uint8_t* image) { Paint(sheet, image, draw); });
}
