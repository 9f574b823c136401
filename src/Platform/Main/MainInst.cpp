#include "Platform/Main/MainInst.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsPath.h"

namespace
{
constinit bool s_isInstalledCopy = false;

// The installed program keeps its data beside it.
bool HasArchiveBeside()
{
    char16_t archive[PATH_SIZE];
    return MainGetArchivePath(archive) && PathIsFile(archive);
}

// A copy that was unpacked or built, not one that a disc starts.
bool IsUnpackedCopy()
{
    char16_t disc[PATH_SIZE];
    PathGetExeFolder(disc, PATH_SIZE);
    PathJoin(disc, disc, u"..\\CDROM.ini", PATH_SIZE);
    return HasArchiveBeside() && !PathIsFile(disc);
}

bool FollowAnswer(MainInstallAnswer answer, const char16_t* installed, uintptr_t parameter)
{
    switch (answer)
    {
    case MainInstallAnswer::RUN_INSTALLED:
        if (!PathIsFile(installed))
            return true;
        return !OsPatchApply(nullptr, installed, parameter != 0);
    case MainInstallAnswer::RUN_THIS:
        s_isInstalledCopy = false;
        return true;
    case MainInstallAnswer::UNINSTALL:
        InUninstall();
        return false;
    case MainInstallAnswer::STOP:
        return false;
    }
    ED_FAIL("Unknown answer of the install dialog");
    return false;
}
}

bool MainIsInstalledCopy()
{
    return s_isInstalledCopy;
}

bool MainGetArchivePath(char16_t (&path)[PATH_SIZE])
{
    PathGetExeFolder(path, PATH_SIZE);
    if (!path[0])
        return false;
    PathJoin(path, path, AppGetShortName(), PATH_SIZE);
    PathSetExt(path, path, u".dat", PATH_SIZE);
    return true;
}

bool MainCheckInstall(uintptr_t parameter)
{
    char16_t installed[PATH_SIZE];
    InGetInstallPath(PATH_SIZE, installed);
    if (!InVerifyAccess())
        return false;
    const bool uninstall = ParamGetSwitch(ParamSlot::UNINSTALL);
    if (!installed[0])
    {
        s_isInstalledCopy = IsUnpackedCopy();
        if (uninstall)
            InUninstall();     // which says so
        return !uninstall;
    }

    char16_t running[PATH_SIZE];
    GetModuleName(nullptr, running, PATH_SIZE);
    if (StrCompareIW(PathGetExtension(running), u".exe") != 0)     // a new one that can't take the old one's place yet
    {
        PathSetExt(running, running, u".exe", PATH_SIZE);
        s_isInstalledCopy = StrCompareIW(running, installed) == 0 || HasArchiveBeside();
        return true;
    }
    if (!uninstall && (StrCompareIW(running, installed) == 0 || HasArchiveBeside()))
    {
        s_isInstalledCopy = true;
        return true;
    }
    if (!g_mainServices.askInstall)
        return true;
    return FollowAnswer(g_mainServices.askInstall(installed, uninstall, parameter), installed, parameter);
}
