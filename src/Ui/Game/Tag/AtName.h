// Tells the tag of an agent that its name has changed.
#pragma once

#include "Events/AgentEvents.h"

FR_MESSAGE_LIKE(64, AtNameMsg, TagNews);
