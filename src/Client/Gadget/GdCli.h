// Things on the map that are no characters: chests, doors, levers, catapults. Game thread only.
#pragma once

#include "AgentView/AvRecords.h"

CodedText GdCliAgentGetName(AgentId agent);
AvGadgetKind GdCliKindGet(uint32_t kind);
