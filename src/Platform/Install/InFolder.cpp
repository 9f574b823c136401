#include "Platform/Install/InFolder.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Install/InSteps.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsSystemInfo.h"
#include "Platform/Os/OsWindow.h"
#include "Win/File.h"
#include "Win/Window.h"

namespace
{
constexpr uint64_t REQUIRED_MB = 3600;     // whatever the content weighs
constexpr uint64_t MB = 1'000'000;

enum InstallerText : uint32_t
{
    INVALID_NAME = 4,
    CANT_CREATE = 5,
    DISK_TOO_SMALL = 13     // with the megabytes that are required and those there are
};

std::u16string DescribeError(uint32_t error)
{
    char16_t what[256], reason[256], text[512];
    InStringGetW(error == ERROR_PATH_NOT_FOUND ? INVALID_NAME : CANT_CREATE, std::size(what), what);
    OsAnsiFormatSystemMessage(error, std::size(reason), reason);
    // The system ends it with a new line.
    for (size_t end = StrLenW(reason); end > 0 && reason[end - 1] == ' '; --end)
        reason[end - 1] = 0;
    StrPrintfW(text, std::size(text), u"%s %s (%u)", what, reason, error);
    return text;
}

// Why the folder won't do; empty when it will.
std::u16string FindFault(const char16_t* folder)
{
    const std::unique_ptr<InStep> made = InMakeFolderStep(folder);
    if (!made->Apply())
        return DescribeError(GetLastError());
    std::u16string fault;
    if (const uint32_t error = InTryToWrite(folder))
        fault = DescribeError(error);
    else if (const uint64_t available = OsGetDiskFreeBytes(folder) / MB; available < REQUIRED_MB)
    {
        char16_t format[512], text[512];
        InStringGetW(DISK_TOO_SMALL, std::size(format), format);
        StrPrintfUncheckedW(text, std::size(text), format, static_cast<uint32_t>(REQUIRED_MB),
                            static_cast<uint32_t>(available));
        fault = text;
    }
    made->Undo();
    return fault;
}
}

void InGetDefaultFolder(uint32_t size, char16_t* path)
{
    if (!ED_CHECK(size > 0 && path))
        return;
    char16_t installed[PATH_SIZE];
    InGetInstallPath(PATH_SIZE, installed);
    if (installed[0])
        PathGetFolder(path, installed, size);
    else
        PathGetExeFolder(path, size);
}

// The file goes at once. Where others write as well, they may have taken some names, or given them to any other file.
uint32_t InTryToWrite(const char16_t* folder)
{
    for (uint32_t number = 0;; ++number)
    {
        char16_t name[24], path[PATH_SIZE];
        StrPrintfW(name, std::size(name), u"_temp%u$.dat", number);     // longer than those of the game
        PathJoin(path, folder, name, PATH_SIZE);
        if (StrCompareW(PathGetFileName(path), name) != 0)     // it was cut
            return ERROR_FILENAME_EXCED_RANGE;
        const HANDLE file =
            CreateFileW(path, GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_FLAG_DELETE_ON_CLOSE, nullptr);
        const DWORD error = GetLastError();
        if (file != INVALID_HANDLE_VALUE)
        {
            CloseHandle(file);
            return 0;
        }
        if (error != ERROR_FILE_EXISTS)
            return error;
    }
}

bool InCheckFolder(HWND owner, uint32_t size, char16_t* path)
{
    if (!ED_CHECK(size > 0 && path))
        return false;
    char16_t full[PATH_SIZE];
    std::u16string fault;
    if (!path[0])
        fault = DescribeError(ERROR_PATH_NOT_FOUND);
    else if (!PathGetFull(full, path, PATH_SIZE))
        fault = DescribeError(GetLastError());
    else
        fault = FindFault(full);
    if (fault.empty())
    {
        StrCopyW(path, full, size);
        return true;
    }
    char16_t caption[PATH_SIZE];
    MessageBoxW(owner ? owner : OsWindowGetCurrent(), fault.c_str(), InStringGetW(INVALID_NAME, PATH_SIZE, caption),
                MB_OK | MB_ICONWARNING);
    return false;
}
