// The conversions of StrPrintf and its relatives, and the check that a format fits its arguments.
//
//   %d %i %u %x %X %o %c   32 bits; with ll, I64 or z in front of the letter 64 bits
//   %f %e %g %E %G         double
//   %p                     a pointer, 16 upper-case hexadecimal digits
//   %s                     text of the format's own width; %S text of the other width
//   %hs %ls                8-bit and wide text in formats of either width
//
// The flags - + 0 # and blank, a width and a precision work as in the C library, also as * from the arguments.
// A format that is a literal is checked when it is compiled. One that is only known when the program runs is
// passed as a pointer, and is the caller's care.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

enum class StrArg : uint8_t
{
    NONE,
    WORD,     // 32 bits
    LONG_WORD,
    FLOAT,
    POINTER,
    NARROW,
    WIDE
};

// One conversion of a format, from behind its % on.
struct StrConversion
{
    char letter = 0;
    StrArg arg = StrArg::NONE;
    bool left = false;
    bool plus = false;
    bool blank = false;
    bool alternate = false;
    bool zero = false;
    bool widthFromArg = false;
    bool precisionFromArg = false;
    int width = 0;
    int precision = -1;     // -1 when none is given
};

template <typename Char>
constexpr int StrReadFormatNumber(const Char*& at)
{
    constexpr int MOST = 100000;     // keeps a damaged format from asking for gigabytes of blanks
    int value = 0;
    for (; *at >= '0' && *at <= '9'; ++at)
        value = value < MOST ? value * 10 + static_cast<int>(*at - '0') : MOST;
    return value;
}

// Reads one conversion into a fresh record; the cursor then stands behind it. False when there is no valid one.
template <typename Char>
constexpr bool StrReadConversion(const Char*& at, StrConversion& c)
{
    for (;; ++at)
    {
        if (*at == '-')
            c.left = true;
        else if (*at == '+')
            c.plus = true;
        else if (*at == ' ')
            c.blank = true;
        else if (*at == '#')
            c.alternate = true;
        else if (*at == '0')
            c.zero = true;
        else
            break;
    }

    if (*at == '*')
    {
        c.widthFromArg = true;
        ++at;
    }
    else
        c.width = StrReadFormatNumber(at);
    if (*at == '.')
    {
        ++at;
        if (*at == '*')
        {
            c.precisionFromArg = true;
            ++at;
        }
        else
            c.precision = StrReadFormatNumber(at);
    }

    constexpr bool WIDE_FORMAT = sizeof(Char) > 1;
    bool longWord = false;
    bool sized = false;
    bool narrow = !WIDE_FORMAT;
    if (at[0] == 'l' && at[1] == 'l')
        longWord = true, at += 2;
    else if (at[0] == 'I' && at[1] == '6' && at[2] == '4')
        longWord = true, at += 3;
    else if (at[0] == 'z')
        longWord = true, at += 1;
    else if (at[0] == 'l' || at[0] == 'h')
        narrow = *at == 'h', sized = true, at += 1;

    switch (*at)
    {
    case 'd':
    case 'i':
    case 'u':
    case 'x':
    case 'X':
    case 'o':
        c.arg = longWord ? StrArg::LONG_WORD : StrArg::WORD;
        break;
    case 'c':
    case 'C':
        c.arg = StrArg::WORD;
        break;
    case 'f':
    case 'F':
    case 'e':
    case 'E':
    case 'g':
    case 'G':
        c.arg = StrArg::FLOAT;
        break;
    case 'p':
        c.arg = StrArg::POINTER;
        break;
    case 'S':
        narrow = sized ? narrow : !narrow;
        [[fallthrough]];
    case 's':
        c.arg = narrow ? StrArg::NARROW : StrArg::WIDE;
        break;
    case '%':
        break;
    default:
        return false;
    }
    c.letter = static_cast<char>(*at++);
    return true;
}

template <typename T>
constexpr StrArg StrArgOf()
{
    if constexpr (std::is_same_v<T, char*> || std::is_same_v<T, const char*>)
        return StrArg::NARROW;
    else if constexpr (std::is_same_v<T, char16_t*> || std::is_same_v<T, const char16_t*>)
        return StrArg::WIDE;
    else if constexpr (std::is_pointer_v<T> || std::is_null_pointer_v<T>)
        return StrArg::POINTER;
    else if constexpr (std::is_floating_point_v<T>)
        return StrArg::FLOAT;
    else
    {
        static_assert(std::is_convertible_v<T, uint64_t>, "StrPrintf takes numbers, pointers and plain text");
        return sizeof(T) > 4 ? StrArg::LONG_WORD : StrArg::WORD;
    }
}

// These have no code that a compiler could run: a call stops the build, and its name tells why.
void FormatHasAnInvalidConversion();
void FormatHasMoreConversionsThanArguments();
void FormatHasFewerConversionsThanArguments();
void FormatAndArgumentDiffer();

template <typename Char, typename... Args>
consteval void StrCheckFormat(const Char* at)
{
    constexpr StrArg GIVEN[] = {StrArgOf<Args>()..., StrArg::NONE};
    size_t next = 0;
    const auto take = [&](StrArg wanted)
    {
        if (next == sizeof...(Args))
            FormatHasMoreConversionsThanArguments();
        const StrArg given = GIVEN[next++];
        const bool anyPointer = wanted == StrArg::POINTER && (given == StrArg::NARROW || given == StrArg::WIDE);
        if (given != wanted && !anyPointer)
            FormatAndArgumentDiffer();
    };
    while (*at)
    {
        if (*at++ != '%')
            continue;
        StrConversion c;
        if (!StrReadConversion(at, c))
            FormatHasAnInvalidConversion();
        if (c.widthFromArg)
            take(StrArg::WORD);
        if (c.precisionFromArg)
            take(StrArg::WORD);
        if (c.arg != StrArg::NONE)
            take(c.arg);
    }
    if (next != sizeof...(Args))
        FormatHasFewerConversionsThanArguments();
}

// A format for arguments of the types given. Functions that format declare it as their parameter:
//   template <typename... Args> void LogPrint(StrFormatW<Args...> format, Args... args);
template <typename Char, typename... Args>
class StrFormat
{
public:
    template <size_t N>
    consteval StrFormat(const Char (&text)[N]) : m_text(text)
    {
        StrCheckFormat<Char, Args...>(text);
    }

    template <typename Text>
    requires std::is_same_v<Text, const Char*> || std::is_same_v<Text, Char*>
    constexpr StrFormat(const Text& text) : m_text(text) {}

    constexpr const Char* Text() const { return m_text; }

private:
    const Char* m_text;
};

template <typename... Args>
using StrFormatA = StrFormat<char, std::type_identity_t<Args>...>;
template <typename... Args>
using StrFormatW = StrFormat<char16_t, std::type_identity_t<Args>...>;
