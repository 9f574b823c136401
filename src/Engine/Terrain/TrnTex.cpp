#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Random.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Engine/Terrain/TrnInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Image/GrImage.h"
#include "Platform/Exe/ExeParallel.h"

#include <array>
#include <bit>

#include "Materials/Terrain.inc"

namespace
{
constexpr uint32_t CORNERS = 4;     // of a cell: north-west, north-east, south-west, south-east

// --- The large texture: tile 0 is transparent, and texture i has tile i + 1 ---

constexpr uint32_t TILE_SIDE = TRN_TEXTURE_SIDE;
constexpr uint32_t ATLAS_LEVELS = 6;

// In a tile. Each quarter has a border that isn't shown, half a texel more than its mirrored one.
constexpr float QUARTER_MARGIN = 8.5f / TILE_SIDE, QUARTER_SIZE = 0.5f - 2 * QUARTER_MARGIN;

struct Atlas
{
    Owned<HGrTexture> texture;
    uint32_t columns = 1, rows = 1;

    Vec2 TileSize() const { return {1.0f / static_cast<float>(columns), 1.0f / static_cast<float>(rows)}; }
    ImgPoint TileAt(uint32_t tile) const { return {tile % columns * TILE_SIDE, tile / columns * TILE_SIDE}; }
};

// Transparent, but in a colour: from afar, some of it shows at the sides of the tiles beside it.
std::vector<std::vector<uint8_t>> MakeClearImage(uint16_t color)
{
    std::vector<std::vector<uint8_t>> image;
    for (uint32_t side = TILE_SIDE; side; side /= 2)
    {
        const uint32_t blocks = std::max(side / 4, 1u);
        const std::vector<TrnBlock> level(size_t{blocks} * blocks, {0, color | uint64_t{color} << 16});
        const auto* first = reinterpret_cast<const uint8_t*>(level.data());
        image.emplace_back(first, first + level.size() * sizeof(TrnBlock));
    }
    return image;
}

Atlas MakeAtlas(std::span<const std::shared_ptr<const TrnSource>> sources)
{
    const auto sizeBits = static_cast<uint32_t>(std::bit_width(sources.size()));     // of the tiles, with tile 0
    Atlas atlas = {nullptr, 1u << (sizeBits - sizeBits / 2), 1u << sizeBits / 2};
    atlas.texture.reset(
        GrTextureCreateEmpty(IMG_DXT3, {atlas.columns * TILE_SIDE, atlas.rows * TILE_SIDE}, ATLAS_LEVELS,
                             GR_TEX_FULL_DETAIL | GR_TEX_MODIFIABLE | GR_TEX_KEEP_LEVEL_COUNT | GR_TEX_PRIORITY));
    const auto put = [&](uint32_t tile, std::span<const std::vector<uint8_t>> image)
    {
        std::vector<uint8_t*> levels;
        for (const std::vector<uint8_t>& level : image)
            levels.push_back(const_cast<uint8_t*>(level.data()));
        const Owned<HGrTexture> texture(GrTextureCreate(
            {levels.data(), nullptr, IMG_DXT3, {TILE_SIDE, TILE_SIDE}, static_cast<uint32_t>(levels.size())}));
        GrTextureBlt(atlas.texture.get(), atlas.TileAt(tile), texture.get());
    };
    for (uint32_t tile = 0; tile < atlas.columns * atlas.rows; ++tile)
        if (tile > 0 && tile <= sources.size())
            put(tile, sources[tile - 1]->image);
        else
            put(tile, MakeClearImage(tile ? sources.back()->color : sources.front()->color));
    return atlas;
}

const TerrainBounds& BoundsOf(const Terrain& terrain, const TrnChunk& chunk)
{
    return terrain.bounds[TrnBlockIndex(terrain, chunk)];
}

// --- What a cell shows ---

// Which quarter of a texture, and whether it is turned by half a turn.
constexpr uint16_t TURNED = 0x8000, NO_QUARTER = 0xFFFF;

// The quarters that cover a set of corners, a bit for each.
constexpr uint16_t COVERS[1 << CORNERS][2] = {{NO_QUARTER, NO_QUARTER},
                                              {TURNED | 3, NO_QUARTER},
                                              {1, NO_QUARTER},
                                              {TURNED | 0, NO_QUARTER},
                                              {TURNED | 1, NO_QUARTER},
                                              {2, NO_QUARTER},
                                              {TURNED | 1, 1},
                                              {2, 1},
                                              {3, NO_QUARTER},
                                              {TURNED | 3, 3},
                                              {TURNED | 2, NO_QUARTER},
                                              {TURNED | 0, 3},
                                              {0, NO_QUARTER},
                                              {0, TURNED | 3},
                                              {0, 1},
                                              {TURNED | 2, 2}};

// The tiles that show a whole texture, for each of its looks.
constexpr uint32_t WHOLE_TILES[] = {12, 2, 5, 8};

struct CellLayers
{
    uint8_t base;
    uint32_t look;     // of the base, 0 to 3
    struct
    {
        uint8_t texture;
        uint8_t corners;     // a bit for each
    } overlays[2];
    uint32_t overlayCount = 0;
};

// Corners by their groups, the smallest first.
std::array<uint8_t, CORNERS> SortCorners(const std::array<uint8_t, CORNERS>& groups)
{
    // In just these steps: they decide which of two textures of one group stands for both.
    const auto isLess = [&](uint8_t a, uint8_t b) { return groups[a] < groups[b]; };
    const auto sort = [&](uint8_t a, uint8_t b) { return isLess(b, a) ? std::pair(b, a) : std::pair(a, b); };
    const auto [low, high] = sort(0, 1);
    const auto [lower, middle] = sort(low, 2);
    const auto [first, rest] = sort(lower, 3);
    const auto [smaller, larger] = isLess(middle, high) ? std::pair(middle, high) : std::pair(high, middle);
    const auto [second, other] = sort(smaller, rest);
    const auto [third, fourth] = isLess(other, larger) ? std::pair(other, larger) : std::pair(larger, other);
    return {first, second, third, fourth};
}

CellLayers LayersOf(const Terrain& terrain, uint32_t column, uint32_t row, RandomMinStd& random)
{
    std::array<uint8_t, CORNERS> textures, groups;
    for (uint32_t i = 0; i < CORNERS; ++i)
    {
        textures[i] = terrain.textures.At(column + i % 2, row + i / 2);
        groups[i] = terrain.groups[textures[i]];
    }
    const uint32_t chance = RandomMinStdNext(random) & 3, look = terrain.LookOf(column, row);
    CellLayers layers = {textures[0], look ? look : chance, {}};
    if (groups[0] == groups[1] && groups[0] == groups[2] && groups[0] == groups[3])
        return layers;
    const std::array<uint8_t, CORNERS> order = SortCorners(groups);
    layers.base = textures[order[0]];
    for (uint32_t i = 1; i < CORNERS; ++i)
    {
        const uint8_t corner = order[i];
        if (groups[corner] == groups[order[0]])
            continue;
        if (groups[corner] != groups[order[i - 1]])
        {
            if (layers.overlayCount == std::size(layers.overlays))
                break;     // there is no room for more
            layers.overlays[layers.overlayCount++] = {textures[corner], 0};
        }
        uint8_t& corners = layers.overlays[layers.overlayCount - 1].corners;
        corners = static_cast<uint8_t>(corners | 1 << corner);
    }
    return layers;
}

void StartChance(const TrnChunk& chunk, RandomMinStd& random)
{
    RandomMinStdSeed(random, static_cast<uint32_t>(chunk.row) ^ static_cast<uint32_t>(chunk.column) << 16);
}

// --- Light ---

struct LightConstants
{
    GrMatConst ambient = GrMatConstDefineVector("lightAmbient");
    GrMatConst diffusePlusAmbient = GrMatConstDefineVector("lightDiffusePlusAmbient");
};

Vec3 ColorOf(uint32_t argb)
{
    return Vec3{static_cast<float>(argb >> 16 & 0xFF), static_cast<float>(argb >> 8 & 0xFF),
                static_cast<float>(argb & 0xFF)} /
           255;
}
}

struct TerrainTextures
{
    uint32_t detail;
    TrnLook mode = TrnLook::NORMAL;
    Owned<HGrTexture> whole, clear;
    Owned<HGrTexture> waves;     // the normal map of wet ground
    Owned<HGrTextureCube> sky;

    std::vector<std::shared_ptr<const TrnSource>> sources;     // of each texture; the white one when there is none
    Atlas atlas;

    // Of the block that is being composed: the front of its queue.
    RandomMinStd random;
    TrnLightMaker light;
    TrnImage lightImage, colorImage;

    const TrnSource& SourceOf(uint8_t texture) const { return *sources[std::min<size_t>(texture, sources.size() - 1)]; }
    uint32_t TileOf(uint8_t texture) const
    {
        return static_cast<uint32_t>(std::min<size_t>(texture, sources.size() - 1)) + 1;
    }
};

void TrnTexturesEnd(TerrainTextures* textures)
{
    delete textures;
}

namespace
{
// Textures are loaded when the first block needs them.
TerrainTextures& LookOf(Terrain& terrain)
{
    if (!terrain.look)
        terrain.look.reset(new TerrainTextures{TrnPrefGet(TrnPref::DETAIL)});
    return *terrain.look;
}

void StartShine(const Terrain& terrain, TerrainTextures& look)
{
    constexpr uint32_t STRAIGHT_UP = 0xFF8080FF;     // as a normal: no waves
    look.waves.reset(terrain.shineTexture ? GrTextureLoad(terrain.shineTexture) : GrBuildColorTexture(STRAIGHT_UP));
    if (!GrDeviceExists())
        return;
    const TerrainShine& shine = terrain.shine;
    const auto inverse = [](float value) { return value != 0 ? 1 / value : 0; };
    const struct
    {
        const char* name;
        GrVector4 value;
    } constants[] = {
        {"trnShinyStrength", {shine.strength, shine.strength, shine.strength, shine.strength}},
        {"trnShinyScale", {inverse(shine.scale), inverse(shine.scale), inverse(shine.scale), inverse(shine.scale)}},
        {"trnShinyHeight", {-inverse(2 * shine.height), 0, 0, 0}},
        {"trnNScale", {shine.normalScale, 0, 0, 0}},
        {"trnShinyStep", {-0.472f, 17.857141f, -2, 3}},     // a soft step around a half
    };
    for (const auto& constant : constants)
        GrDeviceSetConstant(nullptr, GrMatConstDefineVector(constant.name), constant.value);
}

TerrainTextures& LoadedLookOf(Terrain& terrain)
{
    TerrainTextures& look = LookOf(terrain);
    if (!look.sources.empty())
        return look;
    std::vector<const char16_t*> names(terrain.textureNames.begin(), terrain.textureNames.end());
    if (names.empty())
        names.push_back(nullptr);
    look.sources = TrnTexFilesLoad(names);
    look.atlas = MakeAtlas(look.sources);
    if (terrain.shine.strength != 0)
        StartShine(terrain, look);
    return look;
}

// --- The texture of a far block, composed from the tiles of its cells ---

uint32_t LevelOf(const TrnChunk& chunk)
{
    return static_cast<uint32_t>(chunk.level);
}

// What is laid over one another for a cell.
struct CellTiles
{
    std::span<const TrnBlock> base, overlays[2];
    uint32_t overlayCount;

    uint64_t Blend(uint32_t block) const
    {
        constexpr TrnBlock NOTHING = {0, 0};
        if (!overlayCount)
            return base[block].color;
        return TrnBlendBlocks(base[block], overlays[0][block], overlayCount > 1 ? overlays[1][block] : NOTHING);
    }
};

void ComposeRows(const Terrain& terrain, const TrnChunk& chunk, TerrainTextures& look, uint32_t detail,
                 uint32_t firstRow, uint32_t rows)
{
    // Chance goes from cell to cell, so several threads share only what comes after it.
    std::array<CellTiles, TRN_BLOCK_CELLS> cells;
    for (uint32_t i = 0; i < rows * TRN_CELLS; ++i)
    {
        const CellLayers layers =
            LayersOf(terrain, static_cast<uint32_t>(chunk.column) * TRN_CELLS + i % TRN_CELLS,
                     static_cast<uint32_t>(chunk.row) * TRN_CELLS + firstRow + i / TRN_CELLS, look.random);
        cells[i].base = look.SourceOf(layers.base).Tile(detail, WHOLE_TILES[layers.look]);
        for (uint32_t overlay = 0; overlay < layers.overlayCount; ++overlay)
            cells[i].overlays[overlay] =
                look.SourceOf(layers.overlays[overlay].texture).Tile(detail, layers.overlays[overlay].corners);
        cells[i].overlayCount = layers.overlayCount;
    }

    constexpr uint32_t CELLS_AT_ONCE[TRN_LEVELS] = {8, 32, 128, 512};
    const uint32_t side = 8u >> detail, pitch = TRN_CELLS * side;     // in blocks
    auto* const image = reinterpret_cast<uint64_t*>(look.colorImage.get()[detail - LevelOf(chunk)]);
    const auto compose = [&](uint32_t part)
    {
        for (uint32_t i = part * CELLS_AT_ONCE[detail]; i < (part + 1) * CELLS_AT_ONCE[detail]; ++i)
        {
            uint64_t* to = image + size_t{firstRow + i / TRN_CELLS} * side * pitch + i % TRN_CELLS * side;
            for (uint32_t y = 0, block = 0; y < side; ++y, to += pitch)
                for (uint32_t x = 0; x < side; ++x, ++block)
                    to[x] = cells[i].Blend(block);
        }
    };
    ExeParallelFor(rows * TRN_CELLS / CELLS_AT_ONCE[detail], compose);
}

// The levels in which a cell is smaller than a block.
void ReduceLevels(const TrnChunk& chunk, TerrainTextures& look)
{
    uint8_t** levels = look.colorImage.get() + (TRN_LEVELS - LevelOf(chunk));
    for (uint32_t texels = 64; texels; texels /= 2, ++levels)
    {
        const auto* from = reinterpret_cast<const uint64_t*>(levels[-1]);
        auto* to = reinterpret_cast<uint64_t*>(levels[0]);
        const uint32_t side = std::max(texels / 4, 1u), fromSide = std::max(texels / 2, 1u), last = fromSide - 1;
        for (uint32_t row = 0; row < side; ++row)
            for (uint32_t column = 0; column < side; ++column)
            {
                const uint32_t top = 2 * row * fromSide, bottom = std::min(2 * row + 1, last) * fromSide;
                const uint32_t left = 2 * column, right = std::min(left + 1, last);
                *to++ =
                    TrnReduceBlocks({from[top + left], from[top + right], from[bottom + left], from[bottom + right]});
            }
    }
}

// --- Materials ---

constexpr uint32_t PLAIN_LAYER = GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;

// The textures alone, with something laid over them: a map, or nothing.
Owned<HGrMaterial> MakeOverlaid(std::span<const HGrTexture> textures, uint32_t detail, bool isHigh, HGrTexture over,
                                uint32_t flags)
{
    constexpr uint32_t ORDER = 2, FIRST_ANISOTROPIC_DETAIL = 3;
    const uint32_t ground = PLAIN_LAYER | (detail >= FIRST_ANISOTROPIC_DETAIL ? uint32_t{GR_LAYER_ANISOTROPIC} : 0);
    std::vector<GrMatLayer> layers;
    for (const HGrTexture texture : textures)
        layers.push_back(
            {texture, layers.empty() ? GR_OP_REPLACE : GR_OP_BLEND, ground, static_cast<int32_t>(layers.size()), 0});
    layers.push_back({over, GR_OP_BLEND, flags, isHigh ? int32_t{TRN_LAYERS} : 0, 0});
    return Owned<HGrMaterial>(GrMaterialCreate(layers, 0, ORDER));
}

// What the sky looks like in wet ground: from the place nearest to the block that the map has a picture of.
HGrTexture FindSky(const Terrain& terrain, const TrnChunk& chunk, TerrainTextures& look)
{
    const Vec3 middle = {chunk.origin.x + MAP_BLOCK / 2, chunk.origin.y - MAP_BLOCK / 2,
                         BoundsOf(terrain, chunk).bottom};
    if (const HGrTextureCube sky = MapGetCurrent() ? MapGetNearestCubeTexture(middle) : nullptr)
        return sky;
    constexpr uint32_t GREY = 0xFF808080;
    if (!look.sky)
        look.sky.reset(GrBuildColorTextureCube(GREY, 0));
    return look.sky.get();
}

// Data by form, and by what lies over the ground.
enum Cover : uint32_t
{
    DRY = 0,
    SHINE = 1,
    WAVES = 2     // shine with a normal map
};
constexpr std::span<const uint8_t> MATERIALS[][3] = {{GROUND_FAR, GROUND_FAR_SHINE, GROUND_FAR_WAVES},
                                                     {GROUND_NEAR, GROUND_NEAR_SHINE, GROUND_NEAR_WAVES}};

Owned<HGrMaterial> MakeMaterial(const Terrain& terrain, const TrnChunk& chunk, TerrainTextures& look, HGrTexture color,
                                bool isHigh)
{
    const HGrTexture atlas = look.atlas.texture.get();
    std::vector<HGrTexture> textures = isHigh ? std::vector{atlas, atlas, atlas} : std::vector{color};
    if (look.mode == TrnLook::WHOLE && look.whole)
        return MakeOverlaid(textures, look.detail, isHigh, look.whole.get(), PLAIN_LAYER | GR_LAYER_TRANSFORM);

    const bool isWet = terrain.shine.strength != 0 && -BoundsOf(terrain, chunk).bottom <= terrain.shine.height;
    if (look.mode == TrnLook::UNLIT || (look.mode == TrnLook::SHINE && isWet))
    {
        if (!look.clear)
            look.clear.reset(GrBuildColorTexture(0));
        return MakeOverlaid(textures, look.detail, isHigh, look.clear.get(), PLAIN_LAYER);
    }
    textures.push_back(chunk.lightTexture.get());
    Cover cover = DRY;
    if (isWet && look.mode == TrnLook::NORMAL)
    {
        constexpr uint32_t FIRST_WAVES_DETAIL = 3;
        cover = look.detail >= FIRST_WAVES_DETAIL ? WAVES : SHINE;
        if (cover == WAVES)
            textures.push_back(look.waves.get());
        textures.push_back(FindSky(terrain, chunk, look));
    }
    const uint32_t light = terrain.flags & MAP_NEW_LOOK ? 0 : uint32_t{GR_MATERIAL_HALF_LIGHT};
    return Owned<HGrMaterial>(GrMaterialCreateFromData(MATERIALS[isHigh][cover], textures, {}, light));
}

// --- Steps of the Texture task ---

constexpr TrnCost MOST_COST = 1000;
constexpr TrnCost SHADOW_COST = 300, REDUCE_COST = 265;
constexpr TrnCost LIGHT_COSTS[TRN_LEVELS] = {1000, 1000, 210, 125}, LIGHT_CODE_COSTS[TRN_LEVELS] = {1000, 601, 151, 38};
constexpr uint32_t LIGHT_ROWS[TRN_LEVELS] = {16, 32, 32, 32}, COLOR_ROWS[TRN_LEVELS] = {1, 4, 16, 32};
constexpr TrnCost HIGH_COST = 500, LOW_COSTS[TRN_LEVELS] = {1300, 900, 90, 50};

enum Phase : uint32_t
{
    START = 0,
    SHADOW = 1,
    LIGHT = 2,
    LIGHT_CODE = 3,
    COLOR = 4,
    REDUCE = 5,
    FINISH = 6
};

TrnStep GoOn(TrnTask& task, Phase phase)
{
    task.phase = phase;
    task.progress = 0;
    return TrnStep::GOES_ON;
}

void Finish(TerrainMesh& mesh, TrnChunk& chunk, TerrainTextures& look, bool isHigh)
{
    const uint32_t side = 1024u >> LevelOf(chunk), lightSide = side / 4;
    const auto makeTexture = [](TrnImage& image, ImgPixelFormat format, uint32_t size, uint32_t flags)
    {
        const ImgSize all = {size, size};
        return Owned<HGrTexture>(
            GrTextureCreate({image.release(), nullptr, format, all, GrImageCountLevels(all)}, flags));
    };
    chunk.lightTexture = makeTexture(look.lightImage, IMG_DXT5, lightSide, GR_TEX_TAKE_PIXELS);
    Owned<HGrTexture> color;
    if (!isHigh)
        color = makeTexture(look.colorImage, IMG_DXT1, side, GR_TEX_TAKE_PIXELS | GR_TEX_FULL_DETAIL);
    chunk.nextMaterial = MakeMaterial(mesh.terrain, chunk, look, color.get(), isHigh);
    chunk.flags = isHigh ? chunk.flags | TRN_CHUNK_NEXT_MATERIAL_HIGH : chunk.flags & ~TRN_CHUNK_NEXT_MATERIAL_HIGH;
    if (!chunk.toCommit.IsLinked())
        mesh.toCommit.Append(chunk);
}
}

uint32_t TrnGetDetail(Terrain& terrain)
{
    return LookOf(terrain).detail;
}

void TrnSetDetail(Terrain& terrain, uint32_t detail)
{
    LookOf(terrain).detail = detail;
}

void TrnPlaceLayers(Terrain& terrain, const TrnChunk& chunk, std::span<TrnHighVertex> vertices)
{
    TerrainTextures& look = LoadedLookOf(terrain);
    const Vec2 tileSize = look.atlas.TileSize(), size = tileSize * QUARTER_SIZE;
    StartChance(chunk, look.random);
    for (uint32_t cell = 0; cell < TRN_BLOCK_CELLS; ++cell)
    {
        const CellLayers layers =
            LayersOf(terrain, static_cast<uint32_t>(chunk.column) * TRN_CELLS + cell % TRN_CELLS,
                     static_cast<uint32_t>(chunk.row) * TRN_CELLS + cell / TRN_CELLS, look.random);
        struct
        {
            uint32_t tile = 0;     // the transparent one
            uint32_t quarter = 0;
        } places[TRN_LAYERS];
        places[0] = {look.TileOf(layers.base), layers.look};
        uint32_t count = 1;
        for (uint32_t i = 0; i < layers.overlayCount; ++i)
            for (const uint16_t quarter : COVERS[layers.overlays[i].corners])
                if (quarter != NO_QUARTER && count < TRN_LAYERS)
                    places[count++] = {look.TileOf(layers.overlays[i].texture), quarter};

        for (uint32_t layer = 0; layer < TRN_LAYERS; ++layer)
        {
            const auto [tile, quarter] = places[layer];
            const Vec2 column = {static_cast<float>(tile % look.atlas.columns),
                                 static_cast<float>(tile / look.atlas.columns)};
            const Vec2 inTile = {static_cast<float>(quarter & 1) / 2 + QUARTER_MARGIN,
                                 static_cast<float>(quarter >> 1 & 1) / 2 + QUARTER_MARGIN};
            const Vec2 origin = (column + inTile) * tileSize;
            for (uint32_t i = 0; i < CORNERS; ++i)
            {
                const uint32_t corner = quarter & TURNED ? CORNERS - 1 - i : i;
                vertices[CORNERS * cell + i].layers[layer] =
                    origin + size * Vec2{static_cast<float>(corner % 2), static_cast<float>(corner / 2)};
            }
        }
    }
}

TrnStep TrnStepTexture(TerrainMesh& mesh, TrnChunk& chunk, TrnTask& task, TrnCost& budget)
{
    Terrain& terrain = mesh.terrain;
    if (!(chunk.flags & TRN_CHUNK_VALID))
        return TrnStep::DONE;
    TerrainTextures& look = LoadedLookOf(terrain);
    const uint32_t level = LevelOf(chunk);
    switch (task.phase)
    {
    case START:
        chunk.level = chunk.wantedLevel;
        look.colorImage.reset();
        look.lightImage.reset();
        return GoOn(task, SHADOW);
    case SHADOW:
        if (!TrnPay(budget, SHADOW_COST))
            return TrnStep::WAITS;
        if (!look.light.DecodeShadow(terrain.shadows[TrnBlockIndex(terrain, chunk)]))
            LogPrint(LOG_FAILURE, "Shadow decompression failure\n");
        return GoOn(task, LIGHT);
    case LIGHT:
        if (!TrnPay(budget, LIGHT_COSTS[level]))
            return TrnStep::WAITS;
        look.light.LightRows(terrain, chunk, task.progress, LIGHT_ROWS[level]);
        task.progress += LIGHT_ROWS[level];
        return task.progress < TRN_CELLS ? TrnStep::GOES_ON : GoOn(task, LIGHT_CODE);
    case LIGHT_CODE:
        if (!TrnPay(budget, LIGHT_CODE_COSTS[level]))
            return TrnStep::WAITS;
        look.lightImage = look.light.Encode(level, terrain.color);
        // Whether the near form is wanted may change meanwhile: this task ends as it began.
        if (chunk.flags & TRN_CHUNK_WANTS_HIGH && !level)
            return GoOn(task, FINISH);
        look.colorImage.reset(GrImageAlloc(IMG_DXT1, {1024u >> level, 1024u >> level}));
        return GoOn(task, COLOR);
    case COLOR:
    {
        const uint32_t detail = level + task.progress / TRN_CELLS, row = task.progress % TRN_CELLS;
        if (!TrnPay(budget, MOST_COST))
            return TrnStep::WAITS;
        if (!row)
            StartChance(chunk, look.random);
        uint32_t rows = COLOR_ROWS[detail];
        while (row + rows < TRN_CELLS && TrnPay(budget, MOST_COST))
            rows += COLOR_ROWS[detail];
        ComposeRows(terrain, chunk, look, detail, row, rows);
        task.progress += rows;
        return task.progress < (TRN_LEVELS - level) * TRN_CELLS ? TrnStep::GOES_ON : GoOn(task, REDUCE);
    }
    case REDUCE:
        if (!TrnPay(budget, REDUCE_COST))
            return TrnStep::WAITS;
        ReduceLevels(chunk, look);
        return GoOn(task, FINISH);
    default:
        break;
    }
    const bool isHigh = !look.colorImage;
    const TrnCost cost = isHigh ? HIGH_COST : LOW_COSTS[level];
    if (budget < std::min(cost, MOST_COST))
        return TrnStep::WAITS;
    budget -= cost;
    Finish(mesh, chunk, look, isHigh);
    return TrnStep::DONE;
}

void TrnPlaceWholeTexture(Terrain& terrain, TrnChunk& chunk)
{
    if (!chunk.model || LookOf(terrain).mode != TrnLook::WHOLE)
        return;
    const Vec2 size =
        Vec2{TRN_CELLS, TRN_CELLS} / Vec2{static_cast<float>(terrain.columns), static_cast<float>(terrain.rows)};
    constexpr float MARGIN = 1.0f / 64;
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {(static_cast<float>(chunk.column) - MARGIN) * size.x,
                                        (static_cast<float>(chunk.row) - MARGIN) * size.y, 0});
    GrTransScaleXyz(GR_TRANS_TEXTURE, {size.x, size.y, 1});
    GrModelSetTextureTransform(chunk.model.get(), 0);
}

void TrnTexSetLight(const TrnLight& light)
{
    if (!GrDeviceExists())
        return;
    static const LightConstants& constants = *new LightConstants;
    // The ground takes it twice.
    const float share = light.countsTwice ? 1 : 0.5f;
    const Vec3 ambient = ColorOf(light.ambient) * light.ambientIntensity;
    const Vec3 all = ambient + ColorOf(light.sun) * (light.sunIntensity * light.sunDirection.z);
    const auto set = [&](GrMatConst constant, const Vec3& color)
    {
        const auto part = [&](float value) { return std::min(value, 1.0f) * share; };
        GrDeviceSetConstant(nullptr, constant, {part(color.x), part(color.y), part(color.z), 1});
    };
    set(constants.ambient, ambient);
    set(constants.diffusePlusAmbient, all);
}

void TrnTexSetSunElevation(Terrain& terrain, float radians)
{
    terrain.sunElevation = radians;
    TrnRequeueChunks(terrain, TRN_REQUEUE_LIGHT);
}

void TrnTexSetColor(Terrain& terrain, uint32_t rgb)
{
    constexpr float BRIGHTEST = 0.15f * 255;
    std::array<uint32_t, 3> parts = {rgb >> 16 & 0xFF, rgb >> 8 & 0xFF, rgb & 0xFF};
    const auto most = static_cast<float>(std::ranges::max(parts));
    for (uint32_t& part : parts)
        if (most > BRIGHTEST)
            part = MathRoundToUint(static_cast<float>(part) * BRIGHTEST / most);
    const auto toBits = [](uint32_t part, uint32_t bits) { return (part * ((1u << bits) - 1) + 128) / 255; };
    terrain.color = static_cast<uint16_t>(toBits(parts[0], 5) << 11 | toBits(parts[1], 6) << 5 | toBits(parts[2], 5));
    TrnRequeueChunks(terrain, TRN_REQUEUE_LIGHT);
}

void TrnTexSetAmbient(Terrain& terrain, float level)
{
    terrain.ambient = level;
    TrnRequeueChunks(terrain, TRN_REQUEUE_LIGHT);
}

void TrnTexSetDiffuse(Terrain& terrain, float level)
{
    terrain.diffuse = level;
    TrnRequeueChunks(terrain, TRN_REQUEUE_LIGHT);
}

void TrnTexSetMode(Terrain& terrain, TrnLook mode)
{
    TerrainTextures& look = LookOf(terrain);
    if (!ED_CHECK(mode <= TrnLook::PLAIN) || look.mode == mode)
        return;
    TrnFlushTasks(terrain);
    look.mode = mode;
    TrnRequeueChunks(terrain, TRN_REQUEUE_VERTICES);
    TrnFlushTasks(terrain);
}

void TrnTexSetWholeTexture(Terrain& terrain, HGrTexture texture)
{
    LookOf(terrain).whole.reset(texture ? HandleDuplicate(texture) : nullptr);
    TrnRequeueChunks(terrain, TRN_REQUEUE_VERTICES);
}
