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
