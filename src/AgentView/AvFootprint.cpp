// Not built yet.
#include "AgentView/AvCharInt.h"

void AvFootprintStartup()
{
}

void AvFootprintCollect(std::vector<HGrModel>&, float)
{
}

void AvFootprintShutdown()
{
}
