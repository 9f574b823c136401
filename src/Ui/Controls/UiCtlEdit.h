// Text boxes in the game's look, with the windows of input methods.
#pragma once

#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlImeCand.h"
#include "Engine/Controls/CtlImeReading.h"

extern const FrClass UiCtlEditProc;
extern const FrClass UiCtlEditBoxProc;     // the look alone, pushed on text boxes
extern const FrClass UiCtlImeCandProc;
extern const FrClass UiCtlImeCandItemProc;
extern const FrClass UiCtlImeCandTextProc;
extern const FrClass UiCtlImeReadingProc;
