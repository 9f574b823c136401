// Not built yet.
#include "Client/Character/ChCli.h"

std::vector<uint32_t> CharCliScoreEnumColumns()
{
    return {};
}

std::vector<uint32_t> CharCliScoreGetColumnPart(uint32_t, uint32_t)
{
    return {};
}
