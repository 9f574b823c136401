// Not built yet.
#include "Sound/SndApi.h"

HSound SndPlay3d(const char16_t*, uint32_t, const Vec3&, float)
{
    return nullptr;
}

bool SndSetPosition(HSound, const Vec3&)
{
    return false;
}

void SndScriptSignal(HSound, uint32_t, uint32_t)
{
}
