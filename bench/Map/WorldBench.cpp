// What a map costs in each frame, beside the frame itself.

#include "../../tests/Map/SightBoxes.h"
#include "../../tests/Map/ZonesFile.h"
#include "../../tests/Support/TestRoot.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrTrans.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"
#include "Support/Content.h"

#include <cmath>
#include <random>

namespace
{
constexpr uint32_t BLOCKS = 16;

void LoadHills()
{
    MsProgress progress;
    OwnedMap map = MapDataCreate({BLOCKS * MAP_BLOCK, BLOCKS * MAP_BLOCK}, progress);
    Terrain& terrain = *map->terrain;
    for (uint32_t y = 0; y < terrain.rows; ++y)
        for (uint32_t x = 0; x < terrain.columns; ++x)
            terrain.heights.At(x, y) = std::round(-900 * (std::sin(float(x) / 17) * std::cos(float(y) / 23) + 1));
    terrain.heights.RepeatEdges();
    TrnFindBounds(terrain);
    MapSetCurrent(std::move(map));
}

void LookFrom(const Vec3& eye)
{
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 1.2f, 30000);
    GrTransLookAt(GR_TRANS_VIEW, eye, eye + Vec3{900, 300, 100}, {0, 0, -1});
}
}

// Ours against a frame at 60 Hz, on one core.
namespace
{
void PrintShare(const char* name, double seconds, double goal)
{
    constexpr double frame = 1.0 / 60;
    PrintFigure(name, seconds * 1e6, frame * 1e6, "us", seconds / frame, goal, Better::LOWER);
}
}

BENCH(Visibility)
{
    const BenchDevice device;
    LoadHills();
    Vec3 eye = {-4000, 0, -2000};
    LookFrom(eye);
    MapVisUpdate(eye, 100);
    const auto look = [&] { MapVisUpdate(eye, 100); };
    PrintNone("what can be seen of a map, allocations", CountAllocations(look, 100), 0, "blocks");

    // Each time from another column, so that all is looked at anew.
    std::vector<double> times;
    for (int round = 0; round < 7; ++round)
        times.push_back(SecondsPerCall<ProcessorClock>(
            [&]
            {
                eye.x = eye.x > 4000 ? -4000 : eye.x + MAP_COLUMN;
                look();
            }));
    PrintShare("what can be seen of a map, of a frame", Median(times), 0.05);
    MapSetCurrent(nullptr);
}

namespace
{
// As behind the loading screen; then the ground has as much time as in play.
template <typename Frame>
void BuildAll(Frame frame)
{
    MapSetTerrainRange(static_cast<uint32_t>(TrnBudget::ALL));
    for (int i = 0; i < 300; ++i)
        frame();
    MapSetTerrainRange(static_cast<uint32_t>(TrnBudget::PLAY));
}
}

BENCH(RunningThroughHills)
{
    const BenchDevice device;
    LoadHills();
    Vec3 eye = {-9000, -3000, -2000};
    std::vector<HGrModel> models;
    const auto frame = [&]
    {
        LookFrom(eye);
        MapUpdate(eye, eye + Vec3{900, 300, 100}, 1.0f / 60);
        models.clear();
        MapRender({}, 1.0f / 60);
        MapRenderLayers(models, nullptr, 1.0f / 60);
    };
    BuildAll([&] { frame(); });
    PrintNone("a map that nobody moves on, allocations", CountAllocations(frame, 100), 0, "blocks");

    constexpr float speed = 300.0f / 60;     // for each frame
    std::vector<double> times;
    for (int i = 0; i < 2000; ++i)
    {
        eye.x += speed;
        times.push_back(SecondsOf(frame));
    }
    PrintShare("running through hills, of a frame", Median(times), 0.2);
    PrintShare("the worst frame of it", std::ranges::max(times), 0.5);
    MapSetCurrent(nullptr);
}

// Along the road from the west to the tower, through wood and village: all that the map does for a frame.
BENCH(RunningThroughTheValley)
{
    const BenchDevice device;
    const Content content;
    Require(MapLoad(FileId{410000}), "loading the valley");
    const Vec2 road[] = {{-3900, -700}, {-2600, -350}, {-1400, -230}, {-600, -50}, {330, 40},
                         {980, 280},    {1700, 345},   {2300, 480},   {2900, 420}, {3270, 560}};
    std::vector<HGrModel> models;
    const auto frame = [&](const Vec2& place, const Vec2& way)
    {
        const Vec3 eye = {place.x, place.y, MapQueryTerrainAltitude(place) - 150},
                   ahead = {900 * way.x, 900 * way.y, 90};
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 1.2f, 50000);
        GrTransLookAt(GR_TRANS_VIEW, eye, eye + ahead, {0, 0, -1});
        const auto start = ThreadClock::now();     // single frames count here, whatever else the machine does
        MapUpdate(eye, eye + ahead, 1.0f / 60);
        models.clear();
        MapRender({}, 1.0f / 60);
        MapRenderLayers(models, nullptr, 1.0f / 60);
        const double seconds = std::chrono::duration<double>(ThreadClock::now() - start).count();
        GrDeviceEndFrame(device.device.get());
        return seconds;
    };
    BuildAll([&] { frame(road[0], {1, 0}); });
    std::vector<double> times;
    for (size_t i = 0; i + 1 < std::size(road); ++i)
    {
        constexpr float speed = 300.0f / 60;
        const Vec2 whole = road[i + 1] - road[i];
        const float length = std::sqrt(Vec2LengthSquared(whole));
        for (float at = 0; at < length; at += speed)
            times.push_back(frame(road[i] + whole * (at / length), whole / length));
    }
    PrintShare("running through the valley, of a frame", Median(times), 0.15);
    PrintShare("the worst frame of the valley", std::ranges::max(times), 0.5);
    MapUnload();
}

// A meadow with a wood all over it. Its trees are prisms, so their models cost little.
BENCH(RunningThroughTheWood)
{
    const BenchDevice device;
    LoadHills();
    Map& map = *MapGetCurrent();
    const Rect& rect = map.params.rect;
    const ZonesFile file = {.plants = {{.radius = 5, .scale = 0.3f, .flags = ZONE_MODEL_CONTOUR},
                                       {.radius = 16, .density = 0.3f, .noise = ZONE_NOISE_MEDIUM},
                                       {.radius = 45, .density = 0.6f, .noise = ZONE_NOISE_MEDIUM},
                                       {.radius = 80, .gap = 60, .density = 0.8f, .noise = ZONE_NOISE_LIGHT}},
                            .zones = {Square(rect)}};
    MapBytes full;
    ByteWriter out(full);
    Require(ZnBloat(rect, file.Save(), out), "expanding zones");
    const OwnedZones zones = ZnImport(rect, full, file.Names());
    Require(zones != nullptr, "reading zones");
    zones->terrain = map.terrain.get();

    Vec3 eye = {-9000, -3000, -2000};
    std::vector<HGrModel> models;
    uint32_t number = 0;
    const auto frame = [&]
    {
        models.clear();
        ZnUpdate(*zones, eye, eye + Vec3{900, 300, 100});
        ZnRender(*zones, MAP_VIEW_EYE, 1.0f / 60, 1, ++number, models);
    };
    for (int i = 0; i < 100; ++i)
    {
        TrnUpdateFrame(*map.terrain, eye, eye, true);
        frame();
    }
    PrintNone("plants around somebody who stands, allocations", CountAllocations(frame, 100), 0, "blocks");

    constexpr float speed = 300.0f / 60;
    std::vector<double> times;
    for (int i = 0; i < 1000; ++i)
    {
        eye.x += speed;
        TrnUpdateFrame(*map.terrain, eye, eye, true);
        const auto start = ThreadClock::now();     // single frames count here, whatever else the machine does
        frame();
        times.push_back(std::chrono::duration<double>(ThreadClock::now() - start).count());
    }
    PrintShare("running through a wood, of a frame", Median(times), 0.15);
    PrintShare("the worst frame of it", std::ranges::max(times), 0.5);
    MapSetCurrent(nullptr);
}

// Beside a loop over all blockers that first compares their bounds.
BENCH(LineOfSight)
{
    const BenchDevice device;
    const TestRoot root;
    root.Write("box.mdl", BoxModel({0}));
    std::mt19937 random(5);
    const auto place = [&random](float reach) { return std::uniform_real_distribution(-reach, reach)(random); };
    std::vector<Box> boxes;
    for (int i = 0; i < 2000; ++i)
        boxes.push_back({.position = {place(6000), place(6000), 0}, .turn = place(3)});
    const OwnedSight all = StImport(ExpandBoxes(boxes));
    std::vector<OwnedSight> single;
    for (const Box& box : boxes)
        single.push_back(StImport(ExpandBoxes({&box, 1})));

    struct Line
    {
        Vec3 from, to;
    };
    std::vector<Line> lines;
    for (int i = 0; i < 200; ++i)
    {
        const Vec3 from = {place(5000), place(5000), -20};
        lines.push_back({from, from + Vec3{place(1500), place(1500), 0}});
    }
    const float reach = std::hypot(HALF_BOX.x, HALF_BOX.y);
    const auto ask = [&](const Line& line) { return StQuerySegment(*all, line.from, line.to, 0, 0); };
    const auto askEach = [&](const Line& line)
    {
        const Rect around = {std::min(line.from.x, line.to.x) - reach, std::min(line.from.y, line.to.y) - reach,
                             std::max(line.from.x, line.to.x) + reach, std::max(line.from.y, line.to.y) + reach};
        float nearest = 1;
        for (size_t i = 0; i < boxes.size(); ++i)
            if (const Vec3& at = boxes[i].position;
                at.x >= around.x0 && at.x <= around.x1 && at.y >= around.y0 && at.y <= around.y1)
                nearest = std::min(nearest, StQuerySegment(*single[i], line.from, line.to, 0, 0));
        return nearest;
    };
    for (const Line& line : lines)
        Require(std::abs(ask(line) - askEach(line)) < 1e-3f, "finding what blocks a line");
    CompareSpeed(
        "line of sight among 2,000 things, beside a loop", 5,
        [&]
        {
            for (const Line& line : lines)
                Keep(ask(line));
        },
        [&]
        {
            for (const Line& line : lines)
                Keep(askEach(line));
        });
}
