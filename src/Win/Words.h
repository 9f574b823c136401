// Words that messages and calls of the Windows interfaces pack together: the same on every system.
#pragma once

#include "Win/Types.h"

#include <string>

// The halves of a message parameter; positions and sizes are signed.
constexpr int LoShort(uintptr_t value)
{
    return static_cast<int16_t>(value & 0xFFFF);
}
constexpr int HiShort(uintptr_t value)
{
    return static_cast<int16_t>(value >> 16 & 0xFFFF);
}
constexpr LPARAM MakeLParam(int low, int high)
{
    return static_cast<LPARAM>((static_cast<uint32_t>(high) & 0xFFFF) << 16 | (static_cast<uint32_t>(low) & 0xFFFF));
}

// The bits of a key message's second parameter.
constexpr uint32_t KEY_EXTENDED = 1u << 24;
constexpr uint32_t KEY_WAS_DOWN = 1u << 30;
constexpr uint32_t KEY_RELEASED = 1u << 31;

// A colour as drawing into windows takes it: red in the low byte.
constexpr DWORD MakeRgb(BYTE red, BYTE green, BYTE blue)
{
    return red | green << 8 | blue << 16;
}

// The right to delete a file, or to give it another name.
constexpr DWORD DELETE_ACCESS = 0x00010000;

// For functions that have a number in place of a name, counted from 1.
inline const char* WinExportNumber(uint16_t number)
{
    return reinterpret_cast<const char*>(uintptr_t{number});
}

// A word as it stands in a command line.
inline std::u16string WinQuoteWord(const std::u16string& word)
{
    if (!word.empty() && word.find_first_of(u" \t\"") == word.npos)
        return word;
    std::u16string quoted = u"\"";
    size_t slashes = 0;
    for (const char16_t c : word)
    {
        if (c == '"')
            quoted.append(slashes + 1, '\\');
        slashes = c == '\\' ? slashes + 1 : 0;
        quoted += c;
    }
    return quoted.append(slashes, '\\') + u'"';
}
