// The kinds of chunks that a map has, and what each becomes.
#include "Base/rtl/Log.h"
#include "Engine/Map/MapRecord.h"

#include <utility>

namespace
{
// While a map is expanded it has no name to decipher its parameters with. What comes out is used as it is.
constexpr const char16_t* SCRATCH_NAME = u"none";

// True when there is a layer now.
template <typename Layer>
bool Take(Layer& layer, Layer made)
{
    ED_CHECK(!layer);
    layer = std::move(made);
    return layer != nullptr;
}

// A file that is expanded may have none.
ZoneSet& ZonesOf(Map& map)
{
    if (!map.zones)
        map.zones = ZnCreate(map.params.rect);
    return *map.zones;
}

bool TakeTerrain(Map& map, OwnedTerrain terrain)
{
    if (!Take(map.terrain, std::move(terrain)))
        return false;
    ZonesOf(map).terrain = map.terrain.get();
    return true;
}

bool HeaderRead(Map&, const MapSource& source)
{
    ByteReader in(source.bytes);
    const auto header = in.Read<MapLayerHeader>();
    if (in.HasFailed() || header.magic != MAP_HEADER.magic)
        return false;
    if (header.version == MAP_HEADER.version)
        return true;
    LogPrint(LOG_FAILURE, "Map incorrect header version (found %u, expected %u)", header.version.Get(),
             MAP_HEADER.version.Get());
    return false;
}

// --- Expansion. What later kinds are built from is read back from what was just written. ---

std::span<const uint8_t> Copy(const MapSource& source, Array<uint8_t>& out)
{
    out.Append(source.bytes);
    return out;
}

// A part of the progress, done when this ends.
class Step
{
public:
    Step(MsProgress& progress, float weight) : m_progress(progress) { m_progress.Push(weight); }
    ~Step() { m_progress.Pop(); }
    Step(const Step&) = delete;
    Step& operator=(const Step&) = delete;

private:
    MsProgress& m_progress;
};

bool PropsBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    {
        const Step step(source.progress, 0.9f);
        ByteWriter writer(out);
        if (!PropsBloat(source.bytes, source.names, source.progress, writer))
            return false;
    }
    const Step step(source.progress, 0.1f);
    return Take(scratch.props, PropsImport(scratch.params.rect, out, source.names, true));
}

bool ZonesBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    ByteWriter writer(out);
    if (!ZnBloat(scratch.params.rect, source.bytes, writer))
        return false;
    return Take(scratch.zones, ZnImport(scratch.params.rect, out, source.names));
}

bool TerrainBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    {
        const Step step(source.progress, 0.5f);
        ByteWriter writer(out);
        if (!TrnBloat(scratch.params.rect, source.bytes, source.progress, writer))
            return false;
    }
    const Step step(source.progress, 0.5f);
    return TakeTerrain(scratch,
                       TrnImport(scratch.params.rect, scratch.params.flags, out, source.names, source.progress));
}

bool CollisionBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    return Take(scratch.collision, CollImport(Copy(source, out), true));
}

bool ParamsBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    return MapParamsImport(scratch.params, SCRATCH_NAME, Copy(source, out));
}

bool LocationsBloatKind(Map&, const MapSource& source, Array<uint8_t>& out)
{
    ByteWriter writer(out);
    return LocBloat(source.bytes, writer);
}

// Plants that many creatures would walk through are small: paths go round those of this level and above.
constexpr uint32_t OBSTACLE_LEVEL = 2;

bool PathBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    if (!scratch.terrain || !scratch.props)
        return false;
    const Terrain& terrain = *scratch.terrain;

    // The grid has a column more than there are cells.
    std::vector<float> heights;
    heights.reserve(size_t(terrain.columns) * terrain.rows);
    for (uint32_t row = 0; row < terrain.rows; ++row)
    {
        const std::span<const float> values = terrain.heights.Row(row).first(terrain.columns);
        heights.insert(heights.end(), values.begin(), values.end());
    }

    std::vector<PathSourceVertex> vertices;
    std::vector<Vec2> connections;
    if (scratch.collision)
        CollExportObstacles(*scratch.collision, vertices, connections);
    if (connections.size() % 2)
        connections.pop_back();     // the last point of all leads nowhere
    PropsGetObstacles(*scratch.props, vertices, connections);

    std::vector<ZnPlacementRecord> plants;
    ZnEnumPlacements(ZonesOf(scratch), OBSTACLE_LEVEL, true, plants);
    std::vector<PathCircle> obstacles;
    for (const ZnPlacementRecord& plant : plants)
        obstacles.push_back({{plant.position.x, plant.position.y}, plant.radius});

    const PathBuildInput input = {.version = scratch.params.Version(),
                                  .flags = scratch.params.flags,
                                  .guid = scratch.params.guid,
                                  .rect = scratch.params.rect,
                                  .columns = terrain.columns,
                                  .rows = terrain.rows,
                                  .heights = heights,
                                  .vertices = vertices,
                                  .connections = connections,
                                  .partProps = PropsGetPartTable(*scratch.props),
                                  .obstacles = obstacles};
    ByteWriter writer(out);
    return PathBloat(input, source.bytes, source.progress, writer);
}

bool SightBloatKind(Map& scratch, const MapSource& source, Array<uint8_t>& out)
{
    ByteWriter writer(out);
    return scratch.props && StBloat(scratch.params.rect, source.bytes, *scratch.props, ZonesOf(scratch), writer);
}

// --- The table, by the numbers of the kinds ---

// Every map begins with the parameters of an empty one.
void KeepParams(Map&)
{
}

constexpr MapKind KINDS[] = {
    {"Header", nullptr, HeaderRead, nullptr},
    {"Editor (old)"},
    {"Terrain", [](Map& map) { TakeTerrain(map, TrnCreate(map.params.rect, map.params.flags)); },
     [](Map& map, const MapSource& source) {
         return TakeTerrain(map,
                            TrnImport(map.params.rect, map.params.flags, source.bytes, source.names, source.progress));
     },
     TerrainBloatKind},
    {"Zones", [](Map& map) { map.zones = ZnCreate(map.params.rect); },
     [](Map& map, const MapSource& source)
     { return Take(map.zones, ZnImport(map.params.rect, source.bytes, source.names)); },
     ZonesBloatKind},
    {"Props", [](Map& map) { map.props = PropsCreate(map.params.rect); },
     [](Map& map, const MapSource& source)
     { return Take(map.props, PropsImport(map.params.rect, source.bytes, source.names, false)); },
     PropsBloatKind},
    {"Obsolete (1)"},
    {"Water", [](Map& map) { map.water = MapWaterCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.water, MapWaterImport(source.bytes, source.names)); },
     nullptr},
    {"Mission", [](Map& map) { MapMissionCreate(map.mission); },
     [](Map& map, const MapSource& source) { return MapMissionImport(map.mission, source.bytes); }, nullptr},
    {"Path", [](Map& map) { map.paths = PathCreate(map.params.guid); },
     [](Map& map, const MapSource& source)
     { return Take(map.paths, PathImport(map.params.guid, source.bytes, source.progress)); },
     PathBloatKind},
    {"Environment", [](Map& map) { map.environment = EnvCreate(map.params.rect); },
     [](Map& map, const MapSource& source)
     {
         return Take(map.environment,
                     EnvImport(map.params.rect, source.bytes, source.names, map.terrain.get(), map.water.get()));
     },
     nullptr},
    {"Locations", [](Map& map) { map.locations = LocCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.locations, LocImport(source.bytes)); },
     LocationsBloatKind},
    {"Obsolete (2)"},
    {"Map Parameters", KeepParams,
     [](Map& map, const MapSource& source) { return MapParamsImport(map.params, source.mapName, source.bytes); },
     ParamsBloatKind},
    {"Editor"},
    {"Collision", [](Map& map) { map.collision = CollCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.collision, CollImport(source.bytes, false)); },
     CollisionBloatKind},
    {"Light", [](Map& map) { map.lights = MapLightCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.lights, MapLightImport(source.bytes)); }, nullptr},
    {"Shore", [](Map& map) { map.shore = ShrCreate(map.params.rect); },
     [](Map& map, const MapSource& source)
     { return Take(map.shore, ShrImport(map.params.rect, source.bytes, source.names)); },
     nullptr},
    {"Sight", [](Map& map) { map.sight = StCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.sight, StImport(source.bytes)); }, SightBloatKind},
    {"Sound", [](Map& map) { map.sounds = SoundCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.sounds, SoundImport(source.bytes, source.names)); },
     nullptr},
    {"CubeMap", [](Map& map) { map.cubeMaps = CubeMapCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.cubeMaps, CubeMapImport(source.bytes)); }, nullptr},
    {"VisData", [](Map&) {},
     [](Map& map, const MapSource& source)
     {
         map.visibility = MapVisDataImport(map.params, source.bytes);
         return true;     // a damaged one only hides nothing
     },
     nullptr},
    {"Occluders", [](Map& map) { map.occluders = OccludersCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.occluders, OccludersImport(source.bytes)); }, nullptr},
    {"PathEngine", [](Map& map) { map.pathEngine = PeCreate(); },
     [](Map& map, const MapSource& source) { return Take(map.pathEngine, PeImport(source.bytes)); }, nullptr}};
static_assert(std::size(KINDS) == MAP_KINDS);
}

const MapKind& MapGetKind(MapKindId kind)
{
    return KINDS[static_cast<size_t>(kind)];
}
