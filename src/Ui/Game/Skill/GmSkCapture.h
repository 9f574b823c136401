// Choose one of the skills that can be captured here.
#pragma once

#include "Ui/Frame/FrClass.h"

// The parameter is a SkillCaptureOffered (Events/CharEvents.h).
extern const FrClass GmSkCaptureProc;
