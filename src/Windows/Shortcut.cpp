#include "Win/Shortcut.h"

#include "Win/Com.h"
#include "Win/File.h"

// The compiler's header for this has wide texts of its own. What nobody calls only keeps its place.
struct IShellLinkW : IUnknown
{
    virtual void STDMETHODCALLTYPE GetPath() = 0;
    virtual void STDMETHODCALLTYPE GetIDList() = 0;
    virtual void STDMETHODCALLTYPE SetIDList() = 0;
    virtual void STDMETHODCALLTYPE GetDescription() = 0;
    virtual void STDMETHODCALLTYPE SetDescription() = 0;
    virtual void STDMETHODCALLTYPE GetWorkingDirectory() = 0;
    virtual HRESULT STDMETHODCALLTYPE SetWorkingDirectory(const WCHAR* folder) = 0;
    virtual void STDMETHODCALLTYPE GetArguments() = 0;
    virtual void STDMETHODCALLTYPE SetArguments() = 0;
    virtual void STDMETHODCALLTYPE GetHotkey() = 0;
    virtual void STDMETHODCALLTYPE SetHotkey() = 0;
    virtual void STDMETHODCALLTYPE GetShowCmd() = 0;
    virtual void STDMETHODCALLTYPE SetShowCmd() = 0;
    virtual void STDMETHODCALLTYPE GetIconLocation() = 0;
    virtual HRESULT STDMETHODCALLTYPE SetIconLocation(const WCHAR* file, int icon) = 0;
    virtual void STDMETHODCALLTYPE SetRelativePath() = 0;
    virtual void STDMETHODCALLTYPE Resolve() = 0;
    virtual HRESULT STDMETHODCALLTYPE SetPath(const WCHAR* program) = 0;
};
__CRT_UUID_DECL(IShellLinkW, 0x000214F9, 0x0000, 0x0000, 0xC0, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x46)
constexpr GUID CLSID_ShellLink = GuidOf("00021401-0000-0000-C000-000000000046");

const WCHAR* const WIN_SHORTCUT_EXTENSION = u".lnk";
const WCHAR* const WIN_WEB_SHORTCUT_EXTENSION = u".url";
const bool WIN_MENU_HAS_FOLDERS = true;

// The system's list of programs offers the removal, so entries have no tasks here.
bool WinSaveShortcut(const WCHAR* path, const WCHAR* program, const WinTask&)
{
    void* created = nullptr;
    CoInitialize(nullptr);
    if (FAILED(CoCreateInstance(CLSID_ShellLink, nullptr, CLSCTX_INPROC_SERVER, __uuidof(IShellLinkW), &created)))
        return false;
    const Com<IShellLinkW> link(static_cast<IShellLinkW*>(created));
    const std::u16string whole = program;
    const std::u16string folder = whole.substr(0, whole.rfind(u'\\'));
    const auto file = ComQuery<IPersistFile>(link.get());
    return file && SUCCEEDED(link->SetPath(program)) && SUCCEEDED(link->SetWorkingDirectory(folder.c_str())) &&
           SUCCEEDED(link->SetIconLocation(program, 0)) && SUCCEEDED(file->Save(path, TRUE));
}

bool WinSaveWebShortcut(const WCHAR* path, const WCHAR* address)
{
    const std::u16string_view text = address;
    if (!text.starts_with(u"http://") && !text.starts_with(u"https://"))
        return false;
    return WritePrivateProfileStringW(u"InternetShortcut", u"URL", address, path);
}

// A script does it, a try each second: the system deletes no program that runs.
BOOL WinDeleteLater(const WCHAR* program)
{
    // Scripts are read in this code page, where a percent sign stands twice. What it lacks is named by a variable. The page may
    // be UTF-8, of which the call can't tell what is lost, and fails.
    char name[1024];
    BOOL isLost = FALSE;
    const bool isWhole =
        WideCharToMultiByte(CP_OEMCP, WC_NO_BEST_FIT_CHARS, program, -1, name, sizeof name, nullptr, &isLost) &&
        !isLost;
    std::string path = isWhole ? "" : "%KY_REMOVED%";
    for (const char* at = name; isWhole && *at; ++at)
        path.append(*at == '%' ? 2 : 1, *at);
    const std::string file = '"' + path + '"';
    std::string folders;     // and those above it, while they are empty
    for (auto depth = std::ranges::count(std::u16string_view(program), u'\\'); depth > 1; --depth)
    {
        path += "\\..";
        folders += "rmdir \"" + path + "\"\r\n";
    }
    const std::string text = "@echo off\r\nset tries=0\r\n:next\r\ndel " + file + "\r\nif not exist " + file +
                             " goto gone\r\nping -n 2 127.0.0.1\r\nset /a tries+=1\r\nif not %tries%==600 goto next\r\n"
                             ":gone\r\n" +
                             folders + "del \"%~f0\"\r\n";

    WCHAR temporary[MAX_PATH], shell[MAX_PATH];
    if (!GetTempPathW(MAX_PATH, temporary) || !GetEnvironmentVariableW(u"ComSpec", shell, MAX_PATH))
        return FALSE;
    const std::u16string script = std::u16string(temporary) + u"_uninky$.bat";
    DeleteFileW(script.c_str());     // whoever left it there could change what is run
    const HANDLE output =
        CreateFileW(script.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (output == INVALID_HANDLE_VALUE)
        return FALSE;
    DWORD written = 0;
    const BOOL isWritten = WriteFile(output, text.data(), static_cast<DWORD>(text.size()), &written, nullptr);
    CloseHandle(output);

    std::u16string line = u"cmd /d /c \"\"" + script + u"\"\"";
    STARTUPINFOW startup = {};
    startup.cb = sizeof startup;
    PROCESS_INFORMATION process = {};
    if (!isWritten || !SetEnvironmentVariableW(u"KY_REMOVED", program) ||
        !CreateProcessW(shell, line.data(), nullptr, nullptr, FALSE, CREATE_NO_WINDOW | IDLE_PRIORITY_CLASS, nullptr,
                        temporary, &startup, &process))
        return FALSE;
    CloseHandle(process.hThread);
    return CloseHandle(process.hProcess);
}
