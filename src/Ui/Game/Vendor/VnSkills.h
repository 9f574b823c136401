// The skills that a trainer teaches.
#pragma once

#include "Ui/Frame/Frame.h"

// Takes VnShowMsg.
extern const FrClass VnSkillsProc;
