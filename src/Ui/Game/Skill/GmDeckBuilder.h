// Skills, attributes and second profession of the own character or a hero.
//
// Skill bars ask whom it shows (DeckBuilderAsked), and hear of it (DeckBuilderShows).
#pragma once

#include "Ui/Frame/FrClass.h"

// The parameter is an AgentId; nobody: the one who is chosen among the party. GmAgentMsg turns it to somebody else.
extern const FrClass GmDeckBuilderProc;
