// Not built yet.
#include "Model/MdlInt.h"

void ModelLoadSlotTextures(MdlInstance&)
{
}

void ModelAcquireMaterials(MdlInstance& instance)
{
    uint32_t fadedFlags = 0;
    ModelMaterialSetAcquire(instance, 0, instance.opaqueMaterials, instance.flags);
    ModelMaterialSetAcquire(instance, MDL_MODE_FADED, instance.fadedMaterials, fadedFlags);
}

void ModelSlotTextureSet(MdlInstance&, uint32_t, HGrTexture)
{
}

void ModelEffectListAdd(MdlInstance&, uint32_t)
{
}

void ModelEffectListRemove(MdlInstance&, uint32_t)
{
}

void ModelEffectColorSet(MdlInstance&, uint32_t, const GrVector4&)
{
}

std::u16string ModelResolveTextureName(const char16_t* name, const char16_t*)
{
    return name;
}

HGrTexture ModelCreateWhiteTexture(uint32_t)
{
    return nullptr;
}
