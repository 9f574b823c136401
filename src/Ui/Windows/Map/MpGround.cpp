#include "Ui/Windows/Map/MpGround.h"

#include "Base/rtl/Color.h"
#include "Client/Character/ChCli.h"
#include "Engine/Map/Map.h"
#include "Engine/Path/PathApi.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/ImgMem.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <vector>

namespace
{
constexpr uint32_t MOST_SIDE = 1024, LEAST_SIDE = 4;
constexpr float UNIT = 18;     // of a pixel's side, unless the map is too large for that
constexpr uint32_t SAND = 0xFFC9B686, ROCK = 0xFF948B7C, GRASS = 0xFF8C9E58, WATER = 0xFF4F8190, UNSEEN = 0xFF0B0E12;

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
Vec3 Mix(const Vec3& a, const Vec3& b, float part)
{
    return a + (b - a) * part;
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

// From 0 to 1, so that what is known has no corners. The place counts from 0 to 1 as well.
Line<float> SeenAt(const CharCliExploreMap& map, float y)
{
    return {y * static_cast<float>(map.rows) - 0.5f, map.columns, map.rows,
            [&map](uint32_t column, uint32_t row)
            {
                const size_t cell = size_t(row) * map.columns + column;
                return cell / 32 >= map.words.Count() || map.words[cell / 32] >> cell % 32 & 1 ? 1.0f : 0.0f;
            }};
}
}

Rect MpGround::Find(const Rect& world) const
{
    const Rect& map = m_sheet.map;
    const Vec2 size = {map.x1 - map.x0, map.y1 - map.y0};
    return {(world.x0 - map.x0) / size.x * m_part.x, (map.y1 - world.y1) / size.y * m_part.y,
            (world.x1 - map.x0) / size.x * m_part.x, (map.y1 - world.y0) / size.y * m_part.y};
}

MpGround::Image MpGround::MakeImage() const
{
    return Image(ImgMemAlloc(IMG_ARGB_8888, m_sheet.size, 1));
}

void MpGround::Sheet::Draw(uint8_t* pixels) const
{
    const std::span<uint32_t> drawn(reinterpret_cast<uint32_t*>(pixels), size_t(size.width) * size.height);
    const float height = map.y1 - map.y0;
    const Land land;
    for (uint32_t row = 0; row < size.height; ++row)
    {
        const std::span<uint32_t> line = drawn.subspan(size_t(row) * size.width, size.width);
        if (row < rows)
            land.Draw((static_cast<float>(row) + 0.5f) * height / static_cast<float>(rows), line.first(columns));
        else
            std::ranges::copy(drawn.subspan(size_t(rows - 1) * size.width, columns), line.begin());
        std::ranges::fill(line.subspan(columns), line[columns - 1]);
    }
}

void MpGround::Draw()
{
    m_image.reset();
    m_sheet = {MapGetRect()};
    const Vec2 size = {m_sheet.map.x1 - m_sheet.map.x0, m_sheet.map.y1 - m_sheet.map.y0};
    if (size.x <= 0 || size.y <= 0)
        return;
    const float unit = std::max(UNIT, std::max(size.x, size.y) / MOST_SIDE);
    const auto pixels = [unit](float length) { return std::max(static_cast<uint32_t>(length / unit), 1u); };
    const auto side = [](uint32_t used) { return std::bit_ceil(std::max(used, LEAST_SIDE)); };
    m_sheet.columns = pixels(size.x);
    m_sheet.rows = pixels(size.y);
    m_sheet.size = {side(m_sheet.columns), side(m_sheet.rows)};
    m_part = {static_cast<float>(m_sheet.columns) / static_cast<float>(m_sheet.size.width),
              static_cast<float>(m_sheet.rows) / static_cast<float>(m_sheet.size.height)};
    m_image = MakeImage();
    m_sheet.Draw(*m_image);
}

HGrTexture MpGround::Show(bool hidesUnseen)
{
    if (!m_image)
        return {};
    const CharCliExploreMap& seen = CharCliExploreMapGet();
    Image image;
    if (!hidesUnseen)
        image = std::move(m_image);
    else
    {
        image = MakeImage();
        std::ranges::copy(PixelsOf(m_image), PixelsOf(image).begin());
    }
    if (hidesUnseen && !seen.words.IsEmpty() && seen.columns && seen.rows)
    {
        const std::span<uint32_t> pixels = PixelsOf(image);
        constexpr float DARK = 0.78f;     // one makes out where land and water are
        const Vec2 known = {m_part.x * static_cast<float>(m_sheet.size.width),
                            m_part.y * static_cast<float>(m_sheet.size.height)};
        for (uint32_t row = 0; row < m_sheet.size.height; ++row)
        {
            const Line<float> line = SeenAt(seen, (static_cast<float>(row) + 0.5f) / known.y);
            for (uint32_t column = 0; column < m_sheet.size.width; ++column)
            {
                uint32_t& pixel = pixels[size_t(row) * m_sheet.size.width + column];
                const float at = (static_cast<float>(column) + 0.5f) / known.x;
                if (const float isSeen = line.At(at * static_cast<float>(seen.columns) - 0.5f); isSeen < 1)
                    pixel = PixelOf(Mix(ColorOf(pixel), ColorOf(UNSEEN), DARK * (1 - isSeen)));
            }
        }
    }
    m_texture.reset(GrTextureCreate({image.release(), nullptr, IMG_ARGB_8888, m_sheet.size, 1, nullptr},
                                    GR_TEX_ONE_LEVEL | GR_TEX_FULL_DETAIL | GR_TEX_TAKE_PIXELS));
    if (!hidesUnseen)
        GrTextureSetPainter(m_texture.get(),
                            [sheet = m_sheet](const ImgView& to)
                            {
                                // Of another map nobody looks at this one any more.
                                if (sheet.map == MapGetRect())
                                    sheet.Draw(to.levels[0]);
                            });
    return m_texture.get();
}
