#include "Base/rtl/Char.h"

#include "Platform/Os/OsClipboard.h"

#include <algorithm>
#include <iterator>

namespace
{
struct Range
{
    char16_t first;
    char16_t last;
};

// One for each script, in its order.
constexpr Range SCRIPTS[] = {
    {0x0000, 0x001F}, {0x0020, 0x007E}, {0x00A1, 0x017F}, {0x0391, 0x045F}, {0x2010, 0x20B5}, {0x2100, 0x266A},
    {0x3000, 0x301F}, {0x3041, 0x3094}, {0x30A1, 0x30FE}, {0x3105, 0x3129}, {0x3131, 0x318E}, {0x4E00, 0x9FA5},
    {0xAC00, 0xD7A3}, {0xF900, 0xFA6A}, {0xFF01, 0xFF64}, {0xFF65, 0xFF9F}, {0xFFE0, 0xFFE6},
};
static_assert(std::size(SCRIPTS) == static_cast<size_t>(CharScript::FULL_WIDTH_SIGNS) + 1);

constexpr Range LETTERS[] = {
    {'A', 'Z'},       {'a', 'z'},       {0x00C0, 0x017F}, {0x0391, 0x045F}, {0x3041, 0x3094},
    {0x30A1, 0x30FE}, {0x3105, 0x3129}, {0x3131, 0x318E}, {0x4E00, 0x9FA5}, {0xAC00, 0xD7A3},
    {0xF900, 0xFA6A}, {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A},
};

// The range that holds a character, or null. The ranges rise.
template <size_t N>
const Range* FindRange(const Range (&ranges)[N], char16_t character)
{
    const Range* range = std::lower_bound(std::begin(ranges), std::end(ranges), character,
                                          [](const Range& r, char16_t c) { return r.last < c; });
    return range != std::end(ranges) && character >= range->first ? range : nullptr;
}

constexpr char16_t FIRST_IDEOGRAPH = 0x4E00;
constexpr uint8_t CJK_FLAGS[] = {
#include "CharCjk.inc"
};
static_assert(std::size(CJK_FLAGS) == 0x9FA5 - FIRST_IDEOGRAPH + 1);
}

CharScript CharGetScript(char16_t character)
{
    const Range* range = FindRange(SCRIPTS, character);
    return range ? static_cast<CharScript>(range - SCRIPTS) : CharScript::NONE;
}

bool CharIsLetter(char16_t character)
{
    return FindRange(LETTERS, character) != nullptr;
}

char16_t CharToUpper(char16_t character)
{
    return character >= 'a' && character <= 'z' ? static_cast<char16_t>(character - 32) : character;
}

char16_t CharToLower(char16_t character)
{
    return character >= 'A' && character <= 'Z' ? static_cast<char16_t>(character + 32) : character;
}

uint8_t CharGetCjkFlags(char16_t character)
{
    const size_t index = static_cast<size_t>(character) - FIRST_IDEOGRAPH;
    return index < std::size(CJK_FLAGS) ? CJK_FLAGS[index] : 0;
}

size_t ClipboardGetText(size_t mostCharacters, Array<char16_t>& text)
{
    return OsClipboardGetText(mostCharacters, &text);
}

bool ClipboardSetText(const char16_t* text)
{
    return OsClipboardSetText(text);
}
