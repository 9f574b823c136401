#include "Win/Library.h"

#include "Win/Direct3D9.h"
#include "Win/DirectSound.h"
#include "Win/File.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <string_view>

#include <dlfcn.h>
#include <unistd.h>

struct WinLibrary
{
    std::string_view name;
    std::span<const WinFunction> functions;
    bool hidden = false;
    void* host = nullptr;     // of a file
};

namespace
{
const WinFunction DIRECT3D[] = {{"Direct3DCreate9", reinterpret_cast<FARPROC>(Direct3DCreate9)}};
const WinFunction DIRECT_SOUND[] = {
    {"DirectSoundCreate8", reinterpret_cast<FARPROC>(DirectSoundCreate8)},
    {"DirectSoundEnumerateA", reinterpret_cast<FARPROC>(DirectSoundEnumerateA)},
    {"GetDeviceID", reinterpret_cast<FARPROC>(GetDeviceID)},
};

WinLibrary s_libraries[] = {
    {"d3d9.dll", DIRECT3D}, {"dsound.dll", DIRECT_SOUND}, {},     // provided by a test
};
WinLibrary& s_provided = s_libraries[2];
constinit WinFunction s_replacement = {};

WinLibrary* Find(std::string_view name)
{
    const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    for (WinLibrary& library : s_libraries)
        if (!library.name.empty() && std::ranges::equal(library.name, name, same))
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
    const std::string_view path = name ? name : "";
    const WinLibrary* library = Find(path.substr(path.find_last_of("\\/") + 1));
    return library && !library->hidden && !HiddenByEnvironment(library) ? library : nullptr;
}

HMODULE LoadLibraryW(const WCHAR* path)
{
    const std::string host = WinPathToHost(path);
    if (WinTextToHost(path).find_first_of("\\/") == std::string::npos)
        return LoadLibraryA(WinTextToHost(path).c_str());
    void* const library = host.empty() ? nullptr : dlopen(host.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        SetLastError(access(host.c_str(), F_OK) == 0 ? ERROR_GEN_FAILURE : ERROR_FILE_NOT_FOUND);
    return library ? new WinLibrary{.host = library} : nullptr;
}

BOOL FreeLibrary(HMODULE library)
{
    if (library && library->host)
    {
        dlclose(library->host);
        delete library;
    }
    return library != nullptr;
}

FARPROC GetProcAddress(HMODULE library, const char* name)
{
    if (!library || !name)
        return nullptr;
    if (library->host)
        return reinterpret_cast<FARPROC>(dlsym(library->host, name));
    if (const auto number = reinterpret_cast<uintptr_t>(name); number <= UINT16_MAX)
        return number <= library->functions.size() ? library->functions[number - 1].address : nullptr;
    const auto found = std::ranges::find(library->functions, std::string_view(name), &WinFunction::name);
    if (found == library->functions.end())
        return nullptr;
    return s_replacement.address && s_replacement.name == std::string_view(name) ? s_replacement.address
                                                                                 : found->address;
}

void WinReplaceFunction(const char* name, FARPROC replacement)
{
    s_replacement = {name, replacement};
}

void WinProvideLibrary(const char* name, std::span<const WinFunction> functions)
{
    s_provided = {functions.empty() ? "" : name, functions};
}

void WinHideLibrary(const char* name, bool hidden)
{
    if (WinLibrary* library = Find(name))
        library->hidden = hidden;
}
