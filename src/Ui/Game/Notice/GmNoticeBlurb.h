// The lines that the server tells the player one by one, such as the goals of a mission.
#pragma once

#include "Ui/Frame/Frame.h"

// The single popup of its queue (UiFrameQueue.h): it stays there, and waits for its turn again with each new line.
extern const FrClass GmNoticeBlurbProc;
