// The inner side of windows, for the other parts of src/Win and for tests.
#pragma once

#include "Win/Window.h"

#include <string>

struct SDL_Window;

// What the program is called beside its windows, and its icon. Tests and tools have neither.
constexpr int WIN_ICON_SIDE = 64;
struct WinProgram
{
    const char16_t* name;
    const uint32_t* icon;     // WIN_ICON_SIDE rows of as many pixels: blue first, then green, red and alpha
};
extern constinit WinProgram g_winProgram;

// Whether the environment names a display. Where it names none, windows are meant to be seen by nobody.
bool WinIsDisplayNamed();
bool WinCanOpenDisplay();     // whether that display is there; opens it if nobody has

// Every window learns of the session's end by WM_ENDSESSION, also those that are still to come. From any thread.
void WinEndSession();
bool WinIsSessionOver();

// Starts the host's video system for the calling thread; false without a display, or while another thread has it.
// Each start that succeeded needs its stop, on the same thread. Windows hold one while they are on the display.
// The failure is set only when a display is named and can't be opened.
bool WinVideoStart(std::string* failure = nullptr);
void WinVideoStop();

// Of the fastest screen, in hertz: a window may stand on any of them.
int WinRefreshRate();
RECT WinScreenOf(HWND window);     // where it stands, or which it fills; the main one for a window of another thread
int WinScreenDpi();                // as the desktop tells programs how large letters shall be; 96 is usual

// The host's window behind a window, ready for OpenGL. It is made by the first call or by the first showing,
// whichever comes first, and goes in DestroyWindow, after WM_DESTROY. Null without a display.
// Only the thread that owns the window may call this.
SDL_Window* WinHostWindow(HWND window);

// The host's window of one that can be seen, or null. From any thread.
SDL_Window* WinHostSeen();

// As other processes know the host's window; 0 for none. Such a process may show its own windows above it, and does nothing
// else with the answer.
unsigned long WinHostNumber(SDL_Window* host);
SDL_Window* WinHostOfOther(unsigned long number);
HWND WinWindowOfHost(unsigned long number);     // 0 for one that isn't there, or goes

// Until the user has closed all messages of the system's weight (MB_SYSTEMMODAL). The host keeps each above the window that was
// there, and one that opens later would hide it.
void WinAwaitSystemMessages();

// Gives the window the whole display, as a picture of the size given that is stretched to fit, and sends WM_SIZE.
// A size of 0 brings back the placement from before.
void WinSetFullScreen(HWND window, int width, int height);

// Acts as the host does when the user does something, so that tests need no display: each posts the messages that
// the same act on a real window gives. Any thread may call them.
namespace WinInject
{
enum class Button
{
    LEFT,
    MIDDLE,
    RIGHT,
    EXTRA_1,
    EXTRA_2
};

// A physical key by its PC scan code (0x1E is A on the US layout), with 0x100 added for extended keys.
void Key(HWND window, int scanCode, bool down);
void Text(HWND window, const WCHAR* text);     // as typed through the host's keyboard layout
void MouseMove(HWND window, int x, int y);
void MouseButton(HWND window, Button button, bool down);
void MouseWheel(HWND window, int delta);
void MouseLeave(HWND window);
void Focus(HWND window, bool focused);
void Move(HWND window, int x, int y);
void Size(HWND window, int width, int height);
void Close(HWND window);
void MethodPatience(int milliseconds);     // how long a key waits for the input method
void Layout(HKL layout);                   // until an input method tells of another; 0 brings the keyboard's own back
}     // namespace WinInject
