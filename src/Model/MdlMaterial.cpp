// Not built yet.
#include "Model/MdlInt.h"

void ModelMaterialSetAcquire(MdlInstance&, int32_t, ModelMaterialSet*&, uint32_t&)
{
}

void ModelMaterialSetRelease(MdlGeometry&, ModelMaterialSet*& current)
{
    current = nullptr;
}

void ModelMaterialSetsExpire(MdlTime)
{
}

void ModelMaterialSetsFreeReleased()
{
}

void ModelMaterialDefaultsFree()
{
}

bool ModelMaterialsReady(const MdlInstance&)
{
    return true;
}

void ModelSetLightingMode(bool)
{
}

bool ModelGetLightingMode()
{
    return false;
}

void ModelSetLoadingDraw(bool)
{
}
