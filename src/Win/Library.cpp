#include "Win/Library.h"

#include "Win/Direct3D8.h"
#include "Win/DirectSound.h"
#include "Win/File.h"
#include "Win/Imm.h"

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
const WinFunction DIRECT3D_8[] = {{"Direct3DCreate8", reinterpret_cast<FARPROC>(Direct3DCreate8)}};
const WinFunction DIRECT_SOUND[] = {
    {"DirectSoundCreate8", reinterpret_cast<FARPROC>(DirectSoundCreate8)},
    {"DirectSoundEnumerateA", reinterpret_cast<FARPROC>(DirectSoundEnumerateA)},
    {"GetDeviceID", reinterpret_cast<FARPROC>(GetDeviceID)},
};
const WinFunction INPUT_METHODS[] = {
    {"ImmCreateContext", reinterpret_cast<FARPROC>(ImmCreateContext)},
    {"ImmDestroyContext", reinterpret_cast<FARPROC>(ImmDestroyContext)},
    {"ImmAssociateContext", reinterpret_cast<FARPROC>(ImmAssociateContext)},
    {"ImmGetContext", reinterpret_cast<FARPROC>(ImmGetContext)},
    {"ImmReleaseContext", reinterpret_cast<FARPROC>(ImmReleaseContext)},
    {"ImmGetConversionStatus", reinterpret_cast<FARPROC>(ImmGetConversionStatus)},
    {"ImmGetOpenStatus", reinterpret_cast<FARPROC>(ImmGetOpenStatus)},
    {"ImmGetCompositionStringW", reinterpret_cast<FARPROC>(ImmGetCompositionStringW)},
    {"ImmGetCandidateListW", reinterpret_cast<FARPROC>(ImmGetCandidateListW)},
    {"ImmGetIMEFileNameA", reinterpret_cast<FARPROC>(ImmGetIMEFileNameA)},
    {"ImmGetVirtualKey", reinterpret_cast<FARPROC>(ImmGetVirtualKey)},
    {"ImmNotifyIME", reinterpret_cast<FARPROC>(ImmNotifyIME)},
    {"ImmSetCompositionWindow", reinterpret_cast<FARPROC>(ImmSetCompositionWindow)},
};
const WinFunction INPUT_METHOD[] = {
    {"GetReadingString", reinterpret_cast<FARPROC>(GetReadingString)},
    {"ShowReadingWindow", reinterpret_cast<FARPROC>(ShowReadingWindow)},
};
constexpr std::string_view INPUT_METHOD_ENDING = ".ime";

WinLibrary s_libraries[] = {
    {},
    {},     // provided by a test
    {"d3d9.dll", DIRECT3D},
    {"d3d8.dll", DIRECT3D_8},
    {"dsound.dll", DIRECT_SOUND},
    {"imm32.dll", INPUT_METHODS},
    {INPUT_METHOD_ENDING, INPUT_METHOD},     // every method has the same
};
const std::span<WinLibrary> s_provided = std::span(s_libraries).first(2);
constinit WinFunction s_replacement = {};

WinLibrary* Find(std::string_view name)
{
    const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    for (WinLibrary& library : s_libraries)
        if (!library.name.empty() && std::ranges::equal(library.name, name, same))
            return &library;
    return name.size() > INPUT_METHOD_ENDING.size() && name.ends_with(INPUT_METHOD_ENDING) ? Find(INPUT_METHOD_ENDING)
                                                                                           : nullptr;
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
    if (const std::string name = WinTextToHost(path); name.find_first_of("\\/") == name.npos)
        return LoadLibraryA(name.c_str());
    const std::string host = WinPathToHost(path);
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
    if (const auto number = reinterpret_cast<uintptr_t>(name); number <= UINT16_MAX)     // the host's have none
        return number <= library->functions.size() ? library->functions[number - 1].address : nullptr;
    if (library->host)
        return reinterpret_cast<FARPROC>(dlsym(library->host, name));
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
    for (WinLibrary& place : s_provided)
        if (place.name == name)
            place = {};
    if (functions.empty())
        return;
    const auto free = std::ranges::find(s_provided, "", &WinLibrary::name);
    if (free != s_provided.end())
        *free = {name, functions};
}

void WinHideLibrary(const char* name, bool hidden)
{
    if (WinLibrary* library = Find(name))
        library->hidden = hidden;
}

HMODULE GetModuleHandleW(const WCHAR* name)
{
    return name ? Find(WinTextToHost(name)) : nullptr;
}
