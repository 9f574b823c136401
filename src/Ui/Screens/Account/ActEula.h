// The user agreement of the account's region.
#pragma once

#include "Ui/Frame/FrMsg.h"

// The parameter is the region, as a number.
extern const FrClass ActDlgEulaProc;

FR_MESSAGE(6, ActEulaAccepted, uint32_t version;);
FR_MESSAGE(7, ActEulaDeclined);
