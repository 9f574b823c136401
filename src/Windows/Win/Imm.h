#pragma once

#include "Win/Window.h"

// In the library that ImmGetIMEFileNameA names: what was typed of a character, as it sounds. Both answer its length.
UINT GetReadingString(HIMC context, UINT size, WCHAR* reading, int* errorIndex, BOOL* isVertical, UINT* mostCharacters);
BOOL ShowReadingWindow(HIMC context, BOOL show);
