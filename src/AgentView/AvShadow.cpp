#include "AgentView/AvShadow.h"

#include "AgentView/AvCharInt.h"
#include "AgentView/AvFiles.h"
#include "Base/rtl/Color.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t KEY = HandleKey("shad");
constexpr uint32_t NO_TEXTURE = UINT32_MAX;
constexpr uint32_t TEXTURES[SHADOW_QUALITIES] = {0, 0, 1, 9};
constexpr ImgSize TEXTURE_SIZE = {128, 128}, WORK_SIZE = {256, 256};

// What is larger has a blob for ever.
constexpr float LARGEST_RADIUS = 150, LARGEST_HEIGHT = 200;
constexpr float BLOB_SIZE = 0.75f;     // of the radius

constexpr float LOWEST_SUN = 0.69813174f, HIGHEST_SUN = 1.4835299f;     // 40 and 85 degrees
constexpr float SUN_DISTANCE = 12500;
constexpr float CHANGE_SECONDS = 0.25f;     // to fade, and to come back
constexpr float FADE_START = 1000;          // from the eye
constexpr float DEEPEST = 0.75f;            // how much of the light around is left in a shadow

// A silhouette has room to grow, and shrinks when it didn't need it for so many frames.
constexpr float ROOM = 10;
constexpr uint32_t SHRINK_FRAMES = 500;

constexpr Rect WHOLE = {-1, -1, 1, 1};     // of a texture that is drawn to
constexpr uint32_t LAYER_FLAGS = uint32_t{MAP_OVERLAY_TINTED} | MAP_OVERLAY_DARKENS;
constexpr Vec2 NORTH = {0, 1};
constexpr float AT_ONCE = 1e-3f;     // seconds

struct Extent
{
    float radius = 0, height = 0;
};

// Between 0 and 1, at so much a second.
struct Fader
{
    float value = 1, rate = 0;

    bool IsMoving() const { return rate != 0; }
    void Step(float seconds)
    {
        value = std::clamp(value + rate * seconds, 0.0f, 1.0f);
        if (value == (rate > 0 ? 1 : 0))
            rate = 0;
    }
};
}

class AvShadow : public HandleObject
{
public:
    ~AvShadow() override;

    Owned<HMapOverlay> overlay;
    Vec3 position;
    uint32_t texture = NO_TEXTURE;     // of a silhouette
    bool isViewAgent = false;
    float order = 0;         // the least first
    float strength = -1;     // that is shown, and the depth that it was reckoned from
    std::array<float, 3> depth{};
    Fader life, change;     // it vanishes with somebody, and while it changes from one kind to the other
    bool mustResize = true;
    Extent size;             // of the silhouette's frame on the ground
    Extent largest;          // that was seen since it changed
    uint32_t frames = 0;     // since then

    bool IsBlob() const { return texture == NO_TEXTURE; }
};

namespace
{
struct State
{
    bool isRunning = false;
    float sine = 0, cosine = 0;     // of the sun's angle
    Owned<HGrTexture> blob, work;
    Owned<HGrModel> quad;                        // all that was drawn into the work texture
    std::vector<Owned<HGrTexture>> textures;     // of silhouettes
    std::vector<uint32_t> unused;                // of them
    size_t reserved = 0;                         // for shadows that are changing
    std::vector<AvShadow*> shadows, changing;
    std::array<float, 3> depth{};     // of all shadows, in red, green and blue
    std::vector<HGrModel> models;
};
State s_state;
uint32_t s_quality = SHADOW_QUALITIES - 1;     // lasts from map to map

AvShadow* Get(HShadow shadow)
{
    return HandleGetObject(shadow, KEY);
}

// --- Textures ---

HGrTexture TextureOf(const AvShadow& shadow)
{
    return shadow.IsBlob() ? s_state.blob.get() : s_state.textures[shadow.texture].get();
}

void GiveTextureBack(AvShadow& shadow)
{
    if (!shadow.IsBlob())
        s_state.unused.push_back(std::exchange(shadow.texture, NO_TEXTURE));
}

void TakeTexture(AvShadow& shadow)
{
    if (s_state.unused.empty())
        return;
    shadow.texture = s_state.unused.back();
    s_state.unused.pop_back();
}

void ShowTexture(const AvShadow& shadow)
{
    if (shadow.overlay)
        MapOverlaySetTexture(shadow.overlay.get(), 0, TextureOf(shadow));
}

void MakeWorkTarget()
{
    s_state.work.reset(GrTextureCreateRenderTarget(WORK_SIZE, false));
    const GrMatLayer layer = {s_state.work.get()};
    const Owned<HGrMaterial> material(
        GrMaterialCreate(std::span(&layer, 1), uint32_t{GR_MATERIAL_OVERLAY} | GR_MATERIAL_TWO_SIDED));
    s_state.quad.reset(GrBuildQuadModel(WHOLE, GrBuildTexture::ONCE, 0.5f, material.get()));
    GrModelSetTransform(s_state.quad.get(), 0, GR_MATRIX_IDENTITY);
}

void MakeTextures()
{
    s_state.textures.clear();
    s_state.unused.clear();
    s_state.work.reset();
    s_state.quad.reset();
    const uint32_t count = GrDeviceGetSetting(nullptr, GR_SET_CAPS) & DDI_CAP_TARGETS ? TEXTURES[s_quality] : 0;
    if (!count)
        return;
    MakeWorkTarget();
    std::vector<HGrTexture> made;
    for (uint32_t i = 0; i < count; ++i)
    {
        s_state.unused.push_back(i);
        s_state.textures.emplace_back(GrTextureCreateRenderTarget(TEXTURE_SIZE, false));
        made.push_back(s_state.textures.back().get());
    }
    s_state.reserved = count;     // until somebody has found out who is nearest
    GrDeviceTouchTextures(nullptr, made);
}

// --- Who has a silhouette ---

void SortByDistance(const Vec3& centre)
{
    for (AvShadow* shadow : s_state.shadows)
        shadow->order = shadow->isViewAgent ? -1 : Vec3LengthSquared(shadow->position - centre);
    const size_t first = std::min(s_state.textures.size(), s_state.shadows.size());
    std::ranges::partial_sort(s_state.shadows, s_state.shadows.begin() + static_cast<ptrdiff_t>(first), {},
                              &AvShadow::order);
}

void CancelChanges()
{
    for (AvShadow* shadow : s_state.changing)
        shadow->change = {};
    s_state.changing.clear();
}

// The player's own view has changed: nobody sees how shadows change places.
void ChangeAtOnce(const Vec3& centre)
{
    CancelChanges();
    SortByDistance(centre);
    const size_t count = s_state.textures.size();
    const auto change = [&](bool takes)
    {
        for (size_t i = 0; i < s_state.shadows.size(); ++i)
        {
            AvShadow& shadow = *s_state.shadows[i];
            if (shadow.IsBlob() != takes || (i < count) != takes)
                continue;
            takes ? TakeTexture(shadow) : GiveTextureBack(shadow);
            shadow.mustResize = true;
            ShowTexture(shadow);
        }
    };
    change(false);
    change(true);
}

// --- Blobs ---

void SetBlobSize(AvShadow& shadow, HModel model)
{
    const float radius =
        std::min(ModelGetScale(model) * ModelGetBoundingCylinder(model, MODEL_CYLINDER_SELECTION).radius * BLOB_SIZE,
                 LARGEST_RADIUS);
    const MapOverlayLayer layer = {s_state.blob.get(), LAYER_FLAGS};
    if (shadow.overlay)
        MapOverlaySetSize(shadow.overlay.get(), radius);
    else
        shadow.overlay.reset(MapOverlayCreate(radius, std::span(&layer, 1)));
}

// --- Silhouettes. The sun stands in the west. ---

// Makes room for what the models are now.
void FitSilhouette(AvShadow& shadow)
{
    const GrModelsCylinder bounds = GrBoundModelsCylinder(s_state.models, {shadow.position.x, shadow.position.y});
    const Extent now = {std::min(bounds.radius, LARGEST_RADIUS),
                        std::clamp(shadow.position.z - bounds.z0, 0.0f, LARGEST_HEIGHT)};
    if (std::exchange(shadow.mustResize, false))
        shadow.size = {};
    if (now.radius > shadow.size.radius || now.height > shadow.size.height)
    {
        if (now.radius > shadow.size.radius)
            shadow.size.radius = now.radius + ROOM;
        if (now.height > shadow.size.height)
            shadow.size.height = now.height + ROOM;
    }
    else
    {
        shadow.largest = {std::max(shadow.largest.radius, now.radius), std::max(shadow.largest.height, now.height)};
        if (++shadow.frames < SHRINK_FRAMES)
            return;
        shadow.size = shadow.largest;
    }
    shadow.largest = {};
    shadow.frames = 0;
    const float radius = shadow.size.radius;
    if (!(radius > 0))
        return;
    const Rect rect = {-radius, -radius, radius + shadow.size.height * s_state.cosine / s_state.sine, radius};
    const MapOverlayLayer layer = {TextureOf(shadow), LAYER_FLAGS};
    if (shadow.overlay)
        MapOverlaySetRect(shadow.overlay.get(), rect);
    else
        shadow.overlay.reset(MapOverlayCreateRect(rect, std::span(&layer, 1)));
}

void DrawSilhouette(const AvShadow& shadow)
{
    constexpr float RIM = 0.01015625f;     // stays free, or the edge would be stretched over the ground
    const auto& [radius, height] = shadow.size;
    const Vec3 middle = shadow.position - Vec3{0, 0, height / 2};
    const float halfLength = s_state.cosine * height / 2 + s_state.sine * radius;
    GrTransPush(GR_TRANS_PROJECTION);
    GrTransPush(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransOrtho(GR_TRANS_PROJECTION, {-halfLength, -radius, halfLength, radius}, 2 * SUN_DISTANCE);
    GrTransLookAt(GR_TRANS_VIEW, middle - Vec3{s_state.cosine, 0, s_state.sine} * SUN_DISTANCE, middle, {0, 1, 0});
    GrModelBindCurrentViewMany(s_state.models);
    GrDeviceFlush(nullptr);     // targets change only between batches
    GrDeviceSetRenderTarget(nullptr, s_state.work.get(), 0);
    GrDeviceClear(nullptr, DDI_CLEAR_TARGET, 0);
    GrDeviceSetViewport(nullptr, {RIM, RIM, 1 - RIM, 1 - RIM});
    GrDeviceRenderModels(nullptr, s_state.models, GR_RENDER_KEEP_DEPTHS);
    GrDeviceFlush(nullptr);

    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransOrtho(GR_TRANS_PROJECTION, WHOLE, 1);
    const HGrModel quad = s_state.quad.get();
    GrModelBindCurrentView(quad);
    GrDeviceSetRenderTarget(nullptr, TextureOf(shadow), 0);
    GrDeviceSetViewport(nullptr, {0, 0, 1, 1});
    GrDeviceRenderModels(nullptr, std::span(&quad, 1), GR_RENDER_KEEP_DEPTHS);
    GrDeviceFlush(nullptr);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);
}

// --- Colour ---

// What a shadow takes away at most: all but a part of the light that comes from everywhere.
std::array<float, 3> FindDepth()
{
    const EnvLightValues light = MapGetLightValues();
    const auto [red, green, blue, alpha] = ColorFromArgb(light.sun);
    const float sun = (0.212671f * red + 0.71516f * green + 0.072169f * blue) * light.sunIntensity;
    const float left = std::clamp(1 - sun + light.ambientIntensity, 0.0f, DEEPEST);
    const std::array<float, 4> around = ColorFromArgb(light.ambient);
    return {1 - left * around[0], 1 - left * around[1], 1 - left * around[2]};
}

void ShowStrength(AvShadow& shadow, float strength)
{
    if (!shadow.overlay || (shadow.strength == strength && shadow.depth == s_state.depth))
        return;
    shadow.strength = strength;
    shadow.depth = s_state.depth;
    uint32_t color = 0xFF;
    for (const float part : s_state.depth)
        color = color << 8 | static_cast<uint32_t>(std::lround(255 * part * strength));
    MapOverlaySetColor(shadow.overlay.get(), color);
}
}

AvShadow::~AvShadow()
{
    GiveTextureBack(*this);
    std::erase(s_state.shadows, this);
    std::erase(s_state.changing, this);
}

HShadow AvShadowCreate(HModel model, const Vec3& position, bool isViewAgent)
{
    auto* shadow = new AvShadow;
    shadow->position = position;
    shadow->isViewAgent = isViewAgent;
    const ModelCylinder body = ModelGetBoundingCylinder(model);
    const float scale = ModelGetScale(model);
    const bool isLarge = scale * body.radius >= LARGEST_RADIUS || scale * (body.top - body.bottom) >= LARGEST_HEIGHT;
    if (!isLarge && s_state.unused.size() > s_state.reserved)
        TakeTexture(*shadow);
    if (!isLarge)
        s_state.shadows.push_back(shadow);
    if (!isLarge && isViewAgent)
        ChangeAtOnce(position);
    return HandleCreate(shadow, "HShadow", KEY);
}

bool AvShadowUpdate(HShadow handle, HModel model, const ShadowFrame& frame)
{
    AvShadow* shadow = Get(handle);
    if (!shadow)
        return false;
    shadow->position = frame.position;
    shadow->life.Step(frame.seconds);
    shadow->change.Step(frame.seconds);
    const float nearness = std::clamp((SHADOW_RANGE - frame.distance) / (SHADOW_RANGE - FADE_START), 0.0f, 1.0f);
    const float strength = std::min({nearness, shadow->life.value, shadow->change.value});
    if (strength == 0)
    {
        ShowStrength(*shadow, 0);
        return false;
    }
    const PathPos place = {frame.position.x, frame.position.y, frame.plane};
    if (shadow->IsBlob())
    {
        if (std::exchange(shadow->mustResize, false))
            SetBlobSize(*shadow, model);
        ShowStrength(*shadow, strength);
        MapOverlayUpdate(shadow->overlay.get(), place, NORTH);
        return false;
    }

    // Within the fog everything is white.
    constexpr uint32_t WHITE = 0xFFFFFFFF;
    constexpr float NEAREST = 1.0f / 1024;
    GrDevicePushFog(nullptr);
    GrDeviceSetFog(nullptr, WHITE, NEAREST, 1 + NEAREST);
    GrDeviceSetHaze(nullptr, 0, 0);
    s_state.models.clear();
    ModelAnimate(model, &s_state.models, frame.modelSeconds,
                 uint32_t{MODEL_ANIMATE_SAME_DETAIL} | MODEL_ANIMATE_NO_PARTICLES);
    if (!s_state.models.empty())     // its textures may still come
        FitSilhouette(*shadow);
    ShowStrength(*shadow, strength);
    if (shadow->overlay && shadow->size.radius > 0)
    {
        MapOverlayUpdate(shadow->overlay.get(), place, NORTH);
        DrawSilhouette(*shadow);
    }
    GrDevicePopFog(nullptr);
    return true;
}

void AvShadowFadeOut(HShadow handle, float seconds)
{
    if (AvShadow* shadow = Get(handle))
        shadow->life = {1, seconds > 0 ? -1 / seconds : 0};
}

// --- Quality ---

uint32_t AvShadowGetQuality()
{
    return s_quality;
}

void AvShadowSetQuality(uint32_t quality)
{
    if (quality == s_quality || !ED_CHECK(quality < SHADOW_QUALITIES))
        return;
    const uint32_t former = std::exchange(s_quality, quality);
    if (!s_state.isRunning || TEXTURES[former] == TEXTURES[quality])
        return;
    for (AvShadow* shadow : s_state.shadows)
        if (!shadow->IsBlob())
        {
            GiveTextureBack(*shadow);
            shadow->mustResize = true;
            ShowTexture(*shadow);
        }
    MakeTextures();
    ChangeAtOnce(AvManagerGetViewPoint());     // a picture of the screen has them for one frame only
}

// --- Each frame ---

void AvShadowUpdatePriorities()
{
    s_state.depth = FindDepth();
    if (!s_state.changing.empty() || s_state.shadows.empty())
        return;
    SortByDistance(AvManagerGetViewPoint());
    s_state.reserved = 0;
    for (size_t i = 0; i < s_state.shadows.size(); ++i)
    {
        AvShadow& shadow = *s_state.shadows[i];
        const bool gets = i < s_state.textures.size();
        if (gets != shadow.IsBlob())
            continue;
        s_state.reserved += gets;
        shadow.change.rate = -1 / CHANGE_SECONDS;
        s_state.changing.push_back(&shadow);
    }
}

void AvShadowApplyPending()
{
    if (s_state.changing.empty() || s_state.changing.front()->change.IsMoving())
        return;
    std::vector<AvShadow*> wanting;
    for (AvShadow* shadow : s_state.changing)
    {
        if (shadow->IsBlob())
            wanting.push_back(shadow);
        GiveTextureBack(*shadow);
    }
    for (AvShadow* shadow : wanting)
        TakeTexture(*shadow);
    for (AvShadow* shadow : s_state.changing)
    {
        shadow->mustResize = true;
        shadow->change = {0, 1 / CHANGE_SECONDS};
        ShowTexture(*shadow);
    }
    s_state.changing.clear();
    s_state.reserved = 0;
}

void AvShadowStartup()
{
    const float angle = std::clamp(MapGetLightValues().sunAngle, LOWEST_SUN, HIGHEST_SUN);
    s_state.sine = std::sin(angle);
    s_state.cosine = std::cos(angle);
    s_state.blob.reset(GrTextureLoad(FILE_BLOB_SHADOW, GR_TEX_ONE_LEVEL));
    s_state.isRunning = true;
    MakeTextures();
}

void AvShadowShutdown()
{
    CancelChanges();
    s_state = {};
}

// --- Of characters ---

bool CharView::UpdateShadow(bool isCulled, float seconds)
{
    const float distance = std::sqrt(Vec3LengthSquared(position - AvManagerGetCamera().eye));
    const bool hasOne = s_quality > 0 && !isCulled && distance < SHADOW_RANGE && !HasFlag(AV_NO_GROUND) && Opacity() &&
                        m_castsShadow && !(data.stateFlags & CHAR_POSES);
    if (!hasOne)
    {
        m_shadow.reset();
        return false;
    }
    if (!m_shadow)
    {
        m_shadow.reset(AvShadowCreate(model.get(), position, isViewAgent));
        if (m_isShadowGone)
            AvShadowFadeOut(m_shadow.get(), AT_ONCE);
    }
    return AvShadowUpdate(m_shadow.get(), model.get(), {position, plane, seconds, seconds * animScale, distance});
}

void CharView::FadeShadow(float seconds)
{
    m_isShadowGone = seconds > 0;
    AvShadowFadeOut(m_shadow.get(), seconds);
}
