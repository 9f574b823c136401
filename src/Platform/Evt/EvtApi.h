// Event contexts: all game work runs in one, on one thread, as the handling of events.
//
// Each step of a context dispatches a tick, the events posted since the last step, the timers that are due, and a
// frame. EvtPost may be called from any thread; everything else is for the thread that runs the context's step.
#pragma once

#include "Base/rtl/Types.h"

struct EvtContext;

enum class EvtType : uint32_t
{
    APP_ACTIVATION = 0,     // EvtNumber: 1 active
    TICK = 1,               // EvtNumber: milliseconds since the last step
    FRAME = 2,              // EvtNumber: milliseconds since the last one; EvtInfo::frame is set
    CHARACTER = 3,          // EvtChar
    START = 4,              // EvtStart, with the start payload behind it
    MOUSE_LOOK = 5,         // EvtNumber: 0 begun, 1 ended
    QUIT = 6,
    OUT_OF_STEP = 7,     // EvtOutOfStep: a replay went another way than what was recorded
    DRIVER_ERROR = 8,
    DEVICE_RESET = 9,
    IME_CANDIDATES_CHANGED = 10,
    IME_CANDIDATES_CLOSED = 11,
    IME_CANDIDATES_OPENED = 12,
    IME_CHARACTER = 13,     // EvtChar
    IME_STATE = 14,
    IME_READING = 15,
    IME_READING_CLOSED = 16,
    IME_SELECTION = 17,
    IME_COMPOSITION = 18,
    START_DATA = 19,
    KEY_DOWN = 20,              // EvtKey
    KEY_UP = 21,                // EvtKey
    FOCUS_LOST = 22,            //
    MOUSE_LOOK_MOVE = 23,       // EvtMouse, with relative movement
    MOUSE_DOWN = 24,            // EvtMouse
    MOUSE_LEFT_WINDOW = 25,     //
    MOUSE_MOVE = 26,            // EvtMouse
    MOUSE_UP = 27,              // EvtMouse
    MOUSE_WHEEL = 28,           // EvtMouse
    WINDOW_MOVED = 29,          // EvtPair
    APPLICATION = 30,           // EvtApp, with its data behind it
    FOCUS_GAINED = 31,          //
    WINDOW_SIZE = 32,           // EvtPair: width, height
    PLAYBACK_END = 33,
    HANDLED = 34,     // handlers are for the types below this one

    // Only in recordings.
    TIMER = 34,
    SYNC_POINT = 35,
    CHECK = 36,
    COUNT = 37
};

// Payloads. They are recorded as they stand, so their sizes never change.

struct EvtNumber
{
    uint32_t value;
};

struct EvtPair
{
    uint32_t a;
    uint32_t b;
};

struct EvtStart
{
    uint64_t fileTime;
    TimeMs time;
    uint32_t size;     // of the payload that follows
};

struct EvtApp
{
    uint32_t key;     // whose event it is; a replay takes those with key 0 from the recording
    uint32_t code;
    uint32_t size;     // of the data that follows
};

struct EvtKey
{
    uint32_t key;           // a KeyCode
    uint32_t repeat;        // OS_INPUT_REPEATED when it was down already
    uint32_t modifiers;     // a bit for each of the key codes 0 to 2
};

struct EvtChar
{
    char16_t character;
    uint16_t unused;
    uint32_t repeat;
    uint32_t modifiers;
};

struct EvtMouse
{
    uint32_t button;     // or the wheel's movement
    uint32_t second;     // 0, EVT_MOUSE_DOUBLE or EVT_MOUSE_TAKEN_AWAY
    float x;             // 0 to 1 across the window, from its left
    float y;             // 0 to 1, from its bottom
    uint32_t held;       // a bit for each button
    uint32_t modifiers;
};

struct EvtOutOfStep
{
    uint64_t recorded;
    uint64_t current;
};

static_assert(sizeof(EvtStart) == 16 && sizeof(EvtApp) == 12 && sizeof(EvtKey) == 12 && sizeof(EvtChar) == 12 &&
              sizeof(EvtMouse) == 24 && sizeof(EvtOutOfStep) == 16);

// What the handlers of a frame may leave for the next steps.
struct EvtFrame
{
    uint64_t check;        // recorded; a replay compares its own with it
    uint32_t interval;     // milliseconds until a context that isn't interactive wants its next step
    TimeMs lastStep;
};

struct EvtInfo
{
    EvtType type;
    uint32_t size;     // of the payload
    bool replayed;     // comes from a recording
    bool live;
    bool* consumed;      // set it, and no further handler sees the event
    EvtFrame* frame;     // of FRAME, else null
};

using EvtHandler = void (*)(const EvtInfo& info, const void* payload);

// A text of the start payload that no record file may hold: asterisks stand in its place there.
struct EvtSecretText
{
    uint32_t offset;
    uint32_t characters;     // of its buffer
};

// Start the main context. It runs on the workers; its first event, START, goes to the start procedure and carries
// the payload. Both return at once. With a record file everything that it handles is written there at its end.
void EvtRun(EvtHandler start, uint32_t payloadSize, const void* payload, const char16_t* recordFile,
            EvtSecretText secret = {});

// False when the file is no recording of this build: the user is told, and the context ends without a start.
bool EvtRunPlayback(EvtHandler start, const char16_t* playbackFile);

void EvtRequestQuit();     // all contexts, and so the process
void EvtPostQuit();        // the current one, after the events posted before

// Forgets ended contexts, which threads may still have posted to. After ExeShutdown.
void EvtShutdown();

void EvtSetMaxFps(uint32_t fps);     // 0: no limit

// Of the current context. Handlers of higher priority come first, equal ones in the order of their registration.
void EvtRegisterHandler(EvtType type, EvtHandler handler, uint32_t priority);
void EvtUnregisterHandler(EvtType type, EvtHandler handler);

EvtContext* EvtGetContext();
bool EvtIsPlayback();

// UTC. The context's own clock stands still while the computer sleeps, so only a playback goes by it.
uint64_t EvtGetCalendarTime();

// Queues an application event. False when the context takes none any more.
bool EvtPost(EvtContext* context, uint32_t key, uint32_t code, const void* data, uint32_t size);

// Timers of the current context fire once, at the first frame after the interval; who wants to be called again adds
// itself again. The second argument tells the seconds since the timer was added.
using EvtTimerProc = void (*)(uintptr_t parameter, float seconds);
void EvtTimerAdd(EvtTimerProc proc, uintptr_t parameter, float seconds);
void EvtTimerRemove(EvtTimerProc proc, uintptr_t parameter);

// Something that the game waited for is there, such as a file. A replay goes on at this point only once it is there
// again. From any thread.
void EvtSignal(EvtContext* context, uint32_t id);

// Called once, when the interactive context ends.
using EvtEndProc = void (*)(EvtContext* context);
void EvtSetEndCallback(EvtEndProc proc);
