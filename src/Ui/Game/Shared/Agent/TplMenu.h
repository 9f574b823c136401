// A button with a menu: to load, to save and to manage templates. It is told of whom by GmAgentMsg.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass TplMenuProc;

enum class TplMenuKind : uint32_t
{
    SKILLS,
    EQUIPMENT
};
FR_MESSAGE(65, TplMenuKindMsg, TplMenuKind kind;);     // skills at first
