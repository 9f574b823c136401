// The part of the view that has to do with parties: their window, missions and battles to choose from, what others ask of
// the party, and matches.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmPartiesProc;

// Whoever watches a match is asked whether he wants to leave it; all others choose one.
void GmObservingToggle();

// In towns an open window only comes to the front.
void GmPartyToggle();
