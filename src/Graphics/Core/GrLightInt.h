// Lights, as models and the render queue see them.
//
// A device has 32 light slots. The parts of a batch share them: when a part's lights don't fit beside those of the
// others, the batch ends before it.
#pragma once

#include "Base/rtl/Partition.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/grint.h"

#include <limits>

class GrLightZone;

class GrLight final : public HandleObject
{
public:
    // A light keeps its zone alive, unless it is the zone that owns the light.
    GrLight(GrLightZone& lightZone, GrLightKind lightKind, bool isZones);
    ~GrLight() override;

    bool HasRange() const { return rangeStart != std::numeric_limits<float>::infinity(); }
    bool Reaches(const GrBound& bound) const;

    GrLightZone& zone;
    const GrLightKind kind;
    const bool isOwnedByZone;
    float color[3] = {};     // blue, green, red
    float color2[3] = {};
    Vec3 position;     // or the unit direction
    float rangeStart = std::numeric_limits<float>::infinity();
    float rangeEnd = std::numeric_limits<float>::infinity();
    bool isEnabled = true;
    uint32_t slot = 0;     // that it had last

    ListLink byZone;
    ListLink byList;
    PartitionEntry place;
};

class GrLightZone final : public HandleObject
{
public:
    explicit GrLightZone(uint32_t zoneFlags) : flags(zoneFlags) {}
    ~GrLightZone() override;

    void SetPartition(const Rect& worldRect, uint32_t factor);

    // Puts the light where GrLightAssign looks for it, or nowhere while it is off.
    void Register(GrLight& light);

    const uint32_t flags;     // GrLightZoneFlags
    Rect world;
    uint32_t cellFactor = 0;     // 0 without a grid
    List<GrLight, &GrLight::byZone> all;
    List<GrLight, &GrLight::byList> list;         // those that every part is tested with
    Partition<GrLight, &GrLight::place> grid;     // point lights with an end
};

// A copy with copies of all lights, with one reference.
GrLightZone* GrLightZoneClone(const GrLightZone& zone);

// Null while there is none.
GrLightZone* GrLightZoneGetDefault();

// Finds the lights that reach a part and gives them slots of the device. False when not all of them got one. In the
// masks bit n stands for slot n; slots in the batch's mask keep their lights.
bool GrLightAssign(uint32_t device, GrLightZone* zone, GrLightZone* secondZone, const GrBound& bound,
                   uint32_t& partMask, uint32_t& batchMask);
