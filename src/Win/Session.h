// The end of the desktop's session, or of the program by somebody else's order.
#pragma once

// Calls the procedure once, on a thread of its own: the program should end in order then, and has a few seconds for it.
// There is one procedure.
void WinCallAtSessionEnd(void (*procedure)());
