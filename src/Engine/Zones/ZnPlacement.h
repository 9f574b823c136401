// Plants where they stand.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Model/ModelApi.h"

#include <vector>

struct ZoneDefEntry;

// One that is near enough to be drawn.
struct ZoneInstance
{
    Owned<HModel> model;           // from level 1 on
    uint32_t clusterModel = 0;     // on level 0, where many are one model
    uint8_t level = 0;             // 0 to 4
    uint8_t modelIndex = 0;        // in its entry
    Vec3 position;
    Vec3 forward, up;      // rows of its rotation
    float hold = 1.5f;     // seconds until it fades, while it hides the player
    float opacity = 1;
    const ZoneDefEntry* entry = nullptr;
    uint32_t lastFrame = 0xFFFFFFFF;
};

// One of all that grow on a map, for those who build paths and lines of sight.
struct ZnPlacementRecord
{
    const char16_t* model = nullptr;     // of MsNameIntern
    Vec3 position;
    Vec3 forward, up;
    float radius = 0;     // of its collision, as large as it stands there
    float scale = 1;
};
