#include "Platform/Os/OsPatch.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Win/File.h"
#include "Win/System.h"

#include <algorithm>
#include <string>
#include <utility>

namespace
{
constexpr char MUTEX[] = "DH-Mutex-OsPatch";
constexpr DWORD MUTEX_STEP_MS = 100;
constexpr DWORD RENAME_STEP_MS = 50;
constexpr uint32_t PATIENCE_MS = 2000;     // with an old program that still ends, and who looks into a new one

constexpr char16_t PROGRAM[] = u".exe";
constexpr char16_t IMAGE[] = u".tmp";     // of a new program, or a number when that name is taken
constexpr char16_t IMAGE_NUMBER[] = u".%03u";
constexpr char16_t UNFINISHED[] = u".new";     // of what is still being written, or a number when that name is taken
constexpr char16_t UNFINISHED_NUMBER[] = u".n%02u";
constexpr uint32_t UNFINISHED_NUMBERS = 100;
constexpr uint32_t IMAGE_NUMBERS = 1000;
constexpr uint32_t MOST_LEFTOVERS = 100;
constexpr int64_t MOST_BYTES = 1 << 29;     // of a program; whatever is larger is none, and would take minutes

constinit HANDLE s_mutex = nullptr;     // while this process holds the lock

struct Path
{
    char16_t text[PATH_SIZE];
};

Path WithExtension(const char16_t* path, const char16_t* extension)
{
    Path changed;
    PathSetExt(changed.text, path, extension, PATH_SIZE);
    return changed;
}

Path WithNumber(const char16_t* path, const char16_t* format, uint32_t number)
{
    char16_t extension[8];
    StrPrintfW(extension, std::size(extension), format, number);
    return WithExtension(path, extension);
}

bool IsGone(const char16_t* path)
{
    return PathDeleteFile(path) || GetLastError() == ERROR_FILE_NOT_FOUND;
}

// A free name for what is written, without what an earlier hand-over left there. In a folder that everybody may write to,
// others may have taken some.
Path MakeRoomForUnfinished(const char16_t* path)
{
    Path unfinished = WithExtension(path, UNFINISHED);
    for (uint32_t number = 0; !IsGone(unfinished.text) && number < UNFINISHED_NUMBERS; ++number)
        unfinished = WithNumber(path, UNFINISHED_NUMBER, number);
    return unfinished;
}

// Only names that the hand-over gives: else a renamed copy, or any program of tests, would replace its neighbour.
bool IsImage(const char16_t* path)
{
    const std::u16string_view extension = PathGetExtension(path);
    const auto isDigit = [](char16_t c) { return c >= '0' && c <= '9'; };
    return StrCompareIW(extension.data(), IMAGE) == 0 ||
           (extension.size() == 4 && std::all_of(extension.begin() + 1, extension.end(), isDigit));
}

bool WriteWhole(const char16_t* path, std::span<const uint8_t> bytes)
{
    const HANDLE file = OsFileCreatePrivate(path);
    if (file == INVALID_HANDLE_VALUE)
    {
        LogPrint(LOG_FAILURE, "OsPatch: '%S' doesn't open [%u]", path, GetLastError());
        return false;
    }
    DWORD written = 0;
    const bool isWhole = WriteFile(file, bytes.data(), static_cast<DWORD>(bytes.size()), &written, nullptr) &&
                         written == bytes.size() && FlushFileBuffers(file);
    if (!isWhole)
        LogPrint(LOG_FAILURE, "OsPatch: write failed [%u]", GetLastError());
    CloseHandle(file);
    return isWhole;
}

bool Replace(const char16_t* path, const char16_t* by, uint32_t milliseconds)
{
    for (;;)
    {
        if (MoveFileExW(by, path, MOVEFILE_REPLACE_EXISTING))
            return true;
        const DWORD error = GetLastError();
        // The second is said of a program that still runs, or that something looks into.
        const bool isInUse = error == ERROR_SHARING_VIOLATION || error == ERROR_ACCESS_DENIED;
        if (!isInUse || milliseconds == 0)
        {
            LogPrint(LOG_FAILURE, "OsPatch: '%S' can't be replaced [%u]", path, error);
            return false;
        }
        const uint32_t pause = std::min<uint32_t>(RENAME_STEP_MS, milliseconds);
        Sleep(pause);
        milliseconds -= pause;
    }
}

// Where the image was written; an empty path when it could not be.
Path WriteImage(const char16_t* target, std::span<const uint8_t> bytes)
{
    Path path = WithExtension(target, IMAGE);
    for (uint32_t number = 0;; ++number)
    {
        // Another name only helps when this one is taken.
        const bool isTaken = GetFileAttributesW(path.text) != INVALID_FILE_ATTRIBUTES;
        if (OsPatchWriteFile(path.text, bytes, isTaken ? 0 : PATIENCE_MS))
            return path;
        if (number == IMAGE_NUMBERS || !isTaken)
            break;
        path = WithNumber(target, IMAGE_NUMBER, number);
    }
    LogPrint(LOG_FAILURE, "Unable to write patch file '%S'", path.text);
    return {};
}

// What earlier hand-overs left beside the program. Numbers end at the first gap.
void RemoveLeftovers(const char16_t* program)
{
    for (const auto& [name, number] : {std::pair(UNFINISHED, UNFINISHED_NUMBER), std::pair(IMAGE, IMAGE_NUMBER)})
    {
        PathDeleteFile(WithExtension(program, name).text);
        for (uint32_t i = 0; i < MOST_LEFTOVERS && PathDeleteFile(WithNumber(program, number, i).text); ++i)
            ;
    }
}

// This process's arguments with a blank before them. Whoever was asked about removing the game and goes on has chosen otherwise.
std::u16string GetArguments()
{
    const std::u16string_view line = GetCommandLineW();
    const size_t end = line.starts_with('"') ? line.find('"', 1) + 1 : line.find(' ');
    std::u16string arguments(line.substr(std::min(end, line.size())));
    if (ParamGetSwitch(ParamSlot::UNINSTALL))
        arguments += u" -uninstall-";     // the last word on a switch holds
    return arguments;
}
}

// Whoever makes the mutex holds the lock for as long as it exists, also after its thread has ended: the process may still be at it.
// Nobody waits for the mutex itself, since others couldn't get it from who does.
void OsPatchLock()
{
    while (!s_mutex)
    {
        s_mutex = CreateMutexA(nullptr, TRUE, MUTEX);
        if (!s_mutex)     // it starts all the same: two that are patched at once are rare
            return LogPrint(LOG_FAILURE, "OsPatch: no folder for locks can be had [%u]", GetLastError());
        if (GetLastError() != ERROR_ALREADY_EXISTS)
            return;
        CloseHandle(std::exchange(s_mutex, nullptr));
        Sleep(MUTEX_STEP_MS);
    }
}

void OsPatchUnlock()
{
    if (!s_mutex)
        return;
    ED_CHECK(ReleaseMutex(s_mutex));
    CloseHandle(s_mutex);
    s_mutex = nullptr;
}

bool OsPatchApply(const CptSignedFile* image, const char16_t* target, bool imageSwitch)
{
    OsPatchLock();
    Path program;
    if (target && PathIsFile(target))
        StrCopyW(program.text, target, PATH_SIZE);
    else
        GetModuleName(nullptr, program.text, PATH_SIZE);
    if (image)
        program = WriteImage(program.text, image->Bytes());
    if (program.text[0] && OsPatchRun(program.text, imageSwitch))
        return true;
    OsPatchUnlock();
    return false;
}

bool OsPatchInstallImage()
{
    OsPatchLock();
    char16_t running[PATH_SIZE];
    GetModuleName(nullptr, running, PATH_SIZE);
    if (IsImage(running))
    {
        const Path program = WithExtension(running, PROGRAM);
        const std::optional<std::vector<uint8_t>> bytes = OsPatchReadFile(running);
        if (bytes && OsPatchWriteFile(program.text, *bytes, PATIENCE_MS) && OsPatchRun(program.text, false))
            return false;
    }
    else if (StrCompareIW(PathGetExtension(running), PROGRAM) == 0)
        RemoveLeftovers(running);
    OsPatchUnlock();
    return true;
}

bool OsPatchRun(const char16_t* path, bool imageSwitch)
{
    std::u16string line = WinQuoteWord(path) + GetArguments();
    if (imageSwitch)
        line += u" -image";
    STARTUPINFOW startup = {sizeof startup, 0, 0};
    PROCESS_INFORMATION process;
    // It was wiped among the arguments, but while the options still hold it, the next program gets it too.
    SetEnvironmentVariableW(PARAM_PASSWORD_VARIABLE, ParamGetString(ParamSlot::PASSWORD));
    const bool hasStarted =
        CreateProcessW(nullptr, line.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process);
    const DWORD error = GetLastError();
    SetEnvironmentVariableW(PARAM_PASSWORD_VARIABLE, nullptr);
    if (!hasStarted)
    {
        LogPrint(LOG_FAILURE, "CreateProcess(%S) failed [%u]", path, error);     // the line may hold a password
        return false;
    }
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return true;
}

bool OsPatchWriteFile(const char16_t* path, std::span<const uint8_t> bytes, uint32_t milliseconds)
{
    const Path unfinished = MakeRoomForUnfinished(path);
    const DWORD attributes = GetFileAttributesW(path);
    if (attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_READONLY)
        SetFileAttributesW(path, FILE_ATTRIBUTE_NORMAL);
    if (WriteWhole(unfinished.text, bytes) && OsFileAllowRunning(unfinished.text) &&
        Replace(path, unfinished.text, milliseconds))
        return true;
    PathDeleteFile(unfinished.text);
    return false;
}

std::optional<std::vector<uint8_t>> OsPatchReadFile(const char16_t* path)
{
    const HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return {};
    LARGE_INTEGER size = {};
    std::vector<uint8_t> bytes;
    DWORD read = 0;
    bool isWhole = GetFileSizeEx(file, &size) && size.QuadPart <= MOST_BYTES;
    if (isWhole)
    {
        bytes.resize(static_cast<size_t>(size.QuadPart));
        isWhole =
            ReadFile(file, bytes.data(), static_cast<DWORD>(size.QuadPart), &read, nullptr) && read == bytes.size();
    }
    CloseHandle(file);
    return isWhole ? std::optional(std::move(bytes)) : std::nullopt;
}
