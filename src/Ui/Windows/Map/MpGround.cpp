#include "Ui/Windows/Map/MpGround.h"

#include "Client/Character/ChCli.h"
#include "Engine/Map/Map.h"
#include "Engine/Path/PathApi.h"
#include "Graphics/Core/GrTex.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace
{
constexpr uint32_t MOST_SIDE = 1024, LEAST_SIDE = 4;
constexpr uint32_t OPEN = 0xF0CDB98C, SHORE = 0xF0806A4C, BLOCKED = 0x00806A4C, UNSEEN = 0xF00B0E12;

bool IsSeen(const CharCliExploreMap& seen, float x, float y)
{
    const auto column = static_cast<size_t>(x * static_cast<float>(seen.columns)),
               row = static_cast<size_t>(y * static_cast<float>(seen.rows));
    const size_t cell = row * seen.columns + column;
    return cell / 32 >= seen.words.Count() || seen.words[cell / 32] >> cell % 32 & 1;
}
}

Rect MpGround::Find(const Rect& world) const
{
    const Vec2 size = {map.x1 - map.x0, map.y1 - map.y0};
    return {(world.x0 - map.x0) / size.x * part.x, (map.y1 - world.y1) / size.y * part.y,
            (world.x1 - map.x0) / size.x * part.x, (map.y1 - world.y0) / size.y * part.y};
}

MpGround MpGroundDraw(bool hidesUnseen)
{
    const PathWalkGrid grid = MapGetWalkGrid();
    if (grid.columns == 0 || grid.rows == 0)
        return {};
    // Large maps leave out cells.
    const uint32_t step = (std::max(grid.columns, grid.rows) + MOST_SIDE - 1) / MOST_SIDE;
    const uint32_t columns = (grid.columns + step - 1) / step, rows = (grid.rows + step - 1) / step;
    const ImgSize size = {std::bit_ceil(std::max(columns, LEAST_SIDE)), std::bit_ceil(std::max(rows, LEAST_SIDE))};

    const CharCliExploreMap& seen = CharCliExploreMapGet();
    const bool hides = hidesUnseen && !seen.words.IsEmpty();
    const auto isOpen = [&](uint32_t column, uint32_t row)
    { return column < grid.columns && row < grid.rows && !grid.cells[size_t(row) * grid.columns + column]; };
    const auto colorOf = [&](uint32_t column, uint32_t row)
    {
        if (hides && !IsSeen(seen, (static_cast<float>(column) + 0.5f) / static_cast<float>(grid.columns),
                             (static_cast<float>(row) + 0.5f) / static_cast<float>(grid.rows)))
            return UNSEEN;
        if (!isOpen(column, row))
            return BLOCKED;
        const bool isInside = isOpen(column - step, row) && isOpen(column + step, row) && isOpen(column, row - step) &&
                              isOpen(column, row + step);
        return isInside ? OPEN : SHORE;
    };

    std::vector<uint32_t> pixels(size_t(size.width) * size.height, BLOCKED);
    for (uint32_t row = 0; row < rows; ++row)
        for (uint32_t column = 0; column < columns; ++column)
            pixels[size_t(row) * size.width + column] = colorOf(column * step, row * step);
    auto* level = reinterpret_cast<uint8_t*>(pixels.data());
    const Vec2 part = {static_cast<float>(grid.columns) / static_cast<float>(step * size.width),
                       static_cast<float>(grid.rows) / static_cast<float>(step * size.height)};
    return {Owned<HGrTexture>(GrTextureCreate({&level, nullptr, IMG_ARGB_8888, size, 1, nullptr},
                                              GR_TEX_ONE_LEVEL | GR_TEX_FULL_DETAIL)),
            MapGetRect(), part};
}
