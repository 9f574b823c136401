#include "Ui/Game/Shared/Window/GmGrid.h"

#include <algorithm>
#include <cmath>

namespace
{
float CountSteps(uint32_t cells, float overlap)
{
    return static_cast<float>(cells) - static_cast<float>(cells - 1) * overlap;
}
}

FrArea GmGrid::Size() const
{
    return {cell + step * static_cast<float>(columns - 1), cell + step * static_cast<float>(rows - 1)};
}

Rect GmGrid::Cell(uint32_t index, float height) const
{
    const float x = step * static_cast<float>(index % columns);
    const float top = height - step * static_cast<float>(index / columns);
    return {x, top - cell, x + cell, top};
}

GmGrid GmGridFit(uint32_t count, FrArea room, bool isRow, float overlap)
{
    GmGrid grid{count, 1};
    if (room.height <= 0)
        return grid;
    if (!isRow)
    {
        const float wanted = room.width / room.height;
        const auto distance = [&](uint32_t columns)
        { return std::abs(static_cast<float>(columns * columns) / static_cast<float>(count) - wanted); };
        grid.columns = 1;
        for (uint32_t columns = 2; columns <= count; columns *= 2)
            if (distance(columns) < distance(grid.columns))
                grid.columns = columns;
        grid.rows = count / grid.columns;
    }
    grid.cell = std::min(room.width / CountSteps(grid.columns, overlap), room.height / CountSteps(grid.rows, overlap));
    grid.step = grid.cell * (1 - overlap);
    return grid;
}
