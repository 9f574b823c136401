#include "Fuzz/Fuzz.h"

#include "Engine/Path/PathInt.h"

// Whatever path maps a file may hold: they are refused, or one can ask for anything on them.
void FuzzOne(std::span<const uint8_t> input)
{
    MsProgress progress;
    const OwnedPaths paths = PathImport({}, input, progress);
    if (!paths)
        return;
    constexpr Rect map = {-3072, -3072, 3072, 3072};
    constexpr Vec2 places[] = {{0, 0}, {50, 50}, {150, 20}, {-400, 300}, {1000, -1000}};
    PathPos points[20];
    for (uint32_t plane = 0; plane < 3; ++plane)
        for (const Vec2& place : places)
        {
            const PathPos from = {place.x, place.y, plane};
            for (const Vec2& other : places)
            {
                PathQueryPath(*paths, from, {other.x, other.y, plane ^ 1}, 5000, points);
                PathTraceDirection(*paths, from, {0.6f, 0.8f}, other.x, PathTraceMode::SLIDE, points);
                PathTraceDirection(*paths, from, {-0.6f, 0.8f}, other.x, PathTraceMode::STOP, points);
                PathQueryObstacle(*paths, map, from, other, 12, map);
            }
            PathContainsPoint(*paths, map, from);
        }
    PathGetWalkGrid(*paths, map);
}
