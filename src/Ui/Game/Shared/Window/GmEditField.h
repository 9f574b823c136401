// Controls that stand beside each other in many windows: a text box that lets go of the keyboard when the player is done,
// and a button with a plus.
#pragma once

#include "Ui/GameControls/UiCtlEdit.h"

extern const FrClass GmEditFieldProc;
extern const FrClass GmPlusButtonProc;

enum GmEditFieldFlags : uint32_t     // given to the class: it keeps the focus
{
    GM_EDIT_FIELD_KEEPS_ON_ENTER = 0x1,
    GM_EDIT_FIELD_KEEPS_ON_ESCAPE = 0x2,
    GM_EDIT_FIELD_KEEPS_ON_TAB = 0x4
};
