// The heroes: companions that fight at a player's side.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t HERO_COUNT = 38;     // HeroId{} is no hero
constexpr HeroId HERO_NONE{HERO_COUNT};

struct ConstHero
{
    HeroId id;
    uint32_t unlockCost;
    FileId file;
    TextId name;
    TextId text2;
    TextId text3;
};

const ConstHero& ConstHeroGet(HeroId hero);

// The heroes that stand for the mercenaries a player has made of characters. An unknown slot gives HERO_NONE.
constexpr uint32_t HERO_MERCENARIES = 8;
HeroId ConstHeroGetMercenary(uint32_t slot);
