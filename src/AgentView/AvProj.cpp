// Not built yet.
#include "AgentView/AvProj.h"

void AvProjCollect(std::vector<HGrModel>&, float)
{
}

void AvProjShutdown()
{
}

bool AvProjLaunch(FileId, const Vec3&, const Vec3&, float, uint32_t, uint32_t)
{
    return {};
}
