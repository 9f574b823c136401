#include "Model/MdlMatBuild.h"

#include "Base/rtl/Log.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Model/Amet.h"

#include <algorithm>

namespace
{
constexpr int32_t MODE_ALPHA_ONLY = 2;

constexpr uint32_t SORT_OPAQUE = 2;
constexpr uint32_t SORT_TRANSLUCENT = 11;
constexpr uint32_t SORT_LAST = 15;

// Stage operations beyond those of layers.
constexpr uint32_t STAGE_KEEP = 16;              // what lies below
constexpr uint32_t STAGE_SHINE_THROUGH = 19;     // below + c, by the alpha of what lies below

constexpr uint32_t TEXTURE_ARGS = GR_ARG_TEXTURE_COLOR | GR_ARG_TEXTURE_ALPHA;
constexpr uint32_t ALPHA_ARGS = TEXTURE_ARGS | GR_ARG_COMBINE_ALPHA_A;
constexpr uint32_t LIT_ARGS = TEXTURE_ARGS | GR_ARG_COMBINE_COLOR_B | GR_ARG_COMBINE_ALPHA_B;

constexpr uint32_t ALPHA_PARTS = GR_LAYER_INPUT_ADDED | GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_INPUT_DOUBLED;

// What a stage takes over from a layer whose inputs its words name.
constexpr uint32_t LAYER_INPUT_BITS = 0x7B;     // the lowest seven but GR_LAYER_INPUT_DOUBLED
constexpr uint32_t STAGE_LAYER_FLAGS = ~(LAYER_INPUT_BITS | GR_LAYER_ALPHA_TEST);

using Layers = std::vector<GrMatLayer>;

bool HasAll(uint32_t flags, uint32_t wanted)
{
    return (flags & wanted) == wanted;
}
bool IsLit(const GrMatLayer& layer)
{
    return HasAll(layer.flags, GR_LAYER_LIT);
}
// A first layer that lets through what is behind the model.
bool IsTranslucent(uint32_t operation)
{
    return operation == GR_OP_CUT_OUT || operation == GR_OP_CUT_OUT_INVERSE || operation == GR_OP_BLEND ||
           operation == GR_OP_BLEND_INVERSE;
}

// Maps with half the light have textures that count twice.
uint32_t LightOperation()
{
    return ModelGetLightingMode() ? GR_OP_MULTIPLY_TWICE : GR_OP_MULTIPLY;
}

GrMatPassStage StageOf(const GrMatLayer& layer, uint32_t args, uint32_t colorOp, uint32_t alphaOp, uint32_t flags)
{
    return {layer.texture, args, colorOp, alphaOp, flags, layer.texArray, layer.texTransform};
}

HGrMaterial CreateFromLayers(Layers layers, uint32_t flags, uint32_t sortOrder)
{
    for (GrMatLayer& layer : layers)
    {
        if (!(layer.flags & ALPHA_PARTS))
            layer.flags &= ~uint32_t{GR_LAYER_NO_COLOR};     // else nothing of it would be left
        if (ModelGetLightingMode() && IsLit(layer))
        {
            layer.flags ^= GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_INPUT_DOUBLED;
            flags |= GR_MATERIAL_HALF_COLOR;
        }
    }
    return GrMaterialCreate(layers, flags, sortOrder);
}

// Materials of stages can't pass over a set of texture coordinates.
bool UsesAllTexCoords(std::span<const GrMatPass> passes)
{
    uint32_t used = 0;
    for (const GrMatPass& pass : passes)
        for (const GrMatPassStage& stage : pass.stages)
            used |= stage.texArray >= 0 ? 1u << stage.texArray : 0;
    return (used & (used + 1)) == 0;
}

// Null when the device can't do it as it stands.
HGrMaterial CreateIfSupported(std::span<const GrMatPass> passes, uint32_t flags, uint32_t sortOrder)
{
    if (!UsesAllTexCoords(passes))
        return nullptr;
    Owned<HGrMaterial> material(GrMaterialCreateEx(passes, flags, sortOrder));
    if (!material || !GrDeviceExists())
        return nullptr;
    GrDeviceFlush(nullptr);     // devices answer only between batches
    return GrDevicePrepareMaterial(nullptr, material.get()) ? material.release() : nullptr;
}

// ---- Materials by a program: the first texture is for devices without ------------------------------------------------

HGrMaterial CreateByProgram(const Layers& layers, uint32_t flags, uint32_t sortOrder, bool isFaded, bool isTinted)
{
    constexpr size_t MOST_LAYERS = 4;
    if (layers.size() < 2)
        return nullptr;

    // Colour and alpha of the part count twice only where they are halved: else a model that fades would stay opaque.
    const uint32_t light = LightOperation();
    if (ModelGetLightingMode())
        flags |= GR_MATERIAL_HALF_COLOR;
    const GrMatLayer& base = layers[1];
    const GrMatPassStage lit = StageOf(base, ALPHA_ARGS | GR_ARG_COMBINE_COLOR_B, light, light, base.flags);
    const uint32_t firstBlend = sortOrder == SORT_OPAQUE && !isFaded ? GR_OP_REPLACE : GR_OP_BLEND;
    std::vector<GrMatPass> passes = {{firstBlend, {&lit, 1}}};

    // Each further layer is a pass that shows only where the base does.
    std::array<std::array<GrMatPassStage, 2>, MOST_LAYERS> stages;
    const size_t count = std::min(layers.size(), MOST_LAYERS);
    for (size_t i = 2; i < count; ++i)
    {
        const GrMatLayer& layer = layers[i];
        const bool takesTint = isTinted && i + 1 == count;
        const uint32_t alphaOp = layer.operation == GR_OP_BLEND ? uint32_t{GR_OP_MULTIPLY} : STAGE_KEEP;
        stages[i] = {StageOf(layer, ALPHA_ARGS | (takesTint ? GR_ARG_COMBINE_COLOR_A : 0),
                             takesTint ? GR_OP_MULTIPLY : GR_OP_REPLACE, alphaOp, layer.flags | GR_LAYER_LAST_DEPTH),
                     StageOf(base, GR_ARG_TEXTURE_ALPHA, STAGE_KEEP, light, base.flags | GR_LAYER_LAST_DEPTH)};
        passes.push_back({layer.operation == GR_OP_ADD ? uint32_t{GR_OP_ADD_BY_ALPHA} : layer.operation, stages[i]});
    }
    return CreateIfSupported(passes, flags, sortOrder);
}

// ---- Faded materials: the part's alpha must thin all layers together -------------------------------------------------

// One picture, which others only multiply.
HGrMaterial FadeSingle(const Layers& layers, uint32_t flags, uint32_t sortOrder)
{
    constexpr size_t MOST_LAYERS = 4;
    constexpr uint32_t ONLY_LIGHT = GR_LAYER_NO_COLOR | GR_LAYER_LIT;
    const uint32_t firstOperation = layers.front().operation;
    const auto multiplies = [](const GrMatLayer& layer)
    { return layer.operation == GR_OP_MULTIPLY || layer.operation == GR_OP_MULTIPLY_TWICE; };
    if (layers.size() > MOST_LAYERS || (firstOperation != GR_OP_REPLACE && !IsTranslucent(firstOperation)) ||
        !std::all_of(layers.begin() + 1, layers.end(), multiplies))
        return nullptr;

    const bool isLit = std::ranges::any_of(layers, IsLit);
    const uint32_t args = GR_ARG_TEXTURE_COLOR | GR_ARG_COMBINE_ALPHA_A | (isLit ? GR_ARG_COMBINE_COLOR_B : 0) |
                          (firstOperation == GR_OP_REPLACE ? GR_ARG_ALPHA_B : GR_ARG_TEXTURE_ALPHA);
    std::vector<GrMatPassStage> stages = {StageOf(layers.front(), args,
                                                  isLit ? LightOperation() : uint32_t{GR_OP_REPLACE}, GR_OP_MULTIPLY,
                                                  layers.front().flags & STAGE_LAYER_FLAGS)};
    for (const GrMatLayer& layer : std::span(layers).subspan(1))
        if (!HasAll(layer.flags, ONLY_LIGHT))
            stages.push_back(
                StageOf(layer, GR_ARG_TEXTURE_COLOR, layer.operation, STAGE_KEEP, layer.flags & STAGE_LAYER_FLAGS));
    const GrMatPass pass = {GR_OP_BLEND, stages};
    return CreateIfSupported({&pass, 1}, flags, sortOrder);
}

// Clothes over skin.
HGrMaterial FadeDual(const Layers& layers, uint32_t flags, uint32_t sortOrder)
{
    if (layers.size() != 2 || layers[0].operation != GR_OP_REPLACE || layers[1].operation != GR_OP_ADD_TO_FADED ||
        !IsLit(layers[1]))
        return nullptr;
    constexpr uint32_t FLAGS = ~LAYER_INPUT_BITS;
    const GrMatPassStage stages[] = {
        StageOf(layers[1], LIT_ARGS, LightOperation(), 0, layers[1].flags & FLAGS),
        StageOf(layers[0], GR_ARG_TEXTURE_COLOR | GR_ARG_ALPHA_A, STAGE_SHINE_THROUGH, 0, layers[0].flags & FLAGS)};
    const GrMatPass pass = {GR_OP_BLEND, stages};
    return CreateIfSupported({&pass, 1}, flags, sortOrder);
}

// Light, which only adds.
HGrMaterial FadeAdded(Layers layers, uint32_t flags, uint32_t sortOrder)
{
    for (GrMatLayer& layer : layers)
    {
        if (layer.operation != GR_OP_ADD || layer.flags & ALPHA_PARTS)
            return nullptr;
        layer.operation = GR_OP_ADD_BY_ALPHA;
        layer.flags |= GR_LAYER_FADES;
    }
    return CreateFromLayers(std::move(layers), flags, sortOrder);
}

// ---- The set ---------------------------------------------------------------------------------------------------------

class SetMaker
{
public:
    SetMaker(const MdlInstance& instance, ModelMaterialSet& set)
        : m_instance(instance), m_geometry(*instance.geometry->content), m_parts(*instance.geometry->parts), m_set(set),
          m_effect(ModelEffectsFindEntry(set.effects.get(), static_cast<uint32_t>(set.mode)))
    {
    }

    void Fill()
    {
        const ModeRow& mode = FindMode(m_set.mode);
        std::span<const uint32_t> transforms = m_parts.stageTransforms;
        for (const MdlMaterial& material : m_geometry.materials)
        {
            Add((this->*mode.makeMaterial)(material, transforms.first(material.stages.size())));
            transforms = transforms.subspan(material.stages.size());
        }
        transforms = m_parts.binaryTransforms;
        for (const MdlBinaryMaterial& material : m_geometry.binaryMaterials)
        {
            Add((this->*mode.makeBinary)(material, transforms.first(material.textureTracks.size())));
            transforms = transforms.subspan(material.textureTracks.size());
        }
    }

private:
    using Transforms = std::span<const uint32_t>;
    struct ModeRow
    {
        int32_t mode;
        HGrMaterial (SetMaker::*makeMaterial)(const MdlMaterial&, Transforms);
        HGrMaterial (SetMaker::*makeBinary)(const MdlBinaryMaterial&, Transforms);
    };
    static const ModeRow& FindMode(int32_t mode)
    {
        static constexpr ModeRow MODES[] = {
            {MDL_MODE_FADED, &SetMaker::MakeFaded, &SetMaker::MakeBinary},
            {MODE_ALPHA_ONLY, &SetMaker::MakeAlphaOnly, &SetMaker::MakeBinary},
            {MDL_MODE_TEXTURE_LEVELS, &SetMaker::MakeWithLevels, &SetMaker::MakeBinaryWithLevels},
            {MDL_MODE_COMPLEXITY, &SetMaker::MakePlain<MdlMaterial>, &SetMaker::MakePlain<MdlBinaryMaterial>},
            {0, &SetMaker::Make, &SetMaker::MakeBinary}};     // the last one serves all other effects
        const auto* found = std::ranges::find(MODES, mode, &ModeRow::mode);
        return found != std::end(MODES) ? *found : *std::prev(std::end(MODES));
    }

    void Add(HGrMaterial material)
    {
        ModelMaterialSet::Slot& slot = m_set.slots.emplace_back(std::exchange(m_slot, {}));
        slot.material.reset(material ? material : HandleDuplicate(ModelMaterialDefaultsGet().withoutEffect.get()));
        slot.endParameter = static_cast<uint32_t>(m_set.parameters.size());
        m_slot.firstParameter = slot.endParameter;
    }

    // ---- Textures

    HGrTexture TextureOf(uint32_t texture, uint32_t slot) const
    {
        const MdlGeometryTextures& textures = *m_instance.geometry->textures;
        HGrTexture found = nullptr;
        if (texture < textures.shared.size())
            found =
                slot < MDL_SLOTS && m_set.textures[slot] ? m_set.textures[slot].get() : textures.shared[texture].get();
        return found ? found : ModelMaterialDefaultsGet().missing.get();
    }

    Layers LayersOf(const MdlMaterial& material, Transforms transforms) const
    {
        Layers layers;
        for (size_t i = 0; i < material.stages.size(); ++i)
        {
            const MdlStage& stage = material.stages[i];
            layers.push_back({TextureOf(stage.texture, stage.slot), stage.operation, stage.flags, stage.texArray,
                              static_cast<int32_t>(transforms[i])});
        }
        return layers;
    }

    // ---- Materials of layers

    HGrMaterial Make(const MdlMaterial& material, Transforms transforms)
    {
        const auto word = static_cast<uint32_t>(m_set.mode);
        Layers layers = LayersOf(material, transforms);
        const bool takesEffect =
            word && material.sortOrder != SORT_TRANSLUCENT && layers.front().operation != GR_OP_ADD;
        if (takesEffect && !m_effect)
        {
            LogPrintOnce(LOG_INFO, __FILE__, __LINE__, "no effect found for 0x%x", word);
            return nullptr;
        }
        if (takesEffect)
            AddEffect(layers);
        return MakeOpaque(material, layers, takesEffect && m_effect->tints);
    }
    HGrMaterial MakeOpaque(const MdlMaterial& material, const Layers& layers, bool isTinted) const
    {
        const uint32_t flags = m_set.options | material.flags;
        HGrMaterial made = nullptr;
        if (material.program)
            made = CreateByProgram(layers, flags, material.sortOrder, false, isTinted);
        return made ? made : CreateFromLayers(layers, flags, material.sortOrder);
    }

    void AddEffect(Layers& layers)
    {
        for (GrMatLayer layer : m_effect->layers)
        {
            if (layers.size() == MDL_STAGES_MAX + 1)
                break;
            if (!layer.texture)
                layer.texture = ModelMaterialDefaultsGet().white.get();
            if (m_effect->projects)
                layer.texTransform = static_cast<int32_t>(m_parts.effectTransform);
            layers.push_back(layer);
        }
        m_set.instanceFlags |=
            (m_effect->tints ? uint32_t{MDL_OPAQUE_ONLY} : 0) | (m_effect->projects ? uint32_t{MDL_PROJECTS} : 0);
    }

    HGrMaterial MakeFaded(const MdlMaterial& material, Transforms transforms)
    {
        const Layers layers = LayersOf(material, transforms);
        // What has its part's colour and alpha in any case needs nothing else, and would lose the colour.
        constexpr uint32_t OWN_COLOR = GR_LAYER_FADES | GR_LAYER_PART_COLOR;
        if (HasAll(layers.front().flags, OWN_COLOR))
            return MakeOpaque(material, layers, false);
        const uint32_t flags = m_set.options | material.flags;
        const bool isLast = material.sortOrder == SORT_TRANSLUCENT || IsTranslucent(layers.front().operation);
        const uint32_t sortOrder = isLast ? SORT_LAST : SORT_TRANSLUCENT;
        if (material.program)
            if (const HGrMaterial made = CreateByProgram(layers, flags, SORT_LAST, true, false))
                return made;
        for (const auto fade : {FadeSingle, FadeDual})
            if (const HGrMaterial made = fade(layers, flags, sortOrder))
                return made;
        const HGrMaterial added = FadeAdded(layers, flags, sortOrder);
        return added ? added : MakeOpaque(material, layers, false);
    }

    // Draws nothing but the alpha, with a clear layer over all.
    HGrMaterial MakeAlphaOnly(const MdlMaterial& material, Transforms transforms)
    {
        const ModelMaterialDefaults& defaults = ModelMaterialDefaultsGet();
        const uint32_t flags = m_set.options | GR_MATERIAL_ALPHA_ONLY;
        Layers layers = LayersOf(material, transforms);
        layers.push_back({defaults.clear.get(), GR_OP_CUT_OUT, 0, -1, 0});
        if (material.program)
            if (const HGrMaterial made = CreateByProgram(layers, flags, GR_SORT_DEFAULT, false, false))
                return made;
        if (layers.front().operation == GR_OP_REPLACE)
        {
            layers.resize(1);
            layers.front().texture = defaults.white.get();
        }
        return CreateFromLayers(layers, flags, GR_SORT_DEFAULT);
    }

    // ---- Materials that are files of their own

    HGrMaterial MakeBinary(const MdlBinaryMaterial& material, Transforms transforms)
    {
        const auto word = static_cast<uint32_t>(m_set.mode);
        const FileRef model = m_instance.geometry->File();
        const std::u16string file = MdlResolveName(m_geometry.binaryMaterialNames[material.name], model);
        if (word && m_set.effects)
        {
            if (!m_effect)
            {
                LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "no effect found for 0x%x", word);
                return nullptr;
            }
            m_set.instanceFlags |= m_effect->tints ? uint32_t{MDL_OPAQUE_ONLY} : 0;
            m_slot.substitute = ModelEffectsFindSubst(*m_set.effects, *m_effect, file, model);
            return m_slot.substitute ? MakeSubstitute(material, transforms, *m_slot.substitute) : nullptr;
        }
        if (word != MDL_MODE_FADED && word != MODE_ALPHA_ONLY)
            AddOwnParameters(material);
        std::vector<HGrTexture> textures;
        for (const MdlBinaryTexture& use : material.textures)
            textures.push_back(TextureOf(use.texture, use.slot));
        return CreateFromFile(file, textures, material, transforms);
    }

    HGrMaterial MakeSubstitute(const MdlBinaryMaterial& material, Transforms transforms, const ModelEffectSubst& subst)
    {
        std::vector<HGrTexture> textures;
        for (const ModelEffectSubst::Texture& texture : subst.textures)
        {
            if (!texture.texture && texture.ownTexture >= material.textures.size())
                return nullptr;
            const MdlBinaryTexture* own = texture.texture ? nullptr : &material.textures[texture.ownTexture];
            textures.push_back(own ? TextureOf(own->texture, own->slot) : texture.texture);
        }
        if (m_set.mode != MODE_ALPHA_ONLY)
            for (const uint32_t parameter : subst.parameters)
                if (parameter < material.endConstant - material.firstConstant)
                    m_set.parameters.push_back(material.firstConstant + parameter);
        return CreateFromFile(subst.material, textures, material, transforms);
    }

    void AddOwnParameters(const MdlBinaryMaterial& material)
    {
        for (uint32_t constant = material.firstConstant; constant < material.endConstant; ++constant)
            m_set.parameters.push_back(constant);
    }

    HGrMaterial CreateFromFile(const std::u16string& file, std::span<const HGrTexture> textures,
                               const MdlBinaryMaterial& material, Transforms transforms) const
    {
        return GrMaterialCreateFromFile(file.c_str(), textures, transforms, m_set.options | material.flags);
    }

    // ---- Displays for those who make content

    HGrMaterial MakeWithLevels(const MdlMaterial& material, Transforms transforms)
    {
        Layers layers = LayersOf(material, transforms);
        for (size_t i = 0; i < layers.size(); ++i)
        {
            layers[i].texture = LevelsOf(material.stages[i].texture);
            layers[i].flags |= GR_LAYER_POINT_MIPS;
        }
        return CreateFromLayers(std::move(layers), material.flags, material.sortOrder);
    }
    HGrMaterial MakeBinaryWithLevels(const MdlBinaryMaterial& material, Transforms transforms)
    {
        AddOwnParameters(material);
        std::vector<HGrTexture> textures;
        for (const MdlBinaryTexture& use : material.textures)
            textures.push_back(LevelsOf(use.texture));
        return CreateFromFile(
            MdlResolveName(m_geometry.binaryMaterialNames[material.name], m_instance.geometry->File()), textures,
            material, transforms);
    }
    HGrTexture LevelsOf(uint32_t texture) const
    {
        const HGrTexture levels = MdlGetLevelTexture(*m_instance.geometry, texture);
        return levels ? levels : ModelMaterialDefaultsGet().missing.get();
    }

    template <typename Material>
    HGrMaterial MakePlain(const Material&, Transforms)
    {
        return HandleDuplicate(ModelMaterialDefaultsGet().plain.get());
    }

    const MdlInstance& m_instance;
    const MdlGeometryContent& m_geometry;
    const MdlGeometryParts& m_parts;
    ModelMaterialSet& m_set;
    const ModelEffect* m_effect;
    ModelMaterialSet::Slot m_slot;     // the next one
};
}

void ModelMaterialSetFill(const MdlInstance& instance, ModelMaterialSet& set)
{
    SetMaker(instance, set).Fill();
}
