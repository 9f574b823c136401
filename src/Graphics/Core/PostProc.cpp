#include "Graphics/Core/PostProc.h"

#include "Base/rtl/Color.h"
#include "Base/rtl/Math.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"

#include <array>
#include <cmath>

#include "Materials/PostProc.inc"

namespace
{
constexpr float BARELY_SEEN = 1.0f / 512;
constexpr float NEARLY_FULL = 0.98f;
constexpr float PI = 3.14159265f;

constexpr uint32_t NEVER = ~0u;     // for reset counts

enum Effect : uint32_t
{
    GLOW = 1,
    WAVES = 2,
    MOTION_BLUR = 4,
    TINT = 8
};

// --- Values that follow their targets ---

template <size_t N>
using Values = std::array<float, N>;

template <size_t N>
struct Smooth
{
    Smooth()
    {
        for (SmoothValue& value : parts)
            value.smoothTime = 1;
    }
    void Update(float seconds)
    {
        for (SmoothValue& value : parts)
            SmoothValueUpdate(value, seconds);
    }
    void SetTarget(const Values<N>& target)
    {
        for (size_t i = 0; i < N; ++i)
            parts[i].target = target[i];
    }
    void SetCurrent(const Values<N>& current)
    {
        for (size_t i = 0; i < N; ++i)
            parts[i].current = current[i];
    }
    float operator[](size_t i) const { return parts[i].current; }

    // On the way from a base to the current values.
    Values<N> Blend(const Values<N>& base, float strength) const
    {
        Values<N> blend;
        for (size_t i = 0; i < N; ++i)
            blend[i] = base[i] + (parts[i].current - base[i]) * strength;
        return blend;
    }

    SmoothValue parts[N];
};

Values<3> ColorOf(uint32_t argb)
{
    const auto [red, green, blue, alpha] = ColorFromArgb(argb);
    return {red, green, blue};
}

struct Look
{
    float glow = 0;
    Values<2> motionBlur = {0, 1};     // amount, zoom
    Values<2> tint = {0, 1};           // amount, saturation
    Values<3> tintColor = {1, 1, 1};
};

// --- Render targets ---

enum Target : uint32_t
{
    BACK_BUFFER = 0,
    QUARTER_A = 1,
    QUARTER_B = 2,
    SCENE = POSTPROC_SCENE,
    TARGETS = 5
};
constexpr Target USED_TARGETS[] = {SCENE, QUARTER_A, QUARTER_B};

class Targets
{
public:
    bool Ensure();
    void Free();
    void Retry() { m_hasFailed = false; }

    void Select(Target target, bool flag);
    void Restore();

    HGrTexture Texture(uint32_t target) const { return target < TARGETS ? m_textures[target] : nullptr; }
    ImgSize Size(Target target) const
    {
        const bool isQuarter = target == QUARTER_A || target == QUARTER_B;
        return isQuarter ? ImgSize{std::max(m_size.width >> 2, 1u), std::max(m_size.height >> 2, 1u)} : m_size;
    }

private:
    bool Make();
    bool Test() const;

    bool m_hasFailed = false;
    ImgSize m_size = {};     // of the back buffer
    HGrTexture m_textures[TARGETS] = {};
    uint32_t m_resetCount = NEVER;     // when they were last tested
    Target m_current = BACK_BUFFER;
};

bool Targets::Ensure()
{
    if (!ED_CHECK(m_current == BACK_BUFFER) || m_hasFailed)
        return false;
    const uint32_t resetCount = GrDeviceGetResetCount(nullptr);
    const ImgSize size = {GrDeviceGetSetting(nullptr, GR_SET_WIDTH), GrDeviceGetSetting(nullptr, GR_SET_HEIGHT)};
    if (size == m_size && m_textures[SCENE] && (resetCount == m_resetCount || Test()))
    {
        m_resetCount = resetCount;
        return true;
    }
    m_size = size;
    if (size.width == 0 || size.height == 0)
        return false;
    if (!Make() || !Test())
    {
        Free();
        m_hasFailed = true;
        return false;
    }
    GrDeviceReset(nullptr);
    m_resetCount = GrDeviceGetResetCount(nullptr);
    return true;
}

bool Targets::Make()
{
    for (const Target target : USED_TARGETS)
    {
        HGrTexture& texture = m_textures[target];
        if (texture)
            GrTextureSetRenderTargetSize(texture, Size(target), IMG_XRGB_8888);
        else if (texture = GrTextureCreateRenderTargetEx(Size(target), IMG_XRGB_8888, true); !texture)
            return false;
    }
    return true;
}

// Whether the device takes them.
bool Targets::Test() const
{
    bool works = true;
    for (const Target target : USED_TARGETS)
    {
        GrDeviceFlush(nullptr);
        GrDeviceSetRenderTarget(nullptr, m_textures[target], 0);
        works = GrDeviceFlush(nullptr);
        if (!works)
            break;
    }
    GrDeviceSetRenderTarget(nullptr, nullptr, 1);
    return works;
}

void Targets::Free()
{
    for (HGrTexture& texture : m_textures)
        HandleCloseSafe(std::exchange(texture, nullptr));
    m_size = {};
    m_resetCount = NEVER;
}

void Targets::Select(Target target, bool flag)
{
    if (target == m_current)
        return;
    GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, m_textures[target], flag || target == BACK_BUFFER);
    m_current = target;
}

void Targets::Restore()
{
    if (m_current != BACK_BUFFER)
        GrDeviceSetRenderTarget(nullptr, nullptr, 1);
    m_current = BACK_BUFFER;
}

// --- Passes: full-screen models that are made when they are first drawn ---

struct Pass
{
    std::span<const uint8_t> material;
    uint32_t slot;     // final passes share one, as a frame has but one of them
    uint32_t textureCount = 1;
    bool isGrid = false;
};
constexpr uint32_t SLOTS = 7;
constexpr Pass COPY = {POST_COPY, 0};
constexpr Pass DOWNSAMPLE = {POST_DOWNSAMPLE, 1};
constexpr Pass BLUR_ACROSS = {POST_BLUR_ACROSS, 2};
constexpr Pass BLUR_DOWN = {POST_BLUR_DOWN, 3};
constexpr Pass BLEND_PREVIOUS = {POST_MOTION_BLUR, 4};
constexpr Pass FINAL_GLOW = {POST_BLOOM, 5, 2};
constexpr Pass FINAL_SCREEN = {POST_BLOOM_SCREEN, 5, 2};
constexpr Pass FINAL_SATURATION = {POST_BLOOM_SATURATION, 5, 2};
constexpr Pass FINAL_TINT = {POST_BLOOM_TINT, 5, 2};
constexpr Pass FINAL_WAVES = {POST_BLOOM_TINT_WAVES, 6, 2, true};

// Changes the transform stacks, and puts them back.
template <typename Work>
void WithPlainTransforms(Work&& work)
{
    constexpr GrTransStack STACKS[] = {GR_TRANS_MODEL, GR_TRANS_VIEW, GR_TRANS_PROJECTION};
    for (const GrTransStack stack : STACKS)
    {
        GrTransPush(stack);
        GrTransLoadIdentity(stack);
    }
    work();
    for (const GrTransStack stack : STACKS)
        GrTransPop(stack);
}

// A grid of squares over the unit square.
HGrGeoset MakeGrid(uint32_t side)
{
    Array<Vec3> vertices;
    Array<uint16_t> indices;
    const float step = 1 / static_cast<float>(side - 1);
    for (uint32_t row = 0; row < side; ++row)
        for (uint32_t column = 0; column < side; ++column)
        {
            vertices.Append({static_cast<float>(column) * step, static_cast<float>(row) * step, 0});
            if (row + 1 == side || column + 1 == side)
                continue;
            const uint32_t first = row * side + column;
            for (const uint32_t corner : {first, first + 1, first + side, first + side, first + 1, first + side + 1})
                indices.Add(static_cast<uint16_t>(corner));
        }
    return GrGeosetCreate(static_cast<uint32_t>(vertices.Count()), GR_FVF_POSITION, vertices.Data(),
                          static_cast<uint32_t>(indices.Count()), indices.Data());
}

class Passes
{
public:
    // Null when its material can't be made.
    HGrModel Get(const Pass& pass, HGrTexture first, HGrTexture second);
    void Free();

private:
    struct Slot
    {
        const uint8_t* material;
        HGrTexture textures[2];
        HGrModel model;
    };

    static constexpr uint32_t GRID_SIDE = 40;

    Slot m_slots[SLOTS] = {};
    HGrGeoset m_square = nullptr;
    HGrGeoset m_grid = nullptr;
};

HGrModel Passes::Get(const Pass& pass, HGrTexture first, HGrTexture second)
{
    Slot& slot = m_slots[pass.slot];
    if (slot.model && slot.material == pass.material.data() && slot.textures[0] == first && slot.textures[1] == second)
        return slot.model;

    const HGrTexture textures[] = {first, second};
    const HGrMaterial material =
        GrMaterialCreateFromData(pass.material, std::span(textures).first(pass.textureCount), {}, GR_MATERIAL_OVERLAY);
    if (!material)
        return nullptr;
    if (slot.model)
        GrModelSetMaterialAll(slot.model, material);
    else
    {
        HGrGeoset& geoset = pass.isGrid ? m_grid : m_square;
        if (!geoset)
            geoset = MakeGrid(pass.isGrid ? GRID_SIDE : 2);
        slot.model = GrModelCreate({&geoset, 1}, {&material, 1});
        WithPlainTransforms(
            [&]
            {
                GrModelSetTransform(slot.model, 0);
                GrModelBindCurrentView(slot.model);
            });
    }
    HandleClose(material);
    slot.material = pass.material.data();
    slot.textures[0] = first;
    slot.textures[1] = second;
    return slot.model;
}

void Passes::Free()
{
    for (Slot& slot : m_slots)
        HandleCloseSafe(std::exchange(slot, {}).model);
    HandleCloseSafe(std::exchange(m_square, nullptr));
    HandleCloseSafe(std::exchange(m_grid, nullptr));
}

// --- Everything together ---

struct Constants
{
    GrMatConst glow = GrMatConstDefineVector("BloomAmount");
    GrMatConst blur = GrMatConstDefineVector("BlurParams");
    GrMatConst waves = GrMatConstDefineVector("DistortAFT");
    GrMatConst motionBlur = GrMatConstDefineVector("MotionBlur");
    GrMatConst levels = GrMatConstDefineVector("Levels");     // this and the last one are for materials alone
    GrMatConst saturation = GrMatConstDefineVector("PostProcSaturation");
    GrMatConst texel = GrMatConstDefineVector("ScreenDimsInv");
    GrMatConst tint = GrMatConstDefineVector("PostProcTintColor");
    GrMatConst tintComplement = GrMatConstDefineVector("PostProcTintColorComp");
    GrMatConst transfer = GrMatConstDefineVector("TransferAmount");
};

class PostProc
{
public:
    void Enable();
    void Disable();
    void Reset();
    void Fade(float strength, float seconds);
    void Update(float seconds);
    void Render(std::vector<HGrModel>& scene, const std::vector<HGrModel>* overlay, bool clears, uint32_t argb);

    // True when the effect was not requested yet.
    bool Request(Effect effect)
    {
        const bool isNew = !(m_requested & effect);
        m_requested |= effect;
        return isNew;
    }

    bool isEnabled = false;
    PostProcMode mode = PostProcMode::NORMAL;
    Look base;
    Smooth<1> glow;
    Smooth<3> waves;     // amplitude, frequency, phase speed
    float phase = 0;
    Smooth<2> motionBlur;
    Smooth<2> tint;
    Smooth<3> tintColor;
    Targets targets;

private:
    float Master() const { return m_master[0]; }
    void UpdateLook(float seconds);
    bool EnsureTargets();
    uint32_t FindEffects(bool hasOverlay);
    void RenderPlain(std::vector<HGrModel>& scene, uint32_t clearFlags, uint32_t argb);
    void RenderScene(std::span<const HGrModel> scene, uint32_t effects, uint32_t clearFlags, uint32_t argb);
    void AddGlowQuad(std::vector<HGrModel>& scene);
    void MakeGlowQuad();

    void SetConstant(GrMatConst constant, const GrVector4& value) { GrDeviceSetConstant(nullptr, constant, value); }
    void SetTexel(Target source);
    void Draw(const Pass& pass, Target to, Target from, Target second = BACK_BUFFER);
    void Blur();
    void Finish(uint32_t effects);

    bool m_isSupported = false;
    uint32_t m_requested = 0;     // Effect
    uint32_t m_active = 0;        // in this frame
    Smooth<1> m_master;
    Look m_look;     // of this frame
    Passes m_passes;
    uint32_t m_sceneReset = NEVER;     // the device's reset count when the scene's target got the frame before
    HGrModel m_glowQuad = nullptr;
    Constants m_constants;
};

PostProc& Get()
{
    static PostProc& postProc = *new PostProc;
    return postProc;
}

void PostProc::Enable()
{
    constexpr uint32_t LEAST_MEMORY = 0x2000000;
    constexpr uint32_t NEEDED = DDI_CAP_TARGETS | DDI_CAP_ANY_SIZE;
    const uint32_t caps = GrDeviceGetSetting(nullptr, GR_SET_CAPS);
    m_isSupported = (caps & (NEEDED | DDI_CAP_DIRECT3D_8)) == NEEDED &&
                    GrDeviceGetSetting(nullptr, GR_SET_VIDEO_MEMORY) >= LEAST_MEMORY;
    if (m_isSupported)
    {
        targets.Retry();
        EnsureTargets();
    }
    isEnabled = true;
}

void PostProc::Disable()
{
    m_passes.Free();
    targets.Free();
    HandleCloseSafe(std::exchange(m_glowQuad, nullptr));
    Reset();
    isEnabled = m_isSupported = false;
}

void PostProc::Reset()
{
    mode = PostProcMode::NORMAL;
    base = {};
    m_requested = 0;
    m_master.SetTarget({0});
    m_master.SetCurrent({0});
}

void PostProc::Fade(float strength, float seconds)
{
    SmoothValue& master = m_master.parts[0];
    master.target = strength;
    if (seconds > 0)
        master.smoothTime = seconds;
    else
    {
        master.current = strength;
        master.velocity = 0;     // else an earlier fade would carry it away again
    }
}

void PostProc::Update(float seconds)
{
    m_master.Update(seconds);
    m_look = base;
    if (Master() <= BARELY_SEEN && m_master.parts[0].target <= 0)
        m_requested = 0;
    else
        UpdateLook(seconds);

    m_active = 0;
    if (m_look.glow > BARELY_SEEN)
        m_active |= GLOW;
    if (m_look.motionBlur[0] > BARELY_SEEN)
        m_active |= MOTION_BLUR;
    if (m_look.tint[0] > BARELY_SEEN || m_look.tint[1] < NEARLY_FULL)
        m_active |= TINT;
}

void PostProc::UpdateLook(float seconds)
{
    m_master.Update(seconds);     // twice a frame while there are effects: fades are made for that
    const float strength = Master();
    if (m_requested & WAVES)
    {
        waves.Update(seconds);
        phase += waves[2] * seconds;
    }
    if (m_requested & GLOW)
    {
        glow.Update(seconds);
        m_look.glow = glow.Blend({base.glow}, strength)[0];
    }
    if (m_requested & MOTION_BLUR)
    {
        motionBlur.Update(seconds);
        m_look.motionBlur = motionBlur.Blend(base.motionBlur, strength);
    }
    if (m_requested & TINT)
    {
        tint.Update(seconds);
        tintColor.Update(seconds);
        m_look.tint = tint.Blend(base.tint, strength);
        m_look.tintColor = tintColor.Blend(base.tintColor, strength);
    }
}

// --- Drawing ---

bool IsDebugged()
{
    return GrDeviceGetDebugMode(nullptr) > 1;
}

bool PostProc::EnsureTargets()
{
    if (targets.Ensure())
        return true;
    m_passes.Free();     // their materials would keep the textures of targets that are gone
    return false;
}

uint32_t PostProc::FindEffects(bool hasOverlay)
{
    // Waves are never drawn by themselves: in a frame's effects, their bit says that there is an overlay.
    const uint32_t effects = m_active | (hasOverlay ? uint32_t{WAVES} : 0);
    const bool isPossible = m_isSupported && effects && !IsDebugged() &&
                            GrDeviceGetSetting(nullptr, GR_SET_SHADER_QUALITY) && EnsureTargets();
    return isPossible ? effects : 0;
}

void PostProc::Render(std::vector<HGrModel>& scene, const std::vector<HGrModel>* overlay, bool clears, uint32_t argb)
{
    const bool hasOverlay = overlay && !overlay->empty();
    const uint32_t effects = FindEffects(hasOverlay);
    const uint32_t clearFlags = DDI_CLEAR_DEPTH | (clears ? uint32_t{DDI_CLEAR_TARGET} : 0);
    if (!effects)
        return RenderPlain(scene, clearFlags, argb);

    RenderScene(scene, effects, clearFlags, argb);
    if (effects & (GLOW | TINT))
    {
        Blur();
        Finish(effects);
    }
    else if (effects & WAVES)
    {
        SetTexel(SCENE);
        Draw(COPY, BACK_BUFFER, SCENE);
    }
    targets.Restore();
    m_sceneReset = GrDeviceGetResetCount(nullptr);
    if (hasOverlay)
    {
        GrDeviceRenderModels(nullptr, *overlay, GR_RENDER_LAST_BUCKET);
        GrDeviceFlush(nullptr);
    }
}

void PostProc::RenderPlain(std::vector<HGrModel>& scene, uint32_t clearFlags, uint32_t argb)
{
    m_sceneReset = NEVER;
    if (m_look.glow > 0 && !IsDebugged())
        AddGlowQuad(scene);
    GrDeviceClear(nullptr, clearFlags, argb);
    GrDeviceRenderModels(nullptr, scene);
    GrDeviceFlush(nullptr);
}

void PostProc::RenderScene(std::span<const HGrModel> scene, uint32_t effects, uint32_t clearFlags, uint32_t argb)
{
    // Smoothed edges exist only in the back buffer, and the motion blur needs the frame before in the scene's target.
    const bool isCopied = GrDeviceGetSetting(nullptr, GR_SET_MULTISAMPLE) || effects & MOTION_BLUR;
    targets.Select(isCopied ? BACK_BUFFER : SCENE, true);
    GrDeviceClear(nullptr, clearFlags, argb);
    GrDeviceRenderModels(nullptr, scene);
    if (!isCopied)
        return;
    if (effects & MOTION_BLUR && m_sceneReset == GrDeviceGetResetCount(nullptr))
    {
        const float inset = (m_look.motionBlur[1] - 1) / 2;
        SetTexel(SCENE);
        SetConstant(m_constants.motionBlur, {inset, 1 - 2 * inset, 0, m_look.motionBlur[0]});
        Draw(BLEND_PREVIOUS, BACK_BUFFER, SCENE);
    }
    GrDeviceFlush(nullptr);
    GrDeviceCopyBackBuffer(nullptr, targets.Texture(SCENE));
}

void PostProc::SetTexel(Target source)
{
    const ImgSize size = targets.Size(source);
    SetConstant(m_constants.texel, {1 / static_cast<float>(size.width), 1 / static_cast<float>(size.height), 0, 0});
}

void PostProc::Draw(const Pass& pass, Target to, Target from, Target second)
{
    const HGrModel model = m_passes.Get(pass, targets.Texture(from), targets.Texture(second));
    targets.Select(to, false);
    if (model)
        GrDeviceRenderModels(nullptr, {&model, 1}, GR_RENDER_KEEP_DEPTHS);
    GrDeviceFlush(nullptr);
}

void PostProc::Blur()
{
    constexpr float WIDTH = 1;
    SetTexel(SCENE);
    Draw(DOWNSAMPLE, QUARTER_A, SCENE);
    const ImgSize size = targets.Size(QUARTER_A);
    SetConstant(m_constants.blur, {1 / static_cast<float>(size.width), 1 / static_cast<float>(size.height), 0, WIDTH});
    for (int round = 0; round < 2; ++round)
    {
        Draw(BLUR_ACROSS, QUARTER_B, QUARTER_A);
        Draw(BLUR_DOWN, QUARTER_A, QUARTER_B);
    }
}

void PostProc::Finish(uint32_t effects)
{
    // Never quite 0 or 1: the oldest pixel shaders count in steps.
    const auto amount = [](float value) -> GrVector4
    {
        const float a = 0.98f * value + 0.008f;
        return {a, a, a, a};
    };
    SetConstant(m_constants.glow, amount(m_look.glow));
    const auto& [red, green, blue] = m_look.tintColor;
    const float tintAmount = m_look.tint[0];
    if (effects & TINT || m_requested & WAVES)
    {
        SetConstant(m_constants.saturation, amount(m_look.tint[1]));
        SetConstant(m_constants.tint, {red, green, blue, tintAmount});
        SetConstant(m_constants.tintComplement, {1 - red, 1 - green, 1 - blue, tintAmount});
    }

    const Pass* pass = mode == PostProcMode::NORMAL ? &FINAL_GLOW : &FINAL_SCREEN;
    if (m_requested & WAVES)
    {
        SetConstant(m_constants.waves, {Master() * waves[0], waves[1] * PI, phase, 0});
        pass = &FINAL_WAVES;
    }
    else if (effects & TINT)
    {
        ED_CHECK(mode == PostProcMode::NORMAL);     // the tint is drawn all the same
        pass = tintAmount > 0 ? &FINAL_TINT : &FINAL_SATURATION;
    }
    Draw(*pass, BACK_BUFFER, SCENE, QUARTER_A);
}

// --- The glow of devices that can't do better: a square that makes everything brighter ---

void PostProc::MakeGlowQuad()
{
    constexpr uint32_t SORT_ORDER = 15;
    constexpr Rect SCREEN = {0, 0, 1, 1};
    GrMatLayer layer;
    layer.texture = GrBuildColorTexture(0xFFFFFFFF);
    layer.operation = GR_OP_MULTIPLY_TWICE;
    layer.flags = GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA;
    const HGrMaterial material = GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY, SORT_ORDER);
    m_glowQuad = GrBuildQuadModel(SCREEN, GrBuildTexture::ONCE, 0, material);
    HandleCloseSafe(layer.texture);
    HandleCloseSafe(material);
    if (!m_glowQuad)
        return;
    WithPlainTransforms(
        [&]
        {
            GrTransOrtho(GR_TRANS_PROJECTION, SCREEN, 1);
            GrModelBindCurrentView(m_glowQuad);
            GrModelSetTransform(m_glowQuad, 0);
        });
}

void PostProc::AddGlowQuad(std::vector<HGrModel>& scene)
{
    if (!m_glowQuad)
        MakeGlowQuad();
    if (!m_glowQuad)
        return;
    const float share = mode == PostProcMode::SCREEN ? 0.125f : 0.25f;
    const auto level = static_cast<uint32_t>(std::min(share * m_look.glow * 255 + 128, 255.0f));
    GrModelSetColor(m_glowQuad, level * 0x01010101);
    scene.push_back(m_glowQuad);
}
}

void PostProcEnable()
{
    Get().Enable();
}

void PostProcDisable()
{
    Get().Disable();
}

bool PostProcIsEnabled()
{
    return Get().isEnabled;
}

void PostProcReset()
{
    Get().Reset();
}

void PostProcSetBase(PostProcMode mode, float glow)
{
    Get().mode = mode;
    Get().base.glow = glow;
}

void PostProcSetBaseTint(uint32_t argb, float amount, float saturation)
{
    Get().base.tintColor = ColorOf(argb);
    Get().base.tint = {amount, saturation};
}

void PostProcFadeIn(float seconds)
{
    Get().Fade(1, seconds);
}

void PostProcFadeOut(float seconds)
{
    Get().Fade(0, seconds);
}

void PostProcSetLevelTarget(float glow)
{
    PostProc& postProc = Get();
    postProc.glow.SetTarget({glow});
    if (postProc.Request(GLOW))
        postProc.glow.SetCurrent({postProc.base.glow});
}

void PostProcSetVectorTarget(float amplitude, float frequency, float phaseSpeed)
{
    PostProc& postProc = Get();
    postProc.waves.SetTarget({amplitude, frequency, phaseSpeed});
    if (postProc.Request(WAVES))
    {
        postProc.waves.SetCurrent({0, frequency, phaseSpeed});
        postProc.phase = 0;
    }
}

void PostProcSetPairTarget(float amount, float zoom)
{
    PostProc& postProc = Get();
    postProc.motionBlur.SetTarget({amount, zoom});
    if (postProc.Request(MOTION_BLUR))
        postProc.motionBlur.SetCurrent({amount, zoom});
}

void PostProcSetTintTarget(uint32_t argb, float amount, float saturation)
{
    PostProc& postProc = Get();
    postProc.tint.SetTarget({amount, saturation});
    postProc.tintColor.SetTarget(ColorOf(argb));
    if (postProc.Request(TINT))
    {
        postProc.tint.SetCurrent({amount, saturation});
        postProc.tintColor.SetCurrent(ColorOf(argb));
    }
}

void PostProcUpdate(float seconds)
{
    Get().Update(seconds);
}

void PostProcRender(std::vector<HGrModel>& scene, const std::vector<HGrModel>* overlay, bool clears, uint32_t argb)
{
    Get().Render(scene, overlay, clears, argb);
}

HGrTexture PostProcGetTexture(uint32_t target)
{
    return ED_CHECK(target < TARGETS) ? Get().targets.Texture(target) : nullptr;
}
