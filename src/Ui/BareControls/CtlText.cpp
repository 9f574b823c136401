#include "Ui/BareControls/CtlText.h"

#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/BareControls/CtlPaint.h"

namespace
{
struct Flag
{
    uint32_t style;     // CtlTextStyle
    uint32_t text;      // FrTextFlags
};
constexpr Flag FLAGS[] = {
    {CTL_TEXT_CENTRE, FR_TEXT_CENTRE},           {CTL_TEXT_RIGHT, FR_TEXT_RIGHT},
    {CTL_TEXT_BOTTOM, FR_TEXT_BOTTOM},           {CTL_TEXT_MIDDLE, FR_TEXT_MIDDLE},
    {CTL_TEXT_SINGLE_LINE, FR_TEXT_SINGLE_LINE},
};

class Text : public CtlLabelled
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrIgnoreMouse(Frame());
        if (in.Text())
            SetCoded(in.Text());
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(FR_LAYER_TEXT))
            m_tint.Draw(Frame(), Request(in.rect), FrTestStyle(Frame(), CTL_TEXT_TINTED));
    }
    void Measure(FrMeasureMsg& in)
    {
        if (!m_label.Shown().empty())
            in.needed = FrTextMeasure(Frame(), Request({0, 0, in.width, in.height}));
        else if (FrTestStyle(Frame(), CTL_TEXT_SINGLE_LINE))
            in.needed = {0, FrGetFontHeight(Frame())};
    }

    void GetStored(CtlTextGetStoredMsg& in) { in.text = m_label.Stored(); }
    void GetColor(CtlTextGetColorMsg& in) { in.color = m_color; }
    void GetText(CtlTextGetTextMsg& in) { in.text = m_label.Shown().data(); }
    void SetTint(const CtlTextTintMsg& in)
    {
        if (ED_CHECK(FrTestStyle(Frame(), CTL_TEXT_TINTED)))
            m_tint.SetColor(in.color);
    }
    void SetColor(const CtlTextColorMsg& in)
    {
        if (std::exchange(m_color, in.color) != in.color)
            FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
    }
    void SetEffects(const CtlTextEffectsMsg& in)
    {
        if (std::exchange(m_effects, in.effects) != in.effects)
            ShowLabel();
    }
    void SetText(const CtlTextMsg& in) { SetCoded(in.text); }
    void SetPlain(const CtlTextPlainMsg& in)
    {
        if (ED_CHECK(in.text))
            SetLiteral(in.text);
    }

private:
    FrTextLayoutRequest Request(const Rect& rect) const
    {
        uint32_t flags = 0;
        for (const Flag& flag : FLAGS)
            if (FrTestStyle(Frame(), flag.style))
                flags |= flag.text;
        return {.text = m_label.Shown(), .rect = rect, .flags = flags, .effects = m_effects, .color = m_color};
    }

    uint32_t m_color = 0, m_effects = 0;
    CtlTint m_tint;
};

constexpr FrRow<Text> ROWS[] = {
    FrOn<FrCreateMsg, &Text::Create>,
    FrOn<FrBuildMsg, &Text::Build>,
    FrOn<FrMeasureMsg, &Text::Measure>,
    // from its owner
    FrOn<CtlTextGetStoredMsg, &Text::GetStored>,
    FrOn<CtlTextGetColorMsg, &Text::GetColor>,
    FrOn<CtlTextGetTextMsg, &Text::GetText>,
    FrOn<CtlTextTintMsg, &Text::SetTint>,
    FrOn<CtlTextColorMsg, &Text::SetColor>,
    FrOn<CtlTextEffectsMsg, &Text::SetEffects>,
    FrOn<CtlTextMsg, &Text::SetText>,
    FrOn<CtlTextPlainMsg, &Text::SetPlain>,
};
}

constinit const FrClass CtlTextProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlTextSetText(FrameId frame, CodedText text)
{
    FrSendMessage(frame, CtlTextMsg{text});
}

void CtlTextSetTextMarked(FrameId frame, PlainText text)
{
    FrSendMessage(frame, CtlTextPlainMsg{text});
}

void CtlTextSetLook(FrameId frame, const CtlTextLook& look)
{
    if (look.style != FR_TEXT_STYLE_OWN)
        FrSetFont(frame, look.style);
    FrSendMessage(frame, CtlTextEffectsMsg{look.effects});
    FrSendMessage(frame, CtlTextColorMsg{look.color});
}

const char16_t* CtlTextGetText(FrameId frame)
{
    return FrSendMessage(frame, CtlTextGetTextMsg{}).text;
}
