// Neutral answers of calls whose modules are still to come; the real ones take their place when they are linked.
#include "Base/Error/Check.h"
#include "Platform/Os/OsPath.h"

[[gnu::weak]] void GetModuleName(void*, char16_t* out, size_t)
{
    ED_NOT_IMPLEMENTED();
    *out = 0;
}

[[gnu::weak]] uint32_t PathCreateDirectory(const char16_t*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return 0;
}

[[gnu::weak]] void PathMake(char16_t* out, size_t, const char16_t*, const char16_t*, const char16_t*, const char16_t*)
{
    ED_NOT_IMPLEMENTED();
    *out = 0;
}

[[gnu::weak]] void PathSplit(const char16_t*, char16_t*, char16_t*, char16_t*, char16_t*)
{
    ED_NOT_IMPLEMENTED();
}
