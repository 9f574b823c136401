// Not built yet.
#include "AgentView/AvInt.h"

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
