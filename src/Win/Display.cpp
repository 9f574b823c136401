// The host's display: its windows, its cursor, and the messages that its events become.
//
// The host wants one thread for all of this. The first thread that shows a window has the display until its last
// window is gone.
#include "Win/Direct3D/GlContext.h"
#include "Win/File.h"
#include "Win/InputMethod.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <thread>
#include <utility>

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>
#include <X11/XKBlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <X11/keysym.h>
#include <unistd.h>

constinit WinProgram g_winProgram = {};

struct WinCursor
{
    int width;
    int height;
    int hotX;
    int hotY;
    std::vector<uint32_t> pixels;     // blue first, with alpha; empty for the system's arrow
    int holders = 1;                  // its creator, window classes, the screen

    SDL_Cursor* cursor = nullptr;     // made when it is first shown, on the thread that has the display
};

namespace
{
// Of the screen where there is no display: as KY_SCREEN says, such as 1024x768, or large enough for every picture that a tool
// makes.
SIZE VirtualSize()
{
    int width = 2560, height = 1440;
    if (const char* size = std::getenv("KY_SCREEN"))
        std::sscanf(size, "%dx%d", &width, &height);
    return {width, height};
}

constexpr const char* WINDOW_ID = "window";
constexpr const char* FIXED_SIZE = "fixed size";     // the user can't change it
constexpr int WHEEL_STEP = 120;

// How long a reported movement of a locked cursor may wait to be answered before the next one is reported.
constexpr Uint32 ANSWER_MS = 100;

std::mutex s_startLock;
std::thread::id s_owner;     // guarded by the lock, as the next one
int s_starts = 0;
thread_local bool t_hasDisplay = false;

// The mouse pointer, on every thread's behalf.
struct Pointer
{
    std::mutex lock;
    POINT position = {VirtualSize().cx / 2, VirtualSize().cy / 2};
    RECT clip = {};
    bool clipped = false;
    int shown = 0;
    HCURSOR picture = nullptr;
    bool isOnDisplay = false;     // whether the picture has ever been told to the display
};
Pointer& ThePointer()
{
    static Pointer* pointer = new Pointer;
    return *pointer;
}
std::atomic<HWND> s_capture = 0;
std::atomic<HWND> s_foreground = 0;

// While the cursor is hidden by ShowCursor the host reports how far the mouse went, without edges and without echoes
// of our own warps. The place that messages tell is then reckoned: from where SetCursorPos put the cursor.
struct Locked
{
    bool on = false;
    POINT moved = {};          // since the last message
    bool reported = false;     // a move that SetCursorPos has not answered yet
    Uint32 reportTime = 0;
};
Locked s_locked;     // of the thread that has the display

constexpr struct
{
    SDL_Scancode host;
    int scanCode;
} SCAN_CODES[] = {
    {SDL_SCANCODE_ESCAPE, 0x01},
    {SDL_SCANCODE_MINUS, 0x0C},
    {SDL_SCANCODE_EQUALS, 0x0D},
    {SDL_SCANCODE_BACKSPACE, 0x0E},
    {SDL_SCANCODE_TAB, 0x0F},
    {SDL_SCANCODE_LEFTBRACKET, 0x1A},
    {SDL_SCANCODE_RIGHTBRACKET, 0x1B},
    {SDL_SCANCODE_RETURN, 0x1C},
    {SDL_SCANCODE_LCTRL, 0x1D},
    {SDL_SCANCODE_SEMICOLON, 0x27},
    {SDL_SCANCODE_APOSTROPHE, 0x28},
    {SDL_SCANCODE_GRAVE, 0x29},
    {SDL_SCANCODE_LSHIFT, 0x2A},
    {SDL_SCANCODE_BACKSLASH, 0x2B},
    {SDL_SCANCODE_NONUSHASH, 0x2B},
    {SDL_SCANCODE_COMMA, 0x33},
    {SDL_SCANCODE_PERIOD, 0x34},
    {SDL_SCANCODE_SLASH, 0x35},
    {SDL_SCANCODE_RSHIFT, 0x36},
    {SDL_SCANCODE_KP_MULTIPLY, 0x37},
    {SDL_SCANCODE_LALT, 0x38},
    {SDL_SCANCODE_SPACE, 0x39},
    {SDL_SCANCODE_CAPSLOCK, 0x3A},
    {SDL_SCANCODE_PAUSE, 0x45},
    {SDL_SCANCODE_NUMLOCKCLEAR, 0x145},
    {SDL_SCANCODE_SCROLLLOCK, 0x46},
    {SDL_SCANCODE_KP_7, 0x47},
    {SDL_SCANCODE_KP_8, 0x48},
    {SDL_SCANCODE_KP_9, 0x49},
    {SDL_SCANCODE_KP_MINUS, 0x4A},
    {SDL_SCANCODE_KP_4, 0x4B},
    {SDL_SCANCODE_KP_5, 0x4C},
    {SDL_SCANCODE_KP_6, 0x4D},
    {SDL_SCANCODE_KP_PLUS, 0x4E},
    {SDL_SCANCODE_KP_1, 0x4F},
    {SDL_SCANCODE_KP_2, 0x50},
    {SDL_SCANCODE_KP_3, 0x51},
    {SDL_SCANCODE_KP_0, 0x52},
    {SDL_SCANCODE_KP_PERIOD, 0x53},
    {SDL_SCANCODE_NONUSBACKSLASH, 0x56},
    {SDL_SCANCODE_F11, 0x57},
    {SDL_SCANCODE_F12, 0x58},
    {SDL_SCANCODE_INTERNATIONAL2, 0x70},
    {SDL_SCANCODE_LANG1, 0x72},
    {SDL_SCANCODE_LANG2, 0x71},
    {SDL_SCANCODE_KP_ENTER, 0x11C},
    {SDL_SCANCODE_RCTRL, 0x11D},
    {SDL_SCANCODE_KP_DIVIDE, 0x135},
    {SDL_SCANCODE_PRINTSCREEN, 0x137},
    {SDL_SCANCODE_RALT, 0x138},
    {SDL_SCANCODE_HOME, 0x147},
    {SDL_SCANCODE_UP, 0x148},
    {SDL_SCANCODE_PAGEUP, 0x149},
    {SDL_SCANCODE_LEFT, 0x14B},
    {SDL_SCANCODE_RIGHT, 0x14D},
    {SDL_SCANCODE_END, 0x14F},
    {SDL_SCANCODE_DOWN, 0x150},
    {SDL_SCANCODE_PAGEDOWN, 0x151},
    {SDL_SCANCODE_INSERT, 0x152},
    {SDL_SCANCODE_DELETE, 0x153},
    {SDL_SCANCODE_LGUI, 0x15B},
    {SDL_SCANCODE_RGUI, 0x15C},
    {SDL_SCANCODE_APPLICATION, 0x15D},
};

int ScanFromHost(SDL_Scancode host)
{
    if (host >= SDL_SCANCODE_A && host <= SDL_SCANCODE_Z)
        return WinUsScanFromKey('A' + (host - SDL_SCANCODE_A));
    if (host >= SDL_SCANCODE_1 && host <= SDL_SCANCODE_0)
        return 0x02 + (host - SDL_SCANCODE_1);
    if (host >= SDL_SCANCODE_F1 && host <= SDL_SCANCODE_F10)
        return 0x3B + (host - SDL_SCANCODE_F1);
    for (const auto& entry : SCAN_CODES)
        if (entry.host == host)
            return entry.scanCode;
    return 0;
}

// A key is named by the letter that the layout puts on it, else by its place. When the letter of that place is on
// another key, it takes the name of that one's place instead: so no two keys have the same name.
int VirtualKeyOf(int scanCode, SDL_Keycode key)
{
    if (key >= 'a' && key <= 'z')
        return key - 'a' + 'A';
    int virtualKey = WinUsKeyFromScan(scanCode);
    while (virtualKey >= 'A' && virtualKey <= 'Z')
    {
        const int letterScan = ScanFromHost(SDL_GetScancodeFromKey(virtualKey - 'A' + 'a'));
        // No key has it, as on Russian keyboards; or the layout changed after the event, and the way leads back here.
        if (!letterScan || letterScan == scanCode)
            break;
        virtualKey = WinUsKeyFromScan(letterScan);
    }
    return virtualKey;
}

WinKeyAct KeyFromHost(int scanCode, SDL_Keycode key)
{
    const bool isText = key >= ' ' && key < 0xFFFF && key != SDLK_DELETE;
    return {scanCode, VirtualKeyOf(scanCode, key), isText ? static_cast<char16_t>(key) : char16_t{0}};
}

HWND WindowOf(SDL_Window* host)
{
    return host ? static_cast<HWND>(SDL_GetWindowData(host, WINDOW_ID)) : 0;
}
HWND WindowOf(Uint32 hostId)
{
    return WindowOf(SDL_GetWindowFromID(hostId));
}

// A full-screen picture may be smaller than the display that it fills.
SDL_Point SizeOfPicture(HWND window)
{
    RECT client = {};
    GetClientRect(window, &client);
    return {client.right, client.bottom};
}
SDL_Point SizeOf(SDL_Window* host)
{
    SDL_Point size = {};
    SDL_GetWindowSize(host, &size.x, &size.y);
    return size;
}
POINT Scale(POINT point, SDL_Point from, SDL_Point to)
{
    return from.x > 0 && from.y > 0 ? POINT{point.x * to.x / from.x, point.y * to.y / from.y} : point;
}

struct XWindow
{
    Display* display;
    Window id;
};

// Nothing on displays of another kind.
std::optional<XWindow> XWindowOf(SDL_Window* host)
{
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(host, &info) || info.subsystem != SDL_SYSWM_X11)
        return std::nullopt;
    return XWindow{info.info.x11.display, info.info.x11.window};
}

// The host hears late that another program got the keys. By then it would bring its window to the front, over that program.
bool HaveOthersTheKeys()
{
    SDL_Window* const host = SDL_GetKeyboardFocus();
    const std::optional<XWindow> window = host ? XWindowOf(host) : std::nullopt;
    if (!window)
        return false;
    Window focused = None;
    int ignored;
    XGetInputFocus(window->display, &focused, &ignored);
    return focused != None && focused != PointerRoot && focused != window->id;
}

void UpdateLock()
{
    bool hidden;
    POINT position;
    {
        Pointer& pointer = ThePointer();
        std::lock_guard guard(pointer.lock);
        hidden = pointer.shown < 0;
        position = pointer.position;
    }
    if (s_locked.on == hidden || (hidden && (!SDL_GetMouseFocus() || HaveOthersTheKeys())))
        return;
    if (hidden)
        s_locked = {.on = SDL_SetRelativeMouseMode(SDL_TRUE) == 0};
    else
    {
        s_locked = {};
        SDL_SetRelativeMouseMode(SDL_FALSE);
        SDL_WarpMouseGlobal(position.x, position.y);
    }
}

// One movement is reported at a time: the next one counts from where SetCursorPos puts the cursor in answer.
void ReportLockedMove(HWND window)
{
    if ((s_locked.moved.x == 0 && s_locked.moved.y == 0) ||
        (s_locked.reported && SDL_GetTicks() - s_locked.reportTime < ANSWER_MS))
        return;
    Pointer& pointer = ThePointer();
    POINT point;
    {
        std::lock_guard guard(pointer.lock);
        pointer.position = {pointer.position.x + s_locked.moved.x, pointer.position.y + s_locked.moved.y};
        point = pointer.position;
    }
    s_locked.moved = {};
    s_locked.reported = true;
    s_locked.reportTime = SDL_GetTicks();
    ScreenToClient(window, &point);
    WinMouseMoveMessage(window, point.x, point.y);
}

void OnMotion(const SDL_MouseMotionEvent& event)
{
    const HWND window = WindowOf(event.windowID);
    if (s_locked.on)
    {
        s_locked.moved = {s_locked.moved.x + event.xrel, s_locked.moved.y + event.yrel};
        return;
    }
    const POINT place = Scale({event.x, event.y}, SizeOf(SDL_GetWindowFromID(event.windowID)), SizeOfPicture(window));
    POINT point = place;
    ClientToScreen(window, &point);
    {
        Pointer& pointer = ThePointer();
        std::lock_guard guard(pointer.lock);
        pointer.position = point;
    }
    WinMouseMoveMessage(window, place.x, place.y);
}

void OnButton(const SDL_MouseButtonEvent& event)
{
    static constexpr WinInject::Button BUTTONS[] = {WinInject::Button::LEFT, WinInject::Button::MIDDLE,
                                                    WinInject::Button::RIGHT, WinInject::Button::EXTRA_1,
                                                    WinInject::Button::EXTRA_2};
    // The host names no window for what is released beside it before somebody has captured the mouse.
    const HWND window = event.windowID ? WindowOf(event.windowID) : s_foreground.load();
    if (event.button >= SDL_BUTTON_LEFT && event.button <= SDL_BUTTON_X2)
        WinMouseButtonMessage(window, BUTTONS[event.button - SDL_BUTTON_LEFT], event.state == SDL_PRESSED,
                              event.timestamp);
}

// The window manager answers later, and what is asked before its answer would be lost or misplaced.
template <typename Done>
void WaitForManager(Done done)
{
    constexpr Uint32 PATIENCE_MS = 300;
    const Uint32 start = SDL_GetTicks();
    while (!done() && SDL_GetTicks() - start < PATIENCE_MS)
    {
        SDL_Delay(1);
        SDL_PumpEvents();     // they stay queued
    }
}

void WaitForState(SDL_Window* host, Uint32 state)
{
    constexpr Uint32 STATES = SDL_WINDOW_MAXIMIZED | SDL_WINDOW_MINIMIZED;
    WaitForManager([=] { return (SDL_GetWindowFlags(host) & STATES) == state; });
}

// Of events that tell who has the keyboard, which have no data of their own: another window of the program had it before, or
// gets it.
constexpr Sint32 WITHIN_PROGRAM = 1;

void MarkChangesWithinProgram(std::vector<SDL_Event>& events)
{
    SDL_Event* loss = nullptr;
    for (SDL_Event& event : events)
        if (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
            loss = &event;
        else if (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED && loss)
            event.window.data1 = std::exchange(loss, nullptr)->window.data1 = WITHIN_PROGRAM;
}

void OnWindow(const SDL_WindowEvent& event)
{
    const HWND window = WindowOf(event.windowID);
    SDL_Window* host = SDL_GetWindowFromID(event.windowID);
    if (!window || !host)
        return;
    const Uint32 flags = SDL_GetWindowFlags(host);
    const bool fullScreen = flags & SDL_WINDOW_FULLSCREEN;
    int x = 0;
    int y = 0;
    // Events may be older than the last call that changed the window: only what holds now counts.
    switch (event.event)
    {
    case SDL_WINDOWEVENT_SHOWN:
    case SDL_WINDOWEVENT_MOVED:
        SDL_GetWindowPosition(host, &x, &y);
        if (!fullScreen && !(flags & SDL_WINDOW_HIDDEN))
            WinMoved(window, x, y, WinReport::POST);
        break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        SDL_GetWindowSize(host, &x, &y);
        if (!fullScreen && !(flags & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)))
            WinSized(window, x, y, flags & SDL_WINDOW_MAXIMIZED ? SIZE_MAXIMIZED : SIZE_RESTORED, WinReport::POST);
        break;
    case SDL_WINDOWEVENT_MINIMIZED:
        if (flags & SDL_WINDOW_MINIMIZED)
            WinSized(window, 0, 0, SIZE_MINIMIZED, WinReport::POST);
        break;
    case SDL_WINDOWEVENT_MAXIMIZED:
        // The user's wish: what comes of it is up to the window.
        if (flags & SDL_WINDOW_MAXIMIZED && !SDL_GetWindowData(host, "maximize"))
            PostMessage(window, WM_SYSCOMMAND, SC_MAXIMIZE, 0);
        break;
    case SDL_WINDOWEVENT_RESTORED:
        if (IsIconic(window))
        {
            RECT client;
            GetClientRect(window, &client);
            WinSized(window, client.right, client.bottom, SIZE_RESTORED, WinReport::POST);
        }
        break;
    case SDL_WINDOWEVENT_EXPOSED:
        WinQueue::Mine().NeedPaint(window, true);
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        s_foreground = window;
        WinFocusMessages(window, true, event.data1 == WITHIN_PROGRAM);
        UpdateLock();     // the press that hid the cursor may have come before the keys
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
        s_foreground = 0;
        WinFocusMessages(window, false, event.data1 == WITHIN_PROGRAM);
        break;
    case SDL_WINDOWEVENT_LEAVE:
        WinMouseLeaveMessage(window);
        break;
    case SDL_WINDOWEVENT_CLOSE:
        PostMessage(window, WM_CLOSE, 0, 0);
        break;
    }
}

void OnEvent(const SDL_Event& event)
{
    switch (event.type)
    {
    case SDL_WINDOWEVENT:
        OnWindow(event.window);
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        if (const int scanCode = ScanFromHost(event.key.keysym.scancode))
            WinKeyMessage(WindowOf(event.key.windowID), KeyFromHost(scanCode, event.key.keysym.sym),
                          event.type == SDL_KEYDOWN);
        break;
    case SDL_TEXTINPUT:
        WinTextMessage(WindowOf(event.text.windowID), WinTextFromHost(event.text.text).c_str());
        break;
    case SDL_KEYMAPCHANGED:
        if (const HWND window = s_foreground)
            PostMessage(window, WM_INPUTLANGCHANGE, 0, reinterpret_cast<LPARAM>(GetKeyboardLayout(0)));
        break;
    case SDL_MOUSEMOTION:
        OnMotion(event.motion);
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        OnButton(event.button);
        break;
    case SDL_MOUSEWHEEL:
        if (event.wheel.y)
            WinMouseWheelMessage(WindowOf(event.wheel.windowID), event.wheel.y * WHEEL_STEP);
        break;
    case SDL_DISPLAYEVENT:
        if (const HWND window = s_foreground)
            PostMessage(window, WM_DISPLAYCHANGE, 32,
                        MakeLParam(GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)));
        break;
    }
}

// What the display server tells of a key or a button of the mouse. Nothing for other news.
struct ServerNews
{
    Uint32 timeOfButton = 0;     // when the user pressed or released it
    unsigned modifiers = 0;      // that count for it
    unsigned pressed = 0;        // the button, until the host tells of it, too
};

ServerNews ReadNews(const SDL_SysWMmsg& news)
{
    if (news.subsystem != SDL_SYSWM_X11)
        return {};
    const XEvent& event = news.msg.x11.event;
    const unsigned pressed = event.type == ButtonPress && event.xbutton.button <= Button3 ? event.xbutton.button : 0;
    if (event.type == ButtonPress || event.type == ButtonRelease)
        return {static_cast<Uint32>(event.xbutton.time), event.xbutton.state, pressed};
    return {0, event.type == KeyPress ? event.xkey.state : 0};
}

// Desktops can keep Ctrl and Shift for the next key or click, for those who can't hold two keys. They are reported as
// released at once all the same, and only that key or click tells that they count: they go down before it, and up with it.
class StickyKeys
{
public:
    void Add(std::vector<SDL_Event>& events, const SDL_Event& event, unsigned modifiers)
    {
        const bool isKey = event.type == SDL_KEYDOWN || event.type == SDL_KEYUP;
        const bool isDown = event.type == SDL_KEYDOWN || event.type == SDL_MOUSEBUTTONDOWN;
        const bool isUp = event.type == SDL_KEYUP || event.type == SDL_MOUSEBUTTONUP;
        Modifier* own = isKey ? std::ranges::find(m_modifiers, event.key.keysym.scancode, &Modifier::key) : nullptr;
        if (own && own != std::end(m_modifiers))
        {
            own->isHeld = isDown;
            own->isKept = false;
        }
        else if (isDown)
            for (Modifier& modifier : m_modifiers)
                if (modifiers & modifier.mask && !IsDown(modifier.mask))
                    Send(events, event, modifier, true);
        events.push_back(event);
        if (isUp)
            for (Modifier& modifier : m_modifiers)
                if (modifier.isKept)
                    Send(events, event, modifier, false);
    }

private:
    struct Modifier
    {
        SDL_Scancode key;
        SDL_Keycode symbol;
        unsigned mask;
        bool isHeld = false, isKept = false;
    };

    bool IsDown(unsigned mask) const
    {
        return std::ranges::any_of(m_modifiers, [mask](const Modifier& modifier)
                                   { return modifier.mask == mask && (modifier.isHeld || modifier.isKept); });
    }
    static void Send(std::vector<SDL_Event>& events, const SDL_Event& cause, Modifier& modifier, bool isDown)
    {
        const bool isButton = cause.type == SDL_MOUSEBUTTONDOWN || cause.type == SDL_MOUSEBUTTONUP;
        SDL_Event event = {};
        event.key = {.type = isDown ? SDL_KEYDOWN : SDL_KEYUP,
                     .timestamp = cause.common.timestamp,
                     .windowID = isButton ? cause.button.windowID : cause.key.windowID,
                     .keysym = {.scancode = modifier.key, .sym = modifier.symbol}};
        events.push_back(event);
        modifier.isKept = isDown;
    }

    Modifier m_modifiers[4] = {{SDL_SCANCODE_LCTRL, SDLK_LCTRL, ControlMask},
                               {SDL_SCANCODE_RCTRL, SDLK_RCTRL, ControlMask},
                               {SDL_SCANCODE_LSHIFT, SDLK_LSHIFT, ShiftMask},
                               {SDL_SCANCODE_RSHIFT, SDLK_RSHIFT, ShiftMask}};
};
StickyKeys s_stickyKeys;

// The host believes that a button is still held which was released in another program, and keeps its next press to itself.
void AddPress(std::vector<SDL_Event>& events, const ServerNews& news)
{
    SDL_Window* const under = SDL_GetMouseFocus();
    if (!news.pressed || !under)
        return;
    SDL_Event event = {};
    event.button = {.type = SDL_MOUSEBUTTONDOWN,
                    .timestamp = news.timeOfButton,
                    .windowID = SDL_GetWindowID(under),
                    .button = static_cast<Uint8>(news.pressed),
                    .state = SDL_PRESSED};
    s_stickyKeys.Add(events, event, news.modifiers);
}

// Any program may destroy a window of another one, which would go on unseen. The host doesn't notice: it would wait for ever
// until such a window is hidden.
constexpr char IS_GONE[] = "gone";

void CloseIfDestroyed(const SDL_SysWMmsg& news)
{
    if (news.subsystem != SDL_SYSWM_X11 || news.msg.x11.event.type != DestroyNotify)
        return;
    const HWND window = WinWindowOfHost(news.msg.x11.event.xdestroywindow.window);
    if (SDL_Window* const host = window ? WinHostWindow(window) : nullptr)
    {
        SDL_SetWindowData(host, IS_GONE, host);
        PostMessage(window, WM_CLOSE, 0, 0);
    }
}

// What the host has to tell. It dates events when it fetches them, which is late while the thread is busy: of two clicks
// nobody could say whether they were a double one. So buttons get the time that the display server gave them.
std::vector<SDL_Event> TakeEvents()
{
    std::vector<SDL_Event> events;
    ServerNews news;
    for (SDL_Event event; SDL_PollEvent(&event);)
    {
        if (event.type == SDL_SYSWMEVENT)     // comes before what the host makes of it
        {
            AddPress(events, news);
            news = ReadNews(*event.syswm.msg);
            CloseIfDestroyed(*event.syswm.msg);
            continue;
        }
        if (event.type == SDL_MOUSEBUTTONDOWN)
            news.pressed = 0;
        if (news.timeOfButton && (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP))
            event.button.timestamp = news.timeOfButton;
        s_stickyKeys.Add(events, event, news.modifiers);
    }
    AddPress(events, news);
    return events;
}

// The host reports every held key as released just before the focus goes. Nobody released them: the window learns of
// its focus, and what was held is up to it. A busy machine may take a while between the two reports; that a key really
// released in this time stays held for the window makes no difference, since it forgets all keys with its focus.
constexpr Uint32 FOCUS_LOSS_MS = 200;

void DropReleasesByFocusLoss(std::vector<SDL_Event>& events)
{
    for (size_t i = 0; i < events.size(); ++i)
    {
        if (events[i].type != SDL_WINDOWEVENT || events[i].window.event != SDL_WINDOWEVENT_FOCUS_LOST)
            continue;
        size_t first = i;
        while (first > 0 && events[first - 1].type == SDL_KEYUP &&
               events[i].common.timestamp - events[first - 1].common.timestamp <= FOCUS_LOSS_MS)
            --first;
        events.erase(events.begin() + static_cast<long>(first), events.begin() + static_cast<long>(i));
        i = first;
    }
}

SDL_Cursor* HostCursor(HCURSOR picture)
{
    if (!picture->cursor)
    {
        if (picture->pixels.empty())
            picture->cursor = SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW);
        else if (SDL_Surface* surface =
                     SDL_CreateRGBSurfaceWithFormatFrom(picture->pixels.data(), picture->width, picture->height, 32,
                                                        picture->width * 4, SDL_PIXELFORMAT_ARGB8888))
        {
            picture->cursor = SDL_CreateColorCursor(surface, picture->hotX, picture->hotY);
            SDL_FreeSurface(surface);
        }
    }
    return picture->cursor;
}

// Under the pointer's lock. True when it was the last hold.
bool DropCursor(HCURSOR picture)
{
    if (!picture || --picture->holders > 0)
        return false;
    if (picture->cursor && t_hasDisplay)
        SDL_FreeCursor(picture->cursor);
    delete picture;
    return true;
}

// Without it a refused request ends the process, such as one for OpenGL where its driver is missing.
int PassError(Display*, XErrorEvent* error)
{
    std::fprintf(stderr, "Display: request %d.%d was refused\n", error->request_code, error->minor_code);
    return 0;
}

// Otherwise the host calls exit, which closes this thread's windows and so waits for the lost display for ever.
[[noreturn]] int EndWithDisplay(Display*)
{
    std::fprintf(stderr, "Display: the connection is lost\n");
    _exit(1);
}
}     // namespace

unsigned long WinHostNumber(SDL_Window* host)
{
    const std::optional<XWindow> known = host ? XWindowOf(host) : std::nullopt;
    return known ? known->id : 0;
}

namespace
{
// The first name tells other clients what the window is; the second one and the icon are for task bars.
void Describe(SDL_Window* host, const std::u16string& className)
{
    std::string name = WinTextToHost(className);
    std::string program = g_winProgram.name ? WinTextToHost(g_winProgram.name) : name;
    XClassHint hint = {name.data(), program.data()};
    if (const auto window = XWindowOf(host))
        XSetClassHint(window->display, window->id, &hint);
    if (!g_winProgram.icon)
        return;
    std::vector<uint32_t> pixels(g_winProgram.icon, g_winProgram.icon + WIN_ICON_SIDE * WIN_ICON_SIDE);
    if (SDL_Surface* icon = SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), WIN_ICON_SIDE, WIN_ICON_SIDE, 32,
                                                               WIN_ICON_SIDE * 4, SDL_PIXELFORMAT_ARGB8888))
    {
        SDL_SetWindowIcon(host, icon);
        SDL_FreeSurface(icon);
    }
}

// As the window manager last told it.
SDL_Rect AreaOf(SDL_Window* host)
{
    SDL_Rect area = {};
    SDL_GetWindowPosition(host, &area.x, &area.y);
    SDL_GetWindowSize(host, &area.w, &area.h);
    return area;
}

// With static gravity, places mean the client area, and the manager builds its frame around that: nobody needs to know
// what the frame measures, which comes out only once it is there. The host's calls that move a window take the frame
// off all the same, so none of them may be used: neither to set its place nor to make its size fixed.
void TellManager(SDL_Window* host, const SDL_Rect& area, bool fullScreen)
{
    const bool fixed = SDL_GetWindowData(host, FIXED_SIZE) && !fullScreen;
    const auto window = XWindowOf(host);
    if (!window)
        return SDL_SetWindowResizable(host, fixed ? SDL_FALSE : SDL_TRUE);
    XSizeHints hints = {};
    hints.flags = USPosition | PWinGravity | (fullScreen ? 0 : PMinSize) | (fixed ? PMaxSize : 0);
    hints.win_gravity = StaticGravity;
    hints.x = area.x;
    hints.y = area.y;
    hints.min_width = hints.max_width = area.w;
    hints.min_height = hints.max_height = area.h;
    if (!fixed)
    {
        // It limits the user only, but managers hold the program to it as well.
        const POINT least = WinLeastClient(WindowOf(host));
        hints.min_width = std::min<int>(hints.min_width, least.x);
        hints.min_height = std::min<int>(hints.min_height, least.y);
    }
    XSetWMNormalHints(window->display, window->id, &hints);
}

void Move(SDL_Window* host, int x, int y)
{
    const auto window = XWindowOf(host);
    if (!window)
        return SDL_SetWindowPosition(host, x, y);
    XMoveWindow(window->display, window->id, x, y);
    XSync(window->display, False);
    SDL_PumpEvents();     // what was told before is no answer
    WaitForManager(
        [=]
        {
            const SDL_Rect area = AreaOf(host);
            return area.x == x && area.y == y;
        });
}
}     // namespace

// ---------------------------------------------------------------------------------------- the video system

bool WinIsDisplayNamed()
{
    const auto isSet = [](const char* variable)
    {
        const char* value = getenv(variable);
        return value && *value;
    };
    return isSet("DISPLAY") || isSet("WAYLAND_DISPLAY");
}

namespace
{
// The host would ask the input method too, and each would have half of what is typed: so it is sent to ones that aren't
// there while it starts, as it is to another message bus when that keeps silent. It has no need of the system's bus, which any user
// of the machine can keep from answering. Programs that are started later must not see that.
class WithoutHostMethod
{
public:
    WithoutHostMethod()
    {
        for (Variable& variable : m_variables)
            if (!variable.isWanted || variable.isWanted())
                variable.Set();
    }
    ~WithoutHostMethod()
    {
        for (Variable& variable : m_variables)
            variable.Restore();
    }

private:
    struct Variable
    {
        const char* name;
        const char* value;
        bool (*isWanted)() = nullptr;
        bool isSet = false;
        std::optional<std::string> before = {};

        void Set()
        {
            if (const char* known = getenv(name))
                before = known;
            isSet = setenv(name, value, true) == 0;
        }
        void Restore() const
        {
            if (isSet && before)
                setenv(name, before->c_str(), true);
            else if (isSet)
                unsetenv(name);
        }
    };
    static constexpr const char* NOWHERE = "unix:path=/dev/null/none";
    Variable m_variables[5] = {{"XMODIFIERS", "@im=none"},
                               {"SDL_IM_MODULE", "ibus"},
                               {"IBUS_ADDRESS", NOWHERE},
                               {"DBUS_SYSTEM_BUS_ADDRESS", NOWHERE},
                               {"DBUS_SESSION_BUS_ADDRESS", NOWHERE, [] { return !WinBusAnswers(); }}};
};

// Neither plain windows nor OpenGL draw by a table of colours. The host then knows no format of the display, as with very many
// colours.
bool HasTooFewColors()
{
    constexpr int LEAST_BITS = 15;
    SDL_DisplayMode mode = {};
    if (SDL_GetDesktopDisplayMode(0, &mode) != 0 || mode.format != SDL_PIXELFORMAT_UNKNOWN)
        return false;
    Display* const display = XOpenDisplay(nullptr);
    const bool hasTooFew = display && DefaultDepth(display, DefaultScreen(display)) < LEAST_BITS;
    if (display)
        XCloseDisplay(display);
    return hasTooFew;
}

// For the rest of the program, whichever thread has it: opening takes long, and closing unloads OpenGL's driver, which the
// next window would load again. Who starts asks a few times before there is a window.
bool OpenDisplay(std::string* failure)
{
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");     // the others would show windows to nobody
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    SDL_SetHint(SDL_HINT_MOUSE_AUTO_CAPTURE, "0");     // it would never end for a button that was released elsewhere
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");     // plain windows are drawn by the processor
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "0");
    const auto start = []
    {
        const WithoutHostMethod alone;
        return SDL_InitSubSystem(SDL_INIT_VIDEO);
    };
    if (start() != 0)
    {
        [[maybe_unused]] static const int s_told =
            std::fprintf(stderr, "Display: no window can be shown: %s\n", SDL_GetError());
        if (failure)
            *failure = "the display that DISPLAY or WAYLAND_DISPLAY names can't be opened";
        return false;
    }
    if (HasTooFewColors())
    {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        [[maybe_unused]] static const int s_told = MessageBoxW(
            0, u"This display has too few colours. Please set it to 16 bits or more, then start the game again.",
            u"Error", MB_OK | MB_ICONERROR);
        if (failure)
            *failure = "the display has too few colours";
        return false;
    }
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    XSetErrorHandler(PassError);
    XSetIOErrorHandler(EndWithDisplay);
    std::signal(SIGPIPE, SIG_IGN);     // or writing to a display that has gone ends the program first
    return true;
}
}     // namespace

SDL_Window* WinHostOfOther(unsigned long number)
{
    if (number == 0)
        return nullptr;
    const WithoutHostMethod alone;
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
        return nullptr;
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });     // the window may go at any time
    return SDL_CreateWindowFrom(reinterpret_cast<void*>(number));
}

bool WinCanOpenDisplay()
{
    static bool s_isOutOfReach = false;     // each try may take long
    std::lock_guard guard(s_startLock);
    if (!WinIsDisplayNamed())
        return false;
    s_isOutOfReach = !SDL_WasInit(SDL_INIT_VIDEO) && (s_isOutOfReach || !OpenDisplay(nullptr));
    return !s_isOutOfReach;
}

bool WinVideoStart(std::string* failure)
{
    std::lock_guard guard(s_startLock);
    if (s_starts > 0)
    {
        if (s_owner != std::this_thread::get_id())
            return false;
        ++s_starts;
        return true;
    }
    if (!WinIsDisplayNamed())
        return false;
    if (!SDL_WasInit(SDL_INIT_VIDEO) && !OpenDisplay(failure))
        return false;
    s_owner = std::this_thread::get_id();
    s_starts = 1;
    t_hasDisplay = true;
    return true;
}

void WinVideoStop()
{
    std::lock_guard guard(s_startLock);
    if (s_starts == 0 || s_owner != std::this_thread::get_id() || --s_starts > 0)
        return;
    if (std::exchange(s_locked, {}).on)
        SDL_SetRelativeMouseMode(SDL_FALSE);     // or the next window would begin with it
    s_foreground = 0;
    t_hasDisplay = false;
}

bool WinHasDisplay()
{
    return t_hasDisplay;
}

void WinPumpHost()
{
    if (!t_hasDisplay)
        return;
    std::vector<SDL_Event> events = TakeEvents();
    DropReleasesByFocusLoss(events);
    MarkChangesWithinProgram(events);
    for (const SDL_Event& event : events)
        OnEvent(event);
    WinReportMounts();
    if (s_locked.on && s_foreground)
        ReportLockedMove(s_foreground);
}

SDL_Window* WinHostCreate(HWND window, const std::u16string& className, const std::u16string& title, const RECT& client,
                          DWORD style, bool topmost)
{
    if (!WinVideoStart())
        return nullptr;
    const int width = std::max<int>(client.right - client.left, 1);
    const int height = std::max<int>(client.bottom - client.top, 1);
    const std::string name = WinTextToHost(title);
    constexpr Uint32 FLAGS = SDL_WINDOW_HIDDEN | SDL_WINDOW_RESIZABLE;
    SDL_Window* host =
        SDL_CreateWindow(name.c_str(), client.left, client.top, width, height, FLAGS | SDL_WINDOW_OPENGL);
    if (!host)     // a display without OpenGL still shows plain windows
        host = SDL_CreateWindow(name.c_str(), client.left, client.top, width, height, FLAGS);
    if (!host)
    {
        WinVideoStop();
        return nullptr;
    }
    SDL_SetWindowData(host, WINDOW_ID, window);
    Describe(host, className);
    WinHostStyle(host, style, topmost);
    return host;
}

void WinHostDestroy(SDL_Window* host)
{
    if (!SDL_GetWindowData(host, IS_GONE))
        SDL_DestroyWindow(host);
    GlContext::OnWindowEnds();
    WinVideoStop();
}

void WinHostShow(SDL_Window* host, int command)
{
    if (SDL_GetWindowData(host, IS_GONE))
        return;
    switch (command)
    {
    case SW_HIDE:
        SDL_HideWindow(host);
        break;
    case SW_MINIMIZE:
        SDL_MinimizeWindow(host);
        WaitForState(host, SDL_WINDOW_MINIMIZED);
        break;
    case SW_SHOWMAXIMIZED:
        SDL_SetWindowData(host, "maximize", host);
        SDL_ShowWindow(host);
        SDL_MaximizeWindow(host);
        WaitForState(host, SDL_WINDOW_MAXIMIZED);
        break;
    case SW_RESTORE:
    case SW_SHOWNORMAL:
        SDL_SetWindowData(host, "maximize", nullptr);
        SDL_ShowWindow(host);
        SDL_RestoreWindow(host);
        WaitForState(host, 0);
        break;
    default:
        SDL_ShowWindow(host);
    }
}

bool WinHostIsMaximized(SDL_Window* host)
{
    return SDL_GetWindowFlags(host) & SDL_WINDOW_MAXIMIZED;
}

POINT WinHostPlace(SDL_Window* host, const RECT& client)
{
    if (WinHostIsMaximized(host))
        WinHostShow(host, SW_RESTORE);
    const SDL_Rect wanted = {client.left, client.top, std::max<int>(client.right - client.left, 1),
                             std::max<int>(client.bottom - client.top, 1)};
    TellManager(host, wanted, false);
    SDL_SetWindowSize(host, wanted.w, wanted.h);
    Move(host, wanted.x, wanted.y);
    const SDL_Rect area = AreaOf(host);
    return {area.x, area.y};
}

void WinHostStyle(SDL_Window* host, DWORD style, bool topmost)
{
    if (SDL_GetWindowData(host, IS_GONE))
        return;
    // It waits for the window to be on the screen, so it isn't asked for nothing.
    const bool bordered = (style & WS_CAPTION) == WS_CAPTION;
    if (bordered != !(SDL_GetWindowFlags(host) & SDL_WINDOW_BORDERLESS))
        SDL_SetWindowBordered(host, bordered ? SDL_TRUE : SDL_FALSE);
    SDL_SetWindowData(host, FIXED_SIZE, style & WS_THICKFRAME ? nullptr : host);
    const bool fullScreen = SDL_GetWindowFlags(host) & SDL_WINDOW_FULLSCREEN;
    TellManager(host, AreaOf(host), fullScreen);
    SDL_SetWindowAlwaysOnTop(host, topmost && !fullScreen ? SDL_TRUE : SDL_FALSE);
}

void WinHostTitle(SDL_Window* host, const std::u16string& title)
{
    SDL_SetWindowTitle(host, WinTextToHost(title).c_str());
}

void WinHostFullScreen(SDL_Window* host, bool on)
{
    if (on)
    {
        TellManager(host, AreaOf(host), true);         // some refuse it to a window of fixed size
        SDL_SetWindowAlwaysOnTop(host, SDL_FALSE);     // or it would also cover what the user turns to
    }
    SDL_SetWindowFullscreen(host, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    const auto window = XWindowOf(host);
    SDL_Rect screen;
    if (!on || !window || SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(host), &screen) != 0)
        return;
    // It is the manager that makes the window fill the screen; where there is none, nobody does.
    XMoveResizeWindow(window->display, window->id, screen.x, screen.y, static_cast<unsigned>(screen.w),
                      static_cast<unsigned>(screen.h));
    XSync(window->display, False);
}

void WinHostRaise(SDL_Window* host)
{
    SDL_RaiseWindow(host);
}

bool WinHostKey(int scanCode, WinKeyAct* key)
{
    if (!t_hasDisplay)
        return false;
    static const auto HOST_CODES = []
    {
        std::array<SDL_Scancode, 0x200> codes = {};
        for (int host = SDL_SCANCODE_APPLICATION; host >= SDL_SCANCODE_A; --host)     // of two, the first counts
            codes[static_cast<size_t>(ScanFromHost(static_cast<SDL_Scancode>(host)))] = static_cast<SDL_Scancode>(host);
        codes[0] = SDL_SCANCODE_UNKNOWN;
        return codes;
    }();
    const SDL_Scancode host = HOST_CODES[static_cast<size_t>(scanCode) % HOST_CODES.size()];
    if (host == SDL_SCANCODE_UNKNOWN)
        return false;
    *key = KeyFromHost(scanCode, SDL_GetKeyFromScancode(host));
    return true;
}

// The host takes such a key for the one of the US keyboard, so the display is asked.
char16_t WinHostAccent(int scanCode)
{
    constexpr int KEYS = 0x59, FIRST_KEY = 8;     // in this range the display counts as scan codes do
    constexpr char16_t ACCENTS[] = u"`\u00B4^~\u00AF\u02D8\u02D9\u00A8\u00B0\u02DD\u02C7\u00B8\u02DB";
    SDL_Window* const host = t_hasDisplay && scanCode < KEYS ? WinHostSeen() : nullptr;
    const std::optional<XWindow> window = host ? XWindowOf(host) : std::nullopt;
    XkbStateRec state;
    if (!window || XkbGetState(window->display, XkbUseCoreKbd, &state) != Success)
        return 0;
    const KeySym symbol =
        XkbKeycodeToKeysym(window->display, static_cast<KeyCode>(scanCode + FIRST_KEY), state.group, 0);
    const size_t accent = symbol - XK_dead_grave;     // they are in this order
    return accent < std::size(ACCENTS) - 1 ? ACCENTS[accent] : u'\0';
}

bool WinHostToggle(int virtualKey, bool* on)
{
    if (!t_hasDisplay || (virtualKey != VK_CAPITAL && virtualKey != VK_NUMLOCK))
        return false;
    *on = SDL_GetModState() & (virtualKey == VK_CAPITAL ? KMOD_CAPS : KMOD_NUM);
    return true;
}

HWND GetForegroundWindow()
{
    return s_foreground;
}

// ---------------------------------------------------------------------------------------- mouse and cursor

HWND SetCapture(HWND window)
{
    const HWND previous = s_capture.exchange(window);
    if (t_hasDisplay)
        SDL_CaptureMouse(window ? SDL_TRUE : SDL_FALSE);
    if (previous && previous != window)
        PostMessage(previous, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(window));
    return previous;
}

// A window that lets go by itself hears nothing of it: the news could come after its next press, and end that.
BOOL ReleaseCapture()
{
    s_capture = 0;
    if (t_hasDisplay)
        SDL_CaptureMouse(SDL_FALSE);
    return TRUE;
}

void WinHostFreeMouse()
{
    if (!t_hasDisplay)
        return;
    SetCapture(0);
    if (std::exchange(s_locked, {}).on)
        SDL_SetRelativeMouseMode(SDL_FALSE);
}

HWND GetCapture()
{
    return s_capture;
}

BOOL GetCursorPos(POINT* point)
{
    Pointer& pointer = ThePointer();
    std::lock_guard guard(pointer.lock);
    if (t_hasDisplay && !s_locked.on)
        SDL_GetGlobalMouseState(&pointer.position.x, &pointer.position.y);
    *point = pointer.position;
    return TRUE;
}

BOOL SetCursorPos(int x, int y)
{
    {
        Pointer& pointer = ThePointer();
        std::lock_guard guard(pointer.lock);
        pointer.position = {x, y};
    }
    s_locked.reported = false;
    if (t_hasDisplay && !s_locked.on)
        SDL_WarpMouseGlobal(x, y);
    return TRUE;
}

int ShowCursor(BOOL show)
{
    Pointer& pointer = ThePointer();
    int shown;
    {
        std::lock_guard guard(pointer.lock);
        shown = pointer.shown += show ? 1 : -1;
    }
    if (t_hasDisplay)
        UpdateLock();
    return shown;
}

BOOL ClipCursor(const RECT* rect)
{
    Pointer& pointer = ThePointer();
    {
        std::lock_guard guard(pointer.lock);
        pointer.clipped = rect != nullptr;
        if (rect)
            pointer.clip = *rect;
    }
    SDL_Window* host = t_hasDisplay ? WinHostWindow(s_foreground) : nullptr;
    if (!host)
        return TRUE;
    if (!rect)
        return SDL_SetWindowMouseRect(host, nullptr) == 0;
    const SDL_Point picture = SizeOfPicture(s_foreground), size = SizeOf(host);
    POINT corner = {rect->left, rect->top};
    ScreenToClient(s_foreground, &corner);
    corner = Scale(corner, picture, size);
    const POINT extent = Scale({rect->right - rect->left, rect->bottom - rect->top}, picture, size);
    const SDL_Rect area = {corner.x, corner.y, extent.x, extent.y};
    return SDL_SetWindowMouseRect(host, &area) == 0;
}

BOOL GetClipCursor(RECT* rect)
{
    Pointer& pointer = ThePointer();
    std::lock_guard guard(pointer.lock);
    *rect = pointer.clipped ? pointer.clip : RECT{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    return TRUE;
}

HCURSOR SetCursor(HCURSOR picture)
{
    Pointer& pointer = ThePointer();
    std::lock_guard guard(pointer.lock);
    const HCURSOR previous = pointer.picture;
    if (t_hasDisplay && (previous != picture || !pointer.isOnDisplay))
    {
        pointer.isOnDisplay = true;
        SDL_ShowCursor(picture ? SDL_ENABLE : SDL_DISABLE);
        if (picture)
            SDL_SetCursor(HostCursor(picture));
    }
    if (previous == picture)
        return previous;
    if (picture)
        ++picture->holders;
    pointer.picture = picture;
    return DropCursor(previous) ? nullptr : previous;
}

void WinHoldCursor(HCURSOR picture)
{
    std::lock_guard guard(ThePointer().lock);
    if (picture)
        ++picture->holders;
}

void WinDropCursor(HCURSOR picture)
{
    std::lock_guard guard(ThePointer().lock);
    DropCursor(picture);
}

// Planes of one bit a pixel, rows padded to 4 bytes: where the first is set the screen shows through.
HCURSOR CreateCursor(HINSTANCE, int hotX, int hotY, int width, int height, const void* andPlane, const void* xorPlane)
{
    if (width <= 0 || height <= 0 || !andPlane || !xorPlane)
        return nullptr;
    WinCursor* cursor = new WinCursor{width, height, hotX, hotY, {}};
    const size_t rowBytes = static_cast<size_t>(width + 31) / 32 * 4;
    const auto bit = [&](const void* plane, int x, int y)
    {
        const uint8_t* row = static_cast<const uint8_t*>(plane) + static_cast<size_t>(y) * rowBytes;
        return row[x / 8] >> (7 - x % 8) & 1;
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            cursor->pixels.push_back(bit(andPlane, x, y) ? 0 : bit(xorPlane, x, y) ? 0xFFFFFFFF : 0xFF000000);
    return cursor;
}

HCURSOR WinCreateColorCursor(int hotX, int hotY, int width, int height, std::vector<uint32_t> pixels)
{
    return new WinCursor{width, height, hotX, hotY, std::move(pixels)};
}

BOOL DestroyCursor(HCURSOR picture)
{
    if (!picture || picture == LoadCursorW(nullptr, IDC_ARROW))
        return FALSE;
    WinDropCursor(picture);
    return TRUE;
}

// The program has no pictures of its own in its file: all that is asked for is the system's arrow.
HCURSOR LoadCursorW(HINSTANCE, const WCHAR*)
{
    static WinCursor* arrow = new WinCursor{};
    return arrow;
}

HICON LoadIconW(HINSTANCE, const WCHAR*)
{
    return LoadCursorW(nullptr, IDC_ARROW);
}

// ---------------------------------------------------------------------------------------- the screen

namespace
{
// Asks the display, also before the first window: that one is placed by the answer.
SDL_Rect ScreenRect(int (*get)(int display, SDL_Rect* rect), int display = 0)
{
    const SIZE size = VirtualSize();
    SDL_Rect rect = {0, 0, size.cx, size.cy};
    if (WinVideoStart(nullptr))
    {
        get(display, &rect);
        WinVideoStop();
    }
    return rect;
}

RECT RectOf(const SDL_Rect& rect)
{
    return {rect.x, rect.y, rect.x + rect.w, rect.y + rect.h};
}
}

int WinRefreshRate()
{
    constexpr int USUAL = 60;     // some displays tell none
    int fastest = 0;
    if (WinVideoStart(nullptr))
    {
        for (int display = SDL_GetNumVideoDisplays(); display-- > 0;)
            if (SDL_DisplayMode mode = {}; SDL_GetDesktopDisplayMode(display, &mode) == 0)
                fastest = std::max(fastest, mode.refresh_rate);
        WinVideoStop();
    }
    return fastest > 0 ? fastest : USUAL;
}

RECT WinScreenOf(HWND window)
{
    SDL_Window* const host = WinHostWindow(window);
    SDL_Rect screen = ScreenRect(SDL_GetDisplayBounds, host ? std::max(SDL_GetWindowDisplayIndex(host), 0) : 0);
    // The host keeps the size that a screen had when it came, so the display is asked.
    if (const auto known = host ? XWindowOf(host) : std::nullopt)
    {
        int count = 0;
        XRRMonitorInfo* const monitors =
            XRRGetMonitors(known->display, DefaultRootWindow(known->display), True, &count);
        for (int i = 0; i < count; ++i)
            if (monitors[i].x == screen.x && monitors[i].y == screen.y)
                screen = {screen.x, screen.y, monitors[i].width, monitors[i].height};
        XRRFreeMonitors(monitors);
    }
    return RectOf(screen);
}

int WinScreenDpi()
{
    constexpr int USUAL = 96;
    Display* display = XOpenDisplay(nullptr);
    if (!display)
        return USUAL;
    const char* told = XGetDefault(display, "Xft", "dpi");
    const int dpi = told ? std::atoi(told) : 0;
    XCloseDisplay(display);
    return dpi > 0 ? dpi : USUAL;
}

// Monitors are the host's displays, counted from 1.
HMONITOR MonitorFromRect(const RECT* rect, DWORD)
{
    int display = 0;
    if (WinVideoStart(nullptr))
    {
        const SDL_Rect place = {rect->left, rect->top, rect->right - rect->left, rect->bottom - rect->top};
        display = std::max(SDL_GetRectDisplayIndex(&place), 0);
        WinVideoStop();
    }
    return reinterpret_cast<HMONITOR>(static_cast<intptr_t>(display) + 1);
}

BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFO* info)
{
    const int display = static_cast<int>(reinterpret_cast<intptr_t>(monitor)) - 1;
    info->rcMonitor = RectOf(ScreenRect(SDL_GetDisplayBounds, display));
    info->rcWork = RectOf(ScreenRect(SDL_GetDisplayUsableBounds, display));
    return TRUE;
}

int GetSystemMetrics(int index)
{
    switch (index)
    {
    case SM_CXSCREEN:
        return ScreenRect(SDL_GetDisplayBounds).w;
    case SM_CYSCREEN:
        return ScreenRect(SDL_GetDisplayBounds).h;
    case SM_CXCURSOR:
    case SM_CYCURSOR:
    {
        static const int s_side = 32 * WinScreenDpi() / 96;
        return s_side;
    }
    case SM_SHUTTINGDOWN:
        return WinIsSessionOver();
    default:
        return 0;
    }
}

BOOL SystemParametersInfoW(UINT action, UINT, void* data, UINT)
{
    // Kept for who asks; what the desktop does with such keys is its own affair.
    static std::atomic<DWORD> s_stickyKeys = SKF_AVAILABLE | SKF_HOTKEYACTIVE;
    switch (action)
    {
    case SPI_GETWORKAREA:
        *static_cast<RECT*>(data) = RectOf(ScreenRect(SDL_GetDisplayUsableBounds));
        return TRUE;
    case SPI_GETSTICKYKEYS:
        static_cast<STICKYKEYS*>(data)->dwFlags = s_stickyKeys;
        return TRUE;
    case SPI_SETSTICKYKEYS:
        s_stickyKeys = static_cast<const STICKYKEYS*>(data)->dwFlags;
        return TRUE;
    default:
        return FALSE;
    }
}
