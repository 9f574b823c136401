// News: what the server's file tells, and what there is at this time of the year and this week.
#pragma once

#include "Ui/Frame/FrClass.h"

// Can't be seen while there are none.
extern const FrClass ActMotdProc;
