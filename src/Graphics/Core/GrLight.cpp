#include "Graphics/Core/GrLight.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrLightInt.h"
#include "Graphics/Core/GrTrans.h"

#include <array>
#include <cmath>

namespace
{
constexpr uint32_t NO_SLOT = DDI_LIGHT_SLOTS;

// Which light each device slot holds, by use: free slots at the front, the last used one at the back.
class SlotTable
{
public:
    SlotTable()
    {
        for (Slot& slot : m_slots)
            m_byUse.Append(slot);
    }

    // The light's slot; NO_SLOT when the batch uses all of them. A new one is told to the device.
    uint32_t Take(GrLight& light, uint32_t device, uint32_t batchMask)
    {
        Slot* slot = &m_slots[light.slot];
        const bool isHeld = slot->light == &light;
        if (slot->light && !isHeld)
            slot = FirstOutside(batchMask);
        if (!slot)
            return NO_SLOT;
        m_byUse.Append(*slot);
        const uint32_t index = IndexOf(*slot);
        if (isHeld)
            return index;
        slot->light = &light;
        light.slot = index;
        Send(light, device);
        return index;
    }

    void Release(const GrLight& light)
    {
        Slot& slot = m_slots[light.slot];
        if (slot.light != &light)
            return;
        slot.light = nullptr;
        m_byUse.Prepend(slot);
    }

    // Lights find the slots that they had free next time.
    void ReleaseAll()
    {
        for (Slot* slot = m_byUse.Last(); slot && slot->light; slot = m_byUse.Prev(*slot))
            slot->light = nullptr;
    }

private:
    struct Slot
    {
        GrLight* light = nullptr;
        ListLink byUse;
    };

    uint32_t IndexOf(const Slot& slot) const { return static_cast<uint32_t>(&slot - m_slots.data()); }

    Slot* FirstOutside(uint32_t batchMask)
    {
        for (Slot& slot : m_byUse)
            if (!(batchMask >> IndexOf(slot) & 1))
                return &slot;
        return nullptr;
    }

    static void Send(const GrLight& light, uint32_t device)
    {
        auto* packet = GrDeviceAlloc<DdiLight>(device, GR_BUFFER_DRAWS);
        if (!packet)
            return;
        packet->slot = light.slot;
        packet->kind = static_cast<DdiLightKind>(light.kind);
        std::copy_n(light.color, 3, packet->color);
        std::copy_n(light.color2, 3, packet->color2);
        packet->position[0] = light.position.x;
        packet->position[1] = light.position.y;
        packet->position[2] = light.position.z;
        packet->rangeStart = light.rangeStart;
        packet->rangeEnd = light.rangeEnd;
    }

    std::array<Slot, DDI_LIGHT_SLOTS> m_slots;
    List<Slot, &Slot::byUse> m_byUse;
};

SlotTable& Slots()
{
    static SlotTable& slots = *new SlotTable;
    return slots;
}

// Their lights and handles keep them alive, not these.
constinit GrLightZone* s_defaultZone = nullptr;
constinit GrLightZone* s_currentZone = nullptr;

constinit uint32_t s_mostLights = 0;     // of one part in this frame

void SetColor(float (&to)[3], uint32_t argb, float intensity)
{
    for (uint32_t i = 0; i < 3; ++i)
        to[i] = static_cast<float>(argb >> 8 * i & 0xFF) * intensity * (1.0f / 255);
}

GrLight* LightOf(HGrLight handle)
{
    GrLight* light = HandleGetObject(handle, GR_KEY_LIGHT);
    return ED_CHECK(light) ? light : nullptr;
}

GrLight* LightOfKind(HGrLight handle, GrLightKind kind)
{
    GrLight* light = LightOf(handle);
    return light && ED_CHECK(light->kind == kind) ? light : nullptr;
}

HGrLight CreateLight(GrLightZone& zone, GrLightKind kind, uint32_t argb, float intensity)
{
    auto* light = new GrLight(zone, kind, false);
    SetColor(light->color, argb, intensity);
    zone.Register(*light);
    return HandleCreate(light, "HGrLight", GR_KEY_LIGHT);
}

void SetEnabled(HGrLight handle, bool isEnabled)
{
    GrLight* light = LightOf(handle);
    if (!light || light->isEnabled == isEnabled)
        return;
    light->isEnabled = isEnabled;
    Slots().Release(*light);
    light->zone.Register(*light);
}

bool AssignOne(GrLight& light, uint32_t device, uint32_t& partMask, uint32_t& batchMask)
{
    const uint32_t slot = Slots().Take(light, device, batchMask);
    if (slot == NO_SLOT)
        return false;
    partMask |= 1u << slot;
    batchMask |= 1u << slot;
    return true;
}

bool AssignZone(GrLightZone& zone, uint32_t device, const GrBound& bound, uint32_t& partMask, uint32_t& batchMask)
{
    for (GrLight& light : zone.list)
        if (light.Reaches(bound) && !AssignOne(light, device, partMask, batchMask))
            return false;

    bool fits = true;
    if (zone.cellFactor)
        zone.grid.QueryObjects(zone.grid.RectToCells(RectAround({bound.centre.x, bound.centre.y}, bound.radius)),
                               [&](GrLight& light)
                               {
                                   if (fits && light.Reaches(bound))
                                       fits = AssignOne(light, device, partMask, batchMask);
                               });
    return fits;
}
}

GrLight::GrLight(GrLightZone& lightZone, GrLightKind lightKind, bool isZones)
    : zone(lightZone), kind(lightKind), isOwnedByZone(isZones)
{
    if (!isOwnedByZone)
        zone.AddRef();
    zone.all.Append(*this);
}

GrLight::~GrLight()
{
    Slots().Release(*this);
    if (place.IsLinked())
        zone.grid.Remove(*this);
    byZone.Unlink();
    byList.Unlink();
    if (!isOwnedByZone)
        zone.Release();
}

bool GrLight::Reaches(const GrBound& bound) const
{
    const Vec3 reach = {rangeEnd, rangeEnd, rangeEnd};
    return !HasRange() || GrBoundBoxOverlap(bound, position - reach, position + reach);
}

GrLightZone::~GrLightZone()
{
    while (GrLight* light = all.First())
        light->Release();
    if (s_defaultZone == this)
        s_defaultZone = nullptr;
    if (s_currentZone == this)
        s_currentZone = s_defaultZone;
}

void GrLightZone::SetPartition(const Rect& worldRect, uint32_t factor)
{
    world = worldRect;
    cellFactor = factor;
    grid.Init(worldRect, factor);
    for (GrLight& light : all)
        Register(light);
}

void GrLightZone::Register(GrLight& light)
{
    light.byList.Unlink();
    const bool isInGrid = cellFactor && light.kind == GrLightKind::POINT && std::isfinite(light.rangeEnd);
    if (light.isEnabled && isInGrid)
        return grid.UpdateCircle(light, {light.position.x, light.position.y}, light.rangeEnd);
    if (light.place.IsLinked())
        grid.Remove(light);
    if (!light.isEnabled)
        return;
    if (light.kind == GrLightKind::DIRECTIONAL)
        list.Prepend(light);
    else
        list.Append(light);
}

GrLightZone* GrLightZoneClone(const GrLightZone& zone)
{
    auto* clone = new GrLightZone(zone.flags);
    clone->AddRef();
    for (const GrLight& light : zone.all)
    {
        auto* copy = new GrLight(*clone, light.kind, true);
        copy->AddRef();
        std::copy_n(light.color, 3, copy->color);
        std::copy_n(light.color2, 3, copy->color2);
        copy->position = light.position;
        copy->rangeStart = light.rangeStart;
        copy->rangeEnd = light.rangeEnd;
        copy->isEnabled = light.isEnabled;
        clone->Register(*copy);
    }
    if (zone.cellFactor)
        clone->SetPartition(zone.world, zone.cellFactor);
    return clone;
}

GrLightZone* GrLightZoneGetDefault()
{
    return s_defaultZone;
}

bool GrLightAssign(uint32_t device, GrLightZone* zone, GrLightZone* secondZone, const GrBound& bound,
                   uint32_t& partMask, uint32_t& batchMask)
{
    partMask = 0;
    bool fits = !secondZone || AssignZone(*secondZone, device, bound, partMask, batchMask);
    GrLightZone* own = zone ? zone : s_currentZone;
    if (fits && own)
    {
        fits = AssignZone(*own, device, bound, partMask, batchMask);
        const bool isAlone = own == s_defaultZone || own->flags & GR_ZONE_EXCLUSIVE || !s_defaultZone;
        if (fits && !isAlone)
            fits = AssignZone(*s_defaultZone, device, bound, partMask, batchMask);
    }
    s_mostLights = std::max(s_mostLights, static_cast<uint32_t>(std::popcount(partMask)));
    return fits;
}

void GrLightEndBatch()
{
    Slots().ReleaseAll();
}

void GrLightEndFrame()
{
    GrPerfCount(GR_PERF_PART_LIGHTS, std::exchange(s_mostLights, 0));
}

// --- For everybody ---

HGrLight GrLightCreate(GrLightKind kind, uint32_t argb, float intensity)
{
    if (!ED_CHECK(kind <= GrLightKind::POINT) || !ED_CHECK(PropIsInteractive()))
        return nullptr;
    if (!s_defaultZone)
    {
        s_defaultZone = new GrLightZone(0);
        if (!s_currentZone)
            s_currentZone = s_defaultZone;
    }
    return CreateLight(*s_defaultZone, kind, argb, intensity);
}

HGrLight GrLightCreateInZone(HGrLightZone zone, GrLightKind kind, uint32_t argb, float intensity)
{
    GrLightZone* object = HandleGetObject(zone, GR_KEY_LIGHT_ZONE);
    if (!ED_CHECK(object) || !ED_CHECK(kind <= GrLightKind::POINT) || !ED_CHECK(PropIsInteractive()))
        return nullptr;
    return CreateLight(*object, kind, argb, intensity);
}

void GrLightEnable(HGrLight light)
{
    SetEnabled(light, true);
}

void GrLightDisable(HGrLight light)
{
    SetEnabled(light, false);
}

void GrLightSetColor(HGrLight light, uint32_t argb, float intensity)
{
    if (GrLight* object = LightOf(light))
    {
        SetColor(object->color, argb, intensity);
        Slots().Release(*object);
    }
}

void GrLightSetSecondColor(HGrLight light, uint32_t argb, float intensity)
{
    if (GrLight* object = LightOf(light))
    {
        SetColor(object->color2, argb, intensity);
        Slots().Release(*object);
    }
}

void GrLightSetRange(HGrLight light, float start, float end)
{
    GrLight* object = LightOfKind(light, GrLightKind::POINT);
    if (!object || (object->rangeStart == start && object->rangeEnd == end))
        return;
    object->rangeStart = start;
    object->rangeEnd = end;
    Slots().Release(*object);
    object->zone.Register(*object);
}

void GrLightSetDirection(HGrLight light, const Vec3& direction, bool throughModelStack)
{
    GrLight* object = LightOfKind(light, GrLightKind::DIRECTIONAL);
    if (!object)
        return;
    object->position = Vec3NormalizeTo(
        throughModelStack ? GrMatrixTransformVector(GrTransGetMatrix(GR_TRANS_MODEL), direction) : direction);
    Slots().Release(*object);
}

void GrLightSetPosition(HGrLight light, const Vec3& position, bool throughModelStack)
{
    GrLight* object = LightOfKind(light, GrLightKind::POINT);
    if (!object)
        return;
    const Vec3 place =
        throughModelStack ? GrMatrixTransformPoint(GrTransGetMatrix(GR_TRANS_MODEL), position) : position;
    if (object->position == place)
        return;
    object->position = place;
    Slots().Release(*object);
    object->zone.Register(*object);
}

HGrLightZone GrLightZoneCreate(uint32_t flags)
{
    if (!ED_CHECK(PropIsInteractive()))
        return nullptr;
    return HandleCreate(new GrLightZone(flags), "HGrLightZone", GR_KEY_LIGHT_ZONE);
}

void GrLightZoneSetCurrent(HGrLightZone zone)
{
    GrLightZone* object = HandleGetObject(zone, GR_KEY_LIGHT_ZONE);
    if (ED_CHECK(object))
        s_currentZone = object;
}

void GrLightZoneResetCurrent()
{
    s_currentZone = s_defaultZone;
}

void GrLightZoneSetPartition(HGrLightZone zone, const Rect& world, uint32_t cellFactor)
{
    GrLightZone* object = zone ? HandleGetObject(zone, GR_KEY_LIGHT_ZONE) : s_defaultZone;
    if (ED_CHECK(object))
        object->SetPartition(world, cellFactor);
}
