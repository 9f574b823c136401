// Texts and marks in the game's look.
#pragma once

#include "Engine/Controls/CtlImageList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextSelectable.h"

extern const FrClass UiCtlTextProc;     // a caption on a strip
extern const FrClass UiCtlLabelSkinProc;
extern const FrClass UiCtlSelectableProc;     // items of lists

extern const FrClass UiCtlBulletProc;
FR_MESSAGE(68, UiCtlBulletMsg, bool isOn;);
