// What lies between the host's input and the messages made from it, shared by real and by injected input.
#pragma once

#include "Win/QueueInt.h"
#include "Win/UsKeys.h"
#include "Win/WindowInt.h"

// A physical key: the PC scan code, with 0x100 added for extended keys.
struct WinKeyAct
{
    int scanCode;
    int virtualKey;         // in the current layout
    char16_t character;     // unshifted; 0 for none
};

void WinKeyMessage(HWND window, const WinKeyAct& key, bool down);
void WinTextMessage(HWND window, const WCHAR* text);
void WinKeyArrived(HWND window, const WinKeyAct& key, bool down);     // behind the input method
void WinTextArrived(HWND window, const WCHAR* text);
void WinMouseMoveMessage(HWND window, int x, int y);
void WinMouseButtonMessage(HWND window, WinInject::Button button, bool down, uint32_t when);     // on any clock of ms
void WinMouseWheelMessage(HWND window, int delta);
void WinMouseLeaveMessage(HWND window);
void WinFocusMessages(HWND window, bool focused,
                      bool isWithinProgram = false);     // then the program as a whole hears nothing

// Follow the window's new place or size with a message, unless nothing changed. The owner's thread sends it at once
// when the window was moved by a call, and posts it when the user did it.
enum class WinReport
{
    SEND,
    POST
};
void WinMoved(HWND window, int x, int y, WinReport report);
void WinSized(HWND window, int width, int height, WPARAM kind, WinReport report);

char16_t WinUsCharacter(int virtualKey);     // of the US layout, which counts where the host has none

// --- The host's display

POINT WinLeastClient(HWND window);     // how small the user can make its client area; only on its thread
bool WinHasDisplay();                  // this thread's windows are on it
void WinPumpHost();                    // turns what the host reports into messages
void WinReportMounts();                // turns discs that come and go into messages
void WinForgetWindowsOf(const WinQueue& queue);

// Calls of the display that do nothing without one, on the thread that has it.
void WinHostShow(SDL_Window* host, int command);
bool WinHostIsMaximized(SDL_Window* host);
POINT WinHostPlace(SDL_Window* host, const RECT& client);     // answers where the window manager has put its corner
void WinHostStyle(SDL_Window* host, DWORD style, bool topmost);
void WinHostDestroy(SDL_Window* host);
void WinHostFreeMouse();     // for other programs; a window that hides the cursor gets it again with the keys
SDL_Window* WinHostCreate(HWND window, const std::u16string& className, const std::u16string& title, const RECT& client,
                          DWORD style, bool topmost);
void WinHostTitle(SDL_Window* host, const std::u16string& title);
void WinHostFullScreen(SDL_Window* host, bool on);
void WinHostRaise(SDL_Window* host);

HCURSOR WinCreateColorCursor(int hotX, int hotY, int width, int height, std::vector<uint32_t> pixels);

// A cursor lives on after DestroyCursor while a window class has it or the screen shows it. Null is allowed.
void WinHoldCursor(HCURSOR picture);
void WinDropCursor(HCURSOR picture);

// Whether Caps Lock or Num Lock is on; false where there is no display.
bool WinHostToggle(int virtualKey, bool* on);

// Keys as the host's layout has them; false where there is no display.
bool WinHostKey(int scanCode, WinKeyAct* key);
char16_t WinHostAccent(int scanCode);     // of a key that writes only with the next one; else 0
