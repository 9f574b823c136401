// The keyboard: one frame has the key focus, and any frame can bind single keys.
//
// A key that is released goes to whoever got the press. While a modal frame is open, keys stay within it. Whoever asks for the
// focus while a frame keeps the keys (FR_STYLE_KEEPS_KEYS) has it when that one ends.
#pragma once

#include "Platform/Os/OsInput.h"
#include "Ui/Frame/FrClass.h"

#include <span>

FrameId FrGetKeyFocus();
bool FrSetKeyFocus(FrameId frame);     // FrameId{}: nobody. False when the frame can't be seen

enum FrKeyBindFlags : uint32_t
{
    FR_KEY_PRIORITY = 0x1,     // even before the frame with the focus
    FR_KEY_ALT = 0x2,          // with that key held; without any of these, with none of them
    FR_KEY_ANY = 0x4,          // whatever is held
    FR_KEY_CTRL = 0x8,
    FR_KEY_REPEATS = 0x10,
    FR_KEY_SHIFT = 0x20
};

// Keys are a KeyCode, or an action from KEY_CODES on.
void FrKeyBind(FrameId frame, uint32_t key, uint32_t flags = 0);
void FrKeyUnbind(FrameId frame, uint32_t key, uint32_t flags = 0);
void FrKeyUnbindAll(FrameId frame);

// All characters that are typed.
void FrKeyBindAny(FrameId frame, uint32_t flags = 0);
void FrKeyUnbindAny(FrameId frame);

bool FrIsKeyDown(uint32_t key);
bool FrIsKeyToggled(uint32_t key);     // only Caps Lock

// --- The key map: for each key the key or action that it stands for ---

using FrKeyMap = std::span<const uint32_t, KEY_CODES>;
void FrKeyMapSet(FrKeyMap map);
FrKeyMap FrKeyMapGet();
uint32_t FrKeyMapFind(uint32_t action, uint32_t from = 0);     // the next key that stands for it; KEY_CODES: none
