// Not built yet.
#include "Model/MdlInt.h"

void ModelEffectsInitialize(FileId, const char16_t*)
{
}

void ModelEffectsClear()
{
}
