// Lights, and the zones that hold them. A model is lit by its zone and, unless that is exclusive, by the default one.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"

enum class GrLightKind : uint32_t
{
    DIRECTIONAL = 0,
    POINT = 1
};

enum GrLightZoneFlags : uint32_t
{
    GR_ZONE_EXCLUSIVE = 1     // the default zone's lights are not added
};

// In the default zone, or in the one given. The light is on, and reaches everything until it gets a range.
HGrLight GrLightCreate(GrLightKind kind, uint32_t argb, float intensity);
HGrLight GrLightCreateInZone(HGrLightZone zone, GrLightKind kind, uint32_t argb, float intensity);

void GrLightEnable(HGrLight light);
void GrLightDisable(HGrLight light);
void GrLightSetColor(HGrLight light, uint32_t argb, float intensity);
void GrLightSetSecondColor(HGrLight light, uint32_t argb, float intensity);
void GrLightSetRange(HGrLight light, float start, float end);     // point lights only

// Through the current matrix of the model stack, if asked.
void GrLightSetDirection(HGrLight light, const Vec3& direction, bool throughModelStack);     // directional lights only
void GrLightSetPosition(HGrLight light, const Vec3& position, bool throughModelStack);       // point lights only

HGrLightZone GrLightZoneCreate(uint32_t flags);

// The current zone lights the models that have none.
void GrLightZoneSetCurrent(HGrLightZone zone);
void GrLightZoneResetCurrent();     // the default zone

// Gives the zone (null: the default one) a grid over the world, so that only near lights are looked at. The factor is
// that of Partition.
void GrLightZoneSetPartition(HGrLightZone zone, const Rect& world, uint32_t cellFactor);
