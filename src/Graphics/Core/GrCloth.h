// Cloth: a geoset whose vertices hang, swing and are pushed aside.
//
// Its first vertices are pinned to bones of the model that wears it, the others are held to each other by constraints.
// The simulation runs in steps of a thirtieth of a second and is drawn smoothly between them. Descriptions come from
// model files: what doesn't fit together is refused with false or null, and a line in the log.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

#include <span>

enum GrClothFlags : uint32_t
{
    GR_CLOTH_TWO_SIDED = 0x1,
    GR_CLOTH_UNIT_NORMALS = 0x2,
    GR_CLOTH_SKINNED = 0x4     // each vertex has a bone, not only the pinned ones
};

struct GrClothDesc
{
    uint32_t texCoordSets = 1;           // 1 to 4
    std::span<const float> vertices;     // for each a position, then two coordinates for each set
    std::span<const uint16_t> indices;
    uint32_t pinnedCount = 0;
    std::span<const uint32_t> vertexBones;     // a range for each pinned or, if skinned, each vertex; none: range 0

    // The bones that each range follows, as for GrGeosetCreateEx. Without any there is one range.
    std::span<const uint32_t> rangeCounts;
    std::span<const uint32_t> rangeBones;
    uint32_t flags = 0;     // GrClothFlags
};
HGrCloth GrClothCreate(const GrClothDesc& desc);

// What the cloth can't pass through; it moves with a bone of the model.
enum class GrClothShapeKind : uint32_t
{
    HALF_CAPSULE = 0,     // from the point on, along the direction
    PLANE = 1,            // the cloth stays on the side that the direction shows
    SPHERE = 2
};
struct GrClothShape
{
    GrClothShapeKind kind;
    uint32_t bone;
    Vec3 point;
    Vec3 direction;
    float radius;
};
bool GrClothAddShape(HGrCloth cloth, const GrClothShape& shape);

// Two vertices that want to stay at a distance.
struct GrClothConstraint
{
    uint32_t first;
    uint32_t second;
    float length;
};
bool GrClothSetConstraints(HGrCloth cloth, uint32_t level, std::span<const GrClothConstraint> constraints);

// Level 1: only the first vertices are simulated. Where each of the others lies among three of them is told here; they
// come back there when level 0 does.
struct GrClothPlace
{
    float weights[3];
    uint16_t vertices[3];
};
bool GrClothSetCoarseLevel(HGrCloth cloth, uint32_t vertexCount, std::span<const uint16_t> indices,
                           std::span<const GrClothPlace> places);

// How much each vertex that isn't pinned follows its bone: 0 hangs free, 1 doesn't move by itself.
bool GrClothSetSkinWeights(HGrCloth cloth, std::span<const float> weights);

// Answers the coarsest level there is; a level beyond stands for that one.
uint32_t GrClothSetLevel(HGrCloth cloth, uint32_t level);

struct GrClothMotion
{
    uint32_t iterations = 1;     // of the constraints
    float seconds = 0;
    Vec3 acceleration;
    float drag = 1;     // the more, the less the wearer's own motion blows the cloth back
};
void GrClothUpdate(HGrCloth cloth, HGrModel wearer, uint32_t part, const GrClothMotion& motion);

// Off: no cloth is simulated or drawn.
void GrClothEnable(bool on);
