// What the desktop offers: special folders, opening documents and links, and objects that programs can create.
#pragma once

#include "Win/Com.h"
#include "Win/Unknown.h"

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

// Shortcuts: entries that the desktop's menus and its background show. Make an object by its class, save it to a path with
// this extension, and release it. The entry is called as its file.
constexpr WCHAR SHELL_LINK_EXTENSION[] = u".desktop";

struct ILinkFile : IUnknown
{
    virtual HRESULT Save(const WCHAR* path) = 0;

protected:
    ~ILinkFile() = default;
};

// To a program.
struct IShellLink : ILinkFile
{
    virtual HRESULT SetPath(const WCHAR* program) = 0;
    virtual HRESULT SetArguments(const WCHAR* arguments) = 0;                   // words without blanks or quotes
    virtual HRESULT AddTask(const WCHAR* name, const WCHAR* arguments) = 0;     // what else the entry offers

protected:
    ~IShellLink() = default;
};
constexpr GUID SHELL_LINK_CLASS = {0x00021401, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
constexpr GUID SHELL_LINK_INTERFACE = {0x000214EE, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

// To a page of the web.
struct IInternetShortcut : ILinkFile
{
    virtual HRESULT SetURL(const WCHAR* address, DWORD flags) = 0;

protected:
    ~IInternetShortcut() = default;
};
constexpr GUID INTERNET_SHORTCUT_CLASS = {0xFBF23B40, 0xE3F0, 0x101B, {0x84, 0x88, 0x00, 0xAA, 0x00, 0x3E, 0x56, 0xF8}};
constexpr GUID INTERNET_SHORTCUT_INTERFACE = {
    0xFBF23B80, 0xE3F0, 0x101B, {0x84, 0x88, 0x00, 0xAA, 0x00, 0x3E, 0x56, 0xF8}};

void* WinCreateShellLink();
void* WinCreateInternetShortcut();

// The list of games with what each user may run. This system has none, but tests may.
struct IGameExplorer : IUnknown
{
    virtual HRESULT AddGame(const WCHAR* program, const WCHAR* folder, DWORD scope, const GUID& id) = 0;
    virtual HRESULT RemoveGame(const GUID& id) = 0;
    virtual HRESULT VerifyAccess(const WCHAR* program, BOOL* hasAccess) = 0;

protected:
    ~IGameExplorer() = default;
};
constexpr DWORD GAME_SCOPE_USER = 2;
constexpr DWORD GAME_SCOPE_ALL_USERS = 3;
constexpr GUID GAME_EXPLORER_CLASS = {0x9A5EA990, 0x3034, 0x4D6F, {0x91, 0x28, 0x01, 0xF3, 0xC6, 0x10, 0x22, 0xBC}};
constexpr GUID GAME_EXPLORER_INTERFACE = {0xE7B2FB72, 0xD728, 0x49B3, {0xA5, 0xF2, 0x18, 0xEB, 0xF5, 0xF1, 0x34, 0x9E}};
