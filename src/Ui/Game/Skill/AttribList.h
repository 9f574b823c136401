// The attributes of an agent, with buttons that change their ranks.
#pragma once

#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmFollow.h"

extern const FrClass AttribListProc;     // whose they are is told by GmAgentMsg

constexpr uint32_t ATTRIB_LIST_NO_BORDER = 0x400;     // a style
