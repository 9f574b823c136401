#pragma once

#include "Win/Com.h"
#include "Win/Shortcut.h"

// The compiler's header for these has wide texts of its own.
extern "C" HRESULT WINAPI SHGetFolderPathW(HWND owner, int folder, HANDLE token, DWORD flags, WCHAR* path);
extern "C" BOOL WINAPI SHGetSpecialFolderPathW(HWND owner, WCHAR* path, int folder, BOOL create);
constexpr int CSIDL_PROGRAMS = 0x02;
constexpr int CSIDL_PERSONAL = 0x05;
constexpr int CSIDL_DESKTOPDIRECTORY = 0x10;
constexpr int CSIDL_LOCAL_APPDATA = 0x1C;
constexpr int CSIDL_COMMON_STARTMENU = 0x16;
constexpr int CSIDL_COMMON_PROGRAMS = 0x17;
constexpr int CSIDL_COMMON_DESKTOPDIRECTORY = 0x19;
constexpr int CSIDL_COMMON_APPDATA = 0x23;
constexpr int CSIDL_PROFILE = 0x28;
constexpr int CSIDL_FLAG_CREATE = 0x8000;

// The list of games with what each user may run, which the compiler doesn't know.
enum GAME_INSTALL_SCOPE
{
    GIS_NOT_INSTALLED = 1,
    GIS_CURRENT_USER = 2,
    GIS_ALL_USERS = 3
};
struct IGameExplorer : IUnknown
{
    virtual HRESULT STDMETHODCALLTYPE AddGame(BSTR program, BSTR folder, GAME_INSTALL_SCOPE scope, GUID* id) = 0;
    virtual HRESULT STDMETHODCALLTYPE RemoveGame(GUID id) = 0;
    virtual HRESULT STDMETHODCALLTYPE UpdateGame(GUID id) = 0;
    virtual HRESULT STDMETHODCALLTYPE VerifyAccess(BSTR program, BOOL* hasAccess) = 0;
};
__CRT_UUID_DECL(IGameExplorer, 0xE7B2FB72, 0xD728, 0x49B3, 0xA5, 0xF2, 0x18, 0xEB, 0xF5, 0xF1, 0x34, 0x9E)
constexpr GUID CLSID_GameExplorer = GuidOf("9A5EA990-3034-4D6F-9128-01F3C61022BC");
