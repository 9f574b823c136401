// Not built yet.
#include "Client/Character/ChCli.h"

const PetData* CharCliPetFind(AgentId)
{
    return {};
}

std::span<const PetData> CharCliPetEnum()
{
    return {};
}
