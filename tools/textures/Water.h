// The textures of lakes: their surface, and the waves that run out on the shore.
#pragma once

#include "../pictures/Color.h"

// Names the files by their ids. False when one can't be written, or the palette lacks a colour.
bool MakeWaterTextures(const Palette& palette, const std::string& folder);
