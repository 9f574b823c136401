// The credits: who made the game, and what the lists are called.
#pragma once

#include "Text/TextApi.h"

struct ConstCredits
{
    uint32_t category;
    TextId columns[4];     // TEXT_NONE for an empty one
};

// The rows of a category one after the other, then null. The cursor starts at 0.
const ConstCredits* ConstCreditsNextOfCategory(uint32_t category, uint32_t& cursor);
