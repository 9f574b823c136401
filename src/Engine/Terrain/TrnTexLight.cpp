#include "Base/rtl/Math.h"
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Image/GrImage.h"

#include <bit>
#include <cmath>

namespace
{
// The normal, on the ground's lower side, of a triangle between a corner and two of its neighbours.
Vec3 TriangleNormal(float stepX, float stepY)
{
    return Vec3Normalize({-stepX * MAP_CELL, -stepY * MAP_CELL, MAP_CELL * MAP_CELL});
}

// How much of the sun's light reaches a corner, 0 to 255. The sun stands over the west edge.
uint8_t IntensityAt(const MsGrid<float>& heights, uint32_t column, uint32_t row, const Vec2& ray)
{
    const float centre = heights.At(column, row);
    const float west = column ? centre - heights.At(column - 1, row) : 0;
    const float east = column < heights.Columns() ? heights.At(column + 1, row) - centre : 0;
    const float north = row ? centre - heights.At(column, row - 1) : 0;
    const float south = row < heights.Rows() ? heights.At(column, row + 1) - centre : 0;
    const Vec3 normal = Vec3Normalize(TriangleNormal(west, north) + TriangleNormal(east, north) +
                                      TriangleNormal(west, south) + TriangleNormal(east, south));
    const float dark = 1 - std::clamp(normal.x * ray.x + normal.z * ray.y, 0.0f, 1.0f);
    return static_cast<uint8_t>(MathRoundToUint((1 - dark * dark * dark * dark) * 255));
}
}

void TrnLightRegion(const MsGrid<float>& heights, const PartitionRange& corners, float sunElevation,
                    MsGrid<uint8_t>& intensity)
{
    const Vec2 ray = {std::cos(sunElevation), std::sin(sunElevation)};     // along x and z
    for (auto row = static_cast<uint32_t>(corners.y0); row < static_cast<uint32_t>(corners.y1); ++row)
        for (auto column = static_cast<uint32_t>(corners.x0); column < static_cast<uint32_t>(corners.x1); ++column)
            intensity.At(column, row) = IntensityAt(heights, column, row, ray);
}

// --- The light on a block ---

namespace
{
constexpr uint32_t LIGHT_SIDE = 8 * TRN_CELLS;     // texels of the finest light: as many as the mask has bits inside

// How dark a texel can get, as a power of two. Near blocks look at the bits around as well, which softens the edges.
constexpr uint32_t DARKNESS_BITS[TRN_LEVELS] = {4, 6, 4, 6};
constexpr bool IsSoft(uint32_t level)
{
    return level < 2;
}

// Texels of a cell between its four corners, on the two triangles of the cell.
template <uint32_t SIDE>
void FillCell(uint8_t* texels, size_t pitch, int32_t northWest, int32_t northEast, int32_t southWest, int32_t southEast)
{
    constexpr int32_t N = SIDE;
    for (int32_t y = 0; y < N; ++y, texels += pitch)
        for (int32_t x = 0; x < N; ++x)
        {
            const int32_t sum =
                x + y <= N ? N * northWest + x * (northEast - northWest) + y * (southWest - northWest)
                           : N * southEast + (N - x) * (southWest - southEast) + (N - y) * (northEast - southEast);
            texels[x] = static_cast<uint8_t>((sum + N / 2) / N);
        }
}

void AddSoftly(const uint8_t* row, uint16_t factor, std::span<uint16_t> sums)
{
    for (size_t i = 0; i < sums.size(); ++i)
        sums[i] = static_cast<uint16_t>(sums[i] + factor * (row[i] + 2 * row[i + 1] + row[i + 2]));
}

// --- Coding as DXT5, each level from the one before ---

uint64_t EncodeDarkness(const std::array<uint8_t, 16>& lights)
{
    const auto [least, most] = std::ranges::minmax(lights);
    constexpr uint64_t CODES[] = {0, 2, 3, 4, 5, 6, 7, 1};     // from the darkest on
    const uint32_t factor = most > least ? 0x70000u / (most - least) : 0;
    uint64_t block = static_cast<uint64_t>(255 - least) | static_cast<uint64_t>(255 - most) << 8;
    for (uint32_t i = 0; i < lights.size(); ++i)
        block |= CODES[(factor * (lights[i] - least) + 0x8000) >> 16] << (16 + 3 * i);
    return block;
}
}

void TrnImageFree::operator()(uint8_t** levels) const
{
    GrImageFree(levels);
}

bool TrnLightMaker::DecodeShadow(const TerrainShadow& shadow)
{
    if (TrnDecodeShadow(shadow.code, m_mask))
        return true;
    m_mask.fill(0);
    return false;
}

void TrnLightMaker::CountShadows(uint32_t level)
{
    const uint32_t side = TERRAIN_SHADOW_SIDE >> level, bits = 1u << level;
    m_counts.assign(size_t{side} * side, 0);
    const uint32_t mask = (1u << bits) - 1;
    for (uint32_t row = 0; row < TERRAIN_SHADOW_SIDE; ++row)
    {
        const uint8_t* from = &m_mask[row * TRN_SHADOW_PITCH];
        uint8_t* to = &m_counts[size_t{row >> level} * side];
        for (uint32_t byte = 0; byte < TRN_SHADOW_PITCH; ++byte)
            for (uint32_t first = 0; from[byte] && first < 8; first += bits)
                to[(byte * 8 + first) >> level] = static_cast<uint8_t>(
                    to[(byte * 8 + first) >> level] + std::popcount(from[byte] >> (8 - bits - first) & mask));
    }
}

void TrnLightMaker::LightRows(const Terrain& terrain, const TrnChunk& chunk, uint32_t firstRow, uint32_t rows)
{
    constexpr void (*FILLS[])(uint8_t*, size_t, int32_t, int32_t, int32_t, int32_t) = {FillCell<8>, FillCell<4>,
                                                                                       FillCell<2>, FillCell<1>};
    const auto level = static_cast<uint32_t>(chunk.level);
    const uint32_t side = LIGHT_SIDE >> level, cell = 8u >> level, countSide = TERRAIN_SHADOW_SIDE >> level;
    const uint32_t left = static_cast<uint32_t>(chunk.column) * TRN_CELLS,
                   top = static_cast<uint32_t>(chunk.row) * TRN_CELLS;
    const TerrainShadow& shadow = terrain.shadows[TrnBlockIndex(terrain, chunk)];
    if (!firstRow)
    {
        m_texels.resize(size_t{side} * side);
        CountShadows(level);
    }

    const MsGrid<uint8_t>& light = terrain.intensity;
    for (uint32_t row = firstRow; row < firstRow + rows; ++row)
        for (uint32_t column = 0; column < TRN_CELLS; ++column)
        {
            uint8_t* texels = &m_texels[size_t{row} * cell * side + column * cell];
            if (shadow.darkCells[row * 4 + column / 8] << column % 8 & 0x80)
                FILLS[level](texels, side, 0, 0, 0, 0);
            else
                FILLS[level](texels, side, light.At(left + column, top + row), light.At(left + column + 1, top + row),
                             light.At(left + column, top + row + 1), light.At(left + column + 1, top + row + 1));
        }

    // The mask begins a cell before the block, so it is known what lies beyond. The texels on both sides of a border are the
    // same: each texture shows its last ones up to there, and shadows would break off.
    std::array<uint16_t, LIGHT_SIDE + 2> darkness, beyond;
    const std::span<uint16_t> sums = std::span(darkness).first(side + 2), others = std::span(beyond).first(side + 2);
    const auto countRow = [&](int32_t y, std::span<uint16_t> counted)
    {
        const uint8_t* counts = &m_counts[static_cast<size_t>(y + static_cast<int32_t>(cell)) * countSide + cell - 1];
        if (!IsSoft(level))
        {
            std::copy_n(counts, counted.size(), counted.begin());
            return;
        }
        std::ranges::fill(counted, uint16_t{0});
        AddSoftly(counts - countSide - 1, 1, counted);
        AddSoftly(counts - 1, 2, counted);
        AddSoftly(counts + countSide - 1, 1, counted);
    };
    const auto last = static_cast<int32_t>(side) - 1;
    for (auto y = static_cast<int32_t>(firstRow * cell); y < static_cast<int32_t>((firstRow + rows) * cell); ++y)
    {
        countRow(y, sums);
        if (y == 0 || y == last)
        {
            countRow(y ? y + 1 : -1, others);
            for (uint32_t x = 0; x < sums.size(); ++x)
                sums[x] = static_cast<uint16_t>((sums[x] + others[x]) / 2);
        }
        sums[1] = static_cast<uint16_t>((sums[0] + sums[1]) / 2);
        sums[side] = static_cast<uint16_t>((sums[side] + sums[side + 1]) / 2);
        uint8_t* texels = &m_texels[static_cast<size_t>(y) * side];
        for (uint32_t x = 0; x < side; ++x)
            texels[x] =
                static_cast<uint8_t>(((1u << DARKNESS_BITS[level]) - sums[x + 1]) * texels[x] >> DARKNESS_BITS[level]);
    }
}

TrnImage TrnLightMaker::Encode(uint32_t level, uint16_t color)
{
    uint32_t side = LIGHT_SIDE >> level;
    const uint64_t colorPart = color | uint64_t{color} << 16;
    TrnImage image(GrImageAlloc(IMG_DXT5, {side, side}));
    for (uint32_t i = 0; side; ++i, side /= 2)
    {
        auto* block = reinterpret_cast<uint64_t*>(image.get()[i]);
        const uint32_t last = side - 1;
        for (uint32_t top = 0; top < side; top += 4)
            for (uint32_t left = 0; left < side; left += 4)
            {
                std::array<uint8_t, 16> lights;
                for (uint32_t texel = 0; texel < lights.size(); ++texel)
                    lights[texel] = m_texels[std::min(top + texel / 4, last) * side + std::min(left + texel % 4, last)];
                *block++ = EncodeDarkness(lights);
                *block++ = colorPart;
            }
        const uint32_t half = side / 2;
        for (uint32_t y = 0; y < half; ++y)
            for (uint32_t x = 0; x < half; ++x)
            {
                const uint8_t* from = &m_texels[2 * y * side + 2 * x];
                m_texels[y * half + x] = static_cast<uint8_t>((from[0] + from[1] + from[side] + from[side + 1]) / 4);
            }
    }
    return image;
}

TrnLightTexture TrnGetChunkLightTexture(const Terrain& terrain, uint32_t column, uint32_t row)
{
    if (!ED_CHECK(column < terrain.columns && row < terrain.rows) || !terrain.mesh)
        return {};
    const TrnChunk* chunk =
        terrain.mesh->chunks.Find(static_cast<int32_t>(column / TRN_CELLS), static_cast<int32_t>(row / TRN_CELLS));
    if (!chunk || !chunk->lightTexture)
        return {};
    return {Owned<HGrTexture>(HandleDuplicate(chunk->lightTexture.get())), static_cast<uint32_t>(chunk->level)};
}
