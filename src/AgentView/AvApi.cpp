#include "AgentView/AvCharInt.h"
#include "AgentView/AvGhost.h"
#include "AgentView/AvProj.h"
#include "AgentView/AvSound.h"
#include "AgentView/AvStreak.h"

#include "Base/rtl/Log.h"
#include "Engine/Map/Map.h"
#include "Engine/Path/PathApi.h"
#include "Graphics/Core/GrModel.h"
#include "Model/CpsCrowd.h"

#include <set>

constinit AvServices g_avServices = {};

namespace
{
constexpr uint32_t HANDS = 2;     // the first two slots of the equipment

struct State
{
    double millisecondsLeft = 0;     // that the store's clock hasn't taken yet
    bool isNextSecondWeapon = false;
    uint32_t shadowQuality = 0;     // from before the scene
    bool isPartyOld = false;        // as characters show who belongs to it
};
State s_state;

// The ground of the loaded map, as the store of agents asks for it.
constexpr AgGround GROUND = {.getDistance = [](const PathPos& a, const PathPos& b, float limit)
                             { return MapQueryPathDistance(a, b, limit, false); },
                             .findPath = MapQueryPath,
                             .goStraight = MapQueryPathDirection,
                             .findObstacle =
                                 [](const PathPos& from, const Vec2& velocity, float radius, const Rect& area)
                             {
                                 const PathTouch touch = MapQueryObstacle(from, velocity, radius, area);
                                 return AgTouch{touch.distance, touch.obstacle.centre, touch.obstacle.radius};
                             },
                             .isWalkable = MapIsOnPathMap};

// What a character is, from its view or else its record; null for one that nobody reported.
const CCharData* FindShown(AgentId agent)
{
    const CharView* view = AvManagerFindCharView(agent);
    return view ? &view->data : AvCharFindRecord(agent);
}

CharMeterDisplay GetMeter(AgentId agent, CharMeterIndex meter)
{
    const CCharData* data = FindShown(agent);
    return data ? data->Display(meter) : CharMeterDisplay{.fraction = 1};
}

template <typename Result, typename... Params, typename... Args>
void WithChar(AgentId agent, Result (CharView::*function)(Params...), Args... args)
{
    if (CharView* view = AvManagerFindCharView(agent))
        (view->*function)(args...);
}

void CreateChar(AgentId agent, DefinitionId definition, PlayerId player)
{
    if (!AvManagerTakes(agent))
        return;
    // Its id was used again before the former view went, whose end would reset the record.
    if (IAgentView* former = AvManagerFindView(agent))
        AvManagerRemoveView(*former);
    const Allegiance allegiance = g_avServices.getAllegiance ? g_avServices.getAllegiance(agent) : Allegiance::FRIEND;
    AvManagerAddView(std::make_unique<CharView>(agent, definition, allegiance, player));
    AvSelectOnViewCreated(agent);
    GamePost(AgentShown{agent});
}

void SetState(AgentId agent, uint32_t flags, bool isSeenAtOnce)
{
    if (!AvIsSomebody(agent))
        return;
    CCharData& record = AvCharGetRecord(agent);
    const uint32_t changed = (record.stateFlags ^ flags) & CHAR_TOLD_STATES;
    record.SetStateFlags(flags);
    CharView* view = AvManagerFindCharView(agent);
    if (view && isSeenAtOnce)
        view->SetDead(flags & CHAR_DEAD);
    if (!view && changed)
        GamePost(AgentStateChanged{agent, flags & CHAR_TOLD_STATES, changed});
    AvCharShow(agent, EvState{flags, isSeenAtOnce});
}

bool TakeSecondWeapon(AgentId agent)
{
    return AvManagerFindCharView(agent) && std::exchange(s_state.isNextSecondWeapon, false);
}
}

// --- Start, frame and end ---

void AvStartup()
{
    s_state = {};
    g_agGround = GROUND;
    AvManagerStart();
    AvMapStartup();
    AvTrailStart();
    AvDecalStartup();
    AvFootprintStartup();
    AvShadowStartup();
    AvCharStartup();
    AvCharQueueStart();
    AvSelectStart();
    AvSoundStart();
    AvMusicStart();
    AvTriggerStart();
}

void AvShutdown()
{
    AvCinematicEnd();     // one that is cut off by leaving the map
    // Views go first, also those whose modules forgot them: they give back what other modules hold for them.
    AgRemoveAllAgents(true);
    AvManagerStop();
    AvGhostShutdown();
    AvStreakShutdown();
    AvProjShutdown();
    AvMusicStop();
    AvSoundStop();
    AvTriggerShutdown();
    AvSelectStop();
    AvFlagShutdown();
    AvItemShutdown();
    AvCharShutdown();
    AvMannequinShutdown();
    AvCharAnimShutdown();
    AvShadowShutdown();
    AvFootprintShutdown();
    AvDecalShutdown();
    AvTrailStop();
    AvMapShutdown();
    AvCharQueueShutdown();
    g_agGround = {};
}

void AvUpdate(float seconds)
{
    if (!(seconds > 0))
        return;
    // The rest of a millisecond counts, or everybody would fall behind at high frame rates.
    const double passed = s_state.millisecondsLeft + seconds * 1000.0;
    const auto milliseconds = static_cast<uint32_t>(passed);
    s_state.millisecondsLeft = passed - milliseconds;
    AgAdvanceTime(milliseconds);

    // Once, however often a server says that the party is another one.
    if (std::exchange(s_state.isPartyOld, false))
        AvManagerForEach([](const IAgentView& view) { AvCharUpdatePartyMember(view.agent); });
    AvCharProcessPendingGhosts();
    AvDecalUpdate(seconds);
    AvMusicUpdate(seconds);
    AvTriggerUpdate(seconds);
    AvManagerUpdate(seconds);
    AvCharQueueUpdate();
    AvItemUpdate();
    AvSelectUpdate(seconds);
    AvShadowApplyPending();
}

void AvBeginDeeds()
{
    AvManagerForEach(
        [](IAgentView& view)
        {
            if (view.kind == AV_KIND_CHARACTER)
                static_cast<CharView&>(view).BeginDeeds();
        });
}

AvCollected AvCollectModels(std::vector<HGrModel>& models, float seconds)
{
    const size_t first = models.size();
    CompositeSetMiddle(AvManagerGetViewPoint());
    CompositeProcessPending();
    AvShadowUpdatePriorities();
    AvFootprintCollect(models, seconds);
    AvGhostCollect(models, seconds);
    const AvCollected collected = AvManagerCollectModels(models, seconds);
    AvProjCollect(models, seconds);
    AvStreakCollect(models, seconds);
    GrModelBindCurrentViewMany(std::span(models).subspan(first));
    return collected;
}

void AvSetViewAgent(AgentId agent)
{
    AvManagerSetViewAgent(agent);
    GamePost(ViewAgentChanged{agent});
}

void AvSetViewMarker(uint32_t marker)
{
    const std::optional<PathPos> place =
        g_avServices.getMarkerPlace ? g_avServices.getMarkerPlace(marker) : std::nullopt;
    if (!place)
        return;     // the server took it away
    AvManagerSetViewMarker(marker, *place);
    GamePost(ViewMarkerChanged{marker, *place});
}

void AvCinematicBegin()
{
    constexpr uint32_t IN_SCENES = 1;
    AvManagerSetCinematic(true);
    AvAgentsHidePush();
    s_state.shadowQuality = AvShadowGetQuality();
    AvShadowSetQuality(IN_SCENES);
}

void AvCinematicEnd()
{
    if (!AvIsCinematic())
        return;
    AvManagerSetCinematic(false);
    AvAgentsHidePop();
    // Also of those whom filters never choose: scenes are full of them.
    AvManagerForEach(
        [](const IAgentView& view)
        {
            AvCharStopScriptSequence(view.agent);
            AvCharSyncWeapons(view.agent, false);
        });
    AvShadowSetQuality(s_state.shadowQuality);
}

void AvLogSaved()
{
    LogPrint(LOG_FAILURE, "AgentView log saved to disk");
}

uint32_t AvPrefsGetShadowQuality(uint32_t pref)
{
    return ED_CHECK(pref == AV_PREF_SHADOWS) ? AvShadowGetQuality() : 0;
}

void AvPrefsSetShadowQuality(uint32_t pref, uint32_t quality)
{
    if (ED_CHECK(pref == AV_PREF_SHADOWS))
        AvShadowSetQuality(quality);
}

// --- Questions about any agent ---

bool AvAgentIsValid(AgentId agent)
{
    return AvManagerFindView(agent) && AgIsAgentActive(agent);
}

AvKind AvAgentGetKind(AgentId agent)
{
    const IAgentView* view = AvManagerFindView(agent);
    return view ? view->kind : AV_KIND_NONE;
}

Vec3 AvAgentGetPosition(AgentId agent)
{
    const IAgentView* view = AvManagerFindView(agent);
    return view ? view->position : Vec3();
}

Vec2 AvAgentGetFacing(AgentId agent)
{
    const IAgentView* view = AvManagerFindView(agent);
    return view ? view->facing : Vec2{1, 0};
}

Vec3 AvAgentGetVelocity(AgentId agent)
{
    IAgentView* view = AvManagerFindView(agent);
    return view ? view->GetVelocity() : Vec3();
}

float AvAgentGetHeight(AgentId agent)
{
    const IAgentView* view = AvManagerFindView(agent);
    return view ? view->Height() : 0;
}

void AvSetOpacityLevel(AgentId agent, uint32_t level)
{
    if (IAgentView* view = AvManagerFindView(agent))
        view->opacityLevel = static_cast<uint8_t>(std::min(level, 255u));
}

// --- Questions about characters ---

bool AvCharIsKnown(AgentId agent)
{
    return AvManagerFindCharView(agent) || AvCharGetLevel(agent) != LEVEL_UNKNOWN;
}

bool AvCharIsPlayer(AgentId agent)
{
    return AvCharGetPlayerNumber(agent) != PlayerId{};
}

PlayerId AvCharGetPlayerNumber(AgentId agent)
{
    const CharView* view = AvManagerFindCharView(agent);
    return view ? view->player : PlayerId{};
}

std::vector<GuildId> AvEnumGuilds()
{
    std::set<GuildId> guilds;
    AvManagerForEach(
        [&](const IAgentView& view)
        {
            if (view.kind == AV_KIND_CHARACTER)
                guilds.insert(static_cast<const CharView&>(view).data.guild);
        });
    return {guilds.begin(), guilds.end()};
}

uint32_t AvCharGetLevel(AgentId agent)
{
    const CCharData* data = FindShown(agent);
    return data ? data->level : LEVEL_UNKNOWN;
}

AvProfessions AvCharGetProfessions(AgentId agent)
{
    if (const CharView* view = AvManagerFindCharView(agent))
        return {view->GetProfession(0), view->GetProfession(1)};
    const CCharData* record = AvCharFindRecord(agent);
    return record ? AvProfessions{record->primaryProfession, record->secondaryProfession} : AvProfessions();
}

uint32_t AvCharGetFlags(AgentId agent)
{
    const CCharData* data = FindShown(agent);
    return data ? data->stateFlags : 0;
}

CharMeterDisplay AvCharGetMeter0(AgentId agent)
{
    return GetMeter(agent, METER_ENERGY);
}

CharMeterDisplay AvCharGetHealth(AgentId agent)
{
    return GetMeter(agent, METER_HEALTH);
}

Allegiance AvCharGetAllegiance(AgentId agent)
{
    const CharView* view = AvManagerFindCharView(agent);
    return view ? view->allegiance : Allegiance::NONE;
}

bool AvCharDefFlag10(AgentId agent)
{
    const CharView* view = AvManagerFindCharView(agent);
    const CharDefinition* definition =
        view && g_avServices.getDefinition ? g_avServices.getDefinition(view->definition) : nullptr;
    return definition && definition->flags & CHAR_HENCHMAN;
}

uint32_t AvCharGetNameColor(AgentId agent, bool isDetail)
{
    const CharView* view = AvManagerFindCharView(agent);
    return view ? view->GetNameColour(isDetail) : 0;
}

uint32_t AvCharGetTeamColour(AgentId agent)
{
    const CCharData* record = AvCharFindRecord(agent);
    return record ? record->teamColour : 0;
}

uint32_t AvCharGetEventByte(AgentId agent)
{
    const CharView* view = AvManagerFindCharView(agent);
    return view ? view->markerByte : 0;
}

AvModelCopy AvCharCreateModelCopy(AgentId agent)
{
    const CharView* view = AvManagerFindCharView(agent);
    return view ? view->CopyModel() : AvModelCopy();
}

// --- The life of characters ---

void AvCharCreate(AgentId agent, DefinitionId definition)
{
    CreateChar(agent, definition, PlayerId{});
}

void AvCharCreatePlayer(AgentId agent, DefinitionId definition, PlayerId player)
{
    CreateChar(agent, definition, player);
}

void AvCharRemove(AgentId agent)
{
    if (CharView* view = AvManagerFindCharView(agent))
        AvManagerRemoveView(*view);
    GamePost(AgentGone{agent});
}

void AvCharResetRecord(AgentId agent)
{
    if (AvIsSomebody(agent))
        AvCharGetRecord(agent).Reset();
}

void AvCharRebuildModel(AgentId agent)
{
    WithChar(agent, &CharView::RefreshAppearanceLater);
}

void AvCharUpdateAllResolutions()
{
    AvManagerForEach([](const IAgentView& view) { WithChar(view.agent, &CharView::UpdateResolution); });
}

void AvCharTransform(AgentId agent, DefinitionId form)
{
    WithChar(agent, &CharView::TransformInto, form);
}

void AvCharRevertForm(AgentId agent)
{
    WithChar(agent, &CharView::RevertForm);
}

void AvCharUpdateName(AgentId agent)
{
    WithChar(agent, &CharView::UpdateName);
}

void AvCharUpdatePartyMember(AgentId agent)
{
    const bool isInTown = !g_avServices.isInTown || g_avServices.isInTown();
    if (!isInTown)
        WithChar(agent, &CharView::UpdatePartyMember);
}

void AvCharUpdateAllPartyMembers()
{
    s_state.isPartyOld = true;
}

// --- What characters do ---

void AvCharQueueSync0(AgentId agent)
{
    AvCharAct(agent, ActSync0{});
}

void AvCharQueueSync1(AgentId agent)
{
    AvCharAct(agent, ActSync1{});
}

void AvCharQueueSync17(AgentId agent)
{
    AvCharAct(agent, ActSync17{});
}

void AvCharQueueSync18(AgentId agent)
{
    AvCharAct(agent, ActSync18{});
}

void AvCharQueueSync22(AgentId agent)
{
    AvCharAct(agent, ActSync22{});
}

void AvCharStopAction(AgentId agent)
{
    AvCharAct(agent, ActStop{});
}

void AvCharRunOff(AgentId agent)
{
    WithChar(agent, &CharView::RunOff);
}

void AvCharMeleeAttack(AgentId agent, AgentId target, bool isVariant)
{
    AvCharAct(agent, ActMelee{{}, target, isVariant, TakeSecondWeapon(agent)});
}

void AvCharAttackSkill(AgentId agent, AgentId target, SkillId skill)
{
    AvCharAct(agent, ActAttackSkill{{}, target, skill, TakeSecondWeapon(agent)});
}

void AvCharActivateSkill(AgentId agent, AgentId target, SkillId skill)
{
    AvCharAct(agent, ActSkill{{}, target, skill});
}

void AvCharSetActivationTime(AgentId agent, float seconds)
{
    AvCharAct(agent, ActActivationTime{{}, seconds});
}

void AvCharCastEnd(AgentId agent)
{
    AvCharAct(agent, ActCastEnd{});
}

void AvCharCastCancel(AgentId agent)
{
    AvCharAct(agent, ActCastCancel{});
}

void AvCharMarkSecondWeapon(AgentId agent)
{
    if (AvManagerFindCharView(agent))
        s_state.isNextSecondWeapon = true;
}

void AvCharPlaySequence(AgentId agent, uint32_t sequence, uint32_t variant, uint32_t playFlags)
{
    AvCharAct(agent, ActSequence{{}, sequence, variant, playFlags});
}

void AvCharProfessionGesture(AgentId agent, uint32_t value, uint32_t level)
{
    AvCharAct(agent, ActProfessionGesture{{}, value, level});
}

void AvCharGestureSequence(AgentId agent, uint32_t sequence, uint32_t level)
{
    AvCharAct(agent, ActGesture{{}, sequence, level});
}

void AvCharGestureLevel(AgentId agent, uint32_t sequence, uint32_t level)
{
    AvCharAct(agent, ActGestureLevel{{}, sequence, level});
}

void AvCharEquip(AgentId agent, uint32_t slot, ItemId item)
{
    AvCharAct(agent, ActEquip{{}, slot, item});
}

void AvCharClearWeaponSlot(AgentId agent, uint32_t slot)
{
    AvCharAct(agent, ActEmptySlot{{}, slot});
}

void AvCharSyncWeapons(AgentId agent, bool clear)
{
    for (uint32_t slot = 0; slot < HANDS; ++slot)
    {
        const ItemId item = !clear && g_avServices.getEquipment ? g_avServices.getEquipment(agent, slot) : ItemId{};
        if (clear)
            AvCharClearWeaponSlot(agent, slot);
        else if (item != ItemId{})
            AvCharEquip(agent, slot, item);
    }
}

void AvCharLaunchProjectile(AgentId agent, const PathPos& target, float seconds, EffectId effect, uint32_t projectile)
{
    ModelPreload(AvCharEffectFile(effect));     // it leaves when the attacker lets it go
    AvCharAct(agent, ActLaunch{{}, projectile, seconds, effect, target});
}

void AvCharAwaitProjectile(AgentId agent, uint32_t projectile, uint32_t value)
{
    AvCharAct(agent, ActAwait{{}, projectile, value});
}

void AvCharUseGadget(AgentId agent, uint32_t value)
{
    AvCharAct(agent, ActUseGadget{{}, value});
}

void AvCharResetComposite(AgentId agent)
{
    AvCharAct(agent, ActResetComposite{});
}

// --- What happens to characters: their records know at once, views when it is to be seen ---

void AvCharSetAura(AgentId agent, uint32_t aura, bool on)
{
    AvCharShow(agent, EvAura{aura, on});
}

void AvCharSignal(AgentId agent)
{
    AvCharShow(agent, EvSignal{});
}

void AvCharSetStateFlags(AgentId agent, uint32_t flags)
{
    SetState(agent, flags, true);
}

void AvCharSetStateFlagsLater(AgentId agent, uint32_t flags)
{
    SetState(agent, flags, false);
}

void AvCharKnockDown(AgentId agent, float seconds)
{
    AvCharShow(agent, EvKnockDown{seconds});
}

void AvCharAttackResult(AgentId agent, AgentId source, uint32_t result)
{
    AvCharShow(agent, EvAttackResult{source, result});
}

void AvCharEffect(AgentId agent, AgentId target, EffectId effect)
{
    AvCharShow(agent, EvEffect{target, effect});
}

void AvCharGroundEffect(const PathPos& place, AgentId agent, EffectId effect, uint32_t size, uint32_t variant)
{
    AvCharShow(AgentId{}, EvGroundEffect{place, agent, effect, static_cast<uint8_t>(std::min(size, 255u)),
                                         static_cast<uint8_t>(variant)});
}

void AvCharFloatGain(AgentId agent, int32_t amount)
{
    AvCharShow(agent, EvGain{amount});
}

void AvCharFloatNumber(AgentId agent, int32_t amount, uint32_t colorType)
{
    AvCharShow(agent, EvNumber{amount, colorType});
}

void AvCharFloatValue(AgentId agent, uint32_t value, uint32_t number)
{
    AvCharShow(agent, EvValue{value, number});
}

void AvCharSetLevel(AgentId agent, uint32_t level)
{
    if (!AvIsSomebody(agent))
        return;
    AvCharGetRecord(agent).level = static_cast<uint8_t>(level);
    if (!AvManagerFindCharView(agent))
        GamePost(AgentLevelChanged{agent, level});
    AvCharShow(agent, EvLevel{level});
}

void AvCharSetAllegiance(AgentId agent, Allegiance allegiance)
{
    AvCharShow(agent, EvAllegiance{allegiance});
}

void AvCharSetMarkerByte(AgentId agent, uint32_t value)
{
    AvCharShow(agent, EvMarker{value});
}

// --- What characters are ---

void AvCharSetLevelNow(AgentId agent, uint32_t level)
{
    if (!AvIsSomebody(agent))
        return;
    AvCharGetRecord(agent).level = static_cast<uint8_t>(level);
    if (CharView* view = AvManagerFindCharView(agent))
        view->SetLevel(level);
    else
        GamePost(AgentLevelChanged{agent, level});
}

void AvCharSetProfessions(AgentId agent, ProfessionId primary, ProfessionId secondary)
{
    if (!AvIsSomebody(agent))
        return;
    CCharData& record = AvCharGetRecord(agent);
    record.primaryProfession = primary;
    record.secondaryProfession = secondary;
    if (CharView* view = AvManagerFindCharView(agent))
        view->SetProfessions(primary, secondary);
    else
        GamePost(AgentProfessions{agent, primary, secondary});
}

void AvCharSetGuild(AgentId agent, GuildId guild)
{
    if (!AvIsSomebody(agent))
        return;
    AvCharGetRecord(agent).guild = guild;
    if (CharView* view = AvManagerFindCharView(agent); view && view->data.guild != guild)
        view->SetGuild(guild);
}

void AvCharForceGuild(AgentId agent, GuildId guild)
{
    WithChar(agent, &CharView::SetGuild, guild);
}

void AvCharSetTeamColour(AgentId agent, uint32_t color)
{
    if (!AvIsSomebody(agent))
        return;
    AvCharGetRecord(agent).teamColour = static_cast<uint8_t>(color);
    if (CharView* view = AvManagerFindCharView(agent); view && view->data.teamColour != color)
        view->SetTeamColour(color);
}

void AvCharSetPose(AgentId agent, uint32_t pose)
{
    if (!AvIsSomebody(agent))
        return;
    AvCharGetRecord(agent).pose = static_cast<uint8_t>(pose);
    WithChar(agent, &CharView::SetPoseIndex, pose);
}

void AvCharSetEventGlow(AgentId agent, uint32_t glow)
{
    WithChar(agent, &CharView::SetEventGlow, glow);
}

void AvCharSetEmblemShown(AgentId agent, bool isShown)
{
    WithChar(agent, &CharView::SetEmblemShown, isShown);
}

void AvCharSetAttackTiming(AgentId agent, float interval, float speed)
{
    if (interval > 0 && speed > 0)
        WithChar(agent, &CharView::SetAttackTiming, interval, speed);
}

void AvCharShowBang(AgentId agent, uint32_t bang)
{
    WithChar(agent, &CharView::ShowBang, bang);
}

void AvCharHideBangs(AgentId agent)
{
    WithChar(agent, &CharView::HideBangs);
}

void AvCharPlaySound(AgentId agent, FileId file, uint32_t flags)
{
    WithChar(agent, &CharView::PlaySound, file, flags);
}

// --- Characters in cinematics ---

void AvCharFadeTo(AgentId agent, uint32_t milliseconds, float opacity)
{
    WithChar(agent, &CharView::FadeTo, opacity, milliseconds);
}

void AvCharPlayScriptSequence(AgentId agent, uint32_t sequence, bool loops, uint32_t variant)
{
    WithChar(agent, &CharView::PlayScriptSequence, sequence, loops, variant);
}

void AvCharStopScriptSequence(AgentId agent)
{
    WithChar(agent, &CharView::StopScriptSequence);
}

void AvCharAddLayer(AgentId agent, uint32_t layer, bool isOnce)
{
    WithChar(agent, &CharView::AddLayer, layer, isOnce);
}

void AvCharRemoveLayer(AgentId agent, uint32_t layer)
{
    WithChar(agent, &CharView::RemoveLayer, layer);
}

void AvCharSetLayerPosition(AgentId agent, uint32_t layer, float position)
{
    WithChar(agent, &CharView::SetLayerPosition, layer, position);
}

void AvCharStartSpeech(AgentId agent, HSound sound)
{
    WithChar(agent, &CharView::StartSpeech, sound);
}

void AvCharStopSpeech(AgentId agent)
{
    WithChar(agent, &CharView::StopSpeech);
}
