#include "Engine/Loc/Loc.h"

#include "Engine/Map/MapFormat.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float ANGLE_STEP = 2 * std::numbers::pi_v<float> / 256;
constexpr float NUMBER_STEP = 65535.0f / 65536;

bool ReadHeader(ByteReader& in)
{
    const auto header = in.Read<MapLayerHeader>();
    return !in.HasFailed() && header.magic == LOC_HEADER.magic && header.version == LOC_HEADER.version;
}

bool IsSound(const LocPoint& point)
{
    return MapIsPlace(point.place) && std::isfinite(point.number + point.angle);
}

LocPoint Expand(const LocCompactPoint& stored)
{
    return {stored.place, static_cast<float>(stored.number) * NUMBER_STEP,
            static_cast<float>(stored.angle) * ANGLE_STEP};
}
}

struct LocSet
{
    std::array<std::vector<LocPoint>, LOC_LISTS> lists;
};

void LocDestroy(LocSet* places)
{
    delete places;
}

OwnedLoc LocCreate()
{
    return OwnedLoc(new LocSet);
}

OwnedLoc LocImport(std::span<const uint8_t> bytes)
{
    OwnedLoc places = LocCreate();
    ByteReader in(bytes);
    uint8_t id;
    if (!ReadHeader(in))
        return nullptr;
    while (MsChunkReadHeader(MsMode::BLOATED, in, id))
    {
        if (id == MS_CHUNK_END)
            return places;
        if (id >= LOC_LISTS)
            break;
        const std::vector<LocPoint> points = in.ReadList<LocPoint>(in.U16());
        if (!std::ranges::all_of(points, IsSound))
            break;
        places->lists[id].insert(places->lists[id].end(), points.begin(), points.end());
    }
    return nullptr;
}

bool LocBloat(std::span<const uint8_t> bytes, ByteWriter& out)
{
    ByteReader in(bytes);
    uint8_t id;
    if (!ReadHeader(in))
        return false;
    out.Write(LOC_HEADER);
    while (MsChunkReadHeader(MsMode::STRIPPED, in, id))
    {
        const size_t start = MsChunkBegin(MsMode::BLOATED, id, 0, out);
        if (id == MS_CHUNK_END)
            return true;
        if (id >= LOC_LISTS)
            break;
        const std::vector<LocCompactPoint> points = in.ReadList<LocCompactPoint>(in.U16());
        out.U16(static_cast<uint16_t>(points.size()));
        for (const LocCompactPoint& point : points)
            out.Write(Expand(point));
        MsChunkEnd(MsMode::BLOATED, start, out);
    }
    return false;
}

std::span<const LocPoint> LocGetPoints(const LocSet& places, uint32_t list)
{
    return ED_CHECK(list < LOC_LISTS) ? std::span<const LocPoint>(places.lists[list]) : std::span<const LocPoint>();
}
