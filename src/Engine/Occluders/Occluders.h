// Quads that nobody sees and that hide what lies behind them: a map has them where hills and walls do.
#pragma once

#include "Engine/Services/MsOwned.h"
#include "Graphics/Core/GrTrans.h"

#include <vector>

struct OccluderSet;
void OccludersDestroy(OccluderSet* occluders);
using OwnedOccluders = MsOwned<OccluderSet, OccludersDestroy>;

OwnedOccluders OccludersCreate();
OwnedOccluders OccludersImport(std::span<const uint8_t> bytes);     // null: damaged

// Those near the eye. The answer holds until the next call.
std::span<const GrOccluder> OccludersCollect(OccluderSet& occluders, const Vec3& eye);
