// What the desktop offers: special folders, opening documents and links, and objects that programs can create.
#pragma once

#include "Win/Com.h"
#include "Win/Shortcut.h"

// Special folders; the create flag makes a missing one.
constexpr int CSIDL_PROGRAMS = 0x02;
constexpr int CSIDL_PERSONAL = 0x05;
constexpr int CSIDL_DESKTOPDIRECTORY = 0x10;
constexpr int CSIDL_LOCAL_APPDATA = 0x1C;
constexpr int CSIDL_COMMON_STARTMENU = 0x16;
constexpr int CSIDL_COMMON_PROGRAMS = 0x17;
constexpr int CSIDL_COMMON_DESKTOPDIRECTORY = 0x19;
constexpr int CSIDL_COMMON_APPDATA = 0x23;
constexpr int CSIDL_PROFILE = 0x28;     // the user's home
constexpr int CSIDL_FLAG_CREATE = 0x8000;

// The path as the client writes it, without a backslash at its end; the buffer holds 260 characters.
HRESULT SHGetFolderPathW(HWND owner, int folder, HANDLE token, DWORD flags, WCHAR* path);
BOOL SHGetSpecialFolderPathW(HWND owner, WCHAR* path, int folder, BOOL create);

constexpr DWORD SEE_MASK_NOCLOSEPROCESS = 0x0040;
constexpr DWORD SEE_MASK_FLAG_NO_UI = 0x0400;
constexpr DWORD SEE_MASK_UNICODE = 0x4000;
constexpr DWORD SEE_MASK_NO_CONSOLE = 0x8000;

struct SHELLEXECUTEINFOW
{
    DWORD cbSize;
    DWORD fMask;
    HWND hwnd;
    const WCHAR* lpVerb;
    const WCHAR* lpFile;
    const WCHAR* lpParameters;
    const WCHAR* lpDirectory;
    int nShow;
    HANDLE hProcess;     // out, when the mask asks for it
};

// Opens an http or https address or an existing file with the program that the user's desktop has for it. Anything
// else is refused. No shell ever reads the text.
BOOL ShellExecuteExW(SHELLEXECUTEINFOW* info);
void* ShellExecuteW(HWND owner, const WCHAR* verb, const WCHAR* file, const WCHAR* parameters, const WCHAR* directory,
                    int show);     // above 32 when it worked

// The list of games with what each user may run. This system has none, but tests may.
using GAME_INSTALL_SCOPE = DWORD;
constexpr GAME_INSTALL_SCOPE GIS_CURRENT_USER = 2;
constexpr GAME_INSTALL_SCOPE GIS_ALL_USERS = 3;

struct IGameExplorer : IUnknown
{
    virtual HRESULT AddGame(BSTR program, BSTR folder, GAME_INSTALL_SCOPE scope, GUID* id) = 0;
    virtual HRESULT RemoveGame(GUID id) = 0;
    virtual HRESULT UpdateGame(GUID id) = 0;
    virtual HRESULT VerifyAccess(BSTR program, BOOL* hasAccess) = 0;

protected:
    ~IGameExplorer() = default;
};
template <>
inline constexpr GUID INTERFACE_ID<IGameExplorer> = GuidOf("E7B2FB72-D728-49B3-A5F2-18EBF5F1349E");
constexpr GUID CLSID_GameExplorer = GuidOf("9A5EA990-3034-4D6F-9128-01F3C61022BC");
