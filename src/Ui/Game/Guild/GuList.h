// Rows of the guild window's pages, each written into the list that is given.
#pragma once

#include "Ui/Frame/FrMsg.h"

void GuListMembers(FrameId list);         // by their slots
void GuListInvitations(FrameId list);     // by their slots
void GuListAllies(FrameId list);          // by guild, with their factions
void GuListNews(FrameId list);            // the latest first
