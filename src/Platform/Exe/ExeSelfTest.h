// A test of processor and memory that the game runs a few milliseconds in each frame.
#pragma once

#include "Base/rtl/Types.h"

// False once a fault was found; then always, and at once.
bool ExeSelfTestRunFor(uint32_t ms);

// Gives the test's 4 MB back, at the end of the process.
void ExeSelfTestRelease();
