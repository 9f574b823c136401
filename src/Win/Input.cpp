// Messages of keyboard, mouse and focus, made from what the host reports or from what a test injects.
#include "Win/InputMethod.h"

#include <algorithm>
#include <bitset>
#include <cstdlib>
#include <utility>

namespace
{
constexpr uint32_t DOUBLE_CLICK_MS = 500;
constexpr int DOUBLE_CLICK_DISTANCE = 4;

constexpr int SCAN_CTRL = 0x1D;
constexpr int SCAN_ALT = 0x38;
constexpr int SCAN_RIGHT_CTRL = 0x11D;
constexpr int SCAN_RIGHT_ALT = 0x138;

constexpr UINT BUTTON_DOWN[] = {WM_LBUTTONDOWN, WM_MBUTTONDOWN, WM_RBUTTONDOWN, WM_XBUTTONDOWN, WM_XBUTTONDOWN};
constexpr WPARAM BUTTON_FLAG[] = {0x01, 0x10, 0x02, 0x20, 0x40};
constexpr WPARAM SHIFT_FLAG = 0x04;
constexpr WPARAM CTRL_FLAG = 0x08;

struct State
{
    std::mutex lock;
    std::bitset<512> keys;         // held, by scan code
    uint32_t lastKeyData = 0;      // of the last key that went down: its characters carry it too
    bool altOnly = false;          // nothing else was pressed since Alt went down
    bool typedControl = false;     // by the last key, of which some layouts give a text too
    WPARAM buttons = 0;            // held, as mouse messages tell it
    POINT position = {};           // in the window's client area
    int lastButton = -1;           // pressed last, for double clicks
    uint32_t lastPress = 0;
    POINT lastPlace = {};
    HWND under = 0;       // the mouse is over it
    HWND tracked = 0;     // wants to hear that the mouse left
};

State& Input()
{
    static State* state = new State;
    return *state;
}

bool HasCtrl(const State& state)
{
    return state.keys[SCAN_CTRL] || state.keys[SCAN_RIGHT_CTRL];
}

bool HasOnlyCtrl(const State& state)
{
    return HasCtrl(state) && !state.keys[SCAN_ALT] && !state.keys[SCAN_RIGHT_ALT];
}

// Alt makes a key a system key. The right one reaches the third level on many layouts, so there it does so only for
// keys without a character.
bool IsSystemKey(const State& state, const WinKeyAct& key)
{
    if (key.virtualKey == VK_F1 + 9)
        return true;
    const bool hasCharacter = key.character > ' ';
    return !HasCtrl(state) && (state.keys[SCAN_ALT] || (state.keys[SCAN_RIGHT_ALT] && !hasCharacter));
}

// What a key types that the host's layout gives no text for; 0 for nothing.
char16_t ControlCharacter(const State& state, const WinKeyAct& key)
{
    const bool ctrl = HasOnlyCtrl(state);
    switch (key.virtualKey)
    {
    case VK_BACK:
        return ctrl ? 0x7F : '\b';
    case VK_TAB:
        return '\t';
    case VK_RETURN:
        return ctrl ? '\n' : '\r';
    case VK_ESCAPE:
        return 0x1B;
    }
    return ctrl && key.virtualKey >= 'A' && key.virtualKey <= 'Z' ? static_cast<char16_t>(key.virtualKey - 'A' + 1) : 0;
}

WPARAM MouseFlags(const State& state)
{
    const bool shift = state.keys[0x2A] || state.keys[0x36];
    return state.buttons | (shift ? SHIFT_FLAG : 0) | (HasCtrl(state) ? CTRL_FLAG : 0);
}

void PostOfMouse(const MSG& message)
{
    if (!WinMethodTakesMouse(message))
        PostMessage(message.hwnd, message.message, message.wParam, message.lParam);
}
}     // namespace

void WinKeyMessage(HWND window, const WinKeyAct& key, bool down)
{
    if (!WinMethodTakesKey(window, key, down))
        WinKeyArrived(window, key, down);
}

void WinTextMessage(HWND window, const WCHAR* text)
{
    if (!WinMethodTakesText(window, text))
        WinTextArrived(window, text);
}

void WinKeyArrived(HWND window, const WinKeyAct& key, bool down)
{
    State& state = Input();
    std::lock_guard guard(state.lock);
    const size_t scan = static_cast<size_t>(key.scanCode) & 0x1FF;
    const bool wasDown = state.keys[scan];
    const bool isAlt = scan == SCAN_ALT || scan == SCAN_RIGHT_ALT;

    // The key itself counts as held for its own press, and no longer for its release: but Alt alone, pressed and
    // released, is a system key both times.
    state.keys[scan] = down;
    bool system = IsSystemKey(state, key);
    if (isAlt)
    {
        system = !HasCtrl(state) && (down || state.altOnly);
        state.altOnly = down && (state.altOnly || !wasDown);
    }
    else
        state.altOnly = false;

    uint32_t data = 1 | static_cast<uint32_t>(scan & 0xFF) << 16 | (scan & 0x100 ? KEY_EXTENDED : 0);
    if (wasDown || !down)
        data |= KEY_WAS_DOWN;
    if (!down)
        data |= KEY_RELEASED;
    const UINT message = system ? (down ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (down ? WM_KEYDOWN : WM_KEYUP);
    PostMessage(window, message, static_cast<WPARAM>(key.virtualKey), static_cast<LPARAM>(data));
    state.typedControl = down && key.character && HasOnlyCtrl(state);
    if (!down)
        return;

    state.lastKeyData = data;
    const char16_t control = ControlCharacter(state, key);
    if (system && !isAlt && (control || key.character))
        PostMessage(window, WM_SYSCHAR, control ? control : key.character, static_cast<LPARAM>(data));
    else if (control)
        PostMessage(window, WM_CHAR, control, static_cast<LPARAM>(data));
}

void WinTextArrived(HWND window, const WCHAR* text)
{
    State& state = Input();
    std::lock_guard guard(state.lock);
    if ((state.keys[SCAN_ALT] && !HasCtrl(state)) || std::exchange(state.typedControl, false))
        return;     // went out with its key
    for (; *text; ++text)
        PostMessage(window, WM_CHAR, *text, static_cast<LPARAM>(state.lastKeyData));
}

void WinMouseMoveMessage(HWND window, int x, int y)
{
    WPARAM flags = 0;
    {
        State& state = Input();
        std::lock_guard guard(state.lock);
        state.position = {x, y};
        state.under = window;
        flags = MouseFlags(state);
    }
    PostOfMouse({window, WM_MOUSEMOVE, flags, MakeLParam(x, y)});
}

namespace
{
MSG ButtonMessage(HWND window, WinInject::Button which, bool down, uint32_t when)
{
    const bool wantsDoubles = GetClassLongPtr(window, GCL_STYLE) & CS_DBLCLKS;
    State& state = Input();
    std::lock_guard guard(state.lock);
    const int button = static_cast<int>(which);
    const POINT place = state.position;

    bool isDouble = false;
    if (down)
    {
        isDouble = wantsDoubles && state.lastButton == button && when - state.lastPress <= DOUBLE_CLICK_MS &&
                   std::abs(place.x - state.lastPlace.x) <= DOUBLE_CLICK_DISTANCE &&
                   std::abs(place.y - state.lastPlace.y) <= DOUBLE_CLICK_DISTANCE;
        state.lastButton = isDouble ? -1 : button;     // a third press starts anew
        state.lastPress = when;
        state.lastPlace = place;
        state.buttons |= BUTTON_FLAG[button];
    }
    else
        state.buttons &= ~BUTTON_FLAG[button];

    // Of each button the release follows the press, and the double click the release.
    const UINT message = BUTTON_DOWN[button] + (isDouble ? 2 : down ? 0 : 1);
    const WPARAM extra = which == WinInject::Button::EXTRA_1 ? 1 : which == WinInject::Button::EXTRA_2 ? 2 : 0;
    return {window, message, MouseFlags(state) | extra << 16, MakeLParam(place.x, place.y)};
}
}

void WinMouseButtonMessage(HWND window, WinInject::Button which, bool down, uint32_t when)
{
    PostOfMouse(ButtonMessage(window, which, down, when));
}

void WinMouseWheelMessage(HWND window, int delta)
{
    MSG message = {window, WM_MOUSEWHEEL, static_cast<WPARAM>(static_cast<uint16_t>(delta)) << 16, 0};
    {
        State& state = Input();
        std::lock_guard guard(state.lock);
        POINT place = state.position;
        ClientToScreen(window, &place);
        message.wParam |= MouseFlags(state);
        message.lParam = MakeLParam(place.x, place.y);
    }
    PostOfMouse(message);
}

void WinMouseLeaveMessage(HWND window)
{
    State& state = Input();
    std::lock_guard guard(state.lock);
    state.under = 0;
    if (state.tracked != window)
        return;
    state.tracked = 0;
    PostMessage(window, WM_MOUSELEAVE, 0, 0);
}

BOOL TrackMouseEvent(TRACKMOUSEEVENT* request)
{
    const bool asks = request->dwFlags == TME_QUERY;
    if (!asks && (request->dwFlags != TME_LEAVE || !IsWindow(request->hwndTrack)))
        return FALSE;
    State& state = Input();
    std::lock_guard guard(state.lock);
    if (asks)
    {
        request->dwFlags = state.tracked ? TME_LEAVE : 0;
        request->hwndTrack = state.tracked;
        return TRUE;
    }
    // The window asks when it takes a move, and the mouse may have left behind that one.
    const bool isOver = state.under == request->hwndTrack;
    state.tracked = isOver ? request->hwndTrack : 0;
    return isOver || PostMessage(request->hwndTrack, WM_MOUSELEAVE, 0, 0);
}

void WinFocusMessages(HWND window, bool focused, bool isWithinProgram)
{
    if (!focused)
        WinMethodFocus(window, false);
    {
        // What is released elsewhere is never heard of, and a window may go while its keys are held.
        State& state = Input();
        std::lock_guard guard(state.lock);
        state.keys.reset();
        state.altOnly = false;
        if (!focused)
            state.buttons = 0;
    }
    if (focused)
    {
        if (!isWithinProgram)
            PostMessage(window, WM_ACTIVATEAPP, TRUE, 0);
        PostMessage(window, WM_ACTIVATE, 1, 0);
        PostMessage(window, WM_SETFOCUS, 0, 0);
        WinMethodFocus(window, true);
        return;
    }
    PostMessage(window, WM_KILLFOCUS, 0, 0);
    if (GetCapture() == window)
    {
        ReleaseCapture();
        PostMessage(window, WM_CAPTURECHANGED, 0, 0);
    }
    PostMessage(window, WM_ACTIVATE, 0, 0);
    if (!isWithinProgram)
        PostMessage(window, WM_ACTIVATEAPP, FALSE, 0);
}

namespace WinInject
{
void Key(HWND window, int scanCode, bool down)
{
    const int key = WinUsKeyFromScan(scanCode);
    WinKeyMessage(window, {scanCode, key, WinUsCharacter(key)}, down);
}
void Text(HWND window, const WCHAR* text)
{
    WinTextMessage(window, text);
}
void MouseMove(HWND window, int x, int y)
{
    WinMouseMoveMessage(window, x, y);
}
void MouseButton(HWND window, Button button, bool down)
{
    WinMouseButtonMessage(window, button, down, GetTickCount());
}
void MouseWheel(HWND window, int delta)
{
    WinMouseWheelMessage(window, delta);
}
void MouseLeave(HWND window)
{
    WinMouseLeaveMessage(window);
}
void Focus(HWND window, bool focused)
{
    WinFocusMessages(window, focused);
}
void Move(HWND window, int x, int y)
{
    WinMoved(window, x, y, WinReport::POST);
}
void Size(HWND window, int width, int height)
{
    WinSized(window, width, height, SIZE_RESTORED, WinReport::POST);
}
void Close(HWND window)
{
    PostMessage(window, WM_CLOSE, 0, 0);
}
}     // namespace WinInject
