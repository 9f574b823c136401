// The page of the sound options.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass DlgOptSoundProc;
