#include "Win/Library.h"

// The system looks for libraries beside the program first. Where others may add files, as in most folders of a disk, they could put
// one there that is called like one of the system's, and it would do what they like in the name of whoever plays. So libraries that
// are named without a folder are the system's alone, and those of folders that drivers and overlays add from within. What the
// program is linked with comes before that; cmake/Toolchain.cmake says how it is kept safe.
[[gnu::constructor(101)]] static void UseLibrariesOfSystem()     // before all other code
{
    const auto use = reinterpret_cast<BOOL(WINAPI*)(DWORD)>(
        GetProcAddress(GetModuleHandleW(u"kernel32.dll"), "SetDefaultDllDirectories"));     // old systems lack it
    if (use)
        use(LOAD_LIBRARY_SEARCH_SYSTEM32 | LOAD_LIBRARY_SEARCH_USER_DIRS);
    for (const char* library : {"dbghelp.dll", "iphlpapi.dll"})     // a process that crashes may get no more
        LoadLibraryA(library);
}
