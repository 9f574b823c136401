// Not built yet.
#include "Sound/SndInt.h"

SndMusicPluginState SndGetMusicPluginState()
{
    return SndMusicPluginState::NONE;
}

bool SndMusicPluginLoad()
{
    return false;
}

void SndMusicPluginUnload()
{
}

uint32_t SndMusicPluginStart(const uint32_t (&)[6])
{
    return 0;
}

void SndMusicPluginStop(uint32_t)
{
}

bool SndMusicPluginGetFormat(uint32_t, WAVEFORMATEX&)
{
    return false;
}

uint32_t SndMusicPluginGetData(uint32_t, std::span<uint8_t>)
{
    return 0;
}

SndAttenuation SndMusicPluginGetVolume(uint32_t)
{
    return {};
}
