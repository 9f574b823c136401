#include "Text/Const/ConstHero.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Hero.inc"
static_assert(std::size(HERO) == HERO_COUNT);
}

const ConstHero& ConstHeroGet(uint32_t hero)
{
    return ConstRow(HERO, hero);
}
