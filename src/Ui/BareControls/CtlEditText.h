// What a text box holds: the text, the caret, what is selected, and the rules for what may be typed.
//
// Knows neither frames nor fonts. Whatever is changed obeys the rules afterwards, and is no longer than the limit.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The rules stand in the style of the text box.
enum CtlEditStyle : uint32_t
{
    CTL_EDIT_LETTERS = 0x800,     // with digits or without, and nothing else
    CTL_EDIT_LOWER = 0x1000,
    CTL_EDIT_UPPER = 0x2000,
    CTL_EDIT_CAPITALS = 0x3000,     // at the beginning of each word
    CTL_EDIT_NO_PASTE = 0x4000,
    CTL_EDIT_IME = 0x8000,         // takes input methods
    CTL_EDIT_NO_BAR = 0x10000,     // of several lines
    CTL_EDIT_LINES = 0x20000,      // several
    CTL_EDIT_SINGLE_SPACES = 0x40000,
    CTL_EDIT_NO_LINE_FEEDS = 0x80000,
    CTL_EDIT_NO_SPACES = 0x100000,
    CTL_EDIT_DIGITS = 0x200000,
    CTL_EDIT_PASSWORD = 0x400000,
    CTL_EDIT_KEEPS_SELECTION = 0x800000     // while another frame has the focus
};

// 0 when the character isn't taken. The neighbours are 0 at the ends of the text.
char16_t CtlEditFilterChar(char16_t character, char16_t previous, char16_t next, uint32_t style);

enum class CtlEditMove : uint8_t
{
    LEFT,
    RIGHT,
    WORD_LEFT,
    WORD_RIGHT,
    START,
    END
};

class CtlEditText
{
public:
    explicit CtlEditText(uint32_t style) : m_style(style) {}

    const std::u16string& Text() const { return m_text; }

    // For the owner: without the single space at the end, behind which the next word may still be typed.
    std::u16string_view Value() const;

    uint32_t Length() const { return static_cast<uint32_t>(m_text.size()); }
    uint32_t Caret() const { return m_caret; }
    uint32_t Anchor() const { return m_anchor; }     // the other end of what is selected
    uint32_t Start() const { return m_caret < m_anchor ? m_caret : m_anchor; }
    uint32_t End() const { return m_caret < m_anchor ? m_anchor : m_caret; }
    bool HasSelection() const { return m_caret != m_anchor; }
    std::u16string_view Selected() const { return std::u16string_view(m_text).substr(Start(), End() - Start()); }
    uint32_t Room() const;     // how many characters can replace what is selected

    // --- What is written. All but SetText replaces what is selected ---

    void SetText(std::u16string_view text);        // the caret stands at its end
    char16_t Accept(char16_t character) const;     // as it would be written; 0: not at all
    void Type(char16_t character);
    void Paste(std::u16string_view text) { Replace(text.substr(0, Room()), true); }
    void EraseSelected() { Replace({}, false); }
    void EraseBack();      // what is selected, or the character before the caret
    void EraseAhead();     // or the one behind it

    // With one for the end, at least 1.
    void SetLimit(uint32_t count);

    // --- The caret. One that selects leaves the anchor where it is ---

    void Move(CtlEditMove move, bool selects);
    void MoveTo(uint32_t place, bool selects);
    void Select(uint32_t caret, uint32_t anchor);     // as far as there is text
    void SelectAll() { Select(Length(), 0); }
    void SelectWord();

    // --- Input methods ---

    // The whole text as an input method has it, with what is being composed as the selection. That obeys no rules, and
    // may go beyond the limit, until it is done.
    void Compose(std::u16string_view text, uint32_t caret, uint32_t anchor, bool isComposing);
    void EndComposing();     // what was composed so far stays, and the caret stands behind it
    bool IsComposing() const { return m_isComposing; }

private:
    void Replace(std::u16string_view text, bool isNew);
    void Settle(bool hasNewText);
    void SettleComposed();
    void Filter();

    static constexpr uint32_t DEFAULT_LIMIT = 0xFFFF;

    std::u16string m_text;
    uint32_t m_caret = 0, m_anchor = 0;
    uint32_t m_limit = DEFAULT_LIMIT;
    uint32_t m_style;
    bool m_isComposing = false;
};
