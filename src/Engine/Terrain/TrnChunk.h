// A block of the ground that is near enough to be drawn: how far it is cut, and what is being made of it.
#pragma once

#include "Base/rtl/List.h"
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
    void Split(uint32_t square);

    // The triangles of a leaf: 0 and 1 are its halves, and t has the halves 2t + 2 and 2t + 3.
    bool HasTriangle(uint32_t square, uint32_t triangle) const;
    void AddTriangle(uint32_t square, uint32_t triangle);
    void ClearTriangles() { m_triangles.reset(); }

    uint32_t LeafCount() const { return m_leafCount; }
    bool IsLike(const TrnChunkBox& other) const
    {
        return m_leafCount == other.m_leafCount && m_signature == other.m_signature;
    }

    std::vector<uint16_t> leaves;     // in the order in which they are drawn; its room stays

private:
    std::bitset<TRN_SQUARES> m_squares;     // 1 and above, from bit 0
    std::bitset<4096> m_triangles;
    uint32_t m_leafCount = 1;
    uint32_t m_signature = 0;
};

enum TrnTask : uint32_t
{
    TRN_TASK_BUILD = 0,
    TRN_TASK_LIGHT = 1,
    TRN_TASK_DECIMATE = 2,     // of the whole terrain
    TRN_TASK_PREDECIMATE = 3,
    TRN_TASK_TEXTURE = 4,
    TRN_TASKS = 5
};

enum TrnChunkFlags : uint32_t
{
    TRN_CHUNK_AWAITS_HIGH = 0x1,
    TRN_CHUNK_VALID = 0x10,      // built once
    TRN_CHUNK_BUILDS = 0x20,     // half done
    TRN_CHUNK_LIGHTS = 0x40,
    TRN_CHUNK_TEXTURES = 0x80,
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
    // In a queue of the terrain, as long as there is work of that kind.
    struct Task
    {
        ListLink link;
        uint32_t stamp = 0;
        uint32_t phase = 0, progress = 0;
    };
    std::array<Task, TRN_TASKS> tasks;

    int32_t column = 0, row = 0;     // in blocks
    Vec2 origin;                     // the north-west corner
    TrnChunk* neighbours[TRN_SIDES] = {};
    uint32_t flags = 0;                       // TrnChunkFlags
    float distance = 0;                       // from the eye
    int32_t wantedLevel = -1, level = -1;     // of its texture

    // Tables by square, which stay while the record serves one block after the other.
    std::array<uint8_t, TRN_SPLIT_SQUARES> roughness{};
    std::array<uint16_t, TRN_SPLIT_SQUARES> lowest{};     // vertex
    float top = 0, bottom = 0;

    // One is drawn and asked while the other is made.
    TrnChunkBox boxes[2];
    uint32_t drawnBox = 0;

    // By side: a bit for each square that touches it, so that neighbours can be cut alike.
    std::array<uint64_t, TRN_SIDES> edges{}, drawnEdges{};

    std::vector<uint16_t> indices;     // to come
    uint32_t vertices = 0;

    Owned<HGrGeoset> geoset, nextGeoset;
    Owned<HGrMaterial> material, nextMaterial;
    Owned<HGrModel> model;
    Owned<HGrTexture> lightTexture;
};

// The blocks around the eye, and the work that is waiting.
struct TerrainMesh;
