#include "Base/rtl/Log.h"
#include "Engine/Terrain/TrnInt.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr MsMode MODE = MsMode::BLOATED;
constexpr float MOST_HEIGHT = 1e6f;     // up or down: more is damage, and would spoil all that is reckoned with it

struct Import
{
    const Rect& rect;
    uint32_t mapFlags;
    OwnedTerrain terrain;
};

bool ReadHeader(ByteReader& in, Import&)
{
    const auto header = in.Read<MapLayerHeader>();
    return header.magic == TERRAIN_HEADER.magic && header.version == TERRAIN_HEADER.version;
}

bool ReadSize(ByteReader& in, Import& import)
{
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, TERRAIN_CHUNK_SIZE, &length) || length < sizeof(TerrainFullSize))
        return false;
    const auto size = in.Read<TerrainFullSize>();
    in.Skip(length - sizeof size);

    // Others find their cells by the map's rectangle.
    const Rect& rect = import.rect;
    if (size.columns % MAP_BLOCK_CELLS || size.rows % MAP_BLOCK_CELLS ||
        static_cast<float>(size.columns) * MAP_CELL != rect.x1 - rect.x0 ||
        static_cast<float>(size.rows) * MAP_CELL != rect.y1 - rect.y0)
        return false;
    const float viewDistance = size.viewDistance, sun = size.sunElevation, ambient = size.ambient,
                diffuse = size.diffuse;
    if (!(viewDistance >= 0) || !(sun >= 0 && sun <= std::numbers::pi_v<float> / 2) || !std::isfinite(ambient) ||
        !std::isfinite(diffuse))
        return false;

    import.terrain.reset(new Terrain(rect, import.mapFlags, TerrainToBeRead()));
    Terrain& terrain = *import.terrain;
    terrain.viewDistance = viewDistance;
    terrain.sunElevation = sun;
    terrain.color = size.color;
    terrain.ambient = std::max(ambient, TRN_LEAST_LIGHT);
    terrain.diffuse = std::max(diffuse, TRN_LEAST_LIGHT);
    return true;
}

template <typename T, typename Done>
bool ReadGrid(ByteReader& in, uint8_t id, const Terrain& terrain, MsGrid<T>& grid, Done&& done)
{
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, id, &length) || length != size_t{terrain.columns} * terrain.rows * sizeof(T))
        return false;
    grid = MsGrid<T>::ToBeRead(terrain.columns, terrain.rows);
    grid.ReadTiles(in, done);
    return true;
}

bool ReadHeights(ByteReader& in, Import& import)
{
    Terrain& terrain = *import.terrain;
    const auto look = [&](uint32_t top) { TrnFindBounds(terrain, top / MAP_BLOCK_CELLS); };
    if (!ReadGrid(in, TERRAIN_CHUNK_HEIGHTS, terrain, terrain.heights, look))
        return false;
    return std::ranges::all_of(import.terrain->bounds, [](const TerrainBounds& bounds)
                               { return bounds.top >= -MOST_HEIGHT && bounds.bottom <= MOST_HEIGHT; });
}

bool ReadTextures(ByteReader& in, Import& import)
{
    return ReadGrid(in, TERRAIN_CHUNK_TEXTURES, *import.terrain, import.terrain->textures, [](uint32_t) {});
}

bool ReadIntensity(ByteReader& in, Import& import)
{
    return ReadGrid(in, TERRAIN_CHUNK_INTENSITY, *import.terrain, import.terrain->intensity, [](uint32_t) {});
}

bool ReadList(ByteReader& in, uint8_t id, std::vector<uint8_t>& list)
{
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, id, &length))
        return false;
    const uint8_t count = in.U8();
    list = in.ReadList<uint8_t>(count);
    if (list.empty())
        list = {0};
    return length == 1u + count;
}

bool ReadGroups(ByteReader& in, Import& import)
{
    return ReadList(in, TERRAIN_CHUNK_GROUPS, import.terrain->groups);
}

bool ReadSurfaces(ByteReader& in, Import& import)
{
    Terrain& terrain = *import.terrain;
    const bool isSound = ReadList(in, TERRAIN_CHUNK_SURFACES, terrain.surfaces);
    terrain.surfaces.resize(terrain.groups.size());
    for (uint8_t& surface : terrain.surfaces)
        surface &= 0x7F;
    return isSound;
}

bool ReadLooks(ByteReader& in, Import& import)
{
    const Terrain& terrain = *import.terrain;
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, TERRAIN_CHUNK_LOOKS, &length) ||
        length != size_t{terrain.columns} * terrain.rows / TERRAIN_LOOKS_PER_BYTE)
        return false;
    import.terrain->looks = in.ReadList<uint8_t>(length);
    return true;
}

bool ReadShadows(ByteReader& in, Import& import)
{
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, TERRAIN_CHUNK_SHADOWS, &length))
        return false;
    ByteReader table(in.Bytes(length));
    for (TerrainShadow& shadow : import.terrain->shadows)
    {
        shadow.code = table.ReadList<uint8_t>(table.U32());
        shadow.darkCells = table.Read<std::array<uint8_t, TERRAIN_DARK_CELLS>>();
    }
    return table.AtEnd();
}

bool ReadShine(ByteReader& in, Import& import)
{
    if (!MsChunkIsNext(in, TERRAIN_CHUNK_SHINE))
        return true;
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, TERRAIN_CHUNK_SHINE, &length) || length != sizeof(TerrainStoredShine))
        return false;
    const auto stored = in.Read<TerrainStoredShine>();
    if (!std::ranges::all_of(stored.values, [](float value) { return std::isfinite(value); }))
        return false;
    import.terrain->shine = {.strength = stored.values[3],
                             .scale = stored.values[2],
                             .normalScale = stored.values[0],
                             .height = stored.values[1]};
    return true;
}

bool ReadEnd(ByteReader& in, Import&)
{
    return MsChunkExpect(MODE, in, MS_CHUNK_END);
}

struct Step
{
    float weight;
    bool (*read)(ByteReader& in, Import& import);
};
constexpr Step STEPS[] = {{0.04f, ReadHeader},  {0.1f, ReadSize},     {0.1f, ReadHeights}, {0.1f, ReadTextures},
                          {0.1f, ReadGroups},   {0.1f, ReadSurfaces}, {0.1f, ReadLooks},   {0.12f, ReadIntensity},
                          {0.12f, ReadShadows}, {0.04f, ReadShine},   {0.12f, ReadEnd}};

bool ReadAll(std::span<const uint8_t> bytes, Import& import, MsProgress& progress)
{
    ByteReader in(bytes);
    for (const Step& step : STEPS)
    {
        progress.Push(step.weight);
        const bool isSound = step.read(in, import) && !in.HasFailed();
        progress.Pop();
        if (!isSound)
            return false;
    }
    return true;
}

void TakeNames(Terrain& terrain, const MsNames& names)
{
    for (size_t i = 0; i < names.Count(); ++i)
        if (i == 0 && terrain.flags & MAP_SHINE_HAS_NORMALS)
            terrain.shineTexture = names.At(i);
        else if (terrain.textureNames.Count() < TRN_MOST_TEXTURES)
            terrain.textureNames.Add(names.At(i));

    // Whoever draws or asks about a cell looks up its texture unchecked.
    const bool isWhite = terrain.textureNames.IsEmpty();
    const size_t count =
        isWhite ? terrain.groups.size() : std::min(terrain.groups.size(), terrain.textureNames.Count());
    size_t lacking = 0;
    for (uint32_t row = 0; row <= terrain.rows; ++row)
    {
        // A loop without branches looks at many cells at once, and few rows lack any.
        const std::span<uint8_t> textures = terrain.textures.Row(row);
        uint8_t last = 0;
        for (const uint8_t texture : textures)
            last = std::max(last, texture);
        if (last < count)
            continue;
        for (uint8_t& texture : textures)
            if (texture >= count)
            {
                texture = 0;
                ++lacking;
            }
    }
    if (lacking && !isWhite)
        LogPrint(LOG_FAILURE, "Terrain: %u corners have textures that the map lacks.\n",
                 static_cast<uint32_t>(lacking));
}
}

OwnedTerrain TrnImport(const Rect& rect, uint32_t mapFlags, std::span<const uint8_t> bytes, const MsNames& names,
                       MsProgress& progress)
{
    Import import = {rect, mapFlags, nullptr};
    if (!ReadAll(bytes, import, progress))
    {
        LogPrint(LOG_FAILURE, "Terrain: Failed to import data.\n");
        return nullptr;
    }
    TakeNames(*import.terrain, names);
    return std::move(import.terrain);
}
