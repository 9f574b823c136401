// A uniform grid of square cells over the world, which knows the objects in each cell.
//
//     struct Light { PartitionEntry place; ... };
//     Partition<Light, &Light::place> lights;
//
// An object is linked into every cell that its bounds cover, and must be removed before it ends. Column 0 lies at the
// left edge of the world, row 0 at its top edge, where y is largest.
//
// Objects may come from files and servers: those that would cover too many cells, together with all others, are found in none.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/BlockPool.h"
#include "Base/rtl/List.h"
#include "Base/rtl/RtlMath.h"

// Cells from (x0, y0) to before (x1, y1).
struct PartitionRange
{
    int32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool operator==(const PartitionRange&) const = default;
    bool IsEmpty() const { return x0 >= x1 || y0 >= y1; }
    bool Contains(int32_t x, int32_t y) const { return x >= x0 && x < x1 && y >= y0 && y < y1; }
};

// Where the agent view looks up a range of cells: in a window of bits that begins 8 coarse cells before the origin.
// From level 0 up to 4, coarse cells shrink from 16 cells to one.
PartitionRange PartitionCellWindow(const PartitionRange& range, int32_t originX, int32_t originY, uint32_t level);

class PartitionEntry;

// One object in one cell.
struct PartitionTag
{
    PartitionEntry* entry;
    uint8_t column, row;
    ListLink byObject, byCell;
};

struct PartitionCell
{
    List<PartitionTag, &PartitionTag::byCell> tags;     // in the order in which the objects came
    Rect rect;
};

// What an object carries for its partition.
class PartitionEntry
{
public:
    PartitionEntry() = default;
    PartitionEntry(const PartitionEntry&) = delete;
    PartitionEntry& operator=(const PartitionEntry&) = delete;
    ~PartitionEntry() { ED_CHECK(!IsLinked()); }

    bool IsLinked() const { return !m_tags.IsEmpty(); }
    const PartitionRange& Range() const { return m_range; }

    // For the queries of the partition's owner. Both are -1 again whenever the object leaves its last cell.
    int32_t markers[2] = {-1, -1};

private:
    friend class PartitionGrid;

    List<PartitionTag, &PartitionTag::byObject> m_tags;
    PartitionRange m_range;
    uint32_t m_lastQuery = 0;     // that met this object
};

// What every Partition is, whatever its objects are.
class PartitionGrid
{
public:
    PartitionGrid() = default;
    PartitionGrid(const PartitionGrid&) = delete;
    PartitionGrid& operator=(const PartitionGrid&) = delete;
    ~PartitionGrid() { RemoveAll(); }

    // Cells are cellFactor * 96 units wide; the factor is a power of two from 2 to 32. At most 255 columns and rows.
    // Objects that were linked before are removed.
    void Init(const Rect& world, uint32_t cellFactor);

    void RemoveAll();

    // The cells that a rectangle covers, none for one outside the world.
    PartitionRange RectToCells(const Rect& rect) const;

    // The cells of the range with objects in them, row by row. They are kept until the next query; for a range outside
    // the grid that is still the answer before.
    std::span<const PartitionCell* const> QueryCells(const PartitionRange& range);

    uint32_t Columns() const { return m_columns; }
    uint32_t Rows() const { return m_rows; }

protected:
    void Update(PartitionEntry& entry, const Rect& bounds);
    void Remove(PartitionEntry& entry);

    // Calls visit(entry) once for each object in the cells.
    template <typename Visit>
    void ForEachEntry(const PartitionRange& range, Visit&& visit)
    {
        const uint32_t query = ++m_queries;
        ForEachCell(Clamp(range),
                    [&](const PartitionCell& cell)
                    {
                        for (PartitionTag& tag : cell.tags)
                            if (std::exchange(tag.entry->m_lastQuery, query) != query)
                                visit(*tag.entry);
                    });
    }

private:
    PartitionRange Clamp(const PartitionRange& range) const;
    void SetRange(PartitionEntry& entry, const PartitionRange& range);

    template <typename Visit>
    void ForEachCell(const PartitionRange& range, Visit&& visit)
    {
        for (int32_t row = range.y0; row < range.y1; ++row)
            for (int32_t column = range.x0; column < range.x1; ++column)
                visit(m_cells.Data()[static_cast<size_t>(row) * m_columns + static_cast<size_t>(column)]);
    }

    Rect m_world;
    float m_cellsPerUnit = 0;     // 0 before Init
    uint32_t m_columns = 0, m_rows = 0;
    Array<PartitionCell> m_cells;     // row by row from the top
    Array<const PartitionCell*> m_found;
    BlockPool<PartitionTag> m_tags;
    size_t m_tagCount = 0;
    uint32_t m_queries = 0;
};

template <typename Object, auto ENTRY>
class Partition : public PartitionGrid
{
public:
    // Links the object into exactly the cells that its bounds cover; none when they lie outside the world.
    void Update(Object& object, const Rect& bounds) { PartitionGrid::Update(object.*ENTRY, bounds); }
    void UpdateCircle(Object& object, const Vec2& centre, float radius) { Update(object, RectAround(centre, radius)); }
    void Remove(Object& object) { PartitionGrid::Remove(object.*ENTRY); }

    static Object& ObjectOf(const PartitionTag& tag) { return *OwnerOf<Object, ENTRY>(tag.entry); }

    // Calls visit(object) once for each object in the cells, however many of them it covers. It must not move objects.
    template <typename Visit>
    void QueryObjects(const PartitionRange& range, Visit&& visit)
    {
        ForEachEntry(range, [&](PartitionEntry& entry) { visit(*OwnerOf<Object, ENTRY>(&entry)); });
    }
};
