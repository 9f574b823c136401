#include "Win/Hardware.h"

#include "Win/File.h"
#include "Win/Process.h"
#include "Win/Registry.h"
#include "Win/Window.h"

// clang-format off
#include "Win/HeadersBegin.h"
#include <winioctl.h>
#include "Win/HeadersEnd.h"
// clang-format on

// Laptops have two graphics cards. Drivers look in the program for these, and give it the strong one.
extern "C"
{
    __declspec(dllexport) DWORD NvOptimusEnablement = 1;
    __declspec(dllexport) DWORD AmdPowerXpressRequestHighPerformance = 1;
}

namespace
{
bool ReadsDvd(WCHAR letter)
{
    const WCHAR path[] = {'\\', '\\', '.', '\\', letter, ':', 0};
    const HANDLE drive = CreateFileW(path, 0, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_EXISTING, 0, nullptr);
    if (drive == INVALID_HANDLE_VALUE)
        return false;
    alignas(GET_MEDIA_TYPES) BYTE bytes[2048] = {};
    DWORD size = 0;
    const bool isKnown =
        DeviceIoControl(drive, IOCTL_STORAGE_GET_MEDIA_TYPES_EX, nullptr, 0, bytes, sizeof bytes, &size, nullptr);
    CloseHandle(drive);
    return isKnown && reinterpret_cast<const GET_MEDIA_TYPES*>(bytes)->DeviceType == FILE_DEVICE_DVD;
}

// The hexadecimal number behind the name in a text such as "PCI\\VEN_1002&DEV_73BF&SUBSYS_...".
DWORD NumberBehind(std::u16string_view text, std::u16string_view name)
{
    const size_t at = text.find(name);
    return at == text.npos ? 0
                           : static_cast<DWORD>(strtoul(WinPathToHost(&text[at + name.size()]).c_str(), nullptr, 16));
}

// Without one there is no device. It is a number for PCI cards, and a name for others.
bool HasMaker(std::u16string_view text)
{
    constexpr std::u16string_view NAME = u"VEN_", NOBODY = u"0000";
    const size_t at = text.find(NAME);
    return at != text.npos && !text.substr(at + NAME.size()).starts_with(NOBODY);
}

// What the driver has written down. Asking the drawing interfaces would start them, which takes a while.
bool ReadOfDriver(const WCHAR* key, const WCHAR* value, void* data, DWORD size)
{
    constexpr std::u16string_view ROOT = u"\\Registry\\Machine\\";
    return RegGetValueW(HKEY_LOCAL_MACHINE, key + std::min(ROOT.size(), std::u16string_view(key).size()), value,
                        RRF_RT_ANY, nullptr, data, &size) == ERROR_SUCCESS;
}

ULONGLONG ReadLocalMemory(const WCHAR* key)
{
    ULONGLONG bytes = 0;
    for (const WCHAR* value : {u"HardwareInformation.qwMemorySize", u"HardwareInformation.MemorySize"})
        if (ReadOfDriver(key, value, &bytes, sizeof bytes))
            return bytes;
    return 0;
}

// Of a text such as "31.0.15.3623".
WORD ReadDriverBuild(const WCHAR* key)
{
    WCHAR version[64] = u"";
    if (!ReadOfDriver(key, u"DriverVersion", version, sizeof version))
        return 0;
    const std::string text = WinPathToHost(version);
    return static_cast<WORD>(strtoul(text.c_str() + text.rfind('.') + 1, nullptr, 10));
}

WinDisplayAdapter FindDisplayAdapter()
{
    DISPLAY_DEVICEW device = {};
    device.cb = sizeof device;
    for (DWORD i = 0; EnumDisplayDevicesW(nullptr, i, &device, 0); ++i)
        if (device.StateFlags & DISPLAY_DEVICE_PRIMARY_DEVICE)
        {
            return {NumberBehind(device.DeviceID, u"VEN_"), NumberBehind(device.DeviceID, u"DEV_"),
                    ReadLocalMemory(device.DeviceKey), ReadDriverBuild(device.DeviceKey), !HasMaker(device.DeviceID)};
        }
    return {};
}

// What the file says of itself; empty when it says nothing.
std::vector<BYTE> ReadVersion(const char* file)
{
    DWORD ignored = 0;
    std::vector<BYTE> version(GetFileVersionInfoSizeA(file, &ignored));
    if (!version.empty() && !GetFileVersionInfoA(file, 0, static_cast<DWORD>(version.size()), version.data()))
        version.clear();
    return version;
}

const VS_FIXEDFILEINFO* NumbersOf(const std::vector<BYTE>& version)
{
    void* numbers = nullptr;
    UINT size = 0;
    const bool isThere = !version.empty() && VerQueryValueA(version.data(), "\\", &numbers, &size);
    return isThere && size >= sizeof(VS_FIXEDFILEINFO) ? static_cast<const VS_FIXEDFILEINFO*>(numbers) : nullptr;
}
}

WinOpticalDrives WinGetOpticalDrives()
{
    WinOpticalDrives drives = {};
    const DWORD letters = GetLogicalDrives();
    for (WCHAR letter = 'A'; letter <= 'Z'; ++letter)
    {
        const WCHAR root[] = {letter, ':', '\\', 0};
        if (!(letters >> (letter - 'A') & 1) || GetDriveTypeW(root) != DRIVE_CDROM)
            continue;
        ++drives.count;
        drives.readDvd |= ReadsDvd(letter);
    }
    return drives;
}

WinDisplayAdapter WinGetDisplayAdapter()
{
    static const WinDisplayAdapter adapter = FindDisplayAdapter();
    return adapter;
}

ULONGLONG WinGetLibraryVersion(const char* file)
{
    const std::vector<BYTE> version = ReadVersion(file);
    const VS_FIXEDFILEINFO* const numbers = NumbersOf(version);
    return numbers ? ULONGLONG{numbers->dwFileVersionMS} << 32 | numbers->dwFileVersionLS : 0;
}

bool WinGetSoundDriver(const char* module, WinSoundDriver* driver)
{
    const std::vector<BYTE> version = ReadVersion(module);
    const VS_FIXEDFILEINFO* const numbers = NumbersOf(version);
    if (!numbers)
        return false;
    *driver = {numbers->dwFileVersionMS, numbers->dwFileVersionLS, ""};

    // The texts stand once for each language that the file knows; the first one will do.
    struct Language
    {
        WORD language;
        WORD codePage;
    };
    void* found = nullptr;
    UINT size = 0;
    if (!VerQueryValueA(version.data(), "\\VarFileInfo\\Translation", &found, &size) || size < sizeof(Language))
        return true;
    const auto& first = *static_cast<const Language*>(found);
    char path[64];
    snprintf(path, sizeof path, "\\StringFileInfo\\%04x%04x\\CompanyName", first.language, first.codePage);
    if (VerQueryValueA(version.data(), path, &found, &size))
        lstrcpynA(driver->company, static_cast<const char*>(found), sizeof driver->company);
    return true;
}
