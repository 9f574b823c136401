// Grass and flowers: what grows in 4 x 4 cells is one model, and all of them share one texture. The light on the ground lies
// on them, too.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Space.h"
#include "Engine/Terrain/Terrain.h"
#include "Engine/Zones/ZnInt.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Materials/Cover.inc"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t CATEGORY = 8;
constexpr uint32_t TEXTURE_CODES = 17;
constexpr uint32_t LARGEST = TEXTURE_CODES - 1;     // of atlases
constexpr float FADE_WIDTH = 768;

// Shaders know how far a vertex gives way to the wind by the second set of coordinates, and where its plant stands by the
// third. Those that lack the second stand still.
constexpr uint32_t FILLS = GR_MERGE_ZERO << 4 | GR_MERGE_POSITION << 8;

// --- Textures ---

Owned<HGrTexture> MakeWhite(ImgSize size)
{
    std::vector<uint32_t> pixels(size_t{size.width} * size.height, 0xFFFFFFFF);
    uint8_t* level = reinterpret_cast<uint8_t*>(pixels.data());
    return Owned<HGrTexture>(GrTextureCreate({&level, nullptr, IMG_ARGB_8888, size, 1}));
}

// For files that can't be drawn in clusters.
Owned<HGrGeoset> MakeBoard()
{
    struct Vertex
    {
        Vec3 position, normal;
        Vec2 uv;
    };
    constexpr float HALF = 16, HEIGHT = 32;
    constexpr Vec3 up = {0, 0, -1};
    const Vertex vertices[] = {{{-HALF, 0, 0}, up, {0, 1}},
                               {{-HALF, 0, -HEIGHT}, up, {0, 0}},
                               {{HALF, 0, 0}, up, {1, 1}},
                               {{HALF, 0, -HEIGHT}, up, {1, 0}}};
    const uint16_t indices[] = {0, 1, 2, 2, 1, 3};
    return Owned<HGrGeoset>(GrGeosetCreate(std::size(vertices), GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORD0,
                                           vertices, std::size(indices), indices));
}

uint32_t CodeOf(const ImgSize& size)
{
    constexpr uint32_t SMALLEST = 8, WIDEST = 512;
    const auto [width, height] = size;
    const bool fits = height >= SMALLEST && height <= width && width <= WIDEST && width <= 2 * height;
    return fits ? MathHighestBit(width * height) - MathHighestBit(SMALLEST * SMALLEST) : 0;
}

// Of plants that grow in the level's cells, each file once.
std::vector<const char16_t*> FindNames(const ZoneContent& content)
{
    std::vector<const char16_t*> names;
    for (const auto& [id, definition] : content.definitions)
        for (const ZoneDefEntry& entry : definition.entries)
            for (const ZoneModel& model : entry.models)
                if (definition.isUsed && !entry.level && content.clusterModels.contains(model.name) &&
                    std::ranges::find(names, model.name) == names.end())
                    names.push_back(model.name);
    return names;
}
}

ImgSize ZnTextureSize(uint32_t code)
{
    return {8u << (code + 1) / 2, 8u << code / 2};
}

ZoneAtlas ZnAtlasPack(std::span<const ImgSize> textures)
{
    ZoneAtlas atlas = {ZnTextureSize(LARGEST), std::vector<ImgPoint>(textures.size())};
    std::array<std::vector<size_t>, TEXTURE_CODES> wanted;
    for (size_t i = 0; i < textures.size(); ++i)
        wanted[CodeOf(textures[i])].push_back(i);

    // Two places of a code make one of the next.
    std::array<size_t, TEXTURE_CODES> places{};
    for (uint32_t code = 0; code < TEXTURE_CODES; ++code)
        places[code] = wanted[code].size() + (code ? (places[code - 1] + 1) / 2 : 0);
    if (places[LARGEST] > 1)
    {
        LogPrint(LOG_FAILURE, "Maximum groundcover texture budget exceeded");
        return atlas;
    }
    uint32_t top = LARGEST;
    while (top > 1 && wanted[top].empty() && places[top - 1] <= 1)
        --top;
    atlas.size = ZnTextureSize(top);

    // From the largest down, what is left of a code is cut into two places of the one below.
    std::vector<ImgPoint> free = {{0, 0}};
    for (uint32_t code = top + 1; code-- > 0;)
    {
        for (const size_t texture : wanted[code])
        {
            atlas.places[texture] = free.back();
            free.pop_back();
        }
        if (!code)
            break;
        const ImgSize half = ZnTextureSize(code - 1);
        std::vector<ImgPoint> halves;
        for (const ImgPoint& place : free)
        {
            halves.push_back(place);
            halves.push_back(code % 2 ? ImgPoint{place.x + half.width, place.y}
                                      : ImgPoint{place.x, place.y + half.height});
        }
        free = std::move(halves);
    }
    return atlas;
}

void ZnClusterModelsBuild(ZoneContent& content)
{
    const std::vector<const char16_t*> names = FindNames(content);
    if (names.empty())
        return;
    ModelClusters files = ModelClusterLoad(names);
    std::vector<ImgSize> sizes(files.textures.size());
    for (size_t i = 0; i < names.size(); ++i)
    {
        const ImgSize size = content.clusterModels.at(names[i]).size;
        if (ModelCluster& file = files.models[i]; !file.geoset)
        {
            file.geoset = MakeBoard();
            file.texture = static_cast<uint32_t>(files.textures.size());
            files.textures.push_back(MakeWhite(size));
            sizes.push_back(size);
        }
        sizes[files.models[i].texture] = size;
    }

    const ZoneAtlas atlas = ZnAtlasPack(sizes);
    content.atlas.reset(GrTextureCreateEmpty(IMG_DXT3, atlas.size, 0, GR_TEX_MODIFIABLE));
    for (size_t i = 0; i < sizes.size(); ++i)
        GrTextureBlt(content.atlas.get(), atlas.places[i], files.textures[i].get());
    const Vec2 all = {static_cast<float>(atlas.size.width), static_cast<float>(atlas.size.height)};
    for (size_t i = 0; i < names.size(); ++i)
    {
        ZoneClusterModel& model = content.clusterModels.at(names[i]);
        const ImgPoint& place = atlas.places[files.models[i].texture];
        model.geoset = std::move(files.models[i].geoset);
        model.textureX = {static_cast<float>(model.size.width) / all.x, 0, static_cast<float>(place.x) / all.x};
        model.textureY = {0, static_cast<float>(model.size.height) / all.y, static_cast<float>(place.y) / all.y};
    }
}

void ZnClusterBuild(ZoneSet& zones, int32_t x, int32_t y, ZoneCluster& cluster)
{
    ZoneContent& content = *zones.content;
    const ZoneLevel& level = content.planted->levels[0];
    const int32_t firstColumn = x * ZN_CLUSTER_CELLS, firstRow = y * ZN_CLUSTER_CELLS;
    cluster = {};
    cluster.centre = {(static_cast<float>(x) + 0.5f) * ZN_CLUSTER_SIZE,
                      (static_cast<float>(y) + 0.5f) * ZN_CLUSTER_SIZE};

    // The first ones may begin outside of the map.
    const auto cellColumn = static_cast<uint32_t>(std::max(firstColumn - level.bounds.x0, 0));
    const auto cellRow = static_cast<uint32_t>(std::max(level.bounds.y1 - firstRow - ZN_CLUSTER_CELLS, 0));
    const Owned<HGrTexture> light = TrnGetChunkLightTexture(*zones.terrain, cellColumn, cellRow).texture;
    cluster.isLit = light != nullptr;
    if (!light)
        return;

    constexpr size_t MOST_PLANTS = size_t{ZN_CLUSTER_CELLS} * ZN_CLUSTER_CELLS * ZN_PLACES;
    SpaceVector<HGrGeoset> geosets;
    SpaceVector<GrMergePlace> places;
    geosets.reserve(MOST_PLANTS);
    places.reserve(MOST_PLANTS);
    const auto add = [&](const ZoneInstance& plant)
    {
        const auto model = content.clusterModels.find(plant.Model().name);
        if (model == content.clusterModels.end() || !model->second.geoset)
            return;
        const GrMatrix matrix = ModelBuildPlacementMatrix(plant.position, plant.forward, plant.up, 1);
        const auto row = [&](size_t i)
        {
            const auto& values = matrix.rows[i];
            return GrVector4{values[0], values[1], values[2], values[3]};
        };
        geosets.push_back(model->second.geoset.get());
        places.push_back({row(0), row(1), row(2), model->second.textureX, model->second.textureY});
    };
    for (int32_t row = firstRow; row < firstRow + ZN_CLUSTER_CELLS; ++row)
        for (int32_t column = firstColumn; column < firstColumn + ZN_CLUSTER_CELLS; ++column)
            if (const ZoneCell* cell = level.cells.Find(column, row))
                std::ranges::for_each(cell->Plants(), add);
    if (geosets.empty())
        return;

    const HGrTexture textures[] = {light.get(), content.atlas.get()};
    const Owned<HGrMaterial> material(GrMaterialCreateFromData(COVER, textures));
    cluster.model.reset(GrModelCreateMerged(geosets, material.get(), places, FILLS));
    const HGrModel model = cluster.model.get();
    if (!model)
        return;

    // Where the ground's texture lies: its block begins in the north-west.
    static const GrMatConst lightPlace = GrMatConstDefineVector("coverLight");
    const Vec2 block = {zones.rect.x0 + static_cast<float>(cellColumn / MAP_BLOCK_CELLS) * MAP_BLOCK,
                        zones.rect.y1 - static_cast<float>(cellRow / MAP_BLOCK_CELLS) * MAP_BLOCK};
    GrModelSetPartConstant(model, 0, lightPlace,
                           {1 / MAP_BLOCK, -1 / MAP_BLOCK, -block.x / MAP_BLOCK, block.y / MAP_BLOCK});
    GrTransPush(GR_TRANS_MODEL);
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrModelSetTransform(model, 0);
    GrTransPop(GR_TRANS_MODEL);
    GrModelSetCategory(model, CATEGORY);
}

void ZnClusterFade(const ZoneContent& content, ZoneCluster& cluster)
{
    const float end = ZnSeenRadius(0);
    const float distance = std::hypot(cluster.centre.x - content.view.eye.x, cluster.centre.y - content.view.eye.y);
    const float part = std::clamp((end - distance) / FADE_WIDTH, 0.0f, 1.0f);
    const auto opacity = static_cast<uint8_t>(MathRoundToUint(255 * part));
    if (std::exchange(cluster.opacity, opacity) != opacity)
        GrModelSetPartColor(cluster.model.get(), 0, uint32_t{opacity} << 24 | 0xFFFFFF);
}

void ZnWindSet(ZoneContent& content, float seconds, float wind)
{
    constexpr float AMPLITUDE = 16, FREQUENCY = 0.2f;
    content.windPhase = std::fmod(content.windPhase + seconds * wind, 2 * std::numbers::pi_v<float>);
    static const GrMatConst sway = GrMatConstDefineVector("znAfs");
    GrDeviceSetConstant(nullptr, sway, {AMPLITUDE, FREQUENCY, 0, content.windPhase});
}
