// Not built yet.
#include "AgentView/AvCharInt.h"

void AvSoundStart()
{
}

void AvSoundStop()
{
}
