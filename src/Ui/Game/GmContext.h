// What the windows of the game remember from one map to the next, until somebody else plays.
#pragma once

#include "Base/rtl/Ids.h"

#include <array>
#include <string>
#include <vector>

struct GmCommanderSlot
{
    uint32_t slot = 0;
    uint32_t state = 0;
    AgentId agent{};
};

struct GmContext
{
    std::array<uint32_t, 8> deckBuilder{};       // of the own character and seven heroes
    std::vector<GmCommanderSlot> commanders;     // by agent
    std::array<AgentId, 7> commanderSlots{};     // nobody: free
    float worldMapZoom = 1;
    int32_t battleGuidePage = 11;
    std::u16string battleGuideTexts[2];
    uint32_t partySearchTab = 0;
};
GmContext& GmContextGet();

// Called by whoever owns the interface.
void GmContextCreate();
void GmContextIdentityChanged();     // another account or character
void GmContextDestroy();
