#include "Ui/GameControls/UiProgressInt.h"

#include "Base/rtl/Math.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/BareControls/CtlColor.h"

#include <cstdlib>

// --- What all looks share ---

float UiProgressEase(float left, float duration)
{
    if (duration <= 0)
        return 1;
    const float way = std::clamp(1 - left / duration, 0.0f, 1.0f);
    return way * way * (3 - 2 * way);
}

namespace
{
constexpr float COLOR_SECONDS = 0.5f;
}

uint32_t UiProgressColor::Now() const
{
    uint32_t color = 0;
    const float way = UiProgressEase(m_left, COLOR_SECONDS);
    for (uint32_t shift = 0; shift < 32; shift += 8)
    {
        const auto from = static_cast<float>(m_from >> shift & 0xFF), to = static_cast<float>(m_to >> shift & 0xFF);
        color |= static_cast<uint32_t>(from + (to - from) * way) << shift;
    }
    return color;
}

void UiProgressColor::Start(uint32_t argb)
{
    m_from = Now();
    m_to = argb;
    m_left = COLOR_SECONDS;
}

UiProgressCanvas::UiProgressCanvas(FrameId frame, const Rect& place, bool isPale)
    : rect(CtlProgressIsVertical(place) ? CtlProgressTurnRect(place) : place), m_frame(frame),
      m_isTall(CtlProgressIsVertical(place)), m_isPale(isPale)
{
}

HGrModel UiProgressCanvas::Finish(HGrModel model) const
{
    constexpr uint8_t PALE = 60;
    if (model && m_isTall)
        CtlProgressTurnModel(model);
    if (model && m_isPale)
        GrModelSetAlpha(model, PALE);
    return model;
}

HGrModel UiProgressCanvas::AddArt(UiArt art, const Rect& beyond, uint32_t layer) const
{
    art.flags |= GR_LAYER_PART_COLOR;
    const Rect around = {rect.x0 - beyond.x0, rect.y0 - beyond.y0, rect.x1 + beyond.x1, rect.y1 + beyond.y1};
    return Finish(UiArtAdd(m_frame, art, around, layer));
}

FrContentText UiProgressCanvas::AddText(const Text& text) const
{
    const float pixel = FrGetPixelSize();
    const FrContentText drawn =
        FrContentAddText(m_frame,
                         {.text = text.text,
                          .rect = {rect.x0 - text.beyond, rect.y0 - pixel, rect.x1 + text.beyond, rect.y1 - pixel},
                          .flags = FR_TEXT_CENTRE | FR_TEXT_MIDDLE | FR_TEXT_SINGLE_LINE,
                          .effects = text.effects,
                          .color = CTL_COLOR_TEXT},
                         text.layer);
    for (const Owned<HGrModel>& line : drawn.models)
        Finish(line.get());
    return drawn;
}

bool UiProgressCanvas::HasRoomForText() const
{
    constexpr float LEAST = 0.85f;     // of a line's height
    return !m_isTall && rect.y1 - rect.y0 >= LEAST * FrGetFontHeight(m_frame);
}

void UiProgressCanvas::AddArrows(int32_t count, float textWidth, uint32_t layer) const
{
    const ImgSize cell = ART_RATE_ARROWS.cell;
    const float height = FrGetFontHeight(m_frame);
    const float width = static_cast<float>(cell.width) / static_cast<float>(cell.height) * height;
    const int32_t arrows = std::abs(count);
    const float reserved = width * static_cast<float>(arrows + 1),
                gap = (textWidth > 0 ? textWidth + 2 * width : 3 * width) / 2;
    const float middle = (rect.x0 + rect.x1) / 2, y = (rect.y0 + rect.y1 - height) / 2;

    const bool isRising = count > 0;
    const uint32_t left = isRising ? cell.width : 0;
    float x =
        isRising ? std::min(middle + gap, rect.x1 - reserved) : std::max(middle - gap, rect.x0 + reserved) - width;
    for (int32_t i = 0; i < arrows && x >= rect.x0 && x + width <= rect.x1; ++i, x += isRising ? width : -width)
        Finish(FrContentAddTexture(m_frame, ART_RATE_ARROWS, {x, y, x + width, y + height},
                                   {left, 0, left + cell.width, cell.height}, layer));
}

Owned<HGrMaterial> UiProgressMakeMaterial(const UiArt& art)
{
    FrTexture texture = art;
    texture.flags |= UI_PROGRESS_FILL_FLAGS;
    return FrModelTextureMaterial(texture);
}

HGrModel UiProgressFill::Draw(FrameId frame, const UiProgressCanvas& canvas, HGrMaterial material,
                              const UiProgressShape& shape, uint32_t layer, float part)
{
    const HGrModel model = canvas.Finish(FrContentAddModel(frame, material, canvas.rect, layer));
    m_model.reset(model ? HandleDuplicate(model) : nullptr);
    m_bar = canvas.rect;
    m_shape = shape;
    Move(part);
    return model;
}

void UiProgressFill::Move(float part) const
{
    if (!m_model)
        return;
    const float length = m_bar.x1 - m_bar.x0, change = m_shape.end - m_shape.start;
    const float place = MathRoundF(m_bar.x0 + part * (length - change));
    const float start = std::min(place, place + change) - m_shape.start;
    const float end = std::max(place, place + change) + m_shape.width - m_shape.end;
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransScaleTranslate(GR_TRANS_TEXTURE, {length / (end - start), 1, 1}, {(m_bar.x0 - start) / (end - start), 0, 0});
    GrModelSetTextureTransform(m_model.get(), 0);
}

namespace
{
constexpr uint32_t FILL_LAYER = UI_PROGRESS_FILL_LAYER, OVERLAY_LAYER = UI_PROGRESS_OVERLAY_LAYER;
constexpr UiProgressShape LOAD_SHAPE = {256, 180, 186};

// --- Loading ---

constexpr const UiArt* LOAD_FILLS[] = {&ART_LOAD_FIRST, &ART_LOAD_SECOND, &ART_LOAD_THIRD, &ART_LOAD_FOURTH};
constexpr uint32_t NO_COLOR = std::size(LOAD_FILLS);

class Load : public UiProgressSkin
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({4, 2, 4, 2}); }
    FrFlow Draw(const CtlProgressDrawMsg& in);
    FrFlow Change(const CtlProgressChangedMsg& in)
    {
        if (in.changed & (CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM))
            for (const UiProgressFill* fill : {&m_fill, &m_oldFill})
                fill->Move(GetPart());
        if (in.changed & CTL_PROGRESS_TEXT)
            FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
        return FrFlow::STOP;
    }

    void Flash() { StartFlash(ART_LOAD_GLOW); }
    void FlashOther() { StartFlash(ART_LOAD_GLOW_BAD); }
    void SetColor(const UiCtlProgressLoadColorMsg& in)
    {
        if (!ED_CHECK(in.color <= NO_COLOR) || in.color == m_color)
            return;
        m_oldColor = std::exchange(m_color, in.color);
        if (m_oldColor != NO_COLOR && m_color != NO_COLOR)
        {
            m_colorLeft = COLOR_SECONDS;
            FrMsgSubscribe<FrTickMsg>(*this);
        }
        FrInvalidateMask(Frame(), UI_PROGRESS_FILL_LAYERS);
    }
    void Tick(const FrTickMsg& in);

private:
    static constexpr uint32_t FRAME_LAYER = 8, GLOW_LAYER = 9;
    static constexpr float COLOR_SECONDS = 0.3f, RISE_SECONDS = 0.2f, FALL_SECONDS = 1;

    void StartFlash(const UiArt& glow)
    {
        m_glow = &glow;
        m_flashSeconds = 0;
        FrMsgSubscribe<FrTickMsg>(*this);
        FrInvalidateMask(Frame(), 1 << GLOW_LAYER);
    }
    void UpdateAlpha() const;

    UiProgressFill m_fill, m_oldFill;
    uint32_t m_color = NO_COLOR, m_oldColor = NO_COLOR;
    float m_colorLeft = 0;
    const UiArt* m_glow = nullptr;     // while it flashes
    float m_flashSeconds = 0;
    Owned<HGrModel> m_glowModel;
};

FrFlow Load::Draw(const CtlProgressDrawMsg& in)
{
    const UiProgressCanvas canvas(Frame(), in.rect);
    const auto draw = [&](UiProgressFill& fill, uint32_t color, uint32_t layer)
    {
        if (!in.Has(layer))
            return;
        fill.Forget();
        if (color != NO_COLOR)
            fill.Draw(Frame(), canvas, UiProgressMakeMaterial(*LOAD_FILLS[color]).get(), LOAD_SHAPE, layer,
                      CtlProgressFraction(in.value, in.maximum));
    };
    draw(m_fill, m_color, FILL_LAYER);
    draw(m_oldFill, m_colorLeft > 0 ? m_oldColor : NO_COLOR, OVERLAY_LAYER);

    if (in.Has(FR_LAYER_TEXT) && in.text && canvas.HasRoomForText())
        canvas.AddText({in.text, FNT_EFFECT_GLOW, FR_LAYER_TEXT});
    if (in.Has(FRAME_LAYER))
        canvas.AddArt(ART_LOAD_FRAME, {3, 3, 4, 2}, FRAME_LAYER);
    if (in.Has(GLOW_LAYER))
    {
        const HGrModel glow = m_glow ? canvas.AddArt(*m_glow, {3, 3, 4, 2}, GLOW_LAYER) : nullptr;
        m_glowModel.reset(glow ? HandleDuplicate(glow) : nullptr);
    }
    UpdateAlpha();
    return FrFlow::STOP;
}

void Load::UpdateAlpha() const
{
    const auto set = [](HGrModel model, float alpha)
    {
        if (model)
            GrModelSetAlpha(model, static_cast<uint8_t>(alpha * 255));
    };
    set(m_oldFill.Model(), 1 - UiProgressEase(m_colorLeft, COLOR_SECONDS));
    set(m_glowModel.get(), m_flashSeconds < RISE_SECONDS ? UiProgressEase(RISE_SECONDS - m_flashSeconds, RISE_SECONDS)
                                                         : UiProgressEase(m_flashSeconds - RISE_SECONDS, FALL_SECONDS));
}

void Load::Tick(const FrTickMsg& in)
{
    if (m_colorLeft > 0)
    {
        m_colorLeft = std::max(m_colorLeft - in.seconds, 0.0f);
        if (m_colorLeft <= 0)
            FrInvalidateMask(Frame(), UI_PROGRESS_FILL_LAYERS);
    }
    m_flashSeconds += in.seconds;
    if (m_glow && m_flashSeconds >= RISE_SECONDS + FALL_SECONDS)
    {
        m_glow = nullptr;
        FrInvalidateMask(Frame(), 1 << GLOW_LAYER);
    }
    UpdateAlpha();
    if (m_colorLeft <= 0 && !m_glow)
        FrMsgUnsubscribe<FrTickMsg>(*this);
}

constexpr FrRow<Load> LOAD_ROWS[] = {
    FrOn<FrMarginsMsg, &Load::GetMargins>,
    FrOn<FrMeasureMsg, &UiProgressSkin::Measure>,
    FrHearWhile<FrTickMsg, &Load::Tick>,
    FrOn<CtlProgressDrawMsg, &Load::Draw>,
    FrOn<CtlProgressChangedMsg, &Load::Change>,
    // from its owner
    FrOn<UiCtlProgressFlashMsg, &Load::Flash>,
    FrOn<UiCtlProgressFlashOtherMsg, &Load::FlashOther>,
    FrOn<UiCtlProgressLoadColorMsg, &Load::SetColor>,
};

// --- Missions ---

class Mission : public UiProgressSkin
{
public:
    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({2, 2, 2, 2}); }
    FrFlow Draw(const CtlProgressDrawMsg& in);
    FrFlow Change(const CtlProgressChangedMsg& in)
    {
        if (in.changed & (CTL_PROGRESS_VALUE | CTL_PROGRESS_MAXIMUM))
            for (const UiProgressFill* fill : {&m_fill, &m_overlay})
                fill->Move(GetPart());
        return FrFlow::STOP;
    }

    void SetFrameColor(const UiCtlProgressFrameColorMsg& in) { Start(m_frameColor, in.color); }
    void SetFillColor(const UiCtlProgressFillColorMsg& in) { Start(m_fillColor, in.color); }
    void SetArrows(const UiCtlProgressArrowsMsg& in)
    {
        if (std::exchange(m_arrows, in.count) != in.count)
            FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    }
    void Tick(const FrTickMsg& in)
    {
        m_fillColor.Advance(in.seconds);
        m_frameColor.Advance(in.seconds);
        Recolor();
        if (m_fillColor.IsStill() && m_frameColor.IsStill())
            FrMsgUnsubscribe<FrTickMsg>(*this);
    }

private:
    static constexpr uint32_t FRAME_LAYER = 8;

    void Start(UiProgressColor& fade, uint32_t color)
    {
        fade.Start(color);
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void Recolor() const
    {
        if (m_fill.Model())
            GrModelSetColor(m_fill.Model(), m_fillColor.Now());
        if (m_frame)
            GrModelSetColor(m_frame.get(), m_frameColor.Now());
    }

    UiProgressFill m_fill, m_overlay;
    Owned<HGrModel> m_frame;
    UiProgressColor m_fillColor, m_frameColor;
    int32_t m_arrows = 0;
};

FrFlow Mission::Draw(const CtlProgressDrawMsg& in)
{
    const UiProgressCanvas canvas(Frame(), in.rect);
    const float part = CtlProgressFraction(in.value, in.maximum);
    if (in.Has(FILL_LAYER))
        m_fill.Draw(Frame(), canvas, UiProgressMakeMaterial(ART_MISSION_FILL).get(), UI_PROGRESS_MISSION_SHAPE,
                    FILL_LAYER, part);
    if (in.Has(OVERLAY_LAYER))
        m_overlay.Draw(Frame(), canvas, UiProgressMakeMaterial(ART_MISSION_OVERLAY).get(), UI_PROGRESS_MISSION_SHAPE,
                       OVERLAY_LAYER, part);
    if (in.Has(FR_LAYER_TEXT) && m_arrows)
        canvas.AddArrows(m_arrows, 0, FR_LAYER_TEXT);
    if (in.Has(FRAME_LAYER))
    {
        const HGrModel frame = canvas.AddArt(ART_MISSION_FRAME, {3, 3, 3, 3}, FRAME_LAYER);
        m_frame.reset(frame ? HandleDuplicate(frame) : nullptr);
    }
    Recolor();
    return FrFlow::STOP;
}

constexpr FrRow<Mission> MISSION_ROWS[] = {
    FrOn<FrMarginsMsg, &Mission::GetMargins>,
    FrOn<FrMeasureMsg, &UiProgressSkin::Measure>,
    FrHearWhile<FrTickMsg, &Mission::Tick>,
    FrOn<CtlProgressDrawMsg, &Mission::Draw>,
    FrOn<CtlProgressChangedMsg, &Mission::Change>,
    // from its owner
    FrOn<UiCtlProgressFrameColorMsg, &Mission::SetFrameColor>,
    FrOn<UiCtlProgressFillColorMsg, &Mission::SetFillColor>,
    FrOn<UiCtlProgressArrowsMsg, &Mission::SetArrows>,
};
}

constinit const FrClass UiCtlProgressLoadProc = {.rows = LOAD_ROWS, .base = &CtlProgressProc};
constinit const FrClass UiCtlProgressMissionProc = {.rows = MISSION_ROWS, .base = &CtlProgressProc};
