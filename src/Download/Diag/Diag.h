// The network diagnosis: tries the player's way to the servers, and writes a log that can be sent to whoever helps.
#pragma once

#include "Base/rtl/Types.h"

// Within the player's own folder.
const char16_t* DiagGetLogName();

// Shows how far the tests are, until the player closes the window; then, if he wants, the log. Where nobody can answer,
// it only writes the log.
void DiagRunDialog(const char16_t* logPath);
