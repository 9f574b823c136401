// Not built yet.
#include "AgentView/AvSound.h"

void AvMusicSetMood(uint32_t)
{
}

void AvMusicStart()
{
}

void AvMusicUpdate(float)
{
}

void AvMusicStop()
{
}

void AvMusicResetCombatTimer()
{
}
