#include "Win/Window.h"

#include "Win/ForeignInt.h"
#include "Win/InputInt.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace
{
// What a window manager draws around a window with a caption. Positions are reckoned with these, whatever the
// manager's real frame measures.
constexpr RECT CAPTION_FRAME = {4, 28, 4, 4};

struct WindowClass
{
    UINT style = 0;
    WNDPROC procedure = nullptr;
    HCURSOR cursor = nullptr;     // held, since its creator may destroy it at once
};

void TakeCursor(WindowClass& windowClass, HCURSOR cursor)
{
    WinHoldCursor(cursor);
    WinDropCursor(std::exchange(windowClass.cursor, cursor));
}

struct Window
{
    std::shared_ptr<WinQueue> queue;
    WindowClass* windowClass;     // of the table, where it stays
    std::u16string className;
    std::u16string title;
    DWORD style;
    DWORD exStyle;
    intptr_t userData;
    RECT client;       // on the screen
    RECT restored;     // where that was before full-screen
    bool fullScreen;
    bool topmost;
    bool minimized;
    bool wasShown;
    bool dying;
    SDL_Window* host;
};

// Never destroyed: threads may end after the static objects of the program.
struct Table
{
    std::mutex lock;
    std::map<std::u16string, WindowClass> classes;
    std::map<HWND, Window> windows;
    uintptr_t lastId = 0x10000;
    bool sessionEnds = false;
};

Table& Windows()
{
    static Table* table = new Table;
    return *table;
}

// Uses a window's record under the table's lock, so the use must call no window procedure. Answers zero when there
// is no such window.
template <typename Use>
auto With(HWND window, Use&& use) -> decltype(use(std::declval<Window&>()))
{
    Table& table = Windows();
    std::lock_guard guard(table.lock);
    const auto found = table.windows.find(window);
    if (found != table.windows.end())
        return use(found->second);
    return decltype(use(std::declval<Window&>()))();
}

bool IsMine(HWND window)
{
    const WinQueue* mine = &WinQueue::Mine();
    return With(window, [&](Window& record) { return record.queue.get() == mine; });
}

RECT FrameOf(DWORD style)
{
    return (style & WS_CAPTION) == WS_CAPTION ? CAPTION_FRAME : RECT{};
}

LONG Width(const RECT& rect)
{
    return rect.right - rect.left;
}
LONG Height(const RECT& rect)
{
    return rect.bottom - rect.top;
}

// Null for the windows of other threads.
WNDPROC ProcedureOf(HWND window)
{
    const WinQueue* mine = &WinQueue::Mine();
    return With(window,
                [&](Window& record) { return record.queue.get() == mine ? record.windowClass->procedure : nullptr; });
}

int CopyText(const std::u16string& text, WCHAR* buffer, int size)
{
    if (!buffer || size <= 0)
        return 0;
    const size_t length = std::min(text.size(), static_cast<size_t>(size) - 1);
    std::copy_n(text.data(), length, buffer);
    buffer[length] = 0;
    return static_cast<int>(length);
}

// What was posted before is older than what is sent now, and would arrive behind it.
void Tell(HWND window, UINT message, WPARAM wParam, LPARAM lParam, WinReport report)
{
    if (report == WinReport::POST)
    {
        PostMessage(window, message, wParam, lParam);
        return;
    }
    if (const std::shared_ptr<WinQueue> queue = WinQueue::Of(window))
        queue->Forget({window, message, message});
    SendMessage(window, message, wParam, lParam);
}

// Where the client area comes to stand: the window manager has the last word.
RECT PlaceHost(SDL_Window* host, const RECT& wanted)
{
    const POINT corner = WinHostPlace(host, wanted);
    return {corner.x, corner.y, corner.x + Width(wanted), corner.y + Height(wanted)};
}

// Sets the client area by a call: the host first, then the window learns of it.
void Place(HWND window, RECT client)
{
    const Window copy = With(window, [](Window& record) { return record; });
    // The game answers each move by asking for that same place. The window may have gone on since, in the user's hand or
    // while its frame changes, and must not be pulled back.
    if (copy.host && std::memcmp(&client, &copy.client, sizeof client) != 0)
        client = PlaceHost(copy.host, client);
    // A minimised window stays so, and comes back at its new place.
    const bool minimized = With(window,
                                [&](Window& record)
                                {
                                    if (record.minimized)
                                        record.client = client;
                                    return record.minimized;
                                });
    if (minimized)
        return;
    WinMoved(window, client.left, client.top, WinReport::SEND);
    WinSized(window, Width(client), Height(client), SIZE_RESTORED, WinReport::SEND);
}

RECT WorkArea()
{
    RECT area = {};
    SystemParametersInfoW(SPI_GETWORKAREA, 0, &area, 0);
    return area;
}
}     // namespace

// ---------------------------------------------------------------------------------------- for the other parts

SDL_Window* WinHostWindow(HWND window)
{
    if (!IsMine(window))
        return nullptr;
    SDL_Window* host = nullptr;
    if (With(window, [&](Window& record) { return (host = record.host) || record.dying; }))
        return host;
    const Window copy = With(window, [](Window& record) { return record; });
    host = WinHostCreate(window, copy.className, copy.title, copy.client, copy.style, copy.topmost);
    With(window, [&](Window& record) { return record.host = host; });
    return host;
}

SDL_Window* WinHostSeen()
{
    Table& table = Windows();
    const std::unique_lock guard(table.lock, std::try_to_lock);     // whoever has it may have failed just now
    if (guard)
        for (const auto& [window, record] : table.windows)
            if (record.host && record.style & WS_VISIBLE && !record.minimized && !record.dying)
                return record.host;
    return nullptr;
}

HWND WinWindowOfHost(unsigned long number)
{
    Table& table = Windows();
    const std::lock_guard guard(table.lock);
    for (const auto& [window, record] : table.windows)
        if (record.host && !record.dying && WinHostNumber(record.host) == number)
            return window;
    return 0;
}

void WinSetFullScreen(HWND window, int width, int height)
{
    SDL_Window* host = WinHostWindow(window);
    const bool on = width > 0 && height > 0;
    RECT client = With(
        window,
        [&](Window& record)
        {
            if (on && !record.fullScreen)
                record.restored = record.client;
            const RECT place = on ? RECT{0, 0, width, height} : record.fullScreen ? record.restored : record.client;
            record.fullScreen = on;
            return place;
        });
    if (host)
    {
        WinHostFullScreen(host, on);
        if (!on)
        {
            // The host takes no other frame while the window fills the screen.
            const Window copy = With(window, [](Window& record) { return record; });
            WinHostStyle(host, copy.style, copy.topmost);
            client = PlaceHost(host, client);
        }
    }
    WinMoved(window, client.left, client.top, WinReport::SEND);
    WinSized(window, Width(client), Height(client), on ? SIZE_MAXIMIZED : SIZE_RESTORED, WinReport::SEND);
}

void WinMoved(HWND window, int x, int y, WinReport report)
{
    const bool changed = With(window,
                              [&](Window& record)
                              {
                                  RECT& client = record.client;
                                  if (client.left == x && client.top == y)
                                      return false;
                                  client = {x, y, x + Width(client), y + Height(client)};
                                  return true;
                              });
    if (changed)
        Tell(window, WM_MOVE, 0, MakeLParam(x, y), report);
}

void WinSized(HWND window, int width, int height, WPARAM kind, WinReport report)
{
    const bool changed = With(window,
                              [&](Window& record)
                              {
                                  const bool minimized = kind == SIZE_MINIMIZED;
                                  RECT& client = record.client;
                                  if (record.minimized == minimized &&
                                      (minimized || (Width(client) == width && Height(client) == height)))
                                      return false;
                                  record.minimized = minimized;
                                  if (!minimized)     // the size from before stays known
                                      client = {client.left, client.top, client.left + width, client.top + height};
                                  return true;
                              });
    if (changed)
        Tell(window, WM_SIZE, kind, MakeLParam(width, height), report);
}

std::shared_ptr<WinQueue> WinQueue::Of(HWND window)
{
    return With(window, [](Window& record) { return record.queue; });
}

void WinForgetWindowsOf(const WinQueue& queue)
{
    std::vector<SDL_Window*> hosts;
    {
        Table& table = Windows();
        std::lock_guard guard(table.lock);
        std::erase_if(table.windows,
                      [&](auto& entry)
                      {
                          if (entry.second.queue.get() != &queue)
                              return false;
                          if (entry.second.host)
                              hosts.push_back(entry.second.host);
                          return true;
                      });
    }
    for (SDL_Window* host : hosts)
        WinHostDestroy(host);
}

// ---------------------------------------------------------------------------------------- messages

BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    const MSG posted = {window, message, wParam, lParam};
    if (!window)
        return WinQueue::Mine().Post(posted);
    const auto queue = With(window, [](Window& record) { return record.queue; });
    if (!queue)
        return FALSE;
    if (message == WM_MOUSEMOVE)
        queue->PostMove(posted);
    else
        queue->Post(posted);
    return TRUE;
}

LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    const WNDPROC procedure = ProcedureOf(window);
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}

LRESULT DispatchMessage(const MSG* message)
{
    return SendMessage(message->hwnd, message->message, message->wParam, message->lParam);
}

// The characters of a key are in the queue behind it already: the host's layout makes them, dead keys included.
BOOL TranslateMessage(const MSG* message)
{
    return message->message == WM_KEYDOWN || message->message == WM_SYSKEYDOWN || message->message == WM_KEYUP ||
           message->message == WM_SYSKEYUP;
}

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM)
{
    switch (message)
    {
    case WM_CLOSE:
        DestroyWindow(window);
        break;
    case WM_PAINT:
        WinQueue::Mine().NeedPaint(window, false);
        break;
    case WM_SYSKEYDOWN:
        if (wParam == VK_F1 + 3)
            SendMessage(window, WM_SYSCOMMAND, SC_CLOSE, 0);
        break;
    case WM_SYSCHAR:
        SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, static_cast<LPARAM>(wParam));
        break;
    case WM_SETCURSOR:
        if (const HCURSOR cursor = reinterpret_cast<HCURSOR>(GetClassLongPtr(window, GCLP_HCURSOR)))
            SetCursor(cursor);
        break;
    case WM_SYSCOMMAND:
        switch (wParam & 0xFFF0)
        {
        case SC_CLOSE:
            SendMessage(window, WM_CLOSE, 0, 0);
            break;
        case SC_MINIMIZE:
            ShowWindow(window, SW_MINIMIZE);
            break;
        case SC_MAXIMIZE:
            ShowWindow(window, SW_SHOWMAXIMIZED);
            break;
        case SC_RESTORE:
            ShowWindow(window, SW_RESTORE);
            break;
        }
        break;
    }
    return 0;
}

// ---------------------------------------------------------------------------------------- windows

WORD RegisterClassW(const WNDCLASSW* windowClass)
{
    if (!windowClass->lpfnWndProc || !windowClass->lpszClassName)
        return 0;
    Table& table = Windows();
    std::lock_guard guard(table.lock);
    WindowClass& known = table.classes[windowClass->lpszClassName];
    TakeCursor(known, windowClass->hCursor);
    known.style = windowClass->style;
    known.procedure = windowClass->lpfnWndProc;
    return static_cast<WORD>(table.classes.size());
}

void WinEndSession()
{
    std::vector<HWND> windows;
    {
        Table& table = Windows();
        std::lock_guard guard(table.lock);
        table.sessionEnds = true;
        for (const auto& [window, record] : table.windows)
            windows.push_back(window);
    }
    for (const HWND window : windows)
        PostMessage(window, WM_ENDSESSION, TRUE, 0);
}

bool WinIsSessionOver()
{
    Table& table = Windows();
    std::lock_guard guard(table.lock);
    return table.sessionEnds;
}

HWND CreateWindowExW(DWORD exStyle, const WCHAR* className, const WCHAR* title, DWORD style, int x, int y, int width,
                     int height, HWND, void*, HINSTANCE, void* parameter)
{
    const RECT frame = FrameOf(style);
    Window record = {};
    record.queue = WinQueue::Mine().shared_from_this();
    record.className = className;
    record.title = title ? title : u"";
    record.style = style & ~WS_VISIBLE;
    record.exStyle = exStyle;
    record.client = {x + frame.left, y + frame.top, x + std::max(width - frame.right, frame.left),
                     y + std::max(height - frame.bottom, frame.top)};
    HWND window;
    bool sessionEnds;
    {
        Table& table = Windows();
        std::lock_guard guard(table.lock);
        const auto windowClass = table.classes.find(record.className);
        if (windowClass == table.classes.end())
            return 0;
        record.windowClass = &windowClass->second;
        // Ids below the mark of other programs' windows, each once until the count wraps.
        do
        {
            table.lastId = table.lastId + 1 < FOREIGN_WINDOW ? table.lastId + 1 : 0x10000;
            window = reinterpret_cast<HWND>(table.lastId);
        } while (table.windows.contains(window));
        sessionEnds = table.sessionEnds;
        table.windows.emplace(window, std::move(record));
    }

    const CREATESTRUCTW create = {parameter, width, height, x, y, style};
    if (SendMessage(window, WM_CREATE, 0, reinterpret_cast<LPARAM>(&create)) == -1)
    {
        DestroyWindow(window);
        return 0;
    }
    if (style & WS_VISIBLE)
        ShowWindow(window, SW_SHOW);
    if (sessionEnds)
        PostMessage(window, WM_ENDSESSION, TRUE, 0);
    return IsWindow(window) ? window : 0;
}

BOOL DestroyWindow(HWND window)
{
    // A procedure that destroys its window again while it goes changes nothing.
    if (!IsMine(window) || With(window, [](Window& record) { return std::exchange(record.dying, true); }))
        return FALSE;
    if (GetCapture() == window)
        ReleaseCapture();
    SendMessage(window, WM_DESTROY, 0, 0);
    SendMessage(window, WM_NCDESTROY, 0, 0);

    if (SDL_Window* host = With(window, [](Window& record) { return record.host; }))
        WinHostDestroy(host);
    WinQueue& queue = WinQueue::Mine();
    queue.NeedPaint(window, false);
    queue.KillTimers(window);
    {
        Table& table = Windows();
        std::lock_guard guard(table.lock);
        table.windows.erase(window);
    }
    queue.Forget({window});
    return TRUE;
}

BOOL IsWindow(HWND window)
{
    return With(window, [](Window&) { return true; });
}

BOOL IsWindowVisible(HWND window)
{
    if (WinIsForeign(window))
        return WinForeignExists(window);
    return With(window, [](Window& record) { return (record.style & WS_VISIBLE) != 0; });
}

BOOL IsIconic(HWND window)
{
    return With(window, [](Window& record) { return record.minimized; });
}

BOOL IsZoomed(HWND window)
{
    SDL_Window* const host = With(window, [](Window& record) { return record.host; });
    return host && WinHostIsMaximized(host);
}

HWND GetActiveWindow()
{
    const HWND window = GetForegroundWindow();
    return IsMine(window) ? window : 0;
}

BOOL ShowWindow(HWND window, int command)
{
    if (WinIsForeign(window))
        return command != SW_HIDE && WinForeignActivate(window);
    if (!IsMine(window))
        return FALSE;

    const bool show = command != SW_HIDE;
    if (show && !IsWindowVisible(window))
        WinAwaitSystemMessages();
    SDL_Window* host = show ? WinHostWindow(window) : With(window, [](Window& record) { return record.host; });
    bool first = false;
    const bool wasVisible = With(window,
                                 [&](Window& record)
                                 {
                                     const bool was = (record.style & WS_VISIBLE) != 0;
                                     record.style = show ? record.style | WS_VISIBLE : record.style & ~WS_VISIBLE;
                                     first = show && !std::exchange(record.wasShown, record.wasShown || show);
                                     return was;
                                 });
    if (host && command == SW_MINIMIZE && !wasVisible)
        WinHostShow(host, SW_SHOW);     // a manager minimises only what it has seen, or nobody could bring it back
    if (host)
        WinHostShow(host, command);

    const RECT client = With(window, [](Window& record) { return record.client; });
    if (first)
    {
        SendMessage(window, WM_SIZE, SIZE_RESTORED, MakeLParam(Width(client), Height(client)));
        SendMessage(window, WM_MOVE, 0, MakeLParam(client.left, client.top));
        WinQueue::Mine().NeedPaint(window, true);
    }
    // Without a display nobody else gives the focus to a window that comes and takes it from one that goes.
    if (!host && show != wasVisible)
        WinFocusMessages(window, show);

    if (command == SW_MINIMIZE)
        WinSized(window, 0, 0, SIZE_MINIMIZED, WinReport::SEND);
    else if (command == SW_SHOWMAXIMIZED)
    {
        const RECT work = WorkArea();
        const RECT frame = FrameOf(static_cast<DWORD>(GetWindowLongPtr(window, GWL_STYLE)));
        WinMoved(window, work.left, work.top + frame.top, WinReport::SEND);
        WinSized(window, Width(work), Height(work) - frame.top, SIZE_MAXIMIZED, WinReport::SEND);
    }
    else if (command == SW_RESTORE || command == SW_SHOWNORMAL)
        WinSized(window, Width(client), Height(client), SIZE_RESTORED, WinReport::SEND);
    return wasVisible;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL)
{
    return SetWindowPos(window, HWND_TOP, x, y, width, height, SWP_NOZORDER);
}

BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags)
{
    if (!IsMine(window))
        return FALSE;
    if (!(flags & SWP_NOZORDER) && (after == HWND_TOPMOST || after == HWND_NOTOPMOST))
        With(window, [&](Window& record) { return record.topmost = after == HWND_TOPMOST; });

    const Window copy = With(window, [](Window& record) { return record; });
    if (copy.host && (flags & SWP_FRAMECHANGED || !(flags & SWP_NOZORDER)))
        WinHostStyle(copy.host, copy.style, copy.topmost);

    const RECT frame = FrameOf(copy.style);
    RECT client = copy.client;
    if (!(flags & SWP_NOMOVE))
        client = {x + frame.left, y + frame.top, x + frame.left + Width(client), y + frame.top + Height(client)};
    if (!(flags & SWP_NOSIZE))
    {
        client.right = client.left + std::max(width - frame.left - frame.right, 0);
        client.bottom = client.top + std::max(height - frame.top - frame.bottom, 0);
    }
    if ((flags & (SWP_NOMOVE | SWP_NOSIZE)) != (SWP_NOMOVE | SWP_NOSIZE) && !copy.fullScreen)
        Place(window, client);
    if (flags & SWP_SHOWWINDOW)
        ShowWindow(window, SW_SHOW);
    return TRUE;
}

POINT WinLeastClient(HWND window)
{
    MINMAXINFO sizes = {};
    SendMessage(window, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&sizes));
    const RECT frame = FrameOf(static_cast<DWORD>(GetWindowLongPtr(window, GWL_STYLE)));
    return {std::max(sizes.ptMinTrackSize.x - frame.left - frame.right, 1),
            std::max(sizes.ptMinTrackSize.y - frame.top - frame.bottom, 1)};
}

BOOL GetWindowRect(HWND window, RECT* rect)
{
    return With(window,
                [&](Window& record)
                {
                    const RECT frame = record.fullScreen ? RECT{} : FrameOf(record.style);
                    *rect = {record.client.left - frame.left, record.client.top - frame.top,
                             record.client.right + frame.right, record.client.bottom + frame.bottom};
                    return true;
                });
}

BOOL GetClientRect(HWND window, RECT* rect)
{
    return With(window,
                [&](Window& record)
                {
                    *rect = {0, 0, Width(record.client), Height(record.client)};
                    return true;
                });
}

BOOL AdjustWindowRect(RECT* rect, DWORD style, BOOL)
{
    const RECT frame = FrameOf(style);
    *rect = {rect->left - frame.left, rect->top - frame.top, rect->right + frame.right, rect->bottom + frame.bottom};
    return TRUE;
}

BOOL ClientToScreen(HWND window, POINT* point)
{
    return With(window,
                [&](Window& record)
                {
                    *point = {point->x + record.client.left, point->y + record.client.top};
                    return true;
                });
}

BOOL ScreenToClient(HWND window, POINT* point)
{
    return With(window,
                [&](Window& record)
                {
                    *point = {point->x - record.client.left, point->y - record.client.top};
                    return true;
                });
}

int GetWindowTextW(HWND window, WCHAR* text, int size)
{
    const std::u16string title =
        WinIsForeign(window) ? WinForeignTitle(window) : With(window, [](Window& record) { return record.title; });
    return CopyText(title, text, size);
}

BOOL SetWindowTextW(HWND window, const WCHAR* text)
{
    SDL_Window* host = nullptr;
    const bool found = With(window,
                            [&](Window& record)
                            {
                                record.title = text;
                                host = record.host;
                                return true;
                            });
    if (host && IsMine(window))
        WinHostTitle(host, text);
    return found;
}

int GetClassNameW(HWND window, WCHAR* name, int size)
{
    const std::u16string found =
        WinIsForeign(window) ? WinForeignClass(window) : With(window, [](Window& record) { return record.className; });
    return CopyText(found, name, size);
}

intptr_t GetWindowLongPtr(HWND window, int index)
{
    return With(window,
                [&](Window& record) -> intptr_t
                {
                    switch (index)
                    {
                    case GWL_STYLE:
                        return record.style;
                    case GWL_EXSTYLE:
                        return record.exStyle;
                    case GWLP_USERDATA:
                        return record.userData;
                    default:
                        return 0;
                    }
                });
}

intptr_t SetWindowLongPtr(HWND window, int index, intptr_t value)
{
    return With(window,
                [&](Window& record) -> intptr_t
                {
                    switch (index)
                    {
                    case GWL_STYLE:
                        return std::exchange(record.style, static_cast<DWORD>(value));
                    case GWL_EXSTYLE:
                        return std::exchange(record.exStyle, static_cast<DWORD>(value));
                    case GWLP_USERDATA:
                        return std::exchange(record.userData, value);
                    default:
                        return 0;
                    }
                });
}

intptr_t GetClassLongPtr(HWND window, int index)
{
    return With(window,
                [&](Window& record) -> intptr_t
                {
                    return index == GCLP_HCURSOR ? reinterpret_cast<intptr_t>(record.windowClass->cursor)
                           : index == GCL_STYLE  ? static_cast<intptr_t>(record.windowClass->style)
                                                 : 0;
                });
}

intptr_t SetClassLongPtr(HWND window, int index, intptr_t value)
{
    const intptr_t previous = GetClassLongPtr(window, index);
    if (index == GCLP_HCURSOR)
        With(window,
             [&](Window& record)
             {
                 TakeCursor(*record.windowClass, reinterpret_cast<HCURSOR>(value));
                 return true;
             });
    return previous;
}

// ---------------------------------------------------------------------------------------- all top-level windows

BOOL EnumWindows(WNDENUMPROC procedure, LPARAM parameter)
{
    std::vector<HWND> windows;
    {
        Table& table = Windows();
        std::lock_guard guard(table.lock);
        for (const auto& entry : table.windows)
            windows.push_back(entry.first);
    }
    const std::vector<HWND> others = WinForeignWindows();
    windows.insert(windows.end(), others.begin(), others.end());
    return std::ranges::all_of(windows, [&](HWND window) { return procedure(window, parameter) != FALSE; });
}

HWND FindWindowW(const WCHAR* className, const WCHAR* title)
{
    struct Search
    {
        const WCHAR* className;
        const WCHAR* title;
        HWND found;
    } search = {className, title, 0};
    EnumWindows(
        [](HWND window, LPARAM parameter) -> BOOL
        {
            Search& wanted = *reinterpret_cast<Search*>(parameter);
            WCHAR text[256];
            if (wanted.className && (GetClassNameW(window, text, 256), text != std::u16string_view(wanted.className)))
                return TRUE;
            if (wanted.title && (GetWindowTextW(window, text, 256), text != std::u16string_view(wanted.title)))
                return TRUE;
            wanted.found = window;
            return FALSE;
        },
        reinterpret_cast<LPARAM>(&search));
    return search.found;
}

HWND GetLastActivePopup(HWND window)
{
    return window;
}

BOOL SetForegroundWindow(HWND window)
{
    if (WinIsForeign(window))
        return WinForeignActivate(window);
    SDL_Window* host = IsMine(window) ? With(window, [](Window& record) { return record.host; }) : nullptr;
    if (host)
        WinHostRaise(host);
    return IsWindow(window);
}

// ---------------------------------------------------------------------------------------- timers

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, void*)
{
    if (!IsMine(window))
        return 0;
    WinQueue::Mine().SetTimer(window, id, milliseconds);
    return id ? id : 1;
}

BOOL KillTimer(HWND window, uintptr_t id)
{
    return WinQueue::Mine().KillTimer(window, id);
}
