// What somebody says to the player, and the answers to choose from.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the event Conversation.
extern const FrClass GmNpcInteractProc;
