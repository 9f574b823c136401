// What the parts of the character client share: its state, with one member for each part, and the calls between them.
//
// Each part takes its own messages and keeps its own member; others only read it. A reset assigns the state anew.
#pragma once

#include "AgentView/AvApi.h"
#include "Base/rtl/IdTable.h"
#include "Base/rtl/List.h"
#include "Base/rtl/SortedArray.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCli.h"
#include "Client/ClientModule.h"
#include "Client/Mission/MsCli.h"
#include "Messages/CharacterMsg.h"
#include "Messages/FacingMode.h"
#include "Messages/ItemType.h"
#include "Net/Client/Groups/TextPieces.h"
#include "Text/Const/ConstSkill.h"
#include "Text/Rules/CharPool.h"

// How far the tables grow that servers index.
constexpr uint32_t AGENTS_MOST = 65536;
constexpr uint32_t PLAYERS_MOST = 65536;
constexpr uint32_t DEFINITIONS_MOST = 65536;
constexpr uint32_t MARKERS_MOST = 4096;
constexpr uint32_t TITLES_MOST = 256;     // the window shows all of them
constexpr uint32_t TITLE_TIERS_MOST = 4096;
constexpr size_t RECORDS_MOST = 4096;     // agents with skills, with professions and so on
constexpr size_t QUESTS_MOST = 512;       // in the log, which shows all of them; as many objectives
constexpr size_t BUFFS_MOST = 256;        // on an agent
constexpr size_t STAGED_MOST = 65536;     // values that a server collects before it says what they are

// --- Agents: what is kept by their ids, also before they appear ---

struct CharVitals
{
    CharPool health;
    uint32_t flags = 0;     // CharStateFlags
    CharPool energy[2];     // both with one maximum; the lower one counts
};
struct CharCliAgentData
{
    // These stay, and count for whoever gets the id next. Fights change them all the time, so they stand together.
    CharVitals vitals;
    uint32_t morale = 0;
    // These go with the agent.
    CharAppearance appearance;
    uint32_t level = 0;     // 0: as its definition says
    uint32_t color = 0;     // a top byte of 0: as its definition says
    std::u16string name;
    // So do these, when the server says so.
    PlayerId player{};     // whose it is; listed also out of sight, as minions are
    bool isMinion = false;
    uint32_t minionPartyKey = 0;
    DefinitionId minionDefinition{};
};

struct CharNpcDefinition : CharDefinition
{
    std::u16string name;     // coded
    std::array<FileId, 8> pieces{};
    uint32_t pieceCount = 0;
};

struct CharAgentPair
{
    AgentId agent{};
    uint32_t value = 0;
};

// --- Players and titles ---

struct CharPlayer
{
    AgentId agent{};
    CharDefinition definition;
    std::u16string name;     // coded
    std::u16string plainName;
    PlayerId link{};     // whose group the player belongs to, or nobody's
    uint32_t titleTier = 0;
    PlayerGroup group;
};

// --- Skills ---

struct SkillBarSlot
{
    SkillId skill{};
    uint32_t copy = 0;
    uint32_t adrenaline = 0;
    uint32_t shownAdrenaline = 0;     // follows when the blow that brought it has landed
    TimeMs rechargeEnd = 0;           // by TimeGetMs; 0: ready
    bool IsCopy(const SkillCopy& other) const { return SkillCopy{skill, copy} == other; }
};
struct SkillPending
{
    uint64_t key = 0;     // the skill, and below it the copy
    uint32_t count = 0;
};
struct SkillBar
{
    AgentId agent{};
    std::array<SkillBarSlot, SKILL_BAR_SLOTS> slots;
    uint32_t toggles = 0;     // a bit for each slot
    uint32_t active = SKILL_BAR_SLOTS;
    SortedArray<SkillPending, &SkillPending::key> pending;
};
struct CharSkills
{
    SortedArray<SkillBar, &SkillBar::agent> bars;
    BitSet known;
    SortedArray<KnownSkill, &KnownSkill::skill> counts;     // of those that are known; 1 for those that are missing
    Array<AgentId> adrenalineQueue;                         // whose shown adrenaline waits
};

// --- Attributes and professions ---

struct AttribChange     // that the player has asked for, and the server hasn't answered
{
    uint32_t id;
    AttributeId attribute;
    int32_t rank;
    int32_t points;
};
struct AttribRecord
{
    AgentId agent{};
    SortedArray<AttribEntry, &AttribEntry::attribute> entries;     // the attributes that the agent has
    Array<AttribChange> changes;                                   // the oldest first
    Array<uint32_t> freeIds;                                       // that changes had; the last is used first
    uint32_t nextId = 0;
    int32_t freePoints = 0;
    int32_t totalPoints = 0;
};
struct ProfessionRecord
{
    AgentId agent{};
    ProfessionId primary = PROFESSION_UNKNOWN;
    ProfessionId secondary = PROFESSION_UNKNOWN;
    uint32_t secondaryBits = 0;
    bool isForMatches = false;
};

// --- Effects and scores ---

struct BuffState
{
    AgentId agent{};
    SortedArray<BuffSource, &BuffSource::buff> sources;
    SortedArray<BuffTarget, &BuffTarget::buff> targets;
};

using ScoreRow = std::array<uint32_t, 3>;
struct CharScores
{
    Array<uint32_t> staged;
    std::array<Array<ScoreRow>, 32> columns;
    uint32_t rows = 0;
};

// --- Heroes and pets ---

struct CharHeroes
{
    SortedArray<HeroData, &HeroData::hero> pool;
    SortedArray<HeroActive, &HeroActive::agent> active;
};

// --- Quests, map, counters and texts ---

struct CharQuest
{
    QuestId quest{};
    uint32_t flags = 0;     // 1: there are details, 2: the marker is known
    std::u16string name, text2, text3;
    uint32_t value = 0;
    PathPos place{INFINITY, INFINITY};
    MapId map = MISSION_NONE;
    std::u16string details1, details2;
};
struct CharQuests
{
    SortedArray<CharQuest, &CharQuest::quest> log;
    QuestId active{};
    BitSet completed;
    SortedArray<CharCliObjective, &CharCliObjective::objective> objectives;
    Array<CharCliObjectiveText> objectiveTexts;
};
struct CharMap
{
    SortedArray<CharCliMarker, &CharCliMarker::marker> markers;
    PathPos marked{INFINITY, INFINITY};
    CharCliExploreMap explored;
    Array<uint8_t> exploredBytes;     // while they arrive
    size_t exploredSize = 0;
    SortedArray<FileId> requestedFiles;
};
struct CharCounter
{
    uint32_t reported = 0;
    uint32_t shown = 0;     // follows when nothing more happens
};
struct CharCounters
{
    std::array<CharCounter, POINT_COUNTERS> points;
    bool isFlushPending = false;
    std::array<uint32_t, 4> most{};
    uint32_t visibility = 0;
    std::array<BitSet, 6> sets;
    uint32_t effects[2] = {};
    uint32_t formation = 0;
    uint32_t mapWord = 0;
    Array<Reward> rewards;              // of all players, until they are shown
    std::vector<CharCliHint> hints;     // that came before anybody could show them
    std::vector<MapId> missions;        // new ones that came before anybody could show them
};
struct CharTexts
{
    std::optional<CharCliNamedValues> namedValues;
    TextPieces chat, dialog;
};
constexpr uint32_t VENDOR_LIST_B = 2;     // as VendorListAdd names it; all others are A
struct CharVendor
{
    Array<uint32_t> listA, listB;
    AgentId agent{};
    bool isNew = false;     // nothing was shown since it was spoken to
};
struct CharEvents
{
    std::array<uint32_t, 5> parameters{};     // of the next gesture
    uint32_t value = 0;                       // of the next change of health
    AgentId agent{};
};

// --- What a character's agent carries, as long as it is on the map ---

// How the own character walks before the server answers: one point of its way after the other.
struct CharWalk
{
    bool isHeldUp = false;     // by a skill that hasn't begun, while keys led on
    std::array<PathPos, 9> way;
    PathPos goal;     // of a click, to which a longer way leads on
    size_t count = 0;
    size_t next = 0;        // of the points; it walks to the one before
    uint32_t token = 0;     // of the last leg
    Vec2 direction;         // of the keys, while it walks by them; else zero
    uint32_t directionCode = FACING_FORWARD;
    bool isByKeys = false;
    float factor = 1;     // of the speed

    // Whom it should have turned to while the server led it, or none, and when. It does when that way ends soon.
    AgentId facesThen{};
    TimeMs facesTime = 0;
};
struct CharTurn
{
    float angle = 0, rate = 0;
    bool operator==(const CharTurn&) const = default;
};

struct CharAgentRecord : AgRecord, AgTimerNode
{
    AgentId agent{};
    DefinitionId definition{};
    DefinitionId form{};     // that it looks like for a while, or none
    uint32_t tag = 0;
    uint32_t hiddenPieces = 0;
    std::array<ItemId, EQUIPMENT_SLOTS> equipment{};
    uint32_t weaponType = ITEM_TYPE_NONE;
    uint32_t stateFlags = 0;     // CharStateFlags
    bool isLocked = false;       // can't move
    ListLink link;

    // The rest is that of the own character. Its times are the server's; those of the timers are 0 while they rest.
    Vec2 facing;     // where it wants to look
    bool turnsThere = false;
    float keyTurnRate = 0;     // -1 to 1
    CharTurn sentTurn;
    CharWalk walk;
    TimeMs turnDue = 0, followDue = 0;
    TimeMs moveTime = 0;       // when it was last told to move
    TimeMs targetTime = 0;     // when it last struck at somebody, or 0

    void Fire() override;
    void MoveTimes(TimeMs shift) override;
};
AgMade CharAgentCreate(AgentId agent, DefinitionId definition);
CharAgentRecord* CharAgentFind(AgentId agent);     // null for what is no character
CharAgentRecord* CharOwnAlive();                   // null while there is none
void CharAgentForget(AgentId agent);               // all that goes with the agent

void CharAgentSetState(CharAgentRecord& record, uint32_t flags);

// Most agent events are only seen; these change what is kept here.
constexpr bool CharAgentKeepsValue(AgentEventKind kind)
{
    using enum AgentEventKind;
    return kind == STRIKES || kind == IS_LOCKED || kind == HIDES_PIECES || kind == ATTACK_SKILL;
}
void CharAgentSetValue(CharAgentRecord& record, AgentEventKind kind, AgentId other, uint32_t value);
void CharAgentSetEquipment(CharAgentRecord& record, uint32_t slot, ItemId item);
void CharAgentFace(CharAgentRecord& record, AgentId other);     // turns to somebody, once it stands

// The own one. Those that answer something tell whether there was a way, or it may not move at all.
bool CharAgentWalk(CharAgentRecord& record, const Vec2& direction, const Vec2& way, uint32_t directionCode);
bool CharAgentMoveToward(CharAgentRecord& record, const PathPos& point);
// From now on the server leads it.
void CharAgentHalt(CharAgentRecord& record);
// The player does something else. Until the server leads it there, it runs on only to somebody who is ahead, and not that near.
void CharAgentStop(CharAgentRecord& record, AgentId other = {}, float distance = 0);
void CharAgentTurn(CharAgentRecord& record, float rate);
void CharAgentSetFacing(CharAgentRecord& record, const Vec2& facing);
void CharAgentEnableTurn(CharAgentRecord& record, bool on);

// --- The state ---

struct CharCliState
{
    IdTable<CharCliAgentData, AgentId> agents{AGENTS_MOST};
    IdTable<CharNpcDefinition> definitions{DEFINITIONS_MOST};
    IdTable<CharPlayer, PlayerId> players{PLAYERS_MOST};
    SortedArray<AgentId> henchmen;
    Array<CharAgentPair> pairs;
    IdTable<CharCliTitle, TitleId> titles{TITLES_MOST};
    IdTable<CharCliTitleTier> titleTiers{TITLE_TIERS_MOST};
    std::u16string ownName;     // instead of the reported one, when there is any
    uint32_t ownTag = 0;
    uint32_t controlFlags = 0;     // CharControlFlags
    PlayerId ownPlayer{};
    CharAgentRecord* own = nullptr;     // while it is on the map
    PathPos lastSent{INFINITY, INFINITY};

    CharSkills skills;
    SortedArray<AttribRecord, &AttribRecord::agent> attributes;
    SortedArray<ProfessionRecord, &ProfessionRecord::agent> professions;
    SortedArray<BuffState, &BuffState::agent> buffs;
    TimeMs allWereAround = 0;     // when a full table had nobody who could make room
    CharScores scores;
    CharHeroes heroes;
    SortedArray<PetData, &PetData::pet> pets;
    CharQuests quests;
    CharMap map;
    CharCounters counters;
    CharTexts texts;
    CharVendor vendor;
    CharEvents events;
};
constexpr uint32_t HERO_MODES = HERO_AVOIDS + 1;

enum CharControlFlags : uint32_t
{
    CHAR_CONTROL_NO_VIEW = 2     // agents' events change what is known, but nothing is seen of them
};

// Follows somebody in a match, or a marker, and tells every few seconds which sides are most involved around there.
struct CharObserver : AgTimerNode
{
    AgentId agent{};
    uint32_t marker = 0;
    TimeMs ranked = 0;     // when it looked at everybody last, by TimeGetMs

    void Fire() override;
};

struct CharCliContext : CharCliState
{
    // These outlive a reset.
    List<CharAgentRecord, &CharAgentRecord::link> records;
    CharObserver observer;

    ~CharCliContext();
    static void Begin();
};
inline const ClientModule<CharCliContext, PropSlot::CHARACTER> s_client;

// --- Calls between the parts ---

// Records by agents are made for these ids only, so no server can fill the memory with them.
constexpr bool CharIsAgentId(AgentId agent)
{
    return IdNumber(agent) < AGENTS_MOST;
}
void CharDataRemove(AgentId agent);     // its skills, professions and so on
bool CharIsAround(AgentId agent);       // in sight, or in a list of players, heroes, henchmen or minions

// The record of an agent, which is added when it is missing. In a place that is open for days most are of agents that are
// long gone, which then make room. Null when there are too many: all move to let another one in.
template <typename Record, auto KEY>
Record* CharPutRecord(SortedArray<Record, KEY>& records, AgentId agent)
{
    if (!CharIsAgentId(agent))
        return nullptr;
    constexpr TimeMs PAUSE = 1000;     // a server may name thousands while all are around
    if (records.Count() >= RECORDS_MOST && !records.Has(agent) && TimeGetMs() - s_client->allWereAround >= PAUSE)
    {
        for (size_t i = records.Count(); i-- > 0;)
            if (const AgentId other = records.Data()[i].*KEY; !CharIsAround(other))
                CharDataRemove(other);
        if (records.Count() >= RECORDS_MOST)
            s_client->allWereAround = TimeGetMs();
    }
    return records.Count() < RECORDS_MOST || records.Has(agent) ? &records.Put(agent) : nullptr;
}
// Places that servers report may lie at infinity, where nobody is; what isn't a number is refused.
inline bool CharIsPlace(const PathPos& place)
{
    return !std::isnan(place.x) && !std::isnan(place.y);
}
void CharAgentGone(AgentId agent);     // what is kept by its id is forgotten, but for what counts for the next one

// What agent events change of health and energy: most of the first kind nothing.
constexpr bool VitalsTakeNumber(AgentEventKind kind)
{
    using enum AgentEventKind;
    return kind == FULL_HEALTH || kind == MOST_ENERGY || kind == MOST_HEALTH;
}
void VitalsApplyKindA(CharVitals& vitals, AgentEventKind kind, uint32_t value);
inline constexpr auto& VitalsApplyNumber = VitalsApplyKindA;
void VitalsApplyKindB(CharVitals& vitals, AgentEventKind kind, float value);     // a finite one
inline constexpr auto& VitalsApplyShare = VitalsApplyKindB;
void VitalsSetPool1(CharVitals& vitals, float fraction, float rate);
inline constexpr auto& VitalsSetForeseenEnergy = VitalsSetPool1;
void VitalsSetFlags(CharVitals& vitals, uint32_t flags);

void SkillPendingAdd(AgentId agent, const SkillCopy& skill);     // the own character uses it

bool ProfessionHas(AgentId agent, ProfessionId profession);
bool ProfessionIsForMatches(AgentId agent);
void AttribUpdateAgent(AgentId agent);     // its professions have changed

// Heroes come in three messages; those that are offered have fewer fields.
HeroData CharReadHero(const In::HeroDataAdd& in);
HeroData CharReadHero(const In::MercenaryDataAdd& in);
HeroData CharReadHero(const In::HeroOffer::Entry& in);

void HeroAgentRemove(AgentId agent);
void HeroSetLevelByAgent(AgentId agent, uint32_t level);
void PetRemoveIfAny(AgentId agent);
void PetSetMode(AgentId agent, uint32_t mode);
void PetSetTarget(AgentId agent, AgentId target);

// Two decisions about somebody, for whoever has the facts.
Allegiance CharRelationOf(uint32_t ownTag, uint32_t tag, bool isPlayer, uint32_t definitionFlags);
struct CharSkillTarget
{
    bool isOwn = false;
    bool isOwnPet = false;
    bool isPlayer = false;
    bool isInParty = false;
    Allegiance relation = Allegiance::FRIEND;
    uint32_t definitionFlags = 0;     // CharDefinitionFlags
    uint32_t stateFlags = 0;          // CharStateFlags
};
bool CharIsSkillTarget(uint32_t targetKind, const CharSkillTarget& target);
