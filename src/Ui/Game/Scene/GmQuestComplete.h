// A quest, a goal or a mission is done: an emblem, a title and what it brought.
#pragma once

#include "Ui/Frame/Frame.h"

// Hears the events with a RewardNews by itself, and ends when nothing of it is seen any more.
extern const FrClass GmQuestCompleteProc;

// Who opens it hands on the event that it came too late for. The record is one of those five.
FR_MESSAGE(64, GmQuestCompleteMsg, FrAnyMsg event;);
