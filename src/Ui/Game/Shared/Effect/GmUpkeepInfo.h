// A tip about a skill that somebody keeps up on somebody else.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmUpkeepInfoProc;

struct GmUpkeepInfoParam
{
    BuffId buff{};
    SkillId skill{};
    AgentId target{};
};
