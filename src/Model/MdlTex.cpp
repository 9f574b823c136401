#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTexCube.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/Amet.h"
#include "Model/MdlInt.h"

#include <algorithm>
#include <bit>

namespace
{
class SlotLoader
{
public:
    explicit SlotLoader(MdlInstance& instance)
        : m_instance(instance), m_geometry(*instance.geometry), m_names(m_geometry.content->textureNames)
    {
        if (!m_geometry.textures)
        {
            m_geometry.textures = std::make_unique<MdlGeometryTextures>();
            m_geometry.textures->shared.resize(m_names.size());
        }
    }

    // For each stage, and each texture of a material that is a file of its own. The first one that names a slot decides
    // what all instances have there.
    template <typename Use>
    void Load(const Use& use, uint32_t levels)
    {
        if (use.texture >= m_names.size())
            return;
        MdlGeometryTextures& textures = *m_geometry.textures;
        if (use.slot >= MDL_SLOTS)
            LoadOnce(textures.shared[use.texture], use.texture, use.isCube, levels);
        else if (!m_instance.slots[use.slot] && !m_instance.Has(MODEL_ONLY_OWN_TEXTURES))
        {
            const uint32_t flags = levels | (use.isCube ? 0u : uint32_t{GR_TEX_MODIFIABLE}) |
                                   (m_instance.Has(MODEL_NO_FOG) ? uint32_t{GR_TEX_AVOID_DXT1} : 0);
            LoadOnce(textures.slots[use.slot], use.texture, use.isCube, flags);
            if (use.hasSecondTexture && use.texture + 1u < m_names.size())
                LoadOnce(textures.masks[use.slot], use.texture + 1u, use.isCube, 0);
            if (textures.slots[use.slot])
                m_instance.slots[use.slot].reset(GrTextureDuplicate(textures.slots[use.slot].get()));
        }
    }

private:
    void LoadOnce(Owned<HGrTexture>& texture, uint32_t name, bool isCube, uint32_t flags)
    {
        if (texture)
            return;
        const std::u16string file = MdlResolveName(m_names[name], m_geometry.File());
        texture.reset(isCube ? HGrTexture(GrTextureCubeLoad(file.c_str(), flags)) : GrTextureLoad(file.c_str(), flags));
    }

    MdlInstance& m_instance;
    MdlGeometry& m_geometry;
    MdlNames m_names;
};

// What the active effects are called together; also the mode of their materials.
int32_t EffectWord(const MdlInstance& instance)
{
    return std::bit_cast<int32_t>(instance.effects);
}

void AcquireOpaque(MdlInstance& instance)
{
    ModelMaterialSetAcquire(instance, EffectWord(instance), instance.opaqueMaterials, instance.flags);
}

void SetEffects(MdlInstance& instance, const std::array<uint8_t, MDL_EFFECTS>& effects)
{
    instance.effects = effects;
    AcquireOpaque(instance);
    MdlBindMaterials(instance);
    ModelShowEffects(instance);
    instance.Set(MDL_COLOR_DIRTY, true);     // what one that ended has tinted gets its own colour back
}

bool IsTinted(const MdlInstance& instance)
{
    return instance.opaqueMaterials->instanceFlags & MDL_OPAQUE_ONLY;
}

void ApplyTint(const MdlInstance& instance)
{
    const uint32_t tint = MdlPackColor(instance.effectColors[MDL_COLOR_TINT], 255);
    const auto& firstPart = instance.geometry->parts->firstPart;
    for (const uint32_t run : {MDL_RUN_GEOSETS, MDL_RUN_CLOTH})
        for (uint32_t part = firstPart[run]; part < firstPart[run + 1]; ++part)
            GrModelSetPartColor(instance.model.get(), part, tint);
}

void ApplyConstants(const MdlInstance& instance)
{
    const std::vector<uint32_t>& materials = instance.geometry->parts->materials;
    for (uint32_t part = 0; part < materials.size(); ++part)
        if (const ModelEffectSubst* substitute = instance.opaqueMaterials->slots[materials[part]].substitute)
            for (const auto& [constant, value] : substitute->constants)
                GrModelSetPartConstant(instance.model.get(), part, constant, value);
}
}

void ModelLoadSlotTextures(MdlInstance& instance)
{
    SlotLoader loader(instance);
    const MdlGeometryContent& content = *instance.geometry->content;
    for (const MdlMaterial& material : content.materials)
        for (const MdlStage& stage : material.stages)
            loader.Load(stage, material.options & MDL_MATERIAL_ONE_LEVEL ? uint32_t{GR_TEX_ONE_LEVEL} : 0);
    for (const MdlBinaryMaterial& material : content.binaryMaterials)
        for (const MdlBinaryTexture& texture : material.textures)
            loader.Load(texture, 0);
}

void ModelAcquireMaterials(MdlInstance& instance)
{
    uint32_t fadedFlags = 0;
    AcquireOpaque(instance);
    ModelMaterialSetAcquire(instance, MDL_MODE_FADED, instance.fadedMaterials, fadedFlags);
}

void ModelSlotTextureSet(MdlInstance& instance, uint32_t slot, HGrTexture texture)
{
    const Owned<HGrTexture> old =
        std::exchange(instance.slots[slot], Owned<HGrTexture>(texture ? HandleDuplicate(texture) : nullptr));
    if (!instance.Has(MDL_IS_LOADED))
        return;
    ModelLoadSlotTextures(instance);
    ModelAcquireMaterials(instance);
    MdlBindMaterials(instance);
}

void ModelEffectListAdd(MdlInstance& instance, uint32_t effect)
{
    auto effects = instance.effects;
    const auto place = std::ranges::find_if(effects, [effect](uint8_t active) { return active <= effect; });
    if (!instance.Has(MDL_IS_LOADED) || place == effects.end() || *place == effect)
        return;
    std::shift_right(place, effects.end(), 1);
    *place = static_cast<uint8_t>(effect);
    SetEffects(instance, effects);
}

void ModelEffectListRemove(MdlInstance& instance, uint32_t effect)
{
    auto effects = instance.effects;
    const auto place = std::ranges::find(effects, effect);
    if (!instance.Has(MDL_IS_LOADED) || effect == 0 || place == effects.end())
        return;
    std::shift_left(place, effects.end(), 1);
    effects.back() = 0;
    SetEffects(instance, effects);
}

void ModelEffectColorSet(MdlInstance& instance, uint32_t index, const GrVector4& color)
{
    instance.effectColors[index] = color;
    if (!instance.Has(MDL_IS_LOADED))
        return;
    if (index == MDL_COLOR_TINT && IsTinted(instance))
        ApplyTint(instance);
    if (index == MDL_COLOR_WHOLE)
        instance.Set(MDL_COLOR_DIRTY, true);
}

void ModelShowEffects(MdlInstance& instance)
{
    ApplyConstants(instance);
    if (IsTinted(instance))
        ApplyTint(instance);
    const MdlGeometryParts& parts = *instance.geometry->parts;
    if (instance.Has(MDL_PROJECTS) && !parts.projectedTransform)
        MdlSetProjection(instance.model.get(), parts.effectTransform);
}

HGrTexture ModelCreateWhiteTexture(uint32_t flags)
{
    constexpr uint32_t LEVELS = 3;
    std::array<uint8_t, 8> block = {0xFF, 0xFF, 0xFF, 0xFF, 0xAA, 0xAA, 0xAA, 0xAA};     // one for each level
    std::array<uint8_t*, LEVELS> levels;
    levels.fill(block.data());
    return GrTextureCreate({levels.data(), nullptr, IMG_DXT1, {4, 4}, LEVELS}, flags & ~uint32_t{GR_TEX_TAKE_PIXELS});
}
