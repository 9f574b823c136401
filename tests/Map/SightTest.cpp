#include "Engine/Sight/Sight.h"

#include "Core/TestDevice.h"
#include "SightBoxes.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace
{
class Sight : public testing::Test
{
protected:
    void SaveModel(std::initializer_list<uint32_t> kinds) { m_root.Write("box.mdl", BoxModel(kinds)); }
    void SaveHulls(const std::vector<std::vector<GrPlane>>& hulls)
    {
        Bytes chunk = BytesOf(uint32_t{1}, static_cast<uint32_t>(hulls.size()));
        ByteWriter out(chunk);
        for (const std::vector<GrPlane>& sides : hulls)
        {
            out.U32(0);
            out.U32(static_cast<uint32_t>(sides.size()));
            out.WriteList(sides);
        }
        ChunkedFile file;
        file.Add(MDL_OBSTACLES, chunk);
        m_root.Write("box.mdl", file.Save());
    }
    static OwnedSight Build(std::span<const Box> boxes) { return StImport(ExpandBoxes(boxes)); }

    const TestRoot m_root;
    const TestDevice m_device;
};

// By the sides of the box, seen from where it stands.
float EnterBox(const Box& box, const Vec3& from, const Vec3& to)
{
    const Vec3 forward = ForwardOf(box);
    const auto local = [&](const Vec3& point)
    {
        const Vec3 d = (point - box.position) / box.scale;
        return std::array{d.x * forward.y - d.y * forward.x, d.x * forward.x + d.y * forward.y, d.z};
    };
    const auto a = local(from), b = local(to);
    const float half[] = {HALF_BOX.x, HALF_BOX.y, HALF_BOX.z};
    float enters = 0, leaves = 1;
    bool isInside = true;
    for (size_t axis = 0; axis < 3; ++axis)
    {
        isInside &= std::abs(a[axis]) <= half[axis];
        const float way = b[axis] - a[axis];
        const float first = (-half[axis] - a[axis]) / way, last = (half[axis] - a[axis]) / way;
        enters = std::max(enters, std::min(first, last));
        leaves = std::min(leaves, std::max(first, last));
    }
    return isInside || enters >= leaves ? 1 : enters;
}
}

TEST_F(Sight, FindsTheFirstOfManyBoxes)
{
    SaveModel({0});
    std::mt19937 random(5);
    const auto between = [&](float a, float b) { return std::uniform_real_distribution(a, b)(random); };
    std::vector<Box> boxes;
    for (int i = 0; i < 1500; ++i)
        boxes.push_back({.position = {between(-6000, 6000), between(-6000, 6000), between(-50, 50)},
                         .turn = between(0, 6.28f),
                         .scale = between(0.2f, i % 100 ? 2.0f : 40.0f)});
    const OwnedSight sight = Build(boxes);
    ASSERT_TRUE(sight);
    int blocked = 0;
    for (int i = 0; i < 3000; ++i)
    {
        const Vec3 from = {between(-6500, 6500), between(-6500, 6500), between(-90, 90)};
        const float reach = i % 2 ? 300.0f : 9000.0f;
        const Vec3 to = from + Vec3{between(-reach, reach), between(-reach, reach), between(-60, 60)};
        float expected = 1;
        for (const Box& box : boxes)
            expected = std::min(expected, EnterBox(box, from, to));
        EXPECT_NEAR(StQuerySegment(*sight, from, to, 0, 0), expected, 2e-4f) << i;
        blocked += expected < 1;
    }
    EXPECT_GT(blocked, 500);
    EXPECT_LT(blocked, 2500);
}

// Models may have thousands of hulls, and thousands of them stand in one place: then one sees through the last ones.
TEST_F(Sight, PassesSoManySides)
{
    const auto sidesAt = [](float x)
    {
        return std::vector<GrPlane>{{1, 0, 0, -x - 5}, {-1, 0, 0, x - 5}, {0, 1, 0, -5},
                                    {0, -1, 0, -5},    {0, 0, 1, -5},     {0, 0, -1, -5}};
    };
    for (const auto& [hulls, blocks] : {std::pair(1'000, true), {15'000, false}})
    {
        std::vector<std::vector<GrPlane>> beside(static_cast<size_t>(hulls), sidesAt(50));
        beside.push_back(sidesAt(0));
        SaveHulls(beside);
        const Box box;
        EXPECT_EQ(StQuerySegment(*Build({&box, 1}), {0, -100, 0}, {0, 100, 0}, 0, 0) < 1, blocks) << hulls;
    }
}

TEST_F(Sight, DependsOnWhoLooksAndHow)
{
    SaveModel({0});
    constexpr uint32_t GATE = 7;
    const auto look = [](SightSet& sight, float x, uint32_t flags = 0, float radius = 0) {
        return StQuerySegment(sight, {x, -115, 0}, {x, 85, 0}, flags, radius);
    };
    const Box box = {.id = GATE};
    {
        const OwnedSight sight = Build({&box, 1});
        EXPECT_NEAR(look(*sight, 0), 0.5f, 1e-4f);
        EXPECT_EQ(look(*sight, 41), 1);
        EXPECT_NEAR(look(*sight, 41, 0, 5), 0.475f, 1e-4f) << "a thick line touches the box earlier";
        EXPECT_EQ(look(*sight, 46, 0, 5), 1);
        EXPECT_EQ(StQuerySegment(*sight, {0, 0, 0}, {0, 85, 0}, 0, 0), 1) << "one can look out";
        EXPECT_EQ(StQuerySegment(*sight, {0, 0, 0}, {0, 85, 0}, 0, 5), 0);
        EXPECT_EQ(StQuerySegment(*sight, {0, -115, 0}, {0, -16, 0}, 0, 0), 1) << "it ends before";
    }
    {
        const Box large = {.position = {1000, 0, 0}, .scale = 2};
        const OwnedSight sight = Build({&large, 1});
        EXPECT_LT(look(*sight, 1084, 0, 5), 1);
        EXPECT_EQ(look(*sight, 1086, 0, 5), 1) << "a larger model doesn't make the line thicker";
    }
    {
        const Box hidden = {.flags = MAP_PROP_NO_SIGHT_BLOCKER};
        EXPECT_EQ(look(*Build({&hidden, 1}), 0), 1);
    }

    // What blocks by kind and state: only those who look at light things, a gate's first state, its second.
    SaveModel({3});
    EXPECT_EQ(look(*Build({&box, 1}), 0), 1);
    EXPECT_LT(look(*Build({&box, 1}), 0, ST_BLOCKS_A), 1);
    for (const uint32_t state : {1u, 2u})
    {
        SaveModel({state});
        const OwnedSight sight = Build({&box, 1});
        EXPECT_EQ(look(*sight, 0), 1);
        StSetBlockerState(*sight, GATE, state);
        EXPECT_LT(look(*sight, 0), 1);
        StSetBlockerState(*sight, GATE, 3 - state);
        StSetBlockerState(*sight, GATE + 1, state);
        EXPECT_EQ(look(*sight, 0), 1);
    }
}

TEST_F(Sight, WallsInOnePlaceDivideTheMapOnlySoFar)
{
    SaveModel({0});
    const std::vector<Box> walls(200, Box{.position = {0.1f, 0, 0}, .scale = 0.001f});
    const MapBytes full = ExpandBoxes(walls);
    EXPECT_LT(full.size(), 200'000u);
    EXPECT_EQ(full, ExpandBoxes(walls)) << "the same each time";
}

// Else the whole map would be refused when it is read.
TEST_F(Sight, ModelsWithEndlessHullsBlockNothing)
{
    std::string model = BoxModel({0});
    const float side = -HALF_BOX.z, endless = -INFINITY;
    const size_t place = model.rfind(std::string(reinterpret_cast<const char*>(&side), sizeof side));
    ASSERT_NE(place, std::string::npos);
    std::memcpy(&model[place], &endless, sizeof endless);
    m_root.Write("box.mdl", model);
    const Box box;
    const OwnedSight sight = Build({&box, 1});
    ASSERT_TRUE(sight);
    EXPECT_EQ(StQuerySegment(*sight, {0, -115, 0}, {0, 85, 0}, 0, 0), 1);
}

TEST_F(Sight, ModelsOfManyRoundPartsBlockTheView)
{
    std::vector<GrPlane> ball;
    for (int i = 0; i < 27; ++i)
        if (i != 13)
        {
            const Vec3 side = Vec3Normalize({float(i % 3 - 1), float(i / 3 % 3 - 1), float(i / 9 - 1)});
            ball.push_back({side.x, side.y, side.z, -20});
        }
    SaveHulls(std::vector(2000, ball));
    const Box box;
    EXPECT_NEAR(StQuerySegment(*Build({&box, 1}), {0, -115, 0}, {0, 85, 0}, 0, 0), 0.475f, 1e-3f);
}

// Nobody could wait until all of their corners were found, and placed with each of them.
TEST_F(Sight, ModelsWithHundredsOfSidesBlockNothingOnceTheyAreTooMany)
{
    const auto cone = [](int sides)     // each three meet in its tip
    {
        std::vector<GrPlane> planes;
        for (int i = 0; i < sides; ++i)
        {
            const float angle = 6.28f * static_cast<float>(i) / static_cast<float>(sides);
            const Vec3 normal = Vec3Normalize({std::sin(angle), std::cos(angle), 1});
            planes.push_back({normal.x, normal.y, normal.z, 0});
        }
        return planes;
    };
    const auto look = [&](size_t count, int sides)
    {
        SaveHulls(std::vector(count, cone(sides)));
        const Box box;
        return StQuerySegment(*Build({&box, 1}), {0, -115, -50}, {0, 85, -50}, 0, 0);
    };
    EXPECT_NE(look(1, 16), 1);
    EXPECT_EQ(look(100, 200), 1);
    SaveHulls({cone(100)});
    EXPECT_TRUE(Build(std::vector<Box>(60'000)));
}

TEST_F(Sight, DamagedFilesAreRefused)
{
    SaveModel({0});
    std::vector<Box> boxes;
    for (int i = 0; i < 6; ++i)
        boxes.push_back({.position = {500.0f * static_cast<float>(i), 0, 0}});
    const MapBytes full = ExpandBoxes(boxes);
    ASSERT_TRUE(StImport(full));
    for (size_t size = 0; size < full.size(); ++size)
        EXPECT_FALSE(StImport(std::span(full).first(size))) << size;

    // The root comes first, and behind all nodes the first blocker.
    constexpr size_t CHUNK = 5, ROOT = sizeof(MapLayerHeader) + CHUNK;
    uint32_t nodeBytes;
    std::memcpy(&nodeBytes, &full[ROOT - 4], sizeof nodeBytes);
    const size_t blocker = ROOT + nodeBytes + CHUNK, hulls = blocker + boxes.size() * sizeof(SightBlocker) + CHUNK;
    struct Case
    {
        const char* name;
        size_t place;
        uint32_t value;
    };
    uint32_t child;
    std::memcpy(&child, &full[ROOT], sizeof child);
    const Case cases[] = {
        {"a circle", ROOT + child, child},         {"a child outside", ROOT, 0x7FFFFFFF},
        {"a split nowhere", ROOT + 8, 0x7FC00000}, {"too many blockers", ROOT + 12, 0x40000001},
        {"hulls outside", blocker, 0xFFFFFFF0},    {"a blocker nowhere", blocker + 4, 0x7F800000},
        {"too many hulls", hulls, 0x10000000},     {"a hull outside", hulls + 4, 0xFFFFFFFF},
    };
    for (const Case& damage : cases)
    {
        MapBytes damaged = full;
        std::memcpy(&damaged[damage.place], &damage.value, sizeof damage.value);
        EXPECT_FALSE(StImport(damaged)) << damage.name;
    }

    // Both halves of each node are the next one, so there are more ways than anybody can go.
    std::vector<SightNode> nodes(60);
    for (uint32_t i = 0; i + 1 < nodes.size(); ++i)
        nodes[i].children[0] = nodes[i].children[1] = (i + 1) * sizeof(SightNode);
    MapBytes endless = MapJoin(SIGHT_HEADER, uint8_t{SIGHT_CHUNK_NODES},
                               StoredU32(static_cast<uint32_t>(nodes.size() * sizeof(SightNode))));
    ByteWriter out(endless);
    out.WriteList(nodes);
    for (const uint8_t id : {uint8_t{SIGHT_CHUNK_BLOCKERS}, uint8_t{SIGHT_CHUNK_HULLS}, MS_CHUNK_END})
        MsChunkBegin(MsMode::BLOATED, id, 0, out);
    EXPECT_FALSE(StImport(endless));
}
