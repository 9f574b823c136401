// What kinds of maps are called.
#pragma once

#include "Base/rtl/Ids.h"

struct GmMapKind     // TEXT_NONE where it has none
{
    TextId banner;     // below the map's name when one arrives
    TextId inField, inTown;
};
const GmMapKind& GmMapKindGet(uint32_t kind);     // ConstMission::kind
