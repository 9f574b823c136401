// Mixtures of dyes: up to four colours in one word, the newest one lowest.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t GM_DYES = 4;

// A dye of several colours adds each of them. Only the last four count.
uint32_t GmDyeMixAdd(uint32_t mix, uint32_t dye);
constexpr bool GmDyeIsMixture(uint32_t dye)
{
    return dye > 0xF;
}

bool GmDyeMixIsSame(uint32_t mix, uint32_t other);     // the same colours in any order
uint32_t GmDyeMixColor(uint32_t mix);                  // ARGB; grey without a dye

// Why an item can't be coloured so, or no text.
struct GmDyeJob
{
    bool hasTarget = false;
    bool hasPlain = false, hasMixtures = false;     // among the dyes
    uint32_t mix = 0;
    uint32_t targetMix = 0;     // that the item has
};
CodedText GmDyeMixRefuse(const GmDyeJob& job);
