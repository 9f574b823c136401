#include "Fuzz/Fuzz.h"

#include "Sound/Mp3Api.h"

// Any bytes as a sound file: it ends, and each of its frames has a length that its room is made for.
void FuzzOne(std::span<const uint8_t> input)
{
    Mp3Init();
    static Mp3Stream s_stream;
    WAVEFORMATEX format;
    if (!Mp3Open(s_stream, input, &format))
        return;
    uint8_t frame[4608];
    for (size_t frames = 0;; ++frames)
    {
        std::span<uint8_t> room(frame);
        const Mp3Result result = Mp3Decode(s_stream, room);
        if (result == Mp3Result::END)
            break;
        if (!ED_CHECK(result == Mp3Result::FRAME && frames <= input.size()))
            return;
    }
}
