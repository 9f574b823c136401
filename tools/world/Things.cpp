#include "Things.h"

#include <cmath>
#include <map>
#include <numbers>

namespace
{
constexpr MsMode MODE = MsMode::STRIPPED;

float GroundAt(const Terrain& terrain, const Vec2& place)
{
    const auto ground = TrnQueryAltitude(terrain, place, 0);
    return ground ? ground->z : 0;
}

// Fills one chunk.
template <typename Write>
void Put(MapFileMaker& file, MapKindId kind, Write&& write)
{
    MapBytes bytes;
    ByteWriter out(bytes);
    write(out);
    file.Put(kind, bytes);
}

template <typename List>
void WriteCount(const List& list, ByteWriter& out)
{
    out.U16(static_cast<uint16_t>(list.size()));
}

uint8_t Turn(float degrees)
{
    return static_cast<uint8_t>(std::lround(degrees * 256 / 360));
}

// --- Props ---

void AddProps(const WorldDescription& world, std::span<const Standing> props, MapFileMaker& file)
{
    std::vector<FileId> names;
    std::vector<PropStoredId> ids;
    Put(file, MapKindId::PROPS,
        [&](ByteWriter& out)
        {
            out.Write(PropsHeader());
            MsChunkBegin(MODE, PROPS_CHUNK_PROPS, 0, out);
            WriteCount(props, out);
            for (size_t i = 0; i < props.size(); ++i)
            {
                const Standing& prop = props[i];
                auto name = std::ranges::find(names, prop.model->file);
                if (name == names.end())
                    name = names.insert(names.end(), prop.model->file);
                constexpr float LEAST = 1.0f / 128, MOST = 2;
                const float scale = std::round((prop.scale - LEAST) * 256 / (MOST - LEAST));
                out.Write(PropCompact{.model = static_cast<uint16_t>(name - names.begin()),
                                      .position = prop.place,
                                      .roll = Turn(-std::atan(prop.rise) * 180 / std::numbers::pi_v<float>),
                                      .turn = Turn(prop.turn),
                                      .scale = static_cast<uint8_t>(std::clamp(scale, 0.0f, 255.0f))});
                if (const auto id = world.props[i].id)
                    ids.push_back({*id, static_cast<uint16_t>(i)});
            }
            MsChunkBegin(MODE, PROPS_CHUNK_IDS, 0, out);
            WriteCount(ids, out);
            out.WriteList(ids);
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
        });
    file.PutNames(MapKindId::PROPS, names);
}

// --- What grows ---

constexpr uint8_t CLUSTER_TEXTURE = 6;     // 64 x 64
constexpr float CLUSTER_RADIUS = 9.6f;     // smaller plants are drawn many at once

template <typename Value, typename Get>
void WriteColumn(std::span<const Plant> plants, ByteWriter& out, Get&& get)
{
    for (const Plant& plant : plants)
        out.Write<Value>(get(plant));
}

void WriteDefinition(const std::string& name, uint32_t id, std::span<const Plant> plants, ByteWriter& out)
{
    const auto count = static_cast<uint32_t>(plants.size());
    out.U32(id);
    out.Text(std::u16string_view(std::u16string(name.begin(), name.end())));
    out.U32(count);
    out.U32(count);     // one model each
    constexpr uint32_t FADE = 1;
    WriteColumn<uint32_t>(plants, out, [](const Plant&) { return FADE; });
    WriteColumn<float>(plants, out, [](const Plant& plant) { return plant.radius; });
    WriteColumn<float>(plants, out, [](const Plant& plant) { return plant.gap; });
    WriteColumn<float>(plants, out, [](const Plant& plant) { return plant.density; });
    WriteColumn<float>(plants, out, [](const Plant& plant) { return plant.scale; });
    WriteColumn<uint8_t>(plants, out, [](const Plant& plant) { return plant.noise; });
    WriteColumn<uint32_t>(plants, out, [](const Plant&) { return 1u; });
    WriteColumn<float>(plants, out, [](const Plant&) { return 1.0f; });
    WriteColumn<uint32_t>(plants, out, [](const Plant& plant) { return plant.flags; });
}

// With the inside on the right of each edge.
std::vector<Vec2> Clockwise(std::vector<Vec2> points)
{
    float area = 0;
    for (size_t i = 0; i < points.size(); ++i)
        area += Vec2Cross(points[i], points[(i + 1) % points.size()]);
    if (area > 0)
        std::ranges::reverse(points);
    return points;
}

void AddZones(const WorldDescription& world, MapFileMaker& file)
{
    // The plants of each kind of zone, in the order of their names.
    std::map<std::string, std::vector<Plant>> definitions;
    for (const Plant& plant : world.plants)
        definitions[plant.zone].push_back(plant);
    const auto idOf = [&](const std::string& name)
    { return static_cast<uint32_t>(std::distance(definitions.begin(), definitions.find(name))) + 1; };
    std::vector<const GrowingZone*> zones;
    for (const GrowingZone& zone : world.zones)
        if (definitions.contains(zone.name))
            zones.push_back(&zone);

    std::vector<FileId> names;
    std::vector<uint32_t> clusters;
    Put(file, MapKindId::ZONES,
        [&](ByteWriter& out)
        {
            constexpr uint32_t UNUSED = 0;
            out.Write(ZonesCompactHeader());
            MsChunkBegin(MODE, ZONES_CHUNK_DEFINITIONS, 0, out);
            out.U32(UNUSED);
            out.U32(static_cast<uint32_t>(definitions.size()));
            for (const auto& [name, plants] : definitions)
            {
                WriteDefinition(name, idOf(name), plants, out);
                for (const Plant& plant : plants)
                {
                    if (plant.radius < CLUSTER_RADIUS && std::ranges::find(names, plant.model->file) == names.end())
                        clusters.push_back(static_cast<uint32_t>(names.size()));
                    names.push_back(plant.model->file);
                }
            }

            MsChunkBegin(MODE, ZONES_CHUNK_TEXTURE_SIZES, 0, out);
            const size_t codes = (clusters.size() + 1) / 2;
            out.U32(static_cast<uint32_t>(1 + clusters.size() * sizeof(uint32_t) + (clusters.empty() ? 0 : codes)));
            out.U8(static_cast<uint8_t>(clusters.size()));
            out.WriteList(clusters);
            for (size_t i = 0; i < codes; ++i)
                out.U8(CLUSTER_TEXTURE | CLUSTER_TEXTURE << 4);

            MsChunkBegin(MODE, ZONES_CHUNK_ZONES, 0, out);
            out.U32(UNUSED);
            out.U32(static_cast<uint32_t>(zones.size()));
            for (const GrowingZone* zone : zones)
            {
                const std::vector<Vec2> points = Clockwise(zone->points);
                out.Write(ZoneCompact{.definition = idOf(zone->name),
                                      .seed = zone->seed,
                                      .points = static_cast<uint32_t>(points.size())});
                out.WriteList(points);
            }
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
            out.U32(0);
        });
    file.PutNames(MapKindId::ZONES, names);
}

// --- The shore ---

// Where the ground dives below a depth of the water, as closed lines with the deeper water on their left.
class ShoreFinder
{
public:
    explicit ShoreFinder(const Terrain& terrain, float depth = 0) : m_terrain(terrain), m_depth(depth)
    {
        for (uint32_t row = 0; row + 1 < terrain.rows; ++row)
            for (uint32_t column = 0; column + 1 < terrain.columns; ++column)
                AddCell(column, row);
    }

    struct Line
    {
        std::vector<Vec2> points;
        bool isClosed = false;
    };
    std::vector<Line> Find(float leastStep = 0)
    {
        std::vector<Line> lines;
        while (!m_next.empty())
        {
            const Side start = m_next.begin()->first;
            Side side = start;
            Line line;
            const auto add = [&](const Vec2& point)
            {
                if (line.points.empty() || Vec2LengthSquared(point - line.points.back()) >= leastStep * leastStep)
                    line.points.push_back(point);
            };
            for (auto step = m_next.find(side); step != m_next.end(); step = m_next.find(side))
            {
                add(PointOn(side));
                side = step->second;
                m_next.erase(step);
            }
            if (side != start)
                add(PointOn(side));     // where the map ends, or an earlier line begins
            line.isClosed = side == start;
            lines.push_back(line);
        }
        return lines;
    }

private:
    // A side between two corners of the grid, by the first one: to the right, or down.
    struct Side
    {
        uint32_t column, row;
        bool isDown;
        auto operator<=>(const Side&) const = default;
    };

    float HeightAt(uint32_t column, uint32_t row) const { return m_terrain.heights.At(column, row) - m_depth - 0.5f; }

    Vec2 PointOn(const Side& side) const
    {
        const float a = HeightAt(side.column, side.row),
                    b = side.isDown ? HeightAt(side.column, side.row + 1) : HeightAt(side.column + 1, side.row);
        const float part = a / (a - b);
        return {m_terrain.rect.x0 + MAP_CELL * (static_cast<float>(side.column) + (side.isDown ? 0 : part)),
                m_terrain.rect.y1 - MAP_CELL * (static_cast<float>(side.row) + (side.isDown ? part : 0))};
    }

    void AddCell(uint32_t column, uint32_t row)
    {
        // Around the cell, counter-clockwise from the north-west: each side begins at its corner.
        const std::array<Side, 4> sides = {
            {{column, row, true}, {column, row + 1, false}, {column + 1, row, true}, {column, row, false}}};
        const std::array<bool, 4> isWet = {HeightAt(column, row) > 0, HeightAt(column, row + 1) > 0,
                                           HeightAt(column + 1, row + 1) > 0, HeightAt(column + 1, row) > 0};
        // The line comes in where dry ground follows on wet, and leaves at the next change.
        for (size_t i = 0; i < 4; ++i)
            if (isWet[i] && !isWet[(i + 1) % 4])
                for (size_t j = i + 1; j < i + 4; ++j)
                    if (!isWet[j % 4] && isWet[(j + 1) % 4])
                    {
                        m_next[sides[i]] = sides[j % 4];
                        break;
                    }
    }

    const Terrain& m_terrain;
    float m_depth;
    std::map<Side, Side> m_next;
};

// Without the banks of brooks, which are too narrow for waves.
std::vector<ShoreFinder::Line> WithoutBrooks(const Land& land, std::vector<ShoreFinder::Line> lines)
{
    std::vector<ShoreFinder::Line> kept;
    for (ShoreFinder::Line& line : lines)
    {
        const auto isBank = [&](const Vec2& point) { return land.IsNearBrook(point); };
        const auto bank = std::ranges::find_if(line.points, isBank);
        if (bank == line.points.end())
        {
            kept.push_back(line);
            continue;
        }
        std::ranges::rotate(line.points, bank);
        for (auto from = line.points.begin(); from != line.points.end();)
        {
            from = std::find_if_not(from, line.points.end(), isBank);
            const auto to = std::find_if(from, line.points.end(), isBank);
            kept.push_back({{from, to}, false});
            from = to;
        }
    }
    constexpr size_t SHORTEST = 6;
    std::erase_if(kept, [](const ShoreFinder::Line& line) { return line.points.size() < SHORTEST; });
    return kept;
}

void AddShore(const WorldDescription& world, const Land& land, const Terrain& terrain, MapFileMaker& file)
{
    constexpr float WAVE = 50;
    const std::vector<ShoreFinder::Line> lines = WithoutBrooks(land, ShoreFinder(terrain).Find(WAVE));
    if (lines.empty() || world.water.waves == FILE_ID_NONE)
        return;
    Put(file, MapKindId::SHORE,
        [&](ByteWriter& out)
        {
            constexpr float WAVES_A_SECOND = 0.12f;
            out.Write(SHORE_HEADER);
            out.U32(static_cast<uint32_t>(lines.size()));
            for (const ShoreFinder::Line& line : lines)
            {
                out.Write(ShoreStoredChain{.isClosed = line.isClosed,
                                           .waveSpeed = WAVES_A_SECOND,
                                           .points = static_cast<uint32_t>(line.points.size())});
                out.WriteList(line.points);
                out.U32(0);     // its texture
            }
            MsChunkBegin(MsMode::BLOATED, MS_CHUNK_END, 0, out);
        });
    file.PutNames(MapKindId::SHORE, std::array{world.water.waves});
}

// --- All else ---

void AddPlaces(const WorldDescription& world, MapFileMaker& file)
{
    Put(file, MapKindId::LOCATIONS,
        [&](ByteWriter& out)
        {
            out.Write(LOC_HEADER);
            MsChunkBegin(MODE, 0, 0, out);
            WriteCount(world.spawns, out);
            for (const SpawnPlace& spawn : world.spawns)
                out.Write(LocCompactPoint{spawn.place, Turn(spawn.angle)});
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
        });
}

// Where the water gets too deep to stand in. The client closes only squares that lie deeper with all their corners, and
// cuts across others beside them.
std::vector<Barrier> FindDeepWater(const Terrain& terrain)
{
    constexpr float DEEPEST = 40;
    constexpr size_t MOST_POINTS = 255;     // of a barrier
    std::vector<Barrier> barriers;
    for (const ShoreFinder::Line& line : ShoreFinder(terrain, DEEPEST).Find())
    {
        std::vector<Vec2> points = line.points;
        if (line.isClosed)
            points.push_back(points.front());
        for (size_t first = 0; first + 1 < points.size(); first += MOST_POINTS - 1)
        {
            const auto part = std::span(points).subspan(first, std::min(MOST_POINTS, points.size() - first));
            barriers.push_back({.points = {part.begin(), part.end()}});
        }
    }
    return barriers;
}

void AddBarriers(const WorldDescription& world, const Terrain& terrain, MapFileMaker& file)
{
    std::vector<Barrier> barriers = FindDeepWater(terrain);
    barriers.insert(barriers.begin(), world.barriers.begin(), world.barriers.end());
    size_t points = 0;
    for (const Barrier& barrier : barriers)
        points += barrier.points.size();
    Put(file, MapKindId::COLLISION,
        [&](ByteWriter& out)
        {
            CollHeader header;
            header.lines = static_cast<uint16_t>(barriers.size());
            header.points = static_cast<uint16_t>(points);
            out.Write(header);
            for (const Barrier& barrier : barriers)
            {
                constexpr uint8_t ONE_WAY = 1, BOTH_WAYS = 3;
                out.U8(static_cast<uint8_t>(barrier.points.size()));
                for (size_t i = 0; i < barrier.points.size(); ++i)
                    out.Write(CollStoredPoint{static_cast<int32_t>(barrier.points[i].x),
                                              static_cast<int32_t>(barrier.points[i].y),
                                              barrier.passage == i  ? BOTH_WAYS
                                              : barrier.oneWay == i ? ONE_WAY
                                                                    : uint8_t{0}});
            }
        });
}

void AddLights(const WorldDescription& world, const Terrain& terrain, MapFileMaker& file)
{
    Put(file, MapKindId::LIGHT,
        [&](ByteWriter& out)
        {
            MapStoredLights header;
            header.count = static_cast<uint16_t>(world.lights.size());
            out.Write(header);
            for (const PointLight& light : world.lights)
            {
                constexpr uint8_t FULL = 132;
                const uint32_t argb = ToArgb(light.color);
                out.Write(MapStoredLight{static_cast<int32_t>(light.place.x), static_cast<int32_t>(light.place.y),
                                         static_cast<int32_t>(GroundAt(terrain, light.place) - light.over),
                                         static_cast<uint32_t>(light.range.x), static_cast<uint32_t>(light.range.y),
                                         static_cast<uint8_t>(argb), static_cast<uint8_t>(argb >> 8),
                                         static_cast<uint8_t>(argb >> 16), FULL});
            }
        });
}

void AddSounds(const WorldDescription& world, MapFileMaker& file)
{
    std::vector<FileId> names = {world.air, world.music};
    Put(file, MapKindId::SOUND,
        [&](ByteWriter& out)
        {
            out.Write(SOUND_HEADER);
            MsChunkBegin(MODE, SOUND_CHUNK_DEFAULTS, 0, out);
            out.Write(SoundStoredNames{uint16_t{0}, uint16_t{1}});
            MsChunkBegin(MODE, SOUND_CHUNK_EMITTERS, 0, out);
            WriteCount(world.sounds, out);
            for (const PlacedSound& sound : world.sounds)
            {
                SoundStoredEmitter emitter;
                emitter.names.first = static_cast<uint16_t>(names.size());
                emitter.x = static_cast<int32_t>(sound.place.x);
                emitter.y = static_cast<int32_t>(sound.place.y);
                emitter.innerRadius = static_cast<uint32_t>(sound.inner);
                emitter.middleRadius = static_cast<uint32_t>(sound.middle);
                emitter.outerRadius = static_cast<uint32_t>(sound.outer);
                out.Write(emitter);
                names.push_back(sound.file);
            }
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
        });
    file.PutNames(MapKindId::SOUND, names);
}

// Walls inside of ridges, as high as the ground is everywhere above them.
void AddOccluders(const WorldDescription& world, const Terrain& terrain, MapFileMaker& file)
{
    Put(file, MapKindId::OCCLUDERS,
        [&](ByteWriter& out)
        {
            out.Write(OCCLUDERS_HEADER);
            MsChunkBegin(MODE, 0, 0, out);
            WriteCount(world.occluders, out);
            for (const auto& [from, to] : world.occluders)
            {
                constexpr float STEPS = 64, COVER = 12;
                float top = -1e6f;
                for (float step = 0; step <= STEPS; ++step)
                    top = std::max(top, GroundAt(terrain, from + (to - from) * (step / STEPS)) + COVER);
                const float foot = std::max(top, 0.0f);
                out.Write(OccluderStored());
                for (const Vec3& corner : {Vec3{from.x, from.y, top}, Vec3{to.x, to.y, top}, Vec3{to.x, to.y, foot},
                                           Vec3{from.x, from.y, foot}})
                    out.Write(corner);
            }
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
        });
}

// From where the client finds all ground: where one arrives, and on both sides of each passage.
std::vector<Vec2> FindSeeds(const WorldDescription& world)
{
    constexpr float behind = 48;
    std::vector<Vec2> seeds;
    for (const SpawnPlace& spawn : world.spawns)
        seeds.push_back(spawn.place);
    for (const Barrier& barrier : world.barriers)
        for (const std::optional<size_t> passage : {barrier.passage, barrier.oneWay})
            if (passage && *passage + 1 < barrier.points.size())
            {
                const Vec2 start = barrier.points[*passage], way = barrier.points[*passage + 1] - start;
                const Vec2 across = Vec2{-way.y, way.x} * (behind / std::sqrt(Vec2LengthSquared(way)));
                seeds.push_back(start + way / 2 + across);
                seeds.push_back(start + way / 2 - across);
            }
    return seeds;
}

void AddPaths(const WorldDescription& world, MapFileMaker& file)
{
    const std::vector<Vec2> seeds = FindSeeds(world);
    Put(file, MapKindId::PATH,
        [&](ByteWriter& out)
        {
            out.Write(PathCompactHeader());
            MsChunkBegin(MODE, PATH_CHUNK_SEEDS, 0, out);
            out.U16(static_cast<uint16_t>(seeds.size()));
            out.WriteList(seeds);
            MsChunkBegin(MODE, PATH_CHUNK_CHECKSUM, 0, out);
            out.Write(PathStoredChecksum{world.pathChecksum});
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
        });
    Put(file, MapKindId::SIGHT,
        [](ByteWriter& out)
        {
            out.Write(SIGHT_HEADER);
            MsChunkBegin(MODE, MS_CHUNK_END, 0, out);
        });
}
}

std::vector<Standing> PlaceProps(const WorldDescription& world, const Terrain& terrain)
{
    std::vector<Standing> props;
    for (const PlacedProp& prop : world.props)
    {
        float ground = GroundAt(terrain, prop.place);
        if (prop.leans)
        {
            const float turn = prop.turn * std::numbers::pi_v<float> / 180;
            const Vec2 side = Vec2{std::cos(turn), -std::sin(turn)} * prop.leans;
            const float left = GroundAt(terrain, prop.place - side), right = GroundAt(terrain, prop.place + side);
            props.push_back({prop.model,
                             {prop.place.x, prop.place.y, std::max(ground, (left + right) / 2)},
                             std::fmod(prop.turn + 360, 360.0f),
                             prop.scale,
                             (left - right) / (2 * prop.leans)});
            continue;
        }
        // On a slope it stands as deep as its lowest side, but for what the ground was levelled for.
        const float reach = prop.level > 0 ? 0 : 0.6f * prop.model->radius * prop.scale;
        for (const Vec2& side : {Vec2{reach, 0}, Vec2{-reach, 0}, Vec2{0, reach}, Vec2{0, -reach}})
            ground = std::max(ground, GroundAt(terrain, prop.place + side));
        props.push_back({prop.model,
                         {prop.place.x, prop.place.y, prop.lies ? -*prop.lies : ground},
                         std::fmod(prop.turn + 360, 360.0f),
                         prop.scale});
    }
    return props;
}

void AddThings(const WorldDescription& world, const Land& land, const Terrain& terrain, std::span<const Standing> props,
               MapFileMaker& file)
{
    AddProps(world, props, file);
    AddZones(world, file);
    AddBarriers(world, terrain, file);
    AddPaths(world, file);
    AddPlaces(world, file);
    AddLights(world, terrain, file);
    if (world.air != FILE_ID_NONE && world.music != FILE_ID_NONE)
        AddSounds(world, file);
    AddShore(world, land, terrain, file);
    AddOccluders(world, terrain, file);
}
