#include "Text/Const/ConstGuild.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/CapeEmblem.inc"
#include "Tables/CapeShape.inc"
#include "Tables/CapeTrim.inc"
#include "Tables/GuildService.inc"
static_assert(std::size(GUILD_SERVICE) == GUILD_SERVICES);

template <typename Row, size_t COUNT>
const Row& RowOrFirst(const Row (&rows)[COUNT], uint32_t index)
{
    return rows[index < COUNT ? index : 0];
}
}

GuildCost ConstGuildGetService(uint32_t service)
{
    return {ConstRow(GUILD_SERVICE, service), 0};
}

const CapeShape& ConstGuildGetCapeShape(uint32_t index)
{
    return RowOrFirst(CAPE_SHAPE, index);
}

uint32_t ConstGuildGetCapeShapeCount()
{
    return std::size(CAPE_SHAPE);
}

FileId ConstGuildGetCapeTrim(uint32_t index)
{
    return RowOrFirst(CAPE_TRIM, index);
}

uint32_t ConstGuildGetCapeTrimCount()
{
    return std::size(CAPE_TRIM);
}

FileId ConstGuildGetEmblem(uint32_t index)
{
    return RowOrFirst(CAPE_EMBLEM, index);
}

uint32_t ConstGuildGetEmblemCount()
{
    return std::size(CAPE_EMBLEM);
}
