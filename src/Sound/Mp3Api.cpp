// Not built yet.
#include "Sound/Mp3Api.h"

void Mp3Init()
{
}

bool Mp3Open(Mp3Stream&, std::span<const uint8_t>, WAVEFORMATEX*)
{
    return false;
}

Mp3Result Mp3Decode(Mp3Stream&, std::span<uint8_t>&)
{
    return Mp3Result::END;
}

uint32_t Mp3GetFrameSize(uint32_t, uint32_t, uint32_t)
{
    return 0;
}
