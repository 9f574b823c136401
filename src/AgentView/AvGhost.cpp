// Not built yet.
#include "AgentView/AvCharInt.h"

void AvGhostCollect(std::vector<HGrModel>&, float)
{
}

void AvGhostShutdown()
{
}
