// One number of a skill with its sign, such as what it costs.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCtlSkStatProc;

enum class GmSkStat : uint32_t
{
    NONE,
    ADRENALINE,
    FIXED,
    ENERGY,
    HEALTH,
    ACTIVATION,
    RECHARGE,
    UPKEEP,
    OTHER,
    OVERCAST
};
struct GmSkStatParam
{
    SkillId skill{};
    GmSkStat stat = GmSkStat::NONE;
};

// Whether it is worth showing. Skills that keep energy away while they last have no further cost besides.
bool GmSkHasStat(SkillId skill, GmSkStat stat);
