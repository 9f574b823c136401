// What the server says about characters: skills, ranks, effects, heroes, quests, vendors, and what the own one has reached.
//
// Records that are pointed to are those of the character client (Client/Character/ChCli.h).
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"
#include "Events/GamePost.h"

#include <span>

// --- The map, and who is on it ---

GAME_EVENT(0x013, WorldReported);                       // the first report of the own character on this map
GAME_EVENT(0x021, ControlGained, PlayerId player;);     // the player may move it
GAME_EVENT(0x04F, OwnStopped);
GAME_EVENT(0x01E, AgentNameChanged, AgentId agent; const char16_t* name;);     // of minions
GAME_EVENT(0x036, HenchmanListed, AgentId agent;);
GAME_EVENT(0x037, HenchmanUnlisted, AgentId agent;);
GAME_EVENT(0x046, AgentPairChanged, AgentId agent; uint32_t value;);
GAME_EVENT(0x048, PlayerGroupChanged, PlayerId player;);
GAME_EVENT(0x064, PlayerTitleChanged, PlayerId player; uint32_t tier;);
GAME_EVENT(0x10B, ObserverRanked, std::span<const uint32_t> tags;);     // the most involved first

GAME_EVENT(0x02A, NamedValuesCreated, const struct CharCliNamedValues* values;);
GAME_EVENT(0x02B, NamedValuesRenamed, const struct CharCliNamedValues* values;);
GAME_EVENT(0x02C, NamedValuesChanged, const struct CharCliNamedValues* values;);

// --- Attributes and professions ---

GAME_EVENT(0x02D, AttributeGone, AgentId agent; AttributeId attribute;);
GAME_EVENT(0x030, AttributeChanged, AgentId agent; const struct AttribEntry* entry;);
GAME_EVENT(0x02E, FreePointsChanged, AgentId agent; uint32_t points;);
GAME_EVENT(0x02F, TotalPointsChanged, AgentId agent; uint32_t points;);
GAME_EVENT(0x04D, SecondaryBitsChanged, AgentId agent; uint32_t bits;);     // a bit for each profession to choose from
GAME_EVENT(0x04E, ProfessionsChanged, AgentId agent; ProfessionId primary, secondary;);

// --- Skills ---

GAME_EVENT(0x025, SkillUsed, AgentId agent; SkillId skill;);
GAME_EVENT(0x051, SkillLearnt, SkillId skill; uint32_t copy;);
GAME_EVENT(0x060, SkillForgotten, SkillId skill; uint32_t copy;);
GAME_EVENT(0x054, SkillReplaced, SkillId skill;);     // by this one
GAME_EVENT(0x05F, KnownSkillsReplaced);
GAME_EVENT(0x0A2, SkillTested, AgentId agent; SkillId skill; bool isKnown;);
GAME_EVENT(0x052, SkillCaptureOffered, std::span<const uint32_t> listB, listA;);
GAME_EVENT(0x053, SkillCaptureEnded);
GAME_EVENT(0x061, SealedDeckSet, uint32_t seed;);

GAME_EVENT(0x05E, SkillBarChanged, AgentId agent;);
GAME_EVENT(0x05A, SkillSlotToggled, AgentId agent; uint32_t slot; bool isOn;);
GAME_EVENT(0x05B, SkillPendingChanged, AgentId agent; SkillId skill; uint32_t copy; bool isPending;);
GAME_EVENT(0x05C, SkillActiveChanged, AgentId agent; SkillId skill; uint32_t copy; bool isActive;);
GAME_EVENT(0x05D, SkillRecharges, AgentId agent; SkillId skill; uint32_t copy;
           float remaining, total;);     // seconds; infinite while the skill is disabled
GAME_EVENT(0x058, AdrenalineGained, AgentId agent; float amount;);
GAME_EVENT(0x059, AdrenalineChanged, AgentId agent;);

// --- Effects and morale ---

GAME_EVENT(0x055, BuffAdded, AgentId agent; const struct BuffTarget* buff;);
GAME_EVENT(0x056, BuffChanged, AgentId agent; BuffId buff; uint32_t level; float seconds;);
GAME_EVENT(0x057, BuffRemoved, AgentId agent; BuffId buff;);
GAME_EVENT(0x062, BuffSourceAdded, AgentId agent; const struct BuffSource* buff;);
GAME_EVENT(0x063, BuffSourceRemoved, AgentId agent; BuffId buff;);
GAME_EVENT(0x047, MoraleChanged, AgentId agent; uint32_t value;);

// --- Heroes and pets ---

GAME_EVENT(0x038, HeroActivated, const struct HeroActive* hero;);
GAME_EVENT(0x03B, HeroDeactivated, const struct HeroActive* hero;);     // as it was
GAME_EVENT(0x03A, HeroModeChanged, const struct HeroActive* hero;);
GAME_EVENT(0x03F, HeroTargetChanged, const struct HeroActive* hero;);
GAME_EVENT(0x039, HeroAdded, const struct HeroData* hero;);
GAME_EVENT(0x03C, HeroDisabled, const struct HeroData* hero;);
GAME_EVENT(0x03D, HeroEnabled, const struct HeroData* hero;);
GAME_EVENT(0x03E, HeroValueChanged, AgentId agent; const struct HeroData* hero;);
GAME_EVENT(0x09D, HeroFlagMoved, AgentId agent; PathPos place;);
GAME_EVENT(0x0B4, HeroesOffered, uint32_t kind; uint32_t count; const struct HeroData* heroes;);

GAME_EVENT(0x049, PetAdded, AgentId pet; uint32_t mode;);
GAME_EVENT(0x04A, PetRemoved, AgentId pet;);
GAME_EVENT(0x04B, PetModeChanged, AgentId pet; uint32_t mode;);
GAME_EVENT(0x04C, PetTargetChanged, AgentId pet; AgentId target;);
GAME_EVENT(0x0AA, PetRenamed, AgentId pet;);

GAME_EVENT(0x031, BundleTaken, AgentId agent; ItemId item;);
GAME_EVENT(0x032, BundleDropped, AgentId agent;);

// --- Quests and objectives; a quest without a marker has map 877 and an infinite place ---

struct QuestNews
{
    QuestId quest;
    PathPos place;
    MapId map;
    uint32_t flags;
};
GAME_EVENT_LIKE(0x147, QuestAdded, QuestNews);
GAME_EVENT_LIKE(0x148, QuestDetailed, QuestNews);
GAME_EVENT_LIKE(0x14A, ActiveQuestMoved, QuestNews);
GAME_EVENT_LIKE(0x14C, QuestActivated, QuestNews);
GAME_EVENT_LIKE(0x14D, QuestMarkerFound, QuestNews);
GAME_EVENT(0x149, ActiveQuestCleared);
GAME_EVENT(0x14B, QuestRemoved, QuestId quest;);

GAME_EVENT(0x145, ObjectiveTextAdded, const char16_t* text; uint32_t value;);
GAME_EVENT(0x146, ObjectiveTextsCleared);
GAME_EVENT(0x153, ObjectiveAdded, uint32_t objective; const char16_t* text; uint32_t flags;);
GAME_EVENT(0x154, ObjectiveCompleted, uint32_t objective;);
GAME_EVENT(0x155, ObjectiveReplaced, uint32_t objective;);

// What something brought. A quest brings one entry of kind REWARD_QUEST or none; else the kind is a player's number.
constexpr uint32_t REWARD_QUEST = 4;
struct Reward
{
    uint32_t kind;
    uint32_t values[3];
};
struct RewardNews
{
    const char16_t* title;     // or null
    std::span<const Reward> rewards;
    uint32_t outcome = 0;
    uint32_t flags = 0;
};
GAME_EVENT_LIKE(0x14E, QuestRewarded, RewardNews);
GAME_EVENT_LIKE(0x14F, Rewarded108, RewardNews);
GAME_EVENT_LIKE(0x150, SkillPointsRewarded, RewardNews);
GAME_EVENT_LIKE(0x151, MissionRewarded, RewardNews);
GAME_EVENT_LIKE(0x152, MapRewarded, RewardNews);

// --- Map and compass ---

GAME_EVENT(0x08D, ExploredMapChanged);
GAME_EVENT(0x08E, MarkerChanged, uint32_t marker;);     // set, changed or taken away
GAME_EVENT(0x09E, PartyFlagMoved, PathPos place;);
struct CompassPoint
{
    int32_t x, y;
};
GAME_EVENT(0x09B, CompassDrawn, PlayerId player; uint32_t stroke; std::span<const CompassPoint> points;);
GAME_EVENT(0x09C, CompassPinged, CompassPoint point; PlayerId player;);

// --- Titles, points and what was reached ---

GAME_EVENT(0x065, TitleChanged, TitleId title;);
GAME_EVENT(0x066, PointCounterChanged, uint32_t counter;);
GAME_EVENT(0x067, PointCounter1MostChanged);
GAME_EVENT(0x068, PointCounter3MostChanged);
GAME_EVENT(0x069, PointCounter11MostChanged);
GAME_EVENT(0x06A, PointCounter5MostChanged);
GAME_EVENT(0x06B, VisibilityChanged, uint32_t mask, bits;);
GAME_EVENT(0x06C, EffectCountersChanged, uint32_t first, second;);
GAME_EVENT(0x035, FormationChanged, uint32_t value;);
GAME_EVENT(0x0BF, MapReached, MapId map; uint32_t flag; bool isTaken = false;);     // by whoever shows it
GAME_EVENT(0x0C4, MapProgressChanged);
GAME_EVENT(0x156, ScoreSummaryShown, uint32_t points1; const char16_t* name1; uint32_t points2; const char16_t* name2;
           uint32_t value;);
GAME_EVENT(0x157, ScoresReplaced);
GAME_EVENT(0x158, ScoreRowAdded, uint32_t rows;);

// --- What the server wants shown ---

GAME_EVENT(0x034, ScreenEffectWanted, uint32_t preset; float strength; uint32_t fifths;);
GAME_EVENT(0x070, CameraShake, float amplitude, seconds;);
GAME_EVENT(0x073, ShakeFromPlace, float amplitude, seconds; PathPos place;);
constexpr uint32_t HINT_OF_CLIENT = 0x10000000;     // an id that no server may use
enum HintKind : uint32_t
{
    HINT_FIRST_SLOT = 6,     // from here on they are about the slots of the skill bar
    HINT_PLAIN = 18
};
GAME_EVENT(0x0DE, HintWanted, uint32_t id; const char16_t* text; uint32_t picture, milliseconds, kind;
           bool isTaken = false;);     // by whoever shows it
GAME_EVENT(0x0DF, HintRemoved, uint32_t id;);
GAME_EVENT(0x06D, VoteAsked, const char16_t* player; bool allChoices;);
GAME_EVENT(0x0BA, CharacterNotice, uint32_t a, b;);
GAME_EVENT(0x040, StorageOpened, AgentId agent; bool hasMaterials, hasExtraPane;);
GAME_EVENT(0x041, TournamentsOpened, AgentId agent;);
GAME_EVENT(0x042, FeatBoardOpened, AgentId agent; uint32_t set;);
GAME_EVENT(0x043, HairStyleOpened);
GAME_EVENT(0x044, MercenariesOpened);
GAME_EVENT(0x045, LeaveAllowed);

// --- Vendors ---

struct VendorSkill
{
    SkillId skill;
    bool isMarked;
};
// Opens a vendor's window or changes it. Which of the later fields hold something depends on the kind.
GAME_EVENT(0x0B2, VendorShown, uint32_t kind; AgentId agent; uint32_t value;
           bool isNew;     // since the vendor was spoken to
           uint32_t b = 0, c = 0, d = 0; float factor = 0; std::span<const uint32_t> values = {};
           const char16_t* text = nullptr; std::span<const VendorSkill> skills = {};);
GAME_EVENT(0x0B3, VendorPrice, uint32_t kind, price;);
GAME_EVENT(0x0B5, VendorList, uint32_t kind; std::span<const uint32_t> listA;);
GAME_EVENT(0x0B6, VendorPairs, uint32_t kind; std::span<const uint32_t> listA, listB;);     // of equal length
GAME_EVENT(0x0B7, VendorLists, uint32_t kind; std::span<const uint32_t> listA, listB;);
GAME_EVENT(0x0B8, VendorRefused, uint32_t reason;);
GAME_EVENT(0x0B9, VendorNotice, uint32_t kind, a, b;);
