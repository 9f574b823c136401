// Makes worlds from their descriptions:
//
//     world DATA MODELS FOLDER        each that DATA/world has, as maps are shipped and expanded, named by its id;
//                                     MODELS is the folder with the files of the models
//     world -picture FILE PICTURE     the land of one from above, as a .ppm picture; DATA is where the file's folder is

#include "../Support/MapWriter.h"
#include "../Support/TerrainWriter.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/Log.h"
#include "Mirrors.h"
#include "Models.h"
#include "Things.h"
#include "View.h"
#include "Weather.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <set>

namespace
{
constexpr uint32_t MAP_VERSION = 3;

MapBytes MakeParams(const WorldDescription& world, const Rect& rect)
{
    MapStoredParams params;
    params.rect = rect;
    params.flags = MAP_NEW_LOOK | MAP_VERSION << MAP_VERSION_SHIFT;
    for (uint32_t i = 0; i < std::size(params.guid); ++i)
        params.guid[i] = HashKey32(IdNumber(world.file) + i);
    return MapJoin(params);
}

MapBytes MakeMission(const WorldDescription& world, const Land& land)
{
    const auto place = [&](const Vec3& point) {
        return Vec3{point.x, point.y, -land.HeightAt({point.x, point.y}) - point.z};
    };
    MapStoredMission mission;
    mission.eye = place(world.eye);
    mission.target = place(world.target);

    MapBytes bytes;
    ByteWriter out(bytes);
    out.Write(mission);
    out.U16(static_cast<uint16_t>(world.spawns.size()));
    for (const SpawnPlace& spawn : world.spawns)
        out.Write(MapStoredPoint{static_cast<int32_t>(spawn.place.x), static_cast<int32_t>(spawn.place.y),
                                 static_cast<int8_t>(std::lround(spawn.angle * 127 / 180)), 0});
    out.U16(0);
    out.U16(0);
    return bytes;
}

Rect RectOf(const WorldDescription& world)
{
    return MapParamsCreate(Vec2{static_cast<float>(world.columns), static_cast<float>(world.rows)} * MAP_BLOCK).rect;
}

void FillTerrain(const WorldDescription& world, const Land& land, Terrain& terrain)
{
    land.Fill(terrain);
    terrain.viewDistance = static_cast<float>(world.view) * MAP_BLOCK;
    terrain.sunElevation = world.sun * std::numbers::pi_v<float> / 180;
    terrain.ambient = world.ambient;
    terrain.diffuse = world.diffuse;
    constexpr float WAVES = 400;
    terrain.shine = {.strength = world.wet.strength, .scale = WAVES, .normalScale = 1, .height = world.wet.below};
    const uint32_t color = ToArgb(world.color);
    terrain.color = static_cast<uint16_t>((color >> 8 & 0xF800) | (color >> 5 & 0x7E0) | (color >> 3 & 0x1F));
}

// The ground, and what stands on it.
std::vector<Standing> Furnish(WorldDescription& world, const Land& land, Terrain& terrain)
{
    FillTerrain(world, land, terrain);
    std::erase_if(world.props, [&](const PlacedProp& prop) { return prop.isLoose && !land.IsFree(prop.place); });
    return PlaceProps(world, terrain);
}

// The map as it is shipped.
MapBytes MakeMap(const WorldDescription& world, const Land& land, const Terrain& terrain,
                 std::span<const Standing> props)
{
    MapFileMaker file(MsMode::STRIPPED);
    file.Put(MapKindId::PARAMETERS, MakeParams(world, terrain.rect));
    MapBytes ground;
    ByteWriter out(ground);
    WriteTerrain(terrain, out);
    file.Put(MapKindId::TERRAIN, ground);
    std::vector<FileId> textures;
    for (const GroundTexture& texture : world.textures)
        textures.push_back(texture.file);
    file.PutNames(MapKindId::TERRAIN, textures);
    file.Put(MapKindId::MISSION, MakeMission(world, land));
    AddWeather(world, file);
    AddMirrors(world, land, file);
    AddThings(world, land, terrain, props, file);
    return file.Save();
}

// The client's own code expands it, so mistakes are found here. Null, after a line to the user, when there are any.
OwnedMap Expand(const WorldDescription& world, const MapBytes& compact, Array<uint8_t>& expanded)
{
    static std::string complaints;
    complaints.clear();
    const LogSink complain = [](uint32_t level, const char16_t* text)
    {
        if (level >= LOG_FAILURE)
            complaints += std::filesystem::path(text).string() + '\n';
    };
    LogAddSink(complain);
    MsProgress progress;
    expanded.Clear();
    OwnedMap map;
    if (MapDataBloat(world.file, compact, progress, expanded))
        map = MapDataRead(world.file, expanded, progress);
    LogRemoveSink(complain);
    if (!map)
        std::fprintf(stderr, "world: the client doesn't understand what was made for %u:\n%s", IdNumber(world.file),
                     complaints.c_str());
    return map;
}

// What grows there is known only once there is ground to grow on.
void AddPlants(const WorldDescription& world, Map& map, std::vector<Standing>& things)
{
    constexpr uint32_t BUSHES = 1;     // smaller ones throw no shadow
    std::vector<ZnPlacementRecord> plants;
    ZnEnumPlacements(*map.zones, BUSHES, false, plants);
    for (const ZnPlacementRecord& plant : plants)
    {
        if (const ModelEntry* model = world.catalog.Find(FileNameToId(plant.model)))
            things.push_back({model, plant.position,
                              std::atan2(plant.forward.x, plant.forward.y) * 180 / std::numbers::pi_v<float>,
                              plant.scale});
    }
}

uint32_t FindPathChecksum(std::span<const uint8_t> expanded)
{
    const Owned<HRiff> file(RiffOpen(0, expanded));
    return PathComputeChecksum(RiffGetChunk(file.get(), MapDataChunk(MapKindId::PATH, MsMode::BLOATED)));
}

bool Save(const std::string& path, std::span<const uint8_t> bytes)
{
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    if (file.flush())
        return true;
    std::fprintf(stderr, "world: %s can't be written\n", path.c_str());
    return false;
}

bool MakeFiles(const std::filesystem::path& path, const std::string& folder, std::set<FileId>& made)
{
    WorldDescription world;
    if (!ReadWorld(path, world))
        return false;
    if (!made.insert(world.file).second)
    {
        std::fprintf(stderr, "%s: another map has the file %u\n", path.c_str(), IdNumber(world.file));
        return false;
    }
    const Land land(world, RectOf(world));
    Terrain terrain(RectOf(world), 0);
    const std::vector<Standing> props = Furnish(world, land, terrain);

    // Once without shadows, to see what grows, and which paths there are.
    Array<uint8_t> expanded;
    const OwnedMap bare = Expand(world, MakeMap(world, land, terrain, props), expanded);
    if (!bare)
        return false;
    world.pathChecksum = FindPathChecksum(expanded);
    std::vector<Standing> things = props;
    AddPlants(world, *bare, things);
    CastShadows(terrain, things);
    const MapBytes compact = MakeMap(world, land, terrain, props);
    const auto nameOf = [&folder](FileId file) { return folder + "/" + std::to_string(IdNumber(file)); };
    return Expand(world, compact, expanded) && Save(nameOf(world.file), compact) &&
           Save(nameOf(world.file) + "-1", expanded) &&
           (world.reflection == FILE_ID_NONE || Save(nameOf(world.reflection), MakeReflection(world)));
}

bool MakePicture(const std::filesystem::path& path, const std::string& picture)
{
    WorldDescription world;
    if (!ReadWorld(path, world))
        return false;
    const Land land(world, RectOf(world));
    Terrain terrain(RectOf(world), 0);
    CastShadows(terrain, Furnish(world, land, terrain));
    return Save(picture, DrawFromAbove(world, terrain));
}
}

int main(int argc, char** argv)
{
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments.size() == 3 && arguments[0] == "-picture")
        return !MakePicture(arguments[1], arguments[2]);
    if (arguments.size() != 3 || arguments[0][0] == '-')
    {
        std::fputs("world DATA MODELS FOLDER        makes the worlds that DATA/world describes\n"
                   "world -picture FILE PICTURE     draws the land of one from above\n",
                   stderr);
        return 2;
    }
    const ModelArchive models(arguments[1]);
    std::set<FileId> made;
    for (const auto& entry : std::filesystem::directory_iterator(arguments[0] + "/world"))
        if (!MakeFiles(entry.path(), arguments[2], made))
            return 1;
    return 0;
}
