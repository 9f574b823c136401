// A longer text from the server, in a window of its own.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the event Announcement.
extern const FrClass GmAnnouncementProc;
