#include "Engine/Terrain/TrnCodec.h"
#include "Engine/Terrain/TrnInt.h"

namespace
{
constexpr MsMode FROM = MsMode::STRIPPED;
constexpr MsMode TO = MsMode::BLOATED;

struct Bloat
{
    const Rect& rect;
    float sunElevation = 0;
    MsGrid<float> heights;

    uint32_t Blocks() const { return heights.Columns() / MAP_BLOCK_CELLS * (heights.Rows() / MAP_BLOCK_CELLS); }
    uint32_t Cells() const { return heights.Columns() * heights.Rows(); }
};

bool CopyHeader(ByteReader& in, ByteWriter& out, Bloat&)
{
    const auto header = in.Read<MapLayerHeader>();
    out.Write(header);
    return header.magic == TERRAIN_HEADER.magic && header.version == TERRAIN_HEADER.version;
}

bool ExpandSize(ByteReader& in, ByteWriter& out, Bloat& bloat)
{
    if (!MsChunkExpect(FROM, in, TERRAIN_CHUNK_SIZE))
        return false;
    const auto compact = in.Read<TerrainCompactSize>();
    const uint32_t packed = compact.packed, viewBlocks = packed & 0x3F;
    const uint32_t blockRows = (packed >> 16 & 0xFF) + 1, blockColumns = (packed >> 24) + 1;
    if (in.HasFailed() || packed != TerrainPackSize(blockColumns, blockRows, viewBlocks) ||
        compact.sunElevation > TERRAIN_HIGHEST_SUN ||
        static_cast<float>(blockColumns) * MAP_BLOCK != bloat.rect.x1 - bloat.rect.x0 ||
        static_cast<float>(blockRows) * MAP_BLOCK != bloat.rect.y1 - bloat.rect.y0)
        return false;

    bloat.heights = MsGrid<float>(blockColumns * MAP_BLOCK_CELLS, blockRows * MAP_BLOCK_CELLS);
    bloat.sunElevation = TerrainSunElevation(compact.sunElevation);
    TerrainFullSize full;
    full.columns = bloat.heights.Columns();
    full.rows = bloat.heights.Rows();
    full.viewDistance = static_cast<float>(viewBlocks) * MAP_BLOCK;
    full.sunElevation = bloat.sunElevation;
    full.color = compact.color;
    full.ambient = static_cast<float>(compact.ambient) * TERRAIN_LIGHT_STEP;
    full.diffuse = static_cast<float>(compact.diffuse) * TERRAIN_LIGHT_STEP;
    MsChunkBegin(TO, TERRAIN_CHUNK_SIZE, sizeof full, out);
    out.Write(full);
    return true;
}

bool ExpandHeights(ByteReader& in, ByteWriter& out, Bloat& bloat)
{
    if (!MsChunkExpect(FROM, in, TERRAIN_CHUNK_HEIGHTS) || !TrnDecodeHeights(in, bloat.heights))
        return false;
    MsChunkBegin(TO, TERRAIN_CHUNK_HEIGHTS, bloat.Cells() * uint32_t{sizeof(float)}, out);
    bloat.heights.WriteTiles(out);
    return true;
}

bool CopyChunk(ByteReader& in, ByteWriter& out, uint8_t id, uint32_t length)
{
    if (!MsChunkExpect(FROM, in, id))
        return false;
    MsChunkBegin(TO, id, length, out);
    out.Bytes(in.Bytes(length));
    return true;
}

bool CopyTextures(ByteReader& in, ByteWriter& out, Bloat& bloat)
{
    return CopyChunk(in, out, TERRAIN_CHUNK_TEXTURES, bloat.Cells());
}

bool CopyLooks(ByteReader& in, ByteWriter& out, Bloat& bloat)
{
    return CopyChunk(in, out, TERRAIN_CHUNK_LOOKS, bloat.Cells() / TERRAIN_LOOKS_PER_BYTE);
}

// A count, how many bits each value has, and the values.
bool ExpandList(ByteReader& in, ByteWriter& out, uint8_t id)
{
    if (!MsChunkExpect(FROM, in, id) || !in.Left())
        return false;
    TrnBitReader bits(in.Rest());
    const uint32_t count = bits.Read(8);
    MsChunkBegin(TO, id, count + 1, out);
    out.U8(static_cast<uint8_t>(count));
    if (!count)
    {
        in.Skip(1);
        return true;
    }
    const uint32_t width = bits.Read(3);
    for (uint32_t i = 0; i < count; ++i)
        out.U8(static_cast<uint8_t>(bits.Read(width)));
    in.Skip((11 + count * width + 7) / 8);
    return width;
}

bool ExpandGroups(ByteReader& in, ByteWriter& out, Bloat&)
{
    return ExpandList(in, out, TERRAIN_CHUNK_GROUPS);
}

bool ExpandSurfaces(ByteReader& in, ByteWriter& out, Bloat&)
{
    return ExpandList(in, out, TERRAIN_CHUNK_SURFACES);
}

bool MakeIntensity(ByteReader&, ByteWriter& out, Bloat& bloat)
{
    MsGrid<uint8_t> intensity(bloat.heights.Columns(), bloat.heights.Rows());
    TrnLightRegion(bloat.heights,
                   {0, 0, static_cast<int32_t>(intensity.Columns()), static_cast<int32_t>(intensity.Rows())},
                   bloat.sunElevation, intensity);
    MsChunkBegin(TO, TERRAIN_CHUNK_INTENSITY, bloat.Cells(), out);
    intensity.WriteTiles(out);
    return true;
}

// A map without shadows gets empty ones.
bool CopyShadows(ByteReader& in, ByteWriter& out, Bloat& bloat)
{
    const bool hasShadows = MsChunkIsNext(in, TERRAIN_CHUNK_SHADOWS);
    if (hasShadows)
        in.Skip(1);
    const size_t start = MsChunkBegin(TO, TERRAIN_CHUNK_SHADOWS, 0, out);
    for (uint32_t block = 0; block < bloat.Blocks(); ++block)
    {
        const uint32_t length = hasShadows ? in.U32() : 0;
        out.U32(length);
        out.Bytes(in.Bytes(length));
        out.Write(hasShadows ? in.Read<std::array<uint8_t, TERRAIN_DARK_CELLS>>()
                             : std::array<uint8_t, TERRAIN_DARK_CELLS>{});
    }
    MsChunkEnd(TO, start, out);
    return true;
}

bool CopyShine(ByteReader& in, ByteWriter& out, Bloat&)
{
    return !MsChunkIsNext(in, TERRAIN_CHUNK_SHINE) ||
           CopyChunk(in, out, TERRAIN_CHUNK_SHINE, sizeof(TerrainStoredShine));
}

bool CopyEnd(ByteReader& in, ByteWriter& out, Bloat&)
{
    return CopyChunk(in, out, MS_CHUNK_END, 0);
}

struct Step
{
    float weight;
    bool (*expand)(ByteReader& in, ByteWriter& out, Bloat& bloat);
};
constexpr Step STEPS[] = {{0.04f, CopyHeader},  {0.1f, ExpandSize},     {0.1f, ExpandHeights}, {0.1f, CopyTextures},
                          {0.1f, ExpandGroups}, {0.1f, ExpandSurfaces}, {0.1f, CopyLooks},     {0.1f, MakeIntensity},
                          {0.1f, CopyShadows},  {0.04f, CopyShine},     {0.04f, CopyEnd}};
}

bool TrnBloat(const Rect& rect, std::span<const uint8_t> bytes, MsProgress& progress, ByteWriter& out)
{
    ByteReader in(bytes);
    Bloat bloat = {rect};
    for (const Step& step : STEPS)
    {
        progress.Push(step.weight);
        const bool isSound = step.expand(in, out, bloat) && !in.HasFailed();
        progress.Pop();
        if (!isSound)
            return false;
    }
    return true;
}
