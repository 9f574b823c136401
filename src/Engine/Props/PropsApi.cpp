// Not built yet.
#include "Engine/Props/Props.h"

struct PropSet
{
};

void PropsDestroy(PropSet* props)
{
    delete props;
}

OwnedProps PropsCreate(const Rect&)
{
    return OwnedProps(new PropSet);
}

void PropsUpdate(PropSet&, const Vec3&, const Vec3&, float)
{
}

void PropsSetFadeEnabled(PropSet&, bool)
{
}

std::optional<uint32_t> PropsFindById(const PropSet&, uint32_t)
{
    return std::nullopt;
}

uint32_t PropsGetCount(const PropSet&)
{
    return 0;
}

const char16_t* PropsGetModelName(const PropSet&, uint32_t)
{
    return nullptr;
}

Owned<HModel> PropsGetModel(const PropSet&, uint32_t)
{
    return {};
}

void PropsPlaySequence(PropSet&, uint32_t, uint32_t, uint32_t)
{
}

void PropsRestoreTexture(PropSet&, uint32_t, uint32_t)
{
}

void PropsExportForSight(const PropSet&, std::vector<PropForSight>&)
{
}

std::span<const uint16_t> PropsGetPartTable(const PropSet&)
{
    return {};
}

void PropsGetObstacles(const PropSet&, std::vector<PathSourceVertex>&, std::vector<Vec2>&)
{
}
