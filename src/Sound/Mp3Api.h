// Decodes MPEG audio layer III from memory into 16-bit samples, one frame at a time.
//
// Streams are independent, and each is used by one thread at a time. What is damaged ends a stream early.
#pragma once

#include "Sound/Mp3Decode.h"
#include "Win/Wave.h"

#include <span>

// All that a stream keeps; it owns nothing.
struct Mp3Stream
{
    std::span<const uint8_t> data;     // the caller keeps it
    size_t next = 0;                   // where the search for the next frame begins
    uint32_t format = 0;               // of the first frame, which all others share; 0 before it

    // Frames borrow room from those before them, so the newest data is kept in one piece.
    static constexpr size_t KEPT = 8192;
    size_t keptBytes = 0;
    uint8_t kept[KEPT + MP3_OVERREAD] = {};

    Mp3Channel channels[2] = {};
};

enum class Mp3Result : int32_t
{
    NO_ROOM = -2,     // the frame is larger than the room, and lost
    END = 0,
    FRAME = 1
};

// Makes the tables that all streams share. It must have returned before any other call.
void Mp3Init();

// Goes to the first frame; false when there is none. The format may be null.
bool Mp3Open(Mp3Stream& stream, std::span<const uint8_t> data, WAVEFORMATEX* format);

// Writes the next frame to the start of the room, which is then what follows it.
Mp3Result Mp3Decode(Mp3Stream& stream, std::span<uint8_t>& room);

// The bytes of one decoded frame.
uint32_t Mp3GetFrameSize(uint32_t samplesPerSecond, uint32_t channels, uint32_t bytesPerSample);
