// Keyboard and mouse: window messages come in, input records go out.
//
// Game thread only. Window procedures hand every message to OsInputWndProc; once a frame the event system pumps the
// messages and takes the records, and the device layer compacts the queue.
#pragma once

#include "Win/Types.h"

// Physical keys, the same under every keyboard layout. Letters and digits are their own capital characters.
enum KeyCode : uint32_t
{
    KEY_ALT = 0,
    KEY_CTRL = 1,
    KEY_SHIFT = 2,
    KEY_APOSTROPHE = 3,
    KEY_BACKSLASH = 4,
    KEY_CAPS_LOCK = 5,
    KEY_COMMA = 6,
    KEY_MINUS = 7,
    KEY_EQUALS = 8,
    KEY_ESCAPE = 9,
    KEY_LEFT_BRACKET = 10,
    KEY_NUM_LOCK = 11,
    KEY_PERIOD = 12,
    KEY_RIGHT_BRACKET = 13,
    KEY_SEMICOLON = 14,
    KEY_SLASH = 15,
    KEY_PRINT_SCREEN = 16,
    KEY_GRAVE = 17,
    KEY_BACKSPACE = 18,
    KEY_DELETE = 19,
    KEY_ENTER = 20,
    KEY_SPACE = 21,
    KEY_TAB = 22,
    KEY_END = 23,
    KEY_HOME = 24,
    KEY_INSERT = 25,
    KEY_PAGE_DOWN = 26,
    KEY_PAGE_UP = 27,
    KEY_DOWN = 28,
    KEY_LEFT = 29,
    KEY_RIGHT = 30,
    KEY_UP = 31,
    KEY_F1 = 32,               // to KEY_F1 + 11
    KEY_BESIDE_SHIFT = 44,     // the left one, where the US keyboard has no key
    KEY_0 = '0',
    KEY_A = 'A',
    KEY_PAD_ADD = 91,
    KEY_PAD_DECIMAL = 92,
    KEY_PAD_DIVIDE = 93,
    KEY_PAD_MULTIPLY = 94,
    KEY_PAD_0 = 95,     // to KEY_PAD_0 + 9, the same with and without Num Lock
    KEY_PAD_ENTER = 105,
    KEY_PAD_SUBTRACT = 106,
    KEY_KANA = 112,
    KEY_KANJI = 113,
    KEY_RIGHT_ALT = 114,
    KEY_RIGHT_CTRL = 115,
    KEY_UNKNOWN = 116,
    KEY_CODES = 117
};

enum class OsInputKind : uint32_t
{
    CHARACTER = 0,
    DEVICE_CHANGE = 1,
    DRIVER_ERROR = 2,
    DEVICE_RESET = 3,
    IME_CANDIDATES_CHANGED = 4,
    IME_CANDIDATES_OPENED = 5,
    IME_CANDIDATES_CLOSED = 6,
    IME_CHARACTER = 7,
    IME_STATE = 8,
    IME_READING = 9,
    IME_READING_CLOSED = 10,
    IME_SELECTION = 11,
    IME_COMPOSITION = 12,
    KEY_DOWN = 13,
    KEY_UP = 14,
    FOCUS_LOST = 15,
    MOUSE_DOWN = 16,
    MOUSE_LEFT_WINDOW = 17,
    MOUSE_MOVE = 18,
    MOUSE_UP = 19,
    CAPTURE_LOST = 20,
    MOUSE_WHEEL = 21,
    WINDOW_MOVED = 22,
    APP_ACTIVATION = 23,
    WINDOW_ACTIVATION = 24,
    FOCUS_GAINED = 25,
    WINDOW_SIZE = 26,
    TIMER = 27,
};

enum class OsMouseButton : uint32_t
{
    LEFT,
    MIDDLE,
    RIGHT,
    EXTRA_1,
    EXTRA_2
};

constexpr uint32_t OS_INPUT_REPEATED = 0x4000;     // the key was already down

struct OsInputRecord
{
    OsInputKind kind;
    int32_t x;     // client position, or the movement while the cursor is locked
    int32_t y;
    uint32_t first;     // key code, character, button, wheel delta or flag
    uint32_t second;
    void* attached;     // from the input-method module, allocated with MemAlloc: the taker frees it
};

// A message as it waits in the queue.
struct OsInputEntry
{
    HWND window;
    UINT message;
    WPARAM first;
    LPARAM second;
    void* attached;
};

// The device layer hands these to OsInputWndProc.
constexpr UINT OS_INPUT_DRIVER_ERROR = 0x8000;
constexpr UINT OS_INPUT_DEVICE_RESET = 0x8001;

// 1: the message must not go on to the system's default processing.
LRESULT OsInputWndProc(HWND window, UINT message, WPARAM first, LPARAM second);
bool OsInputPostEntry(const OsInputEntry& entry);

// Takes and dispatches one message; false when none waits.
bool OsInputPumpMessage(bool* quit);

bool OsInputGetRecord(OsInputRecord* record);                                // false when the queue holds none
bool OsInputTranslate(const OsInputEntry& entry, OsInputRecord* record);     // false when the entry gives none

// Drops what was taken, and what nobody took for two frames. Once a frame.
void OsInputCompact(HWND window);

bool OsInputIsKeyDown(uint32_t keyCode);     // now; only Alt, Ctrl, Shift, Space and Right

// When the message came that is being handled, however long ago that was: for those who translate each as it comes.
bool OsInputIsShiftDown(uint32_t keyCode);
bool OsInputIsCommand(uint32_t keyCode);     // whether Alt or Ctrl alone makes a command of the key; AltGr writes

bool OsInputIsCapsLockOn(uint32_t keyCode);
char16_t OsInputKeyCodeToChar(uint32_t keyCode);     // unshifted, in the current layout; 0 for none

// Hides the cursor and keeps it in place: moves then report how far the mouse went.
bool OsInputLockCursor();
void OsInputUnlockCursor();
bool OsInputCentreCursor(POINT* centre);

// For the focused text field, to the input-method module.
void OsInputPressPageDown();
void OsInputPressPageUp();
void OsInputSetImeText(const char16_t* text, uint32_t count);     // the count includes the terminator
void OsInputSetImeSelection(uint32_t caret, uint32_t start, uint32_t end);
void OsInputSetImeExtent(int32_t left, int32_t top, int32_t right, int32_t bottom);
