// Not built yet.
#include "Model/MdlInt.h"

bool ModelLinkObjects(MdlInstance&, ModelLocationId, MdlInstance&, uint32_t)
{
    return false;
}

void ModelUnlinkObjects(MdlInstance&, ModelLocationId, MdlInstance&)
{
}

void ModelRebindEmitters(MdlInstance&, MdlInstance*)
{
}

void MdlSetTargetOpacity(MdlInstance&, uint8_t)
{
}

void MdlApplyOpacity(MdlInstance&, uint8_t)
{
}
