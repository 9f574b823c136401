// A block of the ground that is near enough to be drawn: how far it is cut, and what is being made of it.
#pragma once

#include "Base/rtl/List.h"
#include "Base/rtl/Space.h"
#include "Engine/Services/MsWindow.h"
#include "Engine/Terrain/Terrain.h"
#include "Engine/Terrain/TrnTable.h"

#include <bitset>

// How far a block is cut. Two that were cut by the same steps have the same leaves and signature.
class TrnChunkBox
{
public:
    void Reset();        // one square
    void SplitAll();     // every cell by itself

    bool HasSquare(uint32_t square) const { return !square || m_squares[square - 1]; }
    bool IsSplit(uint32_t square) const { return square < TRN_SPLIT_SQUARES && m_squares[4 * square]; }
    bool IsSplitFully() const { return m_leafCount == TRN_CELLS * TRN_CELLS; }
    void Split(uint32_t square);
    uint32_t LeafAround(uint32_t square) const;     // for a square within a leaf, or a leaf itself

    // The triangles of a leaf: 0 and 1 are its halves, and t has the halves 2t + 2 and 2t + 3.
    bool HasTriangle(const TrnSquare& leaf, uint32_t triangle) const { return m_triangles[leaf.firstBit + triangle]; }
    bool IsSplit(const TrnSquare& leaf, uint32_t triangle) const
    {
        return triangle + 2u < 2u * leaf.size * leaf.size && HasTriangle(leaf, 2 * triangle + 2);
    }
    void Split(const TrnSquare& leaf, uint32_t triangle)
    {
        m_triangles.set(leaf.firstBit + 2 * triangle + 2);
        m_triangles.set(leaf.firstBit + 2 * triangle + 3);
    }
    void ResetTriangles();     // to the halves of each leaf

    uint32_t LeafCount() const { return m_leafCount; }
    bool IsLike(const TrnChunkBox& other) const
    {
        return m_leafCount == other.m_leafCount && m_signature == other.m_signature;
    }

    SpaceVector<uint16_t> ListLeaves() const;     // in the order in which they are drawn

private:
    std::bitset<TRN_SQUARES - 1> m_squares;     // from 1 on
    std::bitset<4 * TRN_CELLS * TRN_CELLS> m_triangles;
    uint32_t m_leafCount = 1;
    uint32_t m_signature = 0;
};

// Kinds of work, in the order in which they are done.
enum TrnTaskKind : uint32_t
{
    TRN_TASK_BUILD = 0,
    TRN_TASK_PREDECIMATE = 1,     // decides how far the block is cut
    TRN_TASK_DECIMATE = 2,        // cuts all blocks that changed, so that they fit together
    TRN_TASK_LIGHT = 3,
    TRN_TASK_TEXTURE = 4,
    TRN_TASKS = 5
};

struct TrnTask
{
    ListLink link;     // in the queue of its kind, as long as there is work of that kind
    uint32_t stamp = 0;
    uint32_t phase = 0, progress = 0;
    struct TrnChunk* chunk = nullptr;     // null for the decimation
};

enum TrnChunkFlags : uint32_t
{
    TRN_CHUNK_AWAITS_HIGH = 0x1,
    TRN_CHUNK_VALID = 0x10,        // built once
    TRN_CHUNK_IS_NEW = 0x200,      // its roughness isn't known
    TRN_CHUNK_IS_HIGH = 0x400,     // the model has every cell, with three layers of texture
    TRN_CHUNK_NEVER_CUT = 0x800,
    TRN_CHUNK_MUST_CHANGE = 0x1000,
    TRN_CHUNK_WANTS_HIGH = 0x2000,
    TRN_CHUNK_SPLIT_FULLY = 0x4000,
    TRN_CHUNK_NEXT_GEOSET_HIGH = 0x8000,
    TRN_CHUNK_NEXT_MATERIAL_HIGH = 0x10000
};

struct TrnChunk
{
    std::array<TrnTask, TRN_TASKS> tasks;

    int32_t column = 0, row = 0;              // in blocks
    Vec2 origin;                              // the north-west corner
    TrnChunk* neighbours[TRN_SIDES] = {};     // null: not built
    uint32_t flags = 0;                       // TrnChunkFlags
    float distance = 0;                       // from the eye
    int32_t wantedLevel = -1, level = -1;     // of its texture

    // Tables by square, which stay while the record serves one block after the other.
    std::array<uint8_t, TRN_SPLIT_SQUARES> roughness{};
    std::array<uint16_t, TRN_SPLIT_SQUARES> summits{};     // the vertex with the smallest z

    // One is drawn and asked while the other is cut. They are the same box when there is nothing new.
    TrnChunkBox boxes[2];
    uint32_t drawnBox = 0, currentBox = 0;
    const TrnChunkBox& Drawn() const { return boxes[model ? drawnBox : currentBox]; }
    const TrnChunkBox& Current() const { return boxes[currentBox]; }

    // By side: a bit for each stretch whose middle the neighbour must have too, since triangles here were cut there.
    std::array<uint32_t, TRN_SIDES> demands{};
    uint32_t newDemands = 0;     // a bit for each side with some that the neighbour hasn't heard

    // While blocks are cut.
    ListLink toCut, toStitch, toIndex, toCommit;

    std::vector<uint16_t> indices;     // to come
    uint32_t vertices = 0;             // that they use
    bool hasIndices = false;

    Owned<HGrGeoset> geoset, nextGeoset;
    Owned<HGrMaterial> material, nextMaterial;
    Owned<HGrModel> model, borderModel;
    Owned<HGrTexture> lightTexture;
};

// The corners of a triangle within its block, the right angle first.
using TrnCorners = std::array<TrnPlace, 3>;

// Visits the triangles of a block, leaf by leaf. It goes into a square, and into a triangle, only where `touches` says so
// of it; so that takes a TrnSquare as well as TrnCorners.
template <typename Touches, typename Visit>
void TrnWalkMesh(const TrnChunkBox& box, Touches&& touches, Visit&& visit)
{
    const TrnTables& tables = TrnGetTables();
    const auto walkLeaf = [&](const TrnSquare& leaf)
    {
        const uint32_t scale = TRN_CELLS / leaf.size;
        const auto cornerOf = [&](uint16_t vertex)
        {
            const TrnPlace place = tables.vertexPlaces[vertex];
            return TrnPlace{static_cast<uint8_t>(leaf.corner.column + place.column / scale),
                            static_cast<uint8_t>(leaf.corner.row + place.row / scale)};
        };
        uint32_t open[16] = {1, 0}, count = 2;     // one for each level, and the halves
        while (count)
        {
            const uint32_t number = open[--count];
            const TrnTriangle& triangle = tables.triangles[number + 1];
            const TrnCorners corners = {cornerOf(triangle.apex), cornerOf(triangle.left), cornerOf(triangle.right)};
            if (!touches(corners))
                continue;
            if (box.IsSplit(leaf, number))
            {
                open[count++] = 2 * number + 3;
                open[count++] = 2 * number + 2;
            }
            else
                visit(corners);
        }
    };

    uint32_t open[16] = {0}, count = 1;     // three for each level, and the last four
    while (count)
    {
        const uint32_t number = open[--count];
        const TrnSquare& square = tables.squares[number];
        if (!touches(square))
            continue;
        if (!box.IsSplit(number))
        {
            walkLeaf(square);
            continue;
        }
        for (uint32_t i = 4; i-- > 0;)
            open[count++] = 4 * number + 1 + TRN_QUARTER_ORDER[i];
    }
}
