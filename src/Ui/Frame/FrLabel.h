// Two texts that any frame can have: its label, and the name of the key that stands for it.
#pragma once

#include "Ui/Frame/FrClass.h"

void FrSetLabel(FrameId frame, const char16_t* coded);
void FrSetShortcutText(FrameId frame, const char16_t* coded);

// Decoded; empty until they are. They hold until the next change.
const char16_t* FrGetLabel(FrameId frame);
const char16_t* FrGetShortcutText(FrameId frame);
