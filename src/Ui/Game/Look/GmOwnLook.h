// The own character as a figure in windows that change its looks.
#pragma once

#include "Ui/Game/Shared/Doll/GmDoll.h"

uint32_t GmOwnLookGet();     // its data word

// What the doll shall wear: all that the character wears, and its costumes if the player shows them there.
void GmOwnLookWear(FrameId doll, uint32_t emptySlots = 0, bool inField = false);

// One field of a data word.
uint32_t GmLookWith(uint32_t look, uint32_t field, uint32_t value);

constexpr uint32_t GM_PREVIEW_COLOR = 0xFF4C5A68;
constexpr float GM_LOOK_FADE_SECONDS = 1;     // in which a new look appears
