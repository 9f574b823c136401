// A tip about an attribute: what it is, or what changing its rank costs and gives back.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmTipCharAttribProc;

struct GmTipCharAttribParam
{
    AgentId agent{};
    uint32_t attribute = 0;
};

enum GmTipCharAttribStyle : uint32_t     // without these its name and description
{
    GM_TIP_ATTRIB_RANK = 0x400,
    GM_TIP_ATTRIB_LOWER = 0x800,
    GM_TIP_ATTRIB_RAISE = 0x1000
};
