// A text that opens a web page of a fixed list.
#pragma once

#include "Ui/BareControls/CtlTextBtn.h"

// The parameter is the row.
extern const FrClass UiCtlUrlProc;
constexpr uint32_t UI_CTL_URL_ROWS = 26, UI_CTL_URL_SUPPORT = 13;

FR_MESSAGE(75, UiCtlUrlRowMsg, uint32_t row;);
