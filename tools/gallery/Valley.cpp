// The valley, the town and the guild's rock as the archive has them, from above, on a flight, and as somebody sees them who
// walks there.
#include "MapScene.h"

#include <cmath>

namespace
{
constexpr ImgSize VALLEY_SIZE = {1000, 640};
constexpr FileId TOWN{410001}, ROCK{410002};

// Heights count upward from the ground beneath.
struct View
{
    Vec3 eye, target;
    Vec3 flight;     // a second, for both
    FileId map = VALLEY;
    uint32_t shaders = GR_DEFAULT_SHADER_QUALITY;
};
constexpr View ARRIVAL = {{-390, 0, 155}, {0, 0, 66}, {}};     // over the shoulder of whoever just came
constexpr View FLIGHT = {{-4200, -1700, 420}, {-1200, -600, 60}, {330, 40, 0}};
constexpr View WALK = {{-760, -330, 95}, {420, 260, 60}, {40, 20, 0}};
constexpr View SHORE = {{-200, -1500, 90}, {1600, -500, 0}, {0, 20, 0}};
constexpr View ABOVE = {{-500, -5000, 900}, {500, -400, 0}, {}};     // from the rim
constexpr View PLAIN = {SHORE.eye, SHORE.target, {}, VALLEY, 0};     // as devices without shaders draw it
constexpr View MARKET = {{-390, 0, 155}, {0, 0, 66}, {}, TOWN};
constexpr View TOWN_WALLS = {{-1900, -900, 330}, {400, 100, 60}, {30, 0, 0}, TOWN};

constexpr View ROCK_FROM_SEA = {{-1500, -900, 260}, {100, 200, 60}, {12, 0, 0}, ROCK};
constexpr View ROCK_ARRIVAL = {{-330, -190, 155}, {60, 60, 70}, {}, ROCK};

class Landscape : public MapScene
{
public:
    explicit Landscape(const View& view) : m_view(view)
    {
        SetShaders(view.shaders);
        PostProcEnable();
        MapLoad(view.map);
    }
    ~Landscape() override
    {
        MapUnload();
        PostProcDisable();
        SetShaders(GR_DEFAULT_SHADER_QUALITY);
    }

    void Draw(HGrDevice, float seconds) override
    {
        m_seconds += seconds;
        Show(PlaceOf(m_view.eye), PlaceOf(m_view.target), seconds);
    }

private:
    static void SetShaders(uint32_t quality)
    {
        GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, quality);
        GrDeviceApplySettings(nullptr);
    }

    Vec3 PlaceOf(const Vec3& start) const
    {
        const Vec3 place = start + m_view.flight * m_seconds;
        const Map* map = MapGetCurrent();
        if (!map)
            return place;
        const Terrain& terrain = *map->terrain;
        const auto cell = [](float distance, uint32_t count)
        { return static_cast<uint32_t>(std::clamp(distance / MAP_CELL, 0.0f, static_cast<float>(count))); };
        const float ground = terrain.heights.At(cell(place.x - terrain.rect.x0, terrain.columns),
                                                cell(terrain.rect.y1 - place.y, terrain.rows));
        return {place.x, place.y, std::min(ground, 0.0f) - place.z};
    }

    const View& m_view;
    float m_seconds = 0;
};

const SceneEntry s_valleyArrival("valley-arrival", MakeSceneOfArchive<Landscape, ARRIVAL>, VALLEY_SIZE);
const SceneEntry s_valley("valley", MakeSceneOfArchive<Landscape, FLIGHT>, VALLEY_SIZE);
const SceneEntry s_valleyWalk("valley-walk", MakeSceneOfArchive<Landscape, WALK>, VALLEY_SIZE);
const SceneEntry s_valleyShore("valley-shore", MakeSceneOfArchive<Landscape, SHORE>, VALLEY_SIZE);
const SceneEntry s_town("town", MakeSceneOfArchive<Landscape, MARKET>, VALLEY_SIZE);
const SceneEntry s_townWalls("town-walls", MakeSceneOfArchive<Landscape, TOWN_WALLS>, VALLEY_SIZE);
const SceneEntry s_rock("rock-sea", MakeSceneOfArchive<Landscape, ROCK_FROM_SEA>, VALLEY_SIZE);
const SceneEntry s_rockArrival("rock", MakeSceneOfArchive<Landscape, ROCK_ARRIVAL>, VALLEY_SIZE);
const SceneEntry s_valleyPlain("valley-plain", MakeSceneOfArchive<Landscape, PLAIN>, VALLEY_SIZE);
const SceneEntry s_valleyAbove("valley-above", MakeSceneOfArchive<Landscape, ABOVE>, VALLEY_SIZE);
}
