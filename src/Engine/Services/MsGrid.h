// Grids of one value for each corner of a map's cells: row by row from the north-west, with a last column and a last row
// that repeat those before them. So each cell finds all four corners, and each value its neighbours, by their places.
//
// Files store the same values without the repeated ones, in tiles of 32 x 32, row by row within a tile and from tile to
// tile.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Partition.h"

#include <memory>
#include <vector>

constexpr uint32_t MS_GRID_TILE = 32;

// A part of a grid: rows of values that lie side by side.
template <typename T>
class MsGridView
{
public:
    MsGridView() = default;
    MsGridView(const T* first, uint32_t columns, uint32_t rows, size_t pitch)
        : m_first(first), m_columns(columns), m_rows(rows), m_pitch(pitch)
    {
    }

    bool IsEmpty() const { return !m_columns || !m_rows; }
    uint32_t Columns() const { return m_columns; }
    uint32_t Rows() const { return m_rows; }

    std::span<const T> Row(uint32_t row) const
    {
        return ED_CHECK(row < m_rows) ? std::span(m_first + row * m_pitch, m_columns) : std::span<const T>();
    }
    const T& At(uint32_t column, uint32_t row) const
    {
        return ED_CHECK(column < m_columns && row < m_rows) ? m_first[row * m_pitch + column] : NoElement<T>();
    }

private:
    const T* m_first = nullptr;
    uint32_t m_columns = 0, m_rows = 0;
    size_t m_pitch = 0;
};

constexpr size_t MS_CACHE_LINE = 64;

// Leaves new elements as the memory was, which begins with a cache line.
template <typename T>
struct MsPlainAllocator : std::allocator<T>
{
    template <typename U>
    struct rebind
    {
        using other = MsPlainAllocator<U>;
    };
    T* allocate(size_t count)
    {
        return static_cast<T*>(::operator new(count * sizeof(T), std::align_val_t(MS_CACHE_LINE)));
    }
    void deallocate(T* place, size_t) { ::operator delete(place, std::align_val_t(MS_CACHE_LINE)); }
    template <typename U, typename... Arguments>
    void construct(U* place, Arguments&&... arguments)
    {
        if constexpr (sizeof...(Arguments) > 0)
            ::new (static_cast<void*>(place)) U(std::forward<Arguments>(arguments)...);
        else
            ::new (static_cast<void*>(place)) U;
    }
};

template <typename T>
class MsGrid
{
public:
    MsGrid() = default;

    // So many cells, in whole tiles. All values are the same.
    MsGrid(uint32_t columns, uint32_t rows, T value = {})
        : m_columns(columns), m_rows(rows), m_pitch(PitchFor(columns)), m_values(m_pitch * (rows + 1), value)
    {
        ED_CHECK(columns % MS_GRID_TILE == 0 && rows % MS_GRID_TILE == 0);
    }

    // For one that is read at once: until then its values may be anything.
    static MsGrid ToBeRead(uint32_t columns, uint32_t rows)
    {
        MsGrid grid;
        if (!ED_CHECK(columns % MS_GRID_TILE == 0 && rows % MS_GRID_TILE == 0))
            return grid;
        grid.m_columns = columns;
        grid.m_rows = rows;
        grid.m_pitch = PitchFor(columns);
        grid.m_values.resize(grid.m_pitch * (rows + 1));
        return grid;
    }

    bool IsEmpty() const { return m_values.empty(); }
    uint32_t Columns() const { return m_columns; }     // of cells: there is one value more
    uint32_t Rows() const { return m_rows; }
    size_t Pitch() const { return m_pitch; }     // from a value to the one south of it

    // No checks here: whoever walks a grid has compared its places with the size before.
    T& At(uint32_t column, uint32_t row) { return m_values[row * m_pitch + column]; }
    const T& At(uint32_t column, uint32_t row) const { return m_values[row * m_pitch + column]; }

    std::span<T> Row(uint32_t row) { return {&At(0, row), m_columns + 1}; }
    std::span<const T> Row(uint32_t row) const { return {&At(0, row), m_columns + 1}; }

    // What the grid has of a range.
    MsGridView<T> View(PartitionRange range) const
    {
        range = {std::max(range.x0, 0), std::max(range.y0, 0), std::min(range.x1, static_cast<int32_t>(m_columns + 1)),
                 std::min(range.y1, static_cast<int32_t>(m_rows + 1))};
        if (m_values.empty() || range.IsEmpty())
            return {};
        return {&At(static_cast<uint32_t>(range.x0), static_cast<uint32_t>(range.y0)),
                static_cast<uint32_t>(range.x1 - range.x0), static_cast<uint32_t>(range.y1 - range.y0), m_pitch};
    }

    // The values as files store them. Calls done(top) when the tiles that begin in a row are there: caches still know them.
    template <typename Done>
    void ReadTiles(ByteReader& in, Done&& done)
    {
        const std::span<const uint8_t> stored = in.Bytes(uint64_t{m_columns} * m_rows * sizeof(T));
        if (stored.empty())
            return;
        const uint8_t* from = stored.data();
        for (uint32_t top = 0; top < m_rows; top += MS_GRID_TILE)
        {
            ForEachRun(top,
                       [&, values = m_values.data()](size_t place)
                       {
                           std::memcpy(values + place, from, RUN_BYTES);
                           from += RUN_BYTES;
                       });
            done(top);
        }
        RepeatEdges();
    }
    void ReadTiles(ByteReader& in)
    {
        ReadTiles(in, [](uint32_t) {});
    }
    void WriteTiles(ByteWriter& out) const
    {
        for (uint32_t top = 0; top < m_rows; top += MS_GRID_TILE)
            ForEachRun(top, [&](size_t place) { out.WriteList(std::span(m_values).subspan(place, MS_GRID_TILE)); });
    }

    // After the values themselves were changed.
    void RepeatEdges()
    {
        if (!m_columns || !m_rows)
            return;
        for (uint32_t row = 0; row < m_rows; ++row)
            At(m_columns, row) = At(m_columns - 1, row);
        std::ranges::copy(Row(m_rows - 1), Row(m_rows).begin());
    }

private:
    static constexpr size_t RUN_BYTES = MS_GRID_TILE * sizeof(T);

    // Rows begin with a cache line, so that reading a file fills whole ones.
    static size_t PitchFor(uint32_t columns)
    {
        constexpr size_t LINE = MS_CACHE_LINE / sizeof(T);
        return (columns + LINE) / LINE * LINE;
    }

    // Calls visit(place) for the first value of each row of each tile that begins there, in the order in which files have
    // them.
    template <typename Visit>
    void ForEachRun(uint32_t top, Visit&& visit) const
    {
        const size_t columns = m_columns, pitch = m_pitch;     // what is written can't change these
        for (size_t left = 0; left < columns; left += MS_GRID_TILE)
            for (size_t row = top; row < top + MS_GRID_TILE; ++row)
                visit(row * pitch + left);
    }

    uint32_t m_columns = 0, m_rows = 0;
    size_t m_pitch = 0;
    std::vector<T, MsPlainAllocator<T>> m_values;
};
