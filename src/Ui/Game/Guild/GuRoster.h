// The player's guild: members, invitations, allies and news, and what members of each rank can do.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GuRosterProc;
