// The list of props, and which of them are seen.
#include "Base/rtl/Math.h"
#include "Engine/Map/MapRoom.h"
#include "Engine/Props/PropsInt.h"
#include "Graphics/Core/PostProc.h"

namespace
{
constexpr uint32_t CELL_FACTOR = 16;
constexpr float CELL = CELL_FACTOR * MAP_CELL;
constexpr uint32_t CELL_LEVEL = 3;     // of visibility
constexpr float FURTHEST = 21504;
constexpr float UNKNOWN_RADIUS = 200;

// Of them in each view. Large maps have hundreds; a file may have 65,535 in one place, which take minutes to draw.
constexpr size_t MOST_SEEN = 2048;

int32_t CellsOf(float length)
{
    return MathFloorToInt(length / CELL);
}

PartitionRange CellsAround(const PropSet& set, float distance)
{
    const int32_t column = CellsOf(set.view.eye.x - set.map.x0), row = CellsOf(set.map.y1 - set.view.eye.y);
    const int32_t reach = MathCeilToInt(std::min(distance, FURTHEST) / CELL);
    return {std::max(column - reach, 0), std::max(row - reach, 0),
            std::min(column + reach + 1, static_cast<int32_t>(set.partition.Columns())),
            std::min(row + reach + 1, static_cast<int32_t>(set.partition.Rows()))};
}

// Each prop comes once for each view, however many cells it covers.
void Collect(PropSet& set, const PartitionCell& cell)
{
    const PartitionTag& first = *cell.tags.First();
    const uint32_t views = MapVisViews(CELL_LEVEL, first.column, first.row);
    for (uint32_t view = 0; view < MAP_VIEWS; ++view)
        if (views >> view & 1)
            for (const PartitionTag& tag : cell.tags)
                if (std::exchange(tag.entry->markers[view], set.collection) != set.collection)
                    set.seen[view].push_back(&set.partition.ObjectOf(tag));
}

// Whoever stands among more than can be drawn sees those around him.
void KeepNearest(std::vector<Prop*>& seen, const Vec3& eye)
{
    // Of one that was never drawn, only its kind is known.
    const auto trianglesOf = [](const Prop* prop) { return prop->triangles ? prop->triangles : prop->info->work; };
    size_t triangles = 0;
    for (const Prop* prop : seen)
        triangles += trianglesOf(prop);
    if (seen.size() <= MOST_SEEN && triangles <= MapRoom::MOST_TRIANGLES)
        return;
    const auto distance = [&](const Prop* prop)
    { return prop->flags & MAP_PROP_ALWAYS_NEAR ? 0 : Vec3LengthSquared(prop->position - eye); };
    std::ranges::sort(seen, {}, distance);
    size_t kept = 0, trianglesLeft = MapRoom::MOST_TRIANGLES;
    for (Prop* prop : seen)
        if (kept < MOST_SEEN && trianglesOf(prop) <= trianglesLeft)
        {
            trianglesLeft -= trianglesOf(prop);
            seen[kept++] = prop;
        }
    seen.resize(kept);
}
}

void PropSet::Place(Prop& prop, float radius)
{
    if (!(prop.flags & MAP_PROP_ALWAYS_NEAR))
        partition.UpdateCircle(prop, {prop.position.x, prop.position.y}, radius > 0 ? radius : UNKNOWN_RADIUS);
}

std::span<const HGrModel> PropSet::DrawnOf(const Prop& prop) const
{
    if (prop.pass != pass || !ED_CHECK(prop.firstDrawn + prop.drawnCount <= drawn.size()))
        return {};
    return std::span(drawn).subspan(prop.firstDrawn, prop.drawnCount);
}

void PropsDestroy(PropSet* props)
{
    delete props;
}

OwnedProps PropsCreate(const Rect& map)
{
    OwnedProps set(new PropSet);
    set->map = map;
    set->partition.Init(map, CELL_FACTOR);
    set->screen = PostProcGetTexture(POSTPROC_SCENE);
    return set;
}

void PropsUpdate(PropSet& set, const Vec3& eye, const Vec3& target, float viewDistance)
{
    set.view = {eye, target};
    ++set.collection;
    for (std::vector<Prop*>& seen : set.seen)
        seen.clear();
    if (const PartitionRange cells = CellsAround(set, viewDistance); !cells.IsEmpty())
        for (const PartitionCell* cell : set.partition.QueryCells(cells))
            Collect(set, *cell);
    for (std::vector<Prop*>& seen : set.seen)
    {
        seen.insert(seen.end(), set.alwaysNear.begin(), set.alwaysNear.end());
        KeepNearest(seen, set.view.eye);
    }
}

void PropsSetFadeEnabled(PropSet& set, bool enable)
{
    set.fades = enable;
}

// --- Single ones ---

std::optional<uint32_t> PropsFindById(const PropSet& set, uint32_t id)
{
    const auto idOf = [](const PropStoredId& stored) { return uint32_t{stored.id}; };
    const auto found = std::ranges::lower_bound(set.ids, id, {}, idOf);
    return found != set.ids.end() && idOf(*found) == id ? std::optional<uint32_t>(found->prop) : std::nullopt;
}

uint32_t PropsGetCount(const PropSet& set)
{
    return static_cast<uint32_t>(set.props.size());
}

const char16_t* PropsGetModelName(const PropSet& set, uint32_t prop)
{
    return ED_CHECK(prop < set.props.size()) && set.props[prop].model ? set.props[prop].info->name : nullptr;
}

Owned<HModel> PropsGetModel(const PropSet& set, uint32_t prop)
{
    if (!ED_CHECK(prop < set.props.size()) || !set.props[prop].model)
        return {};
    return Owned<HModel>(HandleDuplicate(set.props[prop].model.get()));
}

void PropsPlaySequence(PropSet& set, uint32_t prop, uint32_t sequence, uint32_t flags)
{
    if (!ED_CHECK(prop < set.props.size()))
        return;
    Prop& changed = set.props[prop];
    changed.sequence = ModelSequenceId{sequence};
    changed.sequenceFlags = flags;
    if (changed.model)
        ModelPlaySequence(changed.model.get(), changed.sequence, flags);
}

void PropsRestoreTexture(PropSet& set, uint32_t prop, uint32_t slot)
{
    if (!ED_CHECK(prop < set.props.size()))
        return;
    set.props[prop].tint.reset();
    if (set.props[prop].model)
        ModelRestoreTexture(set.props[prop].model.get(), slot);
}

// --- For what is built while a map is expanded ---

void PropsExportForSight(const PropSet& set, std::vector<PropForSight>& out)
{
    for (const Prop& prop : set.props)
        out.push_back({.model = prop.info->name,
                       .position = prop.position,
                       .forward = prop.forward,
                       .up = prop.up,
                       .scale = prop.scale,
                       .id = prop.id,
                       .flags = prop.flags});
}

std::span<const uint16_t> PropsGetPartTable(const PropSet& set)
{
    return set.obstacles.parts;
}

void PropsGetObstacles(const PropSet& set, std::vector<PathSourceVertex>& vertices, std::vector<Vec2>& segments)
{
    const PropObstacles& from = set.obstacles;
    vertices.insert(vertices.end(), from.outlines.begin(), from.outlines.end());
    segments.insert(segments.end(), from.segments.begin(), from.segments.end());
}
