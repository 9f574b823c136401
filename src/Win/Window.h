// Windows, their message queues, keyboard and mouse.
//
// A window belongs to the thread that created it: only that thread may read its messages, and its procedure runs
// there. PostMessage is the one call that any thread may make for any window.
#pragma once

#include "Win/Kernel.h"
#include "Win/Types.h"
#include "Win/Words.h"

using HICON = struct WinCursor*;
using HCURSOR = struct WinCursor*;
using HKL = struct HKL__*;     // a keyboard layout: a number with its language in the low 16 bits

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// --- Messages

constexpr UINT WM_CREATE = 0x0001;
constexpr UINT WM_DESTROY = 0x0002;
constexpr UINT WM_MOVE = 0x0003;
constexpr UINT WM_SIZE = 0x0005;
constexpr UINT WM_ACTIVATE = 0x0006;
constexpr UINT WM_SETFOCUS = 0x0007;
constexpr UINT WM_KILLFOCUS = 0x0008;
constexpr UINT WM_PAINT = 0x000F;
constexpr UINT WM_CLOSE = 0x0010;
constexpr UINT WM_QUIT = 0x0012;
constexpr UINT WM_ENDSESSION = 0x0016;
constexpr UINT WM_ERASEBKGND = 0x0014;
constexpr UINT WM_ACTIVATEAPP = 0x001C;
constexpr UINT WM_SETCURSOR = 0x0020;
constexpr UINT WM_GETMINMAXINFO = 0x0024;
constexpr UINT WM_INPUTLANGCHANGE = 0x0051;
constexpr UINT WM_DISPLAYCHANGE = 0x007E;
constexpr UINT WM_NCDESTROY = 0x0082;
constexpr UINT WM_NCHITTEST = 0x0084;
constexpr UINT WM_NCLBUTTONDOWN = 0x00A1;
constexpr UINT WM_KEYDOWN = 0x0100;
constexpr UINT WM_KEYUP = 0x0101;
constexpr UINT WM_CHAR = 0x0102;
constexpr UINT WM_SYSKEYDOWN = 0x0104;
constexpr UINT WM_SYSKEYUP = 0x0105;
constexpr UINT WM_SYSCHAR = 0x0106;
constexpr UINT WM_IME_STARTCOMPOSITION = 0x010D;
constexpr UINT WM_IME_ENDCOMPOSITION = 0x010E;
constexpr UINT WM_IME_COMPOSITION = 0x010F;
constexpr UINT WM_INITDIALOG = 0x0110;
constexpr UINT WM_COMMAND = 0x0111;
constexpr UINT WM_SYSCOMMAND = 0x0112;
constexpr UINT WM_TIMER = 0x0113;
constexpr UINT WM_MOUSEMOVE = 0x0200;
constexpr UINT WM_LBUTTONDOWN = 0x0201;
constexpr UINT WM_LBUTTONUP = 0x0202;
constexpr UINT WM_LBUTTONDBLCLK = 0x0203;
constexpr UINT WM_RBUTTONDOWN = 0x0204;
constexpr UINT WM_RBUTTONUP = 0x0205;
constexpr UINT WM_RBUTTONDBLCLK = 0x0206;
constexpr UINT WM_MBUTTONDOWN = 0x0207;
constexpr UINT WM_MBUTTONUP = 0x0208;
constexpr UINT WM_MBUTTONDBLCLK = 0x0209;
constexpr UINT WM_MOUSEWHEEL = 0x020A;
constexpr UINT WM_XBUTTONDOWN = 0x020B;
constexpr UINT WM_XBUTTONUP = 0x020C;
constexpr UINT WM_XBUTTONDBLCLK = 0x020D;
constexpr UINT WM_ENTERMENULOOP = 0x0211;
constexpr UINT WM_EXITMENULOOP = 0x0212;
constexpr UINT WM_CAPTURECHANGED = 0x0215;
constexpr UINT WM_DEVICECHANGE = 0x0219;
constexpr UINT WM_ENTERSIZEMOVE = 0x0231;     // told by systems that keep the thread while a window is moved or sized
constexpr UINT WM_EXITSIZEMOVE = 0x0232;
constexpr UINT WM_IME_SETCONTEXT = 0x0281;
constexpr UINT WM_IME_NOTIFY = 0x0282;
constexpr UINT WM_MOUSELEAVE = 0x02A3;
constexpr UINT WM_USER = 0x0400;

// WM_SIZE, first parameter
constexpr WPARAM SIZE_RESTORED = 0;
constexpr WPARAM SIZE_MINIMIZED = 1;
constexpr WPARAM SIZE_MAXIMIZED = 2;

// WM_SYSCOMMAND, first parameter without its low four bits
constexpr WPARAM SC_MINIMIZE = 0xF020;
constexpr WPARAM SC_MAXIMIZE = 0xF030;
constexpr WPARAM SC_CLOSE = 0xF060;
constexpr WPARAM SC_KEYMENU = 0xF100;
constexpr WPARAM SC_RESTORE = 0xF120;

constexpr LRESULT HTCLIENT = 1;
constexpr LRESULT HTCAPTION = 2;

struct MSG
{
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};

constexpr UINT PM_NOREMOVE = 0;
constexpr UINT PM_REMOVE = 1;

// Takes the next message of this thread and waits for one; 0 for WM_QUIT. A window or a range of messages narrows
// the choice; 0 stands for any.
BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last);
BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
BOOL TranslateMessage(const MSG* message);     // makes the characters that belong to a key message
LRESULT DispatchMessage(const MSG* message);

BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);     // from any thread
void PostQuitMessage(int exitCode);

// Calls the window's procedure; only on the thread that owns the window.
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// --- Windows

constexpr UINT CS_VREDRAW = 1;
constexpr UINT CS_HREDRAW = 2;
constexpr UINT CS_DBLCLKS = 8;

struct WNDCLASSW
{
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra;
    int cbWndExtra;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    void* hbrBackground;
    const WCHAR* lpszMenuName;
    const WCHAR* lpszClassName;
};

// What WM_CREATE points at: the fields of it that anyone reads.
struct CREATESTRUCTW
{
    void* lpCreateParams;
    int cx;
    int cy;
    int x;
    int y;
    DWORD style;
};

// What WM_GETMINMAXINFO points at: the fields of it that anyone fills.
struct MINMAXINFO
{
    POINT ptMinTrackSize;     // of the whole window
};

constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_MINIMIZE = 0x20000000;
constexpr DWORD WS_VISIBLE = 0x10000000;
constexpr DWORD WS_MAXIMIZE = 0x01000000;
constexpr DWORD WS_CAPTION = 0x00C00000;
constexpr DWORD WS_SYSMENU = 0x00080000;
constexpr DWORD WS_THICKFRAME = 0x00040000;
constexpr DWORD WS_MINIMIZEBOX = 0x00020000;
constexpr DWORD WS_MAXIMIZEBOX = 0x00010000;
constexpr DWORD WS_OVERLAPPEDWINDOW = 0x00CF0000;

constexpr int GWL_STYLE = -16;
constexpr int GWL_EXSTYLE = -20;
constexpr int GWLP_USERDATA = -21;
constexpr int GCLP_HCURSOR = -12;
constexpr int GCL_STYLE = -26;

// The others stand with processes, which start with one.
constexpr int SW_SHOWMAXIMIZED = 3;
constexpr int SW_MINIMIZE = 6;
constexpr int SW_RESTORE = 9;

constexpr UINT SWP_NOSIZE = 0x0001;
constexpr UINT SWP_NOMOVE = 0x0002;
constexpr UINT SWP_NOZORDER = 0x0004;
constexpr UINT SWP_NOACTIVATE = 0x0010;
constexpr UINT SWP_FRAMECHANGED = 0x0020;
constexpr UINT SWP_SHOWWINDOW = 0x0040;

constexpr HWND HWND_TOP = nullptr;
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(intptr_t{-1});
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(intptr_t{-2});
inline const HWND HWND_MESSAGE = reinterpret_cast<HWND>(intptr_t{-3});     // parent of windows that only take messages

WORD RegisterClassW(const WNDCLASSW* windowClass);     // a class registered again takes the new values
HWND CreateWindowExW(DWORD exStyle, const WCHAR* className, const WCHAR* title, DWORD style, int x, int y, int width,
                     int height, HWND parent, void* menu, HINSTANCE instance, void* parameter);
BOOL DestroyWindow(HWND window);
LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

BOOL IsWindow(HWND window);
BOOL IsWindowVisible(HWND window);
BOOL IsIconic(HWND window);
BOOL IsZoomed(HWND window);                    // maximised
BOOL ShowWindow(HWND window, int command);     // whether it was visible before
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
BOOL GetWindowRect(HWND window, RECT* rect);
BOOL GetClientRect(HWND window, RECT* rect);
BOOL AdjustWindowRect(RECT* rect, DWORD style, BOOL menu);     // from the client area to the whole window
BOOL ClientToScreen(HWND window, POINT* point);
BOOL ScreenToClient(HWND window, POINT* point);

int GetWindowTextW(HWND window, WCHAR* text, int size);
BOOL SetWindowTextW(HWND window, const WCHAR* text);
int GetClassNameW(HWND window, WCHAR* name, int size);

// A window's words. The user-data word can hold a pointer, like every other.
intptr_t GetWindowLongPtr(HWND window, int index);
intptr_t SetWindowLongPtr(HWND window, int index, intptr_t value);
intptr_t GetClassLongPtr(HWND window, int index);
intptr_t SetClassLongPtr(HWND window, int index, intptr_t value);

// Top-level windows, also those of other programs on the same display: these can only be asked for their class,
// title and visibility, and brought to the front.
using WNDENUMPROC = BOOL (*)(HWND window, LPARAM parameter);
BOOL EnumWindows(WNDENUMPROC procedure, LPARAM parameter);     // 0 when the procedure ended it
HWND FindWindowW(const WCHAR* className, const WCHAR* title);
HWND GetLastActivePopup(HWND window);
HWND GetForegroundWindow();
HWND GetActiveWindow();     // the foreground window if it belongs to the calling thread; else 0
BOOL SetForegroundWindow(HWND window);

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, void* procedure);     // WM_TIMER again and again
BOOL KillTimer(HWND window, uintptr_t id);

// --- Mouse

constexpr DWORD TME_LEAVE = 2;
constexpr DWORD TME_QUERY = 0x40000000;     // what was asked for, and is still to come

struct TRACKMOUSEEVENT
{
    DWORD cbSize;
    DWORD dwFlags;
    HWND hwndTrack;
    DWORD dwHoverTime;
};

HWND SetCapture(HWND window);
BOOL ReleaseCapture();
HWND GetCapture();
BOOL TrackMouseEvent(TRACKMOUSEEVENT* request);

BOOL GetCursorPos(POINT* point);
BOOL SetCursorPos(int x, int y);
BOOL ClipCursor(const RECT* rect);     // null frees it
BOOL GetClipCursor(RECT* rect);
int ShowCursor(BOOL show);     // counts: shown while the count is 0 or more

// Pictures of the cursor. Colours are 32-bit, blue first, the top row first; where mask bits are set the cursor is
// clear, unless the colours hold an alpha channel.
struct ICONINFO
{
    BOOL fIcon;
    DWORD xHotspot;
    DWORD yHotspot;
    struct WinBitmap* hbmMask;
    struct WinBitmap* hbmColor;
};

HCURSOR CreateCursor(HINSTANCE instance, int hotX, int hotY, int width, int height, const void* andPlane,
                     const void* xorPlane);
HICON CreateIconIndirect(const ICONINFO* info);
BOOL DestroyCursor(HCURSOR cursor);
HCURSOR SetCursor(HCURSOR cursor);     // null hides it
HCURSOR LoadCursorW(HINSTANCE instance, const WCHAR* name);
HICON LoadIconW(HINSTANCE instance, const WCHAR* name);
inline const WCHAR* MAKEINTRESOURCEW(WORD id)     // the name of what has a number
{
    return reinterpret_cast<const WCHAR*>(uintptr_t{id});
}
inline const WCHAR* const IDC_ARROW = MAKEINTRESOURCEW(32512);
inline const WCHAR* const IDI_WINLOGO = MAKEINTRESOURCEW(32517);

// --- Keyboard

constexpr int VK_BACK = 0x08;
constexpr int VK_TAB = 0x09;
constexpr int VK_CLEAR = 0x0C;
constexpr int VK_RETURN = 0x0D;
constexpr int VK_SHIFT = 0x10;
constexpr int VK_CONTROL = 0x11;
constexpr int VK_MENU = 0x12;
constexpr int VK_PAUSE = 0x13;
constexpr int VK_CAPITAL = 0x14;
constexpr int VK_KANA = 0x15;
constexpr int VK_KANJI = 0x19;
constexpr int VK_ESCAPE = 0x1B;
constexpr int VK_SPACE = 0x20;
constexpr int VK_PRIOR = 0x21;
constexpr int VK_NEXT = 0x22;
constexpr int VK_END = 0x23;
constexpr int VK_HOME = 0x24;
constexpr int VK_LEFT = 0x25;
constexpr int VK_UP = 0x26;
constexpr int VK_RIGHT = 0x27;
constexpr int VK_DOWN = 0x28;
constexpr int VK_SNAPSHOT = 0x2C;
constexpr int VK_INSERT = 0x2D;
constexpr int VK_DELETE = 0x2E;
constexpr int VK_LWIN = 0x5B;
constexpr int VK_RWIN = 0x5C;
constexpr int VK_APPS = 0x5D;
constexpr int VK_NUMPAD0 = 0x60;     // to VK_NUMPAD0 + 9
constexpr int VK_MULTIPLY = 0x6A;
constexpr int VK_ADD = 0x6B;
constexpr int VK_SUBTRACT = 0x6D;
constexpr int VK_DECIMAL = 0x6E;
constexpr int VK_DIVIDE = 0x6F;
constexpr int VK_F1 = 0x70;     // to VK_F1 + 11
constexpr int VK_NUMLOCK = 0x90;
constexpr int VK_SCROLL = 0x91;
constexpr int VK_OEM_1 = 0xBA;     // ; on the US layout
constexpr int VK_OEM_PLUS = 0xBB;
constexpr int VK_OEM_COMMA = 0xBC;
constexpr int VK_OEM_MINUS = 0xBD;
constexpr int VK_OEM_PERIOD = 0xBE;
constexpr int VK_OEM_2 = 0xBF;     // /
constexpr int VK_OEM_3 = 0xC0;     // `
constexpr int VK_OEM_4 = 0xDB;     // [
constexpr int VK_OEM_5 = 0xDC;     // backslash
constexpr int VK_OEM_6 = 0xDD;     // ]
constexpr int VK_OEM_7 = 0xDE;     // '
constexpr int VK_OEM_102 = 0xE2;
constexpr int VK_PROCESSKEY = 0xE5;

constexpr UINT MAPVK_VK_TO_VSC = 0;
constexpr UINT MAPVK_VSC_TO_VK = 1;
constexpr UINT MAPVK_VK_TO_CHAR = 2;
constexpr UINT KEYEVENTF_KEYUP = 2;

int16_t GetKeyState(int virtualKey);          // as of the last key message taken: bit 15 down, bit 0 toggled
int16_t GetAsyncKeyState(int virtualKey);     // now, from any thread, also while the window's thread hangs
HKL GetKeyboardLayout(DWORD threadId);
UINT MapVirtualKeyExW(UINT code, UINT kind, HKL layout);
void keybd_event(BYTE virtualKey, BYTE scanCode, DWORD flags, uintptr_t extra);     // as if the key had been pressed

// --- System and message boxes

constexpr int SM_CXSCREEN = 0;
constexpr int SM_CYSCREEN = 1;
constexpr int SM_CXCURSOR = 13;
constexpr int SM_CYCURSOR = 14;
constexpr int SM_MEDIACENTER = 87;
constexpr int SM_SHUTTINGDOWN = 0x2000;     // the session ends, or somebody asked this process to
int GetSystemMetrics(int index);

// The screens, of which there may be several.
using HMONITOR = struct HMONITOR__*;
struct MONITORINFO
{
    DWORD cbSize;
    RECT rcMonitor;
    RECT rcWork;     // without bars of the desktop
    DWORD dwFlags;
};
constexpr DWORD MONITOR_DEFAULTTONEAREST = 2;
HMONITOR MonitorFromRect(const RECT* rect, DWORD otherwise);     // the one that has most of it, else the nearest one
BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info);

inline BOOL EqualRect(const RECT* a, const RECT* b)
{
    return a->left == b->left && a->top == b->top && a->right == b->right && a->bottom == b->bottom;
}

constexpr UINT SPI_GETWORKAREA = 0x30;
constexpr UINT SPI_GETSTICKYKEYS = 0x3A;
constexpr UINT SPI_SETSTICKYKEYS = 0x3B;
constexpr DWORD SKF_AVAILABLE = 2;
constexpr DWORD SKF_HOTKEYACTIVE = 4;     // a key pressed five times opens a dialog
struct STICKYKEYS
{
    UINT cbSize;
    DWORD dwFlags;
};
BOOL SystemParametersInfoW(UINT action, UINT parameter, void* data, UINT flags);     // fails for what this system lacks

constexpr UINT MB_OK = 0x0000;
constexpr UINT MB_OKCANCEL = 0x0001;
constexpr UINT MB_YESNO = 0x0004;
constexpr UINT MB_ICONERROR = 0x0010;
constexpr UINT MB_ICONQUESTION = 0x0020;
constexpr UINT MB_ICONWARNING = 0x0030;
constexpr UINT MB_ICONINFORMATION = 0x0040;
constexpr UINT MB_SYSTEMMODAL = 0x1000;     // above all windows
constexpr UINT MB_TASKMODAL = 0x2000;
constexpr int IDOK = 1;
constexpr int IDCANCEL = 2;
constexpr int IDYES = 6;
constexpr int IDNO = 7;

// Shows a message and waits for the answer. With KY_UNATTENDED set, or where no display is, it prints the message to
// standard error and answers IDOK or IDYES at once. When the session ends, the message counts as closed without an answer.
int MessageBoxW(HWND owner, const WCHAR* text, const WCHAR* caption, UINT type);
int MessageBoxA(HWND owner, const char* text, const char* caption, UINT type);
