// The maps that a server can send the player to: towns, wilderness, missions and arenas.
#pragma once

#include "Text/TextApi.h"

#include <span>

constexpr uint32_t MISSION_COUNT = 877;
constexpr MapId MISSION_NONE{MISSION_COUNT};
constexpr uint32_t CAMPAIGN_COUNT = 6;
constexpr uint32_t MISSION_WORLD_COUNT = 6;         // world maps that have maps
constexpr uint32_t MISSION_NEVER_LOCKED = 1440;     // instead of an unlock bit

// Kinds of maps. MapKind.txt tells what players call them.
enum MissionKind : uint32_t
{
    MISSION_ARENA = 0,
    MISSION_WILDERNESS = 2,
    MISSION_TEAM_ARENA = 3,
    MISSION_GUILD_HALL = 4,
    MISSION_OF_OUTPOST = 5,     // an outpost, and the mission that its party plays there
    MISSION_CONTEST = 6,        // such a mission for parties of all regions, who play against each other
    MISSION_FOR_TWO_PARTIES = 7,
    MISSION_OUTPOST = 10,
    MISSION_CHALLENGE = 11,
    MISSION_BATTLE = 12,
    MISSION_TOWN = 13,
    MISSION_STORY = 14,
    MISSION_TOURNAMENT = 15,
    MISSION_GUILD_ARENA = 16,
    MISSION_DUNGEON = 18,
    MISSION_MARKET = 19,          // where players of all regions meet
    MISSION_ELITE_ARENA = 20,     // unlike others on its world map, it allows elite skills; so does its town
    MISSION_NOWHERE = 21
};
constexpr uint32_t MISSION_KINDS_TO_PLAY = 1 << MISSION_WILDERNESS | 1 << MISSION_STORY | 1 << MISSION_DUNGEON;
constexpr uint32_t MISSION_KINDS_WITH_TASKS = 1 << MISSION_OF_OUTPOST | 1 << MISSION_CONTEST;

enum MissionFlags : uint32_t
{
    MISSION_HIDES_LEADERS = 0x10,         // nothing marks who leads a party
    MISSION_MUST_BE_REACHED = 0x100,      // on foot, before one can travel there
    MISSION_IS_PASSED = 0x400,            // nobody returns there
    MISSION_MIRRORS_AGENTS = 0x20000,     // in its water; and only the names of foes have colours
    MISSION_HAS_MATCHES = 0x40000,        // players fight each other: whatever would be unfair is off
    MISSION_HAS_BATTLES = 0x80000,        // its parties choose among them
    MISSION_COUNTS_FOES = 0x10000000,
    MISSION_ALLOWS_COSTUMES = 0x40000000     // even in matches
};

struct WorldMapRect
{
    uint32_t x0;
    uint32_t y0;
    uint32_t x1;
    uint32_t y1;
};

// Positions are in pixels of the world map.
struct ConstMission
{
    uint32_t campaign;
    uint32_t worldMap;     // the one whose list holds the map
    uint32_t region;
    uint32_t kind;      // MissionKind
    uint32_t flags;     // MissionFlags
    FileId file;
    uint32_t partyMinimum;
    uint32_t partyMaximum;
    uint32_t partyOthers;     // of the largest party, those who aren't counted
    uint32_t partyMaximum2;
    uint32_t locationTags;     // not 0: the map window draws them
    uint32_t worldFlag;
    uint32_t levelMinimum;
    uint32_t levelMaximum;
    uint32_t unlockBit;     // in the character's unlocked places, or MISSION_NEVER_LOCKED
    MapId relatedMap;       // or MISSION_NONE
    uint32_t icon[2];       // x and y
    WorldMapRect area;
    WorldMapRect area2;
    FileId image;     // 0 for none
    uint32_t valueA;
    uint32_t valueB;
    TextId name;
    TextId description;
};
static_assert(sizeof(ConstMission) == 124);

const ConstMission& ConstMissionGet(MapId map);

struct ConstCampaign
{
    MapId maps[3];     // where travelling in the campaign begins; MISSION_NONE for none
    std::span<const uint32_t> worldMaps;
};

const ConstCampaign& ConstMissionGetCampaign(uint32_t campaign);

// All maps of a world map, in rising order. Every map is in one of these lists.
std::span<const MapId> ConstMissionGetWorldMapList(uint32_t worldMap);

// How to ask for a map after a server has sent the client on; REDIRECT_NONE for a kind of map that nobody is sent to.
constexpr uint32_t REDIRECT_NONE = 17;
uint32_t MissionGetRedirectKind(bool isEnteredToPlay, uint32_t mapKind);

// The chapters that an account may play: bit n of each mask for chapter n.
struct ChapterMasks
{
    uint32_t masks[4];
};
ChapterMasks MissionChapterMasks(uint64_t accountAccess, uint64_t accountContent);
