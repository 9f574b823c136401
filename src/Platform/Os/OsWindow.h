// Plain dialog windows, drawn by their owners: splash, alerts and the installer's dialog, before and beside the game.
//
// A window, its pump and its owner's calls belong to the thread that created it. Text is measured and drawn only
// while the window paints.
#pragma once

#include "Platform/Os/OsInput.h"
#include "Win/Window.h"

struct OsRect
{
    int32_t left;
    int32_t top;
    int32_t right;
    int32_t bottom;
};

class OsWindow
{
public:
    virtual ~OsWindow() = default;
    virtual void OnIdle() {}
    virtual bool OnClose() { return true; }     // by the player; false: it stays open
    virtual void OnInput(const OsInputRecord&) {}
    virtual void OnPaint(uint8_t* pixels, int width)     // three bytes a pixel, blue first; the top row first
    {
        (void)pixels;
        (void)width;
    }

    uint32_t index = 0;     // of its record
};

// Centred on the screen. The client area's width and height become multiples of 4. Where the system wants all things larger
// on a dense screen, one of the owner's pixels is two or more of the screen's.
void OsWindowCreate(OsWindow* object, const char16_t* title, int width, int height, bool closeBox);
void OsWindowDestroy(OsWindow* object);     // not while it paints
bool OsWindowClose(OsWindow* object);       // the record stays until OsWindowDestroy
bool OsWindowIsOpen(const OsWindow* object);

// While it lives, a window wants an answer, and those that were there before wait: whoever clicks them is led to it.
class OsWindowAsks
{
public:
    explicit OsWindowAsks(OsWindow* object);
    ~OsWindowAsks();
    OsWindowAsks(const OsWindowAsks&) = delete;
    OsWindowAsks& operator=(const OsWindowAsks&) = delete;
};

uint32_t OsWindowAddFont(OsWindow* object, int height, bool bold, bool underline);
int OsWindowGetFontHeight(OsWindow* object, uint32_t font);

// A place in units of a dialog's font: quarters of a letter's width, and eighths of its height.
constexpr OsRect OsWindowPlace(int x, int y, int width, int height)
{
    constexpr auto across = [](int units) { return units * 3 / 2; };
    constexpr auto down = [](int units) { return units * 13 / 8; };
    return {across(x), down(y), across(x + width), down(y + height)};
}

// How large the letters look: 1 to 3, or 0 for languages whose letters don't come in these sizes.
uint32_t OsWindowFontSizeClass(OsWindow* object, uint32_t font);
int OsWindowTextWidth(OsWindow* object, uint32_t font, const char* text);

enum OsWindowTextFlags : uint32_t
{
    OS_TEXT_CENTRE = 1,
    OS_TEXT_RIGHT = 2,
    OS_TEXT_MIDDLE = 4,
    OS_TEXT_BOTTOM = 8,
    OS_TEXT_WRAP = 0x10     // a line that is too long goes on in the next one; else it is clipped
};

struct OsWindowText
{
    uint32_t font;
    uint8_t blue, green, red;
    OsRect rect;
    uint32_t flags;
    const char* text;      // as OsStrToShown writes it
    const char** next;     // out, when asked for: what follows the line that was drawn
};
void OsWindowDrawText(OsWindow* object, const OsWindowText& text);

void OsWindowRepaint(OsWindow* object);
void OsWindowStartTimer(OsWindow* object, uint32_t milliseconds);     // ticks arrive as OsInputKind::TIMER
void OsWindowStopTimer(OsWindow* object);

// Handles one message; false when no plain window is open. Without one waiting it lets the windows idle, and then
// waits when it shall.
bool OsWindowPumpMessage(bool wait);

HICON OsWindowLoadIcon();      // the game's, or the system's own where the program has none
HWND OsWindowGetCurrent();     // the one created last; 0 once it is gone
void OsWindowCentre(HWND window);
void OsWindowMinimize(HWND window);
void OsWindowRestore(HWND window);
