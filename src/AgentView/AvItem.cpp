// Not built yet.
#include "AgentView/AvCharInt.h"

void AvItemCreate(AgentId, ItemId)
{
}

void AvItemRemove(AgentId)
{
}

void AvItemAppear(AgentId, bool)
{
}

void AvItemDropFrom(AgentId, AgentId)
{
}

void AvItemPickup(AgentId, AgentId)
{
}

void AvItemRebuildModel(AgentId)
{
}

void AvItemSetAssignee(AgentId, AgentId)
{
}

ItemId AvItemGetId(AgentId)
{
    return {};
}

void AvItemViewAgentChanged()
{
}

void AvItemShutdown()
{
}

void AvItemPickupReached(AgentId)
{
}
