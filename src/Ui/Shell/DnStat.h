// A light that tells how quickly the game server answers, and a sign while content arrives.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass DnStatProc;

void DnStatEnable(bool isEnabled);     // for all of them: off while a map loads
