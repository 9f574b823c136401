// Tells that the log-in was lost, and opens the log-in dialog (UiServices) again.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass UiReauthProc;
