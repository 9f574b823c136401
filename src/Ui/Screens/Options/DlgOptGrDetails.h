// The part of the page of DlgOptGr.h where each setting can be chosen by itself.
#pragma once

#include "Ui/Frame/FrMsg.h"

extern const FrClass DlgOptGrDetailsProc;

FR_MESSAGE(64, DlgOptGrDetailsShowMsg);     // the settings are others now
FR_MESSAGE(6, DlgOptGrDetailsChanged);      // by the player

// Brightness: 0 to DLG_GAMMA_STEPS on the slider, as 16.16 fixed point in the settings.
constexpr int32_t DLG_GAMMA_STEPS = 1000;
uint32_t DlgGammaFromStep(int32_t step);
int32_t DlgGammaToStep(uint32_t gamma);
