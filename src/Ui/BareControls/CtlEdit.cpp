#include "Ui/BareControls/CtlEditInt.h"

#include "Base/rtl/Char.h"
#include "Graphics/Core/GrDev.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Evt/EvtRec.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlImeCand.h"
#include "Ui/BareControls/CtlImeReading.h"
#include "Ui/BareControls/CtlPaint.h"
#include "Ui/BareControls/CtlScroll.h"
#include "Ui/BareControls/CtlText.h"

#include <cmath>

namespace
{
constexpr uint32_t LAYER_MARKS = 4, LAYER_SELECTION = 8, LAYER_SIGN = 9;
constexpr uint32_t WINDOW_STYLE = FR_STYLE_WINDOW | FR_STYLE_LAYS_OUT;

// By part: caret, marks, clauses, sign, selection. Transparent ones are left to skins.
constexpr uint32_t COLORS[] = {0,          0xFFF0F0F0, 0,          0x80FA3232, 0,          0x80C8C832, 0xFF64C864,
                               0x8064C864, 0xFF32C8C8, 0x80FA3232, 0x4032C8C8, 0x40C8C832, 0,          0x60A096DC};

// How an input method sees a part of what it composes.
enum ClauseAttribute : uint32_t
{
    CLAUSE_TARGET_CONVERTED = 1,
    CLAUSE_TARGET_NOT_CONVERTED = 3,
    CLAUSE_FIXED = 5     // the last one
};

constexpr uint32_t IME_ON = 5, IME_OFF = 0;     // states that show no sign

void SendIme(DdiImeOperation operation)
{
    GrDeviceImeCommand(nullptr, operation);
}

bool IsHeld(const auto& input, KeyCode modifier)
{
    return input.modifiers >> modifier & 1;
}

// A line end is two characters in the clipboard, and one here. Those around a copied line aren't meant where there is only
// one line: they would become spaces, which nobody sees in a password.
std::u16string TakeCopied(std::u16string_view copied, bool hasLines)
{
    constexpr char16_t LINE_FEED = u'\n';
    std::u16string text(copied);
    std::erase(text, u'\r');
    if (!hasLines)
    {
        text.erase(text.find_last_not_of(LINE_FEED) + 1);
        text.erase(0, text.find_first_not_of(LINE_FEED));
    }
    return text;
}
}

uint32_t CtlEditFindPlace(const GrFontWidths& widths, float x)
{
    uint32_t place = 0, end = static_cast<uint32_t>(widths.columns.Count());
    while (place < end)
    {
        const uint32_t middle = (place + end) / 2;
        if ((widths.Of(middle) + widths.Of(middle + 1)) / 2 < x)
            place = middle + 1;
        else
            end = middle;
    }
    return place;
}

// --- What is shown ---

void CtlEditBox::Create()
{
    FrSetChildOffset(Frame(), {});     // so nothing is seen beyond the client area
}

bool CtlEditBox::IsHintShown() const
{
    return m_text.Text().empty() && !m_text.IsComposing() && !m_hint.Shown().empty();
}

CtlEditBox::Same CtlEditBox::Compare(std::u16string_view a, std::u16string_view b)
{
    const auto before = static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    a.remove_prefix(before);
    b.remove_prefix(before);
    const auto behind = std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin();
    return {before, static_cast<size_t>(behind)};
}

const std::u16string& CtlEditBox::Shown()
{
    std::u16string stars;
    std::u16string_view shown = m_text.Text();
    if (IsHintShown())
        shown = m_hint.Shown();
    else if (FrTestStyle(Frame(), CTL_EDIT_PASSWORD))
        shown = stars.assign(m_text.Length(), u'*');
    const float width = GetLineWidth();
    if (width == m_lineWidth && shown == m_shown)
        return m_shown;
    const Same same = width == m_lineWidth ? Compare(m_shown, shown) : Same{};
    m_shown = shown;
    m_lineWidth = width;
    Arrange(m_shown, same);
    return m_shown;
}

void CtlEditBox::ChangeFont()
{
    m_lineWidth = -1;
    FrInvalidate(Frame());
    FrUpdateRect(Frame());
}

FrArea CtlEditBox::GetArea() const
{
    const FrArea size = FrGetSize(Frame());
    const Rect margins = FrGetMargins(Frame());
    return {std::max(size.width - margins.x0 - margins.x1, 0.0f),
            std::max(size.height - margins.y0 - margins.y1, 0.0f)};
}

void CtlEditBox::Measure(FrMeasureMsg& in)
{
    const std::u16string& shown = Shown();
    const float line = FrGetFontHeight(Frame());
    in.needed =
        shown.empty()
            ? FrArea{line, line}
            : FrTextMeasure(Frame(), {.text = shown, .rect = {0, 0, in.width, in.height}, .flags = GetLayoutFlags()});
}

// --- What is drawn ---

CtlEditBox::Highlight CtlEditBox::FindHighlight() const
{
    const uint32_t caret = m_text.Caret(), anchor = m_text.Anchor();
    const bool hasCaret = !m_isReadOnly && !m_text.HasSelection();
    if (IsHintShown() && FrHasKeyFocus(Frame()))
        return {static_cast<uint32_t>(m_hint.Shown().size()), 0, {0, 0}, LAYER_SELECTION, hasCaret};
    if (!m_text.IsComposing())
        return {caret, anchor, {caret, caret}, LAYER_SELECTION, hasCaret};
    if (m_isTarget)
        return {anchor, caret, {anchor, caret}, FR_LAYER_CARET, false};

    uint32_t from = caret, to = anchor;
    bool isFound = false;
    for (const FrClause& clause : m_clauses)
        if (clause.attribute == CLAUSE_TARGET_CONVERTED || clause.attribute == CLAUSE_TARGET_NOT_CONVERTED)
        {
            from = std::exchange(isFound, true) ? from : clause.start;
            to = clause.end;
        }
    return {from, to, {from, to}, LAYER_SELECTION, hasCaret};
}

void CtlEditBox::Build(const FrBuildMsg& in)
{
    constexpr Rect MARK = {0, -1, 0, 1}, CLAUSE = {1, -1, -1, 1};
    m_mask = in.mask;
    Shown();
    Draw(in, FindHighlight());

    const uint32_t end = std::min(static_cast<uint32_t>(m_marks.Count()), m_text.Length());
    for (uint32_t start = 0, next; start < end; start = next)
    {
        for (next = start + 1; next < end && m_marks[next] == m_marks[start];)
            ++next;
        if (m_marks[start])
            PaintBehind(CTL_EDIT_MARK + m_marks[start], LAYER_MARKS, start, next, MARK);
    }
    for (const FrClause& clause : m_clauses)
        PaintBehind(CTL_EDIT_CLAUSE + clause.attribute, LAYER_MARKS, clause.start, clause.end, CLAUSE);
    PlaceImeWindows();
}

void CtlEditBox::PaintPart(uint32_t part, const Rect& rect, uint32_t layer)
{
    if (m_mask >> layer & 1)
        FrSendPaint(Frame(), part, rect, layer);
}

FrFlow CtlEditBox::Paint(FrPaintMsg& in)
{
    if (!ED_CHECK(in.part != CTL_EDIT_MARK))
        return FrFlow::STOP;
    uint32_t color = in.part < std::size(COLORS) ? COLORS[in.part] : 0;
    if (in.part == 0)
    {
        color = FrHasKeyFocus(Frame()) && !m_isReadOnly ? 0xFF555555 : 0xFF464646;
        in.rect = in.rect + Rect{1, 1, -1, -1};
    }
    if (color)
        CtlPaintColor(Frame(), in, color);
    return FrFlow::STOP;
}

void CtlEditBox::DrawText(std::u16string_view text, const Rect& rect)
{
    if (m_mask >> FR_LAYER_TEXT & 1 && !text.empty())
        FrSendMessage(Frame(), CtlDrawTextMsg{{.text = text, .rect = rect, .flags = GetLayoutFlags()},
                                              CtlGetState(Frame()) | (IsHintShown() ? uint32_t{CTL_HINT} : 0)});
}

void CtlEditBox::PaintText(CtlDrawTextMsg& in)
{
    CtlPaintText(Frame(), in);
}

// It begins where the character before it ends: so one sees what was typed last, even a full stop.
void CtlEditBox::PaintCaret(float x, float bottom, float top)
{
    constexpr float PIXELS = 2;
    const float width = PIXELS * FrGetPixelSize();
    x = std::min(x, GetArea().width - width);
    PaintPart(CTL_EDIT_CARET, {x, bottom, x + width, top}, FR_LAYER_CARET);
}

float CtlEditBox::GetSignWidth() const
{
    constexpr float LINES = 1.2f;
    return m_imeState ? LINES * FrGetFontHeight(Frame()) : 0;
}

float CtlEditBox::GetSignSide() const
{
    constexpr float PIXELS = 16;
    return std::max(PIXELS * FrGetPixelSize(), FrGetFontHeight(Frame()));
}

void CtlEditBox::PaintSign(float x, float top)
{
    const float side = GetSignSide();
    if (m_imeState)
        PaintPart(CTL_EDIT_IME_SIGN, {x, top - side, x + side, top}, LAYER_SIGN);
}

// --- What the user writes ---

void CtlEditBox::ShowCaret()
{
    TellSelection();
    OnCaret();
    FrInvalidate(Frame());
}

void CtlEditBox::ShowText()
{
    m_clauses.Clear();     // they belong to the text that they came with
    TellText();
    TellSelection();
    FrInvalidate(Frame());
    FrUpdateRect(Frame());
}

void CtlEditBox::TellChange()
{
    ShowText();
    OnCaret();
    FrNotifyParent(Frame(), CtlChanged{});
}

void CtlEditBox::Write(char16_t character)
{
    if (m_isReadOnly)
        return;
    HideWarning();
    if (!m_text.Accept(character))
        return;
    EndComposition();
    m_text.Type(character);
    TellChange();
}

void CtlEditBox::Erase(void (CtlEditText::*erase)())
{
    if (m_isReadOnly)
        return;
    (m_text.*erase)();
    TellChange();
}

void CtlEditBox::Move(CtlEditMove move, bool selects)
{
    m_text.Move(move, selects);
    ShowCaret();
}

bool CtlEditBox::Copy()
{
    if (FrTestStyle(Frame(), CTL_EDIT_PASSWORD))
        return false;
    const std::u16string text(IsHintShown() ? m_hint.Shown() : m_text.Selected());
    return !text.empty() && ClipboardSetText(text.c_str());
}

void CtlEditBox::Paste()
{
    if (m_isReadOnly || FrTestStyle(Frame(), CTL_EDIT_NO_PASTE))
        return;
    EndComposition();
    constexpr size_t LONGEST_LINE_END = 2;
    const size_t room = m_text.Room();
    TextBuffer copied;
    if (!room || ClipboardGetText((room + 1) * LONGEST_LINE_END, copied) <= 1)
        return;
    const std::u16string text = TakeCopied(copied.Data(), FrTestStyle(Frame(), CTL_EDIT_LINES));
    if (text.empty())
        return;
    m_text.Paste(text);
    TellChange();
}

void CtlEditBox::KeyDown(const FrKeyDownMsg& in)
{
    if (!IsHeld(in, KEY_ALT))
        HandleKey(in);
}

void CtlEditBox::HandleKey(const FrKey& in)
{
    const bool hasCtrl = IsHeld(in, KEY_CTRL), selects = IsHeld(in, KEY_SHIFT);
    switch (in.key)
    {
    case KEY_CAPS_LOCK:
        UpdateWarning();
        break;
    case KEY_ESCAPE:
        FrNotifyParent(Frame(), CtlEditEscaped{});
        break;
    case KEY_ENTER:
    case KEY_PAD_ENTER:
        FrNotifyParent(Frame(), CtlEditEntered{});
        break;
    case KEY_TAB:
        FrNotifyParent(Frame(), CtlEditTabbed{});
        break;
    case KEY_BACKSPACE:
        Erase(&CtlEditText::EraseBack);
        break;
    case KEY_DELETE:
        Erase(&CtlEditText::EraseAhead);
        break;
    case KEY_END:
        Move(CtlEditMove::END, selects);
        break;
    case KEY_HOME:
        Move(CtlEditMove::START, selects);
        break;
    case KEY_LEFT:
        Move(hasCtrl ? CtlEditMove::WORD_LEFT : CtlEditMove::LEFT, selects);
        break;
    case KEY_RIGHT:
        Move(hasCtrl ? CtlEditMove::WORD_RIGHT : CtlEditMove::RIGHT, selects);
        break;
    default:
        if (hasCtrl)
            HandleShortcut(EvtFindLetter(in.key));
    }
}

void CtlEditBox::HandleShortcut(uint32_t key)
{
    switch (key)
    {
    case 'A':
        m_text.SelectAll();
        ShowCaret();
        break;
    case 'C':
        Copy();
        break;
    case 'V':
        Paste();
        break;
    case 'X':
        if (!m_isReadOnly && Copy())
            Erase(&CtlEditText::EraseSelected);
        break;
    default:
        break;
    }
}

// --- Mouse and focus ---

void CtlEditBox::Press(const FrPressMsg& in)
{
    if (m_text.IsComposing())
    {
        EndComposition();
        return TellChange();
    }
    if (in.button != OsMouseButton::LEFT)
        return;
    m_press = {in.x, in.y};
    const std::optional<uint32_t> pressed = std::exchange(m_pressed, {});
    if (in.isDouble)
    {
        if (pressed)
            m_text.MoveTo(*pressed, false);     // the press before has selected everything
        m_text.SelectWord();
    }
    else
        m_text.MoveTo(FindPlace(m_press), IsHeld(in, KEY_SHIFT));
    ShowCaret();
}

// A press on a text box that gets the focus by it selects everything, until the mouse is really moved.
void CtlEditBox::Drag(const FrMouseMoveMsg& in)
{
    constexpr float LEAST_SQUARED = 1.0f / (1 << 23);
    const bool isHeld = in.held >> static_cast<uint32_t>(OsMouseButton::LEFT) & 1;
    const Vec2 point = {in.x, in.y};
    if (m_text.IsComposing() || !isHeld || Vec2LengthSquared(point - m_press) <= LEAST_SQUARED)
        return;
    if (const std::optional<uint32_t> pressed = std::exchange(m_pressed, {}))
        m_text.MoveTo(*pressed, false);
    m_text.MoveTo(FindPlace(point), true);
    ShowCaret();
}

void CtlEditBox::ChangeFocus(const FrFocusMsg& in)
{
    const bool keepsSelection = FrTestStyle(Frame(), CTL_EDIT_KEEPS_SELECTION);
    if (FrTestStyle(Frame(), CTL_EDIT_PASSWORD))
        EvtHideTyped(in.hasFocus);
    if (!in.hasFocus)
    {
        HideWarning();
        if (TurnImeOff())
            FrNotifyParent(Frame(), CtlChanged{});
        if (!keepsSelection)
            m_text.Select(m_text.Caret(), m_text.Caret());
        FrInvalidate(Frame());
        FrNotifyParent(Frame(), CtlEditLeft{});
        return;
    }
    UpdateWarning();
    if (!m_isReadOnly && !keepsSelection)
    {
        m_pressed = m_text.Caret();
        m_text.SelectAll();
    }
    FrInvalidate(Frame());
    FrNotifyParent(Frame(), CtlEditFocused{});
    if (!TakesIme())
        return;     // it may have lost the focus again
    TurnImeOn();
    TellText();
    TellSelection();
}

// --- The warning that capitals are locked, for passwords ---

void CtlEditBox::UpdateWarning()
{
    constexpr float SECONDS = 0.15f;
    if (!FrTestStyle(Frame(), CTL_EDIT_PASSWORD))
        return;
    if (!FrIsKeyToggled(KEY_CAPS_LOCK))
        return HideWarning();
    if (Child(CTL_EDIT_WARNING) == FrameId{})
    {
        const auto warning = FrSendMessage(Frame(), CtlEditWarningMsg{});
        if (!warning.text)
            return;
        const FrameId child = FrCreate(
            Frame(), {.id = CTL_EDIT_WARNING, .proc = &CtlTextProc, .style = WINDOW_STYLE, .parameter = warning.text});
        if (warning.skin)
            FrHandlerPush(child, warning.skin);
        FrSetAlpha(child, 0);
    }
    FrFade(Child(CTL_EDIT_WARNING), 0, 0, 1, SECONDS);
}

void CtlEditBox::HideWarning()
{
    constexpr float SECONDS = 0.15f;
    FrFade(Child(CTL_EDIT_WARNING), FR_FADE_DESTROY, 1, 0, SECONDS);
}

void CtlEditBox::LayOut(const FrLayoutMsg& in)
{
    constexpr float MOST_WIDTH = 200, GAP = 16;
    if (const FrameId warning = Child(CTL_EDIT_WARNING); warning != FrameId{})
    {
        const FrArea size = FrMeasure(warning, {MOST_WIDTH, 0});
        FrSetPlacement(warning, RectFromPosSize({in.outer.x0 - size.width - GAP, in.outer.y0 - size.height},
                                                {size.width, size.height}));
    }
    PlaceImeWindows();
}

// --- Input methods ---

void CtlEditBox::TurnImeOn()
{
    if (std::exchange(m_isImeOn, true))
        return;
    SendIme(DdiImeOperation::TURN_ON);
    EvtOsSetEditState({m_imeLanguage, IME_ON});
}

bool CtlEditBox::TurnImeOff()
{
    if (!std::exchange(m_isImeOn, false))
        return false;
    m_awaitsEnd = false;
    if (m_text.IsComposing())
    {
        m_text.EndComposing();
        m_clauses.Clear();
        SendIme(DdiImeOperation::CANCEL);
    }
    if (Child(CTL_EDIT_CANDIDATES) != FrameId{})
    {
        CloseCandidates();
        SendIme(DdiImeOperation::CLOSE_CANDIDATES);
    }
    CloseReading();
    SendIme(DdiImeOperation::TURN_OFF);
    m_imeState = 0;
    EvtOsSetEditState({m_imeLanguage, IME_OFF});
    FrInvalidate(Frame());
    return true;
}

// Before anybody else changes the text. The input method answers later, with the text as it was.
void CtlEditBox::EndComposition()
{
    if (!m_text.IsComposing())
        return;
    m_text.EndComposing();
    m_awaitsEnd = m_isImeOn;
    if (m_isImeOn)
        SendIme(DdiImeOperation::COMPLETE);
    ShowText();
}

void CtlEditBox::TellText() const
{
    if (TakesIme())
        OsInputSetImeText(m_text.Text().c_str(), m_text.Length() + 1);
}

void CtlEditBox::TellSelection() const
{
    if (TakesIme())
        OsInputSetImeSelection(m_text.Caret(), m_text.Start(), m_text.End());
}

FrameId CtlEditBox::OpenWindow(CtlEditChild child, const FrClass* CtlEditWindowsMsg::*proc)
{
    if (Child(child) == FrameId{})
        FrCreate(Frame(), {.id = child, .proc = AskWindows().*proc, .style = WINDOW_STYLE});
    return Child(child);
}

CtlEditWindowsMsg CtlEditBox::AskWindows() const
{
    return FrSendMessage(Frame(), CtlEditWindowsMsg{&CtlImeCandProc, &CtlImeReadingProc, &CtlScrollProc});
}

void CtlEditBox::OpenCandidates(const FrCandidatesOpenMsg& in)
{
    FrSendMessage(OpenWindow(CTL_EDIT_CANDIDATES, &CtlEditWindowsMsg::candidates), CtlImeCandMsg{in});
}

void CtlEditBox::ChangeCandidates(const FrCandidatesMsg& in)
{
    FrSendMessage(Child(CTL_EDIT_CANDIDATES), CtlImeCandMsg{in});
}

void CtlEditBox::ShowReading(const FrReadingMsg& in)
{
    FrSendMessage(OpenWindow(CTL_EDIT_READING, &CtlEditWindowsMsg::reading),
                  CtlImeReadingMsg{{in.isHorizontal, in.count, in.selected, in.strings}});
}

// Both hang below the text, one beside the other, or below it where there is no room. At the screen's lower edge, where they
// would cover the text, they stand above it instead.
void CtlEditBox::PlaceImeWindows()
{
    const FrArea area = GetArea();
    struct Placed
    {
        FrameId child;
        float x, top, height;
    };
    Array<Placed> placed;
    float next = m_imeAnchor.x, top = m_imeAnchor.y, bottom = top;
    for (const uint32_t id : {CTL_EDIT_READING, CTL_EDIT_CANDIDATES})
        if (const FrameId child = Child(id); child != FrameId{})
        {
            const FrArea size = FrMeasure(child);
            const float x = std::max(std::min(next, area.width - size.width), 0.0f);
            if (x < next)
                top = bottom;
            placed.Append({child, x, top, size.height});
            next = x + size.width;
            bottom = top - size.height;
        }
    const bool standAbove = FrMapPoint(Frame(), {0, bottom}).y < 0;
    const float above = 2 * m_imeAnchor.y + m_imeLineHeight;
    for (const Placed& window : placed)
        FrSetPosition(window.child, {window.x, standAbove ? above - window.top : window.top - window.height});
    if (!TakesIme())
        return;

    // The input method has windows of its own, too, which keep clear of the text.
    const auto toPixels = [this](Vec2 point)
    {
        const Vec2 onScreen = FrMapPoint(Frame(), point) / FrGetPixelSize();
        const float height = FrGetScreenSize().height / FrGetPixelSize();
        return DdiPoint{static_cast<int32_t>(onScreen.x), static_cast<int32_t>(height - onScreen.y)};
    };
    const DdiPoint corner = toPixels(m_imeAnchor), end = toPixels({area.width, area.height});
    OsInputSetImeExtent(corner.x, end.y, end.x, corner.y);
}

void CtlEditBox::ChangeImeState(const FrImeStateMsg& in)
{
    if (in.language == m_imeLanguage && in.state == m_imeState)
        return;
    m_imeLanguage = in.language;
    m_imeState = in.state;
    FrInvalidate(Frame());
}

void CtlEditBox::ChangeSelection(const FrSelectionMsg& in)
{
    if (m_awaitsEnd)
        return;
    m_text.Select(in.caret, in.end == in.caret ? in.start : in.end);
    OnCaret();
    FrInvalidate(Frame());
}

void CtlEditBox::Compose(const FrCompositionMsg& in)
{
    if (m_awaitsEnd)
    {
        m_awaitsEnd = in.isComposing;
        TellText();
        return TellSelection();
    }
    if (m_isReadOnly || !m_imeState)
        return;
    m_text.Compose(in.text, in.caret, in.anchor, in.isComposing);
    m_isTarget = in.isTargetMode;
    m_clauses.Clear();
    for (const FrClause& clause : in.clauses)
        if (clause.start < std::min(clause.end, m_text.Length()) && clause.attribute <= CLAUSE_FIXED)
            m_clauses.Append({clause.start, std::min(clause.end, m_text.Length()), clause.attribute});
    if (m_text.Text() != in.text)
        TellText();     // the limit or the rules have changed it
    OnCaret();
    FrInvalidate(Frame());
    FrUpdateRect(Frame());
    FrNotifyParent(Frame(), CtlChanged{});
}

// --- From the owner ---

void CtlEditBox::SetMarks(const CtlEditMarksMsg& in)
{
    if (std::ranges::equal(in.marks, m_marks))
        return;
    m_marks.Clear();
    m_marks.Append(in.marks);
    FrInvalidate(Frame());
}

void CtlEditBox::SetLimit(const CtlEditLimitMsg& in)
{
    const uint32_t length = m_text.Length();
    m_text.SetLimit(in.count);
    if (m_text.Length() != length)
        ShowText();
}

void CtlEditBox::SetReadOnly(const CtlEditReadOnlyMsg& in)
{
    m_isReadOnly = in.isReadOnly;
    EndComposition();
    FrInvalidate(Frame());
}

void CtlEditBox::SetHint(const CtlEditHintMsg& in)
{
    if (in.hint && *in.hint)
        m_hint.SetCoded(Frame(), in.hint);
    else
        m_hint.Clear();
    FrInvalidate(Frame());
}

void CtlEditBox::DecodeHint(const FrTextMsg& in)
{
    if (m_hint.OnDecoded(in) && m_text.Text().empty())
        ChangeFont();
}

void CtlEditBox::ChangeFontTable(const FrFontTableMsg& in)
{
    m_hint.OnFontTable(Frame(), in.cookie);
    FrInvalidate(Frame());
}

void CtlEditBox::Select(const CtlEditSelectMsg& in)
{
    if (!ED_CHECK(in.caret <= m_text.Length() && in.anchor <= m_text.Length()))
        return;
    m_text.Select(in.caret, in.anchor);
    ShowCaret();
}

void CtlEditBox::SetText(const CtlEditTextMsg& in)
{
    if (!ED_CHECK(in.text))
        return;
    EndComposition();
    m_text.SetText(in.text);
    OnNewText();
    ShowText();
}

// --- One line ---

namespace
{
class EditLine final : public CtlEditBox
{
public:
    using CtlEditBox::CtlEditBox;

private:
    void Arrange(const std::u16string& text, const Same&) override
    {
        m_width = FrTextMeasureWidths(Frame(), {.text = text}, m_widths);
    }
    void Draw(const FrBuildMsg& in, const Highlight& highlight) override;
    void PaintBehind(uint32_t part, uint32_t layer, uint32_t start, uint32_t end, const Rect& border) override;
    uint32_t FindPlace(Vec2 point) override;
    uint32_t GetLayoutFlags() const override { return FR_TEXT_SINGLE_LINE | FR_TEXT_MIDDLE; }

    float FindX(uint32_t place) const { return m_scroll + m_widths.Of(place); }
    void Scroll(const Highlight& highlight, float width);
    void DrawSeen(const FrArea& area);

    GrFontWidths m_widths;
    float m_width = 0;      // of the whole text
    float m_scroll = 0;     // where it begins
};

// By so much at once that one sees what follows.
void EditLine::Scroll(const Highlight& highlight, float width)
{
    constexpr float STEP = 80;
    const float start = GetSignWidth();
    if (m_width < width - start)
    {
        m_scroll = start;
        return;
    }
    const auto show = [&](uint32_t place, auto&& roundBack)
    {
        const float x = FindX(place);
        if (x > width)
            m_scroll -= std::ceil((x - width) / STEP) * STEP;
        else if (x < start)
            m_scroll += roundBack((start - x) / STEP) * STEP;
    };
    show(highlight.seen[1], [](float steps) { return std::floor(steps); });
    show(highlight.seen[0], [](float steps) { return std::ceil(steps); });
    m_scroll = std::min(std::max(m_scroll, width - m_width), start);
}

void EditLine::Draw(const FrBuildMsg& in, const Highlight& highlight)
{
    const FrArea area = {in.rect.x1, in.rect.y1};
    Scroll(highlight, area.width);
    DrawSeen(area);

    const float from = FindX(highlight.from), to = FindX(highlight.to);
    if (highlight.from != highlight.to)
        PaintPart(CTL_EDIT_SELECTION,
                  {std::max(std::min(from, to), 0.0f), 0, std::min(std::max(from, to), area.width), area.height},
                  highlight.layer);
    if (highlight.hasCaret)
        PaintCaret(from, 0, area.height);
    PaintSign(in.outer.x0 + 1, (area.height + GetSignSide()) / 2);
    m_imeAnchor = {from, 0};
    m_imeLineHeight = area.height;
}

// Of a long text only the characters that are seen: a model of all would cost far more.
void EditLine::DrawSeen(const FrArea& area)
{
    const std::u16string_view text = Shown();
    const uint32_t before = CtlEditFindPlace(m_widths, -m_scroll), first = before - (before > 0);
    const std::u16string_view seen = text.substr(first, CtlEditFindPlace(m_widths, area.width - m_scroll) + 1 - first);
    float x = m_scroll;
    if (first > 0)     // letters reach into each other, so the piece is placed by its end
        x = FindX(first + static_cast<uint32_t>(seen.size())) -
            FrTextMeasure(Frame(), {.text = seen, .rect = {0, 0, 1e6f, 0}, .flags = GetLayoutFlags()}).width;
    DrawText(seen, {x, 0, area.width, area.height});
}

void EditLine::PaintBehind(uint32_t part, uint32_t layer, uint32_t start, uint32_t end, const Rect& border)
{
    const float middle = GetArea().height / 2, half = FrGetFontHeight(Frame()) / 2;
    PaintPart(part, Rect{FindX(start), middle - half, FindX(end), middle + half} + border, layer);
}

uint32_t EditLine::FindPlace(Vec2 point)
{
    Shown();
    if (IsHintShown() || point.x <= m_scroll)
        return 0;
    return point.x > GetArea().width ? m_text.Length() : CtlEditFindPlace(m_widths, point.x - m_scroll);
}

CtlInstance* Make(FrameId frame)
{
    const uint32_t style = FrTestStyle(frame, 0xFFFFFFFF);
    const auto has = [style](uint32_t bits) { return (style & bits) == bits; };
    ED_CHECK(!has(CTL_EDIT_IME | CTL_EDIT_PASSWORD));
    ED_CHECK(!has(CTL_EDIT_SINGLE_SPACES) || style & (CTL_EDIT_LETTERS | CTL_EDIT_DIGITS));
    ED_CHECK(!has(CTL_EDIT_SINGLE_SPACES | CTL_EDIT_NO_SPACES));
    return has(CTL_EDIT_LINES) ? CtlEditMakeLines(style) : new EditLine(style);
}

constexpr FrRow<CtlEditBox> ROWS[] = {
    FrOn<FrPaintMsg, &CtlEditBox::Paint>,
    FrOn<FrCharMsg, &CtlEditBox::Type>,
    FrOn<FrBuildMsg, &CtlEditBox::Build>,
    FrOn<FrReadyMsg, &CtlEditBox::Create>,
    FrOn<FrDestroyMsg, &CtlEditBox::End>,
    FrOn<FrMarginsMsg, &CtlEditBox::SetMargins>,
    FrOn<FrCandidatesMsg, &CtlEditBox::ChangeCandidates>,
    FrOn<FrCandidatesEndMsg, &CtlEditBox::CloseCandidates>,
    FrOn<FrCandidatesOpenMsg, &CtlEditBox::OpenCandidates>,
    FrOn<FrImeStateMsg, &CtlEditBox::ChangeImeState>,
    FrOn<FrReadingEndMsg, &CtlEditBox::CloseReading>,
    FrOn<FrReadingMsg, &CtlEditBox::ShowReading>,
    FrOn<FrSelectionMsg, &CtlEditBox::ChangeSelection>,
    FrOn<FrCompositionMsg, &CtlEditBox::Compose>,
    FrOn<FrKeyDownMsg, &CtlEditBox::KeyDown>,
    FrOn<FrFocusMsg, &CtlEditBox::ChangeFocus>,
    FrOn<FrPressMsg, &CtlEditBox::Press>,
    FrOn<FrMouseMoveMsg, &CtlEditBox::Drag>,
    FrOn<FrWheelMsg, &CtlEditBox::Wheel>,
    FrOn<FrLayoutMsg, &CtlEditBox::LayOut>,
    FrOn<FrMeasureMsg, &CtlEditBox::Measure>,
    FrOn<FrFontMsg, &CtlEditBox::ChangeFont>,
    FrOn<FrTextMsg, &CtlEditBox::DecodeHint>,
    FrHear<FrFontTableMsg, &CtlEditBox::ChangeFontTable>,
    // from the scroll bar
    FrFrom<CTL_EDIT_BAR, CtlScrollBy, &CtlEditBox::ScrollBy>,
    FrFrom<CTL_EDIT_BAR, CtlScrollTo, &CtlEditBox::ScrollTo>,
    // from its owner
    FrOn<CtlEditGetReadOnlyMsg, &CtlEditBox::GetReadOnly>,
    FrOn<CtlEditGetTextMsg, &CtlEditBox::GetText>,
    FrOn<CtlStateMsg, &CtlEditBox::GetState>,
    FrOn<CtlEditMarksMsg, &CtlEditBox::SetMarks>,
    FrOn<CtlEditLimitMsg, &CtlEditBox::SetLimit>,
    FrOn<CtlEditReadOnlyMsg, &CtlEditBox::SetReadOnly>,
    FrOn<CtlEditHintMsg, &CtlEditBox::SetHint>,
    FrOn<CtlEditSelectMsg, &CtlEditBox::Select>,
    FrOn<CtlEditTextMsg, &CtlEditBox::SetText>,
    // from itself, when no skin answers
    FrOn<CtlDrawTextMsg, &CtlEditBox::PaintText>,
};
}

constinit const FrClass CtlEditProc = {
    .rows = ROWS, .base = &CtlDefControlProc, .style = FR_STYLE_TAB_STOP, .make = Make};

void CtlEditSetText(FrameId edit, PlainText text)
{
    FrSendMessage(edit, CtlEditTextMsg{text});
}

std::u16string_view CtlEditGetText(FrameId edit)
{
    return FrSendMessage(edit, CtlEditGetTextMsg{}).text;
}
