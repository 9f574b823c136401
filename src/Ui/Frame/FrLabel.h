// Two texts that any frame can have: its label, and the name of the key that stands for it.
#pragma once

#include "Text/TextApi.h"
#include "Ui/Frame/FrClass.h"

void FrSetLabel(FrameId frame, CodedText text);
void FrSetShortcutText(FrameId frame, CodedText text);

// Decoded; empty until they are. They hold until the next change.
const char16_t* FrGetLabel(FrameId frame);
const char16_t* FrGetShortcutText(FrameId frame);
