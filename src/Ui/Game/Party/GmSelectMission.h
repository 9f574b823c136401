// The player chooses one of several missions, or leaves it to chance.
#pragma once

#include "Ui/Frame/Frame.h"

#include <span>

struct GmMissionOption
{
    uint32_t value;
    TextId name, description;
};
struct GmSelectMissionParam
{
    std::span<const MapId> maps;
    std::span<const GmMissionOption> options;
};
extern const FrClass GmSelectMissionProc;

// It tells, right before it closes:
FR_MESSAGE(6, GmMissionSelected, MapId map; int32_t option;);     // -1: there was none
