// Not built yet.
#include "Client/Character/ChCliInt.h"

namespace
{
constexpr uint32_t OFFERED_HERO_LEVEL = 20;

HeroData FromData(const MsgHero& in)
{
    return {.hero = in.hero,
            .level = in.level,
            .a = in.a,
            .b = in.b,
            .c = in.c,
            .d = in.d,
            .e = in.e,
            .flags = in.disabled ? HERO_IS_DISABLED : 0u};
}
}

HeroData CharReadHero(const In::HeroDataAdd& in)
{
    return FromData(in.data);
}

HeroData CharReadHero(const In::MercenaryDataAdd& in)
{
    HeroData hero = FromData(in.data);
    hero.appearance = in.appearance;
    hero.components = in.components;
    hero.colors = in.colors;
    if (in.appearance)
        hero.name = in.name;
    return hero;
}

HeroData CharReadHero(const In::HeroOffer::Entry& in)
{
    return {.hero = in.hero,
            .level = OFFERED_HERO_LEVEL,
            .a = in.a,
            .c = in.c,
            .d = in.d,
            .flags = in.flag ? HERO_IS_MARKED : 0u};
}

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

void HeroAgentRemove(AgentId)
{
}
