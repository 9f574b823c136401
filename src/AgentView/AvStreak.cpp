// Not built yet.
#include "AgentView/AvCharInt.h"

void AvStreakCollect(std::vector<HGrModel>&, float)
{
}

void AvStreakShutdown()
{
}
