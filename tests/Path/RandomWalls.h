// Walls at random, within a fence around (-1000, -1000) to (1000, 1000).
#pragma once

#include "Engine/Path/PathBuild.h"

#include <random>

enum class WallKind
{
    RECTANGLES,     // that cross each other
    LATTICE,        // between points 96 apart, so many lie on others or meet at their ends
    LINES,
    COUNT
};

inline std::vector<PathBuildSegment> RandomWalls(WallKind kind, size_t count, uint32_t seed)
{
    constexpr double HALF = 1000;
    std::vector<PathBuildSegment> walls;
    const auto addRectangle = [&](double x0, double y0, double x1, double y1)
    {
        const PathVertex corners[] = {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
        for (size_t i = 0; i < 4; ++i)
            walls.push_back(PathBuildSegment::Between(corners[i], corners[(i + 1) % 4]));
    };
    addRectangle(-HALF, -HALF, HALF, HALF);

    std::mt19937 random(seed);
    const auto below = [&](uint32_t end) { return static_cast<int32_t>(random() % end); };
    while (walls.size() < count + 4)
    {
        // Whole numbers and halves: exact as floats, and often at the same height.
        const auto place = [&] { return (below(3800) - 1900) * 0.5; };
        const auto node = [&] { return (below(21) - 10) * 96.0; };
        if (kind == WallKind::RECTANGLES)
        {
            const double x = place(), y = place();
            addRectangle(x, y, std::min(x + 10 + below(400), HALF - 1), std::min(y + 10 + below(400), HALF - 1));
            continue;
        }
        const auto end = [&] {
            return kind == WallKind::LATTICE ? PathVertex{node(), node()} : PathVertex{place(), place()};
        };
        const PathVertex a = end(), b = end();
        if (a != b)
            walls.push_back(PathBuildSegment::Between(a, b));
    }
    return walls;
}
