// A map and its layers, as they are loaded. Each layer belongs to its own module; the table of kinds tells how one comes
// from its chunk of the file.
#pragma once

#include "Base/rtl/PathPos.h"
#include "Engine/CubeMap/CubeMap.h"
#include "Engine/Env/Env.h"
#include "Engine/Loc/Loc.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Map/MapVis.h"
#include "Engine/Map/MapWater.h"
#include "Engine/MapSound/MapSound.h"
#include "Engine/Occluders/Occluders.h"
#include "Engine/Path/PathApi.h"
#include "Engine/PathEngine/PathEngine.h"
#include "Engine/Props/Coll.h"
#include "Engine/Props/Props.h"
#include "Engine/Shore/Shore.h"
#include "Engine/Sight/Sight.h"
#include "Engine/Terrain/Terrain.h"
#include "Engine/Zones/Zones.h"

struct MapParams
{
    Rect rect;
    uint32_t flags = 0;     // MapFlags
    PathGuid guid{};

    uint32_t Version() const { return flags >> MAP_VERSION_SHIFT; }
};

// Places and a camera that the game asks for.
struct MapPoint
{
    Vec2 place;
    float angle = 0;     // radians
    uint32_t value = 0;
};
constexpr uint32_t MAP_POINT_LISTS = 3;
struct MapMission
{
    std::array<std::vector<MapPoint>, MAP_POINT_LISTS> points;
    Vec3 eye, target;
};

struct MapLights;
void MapLightDestroy(MapLights* lights);
using OwnedLights = MsOwned<MapLights, MapLightDestroy>;

struct MapCamera
{
    Vec3 eye, target;
    Vec3 up = {0, 0, -1};
    bool operator==(const MapCamera&) const = default;
};

struct Map
{
    MapParams params;
    std::vector<MsNames> names;     // of each kind that has some; the layers point to them

    // In the order in which they are made, as later ones use those before them. They end the other way round. While a map
    // is expanded only a few are there.
    OwnedProps props;
    OwnedZones zones;
    OwnedColl collision;
    OwnedCubeMaps cubeMaps;
    OwnedTerrain terrain;
    MapMission mission;
    OwnedWater water;
    OwnedPaths paths;
    OwnedEnv environment;
    OwnedLoc locations;
    OwnedLights lights;
    OwnedShore shore;
    OwnedSight sight;
    OwnedMapSounds sounds;
    OwnedVisData visibility;     // null for most maps
    OwnedOccluders occluders;
    OwnedPathEngine pathEngine;

    // The loaded map only (Map.cpp).
    MapId id{};
    MapCamera camera;     // of the last update
    uint32_t frame = 0;
    bool hasUpdated = false;
    bool hasResetDevice = false;
    bool hearsAtCamera = false;     // in cinematic scenes
    bool showsPaths = false;
    bool showsOverlays = true;
    bool showsWater = true;
    std::vector<HGrModel> models;     // of the mirrored scene, while it is collected
};

// --- The kinds of chunks ---

// What a layer is made from.
struct MapSource
{
    const char16_t* mapName;
    std::span<const uint8_t> bytes;     // empty: there is none, but names
    const MsNames& names;
    MsProgress& progress;
};

struct MapKind
{
    const char* name;     // for messages

    // Each may be null. A file without the kind gets what `create` makes; without that it is damaged.
    void (*create)(Map& map);
    bool (*import)(Map& map, const MapSource& source);     // false: damaged

    // Makes the full form. Where it leaves the output empty, the chunk is copied as it is. The scratch map keeps what later
    // kinds are built from.
    bool (*bloat)(Map& scratch, const MapSource& source, Array<uint8_t>& out);
};
const MapKind& MapGetKind(MapKindId kind);

// --- Files ---

using OwnedMap = std::unique_ptr<Map>;

// An empty, level map of that size, in whole blocks.
OwnedMap MapDataCreate(const Vec2& size, MsProgress& progress);

// Null, and a line in the log, when the file is damaged or isn't expanded. Then the progress stands where it ended.
OwnedMap MapDataRead(const FileRef& file, std::span<const uint8_t> bytes, MsProgress& progress);

// Makes an expanded file of a compact one. False, and a line in the log, when that is damaged.
bool MapDataBloat(const FileRef& file, std::span<const uint8_t> bytes, MsProgress& progress, Array<uint8_t>& out);

// The names that a kind refers to, as they are stored.
bool MapPath(std::span<const uint8_t> bytes, MsNames& names);
void MapPathWrite(const MsNames& names, ByteWriter& out);

// --- The small kinds (MapParams.cpp) ---

MapParams MapParamsCreate(const Vec2& size);
bool MapParamsImport(MapParams& params, const char16_t* mapName, std::span<const uint8_t> bytes);
void MapParamsApplyVersion(const MapParams& params);     // how models look on this map
void MapParamsUnload();

void MapMissionCreate(MapMission& mission);
bool MapMissionImport(MapMission& mission, std::span<const uint8_t> bytes);

OwnedLights MapLightCreate();
OwnedLights MapLightImport(std::span<const uint8_t> bytes);     // null: damaged

// --- The loaded map ---

Map* MapGetCurrent();     // null when none is loaded

// Ends the one before, and takes its place; null for none.
void MapSetCurrent(OwnedMap map);
