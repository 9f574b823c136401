#include "Base/rtl/Str.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Char.h"
#include "Base/rtl/StrInt.h"

#include <charconv>
#include <cstring>
#include <limits>
#include <string>

// Each pair of functions is one template; the names with A and W stand below, in the header's order.
namespace
{
template <typename Char>
constexpr Char Lower(Char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<Char>(c + 32) : c;
}

template <typename Char>
constexpr Char Same(Char c)
{
    return c;
}

template <typename Char, Char (*FOLD)(Char) = Same<Char>>
size_t Copy(Char* dest, const Char* source, size_t n)
{
    if (n == 0)
        return 0;
    size_t i = 0;
    for (; i < n - 1 && source[i]; ++i)
        dest[i] = FOLD(source[i]);
    dest[i] = 0;
    return i;
}

template <typename Char>
Char* Append(Char* dest, const Char* source, size_t n)
{
    if (n == 0)
        return dest;
    size_t length = 0;
    while (length < n - 1 && dest[length])
        ++length;
    return dest + length + Copy(dest + length, source, n - length);
}

template <typename Char>
Char* Duplicate(const Char* text)
{
    return static_cast<Char*>(MemAllocCopy(text, (StrUnits(text) + 1) * sizeof(Char)));
}

template <typename Char, Char (*FOLD)(Char)>
int Compare(const Char* a, const Char* b, size_t count)
{
    for (; count; --count, ++a, ++b)
    {
        const Char left = FOLD(*a);
        const Char right = FOLD(*b);
        if (left != right)
            return left < right ? -1 : 1;
        if (!left)
            break;
    }
    return 0;
}

template <typename Char>
const Char* FindChar(const Char* text, Char character, size_t count)
{
    for (; count; --count, ++text)
    {
        if (*text == character)
            return text;
        if (!*text)
            break;
    }
    return nullptr;
}

template <typename Char>
const Char* FindLastChar(const Char* text, Char character)
{
    const Char* found = nullptr;
    for (; *text; ++text)
        if (*text == character)
            found = text;
    return found;
}

template <typename Char, Char (*FOLD)(Char)>
const Char* Find(const Char* text, const Char* sought)
{
    if (!*sought)
        return text;
    const Char first = FOLD(*sought);
    for (; *text; ++text)
    {
        if (FOLD(*text) != first)
            continue;
        size_t same = 1;
        while (sought[same] && FOLD(text[same]) == FOLD(sought[same]))
            ++same;
        if (!sought[same])
            return text;
    }
    return nullptr;
}

constexpr char16_t Upper(char16_t c)
{
    return c >= 'a' && c <= 'z' ? static_cast<char16_t>(c - 32) : c;
}

template <typename Char, Char (*FOLD)(Char) = Same<Char>>
uint32_t Hash(const Char* text, size_t count)
{
    static constexpr uint32_t MIX[16] = {
        0x92B9A528, 0x25D4FC88, 0xEDCBEFB8, 0x51063A80, 0x91341C61, 0x0261229D, 0x726F48ED, 0xCE1C088C,
        0x76253EB5, 0x31E3A0DE, 0xA2AAD215, 0xCA7D6D27, 0xA5F98970, 0x0541C365, 0x3C14FF04, 0x5056AF4F,
    };
    uint32_t result = 0x325D1EAE;
    uint32_t shifted = 0xE2C15C9D;
    uint32_t sum = 0x2170A28A;
    for (; count && *text; --count, ++text)
    {
        // Bytes keep their sign here: names above ASCII were hashed so when they were stored.
        shifted = (shifted << 3) ^ static_cast<uint32_t>(static_cast<int32_t>(FOLD(*text)));
        sum += MIX[shifted & 15];
        result ^= sum + shifted;
    }
    return result;
}

template <typename Char>
size_t VPrintf(Char* buffer, size_t n, const Char* format, va_list args)
{
    if (n == 0)
        return 0;
    const size_t length = std::min(StrFormatInto(buffer, n, format, args), n - 1);
    buffer[length] = 0;
    return length;
}

template <typename Char>
void ArrayVPrintf(Array<Char>& text, const Char* format, va_list args)
{
    if (!text.IsEmpty() && text.Last() == 0)
        text.Truncate(text.Count() - 1);
    const size_t start = text.Count();
    for (size_t room = 128;; room *= 2)
    {
        text.Resize(start + room);
        const size_t length = StrFormatInto(text.Data() + start, room, format, args);
        if (length >= room)
            continue;
        text[start + length] = 0;
        text.Truncate(start + length + 1);
        return;
    }
}

constexpr int DigitValue(char16_t c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    const char16_t lower = Lower(c);
    return lower >= 'a' && lower <= 'z' ? lower - 'a' + 10 : 99;
}

// A whole number as strtol and strtoul read it: sign and magnitude, which stops growing above 32 bits.
struct Whole
{
    uint64_t magnitude = 0;
    bool negative = false;
};

template <typename Char>
Whole ReadWhole(const Char* text, const Char** end, int base)
{
    Whole number;
    const Char* at = text;
    while (CharIsWhite(static_cast<char16_t>(*at)))
        ++at;
    if (*at == '-' || *at == '+')
        number.negative = *at++ == '-';

    const bool hexMark =
        at[0] == '0' && (at[1] == 'x' || at[1] == 'X') && DigitValue(static_cast<char16_t>(at[2])) < 16;
    if (base == 0)
        base = hexMark ? 16 : *at == '0' ? 8 : 10;
    if (base == 16 && hexMark)
        at += 2;

    const Char* digits = at;
    for (; DigitValue(static_cast<char16_t>(*at)) < base; ++at)
        if (number.magnitude <= UINT32_MAX)
            number.magnitude = number.magnitude * static_cast<uint64_t>(base) +
                               static_cast<uint64_t>(DigitValue(static_cast<char16_t>(*at)));
    if (end)
        *end = at == digits ? text : at;
    return number;
}

template <typename Char>
int32_t ToInt(const Char* text, const Char** end)
{
    const Whole number = ReadWhole(text, end, 0);
    constexpr uint64_t MOST = std::numeric_limits<int32_t>::max();
    if (number.negative)
        return static_cast<int32_t>(-static_cast<int64_t>(std::min(number.magnitude, MOST + 1)));
    return static_cast<int32_t>(std::min(number.magnitude, MOST));
}

template <typename Char>
uint32_t ToUint(const Char* text, const Char** end, int base)
{
    if (!ED_CHECK(base == 0 || (base >= 2 && base <= 36)))
        return 0;
    const Whole number = ReadWhole(text, end, base);
    if (number.magnitude > UINT32_MAX)
        return UINT32_MAX;
    const uint32_t magnitude = static_cast<uint32_t>(number.magnitude);
    return number.negative ? 0 - magnitude : magnitude;
}

bool IsDigit(char16_t c)
{
    return c >= '0' && c <= '9';
}

const char16_t* SkipDigits(const char16_t* at)
{
    while (IsDigit(*at))
        ++at;
    return at;
}

// The end of the number at the text, or the text itself when there is none.
const char16_t* FloatEnd(const char16_t* text)
{
    const char16_t* at = SkipDigits(text);
    bool digits = at != text;
    if (*at == '.')
    {
        const char16_t* decimals = at + 1;
        at = SkipDigits(decimals);
        digits = digits || at != decimals;
    }
    if (!digits)
        return text;
    if (*at == 'e' || *at == 'E')
    {
        const char16_t* exponent = at + (at[1] == '+' || at[1] == '-' ? 2 : 1);
        if (IsDigit(*exponent))
            at = SkipDigits(exponent);
    }
    return at;
}

// Whether a number that no double holds is too large, not too small.
bool IsHuge(const std::string& number)
{
    const size_t exponentAt = number.find_first_of("eE");
    const size_t first = number.find_first_of("123456789");
    const size_t point = std::min(number.find('.'), std::min(exponentAt, number.size()));
    const bool negativeExponent = exponentAt != std::string::npos && number[exponentAt + 1] == '-';
    const size_t exponentDigits =
        exponentAt == std::string::npos ? 0 : exponentAt + (IsDigit(number[exponentAt + 1]) ? 1 : 2);
    int64_t exponent = 0;
    if (exponentDigits)
        exponent = std::min<uint64_t>(
            ReadWhole(number.c_str() + exponentDigits, static_cast<const char**>(nullptr), 10).magnitude, UINT32_MAX);
    return static_cast<int64_t>(point) - static_cast<int64_t>(first) + (negativeExponent ? -exponent : exponent) > 0;
}

// Reads the next token and hands its units to the procedure.
template <typename Put>
bool ReadToken(const char16_t** cursor, const char16_t* delimiters, Put&& put)
{
    const auto isDelimiter = [delimiters](char16_t c) { return FindChar(delimiters, c, STR_ALL) != nullptr; };
    const char16_t* at = *cursor;
    bool quoted = false;
    while (*at && !quoted && isDelimiter(*at))
        quoted = *at++ == '"';

    const char16_t* start = at;
    while (*at && (quoted ? *at != '"' : !isDelimiter(*at)))
        put(*at++);
    const bool found = quoted || at != start;
    if (quoted && *at)
        ++at;
    *cursor = at;
    return found;
}
}

size_t StrLenA(const char* text)
{
    return std::strlen(text);
}

size_t StrLenW(const char16_t* text)
{
    return StrUnits(text);
}

size_t StrSizeA(const char* text)
{
    return StrLenA(text) + 1;
}

size_t StrSizeW(const char16_t* text)
{
    return (StrLenW(text) + 1) * sizeof(char16_t);
}

void StrCopyA(char* dest, const char* source, size_t n)
{
    Copy(dest, source, n);
}

void StrCopyW(char16_t* dest, const char16_t* source, size_t n)
{
    Copy(dest, source, n);
}

size_t StrCopyCountW(char16_t* dest, const char16_t* source, size_t n)
{
    return Copy(dest, source, n);
}

void StrCopyLowerW(char16_t* dest, const char16_t* source, size_t n)
{
    Copy<char16_t, Lower>(dest, source, n);
}

void StrLowerW(char16_t* buffer, size_t n)
{
    for (size_t i = 0; i + 1 < n && buffer[i]; ++i)
        buffer[i] = Lower(buffer[i]);
}

char16_t StrCharToLowerW(char16_t c)
{
    const bool upper = (c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xD6) || (c >= 0xD9 && c <= 0xDD);
    return upper ? static_cast<char16_t>(c + 32) : c;
}

char* StrAppendA(char* dest, const char* source, size_t n)
{
    return Append(dest, source, n);
}

char16_t* StrAppendW(char16_t* dest, const char16_t* source, size_t n)
{
    return Append(dest, source, n);
}

char* StrDupA(const char* text)
{
    return Duplicate(text);
}

char16_t* StrDupW(const char16_t* text)
{
    return Duplicate(text);
}

int StrCompareA(const char* a, const char* b, size_t count)
{
    return Compare<char, Same>(a, b, count);
}

int StrCompareW(const char16_t* a, const char16_t* b, size_t count)
{
    return Compare<char16_t, Same>(a, b, count);
}

int StrCompareIA(const char* a, const char* b, size_t count)
{
    return Compare<char, Lower>(a, b, count);
}

int StrCompareIW(const char16_t* a, const char16_t* b, size_t count)
{
    return Compare<char16_t, Lower>(a, b, count);
}

const char* StrFindCharA(const char* text, char character, size_t count)
{
    return FindChar(text, character, count);
}

const char16_t* StrFindCharW(const char16_t* text, char16_t character, size_t count)
{
    return FindChar(text, character, count);
}

const char* StrFindLastCharA(const char* text, char character)
{
    return FindLastChar(text, character);
}

const char16_t* StrFindLastCharW(const char16_t* text, char16_t character)
{
    return FindLastChar(text, character);
}

const char* StrFindA(const char* text, const char* sought)
{
    return Find<char, Same>(text, sought);
}

const char16_t* StrFindW(const char16_t* text, const char16_t* sought)
{
    return Find<char16_t, Same>(text, sought);
}

const char* StrFindIA(const char* text, const char* sought)
{
    return Find<char, Lower>(text, sought);
}

const char16_t* StrFindIW(const char16_t* text, const char16_t* sought)
{
    return Find<char16_t, Lower>(text, sought);
}

uint32_t StrHashA(const char* text, size_t count)
{
    return Hash(text, count);
}

uint32_t StrHashW(const char16_t* text, size_t count)
{
    return Hash(text, count);
}

uint32_t StrHashIW(const char16_t* text, size_t count)
{
    return Hash<char16_t, Upper>(text, count);
}

size_t StrVPrintfA(char* buffer, size_t n, const char* format, va_list args)
{
    return VPrintf(buffer, n, format, args);
}

size_t StrVPrintfW(char16_t* buffer, size_t n, const char16_t* format, va_list args)
{
    return VPrintf(buffer, n, format, args);
}

void StrArrayVPrintfA(Array<char>& text, const char* format, va_list args)
{
    ArrayVPrintf(text, format, args);
}

size_t StrPrintfUncheckedA(char* buffer, size_t n, const char* format, ...)
{
    va_list args;
    va_start(args, format);
    const size_t length = VPrintf(buffer, n, format, args);
    va_end(args);
    return length;
}

size_t StrPrintfUncheckedW(char16_t* buffer, size_t n, const char16_t* format, ...)
{
    va_list args;
    va_start(args, format);
    const size_t length = VPrintf(buffer, n, format, args);
    va_end(args);
    return length;
}

void StrArrayPrintfUncheckedA(Array<char>* text, const char* format, ...)
{
    va_list args;
    va_start(args, format);
    ArrayVPrintf(*text, format, args);
    va_end(args);
}

void StrArrayPrintfUncheckedW(Array<char16_t>* text, const char16_t* format, ...)
{
    va_list args;
    va_start(args, format);
    ArrayVPrintf(*text, format, args);
    va_end(args);
}

int32_t StrToIntA(const char* text, const char** end)
{
    return ToInt(text, end);
}

int32_t StrToIntW(const char16_t* text, const char16_t** end)
{
    return ToInt(text, end);
}

uint32_t StrToUintA(const char* text, const char** end, int base)
{
    return ToUint(text, end, base);
}

uint32_t StrToUintW(const char16_t* text, const char16_t** end, int base)
{
    return ToUint(text, end, base);
}

double StrToFloatW(const char16_t* text, const char16_t** end)
{
    const char16_t* at = text;
    while (CharIsWhite(*at))
        ++at;
    const bool negative = *at == '-';
    if (*at == '-' || *at == '+')
        ++at;
    const char16_t* numberEnd = FloatEnd(at);
    if (end)
        *end = numberEnd == at ? text : numberEnd;

    const std::string number(at, numberEnd);
    double value = 0;
    const auto read = std::from_chars(number.data(), number.data() + number.size(), value);
    if (read.ec == std::errc::result_out_of_range)
        value = IsHuge(number) ? std::numeric_limits<double>::infinity() : 0;
    return negative ? -value : value;
}

bool StrTokenW(const char16_t** cursor, char16_t* buffer, size_t n, const char16_t* delimiters)
{
    size_t length = 0;
    const auto put = [&](char16_t unit)
    {
        if (length + 1 < n)
            buffer[length++] = unit;
    };
    const bool found = ReadToken(cursor, delimiters, put);
    if (n > 0)
        buffer[length] = 0;
    return found;
}

bool StrTokenArrayW(const char16_t** cursor, Array<char16_t>& token, const char16_t* delimiters)
{
    if (!ED_CHECK(token.IsEmpty()))
        return false;
    const bool found = ReadToken(cursor, delimiters, [&](char16_t unit) { token.Append(unit); });
    token.Append(u'\0');
    return found;
}

size_t StrToUtf8(char* dest, const char16_t* source, size_t n)
{
    if (n == 0)
        return 0;
    char* at = dest;
    for (; *source; ++source)
    {
        const uint32_t unit = *source;
        const size_t size = unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3;
        if (static_cast<size_t>(at - dest) + size >= n)
            break;
        if (size == 1)
            *at++ = static_cast<char>(unit);
        else if (size == 2)
            *at++ = static_cast<char>(0xC0 | unit >> 6);
        else
        {
            *at++ = static_cast<char>(0xE0 | unit >> 12);
            *at++ = static_cast<char>(0x80 | (unit >> 6 & 0x3F));
        }
        if (size > 1)
            *at++ = static_cast<char>(0x80 | (unit & 0x3F));
    }
    *at = 0;
    return static_cast<size_t>(at - dest);
}

size_t StrUtf8MaxSize(const char16_t* text)
{
    return StrLenW(text) * 3 + 1;
}
