// The plants around the eye: which grow and which go while it moves, what is seen of them, and how they fade.
#include "Base/rtl/Math.h"
#include "Engine/Map/MapRoom.h"
#include "Engine/Map/MapVis.h"
#include "Engine/Zones/ZnInt.h"

#include <cmath>

namespace
{
constexpr int32_t SMALL_STEP = 32;     // cells; after a larger one the windows are placed anew

// Alike plants don't move in step.
constexpr float RATES[] = {1, 1.01f, 0.99f, 1.005f};

float DistanceFrom(const ZoneContent& content, const ZoneInstance& plant)
{
    return std::hypot(plant.position.x - content.view.eye.x, plant.position.y - content.view.eye.y);
}

// --- Windows ---

// New ones are built later, a few at a time.
void MoveClusters(ZoneContent::Planted& planted, const PartitionRange& cells)
{
    constexpr int32_t last = ZN_CLUSTER_CELLS - 1;
    planted.clusters.MoveTo(
        {cells.x0 >> ZN_CLUSTER_SHIFT, cells.y0 >> ZN_CLUSTER_SHIFT, (cells.x1 + last) >> ZN_CLUSTER_SHIFT,
         (cells.y1 + last) >> ZN_CLUSTER_SHIFT},
        [](ZoneCluster& cluster, int32_t, int32_t) { cluster = {}; }, [](ZoneCluster&, int32_t, int32_t) {});
}

float DistanceOfCluster(const ZoneContent& content, int32_t x, int32_t y)
{
    const Vec2 centre = {(static_cast<float>(x) + 0.5f) * ZN_CLUSTER_SIZE,
                         (static_cast<float>(y) + 0.5f) * ZN_CLUSTER_SIZE};
    return std::hypot(centre.x - content.view.eye.x, centre.y - content.view.eye.y);
}

void ZnMapMoveWindow(ZoneSet& zones, uint32_t level, int32_t x, int32_t y)
{
    ZoneLevels& levels = zones.content->planted->levels;
    const PartitionRange& bounds = levels[level].bounds;
    const int32_t reach = ZN_REACH[level];
    PartitionRange window = {std::max(x - reach, bounds.x0), std::max(y - reach, bounds.y0),
                             std::min(x + reach, bounds.x1), std::min(y + reach, bounds.y1)};
    if (window.IsEmpty())
        window = {};
    if (window == levels[level].cells.Range())
        return;
    levels[level].cells.MoveTo(
        window,
        [&](ZoneCell& cell, int32_t, int32_t)
        {
            for (const ZoneInstance& plant : cell.Plants())
                zones.content->planted->work -= plant.work;
            cell = {};
        },
        [&](ZoneCell& cell, int32_t column, int32_t row)
        { ZnPopulateCell(zones, levels, level, column, row, cell, nullptr); });
    if (level == 0)
        MoveClusters(*zones.content->planted, window);
}

void MoveWindows(ZoneSet& zones, bool isFirst)
{
    ZoneContent& content = *zones.content;
    const int32_t column = MathFloorToInt(content.view.eye.x / MAP_CELL),
                  row = MathFloorToInt(content.view.eye.y / MAP_CELL);
    const int32_t beforeColumn = std::exchange(content.column, column), beforeRow = std::exchange(content.row, row);
    for (uint32_t level = ZN_LEVELS - 1; level > 0; --level)
        ZnMapMoveWindow(zones, level, column >> level, row >> level);

    // Small steps divide toward zero.
    const auto floor = [](int32_t cell) { return cell & ~(ZN_CLUSTER_CELLS - 1); };
    if (isFirst || std::abs(column - beforeColumn) > SMALL_STEP || std::abs(row - beforeRow) > SMALL_STEP)
        ZnMapMoveWindow(zones, 0, floor(column), floor(row));
    else if (column / ZN_CLUSTER_CELLS != beforeColumn / ZN_CLUSTER_CELLS ||
             row / ZN_CLUSTER_CELLS != beforeRow / ZN_CLUSTER_CELLS)
        ZnMapMoveWindow(zones, 0, column / ZN_CLUSTER_CELLS * ZN_CLUSTER_CELLS,
                        row / ZN_CLUSTER_CELLS * ZN_CLUSTER_CELLS);
}

// --- What is seen ---

template <typename Object>
void AddTo(std::array<std::vector<Object*>, MAP_VIEWS>& seen, uint32_t views, Object& object)
{
    for (uint32_t view = 0; view < MAP_VIEWS; ++view)
        if (views >> view & 1)
            seen[view].push_back(&object);
}

void ZnMapCollectVisible(ZoneSet& zones, bool isFirst)
{
    ZoneContent::Planted& planted = *zones.content->planted;
    for (auto& seen : planted.seen)
        seen.clear();
    for (auto& seen : planted.seenClusters)
        seen.clear();

    // Cells count from the south, what is seen from the north.
    for (uint32_t level = 1; level < ZN_LEVELS; ++level)
    {
        const PartitionRange& bounds = planted.levels[level].bounds;
        planted.levels[level].cells.ForEach(
            [&](ZoneCell& cell, int32_t x, int32_t y)
            {
                if (!cell.count)
                    return;
                const uint32_t views = MapVisViews(level - 1, x - bounds.x0, bounds.y1 - 1 - y);
                for (ZoneInstance& plant : cell.Plants())
                    if (plant.model)
                        AddTo(planted.seen, views, plant);
            });
    }
    constexpr uint32_t CLUSTER_LEVEL = 1;
    const PartitionRange& bounds = planted.levels[0].bounds;
    planted.awaitsClusters = false;
    constexpr uint32_t EACH_FRAME = 2;
    uint32_t built = 0;     // of those that are far away, or that nobody sees yet
    planted.clusters.ForEach(
        [&](ZoneCluster& cluster, int32_t x, int32_t y)
        {
            const uint32_t views = MapVisViews(CLUSTER_LEVEL, x - (bounds.x0 >> ZN_CLUSTER_SHIFT),
                                               (bounds.y1 >> ZN_CLUSTER_SHIFT) - 1 - y);
            // What is hardly seen yet may wait, as who runs would notice if a whole row were built at once. The corners of
            // the window never show.
            const float distance = DistanceOfCluster(*zones.content, x, y);
            const bool isWanted = views && (isFirst || distance < ZnSeenRadius(0) - ZN_CLUSTER_SIZE);
            const bool mayCome = distance < ZnSeenRadius(0) + ZN_CLUSTER_SIZE;
            if (!cluster.isLit && mayCome && (isWanted || (!isFirst && built < EACH_FRAME)))
            {
                ZnClusterBuild(zones, x, y, cluster);
                built += !isWanted && cluster.isLit;
            }
            planted.awaitsClusters |= !cluster.isLit && mayCome;
            if (cluster.model)
                AddTo(planted.seenClusters, views, cluster);
        });
}

// --- Fading ---

MapCover FindCover(const ZoneContent& content, const ZoneInstance& plant, std::span<const HGrModel> drawn)
{
    const ZoneModelInfo& info = *plant.Model().info;
    const float reach = std::max(plant.entry->radiusSelf, info.reach);
    return content.fadesHiding && !info.staysOpaque
               ? content.view.FindCover({{plant.position.x, plant.position.y}, reach}, info.height, drawn)
               : MapCover::NONE;
}

void ZnInstanceOcclusionFade(const ZoneContent& content, ZoneInstance& plant, float seconds,
                             std::span<const HGrModel> drawn)
{
    const float before = plant.fade.opacity;
    if (DistanceFrom(content, plant) > plant.entry->fadeStart)
        plant.fade.opacity = ZnInstanceFade(content, plant);
    else if (plant.entry->level == 1)     // too small to hide anybody
        plant.fade.opacity = 1;
    else
        plant.fade.Update(FindCover(content, plant, drawn), seconds);
    if (plant.fade.opacity != before)
        ModelSetOpacity(plant.model.get(), static_cast<uint8_t>(MathRoundToUint(plant.fade.opacity * 255)));
}
}

float ZnInstanceFade(const ZoneContent& content, const ZoneInstance& plant)
{
    const float start = plant.entry->fadeStart, end = ZnSeenRadius(plant.entry->level);
    return std::clamp((end - DistanceFrom(content, plant)) / (end - start), 0.0f, 1.0f);
}

ZoneContent::Planted::Planted(const Rect& map)
    : levels(ZnMakeLevels(map)),
      clusters(2 * ZN_REACH[0] / ZN_CLUSTER_CELLS + 1, 2 * ZN_REACH[0] / ZN_CLUSTER_CELLS + 1)
{
}

void ZnUpdate(ZoneSet& zones, const Vec3& eye, const Vec3& target)
{
    ZoneContent& content = *zones.content;
    if (!zones.terrain || content.zones.empty())
        return;
    const bool isFirst = !content.planted;
    const bool hasMoved = isFirst || eye.x != content.view.eye.x || eye.y != content.view.eye.y;
    if (!hasMoved && target == content.target && !content.planted->awaitsClusters)
        return;
    content.view = {eye, target};
    content.target = target;
    if (isFirst)
    {
        content.planted = std::make_unique<ZoneContent::Planted>(zones.rect);
        ZnClusterModelsBuild(content);
    }
    if (hasMoved)
        MoveWindows(zones, isFirst);
    ZnMapCollectVisible(zones, isFirst);
}

void ZnRender(ZoneSet& zones, uint32_t view, float seconds, float wind, uint32_t frame, std::vector<HGrModel>& models)
{
    ZoneContent& content = *zones.content;
    if (!ED_CHECK(view < MAP_VIEWS) || !content.planted)
        return;
    MapRoom room;
    size_t rate = frame;
    for (ZoneInstance* plant : content.planted->seen[view])
    {
        const bool isForEye = view == MAP_VIEW_EYE;
        if (isForEye && DistanceFrom(content, *plant) >= ZnSeenRadius(plant->entry->level))
            continue;
        if (!room.HasFor(plant->work))
            continue;
        const float moves =
            std::exchange(plant->lastFrame, frame) == frame ? 0 : seconds * RATES[++rate % std::size(RATES)];
        const size_t first = models.size();
        ModelAnimate(plant->model.get(), &models, moves, isForEye ? 0 : uint32_t{MODEL_ANIMATE_SAME_DETAIL});
        room.Take(plant->work, models, first);
        if (isForEye)
            ZnInstanceOcclusionFade(content, *plant, seconds, std::span(models).subspan(first));
    }
    for (ZoneCluster* cluster : content.planted->seenClusters[view])
    {
        ZnClusterFade(content, *cluster);
        if (cluster->opacity)
            models.push_back(cluster->model.get());
    }
    // Once a frame, however often it is drawn.
    if (view == MAP_VIEW_EYE)
        ZnWindSet(content, seconds, wind);
}
