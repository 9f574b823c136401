// Not built yet.
#include "Engine/Props/Props.h"

void PropsRender(PropSet&, uint32_t, float, uint32_t, std::vector<HGrModel>&, std::vector<HGrModel>*)
{
}

void PropsCycleDisplayMode(PropSet&)
{
}

void PropsSetColorAdjust(PropSet&, uint32_t, const ColorAdjust&)
{
}

void PropsSetTextureCallback(PropSet&, uint32_t, uint32_t, PropTextureProc)
{
}
