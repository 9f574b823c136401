#include "Ui/BareControls/CtlTextSelectable.h"

#include "Base/rtl/Str.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlPopup.h"

namespace
{
constexpr int32_t NO_NUMBER = -1;

class TextSelectable : public CtlLabelled
{
public:
    void Create(const FrCreateMsg& in)
    {
        if (in.Text())
            SetCoded(in.Text());
        if (FrTestStyle(Frame(), CTL_TEXT_SELECTABLE_BY_HOVER))
            s_mouse = {};
    }

    // --- Looks ---

    FrFlow GetMargins(FrMarginsMsg& in) { return in.Answer({1, 0, 1, 2}); }
    void Build(const FrBuildMsg& in);
    void DrawText(CtlDrawTextMsg& in) { CtlPaintText(Frame(), in); }
    void DrawHighlight(const CtlTextSelectableHighlightMsg& in);
    void Measure(FrMeasureMsg& in);

    // --- Input ---

    void Enable(const FrEnableMsg& in)
    {
        FrInvalidateMask(Frame(), 1 << FR_LAYER_TEXT);
        if (!in.isEnabled && m_isSelected)
            FrNotifyParent(Frame(), CtlItemBarred{});
    }
    void Hover()
    {
        if (m_isSelectable)
            FrInvalidate(Frame());
    }
    void Move(const FrMouseMoveMsg& in)
    {
        const bool follows = FrTestStyle(Frame(), CTL_TEXT_SELECTABLE_BY_HOVER) && s_mouse.HasMoved(Frame(), in);
        if (m_isSelectable && !m_isSelected && follows)
            FrNotifyParent(Frame(), CtlItemWanted{});
    }
    void Press(const FrPressMsg& in)
    {
        if (!m_isSelectable || in.button != OsMouseButton::LEFT)
            return;
        if (!m_isSelected)
            FrNotifyParent(Frame(), CtlItemWanted{});
        if (!FrTestStyle(Frame(), CTL_TEXT_SELECTABLE_ON_RELEASE))
            FrNotifyParent(Frame(), CtlItemClicked{in});
    }
    void Release(const FrReleaseMsg& in)
    {
        if (m_isSelectable && in.isOver && in.button == OsMouseButton::LEFT &&
            FrTestStyle(Frame(), CTL_TEXT_SELECTABLE_ON_RELEASE))
            FrNotifyParent(Frame(), CtlItemClicked{in});
    }

    // --- From the list ---

    void Deselect()
    {
        if (ED_CHECK(m_isSelected))
            SetSelected(false);
    }
    void Select(CtlSelectMsg& in)
    {
        in.isRefused = !m_isSelectable;
        if (m_isSelectable && ED_CHECK(!m_isSelected))
            SetSelected(true);
    }

    // --- From its owner ---

    void GetNumber(CtlTextSelectableGetNumberMsg& in)
    {
        in.number = m_number;
        in.width = m_numberWidth;
    }
    void GetSelectable(CtlTextSelectableGetSelectableMsg& in) { in.isSelectable = m_isSelectable; }
    void GetState(CtlStateMsg& in)
    {
        if (m_isSelected)
            in.state |= CTL_SELECTED;
    }
    // Sorting asks so often that the classes below needn't look at it, too.
    FrFlow GetText(CtlTextSelectableGetTextMsg& in)
    {
        in.text = m_label.Shown().data();
        return FrFlow::STOP;
    }
    void SetNumber(const CtlTextSelectableNumberMsg& in)
    {
        if (in.number == m_number && in.width == m_numberWidth)
            return;
        m_number = in.number;
        m_numberWidth = in.width;
        ShowLabel();
    }
    void SetSelectable(const CtlTextSelectableSelectableMsg& in)
    {
        if (std::exchange(m_isSelectable, in.isSelectable) == in.isSelectable)
            return;
        FrInvalidate(Frame());
        if (!m_isSelectable && m_isSelected)
            FrNotifyParent(Frame(), CtlItemBarred{});
    }
    void SetText(const CtlTextSelectableMsg& in)
    {
        if (!in.text)
            Clear();
        else if (m_label.IsLiteral() || StrCompareW(m_label.Stored(), in.text) != 0)
            SetCoded(in.text);
    }
    void SetPlain(const CtlTextSelectablePlainMsg& in)
    {
        if (in.text)
            SetLiteral(in.text);
        else
            Clear();
    }

private:
    void Clear()
    {
        if (m_label.IsEmpty())
            return;
        m_label.Clear();
        ShowLabel();
    }
    void SetSelected(bool isSelected)
    {
        m_isSelected = isSelected;
        FrInvalidate(Frame());
    }
    bool HasNumber() const { return m_number != NO_NUMBER; }
    uint32_t TextFlags() const
    {
        return FrTestStyle(Frame(), CTL_TEXT_SELECTABLE_SINGLE_LINE) ? uint32_t{FR_TEXT_SINGLE_LINE} : 0;
    }

    static inline CtlMouseTrail s_mouse;     // one for all: keys also scroll them under the mouse

    bool m_isSelected = false, m_isSelectable = true;
    int32_t m_number = NO_NUMBER;
    float m_numberWidth = 0;
};

void TextSelectable::Build(const FrBuildMsg& in)
{
    if (in.Has(FR_LAYER_TEXT))
    {
        const uint32_t state = CtlGetState(Frame());
        Rect rect = in.rect;
        if (HasNumber())
        {
            const float end = std::min(rect.x1, rect.x0 + m_numberWidth);
            char16_t number[20];
            StrPrintfW(number, std::size(number), u"%i", m_number);
            FrSendMessage(
                Frame(),
                CtlDrawTextMsg{{.text = number, .rect = {rect.x0, rect.y0, end, rect.y1}}, state, CtlTextPart::NUMBER});
            rect.x0 = end;
        }
        if (!m_label.Shown().empty())
            FrSendMessage(Frame(),
                          CtlDrawTextMsg{{.text = m_label.Shown(), .rect = rect, .flags = TextFlags()}, state});
    }
    FrSendMessage(Frame(), CtlTextSelectableHighlightMsg{in.mask, in.outer});
}

void TextSelectable::DrawHighlight(const CtlTextSelectableHighlightMsg& in)
{
    const bool isHovered = FrIsHovered(Frame());
    if (!(in.mask & 1) || !m_isSelectable || !(m_isSelected || isHovered))
        return;
    const uint32_t color = m_isSelected && isHovered ? 0xFF969696 : m_isSelected ? 0xFF808080 : 0xFF404040;
    FrContentAddModel(Frame(), FrModelColorMaterial(color), in.rect, 0);
}

void TextSelectable::Measure(FrMeasureMsg& in)
{
    const float line = FrGetFontHeight(Frame());
    if (!m_label.Shown().empty())
        in.needed = FrTextMeasure(Frame(),
                                  {.text = m_label.Shown(), .rect = {0, 0, in.width, in.height}, .flags = TextFlags()});
    else if (FrTestStyle(Frame(), CTL_TEXT_SELECTABLE_SINGLE_LINE))
        in.needed.height = std::min(in.height, line);
    if (HasNumber())
        in.needed = {std::min(in.needed.width + m_numberWidth, in.width),
                     std::min(std::max(in.needed.height, line), in.height)};
}

constexpr FrRow<TextSelectable> ROWS[] = {
    FrOn<CtlTextSelectableGetTextMsg, &TextSelectable::GetText>,     // first, for the same reason
    FrOn<FrCreateMsg, &TextSelectable::Create>,
    FrOn<FrMarginsMsg, &TextSelectable::GetMargins>,
    FrOn<FrBuildMsg, &TextSelectable::Build>,
    FrOn<FrMeasureMsg, &TextSelectable::Measure>,
    FrOn<FrEnableMsg, &TextSelectable::Enable>,
    FrOn<FrHoverMsg, &TextSelectable::Hover>,
    FrOn<FrMouseMoveMsg, &TextSelectable::Move>,
    FrOn<FrPressMsg, &TextSelectable::Press>,
    FrOn<FrReleaseMsg, &TextSelectable::Release>,
    // from the list
    FrOn<CtlDeselectMsg, &TextSelectable::Deselect>,
    FrOn<CtlSelectMsg, &TextSelectable::Select>,
    // from its owner
    FrOn<CtlTextSelectableGetNumberMsg, &TextSelectable::GetNumber>,
    FrOn<CtlTextSelectableGetSelectableMsg, &TextSelectable::GetSelectable>,
    FrOn<CtlStateMsg, &TextSelectable::GetState>,
    FrOn<CtlTextSelectableNumberMsg, &TextSelectable::SetNumber>,
    FrOn<CtlTextSelectableSelectableMsg, &TextSelectable::SetSelectable>,
    FrOn<CtlTextSelectableMsg, &TextSelectable::SetText>,
    FrOn<CtlTextSelectablePlainMsg, &TextSelectable::SetPlain>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &TextSelectable::DrawText>,
    FrOn<CtlTextSelectableHighlightMsg, &TextSelectable::DrawHighlight>,
};
}

constinit const FrClass CtlTextSelectableProc = {.rows = ROWS, .base = &CtlDefControlProc};

bool CtlTextSelectableIsSelectable(FrameId item)
{
    return FrSendMessage(item, CtlTextSelectableGetSelectableMsg{}).isSelectable;
}

bool CtlTextSelectableIsSelected(FrameId item)
{
    return FrSendMessage(item, CtlStateMsg{}).state & CTL_SELECTED;
}

const char16_t* CtlTextSelectableGetText(FrameId item)
{
    return FrSendMessage(item, CtlTextSelectableGetTextMsg{}).text;
}

void CtlTextSelectableSetNumber(FrameId item, int32_t number, float width)
{
    FrSendMessage(item, CtlTextSelectableNumberMsg{number, width});
}

// --- The order of names ---

namespace
{
bool IsDigit(char16_t character)
{
    return character >= u'0' && character <= u'9';
}
}

// Numbers decide only where the texts behind them are alike.
int32_t CtlTextSelectableNaturalCompare(const char16_t* a, const char16_t* b)
{
    if (!ED_CHECK(a && b))
        return 0;
    uint32_t numberA = 0, numberB = 0;     // the last ones
    const auto compareNumbers = [&] { return int32_t{numberA > numberB} - int32_t{numberA < numberB}; };
    for (;; ++a, ++b)
    {
        if (IsDigit(*a) && IsDigit(*b))
        {
            if (numberA != numberB)
                return compareNumbers();
            numberA = StrToUintW(a, &a);
            numberB = StrToUintW(b, &b);
        }
        if (*a != *b)
            return *a > *b ? 1 : -1;
        if (*a == 0)
            return compareNumbers();
    }
}

bool CtlTextSelectableCompareFrames(FrameId a, FrameId b)
{
    return CtlTextSelectableNaturalCompare(CtlTextSelectableGetText(a), CtlTextSelectableGetText(b)) > 0;
}
