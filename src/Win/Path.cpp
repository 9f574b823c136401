// Windows paths and the host's: the one place where one becomes the other.
#include "Win/File.h"
#include "Win/KernelInt.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <optional>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace
{
constexpr char16_t REPLACEMENT = 0xFFFD;
constexpr char16_t ROOT_DRIVE = 'C';
constexpr char16_t HOST_DRIVE = 'Z';

// What names can have here, but not on Windows, such as these and control characters, is told to the client as characters for
// private use.
constexpr std::u16string_view ONLY_HERE = u"<>:\"|?*\\";
constexpr char16_t STANDS_FOR = 0xF000;

bool IsOnlyHere(int c)
{
    return c > 0 && (c < ' ' || ONLY_HERE.find(static_cast<char16_t>(c)) != ONLY_HERE.npos);
}

struct Folders
{
    std::mutex lock;
    std::string root;           // no slash at its end: empty for "/"
    std::u16string current;     // in full form
};

std::string WithoutEndSlash(std::string path)
{
    while (!path.empty() && path.back() == '/')
        path.pop_back();
    return path;
}

std::u16string FromHost(const std::string& root, std::string_view path)
{
    const bool inside = path.starts_with(root) && (path.size() == root.size() || path[root.size()] == '/');
    std::u16string result{inside ? ROOT_DRIVE : HOST_DRIVE, ':'};
    const std::u16string rest = WinNamesFromHost(inside ? path.substr(root.size()) : path);
    return result + (rest.empty() ? u"\\" : rest);
}

Folders& State()
{
    static auto* const state = []
    {
        auto* folders = new Folders;
        const char* root = std::getenv("KY_ROOT");
        folders->root = WithoutEndSlash(root ? root : "");
        char current[PATH_MAX];
        folders->current = FromHost(folders->root, getcwd(current, sizeof current) ? current : "/");
        return folders;
    }();
    return *state;
}

std::string NameToHost(std::u16string name)
{
    for (char16_t& c : name)
        if (IsOnlyHere(c - STANDS_FOR))
            c = static_cast<char16_t>(c - STANDS_FOR);
    return WinTextToHost(name);
}

char16_t UpperLetter(char16_t c)
{
    return c >= 'a' && c <= 'z' ? static_cast<char16_t>(c - 'a' + 'A') : c;
}

bool IsSlash(char16_t c)
{
    return c == '\\' || c == '/';
}

// A path in its parts: the drive's letter and the names below it, without "." and "..".
struct FullPath
{
    char16_t drive;
    std::vector<std::u16string> names;

    void Append(std::u16string_view path)
    {
        for (size_t at = 0; at < path.size();)
        {
            const size_t end = std::min(path.find_first_of(u"\\/", at), path.size());
            const std::u16string_view name = path.substr(at, end - at);
            at = end + 1;
            if (name == u"..")
            {
                if (!names.empty())
                    names.pop_back();
            }
            else if (!name.empty() && name != u".")
                names.emplace_back(name);
        }
    }
};

// Nothing when the path can't name a file, with the last error set.
std::optional<FullPath> ParsePath(std::u16string_view path)
{
    const auto fail = [](DWORD error)
    {
        SetLastError(error);
        return std::nullopt;
    };
    if (path.starts_with(u"\\\\?\\"))
        path.remove_prefix(4);
    if (path.empty())
        return fail(ERROR_PATH_NOT_FOUND);
    if (path.size() > 1 && IsSlash(path[0]) && IsSlash(path[1]))
        return fail(ERROR_BAD_NETPATH);

    FullPath full{ROOT_DRIVE, {}};
    const bool hasDrive = path.size() > 1 && path[1] == ':';
    if (hasDrive)
    {
        full.drive = UpperLetter(path[0]);
        path.remove_prefix(2);
    }
    if (!hasDrive || path.empty() || !IsSlash(path[0]))
    {
        std::lock_guard guard(State().lock);
        const std::u16string_view current = State().current;
        if (!hasDrive)
            full.drive = current[0];
        if (!IsSlash(path.empty() ? u'.' : path[0]) && full.drive == current[0])
            full.Append(current.substr(2));
    }
    full.Append(path);
    if (full.drive != ROOT_DRIVE && full.drive != HOST_DRIVE)
        return fail(ERROR_PATH_NOT_FOUND);
    for (const std::u16string& name : full.names)
        for (const char16_t c : name)
            if (IsOnlyHere(c))
                return fail(ERROR_INVALID_NAME);
    return full;
}

// The name in the folder that differs only in the case of letters; the same name when there is none.
std::string FindName(const std::string& folder, const std::string& name)
{
    DIR* entries = opendir(folder.empty() ? "/" : folder.c_str());
    if (!entries)
        return name;
    std::string found = name;
    while (const dirent* entry = readdir(entries))
        if (strcasecmp(entry->d_name, name.c_str()) == 0)
        {
            found = entry->d_name;
            break;
        }
    closedir(entries);
    return found;
}

bool Exists(const std::string& path)
{
    struct stat state;
    return lstat(path.c_str(), &state) == 0;
}
}

std::string WinTextToHost(std::u16string_view text)
{
    std::string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i)
    {
        uint32_t code = text[i];
        if (code < 0x80)
        {
            result += static_cast<char>(code);
            continue;
        }
        const bool isPair =
            code >= 0xD800 && code < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000;
        if (isPair)
            code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00u);
        else if (code >= 0xD800 && code < 0xE000)
            code = REPLACEMENT;

        const auto tail = [&](int shift) { result += static_cast<char>(0x80 | ((code >> shift) & 0x3F)); };
        if (code < 0x800)
            result += static_cast<char>(0xC0 | code >> 6);
        else if (code < 0x10000)
            result += static_cast<char>(0xE0 | code >> 12), tail(6);
        else
            result += static_cast<char>(0xF0 | code >> 18), tail(12), tail(6);
        tail(0);
    }
    return result;
}

std::u16string WinTextFromHost(std::string_view text)
{
    std::u16string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size();)
    {
        const auto lead = static_cast<uint8_t>(text[i++]);
        if (lead < 0x80)
        {
            result += lead;
            continue;
        }
        const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
        uint32_t code = lead & (0x3F >> more);
        int read = 0;
        while (read < more && i < text.size() && (text[i] & 0xC0) == 0x80)
            code = code << 6 | (text[i++] & 0x3F), ++read;

        constexpr uint32_t LEAST[] = {0, 0x80, 0x800, 0x10000};
        const bool isSurrogate = code >= 0xD800 && code < 0xE000;
        if (lead < 0xC0 || lead > 0xF4 || read < more || code < LEAST[more] || code > 0x10FFFF || isSurrogate)
            result += REPLACEMENT;
        else if (code < 0x10000)
            result += static_cast<char16_t>(code);
        else
        {
            result += static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
            result += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
        }
    }
    return result;
}

void WinSetRoot(const std::string& hostFolder)
{
    char real[PATH_MAX];
    Folders& folders = State();
    std::lock_guard guard(folders.lock);
    folders.root = WithoutEndSlash(realpath(hostFolder.c_str(), real) ? real : hostFolder);
    folders.current = u"C:\\";
    setenv("KY_ROOT", folders.root.empty() ? "/" : folders.root.c_str(), 1);     // for the processes that we start
}

std::string WinPathToHost(const WCHAR* path)
{
    const std::optional<FullPath> full = path ? ParsePath(path) : std::nullopt;
    if (!full)
        return {};
    std::string root;
    if (full->drive == ROOT_DRIVE)
    {
        std::lock_guard guard(State().lock);
        root = State().root;
    }
    std::string host = root;
    for (const std::u16string& name : full->names)
        host += '/' + NameToHost(name);
    if (host.empty())
        return "/";
    if (Exists(host))
        return host;

    // Find how the names are written here, as far down as they exist.
    host = root;
    bool exists = true;
    for (const std::u16string& part : full->names)
    {
        std::string name = NameToHost(part);
        if (exists && !Exists(host + '/' + name))
        {
            name = FindName(host, name);
            exists = Exists(host + '/' + name);
        }
        host += '/' + name;
    }
    return host;
}

std::u16string WinNamesFromHost(std::string_view names)
{
    std::u16string result = WinTextFromHost(names);
    for (char16_t& c : result)
        c = c == '/' ? u'\\' : IsOnlyHere(c) ? static_cast<char16_t>(STANDS_FOR + c) : c;
    return result;
}

std::u16string WinPathFromHost(const std::string& hostPath)
{
    std::lock_guard guard(State().lock);
    return FromHost(State().root, hostPath);
}

// ------------------------------------------------------------------------------------------------ path calls

namespace
{
DWORD CopyOut(const std::u16string& text, DWORD size, WCHAR* buffer)
{
    if (text.size() >= size)
        return static_cast<DWORD>(text.size() + 1);
    std::copy_n(text.c_str(), text.size() + 1, buffer);
    return static_cast<DWORD>(text.size());
}
}

DWORD GetFullPathNameW(const WCHAR* name, DWORD size, WCHAR* buffer, WCHAR** filePart)
{
    if (filePart)
        *filePart = nullptr;
    const std::optional<FullPath> full = name ? ParsePath(name) : std::nullopt;
    if (!full)
        return 0;
    std::u16string text{full->drive, ':'};
    for (const std::u16string& part : full->names)
        text += u'\\' + part;
    const bool isFolder = full->names.empty() || IsSlash(std::u16string_view(name).back());
    if (isFolder)
        text += u'\\';
    const DWORD length = CopyOut(text, size, buffer);
    if (filePart && length < size && !isFolder)
        *filePart = buffer + text.rfind(u'\\') + 1;
    return length;
}

DWORD GetCurrentDirectoryW(DWORD size, WCHAR* buffer)
{
    std::lock_guard guard(State().lock);
    return CopyOut(State().current, size, buffer);
}

BOOL SetCurrentDirectoryW(const WCHAR* path)
{
    const std::string host = WinPathToHost(path);
    if (host.empty())
        return FALSE;
    struct stat state;
    if (stat(host.c_str(), &state) != 0)
        return FailWith(errno == ENOENT ? ERROR_FILE_NOT_FOUND : ErrorFromErrno(errno));
    if (!S_ISDIR(state.st_mode))
        return FailWith(ERROR_PATH_NOT_FOUND);
    std::u16string full = WinPathFromHost(host);
    std::lock_guard guard(State().lock);
    State().current = std::move(full);
    return TRUE;
}

bool WinMakePrivateFolder(const std::string& folder)
{
    mkdir(folder.c_str(), 0700);
    struct stat state;
    return lstat(folder.c_str(), &state) == 0 && S_ISDIR(state.st_mode) && state.st_uid == getuid() &&
           !(state.st_mode & 022) && access(folder.c_str(), W_OK) == 0;
}

std::string WinOwnFolderIn(const std::string& shared)
{
    return shared + "/kyrovan-" + std::to_string(getuid());
}

std::string WinHomeFolder()
{
    const char* home = std::getenv("HOME");
    if (home && *home == '/')
        return home;
    static const std::string s_known = []
    {
        const passwd* user = getpwuid(getuid());
        if (user && access(user->pw_dir, W_OK) == 0)
            return std::string(user->pw_dir);
        std::string own = WinOwnFolderIn("/tmp");
        if (WinMakePrivateFolder(own))
            return own;
        own += "-XXXXXX";
        return std::string(mkdtemp(own.data()) ? own : "/dev/null");
    }();
    return s_known;
}

// Each user's own, as on Windows. In the folder that all share, others could lead the names of our files to any file of the
// user.
DWORD GetTempPathW(DWORD size, WCHAR* buffer)
{
    std::string shared;
    {
        std::lock_guard guard(State().lock);
        const char* wanted = std::getenv("TMPDIR");
        shared = !State().root.empty() ? State().root + "/tmp" : wanted && *wanted ? wanted : "/tmp";
    }
    const std::string folders[] = {shared, WinOwnFolderIn(shared), WinHomeFolder() + "/.kyrovan-tmp"};
    const auto* found = std::ranges::find_if(folders, WinMakePrivateFolder);
    if (found == std::end(folders))
    {
        SetLastError(ERROR_ACCESS_DENIED);
        return 0;
    }
    std::u16string text = WinPathFromHost(WithoutEndSlash(*found));
    return CopyOut(text + (text.back() == '\\' ? u"" : u"\\"), size, buffer);
}

namespace
{
// The link follows the file when it is renamed, and says when it was deleted. So its first answer counts, which is asked
// for before the program begins.
const std::string& ProgramPath()
{
    static const std::string* const program = []
    {
        char path[PATH_MAX];
        const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
        return new std::string(path, length > 0 ? static_cast<size_t>(length) : 0);
    }();
    return *program;
}
[[maybe_unused]] const bool s_knowsProgram = !ProgramPath().empty();
}

DWORD GetModuleFileNameW(HMODULE module, WCHAR* buffer, DWORD size)
{
    if (module || ProgramPath().empty() || size == 0)
        return FailWith(ERROR_INVALID_PARAMETER);
    std::u16string text = WinPathFromHost(ProgramPath());
    const bool fits = text.size() < size;
    text.resize(std::min<size_t>(text.size(), size - 1));
    CopyOut(text, size, buffer);
    SetLastError(fits ? ERROR_SUCCESS : ERROR_INSUFFICIENT_BUFFER);
    return fits ? static_cast<DWORD>(text.size()) : size;
}
