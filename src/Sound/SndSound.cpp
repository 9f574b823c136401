// Not built yet.
#include "Sound/SndInt.h"

HSound SndSoundCreate(const char16_t*, const SndPlayParams&)
{
    return nullptr;
}

HSound SndPlay(const char16_t*, uint32_t)
{
    return nullptr;
}

HSound SndPlay3d(const char16_t*, uint32_t, const Vec3&, float)
{
    return nullptr;
}

bool SndIsActive(HSound)
{
    return false;
}

bool SndSetPosition(HSound, const Vec3&)
{
    return false;
}

void SndSetVolume(HSound, float)
{
}

float SndGetLevel(HSound)
{
    return 0;
}

void SndDetach(HSound)
{
}

void SndClose(HSound, uint32_t)
{
}

void SndScriptSignal(HSound, uint32_t, uint32_t)
{
}

void SndSoundAdd(CSndCacheImp&, CSoundHandle*, const SndPlayParams&)
{
}

bool SndSoundHasStarted(const CSoundImp&)
{
    return false;
}

bool SndSoundFetchOwnData(CSoundImp&)
{
    return true;
}

bool SndSoundStartVoice(CSoundImp&)
{
    return false;
}

bool SndSoundStartScript(CSoundImp&, HSndScriptCode)
{
    return false;
}

void SndSoundEnd(CSoundImp&)
{
}

void SndSoundCategoryChanged(CSoundImp&, uint32_t)
{
}
