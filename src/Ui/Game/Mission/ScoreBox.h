// What the mission counts, such as points and the time that is left: a line for each.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass ScoreBoxProc;
