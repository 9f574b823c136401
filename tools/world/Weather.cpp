#include "Weather.h"

#include "../Support/EnvWriter.h"

#include <cmath>

namespace
{
EnvStoredColor ColorOf(const Color& color)
{
    const uint32_t argb = ToArgb(color);
    return {static_cast<uint8_t>(argb), static_cast<uint8_t>(argb >> 8), static_cast<uint8_t>(argb >> 16)};
}

uint8_t Fraction(float value)
{
    return static_cast<uint8_t>(std::clamp(std::round(value * 256), 0.0f, 255.0f));
}

uint8_t Turn(float degrees)
{
    return static_cast<uint8_t>(std::lround(degrees * 256 / 360));
}

class Writer
{
public:
    explicit Writer(const WorldDescription& world) : m_world(world) {}

    void Add(MapFileMaker& file)
    {
        // The first environment holds everywhere, with what only it can say.
        m_air.Add(EnvStoredClouds{.opacity = Fraction(m_world.clouds.opacity),
                                  .height = static_cast<uint32_t>(m_world.clouds.height),
                                  .scale = 60,
                                  .speed = 128,
                                  .texture = NameOf(m_world.clouds.file)});
        m_air.Add(EnvStoredPost{.values = {16, 255, 0}, .color = {255, 255, 255}});
        m_air.Add(MakeWater());
        m_air.Add(EnvStoredWind{.azimuth = Turn(m_world.wind.from),
                                .gust = Fraction(m_world.wind.gust),
                                .speed = static_cast<uint8_t>(std::lround(m_world.wind.speed / 3.90625f))});
        m_air.fallback.sunAngle = Turn(m_world.sun);
        const Air& first = m_world.airs.front();
        m_air.fallback.rows = MakeRows(first, first);
        for (size_t i = 1; i < m_world.airs.size(); ++i)
            AddPlaced(m_world.airs[i], first);

        MapBytes bytes;
        ByteWriter out(bytes);
        m_air.Write(out);
        file.Put(MapKindId::ENVIRONMENT, bytes);
        file.PutNames(MapKindId::ENVIRONMENT, m_names);
    }

private:
    uint16_t NameOf(FileId file)
    {
        if (file == FILE_ID_NONE)
            return MS_NO_NAME;
        const auto found = std::ranges::find(m_names, file);
        const auto place = static_cast<uint16_t>(found - m_names.begin());
        if (found == m_names.end())
            m_names.push_back(file);
        return place;
    }

    EnvStoredWater MakeWater()
    {
        EnvStoredWater water;
        water.flags = ENV_WATER_PROPS | ENV_WATER_TERRAIN;     // people only where everything is mirrored
        constexpr float CALM[] = {1.5f, 1, 1, 0.5f, 1, 0.5f, 0.6f, 0.7f, 0.5f};
        std::ranges::copy(CALM, water.values);
        water.colors[0] = ToArgb(m_world.water.color);
        water.colors[1] = ToArgb(m_world.water.shine);
        water.baseTexture = NameOf(m_world.water.base);
        return water;
    }

    // Rows that the air leaves out are those of the first one, which stand at 0.
    EnvStoredRows MakeRows(const Air& air, const Air& first)
    {
        EnvStoredRows rows;
        if (air.fog)
            rows.rows[ENV_CHUNK_FOG] = m_air.Add(EnvStoredFog{.color = ColorOf(air.fog->color),
                                                              .start = static_cast<uint32_t>(air.fog->range.x),
                                                              .end = static_cast<uint32_t>(air.fog->range.y),
                                                              .hazeStart = NO_HAZE,
                                                              .hazeEnd = NO_HAZE});
        if (air.ambient || air.sun)
        {
            const Air::Light ambient = air.ambient ? *air.ambient : first.ambient.value_or(Air::Light());
            const Air::Light sun = air.sun ? *air.sun : first.sun.value_or(Air::Light());
            rows.rows[ENV_CHUNK_LIGHT] = m_air.Add(EnvStoredLight{.ambient = ColorOf(ambient.color),
                                                                  .ambientIntensity = Fraction(ambient.intensity),
                                                                  .sun = ColorOf(sun.color),
                                                                  .sunIntensity = Fraction(sun.intensity)});
        }
        if (air.sky)
        {
            const Panorama& sky = m_world.skies[*air.sky];
            rows.rows[ENV_CHUNK_SKY] =
                m_air.Add(EnvStoredSky{.domeScale = 200,
                                       .textures = {NameOf(sky.picture), NameOf(sky.wisps), MS_NO_NAME},
                                       .sunTexture = NameOf(sky.sun),
                                       .hazeDistance = 60,
                                       .scrollSpeeds = {0x8400, 0x8000},     // the wisps drift slowly
                                       .sunSize = 24});
        }
        return rows;
    }

    void AddPlaced(const Air& air, const Air& first)
    {
        EnvStoredPlaced placed;
        placed.rows = MakeRows(air, first);
        placed.x = static_cast<int32_t>(air.place.x);
        placed.y = static_cast<int32_t>(air.place.y);
        placed.innerRadius = static_cast<uint32_t>(air.radii.x);
        placed.outerRadius = static_cast<uint32_t>(air.radii.y);
        if (air.tag)
        {
            const bool isNowhere = air.radii.y == 0;
            m_air.tags.push_back({*air.tag, static_cast<uint16_t>(m_air.placed.size()), isNowhere});
        }
        m_air.placed.push_back(placed);
    }

    static constexpr int32_t NO_HAZE = -1000;     // as deep down as nothing lies

    const WorldDescription& m_world;
    EnvWriter m_air;
    std::vector<FileId> m_names;
};
}

void AddWeather(const WorldDescription& world, MapFileMaker& file)
{
    file.Put(MapKindId::WATER, MapJoin(MapStoredWater{.hasLargeReflection = 1}));
    if (!world.airs.empty())
        Writer(world).Add(file);
}
