// The valley when its air has changed, what can be seen of it, where one can walk, and its water.
#include "MapScene.h"

#include "Engine/Env/EnvInt.h"

namespace
{
constexpr ImgSize WORLD_SIZE = {1000, 640};
constexpr FileId SPARK{410024};
constexpr uint32_t DUSK_TAG = 2, MIST_TAG = 3, DUSK_MIST_TAG = 4;
constexpr float EYE_HEIGHT = 200;

class World : public MapScene
{
public:
    explicit World(const Vec3& way, const Vec2& place = {-700, -300}) : m_way(way), m_place(place)
    {
        PostProcEnable();
        MapLoad(VALLEY);
    }
    ~World() override
    {
        MapSetPref(MapPref::DRAW_MODE, 0);
        MapUnload();
        PostProcDisable();
    }

    void Draw(HGrDevice, float seconds) override
    {
        const Vec3 eye = {m_place.x, m_place.y, MapQueryTerrainAltitude(m_place) - EYE_HEIGHT};
        Show(eye, eye + m_way, seconds);
    }

protected:
    void Look(const Vec3& way, const Vec2& place)
    {
        m_way = way;
        m_place = place;
    }

private:
    Vec3 m_way;
    Vec2 m_place;
};

class Dusk : public World
{
public:
    Dusk() : World({-900, 240, -130}, {2900, -1000})
    {
        MapEnvFade(0, DUSK_TAG, 0);
        MapEnvFade(MIST_TAG, DUSK_MIST_TAG, 0);
    }
};

class Fireworks : public World
{
public:
    Fireworks() : World({-120, -900, -300}, {380, 330})
    {
        char16_t spark[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(SPARK, spark);
        MapEnvOverride({.textures = {spark, spark, spark, spark}});
    }
};

class Seen : public World
{
public:
    Seen() : World({900, 300, 100}) { MapSetPref(MapPref::DRAW_MODE, 1); }
};

class Walkable : public World
{
public:
    Walkable() : World({900, 500, 60})
    {
        MapTogglePathOverlay();
        MapTogglePathDebug();
    }
};

// The lake from its shore, as each technique of the water draws it. One without mirrors is for devices that have none.
struct WaterKind
{
    float bumps, mirror, glint;
};
constexpr WaterKind WITH_FRAMES = {0, 0, 0}, WITH_BUMPS = {1, 0, 0}, WITH_MIRROR = {1, 0.5f, 0},
                    WITH_GLINT = {1, 0.5f, 1};

class Water : public World
{
public:
    explicit Water(const WaterKind& kind) : World({1800, 1000, 190}, {-200, -1500})
    {
        Map* map = MapGetCurrent();
        if (!map)
            return;
        const auto change = [&kind](Environment& environment)
        {
            constexpr uint32_t bumps = ENV_WATER_VALUES + 2, mirror = ENV_WATER_VALUES + 6, glint = mirror + 1;
            environment.values[bumps] = kind.bumps;
            environment.values[mirror] = kind.mirror;
            environment.values[glint] = kind.glint;
        };
        change(map->environment->fallback);
        std::ranges::for_each(map->environment->placed, change);
        if (kind.glint > 0)     // to where the sun is mirrored
        {
            const Vec3 light = EnvGetSunDirection(*map->environment);
            Look({-light.x, -light.y, light.z}, {1500, -900});
        }
    }
};

const SceneEntry s_dusk("dusk", MakeSceneOfArchive<Dusk>, WORLD_SIZE);
const SceneEntry s_fireworks("fireworks", MakeSceneOfArchive<Fireworks>, WORLD_SIZE);
const SceneEntry s_seen("seen", MakeSceneOfArchive<Seen>, WORLD_SIZE);
const SceneEntry s_walkable("walkable", MakeSceneOfArchive<Walkable>, WORLD_SIZE);
const SceneEntry s_waterFrames("water-frames", MakeSceneOfArchive<Water, WITH_FRAMES>, WORLD_SIZE);
const SceneEntry s_waterBumps("water-bumps", MakeSceneOfArchive<Water, WITH_BUMPS>, WORLD_SIZE);
const SceneEntry s_waterMirror("water-mirror", MakeSceneOfArchive<Water, WITH_MIRROR>, WORLD_SIZE);
const SceneEntry s_waterGlint("water-glint", MakeSceneOfArchive<Water, WITH_GLINT>, WORLD_SIZE);
}
