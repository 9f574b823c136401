// The attributes of an agent, with buttons that change their ranks.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass AttribListProc;

constexpr uint32_t ATTRIB_LIST_NO_BORDER = 0x400;     // a style

FR_MESSAGE(64, AttribListAgentMsg, AgentId agent;);
