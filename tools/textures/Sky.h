// The skies of our maps: panoramas, clouds and the sun.
#pragma once

#include "../pictures/Color.h"

// Names the files by their ids. False when one can't be written, or the palette lacks a colour.
bool MakeSkies(const Palette& palette, const std::string& folder);
