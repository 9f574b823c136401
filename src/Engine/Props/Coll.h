// Lines on a map that can't be walked through, beside what ground and props block. Only the path maps need them.
#pragma once

#include "Engine/Path/PathBuildInput.h"
#include "Engine/Services/MsOwned.h"

#include <vector>

struct CollSet;
void CollDestroy(CollSet* lines);
using OwnedColl = MsOwned<CollSet, CollDestroy>;

OwnedColl CollCreate();

// Null for a damaged chunk. Without `reads` it isn't looked at, and there are no lines.
OwnedColl CollImport(std::span<const uint8_t> bytes, bool reads);

void CollExportObstacles(const CollSet& lines, std::vector<PathSourceVertex>& vertices, std::vector<Vec2>& connections);
