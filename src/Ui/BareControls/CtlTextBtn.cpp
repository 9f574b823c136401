#include "Ui/BareControls/CtlTextBtn.h"

#include "Graphics/Core/GrFont.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlPush.h"

namespace
{
constexpr bool IsClickKey(uint32_t key)
{
    return key == KEY_ENTER || key == KEY_PAD_ENTER || key == KEY_SPACE;
}

class TextBtn : public CtlPush
{
public:
    TextBtn() : CtlPush(CTL_TEXT_BTN_ON_PRESS) {}

    void Create(const FrCreateMsg& in)
    {
        FrCursorSetStandard(Frame(), FrCursor::HAND);
        if (in.Text())
            SetCoded(in.Text());
    }
    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(FR_LAYER_TEXT))
            return;
        FrTextLayoutRequest text = Request(in.rect);
        text.flags = FR_TEXT_MIDDLE;
        text.color = FrIsHovered(Frame()) ? m_hoverColor : m_color;
        m_tint.Draw(Frame(), text, FrTestStyle(Frame(), CTL_TEXT_BTN_TINTED));
    }
    void Measure(FrMeasureMsg& in)
    {
        if (!m_label.Shown().empty())
            in.needed = FrTextMeasure(Frame(), Request({0, 0, in.width, in.height}));
    }

    FrFlow KeyDown(const FrKeyDownMsg& in)
    {
        if (!IsClickKey(in.key))
            return FrFlow::GO_ON;
        SetPressed(true);
        if (IsPressed() && ClicksOnPress())
            Click();
        return FrFlow::STOP;
    }
    void KeyUp(const FrKeyUpMsg& in)
    {
        if (!IsClickKey(in.key) || !IsPressed())
            return;
        SetPressed(false);
        if (!ClicksOnPress())
            Click();
    }
    void Hover(const FrHoverMsg& in)
    {
        Redraw();
        FrNotifyParent(Frame(), CtlHovered{in.isOver});
    }
    void Redraw() { FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT); }

    void ClickFor()
    {
        if (!IsPressed())
            Click();
    }
    void GetColor(CtlTextBtnGetColorMsg& in) { in.color = m_color; }
    void GetHoverColor(CtlTextBtnGetHoverColorMsg& in) { in.color = m_hoverColor; }
    void GetText(CtlTextBtnGetTextMsg& in)
    {
        in.text = m_label.Shown().data();
        in.length = static_cast<uint32_t>(m_label.Shown().size());
    }
    void SetColor(const CtlTextBtnColorMsg& in)
    {
        m_color = in.color;
        Redraw();
    }
    void SetEffects(const CtlTextBtnEffectsMsg& in)
    {
        m_effects = in.effects;
        ShowLabel();
    }
    void SetHoverColor(const CtlTextBtnHoverColorMsg& in)
    {
        m_hoverColor = in.color;
        Redraw();
    }
    void SetTint(const CtlTextBtnTintMsg& in) { m_tint.SetColor(in.color); }
    void SetText(const CtlTextBtnTextMsg& in) { SetCoded(in.text); }
    void SetPlain(const CtlTextBtnPlainTextMsg& in) { SetLiteral(in.text); }

private:
    void Click() override { FrNotifyParent(Frame(), CtlClicked{}); }

    FrTextLayoutRequest Request(const Rect& rect) const
    {
        return {.text = m_label.Shown(), .rect = rect, .effects = m_effects};
    }

    uint32_t m_color = 0xFF64BEEB, m_hoverColor = 0xFF78D2FF;
    uint32_t m_effects = GR_FONT_UNDERLINE;
    CtlTint m_tint;
};

constexpr FrRow<TextBtn> ROWS[] = {
    FrOn<FrCreateMsg, &TextBtn::Create>,
    FrOn<FrBuildMsg, &TextBtn::Build>,
    FrOn<FrMeasureMsg, &TextBtn::Measure>,
    FrOn<FrKeyDownMsg, &TextBtn::KeyDown>,
    FrOn<FrKeyUpMsg, &TextBtn::KeyUp>,
    FrOn<FrFocusMsg, &TextBtn::Redraw>,
    FrOn<FrHoverMsg, &TextBtn::Hover>,
    // from its owner
    FrOn<CtlTextBtnClickMsg, &TextBtn::ClickFor>,
    FrOn<CtlTextBtnGetColorMsg, &TextBtn::GetColor>,
    FrOn<CtlTextBtnGetHoverColorMsg, &TextBtn::GetHoverColor>,
    FrOn<CtlTextBtnGetTextMsg, &TextBtn::GetText>,
    FrOn<CtlTextBtnColorMsg, &TextBtn::SetColor>,
    FrOn<CtlTextBtnEffectsMsg, &TextBtn::SetEffects>,
    FrOn<CtlTextBtnHoverColorMsg, &TextBtn::SetHoverColor>,
    FrOn<CtlTextBtnTintMsg, &TextBtn::SetTint>,
    FrOn<CtlTextBtnTextMsg, &TextBtn::SetText>,
    FrOn<CtlTextBtnPlainTextMsg, &TextBtn::SetPlain>,
};
}

constinit const FrClass CtlTextBtnProc = {.rows = ROWS, .base = &CtlDefControlProc};

void CtlTextBtnSetValue(FrameId button, CodedText text)
{
    FrSendMessage(button, CtlTextBtnTextMsg{text});
}

void CtlTextBtnSetLiteralText(FrameId button, std::u16string_view text)
{
    FrSendMessage(button, CtlTextBtnPlainTextMsg{text});
}

const char16_t* CtlTextBtnGetText(FrameId button)
{
    return FrSendMessage(button, CtlTextBtnGetTextMsg{}).text;
}
