// Characters, as the server tells about them: who is there, their skills, ranks, effects, health, heroes, pets, titles and
// quests; and what the player wants of them.
//
// Windows ask here and hear of changes through events (Events/CharEvents.h). Pointers, references and spans last until the
// next message. What nobody reported gets a neutral answer, and a request that makes no sense now sends nothing. Game thread
// only.
#pragma once

#include "AgentView/AvRecords.h"
#include "Base/rtl/BitSet.h"
#include "Engine/Agent/Agent.h"
#include "Events/CharEvents.h"
#include "Messages/CallKind.h"
#include "Messages/CharCliPiece.h"
#include "Messages/HeroMode.h"
#include "Messages/PointCounter.h"
#include "Messages/SpawnKind.h"
#include "Text/Rules/CharData.h"

#include <array>
#include <cmath>
#include <optional>
#include <span>
#include <string>
#include <vector>

// --- What a character is ---

constexpr uint32_t SPAWN_KIND_MASK = 0xF0000000;

constexpr DefinitionId CharCliNpcDefinition(uint32_t index)
{
    return DefinitionId{SPAWN_NPC + index};
}
constexpr DefinitionId CharCliPlayerDefinition(PlayerId player)
{
    return DefinitionId{SPAWN_PLAYER + IdNumber(player)};
}
constexpr bool CharCliIsNpcDefinition(DefinitionId definition)
{
    return (IdNumber(definition) & SPAWN_KIND_MASK) == SPAWN_NPC;
}
constexpr bool CharCliIsPlayerDefinition(DefinitionId definition)
{
    return (IdNumber(definition) & SPAWN_KIND_MASK) == SPAWN_PLAYER;
}
constexpr uint32_t CharCliDefinitionIndex(DefinitionId definition)     // of an NPC; of a player the number
{
    return IdNumber(definition) & ~SPAWN_KIND_MASK;
}

const CharDefinition* CharCliDefinitionFind(DefinitionId definition);
const CharDefinition* CharCliAgentGetDefinition(AgentId agent);         // as it looks now
const CharDefinition* CharCliAgentGetBaseDefinition(AgentId agent);     // as it is
CodedText CharCliAgentGetName(AgentId agent);
CodedText CharCliAgentFindName(AgentId agent);     // none while nobody has told one
Allegiance CharCliAgentGetRelation(AgentId agent);
constexpr bool CharCliRelationIsNonHostile(Allegiance relation)
{
    return relation != Allegiance::ENEMY;
}

// Who may be chosen for a skill whose record names the kind of target.
bool CharCliAgentIsValidSkillTarget(uint32_t targetKind, AgentId agent);

constexpr uint32_t EQUIPMENT_SLOTS = 9;
ItemId CharCliCharacterGetEquipment(AgentId agent, uint32_t position);     // as windows count them
ItemId CharCliAgentGetBundle(AgentId agent);                               // or none

const CharAppearance* CharCliCharacterGetAppearance(AgentId agent);     // null: as its definition says
uint32_t CharCliCharacterGetComponentId(AgentId agent, uint32_t component);
uint32_t CharCliCharacterGetComponentData(AgentId agent, uint32_t component);
std::vector<FileId> CharCliCharacterEnumCompositeData(AgentId agent);     // the pieces that it is put together from
uint32_t CharCliAgentGetColor(AgentId agent);                             // as in CharDefinition
uint32_t CharCliCharacterGetDefinitionValue(AgentId agent);
inline constexpr auto& CharCliCharacterGetLevel = CharCliCharacterGetDefinitionValue;
bool CharCliMinionFind(AgentId agent);
const CharDefinition* CharCliMinionGetDefinition(AgentId agent);
uint32_t CharCliAgentGetPairValue(AgentId agent);
std::span<const AgentId> CharCliHenchmanEnum();

inline uint32_t CharCliAppearanceGetField(uint32_t field, uint32_t appearance)
{
    return CharDataGetField(field, appearance);
}
inline uint32_t CharCliAppearancePack(uint32_t field, uint32_t value)     // -1: all bits of the field
{
    return CharDataMakeField(field, value);
}

// --- Players ---

struct PlayerGroup
{
    uint32_t value = 0;
    Array<PlayerId> members;     // whose group it is comes first
};
AgentId CharCliPlayerGetAgent();     // the own character, or nobody
AgentId CharCliPlayerGetAgentId(PlayerId player);
const CharDefinition& CharCliPlayerGetRecord(PlayerId player);
CodedText CharCliPlayerGetName(PlayerId player);
const char16_t* CharCliPlayerGetPlainName(PlayerId player);     // or null
bool CharCliPlayerIsKnown(const std::u16string& name);          // without what stands in brackets
inline const char16_t* CharCliPlayerGetAccountName(PlayerId player)
{
    return CharCliPlayerGetPlainName(player);
}
const PlayerGroup* CharCliPlayerGetLinkedGroupList(PlayerId player);     // of whom the player is linked to
uint32_t CharCliPlayerGetExtra(PlayerId player);                         // the tier of the title that is shown
inline constexpr auto& CharCliPlayerGetTitleTier = CharCliPlayerGetExtra;
bool CharCliPlayerIsFlag800();     // of the own one: made for matches only
inline constexpr auto& CharCliPlayerIsForMatches = CharCliPlayerIsFlag800;
CodedText CharCliGetOwnNameOverride();
uint32_t CharCliGetOwnTagValue();
inline constexpr auto& CharCliHidesOwnGuildTag = CharCliGetOwnTagValue;

// --- Titles ---

struct CharCliTitle
{
    TitleId title{};
    uint32_t flags = 0;
    uint32_t points = 0;
    uint32_t tier = 0, tierPoints = 0;
    uint32_t nextTier = 0, nextPoints = 0;
    uint32_t spare = 0;
    uint32_t lowestShownTier = 0;
    std::u16string label, tip;     // coded
};
struct CharCliTitleTier
{
    uint32_t flags = 0;
    uint32_t rank = 0;
    std::u16string name;     // coded
};
std::vector<const CharCliTitle*> CharCliTitleEnum();     // those with points
const CharCliTitle* CharCliTitleGet(TitleId title);
uint32_t CharCliTitleGetValue(TitleId title);
inline constexpr auto& CharCliTitleGetPoints = CharCliTitleGetValue;
uint32_t CharCliTitleGetFlags(TitleId title);
uint32_t CharCliTitleHas(TitleId title);     // its points
const CharCliTitleTier* CharCliTitleTierGet(uint32_t tier);
CodedText CharCliTitleTierGetName(uint32_t tier, uint32_t sex, bool isFormatted);
CodedText CharCliTitleFormatRank(uint32_t flags, uint32_t rank);

// --- Attributes and professions ---

struct AttribEntry
{
    AttributeId attribute{};
    int32_t rank = 0;              // that was bought
    int32_t effectiveRank = 0;     // with what items and effects add
    int32_t refund = 0;            // points for lowering it
    int32_t cost = 0;              // of the next rank; -1: the agent can't raise it
};
std::span<const AttribEntry> CharCliAttribEnum(AgentId agent);
const AttribEntry* CharCliAttribGet(AgentId agent, AttributeId attribute);     // never null
int32_t CharCliAttribGetFreePoints(AgentId agent);
int32_t CharCliAttribGetTotalPoints(AgentId agent);
void CharCliAttribIncrease(AgentId agent, AttributeId attribute);
void CharCliAttribDecrease(AgentId agent, AttributeId attribute);
void CharCliAttribSetAll(AgentId agent, std::span<const AttributeId> attributes, std::span<const uint32_t> ranks);

ProfessionId CharCliAgentGetPrimary(AgentId agent);
ProfessionId CharCliAgentGetSecondary(AgentId agent);
uint32_t CharCliAgentGetSecondaryBits(AgentId agent);     // a bit for each profession to choose from

// --- Skills ---

struct KnownSkill
{
    SkillId skill{};
    uint32_t count = 0;
};
std::vector<KnownSkill> CharCliKnownSkillEnum();
uint32_t CharCliKnownSkillGetCount(SkillId skill);     // 0: not known

// The next skill after this one of a chapter and profession that players can have; SkillId{} at the end.
SkillId CharCliSkillFindByKey(uint32_t chapter, ProfessionId profession, SkillId after);

// Skills that a bar holds several times are told apart by their copies, counted from 0.
struct SkillCopy
{
    SkillId skill{};
    uint32_t copy = 0;
    bool operator==(const SkillCopy&) const = default;
};
constexpr TimeMs SKILL_RECHARGES_FOREVER = 0x7FFFFFFF;
SkillCopy CharCliSkillBarGetSlot(AgentId agent, uint32_t slot);
TimeMs CharCliSkillBarGetRecharge(AgentId agent, uint32_t slot);     // 0 when it is ready
uint32_t CharCliSkillBarGetAdrenaline(AgentId agent, uint32_t slot);
bool CharCliSkillBarIsSlotToggled(AgentId agent, uint32_t slot);
bool CharCliSkillBarIsSlotPending(AgentId agent, uint32_t slot);     // asked for, and not answered
bool CharCliSkillBarIsActiveSlot(AgentId agent, uint32_t slot);

void CharCliSkillBarEditSlot(AgentId agent, uint32_t slot, SkillId skill, uint32_t copy);
void CharCliSkillBarEditAll(AgentId agent, std::span<const SkillId> skills);
void CharCliSkillBarEditSwap(AgentId agent, uint32_t slot, uint32_t otherSlot);
void CharCliSkillBarUse(AgentId agent, uint32_t slot, AgentId target);     // by a hero
void CharCliSkillBarSlotCommand(AgentId agent, uint32_t slot);

// --- Effects and morale ---

struct BuffSource     // that an agent keeps up on another
{
    SkillId skill{};
    uint32_t level = 0;
    BuffId buff{};
    AgentId target{};
};
struct BuffTarget     // that lies on an agent
{
    SkillId skill{};
    uint32_t level = 0;
    BuffId buff{};
    AgentId source{};      // who keeps it up; nobody when it ends by itself
    float seconds = 0;     // from the start on
    TimeMs start = 0;      // by TimeGetMs
};
std::span<const BuffSource> CharCliBuffEnumSource(AgentId agent);
std::span<const BuffTarget> CharCliBuffEnumTarget(AgentId agent);
uint32_t CharCliAgentGetMorale(AgentId agent);     // 100 is usual; 0 when nobody reported it

// --- Heroes and pets ---

enum HeroFlags : uint32_t
{
    HERO_IS_DISABLED = 1,
    HERO_IS_MARKED = 2     // of those that are offered
};
struct HeroData
{
    HeroId hero{};
    AgentId agent{};     // while it is in the world
    uint32_t level = 0;
    ProfessionId profession{}, secondaryProfession{};
    uint32_t c = 0, d = 0;
    bool isWoman = false;
    uint32_t flags = 0;          // HeroFlags
    uint32_t appearance = 0;     // of a mercenary, who looks like a player; else the rest is empty
    std::array<uint32_t, 5> components{};
    std::array<uint32_t, 5> colors{};
    std::u16string name;     // plain
};
struct HeroActive
{
    AgentId agent{};
    HeroId hero{};
    AgentId inventory{};
    uint32_t mode = 0;
    PathPos flag{INFINITY, INFINITY};     // infinite while there is none
    AgentId target{};
};
std::span<const HeroActive> CharCliHeroEnumActive();
std::span<const HeroData> CharCliHeroPoolEnum();
size_t CharCliHeroActiveCount();
size_t CharCliHeroPoolCount();
const HeroData* CharCliHeroFind(HeroId hero);
const HeroActive* CharCliHeroFindByAgent(AgentId agent);
bool CharCliHeroIsDisabled(HeroId hero);
void CharCliMercenarySet(HeroId hero, uint32_t voice);     // a hero who looks as the own character does now
void CharCliMercenaryClear(HeroId hero);

struct PetData
{
    AgentId pet{};
    AgentId owner{};
    std::u16string name;     // coded
    uint32_t a = 0, b = 0;
    uint32_t mode = 0;
    AgentId target{};
};
const PetData* CharCliPetFind(AgentId agent);
std::span<const PetData> CharCliPetEnum();

// --- Quests and objectives ---

struct CharCliQuestText
{
    CodedText name, text;
    uint32_t flags = 0;
};
struct CharCliQuestDetails
{
    CodedText text1, text2, text3;
    uint32_t value = 0;
};
struct CharCliActiveQuest
{
    QuestId quest{};     // none when it isn't in the log
    PathPos place{INFINITY, INFINITY};
    MapId map{};
};
struct CharCliObjective
{
    uint32_t objective = 0;
    std::u16string text;     // coded
    uint32_t flags = 0;      // 2: completed
};
struct CharCliObjectiveText
{
    std::u16string text;     // coded
    uint32_t value = 0;
};
std::vector<QuestId> CharCliQuestLogEnum();
CharCliQuestText CharCliQuestGetText(QuestId quest);
std::optional<CharCliQuestDetails> CharCliQuestGetDetails(QuestId quest);     // none while they haven't been sent
CharCliActiveQuest CharCliQuestGetActive();
const BitSet& CharCliQuestGetCompletedBits();
std::span<const CharCliObjective> CharCliMissionObjectiveEnum();
const CharCliObjective* CharCliMissionObjectiveGet(uint32_t objective);
std::span<const CharCliObjectiveText> CharCliObjectiveTextEnum();
void CharCliQuestSetActive(QuestId quest);
void CharCliQuestClearActive();
void CharCliQuestConfirm(QuestId quest);
void CharCliQuestRequestInfo(QuestId quest);

// --- Map and compass ---

struct CharCliMarker
{
    uint32_t marker = 0;
    PathPos place;
    uint32_t sign = 0;
    uint32_t b = 0, c = 0;
    std::u16string text;     // coded
};
struct CharCliExploreMap
{
    uint32_t columns = 0, rows = 0;
    Array<uint32_t> words;     // a bit for each cell, row after row, the lowest first
};
std::span<const CharCliMarker> CharCliMarkerEnum();
const CharCliMarker* CharCliMarkerGet(uint32_t marker);
const CharCliExploreMap& CharCliExploreMapGet();
PathPos CharCliGetMarkedPosition();     // infinite while there is none
void CharCliMarkerSelect(uint32_t marker);
void CharCliCompassSendDrawing(uint32_t stroke, std::span<const CompassPoint> points);

// --- Points, flags and scores ---

constexpr uint32_t POINT_COUNTERS = 15;
uint32_t CharCliGetPointCounter(uint32_t counter);
uint32_t CharCliGetFactionBalance();        // 0 or 1: the side with more; 4 when they are equal
uint32_t CharCliGetStat(uint32_t stat);     // the most that the counters 1, 3, 11 and 5 can hold
inline constexpr auto& CharCliGetMostPoints = CharCliGetStat;

// Whether a piece of the own character is seen in the field, and in towns.
constexpr uint32_t CharCliVisibilityBit(CharCliPiece piece, bool inTown)
{
    return 2 * static_cast<uint32_t>(piece) + inTown;
}
uint32_t CharCliGetVisibilityFlags();
bool CharCliIsVisibilityFlagSet(uint32_t bit);
void CharCliSetVisibilityFlags(uint32_t bits, uint32_t mask);
const BitSet& CharCliFlagSetGet(uint32_t set);     // 1 to 6
uint32_t CharCliFlagSetTest12(uint32_t bit);       // 2 for the first set and 1 for the second
inline constexpr auto& CharCliMapGetProgress = CharCliFlagSetTest12;
uint32_t CharCliFlagSetTest34(uint32_t bit);
inline constexpr auto& CharCliMapGetSecondProgress = CharCliFlagSetTest34;

struct CharCliHint     // as HintWanted
{
    uint32_t id = 0;
    std::u16string text;     // coded
    uint32_t picture = 0, milliseconds = 0, kind = 0;
};
std::vector<CharCliHint> CharCliHintsTake();     // those that came before anybody could show them, once
std::vector<MapId> CharCliNewMissionsTake();     // that were told before, once

uint32_t CharCliGetMapWord();
inline constexpr auto& CharCliGetChapter = CharCliGetMapWord;
uint32_t CharCliGetFormationWord();
uint32_t CharCliGetEffectWordA();
inline constexpr auto& CharCliGetFoesBeaten = CharCliGetEffectWordA;
uint32_t CharCliGetEffectWordB();
inline constexpr auto& CharCliGetFoesLeft = CharCliGetEffectWordB;

inline CharLevelBounds CharCliGetLevelBounds(uint32_t experience)
{
    return CharDataGetLevelBounds(experience);
}
inline uint32_t CharCliGetLearnTableValue(uint32_t index)
{
    return CharDataGetThreshold(index);
}

std::vector<uint32_t> CharCliScoreEnumColumns();
std::vector<uint32_t> CharCliScoreGetColumnPart(uint32_t column, uint32_t part);     // part 0 to 2 of each row

struct CharCliNamedValues
{
    std::u16string name;     // plain
    std::array<uint32_t, 6> values{};
};
const CharCliNamedValues* CharCliGetNamedValues();     // or null
inline constexpr auto& CharCliGetMatchRecord = CharCliGetNamedValues;

void CharCliObserverUpdate();

// --- The own character: how it moves ---

Vec2 CharCliGetOwnFacing();
void CharCliOwnSetFacing(const Vec2& facing);
void CharCliOwnEnableTurn(bool on);     // towards where it faces
bool CharCliOwnIsMovementLocked();
bool CharCliOwnHasRecentTarget();
bool CharCliOwnStoppedInVain();     // for skills of which none has begun, while keys led on

void CharCliPlayerWalk(const Vec2& direction, float forward, float length, float strafe, bool sends);
void CharCliPlayerMoveToward(const PathPos& point);
void CharCliPlayerMoveTo(const PathPos& point);     // as the server finds the way
void CharCliPlayerTurn(float rate);                 // -1 to 1
void CharCliPlayerSyncPosition();
void CharCliFollowAgent(AgentId agent);
void CharCliFollowPlayer(PlayerId player);

// --- The own character: what it does. With a call the party is told. ---

void CharCliPlayerUseSkill(AgentId agent, uint32_t slot, AgentId target, bool call);
void CharCliAttack(AgentId agent, bool call);
void CharCliInteractCharacter(AgentId agent);
void CharCliInteractNpc(AgentId agent, bool call);
void CharCliInteractGadget(AgentId agent, bool call);
void CharCliPickUpItem(AgentId agent, bool call);
void CharCliUseItemOnAgent(AgentId agent, ItemId item);
void CharCliTradeRequest(AgentId agent);
void CharCliCancelAction();
void CharCliBuffDrop(BuffId buff);
AgentId CharCliGetEventAgent();

void CharCliPlayerEquipItem(ItemId item);
void CharCliPlayerUnequipItem(uint32_t equipmentSlot, ContainerId container, uint32_t slot);
void CharCliPlayerDropBundle();
void CharCliWeaponSetSelect(uint32_t set);
void CharCliDropItem(ItemId item, uint32_t count = 1);
void CharCliDropGold(uint32_t amount);
void CharCliAppearanceChange(uint32_t appearance);
void CharCliAgentSetProfession(AgentId agent, ProfessionId secondaryProfession);
void CharCliTitleSelect(TitleId title);
void CharCliTitleClear();
void CharCliSetCameraFlag(bool flag);
bool CharCliStorePrefBlob(std::span<const uint8_t> bytes);     // false before the character is there

// --- Heroes and pets: orders ---

void CharCliCommanderSetMode(AgentId agent, uint32_t mode);
void CharCliCommanderSetTarget(AgentId agent, AgentId target);     // nobody: no more
void CharCliCommanderDropBundle(AgentId agent);
void CharCliCommanderPlaceFlag(AgentId agent, const PathPos& place);
void CharCliCommanderPlaceFlagAll(const PathPos& place);
void CharCliSkillBarToggleSlot(AgentId agent, uint32_t slot);
void CharCliHeroAdd(HeroId hero);
void CharCliHeroKick(HeroId hero);
void CharCliHeroEquipItem(AgentId agent, ItemId item);
void CharCliHeroUnequipItem(AgentId agent, uint32_t equipmentSlot, ContainerId container, uint32_t slot);

// --- What the party is told ---

void CharCliCallTarget(CallKind kind, AgentId agent);
void CharCliBuffAnnounce(AgentId agent, BuffId buff);
void CharCliBuffAnnounceSkill(AgentId agent, SkillId skill);
void CharCliSkillMonitorAnnounce(AgentId agent, uint32_t value);
void CharCliWeaponSetAnnounce(AgentId agent, ItemId mainItem, ItemId offItem);
void CharCliVoteStart(const char16_t* name, uint32_t choice);

// --- Talks, vendors and services ---

void CharCliDialogAnswer(uint32_t answer);
void CharCliDialogAnswer87(uint32_t answer);
inline constexpr auto& CharCliDialogAnswerThing = CharCliDialogAnswer87;
void CharCliSkillPlaceAnswer(uint32_t slot);     // -1 declines
void CharCliSkillCaptureChoose(SkillId skill);
void CharCliSkillCaptureCancel();

// A deal: the items that are given and how many of each, with gold, for those that are wanted. Without quantities it is
// one of each, or whole stacks.
struct CharCliDeal
{
    uint32_t kind = 0;
    uint32_t value = 0;
    std::span<const ItemId> given;
    std::span<const uint8_t> givenQuantities;
    uint32_t gold = 0;
    std::span<const ItemId> wanted;
    std::span<const uint8_t> wantedQuantities;
};
void CharCliMerchantTransact(const CharCliDeal& deal);
void CharCliMerchantRequestQuote(uint32_t kind, bool flag, uint32_t givenValue, std::span<const ItemId> given,
                                 uint32_t wantedValue, std::span<const ItemId> wanted);
void CharCliMerchantCancel(uint32_t kind);

void CharCliGuildAddService(uint32_t value, uint32_t kind, std::span<const uint32_t> values);
void CharCliGuildAdjustFaction(uint32_t a, uint32_t b, uint32_t c);
void CharCliGuildRegister(uint32_t value, const char16_t* name, const char16_t* tag);
void CharCliGuildSetTabard(uint32_t value, const EmblemDesign& design);
void CharCliNameSet(uint32_t kind, const char16_t* name);
void CharCliCreationRequest99(uint32_t chapter, ProfessionId profession);
inline constexpr auto& CharCliCreationSetProfession = CharCliCreationRequest99;

// --- The game's end of a connection ---

void CharCliContextReset();     // forgets everything
