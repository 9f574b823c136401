// What a double click does with an item in a bag.
#pragma once

#include "Ui/Frame/Frame.h"

// Uses it, or lets the mouse carry it to what it shall be used on; else puts it on.
void InvUse(FrameId slot, ItemId item);
