// Not built yet.
#include "AgentView/AvCharInt.h"

void AvFootprintStartup()
{
}

void AvFootprintCollect(std::vector<HGrModel>&, float)
{
}

void AvFootprintShutdown()
{
}

void AvFootprintAdd(const PathPos&, const Vec3&, const Vec2&, float, uint32_t)
{
}
