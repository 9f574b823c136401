// Where every decode starts: the short way from a coded string to its display text.
//
// Most strings are one reference to a text that was shown before, without a key, with numbers and literal text as its
// parameters and nothing in it that depends on grammar. They need no request and no walks, only copying. Whatever is
// shown here comes out the same on the long way (TextDecode.cpp), and whatever is refused takes that.
#include "Text/TextInt.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace
{
constexpr size_t LONGEST_DISPLAY = 512;     // characters, with the end; they lie on the stack

// By the low byte of a character. All that aren't plain lie below 256, so one look clears most others too.
constexpr auto IS_PLAIN = []
{
    std::array<bool, 256> isPlain = {};
    for (char16_t character = 0; character < isPlain.size(); ++character)
        isPlain[character] = TextIsPlain(character) && TextShowTyped(character) == character;
    return isPlain;
}();

const char16_t* SkipPlain(const char16_t* data)
{
    static_assert(std::endian::native == std::endian::little);
    constexpr size_t AT_ONCE = 8;     // so that the compiler unrolls it
    for (;; data += AT_ONCE)
        for (size_t i = 0; i < AT_ONCE; ++i)
        {
            if (IS_PLAIN[*reinterpret_cast<const uint8_t*>(data + i)]) [[likely]]
                continue;
            if (data[i] < IS_PLAIN.size())
                return data + i;
        }
}

// False when the words are no number.
bool ReadNumber(const char16_t*& data, uint32_t& value)
{
    for (value = 0; TextIsValueWord(*data); value *= WORD_VALUE_RANGE)
    {
        value += (*data & ~WORD_BIT_MORE) - WORD_VALUE_BASE;
        if (!(*data++ & WORD_BIT_MORE))
            return true;
    }
    return false;
}

// Numbers and literal texts come in the order of their slots, which takes less time than a look into the table.
constexpr uint32_t SlotOf(uint32_t kind)
{
    return kind - 1;     // beyond the last one for what no text shows
}
static_assert(
    []
    {
        for (uint32_t kind = 1; kind < PARAM_KINDS; ++kind)
            if (TextFormOfKind(kind) != TextParam::Form::CODED &&
                std::min(SlotOf(kind), PARAM_NO_SLOT) != PARAM_SLOT_OF_KIND[kind])
                return false;
        return true;
    }());

// The pieces are so short that a call would take longer than the copy. Answers the place behind it.
char16_t* Copy(char16_t* out, const char16_t* from, size_t count)
{
    constexpr size_t BLOCK = 8;
    if (count < BLOCK)
    {
        for (size_t i = 0; i < count; ++i)
            out[i] = from[i];
        return out + count;
    }
    const size_t last = count - BLOCK;     // it overlaps the one before
    for (size_t i = 0; i < last; i += BLOCK)
        std::memcpy(out + i, from + i, BLOCK * sizeof(char16_t));
    std::memcpy(out + last, from + last, BLOCK * sizeof(char16_t));
    return out + count;
}

// The parameters of a reference as they are shown. The first one for a slot counts.
class Params
{
public:
    // False unless numbers and plain literal text are all that is left of the string.
    bool Read(const char16_t* data, uint32_t language)
    {
        while (TextIsParam(*data))
        {
            const uint32_t kind = *data++ - WORD_VALUE_BASE;
            const uint32_t slot = SlotOf(kind);
            if (TextFormOfKind(kind) == TextParam::Form::LITERAL)
            {
                const char16_t* const start = std::exchange(data, SkipPlain(data));
                if (!Has(slot))
                    Set(slot, start, data);
                if (*data++ != TERM_INTERMEDIATE)
                    return false;
                continue;
            }
            uint32_t number;
            if (TextFormOfKind(kind) != TextParam::Form::NUMBER || !ReadNumber(data, number))
                return false;
            if (slot < PARAM_SLOTS && !Has(slot))
            {
                const char16_t separator = TextFixupSeparator(language);
                char16_t* const end = std::end(m_digits[slot]);
                Set(slot, TextFormatNumber(end, number, {&separator, 1}), end);
            }
        }
        return *data == WORD_END;
    }

    // False when the text would be too long.
    bool Fill(const TextTemplate& filler, char16_t (&display)[LONGEST_DISPLAY]) const
    {
        size_t length = filler.text.Count();
        if (length >= LONGEST_DISPLAY)
            return false;
        const char16_t* const text = filler.text.Data();
        char16_t* out = display;
        size_t at = 0;
        for (const TextTemplate::Gap& gap : filler.gaps)
        {
            if (!Has(gap.slot))
                continue;
            const Value value = m_values[gap.slot];     // a reference would be read anew after each copy
            length += value.count;
            if (length >= LONGEST_DISPLAY)
                return false;
            if (gap.place != at)     // many texts begin with a name
                out = Copy(out, text + at, gap.place - at);
            out = Copy(out, value.start, value.count);
            at = gap.place;
        }
        *Copy(out, text + at, filler.text.Count() - at) = WORD_END;
        return true;
    }

private:
    struct Value
    {
        const char16_t* start;
        size_t count;
    };

    bool Has(uint32_t slot) const { return m_filled >> slot & 1; }
    void Set(uint32_t slot, const char16_t* start, const char16_t* end)
    {
        m_filled |= 1u << slot;
        m_values[slot] = {start, static_cast<size_t>(end - start)};
    }

    uint32_t m_filled = 0;     // a bit for each slot; the others hold anything
    Value m_values[PARAM_SLOTS];
    char16_t m_digits[PARAM_SLOTS][LONGEST_NUMBER];
};

bool ShowAtOnce(TextContext& context, const char16_t* coded, TextDecodeProc proc, uintptr_t param)
{
    uint32_t text;
    if (!ReadNumber(coded, text))
        return false;
    TextString* string = context.cache.Find(context.language, TextId{text});
    if (!string || !string->plain.isSimple)     // nor is a template that was never needed
        return false;
    Params params;
    char16_t display[LONGEST_DISPLAY];
    if (!params.Read(coded, context.language) || !params.Fill(string->plain, display))
        return false;
    context.cache.MarkUsed(*string);
    proc(param, display);
    return true;
}
}

[[gnu::flatten]] void TextDecodeStart(const char16_t* coded, TextDecodeProc proc, uintptr_t param)
{
    TextContext* context = TextGetContext();
    if (context && ED_CHECK(coded && proc) && !ShowAtOnce(*context, coded, proc, param))
        TextDecodeBegin(*context, coded, proc, param);
}
