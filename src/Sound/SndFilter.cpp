// Not built yet.
#include "Sound/SndInt.h"

SndFilter* SndFilterCreate()
{
    return nullptr;
}

void SndFilterAddRef(SndFilter*)
{
}

void SndFilterRelease(SndFilter*)
{
}

void SndFilterConfigure(SndFilter*, const WAVEFORMATEX&, uint32_t)
{
}

void SndFilterProcessChain(SndFilter*, std::span<const int16_t>)
{
}

void SndFilterResetChain(SndFilter*)
{
}

void SndFilterSetStep(SndFilter*, uint32_t)
{
}

float SndFilterReadLevel(SndFilter*)
{
    return 0;
}
