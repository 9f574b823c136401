// How somebody is: name, health, energy and marks, as the style wants them.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Frame/Frame.h"

extern const FrClass GmAgentStatusProc;

enum GmAgentStatusStyle : uint32_t
{
    GM_AGENT_STATUS_NO_DOT = 0x400,
    GM_AGENT_STATUS_THIN = 0x800,
    GM_AGENT_STATUS_ACTIONS = 0x1000,       // with a menu of what can be done
    GM_AGENT_STATUS_SELECTION = 0x2000,     // shows who is chosen
    GM_AGENT_STATUS_ENERGY = 0x4000,
    GM_AGENT_STATUS_HEALTH = 0x8000,
    GM_AGENT_STATUS_PRESENCE = 0x10000,     // shows who is out of sight
    GM_AGENT_STATUS_NUMBERS = 0x20000,      // in place of the name
    GM_AGENT_STATUS_TINTED = 0x40000,       // health in a colour of its own
    GM_AGENT_STATUS_PALE = 0x80000,
    GM_AGENT_STATUS_MEMBER = 0x100000     // full health while nothing is known
};

// GmAgentMsg says whom it shows.
FR_MESSAGE(65, GmAgentStatusGreyMsg, bool isGrey;);
FR_MESSAGE(66, GmAgentStatusPlayerMsg, PlayerId player;);     // of a party, also while nobody sees him
FR_MESSAGE(67, GmAgentStatusSelectMsg, bool isSelected;);
FR_MESSAGE(68, GmAgentStatusNameMsg, CodedText name;);     // in place of the agent's
FR_MESSAGE(69, GmAgentStatusProfessionMsg, ProfessionId primary; ProfessionId secondary; uint32_t level;);

FR_MESSAGE(6, GmAgentStatusChosen);     // tells its parent, in towns
