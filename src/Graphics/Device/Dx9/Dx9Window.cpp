#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Ime/ImeInput.h"
#include "Platform/Os/OsFpu.h"
#include "Platform/Os/OsInput.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Os/OsWindow.h"
#include "Win/Library.h"
#include "Win/Window.h"

#include <algorithm>
#include <utility>

bool g_dx9ApplyingSettings = false;

namespace
{
constexpr const WCHAR* CLASS_NAME = u"Dramhold_Dx_Window_Class";
constexpr size_t TITLE_SIZE = 256;
constexpr LPARAM KEY_ENTER_MENU = 13;     // Alt+Enter, as SC_KEYMENU names it
constexpr int32_t LEAST_SIDE = 256;
constexpr uintptr_t HELD_TIMER = 1;
constexpr UINT HELD_STEP_MS = 15;
constexpr UINT MAXIMIZE_NOW = WM_USER;     // by itself, when nobody else is at work on the window

// What a display change touches.
constexpr uint32_t DIRTY_DISPLAY = DDI_DIRTY_COLOR_BITS | DDI_DIRTY_FORMAT | DDI_DIRTY_SIZE;

// Devices whose window can be shown; the last one to go ends the message loop.
uint32_t s_shownDevices = 0;

struct Answer
{
    bool handled = false;     // the system's own processing is left out
    LRESULT result = 0;
};

RECT WorkArea()
{
    RECT area = {};
    SystemParametersInfoW(SPI_GETWORKAREA, 0, &area, 0);
    return area;
}

// The one that has most of the place, or is nearest to it.
MONITORINFO ScreenAt(const RECT& place)
{
    MONITORINFO screen = {};
    screen.cbSize = sizeof screen;
    if (!GetMonitorInfoW(MonitorFromRect(&place, MONITOR_DEFAULTTONEAREST), &screen))
        screen.rcMonitor = screen.rcWork = WorkArea();
    return screen;
}

// A client area no larger than the screen, where its user can get hold of the title bar: the screen on which it stood the
// last time may be gone.
RECT FitOnScreen(LONG x, LONG y, uint32_t width, uint32_t height, const RECT& margins)
{
    constexpr LONG FARTHEST = 0x8000, LEAST_TITLE = 100;
    x = std::clamp(x, -FARTHEST, FARTHEST);
    y = std::clamp(y, -FARTHEST, FARTHEST);
    const LONG titleWidth = static_cast<LONG>(std::min<uint32_t>(width, FARTHEST));
    const MONITORINFO screen = ScreenAt({x, y - margins.top, x + titleWidth, y});
    const RECT& work = screen.rcWork;
    const RECT room = {work.left + margins.left, work.top + margins.top, work.right - margins.right,
                       work.bottom - margins.bottom};
    const LONG fitWidth = std::min(titleWidth, room.right - room.left);
    const LONG fitHeight = static_cast<LONG>(std::min(height, static_cast<uint32_t>(room.bottom - room.top)));
    const bool isInReach = x + fitWidth >= work.left + LEAST_TITLE && x + LEAST_TITLE <= work.right && y <= work.bottom;
    if (!isInReach)
    {
        x = std::min(x, room.right - fitWidth);
        y = std::min(y, room.bottom - fitHeight);
    }
    if (!isInReach || x >= screen.rcMonitor.left)     // else somebody has moved it partly outside
        x = std::max(x, room.left);
    y = std::max(y, room.top);
    return {x, y, x + fitWidth, y + fitHeight};
}

RECT ClientOnScreen(HWND window)
{
    RECT client = {};
    POINT corner = {};
    GetClientRect(window, &client);
    ClientToScreen(window, &corner);
    return {corner.x, corner.y, corner.x + client.right, corner.y + client.bottom};
}

void Store(Dx9Device& device, GrSetting kind, int32_t value, bool markDirty)
{
    g_dx9Core.deviceSetSetting(device.id, static_cast<uint32_t>(device.window.bank), kind, static_cast<uint32_t>(value),
                               markDirty);
}

// A tool that comes with some graphics drivers keeps a window over full-screen games.
void Dx9DeviceHideMomWindow()
{
    const HWND window = FindWindowW(u"MOM Class", nullptr);
    if (!window)
        return;
    ShowWindow(window, SW_HIDE);
    SendMessage(window, WM_DESTROY, 0, 0);
    SendMessage(window, WM_NCDESTROY, 0, 0);
}

// The cursor of the window's class. The game draws its own, or gives one by packet.
HCURSOR MakeInvisibleCursor(HINSTANCE module)
{
    const int width = GetSystemMetrics(SM_CXCURSOR);
    const int height = GetSystemMetrics(SM_CYCURSOR);
    const size_t pitch = (static_cast<size_t>(width) + 31) / 32 * 4;
    const size_t bytes = pitch * static_cast<size_t>(height);
    Array<uint8_t> keep;
    Array<uint8_t> change;
    keep.Resize(bytes, 0xFF);
    change.Resize(bytes, 0);
    return CreateCursor(module, 0, 0, width, height, keep.Data(), change.Data());
}

// --- Messages

bool SelectBank(Dx9Device& device, GrBank bank)
{
    g_dx9Core.deviceSelectBank(device.id, static_cast<uint32_t>(bank), false);
    return Dx9DeviceApplySettings(device, DDI_DIRTY_DEVICE);
}

void SetFullScreenMode(const Dx9Device& device, const D3DDISPLAYMODE& mode)
{
    constexpr auto FULL = static_cast<uint32_t>(GrBank::FULL_SCREEN);
    g_dx9Core.deviceSetSetting(device.id, FULL, GR_SET_WIDTH, mode.Width, false);
    g_dx9Core.deviceSetSetting(device.id, FULL, GR_SET_HEIGHT, mode.Height, false);
    g_dx9Core.deviceSetSetting(device.id, FULL, GR_SET_REFRESH_RATE, mode.RefreshRate, false);
}

// The screen may be another one than that for which the player chose. Then it gets the size at any refresh rate, or
// else that of the desktop. When it refuses all of them, the other bank is shown.
void FillScreen(Dx9Device& device, GrBank otherwise)
{
    const D3DDISPLAYMODE former = device.window.filled;
    if (device.window.bank == GrBank::WINDOWED)
    {
        Dx9DeviceReadDesktopMode(device);
        Dx9DeviceChooseScreen(device);
    }
    const D3DDISPLAYMODE desktop = device.window.desktop;
    g_dx9Core.deviceSelectBank(device.id, static_cast<uint32_t>(GrBank::FULL_SCREEN),
                               false);     // to read its settings
    D3DDISPLAYMODE chosen = {Dx9GetSetting(device, GR_SET_WIDTH, desktop.Width),
                             Dx9GetSetting(device, GR_SET_HEIGHT, desktop.Height),
                             Dx9GetSetting(device, GR_SET_REFRESH_RATE), desktop.Format};
    // All of the former screen was nobody's choice for this one.
    if (chosen.Width == former.Width && chosen.Height == former.Height)
    {
        chosen.Width = desktop.Width;
        chosen.Height = desktop.Height;
    }
    D3DDISPLAYMODE atAnyRate = chosen, asDesktop = desktop;
    atAnyRate.RefreshRate = asDesktop.RefreshRate = 0;
    for (const D3DDISPLAYMODE& mode : {chosen, atAnyRate, asDesktop})
    {
        SetFullScreenMode(device, mode);
        if (SelectBank(device, GrBank::FULL_SCREEN))
            return;
    }
    SetFullScreenMode(device, chosen);
    SelectBank(device, otherwise);
}

// A screen that is switched off may leave a small one in its place: once there is room again, the window is as it was.
void UndoFit(Dx9Device& device)
{
    const RECT &now = device.window.client, &wished = device.window.wished;
    if (!EqualRect(&now, &device.window.fitted))
        return;
    Store(device, GR_SET_WINDOW_X, wished.left, false);
    Store(device, GR_SET_WINDOW_Y, wished.top, false);
    Store(device, GR_SET_WIDTH, wished.right, false);
    Store(device, GR_SET_HEIGHT, wished.bottom, false);
}

void ToggleFullScreen(Dx9Device& device)
{
    const GrBank old = device.window.bank;
    if (old == GrBank::WINDOWED)
        FillScreen(device, old);
    else if (old == GrBank::FULL_SCREEN && !SelectBank(device, GrBank::WINDOWED))
        SelectBank(device, old);
}

void Maximize(Dx9Device& device)
{
    if (IsIconic(device.window.handle))
        ShowWindow(device.window.handle, SW_RESTORE);
    if (device.window.bank != GrBank::FULL_SCREEN)     // desktops ask several times
        FillScreen(device, device.window.bank);
}

// A key pressed five times would open a dialog over the game.
void Dx9DeviceSaveStickyKeys(Dx9Window& window)
{
    if (window.stickyKeys.cbSize)
        return;
    window.stickyKeys = {sizeof window.stickyKeys, 0};
    if (!SystemParametersInfoW(SPI_GETSTICKYKEYS, sizeof window.stickyKeys, &window.stickyKeys, 0) ||
        !(window.stickyKeys.dwFlags & SKF_HOTKEYACTIVE))
        return;
    STICKYKEYS quiet = window.stickyKeys;
    quiet.dwFlags &= ~SKF_HOTKEYACTIVE;
    SystemParametersInfoW(SPI_SETSTICKYKEYS, sizeof quiet, &quiet, 0);
}

void Dx9DeviceRestoreStickyKeys(Dx9Window& window)
{
    if (window.stickyKeys.dwFlags & SKF_HOTKEYACTIVE)
        SystemParametersInfoW(SPI_SETSTICKYKEYS, sizeof window.stickyKeys, &window.stickyKeys, 0);
    window.stickyKeys = {};
}

// Only while the game is in use, and fills the screen.
void ConfineCursor(Dx9Window& window, bool active)
{
    if (active && window.bank == GrBank::FULL_SCREEN)
    {
        const RECT screen = ClientOnScreen(window.handle);
        ClipCursor(&screen);
        window.holdsCursor = true;
        return;
    }
    // Who changes the size of a window has the cursor himself, and it would be held once he lets go.
    if (!std::exchange(window.holdsCursor, false))
        return;
    // Some systems hold the cursor of a full screen by themselves. They let go of it only when it was in less than that.
    RECT area = {};
    if (active && GetClipCursor(&area))
    {
        --area.right;
        ClipCursor(&area);
    }
    ClipCursor(nullptr);
}

// The screen stays on for the active one, since a player may only look for a while.
void Activate(Dx9Window& window, bool active)
{
    SetPriorityClass(GetCurrentProcess(), active ? NORMAL_PRIORITY_CLASS : IDLE_PRIORITY_CLASS);
    SetThreadExecutionState(active ? ES_CONTINUOUS | ES_DISPLAY_REQUIRED : ES_CONTINUOUS);
    if (active)
        Dx9DeviceSaveStickyKeys(window);
    else
        Dx9DeviceRestoreStickyKeys(window);
    ConfineCursor(window, active);
}

void Destroyed(Dx9Device& device)
{
    const bool wasShown = device.window.bank != GrBank::IMAGE;
    Dx9DeviceSetBank(device, GrBank::IMAGE);
    if (wasShown && s_shownDevices == 0)
    {
        SetPriorityClass(GetCurrentProcess(), NORMAL_PRIORITY_CLASS);
        PostQuitMessage(0);
    }
    Dx9DeviceRestoreStickyKeys(device.window);
    ImeShutdown(device.window.handle);
    device.window.handle = 0;
    ClipCursor(nullptr);
}

// The preferences keep no smaller size, and at this one the log-in can still be read. But what the program itself has asked
// for stays.
Answer LimitSize(Dx9Device& device, MINMAXINFO& sizes)
{
    constexpr uint32_t LEAST_WIDTH = 640, LEAST_HEIGHT = 480;
    if (device.window.bank != GrBank::WINDOWED)
        return {};
    RECT whole = {0, 0, static_cast<LONG>(std::min(LEAST_WIDTH, Dx9GetSetting(device, GR_SET_WIDTH))),
                  static_cast<LONG>(std::min(LEAST_HEIGHT, Dx9GetSetting(device, GR_SET_HEIGHT)))};
    AdjustWindowRect(&whole, WS_OVERLAPPEDWINDOW, FALSE);
    sizes.ptMinTrackSize = {whole.right - whole.left, whole.bottom - whole.top};
    return {true};
}

// A full screen has its size from the settings. Desktops may still say where the window was that has become it, or that comes
// back from before the settings changed.
bool IsPlacedByUser(const Dx9Device& device)
{
    return !g_dx9ApplyingSettings && !device.life.isOutdated && device.window.bank != GrBank::FULL_SCREEN;
}

// The system keeps the thread from here on, for as long as somebody moves or sizes the window, or looks at its menu.
void BeginHold(Dx9Device& device)
{
    device.window.isHeld = true;
    SetTimer(device.window.handle, HELD_TIMER, HELD_STEP_MS, nullptr);
}

// Who sizes the window sees the picture stretched until he lets go: else all would be made anew at each step.
bool IsForEndOfHold(const Dx9Window& window, UINT message, WPARAM first)
{
    return window.isHeld && !window.isMinimized && message == WM_SIZE && first == SIZE_RESTORED;
}

void EndHold(Dx9Device& device)
{
    const HWND window = device.window.handle;
    KillTimer(window, HELD_TIMER);
    device.window.isHeld = false;
    RECT client = {};
    GetClientRect(window, &client);
    const bool isSized = static_cast<uint32_t>(client.right) != Dx9GetSetting(device, GR_SET_WIDTH) ||
                         static_cast<uint32_t>(client.bottom) != Dx9GetSetting(device, GR_SET_HEIGHT);
    if (isSized && IsPlacedByUser(device) && !IsIconic(window) && !IsZoomed(window))
        SendMessage(window, WM_SIZE, SIZE_RESTORED, MakeLParam(client.right, client.bottom));
    if (const uint32_t dirty = std::exchange(device.window.heldDirty, 0))
        Dx9DeviceApplySettings(device, dirty);
}

// The system would wait for half a second whether the mouse moves, and let nobody do anything meanwhile.
void PressTitle(HWND window, POINT place)
{
    ScreenToClient(window, &place);
    PostMessage(window, WM_MOUSEMOVE, 0, MakeLParam(place.x, place.y));
}

Answer SystemCommand(Dx9Device& device, WPARAM command, LPARAM key)
{
    switch (command & 0xFFF0)
    {
    case SC_MAXIMIZE:
        // Some systems say so while they take over a size from the desktop, and tell it nothing of what changes meanwhile.
        PostMessage(device.window.handle, MAXIMIZE_NOW, 0, 0);
        return {true};
    case SC_KEYMENU:
        if (key == KEY_ENTER_MENU)
            ToggleFullScreen(device);
        return {true};     // the keyboard never opens the system menu
    default:
        return {};
    }
}

Answer Handle(Dx9Device& device, UINT message, WPARAM first, LPARAM second)
{
    const auto x = LoShort(static_cast<uintptr_t>(second));
    const auto y = HiShort(static_cast<uintptr_t>(second));
    switch (message)
    {
    case WM_DESTROY:
        Destroyed(device);
        return {};
    case WM_MOVE:
        if (IsPlacedByUser(device) && !IsIconic(device.window.handle) && !IsZoomed(device.window.handle) &&
            !device.window.isMinimized)
        {
            Store(device, GR_SET_WINDOW_X, x, true);
            Store(device, GR_SET_WINDOW_Y, y, true);
        }
        return {};
    case WM_SIZE:
        device.window.isMinimized = first == SIZE_MINIMIZED;
        if (first != SIZE_MINIMIZED && first != SIZE_MAXIMIZED && IsPlacedByUser(device))
        {
            Store(device, GR_SET_WIDTH, x, true);
            Store(device, GR_SET_HEIGHT, y, true);
        }
        if (first == SIZE_MAXIMIZED && IsPlacedByUser(device))     // by other means than its button
            PostMessage(device.window.handle, MAXIMIZE_NOW, 0, 0);
        return {};
    case WM_NCLBUTTONDOWN:
        if (first == HTCAPTION)
            PressTitle(device.window.handle, {x, y});
        return {};
    case WM_ENTERSIZEMOVE:
    case WM_ENTERMENULOOP:
        BeginHold(device);
        return {};
    case WM_TIMER:
        if (first == HELD_TIMER)
            EvtWhileHeld();
        return {};
    case WM_EXITSIZEMOVE:
    case WM_EXITMENULOOP:
        EndHold(device);
        return {};
    case WM_GETMINMAXINFO:
        return LimitSize(device, *reinterpret_cast<MINMAXINFO*>(second));
    case WM_CLOSE:
        return {true};     // the game decides
    case WM_ERASEBKGND:
        return {true, 1};
    case WM_ACTIVATEAPP:
        Activate(device.window, first != 0);
        return {};
    case WM_ACTIVATE:     // alone when another window of the program had the keyboard, as the splash does at the start
        if (first & 0xFFFF)
            Activate(device.window, true);
        return {};
    case WM_SETCURSOR:
        return {(device.adapter.compat & DX9_KEEP_CURSOR) != 0};
    case WM_DISPLAYCHANGE:
        if (!g_dx9ApplyingSettings && device.window.bank == GrBank::WINDOWED)
        {
            Dx9DeviceReadDesktopMode(device);
            UndoFit(device);
            Dx9DeviceApplySettings(device, DIRTY_DISPLAY);
        }
        return {};
    case WM_NCHITTEST:
        return device.window.bank == GrBank::FULL_SCREEN ? Answer{true, HTCLIENT} : Answer{};
    case WM_SYSCOMMAND:
        return SystemCommand(device, first, second);
    case MAXIMIZE_NOW:
        Maximize(device);
        return {true};
    case WM_CHAR:
        if (device.hud && first == '\t')
            Dx9PerfHudCycle(*device.hud, GetKeyState(VK_SHIFT) < 0);
        return {};
    case WM_SYSCHAR:
        if (device.hud)
            Dx9PerfHudKey(*device.hud, static_cast<char16_t>(first));
        return {};
    case WM_MOUSEMOVE:
        if (device.frame.cursor)
            SetCursor(device.frame.cursor);
        return {};
    default:
        return {};
    }
}

LRESULT Dx9DeviceWndProc(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_CREATE)
    {
        auto* device = static_cast<Dx9Device*>(reinterpret_cast<const CREATESTRUCTW*>(second)->lpCreateParams);
        SetWindowLongPtr(window, GWLP_USERDATA, reinterpret_cast<intptr_t>(device));
        device->window.handle = window;
        Dx9DeviceReadDesktopMode(*device);
        device->window.filled = device->window.desktop;
        return DefWindowProcW(window, message, first, second);
    }
    auto* device = reinterpret_cast<Dx9Device*>(GetWindowLongPtr(window, GWLP_USERDATA));
    if (!device || IsForEndOfHold(device->window, message, first))
        return DefWindowProcW(window, message, first, second);

    g_dx9Version = device->version;
    const uint32_t precision = OsFpuSetPrecision(OS_FPU_SINGLE);
    const Answer answer = Handle(*device, message, first, second);
    if (message == WM_DESTROY)
        SetWindowLongPtr(window, GWLP_USERDATA, 0);     // the record may end before the window's last messages
    const bool shown = device->window.bank != GrBank::IMAGE;
    const bool consumed = shown && OsInputWndProc(window, message, first, second);
    const LRESULT result = consumed || answer.handled ? answer.result : DefWindowProcW(window, message, first, second);
    OsFpuSetPrecision(precision);
    return result;
}
}

void Dx9DeviceSetBank(Dx9Device& device, GrBank bank)
{
    const bool was = device.window.bank != GrBank::IMAGE;
    const bool is = bank != GrBank::IMAGE;
    device.window.bank = bank;
    if (is && !was)
        ++s_shownDevices;
    if (was && !is)
        --s_shownDevices;
}

bool Dx9DeviceCreateWindow(Dx9Device& device)
{
    const HINSTANCE module = GetModuleHandleW(nullptr);
    HCURSOR invisible = MakeInvisibleCursor(module);
    const WNDCLASSW windowClass = {
        .style = CS_HREDRAW | CS_VREDRAW | CS_DBLCLKS,
        .lpfnWndProc = Dx9DeviceWndProc,
        .hInstance = module,
        .hIcon = OsWindowLoadIcon(),
        .hCursor = invisible,
        .lpszClassName = CLASS_NAME,
    };
    Dx9DeviceHideMomWindow();
    ImeInitialize();
    RegisterClassW(&windowClass);

    const char* title = g_dx9Core.deviceGetWindowTitle(device.id);
    char16_t wideTitle[TITLE_SIZE] = u"";
    OsStrToWide(wideTitle, title ? title : "", TITLE_SIZE);
    const RECT area = WorkArea();
    const HWND window = CreateWindowExW(0, CLASS_NAME, wideTitle, WS_OVERLAPPEDWINDOW, area.left, area.top,
                                        area.right - area.left, area.bottom - area.top, 0, nullptr, module, &device);
    device.window.handle = window;
    DestroyCursor(invisible);
    if (!window)
        return false;
    ImeAttachWindow(window);

    RECT outside = {};
    GetWindowRect(window, &outside);
    const RECT client = ClientOnScreen(window);
    device.window.client = client;
    device.window.margins = {client.left - outside.left, client.top - outside.top, outside.right - client.right,
                             outside.bottom - client.bottom};
    return true;
}

void Dx9DeviceReadDesktopMode(Dx9Device& device)
{
    IDirect3D9* root = Dx9BindGetInterface();
    if (!ED_CHECK(root))
        return;
    const HRESULT result = root->GetAdapterDisplayMode(device.adapter.ordinal, &device.window.desktop);
    if (result == D3DERR_DEVICELOST)
        device.window.desktop = {1024, 768, 0, D3DFMT_X8R8G8B8};
    else
        Dx9Check(result);
}

// Screens of another card stay out of it: what is there was made for this one.
void Dx9DeviceChooseScreen(Dx9Device& device)
{
    IDirect3D9* root = Dx9BindGetInterface();
    RECT place = {};
    if (!ED_CHECK(root) || root->GetAdapterCount() < 2 || IsIconic(device.window.handle) ||
        !GetWindowRect(device.window.handle, &place))
        return;
    const HMONITOR screen = MonitorFromRect(&place, MONITOR_DEFAULTTONEAREST);
    Dx9Adapter other;
    for (uint32_t i = 0; Dx9EnumCopyAdapter(i, other); ++i)
        if (root->GetAdapterMonitor(other.ordinal) == screen && other.vendorId == device.adapter.vendorId &&
            other.deviceId == device.adapter.deviceId)
        {
            device.adapter.ordinal = other.ordinal;
            return Dx9DeviceReadDesktopMode(device);
        }
}

void Dx9DeviceTakeNewScreen(Dx9Device& device)
{
    Dx9DeviceReadDesktopMode(device);
    FillScreen(device, GrBank::WINDOWED);
}

void Dx9DeviceSetWindowStyle(Dx9Device& device)
{
    const HWND window = device.window.handle;
    if (!ED_CHECK(window && IsWindow(window)) || device.window.bank == GrBank::IMAGE)
        return;
    const bool full = device.window.bank == GrBank::FULL_SCREEN;
    const DWORD visible = IsWindowVisible(window) ? WS_VISIBLE : 0;
    SetWindowLongPtr(window, GWL_STYLE, visible | (full ? WS_POPUP | WS_SYSMENU : WS_OVERLAPPEDWINDOW));
    SetWindowPos(window, full ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_FRAMECHANGED);
}

void Dx9DevicePlaceWindow(Dx9Device& device)
{
    Dx9Window& window = device.window;
    RECT place = {0, 0, LEAST_SIDE, LEAST_SIDE};     // left, top, width, height
    if (window.bank == GrBank::FULL_SCREEN)
        place = {0, 0, static_cast<LONG>(window.desktop.Width), static_cast<LONG>(window.desktop.Height)};
    else if (window.bank == GrBank::WINDOWED)
    {
        const RECT now = ClientOnScreen(window.handle);
        place = {static_cast<LONG>(Dx9GetSetting(device, GR_SET_WINDOW_X, static_cast<uint32_t>(now.left))),
                 static_cast<LONG>(Dx9GetSetting(device, GR_SET_WINDOW_Y, static_cast<uint32_t>(now.top))),
                 now.right - now.left, now.bottom - now.top};
    }
    const uint32_t width = Dx9GetSetting(device, GR_SET_WIDTH, static_cast<uint32_t>(place.right));
    const uint32_t height = Dx9GetSetting(device, GR_SET_HEIGHT, static_cast<uint32_t>(place.bottom));
    if (window.bank == GrBank::FULL_SCREEN)
    {
        window.client = {0, 0, static_cast<LONG>(width), static_cast<LONG>(height)};
        window.filled = window.desktop;
    }
    else
    {
        const RECT wished = {place.left, place.top, static_cast<LONG>(width), static_cast<LONG>(height)};
        const RECT client = FitOnScreen(place.left, place.top, width, height, window.margins);
        const RECT given = {client.left, client.top, client.right - client.left, client.bottom - client.top};
        window.client = client;
        if (!EqualRect(&given, &wished))
        {
            window.wished = wished;
            window.fitted = client;
        }
    }
    Store(device, GR_SET_WINDOW_X, window.client.left, false);
    Store(device, GR_SET_WINDOW_Y, window.client.top, false);
    Store(device, GR_SET_WIDTH, window.client.right - window.client.left, false);
    Store(device, GR_SET_HEIGHT, window.client.bottom - window.client.top, false);
}

void Dx9DeviceMoveWindow(Dx9Device& device)
{
    Dx9Window& window = device.window;
    if (window.bank == GrBank::IMAGE)
        return;
    auto x = static_cast<int>(Dx9GetSetting(device, GR_SET_WINDOW_X));
    auto y = static_cast<int>(Dx9GetSetting(device, GR_SET_WINDOW_Y));
    auto width = static_cast<int>(Dx9GetSetting(device, GR_SET_WIDTH));
    auto height = static_cast<int>(Dx9GetSetting(device, GR_SET_HEIGHT));
    const bool active = GetForegroundWindow() == window.handle;
    if (window.bank == GrBank::FULL_SCREEN)
    {
        // The runtime covers the screen by itself; the game only learns the size.
        ED_CHECK(x == 0 && y == 0);
        SendMessage(window.handle, WM_SIZE, SIZE_MAXIMIZED, MakeLParam(width, height));
        ConfineCursor(window, active);
        return;
    }
    ConfineCursor(window, active);
    x -= window.margins.left;
    y -= window.margins.top;
    width += window.margins.left + window.margins.right;
    height += window.margins.top + window.margins.bottom;
    MoveWindow(window.handle, x, y, width, height, TRUE);
}
