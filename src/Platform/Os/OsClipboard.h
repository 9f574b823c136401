// Text on the clipboard.
#pragma once

#include "Base/rtl/Array.h"

// Fills the empty array with at most that many characters, the terminator included, and answers how many. Without a
// text that is the terminator alone.
size_t OsClipboardGetText(size_t most, Array<char16_t>* text);

bool OsClipboardSetText(const char16_t* text);     // false when another program keeps the clipboard open
