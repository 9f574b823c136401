// A text that a server sends in several messages, as it does for chat lines, dialogs and gadgets.
#pragma once

#include "Base/rtl/Array.h"

class TextPieces
{
public:
    // What makes the text longer than any has to be is dropped.
    void Add(const char16_t* piece);

    // The text with its terminator, or nothing when no piece came. The next piece begins another text.
    Array<char16_t> Take();

private:
    Array<char16_t> m_text{ArrayStep{128}};
};
