// A row with a name at the left and a value at the right.
#pragma once

#include "Ui/BareControls/CtlText.h"

extern const FrClass UiCtlStatProc;
extern const FrClass UiCtlStatValueProc;

FR_MESSAGE(64, UiCtlStatNameMsg, CodedText text;);
FR_MESSAGE(65, UiCtlStatValueMsg, CodedText text;);
FR_MESSAGE(66, UiCtlStatNumberMsg, int32_t number;);

extern const FrClass UiCtlListLabelProc;     // above a column
