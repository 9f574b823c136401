#include "Base/rtl/Math.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Text/Const/ConstColor.h"
#include "Ui/GameControls/UiProgressInt.h"

namespace
{
constexpr uint32_t FILL_LAYER = UI_PROGRESS_FILL_LAYER, OVERLAY_LAYER = UI_PROGRESS_OVERLAY_LAYER;

// --- Thin ones, which light up ---

Owned<HGrMaterial> s_white;     // takes any colour

void OpenWhite()
{
    const Owned<HGrTexture> texture(GrBuildColorTextureEx(0xFFFFFFFF, GR_TEX_ONE_LEVEL));
    const GrMatLayer layer = {texture.get(), GR_OP_BLEND, GR_LAYER_PART_COLOR | GR_LAYER_FADES};
    s_white.reset(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
}
void CloseWhite()
{
    s_white.reset();
}

class Smooth : public UiProgressSkin
{
public:
    void Create()
    {
        FrSetOwnAlpha(Frame(), true);
        constexpr Rect UNIT = {0, 0, 1, 1};
        m_back = FrModelQuad(UNIT, s_white.get());
        m_fill = FrModelQuad(UNIT, s_white.get());
        Recolor();
    }
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({}); }
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {in.width, 3 * FrGetPixelSize()};
        return FrFlow::STOP;
    }
    void ChangeAlpha(const FrAlphaMsg& in)
    {
        m_alpha = in.alpha;
        Recolor();
    }
    void LayOut() const;
    FrFlow Draw(const CtlProgressDrawMsg& in) const
    {
        const HGrModel models[] = {m_back.get(), m_fill.get()};
        for (uint32_t layer = 0; layer < std::size(models); ++layer)
            if (in.Has(layer))
                FrContentAddModels(Frame(), {&models[layer], 1}, layer);
        return FrFlow::STOP;
    }
    FrFlow Change(const CtlProgressChangedMsg& in) const
    {
        if (in.changed & (CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM))
            LayOut();
        return FrFlow::STOP;
    }

    void Pulse()
    {
        m_light.current = 1;
        Recolor();
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void SetColor(const UiCtlProgressColorMsg& in)
    {
        m_color = in.color;
        Recolor();
    }
    void Tick(const FrTickMsg& in);

private:
    void Recolor() const;

    Owned<HGrModel> m_back, m_fill;     // of the size 1 x 1
    uint32_t m_color = 0xFFFFFFFF;
    float m_alpha = 1;
    SmoothValue m_light{.smoothTime = 0.5f};     // 1: the fill is white
};

// On whole pixels, with a dark one around the fill. Nothing is ever without a width, so that it can be scaled again.
void Smooth::LayOut() const
{
    const FrArea size = FrGetSize(Frame());
    const UiProgressCanvas canvas(Frame(), {0, 0, size.width, size.height});
    const float pixel = FrGetPixelSize();
    const Vec2 corner = {canvas.rect.x0, canvas.rect.y0};
    const float width = MathRoundF((canvas.rect.x1 - corner.x) / pixel),
                height = MathRoundF((canvas.rect.y1 - corner.y) / pixel);
    const auto place = [&](const Owned<HGrModel>& model, float inset, float columns, float rows)
    {
        if (columns <= 0 || rows <= 0)
            return;
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransScaleTranslate(GR_TRANS_MODEL, {columns * pixel, rows * pixel, 1},
                              {corner.x + inset * pixel, corner.y + inset * pixel, 0});
        GrModelSetTransform(model.get(), 0);
        canvas.Finish(model.get());
    };
    place(m_back, 0, width, height);
    place(m_fill, 1, std::max(MathRoundF(GetPart() * (width - 2)), 0.001f), height - 2);
}

void Smooth::Recolor() const
{
    const uint32_t alpha = static_cast<uint32_t>(m_alpha * m_alpha * 255) << 24;
    uint32_t fill = alpha;
    for (uint32_t shift = 0; shift < 24; shift += 8)
    {
        const auto channel = static_cast<float>(m_color >> shift & 0xFF);
        fill |= MathRoundToUint(channel + (255 - channel) * std::clamp(m_light.current, 0.0f, 1.0f)) << shift;
    }
    GrModelSetColor(m_back.get(), alpha);
    GrModelSetColor(m_fill.get(), fill);
}

void Smooth::Tick(const FrTickMsg& in)
{
    constexpr float UNSEEN = 0.001f;
    SmoothValueUpdate(m_light, in.seconds);
    if (m_light.current < UNSEEN)
    {
        m_light.current = m_light.velocity = 0;
        FrMsgUnsubscribe<FrTickMsg>(*this);
    }
    Recolor();
}

constexpr FrRow<Smooth> SMOOTH_ROWS[] = {
    FrOn<FrCreateMsg, &Smooth::Create>,
    FrOn<FrMarginsMsg, &Smooth::GetMargins>,
    FrOn<FrAlphaMsg, &Smooth::ChangeAlpha>,
    FrOn<FrLayoutMsg, &Smooth::LayOut>,
    FrOn<FrMeasureMsg, &Smooth::Measure>,
    FrHearWhile<FrTickMsg, &Smooth::Tick>,
    FrOn<CtlProgressDrawMsg, &Smooth::Draw>,
    FrOn<CtlProgressChangedMsg, &Smooth::Change>,
    // from its owner
    FrOn<UiCtlProgressPulseMsg, &Smooth::Pulse>,
    FrOn<UiCtlProgressColorMsg, &Smooth::SetColor>,
};

// --- Health, energy, experience ---

constexpr uint32_t KINDS = 10, TINTS = 8, TINTED_KIND = 5;
constexpr const UiArt* KIND_FILLS[KINDS] = {
    &ART_BAR_POISON, &ART_BAR_WOUND, &ART_BAR_GREY,  &ART_BAR_ENERGY,  &ART_BAR_EXPERIENCE,
    &ART_BAR_HEALTH, &ART_BAR_TITLE, &ART_BAR_CURSE, &ART_BAR_UNKNOWN, nullptr,
};
constexpr UiProgressShape STATUS_SHAPE = {16, 5, 4};
Owned<HGrMaterial> s_tinted[TINTS];

// The game's colours of teams. The first one looks like the last.
void OpenTinted()
{
    for (uint32_t tint = 0; tint < TINTS; ++tint)
    {
        const Owned<HGrTexture> texture(
            GrTextureLoad(ART_BAR_TINTED.name, GR_TEX_FULL_DETAIL | GR_TEX_ONE_LEVEL | GR_TEX_MODIFIABLE));
        const ColorAdjust& color = ConstColorGetTeamAdjust(tint ? tint : TINTS - 1);
        GrTextureAdjustColors(texture.get(),
                              {color.brightness, color.contrast, color.hue, color.saturation, color.value});
        const GrMatLayer layer = {texture.get(), GR_OP_BLEND, UI_PROGRESS_FILL_FLAGS};
        s_tinted[tint].reset(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    }
}
void CloseTinted()
{
    for (Owned<HGrMaterial>& material : s_tinted)
        material.reset();
}

struct StatusLook
{
    uint32_t kind = KINDS - 1;
    uint32_t tint = TINTS;     // none

    bool HasPicture() const { return tint < TINTS ? kind == TINTED_KIND : KIND_FILLS[kind] != nullptr; }
    Owned<HGrMaterial> MakeMaterial() const
    {
        return tint < TINTS ? Owned<HGrMaterial>(HandleDuplicate(s_tinted[tint].get()))
                            : UiProgressMakeMaterial(*KIND_FILLS[kind]);
    }
};

class Status : public UiProgressSkin
{
public:
    FrFlow GetMargins(FrMarginsMsg& in)
    {
        const float margin = FrTestStyle(Frame(), UI_CTL_PROGRESS_LARGE) ? 0 : 2;
        return in.Answer({margin, margin, margin, margin});
    }
    FrFlow Draw(const CtlProgressDrawMsg& in);
    FrFlow Change(const CtlProgressChangedMsg& in);
    void Tick(const FrTickMsg& in);

    void Mark(const UiCtlProgressMarkMsg& in) { Set(m_isMarked, in.isMarked, MARK_LAYER); }
    void MarkOther(const UiCtlProgressMarkOtherMsg& in) { Set(m_isMarkedOther, in.isMarked, MARK_LAYER); }
    void SetThreshold(const UiCtlProgressThresholdMsg& in) { Set(m_threshold, in.value, OVERLAY_LAYER); }
    void SetArrows(const UiCtlProgressStatusArrowsMsg& in) { Set(m_arrows, in.count, TEXT_LAYER); }
    void SetKind(const UiCtlProgressKindMsg& in)
    {
        if (ED_CHECK(in.kind < KINDS) && in.kind != m_look.kind)
            SetLook({in.kind, m_look.tint});
    }
    void SetTint(const UiCtlProgressTintMsg& in)
    {
        if (ED_CHECK(in.tint <= TINTS) && in.tint != m_look.tint)
            SetLook({m_look.kind, in.tint});
    }

private:
    static constexpr uint32_t FRAME_LAYER = 6, TEXT_LAYER = 8, MARK_LAYER = 9;
    static constexpr float FADE_SECONDS = 0.2f;

    template <typename Value>
    void Set(Value& member, Value value, uint32_t layer)
    {
        if (std::exchange(member, value) != value)
            FrInvalidateMask(Frame(), 1 << layer);
    }
    void SetLook(const StatusLook& look);

    void DrawFill(const UiProgressCanvas& canvas, float part);
    void DrawOverlay(const UiProgressCanvas& canvas, float part, uint32_t maximum);
    void DrawText(const UiProgressCanvas& canvas, const char16_t* text);

    StatusLook m_look, m_oldLook;
    float m_fadeLeft = 0;     // of the old look
    UiProgressFill m_fill, m_overlay;
    bool m_hasThreshold = false;     // on the overlay, in place of the old look
    uint32_t m_threshold = 0xFFFFFFFF;
    int32_t m_arrows = 0;
    float m_textWidth = 0;     // the widest so far, so that the arrows beside it stay where they are
    bool m_isMarked = false, m_isMarkedOther = false;
};

// The old look fades out over the new one, where somebody has seen it.
void Status::SetLook(const StatusLook& look)
{
    m_oldLook = std::exchange(m_look, look);
    const bool fades = m_oldLook.HasPicture() && m_look.HasPicture() && FrIsVisible(Frame()) &&
                       !FrTestStyle(Frame(), UI_CTL_PROGRESS_PALE);
    m_fadeLeft = fades ? FADE_SECONDS : 0;
    if (fades)
        FrMsgSubscribe<FrTickMsg>(*this);
    FrInvalidateMask(Frame(), UI_PROGRESS_FILL_LAYERS);
}

void Status::Tick(const FrTickMsg& in)
{
    m_fadeLeft = std::max(m_fadeLeft - in.seconds, 0.0f);
    if (m_fadeLeft > 0)
    {
        if (!m_hasThreshold && m_overlay.Model())
            GrModelSetAlpha(m_overlay.Model(),
                            static_cast<uint8_t>((1 - UiProgressEase(m_fadeLeft, FADE_SECONDS)) * 255));
        return;
    }
    FrMsgUnsubscribe<FrTickMsg>(*this);
    FrInvalidateMask(Frame(), UI_PROGRESS_FILL_LAYERS);
}

FrFlow Status::Draw(const CtlProgressDrawMsg& in)
{
    const UiProgressCanvas canvas(Frame(), in.rect, FrTestStyle(Frame(), UI_CTL_PROGRESS_PALE));
    const float part = CtlProgressFraction(in.value, in.maximum);
    if (in.Has(FILL_LAYER))
        DrawFill(canvas, part);
    if (in.Has(OVERLAY_LAYER))
        DrawOverlay(canvas, part, in.maximum);
    if (in.Has(FRAME_LAYER))
    {
        if (FrTestStyle(Frame(), UI_CTL_PROGRESS_LARGE))
            canvas.AddArt(ART_BAR_FRAME_LARGE, {7, 2, 7, 2}, FRAME_LAYER);
        else
            canvas.AddArt(ART_BAR_FRAME, {2, 2, 2, 2}, FRAME_LAYER);
    }
    if (in.Has(TEXT_LAYER))
        DrawText(canvas, in.text);
    if (in.Has(MARK_LAYER) && (m_isMarked || m_isMarkedOther))
    {
        const UiArt& mark = !m_isMarkedOther ? ART_BAR_HOVER : m_isMarked ? ART_BAR_BOTH : ART_BAR_CHOSEN;
        canvas.AddArt(mark, {2, 2, 2, 2}, MARK_LAYER);
    }
    return FrFlow::STOP;
}

void Status::DrawFill(const UiProgressCanvas& canvas, float part)
{
    m_fill.Forget();
    if (m_look.HasPicture())
    {
        m_fill.Draw(Frame(), canvas, m_look.MakeMaterial().get(), STATUS_SHAPE, FILL_LAYER, part);
        return;
    }
    // Whoever sees these colours has forgotten to choose a kind.
    constexpr uint32_t FULL = 0xFFFF00FF, EMPTY = 0xFF800080;
    const Rect& bar = canvas.rect;
    const float split = bar.x0 + (bar.x1 - bar.x0) * part;
    const auto add = [&](uint32_t color, float from, float to) {
        canvas.Finish(FrContentAddModel(Frame(), FrModelColorMaterial(color), {from, bar.y0, to, bar.y1}, FILL_LAYER));
    };
    add(FULL, bar.x0, split);
    add(EMPTY, split, bar.x1);
}

void Status::DrawOverlay(const UiProgressCanvas& canvas, float part, uint32_t maximum)
{
    m_overlay.Forget();
    m_hasThreshold = m_threshold < maximum;
    if (m_hasThreshold)
        m_overlay.Draw(Frame(), canvas, UiProgressMakeMaterial(ART_MISSION_OVERLAY).get(), UI_PROGRESS_MISSION_SHAPE,
                       OVERLAY_LAYER, CtlProgressFraction(m_threshold, maximum));
    else if (m_fadeLeft > 0)
        GrModelSetAlpha(
            m_overlay.Draw(Frame(), canvas, m_oldLook.MakeMaterial().get(), STATUS_SHAPE, OVERLAY_LAYER, part),
            static_cast<uint8_t>((1 - UiProgressEase(m_fadeLeft, FADE_SECONDS)) * 255));
}

void Status::DrawText(const UiProgressCanvas& canvas, const char16_t* text)
{
    constexpr float BEYOND = 5000;     // more room than any text needs
    const bool isWide = FrTestStyle(Frame(), UI_CTL_PROGRESS_WIDE_TEXT);
    const bool hasText = text && (isWide || canvas.HasRoomForText());
    if (hasText)
    {
        const Rect extents = canvas.AddText({text, FNT_EFFECT_SHADOW, TEXT_LAYER, isWide ? BEYOND : 0}).layout.extents;
        m_textWidth = std::max(m_textWidth, extents.x1 - extents.x0);
    }
    if (m_arrows)
        canvas.AddArrows(m_arrows, hasText ? m_textWidth : 0, TEXT_LAYER);
}

FrFlow Status::Change(const CtlProgressChangedMsg& in)
{
    if (in.changed & (CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM))
    {
        const uint32_t maximum = GetMaximum();
        const float part = GetPart();
        if (m_look.HasPicture())
            m_fill.Move(part);
        else
            FrInvalidateMask(Frame(), 1 << FILL_LAYER);
        if (m_hasThreshold == (m_threshold < maximum))
            m_overlay.Move(m_hasThreshold ? CtlProgressFraction(m_threshold, maximum) : part);
        else
            FrInvalidateMask(Frame(), 1 << OVERLAY_LAYER);
    }
    if (in.changed & CTL_PROGRESS_TEXT)
        FrInvalidateMask(Frame(), 1 << TEXT_LAYER);
    return FrFlow::STOP;
}

constexpr FrRow<Status> STATUS_ROWS[] = {
    FrOn<FrMarginsMsg, &Status::GetMargins>,
    FrOn<FrMeasureMsg, &UiProgressSkin::Measure>,
    FrHearWhile<FrTickMsg, &Status::Tick>,
    FrOn<CtlProgressDrawMsg, &Status::Draw>,
    FrOn<CtlProgressChangedMsg, &Status::Change>,
    // from its owner
    FrOn<UiCtlProgressMarkMsg, &Status::Mark>,
    FrOn<UiCtlProgressThresholdMsg, &Status::SetThreshold>,
    FrOn<UiCtlProgressStatusArrowsMsg, &Status::SetArrows>,
    FrOn<UiCtlProgressMarkOtherMsg, &Status::MarkOther>,
    FrOn<UiCtlProgressKindMsg, &Status::SetKind>,
    FrOn<UiCtlProgressTintMsg, &Status::SetTint>,
};
}

constinit const FrClass UiCtlProgressSmoothProc = {
    .rows = SMOOTH_ROWS, .base = &CtlProgressProc, .open = OpenWhite, .close = CloseWhite};
constinit const FrClass UiCtlProgressStatusProc = {
    .rows = STATUS_ROWS, .base = &CtlProgressProc, .open = OpenTinted, .close = CloseTinted};
