// Not built yet.
#include "Model/MdlInt.h"

void ModelSetMaterialDisplay(HModel, ModelMaterialDisplay)
{
}

void ModelSetDiagnosticDisplay(HModel, ModelDiagnosticDisplay)
{
}

void ModelDiagnosticDisplayRebuild(MdlInstance&)
{
}

HGrTexture MdlGetLevelTexture(MdlGeometry&, uint32_t)
{
    return nullptr;
}
