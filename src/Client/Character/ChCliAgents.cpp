// Not built yet.
#include "Client/Character/ChCli.h"

const CharDefinition* CharCliDefinitionFind(DefinitionId)
{
    return {};
}

const CharDefinition* CharCliAgentGetDefinition(AgentId)
{
    return {};
}

const CharDefinition* CharCliAgentGetBaseDefinition(AgentId)
{
    return {};
}

CodedText CharCliAgentGetName(AgentId)
{
    return {};
}

Allegiance CharCliAgentGetRelation(AgentId)
{
    return Allegiance::NONE;
}

bool CharCliAgentIsValidSkillTarget(uint32_t, AgentId)
{
    return {};
}

ItemId CharCliCharacterGetEquipment(AgentId, uint32_t)
{
    return {};
}

ItemId CharCliAgentGetBundle(AgentId)
{
    return {};
}

const CharAppearance* CharCliCharacterGetAppearance(AgentId)
{
    return {};
}

uint32_t CharCliCharacterGetComponentId(AgentId, uint32_t)
{
    return {};
}

uint32_t CharCliCharacterGetComponentData(AgentId, uint32_t)
{
    return {};
}

std::vector<FileId> CharCliCharacterEnumCompositeData(AgentId)
{
    return {};
}

uint32_t CharCliAgentGetColor(AgentId)
{
    return {};
}

uint32_t CharCliCharacterGetDefinitionValue(AgentId)
{
    return {};
}

bool CharCliMinionFind(AgentId)
{
    return {};
}

const CharDefinition* CharCliMinionGetDefinition(AgentId)
{
    return {};
}

uint32_t CharCliAgentGetPairValue(AgentId)
{
    return {};
}

std::span<const AgentId> CharCliHenchmanEnum()
{
    return {};
}
