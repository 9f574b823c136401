// Not built yet.
#include "Engine/Shore/Shore.h"

struct ShoreSet
{
};

void ShrDestroy(ShoreSet* shore)
{
    delete shore;
}

OwnedShore ShrCreate(const Rect&)
{
    return OwnedShore(new ShoreSet);
}

OwnedShore ShrImport(const Rect& map, std::span<const uint8_t>, const MsNames&)
{
    return ShrCreate(map);
}

void ShrUpdate(ShoreSet&, const Vec3&, float, float)
{
}

void ShrSetLight(ShoreSet&, const TrnLight&)
{
}

size_t ShrRender(ShoreSet&, std::vector<HGrModel>&)
{
    return 0;
}
