// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrCacheOnState(FrFrame&, uint32_t)
{
}

void FrCacheRender(float)
{
}

uint32_t FrCacheGetDepth(const FrFrame&)
{
    return 0;
}

std::span<FrFrame* const> FrCacheGetHitList()
{
    return {};
}

void FrCacheInvalidateOrder()
{
}

void FrCacheClearCommands()
{
}
