#include "Win/Shell.h"

#include "Win/Com.h"
#include "Win/Detach.h"
#include "Win/File.h"
#include "Win/KernelInt.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include <sys/stat.h>
#include <sys/wait.h>

namespace
{
std::string Environment(const char* name, const std::string& otherwise)
{
    const char* value = getenv(name);
    return value && *value == '/' ? value : otherwise;
}

// The desktop keeps the places of some folders in a file: XDG_DOCUMENTS_DIR="$HOME/Documents".
std::string DesktopFolder(const std::string& home, const std::string& name, const std::string& otherwise)
{
    const std::string path = Environment("XDG_CONFIG_HOME", home + "/.config") + "/user-dirs.dirs";
    std::error_code error;
    std::ifstream file(std::filesystem::is_regular_file(path, error) ? path : "");     // a pipe would let nobody go on
    for (std::string line; std::getline(file, line);)
    {
        if (!line.starts_with(name + "=\"") || line.back() != '"')
            continue;
        const std::string path = line.substr(name.size() + 2, line.size() - name.size() - 3);
        if (path.starts_with("$HOME/"))
            return home + path.substr(5);
        if (path.starts_with('/'))
            return path;
    }
    return home + otherwise;
}

struct Folder
{
    int id;
    const char* inRoot;     // below a root of the client's own, where the user's real home is out of reach
};
constexpr Folder FOLDERS[] = {
    {CSIDL_PROGRAMS, "C:\\Users\\Player\\Programs"},
    {CSIDL_PERSONAL, "C:\\Users\\Player\\Documents"},
    {CSIDL_DESKTOPDIRECTORY, "C:\\Users\\Player\\Desktop"},
    {CSIDL_LOCAL_APPDATA, "C:\\Users\\Player\\AppData"},
    {CSIDL_COMMON_STARTMENU, "C:\\ProgramData\\StartMenu"},
    {CSIDL_COMMON_PROGRAMS, "C:\\ProgramData\\StartMenu\\Programs"},
    {CSIDL_COMMON_DESKTOPDIRECTORY, "C:\\ProgramData\\Desktop"},
    {CSIDL_COMMON_APPDATA, "C:\\ProgramData"},
    {CSIDL_PROFILE, "C:\\Users\\Player"},
};

std::string HostFolder(int id, const std::string& home)
{
    switch (id)
    {
    case CSIDL_PERSONAL:
        return DesktopFolder(home, "XDG_DOCUMENTS_DIR", "/Documents");
    case CSIDL_DESKTOPDIRECTORY:
    {
        const std::string desktop = DesktopFolder(home, "XDG_DESKTOP_DIR", "/Desktop");
        return desktop == home + "/" ? "" : desktop;     // a desktop that shows no files
    }
    case CSIDL_LOCAL_APPDATA:
        return Environment("XDG_DATA_HOME", home + "/.local/share");
    case CSIDL_PROGRAMS:
        return Environment("XDG_DATA_HOME", home + "/.local/share") + "/applications";
    case CSIDL_COMMON_PROGRAMS:
        return "/usr/local/share/applications";
    case CSIDL_PROFILE:
        return home;
    case CSIDL_COMMON_APPDATA:
        return "/usr/local/share";
    default:
        return {};     // this desktop has none for all users
    }
}

bool MakeFolders(const std::u16string& path)
{
    const DWORD attributes = GetFileAttributesW(path.c_str());
    if (attributes != INVALID_FILE_ATTRIBUTES)
        return attributes & FILE_ATTRIBUTE_DIRECTORY;
    constexpr size_t ROOT_END = 2;     // of "C:\\"
    const size_t parent = path.rfind(u'\\');
    if (parent == std::u16string::npos || (parent > ROOT_END && !MakeFolders(path.substr(0, parent))))
        return false;
    return CreateDirectoryW(path.c_str(), nullptr);
}

bool IsWebAddress(const std::string& text)
{
    if (!text.starts_with("http://") && !text.starts_with("https://"))
        return false;
    for (const char c : text)
        if (static_cast<unsigned char>(c) <= ' ')
            return false;
    return true;
}

// The opener starts the right program and ends; somebody has to take note of that.
bool Open(const std::string& target)
{
    std::string program = "xdg-open";
    std::string argument = target;
    char* arguments[] = {program.data(), argument.data(), nullptr};
    pid_t process;
    if (WinSpawn(&process, arguments) != 0)
        return false;
    WinDetach([process] { waitpid(process, nullptr, 0); });     // without one its entry stays until this program ends
    return true;
}
}     // namespace

HRESULT SHGetFolderPathW(HWND, int folder, HANDLE, DWORD, WCHAR* path)
{
    path[0] = 0;
    const int id = folder & ~CSIDL_FLAG_CREATE;
    const std::string home = WinHomeFolder();
    std::u16string found;
    for (const Folder& known : FOLDERS)
        if (known.id == id)
            found = WinTextFromHost(known.inRoot);
    if (found.empty())
        return E_FAIL;
    if (WinPathFromHost(home).starts_with(u"C:"))
    {
        const std::string host = HostFolder(id, home);
        found = host.empty() ? u"" : WinPathFromHost(host);
    }
    if (found.empty() || found.size() >= MAX_PATH)
        return E_FAIL;
    if (folder & CSIDL_FLAG_CREATE && !MakeFolders(found))
        return E_FAIL;
    found.copy(path, found.size());
    path[found.size()] = 0;
    return GetFileAttributesW(path) == INVALID_FILE_ATTRIBUTES ? S_FALSE : S_OK;
}

BOOL SHGetSpecialFolderPathW(HWND owner, WCHAR* path, int folder, BOOL create)
{
    const int id = folder & ~CSIDL_FLAG_CREATE;
    return SHGetFolderPathW(owner, create ? id | CSIDL_FLAG_CREATE : id, nullptr, 0, path) == S_OK;
}

BOOL ShellExecuteExW(SHELLEXECUTEINFOW* info)
{
    info->hProcess = nullptr;
    std::string target = WinTextToHost(info->lpFile ? info->lpFile : u"");
    if (!IsWebAddress(target))
    {
        if (!info->lpFile || GetFileAttributesW(info->lpFile) == INVALID_FILE_ATTRIBUTES)
        {
            SetLastError(ERROR_FILE_NOT_FOUND);
            return FALSE;
        }
        target = WinPathToHost(info->lpFile);
    }
    return Open(target);
}

void* ShellExecuteW(HWND owner, const WCHAR* verb, const WCHAR* file, const WCHAR* parameters, const WCHAR* directory,
                    int show)
{
    constexpr uintptr_t WORKED = 33;
    SHELLEXECUTEINFOW info = {sizeof(info), 0, owner, verb, file, parameters, directory, show, nullptr};
    return reinterpret_cast<void*>(ShellExecuteExW(&info) ? WORKED : uintptr_t{ERROR_FILE_NOT_FOUND});
}

// ------------------------------------------------------------------------------------------------ shortcuts

namespace
{
// A value as the file of an entry writes it.
std::string EscapeValue(const std::string& text)
{
    std::string escaped;
    for (const char c : text)
        escaped += c == '\\' ? "\\\\" : c == '\n' ? "\\n" : std::string(1, c);
    return escaped;
}

// One word of a command there.
std::string QuoteForEntry(const std::string& word)
{
    std::string quoted = "\"";
    for (const char c : word)
    {
        if (std::string_view("\"`$\\").find(c) != std::string_view::npos)
            quoted += '\\';
        quoted += c == '%' ? "%%" : std::string(1, c);
    }
    return EscapeValue(quoted + '"');
}

bool SaveEntry(const WCHAR* path, const std::string& details)
{
    const std::string host = WinPathToHost(path);
    std::string name = host.substr(host.rfind('/') + 1);
    name = name.substr(0, name.rfind('.'));
    std::ofstream file(host, std::ios::trunc);
    file << "[Desktop Entry]\nType=Application\nName=" << EscapeValue(name) << '\n' << details;
    file.close();
    // On its background a desktop starts only what may be run.
    return file && chmod(host.c_str(), 0755) == 0;
}
constexpr char LOOK[] = "Icon=applications-games\nCategories=Game;\n";
}     // namespace

const WCHAR* const WIN_SHORTCUT_EXTENSION = u".desktop";
const WCHAR* const WIN_WEB_SHORTCUT_EXTENSION = u".desktop";
const bool WIN_MENU_HAS_FOLDERS = false;

bool WinSaveShortcut(const WCHAR* path, const WCHAR* program, const WinTask& task)
{
    const std::string host = WinPathToHost(program);
    if (host.empty())
        return false;
    const std::string command = "Exec=" + QuoteForEntry(host);
    return SaveEntry(path,
                     command + "\nPath=" + EscapeValue(host.substr(0, host.rfind('/'))) + '\n' + LOOK +
                         "Actions=Task1;\n\n[Desktop Action Task1]\nName=" + EscapeValue(WinTextToHost(task.name)) +
                         '\n' + command + ' ' + EscapeValue(WinTextToHost(task.arguments)) + '\n');
}

bool WinSaveWebShortcut(const WCHAR* path, const WCHAR* address)
{
    const std::string text = WinTextToHost(address);
    return IsWebAddress(text) && SaveEntry(path, "Exec=xdg-open " + QuoteForEntry(text) + '\n' + LOOK);
}

BOOL WinDeleteLater(const WCHAR*)
{
    return FALSE;
}
