// Not built yet.
#include "AgentView/AvCharInt.h"

void AvTriggerStart()
{
}

void AvTriggerUpdate(float)
{
}

void AvTriggerShutdown()
{
}
