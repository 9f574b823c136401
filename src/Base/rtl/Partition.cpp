#include "Base/rtl/Partition.h"

#include "Base/rtl/Math.h"

namespace
{
constexpr uint32_t CELL_UNIT = 96;      // world units
constexpr uint32_t MAX_CELLS = 255;     // along each side
constexpr uint32_t FINEST_LEVEL = 4;
constexpr int32_t WINDOW_MARGIN = 8;      // coarse cells before the origin
constexpr size_t MOST_TAGS = 1 << 21;     // 100 MB: as many as a hundred objects need that cover the largest map

size_t CountCells(const PartitionRange& range)
{
    return range.IsEmpty() ? 0 : static_cast<size_t>(range.x1 - range.x0) * static_cast<size_t>(range.y1 - range.y0);
}
}

PartitionRange PartitionCellWindow(const PartitionRange& range, int32_t originX, int32_t originY, uint32_t level)
{
    if (!ED_CHECK(level <= FINEST_LEVEL))
        return {};
    const uint32_t shift = FINEST_LEVEL - level;
    const auto place = [shift](int32_t cell, int32_t origin)
    {
        const int32_t size = 1 << shift;
        return std::max((cell & (size - 1)) + ((cell >> shift) - origin + WINDOW_MARGIN) * size, 0);
    };
    const int32_t x = place(range.x0, originX);
    const int32_t y = place(range.y0, originY);
    return {x, y, range.x1 + x - range.x0, range.y1 + y - range.y0};
}

void PartitionGrid::Init(const Rect& world, uint32_t cellFactor)
{
    if (!ED_CHECK(std::has_single_bit(cellFactor) && cellFactor >= 2 && cellFactor <= 63))
        return;
    const float size = static_cast<float>(cellFactor * CELL_UNIT);
    const uint32_t columns = MathRoundToUint((world.x1 - world.x0) * (1 / size));
    const uint32_t rows = MathRoundToUint((world.y1 - world.y0) * (1 / size));
    if (!ED_CHECK(columns <= MAX_CELLS && rows <= MAX_CELLS))
        return;

    RemoveAll();
    m_world = world;
    m_cellsPerUnit = 1 / size;
    m_columns = columns;
    m_rows = rows;
    m_found.Clear();
    m_cells.Resize(size_t{columns} * rows);

    Rect rect = {world.x0, world.y1 - size, world.x0 + size, world.y1};
    for (size_t i = 0; i < m_cells.Count(); ++i)
    {
        m_cells.Data()[i].rect = rect;
        rect += {size, 0, size, 0};
        if ((i + 1) % columns == 0)
            rect = {world.x0, rect.y0 - size, world.x0 + size, rect.y1 - size};
    }
}

PartitionRange PartitionGrid::RectToCells(const Rect& rect) const
{
    const Rect shared = RectClip(rect, m_world);
    if (!(shared.x0 < shared.x1 && shared.y0 < shared.y1))
        return {};
    // A world that is not a whole number of cells wide would reach one cell past the grid.
    return Clamp({MathFloorToInt((shared.x0 - m_world.x0) * m_cellsPerUnit),
                  MathFloorToInt((m_world.y1 - shared.y1) * m_cellsPerUnit),
                  MathCeilToInt((shared.x1 - m_world.x0) * m_cellsPerUnit),
                  MathCeilToInt((m_world.y1 - shared.y0) * m_cellsPerUnit)});
}

PartitionRange PartitionGrid::Clamp(const PartitionRange& range) const
{
    const PartitionRange clamped = {std::max(range.x0, 0), std::max(range.y0, 0),
                                    std::min(range.x1, static_cast<int32_t>(m_columns)),
                                    std::min(range.y1, static_cast<int32_t>(m_rows))};
    return clamped.IsEmpty() ? PartitionRange() : clamped;
}

std::span<const PartitionCell* const> PartitionGrid::QueryCells(const PartitionRange& range)
{
    const PartitionRange cells = Clamp(range);
    if (ED_CHECK(m_cellsPerUnit > 0) && !cells.IsEmpty())
    {
        m_found.Clear();
        ForEachCell(cells,
                    [this](const PartitionCell& cell)
                    {
                        if (!cell.tags.IsEmpty())
                            m_found.Add(&cell);
                    });
    }
    return {m_found.Data(), m_found.Count()};
}

void PartitionGrid::Update(PartitionEntry& entry, const Rect& bounds)
{
    if (!ED_CHECK(m_cellsPerUnit > 0))
        return;
    const PartitionRange range = RectToCells(bounds);
    if (range == entry.m_range)
        return;
    const bool fits = m_tagCount - CountCells(entry.m_range) + CountCells(range) <= MOST_TAGS;
    SetRange(entry, fits ? range : PartitionRange());
}

void PartitionGrid::Remove(PartitionEntry& entry)
{
    if (ED_CHECK(m_cellsPerUnit > 0))
        SetRange(entry, {});
}

// Cells that are in the old range and in the new one keep the object where it stands in their lists.
void PartitionGrid::SetRange(PartitionEntry& entry, const PartitionRange& range)
{
    for (PartitionTag& tag : entry.m_tags)
        if (!range.Contains(tag.column, tag.row))
            m_tags.Delete(&tag);     // which takes it out of both lists
    if (!entry.IsLinked())
        entry.markers[0] = entry.markers[1] = -1;

    const PartitionRange old = std::exchange(entry.m_range, range);
    m_tagCount = m_tagCount - CountCells(old) + CountCells(range);
    for (int32_t row = range.y0; row < range.y1; ++row)
        for (int32_t column = range.x0; column < range.x1; ++column)
        {
            if (old.Contains(column, row))
                continue;
            PartitionTag* tag = m_tags.New(&entry, static_cast<uint8_t>(column), static_cast<uint8_t>(row));
            entry.m_tags.Append(*tag);
            m_cells.Data()[static_cast<size_t>(row) * m_columns + static_cast<size_t>(column)].tags.Append(*tag);
        }
}

void PartitionGrid::RemoveAll()
{
    for (PartitionCell& cell : m_cells)
        while (PartitionTag* tag = cell.tags.First())
            SetRange(*tag->entry, {});
}
