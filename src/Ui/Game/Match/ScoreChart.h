// How the teams of a match have scored so far, as lines.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass ScoreChartProc;
