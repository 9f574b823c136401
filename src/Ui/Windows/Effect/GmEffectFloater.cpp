// Not built yet.
#include "Ui/Windows/Effect/GmEffectFloater.h"

FrameId GmEffectFloaterCreate(FrameId, uint32_t, bool, HGrModel, const Rect&)
{
    return {};
}

constinit const FrClass GmEffectFloaterProc{};
