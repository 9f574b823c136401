// Not built yet.
#include "Client/Character/ChCli.h"

AgentId CharCliPlayerGetAgent()
{
    return {};
}

AgentId CharCliPlayerGetAgentId(PlayerId)
{
    return {};
}

const CharDefinition& CharCliPlayerGetRecord(PlayerId)
{
    static const CharDefinition NONE{};
    return NONE;
}

CodedText CharCliPlayerGetName(PlayerId)
{
    return {};
}

const char16_t* CharCliPlayerGetPlainName(PlayerId)
{
    return {};
}

const PlayerGroup* CharCliPlayerGetLinkedGroupList(PlayerId)
{
    return {};
}

uint32_t CharCliPlayerGetExtra(PlayerId)
{
    return {};
}

bool CharCliPlayerIsFlag800()
{
    return {};
}

CodedText CharCliGetOwnNameOverride()
{
    return {};
}

uint32_t CharCliGetOwnTagValue()
{
    return {};
}

std::vector<const CharCliTitle*> CharCliTitleEnum()
{
    return {};
}

const CharCliTitle* CharCliTitleGet(uint32_t)
{
    return {};
}

uint32_t CharCliTitleGetValue(uint32_t)
{
    return {};
}

uint32_t CharCliTitleGetFlags(uint32_t)
{
    return {};
}

uint32_t CharCliTitleHas(uint32_t)
{
    return {};
}

const CharCliTitleTier* CharCliTitleTierGet(uint32_t)
{
    return {};
}

CodedText CharCliTitleTierGetName(uint32_t, uint32_t, bool)
{
    return {};
}

CodedText CharCliTitleFormatRank(uint32_t, uint32_t)
{
    return {};
}
