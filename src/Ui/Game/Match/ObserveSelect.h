// The matches that can be watched.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass ObserveSelectProc;
