// Not built yet.
#include "Client/Mission/MsCli.h"

void MsCliChapterMasksReset()
{
}

uint32_t MsCliChapterMaskGet0()
{
    return {};
}

uint32_t MsCliChapterMaskGet1()
{
    return {};
}

uint32_t MsCliChapterMaskGetAny()
{
    return {};
}
