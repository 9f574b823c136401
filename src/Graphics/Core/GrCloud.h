// Clouds: many small squares that turn to the camera, such as smoke, sparks and rain.
//
// Emitters release particles along the path that they take. A cloud whose emitters have stopped is done when its last
// particle has gone. Descriptions come from model files: wrong ones are refused with null or -1, and a line in the log.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrEffect.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrMath.h"

#include <span>

enum GrCloudFlags : uint32_t
{
    GR_CLOUD_SQUARES = 0x1,     // else triangles, whose textures must be clear at the border
    GR_CLOUD_ROTATED = 0x2      // squares, each turned another way
};

struct GrCloudDesc
{
    uint32_t bone = 0;
    Vec3 acceleration;     // the lighter a particle, the more
    Vec3 wind;             // the same for all
    float drag = 0;
    float size = 1;
    GrRange lifetime;     // seconds, above 0
    HGrCloud source = nullptr;
    float sourceScale = 0;     // 0 without a source
    uint32_t flags = GR_CLOUD_SQUARES;
};
HGrCloud GrCloudCreate(const GrCloudDesc& desc);

// Where around the emitter particles start.
enum class GrEmitterKind : uint32_t
{
    RING = 0,
    LINE = 1,
    SURFACE = 2,     // of the emitter's model
    RECTANGLE = 3,
    BALL = 4
};
struct GrEmitterDesc
{
    GrEmitterKind kind = GrEmitterKind::BALL;
    float interval = 1;     // seconds, above 0
    GrRange radius;
    Vec3 velocity;
    GrRange speedAlongPath;
    GrRange speedAlongOffset;     // away from the emitter
    GrRange randomSpeed;
    GrRange weight = {1, 1};     // above 0
};
int32_t GrCloudAddEmitter(HGrCloud cloud, const GrEmitterDesc& desc);     // answers its index

// The current matrix of the model stack.
void GrCloudSetEmitterTransform(HGrCloud cloud, uint32_t emitter);
void GrCloudSetEmitterModel(HGrCloud cloud, uint32_t emitter, HGrModel model, std::span<const uint32_t> parts);

// By age.
void GrCloudSetColors(HGrCloud cloud, std::span<const GrColorKey> keys);
void GrCloudSetSizes(HGrCloud cloud, std::span<const GrSizeKey> keys);

// The texture holds pictures in columns and rows; each particle shows some of them in turn.
struct GrCloudFrames
{
    uint32_t columns = 1;
    uint32_t rows = 1;
    uint32_t first = 0;
    uint32_t count = 1;
    float rate = 0;     // pictures a second
};
void GrCloudSetFrames(HGrCloud cloud, const GrCloudFrames& frames);

enum class GrCloudResponse : uint32_t
{
    BOUNCE = 0,
    SLIDE = 1,
    STOP = 2,
    VANISH = 3
};
// What particles meet when they come from the side that the normal shows.
struct GrCloudPlane
{
    GrPlane plane;
    GrCloudResponse response;
    uint32_t extra;
};
void GrCloudSetPlanes(HGrCloud cloud, std::span<const GrCloudPlane> planes);

// An emitter emits while its flag is not 0. False when no particle is left.
bool GrCloudUpdate(HGrCloud cloud, float seconds, std::span<const uint32_t> emits);

// How many seconds the particles have left.
float GrCloudGetRemainingLife(HGrCloud cloud);
float GrCloudStopEmitters(HGrCloud cloud);     // for good; answers the remaining life
