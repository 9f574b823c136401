// Whether the camera of whoever watches a match looks by itself where most happens.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass ObserveAutoProc;
