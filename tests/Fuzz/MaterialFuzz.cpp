#include "Core/TestImage.h"
#include "Fuzz/Fuzz.h"

#include "Graphics/Core/GrMatInt.h"

#include <cstdlib>
#include <numeric>

namespace
{
uint32_t s_sum = 0;     // so that reads are not left out

HGrTexture MakeTexture()
{
    return GrTextureCreate(TestImage({4, 4}, 0xFFFFFFFF).view);
}

// As a device layer that can do so many stages asks for the passes. They must end, and name only what is there.
void AskForPasses(uint32_t description, uint32_t mostRecords, uint32_t textures, uint32_t transforms)
{
    constexpr uint32_t MOST_PASSES = 64, MOST_RECORDS = 16;
    uint32_t counts[MOST_PASSES], flags;
    bool isLast = false;
    for (uint32_t pass = 0; !isLast; ++pass)
    {
        if (pass == MOST_PASSES)
            std::abort();
        GrMatStage records[MOST_RECORDS];
        counts[pass] = mostRecords;
        DdiMaterialGetPass(description, pass, counts, records, &flags, &isLast);
        if (counts[pass] > mostRecords || records[counts[pass] - 1].alphaOp != GR_STAGE_END)
            std::abort();
        for (uint32_t i = 0; i + 1 < counts[pass]; ++i)
        {
            const GrMatStage& stage = records[i];
            const bool isProjected = stage.flags & GR_LAYER_PROJECTED, isGenerated = stage.texArray < 0;
            if (stage.texture >= static_cast<int32_t>(textures) || stage.texArray < -3 ||
                stage.texTransform >= static_cast<int32_t>(transforms) || (isProjected && !isGenerated) ||
                stage.colorOp >= GR_STAGE_OPS || stage.alphaOp >= GR_STAGE_OPS)
                std::abort();
        }
    }
}
}

// The input is material data, as material files and the client's own materials hold it.
void FuzzOne(std::span<const uint8_t> input)
{
    static const HGrTexture TEXTURES[] = {MakeTexture(), MakeTexture(), MakeTexture()};
    static constexpr uint32_t TRANSFORMS[] = {0, 1};
    if (input.empty())
        return;
    const HGrMaterial material = GrMaterialCreateFromData(input, TEXTURES, TRANSFORMS);
    const GrMaterialDrawInfo info = GrMaterialGetDrawInfo(*HandleGetObject(material, GR_KEY_MATERIAL));
    if (!info.sortOrder || info.sortOrder >= GR_SORT_ORDERS)
        std::abort();
    for (const uint32_t most : {2u, 3u, 5u, 9u})
        AskForPasses(info.description, most, GrMaterialIsReady(material) ? std::size(TEXTURES) : 256,
                     std::size(TRANSFORMS));
    for (const uint32_t tag : {0x53395844u, 0x4E535247u})
    {
        // The chunk lies inside the data to its last byte.
        const DdiMaterialChunk chunk = DdiMaterialGetChunk(info.description, tag);
        s_sum = std::accumulate(chunk.chunk, chunk.chunk + chunk.size, s_sum);
    }
    HandleClose(material);
}
