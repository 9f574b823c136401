// Strings: copying, comparing, searching, hashing, formatting, splitting and reading of 0-terminated text.
//
// Names that end in A work on 8-bit text, in ASCII or the system's code page, those in W on UTF-16, unit by unit.
// A buffer's size n counts its units with the terminator; nothing is written past it, what is too long is cut
// without notice, and the result is terminated whenever n is not 0. Only A-Z and a-z have two cases here.
#pragma once

#include "Base/rtl/StrFormat.h"
#include "Base/rtl/Types.h"

#include <cstdarg>

template <typename T>
class Array;

// A count without a bound: the whole string.
constexpr size_t STR_ALL = SIZE_MAX;

// Units before the terminator; bytes with the terminator.
size_t StrLenA(const char* text);
size_t StrLenW(const char16_t* text);
size_t StrSizeA(const char* text);
size_t StrSizeW(const char16_t* text);

void StrCopyA(char* dest, const char* source, size_t n);
void StrCopyW(char16_t* dest, const char16_t* source, size_t n);
size_t StrCopyCountW(char16_t* dest, const char16_t* source, size_t n);     // answers the units copied
void StrCopyLowerW(char16_t* dest, const char16_t* source, size_t n);
void StrLowerW(char16_t* buffer, size_t n);

// Lower case of Latin letters, U+00C0 to U+00DD with them.
char16_t StrCharToLowerW(char16_t character);

// Append within a total of n units; answer the new end.
char* StrAppendA(char* dest, const char* source, size_t n);
char16_t* StrAppendW(char16_t* dest, const char16_t* source, size_t n);

// A copy that the caller frees with MemFree.
char* StrDupA(const char* text);
char16_t* StrDupW(const char16_t* text);

// -1, 0 or 1. Bytes compare with their sign: one above 0x7F stands before every letter.
int StrCompareA(const char* a, const char* b, size_t count = STR_ALL);
int StrCompareW(const char16_t* a, const char16_t* b, size_t count = STR_ALL);
int StrCompareIA(const char* a, const char* b, size_t count = STR_ALL);
int StrCompareIW(const char16_t* a, const char16_t* b, size_t count = STR_ALL);

// The place of a character, or null. The first two find the terminator, too.
const char* StrFindCharA(const char* text, char character, size_t count = STR_ALL);
const char16_t* StrFindCharW(const char16_t* text, char16_t character, size_t count = STR_ALL);
const char* StrFindLastCharA(const char* text, char character);
const char16_t* StrFindLastCharW(const char16_t* text, char16_t character);

// The place of a text in another, or null; the empty text is found at the start.
const char* StrFindA(const char* text, const char* sought);
const char16_t* StrFindW(const char16_t* text, const char16_t* sought);
const char* StrFindIA(const char* text, const char* sought);
const char16_t* StrFindIW(const char16_t* text, const char16_t* sought);

// Hashes of at most count units. Stored data and peers know their values.
uint32_t StrHashA(const char* text, size_t count = STR_ALL);
uint32_t StrHashW(const char16_t* text, size_t count = STR_ALL);
uint32_t StrHashIW(const char16_t* text, size_t count = STR_ALL);

// Formats into n units, by the rules of StrFormat.h; answers the units written without the terminator,
// n - 1 when the text was cut.
size_t StrVPrintfA(char* buffer, size_t n, const char* format, va_list args);
size_t StrVPrintfW(char16_t* buffer, size_t n, const char16_t* format, va_list args);

// Append formatted text to a growable string, whose count includes its terminator.
void StrArrayVPrintfA(Array<char>& text, const char* format, va_list args);

// What the checked forms below call.
size_t StrPrintfUncheckedA(char* buffer, size_t n, const char* format, ...);
size_t StrPrintfUncheckedW(char16_t* buffer, size_t n, const char16_t* format, ...);
void StrArrayPrintfUncheckedA(Array<char>* text, const char* format, ...);
void StrArrayPrintfUncheckedW(Array<char16_t>* text, const char16_t* format, ...);

template <typename... Args>
size_t StrPrintfA(char* buffer, size_t n, StrFormatA<Args...> format, Args... args)
{
    return StrPrintfUncheckedA(buffer, n, format.Text(), args...);
}

template <typename... Args>
size_t StrPrintfW(char16_t* buffer, size_t n, StrFormatW<Args...> format, Args... args)
{
    return StrPrintfUncheckedW(buffer, n, format.Text(), args...);
}

template <typename... Args>
void StrArrayPrintfA(Array<char>& text, StrFormatA<Args...> format, Args... args)
{
    StrArrayPrintfUncheckedA(&text, format.Text(), args...);
}

template <typename... Args>
void StrArrayPrintfW(Array<char16_t>& text, StrFormatW<Args...> format, Args... args)
{
    StrArrayPrintfUncheckedW(&text, format.Text(), args...);
}

// Numbers as the C library reads them, in the C locale whatever the system's is. The end, when asked for, is the
// place behind the number. Base 0 takes it from the text: 0x hexadecimal, 0 octal. Too large values saturate.
int32_t StrToIntA(const char* text, const char** end = nullptr);
int32_t StrToIntW(const char16_t* text, const char16_t** end = nullptr);
uint32_t StrToUintA(const char* text, const char** end = nullptr, int base = 0);
uint32_t StrToUintW(const char16_t* text, const char16_t** end = nullptr, int base = 0);
double StrToFloatW(const char16_t* text, const char16_t** end = nullptr);

// The next token at the cursor, which moves behind it; false when there is none. With the double quote among the
// delimiters, a quoted token may hold the other delimiters, and "" is an empty token.
bool StrTokenW(const char16_t** cursor, char16_t* buffer, size_t n, const char16_t* delimiters);
bool StrTokenArrayW(const char16_t** cursor, Array<char16_t>& token, const char16_t* delimiters);

// UTF-8, each unit by itself: a surrogate pair becomes two sequences of three bytes, and readers count on it.
// Answers the bytes written without the terminator; a character that does not fit whole ends the text.
size_t StrToUtf8(char* dest, const char16_t* source, size_t n);
size_t StrUtf8MaxSize(const char16_t* text);

// The upper-case hexadecimal digit of a value's low four bits.
constexpr char StrHexDigit(uint32_t value)
{
    return "0123456789ABCDEF"[value & 15];
}

// A buffer that may be changed is found in as one.
inline char* StrFindCharA(char* text, char character, size_t count = STR_ALL)
{
    return const_cast<char*>(StrFindCharA(const_cast<const char*>(text), character, count));
}
inline char16_t* StrFindCharW(char16_t* text, char16_t character, size_t count = STR_ALL)
{
    return const_cast<char16_t*>(StrFindCharW(const_cast<const char16_t*>(text), character, count));
}
inline char* StrFindLastCharA(char* text, char character)
{
    return const_cast<char*>(StrFindLastCharA(const_cast<const char*>(text), character));
}
inline char16_t* StrFindLastCharW(char16_t* text, char16_t character)
{
    return const_cast<char16_t*>(StrFindLastCharW(const_cast<const char16_t*>(text), character));
}
