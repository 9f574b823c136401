// Zones for tests, as a map stores them.
#pragma once

#include "../../tools/Support/MapWriter.h"
#include "Engine/Zones/ZnInt.h"

struct Plant
{
    float radius, gap = 0, density = 1, scale = 0.25f;
    uint8_t noise = ZONE_NOISE_NONE;
    uint32_t flags = 0;
    const char16_t* model = u"C:\\tree.mdl";
};

// Zones as they are shipped, with one definition for all of them, behind others that nobody uses.
struct ZonesFile
{
    std::vector<Plant> plants;
    std::vector<std::vector<Vec2>> zones;
    uint32_t definition = 1, others = 0, entries = 0, clusterName = 0;
    uint8_t seed = 7;

    MapBytes Save() const
    {
        MapBytes bytes = MapJoin(ZonesCompactHeader(), uint8_t{ZONES_CHUNK_DEFINITIONS}, uint32_t{0}, others + 1);
        ByteWriter out(bytes);
        for (uint32_t i = 0; i < others; ++i)
            out.Bytes(MapJoin(1000 + i, u'\0', uint32_t{0}, uint32_t{0}));
        out.Bytes(MapJoin(definition, u'w', u'\0', entries ? entries : static_cast<uint32_t>(plants.size()),
                          static_cast<uint32_t>(plants.size())));
        const auto column = [&](auto&& valueOf)
        {
            for (const Plant& plant : plants)
                out.Write(valueOf(plant));
        };
        column([](const Plant&) { return uint32_t{1}; });
        column([](const Plant& plant) { return plant.radius; });
        column([](const Plant& plant) { return plant.gap; });
        column([](const Plant& plant) { return plant.density; });
        column([](const Plant& plant) { return plant.scale; });
        column([](const Plant& plant) { return plant.noise; });
        column([](const Plant&) { return uint32_t{1}; });
        column([](const Plant&) { return 1.0f; });
        column([](const Plant& plant) { return plant.flags; });
        out.Write(uint8_t{ZONES_CHUNK_TEXTURE_SIZES});
        out.Write(uint32_t{6});
        out.Write(uint8_t{1});
        out.Write(clusterName);
        out.Write(uint8_t{4});
        out.Write(uint8_t{ZONES_CHUNK_ZONES});
        out.Write(uint32_t{0});
        out.Write(static_cast<uint32_t>(zones.size()));
        for (const std::vector<Vec2>& points : zones)
        {
            out.Write(ZoneCompact{.definition = 1, .seed = seed, .points = static_cast<uint32_t>(points.size())});
            out.WriteList(points);
        }
        out.Write(MS_CHUNK_END);
        out.Write(uint32_t{0});
        return bytes;
    }
    MsNames Names() const
    {
        MsNames names;
        for (const Plant& plant : plants)
            names.Add(plant.model);
        return names;
    }
};

inline std::vector<Vec2> Square(const Rect& rect)
{
    return {{rect.x0, rect.y0}, {rect.x0, rect.y1}, {rect.x1, rect.y1}, {rect.x1, rect.y0}};
}
