// A map's path chunk. In the compact form, as maps are shipped, it says from where one can walk; building the path maps
// makes the full form of it.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsChunk.h"

constexpr uint32_t PATH_MAGIC = 0xEEFE704C;
constexpr uint32_t PATH_VERSION = 12;
constexpr float PATH_FARTHEST = 1 << 20;      // no map reaches so far
constexpr float PATH_DOOR_MARGIN = 0.05f;     // so exact are the heights of what lies along a door

enum PathChunkId : uint8_t
{
    PATH_CHUNK_SEEDS = 7,      // u16 count, then a Vec2 for each: one on every piece of ground that is to be walked
    PATH_CHUNK_MAPS = 8,       // u32 count, then the sub-chunks of each path map
    PATH_CHUNK_PROPS = 12,     // u16 count, then the prop of each path map as a u16; the first is the ground
    PATH_CHUNK_OBSTACLES = 13,
    PATH_CHUNK_CHECKSUM = 14     // PathStoredChecksum
};

struct PathStoredChecksum
{
    MsStored<uint32_t> checksum = 0;     // of the path maps that come out; servers compare theirs
    uint8_t differs = 0;                 // in the full form: they came out otherwise
};
static_assert(sizeof(PathStoredChecksum) == 5);

// --- The compact form: this header, the seeds, the checksum ---

struct PathCompactHeader
{
    MsStored<uint32_t> magic = PATH_MAGIC;
    uint8_t version = PATH_VERSION;
    MsStored<uint32_t> changed = 0;     // any number but 0xFFFFFFFF
};
static_assert(sizeof(PathCompactHeader) == 9);

// --- The full form: this header, then all sub-chunks ---

struct PathFullHeader
{
    uint32_t magic = PATH_MAGIC;
    uint32_t version = PATH_VERSION;
    uint32_t changed = 0;
};

// The sub-chunks of a path map, in their order.
enum PathMapChunkId : uint8_t
{
    PATH_MAP_COUNTS = 0,          // PathStoredCounts
    PATH_MAP_POINTS = 11,         // a Vec2 for each. Its length says twice as much
    PATH_MAP_VERTICES = 1,        // Vec2
    PATH_MAP_TRAPEZOIDS = 2,      // PathTrapezoid
    PATH_MAP_ROOT = 3,            // PathNodeKind of the root, which is the first of its kind
    PATH_MAP_LINES = 4,           // PathStoredLine
    PATH_MAP_SPLITS = 5,          // PathStoredSplit
    PATH_MAP_LEAVES = 6,          // the trapezoid of each as a u32
    PATH_MAP_REFERENCES = 10,     // trapezoids that lie along portals, as u32
    PATH_MAP_PORTALS = 9          // PathStoredPortal
};

struct PathStoredCounts
{
    uint32_t points = 0, vertices = 0, trapezoids = 0, lines = 0, splits = 0, leaves = 0, portals = 0, references = 0;
};
static_assert(sizeof(PathStoredCounts) == 32);

// Indexes of pairs.
enum PathEnd : uint32_t
{
    PATH_TOP = 0,
    PATH_BOTTOM = 1
};
enum PathSide : uint32_t
{
    PATH_LEFT = 0,
    PATH_RIGHT = 1
};

constexpr uint32_t PATH_NONE = 0xFFFFFFFF;
constexpr uint16_t PATH_NO_PORTAL = 0xFFFF;

// A piece of ground between two heights and two sides. All of its members must be set.
struct PathTrapezoid
{
    uint32_t neighbours[2][2];     // by PathEnd, the left one first; or PATH_NONE
    uint16_t portals[2];           // by PathSide; or PATH_NO_PORTAL
    float y[2];                    // by PathEnd
    float x[2][2];                 // by PathEnd and PathSide

    constexpr Vec2 Corner(uint32_t end, uint32_t side) const { return {x[end][side], y[end]}; }
};
static_assert(sizeof(PathTrapezoid) == 44);

// What finds the trapezoid of a point.
enum class PathNodeKind : uint8_t
{
    LINE = 0,      // left or right of a wall
    SPLIT = 1,     // above or below a vertex
    LEAF = 2
};

// Nodes name others by their number among those of its kind, plus one of these; lines by the number alone. PATH_NONE: no
// ground lies there.
constexpr uint32_t PATH_SPLIT_NODE = 0x40000000;
constexpr uint32_t PATH_LEAF_NODE = 0x80000000;
constexpr uint32_t PATH_NODE_KINDS = 0xC0000000;

struct PathStoredLine
{
    MsStored<uint32_t> upper, lower;     // vertices
    MsStored<uint32_t> children[2];      // left and right
};
static_assert(sizeof(PathStoredLine) == 16);

struct PathStoredSplit
{
    MsStored<uint32_t> vertex;
    MsStored<uint32_t> children[2];     // above and below
};
static_assert(sizeof(PathStoredSplit) == 12);

enum PathPortalSides : uint8_t
{
    PATH_PORTAL_SIDE_A = 1,     // one can pass from left to right
    PATH_PORTAL_SIDE_B = 2,     // from right to left
    PATH_PORTAL_CLOSED = 4      // only arrivals come through
};

struct PathStoredPortal
{
    MsStored<uint16_t> count = 0, first = 0;     // of its references
    MsStored<uint16_t> otherPlane = 0;
    MsStored<uint16_t> id = 0;     // its other side has the same
    uint8_t sides = 0;             // PathPortalSides
};
static_assert(sizeof(PathStoredPortal) == 9);
