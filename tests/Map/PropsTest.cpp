#include "../../tools/Support/MapWriter.h"
#include "Core/TestDevice.h"
#include "Engine/Props/PropsInt.h"
#include "Model/ModelFile.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <limits>

namespace
{
constexpr Rect MAP = {-6144, -6144, 6144, 6144};
constexpr float NO_NUMBER = std::numeric_limits<float>::quiet_NaN();

const MsNames& Names()
{
    static const MsNames names = []
    {
        MsNames list;
        list.Add(u"C:\\house.mdl");
        list.Add(u"C:\\tower.mdl");
        return list;
    }();
    return names;
}

// The full form, as few props need it.
struct FullProps
{
    std::vector<PropFull> props;
    std::vector<PropStoredId> ids;
    PropsHeader header;

    void Add(const Vec3& position, uint8_t flags = 0, float scale = 1)
    {
        props.push_back(
            {.position = position, .up = Vec3{0, 0, -1}, .forward = Vec3{0, 1, 0}, .scale = scale, .flags = flags});
    }
    MapBytes Save() const
    {
        MapBytes bytes = MapJoin(header);
        ByteWriter out(bytes);
        const auto chunk = [&](uint8_t id, const auto& count, const auto& records)
        {
            const size_t start = MsChunkBegin(MsMode::BLOATED, id, 0, out);
            out.Write(count);
            out.WriteList(records);
            MsChunkEnd(MsMode::BLOATED, start, out);
        };
        chunk(PROPS_CHUNK_PROPS, static_cast<uint16_t>(props.size()), props);
        for (const uint8_t id : {PROPS_CHUNK_OBSTACLES, PROPS_CHUNK_PARTS, PROPS_CHUNK_SEGMENTS})
            chunk(id, uint32_t{0}, std::vector<uint8_t>());
        chunk(PROPS_CHUNK_IDS, static_cast<uint16_t>(ids.size()), ids);
        MsChunkBegin(MsMode::BLOATED, MS_CHUNK_END, 0, out);
        return bytes;
    }
    OwnedProps Import() const { return PropsImport(MAP, Save(), Names(), false); }
};

// Models that can't be found are prisms, which will do here.
class Props : public testing::Test
{
protected:
    void Frame(PropSet& set, const Vec3& eye, const Vec3& target, float seconds = 0.1f)
    {
        PropsUpdate(set, eye, target, 10000);
        m_models.clear();
        PropsRender(set, MAP_VIEW_EYE, seconds, ++m_frame, m_models, nullptr);
    }

    const TestRoot m_root;
    const TestDevice m_device;
    std::vector<HGrModel> m_models;
    uint32_t m_frame = 0;
};
}

TEST_F(Props, ExpandAsTheyWereShipped)
{
    PropsHeader newer;
    newer.version = 18;
    const PropCompact plain = {.position = Vec3{100.5f, 200, -7}, .footprint = 1};
    const PropCompact turned = {.model = 1, .turn = 64, .scale = 255, .flags = MAP_PROP_IS_SCENERY};
    const MapBytes compact =
        MapJoin(newer, uint8_t{PROPS_CHUNK_PROPS}, uint16_t{2}, plain, std::array<int16_t, 2>{-3, 7}, turned,
                uint8_t{PROPS_CHUNK_IDS}, uint16_t{1}, PropStoredId{77, 1}, uint8_t{PROPS_CHUNK_TEXTURES}, uint8_t{0},
                uint16_t{1}, PropStoredTexture{0, 1}, MS_CHUNK_END);
    MapBytes full;
    ByteWriter out(full);
    MsProgress progress;
    ASSERT_TRUE(PropsBloat(compact, Names(), progress, out));
    EXPECT_EQ(full[4], 17);
    Vec2 footprint;
    std::memcpy(&footprint, &full[sizeof(PropsHeader) + 5 + 2 + sizeof(PropFull)], sizeof footprint);
    EXPECT_EQ(footprint, (Vec2{97.5f, 207}));

    const OwnedProps set = PropsImport(MAP, full, Names(), true);
    ASSERT_TRUE(set);
    std::vector<PropForSight> props;
    PropsExportForSight(*set, props);
    ASSERT_EQ(props.size(), 2u);
    EXPECT_EQ(props[0].position, (Vec3{100.5f, 200, -7}));
    EXPECT_EQ(props[0].forward, (Vec3{0, 1, 0}));
    EXPECT_EQ(props[0].up, (Vec3{0, 0, -1}));
    EXPECT_EQ(props[0].scale, 1.0f / 128);
    EXPECT_NEAR(props[1].forward.x, 1, 1e-6f) << "a quarter turn clockwise from north is east";
    EXPECT_NEAR(props[1].scale, 1.992218f, 1e-6f);
    EXPECT_EQ(props[1].model, Names().At(1));
    EXPECT_EQ(props[1].id, 77u);
    EXPECT_EQ(props[1].flags, uint32_t{MAP_PROP_IS_SCENERY | MAP_PROP_HAS_ID});
    EXPECT_EQ(set->props[0].texture, Names().At(1));
    EXPECT_EQ(PropsFindById(*set, 77), 1u);
    EXPECT_FALSE(PropsFindById(*set, 78));

    for (size_t size = 0; size < full.size(); ++size)
        EXPECT_FALSE(PropsImport(MAP, std::span(full).first(size), Names(), true)) << size;
    for (size_t size = 0; size < compact.size(); ++size)
        EXPECT_FALSE(PropsBloat(std::span(compact).first(size), Names(), progress, out)) << size;
}

// Nothing of it may reach a check later on.
TEST_F(Props, RefuseWhatMapsCannotHold)
{
    struct Case
    {
        const char* name;
        void (*damage)(FullProps& file);
    };
    constexpr Case CASES[] = {
        {"no model", [](FullProps& file) { file.props[0].model = 2; }},
        {"nowhere",
         [](FullProps& file) {
             file.props[0].position = Vec3{0, NO_NUMBER, 0};
         }},
        {"too far",
         [](FullProps& file) {
             file.props[0].position = Vec3{0, 0, 2'000'000};
         }},
        {"no scale", [](FullProps& file) { file.props[0].scale = 0; }},
        {"endless", [](FullProps& file) { file.props[0].radius = std::numeric_limits<float>::infinity(); }},
        {"no direction",
         [](FullProps& file) {
             file.props[0].up = Vec3{NO_NUMBER, 0, 0};
         }},
        {"id of nothing",
         [](FullProps& file) {
             file.ids.push_back({5, 1});
         }},
        {"version", [](FullProps& file) { file.header.version = 16; }},
    };
    FullProps sound;
    sound.Add({});
    EXPECT_TRUE(sound.Import());
    for (const Case& damaged : CASES)
    {
        FullProps file = sound;
        damaged.damage(file);
        EXPECT_FALSE(file.Import()) << damaged.name;
    }
}

TEST_F(Props, AreSeenOnceWhereverTheyReach)
{
    FullProps file;
    file.Add({0, 0, 0});     // lies on the corner of four cells
    file.Add({5000, 5000, 0}, MAP_PROP_ALWAYS_NEAR);
    file.Add({-6000, -6000, 0});
    const OwnedProps set = file.Import();
    Frame(*set, {100, 100, -50}, {200, 100, -50});
    PropsUpdate(*set, {100, 100, -50}, {200, 100, -50}, 1000);
    const std::vector<Prop*> near = {&set->props[0], &set->props[1]};
    EXPECT_EQ(set->seen[MAP_VIEW_EYE], near);
    EXPECT_EQ(set->seen[MAP_VIEW_WATER], near);

    PropsUpdate(*set, {900'000, 0, 0}, {900'000, 1, 0}, 1000);
    EXPECT_EQ(set->seen[MAP_VIEW_EYE], std::vector<Prop*>{&set->props[1]});
    EXPECT_TRUE(PropsGetModelName(*set, 0)) << "models stay";
}

TEST_F(Props, AreDrawnByTheThousandNearestFirst)
{
    FullProps file;
    for (int i = 0; i < 5000; ++i)
        file.Add({0, 3000, 0});
    file.Add({100, 200, 0});
    file.Add({0, 9000, 0}, MAP_PROP_ALWAYS_NEAR);
    const OwnedProps set = file.Import();
    PropsUpdate(*set, {100, 100, -50}, {200, 100, -50}, 5000);
    for (const std::vector<Prop*>& seen : set->seen)
    {
        EXPECT_EQ(seen.size(), 2048u);
        for (size_t i = 5000; i < set->props.size(); ++i)
            EXPECT_EQ(std::ranges::count(seen, &set->props[i]), 1) << i;
    }
}

// A thousand large houses in one place took a second for each picture.
TEST_F(Props, AreDrawnUpToSoManyTrianglesNearestFirst)
{
    FullProps file;
    for (const float distance : {900.0f, 300.0f, 1200.0f, 600.0f})
        file.Add({0, distance, 0});
    const OwnedProps set = file.Import();
    Frame(*set, {0, 0, -50}, {0, 100, -50});
    for (Prop& prop : set->props)
    {
        EXPECT_GT(prop.triangles, 0u);
        prop.triangles = 500'000;
    }
    set->props[1].triangles = 1'200'000;     // what never fits leaves room for the others
    PropsUpdate(*set, {0, 0, -50}, {0, 100, -50}, 10000);
    const std::vector<Prop*> near = {&set->props[3], &set->props[0]};
    EXPECT_EQ(set->seen[MAP_VIEW_EYE], near);
}

TEST_F(Props, FadeWhileTheyHideThePlayer)
{
    FullProps file;
    file.Add({0, 0, 0});
    const OwnedProps set = file.Import();
    const Prop& prop = set->props[0];
    const auto hide = [&](float seconds) { Frame(*set, {0, -500, -20}, {0, 500, -20}, seconds); };
    const auto clear = [&](float seconds) { Frame(*set, {0, -500, -20}, {500, -500, -20}, seconds); };
    hide(1);
    EXPECT_EQ(prop.fade.opacity, 1);
    hide(0.5f);
    hide(0.1f);
    EXPECT_NEAR(prop.fade.opacity, 0.8f, 1e-5f);
    hide(1);
    EXPECT_NEAR(prop.fade.opacity, 0.2f, 1e-5f);

    clear(0.5f);
    EXPECT_NEAR(prop.fade.opacity, 0.2f, 1e-5f);
    clear(0.1f);
    EXPECT_NEAR(prop.fade.opacity, 0.6f, 1e-5f);
    clear(0.1f);
    EXPECT_EQ(prop.fade.opacity, 1);
    EXPECT_EQ(prop.fade.hold, 1.5f);

    for (int i = 0; i < 2; ++i)     // seen over its top, but only the head
        Frame(*set, {0, -500, -160}, {0, 100, -70}, 2);
    EXPECT_NEAR(prop.fade.opacity, 0.2f, 1e-5f);
    clear(1);
    clear(1);

    const Vec3 beside = {-27, -12, -20};     // so near that the near plane cuts into it
    for (const float seconds : {0.2f, 0.4f})
        Frame(*set, beside, {90, -177, -20}, seconds);
    EXPECT_NEAR(prop.fade.opacity, 0.2f, 1e-5f);
    clear(1);
    clear(1);
    for (int i = 0; i < 2; ++i)     // it is at their back
        Frame(*set, beside, {-227, -12, -20}, 2);
    EXPECT_EQ(prop.fade.opacity, 1);

    struct Look
    {
        const char* what;
        Vec3 eye, target;
    };
    for (const Look& look : {Look{"only a shoulder is hidden", {-332, -375, -40}, {35, -7, -40}},
                             Look{"the near plane cuts into the roof", {0, -20, -82}, {0, 300, -82}}})
    {
        clear(1);
        clear(1);
        for (int i = 0; i < 2; ++i)
            Frame(*set, look.eye, look.target, 2);
        EXPECT_NEAR(prop.fade.opacity, 0.2f, 1e-5f) << look.what;
    }

    FullProps large;
    large.Add({0, 0, 0}, 0, 5);
    const OwnedProps roofs = large.Import();
    Frame(*roofs, {0, -500, -20}, {0, 500, -20}, 0);
    const float above = -5 * roofs->props[0].info->cylinder.top;
    for (const auto& [height, opacity] : {std::pair(60.0f, 1.0f), std::pair(25.0f, 0.2f)})
    {
        const Vec3 eye = {0, -100, above - height};     // it hides nobody
        for (int i = 0; i < 2; ++i)
            Frame(*roofs, eye, eye + Vec3{0, 600, 0}, 2);
        EXPECT_NEAR(roofs->props[0].fade.opacity, opacity, 1e-5f) << "the roof is " << height << " below the eye";
    }

    for (const float below : {0.0f, 24.0f})     // a map says where its own picture is taken, be it nearly there
        Frame(*set, {0, 0, below}, {2.7e-23f, 0, 0});

    PropsSetFadeEnabled(*set, false);
    clear(1);
    clear(1);
    hide(5);
    hide(5);
    EXPECT_EQ(prop.fade.opacity, 1);
}

TEST_F(Props, AreMetWhereTheyStand)
{
    FullProps file;
    file.Add({0, 0, 0}, 0, 2);
    file.Add({0, 1000, 0});
    const OwnedProps set = file.Import();
    const Vec3 north = {0, 1, 0};
    float distance = 2000;
    EXPECT_FALSE(PropsTestModelRay(*set, 0, {0, -500, -20}, north, distance)) << "not seen yet";
    Frame(*set, {0, -500, -20}, {0, 500, -20});

    const float radius = 2 * set->props[0].info->cylinder.radius, top = 2 * set->props[0].info->cylinder.top;
    EXPECT_TRUE(PropsTestCylinder(*set, 0, {0, -500, -20}, north, distance));
    EXPECT_NEAR(distance, 500 - radius, 0.1f);
    distance = 2000;
    EXPECT_FALSE(PropsTestCylinder(*set, 0, {0, -500, -top - 1}, north, distance)) << "passes above";
    EXPECT_FALSE(PropsTestCylinder(*set, 0, {0, -500, 1}, north, distance)) << "passes below";
    EXPECT_FALSE(PropsTestCylinder(*set, 0, {2 * radius, -500, -20}, north, distance));
    EXPECT_TRUE(PropsTestModelRay(*set, 0, {0, -500, -20}, north, distance));
    EXPECT_LT(distance, 500);

    // What the eye has lost can't be hit any more.
    Frame(*set, {900'000, 0, 0}, {900'000, 1, 0});
    distance = 2000;
    EXPECT_FALSE(PropsTestModelRay(*set, 0, {0, -500, -20}, north, distance));
}

// Takes more than half of what a picture has room for.
std::string LargeHouse()
{
    GeometryFile geometry;
    geometry.AddFloor(600'000);
    return ChunkedFile(SkeletonFile(), geometry).Save();
}

// Rays move each vertex, whether a triangle has it or not.
std::string HouseOfVertices(uint32_t floor = 1)
{
    constexpr uint32_t VERTICES = 60'000, SIZE = 24;
    GeometryFile geometry;
    geometry.geosets =
        BytesOf(MdlFileGeoset{0, 0, {3, 3, 3}, VERTICES, 0x5, 1, 1, 0}, std::array<uint16_t, 3>{0, 1, 2});
    Append(geometry.geosets, Bytes(VERTICES * SIZE));
    Append(geometry.geosets, BytesOf(uint32_t{1}, uint32_t{0}));
    geometry.AddFloor(floor);
    return ChunkedFile(SkeletonFile(), geometry).Save();
}

// With the worst files, one picture took minutes, and each click seconds.
TEST_F(Props, AreShownAsLongAsThereIsRoom)
{
    struct Case
    {
        const char* name;
        std::string house;
        size_t fit;
    };
    for (const Case& test : {Case{"collision meshes", LargeHouse(), 1},
                             {"vertices", HouseOfVertices(), 52},
                             {"both", HouseOfVertices(50'000), 14}})
    {
        m_root.Write("house.mdl", test.house);
        FullProps file;
        for (size_t i = 0; i < test.fit + 10; ++i)
            file.Add({0, static_cast<float>(1000 - 10 * i), 0});
        const OwnedProps set = file.Import();
        Frame(*set, {0, 0, -50}, {0, 100, -50});
        EXPECT_EQ(m_models.size(), test.fit) << test.name;
        Frame(*set, {0, 0, -50}, {0, 100, -50});
        EXPECT_EQ(m_models.size(), test.fit) << test.name;
        EXPECT_EQ(set->seen[MAP_VIEW_EYE].front(), &set->props.back()) << test.name << ": the nearest";

        const auto models = [&set]
        {
            std::vector<HModel> made;
            for (const Prop& prop : set->props)
                made.push_back(prop.model.get());
            return made;
        };
        const std::vector<HModel> before = models();
        Frame(*set, {0, 0, -50}, {0, 100, -50});
        EXPECT_EQ(models(), before) << test.name << ": the others aren't made again and again";
    }
}

// Else whoever walks past thousands fills the memory.
TEST_F(Props, KeepSoManyModels)
{
    m_root.Write("house.mdl", LargeHouse());
    FullProps file;
    for (int i = 0; i < 12; ++i)
        file.Add({0, 400.0f * static_cast<float>(i), 0});
    const OwnedProps set = file.Import();
    for (Prop& prop : set->props)
    {
        for (int i = 0; i < 2; ++i)     // the second one knows what they take
            Frame(*set, prop.position, {0, 6000, -50});
        EXPECT_TRUE(prop.model);
        prop.fade.opacity = 0.5f;
        EXPECT_LE(std::ranges::count_if(set->props, [](const Prop& each) { return each.model != nullptr; }), 2);
    }
    EXPECT_EQ(set->props[0].fade.opacity, 1) << "nor does it come back faded";
}

// People who come later would have no models on a map with a thousand lamps.
TEST_F(Props, LeaveRoomForOthersWhenTheyAreOutOfSight)
{
    constexpr int LAMPS = 300;
    GeometryFile lamp;
    lamp.header.lightCount = MDL_LIGHTS_MAX;
    ByteWriter(lamp.lights).WriteList(std::vector<MdlLight>(MDL_LIGHTS_MAX));
    m_root.Write("house.mdl", ChunkedFile(SkeletonFile(), lamp).Save());
    FullProps file;
    for (int i = 0; i < LAMPS; ++i)
        file.Add({0, 10.0f * static_cast<float>(i), 0});
    const OwnedProps set = file.Import();
    Frame(*set, {0, 0, -50}, {0, 100, -50});
    EXPECT_TRUE(ModelIsLoaded(set->props.front().model.get()));
    Frame(*set, {900'000, 0, 0}, {900'000, 1, 0});
    EXPECT_TRUE(ModelIsLoaded(Owned<HModel>(ModelCreate(u"C:\\house.mdl", {}, 0)).get()));
}

// Else the same colour would change nothing when it comes again.
TEST_F(Props, ForgetTheirColourWithTheirTexture)
{
    FullProps full;
    full.Add({0, 0, 0});
    const OwnedProps set = full.Import();
    ASSERT_TRUE(set);
    PropsSetColorAdjust(*set, 0, {.hue = 0.5f});
    EXPECT_TRUE(set->props[0].tint);
    PropsRestoreTexture(*set, 0, 2);
    EXPECT_FALSE(set->props[0].tint);
}

TEST_F(Props, ComeBackToTheirDisplayAfterAllOthers)
{
    FullProps file;
    file.Add({0, 0, 0}, MAP_PROP_NO_OBSTACLE);
    file.Add({0, 50, 0});
    const OwnedProps set = file.Import();
    Frame(*set, {0, -500, -20}, {0, 500, -20});
    const size_t normal = m_models.size();
    for (uint32_t mode = 0; mode < 7; ++mode)
    {
        PropsCycleDisplayMode(*set);
        Frame(*set, {0, -500, -20}, {0, 500, -20});
    }
    EXPECT_EQ(m_models.size(), normal);
    EXPECT_EQ(set->displayMode, 6u);
}
