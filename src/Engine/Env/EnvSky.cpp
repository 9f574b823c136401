// The sky itself: a dome around the camera, a second one for clouds, and the sun.
#include "Engine/Env/EnvInt.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Materials/Sky.inc"

#include <cmath>
#include <numbers>

namespace
{
constexpr float RADIUS = 33941;
constexpr float SUN_WIDTH = 25000;                                             // half of it, for a size of 1
constexpr float SCROLL_SPEED = 0.03125f / (2 * std::numbers::pi_v<float>);     // turns a second
constexpr float NO_HAZE = 1e8f;
constexpr uint32_t SUN_ORDER = 4;
constexpr uint32_t CATEGORY = 4;
constexpr size_t SHOWN = 2;     // environments

// From the horizon to the top: height and radius, both for a dome of radius 1, and where the texture is.
struct Ring
{
    float height, radius, v;
};
constexpr Ring RINGS[] = {
    {0, 1, 1},        {0.03125f, 1, 0.96875f}, {0.0625f, 1, 0.9375f}, {0.125f, 1, 0.875f},   {0.25f, 1, 0.75f},
    {1, 1, 0.25f},    {1, 0.5f, 0.125f},       {1, 0.25f, 0.0625f},   {1, 0.125f, 0.03125f}, {1, 0.0625f, 0.015625f},
    {1, 0, 0.001953f}};

Owned<HGrGeoset> MakeDome()
{
    std::vector<EnvVertex> vertices;
    for (const Ring& ring : RINGS)
        for (uint32_t i = 0; i < ENV_RING; ++i)
        {
            const float turn = static_cast<float>(i) / (ENV_RING - 1);
            const float angle = turn * 2 * std::numbers::pi_v<float>;
            const float high = (1 - ring.v) * (1 - ring.v) * 255;
            vertices.push_back({{std::cos(angle) * RADIUS * ring.radius, std::sin(angle) * RADIUS * ring.radius,
                                 -RADIUS * ring.height},
                                0xFF000000 | static_cast<uint32_t>(std::max(high, 1.0f)) * 0x010101,
                                {1 - turn, ring.v}});
        }
    std::vector<uint16_t> indices;
    EnvAddRings(indices, 0, std::size(RINGS));
    return EnvMakeGeoset(vertices, indices);
}

Owned<HGrModel> MakeDomeModel(const Owned<HGrGeoset>& geoset)
{
    const Owned<HGrMaterial> material(GrBuildColorMaterial(0xFF000000));
    return EnvMakeModel(geoset.get(), material.get());
}

// A square on the sky that faces the eye.
void MakeSun(EnvSky& sky, const EnvValues& values, const Vec3& direction)
{
    sky.sun.reset();
    const char16_t* name = values.names[ENV_SUN_TEXTURE];
    const float size = values[ENV_SUN_SIZE] * SUN_WIDTH;
    if (!name || size == 0)
        return;
    const Vec3 centre = -direction * RADIUS;
    const Vec3 right =
        Vec3{-direction.y, direction.x, 0} == Vec3() ? Vec3{1, 0, 0} : Vec3NormalizeTo({-direction.y, direction.x, 0});
    const Vec3 up = Vec3Cross(right, direction);
    std::vector<EnvVertex> vertices;
    for (const Vec2& corner : {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}})
        vertices.push_back(
            {centre + right * (size * (2 * corner.x - 1)) + up * (size * (2 * corner.y - 1)), 0xFFFFFFFF, corner});

    const Owned<HGrTexture> texture(GrTextureLoad(name));
    const GrMatLayer layer = {texture.get(), GR_OP_ADD_BY_ALPHA, GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
    const Owned<HGrMaterial> material(GrMaterialCreate(std::span(&layer, 1), ENV_SKY_MATERIAL, SUN_ORDER));
    sky.sun = EnvMakeModel(EnvMakeGeoset(vertices, {0, 1, 2, 0, 2, 3}).get(), material.get());
}

// --- Textures of the environments that are shown ---

Owned<HGrTexture> LoadTexture(const EnvValues& values, uint32_t layer)
{
    const char16_t* name = values.names[ENV_SKY_TEXTURES + layer];
    return Owned<HGrTexture>(name ? GrTextureLoad(name) : GrBuildColorTexture(0));
}

// So that nobody waits for them at a border.
void KeepPanoramas(EnvSet& set)
{
    constexpr size_t MOST = 32;     // a file may name all textures that there are
    std::vector<const char16_t*> names;
    const auto keep = [&](const Environment& environment)
    {
        const char16_t* name = environment.values.names[ENV_SKY_TEXTURES];
        if (!name || !(environment.groups & ENV_GROUP_SKY) || names.size() == MOST ||
            std::ranges::find(names, name) != names.end())
            return;
        names.push_back(name);
        set.sky.textures.emplace_back(GrTextureLoad(name));
    };
    keep(set.fallback);
    for (const Environment& environment : set.placed)
        keep(environment);
}

void SetMaterial(HGrModel model, std::span<const uint8_t> data, const std::vector<Owned<HGrTexture>>& textures)
{
    std::vector<HGrTexture> lent;
    for (const Owned<HGrTexture>& texture : textures)
        lent.push_back(texture.get());
    constexpr uint32_t transform = 0;
    const Owned<HGrMaterial> material(GrMaterialCreateFromData(data, lent, std::span(&transform, 1), ENV_SKY_MATERIAL));
    GrModelSetMaterialAll(model, material.get());
}

void MakeMaterials(EnvSet& set)
{
    EnvSky& sky = set.sky;
    std::vector<Owned<HGrTexture>> panoramas, clouds;
    sky.hasClouds = false;
    for (const EnvWeight& weight : sky.weights)
    {
        const EnvValues& values = set.Get(weight.environment).values;
        panoramas.push_back(LoadTexture(values, 0));
        panoramas.push_back(LoadTexture(values, 1));
        clouds.push_back(LoadTexture(values, 2));
        sky.hasClouds |= values.names[ENV_SKY_TEXTURES + 2] != nullptr;
    }
    using Data = std::span<const uint8_t>;
    const bool isOne = sky.weights.Count() == 1;
    SetMaterial(sky.dome.get(), isOne ? Data(SKY_ONE) : SKY_TWO, panoramas);
    SetMaterial(sky.cloudDome.get(), isOne ? Data(SKY_CLOUDS_ONE) : SKY_CLOUDS_TWO, clouds);
}

void SetConstant(const char* name, const GrVector4& value)
{
    GrDeviceSetConstant(nullptr, GrMatConstDefineVector(name), value);
}
}

// --- Shapes ---

void EnvAddRings(std::vector<uint16_t>& indices, size_t first, size_t rings)
{
    for (size_t ring = 0; ring + 1 < rings; ++ring)
        for (size_t i = 0; i + 1 < ENV_RING; ++i)
        {
            const auto corner = static_cast<uint16_t>(first + ring * ENV_RING + i);
            const auto beyond = static_cast<uint16_t>(corner + ENV_RING);
            for (const int index : {corner + 0, beyond + 1, corner + 1, corner + 0, beyond + 0, beyond + 1})
                indices.push_back(static_cast<uint16_t>(index));
        }
}

Owned<HGrGeoset> EnvMakeGeoset(const std::vector<EnvVertex>& vertices, const std::vector<uint16_t>& indices)
{
    return Owned<HGrGeoset>(GrGeosetCreate(static_cast<uint32_t>(vertices.size()), ENV_VERTEX_FORMAT, vertices.data(),
                                           static_cast<uint32_t>(indices.size()), indices.data()));
}

Owned<HGrModel> EnvMakeModel(HGrGeoset geoset, HGrMaterial material)
{
    if (!geoset || !material)
        return {};
    Owned<HGrModel> model(GrModelCreate(std::span(&geoset, 1), std::span(&material, 1)));
    if (!model)
        return model;
    GrModelSetCategory(model.get(), CATEGORY);
    GrModelResetTransform(model.get(), 0);
    return model;
}

// --- Each frame ---

void EnvSkyUpdate(EnvSet& set, float seconds, const EnvValues& values)
{
    EnvSky& sky = set.sky;
    const bool isNew = !sky.dome;
    if (isNew)
    {
        const Owned<HGrGeoset> geoset = MakeDome();
        sky.dome = MakeDomeModel(geoset);
        sky.cloudDome = MakeDomeModel(geoset);
        if (!sky.dome || !sky.cloudDome)
            return;
        KeepPanoramas(set);
    }
    if (isNew || values[ENV_SUN_SIZE] != set.current[ENV_SUN_SIZE] ||
        values[ENV_SUN_ANGLE] != set.current[ENV_SUN_ANGLE] ||
        values.names[ENV_SUN_TEXTURE] != set.current.names[ENV_SUN_TEXTURE])
        MakeSun(sky, values, set.lights.direction);

    sky.weights.KeepHeaviest(SHOWN);
    if (sky.key.Change(sky.weights))
        MakeMaterials(set);
    for (size_t i = 0; i < sky.scroll.size(); ++i)
    {
        const float turn =
            sky.scroll[i] + set.current[ENV_SKY_SCROLL + static_cast<uint32_t>(i)] * SCROLL_SPEED * seconds;
        sky.scroll[i] = turn - std::floor(turn);
    }
}

void EnvSkyRender(EnvSet& set, std::vector<HGrModel>& models)
{
    EnvSky& sky = set.sky;
    const EnvValues& values = set.current;
    if (!sky.dome || !sky.cloudDome)
        return;
    const float distance = values[ENV_SKY_HAZE_DISTANCE];
    SetConstant("skyHazeScale", {distance > 0 ? 1 / (distance * distance) : NO_HAZE, -values[ENV_SKY_HAZE], 0, 0});
    SetConstant("skyCloudScroll1", {sky.scroll[0], 0, 0, 0});
    SetConstant("skyCloudScroll2", {sky.scroll[1], 0, 0, 0});
    const float weight = sky.weights.Count() ? sky.weights[0].weight : 1;
    SetConstant("skyBlendWeights0", {0, 0, 0, weight});
    // Without shaders the first environment is drawn over the second one.
    GrModelSetColor(sky.dome.get(), static_cast<uint32_t>(weight * 255) << 24 | 0xFFFFFF);

    const auto scroll = [](HGrModel model, float turn)
    {
        GrTransPush(GR_TRANS_TEXTURE);
        GrTransLoadIdentity(GR_TRANS_TEXTURE);
        GrTransTranslate(GR_TRANS_TEXTURE, {turn, 0, 0});
        GrModelSetTextureTransform(model, 0);
        GrTransPop(GR_TRANS_TEXTURE);
    };
    scroll(sky.dome.get(), sky.scroll[0]);
    models.push_back(sky.dome.get());
    if (sky.hasClouds)
    {
        scroll(sky.cloudDome.get(), sky.scroll[1]);
        GrTransPush(GR_TRANS_MODEL);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransScale(GR_TRANS_MODEL, (std::min(values[ENV_SKY_SCALE], 0.95f) + 1) / 2);
        GrModelSetTransform(sky.cloudDome.get(), 0);
        GrTransPop(GR_TRANS_MODEL);
        models.push_back(sky.cloudDome.get());
    }
    if (sky.sun)
        models.push_back(sky.sun.get());
}
