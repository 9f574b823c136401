// What the event scheduler does about processor exceptions before they are reported.
#pragma once

#include "Win/Kernel.h"

// Steps over a breakpoint that was left in the code and goes on (-1); everything else is to be handled (1).
LONG OsFilterBreakpoint(EXCEPTION_POINTERS* exception);

// Makes the end of the stack catch the next overflow too. True when that had to be done: this system's guard stays
// for good, so it never has.
bool OsResetStackGuard(DWORD exceptionCode);
