// Buttons in the game's look.
#pragma once

#include "Ui/BareControls/CtlBtn.h"

// Push, check and radio buttons. With CTL_BTN_ART they have a background.
extern const FrClass UiCtlBtnProc;

enum UiCtlBtnFlags : uint32_t     // given to the class
{
    UI_CTL_BTN_COMPACT = 0x1,
    UI_CTL_BTN_100 = 0x2,     // at least so wide
    UI_CTL_BTN_120 = 0x4
};

extern const FrClass UiCtlBtnExpandProc;     // opens and closes what belongs to it
extern const FrClass UiCtlArrowBtnProc;
extern const FrClass UiCtlArrowNextProc;
extern const FrClass UiCtlArrowPrevProc;
extern const FrClass UiCtlPageTabProc;

// A button in a frame of its own, to which it hands all that it is told.
extern const FrClass UiCtlTipButtonProc;
