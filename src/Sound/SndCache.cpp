// Not built yet.
#include "Sound/SndInt.h"

void SndCacheFind(const char16_t*, CSoundHandle*, const SndPlayParams&)
{
}

void SndCacheRemoveSound(CSndCacheImp&, CSoundImp&)
{
}

SndBufferRef SndCacheDuplicate(CSndCacheImp&)
{
    return {};
}

Owned<HDecodeTask> SndCacheStartOwnDecode(CSndCacheImp&)
{
    return nullptr;
}

bool SndCachePollOwnDecode(CSndCacheImp&, Owned<HDecodeTask>&, SndDecoded&)
{
    return true;
}

void SndCacheAddOwnBytes(CSndCacheImp&, uint32_t)
{
}

void SndCacheReturnOwnBytes(CSndCacheImp&, uint32_t)
{
}

void SndCacheMarkUnusable(CSndCacheImp&)
{
}

float SndCacheStepLevel(CSndCacheImp&, uint32_t)
{
    return 0;
}

float SndCacheGetLevel(const CSndCacheImp&)
{
    return 0;
}

void SndCacheUpdate()
{
}

void SndCacheEvict()
{
}

void SndCacheCategoryChanged(SndVolume)
{
}

void SndCacheReset()
{
}

void SndCacheDestroy()
{
}

void SndCacheSetBudget()
{
}

uint32_t SndCacheGetBytes()
{
    return 0;
}
