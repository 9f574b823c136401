#include "Platform/Os/OsInput.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Lasting.h"
#include "Platform/Ime/ImeInput.h"
#include "Platform/Os/OsFpu.h"
#include "Win/UsKeys.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{
// ---------------------------------------------------------------------------------------- keys

constexpr uint32_t EXTENDED = 0x80000000;

struct KeyPair
{
    uint32_t virtualKey;     // of the US layout, with EXTENDED for extended keys
    uint32_t keyCode;
};

constexpr auto KeyPairs()
{
    constexpr KeyPair SINGLE[] = {
        {VK_MENU, KEY_ALT},
        {VK_CONTROL, KEY_CTRL},
        {VK_SHIFT, KEY_SHIFT},
        {VK_OEM_7, KEY_APOSTROPHE},
        {VK_OEM_5, KEY_BACKSLASH},
        {VK_OEM_102, KEY_BESIDE_SHIFT},
        {VK_CAPITAL, KEY_CAPS_LOCK},
        {VK_OEM_COMMA, KEY_COMMA},
        {VK_OEM_MINUS, KEY_MINUS},
        {VK_OEM_PLUS, KEY_EQUALS},
        {VK_ESCAPE, KEY_ESCAPE},
        {VK_OEM_4, KEY_LEFT_BRACKET},
        {EXTENDED | VK_NUMLOCK, KEY_NUM_LOCK},
        {VK_OEM_PERIOD, KEY_PERIOD},
        {VK_OEM_6, KEY_RIGHT_BRACKET},
        {VK_OEM_1, KEY_SEMICOLON},
        {VK_OEM_2, KEY_SLASH},
        {VK_SNAPSHOT, KEY_PRINT_SCREEN},
        {VK_OEM_3, KEY_GRAVE},
        {VK_BACK, KEY_BACKSPACE},
        {EXTENDED | VK_DELETE, KEY_DELETE},
        {VK_RETURN, KEY_ENTER},
        {VK_SPACE, KEY_SPACE},
        {VK_TAB, KEY_TAB},
        {EXTENDED | VK_END, KEY_END},
        {EXTENDED | VK_HOME, KEY_HOME},
        {EXTENDED | VK_INSERT, KEY_INSERT},
        {EXTENDED | VK_NEXT, KEY_PAGE_DOWN},
        {EXTENDED | VK_PRIOR, KEY_PAGE_UP},
        {EXTENDED | VK_DOWN, KEY_DOWN},
        {EXTENDED | VK_LEFT, KEY_LEFT},
        {EXTENDED | VK_RIGHT, KEY_RIGHT},
        {EXTENDED | VK_UP, KEY_UP},
        // The numeric pad gives other virtual keys with Num Lock than without.
        {VK_ADD, KEY_PAD_ADD},
        {VK_DELETE, KEY_PAD_DECIMAL},
        {VK_DECIMAL, KEY_PAD_DECIMAL},
        {EXTENDED | VK_OEM_2, KEY_PAD_DIVIDE},
        {VK_MULTIPLY, KEY_PAD_MULTIPLY},
        {VK_INSERT, KEY_PAD_0},
        {VK_END, KEY_PAD_0 + 1},
        {VK_DOWN, KEY_PAD_0 + 2},
        {VK_NEXT, KEY_PAD_0 + 3},
        {VK_LEFT, KEY_PAD_0 + 4},
        {VK_CLEAR, KEY_PAD_0 + 5},
        {VK_RIGHT, KEY_PAD_0 + 6},
        {VK_HOME, KEY_PAD_0 + 7},
        {VK_UP, KEY_PAD_0 + 8},
        {VK_PRIOR, KEY_PAD_0 + 9},
        {EXTENDED | VK_RETURN, KEY_PAD_ENTER},
        {VK_SUBTRACT, KEY_PAD_SUBTRACT},
        {VK_KANA, KEY_KANA},
        {VK_KANJI, KEY_KANJI},
        {EXTENDED | VK_MENU, KEY_RIGHT_ALT},
        {EXTENDED | VK_CONTROL, KEY_RIGHT_CTRL},
    };
    constexpr KeyPair ROWS[] = {{'A', KEY_A}, {'0', KEY_0}, {VK_F1, KEY_F1}, {VK_NUMPAD0, KEY_PAD_0}};
    constexpr uint32_t ROW_LENGTHS[] = {26, 10, 12, 10};

    std::array<KeyPair, std::size(SINGLE) + 26 + 10 + 12 + 10> pairs = {};
    size_t count = 0;
    for (const KeyPair& pair : SINGLE)
        pairs[count++] = pair;
    for (size_t row = 0; row < std::size(ROWS); ++row)
        for (uint32_t i = 0; i < ROW_LENGTHS[row]; ++i)
            pairs[count++] = {ROWS[row].virtualKey + i, ROWS[row].keyCode + i};
    return pairs;
}

constexpr auto SortedBy(uint32_t KeyPair::*field)
{
    auto pairs = KeyPairs();
    std::ranges::sort(pairs, {}, field);
    return pairs;
}
constexpr auto BY_VIRTUAL_KEY = SortedBy(&KeyPair::virtualKey);
constexpr auto BY_KEY_CODE = SortedBy(&KeyPair::keyCode);
static_assert(BY_VIRTUAL_KEY.size() == 112);

// By its place on the keyboard, so that the layout makes no difference.
uint32_t KeyCodeOf(WPARAM virtualKey, LPARAM keyData)
{
    if (virtualKey == VK_SNAPSHOT)
        return KEY_PRINT_SCREEN;
    const uint32_t data = static_cast<uint32_t>(keyData);
    const auto usKey = static_cast<uint32_t>(WinUsKeyFromScan(data >> 16 & 0xFF));
    const uint32_t wanted = data & KEY_EXTENDED ? usKey | EXTENDED : usKey;
    const auto found = std::ranges::lower_bound(BY_VIRTUAL_KEY, wanted, {}, &KeyPair::virtualKey);
    return found != BY_VIRTUAL_KEY.end() && found->virtualKey == wanted ? found->keyCode : uint32_t{KEY_UNKNOWN};
}

// 0 for a code without a key.
uint32_t VirtualKeyOf(uint32_t keyCode)
{
    const auto found = std::ranges::lower_bound(BY_KEY_CODE, keyCode, {}, &KeyPair::keyCode);
    return found != BY_KEY_CODE.end() && found->keyCode == keyCode ? found->virtualKey & ~EXTENDED : 0;
}

// ---------------------------------------------------------------------------------------- the queue

constexpr uint32_t NO_CLOSE = 0xFFFFFFFF;

struct OsInputQueue
{
    Array<OsInputEntry> entries = Array<OsInputEntry>(ArrayStep{4096 / sizeof(OsInputEntry)});
    uint32_t read = 0;               // entries taken
    uint32_t close = NO_CLOSE;       // where a close message waits
    uint32_t remembered[2] = {};     // how many there were at the last two compactions
    uint32_t newest = 0;             // which of them is the later

    void Add(const OsInputEntry& entry)
    {
        if (entry.message == WM_CLOSE)
            close = static_cast<uint32_t>(entries.Count());
        entries.Add(entry);
    }

    bool Take(OsInputEntry* entry)
    {
        if (read >= entries.Count())
            return false;
        *entry = entries[read++];
        if (read == entries.Count())
            Reset();
        return true;
    }

    // Whether anything waits that may change a text field, once somebody hears of it.
    bool HoldsEdits() const
    {
        return std::ranges::any_of(std::span(entries).subspan(read),
                                   [](const OsInputEntry& entry)
                                   {
                                       return entry.message == WM_CHAR || entry.message == WM_LBUTTONDOWN ||
                                              (entry.message == WM_KEYDOWN && entry.first != VK_PROCESSKEY);
                                   });
    }

    bool HoldsMove() const
    {
        return std::ranges::any_of(std::span(entries).subspan(read),
                                   [](const OsInputEntry& entry) { return entry.message == WM_MOUSEMOVE; });
    }

    void Reset()
    {
        entries.Clear();
        read = 0;
        close = NO_CLOSE;
        remembered[0] = remembered[1] = 0;
    }

    // True when a close message was dropped that nobody had taken.
    bool Compact();
};

bool OsInputQueue::Compact()
{
    newest ^= 1;
    const uint32_t drop = std::max(read, remembered[newest]);
    remembered[newest] = static_cast<uint32_t>(entries.Count());
    if (drop == 0)
        return false;

    const bool lostClose = close != NO_CLOSE && close >= read && close < drop;
    for (uint32_t i = read; i < drop; ++i)
        MemFree(entries[i].attached);
    entries.Remove(0, drop);
    read -= std::min(read, drop);
    for (uint32_t& count : remembered)
        count -= std::min(count, drop);
    if (close != NO_CLOSE)
        close = close < drop ? NO_CLOSE : close - drop;
    return lostClose;
}

constinit Lasting<OsInputQueue> s_queue;

// ---------------------------------------------------------------------------------------- the mouse

struct Mouse
{
    uint32_t held = 0;     // one bit a button
    bool locked = false;
    bool losesFocus = false;     // with what is being read
    int32_t wheelRest = 0;       // that is no whole notch yet
    POINT from = {};             // while it is locked: where the next movement begins, mostly the centre
    POINT saved = {};            // where the cursor was before
};
constinit Mouse s_mouse;

POINT PlaceOf(LPARAM parameter)
{
    return {LoShort(static_cast<uintptr_t>(parameter)), HiShort(static_cast<uintptr_t>(parameter))};
}

OsMouseButton ButtonOf(const OsInputEntry& entry)
{
    if (entry.message >= WM_XBUTTONDOWN)
        return HiShort(entry.first) == 1 ? OsMouseButton::EXTRA_1 : OsMouseButton::EXTRA_2;
    if (entry.message >= WM_MBUTTONDOWN)
        return OsMouseButton::MIDDLE;
    return entry.message >= WM_RBUTTONDOWN ? OsMouseButton::RIGHT : OsMouseButton::LEFT;
}

// Another program may hear of their end. Some systems leave this one the capture all the same, or tell nothing.
void ForgetButtons(HWND window)
{
    if (!s_mouse.held)
        return;
    ReleaseCapture();
    PostMessage(window, WM_CAPTURECHANGED, 0, 0);
}

bool IsButton(UINT message)
{
    return message >= WM_LBUTTONDOWN && message <= WM_XBUTTONDBLCLK && message != WM_MOUSEWHEEL;
}

bool IsRelease(UINT message)
{
    return message == WM_LBUTTONUP || message == WM_RBUTTONUP || message == WM_MBUTTONUP || message == WM_XBUTTONUP;
}

// Some systems tell that another program got the focus before they hand out the presses that came earlier, and bring this one
// back for them. Where these end, they tell only the other one.
bool IsPressBeforeLoss(const OsInputEntry& entry)
{
    s_mouse.losesFocus |= entry.message == WM_KILLFOCUS;
    return s_mouse.losesFocus && IsButton(entry.message) && !IsRelease(entry.message);
}

bool TranslateButton(const OsInputEntry& entry, OsInputRecord* record)
{
    const bool up = IsRelease(entry.message);
    const bool twice = entry.message == WM_LBUTTONDBLCLK || entry.message == WM_RBUTTONDBLCLK ||
                       entry.message == WM_MBUTTONDBLCLK || entry.message == WM_XBUTTONDBLCLK;
    const uint32_t button = static_cast<uint32_t>(ButtonOf(entry));
    const POINT place = PlaceOf(entry.second);
    *record = {up ? OsInputKind::MOUSE_UP : OsInputKind::MOUSE_DOWN, place.x, place.y, button, twice, nullptr};

    if (!up)
    {
        if (s_mouse.held == 0)
            SetCapture(entry.window);
        s_mouse.held |= 1u << button;
        return true;
    }
    s_mouse.held &= ~(1u << button);
    if (s_mouse.held == 0)
        ReleaseCapture();
    return true;
}

// Some systems agree also when the mouse has left already, and then never tell of it: so they are asked what they do.
void AskForLeave(HWND window)
{
    TRACKMOUSEEVENT request = {sizeof(request), TME_QUERY, nullptr, 0};
    if (TrackMouseEvent(&request) && request.hwndTrack == window)
        return;
    request = {sizeof(request), TME_LEAVE, window, 0};
    TrackMouseEvent(&request);
}

bool TranslateMove(const OsInputEntry& entry, OsInputRecord* record)
{
    AskForLeave(entry.window);
    POINT place = PlaceOf(entry.second);
    if (s_mouse.locked)
    {
        // A minimised window is far off the screen, and what was moved before would be by as much.
        if (IsIconic(entry.window) || !ClientToScreen(entry.window, &place))
            return false;
        // A fast mouse moves several times before anybody looks, and goes on from where it was.
        const POINT from = std::exchange(s_mouse.from, place);
        place = {place.x - from.x, place.y - from.y};
        if (!s_queue->HoldsMove())
            OsInputCentreCursor(&s_mouse.from);
    }
    *record = {OsInputKind::MOUSE_MOVE, place.x, place.y, 0, 0, nullptr};
    return true;
}

// Touchpads and smooth wheels tell of small parts of a notch. Whoever scrolls or zooms takes whole ones.
bool TranslateWheel(const OsInputEntry& entry, OsInputRecord* record)
{
    constexpr int32_t NOTCH = 120;
    const int32_t delta = HiShort(entry.first);
    int32_t& rest = s_mouse.wheelRest;
    const int32_t turned = (rest < 0) == (delta < 0) ? rest + delta : delta;     // what was begun the other way is over
    rest = turned % NOTCH;
    POINT place = PlaceOf(entry.second);
    if (turned == rest || !ScreenToClient(entry.window, &place))
        return false;
    *record = {OsInputKind::MOUSE_WHEEL, place.x, place.y, static_cast<uint32_t>(turned - rest), 0, nullptr};
    return true;
}

// ---------------------------------------------------------------------------------------- keys and characters

uint32_t RepeatFlag(LPARAM keyData)
{
    return static_cast<uint32_t>(keyData) & KEY_WAS_DOWN ? OS_INPUT_REPEATED : 0;
}

bool TranslateCharacter(const OsInputEntry& entry, OsInputKind kind, OsInputRecord* record)
{
    const uint32_t character = entry.first & 0xFFFF;
    if (character < ' ' || character == 127)
        return false;
    *record = {kind, 0, 0, character, RepeatFlag(entry.second), nullptr};
    return true;
}

constexpr uint32_t MODIFIERS[] = {KEY_ALT, KEY_CTRL, KEY_SHIFT};
uint32_t s_heldModifiers = 0;     // one bit a key, as records have told
bool s_isSystemKey = false;       // the last one: Alt was held, and wrote nothing

bool TranslateKey(const OsInputEntry& entry, OsInputRecord* record)
{
    if (entry.first == VK_PROCESSKEY)
        return false;
    const uint32_t keyCode = KeyCodeOf(entry.first, entry.second);
    s_isSystemKey = entry.message == WM_SYSKEYDOWN || entry.message == WM_SYSKEYUP;
    // Alt+Enter and Alt+F4 mean something to the system.
    if (entry.message == WM_SYSKEYDOWN && (keyCode == KEY_ENTER || keyCode == KEY_F1 + 3))
        return false;
    const bool down = entry.message == WM_KEYDOWN || entry.message == WM_SYSKEYDOWN;
    *record = {down ? OsInputKind::KEY_DOWN : OsInputKind::KEY_UP, 0, 0, keyCode, RepeatFlag(entry.second), nullptr};
    if (std::ranges::find(MODIFIERS, keyCode) != std::end(MODIFIERS))
        s_heldModifiers = (s_heldModifiers & ~(1u << keyCode)) | static_cast<uint32_t>(down) << keyCode;
    return true;
}

// Whoever comes back with Alt+Tab lets go of Alt while the desktop has the keys. Some systems send nothing then, and
// only know it. They are asked once all messages are translated that they have sent.
bool ReleaseModifier(OsInputRecord* record)
{
    for (const uint32_t key : MODIFIERS)
        if (s_heldModifiers >> key & 1 && GetKeyState(static_cast<int>(VirtualKeyOf(key))) >= 0)
        {
            s_heldModifiers &= ~(1u << key);
            *record = {OsInputKind::KEY_UP, 0, 0, key, 0, nullptr};
            return true;
        }
    return false;
}

bool TranslateDeviceChange(const OsInputEntry& entry, OsInputRecord* record)
{
    constexpr WPARAM DEVICE_ARRIVED = 0x8000;
    constexpr WPARAM DEVICE_REMOVED = 0x8004;
    *record = {OsInputKind::DEVICE_CHANGE, 0, 0, entry.first == DEVICE_ARRIVED, 0, nullptr};
    return entry.first == DEVICE_ARRIVED || entry.first == DEVICE_REMOVED;
}

// Messages that the input-method module posts for itself.
constexpr UINT IME_OWN_MESSAGE = 0x8002;     // translated like those of the system
constexpr UINT IME_CHARACTER_MESSAGE = 0x8003;
constexpr UINT FIRST_IME_MESSAGE = 0x8004;
constexpr UINT LAST_IME_MESSAGE = 0x800A;
}     // namespace

LRESULT OsInputWndProc(HWND window, UINT message, WPARAM first, LPARAM second)
{
    OsInputEntry entry = {window, message, first, second, nullptr};
    const LRESULT result = ImeWndProcHook(&entry);
    s_queue->Add(entry);
    return result;
}

bool OsInputPostEntry(const OsInputEntry& entry)
{
    s_queue->Add(entry);
    return true;
}

bool OsInputPumpMessage(bool* quit)
{
    MSG message;
    if (!ImePeekMessage(&message))
        return false;
    // An input method composes into the field as it is now. What a held key repeats meanwhile is forgotten, or it would go
    // on after its end, and hold up what comes behind.
    if (ImeEditsField(message) && s_queue->HoldsEdits())
        return message.message == WM_KEYDOWN && message.lParam & KEY_WAS_DOWN &&
               PeekMessage(&message, 0, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE);
    bool suppress;
    *quit = !ImeGetMessage(&message, &suppress);
    if (suppress)
        return true;
    const uint32_t precision = OsFpuGetPrecision();
    TranslateMessage(&message);
    DispatchMessage(&message);
    OsFpuSetPrecision(precision);
    return true;
}

bool OsInputGetRecord(OsInputRecord* record)
{
    if (!ED_CHECK(record))
        return false;
    OsInputEntry entry;
    while (s_queue->Take(&entry))
        if (!IsPressBeforeLoss(entry) && OsInputTranslate(entry, record))
            return true;
    s_mouse.losesFocus = false;
    return ReleaseModifier(record);
}

bool OsInputTranslate(const OsInputEntry& entry, OsInputRecord* record)
{
    const POINT place = PlaceOf(entry.second);
    *record = {};
    const auto plain = [&](OsInputKind kind, int32_t x = 0, int32_t y = 0, uint32_t first = 0)
    {
        *record = {kind, x, y, first, 0, nullptr};
        return true;
    };
    switch (entry.message)
    {
    case WM_MOVE:
        return plain(OsInputKind::WINDOW_MOVED, place.x, place.y);
    case WM_SIZE:
        return plain(OsInputKind::WINDOW_SIZE, place.x, place.y);
    case WM_ACTIVATE:
        return plain(OsInputKind::WINDOW_ACTIVATION, 0, 0, (entry.first & 0xFFFF) != 0);
    case WM_ACTIVATEAPP:
        if (!entry.first)     // a full screen may go without losing the keys
            ForgetButtons(entry.window);
        return plain(OsInputKind::APP_ACTIVATION, 0, 0, static_cast<uint32_t>(entry.first));
    case WM_TIMER:
        return plain(OsInputKind::TIMER);
    case WM_SETFOCUS:
        ImeOnSetFocus(entry.window);
        return plain(OsInputKind::FOCUS_GAINED);
    case WM_KILLFOCUS:
        s_heldModifiers = 0;
        ForgetButtons(entry.window);
        ImeOnKillFocus(entry.window);
        return plain(OsInputKind::FOCUS_LOST);
    case WM_CLOSE:
        DestroyWindow(entry.window);
        return false;
    case WM_CHAR:
        return TranslateCharacter(entry, OsInputKind::CHARACTER, record);
    case IME_CHARACTER_MESSAGE:
        return TranslateCharacter(entry, OsInputKind::IME_CHARACTER, record);
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        return TranslateKey(entry, record);
    case WM_CAPTURECHANGED:
        // The system also tells of a capture that ended with a release, and the next press may have come before that.
        if (GetCapture() == entry.window)
            return false;
        return std::exchange(s_mouse.held, 0) != 0 && plain(OsInputKind::CAPTURE_LOST);
    case WM_MOUSEMOVE:
        return TranslateMove(entry, record);
    case WM_MOUSELEAVE:
        return plain(OsInputKind::MOUSE_LEFT_WINDOW);
    case WM_MOUSEWHEEL:
        return TranslateWheel(entry, record);
    case WM_DEVICECHANGE:
        return TranslateDeviceChange(entry, record);
    case OS_INPUT_DRIVER_ERROR:
        return plain(OsInputKind::DRIVER_ERROR);
    case OS_INPUT_DEVICE_RESET:
        return plain(OsInputKind::DEVICE_RESET);
    case WM_INPUTLANGCHANGE:
    case WM_IME_STARTCOMPOSITION:
    case WM_IME_ENDCOMPOSITION:
    case WM_IME_COMPOSITION:
    case WM_IME_SETCONTEXT:
    case WM_IME_NOTIFY:
    case IME_OWN_MESSAGE:
        return ImeTranslate(entry, record);
    }
    if (IsButton(entry.message))
        return TranslateButton(entry, record);
    return entry.message >= FIRST_IME_MESSAGE && entry.message <= LAST_IME_MESSAGE &&
           ImeTranslatePrivate(entry, record);
}

void OsInputCompact(HWND window)
{
    if (s_queue->Compact())
        DestroyWindow(window);
}

bool OsInputIsKeyDown(uint32_t keyCode)
{
    const bool known = keyCode == KEY_ALT || keyCode == KEY_CTRL || keyCode == KEY_SHIFT || keyCode == KEY_SPACE ||
                       keyCode == KEY_RIGHT;
    return ED_CHECK(known) && GetAsyncKeyState(static_cast<int>(VirtualKeyOf(keyCode))) < 0;
}

bool OsInputIsShiftDown(uint32_t keyCode)
{
    return ED_CHECK(keyCode == KEY_SHIFT) && GetKeyState(VK_SHIFT) < 0;
}

bool OsInputIsCommand(uint32_t keyCode)
{
    if (!ED_CHECK(keyCode == KEY_ALT || keyCode == KEY_CTRL))
        return false;
    const bool hasAlt = GetKeyState(VK_MENU) < 0;
    return keyCode == KEY_ALT ? hasAlt && s_isSystemKey : !hasAlt && GetKeyState(VK_CONTROL) < 0;
}

bool OsInputIsCapsLockOn(uint32_t keyCode)
{
    return ED_CHECK(keyCode == KEY_CAPS_LOCK) && GetKeyState(VK_CAPITAL) & 1;
}

char16_t OsInputKeyCodeToChar(uint32_t keyCode)
{
    const uint32_t usKey = VirtualKeyOf(keyCode);
    if (!usKey)
        return 0;
    const HKL layout = GetKeyboardLayout(0);
    const UINT scanCode = WinUsScanFromKey(static_cast<int>(usKey)) & 0xFF;
    const UINT virtualKey = MapVirtualKeyExW(scanCode, MAPVK_VSC_TO_VK, layout);
    return static_cast<char16_t>(MapVirtualKeyExW(virtualKey, MAPVK_VK_TO_CHAR, layout));
}

bool OsInputLockCursor()
{
    if (s_mouse.locked)
        return true;
    if (!GetCursorPos(&s_mouse.saved) || !OsInputCentreCursor(&s_mouse.from))
        return false;
    ShowCursor(FALSE);
    s_mouse.locked = true;
    return true;
}

void OsInputUnlockCursor()
{
    if (!s_mouse.locked)
        return;
    SetCursorPos(s_mouse.saved.x, s_mouse.saved.y);
    s_mouse.locked = false;
    ShowCursor(TRUE);
}

bool OsInputCentreCursor(POINT* centre)
{
    RECT clip;
    if (!GetClipCursor(&clip))
        return false;
    *centre = {(clip.left + clip.right) / 2, (clip.top + clip.bottom) / 2};
    // The middle of several screens may lie on none of them: the cursor goes to the nearest place.
    return SetCursorPos(centre->x, centre->y) && GetCursorPos(centre);
}

void OsInputPressPageDown()
{
    ImePressPageDown();
}
void OsInputPressPageUp()
{
    ImePressPageUp();
}
void OsInputSetImeText(const char16_t* text, uint32_t count)
{
    ImeSetFocusedText(text, count);
}
void OsInputSetImeSelection(uint32_t caret, uint32_t start, uint32_t end)
{
    ImeSetSelection(caret, start, end);
}
void OsInputSetImeExtent(int32_t left, int32_t top, int32_t right, int32_t bottom)
{
    ImeSetTextExtent(left, top, right, bottom);
}
