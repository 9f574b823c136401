// Walks a segment or a ray through the cells of a grid, one cell at a time.
//
//     GridWalk walk(world, columns, rows);
//     for (bool on = walk.Begin(from, to); on; on = walk.Step())
//         Visit(walk.Column(), walk.Row());
//
// Column 0 lies at the left edge, row 0 at the top edge, where y is largest. Through a corner it goes up or down first.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <cstdint>

class GridWalk
{
public:
    GridWalk(const Rect& rect, uint32_t columns, uint32_t rows);

    // Stands in the cell where the segment begins, or enters the grid. False when it misses the grid.
    bool Begin(const Vec2& from, const Vec2& to);

    // The same along an endless ray, for which distances count in lengths of the direction. It, and every later walk,
    // keeps to the cells that cover the clip rectangle.
    bool BeginRay(const Vec2& from, const Vec2& direction, const Rect& clip);

    // On to the next cell; false when the segment ends or leaves the grid.
    bool Step();

    int32_t Column() const { return m_column; }
    int32_t Row() const { return m_row; }
    const Rect& CellRect() const { return m_cell; }
    const Vec2& Point() const { return m_point; }     // where the cell was entered
    const Vec2& Direction() const { return m_direction; }

private:
    struct Edge
    {
        Vec2 start, along;
    };

    bool Start(const Vec2& from);
    bool Enter();
    bool IsAllowed() const;
    bool Cross(const Edge& edge);
    bool Move(int32_t columns, int32_t rows);

    Rect m_rect;
    int32_t m_columns, m_rows;
    float m_cellWidth, m_cellHeight;
    int32_t m_firstColumn = 0, m_firstRow = 0;     // of the cells where the walk may go
    int32_t m_endColumn, m_endRow;

    Vec2 m_point, m_direction;
    float m_remaining = 0;
    int32_t m_column = 0, m_row = 0;
    Rect m_cell;
};
