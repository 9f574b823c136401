// Not built yet.
#include "AgentView/AvInt.h"

void AvMannequinDressEntry(uint32_t, uint32_t, std::span<const AvMannequinItem>)
{
}

void AvMannequinReleaseEntry(uint32_t)
{
}

void AvMannequinPlaceEntry(uint32_t, const Vec3&, const Vec2&)
{
}

void AvMannequinCollect(std::vector<HGrModel>&, float)
{
}

void AvMannequinShutdown()
{
}
