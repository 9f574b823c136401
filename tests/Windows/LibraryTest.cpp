#include "Win/Library.h"

#include "Win/System.h"

#include <gtest/gtest.h>

#include <array>
#include <filesystem>

// Where others may add files, they can put libraries beside the program, whatever these are called.
TEST(Libraries, AreNotTakenFromBesideTheProgram)
{
    WCHAR program[MAX_PATH], system[MAX_PATH];
    ASSERT_TRUE(GetModuleFileNameW(nullptr, program, MAX_PATH));
    ASSERT_TRUE(GetSystemDirectoryW(system, MAX_PATH));
    const auto planted = std::filesystem::path(program).replace_filename("planted.dll");
    std::filesystem::copy_file(std::filesystem::path(system) / "version.dll", planted,
                               std::filesystem::copy_options::overwrite_existing);
    EXPECT_FALSE(LoadLibraryA("planted.dll"));
    EXPECT_TRUE(LoadLibraryW(planted.u16string().c_str())) << "by its path it is found";
    FreeLibrary(GetModuleHandleW(u"planted.dll"));
    SetDllDirectoryW(planted.parent_path().u16string().c_str());
    EXPECT_TRUE(LoadLibraryA("planted.dll")) << "drivers and overlays name folders of their own";
    FreeLibrary(GetModuleHandleW(u"planted.dll"));
    SetDllDirectoryW(nullptr);
    std::filesystem::remove(planted);
}

// What the program is linked with is looked for there, too, but for those libraries that Windows has opened before.
TEST(Libraries, AreKnownToWindowsWhenTheProgramBegins)
{
    constexpr std::array KNOWN = {"advapi32.dll", "gdi32.dll",    "imm32.dll",   "kernel32.dll", "msvcrt.dll",
                                  "ole32.dll",    "oleaut32.dll", "shell32.dll", "user32.dll",   "ws2_32.dll"};
    const auto* const base = reinterpret_cast<const BYTE*>(GetModuleHandleW(nullptr));
    const auto& headers =
        *reinterpret_cast<const IMAGE_NT_HEADERS*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const DWORD imports = headers.OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_IMPORT].VirtualAddress;
    ASSERT_TRUE(imports);
    for (auto* import = reinterpret_cast<const IMAGE_IMPORT_DESCRIPTOR*>(base + imports); import->Name; ++import)
    {
        const auto* const name = reinterpret_cast<const char*>(base + import->Name);
        EXPECT_TRUE(std::ranges::any_of(KNOWN, [name](const char* known) { return _stricmp(name, known) == 0; }))
            << name;
    }
}
