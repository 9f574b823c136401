#include "Ui/Game/Shared/Skill/GmSkMarks.h"

#include "Base/rtl/Random.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Skill/GmClock.h"
#include "Ui/Game/Shared/Window/GmArriving.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiCtlProgress.h"

#include <array>
#include <cmath>
#include <numbers>

namespace
{
constexpr UiArt Blended(UiArt art, GrLayerOp operation, uint32_t flags)
{
    art.operation = operation;
    art.flags = flags;
    return art;
}

// --- Those that only show a picture ---

template <const UiArt& ART, uint32_t CELL, uint32_t COLOR>
class Picture : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        const HGrModel model = in.Has(0) ? GmCellAdd(Frame(), ART, CELL, in.rect, 0) : nullptr;
        if (model && COLOR != WHITE)
            GrModelSetColor(model, COLOR);
    }

private:
    static constexpr uint32_t WHITE = 0xFFFFFFFF;
};
template <const UiArt& ART, uint32_t CELL, uint32_t COLOR>
constexpr FrRow<Picture<ART, CELL, COLOR>> PICTURE_ROWS[] = {FrOn<FrBuildMsg, &Picture<ART, CELL, COLOR>::Build>};
template <const UiArt& ART, uint32_t CELL = 0, uint32_t COLOR = 0xFFFFFFFF>
constinit const FrClass PICTURE = {.rows = PICTURE_ROWS<ART, CELL, COLOR>};

// --- Those that move in 16 steps, neighbours not in time with one another ---

// Each step shows the next cell of a sheet. The pictures stay; only what they show of it moves.
class Steps
{
public:
    void Begin() { m_pictures = {}; }     // while the frame is built, before its pictures
    void Add(FrameId frame, const UiArt& art, const Rect& rect, float part = 1)
    {
        const HGrModel picture = GmCellAdd(frame, art, 0, rect, 0, part);
        if (!picture)
            return;
        m_pictures[m_pictures[0] != nullptr].reset(HandleDuplicate(picture));
        m_columns = art.size.width / art.cell.width;
        m_cell = {static_cast<float>(art.cell.width) / static_cast<float>(art.size.width),
                  static_cast<float>(art.cell.height) / static_cast<float>(art.size.height)};
        Show();
    }
    void Advance(float seconds)
    {
        if ((m_time += seconds) < STEP)
            return;
        m_time = 0;
        m_step = (m_step + 1) % COUNT;
        Show();
    }

private:
    static constexpr uint32_t COUNT = 16;
    static constexpr float STEP = 0.0625f;

    void Show() const
    {
        if (!m_pictures[0])
            return;
        GrTransLoadIdentity(GR_TRANS_TEXTURE);
        GrTransTranslate(GR_TRANS_TEXTURE, {static_cast<float>(m_step % m_columns) * m_cell.x,
                                            static_cast<float>(m_step / m_columns) * m_cell.y, 0});
        for (const Owned<HGrModel>& picture : m_pictures)
            if (picture)
                GrModelSetTextureTransform(picture.get(), 0);
    }

    std::array<Owned<HGrModel>, 2> m_pictures;
    uint32_t m_columns = 1;
    Vec2 m_cell;

    uint32_t m_step = RandomEffectNext() % COUNT;
    float m_time = STEP * static_cast<float>(RandomEffectNext()) / RANDOM_EFFECT_MAX;
};

// What isn't charged yet is dark. Shortly before the charge is lost, all of it blinks.
class Charge : public CtlInstance
{
public:
    void Tick(const FrTickMsg& in)
    {
        m_steps.Advance(in.seconds);
        if (m_remaining > 0 && Blink(in.seconds))
            FrInvalidateMask(Frame(), 1);
    }
    void Build(const FrBuildMsg& in)
    {
        static constexpr UiArt ART = Blended(ART_SKILL_CHARGE, GR_OP_MULTIPLY, GR_LAYER_TRANSFORM);
        if (!in.Has(0))
            return;
        m_steps.Begin();
        const float part = m_isDark ? 0 : m_part, border = in.rect.y0 + (in.rect.y1 - in.rect.y0) * part;
        if (part < 1)
            m_steps.Add(Frame(), ART, {in.rect.x0, border, in.rect.x1, in.rect.y1}, 0);
        if (part > 0)
            m_steps.Add(Frame(), ART, {in.rect.x0, in.rect.y0, in.rect.x1, border}, part);
    }
    void SetPart(const GmSkChargeMsg& in)
    {
        const float part = std::clamp(in.part, 0.0f, 1.0f);
        if (std::exchange(m_part, part) != part)
            FrInvalidateMask(Frame(), 1);
    }
    void SetEnd(const GmSkChargeEndsMsg& in)
    {
        constexpr float BLINKS = 4;     // seconds before the end
        m_remaining = std::max(in.seconds, 0.0f);
        m_nextBlink = std::min(m_remaining, BLINKS);
        m_isDark = m_remaining == 0;
        FrInvalidateMask(Frame(), 1);
    }

private:
    // Ever faster, and dark at the end.
    bool Blink(float seconds)
    {
        constexpr float PART = 0.125f, SHORTEST = 0.0625f, LONGEST = 1 / 3.0f;
        m_remaining = std::max(m_remaining - seconds, 0.0f);
        if (m_remaining > m_nextBlink)
            return false;
        m_isDark = m_remaining == 0 || !m_isDark;
        m_nextBlink = std::max(m_remaining - std::clamp(m_remaining * PART, SHORTEST, LONGEST), 0.0f);
        return true;
    }

    Steps m_steps;
    float m_part = 1;
    float m_remaining = INFINITY, m_nextBlink = 0;     // seconds
    bool m_isDark = false;
};
constexpr FrRow<Charge> CHARGE_ROWS[] = {
    FrOn<FrBuildMsg, &Charge::Build>,
    FrHear<FrTickMsg, &Charge::Tick>,
    // from the picture
    FrOn<GmSkChargeMsg, &Charge::SetPart>,
    FrOn<GmSkChargeEndsMsg, &Charge::SetEnd>,
};
constinit const FrClass CHARGE = {.rows = CHARGE_ROWS};

class Waiting : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in)
    {
        static constexpr UiArt ART =
            Blended(ART_SKILL_WAITING, GR_OP_MULTIPLY_TWICE, GR_LAYER_OVER_PART_COLOR | GR_LAYER_TRANSFORM);
        if (!in.Has(0))
            return;
        m_steps.Begin();
        m_steps.Add(Frame(), ART, in.rect);
    }
    void Tick(const FrTickMsg& in) { m_steps.Advance(in.seconds); }

private:
    Steps m_steps;
};
constexpr FrRow<Waiting> WAITING_ROWS[] = {
    FrOn<FrBuildMsg, &Waiting::Build>,
    FrHear<FrTickMsg, &Waiting::Tick>,
};
constinit const FrClass WAITING = {.rows = WAITING_ROWS};

// --- A bar that runs empty ---

class Bar : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(FrCreate(Frame(), {.proc = &UiCtlProgressSmoothProc, .style = FR_STYLE_LAYS_OUT}));
        CtlProgressSet(Child(0), 0, MAXIMUM);
    }
    void Place(const FrLayoutMsg& in)
    {
        constexpr float WIDTH = 0.85f, ABOVE = 0.04f;     // parts of the picture
        const float width = in.width * WIDTH, height = FrMeasure(Child(0)).height, pixel = FrGetPixelSize();
        const float x = (in.width - width) / 2, y = std::floor(in.height * ABOVE / pixel) * pixel;
        FrSetPlacement(Child(0), {x, y, x + width, y + height});
    }
    void SetColor(const GmSkBarColorMsg& in) { FrSendMessage(Child(0), UiCtlProgressColorMsg{in.color}); }
    void SetTime(const GmSkBarTimeMsg& in)
    {
        const bool moves = in.remaining != INFINITY && in.total > 0;
        const float part = moves ? std::clamp(in.remaining / in.total, 0.0f, 1.0f) : in.remaining == INFINITY;
        const auto value = static_cast<uint32_t>(part * MAXIMUM);
        if (value > FrSendMessage(Child(0), CtlProgressGetValueMsg{}).value)
            FrSendMessage(Child(0), UiCtlProgressPulseMsg{});
        FrSendMessage(Child(0), CtlProgressValueMsg{value});
        FrSendMessage(Child(0), CtlProgressRateMsg{moves ? -static_cast<float>(MAXIMUM) / in.total : 0});
    }

private:
    static constexpr uint32_t MAXIMUM = 10000;
};
constexpr FrRow<Bar> BAR_ROWS[] = {
    FrOn<FrCreateMsg, &Bar::Create>,
    FrOn<FrLayoutMsg, &Bar::Place>,
    // from the picture
    FrOn<GmSkBarColorMsg, &Bar::SetColor>,
    FrOn<GmSkBarTimeMsg, &Bar::SetTime>,
};
constinit const FrClass BAR = {.rows = BAR_ROWS};

// --- The key that uses the skill ---

class Key : public CtlInstance
{
public:
    void Measure(FrMeasureMsg& in)
    {
        constexpr float SIDE = 24;
        const auto limit = [=](float most) { return most > 0 ? std::min(most, SIDE) : SIDE; };
        in.needed = {limit(in.width), limit(in.height)};
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            GmCellAddKey(Frame(), m_key, in.rect, 0);
    }
    void Set(const GmSkKeyMsg& in)
    {
        if (std::exchange(m_key, in.key) != in.key)
            FrInvalidate(Frame());
    }

private:
    uint32_t m_key = KEY_CODES;
};
constexpr FrRow<Key> KEY_ROWS[] = {
    FrOn<FrMeasureMsg, &Key::Measure>,
    FrOn<FrBuildMsg, &Key::Build>,
    FrOn<GmSkKeyMsg, &Key::Set>,
};
constinit const FrClass KEY = {.rows = KEY_ROWS};

// --- The time until the skill can be used again ---

class Clock : public CtlInstance
{
public:
    void Create() { m_model = m_clock.CreateModel({0, 0, 1, 1}); }
    void Build(const FrBuildMsg& in)
    {
        const HGrModel model = m_model.get();
        if (!in.Has(0) || !model)
            return;
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransScaleXyz(GR_TRANS_MODEL, {in.rect.x1, in.rect.y1, 1});
        GrModelSetTransform(model, 0);
        FrContentAddModels(Frame(), {&model, 1}, 0);
    }
    void Set(const GmSkClockMsg& in)
    {
        const bool runs = in.remaining != INFINITY && in.total != INFINITY;
        m_clock.Set(runs ? std::max(in.total - in.remaining, 0.0f) : 0, runs ? std::max(in.total, 0.0f) : 1);
        if (runs)
            FrMsgSubscribe<FrTickMsg>(*this);
        else
            FrMsgUnsubscribe<FrTickMsg>(*this);
    }
    void Tick(const FrTickMsg& in)
    {
        if (m_clock.Advance(in.seconds))
            return;
        FrMsgUnsubscribe<FrTickMsg>(*this);
        FrNotifyParent(Frame(), GmSkClockEnded{});
    }

private:
    GmClock m_clock;
    Owned<HGrModel> m_model;
};
constexpr FrRow<Clock> CLOCK_ROWS[] = {
    FrOn<FrCreateMsg, &Clock::Create>,
    FrOn<FrBuildMsg, &Clock::Build>,
    FrOn<GmSkClockMsg, &Clock::Set>,
    FrHearWhile<FrTickMsg, &Clock::Tick>,
};
constinit const FrClass CLOCK = {.rows = CLOCK_ROWS};

// --- Signs in the corners, and a shade while something is missing ---

class Signs : public CtlInstance
{
public:
    void Set(const GmSkSignsMsg& in)
    {
        m_signs = in.signs;
        FrInvalidate(Frame());
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t ABOVE = 5;
        constexpr uint8_t KINDS[] = {3, 0, 1, 2, 4, 5}, NEEDS[] = {3, 0, 1, 2, 4},
                          WEAPONS[] = {3, 0, 4, 2, 5, 7, 8, 6, 1};
        constexpr float SIDE = 4 / 7.0f, WEAPON_WIDTH = 3 / 8.0f;     // parts of the picture
        const float width = in.rect.x1, height = in.rect.y1, top = height * (1 - SIDE);
        if (in.Has(0) && m_signs.isUnmet)
            GmCellAdd(Frame(), ART_SKILL_UNMET, 0, in.rect, 0);
        if (!in.Has(ABOVE))
            return;
        if (m_signs.kind < std::size(KINDS))
            GmCellAdd(Frame(), ART_SKILL_KINDS, KINDS[m_signs.kind], {width * (1 - SIDE), top, width, height}, ABOVE);
        if (m_signs.weapon < std::size(WEAPONS))
            GmCellAdd(Frame(), ART_SKILL_WEAPONS, WEAPONS[m_signs.weapon],
                      {0, height * (1 - 2 * SIDE), width * WEAPON_WIDTH, height}, ABOVE);
        else if (m_signs.need < std::size(NEEDS))
            GmCellAdd(Frame(), ART_SKILL_NEEDS, NEEDS[m_signs.need], {0, top, width * SIDE, height}, ABOVE);
    }

private:
    GmSkSigns m_signs;
};
constexpr FrRow<Signs> SIGNS_ROWS[] = {
    FrOn<FrBuildMsg, &Signs::Build>,
    FrOn<GmSkSignsMsg, &Signs::Set>,
};
constinit const FrClass SIGNS = {.rows = SIGNS_ROWS};

// --- Two rings and a glow that turn for three seconds ---

struct FlashVertex
{
    Vec3 position;
    uint32_t bone;
    Vec2 texture;
};

Owned<HGrModel> MakeFlash()
{
    constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_MATRIX_INDEX | GR_FVF_TEXCOORD0;
    constexpr uint32_t BONES[] = {0, 1, 2}, PARTS = std::size(BONES), CORNERS = 4;
    constexpr Rect RING = {-0.0078125f, 0.0234375f, 0.3984375f, 0.4296875f}, GLOW = {0.390625f, 0.375f, 1.015625f, 1};
    FlashVertex vertices[PARTS * CORNERS];
    uint16_t indices[PARTS * 6];
    for (uint32_t part = 0; part < PARTS; ++part)
    {
        const auto& [u0, v0, u1, v1] = part < 2 ? RING : GLOW;
        const FlashVertex corners[] = {{{-1, 1, 0}, part, {u0, v0}},
                                       {{1, 1, 0}, part, {u1, v0}},
                                       {{1, -1, 0}, part, {u1, v1}},
                                       {{-1, -1, 0}, part, {u0, v1}}};
        std::ranges::copy(corners, vertices + part * CORNERS);
        uint16_t* index = indices + part * 6;
        for (const uint32_t corner : {0, 2, 1, 0, 3, 2})
            *index++ = static_cast<uint16_t>(part * CORNERS + corner);
    }
    const Owned<HGrTexture> texture(GrTextureLoad(ART_SKILL_FLASH.name, GR_TEX_FULL_DETAIL));
    const GrMatLayer layer = {texture.get(), GR_OP_ADD_BY_ALPHA,
                              GR_LAYER_PART_COLOR | GR_LAYER_FADES | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    const Owned<HGrGeoset> geoset(
        GrGeosetCreateEx(std::size(vertices), FORMAT, vertices, std::size(indices), indices, PARTS, nullptr, BONES));
    const HGrGeoset shape = geoset.get();
    const HGrMaterial look = material.get();
    return Owned<HGrModel>(GrModelCreate({&shape, 1}, {&look, 1}));
}

class Flash : public CtlInstance
{
public:
    void Create()
    {
        m_model = MakeFlash();
        if (m_model)
            GrModelSetCategory(m_model.get(), 6);
        Move(0);
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 4;
        const HGrModel model = m_model.get();
        if (in.Has(LAYER) && model)
            FrContentAddModels(Frame(), {&model, 1}, LAYER);
    }
    void Render(const FrRenderMsg& in)
    {
        m_time += in.seconds;
        if (m_time > SECONDS)
            FrDestroy(Frame());
        else
            Move(m_time / SECONDS);
    }

private:
    static constexpr float SECONDS = 3;

    void Move(float done)
    {
        constexpr float FADE = 0.1f, REACH = 0.8f, PI = std::numbers::pi_v<float>;
        if (!m_model)
            return;
        const float light = std::clamp(std::min(done, 1 - done) / FADE, 0.0f, 1.0f);
        GrModelSetColor(m_model.get(), static_cast<uint32_t>(light * 255) * 0x01010101);

        const FrArea size = FrGetSize(Frame());
        const float ring = 1 - done / 4, glow = 0.75f * (2 - done);
        const Vec2 parts[] = {{ring, done * PI}, {ring, done * PI * -0.6f}, {glow, done * PI / 2}};     // size, angle
        for (uint32_t bone = 0; bone < std::size(parts); ++bone)
        {
            const float scale = REACH * parts[bone].x * (size.width + size.height) / 2;
            GrTransLoadIdentity(GR_TRANS_MODEL);
            GrTransScaleTranslate(GR_TRANS_MODEL, {scale, scale, scale}, {size.width / 2, size.height / 2, 0});
            GrTransRotate(GR_TRANS_MODEL, {0, 0, -1}, parts[bone].y);
            GrModelSetTransform(m_model.get(), bone);
        }
    }

    Owned<HGrModel> m_model;
    float m_time = 0;
};
constexpr FrRow<Flash> FLASH_ROWS[] = {
    FrOn<FrCreateMsg, &Flash::Create>,
    FrOn<FrBuildMsg, &Flash::Build>,
    FrHear<FrRenderMsg, &Flash::Render>,
};
constinit const FrClass FLASH = {.rows = FLASH_ROWS};

constexpr uint32_t TICK_SIGN = 1, CROSS_SIGN = 3, HALF = 0x80FFFFFF;
constexpr UiArt LOCKED = Blended(ART_SKILL_LOCKED, GR_OP_BLEND, GR_LAYER_PART_COLOR | GR_LAYER_FADES);
}

constinit const GmSkMarkKind GM_SK_MARK_KINDS[GM_SK_MARKS] = {
    {&PICTURE<ART_SIGNS, CROSS_SIGN>, 8},
    {&CHARGE, 3},
    {&FLASH, 14},
    {&BAR, 2},
    {&PICTURE<LOCKED, 0, HALF>, 11},
    {&PICTURE<ART_SKILL_MARK>, 12},
    {&KEY, 10, FR_STYLE_LAYS_OUT},
    {&GmArrivingProc, 0},
    {&PICTURE<ART_SKILL_HOVER>, 13},
    {&WAITING, 6},
    {&PICTURE<ART_SIGNS, TICK_SIGN>, 9},
    {&PICTURE<ART_SKILL_READY>, 7},
    {&CLOCK, 4},
    {&SIGNS, 1},
    {&PICTURE<ART_SKILL_DROP>, 5},
};
