// Not built yet.
#include "Sound/SndInt.h"

Owned<HMusic> SndMusicCreate(const char16_t*, const SndPlayParams&)
{
    return nullptr;
}

bool SndMusicIsAlive(HMusic)
{
    return false;
}

void SndMusicSetVolume(HMusic, float)
{
}

void SndMusicStopAll()
{
}

void SndMusicFadeAll(uint32_t)
{
}

void SndMusicUpdate()
{
}

void SndMusicDestroyAll()
{
}

void SndMusicCategoryChanged(uint32_t)
{
}

void SndMusicVariableChanged(uint32_t, int32_t)
{
}

void SndMusicSetPluginValues(int32_t, int32_t, int32_t)
{
}

void SndMusicSetState(int32_t, int32_t)
{
}

int32_t SndMusicGetState()
{
    return 0;
}

int32_t SndMusicGetSecond()
{
    return 0;
}

void SndMusicSetContext(int32_t)
{
}
