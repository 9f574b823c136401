#include "Ground.h"

namespace
{
OwnedPaths Import(std::span<const uint8_t> bytes)
{
    MsProgress progress;
    return PathImport({}, bytes, progress);
}

// Two rooms with a door between them, on two planes.
std::vector<uint8_t> TwoRooms(std::span<const uint16_t> props, bool hasPillars = false)
{
    std::vector<PathPlane> planes(2);
    for (uint16_t i = 0; i < 2; ++i)
    {
        const double left = 100 * i;
        planes[i].AddWall({left, 0}, {left + 100, 0});
        planes[i].AddWall({left, 100}, {left + 100, 100});
        planes[i].AddWall({200.0 * i, 0}, {200.0 * i, 100});
        planes[i].AddDoor({100, 0}, {100, 100}, 5, 1 - i);
        planes[i].AddPoint(left + 10, 10);
        if (hasPillars)
            planes[i].AddRectangle(left + 40, 40, left + 60, 60);
    }
    return WritePaths(planes, props);
}
}

TEST(PathImport, KnowsThePropOfEachPlane)
{
    std::vector<PathPlane> planes(5);
    for (PathPlane& plane : planes)
    {
        plane.AddRectangle(0, 0, 100, 100);
        plane.AddPoint(50, 50);
    }
    constexpr uint16_t props[] = {3, 7, 7, 9, 7};
    const OwnedPaths paths = Import(WritePaths(planes, props));
    ASSERT_TRUE(paths);
    const std::optional<PathPart> parts[] = {std::nullopt, PathPart{7, 0}, PathPart{7, 1}, PathPart{9, 0},
                                             PathPart{7, 0}};
    for (uint32_t plane = 0; plane < std::size(parts); ++plane)
        EXPECT_EQ(PathGetProp(*paths, plane), parts[plane]) << plane;
    EXPECT_EQ(PathGetProp(*paths, 5), std::nullopt);     // as a server may say
    EXPECT_EQ(PathFindPropMap(*paths, {7, 1}), 2u);
    EXPECT_EQ(PathFindPropMap(*paths, {7, 2}), 0u);
    EXPECT_EQ(PathFindPropMap(*paths, {3, 0}), 0u);

    // Maps without switchable props have no list of them.
    const OwnedPaths without = Import(WritePaths(planes));
    ASSERT_TRUE(without);
    EXPECT_EQ(PathGetProp(*without, 1), std::nullopt);
}

TEST(PathImport, SmallGroundMayHaveManyPoints)
{
    std::vector<PathPlane> planes(1);
    planes[0].AddRectangle(0, 0, 100, 100);
    for (uint32_t i = 1; i < 100; ++i)
        planes[0].AddPoint(i, 50);
    EXPECT_TRUE(Import(WritePaths(planes)));
}

TEST(PathImport, ADoorNeedsItsOtherSide)
{
    for (const size_t others : {0, 1, 2})
    {
        SCOPED_TRACE(others);
        std::vector<PathPlane> planes(2);
        planes[0].AddRectangle(0, 0, 100, 100);
        planes[0].AddPoint(50, 50);
        planes[1].AddRectangle(100, 0, 200, 100);
        planes[1].AddPoint(150, 50);
        // The second and the fourth wall of a rectangle stand upright.
        const auto makeDoor = [&](size_t plane, size_t wall)
        {
            planes[plane].walls[wall].portal = static_cast<uint16_t>(planes[plane].portals.size());
            planes[plane].portals.push_back({.otherPlane = static_cast<uint16_t>(1 - plane), .id = 5, .sides = 3});
        };
        makeDoor(0, 1);
        for (size_t i = 0; i < others; ++i)
            makeDoor(1, 3 - 2 * i);

        const OwnedPaths paths = Import(WritePaths(planes));
        ASSERT_EQ(paths != nullptr, others < 2);
        if (!paths)
            continue;
        PathPos points[5];
        const size_t count = PathTraceDirection(*paths, {50, 50}, {1, 0}, 100, PathTraceMode::STOP, points);
        ASSERT_GT(count, 0u);
        EXPECT_NEAR(points[count - 1].x, others ? 150 : 100, 0.1f);
        EXPECT_EQ(PathQueryPath(*paths, {50, 50}, {150, 50, 1}, 1000, points), others ? 2u : 1u);
    }
}

// Whoever makes a map chooses the numbers. If many of them were in one bucket, this would take minutes.
TEST(PathImport, DoorsMayHaveAnyNumbers)
{
    constexpr uint64_t BUCKETS = 351'061;
    std::vector<PathPlane> planes(28);
    for (uint64_t plane = 0; plane < planes.size(); ++plane)
    {
        planes[plane].AddRectangle(0, 0, 100, 100);
        planes[plane].AddPoint(50, 50);
        for (uint64_t id = 0; id <= 0xFFFF; ++id)
            if (const uint64_t other = BUCKETS - (id << 32 | plane << 16) % BUCKETS; other < 0xFFFF)
                planes[plane].portals.push_back(
                    {.otherPlane = static_cast<uint16_t>(other), .id = static_cast<uint16_t>(id)});
    }
    EXPECT_TRUE(Import(WritePaths(planes)));
}

// Ways search it as if it were so.
TEST(PathImport, WhatLiesAlongADoorFollowsEachOther)
{
    std::vector<uint8_t> bytes = TwoRooms({}, true);
    const OwnedPaths paths = Import(bytes);
    ASSERT_TRUE(paths);
    const std::span<const uint32_t> along = paths->set.portals.at(0).trapezoids;
    ASSERT_GT(along.size(), 1u) << "beside the pillar, above and below it";

    std::vector<uint8_t> list;
    ByteWriter out(list);
    MsChunkBegin(MsMode::BLOATED, PATH_MAP_REFERENCES, static_cast<uint32_t>(along.size_bytes()), out);
    out.WriteList(along);
    const auto stored = std::ranges::search(bytes, list);
    ASSERT_FALSE(stored.empty());
    const auto first = stored.end() - static_cast<ptrdiff_t>(along.size_bytes());
    std::swap_ranges(first, first + sizeof(uint32_t), first + sizeof(uint32_t));
    EXPECT_FALSE(Import(bytes));
}

TEST(PathImport, RefusesWhatIsCutOffOrWrong)
{
    constexpr uint16_t props[] = {0, 1};
    const std::vector<uint8_t> good = TwoRooms(props);
    ASSERT_TRUE(Import(good));
    for (size_t length = 0; length < good.size(); ++length)
        EXPECT_FALSE(Import(std::span(good).first(length))) << "cut to " << length;

    // Whatever stands in one place, nobody who asks then gets lost.
    size_t refused = 0;
    for (size_t i = 0; i < good.size(); ++i)
        for (const uint8_t value : {0x00, 0x01, 0x7F, 0x80, 0xFF})
        {
            std::vector<uint8_t> bad = good;
            bad[i] = value;
            const OwnedPaths paths = Import(bad);
            refused += !paths;
            if (!paths)
                continue;
            PathPos points[20];
            for (const uint32_t plane : {0u, 1u})
            {
                const PathPos from = {50, 50, plane}, to = {150, 20, 1 - plane};
                PathQueryPath(*paths, from, to, 10'000, points);
                PathTraceDirection(*paths, from, {0.6f, 0.8f}, 500, PathTraceMode::SLIDE, points);
            }
        }
    EXPECT_GT(refused, good.size());
}
