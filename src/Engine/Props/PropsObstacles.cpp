// Not built yet.
#include "Engine/Props/PropsInt.h"

void PropObstaclesDerive(std::span<PropExpanded>, MsProgress&, PropObstacles&)
{
}
