// Which cells of a grid on the ground the current view can see.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"

#include <span>

struct GrCellSpan
{
    int32_t first = 0, end = 0;     // columns; equal when the row can't be seen
    bool operator==(const GrCellSpan&) const = default;
};

struct GrCellRect
{
    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool operator==(const GrCellRect&) const = default;
};

// The cells that the view covers as a whole. Each row from `firstRow` on gets the columns that it shows.
GrCellRect GrCullGrid(const Vec2& cellSize, int32_t firstRow = 0, std::span<GrCellSpan> rows = {});
