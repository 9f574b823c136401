#include "Text/Const/ConstHero.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Hero.inc"
static_assert(std::size(HERO) == HERO_COUNT);

constexpr uint32_t FIRST_MERCENARY = 28;
}

const ConstHero& ConstHeroGet(HeroId hero)
{
    return ConstRow(HERO, IdNumber(hero));
}

HeroId ConstHeroGetMercenary(uint32_t slot)
{
    return ConstHasRow(slot, HERO_MERCENARIES) ? HeroId{FIRST_MERCENARY + slot} : HERO_NONE;
}
