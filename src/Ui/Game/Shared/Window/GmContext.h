// What the windows of the game remember from one map to the next, until somebody else plays.
#pragma once

#include "Base/rtl/Ids.h"

#include <array>
#include <string>
#include <vector>

struct GmHeroCommander
{
    HeroId hero{};           // none: no hero has this window
    uint32_t number = 0;     // among the own heroes, from 0
};

// A group of a skill list that the player has opened or closed.
struct GmSkillGroup
{
    uint32_t hero = 0;     // 0: the own character
    uint32_t list = 0, order = 0, group = 0;
    bool wasOpenAtFirst = false;

    bool IsSame(const GmSkillGroup& other) const
    {
        return hero == other.hero && list == other.list && order == other.order && group == other.group;
    }
};

struct GmContext
{
    std::array<uint32_t, 8> deckBuilder{};         // of the own character and seven heroes
    std::array<GmHeroCommander, 7> commanders;     // by window
    std::vector<GmSkillGroup> skillGroups;
    float worldMapZoom = 1;
    int32_t battleGuidePage = 11;
    std::u16string battleGuideTexts[2];
    uint32_t partySearchTab = 0;
};
GmContext& GmContextGet();

// Whoever keeps something of the kind for itself has a constant of this type, with what empties it.
class GmForgets
{
public:
    explicit GmForgets(void (*forget)());
};

// Called by whoever owns the interface.
void GmContextCreate();
void GmContextIdentityChanged();     // another account or character
void GmContextDestroy();
