// The colours of items: words that servers send, which hold either up to four dyes or an adjustment of their own.
#pragma once

#include "Messages/ItemFlags.h"
#include "Text/Const/ConstColor.h"

constexpr uint32_t DYE_COUNT = 14;                 // 0 and 1 change nothing
constexpr uint32_t DYE_SETS = 50;                  // what the dyes look like on different materials
constexpr uint32_t ITEM_COLOR_NEUTRAL = 57400;     // for items without ITEM_DYED
constexpr uint32_t STARTER_DYES = 8;

// The colour of an item from its word, by the item's flags.
ColorAdjust ConstItemColorDecodeAny(uint32_t word, uint32_t itemFlags, uint32_t dyeSet);
bool ConstItemColorIsNeutral(uint32_t word, uint32_t itemFlags);     // shown as it is

// A word of 1 to 15 is one dye; larger ones mix the dyes of their nibbles. A word without any dye changes nothing.
ColorAdjust ConstItemColorDecode(uint32_t word, uint32_t dyeSet);
ColorAdjust ConstItemColorUnpackWord(uint32_t word);

uint32_t ConstItemColorGetStarterDye(uint32_t index);     // for character creation; 0 beyond the last
const ColorRecord& ConstItemGetDyeRecord(uint32_t dye, uint32_t dyeSet);
