// The part of the deck builder with the skills: the bar and a list to fill it from, or the bar's skills in words.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmDeckSkillsProc;     // whose they are is told by GmAgentMsg
