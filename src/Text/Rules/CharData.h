// What clients and servers share about a character: its data word, its levels, and what attribute ranks cost.
//
// The data word packs the eight appearance fields of ConstChar.h into 32 bits.
#pragma once

#include "Text/Const/ConstChar.h"

uint32_t CharDataMakeField(uint32_t field, uint32_t value);     // shifted to its place; too large a value is cut
uint32_t CharDataGetField(uint32_t field, uint32_t word);

constexpr uint32_t CHAR_MAX_RANK = 12;
uint32_t CharDataGetRankCost(uint32_t rank);        // of the step to the rank
int32_t CharDataGetNextRankCost(uint32_t rank);     // of the step from the rank on; -1 at the last

// Experience, from which a level follows.
uint32_t CharDataGetLevelXp(uint32_t level);
uint32_t CharDataGetLevel(uint32_t experience);

struct CharLevelBounds
{
    uint32_t low;
    uint32_t high;     // where the next level begins
    bool operator==(const CharLevelBounds&) const = default;
};
CharLevelBounds CharDataGetLevelBounds(uint32_t experience);

// The price of the next skill when so many were learnt; from the last on it stays.
uint32_t CharDataGetThreshold(uint32_t index);
