// The one formatter behind StrPrintf for both widths of text.
//
// It writes what fits and counts what the whole text takes, so that growable strings know how much to add.
#include "Base/rtl/StrFormat.h"

#include "Base/rtl/StrInt.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace
{
// No double has more decimals than these, nor more digits before the point.
constexpr int MOST_DECIMALS = 1074;
constexpr int MOST_WHOLE_DIGITS = 309;

template <typename Char>
class Output
{
public:
    Output(Char* buffer, size_t room) : m_buffer(buffer), m_room(room) {}

    size_t Length() const { return m_length; }

    void Put(Char unit)
    {
        if (m_length < m_room)
            m_buffer[m_length] = unit;
        ++m_length;
    }

    void Fill(char unit, size_t count)
    {
        std::fill_n(m_buffer + std::min(m_length, m_room), Fitting(count), static_cast<Char>(unit));
        m_length += count;
    }

    template <typename From>
    void Put(const From* text, size_t count)
    {
        Char* to = m_buffer + std::min(m_length, m_room);
        const size_t fitting = Fitting(count);
        for (size_t i = 0; i < fitting; ++i)
            to[i] = Convert(text[i]);
        m_length += count;
    }

private:
    size_t Fitting(size_t count) const { return m_length < m_room ? std::min(count, m_room - m_length) : 0; }

    static Char Convert(char16_t unit)
    {
        return sizeof(Char) > 1 || unit <= 0xFF ? static_cast<Char>(unit) : static_cast<Char>('?');
    }
    static Char Convert(char unit) { return static_cast<Char>(static_cast<unsigned char>(unit)); }

    Char* m_buffer;
    size_t m_room;
    size_t m_length = 0;
};

// A number's parts, ready to be padded.
struct Digits
{
    char prefix[3] = {};
    int prefixLength = 0;
    const char* text = nullptr;
    int length = 0;
    int leadingZeros = 0;
    bool padWithZeros = false;

    void AddPrefix(char unit) { prefix[prefixLength++] = unit; }
};

template <typename Char>
void PutNumber(Output<Char>& out, const StrConversion& c, const Digits& number)
{
    const int length = number.prefixLength + number.leadingZeros + number.length;
    int pad = std::max(0, c.width - length);
    int zeros = number.leadingZeros;
    if (number.padWithZeros && !c.left)
    {
        zeros += pad;
        pad = 0;
    }
    if (!c.left && pad)
        out.Fill(' ', static_cast<size_t>(pad));
    if (number.prefixLength)
        out.Put(number.prefix, static_cast<size_t>(number.prefixLength));
    if (zeros)
        out.Fill('0', static_cast<size_t>(zeros));
    out.Put(number.text, static_cast<size_t>(number.length));
    if (c.left && pad)
        out.Fill(' ', static_cast<size_t>(pad));
}

void PutSign(Digits& number, const StrConversion& c, bool negative)
{
    if (negative)
        number.AddPrefix('-');
    else if (c.plus)
        number.AddPrefix('+');
    else if (c.blank)
        number.AddPrefix(' ');
}

void ToUpper(char* text, const char* end)
{
    for (; text != end; ++text)
        if (*text >= 'a' && *text <= 'z')
            *text = static_cast<char>(*text - 'a' + 'A');
}

template <typename Char>
void PutInteger(Output<Char>& out, const StrConversion& c, uint64_t value)
{
    char text[24];
    Digits number;
    const bool isSigned = c.letter == 'd' || c.letter == 'i';
    const bool hex = c.letter == 'x' || c.letter == 'X' || c.letter == 'p';
    if (isSigned)
    {
        const bool negative = static_cast<int64_t>(value) < 0;
        PutSign(number, c, negative);
        value = negative ? 0 - value : value;
    }

    char* end = text;
    if (value != 0 || c.precision != 0)
        end = std::to_chars(text, text + sizeof(text), value, hex ? 16 : c.letter == 'o' ? 8 : 10).ptr;
    if (c.letter == 'X' || c.letter == 'p')
        ToUpper(text, end);
    number.text = text;
    number.length = static_cast<int>(end - text);
    number.leadingZeros = std::max(0, c.precision - number.length);
    number.padWithZeros = c.zero && c.precision < 0;
    if (c.alternate && hex && value != 0)
    {
        number.AddPrefix('0');
        number.AddPrefix(c.letter);
    }
    if (c.alternate && c.letter == 'o' && number.leadingZeros == 0 && (number.length == 0 || text[0] != '0'))
        number.leadingZeros = 1;
    PutNumber(out, c, number);
}

template <typename Char>
void PutFloat(Output<Char>& out, const StrConversion& c, double value)
{
    const char kind = static_cast<char>(c.letter | 0x20);
    const std::chars_format format = kind == 'f'   ? std::chars_format::fixed
                                     : kind == 'e' ? std::chars_format::scientific
                                                   : std::chars_format::general;
    const int precision = c.precision < 0 ? 6 : std::min(c.precision, MOST_DECIMALS);

    char text[MOST_WHOLE_DIGITS + 1 + MOST_DECIMALS + 8];
    char* end = std::to_chars(text, text + sizeof(text), std::fabs(value), format, precision).ptr;
    if (kind != c.letter)
        ToUpper(text, end);

    Digits number;
    PutSign(number, c, std::signbit(value));
    number.text = text;
    number.length = static_cast<int>(end - text);
    number.padWithZeros = c.zero && std::isfinite(value);
    PutNumber(out, c, number);
}

template <typename Char, typename From>
void PutText(Output<Char>& out, const StrConversion& c, const From* text)
{
    static constexpr From NONE[] = {'(', 'n', 'u', 'l', 'l', ')', 0};
    if (!text)
        text = NONE;
    const size_t most = c.precision < 0 ? SIZE_MAX : static_cast<size_t>(c.precision);
    size_t length = 0;
    while (length < most && text[length])
        ++length;
    const size_t width = static_cast<size_t>(c.width);
    const size_t pad = width > length ? width - length : 0;
    if (!c.left && pad)
        out.Fill(' ', pad);
    out.Put(text, length);
    if (c.left && pad)
        out.Fill(' ', pad);
}

// A list of arguments as a whole: a va_list itself may be an array, which no function takes by reference.
struct Arguments
{
    va_list list;
};

void TakeWidthAndPrecision(StrConversion& c, Arguments& args)
{
    constexpr int MOST = 100000;
    if (c.widthFromArg)
    {
        const int width = std::clamp(va_arg(args.list, int), -MOST, MOST);
        c.left = c.left || width < 0;
        c.width = std::abs(width);
    }
    if (c.precisionFromArg)
        c.precision = std::clamp(va_arg(args.list, int), -1, MOST);
}

uint64_t TakeInteger(const StrConversion& c, Arguments& args)
{
    if (c.arg == StrArg::LONG_WORD)
        return va_arg(args.list, uint64_t);
    const uint32_t word = va_arg(args.list, uint32_t);
    if (c.letter == 'd' || c.letter == 'i')
        return static_cast<uint64_t>(static_cast<int64_t>(static_cast<int32_t>(word)));
    return word;
}

template <typename Char>
void PutConversion(Output<Char>& out, StrConversion c, Arguments& args)
{
    if (c.widthFromArg || c.precisionFromArg)
        TakeWidthAndPrecision(c, args);
    switch (c.arg)
    {
    case StrArg::NONE:
        out.Put('%');
        break;
    case StrArg::WORD:
    case StrArg::LONG_WORD:
        if (c.letter == 'c' || c.letter == 'C')
        {
            const char16_t unit = static_cast<char16_t>(TakeInteger(c, args));
            const char16_t text[] = {sizeof(Char) > 1 ? unit : static_cast<char16_t>(unit & 0xFF), 0};
            c.precision = -1;
            PutText(out, c, text);
        }
        else
            PutInteger(out, c, TakeInteger(c, args));
        break;
    case StrArg::FLOAT:
        PutFloat(out, c, va_arg(args.list, double));
        break;
    case StrArg::POINTER:
        c.precision = 2 * sizeof(void*);
        PutInteger(out, c, reinterpret_cast<uintptr_t>(va_arg(args.list, void*)));
        break;
    case StrArg::NARROW:
        PutText(out, c, va_arg(args.list, const char*));
        break;
    case StrArg::WIDE:
        PutText(out, c, va_arg(args.list, const char16_t*));
        break;
    }
}
}

template <typename Char>
size_t StrFormatInto(Char* buffer, size_t room, const Char* format, va_list list)
{
    Arguments args;
    va_copy(args.list, list);
    Output<Char> out(buffer, room);
    while (*format)
    {
        const Char* text = format;
        while (*format && *format != '%')
            ++format;
        if (format != text)
            out.Put(text, static_cast<size_t>(format - text));
        if (!*format)
            break;

        const Char* at = format + 1;
        const StrConversion c = StrReadConversion(at);
        if (!c.letter)
        {
            // Nobody can tell what the arguments behind an unknown conversion are: the rest is text.
            out.Put(format, StrUnits(format));
            break;
        }
        PutConversion(out, c, args);
        format = at;
    }
    va_end(args.list);
    return out.Length();
}

template size_t StrFormatInto(char* buffer, size_t room, const char* format, va_list list);
template size_t StrFormatInto(char16_t* buffer, size_t room, const char16_t* format, va_list list);
