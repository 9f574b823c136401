// A colour over the whole view, for the moment of a blow.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the event DamageFlash.
extern const FrClass GmOverlayProc;

void GmOverlayFlash(FrameId view, uint32_t id, const struct DamageFlash& flash);     // it ends by itself
