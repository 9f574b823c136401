// Not built yet.
#include "AgentView/AvCharInt.h"

void AvMapStartup()
{
}

void AvMapShutdown()
{
}
