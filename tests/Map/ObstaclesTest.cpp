// What of props and of a map's own lines can't be walked through.
#include "../../tools/Support/MapWriter.h"
#include "Engine/Props/PropsInt.h"
#include "Model/ModelFile.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
constexpr uint8_t END = MODEL_OUTLINE_END;

class Obstacles : public testing::Test
{
protected:
    static constexpr const char16_t* HOUSE = u"C:\\house.mdl";

    void SaveHouse(const std::vector<ModelOutlinePoint>& outline, const std::vector<ModelExtent>& extents = {})
    {
        const auto chunk = [](uint32_t version, const auto& records)
        {
            Bytes bytes = BytesOf(version, static_cast<uint32_t>(records.size()));
            ByteWriter(bytes).WriteList(records);
            return bytes;
        };
        ChunkedFile file;
        file.Add(MDL_OUTLINE, chunk(2, outline));
        file.Add(MDL_EXTENTS, chunk(1, extents));
        m_root.Write("house.mdl", file.Save());
    }
    static PropExpanded HouseAt(const Vec3& position, const Vec3& forward = {0, 1, 0}, uint8_t flags = 0)
    {
        return {.stored = {.position = position, .forward = forward, .flags = flags}, .model = HOUSE};
    }
    static PropObstacles Derive(std::vector<PropExpanded> props)
    {
        PropObstacles obstacles;
        MsProgress progress;
        PropObstaclesDerive(props, progress, obstacles);
        return obstacles;
    }

    const TestRoot m_root;
};

std::string Shown(std::span<const PathSourceVertex> vertices)
{
    std::string text;
    char line[100];
    for (const PathSourceVertex& v : vertices)
    {
        snprintf(line, sizeof line, "%g,%g,%g plane %u flags %x portal %u to %u\n", v.position.x, v.position.y,
                 v.position.z, v.plane, v.flags, v.portal, v.otherPlane);
        text += line;
    }
    return text;
}
}

TEST_F(Obstacles, PartsAndLinksCountOnFromPropToProp)
{
    SaveHouse({{0, 0, 0, 0, {0, 10, 1}},
               {0, 0, 1, 2, {50, 0, 0}},
               {0, END, 0, 0, {90, 50, 0}},
               {1, 0, 0, 0, {0, 0, -40}},
               {2, END, 1, 0, {10, 0, -40}}},
              {{MODEL_CYLINDER_SELECTION, {7}}, {MODEL_CYLINDER_BODY, {30}}, {MODEL_CYLINDER_FOCUS, {9}}});
    std::vector<PropExpanded> props = {HouseAt({100, 200, -5}), HouseAt({0, 0, 0}, {}, MAP_PROP_NO_OBSTACLE),
                                       HouseAt({0, 0, 0}, {1, 0, 0})};
    props[1].footprint = {{1, 2}, {3, 4}};
    props[2].stored.scale = 2;
    PropObstacles obstacles;
    MsProgress progress;
    PropObstaclesDerive(props, progress, obstacles);
    EXPECT_EQ(Shown(obstacles.outlines), "100,210,-4 plane 0 flags 0 portal 0 to 0\n"
                                         "150,200,-5 plane 0 flags 4 portal 1 to 2\n"
                                         "190,250,-5 plane 0 flags 2 portal 0 to 0\n"
                                         "1,2,0 plane 0 flags 0 portal 0 to 0\n"
                                         "3,4,0 plane 0 flags 2 portal 0 to 0\n"
                                         "20,0,2 plane 0 flags 0 portal 0 to 0\n"
                                         "0,-100,0 plane 0 flags 4 portal 2 to 4\n"
                                         "100,-180,0 plane 0 flags 2 portal 0 to 0\n"
                                         "100,200,-45 plane 1 flags 0 portal 0 to 0\n"
                                         "110,200,-45 plane 2 flags 6 portal 1 to 0\n"
                                         "0,0,-80 plane 3 flags 0 portal 0 to 0\n"
                                         "0,-20,-80 plane 4 flags 6 portal 2 to 0\n");
    EXPECT_EQ(obstacles.parts, (std::vector<uint16_t>{0, 0, 0, 2, 2}));
    EXPECT_EQ(obstacles.segments, (std::vector<Vec2>{{150, 200}, {190, 250}, {0, -100}, {100, -180}}));
    EXPECT_EQ(props[2].stored.radius, 60);
    EXPECT_EQ(progress.Done(), 1);
}

TEST_F(Obstacles, ThousandsOfHousesWithThousandsOfCornersAreNoMap)
{
    std::vector<ModelOutlinePoint> outline;
    for (int i = 0; i < 5000; ++i)
        outline.push_back({.position = {10.0f * static_cast<float>(i), i % 2 ? 50.0f : 0.0f, 0}});
    SaveHouse(outline);
    EXPECT_LT(Derive(std::vector(500, HouseAt({}))).outlines.size(), 1'100'000u);
}

// Each is read, and kept until the end, even if nobody needs it.
TEST_F(Obstacles, OneLongOutlineByManyNamesIsNoMap)
{
    SaveHouse(std::vector<ModelOutlinePoint>(300'000));
    std::vector<std::u16string> names = {u"C:\\house.mdl"};
    while (names.size() < 10)
        names.push_back(std::u16string(names.back()).insert(2, u"\\."));
    std::vector<PropExpanded> props;
    for (const std::u16string& name : names)
        props.push_back({.stored = {.flags = MAP_PROP_NO_OBSTACLE}, .model = name.c_str()});
    PropObstacles obstacles;
    MsProgress progress;
    EXPECT_TRUE(PropObstaclesDerive(std::span(props).first(1), progress, obstacles));
    EXPECT_FALSE(PropObstaclesDerive(props, progress, obstacles));
}

TEST_F(Obstacles, OutlinesHaveNoNeedlessPoints)
{
    struct Case
    {
        const char* name;
        std::vector<ModelOutlinePoint> outline;
        const char* corners;
    };
    const Case cases[] = {
        {"a straight wall",
         {{.position = {0, 0, 0}}, {.position = {50, 1.9f, 0}}, {.position = {100, 0, 0}}},
         "0 100 "},
        {"a bent one", {{.position = {0, 0, 0}}, {.position = {50, 2, 0}}, {.position = {100, 0, 0}}}, "0 50 100 "},
        {"a part that can be switched",
         {{.position = {0, 0, 0}}, {.part = 1, .position = {50, 0, 0}}, {.position = {100, 0, 0}}},
         "0 100 50 "},
        {"two runs",
         {{.position = {0, 0, 0}}, {.flags = END, .position = {50, 0, 0}}, {.position = {100, 0, 0}}},
         "0 50. 100 "},
        {"points that fall together",
         {{.position = {0, 9, 0}}, {.position = {50, 0, 0}}, {.position = {50.2f, 0, 0}}, {.position = {90, 9, 0}}},
         "0 50 90 "},
        {"an end that falls on the point before",
         {{.position = {0, 0, 0}},
          {.position = {50, 9, 0}},
          {.flags = END, .position = {50.2f, 9, 0}},
          {.position = {90, 0, 0}}},
         "0 50. 90 "},
        {"a new run where the last one ended",
         {{.flags = END, .position = {50, 0, 0}}, {.position = {50, 0, 0}}, {.position = {90, 0, 0}}},
         "50. 50 90 "},
        {"a point beyond all bounds", {{.position = {0, 0, 0}}, {.position = {1e9f, 0, 0}}}, ""},
    };
    for (const Case& one : cases)
    {
        SaveHouse(one.outline);
        std::string corners;
        for (const PropObstacle& corner : Derive({HouseAt({})}).outlines)
            corners += std::to_string(int(corner.position.x)) + (corner.flags & PATH_SOURCE_LAST ? ". " : " ");
        EXPECT_EQ(corners, one.corners) << one.name;
    }
}

TEST(Coll, MarksArePassagesToTheNextPoint)
{
    const auto point = [](int32_t x, uint8_t marks) { return CollStoredPoint{x, -x, marks}; };
    const MapBytes bytes = MapJoin(CollHeader{.lines = 2, .points = 4}, uint8_t{3}, point(1, 0), point(2, 1),
                                   point(3, 3), uint8_t{1}, point(4, 2));
    const OwnedColl lines = CollImport(bytes, true);
    ASSERT_TRUE(lines);
    std::vector<PathSourceVertex> vertices;
    std::vector<Vec2> connections;
    CollExportObstacles(*lines, vertices, connections);
    EXPECT_EQ(Shown(vertices), "1,-1,0 plane 0 flags 0 portal 0 to 0\n"
                               "2,-2,0 plane 0 flags c portal 32768 to 0\n"
                               "3,-3,0 plane 0 flags 1e portal 32769 to 0\n"
                               "4,-4,0 plane 0 flags 16 portal 32770 to 0\n");
    EXPECT_EQ(connections, (std::vector<Vec2>{{2, -2}, {3, -3}, {3, -3}, {4, -4}, {4, -4}}));

    for (size_t size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(CollImport(std::span(bytes).first(size), true)) << size;
    EXPECT_FALSE(CollImport(MapJoin(CollHeader{.lines = 1, .points = 0}, uint8_t{1}, point(1, 0)), true));
    EXPECT_TRUE(CollImport({}, false)) << "only who builds paths looks at it";
}
