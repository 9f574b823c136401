// The hand-over from one executable file to another, across an update.
#pragma once

#include <cstdint>
#include <span>

// Writes the image, unless it is empty, and starts it; else starts the target, or this program when the target is no
// file. The caller then ends the process.
void OsPatchApply(std::span<const uint8_t> image, const char16_t* target, bool imageSwitch);
