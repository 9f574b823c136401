// Not built yet.
#include "Client/Character/ChCliInt.h"

const PetData* CharCliPetFind(AgentId)
{
    return {};
}

std::span<const PetData> CharCliPetEnum()
{
    return {};
}

void PetRemoveIfAny(AgentId)
{
}
