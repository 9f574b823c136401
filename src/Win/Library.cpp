#include "Win/Library.h"

#include "Win/Direct3D9.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <string_view>

struct WinLibrary
{
    std::string_view name;
    std::string_view function;
    FARPROC address;
    FARPROC replacement;
    bool hidden;
};

namespace
{
WinLibrary s_libraries[] = {
    {"d3d9.dll", "Direct3DCreate9", reinterpret_cast<FARPROC>(Direct3DCreate9), nullptr, false},
};

WinLibrary* Find(std::string_view name)
{
    const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    for (WinLibrary& library : s_libraries)
        if (std::ranges::equal(library.name, name, same))
            return &library;
    return nullptr;
}

bool HiddenByEnvironment(const WinLibrary* library)
{
    const char* variable = std::getenv("KY_WITHOUT_LIBRARIES");
    std::string_view list = variable ? variable : "";
    while (!list.empty())
    {
        const size_t comma = std::min(list.find(','), list.size());
        if (Find(list.substr(0, comma)) == library)
            return true;
        list.remove_prefix(std::min(comma + 1, list.size()));
    }
    return false;
}
}

HMODULE LoadLibraryA(const char* name)
{
    const WinLibrary* library = name ? Find(name) : nullptr;
    return library && !library->hidden && !HiddenByEnvironment(library) ? library : nullptr;
}

BOOL FreeLibrary(HMODULE library)
{
    return library != nullptr;
}

FARPROC GetProcAddress(HMODULE library, const char* name)
{
    if (!library || !name || library->function != name)
        return nullptr;
    return library->replacement ? library->replacement : library->address;
}

void WinReplaceFunction(const char* library, FARPROC replacement)
{
    if (WinLibrary* known = Find(library))
        known->replacement = replacement;
}

void WinHideLibrary(const char* name, bool hidden)
{
    if (WinLibrary* library = Find(name))
        library->hidden = hidden;
}
