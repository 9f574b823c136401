// Not built yet.
#include "AgentView/AvCharInt.h"

namespace
{
constexpr ModelSequenceId IDLE{0x8985FC38};
}

// So far a character only stands, and glides when it walks.
CharView::CharView(AgentId agent, DefinitionId definition, Allegiance allegiance, PlayerId player)
    : IAgentView(agent, AV_KIND_CHARACTER), definition(definition), player(player), allegiance(allegiance)
{
    RebuildModel();
    CCharData& record = AvCharGetRecord(agent);
    const CharDefinition* is = g_avServices.getDefinition ? g_avServices.getDefinition(definition) : nullptr;
    if (record.level == LEVEL_UNKNOWN && is)
        record.level = static_cast<uint8_t>(is->level);
    data = record;
}

void CharView::RebuildModel()
{
    const CharDefinition* is = g_avServices.getDefinition ? g_avServices.getDefinition(definition) : nullptr;
    const auto use = [this](auto made)
    {
        composite = std::move(made.composite);
        SetModel(made.model.get());
        SetScale(made.scale, true);
    };
    if (player != PlayerId{})
        use(CompositePlayerCreate(0, CompositeResolution::FULL, is ? is->appearance : 0, position));
    else
        use(CompositeCreateMonster(agent, IdNumber(definition), position));
    if (model)
        ModelPlaySequence(model.get(), IDLE, 0);
}

void CharView::CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models)
{
    Fade();
    if (!model)
        return;
    ModelAnimate(model.get(), isCulled ? nullptr : &models, seconds);
    if (!isCulled)
        flags |= AV_DRAWN;
}

void CharView::SetLevel(uint32_t level)
{
    data.level = static_cast<uint8_t>(level);
    GamePost(AgentLevelChanged{agent, level});
}

void CharView::SetProfessions(uint32_t primary, uint32_t secondary)
{
    data.primaryProfession = static_cast<uint8_t>(primary);
    data.secondaryProfession = static_cast<uint8_t>(secondary);
    GamePost(AgentProfessions{agent, primary, secondary});
}

void CharView::SetGuild(GuildId guild)
{
    data.guild = guild;
}

void CharView::SetTeamColour(uint32_t color)
{
    data.teamColour = static_cast<uint8_t>(color);
}

void CharView::SetPoseIndex(uint32_t pose)
{
    data.pose = static_cast<uint8_t>(pose);
}

uint32_t CharView::GetProfession(uint32_t index) const
{
    if (index)
        return data.secondaryProfession;
    const CharDefinition* is = g_avServices.getDefinition ? g_avServices.getDefinition(definition) : nullptr;
    return data.primaryProfession || !is || !(is->flags & CHAR_HAS_PROFESSION) ? data.primaryProfession
                                                                               : is->profession;
}

void CharView::SetDead(bool isDead)
{
    SetLies(isDead);
}

void CharView::SetViewAgent(bool)
{
}

void CharView::UpdatePartyMember()
{
}

void CharView::TransformInto(DefinitionId)
{
}

void CharView::RevertForm()
{
}

AvModelCopy CharView::CopyModel() const
{
    return {};
}

void CharView::SetEventGlow(uint32_t)
{
}

void CharView::SetEmblemShown(bool)
{
}

void CharView::SetAttackTiming(float, float)
{
}

uint32_t CharView::GetNameColour(bool) const
{
    return {};
}

void CharView::ShowBang(uint32_t)
{
}

void CharView::HideBangs()
{
}

void CharView::PlaySound(FileId, uint32_t)
{
}

void CharView::FadeTo(float, uint32_t)
{
}

void CharView::PlayScriptSequence(uint32_t, bool, float)
{
}

void CharView::StopScriptSequence()
{
}

void CharView::AddLayer(uint32_t, float)
{
}

void CharView::RemoveLayer(uint32_t)
{
}

void CharView::SetLayerPosition(uint32_t, float)
{
}

void CharView::StartSpeech(HSound)
{
}

void CharView::StopSpeech()
{
}

void AvCharStartup()
{
}

void AvCharShutdown()
{
    AvCharDataShutdown();
}

void AvCharPrepareFrame()
{
}
