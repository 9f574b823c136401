#include "Engine/PathEngine/PathEngine.h"
#include "../../tools/Support/MapWriter.h"
#include "Core/TestDevice.h"
#include "Engine/Map/Map.h"
#include "Engine/PathEngine/PeLibrary.h"
#include "Win/Library.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

namespace
{
// A square from -100 to 100 on a slope, with a wall at x = 50 that one can't pass to the east.
struct Wall final : PeObstacle
{
    void Release() override { ++released; }
    void GetLine(PeLine& line) const override { line = {50, -100, 50, 100}; }
    uint32_t released = 0;
};
struct Way final : PePath
{
    void Release() override { ++released; }
    uint32_t Size() const override { return static_cast<uint32_t>(positions.size()); }
    const PePosition* Positions() const override { return positions.data(); }
    std::vector<PePosition> positions;
    uint32_t released = 0;
};
struct Square final : PeMesh
{
    void PositionForPoint(PePosition& position, const PePoint& point) const override
    {
        const bool isInside = std::abs(point.x) <= 100 && std::abs(point.y) <= 100 && point.z == 50000;
        position = {point.x, point.y, isInside ? 1 : -1};
    }
    float HeightAtPosition(const PePosition& position) const override { return static_cast<float>(position.x) / 2; }
    void PrepareForCollision(const PeShape*, const void*) override { calls += 'c'; }
    void PrepareForPaths(const PeShape*, const void*) override { calls += 'p'; }
    PeObstacle* FirstObstacle(const PeShape*, const void*, const PePosition& from, int32_t x, int32_t,
                              int32_t&) const override
    {
        return from.x <= 50 && x > 50 ? &wall : nullptr;
    }
    PePath* ShortestPath(const PeShape*, const void*, const PePosition& from, const PePosition& to) const override
    {
        way.positions = {from, {0, 0, 1}, to};
        return &way;
    }
    PePath* SmoothedPath(const PeShape*, const PePath* path, uint32_t, uint32_t, uint32_t, uint32_t, float,
                         float) const override
    {
        smooth.positions = {path->Positions()[0], path->Positions()[2]};
        return &smooth;
    }
    std::string calls;
    mutable Wall wall;
    mutable Way way, smooth;
};
struct Library final : PeRoot
{
    const PeShape* MakeShape(uint32_t corners, const int32_t*) override
    {
        shapeCorners = corners;
        return nullptr;
    }
    PeMesh* LoadMesh(const char* format, const void*, uint32_t size, const void*) override
    {
        return size == 3 && std::string_view(format) == "tok" ? &mesh : nullptr;
    }
    void ReleaseAll() override { ++released; }
    Square mesh;
    uint32_t shapeCorners = 0, released = 0;
};
Library* s_library = nullptr;

class PathEngine : public testing::Test
{
protected:
    PathEngine()
    {
        s_library = &m_library;
        const auto enter = +[](PeErrorHandler* errors) -> PeRoot*
        {
            errors->Handle(u"NonFatal", u"just to say", nullptr);
            return s_library;
        };
        m_functions[0] = {"", reinterpret_cast<FARPROC>(enter)};
        WinProvideLibrary(PE_LIBRARY, m_functions);
    }
    ~PathEngine() override { WinProvideLibrary(PE_LIBRARY, {}); }

    Library m_library;
    std::array<WinFunction, 1> m_functions;
    static constexpr std::array<uint8_t, 3> MESH = {1, 2, 3};
};
}

TEST_F(PathEngine, AnswersForAMesh)
{
    EXPECT_FALSE(PeIsLoaded(*PeImport({})));
    EXPECT_FALSE(PeImport(std::span(MESH).first(2))) << "the library can't read it";
    {
        const OwnedPathEngine bridge = PeImport(MESH);
        ASSERT_TRUE(bridge);
        EXPECT_TRUE(PeIsLoaded(*bridge));
        EXPECT_EQ(m_library.mesh.calls, "cp");
        EXPECT_EQ(PeQueryAltitude(*bridge, {19.7f, 3}), -10);
        EXPECT_FALSE(PeQueryAltitude(*bridge, {200, 3}));

        std::array<PathPos, 8> points;
        EXPECT_EQ(PeQueryPath(*bridge, {-50, 0}, {50, 0}, false, points), 3u);
        EXPECT_EQ(PeQueryPath(*bridge, {-50, 0}, {50, 0}, false, std::span(points).first(2)), 2u);
        EXPECT_EQ(PeQueryPath(*bridge, {-50, 0}, {50, 0}, true, points), 2u);
        EXPECT_EQ(points[1].Point(), (Vec2{50, 0}));
        EXPECT_EQ(PeQueryPath(*bridge, {-50, 0}, {500, 0}, true, points), 0u);
        EXPECT_EQ(m_library.mesh.way.released, 3u);
        EXPECT_EQ(m_library.mesh.smooth.released, 1u);
        m_library.released = 0;
    }
    EXPECT_EQ(m_library.released, 1u);
}

TEST_F(PathEngine, SlidesAlongWalls)
{
    const OwnedPathEngine bridge = PeImport(MESH);
    std::array<PathPos, 8> points;
    EXPECT_EQ(PeTraceDirection(*bridge, {0, 0}, {20, 10}, false, points), 1u);
    EXPECT_EQ(points[0].Point(), (Vec2{20, 10}));
    EXPECT_EQ(PeTraceDirection(*bridge, {0, 0}, {80, 40}, true, points), 1u);
    EXPECT_EQ(points[0].Point(), (Vec2{50, 25}));
    EXPECT_EQ(PeTraceDirection(*bridge, {0, 0}, {80, 40}, false, points), 2u);
    EXPECT_EQ(points[1].Point(), (Vec2{50, 65}));
    EXPECT_EQ(PeTraceDirection(*bridge, {0, 500}, {80, 40}, false, points), 0u);
    EXPECT_EQ(m_library.mesh.wall.released, 2u);
}

// What is shipped for the library stays as it is when the map is expanded.
TEST_F(PathEngine, TakesThePlaceOfPathMaps)
{
    TestDevice device;
    const MapBytes compact =
        MapFileMaker(MsMode::STRIPPED).Put(MapKindId::PATH_ENGINE, {MESH.begin(), MESH.end()}).Save();
    MsProgress progress, again;
    Array<uint8_t> expanded;
    ASSERT_TRUE(MapDataBloat(FileId{410000}, compact, progress, expanded));
    MapSetCurrent(MapDataRead(FileId{410000}, expanded, again));
    ASSERT_TRUE(MapIsLoaded());

    EXPECT_EQ(MapGetAltitude({20, 3}), -10);
    EXPECT_EQ(MapGetAltitude({200, 3}), 0) << "beside the mesh";
    std::array<PathPos, 8> points;
    EXPECT_EQ(MapQueryPath({-50, 0}, {50, 0}, 1000, points), 2u);
    EXPECT_EQ(MapQueryPathDirection({0, 0}, {80, 40}, true, points), 1u);
    EXPECT_EQ(points[0].Point(), (Vec2{50, 25}));
    MapSetCurrent(nullptr);
}

TEST_F(PathEngine, WithoutItsEntryItIsntThere)
{
    WinProvideLibrary(PE_LIBRARY, {});
    const WinFunction other[] = {{"other", nullptr}};
    WinProvideLibrary(PE_LIBRARY, other);
    EXPECT_FALSE(PeIsLoaded(*PeImport(MESH)));
}

TEST(PathEngineMissing, LeavesTheMapToItself)
{
    constexpr std::array<uint8_t, 3> mesh = {1, 2, 3};
    const OwnedPathEngine bridge = PeImport(mesh);
    ASSERT_TRUE(bridge);
    EXPECT_FALSE(PeIsLoaded(*bridge));
}
