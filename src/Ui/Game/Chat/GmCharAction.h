// A button with a menu of what can be done with a player.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCharActionProc;

enum class GmCharActionKind : uint32_t
{
    WHISPER,
    BEFRIEND,
    UNFRIEND,
    IGNORE,
    STOP_IGNORING
};
struct GmCharActionParam
{
    uint32_t actions = 0;           // a bit for each
    const char16_t* name = u"";     // plain
};
FR_MESSAGE(9, GmCharActionChosen, GmCharActionKind action;);     // tells its parent
