// What one hears of a model all the time, such as a hum.
#pragma once

#include "Model/ModelApi.h"

void ModelSetAmbientSounds(HModel model, bool areOn);     // at first they are
