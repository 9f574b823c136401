#include "Support/Figure.h"

#include "Model/MeshReduce.h"

#include <cmath>

#include <meshoptimizer.h>

namespace
{
constexpr uint32_t RINGS = 50;
constexpr uint32_t COLUMNS = 100;

struct Mesh
{
    std::vector<Vec3> vertices;
    std::vector<uint16_t> indices;

    MeshView View() const
    {
        return {GR_FVF_POSITION,
                {reinterpret_cast<const uint8_t*>(vertices.data()), vertices.size() * sizeof(Vec3)},
                indices};
    }
};

// A body as large as a person, with limbs and folds: round, smooth and uneven. It has no texture, since the rival would
// not look at one.
Mesh MakeBody()
{
    constexpr float TURN = 6.2831853f, HEIGHT = 72;
    Mesh mesh;
    for (uint32_t ring = 0; ring < RINGS; ++ring)
        for (uint32_t column = 0; column < COLUMNS; ++column)
        {
            const float up = static_cast<float>(ring + 1) / (RINGS + 1);
            const float around = TURN * static_cast<float>(column) / COLUMNS;
            const float folds =
                3 * std::sin(3 * around + 5 * up) + 2 * std::cos(20 * up) + 0.5f * std::sin(11 * around - 30 * up);
            const float radius = std::sin(up * TURN / 2) * (12 + folds);
            mesh.vertices.push_back({radius * std::cos(around), radius * std::sin(around), HEIGHT * up});
        }
    const auto bottom = static_cast<uint16_t>(mesh.vertices.size()), top = static_cast<uint16_t>(bottom + 1);
    mesh.vertices.insert(mesh.vertices.end(), {{0, 0, 0}, {0, 0, HEIGHT}});

    const auto at = [](uint32_t ring, uint32_t column)
    { return static_cast<uint16_t>(ring * COLUMNS + column % COLUMNS); };
    for (uint32_t column = 0; column < COLUMNS; ++column)
    {
        const uint32_t next = column + 1, last = RINGS - 1;
        mesh.indices.insert(mesh.indices.end(), {bottom, at(0, next), at(0, column)});
        for (uint32_t ring = 0; ring < last; ++ring)
            mesh.indices.insert(mesh.indices.end(), {at(ring, column), at(ring, next), at(ring + 1, next),
                                                     at(ring, column), at(ring + 1, next), at(ring + 1, column)});
        mesh.indices.insert(mesh.indices.end(), {at(last, column), at(last, next), top});
    }
    return mesh;
}

// The squared distance from a point to a triangle.
float DistanceSquared(const Vec3& p, const Vec3& a, const Vec3& b, const Vec3& c)
{
    const Vec3 normal = Vec3Cross(b - a, c - a);
    const float squared = Vec3LengthSquared(normal);
    const Vec3 corners[] = {a, b, c};
    float nearest = INFINITY;
    bool inside = squared > 0;
    for (int i = 0; i < 3; ++i)
    {
        const Vec3 &from = corners[i], side = corners[(i + 1) % 3] - from;
        inside = inside && Vec3Dot(Vec3Cross(normal, side), p - from) >= 0;
        const float length = Vec3LengthSquared(side);
        const float place = length > 0 ? std::clamp(Vec3Dot(p - from, side) / length, 0.0f, 1.0f) : 0;
        nearest = std::min(nearest, Vec3LengthSquared(p - from - side * place));
    }
    const float above = Vec3Dot(normal, p - a);
    return inside ? above * above / squared : nearest;
}

// How far the whole mesh lies from a reduced one, as the root of the mean square.
template <typename Indices>
double ErrorOf(const Mesh& mesh, const Indices& reduced)
{
    double sum = 0;
    for (const Vec3& vertex : mesh.vertices)
    {
        float nearest = INFINITY;
        for (auto i = reduced.begin(); i != reduced.end(); i += 3)
            nearest = std::min(nearest,
                               DistanceSquared(vertex, mesh.vertices[i[0]], mesh.vertices[i[1]], mesh.vertices[i[2]]));
        sum += nearest;
    }
    return std::sqrt(sum / static_cast<double>(mesh.vertices.size()));
}
}

BENCH(MeshReduce)
{
    const Mesh mesh = MakeBody();
    const MeshView view = mesh.View();
    const size_t fifth = mesh.indices.size() / 5;
    const auto reduce = [&]
    {
        MeshWork work;
        return MeshReduceByCount(view, MeshReduceAdjBuild(view, 0.1f), {}, static_cast<uint32_t>(fifth / 3), work);
    };
    const Array<uint16_t> ours = reduce();
    Require(ours.Count() > fifth * 0.9 && ours.Count() < fifth * 1.1, "a fifth is left");

    std::vector<uint16_t> theirs(mesh.indices.size());
    size_t theirCount = 0;
    const auto rival = [&]
    {
        constexpr float ANY_ERROR = 1e9f;
        theirCount = meshopt_simplify(theirs.data(), mesh.indices.data(), mesh.indices.size(), &mesh.vertices[0].x,
                                      mesh.vertices.size(), sizeof(Vec3), ours.Count(), ANY_ERROR);
    };
    CompareSpeed(
        "10,000 triangles reduced to a fifth, against meshoptimizer", 0.1, [&] { Keep(reduce()); }, rival);

    theirs.resize(theirCount);
    const double error = ErrorOf(mesh, ours), rivalError = ErrorOf(mesh, theirs);
    PrintFigure("the same, distance from the whole mesh", error, rivalError, "units", error / rivalError, 1.5,
                Better::LOWER);
}
