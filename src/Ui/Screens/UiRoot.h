// The frame that holds all others: keys and questions that belong to no screen, and the common work of each frame.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass UiRootProc;
