// Not built yet.
#include "AgentView/AvInt.h"

void AvFlagPlace(uint32_t, const PathPos&)
{
}

void AvFlagRemove(uint32_t)
{
}

void AvFlagShutdown()
{
}
