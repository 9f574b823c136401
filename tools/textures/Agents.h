// What is seen around characters: shadows, footprints, bars over their heads, the marker of a target.
#pragma once

#include "../pictures/Color.h"

// Names the files by their ids. False when one can't be written, or the palette lacks a colour.
bool MakeAgentTextures(const Palette& palette, const std::string& folder);
