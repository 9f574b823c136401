// Lightning: bolts that flash from sources to targets and flicker while they last.
//
// Each source strikes one of its targets again and again. Descriptions come from model files: wrong ones are refused
// with null or -1, and a line in the log.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrEffect.h"
#include "Graphics/Core/GrHandle.h"

#include <span>

enum GrLightningFlags : uint32_t
{
    GR_LIGHTNING_OWN_PHASES = 0x1     // the texture starts elsewhere on each bolt
};

struct GrLightningDesc
{
    uint32_t bone = 0;
    GrRange lifetime;     // of a bolt, in seconds
    uint32_t flags = 0;
    float flickerRate = 0;     // new shapes a second, 0: each bolt keeps its own
    uint32_t segments = 8;     // at least 1
    float scrollRate = 0;      // of the texture, times a second
    float textureLength = 1;
    float halfWidth = 1;
    float roughness = 0;     // how far a bolt strays from its line, as a part of its length
};
HGrLightning GrLightningCreate(const GrLightningDesc& desc);

// Around a source's or target's position, bolts start or end anywhere in this.
enum class GrLightningSpread : uint32_t
{
    DISC = 0,           // flat
    HEMISPHERE = 1,     // towards the other end
    BALL = 2
};
struct GrLightningEnd
{
    GrLightningSpread spread = GrLightningSpread::BALL;
    GrRange radius;
    Vec3 position;
};
struct GrLightningSource : GrLightningEnd
{
    float interval = 1;         // seconds between two bolts, at least 0.01
    uint32_t targets = ~0u;     // bit i: may strike target i
};

// Further targets are refused, and changes of them do nothing. Further sources never strike.
constexpr uint32_t GR_LIGHTNING_TARGETS = 32;

// These answer the index.
int32_t GrLightningAddSource(HGrLightning lightning, const GrLightningSource& source);
int32_t GrLightningAddTarget(HGrLightning lightning, const GrLightningEnd& target);

// Bolts that are there move with their ends.
void GrLightningSetSource(HGrLightning lightning, uint32_t index, const GrLightningSource& source);
void GrLightningSetTarget(HGrLightning lightning, uint32_t index, const GrLightningEnd& target);

void GrLightningSetColors(HGrLightning lightning, std::span<const GrColorKey> keys);     // by age

// Only the sources and targets of the masks take part. False when no bolt is left.
bool GrLightningUpdate(HGrLightning lightning, float seconds, uint32_t sources, uint32_t targets);
