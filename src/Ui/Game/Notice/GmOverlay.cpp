// Not built yet.
#include "Ui/Game/Notice/GmOverlay.h"

constinit const FrClass GmOverlayProc{};

void GmOverlayFlash(FrameId, uint32_t, const DamageFlash&)
{
}
