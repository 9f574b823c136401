// Not built yet.
#include "AgentView/AvCharInt.h"

void AvCharRunWhenIdle(void (*proc)())
{
    proc();
}

void AvCharQueueShutdown()
{
}

bool AvCharQueueCongested()
{
    return {};
}

void AvCharResetGlobalView()
{
}

void AvCharAct(AgentId, const CharAction&)
{
}

void AvCharShow(AgentId, const CharEvent&)
{
}
