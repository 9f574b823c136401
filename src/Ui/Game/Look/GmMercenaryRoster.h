// The account's mercenaries: copies of the player's characters that fight as heroes.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmMercenaryRosterProc;
