// Not built yet.
#include "Client/Character/ChCli.h"

std::span<const BuffSource> CharCliBuffEnumSource(AgentId)
{
    return {};
}

std::span<const BuffTarget> CharCliBuffEnumTarget(AgentId)
{
    return {};
}
