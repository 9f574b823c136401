// Not built yet.
#include "AgentView/AvGhost.h"

void AvGhostCollect(std::vector<HGrModel>&, float)
{
}

void AvGhostShutdown()
{
}

AvGhostId AvGhostCreate(HModel, const Vec3&, ModelSequenceId, float, uint32_t)
{
    return {};
}

AvGhostId AvGhostCreateAtAgent(HModel, AgentId, ModelSequenceId, float, uint32_t)
{
    return {};
}

AvGhostId AvGhostCreateFromFile(const FileRef&, const Vec3&, ModelSequenceId, float, uint32_t)
{
    return {};
}

void AvGhostAttach(AvGhostId, AgentId)
{
}

void AvGhostSetTarget(AvGhostId, AgentId)
{
}

void AvGhostFaceTarget(AvGhostId, AgentId)
{
}

void AvGhostSetDirection(AvGhostId, const Vec2&)
{
}

void AvGhostSetColour(AvGhostId, uint32_t)
{
}

void AvGhostSetScale(AvGhostId, float)
{
}

void AvGhostPlay(AvGhostId, ModelSequenceId)
{
}

void AvGhostEnd(AvGhostId, float)
{
}

void AvGhostDestroy(AvGhostId)
{
}

AvGhostId AvGhostFindForAgent(AgentId)
{
    return {};
}
