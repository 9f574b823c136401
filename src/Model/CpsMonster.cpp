#include "Base/rtl/Log.h"
#include "Model/CpsInt.h"
#include "Text/Const/ConstColor.h"

namespace
{
constexpr uint32_t SIGNAL_RESTLESS = 0xD0997AE3;
constexpr uint32_t CATEGORY = 1;     // of whatever lives
constexpr uint32_t MOST_PIECES = 8;

// Static models and creatures.
class CICompositeModel final : public CIComposite
{
public:
    explicit CICompositeModel(HModel model) { m_model.reset(model); }
};

CompositeMade<HComposite> MakeComposite(HModel model, float scale)
{
    CompositeMade<HComposite> made;
    made.model.reset(HandleDuplicate(model));
    made.composite.reset(HandleCreate<CIComposite>(new CICompositeModel(model), "HComposite", COMPOSITE_KEY));
    made.scale = scale;
    return made;
}

// The files of the pieces that a creature is made of, if it is.
std::vector<FileId> GetPieces(AgentId agent, const ModelCharacter& character)
{
    std::vector<FileId> pieces;
    if (character.flags & MODEL_CHARACTER_COMPOSITE && g_modelServices.getAgentPieces)
        pieces = g_modelServices.getAgentPieces(agent);
    if (pieces.size() >= MOST_PIECES)
    {
        LogPrint(LOG_INFO,
                 "CharCliCharacterEnumCompositeData() returned more than %u composite ids and the model geometry was "
                 "truncated.",
                 MOST_PIECES - 1);
        pieces.resize(MOST_PIECES);
    }
    return pieces;
}

ModelCharacter GetCharacter(AgentId agent)
{
    return g_modelServices.getAgentDefinition ? g_modelServices.getAgentDefinition(agent) : ModelCharacter{};
}

// Null when the file is no skeleton that pieces are put on.
HModel CreateFromPieces(FileId file, std::span<const FileId> pieces, const Vec3& position, uint32_t flags,
                        const ModelSlotTextures& textures)
{
    Owned<HModel> model(ModelCreateSkeleton(file, position, flags, textures));
    ModelCombinePartIds(model.get(), pieces);
    return ModelIsLoaded(model.get()) ? model.release() : nullptr;
}

HModel CompositeNpcModelBuild(AgentId agent, FileId file, const Vec3& position, const ModelSlotTextures& textures)
{
    const ModelCharacter character = GetCharacter(agent);
    const bool isRestless = character.flags & MODEL_CHARACTER_RESTLESS;
    const bool isInTown = g_modelServices.isInTown && g_modelServices.isInTown();
    const uint32_t flags = isRestless && isInTown ? uint32_t{MODEL_NO_AMBIENT_SOUNDS} : 0;
    HModel model = nullptr;
    if (const std::vector<FileId> pieces = GetPieces(agent, character); !pieces.empty())
        model = CreateFromPieces(file, pieces, position, flags, textures);
    if (!model)
        model = ModelCreate(file, position, flags, textures);
    if (isRestless)
        ModelSetSoundSignal(model, SIGNAL_RESTLESS, 1);
    ModelSetRenderGroup(model, CATEGORY);
    return model;
}

// How servers recolour a creature, and the size in percent that they give it.
struct CreatureColor
{
    explicit CreatureColor(uint32_t word)
        : hue(static_cast<int8_t>(word)), saturation(static_cast<int8_t>(word >> 8)),
          value(static_cast<int8_t>(word >> 16)), percent(word >> 24 ? word >> 24 : 100)
    {
    }
    bool ChangesHue() const { return hue || saturation || value; }
    ColorAdjust Adjust() const
    {
        return {0, 1, static_cast<float>(hue) * 0.0628f, static_cast<float>(saturation) * 0.01f + 1,
                static_cast<float>(value) * 0.01f + 1};
    }

    int8_t hue, saturation, value;
    uint32_t percent;
};

HModel CompositeMonsterModelCreate(AgentId agent, uint32_t definition, const Vec3& position, const CreatureColor& color)
{
    const ModelCharacter character =
        g_modelServices.getDefinition ? g_modelServices.getDefinition(definition) : ModelCharacter{};
    Owned<HGrTexture> skin(CompositeSkinCacheFind(definition));
    const bool isKnown = skin != nullptr;
    if (!isKnown && !CompositeSkinCacheHasRoom())
        return CompositeNpcModelBuild(agent, character.modelFile, position, {});
    if (!skin && character.skinFile != FILE_ID_NONE)
        skin.reset(GrTextureLoad(character.skinFile, GR_TEX_MODIFIABLE));
    const HModel model = CompositeNpcModelBuild(agent, character.modelFile, position, {skin.get()});
    if (isKnown || (!color.ChangesHue() && character.skinFile == FILE_ID_NONE))
        return model;

    const ModelSlotTexture look = ModelGetTexture(model, COMPOSITE_TARGET_SKIN);
    if (look.texture && color.ChangesHue())
        CompositeAdjustColors(look.texture.get(), color.Adjust());
    else if (color.ChangesHue())
        LogPrint(LOG_FAILURE,
                 "Monster class %u specifies a hue shift but model does not use MODEL_TEX_BLITID_SKIN.  FileId=%x.",
                 definition, IdNumber(character.modelFile));
    if (look.texture)
        CompositeSkinCacheAdd(definition, look.texture.get());
    return model;
}
}

CompositeMade<HComposite> CompositeMakeMonster(AgentId agent, uint32_t definition, const Vec3& position)
{
    const CreatureColor color(g_modelServices.getAgentColor ? g_modelServices.getAgentColor(agent) : 0);
    const HModel model = CompositeMonsterModelCreate(agent, definition, position, color);
    const float scale = static_cast<float>(color.percent) * 0.01f;
    if (color.percent != 100)
        ModelSetScale(model, scale);
    return MakeComposite(model, scale);
}

CompositeMade<HComposite> CompositeMakeStatic(FileId file, FileId geometry, const Vec3& position)
{
    HModel model = nullptr;
    if (geometry != FILE_ID_NONE)
        model = CreateFromPieces(file, {&geometry, 1}, position, 0, {});
    if (!model)
        model = ModelCreate(file, position, 0);
    ModelSetRenderGroup(model, CATEGORY);
    return MakeComposite(model, 1);
}

void CompositeSetNpcGeometry(HComposite handle, AgentId agent)
{
    const CIComposite* composite = HandleGetObject(handle, COMPOSITE_KEY);
    if (!ED_CHECK(composite) || !ED_CHECK(agent != AgentId{}))
        return;
    if (const std::vector<FileId> pieces = GetPieces(agent, GetCharacter(agent)); !pieces.empty())
        ModelCombinePartIds(composite->GetModel(), pieces);
}
