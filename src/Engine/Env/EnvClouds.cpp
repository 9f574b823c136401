// Flat layers of clouds high above the map. They fade as the camera comes near, and end where mountains stand in them.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Env/EnvInt.h"
#include "Engine/Terrain/Terrain.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Image/GrImage.h"
#include "Materials/Sky.inc"

#include <bit>
#include <cmath>
#include <numbers>

namespace
{
constexpr float RADIUS = 28072;
constexpr float TEXTURE_WIDTH = 56144;
constexpr size_t RINGS = 7;
constexpr float SCROLL_SPEED = 0.01f;
constexpr float NEAR_FADE = 0.002f;     // for each unit between the camera and the clouds

// How much of the clouds the ground leaves at a height of its own, from 0 to 1.
float Cover(float ground, float height, float band)
{
    const float depth = 2 * height * band;
    const float above = ground - (height - depth);
    return above > 0 ? 1 - std::min(1.0f, above / depth) : 1;
}

Owned<HGrTexture> MakeGaps(const Terrain& terrain, float height, float band)
{
    const ImgSize size = {std::max(std::bit_ceil(terrain.columns) / 2, 4u),
                          std::max(std::bit_ceil(terrain.rows) / 2, 4u)};
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t{size.width} * size.height);
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x)
        {
            const float z = terrain.heights.At(x * terrain.columns / size.width, y * terrain.rows / size.height);
            pixels.push_back(static_cast<uint32_t>(Cover(-z, height, band) * 255) << 24 | 0xFFFFFF);
        }
    auto* level = reinterpret_cast<uint8_t*>(pixels.data());
    uint8_t** packed = GrImageAlloc(IMG_DXT5, size, 1);
    const ImgView image = {packed, nullptr, IMG_DXT5, size, 1, nullptr};
    GrImageBlt(image, {&level, nullptr, IMG_ARGB_8888, size, 1, nullptr}, 1);
    return Owned<HGrTexture>(GrTextureCreate(image, GR_TEX_TAKE_PIXELS));
}

void AddGaps(EnvClouds& clouds, const Environment& environment, const Terrain& terrain)
{
    const float height = environment.values[ENV_CLOUD_HEIGHT], band = environment.values[ENV_CLOUD_FADE];
    if (!(environment.groups & ENV_GROUP_CLOUDS) || !environment.values.names[ENV_CLOUD_TEXTURE] ||
        band * height == 0 || std::ranges::find(clouds.gaps, height, &EnvClouds::Gaps::height) != clouds.gaps.end())
        return;
    if (clouds.gaps.size() == EnvClouds::MOST_HEIGHTS)
        return LogPrint(LOG_INFO, "Maps can have a maximum of %d cloud alpha textures.", int{EnvClouds::MOST_HEIGHTS});
    clouds.gaps.push_back({height, MakeGaps(terrain, height, band)});
}

// A disc that ends softly.
Owned<HGrGeoset> MakeDisc()
{
    std::vector<EnvVertex> vertices = {{{}, 0xFFFFFFFF, {}}};
    for (size_t ring = 0; ring < RINGS; ++ring)
        for (uint32_t i = 0; i < ENV_RING; ++i)
        {
            const float distance = static_cast<float>(ring) / (RINGS - 1);
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / (ENV_RING - 1);
            const Vec2 place = Vec2{std::cos(angle), std::sin(angle)} * distance;
            const auto alpha = static_cast<uint32_t>((1 - distance * distance) * 255);
            vertices.push_back({{place.x * RADIUS, place.y * RADIUS, 0}, alpha << 24 | 0xFFFFFF, place / 2});
        }
    std::vector<uint16_t> indices;
    EnvAddRings(indices, 1, RINGS);
    return EnvMakeGeoset(vertices, indices);
}

EnvClouds::Layer MakeLayer(EnvClouds& clouds, const EnvValues& values)
{
    const char16_t* name = values.names[ENV_CLOUD_TEXTURE];
    if (!name)
        return {};
    const Owned<HGrTexture> texture(GrTextureLoad(name));
    const auto gaps = std::ranges::find(clouds.gaps, values[ENV_CLOUD_HEIGHT], &EnvClouds::Gaps::height);
    const bool hasGaps = gaps != clouds.gaps.end();
    constexpr uint32_t transforms[] = {0, 1};
    const HGrTexture textures[] = {texture.get(), hasGaps ? gaps->texture.get() : nullptr};
    const size_t count = hasGaps ? 2 : 1;
    const std::span<const uint8_t> data = hasGaps ? std::span<const uint8_t>(CLOUDS_WITH_GAPS) : CLOUDS;
    const Owned<HGrMaterial> material(GrMaterialCreateFromData(data, std::span(textures).first(count),
                                                               std::span(transforms).first(count), ENV_SKY_MATERIAL));
    return {EnvMakeModel(clouds.dome.get(), material.get()), hasGaps};
}

void SetTextureTransform(HGrModel model, uint32_t stage, const Vec2& scale, const Vec2& move)
{
    GrTransPush(GR_TRANS_TEXTURE);
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransScaleTranslate(GR_TRANS_TEXTURE, {scale.x, scale.y, 0}, {move.x, move.y, 0});
    GrModelSetTextureTransform(model, stage);
    GrTransPop(GR_TRANS_TEXTURE);
}
}

void EnvCloudsSetup(EnvSet& set, const Terrain& terrain)
{
    if (terrain.heights.IsEmpty())
        return;
    AddGaps(set.clouds, set.fallback, terrain);
    for (const Environment& environment : set.placed)
        AddGaps(set.clouds, environment, terrain);
}

void EnvCloudsUpdate(EnvSet& set, float seconds, const Vec3& wind)
{
    EnvClouds& clouds = set.clouds;
    clouds.weights.KeepHeaviest(EnvClouds::LAYERS);
    if (clouds.key.Change(clouds.weights))
    {
        if (!clouds.dome)
            clouds.dome = MakeDisc();
        for (size_t i = 0; i < clouds.layers.size(); ++i)
            clouds.layers[i] = i < clouds.weights.Count()
                                   ? MakeLayer(clouds, set.Get(clouds.weights[i].environment).values)
                                   : EnvClouds::Layer();
    }
    float speed = 0;
    for (const EnvWeight& weight : clouds.weights)
        speed += set.Get(weight.environment).values[ENV_CLOUD_SPEED] * weight.weight;
    clouds.scroll += Vec2{wind.x, wind.y} * (seconds * SCROLL_SPEED * speed);
}

void EnvCloudsRender(EnvSet& set, const Vec3& eye, std::vector<HGrModel>& models)
{
    const EnvClouds& clouds = set.clouds;
    const Rect& map = set.map;
    const Vec2 size = {map.x1 - map.x0, map.y1 - map.y0};
    for (size_t i = 0; i < clouds.weights.Count(); ++i)
    {
        const EnvClouds::Layer& layer = clouds.layers[i];
        if (!layer.model)
            continue;
        const EnvValues& values = set.Get(clouds.weights[i].environment).values;
        const float height = values[ENV_CLOUD_HEIGHT], scale = values[ENV_CLOUD_SCALE];
        const float fade = std::min(1.0f, std::abs(-eye.z - height) * NEAR_FADE);
        const auto alpha =
            static_cast<uint8_t>(fade * fade * values[ENV_CLOUD_OPACITY] * clouds.weights[i].weight * 255);
        if (!alpha)
            return;

        const HGrModel model = layer.model.get();
        const Vec2 place = Vec2{eye.x, eye.y} / TEXTURE_WIDTH + clouds.scroll;
        SetTextureTransform(model, 0, {scale, scale}, place * scale);
        if (layer.hasGaps)
            SetTextureTransform(model, 1, {TEXTURE_WIDTH / size.x, -TEXTURE_WIDTH / size.y},
                                {(eye.x - map.x0) / size.x, 1 - (eye.y - map.y0) / size.y});
        GrModelSetColor(model, uint32_t{alpha} << 24 | 0xFFFFFF);
        GrModelSetTransform(model, 0, GrMatrixTranslateWorld(GR_MATRIX_IDENTITY, {0, 0, -height}));
        models.push_back(model);
    }
}
