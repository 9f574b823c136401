// How the pets and servants of the party are.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass PtMinionsProc;
