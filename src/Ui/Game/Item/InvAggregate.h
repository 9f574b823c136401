// All bags but the last one, below each other.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass InvAggregateProc;
