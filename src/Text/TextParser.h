// The words of coded strings, and the walks over them.
//
// A coded string is a run of 16-bit words up to the end word. Its items are literal texts and references to texts;
// a reference may carry parameters, among them nested coded strings. TextParseSkipChecked takes any words; the other
// walks rely on a string that passed it, and look at nothing but its structure.
#pragma once

#include "Base/rtl/Str.h"
#include "Base/rtl/TypedText.h"
#include "Text/TextApi.h"

#include <string_view>

constexpr char16_t WORD_END = 0;
constexpr char16_t TERM_INTERMEDIATE = 1;     // ends literal text and nested strings
constexpr char16_t WORD_JOIN = 2;             // between two references
constexpr char16_t CONCAT_LITERAL = 3;        // literal text follows
constexpr char16_t STRING_CHAR_FIRST = 10;
constexpr char16_t WORD_VALUE_BASE = 0x100;
constexpr char16_t WORD_VALUE_RANGE = 0x7F00;
constexpr char16_t WORD_BIT_MORE = 0x8000;     // another digit of the number follows

// The words of a lone reference to text 0.
constexpr char16_t CODED_ZERO[] = {WORD_VALUE_BASE, WORD_END};

constexpr uint32_t PARAM_KINDS = 16;
constexpr TextParam::Form TextFormOfKind(uint32_t kind)
{
    using enum TextParam::Form;
    return kind >= 7 && kind <= 9 ? LITERAL : kind >= 10 && kind <= 12 ? CODED : NUMBER;
}

constexpr bool TextIsValueWord(char16_t word)
{
    return (word & ~WORD_BIT_MORE) >= WORD_VALUE_BASE;
}
constexpr bool TextIsParam(char16_t word)
{
    return word > WORD_VALUE_BASE && word < WORD_VALUE_BASE + PARAM_KINDS;
}

// Such characters can't be shown.
constexpr bool TextIsControl(char16_t character)
{
    return character < u' ' && character != u'\n';
}

// Such characters are shown as they are, whatever stands around them.
constexpr bool TextIsPlain(char16_t character)
{
    return character != u'[' && character != u'\\' && !TextIsControl(character);
}

// A character of a parameter that is literal text, as it is shown.
constexpr char16_t TextShowTyped(char16_t character)
{
    return character == u'<' ? TYPED_LESS : character == u'\n' ? u' ' : character;
}

// Strings nested more deeply are refused: a hostile one must not use up the stack. What comes from outside gets only
// part of it, so that it still fits into the texts that are built around it.
constexpr uint32_t CODED_MOST_NESTING = 128;
constexpr uint32_t CODED_MOST_NESTING_OUTSIDE = 64;

// A string that grows by more at a time, or beyond a length, is no longer shown: a hostile one can name texts inside one
// another that repeat what they are given, and each window would take long for it. What is long as it comes is shown, and
// so is a long text of our own. As much as a line break or a colour adds may come with each text that it names, or else
// long lists would be empty.
constexpr size_t CODED_MOST_GROWTH = 1 << 11;
constexpr size_t CODED_MOST_GROWN = 1 << 12;
constexpr size_t CODED_SHORT_TEXT = 32;

// Nor is one that names thousands of texts: each copies the whole string as it comes into its place, which could take
// minutes. So many words may be copied in all, a hundred times what our own texts take.
constexpr size_t CODED_MOST_COPIED = 1 << 24;

// The place behind the coded string that starts at data and must end before term; null when it breaks a rule. A strict
// walk is for strings that callers answer for: there a broken rule is a failed check.
const char16_t* TextParseSkipChecked(const char16_t* data, const char16_t* term, bool strict,
                                     uint32_t mostNesting = CODED_MOST_NESTING);

// Logs words in hexadecimal digits, eight to a line, and an empty line.
void TextLogWords(const char16_t* start, const char16_t* end);

// Whether the 0-terminated words are one whole coded string.
bool TextIsWellFormed(const char16_t* coded, bool strict, uint32_t mostNesting = CODED_MOST_NESTING);

// Appends the id of every leaf: a reference whose nested strings hold no further one, so that it can become text.
void TextParseCollectLeaves(const char16_t* data, Array<TextId>& leaves);

// The key of the last reference to the text; 0 without one.
uint64_t TextParseFindKey(const char16_t* data, TextId text);

// A text with its placeholders found: each gap says which parameter comes in before which character.
struct TextTemplate
{
    struct Gap
    {
        uint32_t place;
        uint32_t slot;     // %num1% to %num6%, then %str1% to %str3%
    };

    Array<char16_t> text;
    Array<Gap> gaps;
    bool isSimple = false;     // all its characters are plain
};
constexpr uint32_t PARAM_SLOTS = 9;
constexpr uint32_t PARAM_NO_SLOT = PARAM_SLOTS;

// The slot that a parameter of each kind fills.
constexpr uint8_t PARAM_SLOT_OF_KIND[PARAM_KINDS] = {
    PARAM_NO_SLOT, 0, 1, 2, 3, 4, 5, 6, 7, 8, 6, 7, 8, PARAM_NO_SLOT, PARAM_NO_SLOT, PARAM_NO_SLOT};

// Writes the number to before the end, and answers where it begins.
char16_t* TextFormatNumber(char16_t* end, uint32_t number, std::u16string_view separator);
constexpr size_t LONGEST_NUMBER = 32;

void TextParseTemplate(std::u16string_view text, TextTemplate& result);

// Copies the string with every leaf that names the text replaced by the template, its placeholders filled. Appends the
// ids of references that have just become leaves. False when the result would be too long.
bool TextParseSubstitute(std::span<const char16_t> data, TextId text, const TextTemplate& filler,
                         Array<char16_t>& target, Array<TextId>& newLeaves);

// Copies the string with its parameters replaced as TextMapParams tells.
void TextParseMapParams(const char16_t* data, TextMapProc proc, Array<char16_t>& target);
