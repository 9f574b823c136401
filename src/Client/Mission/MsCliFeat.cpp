// Not built yet.
#include "Client/Mission/MsCli.h"

void MsCliFeatRequest(uint32_t, uint32_t)
{
}

const MsCliFeat* MsCliFeatGet(uint32_t, uint32_t, uint32_t)
{
    return {};
}
