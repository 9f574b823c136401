// A tip about an attribute: what it is, or what changing its rank costs and gives back.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/Frame.h"

extern const FrClass GmTipCharAttribProc;

struct GmTipCharAttribParam
{
    AgentId agent{};
    AttributeId attribute{};
};

enum GmTipCharAttribStyle : uint32_t     // without these its name and description
{
    GM_TIP_ATTRIB_RANK = 0x400,
    GM_TIP_ATTRIB_LOWER = 0x800,
    GM_TIP_ATTRIB_RAISE = 0x1000
};
