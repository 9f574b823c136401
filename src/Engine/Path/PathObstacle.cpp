#include "Engine/Path/PathObstacle.h"

#include "Base/rtl/GridWalk.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Services/MsChunk.h"

#include <cmath>
#include <limits>

namespace
{
constexpr float CELL = 1024;
constexpr float MARGIN = 100;     // for the size of whoever passes: circles count in cells that are so near

// What files can count.
constexpr size_t MOST_IN_CELL = std::numeric_limits<uint8_t>::max();
constexpr size_t MOST = std::numeric_limits<uint16_t>::max();

struct StoredHeader
{
    uint16_t columns = 0, rows = 0, circles = 0;
};
static_assert(sizeof(StoredHeader) == 6);

struct StoredCell
{
    uint8_t count = 0;
    MsStored<uint16_t> first = 0;
};
static_assert(sizeof(StoredCell) == 3);

uint32_t CellCount(float size)
{
    return static_cast<uint32_t>(std::ceil(size / CELL));
}

// Of the cells that a span from a map's edge on covers.
struct CellRange
{
    uint32_t begin, end;
};
CellRange CellsOf(float from, float to, uint32_t count)
{
    return {static_cast<uint32_t>(from / CELL), std::min(CellCount(to), count)};
}
}

PathObstacleGrid PathObstacleBuild(const Rect& map, std::span<const PathCircle> obstacles)
{
    PathObstacleGrid grid = {.columns = CellCount(map.x1 - map.x0), .rows = CellCount(map.y1 - map.y0)};
    std::vector<std::vector<PathCircle>> cells(size_t{grid.columns} * grid.rows);
    size_t total = 0;
    bool areAllIn = true;
    for (const PathCircle& circle : obstacles)
    {
        if (total == MOST)     // there may be a million more, each as large as the map
        {
            areAllIn = false;
            break;
        }
        const Rect box = RectClip(RectAround(circle.centre, circle.radius + MARGIN), map);
        if (!(circle.radius > 0) || !(box.x0 < box.x1 && box.y0 < box.y1))
            continue;
        const CellRange columns = CellsOf(box.x0 - map.x0, box.x1 - map.x0, grid.columns);
        const CellRange rows = CellsOf(map.y1 - box.y1, map.y1 - box.y0, grid.rows);
        for (uint32_t column = columns.begin; column < columns.end; ++column)
            for (uint32_t row = rows.begin; row < rows.end; ++row)
            {
                std::vector<PathCircle>& cell = cells[size_t{row} * grid.columns + column];
                const bool hasRoom = cell.size() < MOST_IN_CELL && total < MOST;
                areAllIn &= hasRoom;
                if (hasRoom)
                {
                    cell.push_back(circle);
                    ++total;
                }
            }
    }
    if (!areAllIn)
        LogPrint(LOG_FAILURE, "The map has more obstacles than it can hold; some are left out");

    for (const std::vector<PathCircle>& cell : cells)
    {
        grid.cells.push_back({static_cast<uint32_t>(cell.size()), static_cast<uint32_t>(grid.circles.size())});
        grid.circles.insert(grid.circles.end(), cell.begin(), cell.end());
    }
    return grid;
}

void PathObstacleWrite(const PathObstacleGrid& grid, ByteWriter& out)
{
    out.Write(StoredHeader{static_cast<uint16_t>(grid.columns), static_cast<uint16_t>(grid.rows),
                           static_cast<uint16_t>(grid.circles.size())});
    for (const PathObstacleGrid::Cell& cell : grid.cells)
        out.Write(StoredCell{static_cast<uint8_t>(cell.count), static_cast<uint16_t>(cell.first)});
    out.WriteList(grid.circles);
}

bool PathObstacleRead(ByteReader& in, PathObstacleGrid& grid)
{
    const auto header = in.Read<StoredHeader>();
    grid.columns = header.columns;
    grid.rows = header.rows;
    for (const StoredCell& cell : in.ReadList<StoredCell>(uint64_t{header.columns} * header.rows))
    {
        grid.cells.push_back({cell.count, cell.first});
        if (grid.cells.back().first + grid.cells.back().count > header.circles)
            return false;
    }
    grid.circles = in.ReadList<PathCircle>(header.circles);
    return !in.HasFailed();
}

bool PathObstacleContains(const PathObstacleGrid& grid, const Rect& map, const Vec2& point)
{
    if (!(point.x > map.x0 && point.x < map.x1 && point.y > map.y0 && point.y < map.y1))
        return false;
    const auto column = static_cast<uint32_t>((point.x - map.x0) / CELL);
    const auto row = static_cast<uint32_t>((map.y1 - point.y) / CELL);
    if (column >= grid.columns || row >= grid.rows)
        return false;
    const PathObstacleGrid::Cell& cell = grid.cells[size_t{row} * grid.columns + column];
    return std::ranges::any_of(std::span(grid.circles).subspan(cell.first, cell.count), [&](const PathCircle& circle)
                               { return Vec2LengthSquared(circle.centre - point) < circle.radius * circle.radius; });
}

// The nearest contact of the first cell on the way that has one.
PathTouch PathObstacleSweep(const PathObstacleGrid& grid, const Rect& map, const Vec2& from, const Vec2& motion,
                            float radius, const Rect& area)
{
    PathTouch touch = {std::numeric_limits<float>::infinity(), {}};
    const float squared = Vec2LengthSquared(motion);
    if (!(squared > 0) || grid.cells.empty())
        return touch;

    const Vec2 size = {static_cast<float>(grid.columns) * CELL, static_cast<float>(grid.rows) * CELL};
    GridWalk walk({map.x0, map.y1 - size.y, map.x0 + size.x, map.y1}, grid.columns, grid.rows);
    for (bool isOn = walk.BeginRay(from, motion, area); isOn && std::isinf(touch.distance); isOn = walk.Step())
    {
        const PathObstacleGrid::Cell& cell =
            grid.cells[static_cast<size_t>(walk.Row()) * grid.columns + static_cast<size_t>(walk.Column())];
        for (const PathCircle& circle : std::span(grid.circles).subspan(cell.first, cell.count))
        {
            const Vec2 away = from - circle.centre;
            const float approach = Vec2Dot(away, motion);
            if (approach >= 0)
                continue;
            const float reach = radius + circle.radius, apart = Vec2LengthSquared(away) - reach * reach;
            if (apart < 0)
                return {0, circle};
            const float root = approach * approach - squared * apart;
            if (root <= 0)
                continue;
            const float distance = (-approach - std::sqrt(root)) / squared;
            if (distance >= 0 && distance < touch.distance)
                touch = {distance, circle};
        }
    }
    return touch;
}
