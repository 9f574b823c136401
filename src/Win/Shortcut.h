// What installing needs and each system does its own way. Shortcuts are entries that the desktop's menus and its background
// show, called as their files.
#pragma once

#include "Win/Types.h"

#include <string>

extern const WCHAR* const WIN_SHORTCUT_EXTENSION;
extern const WCHAR* const WIN_WEB_SHORTCUT_EXTENSION;
extern const bool WIN_MENU_HAS_FOLDERS;     // each program has one in it, or else the menu sorts them by itself

// What else the entry of a program offers, where the system's menus have room for it.
struct WinTask
{
    std::u16string name;
    std::u16string arguments;     // words without blanks or quotes
};

bool WinSaveShortcut(const WCHAR* path, const WCHAR* program, const WinTask& task);
bool WinSaveWebShortcut(const WCHAR* path, const WCHAR* address);     // http or https

// Deletes the file of this program once it has ended, then its folder and those above, while they are empty. Where programs
// that run can be deleted at once, nothing is done later: the answer is false.
BOOL WinDeleteLater(const WCHAR* program);
