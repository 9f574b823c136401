// Input of the interactive context: window messages become events, and what they tell is kept for whoever asks.
//
// The state that callers read follows the events as they are dispatched, so a replay sees what the recorded run saw.
// Game thread only.
#pragma once

#include "Platform/Evt/EvtApi.h"
#include "Platform/Os/OsInput.h"

class EvtQueue;

// EvtMouse::second.
constexpr uint32_t EVT_MOUSE_DOUBLE = 1;         // of MOUSE_DOWN: the second press of a double click
constexpr uint32_t EVT_MOUSE_TAKEN_AWAY = 2;     // of MOUSE_UP: another program took the mouse, and nobody let go

// The scheduler calls these: when an interactive context begins, at the start of each of its steps, and for every
// event that it dispatches; during a playback, for those that are replayed.
void EvtOsReset();
void EvtPumpInput(EvtQueue* liveQueue, void (*goOn)() = nullptr);
void EvtOsTrack(EvtType type, const void* payload);

// The system may keep the thread for as long as somebody moves or sizes the window. Whoever shows it calls this again and again
// then: the game goes on by the procedure given above, which takes what was pumped so far.
void EvtWhileHeld();
void EvtTakeInput();

// While the button is held the cursor is hidden and moves arrive as MOUSE_LOOK_MOVE. Nothing happens in a playback.
void EvtBeginMouseLook(OsMouseButton button);

bool EvtOsIsKeyDown(uint32_t keyCode);
bool EvtOsIsButtonDown(OsMouseButton button);
bool EvtOsIsKeyDownNow(uint32_t keyCode);     // the keyboard itself; only for the keys of OsInputIsKeyDown
bool EvtIsKeyToggled(uint32_t keyCode);       // only Caps Lock
uint32_t EvtFindLetter(uint32_t keyCode);     // that the player types with it, A to Z; another key stays what it is
EvtPair EvtOsGetWindowSize();

// How the focused text field wants its input; input methods change it too.
struct EvtEditState
{
    uint32_t mode;
    uint32_t state;
};
void EvtOsSetEditState(const EvtEditState& state);
EvtEditState EvtOsGetEditState();
