// Writes JPEG images, as the system's imaging interface does.
#pragma once

#include <cstddef>
#include <cstdint>

// Takes the bytes of a finished file.
using PlatJpegTake = void (*)(void* context, const uint8_t* bytes, size_t count);

// Encodes rows of 32-bit pixels (blue, green, red, unused). False, without a call of `take`, when it fails.
bool PlatJpegEncode(const uint8_t* pixels, uint32_t width, uint32_t height, size_t pitch, int quality,
                    PlatJpegTake take, void* context);
