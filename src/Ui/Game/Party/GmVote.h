// The player says what is wrong with another one.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the event VoteAsked.
extern const FrClass GmVoteProc;
