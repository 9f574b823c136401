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
    Output(Char* buffer, size_t room) : m_start(buffer), m_at(buffer), m_end(buffer + room) {}

    size_t Length() const { return static_cast<size_t>(m_at - m_start) + m_missed; }

    void Put(Char unit)
    {
        if (m_at != m_end) [[likely]]
            *m_at++ = unit;
        else
            ++m_missed;
    }

    void Fill(char unit, size_t count)
    {
        const size_t fitting = Fitting(count);
        m_at = std::fill_n(m_at, fitting, static_cast<Char>(unit));
    }

    template <typename From>
    void Put(const From* text, size_t count)
    {
        const size_t fitting = Fitting(count);
        Char* at = m_at;     // a char may alias any member, so the loop keeps to locals
        for (const From* end = text + fitting; text != end; ++text)
            *at++ = Convert(*text);
        m_at = at;
    }

    // Copies a format's text up to its next conversion or its end, and answers that place.
    const Char* PutPlain(const Char* format)
    {
        Char* at = m_at;
        for (; at != m_end && *format && *format != '%'; ++format)
            *at++ = *format;
        m_at = at;
        for (; *format && *format != '%'; ++format)
            ++m_missed;
        return format;
    }

private:
    // How much of a piece the room takes; the rest is only counted.
    size_t Fitting(size_t count)
    {
        const size_t room = static_cast<size_t>(m_end - m_at);
        if (count <= room) [[likely]]
            return count;
        m_missed += count - room;
        return room;
    }

    static Char Convert(char16_t unit)
    {
        return sizeof(Char) > 1 || unit <= 0xFF ? static_cast<Char>(unit) : static_cast<Char>('?');
    }
    static Char Convert(char unit) { return static_cast<Char>(static_cast<unsigned char>(unit)); }

    Char* m_start;
    Char* m_at;
    Char* m_end;
    size_t m_missed = 0;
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

// Writes the digits of a value so that they end at the place given, and answers where they start.
template <typename Word>
char* DigitsBefore(char* end, Word value, unsigned base, const char* digits)
{
    if (base == 10)
    {
        for (; value >= 10; value /= 10)
            *--end = static_cast<char>('0' + value % 10);
        *--end = static_cast<char>('0' + value);
        return end;
    }
    const unsigned bits = base == 16 ? 4 : 3;
    do
        *--end = digits[value & (base - 1)];
    while ((value >>= bits) != 0);
    return end;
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

    char* const end = text + sizeof(text);
    char* start = end;
    if (value != 0 || c.precision != 0)
    {
        const unsigned base = hex ? 16 : c.letter == 'o' ? 8 : 10;
        const char* digits = c.letter == 'x' ? "0123456789abcdef" : "0123456789ABCDEF";
        // Most numbers fit into 32 bits, where a division costs a fraction.
        start = value <= UINT32_MAX ? DigitsBefore(end, static_cast<uint32_t>(value), base, digits)
                                    : DigitsBefore(end, value, base, digits);
    }
    number.text = start;
    number.length = static_cast<int>(end - start);
    number.leadingZeros = std::max(0, c.precision - number.length);
    number.padWithZeros = c.zero && c.precision < 0;
    if (c.alternate && hex && value != 0)
    {
        number.AddPrefix('0');
        number.AddPrefix(c.letter);
    }
    if (c.alternate && c.letter == 'o' && number.leadingZeros == 0 && (number.length == 0 || *start != '0'))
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

// What %u and %d give.
template <typename Char>
void PutDecimal(Output<Char>& out, uint32_t value, bool isSigned)
{
    const bool isNegative = isSigned && static_cast<int32_t>(value) < 0;
    char text[12];
    char* const end = text + sizeof text;
    char* start = DigitsBefore(end, isNegative ? 0 - value : value, 10, nullptr);
    if (isNegative)
        *--start = '-';
    for (; start != end; ++start)
        out.Put(static_cast<Char>(*start));
}

template <typename Char>
void PutConversion(Output<Char>& out, StrConversion& c, Arguments& args)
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
    while (*(format = out.PutPlain(format)))
    {
        if (format[1] == 'u' || format[1] == 'd')     // most conversions are so short
        {
            PutDecimal(out, va_arg(args.list, uint32_t), format[1] == 'd');
            format += 2;
            continue;
        }
        const Char* at = format + 1;
        StrConversion c;
        if (!StrReadConversion(at, c))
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
