// The pages on which a new account is made, or something is added to one.
#pragma once

#include "Ui/Frame/FrMsg.h"

// The parameter is the region, as a number.
extern const FrClass ActCreateProc;

FR_MESSAGE(6, ActCreateClosed);
