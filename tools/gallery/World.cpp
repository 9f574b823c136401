// The valley when its air has changed, what can be seen of it, and where one can walk.
#include "Scene.h"

#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/PostProc.h"
#include "Model/ModelApi.h"

namespace
{
constexpr ImgSize WORLD_SIZE = {1000, 640};
constexpr FileId VALLEY{410000}, SPARK{410024};
constexpr uint32_t DUSK_TAG = 2, MIST_TAG = 3, DUSK_MIST_TAG = 4;
constexpr float FAR = 50000;     // beyond the sky
constexpr float EYE_HEIGHT = 200;

class World : public Scene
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
        const Vec3 eye = {m_place.x, m_place.y, MapQueryTerrainAltitude(m_place) - EYE_HEIGHT}, target = eye + m_way;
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

private:
    const Owned<HArchive> m_archive = OpenArchive();     // textures are loaded when they are first seen
    Vec3 m_way;
    Vec2 m_place;
    std::vector<HGrModel> m_models;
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

const SceneEntry s_dusk("dusk", MakeSceneOfArchive<Dusk>, WORLD_SIZE);
const SceneEntry s_fireworks("fireworks", MakeSceneOfArchive<Fireworks>, WORLD_SIZE);
const SceneEntry s_seen("seen", MakeSceneOfArchive<Seen>, WORLD_SIZE);
const SceneEntry s_walkable("walkable", MakeSceneOfArchive<Walkable>, WORLD_SIZE);
}
