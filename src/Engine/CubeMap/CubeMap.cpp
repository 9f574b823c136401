#include "Engine/CubeMap/CubeMap.h"

#include "Base/rtl/Log.h"
#include "Engine/Map/MapFormat.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrTexCube.h"

#include <algorithm>

namespace
{
constexpr uint32_t GREY = 0xFF808080, WHITE = 0xFFFFFFFF;
constexpr uint32_t ANSWERS_KIND = 1;     // of a sample's flags, and the only kind there is

struct Sample
{
    Vec3 place;
    uint32_t flags;
    Owned<HGrTextureCube> cube;
};

Owned<HGrTextureCube> MakeCube(std::span<const uint8_t> bytes)
{
    if (Owned<HGrTextureCube> cube{GrTextureCubeRead(bytes)})
        return cube;
    LogPrint(LOG_FAILURE, "Failed to load cubeMap sample cube texture data.");
    return Owned<HGrTextureCube>(GrBuildColorTextureCube(WHITE, 0));
}
}

struct CubeMapSet
{
    std::vector<Sample> samples;
    Owned<HGrTextureCube> grey;     // from when it is needed
};

void CubeMapDestroy(CubeMapSet* cubes)
{
    delete cubes;
}

OwnedCubeMaps CubeMapCreate()
{
    return OwnedCubeMaps(new CubeMapSet);
}

OwnedCubeMaps CubeMapImport(std::span<const uint8_t> bytes)
{
    OwnedCubeMaps cubes = CubeMapCreate();
    ByteReader in(bytes);
    const auto header = in.Read<MapLayerHeader>();
    if (header.magic != CUBE_MAP_HEADER.magic || header.version != CUBE_MAP_HEADER.version ||
        !MsChunkExpect(MsMode::STRIPPED, in, 0))
        return nullptr;
    for (uint32_t count = in.U16(); count; --count)
    {
        const auto stored = in.Read<CubeMapStoredSample>();
        const std::span<const uint8_t> image = in.Bytes(stored.imageSize);
        if (in.HasFailed() || !MapIsPlace(stored.place))
            return nullptr;
        constexpr size_t MOST = 4096;     // whatever mirrors the map looks for the nearest
        if (cubes->samples.size() < MOST)
            cubes->samples.push_back({stored.place, stored.flags, MakeCube(image)});
    }
    return MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END) ? std::move(cubes) : nullptr;
}

HGrTextureCube CubeMapFindNearest(CubeMapSet& cubes, const Vec3& point)
{
    const auto nearest = std::ranges::min_element(
        cubes.samples, {}, [&](const Sample& sample) { return Vec3LengthSquared(sample.place - point); });
    if (nearest != cubes.samples.end())
        return nearest->cube.get();
    if (!cubes.grey)
        cubes.grey.reset(GrBuildColorTextureCube(GREY, 0));
    return cubes.grey.get();
}

Owned<HGrTextureCube> CubeMapGetKind(const CubeMapSet& cubes, uint32_t kind)
{
    if (kind != ANSWERS_KIND || cubes.samples.empty() || !(cubes.samples[0].flags & ANSWERS_KIND))
        return {};
    return Owned<HGrTextureCube>(HandleDuplicate(cubes.samples[0].cube.get()));
}
