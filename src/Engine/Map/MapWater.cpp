// The water is a disc around the eye. Five techniques draw it, from a plain texture to one that mirrors the scene in its
// waves and shows the sun; each frame the best one that the environment asks for and the device can do.
#include "Engine/Map/MapWater.h"

#include "Base/rtl/Math.h"
#include "Engine/Map/MapFormat.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Materials/Water.inc"

#include <bit>
#include <cmath>
#include <numbers>

namespace
{
constexpr float FULL_TURN = 2 * std::numbers::pi_v<float>;
constexpr size_t FRAMES = 32;
constexpr float FRAME_RATE = 10.666667f;
constexpr uint32_t SORT_ORDER = 5;
constexpr uint32_t CATEGORY = 7;
constexpr uint32_t GREY = 0xFF808080, BLACK = 0xFF000000;
constexpr uint32_t LARGE_MIRROR_MEMORY = 0x4000000;
constexpr uint32_t WITH_DEPTH = 1;     // of a render target

// Of MapWaterLook::values.
enum Value : size_t
{
    AMPLITUDE = 0,
    PATTERN_SCALE = 1,
    BUMP_SCALE = 2,
    PATTERN_SPEED = 3,
    BASE_SCALE = 4,
    BASE_SPEED = 5,
    FRESNEL = 6,
    SPECULAR = 7,
    GLINT_SIZE = 8
};

enum Texture : uint32_t
{
    BASE,
    MIRROR,
    BUMPS,
    RAMP,
    GLINT,
    COLOR,
    TEXTURES
};

// Transforms of the textures.
constexpr uint32_t BASE_PLACE = 0, MIRROR_PLACE = 1, PATTERN_PLACE = 2, GLINT_PLACE = 3;

struct Technique
{
    uint32_t caps;
    std::array<Texture, 5> textures;
    size_t textureCount;
    bool hasFrames = false;

    std::span<const Texture> Textures() const { return std::span(textures).first(textureCount); }
    bool Mirrors() const { return textureCount > 1; }
};
constexpr uint32_t SHADERS = DDI_CAP_TARGETS | DDI_CAP_PIXEL_SHADERS | DDI_CAP_PIXEL_SHADERS_2 | DDI_CAP_VERTEX_SHADERS;
constexpr Technique TECHNIQUES[] = {{0, {BASE}, 1},
                                    {DDI_CAP_TARGETS, {BASE, MIRROR, COLOR}, 3, true},
                                    {DDI_CAP_TARGETS, {BASE, MIRROR, BUMPS, COLOR}, 4},
                                    {SHADERS, {BASE, MIRROR, BUMPS, RAMP}, 4},
                                    {SHADERS, {BASE, MIRROR, BUMPS, RAMP, GLINT}, 5}};
constexpr uint32_t PLAIN = 0, WITH_FRAMES = 1, WITH_BUMPS = 2, WITH_RAMP = 3, WITH_GLINT = 4;

uint32_t WantedTechnique(const MapWaterLook& look)
{
    const auto& values = look.values;
    if (values[FRESNEL] > 0)
        return values[SPECULAR] != 0 ? WITH_GLINT : WITH_RAMP;
    return values[BUMP_SCALE] > 0 ? WITH_BUMPS : WITH_FRAMES;
}

constexpr uint32_t AlphaOf(uint32_t argb)
{
    return argb >> 24;
}

GrVector4 VectorOf(uint32_t argb)
{
    const auto part = [&](uint32_t shift) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
    return {part(16), part(8), part(0), part(24)};
}

// --- Textures that are computed ---

// Calls paint(u, v, level) for each texel of each level; places run from 0 to 1.
template <typename Texel, typename Paint>
Owned<HGrTexture> PaintTexture(ImgPixelFormat format, const ImgSize& size, Paint&& paint)
{
    std::vector<std::vector<Texel>> levels;
    for (ImgSize at = size;; at = {std::max(at.width / 2, 1u), std::max(at.height / 2, 1u)})
    {
        std::vector<Texel>& texels = levels.emplace_back();
        texels.reserve(size_t{at.width} * at.height);
        for (uint32_t y = 0; y < at.height; ++y)
            for (uint32_t x = 0; x < at.width; ++x)
                texels.push_back(paint(static_cast<float>(x) / static_cast<float>(at.width),
                                       static_cast<float>(y) / static_cast<float>(at.height), levels.size() - 1));
        if (at.width == 1 && at.height == 1)
            break;
    }
    std::vector<uint8_t*> pointers;
    for (std::vector<Texel>& level : levels)
        pointers.push_back(reinterpret_cast<uint8_t*>(level.data()));
    return Owned<HGrTexture>(
        GrTextureCreate({pointers.data(), nullptr, format, size, static_cast<uint32_t>(levels.size())}));
}

// How strongly water mirrors, from a look along its surface to one straight down.
Owned<HGrTexture> PaintRamp()
{
    return PaintTexture<uint8_t>(IMG_A_8, {256, 4},
                                 [](float u, float, size_t)
                                 { return static_cast<uint8_t>(std::lround(255 / std::pow(1 + u, 8.0f))); });
}

Owned<HGrTexture> PaintGlint()
{
    return PaintTexture<uint8_t>(IMG_L_8, {256, 256},
                                 [](float u, float v, size_t)
                                 {
                                     const Vec2 away = {u - 0.5f, v - 0.5f};
                                     const float distance = std::sqrt(away.x * away.x + away.y * away.y);
                                     const float near = std::max(1 - 1.6666666f * distance, 0.0f);
                                     const float second = near * near, fourth = second * second;
                                     return static_cast<uint8_t>(MathRoundToInt(255 * fourth * fourth));
                                 });
}

// Waves from four sides. Sines and cosines of a texel's angle are made of those of its column and its row: there are few of
// these, and the way into a map waits for the texture.
Owned<HGrTexture> PaintBumps()
{
    constexpr uint32_t SIDE = 256;
    struct Wave
    {
        float u, v, strength;
    };
    constexpr Wave waves[] = {{140, 140, 24}, {-80, 68, 32}, {127.5f, -150, 24}, {55, 55, 32}};
    struct Turn
    {
        float cos, sin;
    };
    using Turns = std::array<Turn, std::size(waves)>;
    std::array<Turns, SIDE> columns, rows;
    for (uint32_t at = 0; at < SIDE; ++at)
        for (size_t i = 0; i < std::size(waves); ++i)
        {
            const float place = static_cast<float>(at) / SIDE - 0.5f;
            const float column = place * waves[i].u, row = place * waves[i].v;
            columns[at][i] = {waves[i].strength * std::cos(column), waves[i].strength * std::sin(column)};
            rows[at][i] = {std::cos(row), std::sin(row)};
        }
    std::array<float, std::bit_width(SIDE)> strengths{1};     // of the levels
    for (size_t level = 1; level < strengths.size(); ++level)
        strengths[level] = strengths[level - 1] * 0.75f;

    return PaintTexture<std::array<int8_t, 2>>(
        IMG_VU_88, {SIDE, SIDE},
        [&](float u, float v, size_t level)
        {
            const Turns &column = columns[static_cast<size_t>(u * SIDE)], &row = rows[static_cast<size_t>(v * SIDE)];
            float du = 0, dv = 0;
            for (size_t i = 0; i < std::size(waves); ++i)
            {
                du += column[i].cos * row[i].cos - column[i].sin * row[i].sin;
                dv += column[i].sin * row[i].cos + column[i].cos * row[i].sin;
            }
            return std::array{static_cast<int8_t>(MathRoundToInt(du * strengths[level])),
                              static_cast<int8_t>(MathRoundToInt(dv * strengths[level]))};
        });
}

// --- The disc ---

Owned<HGrGeoset> MakeDisc(float radius)
{
    constexpr uint16_t rings = 16, corners = 24;
    struct Vertex
    {
        Vec3 position;
        Vec3 normal = {0, 0, -1};
    };
    std::vector<Vertex> vertices(1);
    for (uint32_t ring = 0; ring < rings; ++ring)
        for (uint32_t i = 0; i < corners; ++i)
        {
            const float part = static_cast<float>(ring) / (rings - 1);
            const float angle = static_cast<float>(i) / (corners - 1) * FULL_TURN;
            const float distance = part * part * radius;
            vertices.push_back({{std::cos(angle) * distance, std::sin(angle) * distance, 0}});
        }
    std::vector<uint16_t> indices;
    const auto triangle = [&](int a, int b, int c)
    {
        for (const int index : {a, b, c})
            indices.push_back(static_cast<uint16_t>(index));
    };
    for (int i = 1; i < corners; ++i)
        triangle(0, i + 1, i);
    triangle(0, 1, corners);
    for (int first = 1; first + corners < rings * corners; first += corners)
        for (int i = first; i < first + corners - 1; ++i)
        {
            triangle(i, i + 1, i + 1 + corners);
            triangle(i, i + 1 + corners, i + corners);
        }
    return Owned<HGrGeoset>(GrGeosetCreate(static_cast<uint32_t>(vertices.size()), GR_FVF_POSITION | GR_FVF_NORMAL,
                                           vertices.data(), static_cast<uint32_t>(indices.size()), indices.data()));
}

void SetConstant(const char* name, const GrVector4& value)
{
    GrDeviceSetConstant(nullptr, GrMatConstDefineVector(name), value);
}
}

struct MapWater
{
    std::vector<const char16_t*> frameNames;
    const char16_t* baseName = nullptr;
    const char16_t* bumpName = nullptr;
    bool hasLargeMirror = true;

    MapWaterLook look;
    float level = 0;
    Vec3 sunDirection;
    std::array<float, 3> phases{};     // of the waves that lift the surface
    Vec2 baseOffset, patternOffset;
    float framePhase = 0;

    // What is drawn, from the first update on.
    uint32_t forbidden = 0;     // a bit for each technique that the device refused
    uint32_t technique = PLAIN;
    float radius = 0;
    ImgSize mirrorSize{};
    uint32_t textureColor = 0;
    std::array<Owned<HGrTexture>, TEXTURES> textures;
    std::vector<Owned<HGrTexture>> frames;
    std::vector<Owned<HGrMaterial>> materials;     // one, or one for each frame
    Owned<HGrModel> model;

    void Release()
    {
        model.reset();
        materials.clear();
        frames.clear();
        for (Owned<HGrTexture>& texture : textures)
            texture.reset();
        mirrorSize = {};
    }
    bool IsVisible() const { return model && (AlphaOf(look.colors[0]) || AlphaOf(look.colors[1])); }
    HGrMaterial CurrentMaterial() const { return materials[static_cast<size_t>(framePhase) % materials.size()].get(); }
};

namespace
{
// --- The mirrored scene ---

ImgSize MirrorSize(const MapWater& water)
{
    const uint32_t width = GrDeviceGetSetting(nullptr, GR_SET_WIDTH),
                   height = GrDeviceGetSetting(nullptr, GR_SET_HEIGHT);
    if (width < 2 || height < 2)
        return {};
    const bool isLarge =
        water.hasLargeMirror && GrDeviceGetSetting(nullptr, GR_SET_VIDEO_MEMORY) >= LARGE_MIRROR_MEMORY;
    const uint32_t part = isLarge ? 1 : 2;
    ImgSize size = {std::min(std::bit_floor(width), 1024u) / part, std::min(std::bit_floor(height), 512u) / part};
    size.height = std::min(size.height, size.width);
    size.width = std::min(size.width, 8 * size.height);
    return size;
}

// True when there is a new target.
bool MakeMirror(MapWater& water)
{
    const ImgSize size = MirrorSize(water);
    if (!size.width || size == water.mirrorSize)
        return false;
    Owned<HGrTexture>& mirror = water.textures[MIRROR];
    mirror.reset(GrTextureCreateRenderTarget(size, false));
    if (!mirror)
        return false;
    water.mirrorSize = size;
    const HGrTexture touched = mirror.get();
    GrDeviceTouchTextures(nullptr, std::span(&touched, 1));
    return true;
}

// --- Textures and materials of a technique ---

Owned<HGrTexture> LoadOr(const char16_t* name, uint32_t argb)
{
    return Owned<HGrTexture>(name ? GrTextureLoad(name) : GrBuildColorTexture(argb));
}

void MakeTexture(MapWater& water, Texture texture)
{
    Owned<HGrTexture>& made = water.textures[texture];
    if (texture == MIRROR)
        MakeMirror(water);
    else if (made)
        return;
    else if (texture == BASE)
        made = LoadOr(water.baseName, BLACK);
    else if (texture == BUMPS)
        made = water.bumpName ? Owned<HGrTexture>(GrTextureLoad(water.bumpName)) : PaintBumps();
    else if (texture == RAMP)
        made = PaintRamp();
    else if (texture == GLINT)
        made = PaintGlint();
    else
    {
        water.textureColor = water.look.colors[0];
        made.reset(GrBuildColorTextureEx(water.textureColor, GR_TEX_MODIFIABLE));
    }
}

// The colour of the water changes at the borders of environments.
void UpdateColorTexture(MapWater& water)
{
    if (!water.textures[COLOR] || std::exchange(water.textureColor, water.look.colors[0]) == water.look.colors[0])
        return;
    const Owned<HGrTexture> color(GrBuildColorTexture(water.textureColor));
    GrTextureBlt(water.textures[COLOR].get(), {}, color.get());
}

// Coordinates come from where a point is for the eye.
constexpr int32_t FROM_POSITION = -1;
GrMatLayer LayerOf(const Owned<HGrTexture>& texture, GrLayerOp operation, uint32_t place, uint32_t flags = 0)
{
    return {texture.get(), operation, flags | GR_LAYER_TRANSFORM, FROM_POSITION, static_cast<int32_t>(place)};
}
constexpr uint32_t ON_SCREEN = GR_LAYER_PROJECTED | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;

HGrMaterial MakePlain(const MapWater& water)
{
    const GrMatLayer layer = LayerOf(water.textures[BASE], GR_OP_BLEND, BASE_PLACE,
                                     GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA);
    return GrMaterialCreate(std::span(&layer, 1), GR_MATERIAL_NO_DEPTH_WRITE, SORT_ORDER);
}

// The mirrored scene is the stronger the less there is of the second colour, which the model has as its own.
HGrMaterial MakeWithFrame(const MapWater& water, const Owned<HGrTexture>& frame)
{
    const GrMatLayer layers[] = {LayerOf(water.textures[COLOR], GR_OP_BLEND, BASE_PLACE),
                                 LayerOf(water.textures[BASE], GR_OP_MULTIPLY, BASE_PLACE),
                                 LayerOf(water.textures[MIRROR], GR_OP_BLEND_INVERSE, MIRROR_PLACE,
                                         ON_SCREEN | GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_ALPHA),
                                 LayerOf(frame, GR_OP_MULTIPLY_TWICE, PATTERN_PLACE)};
    return GrMaterialCreate(layers, GR_MATERIAL_NO_DEPTH_WRITE, SORT_ORDER);
}

HGrMaterial MakeWithBumps(const MapWater& water)
{
    constexpr uint32_t all = GR_ARG_TEXTURE_COLOR | GR_ARG_TEXTURE_ALPHA;
    const auto stage = [&](Texture texture, uint32_t args, uint32_t colorOp, uint32_t alphaOp, uint32_t place,
                           uint32_t flags = 0) -> GrMatPassStage
    {
        return {water.textures[texture].get(), args, colorOp, alphaOp, flags | GR_STAGE_TRANSFORM, FROM_POSITION,
                static_cast<int32_t>(place)};
    };
    const GrMatPassStage body[] = {stage(COLOR, all, GR_OP_REPLACE, GR_OP_REPLACE, BASE_PLACE),
                                   stage(BASE, GR_ARG_TEXTURE_COLOR, GR_OP_MULTIPLY, GR_STAGE_NONE, BASE_PLACE)};
    const GrMatPassStage mirrored[] = {
        stage(BUMPS, all, GR_STAGE_BUMP, GR_STAGE_BUMP, PATTERN_PLACE),
        stage(MIRROR, GR_ARG_TEXTURE_COLOR | GR_ARG_ALPHA_A, GR_OP_REPLACE, GR_OP_REPLACE, MIRROR_PLACE, ON_SCREEN)};
    const GrMatPass passes[] = {{GR_OP_BLEND, body}, {GR_OP_BLEND_INVERSE, mirrored}};
    return GrMaterialCreateEx(passes, GR_MATERIAL_NO_DEPTH_WRITE, SORT_ORDER);
}

HGrMaterial MakeWithShaders(const MapWater& water, std::span<const uint8_t> data, std::span<const Texture> order)
{
    constexpr uint32_t places[] = {BASE_PLACE, MIRROR_PLACE, PATTERN_PLACE, GLINT_PLACE};
    std::vector<HGrTexture> textures;
    for (const Texture texture : order)
        textures.push_back(water.textures[texture].get());
    return GrMaterialCreateFromData(data, textures, places);
}

// One for each frame of the waves, where a technique has them. The first tells whether the device can do it.
bool MakeMaterials(MapWater& water, uint32_t technique)
{
    water.materials.clear();
    const auto add = [&](HGrMaterial material)
    {
        water.materials.emplace_back(material);
        return material && (water.materials.size() > 1 || GrDevicePrepareMaterial(nullptr, material));
    };
    const std::span<const Texture> textures = TECHNIQUES[technique].Textures();
    switch (technique)
    {
    case WITH_GLINT:
        return add(MakeWithShaders(water, WATER_GLINT, textures));
    case WITH_RAMP:
        return add(MakeWithShaders(water, WATER_MIRROR, textures));
    case WITH_BUMPS:
        return add(MakeWithBumps(water));
    case WITH_FRAMES:
        return std::ranges::all_of(water.frames,
                                   [&](const Owned<HGrTexture>& frame) { return add(MakeWithFrame(water, frame)); });
    default:
        add(MakePlain(water));
        return true;
    }
}

void MakeFrames(MapWater& water)
{
    if (!water.frames.empty())
        return;
    if (water.frameNames.empty())
        water.frames.push_back(LoadOr(nullptr, GREY));     // all would be alike
    for (const char16_t* name : water.frameNames)
        water.frames.push_back(LoadOr(name, GREY));
}

bool Prepare(MapWater& water, uint32_t technique)
{
    const Technique& row = TECHNIQUES[technique];
    if ((GrDeviceGetSetting(nullptr, GR_SET_CAPS) & row.caps) != row.caps)
        return false;
    for (const Texture texture : row.Textures())
        MakeTexture(water, texture);
    if (row.hasFrames)
        MakeFrames(water);
    return (!row.Mirrors() || water.textures[MIRROR]) && MakeMaterials(water, technique);
}

void ReleaseUnused(MapWater& water)
{
    const Technique& used = TECHNIQUES[water.technique];
    for (uint32_t texture = 0; texture < TEXTURES; ++texture)
        if (std::ranges::find(used.Textures(), texture) == used.Textures().end())
            water.textures[texture].reset();
    if (!used.Mirrors())
        water.mirrorSize = {};
    if (!used.hasFrames)
        water.frames.clear();
}

uint32_t BestTechnique(const MapWater& water, const MapWaterLook& look)
{
    uint32_t technique = WantedTechnique(look);
    while (technique != PLAIN && water.forbidden >> technique & 1)
        --technique;
    return technique;
}

void MakeModel(MapWater& water)
{
    const Owned<HGrGeoset> disc = MakeDisc(water.radius);
    const HGrGeoset geoset = disc.get();
    const HGrMaterial material = water.CurrentMaterial();
    if (!geoset || !material)
        return;
    water.model.reset(GrModelCreate(std::span(&geoset, 1), std::span(&material, 1)));
    GrModelSetCategory(water.model.get(), CATEGORY);
}

// Chooses how the water is drawn, and makes what that needs.
void SelectTechnique(MapWater& water)
{
    if (BestTechnique(water, water.look) != water.technique || water.look.radius != water.radius)
        water.Release();
    water.radius = water.look.radius;
    if (water.model)
    {
        if (TECHNIQUES[water.technique].Mirrors() && MakeMirror(water))
        {
            MakeMaterials(water, water.technique);
            GrModelSetMaterialAll(water.model.get(), water.CurrentMaterial());
        }
        return;
    }
    // Without a screen nothing can be said about the device.
    if (!MirrorSize(water).width)
        return;
    while ((water.technique = BestTechnique(water, water.look)) != PLAIN && !Prepare(water, water.technique))
        water.forbidden |= 1u << water.technique;
    if (water.technique == PLAIN)
        Prepare(water, PLAIN);
    ReleaseUnused(water);
    MakeModel(water);
}

// --- Each frame ---

void MoveSurface(MapWater& water, float seconds)
{
    struct Swell
    {
        float period, height;
    };
    constexpr Swell swells[] = {{21.96f, 0.75f}, {6.73f, 0.5f}, {2.7f, 0.25f}};
    float height = 0;
    for (size_t i = 0; i < std::size(swells); ++i)
    {
        water.phases[i] = std::fmod(water.phases[i] + seconds * FULL_TURN / swells[i].period, FULL_TURN);
        height += swells[i].height * std::sin(water.phases[i]);
    }
    water.level = 2 * water.look.values[AMPLITUDE] * height - water.look.level;
}

// Textures repeat, so whole turns are left out.
Vec2 Scrolled(const Vec2& offset, const Vec2& way)
{
    return {std::fmod(offset.x + way.x, 1.0f), std::fmod(offset.y + way.y, 1.0f)};
}

void Animate(MapWater& water, float seconds)
{
    const auto& values = water.look.values;
    const HGrModel model = water.model.get();
    GrModelSetPartColor(model, 0, water.look.colors[1]);
    water.baseOffset = Scrolled(water.baseOffset, water.look.wind * (seconds * values[BASE_SPEED] * 0.01f));
    water.patternOffset = Scrolled(water.patternOffset, water.look.wind * (-seconds * values[PATTERN_SPEED] * 0.02f));
    if (water.technique == WITH_FRAMES && values[PATTERN_SCALE] != 0)
    {
        const HGrMaterial before = water.CurrentMaterial();
        water.framePhase = std::fmod(water.framePhase + seconds * FRAME_RATE, static_cast<float>(FRAMES));
        if (const HGrMaterial now = water.CurrentMaterial(); now != before)
            GrModelSetMaterialAll(model, now);
    }
}

void SetConstants(const MapWater& water, uint32_t sunColor)
{
    const auto& values = water.look.values;
    GrVector4 absorption = VectorOf(water.look.colors[0]);
    absorption.w = std::clamp(absorption.w, 1.0f / 255, 254.0f / 255);
    SetConstant("waterAbsorption", absorption);
    SetConstant("waterPattern", VectorOf(water.look.colors[1]));
    SetConstant("waterFresnel", {values[FRESNEL], values[FRESNEL], values[FRESNEL], values[FRESNEL]});
    const float bumps = values[BUMP_SCALE] * 0.02f;
    SetConstant("waterBumps", {bumps, bumps, bumps, bumps});
    if (water.technique != WITH_GLINT)
        return;
    const GrVector4 sun = VectorOf(sunColor);
    SetConstant("waterSpecularColor",
                {sun.x * values[SPECULAR], sun.y * values[SPECULAR], sun.z * values[SPECULAR], 1});
}

// --- Where the textures lie, for the current camera. It stands over the middle of the world, so the textures are moved
// --- by where the eye really is.

constexpr uint32_t ANY_MATRIX = GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM | GR_MATRIX_SHEARED;

void PlaceOnSurface(const MapWater& water, uint32_t place, const Vec2& offset, float scale, const Vec3& eye)
{
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {offset.x, offset.y, 0});
    GrTransScale(GR_TRANS_TEXTURE, scale);
    GrTransTranslate(GR_TRANS_TEXTURE, {eye.x, eye.y, 0});
    GrTransMultiplyInverse(GR_TRANS_TEXTURE);
    GrModelSetTextureTransform(water.model.get(), place);
}

// The picture lies around a direction, so wide that a slope of 1 is `scale` of it.
void PlaceOnScreen(const MapWater& water, uint32_t place, const Vec2& scale, const Vec2& middle)
{
    GrTransLoadMatrix(
        GR_TRANS_TEXTURE,
        {{{scale.x, 0, 0.5f - middle.x * scale.x, 0}, {0, scale.y, 0.5f - middle.y * scale.y, 0}, {0, 0, 1, 0}},
         ANY_MATRIX});
    GrModelSetTextureTransform(water.model.get(), place);
}

void PlaceGlint(const MapWater& water, const Vec3& eye)
{
    constexpr float far = 10;     // slopes, where there is nothing of it
    const Vec3 sun = Vec3{0, 0, eye.z} - water.sunDirection * water.radius;
    Vec3 mirrored = {sun.x, sun.y, 2 * water.level - sun.z};
    GrTransTransformPoints(GR_TRANS_VIEW, false, std::span(&mirrored, 1));
    const float size = water.look.values[GLINT_SIZE];
    const bool isSeen = size > 0 && mirrored.z > 0;
    const float scale = isSeen ? 1 / (2 * size) : 1;
    PlaceOnScreen(water, GLINT_PLACE, {scale, scale},
                  isSeen ? Vec2{mirrored.x / mirrored.z, mirrored.y / mirrored.z} : Vec2{far, far});
}
}

void MapWaterDestroy(MapWater* water)
{
    delete water;
}

OwnedWater MapWaterCreate()
{
    return OwnedWater(new MapWater);
}

OwnedWater MapWaterImport(std::span<const uint8_t> bytes, const MsNames& frames)
{
    OwnedWater water = MapWaterCreate();
    ByteReader in(bytes);
    if (const auto stored = in.Read<MapStoredWater>(); !bytes.empty())
        water->hasLargeMirror =
            !in.HasFailed() && stored.version == MapStoredWater().version && stored.hasLargeReflection;
    if (frames.Count() >= FRAMES)
        water->frameNames.assign(frames.begin(), frames.begin() + FRAMES);
    if (std::ranges::find(water->frameNames, nullptr) != water->frameNames.end())
        water->frameNames.clear();
    return water;
}

bool MapWaterUpdate(MapWater& water, const Vec3&, float seconds, const Vec3& sunDirection, uint32_t sunColor,
                    const MapWaterLook& look)
{
    water.look = look;
    water.sunDirection = sunDirection;
    MoveSurface(water, seconds);
    SelectTechnique(water);
    if (!water.IsVisible())
        return false;
    UpdateColorTexture(water);
    Animate(water, seconds);
    if (water.technique >= WITH_RAMP)
        SetConstants(water, sunColor);
    return TECHNIQUES[water.technique].Mirrors() && AlphaOf(look.colors[0]) && AlphaOf(look.colors[1]) != 0xFF;
}

void MapWaterSetBaseTextureName(MapWater& water, const char16_t* name)
{
    if (std::exchange(water.baseName, name) != name)
        water.Release();
}

void MapWaterSetBumpTextureName(MapWater& water, const char16_t* name)
{
    if (std::exchange(water.bumpName, name) != name)
        water.Release();
}

float MapWaterGetLevel(const MapWater& water)
{
    return water.level;
}

void MapWaterAddToRenderList(MapWater& water, const Vec3& eye, std::vector<HGrModel>& models)
{
    if (!water.IsVisible())
        return;
    const HGrModel model = water.model.get();
    const auto& values = water.look.values;
    GrTransPush(GR_TRANS_MODEL);
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransTranslate(GR_TRANS_MODEL, {0, 0, water.level});
    GrModelSetTransform(model, 0);
    GrTransPop(GR_TRANS_MODEL);

    GrTransPush(GR_TRANS_TEXTURE);
    PlaceOnSurface(water, BASE_PLACE, water.baseOffset, values[BASE_SCALE] * 0.00025f, eye);
    if (TECHNIQUES[water.technique].Mirrors())
    {
        // It was drawn from below, so up is down.
        const Vec2 slopes = GrTransGetProjectionSlopes();
        PlaceOnScreen(water, MIRROR_PLACE, {0.5f / slopes.x, 0.5f / slopes.y}, {});
        if (water.technique == WITH_FRAMES)
            PlaceOnSurface(water, PATTERN_PLACE, {}, values[PATTERN_SCALE] * 0.001f, eye);
        else
            PlaceOnSurface(water, PATTERN_PLACE, water.patternOffset, values[PATTERN_SCALE] * 0.0005f, eye);
    }
    if (water.technique == WITH_GLINT)
        PlaceGlint(water, eye);
    GrTransPop(GR_TRANS_TEXTURE);
    if (water.technique == WITH_BUMPS)
    {
        GrTransPush(GR_TRANS_BUMP);
        GrTransLoadIdentity(GR_TRANS_BUMP);
        GrTransScale(GR_TRANS_BUMP, std::clamp(values[BUMP_SCALE] * 0.04f, 0.0f, 1.0f));
        GrModelSetBumpTransform(model, PATTERN_PLACE);
        GrTransPop(GR_TRANS_BUMP);
    }
    models.push_back(model);
}

void MapWaterRenderReflection(MapWater& water, std::span<const HGrModel> models)
{
    const HGrTexture mirror = water.textures[MIRROR].get();
    if (!mirror)
        return;
    const GrPlane surface = {0, 0, -1, water.level + 1};     // and a little below it, for the waves
    GrDeviceSetRenderTarget(nullptr, mirror, WITH_DEPTH);
    GrDeviceSetClipPlanes(nullptr, std::span(&surface, 1));
    GrDeviceClear(nullptr, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, 0);
    GrDeviceRenderModels(nullptr, models);
    GrDeviceFlush(nullptr);
    GrDeviceSetClipPlanes(nullptr, {});
    GrDeviceSetRenderTarget(nullptr, nullptr, WITH_DEPTH);
}
