// What is seen of agents: their models, motions, blows, names and bars.
//
// Client modules make a view for each of their agents and tell it what happens; windows ask here what they show. Where an
// agent has no view, changes of a character are kept for the view to come, all others do nothing, and questions get neutral
// answers. Game thread only.
#pragma once

#include "AgentView/AvRecords.h"
#include "Base/rtl/Ids.h"
#include "Engine/Agent/Agent.h"
#include "Messages/CharStateFlags.h"
#include "Model/CpsApi.h"
#include "Sound/SndApi.h"
#include "Text/TextApi.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

constexpr uint32_t LEVEL_UNKNOWN = 255;

// Whom a search, a click, a key, a tag or the camera takes: who fits one of the first bits and isn't left out by another.
enum AvFilter : uint32_t
{
    // Characters by their Allegiance, and all of them
    FILTER_FRIENDS = 0x1,
    FILTER_ANIMALS = 0x2,
    FILTER_ENEMIES = 0x8,
    FILTER_ALLIES = 0x10,
    FILTER_ALLIES_5 = 0x40,
    FILTER_NPCS = 0x80,
    FILTER_CHARACTERS =
        FILTER_FRIENDS | FILTER_ANIMALS | FILTER_ENEMIES | FILTER_ALLIES | FILTER_ALLIES_5 | FILTER_NPCS,

    // Characters of any allegiance
    FILTER_BANG = 0x4,     // over their heads
    FILTER_HENCHMEN = 0x20,
    FILTER_PLAYERS = 0x100,

    FILTER_GADGETS = 0x200,
    FILTER_ITEMS = 0x400,
    FILTER_THINGS = FILTER_GADGETS | FILTER_ITEMS,

    // Who is left out
    FILTER_NO_DEAD_FRIENDS = 0x800,     // a bit for each allegiance, in their order
    FILTER_NO_DEAD_ENEMIES = 0x2000,
    FILTER_NO_DEAD = 0x1F800,
    FILTER_NO_MARKED_DEAD = 0x20000,
    FILTER_NO_LIVING_FRIENDS = 0x40000,     // a bit for each allegiance, too
    FILTER_NOT_RESERVED = 0x1000000,        // items for others
    FILTER_NOT_VIEW_AGENT = 0x2000000,

    // Who is only taken when others are further away
    FILTER_DEAD_LAST = 0x4000000,
    FILTER_NPCS_LAST = 0x8000000,

    FILTER_LIVING_ENEMIES = FILTER_ENEMIES | FILTER_NO_DEAD,
    FILTER_UNDER_MOUSE = FILTER_CHARACTERS | FILTER_THINGS | FILTER_NO_DEAD_ENEMIES | FILTER_DEAD_LAST
};

enum AvKind : uint32_t
{
    AV_KIND_NONE = 0,
    AV_KIND_CHARACTER = FILTER_CHARACTERS,
    AV_KIND_GADGET = FILTER_GADGETS,
    AV_KIND_ITEM = FILTER_ITEMS
};

// --- Start, frame and end ---

void AvStartup();
void AvShutdown();
void AvUpdate(float seconds);
void AvBeginDeeds();     // behind the messages of a frame, so that what they tell is seen in its picture

struct AvCollected
{
    size_t first = 0;     // of the models that the views themselves added
    size_t count = 0;
};
AvCollected AvCollectModels(std::vector<HGrModel>& models, float seconds);

void AvSetCamera(const Vec3& eye, const Vec3& target);
void AvSetCameraMode(uint32_t mode);
void AvSetViewAgent(AgentId agent);
void AvSetViewMarker(uint32_t marker);
AgentId AvGetViewAgent();              // none when it isn't seen
uint32_t AvManagerGetViewMarker();     // or 0

// Which agents have tags: all of some kinds, and others when they are near.
void AvManagerSetTagFilter(uint32_t filter);
void AvManagerSetNearTagFilter(uint32_t filter);

// While anybody hides them, no agents are seen.
void AvAgentsHidePush();
void AvAgentsHidePop();
void AvTagsTell();     // as TagShown, to a window that is younger than they are

void AvCinematicBegin();
void AvCinematicEnd();
bool AvIsCinematic();
void AvLogSaved();

constexpr uint32_t AV_PREF_SHADOWS = 0;
uint32_t AvPrefsGetShadowQuality(uint32_t pref);
void AvPrefsSetShadowQuality(uint32_t pref, uint32_t quality);

void AvMusicSetMood(uint32_t mood);

// --- Questions about any agent ---

std::vector<AgentId> AvEnumAgents(uint32_t filter);
std::span<const AgentId> AvQueryRect(const Rect& area, uint32_t filter);     // holds until the next question
AgentId AvPickAgent(uint32_t filter, const Vec2& screen);
bool AvAgentIsValid(AgentId agent);     // seen, and still on the map
AvKind AvAgentGetKind(AgentId agent);
Vec3 AvAgentGetPosition(AgentId agent);
Vec2 AvAgentGetFacing(AgentId agent);
Vec3 AvAgentGetVelocity(AgentId agent);
float AvAgentGetHeight(AgentId agent);
void AvSetOpacityLevel(AgentId agent, uint32_t level);     // 0 to 255

// Where the player has walked: a cell each, its marker in 63rds of the cell.
struct AvTrailGrid
{
    uint32_t columns = 0, rows = 0;
    const uint16_t* cells = nullptr;
};
AvTrailGrid AvGetTrailGrid();

// --- Questions about characters ---

struct CharMeterDisplay
{
    float fraction = 0;       // as it is shown
    uint32_t maximum = 0;     // points
    float rate = 0;
    float value = 0;     // the fraction that it will have
    uint32_t stateFlags = 0;
};
bool AvCharIsKnown(AgentId agent);
bool AvCharIsPlayer(AgentId agent);
PlayerId AvCharGetPlayerNumber(AgentId agent);
std::vector<GuildId> AvEnumGuilds();        // of all who are seen, in the order of their numbers
uint32_t AvCharGetLevel(AgentId agent);     // or LEVEL_UNKNOWN

struct AvProfessions
{
    ProfessionId primary{};
    ProfessionId secondary{};
};
AvProfessions AvCharGetProfessions(AgentId agent);
uint32_t AvCharGetFlags(AgentId agent);     // CharStateFlags and others
CharMeterDisplay AvCharGetMeter0(AgentId agent);
inline constexpr auto& AvCharGetEnergy = AvCharGetMeter0;
CharMeterDisplay AvCharGetHealth(AgentId agent);
Allegiance AvCharGetAllegiance(AgentId agent);
bool AvCharDefFlag10(AgentId agent);
inline constexpr auto& AvCharIsHenchman = AvCharDefFlag10;
uint32_t AvCharGetNameColor(AgentId agent, bool isDetail);
uint32_t AvCharGetTeamColour(AgentId agent);
uint32_t AvCharGetEventByte(AgentId agent);
inline constexpr auto& AvCharGetMark = AvCharGetEventByte;

struct AvModelCopy
{
    Owned<HModel> model;     // null without a view
    Owned<HComposite> composite;
};
AvModelCopy AvCharCreateModelCopy(AgentId agent);

// --- Selection ---

AgentId AvSelectGetTarget();
AgentId AvSelectGetSecondary();
AgentId AvSelectGetActive();     // the target, or without one the secondary
AgentId AvSelectGetHover();
void AvSelectSet(AgentId target, AgentId secondary);
void AvSelectSetTarget(AgentId agent);
void AvSelectSetHover(AgentId agent);

// These answer the new target.
AgentId AvSelectTargetNearest(uint32_t filter);
AgentId AvSelectTargetNext(uint32_t filter);
AgentId AvSelectTargetPrevious(uint32_t filter);

// Whether the secondary is chosen by itself. They answer how it was.
bool AvSelectSetAutoTarget(bool on);
bool AvSelectSetNearby(bool on);
void AvSelectShowGroundMarker(const PathPos& place);

constexpr uint32_t AV_FLAGS = 4;
void AvFlagPlace(uint32_t index, const PathPos& place);
void AvFlagRemove(uint32_t index);

// --- The life of characters ---

void AvCharCreate(AgentId agent, DefinitionId definition);
void AvCharCreatePlayer(AgentId agent, DefinitionId definition, PlayerId player);
void AvCharRemove(AgentId agent);
void AvCharResetRecord(AgentId agent);
void AvCharRebuildModel(AgentId agent);
void AvCharUpdateAllResolutions();     // PR_FLAG_FULL_CHARACTER_DETAIL has changed
void AvCharTransform(AgentId agent, DefinitionId form);
void AvCharRevertForm(AgentId agent);
void AvCharUpdateName(AgentId agent);     // the group of its player, which colours it, has changed
void AvCharUpdatePartyMember(AgentId agent);
void AvCharUpdateAllPartyMembers();

// Runs a procedure once no character does anything more that was queued: at once, or later, but once in any case.
void AvCharRunWhenIdle(void (*proc)());

// --- What characters do. It is queued, and what comes next waits for the blow to land. ---

void AvCharQueueSync0(AgentId agent);
inline constexpr auto& AvCharBlowLands = AvCharQueueSync0;
void AvCharQueueSync1(AgentId agent);
inline constexpr auto& AvCharBlowIsFelt = AvCharQueueSync1;
void AvCharQueueSync17(AgentId agent);
inline constexpr auto& AvCharSkillBlowLands = AvCharQueueSync17;
void AvCharQueueSync18(AgentId agent);
inline constexpr auto& AvCharSkillBlowIsFelt = AvCharQueueSync18;
void AvCharQueueSync22(AgentId agent);
inline constexpr auto& AvCharSkillLands = AvCharQueueSync22;
void AvCharStopAction(AgentId agent);
void AvCharRunOff(AgentId agent);     // at once, before the server says what that breaks off
void AvCharMeleeAttack(AgentId agent, AgentId target, bool isVariant);
void AvCharAttackSkill(AgentId agent, AgentId target, SkillId skill);
void AvCharActivateSkill(AgentId agent, AgentId target, SkillId skill);
void AvCharSetActivationTime(AgentId agent, float seconds);
void AvCharCastEnd(AgentId agent);
void AvCharCastCancel(AgentId agent);
void AvCharMarkSecondWeapon(AgentId agent);     // the next attack is one with the other hand
void AvCharPlaySequence(AgentId agent, uint32_t sequence, uint32_t variant, uint32_t playFlags);
void AvCharProfessionGesture(AgentId agent, uint32_t value, uint32_t level);
void AvCharGestureSequence(AgentId agent, uint32_t sequence, uint32_t level);
void AvCharGestureLevel(AgentId agent, uint32_t sequence, uint32_t level);
void AvCharEquip(AgentId agent, uint32_t slot, ItemId item);
void AvCharClearWeaponSlot(AgentId agent, uint32_t slot);
void AvCharSyncWeapons(AgentId agent, bool clear);
void AvCharLaunchProjectile(AgentId agent, const PathPos& target, float seconds, EffectId effect, uint32_t projectile);
void AvCharAwaitProjectile(AgentId agent, uint32_t projectile, uint32_t value);
void AvCharUseGadget(AgentId agent, uint32_t value);
void AvCharResetComposite(AgentId agent);

// --- What happens to characters, when the action of whoever did it gets there ---

void AvCharSetAura(AgentId agent, uint32_t aura, bool on);
void AvCharSignal(AgentId agent);
enum AvWoundFlags : uint32_t
{
    WOUND_IS_CRITICAL = 0x1,
    WOUND_IS_UNSEEN = 0x2     // nor does it count: the server tells of the health by itself
};
void AvCharHealthChange(AgentId agent, AgentId source, float change, uint32_t cause, uint32_t flags);
constexpr uint32_t CHANGE_IS_UNSEEN = 0x1;     // a flag: without a view it doesn't count either
void AvCharMeterChange(AgentId agent, AgentId source, uint32_t meter, float change, uint32_t cause, uint32_t flags);
void AvCharMeter0Change(AgentId agent, uint32_t meter, float change);
inline constexpr auto& AvCharEnergyChange = AvCharMeter0Change;
void AvCharSetMeter(AgentId agent, uint32_t meter, float value, float rate);
void AvCharSetMeterMax(AgentId agent, uint32_t meter, uint32_t maximum);
void AvCharSetMeterRate(AgentId agent, uint32_t meter, float rate);
void AvCharSetMeterField(AgentId agent, uint32_t meter, float value);
inline constexpr auto& AvCharSetMeterAtOnce = AvCharSetMeterField;
void AvCharSetStateFlags(AgentId agent, uint32_t flags);
void AvCharSetStateFlagsLater(AgentId agent, uint32_t flags);
void AvCharKnockDown(AgentId agent, float seconds);
void AvCharAttackResult(AgentId agent, AgentId source, uint32_t result);
void AvCharEffect(AgentId agent, AgentId target, EffectId effect);
void AvCharGroundEffect(const PathPos& place, AgentId agent, EffectId effect, uint32_t size, uint32_t variant);
void AvCharFloatGain(AgentId agent, int32_t amount);
void AvCharFloatNumber(AgentId agent, int32_t amount, uint32_t colorType);
void AvCharFloatValue(AgentId agent, uint32_t value, uint32_t number);
void AvCharSetLevel(AgentId agent, uint32_t level);
void AvCharSetAllegiance(AgentId agent, Allegiance allegiance);
void AvCharSetMarkerByte(AgentId agent, uint32_t value);
inline constexpr auto& AvCharSetMark = AvCharSetMarkerByte;

// --- What characters are, at once ---

void AvCharSetLevelNow(AgentId agent, uint32_t level);
void AvCharSetProfessions(AgentId agent, ProfessionId primary, ProfessionId secondary);
void AvCharSetGuild(AgentId agent, GuildId guild);
void AvCharForceGuild(AgentId agent, GuildId guild);
void AvCharSetTeamColour(AgentId agent, uint32_t color);
void AvCharSetPose(AgentId agent, uint32_t pose);
void AvCharSetEventGlow(AgentId agent, uint32_t glow);
void AvCharSetEmblemShown(AgentId agent, bool isShown);
void AvCharSetAttackTiming(AgentId agent, float interval, float speed);
void AvCharShowBang(AgentId agent, uint32_t bang);
void AvCharHideBangs(AgentId agent);
void AvCharPlaySound(AgentId agent, FileId file, uint32_t flags);

// --- Characters in cinematics ---

void AvCharFadeTo(AgentId agent, uint32_t milliseconds, float opacity);
void AvCharPlayScriptSequence(AgentId agent, uint32_t sequence, bool loops, uint32_t variant);     // 0: any
void AvCharStopScriptSequence(AgentId agent);
void AvCharAddLayer(AgentId agent, uint32_t layer, bool isOnce);
void AvCharRemoveLayer(AgentId agent, uint32_t layer);
void AvCharSetLayerPosition(AgentId agent, uint32_t layer, float position);
void AvCharStartSpeech(AgentId agent, HSound sound);
void AvCharStopSpeech(AgentId agent);

// --- Gadgets ---

void AvGadgetCreate(AgentId agent, uint32_t kind);
void AvGadgetRemove(AgentId agent);
void AvGadgetOpen(AgentId agent, uint32_t flags);
void AvGadgetClose(AgentId agent, uint32_t flags);
uint32_t AvGadgetGetKindFlags(AgentId agent);
void AvGadgetLaunch(AgentId agent, const PathPos& target, float seconds, EffectId effect, uint32_t projectile);
void AvGadgetAwait(AgentId agent, uint32_t projectile, uint32_t value);
void AvGadgetPlayLaunch(AgentId agent);
void AvGadgetSetColour(AgentId agent, uint32_t color);
void AvGadgetSetEmblem(AgentId agent, uint32_t partyKey);
void AvGadgetSetSelectable(AgentId agent, bool isSelectable);

// --- Items on the ground ---

void AvItemCreate(AgentId agent, ItemId item);
void AvItemRemove(AgentId agent);     // not while it is being taken
void AvItemAppear(AgentId agent, bool isAnimated);
void AvItemDropFrom(AgentId itemAgent, AgentId source);
void AvItemPickup(AgentId agent, AgentId taker);
void AvItemRebuildModel(AgentId agent);
void AvItemSetAssignee(AgentId agent, AgentId assignee);     // whom it is for; nobody: everybody
ItemId AvItemGetId(AgentId agent);

// --- Figures that only wear clothes ---

constexpr uint32_t AV_MANNEQUINS = 64;
struct AvMannequinItem
{
    uint32_t compositeId;
    uint32_t color;
    uint32_t dye;
};
void AvMannequinDressEntry(uint32_t slot, uint32_t appearance, std::span<const AvMannequinItem> items);
void AvMannequinReleaseEntry(uint32_t slot);
void AvMannequinPlaceEntry(uint32_t slot, const Vec3& position, const Vec2& facing);
