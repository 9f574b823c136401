// The hand-over from one executable file to another, across an update.
//
// The old program writes the new one beside itself, starts it and ends. The new one puts itself in the old one's place,
// starts that and ends. At every moment the program's own name stands for a whole program, the old one or the new.
#pragma once

#include "Base/Crypt/CptSign.h"

#include <cstdint>
#include <optional>
#include <vector>

// Writes the image beside the target, unless it is null, and starts it; else starts the target itself. A target that is
// no file stands for this program. True: the caller ends the process now. False, with a line in the log, when the image
// can't be written or nothing started. The image switch makes the next program fetch all content and end.
bool OsPatchApply(const CptSignedFile* image, const char16_t* target, bool imageSwitch);

// At the start of each program: false when this was a new image that has handed over, so that the process must end.
bool OsPatchInstallImage();

// Starts a program with the arguments of this one.
bool OsPatchRun(const char16_t* path, bool imageSwitch);

// Gives a program this content. It stands whole under its name at every moment, the old one or the new; nothing else
// stays when it fails. Milliseconds are how long to wait for somebody who has the old one open.
bool OsPatchWriteFile(const char16_t* path, std::span<const uint8_t> bytes, uint32_t milliseconds);
std::optional<std::vector<uint8_t>> OsPatchReadFile(const char16_t* path);     // nothing unless all of it was read

// Only one process at a time takes part in a hand-over. A lock that isn't given back ends with the process.
void OsPatchLock();
void OsPatchUnlock();
