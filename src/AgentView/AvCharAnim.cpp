// Not built yet.
#include "AgentView/AvCharInt.h"

void AvCharAnimShutdown()
{
}
