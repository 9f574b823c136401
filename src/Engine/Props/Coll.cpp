// Not built yet.
#include "Engine/Props/Coll.h"

struct CollSet
{
};

void CollDestroy(CollSet* lines)
{
    delete lines;
}

OwnedColl CollCreate()
{
    return OwnedColl(new CollSet);
}

OwnedColl CollImport(std::span<const uint8_t>, bool)
{
    return CollCreate();
}

void CollExportObstacles(const CollSet&, std::vector<PathSourceVertex>&, std::vector<Vec2>&)
{
}
