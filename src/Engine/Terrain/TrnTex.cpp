// Not built yet.
#include "Engine/Terrain/TrnTex.h"

void TrnTexSetLight(const TrnLight&)
{
}

void TrnTexSetMode(Terrain&, TrnLook)
{
}

void TrnTexSetWholeTexture(Terrain&, HGrTexture)
{
}
