#include "Base/rtl/HashBytes.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Model/Amet.h"
#include "Model/MdlMatBuild.h"
#include "Model/ModelLighting.h"

#include <algorithm>

namespace
{
constexpr MdlTime KEPT_UNUSED = 10 * MDL_SECOND;

bool s_hasHalfLight = false;     // on this map
int32_t s_lightingHolds = 0;
int32_t s_loadingDraws = 0;

struct UnusedSets
{
    List<ModelMaterialSet, &ModelMaterialSet::unused> list;     // the first one was released first
    int64_t clock = 0;
};
UnusedSets& Unused()
{
    static UnusedSets& unused = *new UnusedSets;
    return unused;
}

std::unique_ptr<ModelMaterialDefaults>& Defaults()
{
    static auto& defaults = *new std::unique_ptr<ModelMaterialDefaults>;
    return defaults;
}

Owned<HGrMaterial> MakeWhite(HGrTexture white, GrLayerOp operation, uint32_t layerFlags, uint32_t flags)
{
    const GrMatLayer layer = {white, operation, layerFlags, 0, 0};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}, flags));
}

// The flags that all materials of an instance share. Half the light is among them, so a change of it needs new sets.
uint32_t OptionsOf(const MdlInstance& instance)
{
    constexpr struct
    {
        uint32_t instance, material;
    } PAIRS[] = {{MODEL_SCENERY, GR_MATERIAL_NO_DIRECTIONAL},
                 {MODEL_NO_FOG, GR_MATERIAL_NO_FOG},
                 {MODEL_WRAPPED_LIGHT, GR_MATERIAL_WRAPPED_LIGHT}};
    uint32_t options = ModelGetLightingMode() ? 0 : uint32_t{GR_MATERIAL_HALF_LIGHT};
    if (!instance.Has(MODEL_READY_AT_ONCE) && s_loadingDraws == 0)
        options |= GR_MATERIAL_WAITS;
    for (const auto& [flag, option] : PAIRS)
        if (instance.Has(flag))
            options |= option;
    return options;
}

// What tells the sets of a geometry apart. Handles are reused, so the objects behind them count.
struct Look
{
    int32_t mode;
    uint32_t options;
    std::shared_ptr<const ModelEffectTable> effects;
    std::array<const void*, MDL_SLOTS> textures;

    Look(const MdlInstance& instance, int32_t wanted)
        : mode(wanted), options(OptionsOf(instance)), effects(ModelEffectsGetTable(*instance.geometry->content)),
          textures(ObjectsOf(instance.slots))
    {
    }

    static std::array<const void*, MDL_SLOTS> ObjectsOf(const std::array<Owned<HGrTexture>, MDL_SLOTS>& slots)
    {
        std::array<const void*, MDL_SLOTS> objects;
        std::ranges::transform(slots, objects.begin(),
                               [](const Owned<HGrTexture>& texture)
                               { return HandleGetRecObject(HandleToRec(texture.get()), GR_KEY_TEXTURE); });
        return objects;
    }

    // In a crowd that is dyed in many colours, each may have textures of its own.
    uint32_t Key() const { return HashBytes({reinterpret_cast<const uint8_t*>(textures.data()), sizeof textures}); }
    bool IsOf(const ModelMaterialSet& set) const
    {
        return set.mode == mode && set.options == options && set.effects == effects &&
               ObjectsOf(set.textures) == textures;
    }
};

ModelMaterialSet& FindOrCreate(const MdlInstance& instance, int32_t mode)
{
    MdlGeometry& geometry = *instance.geometry;
    const Look look(instance, mode);
    const uint32_t key = look.Key();
    const auto [first, end] = geometry.materialSets.equal_range(key);
    for (auto known = first; known != end; ++known)
        if (look.IsOf(*known->second))
            return *known->second;

    auto set = std::make_unique<ModelMaterialSet>();
    set->mode = mode;
    set->options = look.options;
    set->effects = look.effects;
    set->geometry = &geometry;
    set->key = key;
    for (size_t slot = 0; slot < MDL_SLOTS; ++slot)
        if (instance.slots[slot])
            set->textures[slot].reset(HandleDuplicate(instance.slots[slot].get()));
    ModelMaterialSetFill(instance, *set);
    return *geometry.materialSets.emplace(key, std::move(set))->second;
}

void End(const ModelMaterialSet& set)
{
    auto& sets = set.geometry->materialSets;
    const auto [first, end] = sets.equal_range(set.key);
    sets.erase(std::find_if(first, end, [&set](const auto& one) { return one.second.get() == &set; }));
}
}

const ModelMaterialDefaults& ModelMaterialDefaultsGet()
{
    if (Defaults())
        return *Defaults();
    Defaults() = std::make_unique<ModelMaterialDefaults>();
    ModelMaterialDefaults& made = *Defaults();
    made.clear.reset(GrBuildColorTexture(0x00000000));
    made.white.reset(GrBuildColorTexture(0xFFFFFFFF));
    made.missing.reset(GrBuildColorTexture(0xFF300000));
    made.withoutEffect =
        MakeWhite(made.white.get(), GR_OP_REPLACE,
                  GR_LAYER_NEW_GROUP | GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA,
                  GR_MATERIAL_TWO_SIDED);
    made.plain = MakeWhite(made.white.get(), GR_OP_BLEND,
                           GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA, 0);
    // It blends what it doesn't show, to come among what shines through: bars and spells behind a faded tree come first.
    made.depth = MakeWhite(made.white.get(), GR_OP_BLEND, 0, GR_MATERIAL_NO_COLOR);
    made.depthTwoSided = MakeWhite(made.white.get(), GR_OP_BLEND, 0, GR_MATERIAL_NO_COLOR | GR_MATERIAL_TWO_SIDED);
    return made;
}

void ModelMaterialDefaultsFree()
{
    Defaults().reset();
}

void ModelMaterialSetAcquire(MdlInstance& instance, int32_t mode, ModelMaterialSet*& current, uint32_t& instanceFlags)
{
    ModelMaterialSet& set = FindOrCreate(instance, mode);
    set.unused.Unlink();
    ++set.references;
    if (current)
        instanceFlags &= ~current->instanceFlags;
    ModelMaterialSetRelease(current);
    instanceFlags |= set.instanceFlags;
    current = &set;
}

void ModelMaterialSetRelease(ModelMaterialSet*& current)
{
    ModelMaterialSet* set = std::exchange(current, nullptr);
    if (!set || !ED_CHECK(set->references > 0) || --set->references > 0)
        return;
    set->released = Unused().clock;
    Unused().list.Append(*set);
}

void ModelMaterialSetsExpire(MdlTime units)
{
    UnusedSets& unused = Unused();
    unused.clock += units;
    while (const ModelMaterialSet* first = unused.list.First())
    {
        if (unused.clock - first->released < KEPT_UNUSED)
            return;
        End(*first);
    }
}

void ModelMaterialSetsFreeReleased()
{
    while (const ModelMaterialSet* first = Unused().list.First())
        End(*first);
}

bool ModelMaterialsReady(const MdlInstance& instance)
{
    return s_loadingDraws != 0 ||
           std::ranges::all_of(
               instance.geometry->content->geosets, [&instance](const MdlGeoset& geoset)
               { return GrMaterialIsReady(instance.opaqueMaterials->slots[geoset.material].material.get()); });
}

void ModelSetLightingMode(bool on)
{
    const bool before = ModelGetLightingMode();
    s_hasHalfLight = on;
    if (ModelGetLightingMode() != before)
        ModelMaterialSetsFreeReleased();
}

void ModelHoldLightingMode(bool on)
{
    const bool before = ModelGetLightingMode();
    s_lightingHolds += on ? 1 : -1;
    ED_CHECK(s_lightingHolds >= 0);
    if (ModelGetLightingMode() != before)
        ModelMaterialSetsFreeReleased();
}

bool ModelGetLightingMode()
{
    return s_hasHalfLight || s_lightingHolds > 0;
}

void ModelSetLoadingDraw(bool on)
{
    s_loadingDraws += on ? 1 : -1;
}
