// Not built yet.
#include "Platform/Os/OsPatch.h"

bool OsPatchApply(const CptSignedFile*, const char16_t*, bool)
{
    return false;
}

bool OsPatchInstallImage()
{
    return true;
}

bool OsPatchRun(const char16_t*, bool)
{
    return false;
}

void OsPatchLock()
{
}

void OsPatchUnlock()
{
}
