#include "Platform/Os/OsPatch.h"

#include "Base/Error/Check.h"

void OsPatchApply(std::span<const uint8_t>, const char16_t*, bool)
{
    ED_NOT_IMPLEMENTED();
}
