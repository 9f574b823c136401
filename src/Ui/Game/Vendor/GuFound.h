// Where a guild is founded: its name and its tag. Takes VnShowMsg.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GuFoundProc;
