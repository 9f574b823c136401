#include "Platform/Exe/ExeApi.h"

#include "Base/Error/EdError.h"
#include "Platform/Os/OsPath.h"
#include "Win/Lock.h"

#include <array>
#include <atomic>
#include <mutex>

namespace
{
constinit std::array<std::atomic<uint32_t>, EXE_STATS> s_stats{};

constinit WinLock s_userDirLock;
constinit char16_t s_userDir[PATH_SIZE] = u"";

constinit char s_appName[256] = "The application";
constinit std::atomic<uint32_t> s_programId = 0;
}

uint32_t ExeGetStat(uint32_t index)
{
    return ED_CHECK(index < EXE_STATS) ? s_stats[index].load() : 0;
}

uint32_t ExeGetStat(ExeStat stat)
{
    return ExeGetStat(static_cast<uint32_t>(stat));
}

void ExeCountStat(ExeStat stat, int32_t change)
{
    s_stats[static_cast<uint32_t>(stat)] += static_cast<uint32_t>(change);
}

void ExeSetUserDir(const char16_t* path)
{
    if (!ED_CHECK(path))
        return;
    std::lock_guard guard(s_userDirLock);
    if (s_userDir[0] || !path[0])     // the program's own folder may have too long a name
        return;
    StrCopyW(s_userDir, path, PATH_SIZE);
    PathCreateDirectory(s_userDir, PATH_FOLDER_CHAIN);
    EdReportPrepare();
}

void ExeSetDefaultUserDir(const char16_t* subfolder)
{
    char16_t path[PATH_SIZE];
    GetModuleName(nullptr, path, PATH_SIZE);
    char16_t drive[PATH_PART_SIZE], folder[PATH_PART_SIZE];
    PathSplit(path, drive, folder, nullptr, nullptr);
    PathMake(path, PATH_SIZE, drive, folder, subfolder, nullptr);
    ExeSetUserDir(path);
}

void ExeGetUserDir(uint32_t size, char16_t* path)
{
    if (!ED_CHECK(path))
        return;
    std::lock_guard guard(s_userDirLock);
    if (!s_userDir[0])
        ExeSetDefaultUserDir(u"");
    StrCopyW(path, s_userDir, size);
}

void ExeSetAppInfo(const char* name, uint32_t programId)
{
    if (!ED_CHECK(name))
        return;
    StrCopyA(s_appName, name, sizeof s_appName);
    s_programId = programId;
}

const char* ExeGetAppName()
{
    return s_appName;
}

uint32_t ExeGetProgramId()
{
    return s_programId;
}
