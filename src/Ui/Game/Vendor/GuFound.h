// Where a guild is founded: its name and its tag.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GuFoundProc;
