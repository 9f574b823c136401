// Libraries that the client loads while it runs. Those that exist here by name are built in: loading one finds its
// functions, and any other name is a library that this system lacks. A whole path names a file: a library of the host.
#pragma once

#include "Win/Types.h"
#include "Win/Words.h"

#include <span>

HMODULE LoadLibraryA(const char* name);
HMODULE LoadLibraryW(const WCHAR* path);
BOOL FreeLibrary(HMODULE library);
HMODULE GetModuleHandleW(const WCHAR* name);     // null: the program's own, which is null here

// The function of that name, to be cast to what it is; null when the library lacks it.
using FARPROC = void (*)();
FARPROC GetProcAddress(HMODULE library, const char* name);

// Puts another function in the place of a built-in one of that name, so that tests can play the library; null brings it
// back.
void WinReplaceFunction(const char* name, FARPROC replacement);

// A library that a test plays, found by its file's name in any folder, before a built-in one. Without functions it is
// gone again. There can be two.
struct WinFunction
{
    const char* name;
    FARPROC address;
};
void WinProvideLibrary(const char* name, std::span<const WinFunction> functions);

// Lets a built-in library be missing, or come back, for tests. KY_WITHOUT_LIBRARIES does it for a running client:
// names with commas between them.
void WinHideLibrary(const char* name, bool hidden);
