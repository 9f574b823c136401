// Not built yet.
#include "Ui/Frame/FrInt.h"

FrZones FrNcZonesOfFrame(const FrFrame&)
{
    return {};
}
