#include "Win/Registry.h"

#include "Win/File.h"
#include "Win/Shell.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

// A key as it was opened.
struct WinKey
{
    HKEY root;
    std::u16string path;     // as the file writes it, without a backslash at either end
    DWORD access;
};

namespace
{
constexpr LONG ERROR_MORE_DATA = 234;
constexpr DWORD WRITING = 0x0002 | 0x0004;     // of an access mask: set values, create keys

// Names are found whatever their case, and keep the one that they were first written with.
struct ByName
{
    static char16_t Lower(char16_t c)
    {
        const bool upper =
            (c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7) || (c >= 0x410 && c <= 0x42F);
        return upper ? static_cast<char16_t>(c + 0x20) : c;
    }
    bool operator()(const std::u16string& a, const std::u16string& b) const
    {
        return std::ranges::lexicographical_compare(a, b, {}, Lower, Lower);
    }
};

struct Value
{
    DWORD type;
    std::u16string text;
    DWORD number;
};
using Values = std::map<std::u16string, Value, ByName>;
using Keys = std::map<std::u16string, Values, ByName>;

// ---------------------------------------------------------------------------------------- the file of a root

std::string Quoted(const std::u16string& text)
{
    std::string quoted = "\"";
    for (const char c : WinTextToHost(text))
    {
        if (c == '"' || c == '\\')
            quoted += '\\';
        if (c == '\n')
            quoted += "\\n";
        else
            quoted += c;
    }
    return quoted + '"';
}

// Reads a quoted text and moves behind it; false when there is none.
bool ReadQuoted(const char** at, std::u16string* text)
{
    std::string plain;
    const char* c = *at;
    if (*c++ != '"')
        return false;
    for (; *c && *c != '"'; ++c)
    {
        if (*c != '\\')
            plain += *c;
        else if (*++c)
            plain += *c == 'n' ? '\n' : *c;
        else
            return false;
    }
    if (!*c)
        return false;
    *at = c + 1;
    *text = WinTextFromHost(plain);
    return true;
}

// A line that isn't understood is left out: the others are still good. False when the file can't be read, or what it
// holds would be lost with the next change.
bool Read(const std::string& path, Keys& keys)
{
    struct stat state;
    if (stat(path.c_str(), &state) != 0)
        return errno == ENOENT;
    constexpr off_t MOST_BYTES = 16 << 20;     // whatever is larger is none, and would take all memory
    if (!S_ISREG(state.st_mode) || state.st_size > MOST_BYTES)     // a pipe would let nobody go on
        return false;
    std::ifstream file(path);
    if (!file)
        return false;
    Values* values = nullptr;
    for (std::string line; std::getline(file, line);)
    {
        if (line.size() > 2 && line.front() == '[' && line.back() == ']')
        {
            values = &keys[WinTextFromHost(std::string_view(line).substr(1, line.size() - 2))];
            continue;
        }
        const char* at = line.c_str();
        std::u16string name;
        Value value = {};
        if (!values || !ReadQuoted(&at, &name) || *at++ != '=')
            continue;
        if (strncmp(at, "dword:", 6) == 0)
            value = {REG_DWORD, {}, static_cast<DWORD>(strtoul(at + 6, nullptr, 16))};
        else if (ReadQuoted(&at, &value.text))
            value.type = REG_SZ;
        else
            continue;
        (*values)[name] = value;
    }
    return !file.bad();
}

// The new file takes the old one's place at once, so nobody ever reads half of it. Without keys there is none.
bool Write(const std::string& path, const Keys& keys)
{
    if (keys.empty())
        return unlink(path.c_str()) == 0 || errno == ENOENT;
    const std::string fresh = path + ".new";
    {
        std::ofstream file(fresh, std::ios::trunc);
        for (const auto& [key, values] : keys)
        {
            file << '[' << WinTextToHost(key) << "]\n";
            for (const auto& [name, value] : values)
            {
                char number[16];
                snprintf(number, sizeof(number), "dword:%08x", value.number);
                file << Quoted(name) << '=' << (value.type == REG_SZ ? Quoted(value.text) : number) << '\n';
            }
        }
        if (!file.flush())
            return false;
    }
    return rename(fresh.c_str(), path.c_str()) == 0;
}

std::string Folder()
{
    WCHAR path[MAX_PATH];
    if (SHGetFolderPathW(0, CSIDL_LOCAL_APPDATA | CSIDL_FLAG_CREATE, nullptr, 0, path) != 0)
        return {};
    std::string folder = WinPathToHost(path) + "/kyrovan-registry";
    mkdir(folder.c_str(), 0700);
    return folder;
}

// Runs a change or a reading of a root's keys under the lock that all programs take. The use answers 0 or an error,
// and whether it changed something.
template <typename Use>
LONG WithKeys(HKEY root, Use&& use)
{
    static std::mutex* lock = new std::mutex;     // the file's lock doesn't tell threads apart
    std::lock_guard guard(*lock);
    const std::string folder = Folder();
    if (folder.empty())
        return ERROR_ACCESS_DENIED;
    const int lockFile = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (lockFile < 0)
        return ERROR_ACCESS_DENIED;
    flock(lockFile, LOCK_EX);
    const std::string path = folder + (root == HKEY_LOCAL_MACHINE ? "/machine" : "/user");
    Keys keys;
    bool changed = false;
    LONG error = Read(path, keys) ? use(keys, changed) : ERROR_ACCESS_DENIED;
    if (error == 0 && changed && !Write(path, keys))
        error = ERROR_ACCESS_DENIED;
    close(lockFile);
    return error;
}

// Whether keys lie below this one. Those on the way to a key are there as long as it is, and needn't be written down.
bool HasKeysBelow(const Keys& keys, const std::u16string& path)
{
    const std::u16string start = path.empty() ? path : path + u'\\';
    return std::ranges::any_of(keys,
                               [&start](const auto& entry)
                               {
                                   const std::u16string begin = entry.first.substr(0, start.size());
                                   return !ByName()(begin, start) && !ByName()(start, begin);
                               });
}

bool HasKey(const Keys& keys, const std::u16string& path)
{
    return keys.contains(path) || HasKeysBelow(keys, path);
}

bool IsRoot(HKEY key)
{
    return key == HKEY_CURRENT_USER || key == HKEY_LOCAL_MACHINE;
}

bool MayWrite(HKEY root)
{
    return root != HKEY_LOCAL_MACHINE || getenv("KY_MACHINE_REGISTRY");
}

// The key as one opened from its root; a path below it may follow.
WinKey Resolve(HKEY key, const WCHAR* path)
{
    WinKey resolved = IsRoot(key) ? WinKey{key, {}, KEY_ALL_ACCESS} : *key;
    std::u16string below = path ? path : u"";
    // Brackets and line ends would end the name in the file.
    std::erase_if(below, [](char16_t c) { return c < ' ' || c == '[' || c == ']'; });
    while (!below.empty() && below.back() == '\\')
        below.pop_back();
    while (!below.empty() && below.front() == '\\')
        below.erase(0, 1);
    if (!below.empty())
        resolved.path += (resolved.path.empty() ? u"" : u"\\") + below;
    return resolved;
}

LONG WithValues(HKEY key, bool write, auto&& use)
{
    if (!key)
        return ERROR_INVALID_HANDLE;
    const WinKey resolved = Resolve(key, nullptr);
    if (write && (!(resolved.access & WRITING) || !MayWrite(resolved.root)))
        return ERROR_ACCESS_DENIED;
    return WithKeys(resolved.root,
                    [&](Keys& keys, bool& changed) -> LONG
                    {
                        if (!HasKey(keys, resolved.path))
                            return ERROR_FILE_NOT_FOUND;
                        changed = write;
                        return use(keys[resolved.path]);
                    });
}
}     // namespace

LONG RegCreateKeyExW(HKEY key, const WCHAR* path, DWORD, WCHAR*, DWORD, DWORD access, void*, HKEY* created, DWORD*)
{
    if (!key)
        return ERROR_INVALID_HANDLE;
    WinKey resolved = Resolve(key, path);
    resolved.access = access;
    if (!MayWrite(resolved.root))
        return ERROR_ACCESS_DENIED;
    const LONG error = WithKeys(resolved.root,
                                [&](Keys& keys, bool& changed) -> LONG
                                {
                                    changed = keys.try_emplace(resolved.path).second;
                                    return 0;
                                });
    if (error == 0)
        *created = new WinKey(resolved);
    return error;
}

LONG RegOpenKeyExW(HKEY key, const WCHAR* path, DWORD, DWORD access, HKEY* opened)
{
    if (!key)
        return ERROR_INVALID_HANDLE;
    WinKey resolved = Resolve(key, path);
    resolved.access = access;
    if (access & WRITING && !MayWrite(resolved.root))
        return ERROR_ACCESS_DENIED;
    const LONG error =
        WithKeys(resolved.root,
                 [&](Keys& keys, bool&) -> LONG { return HasKey(keys, resolved.path) ? 0 : ERROR_FILE_NOT_FOUND; });
    if (error == 0)
        *opened = new WinKey(resolved);
    return error;
}

LONG RegCloseKey(HKEY key)
{
    if (!IsRoot(key))
        delete key;
    return 0;
}

LONG RegDeleteKeyW(HKEY key, const WCHAR* path)
{
    if (!key)
        return ERROR_INVALID_HANDLE;
    const WinKey resolved = Resolve(key, path);
    if (!MayWrite(resolved.root))
        return ERROR_ACCESS_DENIED;
    return WithKeys(resolved.root,
                    [&](Keys& keys, bool& changed) -> LONG
                    {
                        if (HasKeysBelow(keys, resolved.path))
                            return ERROR_ACCESS_DENIED;
                        changed = keys.erase(resolved.path) != 0;
                        return changed ? 0 : ERROR_FILE_NOT_FOUND;
                    });
}

LONG RegQueryValueExW(HKEY key, const WCHAR* name, DWORD*, DWORD* type, BYTE* data, DWORD* size)
{
    return WithValues(key, false,
                      [&](Values& values) -> LONG
                      {
                          const auto found = values.find(name ? name : u"");
                          if (found == values.end())
                              return ERROR_FILE_NOT_FOUND;
                          const Value& value = found->second;
                          const bool isText = value.type == REG_SZ;
                          const DWORD needed =
                              isText ? static_cast<DWORD>((value.text.size() + 1) * sizeof(WCHAR)) : sizeof(DWORD);
                          if (type)
                              *type = value.type;
                          const DWORD room = size ? *size : 0;
                          if (size)
                              *size = needed;
                          if (!data)
                              return 0;
                          if (room < needed)
                              return ERROR_MORE_DATA;
                          memcpy(data, isText ? static_cast<const void*>(value.text.c_str()) : &value.number, needed);
                          return 0;
                      });
}

LONG RegSetValueExW(HKEY key, const WCHAR* name, DWORD, DWORD type, const BYTE* data, DWORD size)
{
    Value value = {type, {}, 0};
    if (type == REG_DWORD && size == sizeof(DWORD))
        memcpy(&value.number, data, size);
    else if (type == REG_SZ)
    {
        value.text.assign(reinterpret_cast<const WCHAR*>(data), size / sizeof(WCHAR));
        value.text = value.text.c_str();     // up to its terminator
    }
    else
        return ERROR_INVALID_PARAMETER;
    return WithValues(key, true,
                      [&](Values& values) -> LONG
                      {
                          values[name ? name : u""] = value;
                          return 0;
                      });
}

LONG RegDeleteValueW(HKEY key, const WCHAR* name)
{
    return WithValues(
        key, true, [&](Values& values) -> LONG { return values.erase(name ? name : u"") ? 0 : ERROR_FILE_NOT_FOUND; });
}
