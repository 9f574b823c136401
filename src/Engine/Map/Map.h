// The loaded map: there is at most one, and the game thread owns it.
//
// Heights are z values and grow downward. A position on plane 0 stands on the ground, others on props such as bridges.
// Without a map, changes do nothing and questions get neutral answers.
#pragma once

#include "Base/rtl/Color.h"
#include "Base/rtl/File.h"
#include "Base/rtl/PathPos.h"
#include "Engine/Env/Env.h"
#include "Engine/Services/MsGrid.h"
#include "Engine/Services/MsProgress.h"

#include <optional>

// --- Loading ---

// False, and what was loaded stays, when the file is damaged or missing. The name "(null)" stands for an empty map.
bool MapLoad(const FileRef& file, MsProgressProc progress = nullptr);
void MapUnload();
bool MapIsLoaded();

MapId MapGetId();     // as the servers know it
void MapSetId(MapId id);

// Expands a map that has arrived, and writes it into the archive beside the compact one. Adds what it wrote to the output.
bool MapBloatForDownload(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>& out, MsProgressProc progress);
bool MapBloatTerrainTexture(std::span<const uint8_t> bytes, Array<uint8_t>& out);     // on any thread

// --- Each frame: update, the mirrored scene, then the scene itself. No batch may be open. ---

// Answers where the eye looks, with length 1.
Vec3 MapUpdate(const Vec3& eye, const Vec3& target, float seconds, const Vec3& up = {0, 0, -1});

// Draws what the water mirrors: with these models, such as those of agents.
void MapRender(std::span<const HGrModel> models, float seconds);

struct MapBackground
{
    bool clears = false;     // the frame, with this colour
    uint32_t argb = 0;
};
// Adds all that is seen of the map. What mirrors the screen goes into the second list, too.
MapBackground MapRenderLayers(std::vector<HGrModel>& models, std::vector<HGrModel>* mirrors, float seconds);

// Draws the map alone, as behind the loading screen; into a texture, if there is one.
void MapDrawLoadingFrame(const Vec3& eye, const Vec3& target, const Vec3& up, HGrTexture texture);

// --- How it is shown ---

enum class MapPref : uint32_t
{
    DRAW_MODE = 0,         // 1: what can be seen of the ground
    REFLECTION = 1,        // 0 to 3
    TERRAIN_DETAIL = 2     // 0 to 4
};
uint32_t MapGetPref(MapPref pref);
void MapSetPref(MapPref pref, uint32_t value);
void MapApplyTerrainPrefs();

void MapBeginCinematic();
void MapEndCinematic();
void MapSetTerrainRange(uint32_t mode);     // TrnBudget
void MapSetTerrainOption(bool enable);      // whether new ground is built

void MapTogglePathOverlay();
void MapTogglePathDebug();
void MapToggleTerrainDebug();
void MapToggleVisibilityDebug();
void MapToggleOccluderDebug();
void MapCyclePropDisplay();

// --- Air and water ---

void MapEnvFade(uint32_t fromTag, uint32_t toTag, float seconds);
void MapEnvOverride(const EnvFireworksLook& look);     // fireworks at night
void MapEnvRestore();
EnvLightValues MapGetLightValues();
HGrLightZone MapGetLightZone(EnvLightZone zone);     // lent, for GrModelSetLightZone; null: the default one
uint32_t MapGetWaterKind();
float MapGetWaterLevel();     // the z of its surface now

// --- Heights and surfaces ---

struct MapAltitude
{
    float z = 0;
    Vec3 normal = {0, 0, -1};
    bool isFound = false;
};
// The highest ground in a disc, or that of a prop when the position is on its plane.
MapAltitude MapQueryAltitude(const PathPos& point, float radius = 0);
float MapGetAltitude(const PathPos& point, float radius = 0);     // 0 where there is none
float MapQueryTerrainAltitude(const Vec2& point, float radius = 0);
Vec3 MapQueryTerrainNormal(const PathPos& point, float radius = 0);
uint32_t MapGetSurfaceKind(const PathPos& point);     // what one walks on, as sounds know it
bool MapQueryTerrainLine(const Vec2& from, const Vec2& to, std::vector<Vec3>& points);     // adds the bends between

Rect MapGetRect();
enum class MapCellLevel : uint32_t
{
    BLOCK = 0,
    CELL = 1
};
Vec2 MapGetCellSize(MapCellLevel level);

// Values at the corners of cells, columns from the west and rows from the north. They hold while the map is loaded.
MsGridView<float> MapGetHeights(const PartitionRange& cells);
MsGridView<uint8_t> MapGetCellTextures(const PartitionRange& cells);
std::span<const uint8_t> MapGetSevenBitList();     // the surface of each texture

// --- Paths. They write as many points as there is room for, and answer their count. ---

size_t MapQueryPath(const PathPos& from, const PathPos& to, float range, std::span<PathPos> points);
size_t MapQueryPathDirection(const PathPos& from, const Vec2& move, bool stopsAtWalls, std::span<PathPos> points);
float MapQueryPathDistance(const PathPos& a, const PathPos& b, float limit, bool isStraight);     // at most limit + 1
struct PathTouch MapQueryObstacle(const PathPos& from, const Vec2& motion, float radius, const Rect& area);
bool MapIsOnPathMap(const PathPos& position);
bool MapFindOnPathMap(PathPos& position);
bool MapIsPathDataInSync();
struct PathWalkGrid MapGetWalkGrid();

// --- Sight and rays ---

enum MapSightFlags : uint32_t
{
    MAP_SIGHT_TERRAIN = 0x10     // the ground blocks as well; the others are those of StQueryFlags
};
struct MapSight
{
    bool isBlocked = false;
    float fraction = 1;     // of the way
};
MapSight MapQueryLineOfSight(const Vec3& from, const Vec3& to, uint32_t flags, float radius = 0);

struct MapHit
{
    Vec3 point;
    uint32_t plane = 0;
};
std::optional<MapHit> MapIntersectSegment(const Vec3& origin, const Vec3& direction);

// These lower the distance, which counts in lengths of the direction.
bool MapIntersectTerrain(const Vec3& origin, const Vec3& direction, float& distance);
std::optional<uint32_t> MapPickProp(const Vec3& origin, const Vec3& direction, float& distance);

// --- Props, by the ids that servers know; nothing happens for others ---

void MapSetPropPathEnabled(uint32_t id, uint32_t part, bool enable);
void MapSetPropSightState(uint32_t id, uint32_t state);     // 1 or 2
void MapPropAnimate(uint32_t id, uint32_t sequence, uint32_t flags);
void MapPropSetTint(uint32_t id, const ColorAdjust& adjust);
void MapPropClearTint(uint32_t id, uint32_t slot);
void MapPropSetPaint(uint32_t id, uint32_t context, void (*paint)(HGrTexture, uint32_t context, bool isSecondSlot));
const char16_t* MapGetPropModelName(uint32_t prop);     // by its place in the list, as MapPickProp answers

// --- Cube textures ---

HGrTextureCube MapGetNearestCubeTexture(const Vec3& point);     // lent; a map must be loaded
Owned<HGrTextureCube> MapGetCubeTexture(uint32_t kind);

// --- Places and the camera that the game asks for ---

struct MapPoint;
const MapPoint* MapGetMissionPoint(uint32_t list, uint32_t index);     // null: there is none
uint32_t MapGetMissionPointCount(uint32_t list);
struct MapMissionCamera
{
    Vec3 eye, target;
};
MapMissionCamera MapGetMissionCamera();
