// Not built yet.
#include "Sound/SndInt.h"

bool SndThreadStart()
{
    return true;
}

void SndThreadStop()
{
}

void SndThreadReap()
{
}

uint32_t SndThreadGetPendingDecodes()
{
    return 0;
}

uint32_t SndThreadPass()
{
    return 0xFFFFFFFF;
}

void SndThreadUseNone(bool)
{
}

Owned<HDecodeTask> SndDecodeTaskCreate(SndContent, uint32_t, SndFilter*)
{
    return nullptr;
}

Owned<HDecodeTask> SndDecodeTaskCreatePlugin(uint32_t)
{
    return nullptr;
}

bool SndDecodeTaskPoll(Owned<HDecodeTask>&, SndDecoded&)
{
    return true;
}

void SndDecodeTaskSetCallback(HDecodeTask, void (*ended)(uintptr_t), uintptr_t parameter)
{
    ended(parameter);
}

void SndFadeOutTaskCreate(const SndBufferRef&, uint32_t, SndAttenuation)
{
}

bool SndShouldStream(std::span<const uint8_t>, uint32_t)
{
    return false;
}

SndTrim SndReadTrimHeader(std::span<const uint8_t>&)
{
    return {};
}
