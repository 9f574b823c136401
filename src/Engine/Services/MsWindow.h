// Cells of an endless grid that follow the camera: a rectangle of them is kept, and nothing is shifted when it moves.
//
// Which cells are wanted, and when they change, is the owner's rule.
#pragma once

#include "Base/rtl/Partition.h"

#include <vector>

template <typename Cell>
class MsWindow
{
public:
    // At most so many columns and rows at a time.
    MsWindow(uint32_t columns, uint32_t rows)
        : m_columns(static_cast<int32_t>(columns)), m_rows(static_cast<int32_t>(rows)), m_cells(size_t(columns) * rows)
    {
    }

    const PartitionRange& Range() const { return m_range; }
    bool Contains(int32_t x, int32_t y) const { return m_range.Contains(x, y); }

    // Null outside the window.
    Cell* Find(int32_t x, int32_t y) { return Contains(x, y) ? &m_cells[Slot(x, y)] : nullptr; }
    const Cell* Find(int32_t x, int32_t y) const { return Contains(x, y) ? &m_cells[Slot(x, y)] : nullptr; }

    // Calls leave(cell, x, y) for each cell that is there no longer, then enter(cell, x, y) for each that is new. A cell
    // comes as the last one in its place was left, so what that had may serve again.
    template <typename Leave, typename Enter>
    void MoveTo(const PartitionRange& range, Leave&& leave, Enter&& enter)
    {
        if (!ED_CHECK(range.x1 - range.x0 <= m_columns && range.y1 - range.y0 <= m_rows))
            return;
        const PartitionRange before = m_range;
        ForEachOutside(before, range, leave);
        m_range = range.IsEmpty() ? PartitionRange() : range;
        ForEachOutside(m_range, before, enter);
    }

    // All cells of the window, row by row.
    template <typename Visit>
    void ForEach(Visit&& visit)
    {
        ForEachOutside(m_range, {}, visit);
    }

private:
    static int32_t Wrap(int32_t value, int32_t size)
    {
        const int32_t rest = value % size;
        return rest < 0 ? rest + size : rest;
    }
    size_t Slot(int32_t x, int32_t y) const
    {
        return static_cast<size_t>(Wrap(y, m_rows)) * static_cast<size_t>(m_columns) +
               static_cast<size_t>(Wrap(x, m_columns));
    }

    template <typename Visit>
    void ForEachOutside(const PartitionRange& range, const PartitionRange& other, Visit& visit)
    {
        for (int32_t y = range.y0; y < range.y1; ++y)
            for (int32_t x = range.x0; x < range.x1; ++x)
                if (!other.Contains(x, y))
                    visit(m_cells[Slot(x, y)], x, y);
    }

    int32_t m_columns, m_rows;
    PartitionRange m_range;     // empty: no cells
    std::vector<Cell> m_cells;
};
