// What the sources of the zones share.
//
// Plants stand in cells of five levels: the larger a plant, the larger the cells in which it is looked for, and the
// further it is seen. A cell grows the same plants whenever it comes near the eye. Paths and servers count on the very
// same trees, so neither the draws of random numbers nor their order may ever change.
#pragma once

#include "Base/rtl/Partition.h"
#include "Base/rtl/Random.h"
#include "Engine/Map/MapFade.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Services/MsWindow.h"
#include "Engine/Zones/Zones.h"
#include "Graphics/Image/ImgBlt.h"
#include "Model/ModelCollision.h"

#include <deque>
#include <optional>
#include <unordered_map>

// --- Levels. Cells count from the middle of the world, to the east and to the north. ---

constexpr uint32_t ZN_LEVELS = 5;
constexpr int32_t ZN_REACH[ZN_LEVELS] = {24, 24, 20, 17, 11};     // cells around that of the eye
constexpr float ZnCellSize(uint32_t level)
{
    return MAP_CELL * static_cast<float>(1u << level);
}
constexpr float ZnSeenRadius(uint32_t level)
{
    return static_cast<float>(ZN_REACH[level] - 1) * ZnCellSize(level);
}
uint32_t ZnLevelForRadius(float radius);

// --- Definitions: what may grow in a zone (ZnDef) ---

// Of a file, from level 1 on.
struct ZoneModelInfo
{
    float radius = 0;     // of its collision
    float height = 0;
    float reach = 0;     // of its crown
    float impostorDistance = 3000;
    bool staysOpaque = false;
};

struct ZoneModel
{
    const char16_t* name = nullptr;     // of MsNameIntern
    float threshold = 0;                // of the random number that chooses it
    uint32_t flags = 0;                 // ZoneModelFlags

    const ZoneModelInfo* info = nullptr;     // known from when the first of them grows
};

struct ZoneDefEntry
{
    uint32_t level = 0;
    float fadeStart = 0;
    float radiusSelf = 0, radiusLower = 0;     // the second keeps smaller plants away
    float density = 0;
    float scale = 0;     // how much the sizes differ
    uint8_t noise = ZONE_NOISE_NONE;
    std::vector<ZoneModel> models;     // 1 to ZN_MOST_MODELS
};
constexpr size_t ZN_MOST_MODELS = 256;

struct ZoneDef
{
    std::vector<ZoneDefEntry> entries;
    bool isUsed = false;
};
float ZnFadeStart(uint32_t level, uint32_t band);
void ZnModelResolve(ZoneContent& content, ZoneModel& model);     // finds what is known of its file

// --- The outline of a zone, divided by the lines of its sides (ZnBsp) ---

struct ZoneBspNode
{
    Vec2 start, way;
    int32_t front = -1, back = -1;     // the zone lies in front: on the right of the way
};
using ZoneBsp = std::vector<ZoneBspNode>;     // the root comes first

ZoneBsp ZnBspBuild(std::span<const Vec2> points);
bool ZnBspContainsPoint(const ZoneBsp& bsp, const Vec2& point);
bool ZnBspContainsCircle(const ZoneBsp& bsp, const Vec2& centre, float radius);

struct ZoneBspPart
{
    bool some = false, all = true;     // lies in the zone
};
ZoneBspPart ZnBspClipSegment(const ZoneBsp& bsp, const Vec2& from, const Vec2& to);

// How a zone covers columns of the map.
enum ZoneCover : uint8_t
{
    ZONE_COVERS_NONE = 0,
    ZONE_COVERS_PART = 1,
    ZONE_COVERS_ALL = 3
};
struct ZoneMask
{
    PartitionRange range;          // columns of MAP_COLUMN units, four to a byte
    std::vector<uint8_t> bits;     // two for each column, the highest first, row by row

    static size_t SizeOf(const PartitionRange& range);
    ZoneCover At(int32_t x, int32_t y) const;
};
ZoneMask ZnZoneRasterize(const Rect& map, std::span<const Vec2> points, const ZoneBsp& bsp);
ZoneCover ZnZoneCoverage(const ZoneMask& mask, uint32_t level, int32_t x, int32_t y);

struct Zone
{
    PartitionEntry place;
    ZoneDef* definition = nullptr;
    uint8_t seed = 0;
    float waterLevel = 0;
    ZoneBsp bsp;
    ZoneMask mask;
};

// --- Plants (ZnPop, ZnMap) ---

struct ZoneInstance
{
    ZoneDefEntry* entry = nullptr;
    Owned<HModel> model;     // from level 1 on, unless the others are too much already
    uint32_t work = 0;       // ModelGetWork
    uint32_t modelIndex = 0;
    Vec3 position;
    Vec3 forward, up;     // rows of its rotation
    MapFade fade;
    uint32_t lastFrame = 0xFFFFFFFF;

    const ZoneModel& Model() const { return entry->models[modelIndex]; }
};

// A cell has five places for plants.
constexpr uint32_t ZN_PLACES = 5;
struct ZoneCell
{
    std::array<ZoneInstance, ZN_PLACES> plants;
    uint8_t count = 0;
    uint8_t places = 0;     // a bit for each that is taken

    std::span<ZoneInstance> Plants() { return std::span(plants).first(count); }
    std::span<const ZoneInstance> Plants() const { return std::span(plants).first(count); }
};

struct ZoneLevel
{
    ZoneLevel(const Rect& map, uint32_t number);

    uint32_t level;
    PartitionRange bounds;     // of the map
    MsWindow<ZoneCell> cells;
};
using ZoneLevels = std::array<ZoneLevel, ZN_LEVELS>;
ZoneLevels ZnMakeLevels(const Rect& map);

// For those who want to know where plants stand, and no models.
struct ZonePlacementSink
{
    std::vector<ZnPlacementRecord>* plants;     // null: nothing is told
    bool onlySolid;
};

// Fills an empty cell. Those of the levels above must be there: their plants come first.
void ZnPopulateCell(ZoneSet& zones, const ZoneLevels& levels, uint32_t level, int32_t x, int32_t y, ZoneCell& cell,
                    const ZonePlacementSink* sink);

float ZnInstanceFade(const ZoneContent& content,
                     const ZoneInstance& plant);     // its opacity, by the distance of the eye

// --- Clusters: the plants of level 0, which are drawn by the hundred (ZnMapCluster) ---

constexpr int32_t ZN_CLUSTER_SHIFT = 2;
constexpr int32_t ZN_CLUSTER_CELLS = 1 << ZN_CLUSTER_SHIFT;     // a side
constexpr float ZN_CLUSTER_SIZE = ZN_CLUSTER_CELLS * MAP_CELL;

struct ZoneCluster
{
    Owned<HGrModel> model;     // null: nothing grows there
    Vec2 centre;
    uint8_t opacity = 255;
    bool isLit = false;     // else the ground wasn't there yet
};

// A file of level 0, and its place in the texture that all of them share.
struct ZoneClusterModel
{
    ImgSize size;
    Owned<HGrGeoset> geoset;     // null until it is built
    Vec3 textureX, textureY;
};
using ZoneClusterModels = std::unordered_map<const char16_t*, ZoneClusterModel>;

void ZnClusterModelsBuild(ZoneContent& content);
void ZnClusterBuild(ZoneSet& zones, int32_t x, int32_t y, ZoneCluster& cluster);     // counted in clusters
void ZnClusterFade(const ZoneContent& content, ZoneCluster& cluster);
void ZnWindSet(ZoneContent& content, float seconds, float wind);

ImgSize ZnTextureSize(uint32_t code);     // 0 to 16: from 8 x 8 to 2,048 x 2,048

// Places for textures with sides that are powers of two, and the size of what holds all of them. Each is as wide as it is
// high, or twice as wide; others get the smallest place.
struct ZoneAtlas
{
    ImgSize size;
    std::vector<ImgPoint> places;
};
ZoneAtlas ZnAtlasPack(std::span<const ImgSize> textures);

// --- All of it ---

struct ZoneContent
{
    explicit ZoneContent(const Rect& map);

    std::unordered_map<uint32_t, ZoneDef> definitions;
    std::unordered_map<const char16_t*, ZoneModelInfo> infos;
    ModelCollisionReader collisions;
    std::deque<Zone> zones;
    Partition<Zone, &Zone::place> partition;     // ends before what it links

    ZoneClusterModels clusterModels;
    Owned<HGrTexture> atlas;

    // What grows around the eye. Null until the first update: whoever expands a map needs none of it.
    struct Planted
    {
        explicit Planted(const Rect& map);

        ZoneLevels levels;
        size_t work = 0;     // of all models there
        MsWindow<ZoneCluster> clusters;
        std::array<std::vector<ZoneInstance*>, 2> seen;     // for each MapView
        std::array<std::vector<ZoneCluster*>, 2> seenClusters;
        bool awaitsClusters = false;     // one isn't built yet: it is far away, or its ground isn't there
    };
    std::unique_ptr<Planted> planted;

    MapSightLine view;
    Vec3 target;
    int32_t column = 0, row = 0;     // of the eye, in cells of level 0
    bool fadesHiding = true;
    float windPhase = 0;
};
