// Not built yet.
#include "Ui/Windows/Gold/GmTradeCart.h"

void GmListFlow(std::span<const FrameId>, FrRoom&)
{
}

constinit const FrClass GmTradeCartProc{};
