// Not built yet.
#include "Model/MdlInt.h"

bool ModelPreload(const ModelFileName&)
{
    return true;
}

void ModelPreloadUpdate()
{
}

void ModelPreloadRelease()
{
}
