#include "AgentView/AvInt.h"

#include "Engine/Map/Map.h"

#include <algorithm>

namespace
{
constexpr float CELL = 1152;     // the side of a cell; marks are at least so far apart
constexpr uint16_t MARKED = 0x8000;
constexpr uint32_t PART_BITS = 6, PARTS = 63;     // of a cell, in either direction

struct State
{
    Rect map;
    uint32_t columns = 0, rows = 0;
    std::vector<uint16_t> cells;
};
State s_state;

Vec2 MarkOf(uint32_t column, uint32_t row, uint16_t cell)
{
    const auto part = [](uint32_t bits) { return static_cast<float>(bits & PARTS) / PARTS; };
    return {s_state.map.x0 + (static_cast<float>(column) + part(cell)) * CELL,
            s_state.map.y0 + (static_cast<float>(row) + part(cell >> PART_BITS)) * CELL};
}
}

void AvTrailStart()
{
    s_state = {.map = MapGetRect()};
    s_state.columns = static_cast<uint32_t>((s_state.map.x1 - s_state.map.x0) / CELL) + 1;
    s_state.rows = static_cast<uint32_t>((s_state.map.y1 - s_state.map.y0) / CELL) + 1;
    s_state.cells.resize(s_state.columns * s_state.rows);
}

void AvTrailStop()
{
    s_state = {};
}

void AvTrailMark(const Vec2& point)
{
    const Rect& map = s_state.map;
    if (!(point.x >= map.x0 && point.x < map.x1 && point.y >= map.y0 && point.y < map.y1))
        return;
    const float x = (point.x - map.x0) / CELL, y = (point.y - map.y0) / CELL;
    const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
    uint16_t& cell = s_state.cells[row * s_state.columns + column];
    if (cell)
        return;
    for (uint32_t j = row ? row - 1 : 0; j <= std::min(row + 1, s_state.rows - 1); ++j)
        for (uint32_t i = column ? column - 1 : 0; i <= std::min(column + 1, s_state.columns - 1); ++i)
            if (const uint16_t other = s_state.cells[j * s_state.columns + i];
                other && Vec2LengthSquared(MarkOf(i, j, other) - point) < CELL * CELL)
                return;
    const auto part = [](float place) { return static_cast<uint32_t>((place - static_cast<uint32_t>(place)) * PARTS); };
    cell = static_cast<uint16_t>(MARKED | part(y) << PART_BITS | part(x));
}

AvTrailGrid AvGetTrailGrid()
{
    return {s_state.columns, s_state.rows, s_state.cells.data()};
}
