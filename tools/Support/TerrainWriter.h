// Writes the ground of a map in the compact form, as maps are shipped: from a Terrain that was filled by hand.
//
// Heights come back within 5 units. The light isn't written: whoever expands the map finds it.
#pragma once

#include "Engine/Map/MapFormat.h"
#include "Engine/Terrain/Terrain.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <queue>

// Bits from the highest of each byte on.
class TerrainBitWriter
{
public:
    explicit TerrainBitWriter(ByteWriter& out) : m_out(out) {}

    void Write(uint32_t value, uint32_t count)
    {
        while (count--)
        {
            m_byte = static_cast<uint8_t>(m_byte << 1 | (value >> count & 1));
            if (++m_count == 8)
                Put();
        }
    }
    void Align()
    {
        if (m_count)
            Write(0, 8 - m_count);
    }

private:
    void Put()
    {
        m_out.U8(m_byte);
        m_count = 0;
    }

    ByteWriter& m_out;
    uint8_t m_byte = 0;
    uint32_t m_count = 0;
};

// One tile of 32 x 32 heights: squares of 4 x 4 as means and differences, which get a code of their own in each tile.
class TerrainTileWriter
{
public:
    TerrainTileWriter(const MsGrid<float>& heights, uint32_t left, uint32_t top)
    {
        for (uint32_t row = top; row < top + MS_GRID_TILE; row += 4)
            for (uint32_t column = left; column < left + MS_GRID_TILE; column += 4)
                AddGroup(heights, column, row);
    }

    void Write(ByteWriter& out)
    {
        std::vector<int32_t> means, escaped;
        std::map<uint32_t, uint32_t> counts;
        for (size_t i = 0; i < m_values.size(); ++i)
            if (i % 16 == 0)
                means.push_back(m_values[i]);
            else
            {
                ++counts[SymbolOf(m_values[i])];
                if (SymbolOf(m_values[i]) == ESCAPE)
                    escaped.push_back(m_values[i]);
            }

        TerrainBitWriter bits(out);
        const Range meanRange = WriteRange(bits, means), escapedRange = WriteRange(bits, escaped);
        bits.Align();
        WriteCode(bits, FindLengths(counts));
        for (size_t i = 0; i < m_values.size(); ++i)
        {
            if (i % 16 == 0)
            {
                bits.Write(static_cast<uint32_t>(m_values[i] - meanRange.base), meanRange.bits);
                continue;
            }
            const uint32_t symbol = SymbolOf(m_values[i]);
            bits.Write(m_words[symbol].code, m_words[symbol].length);
            if (symbol == ESCAPE)
                bits.Write(static_cast<uint32_t>(m_values[i] - escapedRange.base), escapedRange.bits);
        }
        bits.Align();
    }

private:
    static constexpr uint32_t SYMBOLS = 1024, ESCAPE = 1023, LONGEST = 18;
    struct Range
    {
        int32_t base;
        uint32_t bits;
    };
    struct Word
    {
        uint32_t code, length;
    };
    using Lengths = std::vector<std::vector<uint32_t>>;     // the symbols of each length

    static uint32_t SymbolOf(int32_t value)
    {
        return value >= -512 && value <= 510 ? static_cast<uint32_t>(value + 512) : ESCAPE;
    }

    static std::array<float, 4> Transform(const std::array<float, 4>& v)
    {
        return {(v[0] + v[1] + v[2] + v[3]) / 4, (v[2] + v[3] - v[0] - v[1]) / 4, (v[1] - v[0]) / 2, (v[3] - v[2]) / 2};
    }

    void AddGroup(const MsGrid<float>& heights, uint32_t column, uint32_t row)
    {
        std::array<std::array<float, 4>, 4> rows;
        for (uint32_t y = 0; y < 4; ++y)
            rows[y] = Transform({heights.At(column, row + y), heights.At(column + 1, row + y),
                                 heights.At(column + 2, row + y), heights.At(column + 3, row + y)});
        std::array<std::array<float, 4>, 4> columns;
        for (uint32_t x = 0; x < 4; ++x)
            columns[x] = Transform({rows[0][x], rows[1][x], rows[2][x], rows[3][x]});
        for (uint32_t y = 0; y < 4; ++y)
            for (uint32_t x = 0; x < 4; ++x)
                m_values.push_back(static_cast<int32_t>(std::lround(columns[x][y])));
    }

    static Range WriteRange(TerrainBitWriter& bits, const std::vector<int32_t>& values)
    {
        Range range = {0, 1};
        if (!values.empty())
        {
            const auto [least, most] = std::ranges::minmax(values);
            range = {least, std::max(1u, static_cast<uint32_t>(std::bit_width(static_cast<uint32_t>(most - least))))};
        }
        bits.Write(static_cast<uint16_t>(range.base), 16);
        bits.Write(range.bits - 1, 4);
        return range;
    }

    // There are fewer than a thousand values in a tile, so no word gets longer than 18 bits.
    static Lengths FindLengths(const std::map<uint32_t, uint32_t>& counts)
    {
        struct Node
        {
            uint32_t count;
            std::vector<std::pair<uint32_t, uint32_t>> symbols;     // each with its length so far
            bool operator<(const Node& other) const { return count > other.count; }
        };
        std::priority_queue<Node> open;
        for (const auto& [symbol, count] : counts)
            open.push({count, {{symbol, counts.size() == 1 ? 1u : 0u}}});
        while (open.size() > 1)
        {
            Node node = open.top();
            open.pop();
            const Node other = open.top();
            open.pop();
            node.count += other.count;
            node.symbols.insert(node.symbols.end(), other.symbols.begin(), other.symbols.end());
            for (auto& [symbol, length] : node.symbols)
                ++length;
            open.push(std::move(node));
        }
        Lengths lengths(LONGEST + 1);
        for (const auto& [symbol, length] : open.top().symbols)
            lengths[length].push_back(symbol);
        return lengths;
    }

    void WriteCode(TerrainBitWriter& bits, const Lengths& lengths)
    {
        size_t most = 0;
        for (const auto& symbols : lengths)
            most = std::max(most, symbols.size());
        const auto countBits = static_cast<uint32_t>(std::bit_width(most));
        bits.Write(countBits - 1, 8);
        for (uint32_t length = 1; length <= LONGEST; ++length)
            bits.Write(static_cast<uint32_t>(lengths[length].size()), countBits);
        uint32_t code = 0;
        for (uint32_t length = 1; length <= LONGEST; ++length, code *= 2)
            for (const uint32_t symbol : lengths[length])
            {
                m_words[symbol] = {code++, length};
                bits.Write(symbol, 10);
            }
    }

    std::vector<int32_t> m_values;     // 16 for each square, its mean first
    std::array<Word, SYMBOLS> m_words{};
};

inline void WriteTerrainHeights(const MsGrid<float>& heights, ByteWriter& out)
{
    for (uint32_t top = 0; top < heights.Rows(); top += MS_GRID_TILE)
        for (uint32_t left = 0; left < heights.Columns(); left += MS_GRID_TILE)
            TerrainTileWriter(heights, left, top).Write(out);
}

inline void WriteTerrain(const Terrain& terrain, ByteWriter& out)
{
    const auto begin = [&](uint8_t id) { MsChunkBegin(MsMode::STRIPPED, id, 0, out); };
    const auto writeList = [&](uint8_t id, const std::vector<uint8_t>& list)
    {
        constexpr uint32_t BITS = 7;
        begin(id);
        TerrainBitWriter bits(out);
        bits.Write(static_cast<uint32_t>(list.size()), 8);
        if (!list.empty())
            bits.Write(BITS, 3);
        for (const uint8_t value : list)
            bits.Write(value, BITS);
        bits.Align();
    };

    out.Write(TERRAIN_HEADER);
    begin(TERRAIN_CHUNK_SIZE);
    TerrainCompactSize size;
    size.packed = TerrainPackSize(terrain.columns / MAP_BLOCK_CELLS, terrain.rows / MAP_BLOCK_CELLS,
                                  static_cast<uint32_t>(std::lround(terrain.viewDistance / MAP_BLOCK)));
    size.sunElevation = static_cast<uint8_t>(std::lround(terrain.sunElevation / TerrainSunElevation(1)));
    size.color = terrain.color;
    size.ambient = static_cast<uint8_t>(std::lround(terrain.ambient / TERRAIN_LIGHT_STEP));
    size.diffuse = static_cast<uint8_t>(std::lround(terrain.diffuse / TERRAIN_LIGHT_STEP));
    out.Write(size);
    begin(TERRAIN_CHUNK_HEIGHTS);
    WriteTerrainHeights(terrain.heights, out);
    begin(TERRAIN_CHUNK_TEXTURES);
    terrain.textures.WriteTiles(out);
    writeList(TERRAIN_CHUNK_GROUPS, terrain.groups);
    writeList(TERRAIN_CHUNK_SURFACES, terrain.surfaces);

    begin(TERRAIN_CHUNK_LOOKS);
    out.Bytes(terrain.looks);
    begin(TERRAIN_CHUNK_SHADOWS);
    for (const TerrainShadow& shadow : terrain.shadows)
    {
        out.U32(static_cast<uint32_t>(shadow.code.size()));
        out.Bytes(shadow.code);
        out.Write(shadow.darkCells);
    }
    if (terrain.shine.strength != 0)
    {
        begin(TERRAIN_CHUNK_SHINE);
        TerrainStoredShine shine;
        shine.values[0] = terrain.shine.normalScale;
        shine.values[1] = terrain.shine.height;
        shine.values[2] = terrain.shine.scale;
        shine.values[3] = terrain.shine.strength;
        out.Write(shine);
    }
    begin(MS_CHUNK_END);
}
