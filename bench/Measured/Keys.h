// Keys as a window would tell of them, for programs that play by themselves.
#pragma once

#include "Platform/Os/OsInput.h"
#include "Win/UsKeys.h"

#include <cctype>
#include <string>

inline void PostKey(UINT message, WPARAM key)
{
    const int scanCode = WinUsScanFromKey(static_cast<int>(key)) & 0xFF;
    OsInputPostEntry({0, message, key, static_cast<LPARAM>(scanCode << 16 | 1), nullptr});
}
inline void Press(WPARAM key)
{
    PostKey(WM_KEYDOWN, key);
    PostKey(WM_KEYUP, key);
}
inline void Type(const std::string& text)
{
    for (const char letter : text)
    {
        const auto key = static_cast<WPARAM>(letter == '-' ? VK_OEM_MINUS : std::toupper(letter));
        PostKey(WM_KEYDOWN, key);
        OsInputPostEntry({0, WM_CHAR, static_cast<WPARAM>(letter), 1, nullptr});
        PostKey(WM_KEYUP, key);
    }
}
