// Not built yet.
#include "Graphics/Core/GrBuild.h"
#include "Model/MdlInt.h"

void ModelMaterialSetAcquire(MdlInstance& instance, int32_t mode, ModelMaterialSet*& current, uint32_t&)
{
    if (current)
        return;
    const MdlGeometryContent& content = *instance.geometry->content;
    auto set = std::make_unique<ModelMaterialSet>();
    set->mode = mode;
    set->slots.resize(content.materials.size() + content.binaryMaterials.size());
    for (ModelMaterialSet::Slot& slot : set->slots)
        slot.material.reset(GrBuildColorMaterial(0xFFFFFFFF));
    current = instance.geometry->materialSets.emplace_back(std::move(set)).get();
}

void ModelMaterialSetRelease(MdlGeometry& geometry, ModelMaterialSet*& current)
{
    std::erase_if(geometry.materialSets, [current](const auto& set) { return set.get() == current; });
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
