// Not built yet.
#include "AgentView/AvStreak.h"

void AvStreakCollect(std::vector<HGrModel>&, float)
{
}

void AvStreakShutdown()
{
}

void AvStreakCreate(uint32_t, HModel, float)
{
}
