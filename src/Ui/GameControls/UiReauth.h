// Tells that the log-in was lost, and offers another one: LogInWanted.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass UiReauthProc;
