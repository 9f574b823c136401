#include "Ui/Game/Shared/Doll/GmDoll.h"

#include "Client/Character/ChCli.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/ModelLighting.h"
#include "Model/ModelLocation.h"
#include "Text/Const/ConstChar.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Doll/GmDollCamera.h"
#include "Ui/GameControls/UiCharModel.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace
{
constexpr float PERSON_HEIGHT = 72;

// --- What the camera looks at ---

constexpr ModelLocationId ORIGIN{0};
constexpr float FACE = -8.5f;     // below the point over the head
constexpr float FITTED = 0;       // the angle that shows head and shoulders, however large they are

struct Sight
{
    ModelLocationId location;
    float above;     // the location
    float angle;
    float rise = 0;
    bool isFaced = false;     // seen from where the location looks
};
constexpr Sight SIGHTS[] = {
    {MODEL_CHEST, 8.7f, 0.22f},        {MODEL_CHEST, -13.5f, 0.51f, 0, true},
    {MODEL_HEAD, FACE - 9.5f, 0.53f},  {MODEL_HEAD, FACE, FITTED},
    {MODEL_HEAD, FACE, 0.14f},         {MODEL_HEAD, FACE, 0.24f, -27.7f},
    {ORIGIN, 36, GM_DOLL_WHOLE_ANGLE}, {MODEL_RIGHT_HAND, 3.7f, 0.42f},
    {MODEL_LEFT_HAND, 3.7f, 0.42f},    {MODEL_CHEST, 0, 0.33f},
    {MODEL_CHEST, -20, 0.5f},          {MODEL_HEAD, FACE, 0.22f},
    {MODEL_LEFT_FOOT, 12, 0.4f},       {MODEL_LEFT_HAND, 0, 0.25f},
};
static_assert(std::size(SIGHTS) == size_t(GmDollPreset::NONE));

// Where it is now. Not everybody has a head: such creatures may say themselves what a portrait shows.
struct SeenPoint
{
    Vec3 point;
    Vec3 direction{0, 1, 0};
    std::optional<float> radius;     // of what such a creature shows
};
SeenPoint FindPoint(HModel model, const Sight& row)
{
    if (row.location == ORIGIN)
        return {{0, 0, -row.above}};
    static constinit std::vector<Vec3> points, directions;     // they keep their room
    points.clear();
    directions.clear();
    ModelQueryLinkLocation(model, row.location, points, row.isFaced ? &directions : nullptr);
    if (points.empty())
        if (const auto focus = ModelGetFocusPoint(model))
            return {.point = focus->point, .radius = focus->radius};
    const Vec3 point = points.empty() ? Vec3{} : points.front();
    SeenPoint found = {{point.x, point.y, point.z - row.above}};
    if (!directions.empty())
        found.direction = directions.front();
    return found;
}

GmDollSight FindSight(HModel model, GmDollPreset preset)
{
    static constexpr float DISTANCE = 110, SMALLEST = 0.1745f, AROUND_HEAD = 0.21f;
    const auto fit = [](float half) { return std::max(2 * std::atan2(half, DISTANCE), SMALLEST); };
    const Sight& row = SIGHTS[size_t(preset)];
    const auto [point, direction, radius] = FindPoint(model, row);
    GmDollSight sight = {.point = point, .angle = row.angle, .rise = row.rise};
    if (row.isFaced && !radius)
        sight.side = std::atan2(direction.y, direction.x);
    if (row.angle == FITTED)
        sight.angle =
            fit((radius ? *radius : ModelGetBoundingCylinder(model).top * AROUND_HEAD) * ModelGetScale(model));
    return sight;
}

// --- What lies behind ---

// Clouds, as flat content of the frame.
class Backdrop
{
public:
    void SetColor(uint32_t argb, bool isAtOnce)
    {
        for (size_t i = 0; i < m_color.size(); ++i)
        {
            m_color[i].target = static_cast<float>(argb >> 8 * i & 0xFF);
            if (isAtOnce)
                m_color[i].current = m_color[i].target;
        }
    }
    void Build(FrameId frame, const Rect& rect, uint32_t layer, float opacity);
    void Update(float seconds, float opacity);

private:
    static constexpr float SOFT = 0.25f;
    std::array<SmoothValue, 3> m_color{SmoothValue{SOFT}, SmoothValue{SOFT}, SmoothValue{SOFT}};     // blue first
    Owned<HGrMaterial> m_material;
    Owned<HGrModel> m_model;
    uint32_t m_shown = 0;     // colour of the model, which is white at first
    float m_way = 0;          // of the clouds
};

Owned<HGrMaterial> MakeClouds()
{
    constexpr uint32_t COLORED = GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA,
                       CLOUDS = COLORED | GR_LAYER_TRANSFORM;
    const auto load = [](const UiArt& art) { return Owned<HGrTexture>(GrTextureLoad(art.name, GR_TEX_FULL_DETAIL)); };
    const Owned<HGrTexture> white(GrBuildColorTexture(0xFFFFFFFF)), near = load(ART_CLOUDS_NEAR),
                                                                    far = load(ART_CLOUDS_FAR);
    const GrMatLayer layers[] = {
        {white.get(), GR_OP_BLEND, COLORED},
        {near.get(), GR_OP_ADD_BY_ALPHA, CLOUDS, 0, 0},
        {far.get(), GR_OP_ADD_BY_ALPHA, CLOUDS, 0, 1},
    };
    return Owned<HGrMaterial>(GrMaterialCreate(layers, GR_MATERIAL_OVERLAY));
}

// Pictures of all sizes show as much of the clouds, from corner to corner.
void Backdrop::Build(FrameId frame, const Rect& rect, uint32_t layer, float opacity)
{
    constexpr float TO_CORNER = 0.622f;
    if (!m_material)
        m_material = MakeClouds();
    const float width = rect.x1 - rect.x0, height = rect.y1 - rect.y0, scale = TO_CORNER / std::hypot(width, height);
    const HGrModel model = FrContentAddModel(frame, m_material.get(), rect, layer,
                                             {width * scale, -height * scale, -width * scale, height * scale});
    m_model.reset(model ? HandleDuplicate(model) : nullptr);
    m_shown = 0xFFFFFFFF;
    Update(0, opacity);
}

void Backdrop::Update(float seconds, float opacity)
{
    constexpr float SPEED = 0.1f, END = 4096;
    constexpr struct
    {
        float speed, scale;
    } CLOUDS[] = {{0.4f, 6.141414f}, {-0.6f, 3.878788f}};
    if (!m_model)
        return;
    m_way = std::fmod(m_way + seconds * SPEED, END);
    uint32_t color = 0;
    for (size_t i = 0; i < m_color.size(); ++i)
    {
        SmoothValueUpdate(m_color[i], seconds);
        color |= static_cast<uint32_t>(std::clamp(m_color[i].current, 0.0f, 255.0f)) << 8 * i;
    }
    color |= static_cast<uint32_t>(opacity * 255) << 24;
    if (std::exchange(m_shown, color) != color)
        GrModelSetColor(m_model.get(), color);
    for (uint32_t stage = 0; stage < std::size(CLOUDS); ++stage)
    {
        const float scale = CLOUDS[stage].scale / 4, x = m_way * CLOUDS[stage].speed;
        GrTransLoadMatrix(GR_TRANS_TEXTURE, {{{scale, 0, 0, x}, {0, scale, 0, 0}, {0, 0, scale, 0}}, GR_MATRIX_SCALED});
        GrModelSetTextureTransform(m_model.get(), stage);
    }
}

// --- The light ---

// A warm one, with the shade that it leaves, and a cool one.
struct Light
{
    uint32_t color;
    float intensity;
    uint32_t secondColor;
    float secondIntensity;
};
constexpr Light LIGHTS[] = {{0xFFD1A486, 0.347f, 0xFF626270, 1}, {0xFF7DCDFF, 0.323232f, 0, 0}};

// It goes with the camera: warm from the side, cool from behind it. Whoever is seen from the same side shares it, since a
// device has few lights at a time.
class Lights
{
public:
    static std::shared_ptr<const Lights> From(float side, std::shared_ptr<const Lights> before)
    {
        static std::vector<std::weak_ptr<const Lights>>& all = *new std::vector<std::weak_ptr<const Lights>>;
        const float factor = ModelGetLightShare();
        const auto suits = [=](const Lights& lights) { return lights.m_side == side && lights.m_factor == factor; };
        if (before && suits(*before))
            return before;
        std::erase_if(all, [](const auto& lights) { return lights.expired(); });
        for (const auto& one : all)
            if (const std::shared_ptr<const Lights> lights = one.lock(); suits(*lights))
                return lights;
        const auto made = std::make_shared<const Lights>(side, factor);
        all.push_back(made);
        return made;
    }
    Lights(float side, float factor) : m_side(side), m_factor(factor)
    {
        constexpr float BRIGHTER = 1.5f, TURNS[] = {0.2539f, 0}, TILTS[] = {0.5077f, 0};
        for (size_t i = 0; i < m_lights.size(); ++i)
        {
            const Light& row = LIGHTS[i];
            const float turn = side + std::numbers::pi_v<float> + TURNS[i], tilt = TILTS[i];
            m_lights[i].reset(GrLightCreateInZone(m_zone.get(), GrLightKind::DIRECTIONAL, row.color,
                                                  row.intensity * factor * BRIGHTER));
            GrLightSetSecondColor(m_lights[i].get(), row.secondColor, row.secondIntensity * factor);
            GrLightSetDirection(m_lights[i].get(),
                                {std::cos(turn) * std::cos(tilt), std::sin(turn) * std::cos(tilt), std::sin(tilt)},
                                false);
        }
    }
    HGrLightZone Zone() const { return m_zone.get(); }

private:
    float m_side, m_factor;
    Owned<HGrLightZone> m_zone{GrLightZoneCreate(GR_ZONE_EXCLUSIVE)};
    std::array<Owned<HGrLight>, std::size(LIGHTS)> m_lights;
};

// --- The figure ---

enum Stale : uint32_t     // what of the figure is still to be put on
{
    STALE_LOOK = 0x1,
    STALE_PARTS = 0x2,
    STALE_EMBLEM = 0x4,
    STALE_COMPONENTS = 0x8,
    STALE_ITEMS = 0x10,     // from this bit on, one for each slot
    STALE_ALL = STALE_ITEMS * ((1 << COMPOSITE_EQUIPMENT_SLOTS) - 1) | 0xF
};
constexpr uint32_t MAIN_HAND = 0, OFF_HAND = 1, HELMET = 4, COSTUME = 7, COSTUME_HEAD = 8;

class Doll : public CtlInstance
{
public:
    void Create()
    {
        FrSetOwnAlpha(Frame(), true);
        SetMouse({});
    }

    // --- From its owner ---
    void Hold(const GmDollHoldMsg& in) { m_hold = in.seconds; }
    void SetAppearance(const GmDollAppearanceMsg& in)
    {
        if (std::exchange(m_appearance, in.appearance) != in.appearance)
            m_stale |= STALE_LOOK;
    }
    void SetColor(const GmDollColorMsg& in)
    {
        if (ED_CHECK(FrTestStyle(Frame(), GM_DOLL_BACKDROP)))
            m_backdrop.SetColor(in.color, in.isAtOnce);
    }
    void SetParts(const GmDollHiddenPartsMsg& in)
    {
        if (std::exchange(m_hiddenParts, in.parts) != in.parts)
            m_stale |= STALE_PARTS;
    }
    void SetComposite(const GmDollCompositeMsg& in) { Show(in.composite, in.model); }
    void SetFarComposite(const GmDollFarCompositeMsg& in)
    {
        Show(in.composite, in.model);
        m_isFar = true;
    }
    void SetItem(const GmDollItemMsg& in)
    {
        if (FrTestStyle(Frame(), GM_DOLL_BARE) || in.slot >= COMPOSITE_EQUIPMENT_SLOTS)
            return;
        m_worn.items[in.slot] = in.item;
        m_worn.dyes[in.slot] = in.dye;
        m_stale |= STALE_ITEMS << in.slot;
    }
    void SetMouse(const GmDollMouseMsg& in);
    void SetEmblem(const GmDollEmblemMsg& in)
    {
        m_emblem = in.design;
        m_stale |= STALE_EMBLEM;
    }
    void SetEmblemColor(const GmDollEmblemColorMsg& in)
    {
        m_teamColor = in.teamColor;
        m_stale |= STALE_EMBLEM;
    }
    void Hide(const GmDollHideMsg& in);
    void Focus(const GmDollFocusMsg& in)
    {
        if (ED_CHECK(in.preset < GmDollPreset::NONE))
            m_wanted = in;
    }
    void AddComponent(const GmDollComponentMsg& in)
    {
        m_components.push_back(in);
        m_stale |= STALE_COMPONENTS;
    }

    // --- The player ---
    void Press(const FrPressMsg& in)
    {
        if (m_mouse.turns && in.button <= OsMouseButton::RIGHT)
            FrMouseBeginRelative(in.button);
        FrNotifyParent(Frame(), GmDollPressed{in});
    }
    void Hover(const FrHoverMsg& in) { FrNotifyParent(Frame(), GmDollHovered{in.isOver}); }
    void Turn(const FrMouseLookMsg& in)
    {
        constexpr float SPEED = 4;
        if (!(in.held >> uint32_t(OsMouseButton::MIDDLE) & 1))
            m_camera.Turn(-in.x * SPEED);
        if (m_mouse.zoom != GmDollPreset::NONE)
            m_camera.Zoom(in.y);
    }
    void Zoom(const FrWheelMsg& in)
    {
        constexpr float SPEED = 0.001f;
        if (m_mouse.zoom != GmDollPreset::NONE)
            m_camera.Zoom(static_cast<float>(in.delta) * SPEED);
    }

    void SetAlpha(const FrAlphaMsg& in)
    {
        m_alpha = in.alpha;
        m_backdrop.Update(0, m_alpha);     // it is drawn before the figure
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER) && FrTestStyle(Frame(), GM_DOLL_BACKDROP))
            m_backdrop.Build(Frame(), in.rect, LAYER, m_alpha);
    }
    void Draw(const FrDrawMsg& in);

private:
    HModel Model() const { return m_isGiven ? m_givenModel.get() : m_made.model.get(); }
    HComposite Composite() const { return m_isGiven ? m_given.get() : m_made.composite.get(); }

    void Show(HComposite composite, HModel model);
    void Dress();
    bool TakeLook();
    void TakeEmblem();
    void TakeItems();
    void Aim(float seconds);

    // What it shows, and what of that hasn't been put on yet
    uint32_t m_appearance = 0;
    UiCharModelItems m_worn;
    std::vector<GmDollComponentMsg> m_components;
    uint32_t m_hiddenParts = 0, m_hidden = 0;
    std::optional<EmblemDesign> m_emblem;
    uint32_t m_teamColor = 0;
    uint32_t m_stale = STALE_ALL;

    CompositeMade<HCompositePlayer> m_made;     // from the appearance
    bool m_isGiven = false;                     // its owner made it
    Owned<HComposite> m_given;
    Owned<HModel> m_givenModel;
    bool m_isFitted = false;     // to one height

    GmDollMouse m_mouse;
    GmDollCamera m_camera;
    std::optional<GmDollFocusMsg> m_wanted;     // until the model is there
    GmDollPreset m_focus = GmDollPreset::NONE;
    bool m_isFar = false;
    float m_hold = 0, m_alpha = 1;

    Backdrop m_backdrop;
    std::shared_ptr<const Lights> m_lights;
    std::vector<HGrModel> m_list;     // keeps its room
};

// --- How it is dressed ---

void Doll::Show(HComposite composite, HModel model)
{
    m_isGiven = model != nullptr;
    m_given.reset(composite && model ? HandleDuplicate(composite) : nullptr);
    m_givenModel.reset(model ? HandleDuplicate(model) : nullptr);
    m_made = {};
    m_components.clear();
    m_isFitted = false;
    m_stale = STALE_ALL;
}

void Doll::Hide(const GmDollHideMsg& in)
{
    const uint32_t before = std::exchange(m_hidden, (m_hidden & ~in.clear) | in.set), changed = before ^ m_hidden;
    constexpr std::pair<uint32_t, uint32_t> SLOTS[] = {
        {GM_DOLL_HIDE_HELMET, HELMET}, {GM_DOLL_HIDE_COSTUME, COSTUME}, {GM_DOLL_HIDE_COSTUME_HEAD, COSTUME_HEAD}};
    if (changed & GM_DOLL_HIDE_EMBLEM)
        m_stale |= STALE_EMBLEM;
    for (const auto& [flag, slot] : SLOTS)
        if (changed & flag)
            m_stale |= STALE_ITEMS << slot;
}

void Doll::Dress()
{
    if (!m_stale)
        return;
    if (!m_isGiven && !TakeLook())
        return;
    const uint32_t stale = m_stale;
    if (stale & STALE_PARTS && !m_isGiven)
        CompositePlayerSetPartMasks(m_made.composite.get(),
                                    {~m_hiddenParts, m_hiddenParts, ~m_hiddenParts, m_hiddenParts});
    if (stale & STALE_EMBLEM && !m_isGiven)
        TakeEmblem();
    if (stale & STALE_COMPONENTS && !m_isGiven)
        for (const GmDollComponentMsg& one : m_components)
            if (CompositeIsItem(one.composite))
                CompositePlayerSetItem(m_made.composite.get(), one.composite, one.color, one.dyeSet);
    TakeItems();
    m_stale = 0;
    GrDeviceFlush(nullptr);     // others that have been drawn may change too
    CompositeProcessPending();
}

// Another profession or sex takes another composite, which is dressed from the beginning.
bool Doll::TakeLook()
{
    const uint32_t appearance = m_appearance ? m_appearance : CharCliAppearancePack(APPEARANCE_PROFESSION, 1);
    if (!(m_stale & STALE_LOOK) && m_made.composite)
        return true;
    if (!m_made.composite || !CompositePlayerSetAppearance(m_made.composite.get(), appearance))
    {
        const bool isSmall = FrTestStyle(Frame(), GM_DOLL_HALF_DETAIL);
        const bool isCreation = FrTestStyle(Frame(), GM_DOLL_CREATION);
        m_made = CompositePlayerCreate(COMPOSITE_FULL_DETAIL | COMPOSITE_LOADED_ITEMS |
                                           (isCreation ? uint32_t{COMPOSITE_OTHER_SKELETON} : 0),
                                       isSmall ? CompositeResolution::HALF : CompositeResolution::FULL, appearance, {});
        m_stale = STALE_ALL;
    }
    m_isFitted = false;
    return m_made.composite && m_made.model;
}

void Doll::TakeEmblem()
{
    const HCompositePlayer composite = m_made.composite.get();
    if (m_hidden & GM_DOLL_HIDE_EMBLEM || (!m_emblem && !m_teamColor))
        CompositePlayerClearEmblem(composite);
    else if (m_emblem)
        CompositePlayerSetEmblem(composite, *m_emblem, m_teamColor);
    else
        CompositePlayerSetEmblemColor(composite, m_teamColor);
}

// The main hand comes last, since it decides how the character stands. Others than players only hold things.
void Doll::TakeItems()
{
    const uint32_t flags = (m_hidden & GM_DOLL_HIDE_HELMET ? uint32_t{UI_CHAR_MODEL_NO_HEAD} : 0) |
                           (m_hidden & GM_DOLL_HIDE_COSTUME ? uint32_t{UI_CHAR_MODEL_NO_COSTUME} : 0) |
                           (m_hidden & GM_DOLL_HIDE_COSTUME_HEAD ? uint32_t{UI_CHAR_MODEL_NO_COSTUME_HEAD} : 0);
    const bool isNew = m_stale == STALE_ALL;
    for (uint32_t slot = m_isGiven ? OFF_HAND + 1 : COMPOSITE_EQUIPMENT_SLOTS; slot-- > 0;)
        if (m_stale & STALE_ITEMS << slot && Composite())
            UiCharModelSetItem(Composite(), Model(), m_worn, slot,
                               flags | (isNew && slot == MAIN_HAND ? uint32_t{UI_CHAR_MODEL_AT_ONCE} : 0));
}

// --- How it is drawn ---

void Doll::SetMouse(const GmDollMouseMsg& in)
{
    m_mouse = in;
    FrSetMouseMask(Frame(),
                   FR_MOUSE_LEFT | FR_MOUSE_HOVER | (in.turns ? uint32_t{FR_MOUSE_RIGHT} : 0) |
                       (in.zoom != GmDollPreset::NONE ? FR_MOUSE_MIDDLE | FR_MOUSE_WHEEL : 0),
                   FR_MOUSE_ALL & ~FR_MOUSE_DROP);
    if (in.hasCursor)
        FrCursorSetImage(Frame(), ART_CURSOR_OPEN_HAND.name, {16, 16});
    else
        FrCursorSetStandard(Frame(), FrCursor::POINTER);
}

void Doll::Aim(float seconds)
{
    constexpr float FAR_ANGLE = 0.1745f, LOW = 36, USUAL = 40.12f;
    const GmDollPreset zoom = m_mouse.zoom;
    const auto find = [&](GmDollPreset preset)
    {
        GmDollSight sight = FindSight(Model(), preset);
        if (m_isFar)
            sight.angle = FAR_ANGLE;
        return sight;
    };
    m_camera.Update(seconds);
    if (m_wanted)
    {
        m_focus = m_wanted->preset;
        GmDollSight sight = find(m_focus);
        if (m_wanted->side)
            sight.side = m_wanted->side;
        if (m_focus == GmDollPreset::WHOLE && zoom != GmDollPreset::WHOLE && zoom != GmDollPreset::NONE)
            m_camera.LookAtWhole(m_wanted->isAtOnce);
        else
            m_camera.Look(sight, m_focus == zoom, m_wanted->isAtOnce);
        m_wanted.reset();
    }
    if (zoom != GmDollPreset::NONE)
        m_camera.Blend(find(zoom), {0, 0, FrTestStyle(Frame(), GM_DOLL_ONE_HEIGHT) ? -LOW : -USUAL});
    else if (m_focus == GmDollPreset::HEAD)
        m_camera.Follow(FindPoint(Model(), SIGHTS[size_t(m_focus)]).point);
}

void Doll::Draw(const FrDrawMsg& in)
{
    constexpr float FAR = 250;
    Dress();
    GrTransPush(GR_TRANS_PROJECTION);
    GrTransPush(GR_TRANS_VIEW);
    GrDevicePushFog(nullptr);
    GrDeviceSetFog(nullptr, 0, 0, 0);
    GrDeviceSetHaze(nullptr, 0, 0);
    if (FrTestStyle(Frame(), GM_DOLL_BACKDROP))
        m_backdrop.Update(in.seconds, m_alpha);

    if (const HModel model = Model(); model && m_hiddenParts != GM_DOLL_HIDE_ALL)
    {
        if (!ModelIsPosed(model))
            ModelAnimate(model, nullptr, 0);
        if (FrTestStyle(Frame(), GM_DOLL_ONE_HEIGHT) && !m_isFitted && ModelIsLoaded(model))
        {
            const ModelCylinder body = ModelGetBoundingCylinder(model);
            if (const float scale = PERSON_HEIGHT / (body.top - body.bottom); scale > 0 && scale < MODEL_SCALE_END)
            {
                ModelSetScale(model, scale);
                ModelAnimate(model, nullptr, 0);     // where everything is now
            }
            m_isFitted = true;
        }
        ModelSetOpacity(model, static_cast<uint8_t>(std::lround(m_alpha * 255)));

        Aim(in.seconds);
        const GmDollView view = m_camera.View();
        m_lights = Lights::From(m_camera.Side(), std::move(m_lights));
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransLookAt(GR_TRANS_VIEW, view.eye, view.target, {0, 0, -1});
        FrSetViewProjection(Frame(), view.angle, FAR);

        const float seconds = m_hold > 0 ? 0 : in.seconds;
        m_hold = std::max(m_hold - in.seconds, 0.0f);
        ModelViewPush();
        ModelViewChanged(view.eye, view.target - view.eye);
        m_list.clear();
        ModelAnimate(model, &m_list, seconds, MODEL_ANIMATE_OPAQUE);
        ModelViewPop();
        if (!m_list.empty())
        {
            GrModelBindCurrentViewMany(m_list);
            GrModelSetLightZone(m_list, m_lights->Zone());
            GrDeviceClear(nullptr, DDI_CLEAR_DEPTH, 0);
            GrDeviceRenderModels(nullptr, m_list);
        }
    }
    GrDevicePopFog(nullptr);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);
}

constexpr FrRow<Doll> ROWS[] = {
    FrOn<FrCreateMsg, &Doll::Create>,
    FrOn<FrBuildMsg, &Doll::Build>,
    FrOn<FrDrawMsg, &Doll::Draw>,
    FrOn<FrAlphaMsg, &Doll::SetAlpha>,
    // the player
    FrOn<FrPressMsg, &Doll::Press>,
    FrOn<FrHoverMsg, &Doll::Hover>,
    FrOn<FrMouseLookMsg, &Doll::Turn>,
    FrOn<FrWheelMsg, &Doll::Zoom>,
    // its owner
    FrOn<GmDollHoldMsg, &Doll::Hold>,
    FrOn<GmDollAppearanceMsg, &Doll::SetAppearance>,
    FrOn<GmDollColorMsg, &Doll::SetColor>,
    FrOn<GmDollHiddenPartsMsg, &Doll::SetParts>,
    FrOn<GmDollCompositeMsg, &Doll::SetComposite>,
    FrOn<GmDollFarCompositeMsg, &Doll::SetFarComposite>,
    FrOn<GmDollItemMsg, &Doll::SetItem>,
    FrOn<GmDollMouseMsg, &Doll::SetMouse>,
    FrOn<GmDollEmblemMsg, &Doll::SetEmblem>,
    FrOn<GmDollEmblemColorMsg, &Doll::SetEmblemColor>,
    FrOn<GmDollHideMsg, &Doll::Hide>,
    FrOn<GmDollFocusMsg, &Doll::Focus>,
    FrOn<GmDollComponentMsg, &Doll::AddComponent>,
};
}

constinit const FrClass GmDollProc = {.rows = ROWS, .style = FR_STYLE_VIEWPORT};
