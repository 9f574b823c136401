// Windows that command heroes and pets. The view opens them and says whom they show.
#pragma once

#include "Ui/Frame/Frame.h"

FR_MESSAGE(64, GmCommanderSetHeroMsg, AgentId agent;);
FR_MESSAGE(64, GmCommanderGetPetMsg, AgentId pet;);     // the pet that it shows
