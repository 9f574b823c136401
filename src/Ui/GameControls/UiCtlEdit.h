// Text boxes in the game's look, with the windows of input methods.
#pragma once

#include "Ui/BareControls/CtlEdit.h"
#include "Ui/BareControls/CtlImeCand.h"
#include "Ui/BareControls/CtlImeReading.h"

extern const FrClass UiCtlEditProc;
extern const FrClass UiCtlEditBoxProc;     // the look alone, pushed on text boxes
extern const FrClass UiCtlImeCandProc;
extern const FrClass UiCtlImeCandItemProc;
extern const FrClass UiCtlImeCandTextProc;
extern const FrClass UiCtlImeReadingProc;
