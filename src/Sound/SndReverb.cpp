// Not built yet.
#include "Sound/SndInt.h"

bool SndLoadReverbFile(const FileRef&)
{
    return false;
}

void SndReverbAddZone(CSoundImp&)
{
}

void SndReverbUpdate()
{
}

void SndReverbFrame()
{
}

void SndReverbFadeLevel(uint32_t, float)
{
}

SndAttenuation SndReverbGetLevel()
{
    return {};
}

void SndReverbOff()
{
}

void SndReverbForgetSent()
{
}

SndBufferReverb SndReverbClampBuffer(const SndBufferReverb& reverb)
{
    return reverb;
}

void SndReverbFreeAll()
{
}
