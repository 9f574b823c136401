#include "AgentView/AvCharInt.h"

#include "AgentView/AvSound.h"
#include "Base/rtl/File.h"
#include "Text/Rules/CharData.h"
#include "Text/TextNames.h"

#include <algorithm>

namespace
{
constexpr ModelSequenceId TALKS{0x339EC012};     // opens the mouth
constexpr CharDefinition NO_DEFINITION = {};

constexpr AvFilter ALLEGIANCES[] = {FILTER_FRIENDS, FILTER_ANIMALS,  FILTER_ENEMIES,
                                    FILTER_ALLIES,  FILTER_ALLIES_5, FILTER_NPCS};     // from Allegiance::FRIEND on
constexpr float LAST = 1;                                                              // the penalty
}

CharView::CharView(AgentId agent, DefinitionId definition, Allegiance allegiance, PlayerId player)
    : CharQueue(agent), definition(definition), player(player), allegiance(allegiance)
{
    isOwn = player != PlayerId{} && g_avServices.getOwnPlayer && g_avServices.getOwnPlayer() == player;
    RebuildModel();
    CCharData& record = AvCharGetRecord(agent);
    if (record.level == LEVEL_UNKNOWN)
        record.level = static_cast<uint8_t>(Definition().level);
    data = record;
    SetWeapons({}, {});
    ScheduleIdleVariation();
    m_bar.SetColour(GetNameColour(false));
    if (data.stateFlags & CHAR_DEAD)
    {
        isDead = true;
        SetLies(true);
    }
    if (data.stateFlags & CHAR_POSES)
        ApplyPose(true);
    else
        PlayKind(IdleKind());
    if (data.stateFlags & CHAR_LINKED)
        LinkState();
    UpdatePartyMember();
}

CharView::~CharView()
{
    if (!isPartyMember)
        AvCharGetRecord(agent).Reset();
    AvCharForgetEffects(agent);
    LeaveCombatStance(false);
    EndGesture();
    RemoveLinks(true);
    GamePost(CharacterEnded{agent});
}

const CharDefinition& CharView::Definition() const
{
    const CharDefinition* is = g_avServices.getDefinition ? g_avServices.getDefinition(definition) : nullptr;
    return is ? *is : NO_DEFINITION;
}

uint32_t CharView::Sex() const
{
    return CharDataGetField(APPEARANCE_SEX, Definition().appearance);
}

void CharView::Update(float seconds)
{
    IAgentView::Update(seconds);
    if (isViewAgent)
        AvManagerSetViewPoint(position);
    UpdateWater();
    RefreshStaleLook();
    ProcessUnboundEvents();
    if (isDeathPending)
        CompleteDeath();
    else
        ProcessActions();
    Move();
    FollowSpeech();
    FadeStep(seconds);
    if (animKind != ANIM_NAMED && animKind != ANIM_NAMED_LOOP)
        EndGesture();
    if (isDead)
        return;
    for (CharMeter& meter : data.meters)
        meter.Tick(seconds);
    if (HasFlag(AV_HIGHLIGHTED | AV_SELECTED | AV_SECONDARY) || Health() < 1)
        m_bar.SetFraction(Health());
}

void CharView::BeginDeeds()
{
    RefreshStaleLook();
    ProcessUnboundEvents();
    if (!isDeathPending)
        ProcessActions();
}

void CharView::OnAllShown()
{
    const CCharData& record = AvCharGetRecord(agent);
    for (uint32_t i = 0; i < METERS; ++i)
        data.meters[i].adjusted = std::min(record.meters[i].adjusted, record.meters[i].value);
}

bool CharView::IsChosenBy(uint32_t filter) const
{
    const CharDefinition& is = Definition();
    if (is.flags & CHAR_NEVER_SELECTABLE)
        return false;
    const uint32_t index = static_cast<uint32_t>(allegiance) - static_cast<uint32_t>(Allegiance::FRIEND);
    const bool isKnown = index < std::size(ALLEGIANCES);
    const bool isNamed = (filter & FILTER_PLAYERS && player != PlayerId{}) ||
                         (filter & FILTER_HENCHMEN && is.flags & CHAR_HENCHMAN) || (filter & FILTER_BANG && bang);
    if (!isNamed && !(isKnown && filter & ALLEGIANCES[index]))
        return false;
    if (filter & FILTER_NOT_VIEW_AGENT && isViewAgent)
        return false;
    if (!isDead)
        return !(isKnown && filter & FILTER_NO_LIVING_FRIENDS << index);
    return is.flags & CHAR_SELECTABLE_DEAD && !(isKnown && filter & FILTER_NO_DEAD_FRIENDS << index) &&
           !(filter & FILTER_NO_MARKED_DEAD && data.stateFlags & CHAR_MARKED);
}

std::optional<float> CharView::MatchesFilter(uint32_t filter) const
{
    if (!IsChosenBy(filter))
        return std::nullopt;
    const bool isLast =
        (isDead && filter & FILTER_DEAD_LAST) || (allegiance == Allegiance::NPC && filter & FILTER_NPCS_LAST);
    return isLast ? LAST : 0;
}

// --- Values ---

void CharView::SetAllegiance(Allegiance newAllegiance)
{
    const bool hasChanged = std::exchange(allegiance, newAllegiance) != newAllegiance;
    Refilter();
    UpdateName();
    if (hasChanged)
        GameShow(AgentSideChanged{agent});
}

void CharView::SetLevel(uint32_t level)
{
    data.level = static_cast<uint8_t>(level);
    GameShow(AgentLevelChanged{agent, level});
}

void CharView::SetProfessions(ProfessionId primary, ProfessionId secondary)
{
    data.primaryProfession = primary;
    data.secondaryProfession = secondary;
    GameShow(AgentProfessions{agent, primary, secondary});
}

void CharView::SetGuild(GuildId guild)
{
    data.guild = guild;
    UpdateEmblem();
    RefreshTag();
}

void CharView::SetTeamColour(uint32_t color)
{
    data.teamColour = static_cast<uint8_t>(color);
    UpdateEmblem();
    UpdateName();
}

void CharView::SetPoseIndex(uint32_t pose)
{
    data.pose = static_cast<uint8_t>(pose);
}

void CharView::SetAttackTiming(float interval, float speed)
{
    attackInterval = interval;
    attackSpeed = speed;
}

ProfessionId CharView::GetProfession(uint32_t index) const
{
    if (index)
        return data.secondaryProfession;
    const CharDefinition& is = Definition();
    const bool isTold = data.primaryProfession != ProfessionId{} || !(is.flags & CHAR_HAS_PROFESSION);
    return isTold ? data.primaryProfession : is.profession;
}

float CharView::Health() const
{
    return std::min(data.meters[METER_HEALTH].adjusted, data.meters[METER_HEALTH].value);
}

void CharView::SetViewAgent(bool on)
{
    isViewAgent = on;
    if (on)
        AvManagerSetViewPoint(position);
}

void CharView::UpdatePartyMember()
{
    const CharDefinition& is = Definition();
    const auto ask = [](auto* service, auto id) { return service && service(id); };
    bool isMember = player != PlayerId{} || is.flags & CHAR_HENCHMAN;
    if (!AvMapIsTown())
        isMember = player != PlayerId{}           ? ask(g_avServices.isPartyPlayer, player)
                   : is.flags & CHAR_HENCHMAN     ? ask(g_avServices.isPartyHenchman, agent)
                   : is.flags & CHAR_PARTY_MEMBER ? ask(g_avServices.isPartyHero, agent)
                                                  : ask(g_avServices.isMinion, agent);
    if (isPartyMember == isMember)
        return;
    isPartyMember = isMember;
    if (isInCombat)
        isMember ? AvManagerLockPush() : AvManagerLockPop();
}

// --- Voice ---

bool CharView::PlaySound(FileId file, uint32_t soundFlags)
{
    if (m_lastSound && SndIsActive(m_lastSound.get()))
        return false;
    soundFlags &= ~SND_FORGET;
    if (player != PlayerId{})
        soundFlags |= SND_OF_PLAYER;
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, name);
    m_lastSound.reset(SndPlay3d(name, soundFlags, position));
    if (soundFlags & SND_LEVEL && m_lastSound)
        StartSpeech(m_lastSound.get());
    return true;
}

void CharView::StartSpeech(HSound sound)
{
    StopSpeech();
    m_speech.reset(HandleDuplicate(sound));
    ModelPlayDeformer(model.get(), TALKS, 1, MODEL_PLAY_ONCE | MODEL_PLAY_FROZEN);
}

void CharView::StopSpeech()
{
    if (!m_speech)
        return;
    if (SndIsActive(m_speech.get()))
        SndClose(m_speech.get());
    m_speech.reset();
    ModelStopDeformer(model.get(), TALKS);
}

void CharView::FollowSpeech()
{
    if (m_speech && !SndIsActive(m_speech.get()))
        StopSpeech();
    if (m_speech)
        ModelSetDeformerPhase(model.get(), TALKS, std::min(SndGetLevel(m_speech.get()), 1.0f));
}

// --- Opacity ---

void CharView::FadeTo(float target, uint32_t milliseconds)
{
    m_opacityTarget = target;
    m_opacityRate = milliseconds ? (target - m_opacity) / (static_cast<float>(milliseconds) * 0.001f) : 0;
    if (!milliseconds)
        ShowOpacity(target);
}

void CharView::FadeStep(float seconds)
{
    if (m_opacity == m_opacityTarget)
        return;
    const float next = m_opacity + m_opacityRate * seconds;
    const bool isThere = m_opacityRate > 0 ? next >= m_opacityTarget : next <= m_opacityTarget;
    ShowOpacity(isThere ? m_opacityTarget : next);
}

void CharView::ShowOpacity(float opacity)
{
    m_opacity = opacity;
    opacityLevel = static_cast<uint8_t>(std::clamp(opacity * 255, 0.0f, 255.0f));
    SetFlag(AV_TRANSLUCENT, opacityLevel < 255);
}

// --- Module ---

void AvLogCoded(uint32_t level, CodedText name, const char16_t* text)
{
    if (!name)
    {
        LogPrintW(level, u"%s", text);
        return;
    }
    const auto log = [](uintptr_t toLevel, const char16_t* line)
    { LogPrintW(static_cast<uint32_t>(toLevel), u"%s", line); };
    TextDecodeStart(CodedText(TEXT_SPEECH, Str1(name), Lit2(text)), log, level);
}

void AvCharStartup()
{
    static const bool s_once = (AvSeqRegisterFallbacks(), true);
    static_cast<void>(s_once);
    AvCharBarStartup();
}

void AvCharShutdown()
{
    AvCharEffectShutdown();
    AvCharBarShutdown();
    AvCharDataShutdown();
}
