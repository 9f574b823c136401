// A map as the game shows it, from one place: at noon, at dusk, and with fireworks.
#include "Scene.h"

#include "../Support/EnvWriter.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/PostProc.h"

#include <cmath>

namespace
{
constexpr FileId DAY{410020}, DUSK{410021}, WISPS{410022}, CLOUDS{410023}, SUN{410024};
constexpr uint16_t DUSK_TAG = 2;
constexpr float SIDE = 6 * MAP_BLOCK;
constexpr float FAR = 50000;     // beyond the sky

// Hills around a wide valley.
float HeightAt(const Vec2& place)
{
    const float distance = std::sqrt(Vec2LengthSquared(place));
    const float hills =
        std::sin(place.x / 1900) * std::sin(place.y / 1400 + 1) + 0.4f * std::sin(place.x / 610 + place.y / 830);
    return std::round(-200 * hills - 1400 * std::pow(std::min(distance / 9000, 1.0f), 3.0f));
}

EnvStoredColor ColorOf(uint32_t rgb)
{
    return {static_cast<uint8_t>(rgb), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb >> 16)};
}

OwnedEnv MakeAir(Map& map)
{
    MsNames names;
    for (const FileId id : {DAY, WISPS, CLOUDS, SUN, DUSK})
    {
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(id, name);
        names.Add(name);
    }
    EnvWriter air;
    air.Add(EnvStoredClouds{.opacity = 120, .height = 1600, .scale = 60, .speed = 128, .texture = 2});
    air.Add(EnvStoredPost{.values = {16, 255, 0}, .color = ColorOf(0xFFFFFF)});
    air.Add(
        EnvStoredFog{.color = ColorOf(0xB9C7CE), .start = 4000, .end = 14000, .hazeStart = -1000, .hazeEnd = -1000});
    air.Add(EnvStoredLight{
        .ambient = ColorOf(0x6A7C98), .ambientIntensity = 200, .sun = ColorOf(0xF2DCB0), .sunIntensity = 230});
    const EnvStoredSky day = {.domeScale = 200,
                              .textures = {0, 1, 0xFFFF},
                              .sunTexture = 3,
                              .hazeDistance = 60,
                              .scrollSpeeds = {0x8400, 0x8000},
                              .sunSize = 24};
    air.Add(day);
    air.fallback.sunAngle = 28;

    EnvStoredPlaced dusk;
    EnvStoredSky late = day;
    late.textures[0] = 4;
    dusk.rows.rows[5] = air.Add(late);
    dusk.rows.rows[2] = air.Add(
        EnvStoredFog{.color = ColorOf(0xD99A78), .start = 3000, .end = 13000, .hazeStart = -1000, .hazeEnd = -1000});
    dusk.rows.rows[3] = air.Add(EnvStoredLight{
        .ambient = ColorOf(0x3A4468), .ambientIntensity = 220, .sun = ColorOf(0xF3B878), .sunIntensity = 180});
    air.placed.push_back(dusk);
    air.tags.push_back({DUSK_TAG, 0, 1});

    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    air.Write(out);
    return EnvImport(map.params.rect, bytes, names, map.terrain.get(), map.water.get());
}

class World : public Scene
{
public:
    World()
    {
        PostProcEnable();
        MsProgress progress;
        OwnedMap map = MapDataCreate({SIDE, SIDE}, progress);
        Terrain& terrain = *map->terrain;
        for (uint32_t row = 0; row < terrain.rows; ++row)
            for (uint32_t column = 0; column < terrain.columns; ++column)
                terrain.heights.At(column, row) = HeightAt({terrain.rect.x0 + MAP_CELL * static_cast<float>(column),
                                                            terrain.rect.y1 - MAP_CELL * static_cast<float>(row)});
        terrain.heights.RepeatEdges();
        TrnFindBounds(terrain);
        map->environment = MakeAir(*map);
        map->zones->environment = map->environment.get();
        MapSetCurrent(std::move(map));
    }
    ~World() override
    {
        MapSetPref(MapPref::DRAW_MODE, 0);
        MapSetCurrent(nullptr);
        PostProcDisable();
    }

    void Draw(HGrDevice, float seconds) override
    {
        m_seconds += seconds;
        const Vec3 eye = {1800, -900, HeightAt({1800, -900}) - 260};
        const Vec3 target = eye + m_look + Vec3{0, -20 * m_seconds, 0};
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 1.3f, FAR);
        GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, -1});
        GrDeviceFlush(nullptr);     // the map prepares materials, and draws what the water mirrors
        const Vec3 direction = MapUpdate(eye, target, seconds);
        MapRender({}, seconds);
        ModelAdvanceTime(seconds);
        ModelViewChanged(eye, direction);
        m_models.clear();
        const MapBackground background = MapRenderLayers(m_models, nullptr, seconds);
        PostProcRender(m_models, nullptr, true, background.argb);
    }

protected:
    Vec3 m_look = {-900, 300, -210};

private:
    const Owned<HArchive> m_archive = OpenArchive();     // textures are loaded when they are first seen
    float m_seconds = 0;
    std::vector<HGrModel> m_models;
};

class Dusk : public World
{
public:
    Dusk()
    {
        MapEnvFade(0, DUSK_TAG, 0);
        m_look.z = -510;
    }
};

class Fireworks : public World
{
public:
    Fireworks()
    {
        char16_t spark[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(SUN, spark);
        MapEnvOverride({.textures = {spark, spark, spark, spark}});
        m_look = {-300, -900, -500};
    }
};

// What can be seen from the camera, as boxes and as a picture.
class Seen : public World
{
public:
    Seen() { MapSetPref(MapPref::DRAW_MODE, 1); }
};
}

std::unique_ptr<Scene> MakeWorld()
{
    return std::make_unique<World>();
}
std::unique_ptr<Scene> MakeDusk()
{
    return std::make_unique<Dusk>();
}
std::unique_ptr<Scene> MakeFireworks()
{
    return std::make_unique<Fireworks>();
}
std::unique_ptr<Scene> MakeSeen()
{
    return std::make_unique<Seen>();
}
