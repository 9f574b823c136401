#include "Base/rtl/Setting.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Profile.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsStr.h"
#include "Win/File.h"

#include <mutex>
#include <string>

namespace
{
constexpr char16_t TEXT_MARK = 0xFEFF;

std::recursive_mutex s_lock;      // a crash report asks too, maybe from within
HProfile s_profile = nullptr;     // null until the first question

// The bytes of a file, read at once: settings are asked for while no worker runs yet, or any more.
Array<char> ReadBytes(const char16_t* path)
{
    Array<char> bytes;
    const HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return bytes;
    const DWORD size = GetFileSize(file, nullptr);
    DWORD read = 0;
    if (size != INVALID_FILE_SIZE)
    {
        bytes.Resize(size, 0);
        if (!ReadFile(file, bytes.Data(), size, &read, nullptr))
            read = 0;
    }
    bytes.Truncate(read);
    CloseHandle(file);
    return bytes;
}

HProfile ReadSettings(const char16_t* path)
{
    const HProfile profile = ProfileCreate();
    Array<char> bytes = ReadBytes(path);
    if (bytes.IsEmpty())
    {
        LogPrintW(LOG_INFO, u"No settings in '%s'", path);
        return profile;
    }
    bytes.Add('\0');
    std::u16string text(bytes.Count() + 1, u'\0');
    text[0] = TEXT_MARK;
    text.resize(1 + OsStrToWide(text.data() + 1, bytes.Data(), bytes.Count()));
    ProfileParse(profile, text);
    return profile;
}
}

const char16_t* SettingGet(const char16_t* section, const char16_t* key)
{
    const std::lock_guard lock(s_lock);
    if (!s_profile)
    {
        char16_t path[PATH_SIZE];
        PathGetExeFolder(path, PATH_SIZE);
        PathJoin(path, path, AppGetShortName(), PATH_SIZE);
        PathSetExt(path, path, u"ini", PATH_SIZE);
        s_profile = ReadSettings(path);
    }
    return ProfileGetString(s_profile, section, key, u"");
}

void SettingUseFile(const char16_t* path)
{
    const std::lock_guard lock(s_lock);
    // Texts that were answered stay: the old profile is never closed.
    s_profile = path ? ReadSettings(path) : nullptr;
}
