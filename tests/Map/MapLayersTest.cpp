// The small layers: places, cube textures, shores, and the water.
#include "../../tools/Support/MapWriter.h"
#include "Base/rtl/Log.h"
#include "Core/TestDevice.h"
#include "Core/TestImage.h"
#include "Engine/Terrain/Terrain.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrLightInt.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace
{
constexpr Rect MAP = {-6144, -6144, 6144, 6144};
}

TEST(Loc, ExpandsEachList)
{
    const MapBytes compact =
        MapJoin(LOC_HEADER, uint8_t{1}, uint16_t{1}, LocCompactPoint{Vec2{3, 4}, 128, 65535}, uint8_t{0}, uint16_t{0},
                uint8_t{1}, uint16_t{1}, LocCompactPoint{Vec2{5, 6}, 0, 0}, MS_CHUNK_END);
    MapBytes full;
    ByteWriter out(full);
    ASSERT_TRUE(LocBloat(compact, out));
    const OwnedLoc places = LocImport(full);
    ASSERT_TRUE(places);
    EXPECT_TRUE(LocGetPoints(*places, 0).empty());
    const std::span<const LocPoint> points = LocGetPoints(*places, 1);
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[0].place, (Vec2{3, 4}));
    EXPECT_NEAR(points[0].angle, std::numbers::pi_v<float>, 1e-5f);
    EXPECT_EQ(points[0].number, 65534);
    EXPECT_EQ(points[1].place, (Vec2{5, 6}));

    for (size_t size = 0; size < full.size(); ++size)
        EXPECT_FALSE(LocImport(std::span(full).first(size))) << size;
    for (const LocPoint& point : {LocPoint{{NAN, 0}}, LocPoint{{0, 2e6f}}, LocPoint{{1, 2}, INFINITY}})
    {
        std::memcpy(&full[full.size() - 5 - sizeof point], &point, sizeof point);
        EXPECT_FALSE(LocImport(full)) << point.place.x;
    }
    for (size_t size = 0; size < compact.size(); ++size)
        EXPECT_FALSE(LocBloat(std::span(compact).first(size), out)) << size;
    EXPECT_FALSE(LocBloat(MapJoin(LOC_HEADER, uint8_t{2}, uint16_t{0}, MS_CHUNK_END), out)) << "there are two lists";
}

TEST(CubeMap, AnswersTheNearest)
{
    const TestDevice device;
    const auto sample = [](const Vec3& place) { return CubeMapStoredSample{4, place, 1}; };
    const uint32_t noImage = 0;
    const MapBytes bytes = MapJoin(CUBE_MAP_HEADER, uint8_t{0}, uint16_t{3}, sample({0, 0, 0}), noImage,
                                   sample({100, 0, 0}), noImage, sample({100, 0, 0}), noImage, MS_CHUNK_END);
    const OwnedCubeMaps cubes = CubeMapImport(bytes);
    ASSERT_TRUE(cubes) << "damaged images are white";
    const HGrTextureCube first = CubeMapFindNearest(*cubes, {40, 0, 0});
    EXPECT_TRUE(first);
    EXPECT_NE(CubeMapFindNearest(*cubes, {60, 0, 0}), first);
    EXPECT_TRUE(CubeMapGetKind(*cubes, 1));
    EXPECT_FALSE(CubeMapGetKind(*cubes, 2));
    EXPECT_FALSE(CubeMapImport(std::span(bytes).first(bytes.size() - 1)));

    const OwnedCubeMaps none = CubeMapCreate();
    const HGrTextureCube grey = CubeMapFindNearest(*none, {});
    EXPECT_TRUE(grey);
    EXPECT_EQ(CubeMapFindNearest(*none, {9, 9, 9}), grey);
}

TEST(CubeMap, IsWhiteWhereAPictureCanBeNoTexture)
{
    const TestDevice device;
    for (const ImgSize size : {ImgSize{2, 2}, {8, 4}, {12, 12}})
    {
        // All faces under one another, and then a header that says so.
        const TestImage faces({size.width, size.height * IMG_CUBE_FACES}, 0xFF0000FF);
        Array<uint8_t> image;
        ASSERT_TRUE(GrImageEncode(image, u"dds", faces.view));
        constexpr uint32_t HEIGHT = 12, KIND = 112, CUBE = 0xFE00;
        ByteWriter(image).Put(HEIGHT, size.height);
        ByteWriter(image).Put(KIND, CUBE);
        MapBytes bytes = MapJoin(CUBE_MAP_HEADER, uint8_t{0}, uint16_t{1},
                                 CubeMapStoredSample{static_cast<uint32_t>(image.Count()), {}, 1});
        ByteWriter out(bytes);
        out.Bytes(image);
        out.Write(MS_CHUNK_END);
        const OwnedCubeMaps cubes = CubeMapImport(bytes);
        ASSERT_TRUE(cubes) << size.width;
        EXPECT_TRUE(CubeMapFindNearest(*cubes, {})) << size.width;
    }
}

// Whatever is drawn looks through all of them.
TEST(MapLayers, HoldSoManyLightsAndPicturesOfTheSky)
{
    constexpr uint16_t MOST = 4096;
    const TestDevice device;
    MapBytes pictures = MapJoin(CUBE_MAP_HEADER, uint8_t{0}, uint16_t{MOST + 1});
    MapBytes lights = MapJoin(MapStoredLights{.count = MOST + 1});
    for (int32_t i = 0; i <= MOST; ++i)
    {
        const int32_t x = i == MOST ? 5000 : 0;
        ByteWriter(pictures).Write(CubeMapStoredSample{0, Vec3{static_cast<float>(x), 0, 0}, 1});
        ByteWriter(lights).Write(MapStoredLight{.x = x, .nearRange = 1, .farRange = 10});
    }
    ByteWriter(pictures).Write(MS_CHUNK_END);
    const OwnedCubeMaps cubes = CubeMapImport(pictures);
    ASSERT_TRUE(cubes);
    EXPECT_EQ(CubeMapFindNearest(*cubes, {5000, 0, 0}), CubeMapFindNearest(*cubes, {}));

    const OwnedLights held = MapLightImport(lights);
    ASSERT_TRUE(held);
    const auto reached = [](const Vec3& place)
    {
        uint32_t part = 0, batch = 0;
        GrLightAssign(GrDeviceGetDefaultId(), nullptr, nullptr, {.centre = place, .radius = 1}, part, batch);
        return part != 0;
    };
    EXPECT_TRUE(reached({}));
    EXPECT_FALSE(reached({5000, 0, 0}));
}

namespace
{
struct ShoreFile
{
    ShoreStoredChain chain = {.alpha = 1, .waveSpeed = 0.1f};
    std::vector<Vec2> points;
    uint32_t chains = 1;     // alike
    uint32_t unseen = 0;     // before them: as long as they may be, around all blocks, and in none
    MsNames names = {};

    OwnedShore Import()
    {
        names.Add(u"C:\\waves.dds");
        MapBytes bytes = MapJoin(SHORE_HEADER, unseen + chains);
        ByteWriter out(bytes);
        std::vector<Vec2> around(0x3FFF, Vec2{-90'000, -90'000});
        around.back() = {90'000, 90'000};
        chain.points = static_cast<uint32_t>(around.size());
        for (uint32_t i = 0; i < unseen; ++i)
        {
            out.Write(chain);
            out.WriteList(around);
            out.U32(0);
        }
        chain.points = static_cast<uint32_t>(points.size());
        for (uint32_t i = 0; i < chains; ++i)
        {
            out.Write(chain);
            out.WriteList(points);
            out.U32(i % static_cast<uint32_t>(names.Count()));
        }
        MsChunkBegin(MsMode::BLOATED, MS_CHUNK_END, 0, out);
        return ShrImport(MAP, bytes, names);
    }
};

size_t CountModels(ShoreSet& shore, const Vec3& eye)
{
    std::vector<HGrModel> models;
    ShrUpdate(shore, eye, 0.1f, -1);
    return ShrRender(shore, models);
}

// How many textures the shore found no size of.
int CountLacking(ShoreFile& file)
{
    static int s_lacking;
    s_lacking = 0;
    const LogSink count = [](uint32_t, const char16_t* text)
    { s_lacking += std::u16string_view(text).find(u"texture dimensions") != std::u16string_view::npos; };
    LogAddSink(count);
    EXPECT_EQ(CountModels(*file.Import(), {}), 2u);
    LogRemoveSink(count);
    return s_lacking;
}
}

TEST(Shore, HasWavesWhereItRuns)
{
    const TestRoot root;
    const TestDevice device;
    ShoreFile file;
    file.points = {{100, 100}, {100, 4000}, {100, 6000}};     // through two blocks
    const OwnedShore shore = file.Import();
    ASSERT_TRUE(shore);
    EXPECT_EQ(CountModels(*shore, {0, 0, 0}), 4u);
    EXPECT_EQ(CountModels(*shore, {90'000, 90'000, 0}), 4u) << "the camera is taken to the map's edge";

    file.points.resize(1);
    const OwnedShore point = file.Import();
    ASSERT_TRUE(point);
    EXPECT_EQ(CountModels(*point, {0, 0, 0}), 0u);

    file.chain.alpha = 1.5f;
    EXPECT_FALSE(file.Import());
    file.chain.alpha = 1;
    file.points = {{0, 0}, {3'000'000, 0}};
    EXPECT_FALSE(file.Import());
}

TEST(Shore, ReadsATextureOnceForAllChains)
{
    const TestRoot root;
    const TestDevice device;
    ShoreFile file = {.points = {{100, 100}, {100, 4000}}, .chains = 5};
    EXPECT_EQ(CountLacking(file), 1);
}

// The game waits for all of them.
TEST(Shore, HugeTexturesLeaveNoTimeForOthers)
{
    const TestRoot root;
    const TestDevice device;
    const TestImage image({64, 64}, 0);
    Array<uint8_t> encoded;
    ASSERT_TRUE(GrImageEncode(encoded, u"dds", image.view));
    std::string bytes(encoded.begin(), encoded.end());
    root.Write("waves.dds", bytes);
    bytes.resize(32 << 20);
    root.Write("huge.dds", bytes);
    ShoreFile file = {.points = {{100, 100}, {100, 4000}}, .chains = 2};
    file.names.Add(u"C:\\huge.dds");
    EXPECT_EQ(CountLacking(file), 1);
}

// Large maps have any number of chains elsewhere.
TEST(Shore, BlocksLookThroughSoManyPointsAroundThem)
{
    const TestRoot root;
    const TestDevice device;
    for (const auto& [unseen, models] : {std::pair(1u, 2u), {2u, 0u}})
    {
        ShoreFile file = {.points = {{100, 100}, {100, 200}, {100, 300}}, .unseen = unseen};
        const OwnedShore shore = file.Import();
        ASSERT_TRUE(shore);
        EXPECT_EQ(CountModels(*shore, {}), models) << unseen;
    }
}

TEST(MapWater, RisesAndFallsAroundItsLevel)
{
    const TestDevice device;
    const OwnedWater water = MapWaterCreate();
    MapWaterLook look = {.level = 100, .radius = 33941, .values = {2, 1, 1, 1, 1, 1, 0.5f, 0, 0.5f}};
    look.colors = {0xB0305048, 0x60FFFFFF};
    float highest = 0, lowest = -1000;
    std::vector<HGrModel> models;
    for (int i = 0; i < 500; ++i)
    {
        MapWaterUpdate(*water, {}, 0.2f, {0, 0, 1}, 0xFFFFFFFF, look);
        highest = std::min(highest, MapWaterGetLevel(*water));
        lowest = std::max(lowest, MapWaterGetLevel(*water));
    }
    EXPECT_GE(highest, -106);
    EXPECT_LE(lowest, -94);
    EXPECT_GT(lowest - highest, 6) << "it moves";
    GrTransPerspective(GR_TRANS_PROJECTION, 1, 50000);
    MapWaterAddToRenderList(*water, {10, 20, -300}, models);
    EXPECT_EQ(models.size(), 1u);

    // Water without any colour isn't there.
    look.colors = {0x00305048, 0x00FFFFFF};
    EXPECT_FALSE(MapWaterUpdate(*water, {}, 0.2f, {0, 0, 1}, 0xFFFFFFFF, look));
    MapWaterAddToRenderList(*water, {10, 20, -300}, models);
    EXPECT_EQ(models.size(), 1u);
}

// Environments and names of textures come with the map.
TEST(MapWater, NeedsNeitherAllFramesNorASizeOfItsGlint)
{
    TestDevice device;
    const CheckRecorder checks;
    MsNames few;
    few.Add(u"first");
    few.Add(u"second");
    MapWaterLook look = {.level = 0, .radius = 33941, .values = {1, 1, 0, 1, 1, 1, 0, 0, 0}};
    look.colors = {0xB0305048, 0x60FFFFFF};
    device.layer.Callbacks()->deviceSetSetting(
        GrDeviceGetDefaultId(), static_cast<uint32_t>(GrBank::WINDOWED), GR_SET_CAPS,
        DDI_CAP_TARGETS | DDI_CAP_PIXEL_SHADERS | DDI_CAP_PIXEL_SHADERS_2 | DDI_CAP_VERTEX_SHADERS, false);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 1, 50000);
    GrTransLookAt(GR_TRANS_VIEW, {0, 0, -300}, {0, 1000, 0}, {0, 0, -1});
    const struct
    {
        float bumps, fresnel, specular;
    } techniques[] = {{0, 0, 0}, {1, 0, 0}, {1, 0.5f, 0}, {1, 0.5f, 1}};
    for (const auto& technique : techniques)
    {
        const OwnedWater water = MapWaterImport({}, few);
        look.values[2] = technique.bumps;
        look.values[6] = technique.fresnel;
        look.values[7] = technique.specular;
        std::vector<HGrModel> models;
        for (int i = 0; i < 3; ++i)     // another frame each time
            MapWaterUpdate(*water, {}, 0.1f, {0, -0.6f, 0.8f}, 0xFFFFFFFF, look);
        MapWaterAddToRenderList(*water, {10, 20, -300}, models);
        ASSERT_EQ(models.size(), 1u);
        device.layer.Take();
        GrModelBindCurrentViewMany(models);
        GrDeviceRenderModels(nullptr, models);
        GrDeviceEndFrame(device.device);
        const auto draws = device.layer.Take(DdiOp::DRAW_GEOSET);
        ASSERT_EQ(draws.size(), 1u);
        constexpr int32_t places[] = {0, 1, 2, 3};
        constexpr bool full[4] = {};
        const GrMatrix4x4* transforms =
            device.layer.Callbacks()->modelGetTextureTransforms(draws[0].Draw().model, 4, places, full);
        const auto* numbers = reinterpret_cast<const float*>(transforms);
        EXPECT_TRUE(std::all_of(numbers, numbers + 4 * 16, [](float number) { return std::isfinite(number); }));
    }
}
