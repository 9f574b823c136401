#include "Text/Const/ConstMission.h"

#include "Text/Const/ConstTable.h"

namespace
{
struct ChapterAccess
{
    uint64_t access;
    uint64_t content;
};
#include "Tables/Campaign.inc"
#include "Tables/ChapterAccess.inc"
#include "Tables/Mission.inc"
#include "Tables/Redirect.inc"
static_assert(std::size(MISSION) == MISSION_COUNT && std::size(CAMPAIGN) == CAMPAIGN_COUNT);

// The maps by their world maps, and where each world map's begin.
struct WorldMapLists
{
    std::array<MapId, MISSION_COUNT> maps;
    std::array<uint32_t, MISSION_WORLD_COUNT + 1> starts;
};

constexpr WorldMapLists WORLD_MAP_LISTS = []
{
    WorldMapLists lists{};
    uint32_t next = 0;
    for (uint32_t world = 0; world < MISSION_WORLD_COUNT; ++world)
    {
        lists.starts[world] = next;
        for (uint32_t map = 0; map < MISSION_COUNT; ++map)
            if (MISSION[map].worldMap == world)
                lists.maps[next++] = MapId{map};
    }
    lists.starts[MISSION_WORLD_COUNT] = next;
    return lists;
}();
static_assert(WORLD_MAP_LISTS.starts[MISSION_WORLD_COUNT] == MISSION_COUNT);
}

const ConstMission& ConstMissionGet(MapId map)
{
    return ConstRow(MISSION, IdNumber(map));
}

const ConstCampaign& ConstMissionGetCampaign(uint32_t campaign)
{
    return ConstRow(CAMPAIGN, campaign);
}

std::span<const MapId> ConstMissionGetWorldMapList(uint32_t worldMap)
{
    if (!ConstHasRow(worldMap, MISSION_WORLD_COUNT))
        return {};
    const uint32_t start = WORLD_MAP_LISTS.starts[worldMap];
    return std::span(WORLD_MAP_LISTS.maps).subspan(start, WORLD_MAP_LISTS.starts[worldMap + 1] - start);
}

uint32_t MissionGetRedirectKind(bool isEnteredToPlay, uint32_t mapKind)
{
    constexpr uint32_t MAP_KINDS = std::size(REDIRECT) / 2;
    return mapKind < MAP_KINDS ? REDIRECT[isEnteredToPlay * MAP_KINDS + mapKind] : REDIRECT_NONE;
}

ChapterMasks MissionChapterMasks(uint64_t accountAccess, uint64_t accountContent)
{
    uint32_t mask = 0;
    for (uint32_t chapter = 0; chapter < std::size(CHAPTER_ACCESS); ++chapter)
    {
        const ChapterAccess& needed = CHAPTER_ACCESS[chapter];
        const bool isForAll = !needed.access && !needed.content;
        if (isForAll || needed.access & accountAccess || needed.content & accountContent)
            mask |= 1u << chapter;
    }
    return {{mask, mask, mask, mask}};
}
