// A text box that gives the key focus back when the player is done, and a small button with a plus to stand beside it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmEditFieldProc;     // UiCtlEditProc
enum GmEditFieldFlags : uint32_t          // for FrHandlerSetFlags: it keeps the focus
{
    GM_EDIT_FIELD_KEEPS_ENTERED = 0x1,
    GM_EDIT_FIELD_KEEPS_ESCAPED = 0x2,
    GM_EDIT_FIELD_KEEPS_TABBED = 0x4
};

extern const FrClass GmPlusButtonProc;     // UiCtlBtnProc
