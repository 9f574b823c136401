// How map files store their content: each record of each layer.
//
// A map is a chunked file. Each kind of content has a chunk of its own, and maybe a second one with the names of the
// files that it refers to. Maps are shipped compact and expanded once, and most kinds look different then: `Compact` in
// a name means the one form, `Full` the other. All else is the same in both.
//
// Heights grow downward, as everywhere in the world: what lies higher has the smaller z.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"
#include "Engine/Path/PathBuildInput.h"
#include "Engine/Path/PathFormat.h"
#include "Engine/Services/MsChunk.h"

// Measures of the ground, in units of the world.
constexpr float MAP_CELL = 96;                 // one value of height and texture
constexpr float MAP_COLUMN = 2 * MAP_CELL;     // what can be seen or hidden
constexpr uint32_t MAP_BLOCK_CELLS = 32;
constexpr float MAP_BLOCK = MAP_BLOCK_CELLS * MAP_CELL;
constexpr uint32_t MAP_MOST_BLOCKS = 63;     // a side: views of agents have no more
constexpr float MAP_DEFAULT_SIZE = 2 * MAP_BLOCK;

// No stored place lies further from the middle of the world, along any axis. Rounding and grids count on it.
constexpr float MAP_FURTHEST = 1'000'000;
constexpr bool MapIsPlace(const Vec2& point)
{
    return point.x >= -MAP_FURTHEST && point.x <= MAP_FURTHEST && point.y >= -MAP_FURTHEST && point.y <= MAP_FURTHEST;
}
constexpr bool MapIsPlace(const Vec3& point)
{
    return MapIsPlace(Vec2{point.x, point.y}) && point.z >= -MAP_FURTHEST && point.z <= MAP_FURTHEST;
}

using StoredU16 = MsStored<uint16_t>;
using StoredU32 = MsStored<uint32_t>;
using StoredI32 = MsStored<int32_t>;
using StoredF32 = MsStored<float>;
using StoredVec2 = MsStored<Vec2>;
using StoredVec3 = MsStored<Vec3>;

// --- The file ---

enum class MapKindId : uint32_t
{
    HEADER = 0,
    EDITOR_OLD = 1,
    TERRAIN = 2,
    ZONES = 3,
    PROPS = 4,
    OBSOLETE_1 = 5,
    WATER = 6,
    MISSION = 7,
    PATH = 8,
    ENVIRONMENT = 9,
    LOCATIONS = 10,
    OBSOLETE_2 = 11,
    PARAMETERS = 12,
    EDITOR = 13,
    COLLISION = 14,
    LIGHT = 15,
    SHORE = 16,
    SIGHT = 17,
    SOUND = 18,
    CUBE_MAP = 19,
    VISIBILITY = 20,
    OCCLUDERS = 21,
    PATH_ENGINE = 22
};
constexpr uint32_t MAP_KINDS = 23;

// Types of the chunked file. Both can be read.
constexpr uint32_t MAP_FILE_TYPE_FULL = 1;
constexpr uint32_t MAP_FILE_TYPE_CLIENT = 3;

// Streams of a map's archive entry.
constexpr uint8_t MAP_STREAM_COMPACT = 0;
constexpr uint8_t MAP_STREAM_EXPANDED = 1;

constexpr uint32_t MapDataChunk(MapKindId kind, MsMode mode)
{
    return static_cast<uint32_t>(kind) | static_cast<uint32_t>(mode) << 28;
}
constexpr uint32_t MapNamesChunk(MapKindId kind, MsMode mode)
{
    return MapDataChunk(kind, mode) | 0x1000000;
}

// Before the names that a kind refers to: wide texts with their terminators, up to the end of the chunk.
constexpr uint32_t MAP_NAMES_MAGIC = 0x29939830;
constexpr uint32_t MAP_NAMES_OLD_MAGIC = 0x76981124;     // read as well
struct MapNamesHeader
{
    StoredU32 magic = MAP_NAMES_MAGIC;
    uint8_t version = 1;
};
static_assert(sizeof(MapNamesHeader) == 5);
constexpr size_t MAP_NAME_LENGTH = 259;

// What many layers begin with.
struct MapLayerHeader
{
    StoredU32 magic = 0;
    StoredU32 version = 0;
};
static_assert(sizeof(MapLayerHeader) == 8);

// --- Header, map parameters, mission, lights ---

constexpr MapLayerHeader MAP_HEADER = {0x39871124, 3};

constexpr uint32_t MAP_PARAMS_MAGIC = 0x5943EEEF;
enum MapFlags : uint32_t
{
    MAP_SEA_IS_GROUND = 0x1,         // what lies at z = 0 counts as ground
    MAP_SHINE_HAS_NORMALS = 0x8,     // the first texture of the terrain is the normal map of its shine
    MAP_NEW_LOOK = 0x20,             // half the light, which counts twice; for version 3 and above
    MAP_VERSION_MASK = 0xFF000000u
};
constexpr uint32_t MAP_VERSION_SHIFT = 24;
struct MapStoredParams
{
    StoredU32 magic = MAP_PARAMS_MAGIC;
    uint8_t version = 2;
    MsStored<Rect> rect;        // in whole blocks
    StoredU32 flags = 0;        // MapFlags
    StoredU32 guid[4] = {};     // enciphered with the name of the file
};
static_assert(sizeof(MapStoredParams) == 41);

// After it stand two lists of MapStoredPoint and one of Vec2, each after its count of 16 bits.
constexpr uint32_t MAP_MISSION_MAGIC = 0x40010020;
struct MapStoredMission
{
    StoredU32 magic = MAP_MISSION_MAGIC;
    uint8_t version = 10;
    StoredVec3 eye;
    StoredVec3 target;
};
static_assert(sizeof(MapStoredMission) == 29);
struct MapStoredPoint
{
    StoredI32 x = 0, y = 0;
    int8_t angle = 0;     // 127 is half a turn
    StoredU32 value = 0;
};
static_assert(sizeof(MapStoredPoint) == 13);

// After it stand the lights.
struct MapStoredLights
{
    StoredU32 magic = FourCc("LITE");
    uint8_t version = 2;
    StoredU16 count = 0;
};
static_assert(sizeof(MapStoredLights) == 7);
struct MapStoredLight
{
    StoredI32 x = 0, y = 0, z = 0;
    StoredU32 nearRange = 0, farRange = 0;
    uint8_t blue = 0, green = 0, red = 0;
    uint8_t intensity = 0;     // from -30 in steps of 0.234375
};
static_assert(sizeof(MapStoredLight) == 24);

// --- Water. Its names are the 32 frames of the waves. ---

struct MapStoredWater
{
    StoredU32 version = 1;
    uint8_t hasLargeReflection = 0;
};
static_assert(sizeof(MapStoredWater) == 5);

// --- Environments, always compact: tables of values, then environments that name their rows ---

constexpr uint32_t ENV_MAGIC = 0x92991030;
constexpr uint16_t ENV_VERSION = 16;     // the low half; with a high half, sky rows are one byte longer

enum EnvChunk : uint8_t
{
    ENV_CHUNK_CLOUDS = 0,     // each table: a count of 16 bits, then the rows
    ENV_CHUNK_POST = 1,
    ENV_CHUNK_FOG = 2,
    ENV_CHUNK_LIGHT = 3,
    ENV_CHUNK_NAME = 4,
    ENV_CHUNK_SKY = 5,
    ENV_CHUNK_WATER = 6,
    ENV_CHUNK_WIND = 7,
    ENV_CHUNK_DEFAULT = 8,      // EnvStoredDefault
    ENV_CHUNK_PLACED = 9,       // a count of 16 bits, then EnvStoredPlaced
    ENV_CHUNK_TAGS = 11,        // a count of 16 bits, then EnvStoredTag
    ENV_CHUNK_POLYGONS = 12     // a count of 16 bits, then EnvStoredPolygon, each with its points; may be left out
};
constexpr uint32_t ENV_TABLES = 8;

// Fractions are stored as 256th parts, colours as the low three bytes of an ARGB word.
struct EnvStoredColor
{
    uint8_t blue = 0, green = 0, red = 0;
};
struct EnvStoredClouds
{
    uint8_t opacity = 0;
    uint8_t fadeBand = 0;
    StoredU32 height = 0;
    uint8_t scale = 0;     // 1 and so many times 15/256
    uint8_t speed = 0;
    StoredU16 texture = 0xFFFF;
};
static_assert(sizeof(EnvStoredClouds) == 10);
struct EnvStoredPost
{
    uint8_t values[3] = {};
    EnvStoredColor color;
};
static_assert(sizeof(EnvStoredPost) == 6);
struct EnvStoredFog
{
    EnvStoredColor color;
    StoredU32 start = 0, end = 0;
    StoredI32 hazeStart = 0, hazeEnd = 0;     // heights, upward
};
static_assert(sizeof(EnvStoredFog) == 19);
struct EnvStoredLight
{
    EnvStoredColor ambient;
    uint8_t ambientIntensity = 0;
    EnvStoredColor sun;
    uint8_t sunIntensity = 0;
};
static_assert(sizeof(EnvStoredLight) == 8);
struct EnvStoredName     // nothing uses it
{
    StoredU16 name = 0xFFFF;
};
struct EnvStoredSky
{
    uint8_t domeScale = 0;
    StoredU16 textures[3] = {0xFFFF, 0xFFFF, 0xFFFF};
    StoredU16 sunTexture = 0xFFFF;
    uint8_t hazeDistance = 0;
    StoredU16 scrollSpeeds[2] = {0x8000, 0x8000};     // 0x8000 stands still
    uint8_t sunSize = 0;
};
static_assert(sizeof(EnvStoredSky) == 15);     // the longer form ends with a byte for the haze
struct EnvStoredWater
{
    uint8_t kind = 0;        // 0 to 3
    StoredU32 flags = 7;     // what is mirrored: 1 agents, 2 props and plants, 4 terrain
    StoredF32 level = 0;     // upward
    StoredF32 values[9] = {};
    StoredU32 colors[2] = {};     // ARGB
    StoredU16 baseTexture = 0xFFFF, bumpTexture = 0xFFFF;
};
static_assert(sizeof(EnvStoredWater) == 57);
struct EnvStoredWind
{
    uint8_t azimuth = 0, elevation = 0;     // 256 are a whole turn
    uint8_t gust = 0;
    uint8_t speed = 0;     // in steps of 3.90625
};
static_assert(sizeof(EnvStoredWind) == 4);

// The rows of an environment. Where it names row 0, it leaves the values to the default environment.
struct EnvStoredRows
{
    StoredU16 rows[ENV_TABLES] = {};
};
struct EnvStoredDefault
{
    EnvStoredRows rows;
    uint8_t sunAngle = 0;     // 256 are a whole turn
};
static_assert(sizeof(EnvStoredDefault) == 17);
struct EnvStoredPlaced
{
    EnvStoredRows rows;
    StoredI32 x = 0, y = 0;
    StoredU32 innerRadius = 0, outerRadius = 0;
};
static_assert(sizeof(EnvStoredPlaced) == 32);
constexpr uint16_t ENV_TAG_DEFAULT = 0xFFFF;
struct EnvStoredTag
{
    StoredU16 tag = 0;
    StoredU16 environment = ENV_TAG_DEFAULT;
    uint8_t isOff = 0;     // not blended, only faded to
};
static_assert(sizeof(EnvStoredTag) == 5);
struct EnvStoredPolygon
{
    uint8_t points = 0;     // a Vec2 for each follows
    StoredU16 environment = 0;
};
static_assert(sizeof(EnvStoredPolygon) == 3);

// --- Locations. Sub-chunks 0 and 1: a count of 16 bits, then points of that list. ---

constexpr MapLayerHeader LOC_HEADER = {0x090923F8, 0};
struct LocCompactPoint
{
    StoredVec2 place;
    uint8_t angle = 0;     // 256 are a whole turn
    StoredU16 number = 0;
};
static_assert(sizeof(LocCompactPoint) == 11);
struct LocPoint
{
    Vec2 place;
    float number = 0;
    float angle = 0;
};
static_assert(sizeof(LocPoint) == 16);

// --- Collision: lines that can't be walked through. Each is a byte with its count, then its points. ---

struct CollHeader
{
    StoredU32 magic = 0xFA9A8550;
    uint8_t version = 0;
    StoredU16 lines = 0, points = 0;
};
static_assert(sizeof(CollHeader) == 9);
struct CollStoredPoint
{
    StoredI32 x = 0, y = 0;
    uint8_t marks = 0;     // from here to the next point: 1 a passage in one direction, 3 in both
};
static_assert(sizeof(CollStoredPoint) == 9);

// --- Shore, always full: a count of 32 bits, then chains without a sub-chunk around them, then the end ---

constexpr MapLayerHeader SHORE_HEADER = {0x53484F52, 3};
struct ShoreStoredChain
{
    StoredU32 isClosed = 0;
    StoredF32 level = 0;         // from the water's surface
    StoredF32 alpha = 1;         // 0 to 1
    StoredF32 waveSpeed = 0;     // waves each second
    StoredU32 points = 0;        // a Vec2 for each follows, with the water on the left, then the texture's name as u32
};
static_assert(sizeof(ShoreStoredChain) == 20);

// --- Sight. The compact form is the header and the end alone. ---

constexpr MapLayerHeader SIGHT_HEADER = {0x53474854, 2};
enum SightChunk : uint8_t
{
    SIGHT_CHUNK_NODES = 0,
    SIGHT_CHUNK_BLOCKERS = 1,
    SIGHT_CHUNK_HULLS = 2
};
struct SightNode     // after it stand the numbers of its blockers
{
    uint32_t children[2] = {};     // where they begin; 0 for none
    float split = 0;
    uint32_t blockers = 0;
};
static_assert(sizeof(SightNode) == 16);
struct SightBlocker
{
    uint32_t hulls = 0;           // where its list begins
    float toModel[3][4] = {};     // from the world to the model
    uint32_t id = 0xFFFFFFFF;
};
static_assert(sizeof(SightBlocker) == 56);
struct SightHull     // after it stand its planes, four floats each
{
    uint32_t flags = 0;
    uint32_t planes = 0;
};
static_assert(sizeof(SightHull) == 8);

// --- Sounds, always compact ---

constexpr MapLayerHeader SOUND_HEADER = {0x6D736E64, 2};
enum SoundChunk : uint8_t
{
    SOUND_CHUNK_DEFAULTS = 0,     // SoundStoredNames
    SOUND_CHUNK_EMITTERS = 1      // a count of 16 bits, then SoundStoredEmitter
};
struct SoundStoredNames
{
    StoredU16 first = 0xFFFF, second = 0xFFFF;
};
struct SoundStoredEmitter
{
    SoundStoredNames names;
    StoredI32 x = 0, y = 0;
    StoredU32 innerRadius = 0, outerRadius = 0, middleRadius = 0;
};
static_assert(sizeof(SoundStoredEmitter) == 24);

// --- Cube maps, always compact. Sub-chunk 0: a count of 16 bits, then samples, each with its image. ---

constexpr MapLayerHeader CUBE_MAP_HEADER = {FourCc("CUBE"), 2};
struct CubeMapStoredSample
{
    StoredU32 imageSize = 0;
    StoredVec3 place;
    StoredU32 flags = 0;
};
static_assert(sizeof(CubeMapStoredSample) == 20);

// --- What hides columns for good. After it stand an offset for each block, or -1, and the entries. ---

struct MapStoredVisibility
{
    StoredU32 magic = FourCc("VISD");
    StoredU32 version = 0;
    StoredF32 bias = 240;
    StoredU32 size = 0;     // of what follows
};
static_assert(sizeof(MapStoredVisibility) == 16);
struct MapStoredColumns     // after it stand runs of bytes for the 16 x 16 columns of a block
{
    StoredF32 base = 0, scale = 0;
};
static_assert(sizeof(MapStoredColumns) == 8);

// --- Occluders, always compact. Sub-chunk 0: a count of 16 bits, then these, each with its points. ---

constexpr MapLayerHeader OCCLUDERS_HEADER = {0x46554342, 1};
struct OccluderStored
{
    uint8_t points = 4;
    StoredU32 value = 0;
};
static_assert(sizeof(OccluderStored) == 5);

// --- Props ---

struct PropsHeader
{
    StoredU32 magic = 0x39583392;
    uint8_t version = 17;
};
static_assert(sizeof(PropsHeader) == 5);
enum PropsChunk : uint8_t
{
    PROPS_CHUNK_PROPS = 0,         // a count of 16 bits, then the props, each with its footprint
    PROPS_CHUNK_OBSTACLES = 1,     // full form only, as the next two: a count of 32 bits, then PropObstacle
    PROPS_CHUNK_PARTS = 2,         // the prop of each part that can be switched, 16 bits
    PROPS_CHUNK_SEGMENTS = 3,      // Vec2
    PROPS_CHUNK_IDS = 4,           // a count of 16 bits, then PropStoredId
    PROPS_CHUNK_TEXTURES = 6       // a zero byte, a count of 16 bits, then PropStoredTexture; may be left out
};
enum MapPropFlags : uint8_t
{
    MAP_PROP_NO_OBSTACLE = 0x01,
    MAP_PROP_ALWAYS_NEAR = 0x02,     // whatever the distance
    MAP_PROP_ID_IS_PLAIN = 0x04,     // stays without MAP_PROP_HAS_ID
    MAP_PROP_IS_SCENERY = 0x08,
    MAP_PROP_HAS_ID = 0x10,
    MAP_PROP_MIRRORS_MAP = 0x20,     // shows the nearest cube map
    MAP_PROP_MIRRORS_SCREEN = 0x40,
    MAP_PROP_NO_SIGHT_BLOCKER = 0x80
};
struct PropCompact     // the footprint: for each point two numbers of 16 bits, from the position
{
    StoredU16 model = 0;
    StoredVec3 position;
    uint8_t pitch = 0, roll = 0;     // 256 are a whole turn
    uint8_t turn = 0;                // clockwise from north
    uint8_t scale = 0;               // from 1/128 to 2
    uint8_t flags = 0;               // MapPropFlags
    uint8_t footprint = 0;
};
static_assert(sizeof(PropCompact) == 20);
struct PropFull     // the footprint: a Vec2 for each point
{
    StoredU16 model = 0;
    StoredVec3 position;
    StoredVec3 up, forward;     // rows of the rotation
    StoredF32 scale = 1;
    StoredF32 radius = 0;     // 0: as the model says
    uint8_t flags = 0;
    uint8_t footprint = 0;
};
static_assert(sizeof(PropFull) == 48);
struct PropStoredId
{
    StoredU16 id = 0, prop = 0;
};
struct PropStoredTexture
{
    StoredU16 prop = 0, texture = 0;
};
using PropObstacle = PathSourceVertex;

// --- Terrain. Grids stand in tiles of 32 x 32 (MsGrid). ---

constexpr MapLayerHeader TERRAIN_HEADER = {0x87821134, 17};
enum TerrainChunk : uint8_t     // in this order, 3 a second time at the end
{
    TERRAIN_CHUNK_SIZE = 0,          // TerrainCompactSize or TerrainFullSize
    TERRAIN_CHUNK_HEIGHTS = 1,       // floats, or packed
    TERRAIN_CHUNK_TEXTURES = 2,      // a byte for each cell
    TERRAIN_CHUNK_GROUPS = 4,        // a count of 8 bits and a byte for each texture, or packed
    TERRAIN_CHUNK_SURFACES = 5,      // a count of 8 bits and a byte for each texture, or packed
    TERRAIN_CHUNK_LOOKS = 3,         // two bits for each cell
    TERRAIN_CHUNK_INTENSITY = 9,     // full form only
    TERRAIN_CHUNK_SHADOWS = 7,       // for each block a length of 32 bits, the mask, and 128 bytes
    TERRAIN_CHUNK_SHINE = 3          // TerrainStoredShine; may be left out
};
struct TerrainCompactSize
{
    StoredU32 packed = 0;     // TerrainPackSize
    uint8_t sunElevation = 0;
    StoredU16 color = 0;                  // RGB 565
    uint8_t ambient = 0, diffuse = 0;     // 127 or 128 is 1
};
static_assert(sizeof(TerrainCompactSize) == 9);
constexpr uint8_t TERRAIN_HIGHEST_SUN = 254;
constexpr float TerrainSunElevation(uint8_t stored)     // radians
{
    return static_cast<float>(stored) * 282.74335f * 0.000021872265f;
}
constexpr float TERRAIN_LIGHT_STEP = 2.0f / 255;
constexpr uint32_t TerrainPackSize(uint32_t blockColumns, uint32_t blockRows, uint32_t viewBlocks)
{
    return viewBlocks | 2 << 6 | 96 << 8 | (blockRows - 1) << 16 | (blockColumns - 1) << 24;
}
struct TerrainFullSize
{
    StoredU32 columns = 0, rows = 0;     // cells
    StoredF32 viewDistance = 0;
    StoredF32 sunElevation = 0;     // radians
    StoredU16 color = 0;            // RGB 565
    StoredF32 ambient = 0, diffuse = 0;
};
static_assert(sizeof(TerrainFullSize) == 26);
struct TerrainStoredShine
{
    uint8_t unused = 0;
    StoredF32 values[4] = {};
};
static_assert(sizeof(TerrainStoredShine) == 17);
constexpr uint32_t TERRAIN_SHADOW_SIDE = 272;     // bits: 8 for each cell of a block, and 8 around
constexpr uint32_t TERRAIN_LOOKS_PER_BYTE = 4;
constexpr uint32_t TERRAIN_DARK_CELLS = 128;     // bytes: a bit for each cell that is wholly in the shade

// --- Zones: what grows where ---

constexpr uint32_t ZONES_MAGIC = 0x59220320;
constexpr uint8_t ZONES_VERSION = 10;     // 32 bits in the full form
struct ZonesCompactHeader
{
    StoredU32 magic = ZONES_MAGIC;
    uint8_t version = ZONES_VERSION;
};
static_assert(sizeof(ZonesCompactHeader) == 5);
enum ZonesChunk : uint8_t
{
    ZONES_CHUNK_DEFINITIONS = 1,
    ZONES_CHUNK_TEXTURE_SIZES = 2,
    ZONES_CHUNK_ZONES = 3,
    ZONES_CHUNK_MASKS = 4     // full form only
};
// A definition: this, then arrays of all its entries, one after the other. In the compact form the definition's name
// stands between the id and the rest.
struct ZoneStoredDefinition
{
    StoredU32 id = 0;
    StoredU32 entries = 0;     // N
    StoredU32 models = 0;      // M, the sum of all entries
    // N each: u32 fadeband, f32 radiusSelf, f32 radiusLower, f32 density, f32 scale, u8 noise, u32 models
    // M each: f32 weight, u32 ZoneModelFlags
};
static_assert(sizeof(ZoneStoredDefinition) == 12);
enum ZoneNoise : uint8_t
{
    ZONE_NOISE_NONE = 0,
    ZONE_NOISE_LIGHT = 1,
    ZONE_NOISE_MEDIUM = 2,
    ZONE_NOISE_HEAVY = 3,
    ZONE_NOISE_CROP = 4
};
enum ZoneModelFlags : uint32_t
{
    ZONE_MODEL_UNDERWATER = 0x1,     // also on land
    ZONE_MODEL_NO_SHADOW = 0x2,
    ZONE_MODEL_CONTOUR = 0x4,
    ZONE_MODEL_STEEP = 0x8,
    ZONE_MODEL_FLAT = 0x10,
    ZONE_MODEL_CONTOUR_LITE = 0x20,
    ZONE_MODEL_FLOATS = 0x40,
    ZONE_MODEL_WATER_ONLY = 0x80,
    ZONE_MODEL_WATER_DEEP = 0x100,
    ZONE_MODEL_OVERRIDE_NO_PROP = 0x200,
    ZONE_MODEL_SPECIAL_ONLY = 0x400,
    ZONE_MODEL_SCALE_DOWN = 0x800
};
struct ZoneCompact     // after it a Vec2 for each point, clockwise with y upward
{
    StoredU32 definition = 0;
    uint8_t seed = 0;
    StoredU16 waterLevel = 0x8000;     // from -25000 in steps of 50000 / 65536
    StoredU32 points = 0;              // 3 to 100
};
static_assert(sizeof(ZoneCompact) == 11);
struct ZoneFull     // after it the points, then ZoneStoredMask
{
    StoredU32 definition = 0;
    uint8_t seed = 0;
    StoredF32 waterLevel = 0;
    StoredU32 points = 0;
};
static_assert(sizeof(ZoneFull) == 13);
struct ZoneStoredMask
{
    StoredU32 offset = 0;
    StoredI32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;     // columns of 192 units, counted from the middle of the world
};
static_assert(sizeof(ZoneStoredMask) == 20);
