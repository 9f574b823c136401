// Not built yet.
#include "AgentView/AvCharInt.h"

void AvGadgetCreate(AgentId, uint32_t)
{
}

void AvGadgetRemove(AgentId)
{
}

void AvGadgetOpen(AgentId, uint32_t)
{
}

void AvGadgetClose(AgentId, uint32_t)
{
}

uint32_t AvGadgetGetKindFlags(AgentId)
{
    return {};
}

void AvGadgetLaunch(AgentId, const PathPos&, float, uint32_t, uint32_t)
{
}

void AvGadgetAwait(AgentId, uint32_t, uint32_t)
{
}

void AvGadgetPlayLaunch(AgentId)
{
}

void AvGadgetSetColour(AgentId, uint32_t)
{
}

void AvGadgetSetEmblem(AgentId, uint32_t)
{
}

void AvGadgetSetSelectable(AgentId, bool)
{
}

void AvGadgetShutdown()
{
}
