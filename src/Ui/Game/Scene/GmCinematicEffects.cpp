// Not built yet.
#include "Ui/Game/Scene/GmCinematicEffects.h"

constinit const FrClass GmCinematicEffectsProc{};

float GmCinematicGetBarHeight(FrArea)
{
    return 0;
}
