// What a map costs in each frame, beside the frame itself.

#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrTrans.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"

#include <cmath>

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
    for (int i = 0; i < 300; ++i)
        frame();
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
