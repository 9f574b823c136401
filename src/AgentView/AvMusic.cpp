// Not built yet.
#include "AgentView/AvApi.h"

void AvMusicSetMood(uint32_t)
{
}
