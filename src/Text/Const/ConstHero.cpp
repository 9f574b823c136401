#include "Text/Const/ConstHero.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Hero.inc"
static_assert(std::size(HERO) == HERO_COUNT);

constexpr uint32_t FIRST_MERCENARY = 28;
}

const ConstHero& ConstHeroGet(uint32_t hero)
{
    return ConstRow(HERO, hero);
}

uint32_t ConstHeroGetMercenary(uint32_t slot)
{
    return ConstHasRow(slot, HERO_MERCENARIES) ? FIRST_MERCENARY + slot : HERO_COUNT;
}
