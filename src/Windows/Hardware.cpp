#include "Win/Hardware.h"

#include "Win/Com.h"
#include "Win/File.h"

// clang-format off
#include "Win/HeadersBegin.h"
#include <dxgi.h>
#include <winioctl.h>
#include "Win/HeadersEnd.h"
// clang-format on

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

WinDisplayAdapter FindDisplayAdapter()
{
    const HMODULE library = LoadLibraryA("dxgi.dll");
    const auto create = reinterpret_cast<decltype(&CreateDXGIFactory)>(GetProcAddress(library, "CreateDXGIFactory"));
    void* found = nullptr;
    if (!create || FAILED(create(__uuidof(IDXGIFactory), &found)))
        return {};
    const Com<IDXGIFactory> factory(static_cast<IDXGIFactory*>(found));
    IDXGIAdapter* first = nullptr;
    if (FAILED(factory->EnumAdapters(0, &first)))
        return {};
    const Com<IDXGIAdapter> adapter(first);
    DXGI_ADAPTER_DESC description = {};
    adapter->GetDesc(&description);
    return {description.VendorId, description.DeviceId, description.DedicatedVideoMemory};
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
