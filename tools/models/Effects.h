// The effect table: what is laid over models while effects are active on them.
//
// data/models/Effects.txt has a line for each layer:
//
//     ID  add|tint  COLOR     a light of that colour; or one of the instance's own colour, as bright as this one
//
// Up to four effects may be active at once, so the table has an entry for each combination. Nothing can be laid over
// materials that are files: each entry names what takes their place.
#pragma once

#include "ModelFile.h"

bool MakeEffects(const std::string& path, const Palette& palette, const Output& output);
