// Sound files for tests that need none to hear: MPEG frames of silence.
#pragma once

#include <cstdint>
#include <string>

// At 44,100 Hz and 128 kbit/s; a frame lasts 26 ms.
inline std::string SilentFile(uint32_t ms, uint32_t channels = 1)
{
    constexpr uint32_t FRAME_BYTES = 417, FRAME_SAMPLES = 1152;
    std::string frame(FRAME_BYTES, '\0');
    frame.replace(0, 4, channels == 1 ? "\xFF\xFB\x90\xC4" : "\xFF\xFB\x90\x04");
    std::string file;
    for (uint32_t i = 0; i < ms * 441 / 10 / FRAME_SAMPLES + 1; ++i)
        file += frame;
    return file;
}
