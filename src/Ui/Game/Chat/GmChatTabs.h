// The tabs of the chat, and the button that opens and closes it.
#pragma once

#include "Ui/Frame/Frame.h"

enum class GmChatMode : uint32_t
{
    CLOSED,
    OPEN,
    QUICK,     // only as long as the player writes
    NONE       // not yet known
};

extern const FrClass GmChatPageProc;     // CtlPageProc, and
FR_MESSAGE(73, GmChatPageModeMsg, GmChatMode mode;);

extern const FrClass GmChatBtnProc;     // CtlBtnProc, and
FR_MESSAGE(75, GmChatBtnModeMsg, GmChatMode mode;);
