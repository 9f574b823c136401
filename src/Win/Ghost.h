// Windows of programs that were killed: these may keep them for a while, though not their life.
#pragma once

#include "Win/Types.h"

// Whether the window's process still hears what is said to it.
bool WinAnswers(HWND window);
