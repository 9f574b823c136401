// Not built yet.
#include "AgentView/AvApi.h"

AvTrailGrid AvGetTrailGrid()
{
    return {};
}
