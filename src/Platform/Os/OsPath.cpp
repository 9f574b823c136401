#include "Platform/Os/OsPath.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsStr.h"

#include <algorithm>

namespace
{
constexpr bool IsSeparator(char16_t c)
{
    return c == '\\' || c == '/';
}

bool IsValid(const char16_t* out, size_t size)
{
    return ED_CHECK(out != nullptr) && ED_CHECK(size != 0);
}

const char16_t* SkipSeparators(const char16_t* at)
{
    while (IsSeparator(*at))
        ++at;
    return at;
}

const char16_t* SkipName(const char16_t* at)
{
    while (*at && !IsSeparator(*at))
        ++at;
    return at;
}

// The end of a leading "\\server\share"; the path itself when it has none.
const char16_t* ShareEnd(const char16_t* path)
{
    if (!IsSeparator(path[0]) || !IsSeparator(path[1]))
        return path;
    const char16_t* serverEnd = SkipName(path + 2);
    if (serverEnd == path + 2)
        return path;
    const char16_t* shareEnd = *serverEnd ? SkipName(serverEnd + 1) : serverEnd;
    return shareEnd == serverEnd + 1 ? serverEnd : shareEnd;
}

const char16_t* DriveEnd(const char16_t* path)
{
    if (path[0] && path[1] == ':')
        return path + 2;
    return ShareEnd(path);
}

// The place behind the last separator.
const char16_t* NameStart(const char16_t* path)
{
    const char16_t* start = path;
    for (const char16_t* at = path; *at; ++at)
        if (IsSeparator(*at))
            start = at + 1;
    return start;
}

void CopyPart(char16_t* out, const char16_t* from, const char16_t* to)
{
    if (out)
        StrCopyW(out, from, std::min(static_cast<size_t>(to - from) + 1, PATH_PART_SIZE));
}

// Characters that two paths share in whole components, the drive being the first, without a separator behind them.
size_t SharedLength(const char16_t* a, const char16_t* b)
{
    size_t length = static_cast<size_t>(DriveEnd(a) - a);
    if (length != static_cast<size_t>(DriveEnd(b) - b) || StrCompareIW(a, b, length) != 0)
        return 0;
    for (;;)
    {
        const char16_t* nameA = SkipSeparators(a + length);
        const char16_t* nameB = SkipSeparators(b + length);
        const size_t next = static_cast<size_t>(SkipName(nameA) - a);
        if (nameA - a != nameB - b || nameA == a + next || next != static_cast<size_t>(SkipName(nameB) - b) ||
            StrCompareIW(nameA, nameB, next - static_cast<size_t>(nameA - a)) != 0)
            return length;
        length = next;
    }
}

// A system call's text result: 0 is a failure, the buffer's size or more a text that doesn't fit.
bool HasText(DWORD length, size_t size)
{
    return length != 0 && length < size;
}

DWORD CallSize(size_t size)
{
    return static_cast<DWORD>(std::min<size_t>(size, INT32_MAX));
}

bool IsFolder(const char16_t* path)
{
    const DWORD attributes = OsAnsiGetFileAttributes(path);
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

// Drops the separators at the end of a path, except those that make it a root.
void TrimSeparators(char16_t* path)
{
    const size_t least = std::max<size_t>(static_cast<size_t>(DriveEnd(path) - path) + 1, 1);
    size_t length = StrLenW(path);
    while (length > least && IsSeparator(path[length - 1]))
        path[--length] = 0;
}

// The folder that a call for folders means, as a full path.
bool GetFolderArgument(char16_t* out, const char16_t* path, uint32_t flags)
{
    if (!PathGetFull(out, path, PATH_SIZE))
        return false;
    if (flags & PATH_FOLDER_OF_FILE)
        PathGetFolder(out, out, PATH_SIZE);
    TrimSeparators(out);
    return out[0] != 0;
}

uint32_t FolderResult(const char16_t* path, DWORD error, uint32_t flags)
{
    if (error == ERROR_ACCESS_DENIED && IsFolder(path))     // the root of a drive
        error = ERROR_ALREADY_EXISTS;
    if (flags & PATH_FOLDER_SYSTEM_ERRORS)
        return error == ERROR_ALREADY_EXISTS && !(flags & PATH_FOLDER_MUST_BE_NEW) && IsFolder(path) ? 0 : error;
    if (error == ERROR_ACCESS_DENIED)
        return PATH_FOLDER_DENIED;
    if (error != ERROR_ALREADY_EXISTS)
        return PATH_FOLDER_FAILED;

    const DWORD attributes = OsAnsiGetFileAttributes(path);
    if (attributes == INVALID_FILE_ATTRIBUTES)
        return PATH_FOLDER_FAILED;
    if (!(attributes & FILE_ATTRIBUTE_DIRECTORY))
        return PATH_FOLDER_IS_FILE;
    return flags & PATH_FOLDER_MUST_BE_NEW ? PATH_FOLDER_EXISTS : PATH_FOLDER_OK;
}

// One search: its handle, and the last error as it was before.
class Search
{
public:
    explicit Search(const char16_t* pattern) : m_error(GetLastError())
    {
        m_handle = OsAnsiFindFirstFile(pattern, &m_data);
        m_any = m_handle != INVALID_HANDLE_VALUE;
        const DWORD error = GetLastError();
        if (!m_any && error != ERROR_FILE_NOT_FOUND && error != ERROR_PATH_NOT_FOUND)
            LogPrintW(LOG_FAILURE, u"PathFindFiles(%s) failed %#x", pattern, error);
    }
    ~Search()
    {
        if (m_handle != INVALID_HANDLE_VALUE)
            FindClose(m_handle);
        SetLastError(m_error);
    }
    Search(const Search&) = delete;
    Search& operator=(const Search&) = delete;

    // The next entry that isn't a folder's link to itself or its parent.
    const WIN32_FIND_DATAW* Next()
    {
        while (m_any)
        {
            m_current = m_data;
            m_any = OsAnsiFindNextFile(m_handle, &m_data);
            if (StrCompareW(m_current.cFileName, u".") != 0 && StrCompareW(m_current.cFileName, u"..") != 0)
                return &m_current;
        }
        return nullptr;
    }

private:
    DWORD m_error;
    HANDLE m_handle;
    bool m_any;
    WIN32_FIND_DATAW m_data{};
    WIN32_FIND_DATAW m_current{};
};

uint32_t KindOf(DWORD attributes)
{
    uint32_t kind = attributes & FILE_ATTRIBUTE_DIRECTORY ? PATH_FIND_FOLDERS : PATH_FIND_FILES;
    if (attributes & FILE_ATTRIBUTE_HIDDEN)
        kind |= PATH_FIND_HIDDEN;
    if (attributes & FILE_ATTRIBUTE_SYSTEM)
        kind |= PATH_FIND_SYSTEM;
    return kind;
}

// A folder with a name in it; false when that is too long, and then it would name something else.
bool JoinWhole(char16_t (&out)[PATH_SIZE], const char16_t* folder, const char16_t* name)
{
    if (StrLenW(folder) + StrLenW(name) + 2 > PATH_SIZE)
        return false;
    PathMake(out, PATH_SIZE, nullptr, folder, name, nullptr);
    return true;
}

void FindInFolder(Array<PathFoundFile>& found, const char16_t* folder, const char16_t* pattern, uint32_t flags)
{
    char16_t path[PATH_SIZE];
    if (!JoinWhole(path, folder, pattern))
        return;
    char16_t foundIn[PATH_SIZE];
    PathGetFolder(foundIn, path, PATH_SIZE);
    for (Search search(path); const WIN32_FIND_DATAW* data = search.Next();)
    {
        const uint32_t kind = KindOf(data->dwFileAttributes);
        PathFoundFile file{};
        if ((kind & flags) != kind || !JoinWhole(file.path, foundIn, data->cFileName))
            continue;
        file.kind = kind;
        file.size = static_cast<uint64_t>(data->nFileSizeHigh) << 32 | data->nFileSizeLow;
        file.written =
            static_cast<uint64_t>(data->ftLastWriteTime.dwHighDateTime) << 32 | data->ftLastWriteTime.dwLowDateTime;
        found.Append(file);
    }
}

void FindBelowFolder(Array<PathFoundFile>& found, const char16_t* folder, const char16_t* pattern, uint32_t flags)
{
    char16_t path[PATH_SIZE];
    if (!JoinWhole(path, folder, u"*"))
        return;
    for (Search search(path); const WIN32_FIND_DATAW* data = search.Next();)
    {
        const uint32_t kind = KindOf(data->dwFileAttributes);
        if (!(kind & PATH_FIND_FOLDERS) || ((kind & ~PATH_FIND_FOLDERS) & ~flags))
            continue;
        char16_t subfolder[PATH_SIZE];
        if (!JoinWhole(subfolder, folder, data->cFileName))
            continue;
        FindInFolder(found, subfolder, pattern, flags);
        FindBelowFolder(found, subfolder, pattern, flags);
    }
}
}

void GetModuleName(void* module, char16_t* out, size_t size)
{
    if (!IsValid(out, size))
        return;
    // A name that was cut would lead to another folder.
    if (HasText(OsAnsiGetModuleFileName(static_cast<HMODULE>(module), out, CallSize(size)), size))
        return;
    LogPrint(LOG_FAILURE, "GetModuleName() failed %#x", GetLastError());
    out[0] = 0;
}

bool PathGetFull(char16_t* out, const char16_t* path, size_t size)
{
    if (!IsValid(out, size) || !ED_CHECK(path != nullptr))
        return false;
    char16_t full[PATH_SIZE];
    const DWORD length = path[0] ? OsAnsiGetFullPathName(path, PATH_SIZE, full, nullptr) : 0;
    const bool fits = HasText(length, std::min(size, PATH_SIZE));
    StrCopyW(out, fits ? full : u"", size);
    return fits;
}

bool PathGetFullFrom(char16_t* out, const char16_t* path, size_t size, const char16_t* baseFolder)
{
    if (!IsValid(out, size) || !ED_CHECK(path && baseFolder))
        return false;
    char16_t current[PATH_SIZE];
    GetDir(current, PATH_SIZE);
    if (!current[0] || !SetDir(baseFolder))
    {
        out[0] = 0;
        return false;
    }
    const bool made = PathGetFull(out, path, size);
    SetDir(current);
    return made;
}

void PathSplit(const char16_t* path, char16_t* drive, char16_t* folder, char16_t* name, char16_t* extension)
{
    if (!ED_CHECK(path && path != drive && path != folder && path != name && path != extension))
        return;
    const char16_t* driveEnd = DriveEnd(path);
    const char16_t* nameStart = NameStart(driveEnd);
    const char16_t* end = nameStart + StrLenW(nameStart);
    const char16_t* dot = StrFindLastCharW(nameStart, '.');
    const char16_t* nameEnd = dot ? dot : end;
    CopyPart(drive, path, driveEnd);
    CopyPart(folder, driveEnd, nameStart);
    CopyPart(name, nameStart, nameEnd);
    CopyPart(extension, nameEnd, end);
}

void PathMake(char16_t* out, size_t size, const char16_t* drive, const char16_t* folder, const char16_t* name,
              const char16_t* extension)
{
    size_t length = 0;
    const auto put = [&](const char16_t* part)
    {
        for (; part && *part && length + 1 < size; ++part)
            out[length++] = *part == '/' ? u'\\' : *part;
    };

    put(drive);
    if (length && !ED_CHECK(!IsSeparator(out[length - 1])))
        --length;
    if (folder && *folder)
    {
        put(folder);
        if (length && out[length - 1] != '\\')
            put(u"\\");
    }
    if (name)
        put(IsSeparator(*name) ? name + 1 : name);
    if (extension && *extension)
    {
        if (*extension != '.')
            put(u".");
        put(extension);
    }
    if (size)
        out[length] = 0;
}

bool PathMakeRelative(char16_t* out, uint32_t fromFlags, const char16_t* from, uint32_t, const char16_t* to,
                      size_t size)
{
    if (!IsValid(out, size) || !ED_CHECK(from && to))
        return false;
    char16_t folder[PATH_SIZE];
    if (fromFlags & PATH_IS_FOLDER)
        StrCopyW(folder, from, PATH_SIZE);
    else
        PathGetFolder(folder, from, PATH_SIZE);

    char16_t way[2 * PATH_SIZE] = u"";
    const size_t shared = SharedLength(folder, to);
    if (shared != 0)
    {
        for (const char16_t* at = SkipSeparators(folder + shared); *at; at = SkipSeparators(SkipName(at)))
            StrAppendW(way, way[0] ? u"\\.." : u"..", std::size(way));
        if (!way[0])
            StrCopyW(way, u".", std::size(way));
        StrAppendW(way, to + shared, std::size(way));
    }
    const bool fits = shared != 0 && StrLenW(way) < size;
    StrCopyW(out, fits ? way : u"", size);
    return fits;
}

size_t PathCommonPrefix(const char16_t* a, const char16_t* b)
{
    if (!ED_CHECK(a && b))
        return 0;
    const size_t shared = SharedLength(a, b);
    return shared == 2 && a[1] == ':' ? 3 : shared;
}

const char16_t* PathNextComponent(const char16_t* path)
{
    const char16_t* end = SkipName(path);
    return *end ? end + 1 : end;
}

bool PathIsRelative(const char16_t* path)
{
    const char16_t letter = path[0] ? static_cast<char16_t>(path[0] | 0x20) : u'\0';
    return !IsSeparator(path[0]) && !(letter >= 'a' && letter <= 'z' && path[1] == ':');
}

const char16_t* PathGetFileName(const char16_t* path)
{
    const char16_t* start = ShareEnd(path);
    for (const char16_t* at = start; *at; ++at)
        if (IsSeparator(*at) || *at == ':')
            start = at + 1;
    return start;
}

const char16_t* PathGetExtension(const char16_t* path)
{
    const char16_t* name = PathGetFileName(path);
    const char16_t* dot = StrFindLastCharW(name, '.');
    return dot ? dot : name + StrLenW(name);
}

void GetDir(char16_t* out, size_t size)
{
    if (!IsValid(out, size) || HasText(OsAnsiGetCurrentDirectory(CallSize(size), out), size))
        return;
    LogPrint(LOG_FAILURE, "GetDir() failed %#x", GetLastError());
    out[0] = 0;
}

bool SetDir(const char16_t* path)
{
    return ED_CHECK(path != nullptr) && OsAnsiSetCurrentDirectory(path);
}

bool SetDirToExeFolder()
{
    char16_t folder[PATH_SIZE];
    PathGetExeFolder(folder, PATH_SIZE);
    return SetDir(folder);
}

void PathForUser(char16_t* out, const char16_t* path, size_t size)
{
    constexpr uint32_t UTF_8 = 65001;
    if (IsValid(out, size) && !OsStrMultiToWide(out, WinPathToHost(path).c_str(), size, UTF_8))
        StrCopyW(out, path, size);     // it names no file, but says what was meant
}

size_t PathGetTemp(char16_t* out, size_t size)
{
    if (!IsValid(out, size))
        return 0;
    const DWORD length = OsAnsiGetTempPath(CallSize(size), out);
    if (HasText(length, size))
        return length;
    StrCopyW(out, u"C:\\temp\\", size);
    return 0;
}

void GetPersonalDir(char16_t* out, size_t size)
{
    if (IsValid(out, size) && OsAnsiGetPersonalFolder(size, out) == 0)
        LogPrint(LOG_FAILURE, "GetPersonalDir() failed %#x", GetLastError());
}

void PathFindFiles(Array<PathFoundFile>& found, const char16_t* pattern, uint32_t flags)
{
    if (!ED_CHECK(pattern != nullptr))
        return;
    const char16_t* subfolders = StrFindW(pattern, u"**");
    char16_t folder[PATH_SIZE] = u"";
    if (subfolders && IsSeparator(subfolders[2]))
    {
        StrCopyW(folder, pattern, std::min(static_cast<size_t>(subfolders - pattern) + 1, PATH_SIZE));
        FindBelowFolder(found, folder, subfolders + 3, flags);
        return;
    }

    PathGetFolder(folder, pattern, PATH_SIZE);
    const char16_t* name = PathGetFileName(pattern);
    FindInFolder(found, folder, name, flags);
    if (subfolders || (flags & PATH_FIND_BELOW))
        FindBelowFolder(found, folder, name, flags);
}

uint32_t PathCreateDirectory(const char16_t* path, uint32_t flags)
{
    char16_t full[PATH_SIZE];
    if (!ED_CHECK(path != nullptr) || !GetFolderArgument(full, path, flags))
    {
        const DWORD error = GetLastError();
        return flags & PATH_FOLDER_SYSTEM_ERRORS && error != ERROR_SUCCESS ? error : PATH_FOLDER_FAILED;
    }

    if (flags & PATH_FOLDER_CHAIN)
        for (char16_t* end = full + (SkipName(SkipSeparators(full)) - full); *end;)
        {
            end += SkipName(SkipSeparators(end)) - end;
            const char16_t separator = *end;
            if (!separator)
                break;
            *end = 0;
            OsAnsiCreateDirectory(full, nullptr);
            *end = separator;
        }
    return OsAnsiCreateDirectory(full, nullptr) ? 0 : FolderResult(full, GetLastError(), flags);
}

void PathRemoveDirectory(const char16_t* path, uint32_t flags)
{
    char16_t full[PATH_SIZE];
    if (!ED_CHECK(path != nullptr) || !GetFolderArgument(full, path, flags))
        return;
    while (IsFolder(full) && OsAnsiRemoveDirectory(full) && (flags & PATH_FOLDER_CHAIN))
    {
        const size_t length = StrLenW(full);
        *const_cast<char16_t*>(NameStart(full)) = 0;
        TrimSeparators(full);
        if (StrLenW(full) == length)
            break;
    }
}

bool PathIsFile(const char16_t* path)
{
    if (!ED_CHECK(path != nullptr))
        return false;
    const DWORD attributes = OsAnsiGetFileAttributes(path);
    return attributes != INVALID_FILE_ATTRIBUTES && !(attributes & FILE_ATTRIBUTE_DIRECTORY);
}

bool PathDeleteFile(const char16_t* path)
{
    return ED_CHECK(path != nullptr) && OsAnsiDeleteFile(path);
}
