// The ground of the world, from a flight over hills.
#include "Scene.h"

#include "../Support/TerrainWriter.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"

#include <cmath>

namespace
{
constexpr float HEIGHT_OVER_GROUND = 250;

// Rounded hills with a valley in the middle.
float HeightAt(float x, float y)
{
    const float hills = std::sin(x / 1900) * std::sin(y / 1400 + 1) + 0.4f * std::sin(x / 610 + y / 830);
    const float distance = std::sqrt(x * x + y * y);
    return -300 * hills - 1500 * std::pow(std::min(distance / 14000, 1.0f), 2.0f) +
           12 * std::sin(x / 130) * std::sin(y / 170);
}

class GroundScene : public Scene
{
public:
    GroundScene() : m_terrain({-5 * MAP_BLOCK, -5 * MAP_BLOCK, 5 * MAP_BLOCK, 5 * MAP_BLOCK}, 0)
    {
        for (uint32_t row = 0; row < m_terrain.rows; ++row)
            for (uint32_t column = 0; column < m_terrain.columns; ++column)
                m_terrain.heights.At(column, row) =
                    std::round(HeightAt(m_terrain.rect.x0 + MAP_CELL * static_cast<float>(column),
                                        m_terrain.rect.y1 - MAP_CELL * static_cast<float>(row)));
        m_terrain.heights.RepeatEdges();
        TrnFindBounds(m_terrain);
        GrLightSetDirection(m_sun.get(), {0.766f, 0, 0.643f}, false);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        m_seconds += seconds;
        const Vec2 place = {-3000 + 400 * m_seconds, -2500 + 200 * m_seconds}, ahead = place + Vec2{2000, 1500};
        const Vec3 eye = {place.x, place.y, HeightAt(place.x, place.y) - HEIGHT_OVER_GROUND};
        const Vec3 target = {ahead.x, ahead.y, HeightAt(ahead.x, ahead.y)};
        constexpr float FIELD = 1.0f, FAR = 30000;
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, FIELD, FAR);
        GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, -1});
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, HAZE);
        GrDeviceSetFog(device, HAZE, 6000, 22000);

        TrnUpdateFrame(m_terrain, eye, target, true);
        m_models.clear();
        TrnRender(m_terrain, 0, m_models);
        GrModelBindCurrentViewMany(m_models);
        GrDeviceRenderModels(device, m_models);
    }

private:
    static constexpr uint32_t HAZE = 0xFFB8C8D4;

    Terrain m_terrain;
    Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFF0D8, 1)};
    std::vector<HGrModel> m_models;
    float m_seconds = 0;
};
}

std::unique_ptr<Scene> MakeGround()
{
    return std::make_unique<GroundScene>();
}
