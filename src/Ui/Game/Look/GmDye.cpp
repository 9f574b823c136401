// Not built yet.
#include "Ui/Game/Look/GmDye.h"

bool GmDyeTakes(ItemId)
{
    return false;
}

constinit const FrClass GmDyeProc{};
