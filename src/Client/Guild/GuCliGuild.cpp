// Not built yet.
#include "Client/Guild/GuCli.h"

void GuCliReset()
{
}

void GuCliMapLeave()
{
}

void GuCliClearOwnGuildId()
{
}

GuildId GuCliGetOwnGuildId()
{
    return {};
}

const GuCliGuid& GuCliGetOwnGuid()
{
    static const GuCliGuid NONE{};
    return NONE;
}

uint32_t GuCliGetOwnRank()
{
    return {};
}

const char16_t* GuCliGuildGetName(GuildId)
{
    return {};
}

const char16_t* GuCliGuildGetTag(GuildId)
{
    return {};
}

const EmblemDesign* GuCliGuildGetTabard(GuildId)
{
    return {};
}

uint32_t GuCliGuildGetStatus(GuildId)
{
    return {};
}

GuCliFaction GuCliGuildGetFaction(GuildId)
{
    return {};
}

uint32_t GuCliGuildGetRegion(GuildId)
{
    return 7;
}

uint32_t GuCliGuildGetValueP(GuildId)
{
    return {};
}

uint32_t GuCliGuildGetValueQ(GuildId)
{
    return {};
}

uint32_t GuCliGuildGetValueR(GuildId)
{
    return {};
}

bool GuCliGuildIsAllied(GuildId)
{
    return {};
}

bool GuCliGuildGetFlag2(GuildId)
{
    return {};
}

GuildId GuCliGetHostGuildId()
{
    return {};
}

MapId GuCliGetGuildHallMap()
{
    return MISSION_NONE;
}

const char16_t* GuCliGetMotd()
{
    return {};
}

const char16_t* GuCliGetMotdAuthor()
{
    return {};
}

const char16_t* GuCliGetPlayerName()
{
    return {};
}

bool GuCliIsLinked()
{
    return {};
}

uint32_t GuCliGetTravelValue()
{
    return {};
}
