// Plain messages of the system, and what would hide them.
#pragma once

// Before such a message: a picture that has the whole screen gives way. From any thread.
void WinUncoverScreen();
