// Writes the air of a map: tables of values, and environments that name their rows.
//
//     EnvWriter air;
//     const uint16_t mist = air.Add(EnvStoredFog{...});     // a row that is there already is found again
#pragma once

#include "Engine/Map/MapFormat.h"

#include <algorithm>
#include <tuple>
#include <vector>

class EnvWriter
{
public:
    // The first row of each kind is the default environment's. Where another environment has none, it is that one too.
    template <typename Row>
    uint16_t Add(const Row& row)
    {
        auto& rows = std::get<std::vector<Row>>(m_tables);
        const auto isSame = [&](const Row& other) { return !std::memcmp(&row, &other, sizeof row); };
        const auto found = std::ranges::find_if(rows, isSame);
        const auto index = static_cast<uint16_t>(found - rows.begin());
        if (found == rows.end())
            rows.push_back(row);
        return index;
    }

    EnvStoredDefault fallback;
    std::vector<EnvStoredPlaced> placed;
    std::vector<EnvStoredTag> tags;
    struct Polygon
    {
        uint16_t environment;
        std::vector<Vec2> points;
    };
    std::vector<Polygon> polygons;

    void Write(ByteWriter& out)
    {
        out.Write(MapLayerHeader{ENV_MAGIC, ENV_VERSION});
        uint8_t id = 0;
        std::apply([&](auto&... rows) { (WriteTable(id++, rows, out), ...); }, m_tables);
        out.U8(ENV_CHUNK_DEFAULT);
        out.Write(fallback);
        WriteList(ENV_CHUNK_PLACED, placed, out);
        WriteList(ENV_CHUNK_TAGS, tags, out);
        if (!polygons.empty())
        {
            out.U8(ENV_CHUNK_POLYGONS);
            out.U16(static_cast<uint16_t>(polygons.size()));
            for (const Polygon& polygon : polygons)
            {
                out.Write(EnvStoredPolygon{static_cast<uint8_t>(polygon.points.size()), polygon.environment});
                out.WriteList(polygon.points);
            }
        }
        out.U8(MS_CHUNK_END);
    }

private:
    template <typename Record>
    static void WriteList(uint8_t id, const std::vector<Record>& records, ByteWriter& out)
    {
        out.U8(id);
        out.U16(static_cast<uint16_t>(records.size()));
        out.WriteList(records);
    }
    template <typename Row>
    static void WriteTable(uint8_t id, std::vector<Row>& rows, ByteWriter& out)
    {
        if (rows.empty())
            rows.emplace_back();
        WriteList(id, rows, out);
    }

    // In the order of their chunks.
    std::tuple<std::vector<EnvStoredClouds>, std::vector<EnvStoredPost>, std::vector<EnvStoredFog>,
               std::vector<EnvStoredLight>, std::vector<EnvStoredName>, std::vector<EnvStoredSky>,
               std::vector<EnvStoredWater>, std::vector<EnvStoredWind>>
        m_tables;
};
