#include "Base/rtl/Math.h"
#include "Engine/Zones/ZnInt.h"

namespace
{
constexpr uint32_t CELL_FACTOR = 16;     // of the partition

template <size_t... LEVELS>
ZoneLevels MakeLevels(const Rect& map, std::index_sequence<LEVELS...>)
{
    return {ZoneLevel(map, LEVELS)...};
}
}

ZoneLevel::ZoneLevel(const Rect& map, uint32_t number)
    : level(number), cells(2 * static_cast<uint32_t>(ZN_REACH[number]), 2 * static_cast<uint32_t>(ZN_REACH[number]))
{
    const float size = ZnCellSize(number);
    bounds = {MathRoundToInt(map.x0 / size), MathRoundToInt(map.y0 / size), MathRoundToInt(map.x1 / size),
              MathRoundToInt(map.y1 / size)};
}

ZoneLevels ZnMakeLevels(const Rect& map)
{
    return MakeLevels(map, std::make_index_sequence<ZN_LEVELS>());
}

ZoneContent::ZoneContent(const Rect& map)
{
    partition.Init(map, CELL_FACTOR);
}

ZoneSet::ZoneSet(const Rect& world) : rect(world), content(std::make_unique<ZoneContent>(world))
{
}

ZoneSet::~ZoneSet() = default;

OwnedZones ZnCreate(const Rect& rect)
{
    return OwnedZones(new ZoneSet(rect));
}

void ZnDestroy(ZoneSet* zones)
{
    delete zones;
}

void ZnEnableUpdates(ZoneSet& zones, bool enable)
{
    zones.content->fadesHiding = enable;
}

namespace
{
// Each cell of a level that somebody has been told of.
class ToldCells
{
public:
    explicit ToldCells(const PartitionRange& all) : m_all(all) {}

    // True for the first time.
    bool Add(int32_t x, int32_t y)
    {
        const auto columns = static_cast<size_t>(m_all.x1 - m_all.x0);
        m_cells.resize(columns * static_cast<size_t>(m_all.y1 - m_all.y0));
        const size_t cell = static_cast<size_t>(y - m_all.y0) * columns + static_cast<size_t>(x - m_all.x0);
        const bool isKnown = m_cells[cell];
        m_cells[cell] = true;
        return !isKnown;
    }

private:
    PartitionRange m_all;
    std::vector<bool> m_cells;
};
}

void ZnEnumPlacements(ZoneSet& zones, uint32_t level, bool onlySolid, std::vector<ZnPlacementRecord>& plants)
{
    if (!ED_CHECK(level >= 1 && level < ZN_LEVELS) || zones.content->zones.empty())
        return;
    ZoneLevels levels = ZnMakeLevels(zones.rect);
    const ZonePlacementSink sink = {&plants, onlySolid}, nobody = {nullptr, onlySolid};
    const auto clear = [](ZoneCell& cell, int32_t, int32_t) { cell = {}; };
    const auto keep = [](ZoneCell&, int32_t, int32_t) {};

    // Our woods have thousands; but a file may cover the largest map with five million, which took 20 seconds to expand.
    constexpr size_t MOST_PLANTS = 1 << 19;

    // Tile by tile, each with the cells around it on the levels above. So some of these grow again.
    std::vector<ToldCells> told;
    for (const ZoneLevel& at : levels)
        told.emplace_back(at.bounds);
    const PartitionRange& all = levels[level].bounds;
    const int32_t side = 2 * ZN_REACH[level];
    for (int32_t y = all.y0; y < all.y1; y += side)
        for (int32_t x = all.x0; x < all.x1 && plants.size() < MOST_PLANTS; x += side)
        {
            std::array<PartitionRange, ZN_LEVELS> windows;
            windows[level] = {x, y, std::min(x + side, all.x1), std::min(y + side, all.y1)};
            for (uint32_t at = level + 1; at < ZN_LEVELS; ++at)
            {
                const PartitionRange &below = windows[at - 1], &bounds = levels[at].bounds;
                windows[at] = {std::max((below.x0 >> 1) - 1, bounds.x0), std::max((below.y0 >> 1) - 1, bounds.y0),
                               std::min((below.x1 + 1) >> 1, bounds.x1), std::min((below.y1 + 1) >> 1, bounds.y1)};
            }
            for (uint32_t at = ZN_LEVELS; at-- > level;)
            {
                const auto plant = [&](ZoneCell& cell, int32_t column, int32_t row)
                { ZnPopulateCell(zones, levels, at, column, row, cell, told[at].Add(column, row) ? &sink : &nobody); };
                levels[at].cells.MoveTo({}, clear, keep);
                levels[at].cells.MoveTo(windows[at], keep, plant);
            }
        }
}
