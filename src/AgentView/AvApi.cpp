// Not built yet.
#include "AgentView/AvApi.h"

#include "AgentView/AvServices.h"

constinit AvServices g_avServices = {};

void AvStartup()
{
}

void AvShutdown()
{
}

void AvUpdate(float)
{
}

AvCollected AvCollectModels(std::vector<HGrModel>&, float)
{
    return {};
}

void AvSetCamera(const Vec3&, const Vec3&)
{
}

void AvSetCameraMode(uint32_t)
{
}

void AvSetViewAgent(AgentId)
{
}

void AvSetViewMarker(uint32_t)
{
}

AgentId AvGetViewAgent()
{
    return {};
}

uint32_t AvManagerGetViewMarker()
{
    return {};
}

void AvManagerSetTagFilter(uint32_t)
{
}

void AvManagerSetNearTagFilter(uint32_t)
{
}

void AvAgentsHidePush()
{
}

void AvAgentsHidePop()
{
}

void AvCinematicBegin()
{
}

void AvCinematicEnd()
{
}

bool AvIsCinematic()
{
    return {};
}

void AvLogSaved()
{
}

uint32_t AvPrefsGetShadowQuality(uint32_t)
{
    return {};
}

void AvPrefsSetShadowQuality(uint32_t, uint32_t)
{
}

std::vector<AgentId> AvEnumAgents(uint32_t)
{
    return {};
}

std::vector<AgentId> AvQueryRect(const Rect&, uint32_t)
{
    return {};
}

AgentId AvPickAgent(uint32_t, const Vec2&)
{
    return {};
}

bool AvAgentIsValid(AgentId)
{
    return {};
}

AvKind AvAgentGetKind(AgentId)
{
    return {};
}

Vec3 AvAgentGetPosition(AgentId)
{
    return {};
}

Vec2 AvAgentGetFacing(AgentId)
{
    return {};
}

Vec3 AvAgentGetVelocity(AgentId)
{
    return {};
}

float AvAgentGetHeight(AgentId)
{
    return {};
}

void AvSetOpacityLevel(AgentId, uint32_t)
{
}

bool AvCharIsKnown(AgentId)
{
    return {};
}

bool AvCharIsPlayer(AgentId)
{
    return {};
}

PlayerId AvCharGetPlayerNumber(AgentId)
{
    return {};
}

uint32_t AvCharGetLevel(AgentId)
{
    return LEVEL_UNKNOWN;
}

AvProfessions AvCharGetProfessions(AgentId)
{
    return {};
}

uint32_t AvCharGetFlags(AgentId)
{
    return {};
}

CharMeterDisplay AvCharGetMeter0(AgentId)
{
    return {};
}

CharMeterDisplay AvCharGetHealth(AgentId)
{
    return {};
}

Allegiance AvCharGetAllegiance(AgentId)
{
    return Allegiance::NONE;
}

bool AvCharDefFlag10(AgentId)
{
    return {};
}

uint32_t AvCharGetNameColor(AgentId, bool)
{
    return {};
}

uint32_t AvCharGetTeamColour(AgentId)
{
    return {};
}

uint32_t AvCharGetEventByte(AgentId)
{
    return {};
}

AvModelCopy AvCharCreateModelCopy(AgentId)
{
    return {};
}

void AvCharCreate(AgentId, DefinitionId)
{
}

void AvCharCreatePlayer(AgentId, DefinitionId, PlayerId)
{
}

void AvCharRemove(AgentId)
{
}

void AvCharResetRecord(AgentId)
{
}

void AvCharRebuildModel(AgentId)
{
}

void AvCharTransform(AgentId, DefinitionId)
{
}

void AvCharRevertForm(AgentId)
{
}

void AvCharUpdatePartyMember(AgentId)
{
}

void AvCharUpdateAllPartyMembers()
{
}

void AvCharRunWhenIdle(void (*proc)())
{
    proc();
}

void AvCharQueueSync0(AgentId)
{
}

void AvCharQueueSync1(AgentId)
{
}

void AvCharQueueSync17(AgentId)
{
}

void AvCharQueueSync18(AgentId)
{
}

void AvCharQueueSync22(AgentId)
{
}

void AvCharStopAction(AgentId)
{
}

void AvCharMeleeAttack(AgentId, AgentId, bool)
{
}

void AvCharAttackSkill(AgentId, AgentId, SkillId)
{
}

void AvCharActivateSkill(AgentId, AgentId, SkillId)
{
}

void AvCharSetActivationTime(AgentId, float)
{
}

void AvCharCastEnd(AgentId)
{
}

void AvCharCastCancel(AgentId)
{
}

void AvCharMarkSecondWeapon(AgentId)
{
}

void AvCharPlaySequence(AgentId, uint32_t, uint32_t, uint32_t)
{
}

void AvCharProfessionGesture(AgentId, uint32_t, uint32_t)
{
}

void AvCharGestureSequence(AgentId, uint32_t, uint32_t)
{
}

void AvCharGestureLevel(AgentId, uint32_t, uint32_t)
{
}

void AvCharEquip(AgentId, uint32_t, ItemId)
{
}

void AvCharClearWeaponSlot(AgentId, uint32_t)
{
}

void AvCharSyncWeapons(AgentId, bool)
{
}

void AvCharLaunchProjectile(AgentId, const PathPos&, float, uint32_t, uint32_t)
{
}

void AvCharAwaitProjectile(AgentId, uint32_t, uint32_t)
{
}

void AvCharUseGadget(AgentId, uint32_t)
{
}

void AvCharResetComposite(AgentId)
{
}

void AvCharSetAura(AgentId, uint32_t, bool)
{
}

void AvCharSignal(AgentId)
{
}

void AvCharHealthChange(AgentId, AgentId, float, uint32_t, uint32_t)
{
}

void AvCharMeterChange(AgentId, AgentId, uint32_t, float, uint32_t, uint32_t)
{
}

void AvCharMeter0Change(AgentId, uint32_t, float)
{
}

void AvCharSetMeter(AgentId, uint32_t, float, float)
{
}

void AvCharSetMeterMax(AgentId, uint32_t, uint32_t)
{
}

void AvCharSetMeterRate(AgentId, uint32_t, float)
{
}

void AvCharSetMeterField(AgentId, uint32_t, float)
{
}

void AvCharSetStateFlags(AgentId, uint32_t)
{
}

void AvCharSetStateFlagsLater(AgentId, uint32_t)
{
}

void AvCharKnockDown(AgentId, float)
{
}

void AvCharAttackResult(AgentId, AgentId, uint32_t)
{
}

void AvCharEffect(AgentId, AgentId, uint32_t)
{
}

void AvCharGroundEffect(const PathPos&, AgentId, uint32_t, uint32_t, uint32_t)
{
}

void AvCharFloatGain(AgentId, int32_t)
{
}

void AvCharFloatNumber(AgentId, int32_t, uint32_t)
{
}

void AvCharFloatValue(AgentId, uint32_t, uint32_t)
{
}

void AvCharSetLevel(AgentId, uint32_t)
{
}

void AvCharSetAllegiance(AgentId, Allegiance)
{
}

void AvCharSetMarkerByte(AgentId, uint32_t)
{
}

void AvCharSetLevelNow(AgentId, uint32_t)
{
}

void AvCharSetProfessions(AgentId, uint32_t, uint32_t)
{
}

void AvCharSetGuild(AgentId, GuildId)
{
}

void AvCharForceGuild(AgentId, GuildId)
{
}

void AvCharSetTeamColour(AgentId, uint32_t)
{
}

void AvCharSetPose(AgentId, uint32_t)
{
}

void AvCharSetEventGlow(AgentId, uint32_t)
{
}

void AvCharSetEmblemShown(AgentId, bool)
{
}

void AvCharSetAttackTiming(AgentId, float, float)
{
}

void AvCharShowBang(AgentId, uint32_t)
{
}

void AvCharHideBangs(AgentId)
{
}

void AvCharPlaySound(AgentId, FileId, uint32_t)
{
}

void AvCharFadeTo(AgentId, uint32_t, float)
{
}

void AvCharPlayScriptSequence(AgentId, uint32_t, bool, float)
{
}

void AvCharStopScriptSequence(AgentId)
{
}

void AvCharAddLayer(AgentId, uint32_t, float)
{
}

void AvCharRemoveLayer(AgentId, uint32_t)
{
}

void AvCharSetLayerPosition(AgentId, uint32_t, float)
{
}

void AvCharStartSpeech(AgentId, HSound)
{
}

void AvCharStopSpeech(AgentId)
{
}

void AvGadgetCreate(AgentId, uint32_t)
{
}

void AvGadgetRemove(AgentId)
{
}

void AvGadgetOpen(AgentId, uint32_t)
{
}

void AvGadgetClose(AgentId, uint32_t)
{
}

uint32_t AvGadgetGetKindFlags(AgentId)
{
    return {};
}

void AvGadgetLaunch(AgentId, const PathPos&, float, uint32_t, uint32_t)
{
}

void AvGadgetAwait(AgentId, uint32_t, uint32_t)
{
}

void AvGadgetPlayLaunch(AgentId)
{
}

void AvGadgetSetColour(AgentId, uint32_t)
{
}

void AvGadgetSetEmblem(AgentId, uint32_t)
{
}

void AvGadgetSetSelectable(AgentId, bool)
{
}

void AvItemCreate(AgentId, ItemId)
{
}

void AvItemRemove(AgentId)
{
}

void AvItemAppear(AgentId, bool)
{
}

void AvItemDropFrom(AgentId, AgentId)
{
}

void AvItemPickup(AgentId, AgentId)
{
}

void AvItemRebuildModel(AgentId)
{
}

void AvItemSetAssignee(AgentId, AgentId)
{
}

ItemId AvItemGetId(AgentId)
{
    return {};
}
