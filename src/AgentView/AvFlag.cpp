#include "AgentView/AvFiles.h"
#include "AgentView/AvGhost.h"
#include "AgentView/AvInt.h"
#include "Engine/Map/Map.h"

#include <cmath>

namespace
{
std::array<AvGhostId, AV_FLAGS> s_flags;
}

void AvFlagPlace(uint32_t index, const PathPos& place)
{
    if (!ED_CHECK(index < AV_FLAGS))
        return;
    AvFlagRemove(index);
    if (AvManagerAgentsShown())
        s_flags[index] = AvGhostCreateFromFile(FILE_FLAGS[index], {place.x, place.y, MapGetAltitude(place)}, {},
                                               INFINITY, GHOST_IS_THERE);
}

void AvFlagRemove(uint32_t index)
{
    if (ED_CHECK(index < AV_FLAGS))
        AvGhostDestroy(std::exchange(s_flags[index], {}));
}

void AvFlagShutdown()
{
    s_flags = {};
}
