// Not built yet.
#include "Client/Character/ChCli.h"

std::vector<KnownSkill> CharCliKnownSkillEnum()
{
    return {};
}

uint32_t CharCliKnownSkillGetCount(SkillId)
{
    return {};
}

SkillId CharCliSkillFindByKey(uint32_t, uint32_t, SkillId)
{
    return {};
}

SkillCopy CharCliSkillBarGetSlot(AgentId, uint32_t)
{
    return {};
}

TimeMs CharCliSkillBarGetRecharge(AgentId, uint32_t)
{
    return {};
}

uint32_t CharCliSkillBarGetAdrenaline(AgentId, uint32_t)
{
    return {};
}

bool CharCliSkillBarIsSlotToggled(AgentId, uint32_t)
{
    return {};
}

bool CharCliSkillBarIsSlotPending(AgentId, uint32_t)
{
    return {};
}

bool CharCliSkillBarIsActiveSlot(AgentId, uint32_t)
{
    return {};
}

void CharCliSkillBarEditSlot(AgentId, uint32_t, SkillId, uint32_t)
{
}

void CharCliSkillBarEditAll(AgentId, std::span<const SkillId>)
{
}

void CharCliSkillBarEditSwap(AgentId, uint32_t, uint32_t)
{
}

void CharCliSkillBarUse(AgentId, uint32_t, AgentId)
{
}

void CharCliSkillBarSlotCommand(AgentId, uint32_t)
{
}
