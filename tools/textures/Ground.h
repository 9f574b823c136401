// The textures of the ground: what covers a cell of the land, and how it runs into what lies beside it.
#pragma once

#include "../pictures/Color.h"

// Names the files by their ids. False when one can't be written, or the palette lacks a colour.
bool MakeGroundTextures(const Palette& palette, const std::string& folder);
