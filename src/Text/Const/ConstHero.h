// The heroes: companions that fight at a player's side.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t HERO_COUNT = 38;     // 0 is no hero

struct ConstHero
{
    uint32_t id;
    uint32_t unlockCost;
    FileId file;
    TextId name;
    TextId text2;
    TextId text3;
};

const ConstHero& ConstHeroGet(uint32_t hero);

// The heroes that stand for the mercenaries a player has made of characters. An unknown slot gives HERO_COUNT.
constexpr uint32_t HERO_MERCENARIES = 8;
uint32_t ConstHeroGetMercenary(uint32_t slot);
