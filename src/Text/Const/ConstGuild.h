// What guilds pay for services, and the parts that guild capes are made of.
#pragma once

#include "Base/rtl/Ids.h"

constexpr uint32_t GUILD_SERVICES = 15;

struct GuildCost
{
    uint32_t gold;
    uint32_t second;     // always 0
};
GuildCost ConstGuildGetService(uint32_t service);

struct CapeShape
{
    FileId file;
    FileId file2;
};

// Guilds choose their capes' parts and servers send the numbers: beyond the last stands the first.
const CapeShape& ConstGuildGetCapeShape(uint32_t index);
uint32_t ConstGuildGetCapeShapeCount();
FileId ConstGuildGetCapeTrim(uint32_t index);
uint32_t ConstGuildGetCapeTrimCount();
FileId ConstGuildGetEmblem(uint32_t index);
uint32_t ConstGuildGetEmblemCount();
