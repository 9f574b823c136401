// The window with what an input method offers. A text box opens it.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

extern const FrClass CtlImeCandProc;

FR_MESSAGE_LIKE(64, CtlImeCandMsg, FrCandidates);

// Asked of the skin.
struct CtlImeCandLook
{
    const FrClass* next;
    const FrClass* previous;
    const FrClass* row;
    const FrClass* bar;
    const FrClass* page;
    float gapBeforePrevious, gapBeforeBar, gapBeforePage;
    float numberWidthLying;
    float minimumWidth;     // of a list that stands upright
    float numberWidthUpright;
};
FR_MESSAGE_LIKE(65, CtlImeCandLookMsg, CtlImeCandLook);
