// The part of the view that has to do with parties: their window, missions and battles to choose from, and what others ask
// of the party. Also the way out of a match that one only watches.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmPartiesProc;

// In towns an open window only comes to the front.
void GmPartyToggle();

void GmMatchAskToLeave();     // that one watches
