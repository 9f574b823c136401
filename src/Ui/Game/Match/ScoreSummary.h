// How a match has ended, in one line. A press closes it.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass ScoreSummaryProc;     // the parameter is the event ScoreSummaryShown
