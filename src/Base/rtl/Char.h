// What kind of character a UTF-16 unit is: its script, whether it is a letter, which character sets know it.
#pragma once

#include "Base/rtl/Types.h"

#include <string_view>

template <typename T>
class Array;

// The blocks of characters that the client tells apart, in the order of their code points.
enum class CharScript : int32_t
{
    NONE = -1,
    CONTROL,
    ASCII,
    LATIN,
    GREEK_CYRILLIC,
    PUNCTUATION,
    SYMBOLS,
    CJK_PUNCTUATION,
    HIRAGANA,
    KATAKANA,
    BOPOMOFO,
    HANGUL_LETTERS,
    IDEOGRAPHS,
    HANGUL,
    IDEOGRAPHS_COMPATIBLE,
    FULL_WIDTH,
    HALF_WIDTH,
    FULL_WIDTH_SIGNS
};

CharScript CharGetScript(char16_t character);
bool CharIsLetter(char16_t character);
constexpr bool CharIsWhite(char16_t character)
{
    return character == u' ' || (character >= u'\t' && character <= u'\r');
}

// Only a-z and A-Z change.
char16_t CharToUpper(char16_t character);
char16_t CharToLower(char16_t character);

// Which national character sets hold an ideograph. Checks of names and chat accept ideographs by them.
enum CharCjkFlags : uint8_t
{
    CHAR_CJK_KOREAN = 0x01,                 // KS X 1001
    CHAR_CJK_JAPANESE = 0x04,               // JIS X 0208
    CHAR_CJK_TRADITIONAL = 0x10,            // Big5
    CHAR_CJK_SIMPLIFIED = 0x40,             // GB 2312
    CHAR_CJK_SIMPLIFIED_EXTENDED = 0x80     // not in GB 2312
};
uint8_t CharGetCjkFlags(char16_t character);     // 0 for what is no ideograph

// The clipboard's text, at most so many characters, into an empty array; answers how many, with the terminator.
size_t ClipboardGetText(size_t mostCharacters, Array<char16_t>& text);
bool ClipboardSetText(const char16_t* text);
