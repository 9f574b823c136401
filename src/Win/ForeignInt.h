// Windows of other programs on the same display, and the state of its keyboard, through a connection of its own:
// any thread may ask, also while the thread that has the game's windows hangs. Without a display there are none.
#pragma once

#include "Win/Types.h"

#include <string>
#include <vector>

// Set in the numbers of other programs' windows; the rest is the display's own id.
constexpr uint32_t FOREIGN_WINDOW = 0x80000000;
inline bool WinIsForeign(HWND window)
{
    return reinterpret_cast<uintptr_t>(window) & FOREIGN_WINDOW;
}

std::vector<HWND> WinForeignWindows();
bool WinForeignExists(HWND window);
std::u16string WinForeignClass(HWND window);
std::u16string WinForeignTitle(HWND window);
DWORD WinForeignProcess(HWND window);
bool WinForeignActivate(HWND window);     // shows it and brings it to the front

enum class WinKeyboard
{
    NO_DISPLAY,
    UP,
    DOWN
};
WinKeyboard WinForeignKey(int scanCode);

// The name of the keyboard layout that the display uses, such as "us", or "us(dvorak)" for a variant; empty without a
// display.
std::string WinForeignLayout();
