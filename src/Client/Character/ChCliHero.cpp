// Not built yet.
#include "Client/Character/ChCli.h"

std::span<const HeroActive> CharCliHeroEnumActive()
{
    return {};
}

std::span<const HeroData> CharCliHeroPoolEnum()
{
    return {};
}

size_t CharCliHeroActiveCount()
{
    return {};
}

size_t CharCliHeroPoolCount()
{
    return {};
}

const HeroData* CharCliHeroFind(HeroId)
{
    return {};
}

const HeroActive* CharCliHeroFindByAgent(AgentId)
{
    return {};
}

bool CharCliHeroIsDisabled(HeroId)
{
    return {};
}

void CharCliMercenarySet(HeroId, PlayerId)
{
}

void CharCliMercenaryClear(HeroId)
{
}
