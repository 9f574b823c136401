// What the sources of the terrain share.
#pragma once

#include "Base/rtl/Math.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Terrain/TrnChunk.h"
#include "Engine/Terrain/TrnCodec.h"
#include "Engine/Terrain/TrnTex.h"
#include "Graphics/Core/GrFvfFormat.h"

#include <limits>

// Levels of light in a map's file that are too low are drawn as this.
constexpr float TRN_LEAST_LIGHT = 0.01f;

// The vertices of a block in its two forms: shared ones, of which the indices use some, and four for each cell.
struct TrnLowVertex
{
    Vec3 position, normal;
    Vec2 uv;
};
constexpr GrFvf TRN_LOW_FORMAT = GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORD0;
constexpr uint32_t TRN_LAYERS = 3;
struct TrnHighVertex
{
    Vec3 position, normal;
    Vec2 layers[TRN_LAYERS];     // in the large texture
    Vec2 uv;
};
constexpr GrFvf TRN_HIGH_FORMAT = GR_FVF_POSITION | GR_FVF_NORMAL | 0xF * GR_FVF_TEXCOORD0;
constexpr uint32_t TRN_BLOCK_CELLS = TRN_CELLS * TRN_CELLS;
constexpr uint32_t TRN_HIGH_VERTICES = 4 * TRN_BLOCK_CELLS;

// Work is paid from a budget of cost units. A step that the budget can't pay waits for the next frame.
using TrnCost = int64_t;
enum class TrnStep
{
    WAITS,
    GOES_ON,
    DONE
};
inline bool TrnPay(TrnCost& budget, TrnCost cost)
{
    if (budget < cost)
        return false;
    budget -= cost;
    return true;
}

// The blocks around the eye, and the work that is waiting. Work that one place of the eye caused has one stamp: it is done
// kind by kind, the oldest stamp first, and shows all at once.
struct TerrainMesh
{
    explicit TerrainMesh(Terrain& terrain);

    Terrain& terrain;
    int32_t radius;     // in blocks
    MsWindow<TrnChunk> chunks;

    std::array<List<TrnTask, &TrnTask::link>, TRN_TASKS> queues;
    TrnTask decimation;
    uint32_t decimationWanted = 0;     // the stamp of the last that was asked for
    uint32_t stamp = 0, lastStamp = ~0u;
    List<TrnChunk, &TrnChunk::toCut> toCut;
    List<TrnChunk, &TrnChunk::toStitch> toStitch;
    List<TrnChunk, &TrnChunk::toIndex> toIndex;
    List<TrnChunk, &TrnChunk::toCommit> toCommit;

    Vec3 eye = {-50000, 50000, 0};
    int32_t halfColumn = INT32_MIN, halfRow = INT32_MIN;     // of the eye, in halves of blocks
    uint32_t urgency = 3, leastBudget = 3;
    bool isSuspended = false;
    bool viewChanged = false;
    bool hasPaused = false;     // the last frame did no work
    bool showsBorders = false;

    // Of the block that is being built, from one step to the next.
    std::vector<TrnLowVertex> lowVertices;
    std::vector<TrnHighVertex> highVertices;
};

// Made when it is first asked for: whoever expands a map needs none.
TerrainMesh& TrnMeshOf(Terrain& terrain);

// The texture detail that is in use: 0 to 4. From 2 on, near blocks have the high form.
constexpr uint32_t TRN_FIRST_HIGH_DETAIL = 2;

// --- Work on the whole terrain (TrnUpdate) ---

enum TrnRequeueFlags : uint32_t
{
    TRN_REQUEUE_VERTICES = 1,
    TRN_REQUEUE_LIGHT = 2
};
void TrnRequeueChunks(Terrain& terrain, uint32_t flags);     // composes all textures anew
void TrnFlushTasks(Terrain& terrain);

// Does what is left until the block can be asked about.
void TrnUpdateUntilChunkReady(TerrainMesh& mesh, const TrnChunk& chunk);

// --- How blocks are cut (TrnChunkLod) ---

void TrnPredecimate(TerrainMesh& mesh, TrnChunk& chunk);
void TrnDecimate(TerrainMesh& mesh, TrnChunk& chunk);
void TrnStitch(TerrainMesh& mesh, TrnChunk& chunk);     // the neighbours to what the block demands
void TrnBuildIndices(TerrainMesh& mesh, TrnChunk& chunk);

void TrnMarkDemands(TerrainMesh& mesh, TrnChunk& chunk, TrnSide side);     // the neighbour must hear of them again

// The box that may be changed, while the other one is drawn. New indices will be made from it.
TrnChunkBox& TrnEditBox(TerrainMesh& mesh, TrnChunk& chunk);

// --- What blocks consist of (TrnUpdateGeo) ---

void TrnBuildVertices(TerrainMesh& mesh, const TrnChunk& chunk);
void TrnMakeGeoset(TerrainMesh& mesh, TrnChunk& chunk);     // of them
void TrnFindRoughness(const Terrain& terrain, TrnChunk& chunk);
void TrnFindSummits(const Terrain& terrain, TrnChunk& chunk);
void TrnCommit(TerrainMesh& mesh, TrnChunk& chunk);     // shows what is ready
void TrnUpdateBorderModel(TerrainMesh& mesh, TrnChunk& chunk);

// The place of a block in the lists of the terrain.
inline uint32_t TrnBlockIndex(const Terrain& terrain, const TrnChunk& chunk)
{
    return static_cast<uint32_t>(chunk.row) * (terrain.columns / TRN_CELLS) + static_cast<uint32_t>(chunk.column);
}

// --- Queries (TrnQuery) ---

// The corners of a triangle of the ground, the right angle first.
using TrnTriangleCorners = std::array<Vec3, 3>;

// Not of length 1; up is -z.
inline Vec3 TrnNormalOf(const TrnTriangleCorners& corners)
{
    return Vec3Cross(corners[2] - corners[1], corners[0] - corners[1]);
}
bool TrnContains(const TrnTriangleCorners& corners, const Vec2& point);     // seen from above

// Finds the highest ground in a disc, from one triangle after the other.
struct TrnDisc
{
    Vec2 centre;
    float radius;
    float z = std::numeric_limits<float>::infinity();
    Vec3 normals{};     // the sum of those that were touched
    bool isTouched = false;

    bool Touches(const TrnTriangleCorners& corners) const;
    void Add(const TrnTriangleCorners& corners);

    // What is known when all triangles were added.
    std::optional<float> Altitude(uint32_t mapFlags) const;
};

// The cells that a rectangle covers; none outside of the terrain.
PartitionRange TrnCellsUnder(const Terrain& terrain, const Rect& rect);

// --- Light and textures (TrnTex, TrnTexLight) ---

// How much of the sun's light reaches the corners of cells, 0 to 255.
void TrnLightRegion(const MsGrid<float>& heights, const PartitionRange& corners, float sunElevation,
                    MsGrid<uint8_t>& intensity);

uint32_t TrnGetDetail(Terrain& terrain);
void TrnSetDetail(Terrain& terrain, uint32_t detail);

// Where each cell of a block has its layers in the large texture.
void TrnPlaceLayers(Terrain& terrain, const TrnChunk& chunk, std::span<TrnHighVertex> vertices);

// Composes the textures of a block, step by step, and makes its next material.
TrnStep TrnStepTexture(TerrainMesh& mesh, TrnChunk& chunk, TrnTask& task, TrnCost& budget);

// In the look that has one texture over the whole terrain: the block shows its part.
void TrnPlaceWholeTexture(Terrain& terrain, TrnChunk& chunk);

// Images that textures take over.
struct TrnImageFree
{
    void operator()(uint8_t** levels) const;
};
using TrnImage = std::unique_ptr<uint8_t*, TrnImageFree>;

// The light on a block, which is one texel wide for a quarter of the texels of its texture.
class TrnLightMaker
{
public:
    bool DecodeShadow(const TerrainShadow& shadow);     // false, and no shadow, when it is damaged
    void LightRows(const Terrain& terrain, const TrnChunk& chunk, uint32_t firstRow, uint32_t rows);     // of cells
    TrnImage Encode(uint32_t level, uint16_t color);                                                     // DXT5

private:
    void CountShadows(uint32_t level);

    TrnShadowMask m_mask;
    std::vector<uint8_t> m_counts;     // of dark bits, for each texel of the mask
    std::vector<uint8_t> m_texels;     // 0 is dark
};
