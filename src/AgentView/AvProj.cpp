// Not built yet.
#include "AgentView/AvCharInt.h"

void AvProjCollect(std::vector<HGrModel>&, float)
{
}

void AvProjShutdown()
{
}
