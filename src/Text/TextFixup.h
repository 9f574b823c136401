// Grammar: the last step to display text.
//
// Texts hold tags in square brackets for what depends on the words around them: articles, endings, particles, plural
// forms, the separators of numbers. Each language has its own. Markup in angle brackets passes untouched.
#pragma once

#include "Base/rtl/Array.h"

#include <string_view>

struct TextTag;

// A run of like characters. The array of them is a work area that callers keep, so that nothing is allocated.
struct TextSegment
{
    enum class Kind : uint8_t
    {
        TAG,
        MARKUP,
        WORD,
        OTHER
    };

    const char16_t* start;
    const char16_t* end;
    Kind kind;
    const TextTag* tag;     // of a TAG
};

// Writes the display text, 0-terminated, of a coded string that holds only literal text. The sex is that of the person
// spoken about when the text doesn't say it.
void TextFixupRun(Array<char16_t>& display, const char16_t* source, uint32_t language, uint32_t sex,
                  Array<TextSegment>& segments);

// The tag of that name, in any letter case, in a language or in all; null for an unknown one. Some names mean different
// things behind a word and elsewhere.
const TextTag* TextFixupLookup(std::u16string_view name, uint32_t language, bool isBehindWord);

// Whether the character belongs to a word.
bool TextFixupIsWord(char16_t character);

// What stands between the thousands of a number.
char16_t TextFixupSeparator(uint32_t language);
