// Not built yet.
#include "AgentView/AvCharInt.h"

void AvDecalStartup()
{
}

void AvDecalUpdate(float)
{
}

void AvDecalShutdown()
{
}
