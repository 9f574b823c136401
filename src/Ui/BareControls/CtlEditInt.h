// What text boxes of one line and of several have in common: keys, mouse, clipboard, input methods, and what is painted.
//
// Only these include it. They differ in where the text stands.
#pragma once

#include "Graphics/Core/GrFont.h"
#include "Ui/BareControls/CtlEdit.h"
#include "Ui/BareControls/CtlLabel.h"

#include <optional>

enum CtlEditChild : uint32_t
{
    CTL_EDIT_BAR,
    CTL_EDIT_CANDIDATES,
    CTL_EDIT_READING,
    CTL_EDIT_WARNING     // that capitals are locked
};

class CtlEditBox : public CtlInstance
{
public:
    explicit CtlEditBox(uint32_t style) : m_text(style) {}

    virtual void Create();
    void End() { TurnImeOff(); }
    FrFlow Paint(FrPaintMsg& in);
    void Build(const FrBuildMsg& in);
    FrFlow SetMargins(FrMarginsMsg& in) { return in.Answer({4, 4, 4, 4}); }
    void LayOut(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);
    void ChangeFont();

    // --- Input ---

    void Type(const FrCharMsg& in) { Write(in.character); }
    void KeyDown(const FrKeyDownMsg& in);
    void ChangeFocus(const FrFocusMsg& in);
    void Press(const FrPressMsg& in);
    void Drag(const FrMouseMoveMsg& in);
    virtual void Wheel(const FrWheelMsg&) {}
    virtual void ScrollBy(const CtlScrollBy&) {}
    virtual void ScrollTo(const CtlScrollTo&) {}

    // --- Input methods ---

    void ChangeCandidates(const FrCandidatesMsg& in);
    void CloseCandidates() { FrDestroy(Child(CTL_EDIT_CANDIDATES)); }
    void OpenCandidates(const FrCandidatesOpenMsg& in);
    void ChangeImeState(const FrImeStateMsg& in);
    void CloseReading() { FrDestroy(Child(CTL_EDIT_READING)); }
    void ShowReading(const FrReadingMsg& in);
    void ChangeSelection(const FrSelectionMsg& in);
    void Compose(const FrCompositionMsg& in);

    // --- Its owner, its hint, and its own text when no skin draws that ---

    void GetReadOnly(CtlEditGetReadOnlyMsg& in) { in.isReadOnly = m_isReadOnly; }
    void GetText(CtlEditGetTextMsg& in)
    {
        in.text = m_text.Value();
        in.selected = m_text.Selected();
        in.isComposing = m_text.IsComposing();
    }
    void GetState(CtlStateMsg& in) { in.state |= m_isReadOnly ? uint32_t{CTL_READ_ONLY} : 0; }
    void SetMarks(const CtlEditMarksMsg& in);
    void SetLimit(const CtlEditLimitMsg& in);
    void SetReadOnly(const CtlEditReadOnlyMsg& in);
    void SetHint(const CtlEditHintMsg& in);
    void DecodeHint(const FrTextMsg& in);
    void ChangeFontTable(const FrFontTableMsg& in);
    void Select(const CtlEditSelectMsg& in);
    void SetText(const CtlEditTextMsg& in);
    void PaintText(CtlDrawTextMsg& in);

protected:
    // --- What the kinds do differently ---

    // What is set off, and what has to be seen.
    struct Highlight
    {
        uint32_t from, to;     // the caret stands at the first
        uint32_t seen[2];      // if there is room for one only, the first
        uint32_t layer;
        bool hasCaret;
    };

    // How much of the text is as it was, at its start and at its end.
    struct Same
    {
        size_t before, behind;
    };

    // Finds out where the text stands: when it has changed, or the width that its lines are broken for.
    virtual void Arrange(const std::u16string& text, const Same& same) = 0;
    virtual float GetLineWidth() { return 0; }

    virtual void Draw(const FrBuildMsg& in, const Highlight& highlight) = 0;

    // Paints a part behind some characters, on each line that is seen. The border makes the rectangles larger.
    virtual void PaintBehind(uint32_t part, uint32_t layer, uint32_t start, uint32_t end, const Rect& border) = 0;

    virtual uint32_t FindPlace(Vec2 point) = 0;      // in the text, nearest to a point of the client area
    virtual uint32_t GetLayoutFlags() const = 0;     // FrTextFlags
    virtual void HandleKey(const FrKey& in);
    virtual void OnCaret() {}       // the user has moved it, or written something
    virtual void OnNewText() {}     // from the owner

    // --- What they share ---

    const std::u16string& Shown();     // text, stars or hint; arranged
    bool IsHintShown() const;
    FrArea GetArea() const;         // of the client
    float GetSignWidth() const;     // of the room for the sign of an input method
    void PaintPart(uint32_t part, const Rect& rect, uint32_t layer);
    void PaintCaret(float x, float bottom, float top);
    void PaintSign(float x, float top);
    float GetSignSide() const;
    void DrawText(std::u16string_view text, const Rect& rect);
    CtlEditWindowsMsg AskWindows() const;

    void Write(char16_t character);
    void ShowCaret();     // it was moved

    CtlEditText m_text;
    Vec2 m_imeAnchor;              // where the windows of input methods begin
    float m_imeLineHeight = 0;     // of the text above that, which they never cover

private:
    static Same Compare(std::u16string_view a, std::u16string_view b);
    Highlight FindHighlight() const;
    void ShowText();     // it was changed
    void TellChange();

    void HandleShortcut(uint32_t key);
    void Move(CtlEditMove move, bool selects);
    void Erase(void (CtlEditText::*erase)());
    bool Copy();
    void Paste();

    void UpdateWarning();
    void HideWarning();

    bool TakesIme() const { return FrTestStyle(Frame(), CTL_EDIT_IME) && FrHasKeyFocus(Frame()); }
    void TurnImeOn();
    bool TurnImeOff();     // false when it wasn't on
    void EndComposition();
    void TellText() const;
    void TellSelection() const;
    FrameId OpenWindow(CtlEditChild child, const FrClass* CtlEditWindowsMsg::*proc);
    void PlaceImeWindows();

    bool m_isReadOnly = false;
    CtlLabel m_hint;
    Array<uint32_t> m_marks;
    Vec2 m_press;
    std::optional<uint32_t> m_pressed;     // the place, when the focus has selected everything since

    std::u16string m_shown;     // as it was arranged last,
    float m_lineWidth = -1;     // for this width; below 0: not yet
    uint32_t m_mask = 0;        // of the layers that are being built

    bool m_isImeOn = false, m_isTarget = false;
    bool m_awaitsEnd = false;     // of a composition that is over here: the input method has yet to say so
    uint32_t m_imeLanguage = 0, m_imeState = 0;
    Array<FrClause> m_clauses;
};

CtlInstance* CtlEditMakeLines(uint32_t style);     // one of several lines

// The place between characters that is nearest to x.
uint32_t CtlEditFindPlace(const GrFontWidths& widths, float x);
