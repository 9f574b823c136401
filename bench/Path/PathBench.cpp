#include "../../tools/Support/PathWriter.h"
#include "Engine/Path/PathInt.h"
#include "Mesh.h"
#include "Support/Allocations.h"

#include <random>

namespace
{
constexpr float HALF = 6000;
constexpr size_t PLACES = 10'000;

// Open ground with many short walls.
struct World
{
    explicit World(size_t wallCount)
    {
        std::mt19937 random(7);
        const auto between = [&](double low, double high)
        { return std::uniform_real_distribution<double>(low, high)(random); };
        ground.AddRectangle(-HALF, -HALF, HALF, HALF);
        while (ground.walls.size() < wallCount)
        {
            constexpr double margin = 200;
            const PathVertex from = {between(margin - HALF, HALF - margin), between(margin - HALF, HALF - margin)};
            ground.AddWall(from, {from.x + between(-150, 150), from.y + between(-150, 150)});
        }
        ground.AddPoint(0.5, 0.5);
        MsProgress progress;
        bytes = WritePaths(std::span(&ground, 1));
        paths = PathImport({}, bytes, progress);
        Require(paths != nullptr, "building path maps");
        for (size_t i = 0; i < PLACES; ++i)
            places.push_back({static_cast<float>(between(-HALF, HALF)), static_cast<float>(between(-HALF, HALF))});
    }

    std::unique_ptr<Mesh> MakeMesh() const
    {
        MeshSource source;
        source.AddQuad({{{-HALF, -HALF, 0}, {-HALF, HALF, 0}, {HALF, HALF, 0}, {HALF, -HALF, 0}}});
        for (const PathBuildSegment& wall : ground.walls)
            source.AddWall(wall);
        constexpr float cell = 24;
        return std::make_unique<Mesh>(source, cell);
    }

    PathPlane ground;
    std::vector<uint8_t> bytes;
    OwnedPaths paths;
    std::vector<Vec2> places;
};

PathPos At(const Vec2& place)
{
    return {place.x, place.y};
}
}

BENCH(PathQueries)
{
    World world(2000);
    const std::unique_ptr<Mesh> mesh = world.MakeMesh();
    size_t ours = 0, theirs = 0;
    PathPos points[20];
    for (size_t i = 1; i < PLACES; ++i)
    {
        const Vec2 &from = world.places[i - 1], &to = world.places[i];
        ours += PathQueryPath(*world.paths, At(from), At(to), 1e6f, points) > 0;
        theirs += mesh->FindWay(from, to) > 0;
    }
    Require(ours > PLACES * 99 / 100 && theirs > PLACES * 95 / 100, "finding the way");

    size_t next = 0, nextTheirs = 0;
    CompareSpeed(
        "path query among 2,000 walls, beside Detour", 1,
        [&]
        {
            next = next % (PLACES - 1) + 1;
            Keep(PathQueryPath(*world.paths, At(world.places[next - 1]), At(world.places[next]), 1e6f, points));
        },
        [&]
        {
            nextTheirs = nextTheirs % (PLACES - 1) + 1;
            Keep(mesh->FindWay(world.places[nextTheirs - 1], world.places[nextTheirs]));
        },
        15);
    CompareSpeed(
        "location of a point, beside Detour", 3.33,
        [&]
        {
            next = (next + 1) % PLACES;
            PathPos position = At(world.places[next]);
            Keep(PathLocate(*world.paths, position));
        },
        [&]
        {
            nextTheirs = (nextTheirs + 1) % PLACES;
            Keep(mesh->Find(world.places[nextTheirs]).polygon);
        });
}

BENCH(PathImport)
{
    World world(3400);     // 1 MB
    MsProgress progress;
    CompareSpeed(
        "path maps, import, beside memcpy", 0.2, [&] { Keep(PathImport({}, world.bytes, progress)); },
        [&]
        {
            const std::vector<uint8_t> copy(world.bytes);
            Keep(copy.data());
        });
}

BENCH(PathAllocations)
{
    World world(2000);
    PathPos points[20];
    const auto ask = [&]
    {
        constexpr float range = 300;     // of an agent's way
        for (size_t i = 0; i < 100; ++i)
        {
            const Vec2 &from = world.places[i], to = from + (world.places[i + 100] - from) * 0.02f;
            PathTraceDirection(*world.paths, At(from), {0.6f, 0.8f}, 50, PathTraceMode::SLIDE, points);
            PathQueryPath(*world.paths, At(from), At(to), range, points);
        }
    };
    PrintNone("path maps, allocations of a frame with 100 agents", CountAllocations(ask, 100), 0, "blocks");
}

BENCH(PathObstacles)
{
    constexpr Rect map = {-HALF, -HALF, HALF, HALF};
    constexpr float radius = 12;
    std::mt19937 random(3);
    const auto between = [&](float low, float high)
    { return std::uniform_real_distribution<float>(low, high)(random); };
    std::vector<PathCircle> trees;
    for (int i = 0; i < 5000; ++i)
        trees.push_back({{between(-HALF, HALF), between(-HALF, HALF)}, between(5, 30)});
    const PathObstacleGrid grid = PathObstacleBuild(map, trees);
    std::vector<std::pair<Vec2, Vec2>> ways;
    for (int i = 0; i < 1000; ++i)
    {
        const float angle = between(0, 6.28f);
        ways.push_back({{between(-HALF, HALF), between(-HALF, HALF)}, {std::cos(angle), std::sin(angle)}});
    }
    size_t next = 0, nextRival = 0;
    CompareSpeed(
        "sweep past 5,000 trees, beside a loop over all", 10,
        [&]
        {
            const auto& [from, motion] = ways[next++ % ways.size()];
            Keep(PathObstacleSweep(grid, map, from, motion, radius, map).distance);
        },
        [&]
        {
            const auto& [from, motion] = ways[nextRival++ % ways.size()];
            float first = std::numeric_limits<float>::infinity();
            for (const PathCircle& tree : trees)
            {
                const Vec2 way = tree.centre - from;
                const float ahead = Vec2Dot(way, motion), reach = radius + tree.radius,
                            beside = reach * reach - (Vec2LengthSquared(way) - ahead * ahead);
                if (ahead > 0 && beside > 0)
                    first = std::min(first, ahead - std::sqrt(beside));
            }
            Keep(first);
        });
}

// Hills, some too steep to walk on, and a few hundred houses.
BENCH(PathExpansion)
{
    constexpr uint32_t side = 128;
    constexpr float cell = 96, half = cell * side / 2;
    std::vector<float> heights;
    for (uint32_t row = 0; row < side; ++row)
        for (uint32_t column = 0; column < side; ++column)
        {
            const float x = static_cast<float>(column) * 0.11f, y = static_cast<float>(row) * 0.07f;
            heights.push_back(-300 - 220 * std::sin(x) * std::cos(y) - 60 * std::sin(3 * x + 1) * std::sin(5 * y));
        }
    const auto pointAt = [&](uint32_t column, uint32_t row)
    {
        return Vec3{cell * static_cast<float>(column) - half, half - cell * static_cast<float>(row),
                    -heights[row * side + column]};
    };
    MeshSource source;
    for (uint32_t row = 0; row + 1 < side; ++row)
        for (uint32_t column = 0; column + 1 < side; ++column)
            source.AddQuad({{pointAt(column, row + 1), pointAt(column, row), pointAt(column + 1, row),
                             pointAt(column + 1, row + 1)}});

    std::mt19937 random(11);
    const auto between = [&](float low, float high)
    { return std::uniform_real_distribution<float>(low, high)(random); };
    std::vector<PathSourceVertex> vertices;
    for (int house = 0; house < 200; ++house)
    {
        const Vec2 middle = {between(-5500, 5500), between(-5500, 5500)};
        const float angle = between(0, 6.28f), size = between(60, 200);
        for (int corner = 0; corner < 5; ++corner)
        {
            const float at = angle + 1.5707964f * static_cast<float>(corner % 4);
            vertices.push_back({{middle.x + size * std::cos(at), middle.y + size * std::sin(at), 0}});
            if (corner)
            {
                const Vec3 &a = vertices[vertices.size() - 2].position, &b = vertices.back().position;
                source.AddWall(PathBuildSegment::Between({a.x, a.y}, {b.x, b.y}));
            }
        }
        vertices.back().flags = PATH_SOURCE_LAST;
    }

    constexpr Vec2 seeds[] = {{0, 0}};
    const std::vector<uint8_t> compact = WriteCompactPaths(seeds);
    const PathBuildInput land = {
        .rect = {-half, -half, half, half}, .columns = side, .rows = side, .heights = heights, .vertices = vertices};
    CompareSpeed(
        "path maps of a hilly map with 200 houses, beside Recast", 1,
        [&]
        {
            MsProgress progress;
            std::vector<uint8_t> full;
            ByteWriter out(full);
            Require(PathBloat(land, compact, progress, out), "expanding path maps");
        },
        [&]
        {
            constexpr float fine = 24;
            Require(Mesh(source, fine).Polygons() > 0, "Recast's mesh");
        });
}
