#include "../../tools/Support/MapWriter.h"
#include "Base/rtl/Polygon.h"
#include "Core/TestDevice.h"
#include "Engine/Zones/ZnInt.h"
#include "Graphics/Core/GrModelInt.h"
#include "Model/MdlMatBuild.h"
#include "Model/ModelFile.h"
#include "Support/TestRoot.h"
#include "Terrain/TerrainFixture.h"
#include "ZonesFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

namespace
{
constexpr float NO_NUMBER = std::numeric_limits<float>::quiet_NaN();

class Zones : public testing::Test
{
protected:
    // The collision of a tree has a tenth of its radius.
    Zones()
    {
        const ModelExtent extents[] = {{MODEL_CYLINDER_BODY, {60, 300, 0}}, {MODEL_CYLINDER_SELECTION, {6, 300, 0}}};
        ChunkedFile file;
        file.Add(MDL_EXTENTS, BytesOf(uint32_t{1}, uint32_t{2}, extents[0], extents[1]));
        m_root.Write("tree.mdl", file.Save());
        ShapeHills(m_terrain);
        for (uint32_t row = 0; row < m_terrain.rows; ++row)
            for (float& height : m_terrain.heights.Row(row))
                height = -std::abs(height) - 20;     // all of it is dry
        TrnFindBounds(m_terrain);
    }

    OwnedZones Import(const ZonesFile& file)
    {
        m_full.clear();
        ByteWriter out(m_full);
        if (!ZnBloat(m_terrain.rect, file.Save(), out))
            return nullptr;
        m_names = file.Names();
        OwnedZones zones = ZnImport(m_terrain.rect, m_full, m_names);
        if (zones)
            zones->terrain = &m_terrain;
        return zones;
    }
    static std::vector<ZnPlacementRecord> PlantsOf(ZoneSet& zones, uint32_t level = 1, bool onlySolid = true)
    {
        std::vector<ZnPlacementRecord> plants;
        ZnEnumPlacements(zones, level, onlySolid, plants);
        return plants;
    }

    const TestRoot m_root;
    const TestDevice m_device;
    Terrain m_terrain{{-6144, -6144, 6144, 6144}, 0};
    MapBytes m_full;
    MsNames m_names;
};
}

TEST(ZnBsp, AgreesWithTheOutline)
{
    // Stars turn back on themselves, so sides are cut.
    for (const uint32_t corners : {3u, 4u, 7u, 40u, 100u})
    {
        std::vector<Vec2> points;
        for (uint32_t i = 0; i < corners; ++i)
        {
            const float angle = -2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(corners);
            const float radius = i % 2 || corners < 5 ? 2000.0f : 700.0f;
            points.push_back({radius * std::cos(angle) + 123, radius * std::sin(angle) - 45});
        }
        const ZoneBsp bsp = ZnBspBuild(points);
        const auto distance = [&](const Vec2& point)
        {
            float nearest = std::numeric_limits<float>::infinity();
            for (size_t i = 0; i < points.size(); ++i)
                nearest =
                    std::min(nearest, MathPointSegmentDistSq2d(point, points[i], points[(i + 1) % points.size()]));
            return std::sqrt(nearest);
        };
        std::mt19937 random(corners);
        std::uniform_real_distribution<float> place(-2200, 2200);
        for (int i = 0; i < 3000; ++i)
        {
            const Vec2 point = {place(random), place(random)}, other = {place(random), place(random)};
            const float toSide = distance(point);
            if (toSide < 0.1f)
                continue;
            const bool isInside = PolygonContainsPoint(point, points);
            EXPECT_EQ(ZnBspContainsPoint(bsp, point), isInside);
            EXPECT_FALSE(ZnBspContainsCircle(bsp, point, toSide + 0.1f));
            // Cut sides reach on through the zone, so circles that they touch are looked at on both sides.
            EXPECT_FALSE(!isInside && ZnBspContainsCircle(bsp, point, toSide - 0.1f));

            const ZoneBspPart part = ZnBspClipSegment(bsp, point, other);
            bool some = false, all = true;
            for (int step = 0; step <= 200; ++step)
            {
                const bool isIn = ZnBspContainsPoint(bsp, point + (other - point) * (static_cast<float>(step) / 200));
                some |= isIn;
                all &= isIn;
            }
            EXPECT_TRUE(part.some || !some);
            EXPECT_TRUE(all || !part.all);
        }
    }
}

TEST_F(Zones, MasksTellWhereAZoneReaches)
{
    const std::vector<Vec2> points = Square({-1000, -1000, 1000, 1000});
    const ZoneMask mask = ZnZoneRasterize(m_terrain.rect, points, ZnBspBuild(points));
    EXPECT_EQ(mask.range, (PartitionRange{-6, -6, 6, 6}));
    EXPECT_EQ(mask.At(-6, 0), ZONE_COVERS_PART);
    EXPECT_EQ(mask.At(-5, 4), ZONE_COVERS_ALL);
    EXPECT_EQ(ZnZoneCoverage(mask, 2, 0, 0), ZONE_COVERS_ALL);
    EXPECT_EQ(ZnZoneCoverage(mask, 2, 2, 0), ZONE_COVERS_PART);
    EXPECT_EQ(ZnZoneCoverage(mask, 2, 3, 0), ZONE_COVERS_NONE);
    EXPECT_EQ(ZnZoneCoverage(mask, 4, 0, 0), ZONE_COVERS_PART);
    EXPECT_EQ(ZnZoneCoverage(mask, 0, 9, 9), ZONE_COVERS_ALL);
}

// Servers and paths know the same trees, so these may never move. They were reckoned by another program.
TEST_F(Zones, TreesStandWhereTheyHaveAlwaysStood)
{
    struct Case
    {
        Plant plant;
        size_t count;
        struct
        {
            float x, y, forward, scale;
        } some[6];
    };
    const Case cases[] = {{{.radius = 45, .density = 0.6f, .noise = ZONE_NOISE_MEDIUM},
                           281,
                           {{-1788.504f, -1879.682f, -0.873f, 0.988f},
                            {-697.637f, -538.723f, -0.784f, 1.056f},
                            {-49.439f, -535.146f, 0.735f, 1.236f},
                            {1466.899f, 273.356f, -0.067f, 0.884f},
                            {1447.237f, 1081.857f, -0.819f, 1.028f},
                            {602.399f, 2292.972f, 1, 1.012f}}},
                          {{.radius = 80, .density = 0.8f, .noise = ZONE_NOISE_LIGHT},
                           99,
                           {{-1921.054f, -1738.320f, 0.938f, 0.984f},
                            {-60.612f, -2398.636f, -0.994f, 0.932f},
                            {2628.418f, -1489.315f, -0.432f, 0.764f},
                            {300.498f, -272.047f, 0.018f, 1.060f},
                            {-76.721f, 2098.874f, 0.299f, 1.076f},
                            {2773.232f, 2950.039f, -0.992f, 1.060f}}}};
    Shape(m_terrain, [](uint32_t, uint32_t) { return -20.0f; });
    for (const auto& [plant, count, some] : cases)
    {
        const OwnedZones zones = Import({.plants = {plant}, .zones = {Square({-7000, -7000, 7000, 7000})}});
        const std::vector<ZnPlacementRecord> all = PlantsOf(*zones);
        EXPECT_EQ(all.size(), count);
        for (const auto& [x, y, forward, scale] : some)
            EXPECT_TRUE(std::ranges::any_of(all,
                                            [&](const ZnPlacementRecord& told)
                                            {
                                                return std::abs(told.position.x - x) < 0.01f &&
                                                       std::abs(told.position.y - y) < 0.01f &&
                                                       std::abs(told.forward.y - forward) < 0.01f &&
                                                       std::abs(told.scale - scale) < 0.001f;
                                            }))
                << x << ' ' << y;
    }
}

// Each place would try millions of kinds.
TEST_F(Zones, OfferSoManyKindsInOnePlace)
{
    ZonesFile file = {.zones = {Square({-1000, -1000, 1000, 1000})}};
    for (const auto& [kinds, grows] : {std::pair(4096, true), {4097, false}})
    {
        file.plants.assign(static_cast<size_t>(kinds), Plant{20});
        const OwnedZones zones = Import(file);
        ASSERT_TRUE(zones);
        EXPECT_EQ(!PlantsOf(*zones).empty(), grows) << kinds;
    }
}

// A forest over all of the largest map held up the way into it, each time.
TEST_F(Zones, TellOfSoManyPlants)
{
    const OwnedZones zones = Import({.plants = {Plant{20}}, .zones = {Square({-1000, -1000, 1000, 1000})}});
    ASSERT_TRUE(zones);
    for (const auto& [before, tells] : {std::pair(size_t{1 << 19} - 1, true), {size_t{1 << 19}, false}})
    {
        std::vector<ZnPlacementRecord> plants(before);
        ZnEnumPlacements(*zones, 1, true, plants);
        EXPECT_EQ(plants.size() > before, tells);
    }
}

// A wood of trees with the largest meshes held up each picture, and filled the memory.
TEST_F(Zones, HaveSoManyModels)
{
    GeometryFile geometry;
    geometry.AddFloor(600'000);     // more than half of what a picture has room for
    m_root.Write("tree.mdl", ChunkedFile(SkeletonFile(), geometry).Save());
    const OwnedZones zones = Import({.plants = {{.radius = 80}}, .zones = {Square({-6000, -6000, 6000, 6000})}});
    std::vector<HGrModel> models;
    for (const Vec3& eye : {Vec3{-5000, -5000, -50}, {5000, 5000, -50}, {-5000, -5000, -50}})
    {
        ZnUpdate(*zones, eye, eye + Vec3{0, 100, 0});
        EXPECT_EQ(zones->content->planted->seen[MAP_VIEW_EYE].size(), 7u);
        models.clear();
        ZnRender(*zones, MAP_VIEW_EYE, 1, 1, 1, models);
        EXPECT_FALSE(models.empty());
        EXPECT_LT(models.size(), 3u) << "one tree, which may be fading";
    }
}

TEST_F(Zones, GrowTheSameForEverybody)
{
    const OwnedZones zones = Import({.plants = {{.radius = 80, .gap = 60, .density = 0.8f, .noise = ZONE_NOISE_LIGHT},
                                                {.radius = 45, .density = 0.6f, .noise = ZONE_NOISE_MEDIUM},
                                                {.radius = 12, .density = 0.3f, .flags = ZONE_MODEL_CONTOUR}},
                                     .zones = {Square({-5000, -4000, 3000, 4500}), Square({0, 0, 5000, 5000})}});
    ASSERT_TRUE(zones);
    const std::vector<ZnPlacementRecord> all = PlantsOf(*zones);
    EXPECT_GT(all.size(), 1000u);

    // Those that are drawn are the same, whatever way the eye has come.
    const Vec3 way[] = {{-5900, 5000, 0}, {5000, 5000, 0}, {4000, -300, 0}, {900, -350, 0}, {850, -350, 0}};
    for (const Vec3& eye : way)
        ZnUpdate(*zones, eye, eye + Vec3{0, 100, 0});
    const ZoneLevels& levels = zones->content->planted->levels;
    size_t drawn = 0;
    for (uint32_t level = 1; level < ZN_LEVELS; ++level)
    {
        const PartitionRange range = levels[level].cells.Range();
        for (int32_t y = range.y0; y < range.y1; ++y)
            for (int32_t x = range.x0; x < range.x1; ++x)
                for (const ZoneInstance& plant : levels[level].cells.Find(x, y)->Plants())
                {
                    ++drawn;
                    const auto told = std::ranges::find(all, plant.position, &ZnPlacementRecord::position);
                    ASSERT_NE(told, all.end()) << level << ' ' << x << ' ' << y;
                    EXPECT_EQ(told->forward, plant.forward);
                    EXPECT_EQ(told->scale, ModelGetScale(plant.model.get()));
                }
    }
    EXPECT_GT(drawn, 500u);
}

TEST_F(Zones, PlantsFollowTheGroundAndKeepApart)
{
    struct Case
    {
        const char* name;
        uint32_t flags;
        float ground;
        uint8_t surface;
        bool grows;
    };
    constexpr Case CASES[] = {
        {"on land", 0, -20, 0, true},
        {"at the shore", 0, -10, 0, false},
        {"under water", 0, 50, 0, false},
        {"reeds", ZONE_MODEL_WATER_ONLY, 50, 0, true},
        {"reeds on land", ZONE_MODEL_WATER_ONLY, -20, 0, false},
        {"lilies", ZONE_MODEL_FLOATS, 50, 0, true},
        {"weed in the deep", ZONE_MODEL_WATER_DEEP, 130, 0, true},
        {"weed near the shore", ZONE_MODEL_WATER_DEEP, 50, 0, false},
        {"anywhere", ZONE_MODEL_UNDERWATER, 50, 0, true},
        {"on a path", 0, -20, 0x02, false},
        {"moss on a path", ZONE_MODEL_OVERRIDE_NO_PROP, -20, 0x02, true},
        {"special plants", ZONE_MODEL_SPECIAL_ONLY, -20, 0x40, true},
        {"special plants elsewhere", ZONE_MODEL_SPECIAL_ONLY, -20, 0, false},
        {"on level ground", ZONE_MODEL_FLAT, -20, 0, true},
        {"only on cliffs", ZONE_MODEL_STEEP, -20, 0, false},
    };
    for (const Case& one : CASES)
    {
        Shape(m_terrain, [&](uint32_t, uint32_t) { return one.ground; });
        m_terrain.surfaces = {one.surface};
        m_terrain.groups = {0};
        const OwnedZones zones = Import({.plants = {{.radius = 25, .noise = ZONE_NOISE_CROP, .flags = one.flags}},
                                         .zones = {Square({-2000, -2000, 2000, 2000})}});
        const std::vector<ZnPlacementRecord> plants = PlantsOf(*zones);
        EXPECT_EQ(!plants.empty(), one.grows) << one.name;
        for (const ZnPlacementRecord& plant : plants)
        {
            EXPECT_EQ(plant.position.z, one.flags == ZONE_MODEL_FLOATS ? 0 : one.ground) << one.name;
            EXPECT_LE(std::max(std::abs(plant.position.x), std::abs(plant.position.y)), 2000);
            EXPECT_EQ(plant.radius, 6 * plant.scale);
        }
    }
}

TEST_F(Zones, OnlyWhatOneBumpsIntoIsSolid)
{
    const OwnedZones zones = Import({.plants = {{.radius = 25},
                                                {.radius = 45, .model = u"C:\\none.mdl"},
                                                {.radius = 80, .flags = ZONE_MODEL_NO_SHADOW}},
                                     .zones = {Square({-2000, -2000, 2000, 2000})}});
    const auto count = [&](bool onlySolid, const char16_t* model) {
        return std::ranges::count(PlantsOf(*zones, 1, onlySolid), MsNameIntern(model).get(), &ZnPlacementRecord::model);
    };
    EXPECT_GT(count(true, u"C:\\tree.mdl"), 0);
    EXPECT_EQ(count(true, u"C:\\none.mdl"), 0);
    EXPECT_GT(count(false, u"C:\\none.mdl"), 0);
    EXPECT_TRUE(std::ranges::all_of(PlantsOf(*zones, 3), [](const ZnPlacementRecord& plant) { return plant.model; }));
    EXPECT_EQ(PlantsOf(*zones, 4, false).size(), 0u) << "those that throw no shadow aren't told";
}

// A tree that fades draws its depth before its colours: what comes later isn't seen through it.
TEST_F(Zones, GrassIsSeenThroughFadedTrees)
{
    const OwnedZones zones = Import({.plants = {{.radius = 5}}, .zones = {Square({-7000, -7000, 7000, 7000})}});
    const Vec3 eye = {10, 20, -200};
    std::vector<HGrModel> models;
    TrnUpdateFrame(m_terrain, eye, eye, true);
    ZnUpdate(*zones, eye, eye + Vec3{0, 100, 0});
    ZnRender(*zones, MAP_VIEW_EYE, 0.1f, 1, 1, models);
    ASSERT_FALSE(models.empty());
    const GrModel* grass = GrIdFromHandle(GR_ID_MODEL, models.front());
    const HGrMaterial depth = ModelMaterialDefaultsGet().depth.get();
    EXPECT_LT(grass->parts[0].drawInfo.sortOrder,
              GrMaterialGetDrawInfo(*HandleGetObject(depth, GR_KEY_MATERIAL)).sortOrder);
}

TEST_F(Zones, GrassIsDrawnInClustersOnGroundThatIsThere)
{
    const OwnedZones zones = Import({.plants = {{.radius = 5}}, .zones = {Square({-7000, -7000, 7000, 7000})}});
    Vec3 eye = {10, 20, -200};
    std::vector<HGrModel> models;
    const auto draw = [&](uint32_t view = MAP_VIEW_EYE)
    {
        ZnUpdate(*zones, eye, eye + Vec3{0, 100, 0});
        models.clear();
        ZnRender(*zones, view, 0.1f, 1, 1, models);
        return models.size();
    };
    EXPECT_EQ(draw(), 0u) << "it has the light of the ground, which isn't there yet";
    TrnUpdateFrame(m_terrain, eye, eye, true);
    const size_t near = draw();     // the eye needn't move for it
    EXPECT_GT(near, 60u);
    const size_t next = draw();
    EXPECT_LE(next, near + 2) << "those far away come little by little";
    for (int frame = 0; frame < 50; ++frame)
        draw();
    const size_t around = draw();
    EXPECT_GT(around, 90u);
    EXPECT_LE(around, 144u);
    const float wind = zones->content->windPhase;
    EXPECT_GT(wind, 0);
    EXPECT_EQ(draw(MAP_VIEW_WATER), around);
    EXPECT_EQ(zones->content->windPhase, wind) << "water in sight makes it no faster";

    // Far ones fade, and those that are left behind go.
    const auto fading = [&]
    {
        size_t count = 0;
        zones->content->planted->clusters.ForEach([&](const ZoneCluster& cluster, int32_t, int32_t)
                                                  { count += cluster.model && cluster.opacity < 255; });
        return count;
    };
    EXPECT_GT(fading(), 20u);
    eye = {5900, 5900, -200};
    TrnUpdateFrame(m_terrain, eye, eye, true);
    EXPECT_LT(draw(), around / 2) << "the map ends there";
    EXPECT_GT(models.size(), 10u);
}

// Also where the line of sight passes beside the trunk.
TEST_F(Zones, TreesFadeWhereTheirCrownsHideThePlayer)
{
    constexpr float TRUNK = 20, BESIDE = 26;
    const OwnedZones zones = Import(
        {.plants = {{.radius = TRUNK, .noise = ZONE_NOISE_CROP}}, .zones = {Square({-2000, -2000, 2000, 2000})}});
    std::vector<HGrModel> models;
    const auto look = [&](const Vec3& eye, const Vec3& target)
    {
        ZnUpdate(*zones, eye, target);
        models.clear();
        ZnRender(*zones, MAP_VIEW_EYE, 1, 1, 1, models);
    };
    look({0, 0, -40}, {0, 100, -40});
    const ZoneInstance& tree = *zones->content->planted->seen[MAP_VIEW_EYE].front();
    float least = 1;
    for (float angle = 0; angle < 3; angle += 0.2f)     // the crown has corners
    {
        const Vec3 aside = {std::cos(angle), std::sin(angle), 0}, across = Vec3{-aside.y, aside.x, 0} * 200;
        const Vec3 beside = tree.position + aside * BESIDE + Vec3{0, 0, -30};
        for (int second = 0; second < 4; ++second)
            look(beside - across, beside + across);
        least = std::min(least, tree.fade.opacity);
    }
    EXPECT_NEAR(least, 0.2f, 1e-5f);
}

TEST_F(Zones, DamagedFilesAreRefused)
{
    const ZonesFile sound = {.plants = {{.radius = 80}, {.radius = 5}}, .zones = {Square({-900, -900, 900, 900})}};
    ASSERT_TRUE(Import(sound));
    const MapBytes compact = sound.Save(), full = m_full;
    for (size_t size = 0; size < compact.size(); ++size)
    {
        MapBytes rest;
        ByteWriter out(rest);
        EXPECT_FALSE(ZnBloat(m_terrain.rect, std::span(compact).first(size), out)) << size;
    }
    for (size_t size = 0; size < full.size(); ++size)
        EXPECT_FALSE(ZnImport(m_terrain.rect, std::span(full).first(size), sound.Names())) << size;
    EXPECT_FALSE(ZnImport(m_terrain.rect, full, {})) << "names are missing";

    struct Case
    {
        const char* name;
        void (*damage)(ZonesFile& file);
        bool isRefused = true;
    };
    const Case cases[] = {
        {"a radius", [](ZonesFile& file) { file.plants[0].radius = NO_NUMBER; }},
        {"a tree as wide as the map", [](ZonesFile& file) { file.plants[0].radius = 10'000; }},
        {"a gap", [](ZonesFile& file) { file.plants[0].gap = -1; }},
        {"a density", [](ZonesFile& file) { file.plants[0].density = std::numeric_limits<float>::infinity(); }},
        {"a scale", [](ZonesFile& file) { file.plants[0].scale = 0.6f; }},
        {"a noise", [](ZonesFile& file) { file.plants[0].noise = 5; }},
        {"a count", [](ZonesFile& file) { file.entries = 0x40000000; }},
        {"a cluster", [](ZonesFile& file) { file.clusterName = 2; }},
        {"a hundred thousand zones on top of each other",
         [](ZonesFile& file) {
             file.zones.assign(100'000, Square({-6000, -6000, 6000, 6000}));
         }},
        {"as many small ones",
         [](ZonesFile& file) {
             file.zones.assign(100'000, Square({0, 0, 90, 90}));
         }},
        {"a thousand with many corners",
         [](ZonesFile& file)
         {
             std::vector<Vec2> corners;
             while (corners.size() < 100)
                 for (const Vec2& corner : Square({-6000, -6000, 6000, 6000}))
                     corners.push_back(corner);
             file.zones.assign(1000, corners);
         }},
        {"twenty thousand definitions", [](ZonesFile& file) { file.others = 20'000; }},
        // Zones that are wrong grow nothing, and the others do.
        {"a line", [](ZonesFile& file) { file.zones[0].resize(2); }, false},
        {"too many corners", [](ZonesFile& file) { file.zones[0].resize(101); }, false},
        {"a corner nowhere", [](ZonesFile& file) { file.zones[0][1].x = NO_NUMBER; }, false},
        {"outside",
         [](ZonesFile& file) {
             file.zones[0] = Square({9000, 9000, 9900, 9900});
         },
         false},
        {"no definition", [](ZonesFile& file) { file.definition = 2; }, false},
    };
    for (const Case& one : cases)
    {
        ZonesFile file = sound;
        one.damage(file);
        const OwnedZones zones = Import(file);
        EXPECT_EQ(!zones, one.isRefused) << one.name;
        EXPECT_TRUE(!zones || PlantsOf(*zones, 1, false).empty()) << one.name;
    }
}

TEST_F(Zones, MasksOutsideTheirAreaGrowNothing)
{
    ASSERT_TRUE(Import({.plants = {{.radius = 25}}, .zones = {Square({-900, -900, 900, 900})}}));
    const auto corner = std::ranges::search(m_full, std::array<uint8_t, 5>{0xFB, 0xFF, 0xFF, 0xFF, 0xFB});     // -5, -5
    ASSERT_FALSE(corner.empty());
    const auto right = static_cast<size_t>(corner.begin() - m_full.begin()) + 8;
    MsNames names;
    names.Add(u"C:\\tree.mdl");
    for (const int32_t x1 : {-5, 1000, 8, 0x7FFFFFF0})
    {
        MapBytes damaged = m_full;
        std::memcpy(&damaged[right], &x1, sizeof x1);
        const OwnedZones zones = ZnImport(m_terrain.rect, damaged, names);
        ASSERT_TRUE(zones);
        zones->terrain = &m_terrain;
        EXPECT_TRUE(PlantsOf(*zones).empty()) << x1;
    }
}

TEST(ZnAtlas, HoldsAllTexturesSideBySide)
{
    const ZoneAtlas two = ZnAtlasPack(std::array<ImgSize, 2>{{{32, 16}, {32, 32}}});
    EXPECT_EQ(two.size, (ImgSize{64, 32}));
    EXPECT_EQ(ZnAtlasPack(std::array<ImgSize, 1>{{{600, 600}}}).size, (ImgSize{16, 8})) << "counts as the smallest";
    EXPECT_EQ(ZnAtlasPack(std::vector<ImgSize>(17, {512, 512})).size, (ImgSize{2048, 2048}));

    std::mt19937 random(3);
    for (int run = 0; run < 50; ++run)
    {
        std::vector<ImgSize> sizes(1 + random() % 30);
        for (ImgSize& size : sizes)
            size = ZnTextureSize(random() % 11);
        const ZoneAtlas atlas = ZnAtlasPack(sizes);
        std::vector<bool> taken(size_t{atlas.size.width} * atlas.size.height / 64);
        for (size_t i = 0; i < sizes.size(); ++i)
        {
            ASSERT_LE(atlas.places[i].x + sizes[i].width, atlas.size.width);
            ASSERT_LE(atlas.places[i].y + sizes[i].height, atlas.size.height);
            for (uint32_t y = 0; y < sizes[i].height; y += 8)
                for (uint32_t x = 0; x < sizes[i].width; x += 8)
                {
                    const size_t cell =
                        size_t{atlas.places[i].y + y} / 8 * (atlas.size.width / 8) + (atlas.places[i].x + x) / 8;
                    EXPECT_FALSE(taken[cell]);
                    taken[cell] = true;
                }
        }
    }
}
