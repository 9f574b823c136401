// Shortcuts: entries that the desktop's menus and its background show, called as their files.
#pragma once

#include "Win/Types.h"

#include <string>

extern const WCHAR* const WIN_SHORTCUT_EXTENSION;
extern const WCHAR* const WIN_WEB_SHORTCUT_EXTENSION;

// What else the entry of a program offers, where the system's menus have room for it.
struct WinTask
{
    std::u16string name;
    std::u16string arguments;     // words without blanks or quotes
};

bool WinSaveShortcut(const WCHAR* path, const WCHAR* program, const WinTask& task);
bool WinSaveWebShortcut(const WCHAR* path, const WCHAR* address);     // http or https
