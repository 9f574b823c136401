// The ground of the world, from a flight over hills.
#include "Scene.h"

#include "../Support/TerrainTexture.h"
#include "../Support/TerrainWriter.h"
#include "Engine/Terrain/TrnCodec.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrModel.h"
#include "Win/File.h"

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

namespace
{
constexpr ImgSize GROUND_SIZE = {1000, 640};
constexpr float EYE_HEIGHT = 250;
constexpr float SUN = 0.6981317f;

enum Kind : uint8_t
{
    GRASS,
    DRY,
    SAND,
    ROCK,
    DIRT
};
constexpr TerrainPattern PATTERNS[] = {{1, {62, 84, 38}, {112, 132, 66}, 7, 0.9f},
                                       {2, {92, 96, 46}, {142, 140, 78}, 7, 0.9f},
                                       {3, {150, 132, 92}, {190, 172, 128}, 4, 0.6f},
                                       {4, {84, 80, 76}, {146, 138, 128}, 14, 1.2f},
                                       {5, {94, 72, 50}, {138, 112, 80}, 5, 0.8f}};

// Rounded hills with a valley in the middle.
float HeightAt(float x, float y)
{
    const float hills = std::sin(x / 1900) * std::sin(y / 1400 + 1) + 0.4f * std::sin(x / 610 + y / 830);
    const float distance = std::min(std::sqrt(x * x + y * y) / 14000, 1.0f);
    return -130 - 300 * hills - 1500 * distance * distance + 12 * std::sin(x / 130) * std::sin(y / 170);
}

class GroundScene : public Scene
{
public:
    GroundScene(uint32_t detail, uint32_t shaders)
        : m_terrain({-5 * MAP_BLOCK, -5 * MAP_BLOCK, 5 * MAP_BLOCK, 5 * MAP_BLOCK}, 0)
    {
        TrnPrefSet(TrnPref::DETAIL, detail);
        SetShaders(shaders);
        GrLightSetDirection(m_sun.get(), LIGHT.sunDirection, false);
        GrLightSetSecondColor(m_sun.get(), LIGHT.ambient, LIGHT.ambientIntensity);
        WriteTextures();
        const auto placeOf = [&](uint32_t column, uint32_t row)
        {
            return Vec2{m_terrain.rect.x0 + MAP_CELL * static_cast<float>(column),
                        m_terrain.rect.y1 - MAP_CELL * static_cast<float>(row)};
        };
        for (uint32_t row = 0; row < m_terrain.rows; ++row)
            for (uint32_t column = 0; column < m_terrain.columns; ++column)
            {
                const Vec2 place = placeOf(column, row);
                m_terrain.heights.At(column, row) = std::round(HeightAt(place.x, place.y));
                m_terrain.textures.At(column, row) = KindAt(place);
            }
        m_terrain.heights.RepeatEdges();
        m_terrain.textures.RepeatEdges();
        m_terrain.groups = {0, 1, 2, 4, 3};
        m_terrain.surfaces.resize(m_terrain.groups.size());
        m_terrain.shine = {.strength = 0.4f, .scale = 400, .normalScale = 0.3f, .height = 20};

        // The client's own way from the shipped form to the loaded one finds the light.
        std::vector<uint8_t> compact, full;
        ByteWriter out(compact), expanded(full);
        BakeShadows();
        WriteTerrain(m_terrain, out);
        MsProgress progress;
        TrnBloat(m_terrain.rect, compact, progress, expanded);
        m_ground = TrnImport(m_terrain.rect, 0, full, m_terrain.textureNames, progress);
        TrnTexSetLight(LIGHT);
    }
    ~GroundScene() override
    {
        std::filesystem::remove_all(m_folder);
        TrnPrefSet(TrnPref::DETAIL, 2);
        SetShaders(GR_DEFAULT_SHADER_QUALITY);
    }

    void Draw(HGrDevice device, float seconds) override
    {
        m_seconds += seconds;
        const Vec2 place = {-3000 + 400 * m_seconds, -2500 + 200 * m_seconds}, ahead = place + Vec2{2000, 1500};
        const Vec3 eye = {place.x, place.y, HeightAt(place.x, place.y) - EYE_HEIGHT};
        const Vec3 target = {ahead.x, ahead.y, HeightAt(ahead.x, ahead.y)};
        constexpr float FIELD = 1.0f, FAR = 30000;
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, FIELD, FAR);
        GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, -1});
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, HAZE);
        GrDeviceSetFog(device, HAZE, 4000, 20000);

        TrnUpdateFrame(*m_ground, eye, target, true);
        m_models.clear();
        TrnRender(*m_ground, 0, m_models);
        GrModelBindCurrentViewMany(m_models);
        GrDeviceRenderModels(device, m_models);
    }

private:
    static constexpr uint32_t HAZE = 0xFFB8C8D4;
    static inline const TrnLight LIGHT = {0xFFFFF0D8, 0xFFA8B8D0, 1.3f, 0.55f, {std::cos(SUN), 0, std::sin(SUN)}};

    static void SetShaders(uint32_t quality)
    {
        GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, quality);
        GrDeviceApplySettings(nullptr);
    }

    static Kind KindAt(const Vec2& place)
    {
        constexpr float STEP = MAP_CELL;
        const float height = HeightAt(place.x, place.y);
        const float slope =
            std::hypot(HeightAt(place.x + STEP, place.y) - height, HeightAt(place.x, place.y + STEP) - height) / STEP;
        const float noise = std::sin(place.x / 310) + std::sin(place.y / 270 + place.x / 900);
        if (std::abs(place.y - 600 * std::sin(place.x / 1700)) < 130)
            return DIRT;
        if (slope > 0.42f)
            return ROCK;
        if (height > -10 + 20 * noise)
            return SAND;
        return noise > 0.4f ? DRY : GRASS;
    }

    void WriteTextures()
    {
        std::string folder = (std::filesystem::temp_directory_path() / "ky-ground-XXXXXX").string();
        m_folder = mkdtemp(folder.data());
        for (const TerrainPattern& pattern : PATTERNS)
        {
            const std::string file = folder + "/" + std::to_string(pattern.seed) + ".dds";
            const Array<uint8_t> bytes = TerrainTexturePainter(pattern).Encode(u"dds");
            std::ofstream(file, std::ios::binary)
                .write(reinterpret_cast<const char*>(bytes.Data()), static_cast<std::streamsize>(bytes.Count()));
            m_terrain.textureNames.Add(WinPathFromHost(file));
        }
    }

    // What hills hide from the sun, which stands over the west.
    void BakeShadows()
    {
        constexpr float BIT = MAP_CELL / 8;
        for (uint32_t i = 0; i < m_terrain.shadows.size(); ++i)
        {
            const uint32_t columns = m_terrain.columns / MAP_BLOCK_CELLS;
            const Vec2 corner = {m_terrain.rect.x0 + MAP_BLOCK * static_cast<float>(i % columns) - MAP_CELL,
                                 m_terrain.rect.y1 - MAP_BLOCK * static_cast<float>(i / columns) + MAP_CELL};
            TrnShadowMask mask{};
            for (uint32_t y = 0; y < TERRAIN_SHADOW_SIDE; ++y)
                for (uint32_t x = 0; x < TERRAIN_SHADOW_SIDE; ++x)
                {
                    const Vec2 place = corner + Vec2{static_cast<float>(x), -static_cast<float>(y)} * BIT;
                    const float height = HeightAt(place.x, place.y);
                    bool isDark = std::hypot(place.x + 2200, place.y + 1800) < 120;     // something round stands there
                    for (float away = 100; away < 1600 && !isDark; away += 150)
                        isDark = HeightAt(place.x - away, place.y) < height - away * std::tan(SUN);
                    if (isDark)
                        mask[y * TRN_SHADOW_PITCH + x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                }
            m_terrain.shadows[i].code = TrnEncodeShadow(mask);
        }
    }

    // For devices without shaders; others find it in the textures.
    const Owned<HGrLight> m_sun{GrLightCreate(GrLightKind::DIRECTIONAL, LIGHT.sun, LIGHT.sunIntensity)};
    std::filesystem::path m_folder;
    Terrain m_terrain;
    OwnedTerrain m_ground;
    std::vector<HGrModel> m_models;
    float m_seconds = 0;
};

const SceneEntry s_ground("ground", MakeScene<GroundScene, 3, GR_DEFAULT_SHADER_QUALITY>, GROUND_SIZE);
const SceneEntry s_plainGround("plain-ground", MakeScene<GroundScene, 0, 0>, GROUND_SIZE);
}
