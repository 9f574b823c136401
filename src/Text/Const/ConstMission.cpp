#include "Text/Const/ConstMission.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Campaign.inc"
#include "Tables/Mission.inc"
static_assert(std::size(MISSION) == MISSION_COUNT && std::size(CAMPAIGN) == CAMPAIGN_COUNT);

// The maps by their world maps, and where each world map's begin.
struct WorldMapLists
{
    std::array<uint32_t, MISSION_COUNT> maps;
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
                lists.maps[next++] = map;
    }
    lists.starts[MISSION_WORLD_COUNT] = next;
    return lists;
}();
static_assert(WORLD_MAP_LISTS.starts[MISSION_WORLD_COUNT] == MISSION_COUNT);
}

const ConstMission& ConstMissionGet(uint32_t map)
{
    return ConstRow(MISSION, map);
}

const ConstCampaign& ConstMissionGetCampaign(uint32_t campaign)
{
    return ConstRow(CAMPAIGN, campaign);
}

std::span<const uint32_t> ConstMissionGetWorldMapList(uint32_t worldMap)
{
    if (!ConstHasRow(worldMap, MISSION_WORLD_COUNT))
        return {};
    const uint32_t start = WORLD_MAP_LISTS.starts[worldMap];
    return std::span(WORLD_MAP_LISTS.maps).subspan(start, WORLD_MAP_LISTS.starts[worldMap + 1] - start);
}
