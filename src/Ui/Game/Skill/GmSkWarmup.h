// A bar while the own character takes time for a skill.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmSkWarmupProc;
