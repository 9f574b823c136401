// Not built yet.
#include "Engine/Terrain/Terrain.h"

void TrnUpdateFrame(Terrain&, const Vec3&, const Vec3&, bool)
{
}

void TrnRender(Terrain&, uint32_t, std::vector<HGrModel>&)
{
}

void TrnSetBudgetMode(Terrain&, TrnBudget)
{
}

void TrnEnableUpdates(Terrain&, bool)
{
}

void TrnPrefSet(TrnPref, uint32_t)
{
}

uint32_t TrnPrefGet(TrnPref)
{
    return 0;
}

void TrnPrefsApply(Terrain&)
{
}

void TrnToggleDebug(Terrain&)
{
}
