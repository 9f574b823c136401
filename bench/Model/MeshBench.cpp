#include "Support/Figure.h"

#include "Model/MeshReduce.h"

#include <cmath>

#include <meshoptimizer.h>

namespace
{
constexpr uint32_t ROWS = 50;
constexpr uint32_t COLUMNS = 100;

struct Vertex
{
    Vec3 position;
    Vec2 uv;
};

struct Mesh
{
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;

    MeshView View() const
    {
        return {GR_FVF_POSITION | GR_FVF_TEXCOORD0,
                {reinterpret_cast<const uint8_t*>(vertices.data()), vertices.size() * sizeof(Vertex)},
                indices};
    }
};

// A body as large as a person, with limbs and folds: round, smooth, and uneven. Its texture goes round it once, so it
// has a seam at its back.
Mesh MakeBody()
{
    constexpr float TURN = 6.2831853f, HEIGHT = 72;
    Mesh mesh;
    for (uint32_t row = 0; row <= ROWS; ++row)
        for (uint32_t column = 0; column <= COLUMNS; ++column)
        {
            const float v = static_cast<float>(row) / ROWS, u = static_cast<float>(column) / COLUMNS;
            const float around = TURN * static_cast<float>(column % COLUMNS) / COLUMNS;
            const float radius = std::sin(v * TURN / 2) * (12 + 3 * std::sin(3 * around + 5 * v) + 2 * std::cos(20 * v) +
                                                           0.5f * std::sin(11 * around - 30 * v));
            mesh.vertices.push_back({{radius * std::cos(around), radius * std::sin(around), HEIGHT * v}, {u, v}});
        }
    for (uint32_t row = 0; row < ROWS; ++row)
        for (uint32_t column = 0; column < COLUMNS; ++column)
        {
            const auto a = static_cast<uint16_t>(row * (COLUMNS + 1) + column), b = static_cast<uint16_t>(a + 1);
            const auto c = static_cast<uint16_t>(a + COLUMNS + 1), d = static_cast<uint16_t>(c + 1);
            mesh.indices.insert(mesh.indices.end(), {a, b, d, a, d, c});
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
    for (const Vertex& vertex : mesh.vertices)
    {
        float nearest = INFINITY;
        for (auto i = reduced.begin(); i != reduced.end(); i += 3)
            nearest = std::min(nearest, DistanceSquared(vertex.position, mesh.vertices[i[0]].position,
                                                        mesh.vertices[i[1]].position, mesh.vertices[i[2]].position));
        sum += nearest;
    }
    return std::sqrt(sum / static_cast<double>(mesh.vertices.size()));
}
}

BENCH(MeshReduce)
{
    const Mesh mesh = MakeBody();
    const size_t target = mesh.indices.size() / 5;
    const MeshView view = mesh.View();
    Array<uint16_t> ours;
    std::vector<uint16_t> theirs(mesh.indices.size());
    size_t theirCount = 0;
    const auto reduce = [&]
    { ours = MeshReduceByCount(view, MeshReduceAdjBuild(view, 0.1f), {}, static_cast<uint32_t>(target / 3)); };
    const auto rival = [&]
    {
        theirCount = meshopt_simplify(theirs.data(), mesh.indices.data(), mesh.indices.size(),
                                      &mesh.vertices[0].position.x, mesh.vertices.size(), sizeof(Vertex), target, 1e9f);
    };
    CompareSpeed("10,000 triangles reduced to a fifth, against meshoptimizer", 0.1, reduce, rival);

    Require(ours.Count() <= target * 1.02 && theirCount >= target * 0.98, "both leave as many triangles");
    theirs.resize(theirCount);
    const double error = ErrorOf(mesh, ours), rivalError = ErrorOf(mesh, theirs);
    PrintFigure("their distance from the whole mesh", error, rivalError, "units", error / rivalError, 1.5,
                Better::LOWER);
}
