#include "Engine/Terrain/TrnChunk.h"

void TrnChunkBox::Reset()
{
    m_squares.reset();
    m_leafCount = 1;
    m_signature = 0;
}

void TrnChunkBox::SplitAll()
{
    m_squares.set();
    m_leafCount = TRN_CELLS * TRN_CELLS;
    m_signature = ~0u;
}

void TrnChunkBox::Split(uint32_t square)
{
    if (!ED_CHECK(square < TRN_SPLIT_SQUARES && HasSquare(square) && !IsSplit(square)))
        return;
    for (uint32_t quarter = 0; quarter < 4; ++quarter)
        m_squares.set(4 * square + quarter);
    m_leafCount += 3;
    m_signature += (square ^ m_leafCount) | square << 16;
}

uint32_t TrnChunkBox::LeafAround(uint32_t square) const
{
    while (!HasSquare(square))
        square = (square - 1) / 4;
    return square;
}

void TrnChunkBox::ResetTriangles()
{
    m_triangles.reset();
    const TrnTables& tables = TrnGetTables();
    for (uint32_t square = 0; square < TRN_SQUARES; ++square)
        if (HasSquare(square) && !IsSplit(square))
        {
            m_triangles.set(tables.squares[square].firstBit);
            m_triangles.set(tables.squares[square].firstBit + 1u);
        }
}

SpaceVector<uint16_t> TrnChunkBox::ListLeaves() const
{
    SpaceVector<uint16_t> leaves;
    leaves.reserve(m_leafCount);
    uint32_t open[16] = {0}, count = 1;     // three for each level, and the last four
    while (count)
    {
        const uint32_t square = open[--count];
        if (IsSplit(square))
            for (uint32_t i = 4; i-- > 0;)
                open[count++] = 4 * square + 1 + TRN_QUARTER_ORDER[i];
        else
            leaves.push_back(static_cast<uint16_t>(square));
    }
    return leaves;
}
