#include "Win/Machine.h"

#include "Win/File.h"

#include <algorithm>
#include <fstream>
#include <pwd.h>
#include <sstream>
#include <string>
#include <strings.h>
#include <unistd.h>
#include <vector>

namespace
{
// A number from a one-line file of the system; 0 when there is none.
ULONGLONG ReadNumber(const std::string& path)
{
    std::string text;
    std::getline(std::ifstream(path), text);
    return std::strtoull(text.c_str(), nullptr, 0);
}

constexpr ULONGLONG Version(ULONGLONG major, ULONGLONG minor, ULONGLONG build, ULONGLONG revision)
{
    return major << 48 | minor << 32 | build << 16 | revision;
}

constexpr struct
{
    const char* file;
    ULONGLONG version;
} LIBRARIES[] = {
    {"d3d9.dll", Version(5, 3, 2600, 5512)},
};
}

BOOL GetUserNameW(WCHAR* buffer, DWORD* size)
{
    const passwd* user = getpwuid(geteuid());
    const std::u16string name = user ? WinTextFromHost(user->pw_name) : u"";
    const bool fits = !name.empty() && name.size() < *size;
    if (fits)
        std::copy_n(name.c_str(), name.size() + 1, buffer);
    else
        SetLastError(name.empty() ? ERROR_GEN_FAILURE : ERROR_INSUFFICIENT_BUFFER);
    *size = static_cast<DWORD>(name.size() + 1);
    return fits;
}

BOOL InternetGetConnectedState(DWORD* flags, DWORD)
{
    // Columns: interface, destination, ...; the default route has the destination 0.
    std::ifstream routes("/proc/net/route");
    for (std::string line; std::getline(routes, line);)
    {
        std::string device, destination;
        std::istringstream(line) >> device >> destination;
        if (destination != "00000000")
            continue;
        const bool isModem = device.starts_with("ppp") || device.starts_with("wwan");
        *flags = isModem ? INTERNET_CONNECTION_MODEM : INTERNET_CONNECTION_LAN;
        return TRUE;
    }
    *flags = 0;
    return FALSE;
}

WinOpticalDrives WinGetOpticalDrives()
{
    // One column for each drive: "drive name:  sr0 sr1", "Can read DVD:  1 0".
    WinOpticalDrives drives{};
    std::ifstream info("/proc/sys/dev/cdrom/info");
    for (std::string line; std::getline(info, line);)
    {
        const size_t colon = line.find(':');
        if (colon == std::string::npos)
            continue;
        std::istringstream columns(line.substr(colon + 1));
        for (std::string value; columns >> value;)
        {
            drives.count += line.starts_with("drive name:");
            drives.readDvd |= line.starts_with("Can read DVD:") && value == "1";
        }
    }
    return drives;
}

WinDisplayAdapter WinGetDisplayAdapter()
{
    const std::string device = "/sys/class/drm/card0/device/";
    return {static_cast<DWORD>(ReadNumber(device + "vendor")), static_cast<DWORD>(ReadNumber(device + "device")),
            ReadNumber(device + "mem_info_vram_total"), 0, false};     // Direct3D here spares one by itself
}

ULONGLONG WinGetLibraryVersion(const char* file)
{
    for (const auto& library : LIBRARIES)
        if (strcasecmp(library.file, file) == 0)
            return library.version;
    return 0;
}
