// The window of somebody who sells, buys, makes, exchanges or teaches something. What it shows depends on the merchant.
#pragma once

#include "Events/CharEvents.h"
#include "Ui/Frame/Frame.h"

extern const FrClass VnFrameProc;

// To the window, and from it to each of its pages. The goods last only during the call.
FR_MESSAGE(64, VnShowMsg, const VendorShown* vendor;);

// Whether the merchant needs the large window.
bool VnIsLarge(uint32_t kind);
// Whether the merchant has the small one, which has a place of its own.
bool VnIsSmall(uint32_t kind);
