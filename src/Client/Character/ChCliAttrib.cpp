// Not built yet.
#include "Client/Character/ChCli.h"

std::span<const AttribEntry> CharCliAttribEnum(AgentId)
{
    return {};
}

const AttribEntry* CharCliAttribGet(AgentId, uint32_t)
{
    return {};
}

int32_t CharCliAttribGetFreePoints(AgentId)
{
    return {};
}

int32_t CharCliAttribGetTotalPoints(AgentId)
{
    return {};
}

void CharCliAttribIncrease(AgentId, uint32_t)
{
}

void CharCliAttribDecrease(AgentId, uint32_t)
{
}

void CharCliAttribSetAll(AgentId, std::span<const uint32_t>, std::span<const uint32_t>)
{
}
