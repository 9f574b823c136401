#include "Platform/Evt/EvtOs.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Platform/Evt/EvtQueue.h"
#include "Platform/Evt/EvtRecall.h"

#include <bitset>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

namespace
{
constexpr uint32_t BUTTONS = 5;
constexpr uint32_t MODIFIER_KEYS = 3;     // the first key codes
constexpr uint32_t MOVE_BUTTON = 5;       // moves name no button

using Keys = std::bitset<KEY_CODES>;

struct Place
{
    float x = 0.0f;
    float y = 0.0f;
    bool operator==(const Place&) const = default;
};

// What the game was told by events that are posted, not all of them dispatched yet.
struct Posted
{
    Keys keys;
    uint32_t buttons = 0;
    uint32_t lookButtons = 0;     // those that keep the mouse-look on
    Place place;
    EvtPair window = {};
    EvtEditState edit = {};
};

// What it was told by dispatched ones.
struct Told
{
    Keys keys;
    uint32_t modifiers = 0;
    uint32_t buttons = 0;
    Place place;
    EvtPair window = {};
};

Posted s_posted;
Told s_told;
EvtQueue* s_queue = nullptr;     // of the interactive context
void (*s_goOn)() = nullptr;      // while messages are pumped

void Post(EvtType type, const void* payload = nullptr, uint32_t size = 0, const void* extra = nullptr,
          uint32_t extraSize = 0)
{
    s_queue->Post(type, payload, size, extra, extraSize);
}

template <typename Payload>
void PostPayload(EvtType type, const Payload& payload)
{
    Post(type, &payload, sizeof(payload));
}

// ---------------------------------------------------------------------------------------- keys

// One bit a key. Many keyboards write letters with the right Alt, which some systems report as Ctrl and that key: with Ctrl
// alone the letters would be commands.
uint32_t HeldModifiers()
{
    uint32_t held = 0;
    for (uint32_t key = 0; key < MODIFIER_KEYS; ++key)
        held |= static_cast<uint32_t>(s_posted.keys[key]) << key;
    return s_posted.keys[KEY_CTRL] && s_posted.keys[KEY_RIGHT_ALT] ? held | 1u << KEY_ALT : held;
}

void KeyDown(uint32_t key, uint32_t repeat)
{
    s_posted.keys[key] = true;
    PostPayload(EvtType::KEY_DOWN, EvtKey{key, repeat, HeldModifiers()});
}

void KeyUp(uint32_t key, uint32_t repeat)
{
    if (!s_posted.keys[key])
    {
        if (key != KEY_PRINT_SCREEN)     // the one key that the system reports only when it is released
            return;
        KeyDown(key, 0);
    }
    s_posted.keys[key] = false;
    PostPayload(EvtType::KEY_UP, EvtKey{key, repeat, HeldModifiers()});
}

// What is released in other windows is never heard of.
void ReleaseAllKeys()
{
    for (uint32_t key = 0; key < KEY_CODES; ++key)
        if (s_posted.keys[key])
            PostPayload(EvtType::KEY_UP, EvtKey{key, 0, 0});
    s_posted.keys.reset();
}

// ---------------------------------------------------------------------------------------- mouse

Place PlaceOf(const OsInputRecord& record)
{
    const EvtPair& window = s_posted.window;
    if (!window.a || !window.b)
        return {};
    return {static_cast<float>(record.x) / static_cast<float>(window.a),
            1.0f - static_cast<float>(record.y) / static_cast<float>(window.b)};
}

void PostMouse(EvtType type, uint32_t button, uint32_t second, const Place& place)
{
    PostPayload(type, EvtMouse{button, second, place.x, place.y, s_posted.buttons, HeldModifiers()});
}

void EndMouseLook()
{
    OsInputUnlockCursor();
    s_posted.lookButtons = 0;
    PostPayload(EvtType::MOUSE_LOOK, EvtNumber{1});
}

void MouseDown(const OsInputRecord& record)
{
    const uint32_t bit = 1u << record.first;
    if (s_posted.buttons & bit)
        return;
    // During mouse-look the cursor is nowhere, so that the press hits nothing.
    if (s_posted.lookButtons)
        s_posted.place.x = std::numeric_limits<float>::infinity();
    else
        s_posted.place = PlaceOf(record);
    s_posted.buttons |= bit;
    PostMouse(EvtType::MOUSE_DOWN, record.first, record.second, s_posted.place);
}

void MouseUp(const OsInputRecord& record)
{
    const uint32_t bit = 1u << record.first;
    if (!(s_posted.buttons & bit))
        return;
    if (s_posted.lookButtons & bit)
    {
        s_posted.lookButtons &= ~bit;
        if (s_posted.lookButtons)
            PostPayload(EvtType::MOUSE_LOOK, EvtNumber{1});
        else
            EndMouseLook();
    }
    else
        s_posted.place = PlaceOf(record);
    s_posted.buttons &= ~bit;
    PostMouse(EvtType::MOUSE_UP, record.first, 0, s_posted.place);
}

void CaptureLost()
{
    if (s_posted.lookButtons)
        EndMouseLook();
    const uint32_t held = s_posted.buttons;
    s_posted.buttons = 0;
    for (uint32_t button = 0; button < BUTTONS; ++button)
        if (held & 1u << button)
            PostMouse(EvtType::MOUSE_UP, button, EVT_MOUSE_TAKEN_AWAY, s_posted.place);
}

void MouseMove(const OsInputRecord& record)
{
    const Place place = PlaceOf(record);
    if (s_posted.lookButtons)
    {
        const EvtPair& window = s_posted.window;
        const bool sized = window.a && window.b;
        const Place movement = {sized ? static_cast<float>(record.x) / static_cast<float>(window.a) : 0.0f,
                                sized ? -static_cast<float>(record.y) / static_cast<float>(window.b) : 0.0f};
        PostMouse(EvtType::MOUSE_LOOK_MOVE, MOVE_BUTTON, 0, movement);
        return;
    }
    if (place == s_posted.place)
        return;
    s_posted.place = place;
    PostMouse(EvtType::MOUSE_MOVE, MOVE_BUTTON, 0, place);
}

void MouseWheel(const OsInputRecord& record)
{
    if (s_posted.lookButtons)
        return;
    s_posted.place = PlaceOf(record);
    PostMouse(EvtType::MOUSE_WHEEL, record.first, 0, s_posted.place);
}

// ---------------------------------------------------------------------------------------- input methods

// A block of words that tells in some of them how many bytes follow it.
void PostBlock(EvtType type, void* block, uint32_t words, uint32_t bytesBehind)
{
    const auto* bytes = static_cast<const uint8_t*>(block);
    Post(type, bytes, words * 4, bytes + words * 4, bytesBehind);
    MemFree(block);
}

uint32_t Word(const void* block, uint32_t index)
{
    uint32_t word;
    std::memcpy(&word, static_cast<const uint8_t*>(block) + index * 4, sizeof(word));
    return word;
}

// A composition's event has a word more than its block: how many bytes follow in all.
void PostComposition(void* block)
{
    constexpr uint32_t WORDS = 8;
    uint32_t payload[WORDS + 1];
    std::memcpy(payload, block, WORDS * 4);
    payload[WORDS] = payload[6] + payload[7];
    Post(EvtType::IME_COMPOSITION, payload, sizeof(payload), static_cast<const uint8_t*>(block) + WORDS * 4,
         payload[WORDS]);
    MemFree(block);
}

struct EvtWords
{
    uint32_t words[3];
};

// ---------------------------------------------------------------------------------------- records

void Convert(const OsInputRecord& record)
{
    const EvtPair pair = {static_cast<uint32_t>(record.x), static_cast<uint32_t>(record.y)};
    const auto character = [&](EvtType type) {
        PostPayload(type, EvtChar{static_cast<char16_t>(record.first), 0, record.second, HeldModifiers()});
    };
    switch (record.kind)
    {
    case OsInputKind::CHARACTER:
        return character(EvtType::CHARACTER);
    case OsInputKind::IME_CHARACTER:
        return character(EvtType::IME_CHARACTER);
    case OsInputKind::DRIVER_ERROR:
        return Post(EvtType::DRIVER_ERROR);
    case OsInputKind::DEVICE_RESET:
        return Post(EvtType::DEVICE_RESET);
    case OsInputKind::IME_CANDIDATES_CHANGED:
        return PostBlock(EvtType::IME_CANDIDATES_CHANGED, record.attached, 8, Word(record.attached, 7));
    case OsInputKind::IME_CANDIDATES_OPENED:
        return PostBlock(EvtType::IME_CANDIDATES_OPENED, record.attached, 8, Word(record.attached, 7));
    case OsInputKind::IME_CANDIDATES_CLOSED:
        return Post(EvtType::IME_CANDIDATES_CLOSED);
    case OsInputKind::IME_STATE:
        s_posted.edit = {record.first, record.second};
        return PostPayload(EvtType::IME_STATE, EvtWords{{pair.a, record.first, record.second}});
    case OsInputKind::IME_READING:
        return PostBlock(EvtType::IME_READING, record.attached, 4, Word(record.attached, 3));
    case OsInputKind::IME_READING_CLOSED:
        return Post(EvtType::IME_READING_CLOSED);
    case OsInputKind::IME_SELECTION:
        return PostPayload(EvtType::IME_SELECTION, EvtWords{{pair.a, record.first, record.second}});
    case OsInputKind::IME_COMPOSITION:
        return PostComposition(record.attached);
    case OsInputKind::KEY_DOWN:
        return KeyDown(record.first, record.second);
    case OsInputKind::KEY_UP:
        return KeyUp(record.first, record.second);
    case OsInputKind::FOCUS_LOST:
        return Post(EvtType::FOCUS_LOST);
    case OsInputKind::FOCUS_GAINED:
        return Post(EvtType::FOCUS_GAINED);
    case OsInputKind::MOUSE_DOWN:
        return MouseDown(record);
    case OsInputKind::MOUSE_UP:
        return MouseUp(record);
    case OsInputKind::MOUSE_MOVE:
        return MouseMove(record);
    case OsInputKind::MOUSE_WHEEL:
        return MouseWheel(record);
    case OsInputKind::MOUSE_LEFT_WINDOW:
        return Post(EvtType::MOUSE_LEFT_WINDOW);
    case OsInputKind::CAPTURE_LOST:
        return CaptureLost();
    case OsInputKind::WINDOW_MOVED:
        return PostPayload(EvtType::WINDOW_MOVED, pair);
    case OsInputKind::WINDOW_SIZE:
        s_posted.window = pair;
        return PostPayload(EvtType::WINDOW_SIZE, pair);
    case OsInputKind::APP_ACTIVATION:
        return PostPayload(EvtType::APP_ACTIVATION, EvtNumber{record.first != 0});
    case OsInputKind::WINDOW_ACTIVATION:
        if (!record.first)
            ReleaseAllKeys();
        return;
    case OsInputKind::DEVICE_CHANGE:
    case OsInputKind::TIMER:
        return;
    }
}

template <typename Payload>
Payload Read(const void* payload)
{
    Payload read;
    std::memcpy(&read, payload, sizeof(read));
    return read;
}
}     // namespace

void EvtOsReset()
{
    s_posted = {};
    s_told = {};
    s_queue = nullptr;
}

void EvtTakeInput()
{
    for (OsInputRecord record; OsInputGetRecord(&record);)
        Convert(record);
}

void EvtWhileHeld()
{
    // A window that opens within such a step may call this, too.
    if (const auto goOn = std::exchange(s_goOn, nullptr))
    {
        goOn();
        s_goOn = goOn;
    }
}

void EvtPumpInput(EvtQueue* liveQueue, void (*goOn)())
{
    s_queue = liveQueue;
    bool quit = false;
    s_goOn = goOn;
    while (!quit && OsInputPumpMessage(&quit))
        ;
    s_goOn = nullptr;
    EvtTakeInput();
    if (quit)
        Post(EvtType::QUIT);
}

void EvtOsTrack(EvtType type, const void* payload)
{
    switch (type)
    {
    case EvtType::KEY_DOWN:
    case EvtType::KEY_UP:
    {
        const auto key = Read<EvtKey>(payload);
        if (key.key < KEY_CODES)     // a recording may hold anything
            s_told.keys[key.key] = type == EvtType::KEY_DOWN;
        s_told.modifiers = key.modifiers;
        break;
    }
    case EvtType::MOUSE_DOWN:
    case EvtType::MOUSE_MOVE:
    case EvtType::MOUSE_UP:
    case EvtType::MOUSE_WHEEL:
    {
        const auto mouse = Read<EvtMouse>(payload);
        s_told.place = {mouse.x, mouse.y};
        s_told.buttons = mouse.held;
        break;
    }
    case EvtType::WINDOW_SIZE:
        s_told.window = Read<EvtPair>(payload);
        break;
    default:
        break;
    }
}

void EvtBeginMouseLook(OsMouseButton button)
{
    if (EvtIsPlayback() || !ED_CHECK(s_told.buttons))
        return;
    const uint32_t bit = 1u << static_cast<uint32_t>(button);
    if (!(s_posted.buttons & bit) || !OsInputLockCursor())
        return;
    const bool wasLooking = std::exchange(s_posted.lookButtons, s_posted.lookButtons | bit) != 0;
    PostPayload(EvtType::MOUSE_LOOK, EvtNumber{0});
    // The mouse has moved on since the press: with slow frames that is much of a quick look round.
    const Place moved = {s_posted.place.x - s_told.place.x, s_posted.place.y - s_told.place.y};
    if (!wasLooking && std::isfinite(moved.x) && moved != Place{})
        PostMouse(EvtType::MOUSE_LOOK_MOVE, MOVE_BUTTON, 0, moved);
}

bool EvtOsIsKeyDown(uint32_t keyCode)
{
    return ED_CHECK(keyCode < KEY_CODES) && s_told.keys[keyCode];
}

bool EvtOsIsButtonDown(OsMouseButton button)
{
    const auto index = static_cast<uint32_t>(button);
    return ED_CHECK(index < BUTTONS) && s_told.buttons >> index & 1;
}

bool EvtOsIsKeyDownNow(uint32_t keyCode)
{
    return ED_CHECK(keyCode < KEY_CODES) && OsInputIsKeyDown(keyCode);
}

bool EvtIsKeyToggled(uint32_t keyCode)
{
    return OsInputIsCapsLockOn(keyCode);
}

uint32_t EvtFindLetter(uint32_t keyCode)
{
    const uint32_t typed = keyCode < KEY_CODES ? OsInputKeyCodeToChar(keyCode) : u'\0';
    return EvtRecall(FourCc("lett"), typed >= 'A' && typed <= 'Z' ? typed : keyCode);
}

EvtPair EvtOsGetWindowSize()
{
    return s_told.window;
}

void EvtOsSetEditState(const EvtEditState& state)
{
    s_posted.edit = state;
}

EvtEditState EvtOsGetEditState()
{
    return s_posted.edit;
}
