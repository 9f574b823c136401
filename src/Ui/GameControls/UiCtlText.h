// Texts and marks in the game's look.
#pragma once

#include "Ui/BareControls/CtlImageList.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextSelectable.h"

extern const FrClass UiCtlTextProc;     // a caption on a strip
extern const FrClass UiCtlLabelSkinProc;
extern const FrClass UiCtlSelectableProc;     // items of lists

extern const FrClass UiCtlBulletProc;
FR_MESSAGE(68, UiCtlBulletMsg, bool isOn;);

// Whether what stands beside it is right.
extern const FrClass UiCtlSignProc;
enum class UiSign : uint32_t     // the cell of the picture
{
    NONE,
    TICK,
    CROSS = 3
};
FR_MESSAGE(64, UiCtlSignMsg, UiSign sign;);
