// Not built yet.
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"

struct TerrainTextures
{
    uint32_t detail;
    Owned<HGrMaterial> plain;
};

void TrnTexturesEnd(TerrainTextures* textures)
{
    delete textures;
}

static void Start(Terrain& terrain)
{
    if (terrain.look)
        return;
    terrain.look.reset(new TerrainTextures{TrnPrefGet(TrnPref::DETAIL), nullptr});
    Owned<HGrTexture> white(GrBuildColorTexture(0xFFFFFFFF));
    GrMatLayer layer = {white.get(), GR_OP_REPLACE, GR_LAYER_LIGHT_COLOR | GR_LAYER_INPUT_MULTIPLIED, 0, 0};
    terrain.look->plain.reset(GrMaterialCreate({&layer, 1}));
}

uint32_t TrnGetDetail(Terrain& terrain)
{
    Start(terrain);
    return terrain.look->detail;
}
void TrnSetDetail(Terrain& terrain, uint32_t detail)
{
    terrain.look->detail = detail;
}

void TrnPlaceLayers(TerrainMesh&, const TrnChunk&, std::span<TrnHighVertex>)
{
}

TrnStep TrnStepTexture(TerrainMesh& mesh, TrnChunk& chunk, TrnTask&, TrnCost& budget)
{
    if (!TrnPay(budget, 100))
        return TrnStep::WAITS;
    chunk.nextMaterial.reset(HandleDuplicate(mesh.terrain.look->plain.get()));
    chunk.flags = chunk.flags & TRN_CHUNK_WANTS_HIGH ? chunk.flags | TRN_CHUNK_NEXT_MATERIAL_HIGH
                                                     : chunk.flags & ~TRN_CHUNK_NEXT_MATERIAL_HIGH;
    if (!chunk.toCommit.IsLinked())
        mesh.toCommit.Append(chunk);
    return TrnStep::DONE;
}
void TrnAbortTexture(TrnChunk&)
{
}
void TrnPlaceWholeTexture(TerrainMesh&, TrnChunk&)
{
}

void TrnTexSetLight(const TrnLight&)
{
}

void TrnTexSetMode(Terrain&, TrnLook)
{
}

void TrnTexSetWholeTexture(Terrain&, HGrTexture)
{
}
