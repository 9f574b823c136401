// What a text box holds: the text, the caret, what is selected, and the rules for what may be typed.
//
// Knows neither frames nor fonts.
#pragma once

#include "Base/rtl/Array.h"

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

class CtlEditText
{
public:
    explicit CtlEditText(uint32_t style) : m_style(style) {}

    std::u16string_view Text() const { return {m_text.Data(), m_text.Count()}; }
    uint32_t Style() const { return m_style; }
    uint32_t Caret() const { return m_caret; }
    uint32_t Anchor() const { return m_anchor; }     // the other end of what is selected

private:
    Array<char16_t> m_text;
    uint32_t m_caret = 0, m_anchor = 0;
    uint32_t m_style;
};
