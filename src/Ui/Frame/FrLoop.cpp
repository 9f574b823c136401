// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrInit(HGrDevice)
{
}

void FrShutdown()
{
}

void FrHandleEvent(const EvtInfo&, const void*)
{
}

void FrRender(float)
{
}
