// Who somebody is, for windows that show names of all kinds of agents.
#pragma once

#include "Text/TextApi.h"

// Of characters, gadgets and items on the ground; "a target" for all others.
CodedText GmAgentGetName(AgentId agent);

// A character on the map that one can fight.
bool GmIsFoe(AgentId agent);
