// A quest, a goal or a mission is done: an emblem, a title and what it brought.
#pragma once

#include "Ui/Frame/Frame.h"

// Hears the events that have a RewardNews, and ends when nothing of them is seen any more.
extern const FrClass GmQuestCompleteProc;

// Who opens it for an event hands on that event: it came before the window.
FR_MESSAGE(64, GmQuestCompleteMsg, FrAnyMsg event;);
