// Lists the animations that the agent view tells of, for whoever looks into them. It shows itself while there are any.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmAnimProc;     // the parameter is the first AnimationNoted
