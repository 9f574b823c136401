// Not built yet.
#include "AgentView/AvApi.h"

void AvFlagPlace(uint32_t, const PathPos&)
{
}

void AvFlagRemove(uint32_t)
{
}
