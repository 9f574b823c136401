// How model files store their content: each record, and the tables of the sections that the records form.
//
// A model has a geometry chunk and a skeleton chunk, each a header and then sections. Expanded files, which the client
// loads, count the records of a section in the header. Compact files have the same sections in another order, some of
// them packed, each behind its own count, and the header's flags say which are there.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"

#include <array>

enum class GrClothShapeKind : uint32_t;

constexpr uint32_t MDL_VERSION = 38;

// Chunked files of these types are models; the second one has a picture of the thing as well.
constexpr uint32_t MDL_FILE_TYPE = 2;
constexpr uint32_t MDL_FILE_TYPE_PICTURE = 5;
constexpr bool MdlIsModelType(uint32_t type)
{
    return type == MDL_FILE_TYPE || type == MDL_FILE_TYPE_PICTURE;
}

// What a model's archive entry holds in its streams.
enum MdlStream : uint8_t
{
    MDL_STREAM_COMPACT = 0,
    MDL_STREAM_PICTURE = 1,
    MDL_STREAM_BLOATED_MODEL = 2,
    MDL_STREAM_COLLISION = 11,
    MDL_STREAM_PICTURE_MASK = 12
};

enum MdlChunk : uint32_t
{
    // of compact files
    MDL_COMPACT_GEOMETRY = 3000,
    MDL_COMPACT_SKELETON = 3001,
    MDL_COMPACT_OUTLINE = 3002,
    MDL_COMPACT_TEXTURES = 3003,
    MDL_COMPACT_SOUNDS = 3004,
    MDL_COMPACT_ANIMATION_FILES = 3005,
    MDL_COMPACT_SPARE = 3006,
    MDL_COMPACT_OBSTACLES = 3007,
    MDL_COMPACT_BINARY_MATERIALS = 3008,
    MDL_COMPACT_ATTACHED_MODELS = 3009,
    MDL_COMPACT_PICTURE = 4003,
    MDL_COMPACT_PICTURE_MASK = 4010,

    // of expanded files
    MDL_GEOMETRY = 4000,
    MDL_SKELETON = 4001,
    MDL_TEXTURES = 4005,
    MDL_SOUNDS = 4006,
    MDL_ANIMATION_FILES = 4008,
    MDL_SPARE = 4009,
    MDL_BINARY_MATERIALS = 4013,
    MDL_ATTACHED_MODELS = 4014,

    // of collision files
    MDL_OUTLINE = 4004,
    MDL_EXTENTS = 4007,
    MDL_OBSTACLES = 4011,
    MDL_SUMMARY = 4012
};

// Why a file was refused; log lines show the number.
enum MdlResult : uint32_t
{
    MDL_LOADED = 0,
    MDL_NO_ANIMATION = 2,     // an animation file has no sequences
    MDL_CUT_OFF = 3,
    MDL_BYTES_LEFT = 4,     // or an animation file failed
    MDL_WRONG_VERSION = 6,
    MDL_BAD_SEQUENCES = 8,
    MDL_BAD_LOCATIONS = 9,
    MDL_BAD_MATERIALS = 11,
    MDL_BAD_BONES = 12,
    MDL_BAD_TEXTURE_TRACKS = 13,
    MDL_BAD_GEOSETS = 14,
    MDL_BAD_EMITTERS = 15,
    MDL_BAD_SCALE_TRACKS = 15,
    MDL_BAD_CLOTH = 16,
    MDL_BAD_DEFORMERS = 17,
    MDL_BAD_COLOR_TRACKS = 18,
    MDL_BAD_CYLINDERS = 19,
    MDL_BAD_LIGHTS = 20,
    MDL_BAD_EVENTS = 23,
    MDL_BAD_SOUNDS = 25,
    MDL_BAD_LIGHTNING = 27,
    MDL_BAD_VISIBILITY_ACTIONS = 28,
    MDL_BAD_STREAKS = 29,
    MDL_BAD_FLOAT_TRACKS = 30,
    MDL_BAD_BYTE_TRACKS = 31,
    MDL_BAD_RGBA_TRACKS = 32,
    MDL_BAD_VISIBILITY_GROUPS = 33,
    MDL_BAD_ATTACHMENTS = 34
};

// Times are whole units, 100,000 a second. Files never hold one above this; an attached model that is there from the
// start has it as its time.
using MdlTime = int32_t;
constexpr MdlTime MDL_SECOND = 100000;
constexpr float MDL_SECONDS_PER_UNIT = 0.00001f;
constexpr MdlTime MDL_TIME_MAX = 0x7FFFFFFF;

// --- Limits that a file may not pass ---

constexpr uint32_t MDL_MATERIALS_MAX = 254;
constexpr uint32_t MDL_STAGES_MAX = 15;     // of one material
constexpr uint32_t MDL_GEOSETS_MAX = 254;
constexpr uint32_t MDL_LIGHTS_MAX = 4;
constexpr uint32_t MDL_EMITTERS_MAX = 256;
constexpr uint32_t MDL_SOURCES_MAX = 256;     // of one emitter
constexpr uint32_t MDL_PLANES_MAX = 64;       // of one emitter: each particle meets them all in each frame
constexpr uint32_t MDL_VISIBILITY_GROUPS_MAX = 32;
constexpr uint32_t MDL_BONE_DEPTH_MAX = 24;
constexpr uint32_t MDL_TEXTURE_TRACKS_MAX = 253;     // a material names transforms by a byte, and three are spoken for
constexpr uint32_t MDL_ANIMATION_FILES_MAX = 255;
constexpr uint32_t MDL_CYLINDERS = 3;
constexpr uint32_t MDL_SLOTS = 6;     // textures that each instance has for itself
constexpr uint32_t MDL_NO_SLOT = 6;
constexpr uint32_t MDL_DETAIL_LEVELS = 3;

// Forty times what the largest files have. Instances look at each record in every frame, and some for each other one.
constexpr uint32_t MDL_RECORDS_MAX = 1024;     // of a section, unless its row says otherwise
constexpr uint32_t MDL_SEQUENCES_MAX = 0xFFFF;
constexpr uint32_t MDL_RANGES_MAX = 4096;     // of vertices, in all parts together: each has a matrix of its own
constexpr uint32_t MDL_SEAMS_MAX = 2048;      // of a file: those of all pieces of a character may meet at one place
constexpr uint32_t MDL_CLOTH_MAX = 32;
constexpr uint32_t MDL_LIGHTNING_MAX = 256;          // also of their ends
constexpr uint32_t MDL_CLOTH_WORK_MAX = 1 << 18;     // of all cloth together: constraints and collisions in one step

// --- Headers ---

// Pieces of one character fit together, and animation files fit a model, when these agree.
struct MdlIdentity
{
    uint32_t bones;
    uint32_t visibility;
    bool operator==(const MdlIdentity&) const = default;
};

struct MdlSkeletonHeader
{
    uint32_t version;
    uint32_t spare4;
    uint32_t flags;     // MdlSkeletonFileFlags; in a compact chunk also those of its sections
    MdlIdentity identity;
    uint32_t cylinderCount;
    uint32_t sequenceCount;
    uint32_t skeletonFlags;     // ModelSkeletonFlags
    float impostorDistance;     // 0: a distance by the model's size
    float defaultScale;         // 0 stands for 1
    uint32_t ownLocation;       // where this model is linked to another
    // From here on only expanded chunks have fields.
    uint32_t boneCount;
    uint32_t lastDepth;     // levels left after the last bone; MDL_TURNS_TO_CAMERA
    uint32_t locationCount;
    uint32_t deformerCount;
    uint16_t eventCount;
    uint16_t attachmentCount;
    uint32_t soundCount;
    uint32_t markerCount;
    uint32_t textureTrackCount;
    uint32_t spare76;
    uint16_t colorTrackCount;
    uint16_t visibilityGroupCount;
    uint8_t scaleTrackCount;
    uint8_t floatTrackCount;
    uint8_t byteTrackCount;
    uint8_t rgbaTrackCount;
};
static_assert(sizeof(MdlSkeletonHeader) == 88 && offsetof(MdlSkeletonHeader, boneCount) == 44);
constexpr size_t MDL_COMPACT_SKELETON_HEADER_SIZE = 44;

enum MdlSkeletonFileFlags : uint32_t
{
    MDL_FILE_COMPOSITE_BASE = 0x1,     // pieces are combined on it, so its bones name their parents
    MDL_FILE_IMPOSTOR = 0x6            // either: may be drawn as a picture when far away
};
constexpr uint32_t MDL_TURNS_TO_CAMERA = 0x80000000;     // some bone does

struct MdlGeometryHeader
{
    uint32_t version;
    uint32_t spare4;
    uint32_t flags;     // MDL_FILE_CLOTH, MDL_FILE_LIGHTNING; in a compact chunk also those of the other sections
    MdlIdentity identity;
    uint32_t spare20;
    uint8_t materialCount;
    uint8_t binaryMaterialCount;
    uint16_t constantCount;
    uint8_t stageCount;
    uint8_t binaryStageCount;
    uint16_t binaryTransformCount;
    uint32_t hasSlots;      // stages name their slots
    uint32_t fileFlags;     // as ModelGetFileFlags answers them; MDL_FILE_SWAYS
    float reduction[2];     // how coarse the levels of detail may be
    // From here on only expanded chunks have fields.
    uint8_t lightCount;
    uint8_t streakSetCount;
    uint8_t streakCount;
    uint8_t spare51;
    uint32_t emitterSize;     // of the whole section
    uint32_t emitterCount;
    uint32_t sourceCount;
    uint32_t planeCount;
    uint32_t geosetCount;
    uint32_t visibilityActionCount;
    uint16_t collisionCount;
    uint16_t wallCount;
    uint16_t lightAnimationCount;
    uint16_t lightningCount;
};
static_assert(sizeof(MdlGeometryHeader) == 84 && offsetof(MdlGeometryHeader, lightCount) == 48);
constexpr size_t MDL_COMPACT_GEOMETRY_HEADER_SIZE = 48;

constexpr uint32_t MDL_FILE_MATRIX_INDEX = 0x1;     // compact: all vertices have one
constexpr uint32_t MDL_FILE_EMITTERS = 0x4;         // compact
constexpr uint32_t MDL_FILE_GEOSETS = 0x8;          // compact
constexpr uint32_t MDL_FILE_CLOTH = 0x20;
constexpr uint32_t MDL_FILE_LIGHTNING = 0x80;
constexpr uint32_t MDL_FILE_SWAYS = 0x1000;     // ground cover, in the wind

// --- Records of the skeleton. Where a record has keys, their times come first, then their values. ---

struct MdlFileCylinder
{
    uint32_t slot;     // which of the three
    float radius;
    float top;
    float bottom;
};
static_assert(sizeof(MdlFileCylinder) == 16);

// A place where other models, particles and bolts are attached. They stand in the order of their bones.
struct MdlLocation
{
    uint32_t id;
    Vec3 offset;     // from the bone's pivot
    uint32_t bone;
    uint32_t visibilityGroup;     // from 1; 0: none
};
static_assert(sizeof(MdlLocation) == 24);

// A bone's matrix is parent x T(pivot + keys) R S T(-pivot): without keys everything stays as it was modelled.
struct MdlFileBone
{
    Vec3 pivot;
    uint32_t flags;     // MdlBoneFlags
};
static_assert(sizeof(MdlFileBone) == 16);

enum MdlBoneFlags : uint32_t
{
    // Levels to go back from the bone before: 0 for its child. In a base of composites: the parent's number + 1.
    MDL_BONE_PARENT = 0xFF,
    MDL_BONE_LOCATIONS = 0x1F00,     // how many locations are on it
    MDL_BONE_LOCATIONS_SHIFT = 8,
    MDL_BONE_LIGHT = 0x04000000,            // the next light goes with it
    MDL_BONE_NO_TRANSFORM = 0x10000000,     // nothing follows it but other bones
    MDL_BONE_BILLBOARD = 0x40000000,
    MDL_BONE_BILLBOARD_UPRIGHT = 0x80000000     // turns only about the vertical axis
};

struct MdlFileDeformer
{
    uint32_t sequence;
    uint32_t boneCount;
    uint32_t subIndex;
    // then for each bone its number + 1
};
static_assert(sizeof(MdlFileDeformer) == 12);

#pragma pack(push, 1)
struct MdlFileSequence
{
    uint8_t source;     // 0: this file, else the animation file of that number
    uint32_t id;
    MdlTime start;
    MdlTime end;
    uint8_t firstEvent;
    uint8_t endEvent;
    uint32_t value;
    MdlTime loopOffset;
};
static_assert(sizeof(MdlFileSequence) == 23);

struct MdlCompactSequence
{
    uint32_t id;
    MdlTime start;
    MdlTime end;
    uint8_t firstEvent;
    uint8_t endEvent;
    MdlTime loopOffset;
    uint32_t value;
};
static_assert(sizeof(MdlCompactSequence) == 22);

// Behind a column of the events' sequence numbers; those beyond the last sequence play as soon as the model is there.
struct MdlFileSound
{
    MdlTime time;     // from the sequence's start
    uint32_t name;
    float range;     // scale of the distance at which it is heard; 0: the default
    int16_t offset[3];
};
static_assert(sizeof(MdlFileSound) == 18);
#pragma pack(pop)

struct MdlMarker
{
    float radius;
    int16_t position[3];
    uint16_t spare;
};
static_assert(sizeof(MdlMarker) == 12);

struct MdlFileVisibilityGroup
{
    uint32_t control;     // the group that must be on
    uint32_t defaultState;
    uint32_t spare;
    uint32_t keyCount;
    // then the times at which the state changes
};
static_assert(sizeof(MdlFileVisibilityGroup) == 16);

struct MdlFileTextureTrack
{
    Vec3 translation;     // where the texture's centre goes: without keys, (0.5, 0.5, 0) changes nothing
    uint32_t flags;       // MdlTextureTrackFlags
    uint32_t id;
    // two groups of keys follow all records: translations and scales
};
static_assert(sizeof(MdlFileTextureTrack) == 20);

enum MdlTextureTrackFlags : uint32_t
{
    MDL_TEXTURE_TRACK_LOOPS = 0x08000000,     // by the clock, whatever sequence plays
    MDL_TEXTURE_TRACK_PROJECTED = 0x20000000
};

// Heads of the colour, scale, float, byte and RGBA tracks.
struct MdlFileTrack
{
    uint32_t id;
    uint32_t keyCount;
};
static_assert(sizeof(MdlFileTrack) == 8);

enum MdlAttachmentKind : uint32_t
{
    MDL_ATTACHMENT_MODEL = 0
};
struct MdlFileAttachment
{
    MdlAttachmentKind kind;
    uint32_t name;
};
static_assert(sizeof(MdlFileAttachment) == 8);

// --- Records of the geometry ---

constexpr uint8_t MDL_LIGHT_DIRECTIONAL = 1;
struct MdlLight
{
    uint8_t kind;     // MDL_LIGHT_DIRECTIONAL; else a point light
    uint8_t red;
    uint8_t green;
    uint8_t blue;
    float intensity;
    float start;
    float end;     // 0: reaches everything
    uint32_t spare[3];
};
static_assert(sizeof(MdlLight) == 28);

struct MdlFileLightAnimation
{
    uint32_t light;     // its number + 1
    uint32_t spare;
    uint32_t colorKeys;
    uint32_t intensityKeys;
    uint32_t startKeys;
    uint32_t endKeys;
};
static_assert(sizeof(MdlFileLightAnimation) == 24);

#pragma pack(push, 1)
// Behind all materials stand the stages, each of these fields in a column of its own: u16 flags, i8 coordinate set,
// u32 texture track, u8 operation, u8 texture, and u8 slot if the header says so.
struct MdlFileMaterial
{
    uint8_t flags;         // MdlFileMaterialFlags
    uint8_t sortOrder;     // in the low 7 bits
    uint32_t colorTrack;
    uint8_t program;     // 1 and 2: one texture lies over the other by a program of the device
    uint8_t stageCount;
};
static_assert(sizeof(MdlFileMaterial) == 8);

// Columns behind all of them: for the stages u16 flags, u8 texture and, if the header says so, u8 slot; for the constants
// u32 flags and u32 track; then the constants' names; for the transforms a spare word and u32 texture track.
struct MdlFileBinaryMaterial
{
    uint8_t flags;     // MdlFileMaterialFlags
    uint8_t name;
    uint32_t colorTrack;
    uint8_t textureCount;
    uint8_t constantCount;
    uint8_t transformCount;
};
static_assert(sizeof(MdlFileBinaryMaterial) == 9);

struct MdlFileCloth
{
    uint32_t rangeCount;
    uint32_t rangeBoneCount;
    uint32_t material;
    uint8_t flags;     // MdlClothFlags
    float drag;
    uint8_t iterations;
    uint8_t bends;     // constraints reach across neighbouring triangles
    uint8_t texCoordSets;
    uint16_t vertexCount;
    uint32_t indexCount;
    uint32_t pinnedCount;
    uint32_t shapeCount;
    uint16_t weightCount;
    uint16_t constraintCounts[2];     // of all vertices, and of the coarse level
    uint16_t coarseVertexCount;
    uint32_t coarseIndexCount;
    // Then u32 bone counts of the ranges, u32 bones, u32 ranges of the vertices (of the pinned ones, unless skinned),
    // the vertices, u16 indices, shapes, float weights, for either level pairs of u16 and float lengths, u16 coarse
    // indices, and for each vertex that the coarse level lacks three float weights; behind them three u16 vertices each.
};
static_assert(sizeof(MdlFileCloth) == 46);

struct MdlCompactCloth
{
    uint32_t rangeCount;
    uint32_t rangeBoneCount;
    uint32_t material;
    uint8_t flags;     // MdlClothFlags
    float drag;
    uint8_t iterations;
    uint8_t bends;
    uint8_t texCoordSets;
    uint16_t vertexCount;
    uint32_t indexCount;
    uint16_t pinnedCount;
    uint8_t shapeCount;
    uint16_t weightCount;
    // Then the same up to the shapes, and the weights.
};
static_assert(sizeof(MdlCompactCloth) == 31);

struct MdlCompactClothWeight
{
    uint16_t vertex;
    uint8_t weight;
};
static_assert(sizeof(MdlCompactClothWeight) == 3);
#pragma pack(pop)

enum MdlFileMaterialFlags : uint8_t
{
    MDL_FILE_MATERIAL_TWO_SIDED = 0x1,
    MDL_FILE_MATERIAL_SORT_NEAREST = 0x2,
    MDL_FILE_MATERIAL_SORT_FARTHEST = 0x4,     // with the one before: by the centre
    MDL_FILE_MATERIAL_NO_DEPTH_WRITE = 0x8,
    MDL_FILE_MATERIAL_SEQUENCE_TIME = 0x10,
    MDL_FILE_MATERIAL_ONE_LEVEL = 0x20
};

enum MdlClothFlags : uint8_t
{
    MDL_CLOTH_TWO_SIDED = 0x1,
    MDL_CLOTH_NO_COARSE_LEVEL = 0x2,
    MDL_CLOTH_SKINNED = 0x40     // each vertex has a range, not only the pinned ones
};

struct MdlClothShape
{
    uint32_t bone;
    GrClothShapeKind kind;
    Vec3 point;
    Vec3 direction;
    float radius;
};
static_assert(sizeof(MdlClothShape) == 36);

// The first ten fields are those of GrLightningDesc; it is drawn with the first material. Behind all of them stand all
// sources, then all targets.
struct MdlLightning
{
    uint32_t bone;
    float lifetime[2];
    uint32_t flags;
    float flickerRate;
    uint32_t segments;
    float scrollRate;
    float textureLength;
    float halfWidth;
    float roughness;
    uint32_t sourceCount;
    uint32_t targetCount;
};
static_assert(sizeof(MdlLightning) == 48);

enum MdlLightningEndFlags : uint16_t
{
    MDL_LIGHTNING_HEIGHT_BY_EFFECT = 0x1,     // targets: only the height comes from the instance's effect vector
    MDL_LIGHTNING_PLACE_BY_EFFECT = 0x2
};
struct MdlLightningSource
{
    uint16_t spread;     // GrLightningSpread
    uint16_t flags;      // MdlLightningEndFlags
    float radius[2];
    float interval;
    uint32_t targets;
    uint32_t location;
};
static_assert(sizeof(MdlLightningSource) == 24);
struct MdlLightningTarget
{
    uint16_t spread;
    uint16_t flags;
    float radius[2];
    uint32_t location;
};
static_assert(sizeof(MdlLightningTarget) == 16);

struct MdlFileGeoset
{
    uint16_t material;
    uint16_t isDetail;     // hidden at the coarsest level
    uint32_t indexCounts[MDL_DETAIL_LEVELS];
    uint32_t vertexCount;
    uint32_t format;     // ModelVertexFormat
    uint32_t rangeCount;
    uint32_t boneCount;
    uint32_t seamCount;
    // Then u16 indices of each level whose count differs from that of the level before, the vertices, u32 bone counts of
    // the ranges, u32 bones, and the seams.
};
static_assert(sizeof(MdlFileGeoset) == 36);

// A vertex that meets those of other pieces with the same key. They stand in the order of their vertices.
struct MdlSeam
{
    uint32_t vertex;
    std::array<uint32_t, 2> key;
};
static_assert(sizeof(MdlSeam) == 12);

struct MdlCompactGeoset
{
    uint32_t flags;     // MdlCompactGeosetFlags
    uint16_t material;
    uint16_t spare;
    uint32_t indexCount;
    uint32_t vertexCount;
    uint32_t texCoordSets;
    uint32_t rangeCount;
    uint32_t boneCount;
    uint32_t seamCount;
};
static_assert(sizeof(MdlCompactGeoset) == 32);

enum MdlCompactGeosetFlags : uint32_t
{
    MDL_COMPACT_KEEP_FIRST_LEVEL = 0x2,
    MDL_COMPACT_KEEP_SECOND_LEVEL = 0x4,
    MDL_COMPACT_TANGENTS = 0x8,
    MDL_COMPACT_BINORMALS = 0x10,
    MDL_COMPACT_IS_DETAIL = 0x20
};

// What a model's mesh for collisions begins with; u16 indices and positions follow.
struct MdlFileMesh
{
    uint32_t indexCount;
    uint32_t vertexCount;
};
static_assert(sizeof(MdlFileMesh) == 8);

// Its streaks are the next `count` ones behind all sets.
struct MdlStreakSet
{
    uint32_t count;
    int32_t material;     // -1: the first
    int32_t bone;         // -1: stays in the world
    uint32_t spare;
};
static_assert(sizeof(MdlStreakSet) == 16);

constexpr uint32_t MDL_STREAK_SEQUENCE_TIME = 0x8;     // its colour goes by the sequence, not by the clock
struct MdlStreak
{
    uint32_t flags;     // GrStreakFlags, MDL_STREAK_SEQUENCE_TIME
    float duration;
    float interval;
    uint32_t location;
    float textureScale;
    uint32_t colorTrack;
    Vec3 ends[2];     // from the location
    Vec3 drifts[2];
    uint32_t spare[3];
};
static_assert(sizeof(MdlStreak) == 84);

enum class MdlVisibilityKind : uint32_t
{
    GEOSET = 0,
    LIGHT = 1,
    EMITTER = 2,
    LOCATION = 3,
    CLOTH = 4,
    GEOSET_TOO = 5
};
struct MdlVisibilityAction
{
    MdlVisibilityKind kind;
    uint32_t index;
};
static_assert(sizeof(MdlVisibilityAction) == 8);

// Behind all emitters stand all sources, then all planes, then a GrCloudResponse for each plane.
struct MdlEmitter
{
    uint32_t flags;        // GrCloudFlags
    int32_t bone;          // -1: stays in the world
    uint32_t material;     // from the count of materials on: a binary one
    float size;
    float drag;
    Vec3 acceleration;
    Vec3 wind;
    float lifetime[2];
    uint32_t scaleTrack;
    uint32_t columns;     // of pictures in the texture
    uint32_t rows;
    uint32_t firstPicture;
    uint32_t pictureCount;
    float pictureRate;
    uint32_t spare;
    uint32_t sourceCount;
    uint32_t planeCount;
};
static_assert(sizeof(MdlEmitter) == 88);

enum MdlSourceKind : uint32_t
{
    MDL_SOURCE_RING = 0,
    MDL_SOURCE_LINE = 1,
    MDL_SOURCE_SURFACE = 2,
    MDL_SOURCE_BALL = 3,     // and whatever is greater than the next
    MDL_SOURCE_RECTANGLE = 4
};

struct MdlFileSource
{
    MdlSourceKind kind;
    uint32_t location;
    float interval;
    float leastWeight;
    uint32_t bone;
    Vec3 offset;     // from the location
    float radius[2];
    Vec3 velocity;
    float speedAlongPath[2];
    float speedAlongOffset[2];
    float randomSpeed[2];
    float mostWeight;
};
static_assert(sizeof(MdlFileSource) == 80);

struct MdlFilePlane
{
    float plane[4];
    uint32_t extra;
};
static_assert(sizeof(MdlFilePlane) == 20);

// --- Sections ---

// How long records are: a head, then elements of up to four kinds, whose counts stand in the head.
struct MdlShape
{
    struct Elements
    {
        uint8_t countAt;
        uint8_t countSize;
        uint8_t size;     // 0: there is no such kind
    };

    uint8_t head = 0;
    std::array<Elements, 4> elements = {};
};

struct MdlSection
{
    uint32_t flag;       // in a compact chunk's header: the section is there
    uint8_t countAt;     // where an expanded chunk's header counts the records
    uint8_t countSize;
    MdlShape record;
    MdlShape block;     // some have their keys in blocks behind all records, one for each
    MdlResult failure;
    uint32_t most = MDL_RECORDS_MAX;
};

// In the order of expanded chunks.
enum MdlSkeletonSection : uint32_t
{
    MDL_SECTION_CYLINDERS,
    MDL_SECTION_LOCATIONS,
    MDL_SECTION_BONES,
    MDL_SECTION_DEFORMERS,
    MDL_SECTION_EVENTS,
    MDL_SECTION_SEQUENCES,
    MDL_SECTION_VISIBILITY_GROUPS,
    MDL_SECTION_SOUNDS,
    MDL_SECTION_MARKERS,
    MDL_SECTION_TEXTURE_TRACKS,
    MDL_SECTION_COLOR_TRACKS,
    MDL_SECTION_SCALE_TRACKS,
    MDL_SECTION_FLOAT_TRACKS,
    MDL_SECTION_BYTE_TRACKS,
    MDL_SECTION_RGBA_TRACKS,
    MDL_SECTION_ATTACHMENTS,
    MDL_SKELETON_SECTIONS
};

// Events, attachments and the numbers of sounds stand in columns, which take as much room as records would.
constexpr std::array<MdlSection, MDL_SKELETON_SECTIONS> MDL_SKELETON_TABLE = {{
    {0, 20, 4, {16}, {}, MDL_BAD_CYLINDERS},
    {0x8, 52, 4, {24}, {}, MDL_BAD_LOCATIONS},
    {0x10, 44, 4, {16}, {6, {{{0, 2, 16}, {2, 2, 20}, {4, 2, 16}}}}, MDL_BAD_BONES},
    {0x80, 56, 4, {12, {{{4, 4, 4}}}}, {}, MDL_BAD_DEFORMERS},
    {0x100, 60, 2, {5}, {}, MDL_BAD_EVENTS},
    {0, 24, 4, {23}, {}, MDL_BAD_SEQUENCES, MDL_SEQUENCES_MAX},
    {0x4000, 82, 2, {16, {{{12, 4, 4}}}}, {}, MDL_BAD_VISIBILITY_GROUPS},
    {0x200, 64, 4, {22}, {}, MDL_BAD_SOUNDS},
    {0x200, 68, 4, {12}, {}, MDL_BAD_SOUNDS},
    {0x20, 72, 4, {20}, {4, {{{0, 2, 16}, {2, 2, 16}}}}, MDL_BAD_TEXTURE_TRACKS},
    {0x40, 80, 2, {8, {{{4, 4, 8}}}}, {}, MDL_BAD_COLOR_TRACKS},
    {0x400, 84, 1, {8, {{{4, 4, 8}}}}, {}, MDL_BAD_SCALE_TRACKS},
    {0x800, 85, 1, {8, {{{4, 4, 8}}}}, {}, MDL_BAD_FLOAT_TRACKS},
    {0x2000, 86, 1, {8, {{{4, 4, 5}}}}, {}, MDL_BAD_BYTE_TRACKS},
    {0x1000, 87, 1, {8, {{{4, 4, 20}}}}, {}, MDL_BAD_RGBA_TRACKS},
    {0x8000, 62, 2, {12}, {}, MDL_BAD_ATTACHMENTS, UINT16_MAX},     // there is an end for all models together
}};

// Those sections of the geometry that are lists of records; the others have functions below, or in the loader.
enum MdlGeometrySection : uint32_t
{
    MDL_SECTION_LIGHTS,
    MDL_SECTION_LIGHT_ANIMATIONS,
    MDL_SECTION_COLLISION,
    MDL_SECTION_WALLS,
    MDL_SECTION_STREAK_SETS,
    MDL_SECTION_STREAKS,
    MDL_SECTION_VISIBILITY_ACTIONS,
    MDL_GEOMETRY_SECTIONS
};
constexpr std::array<MdlSection, MDL_GEOMETRY_SECTIONS> MDL_GEOMETRY_TABLE = {{
    {0x2, 48, 1, {28}, {}, MDL_BAD_LIGHTS},
    {0x40, 80, 2, {24, {{{8, 4, 7}, {12, 4, 8}, {16, 4, 8}, {20, 4, 8}}}}, {}, MDL_BAD_LIGHTS},
    {0x10, 76, 2, {8, {{{0, 4, 2}, {4, 4, 12}}}}, {}, MDL_BAD_GEOSETS},
    {0x400, 78, 2, {12, {{{4, 4, 2}, {8, 4, 12}}}}, {}, MDL_BAD_GEOSETS},
    {0x200, 49, 1, {16}, {}, MDL_BAD_STREAKS},
    {0x200, 50, 1, {84}, {}, MDL_BAD_STREAKS},
    {0x100, 72, 4, {4, {{{0, 4, 8}}}}, {}, MDL_BAD_VISIBILITY_ACTIONS},
}};

// The section's count in the header of an expanded chunk. Setting one that is too large for its field answers false.
uint32_t MdlGetSectionCount(const MdlSection& section, std::span<const uint8_t> header);
bool MdlSetSectionCount(const MdlSection& section, std::span<uint8_t> header, uint32_t count);

// The bytes of the next `count` records; the reader moves behind them, and fails when they aren't all there.
std::span<const uint8_t> MdlTakeRecords(ByteReader& in, const MdlShape& shape, uint32_t count);
std::span<const uint8_t> MdlTakeSection(ByteReader& in, const MdlSection& section, uint32_t count);

// Materials with their stages, and binary materials with all that belongs to them.
std::span<const uint8_t> MdlTakeMaterials(ByteReader& in, const MdlGeometryHeader& header);
std::span<const uint8_t> MdlTakeBinaryMaterials(ByteReader& in, const MdlGeometryHeader& header);

// The sections of an expanded skeleton chunk. A result other than MDL_LOADED names the first that is damaged.
struct MdlSkeletonSections
{
    MdlResult result = MDL_LOADED;
    MdlSkeletonHeader header = {};
    std::array<std::span<const uint8_t>, MDL_SKELETON_SECTIONS> bytes;
};
MdlSkeletonSections MdlSplitSkeleton(std::span<const uint8_t> chunk);
