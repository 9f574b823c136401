#include "Graphics/Core/GrFill.h"

#include "Base/rtl/Random.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/grint.h"

#include <array>
#include <cstring>

namespace
{
// Nobody looks at less of it more closely. Forests and crowds have hundreds of parts, which together would seem to be too much.
constexpr float FEW_SCREENS = 0.1f;
constexpr float FEW_OF_DYNAMIC = 2;       // whose vertices take long to make
constexpr float PLANTS_NEAREST = 500;     // units

// Of so many triangles one is looked at, but of small parts more.
constexpr uint32_t MOST_STEP = 32, LEAST_LOOKS = 16;

// Over so many pictures the looks at a part are spread, but for its first one: they took as long as all else that the game does.
constexpr uint32_t PICTURES = 8;

Vec3 PositionOf(const uint8_t* vertex)
{
    Vec3 position;
    std::memcpy(&position, vertex, sizeof position);
    return position;
}

// What is drawn of a part.
struct Mesh
{
    const uint8_t* vertices;
    GrFvf format;
    const uint16_t* indices;                // null: the vertices as they come
    std::span<const GrMatrix> matrices;     // into the world; none when the vertices are there

    const uint8_t* Vertex(uint32_t corner) const
    {
        return vertices + size_t{indices ? indices[corner] : corner} * GrFvfGetSize(format);
    }
    Vec3 InWorld(uint32_t corner) const
    {
        const uint8_t* vertex = Vertex(corner);
        uint32_t range = 0;
        if (format & GR_FVF_MATRIX_INDEX)
            std::memcpy(&range, vertex + sizeof(Vec3), sizeof range);
        const Vec3 position = PositionOf(vertex);
        return range < matrices.size() ? GrMatrixTransformPoint(matrices[range], position) : position;
    }
};

// The part of the screen, whose places run from -1 to 1, that a triangle covers. Its corners are still to be divided by their
// depths.
float CoveredBy(const std::array<Vec3, 3>& corners)
{
    std::array<Vec2, 4> shape;     // without what lies behind the eye
    size_t count = 0;
    const auto add = [&](const Vec3& p) { shape[count++] = {p.x / p.z, p.y / p.z}; };
    for (size_t i = 0; i < corners.size(); ++i)
    {
        const Vec3 &from = corners[i], &to = corners[(i + 1) % corners.size()];
        if (from.z >= GR_NEAR_PART)
            add(from);
        if ((from.z >= GR_NEAR_PART) != (to.z >= GR_NEAR_PART))
            add(from + (to - from) * ((GR_NEAR_PART - from.z) / (to.z - from.z)));
    }
    Vec2 min = {1, 1}, max = {-1, -1};
    float twice = 0;
    for (size_t i = 0; i < count; ++i)
    {
        min = {std::min(min.x, shape[i].x), std::min(min.y, shape[i].y)};
        max = {std::max(max.x, shape[i].x), std::max(max.y, shape[i].y)};
        twice += Vec2Cross(shape[i], shape[(i + 1) % count]);
    }
    const float width = std::min(max.x, 1.0f) - std::max(min.x, -1.0f);
    const float height = std::min(max.y, 1.0f) - std::max(min.y, -1.0f);
    return width > 0 && height > 0 ? std::min(width * height, std::abs(twice) / 2) / 4
                                   : 0;     // the second may be no number
}

// `screens` is what earlier pictures have told of the part, below 0 for none.
float CoveredBy(const Mesh& mesh, uint32_t triangles, const GrView* view, float& screens)
{
    const bool isKnown = screens >= 0;
    const uint32_t step = std::clamp(triangles / LEAST_LOOKS, 1u, MOST_STEP) * (isKnown ? PICTURES : 1);
    // Any may be the first, so that none hides between those that are looked at.
    static constinit RandomMinStd s_random = {1, 1};
    const GrMatrix toScreen = GrMatrixMultiply(GrViewGetProjectionMatrix(view), GrViewGetViewMatrix(view));
    float covered = 0;
    for (uint32_t triangle = RandomMinStdNext(s_random) % step; triangle < triangles; triangle += step)
    {
        std::array<Vec3, 3> corners;
        for (uint32_t i = 0; i < corners.size(); ++i)
        {
            corners[i] = GrMatrixTransformPoint(toScreen, mesh.InWorld(3 * triangle + i));
            if (toScreen.flags & GR_MATRIX_ORTHO)
                corners[i].z = 1;
        }
        covered += CoveredBy(corners);
    }
    covered *= static_cast<float>(step);
    return screens = isKnown ? screens + (covered - screens) / PICTURES : covered;
}

// Dynamic geosets make their vertices whenever they are drawn.
float CoveredBy(CIGrDynamicGeoset& geoset, std::span<const GrMatrix> matrices, uint32_t triangles, const GrView* view,
                float& screens)
{
    static Array<uint8_t>& s_vertices = *new Array<uint8_t>;
    static Array<uint16_t>& s_indices = *new Array<uint16_t>;
    const GrFvf format = geoset.GetVertexFormat();
    s_vertices.Resize(size_t{geoset.GetVertexCount()} * GrFvfGetSize(format));
    s_indices.Resize(geoset.GetIndexCount());
    DdiDynamicOutput output = {.vertexCount = geoset.GetVertexCount(),
                               .vertices = s_vertices.Data(),
                               .format = format,
                               .indexCount = geoset.GetIndexCount(),
                               .indices = s_indices.Data(),
                               .matrices = matrices.data(),
                               .drawFlags = 0,
                               .matricesApplied = false};
    geoset.OutputVertices(output, GrViewGetViewMatrix(view));
    return CoveredBy({s_vertices.Data(), format, s_indices.IsEmpty() ? nullptr : s_indices.Data(),
                      output.matricesApplied ? std::span<const GrMatrix>() : matrices},
                     triangles, view, screens);
}

float SurfaceOf(const CIGrGeoset& geoset)
{
    if (geoset.surface >= 0)
        return geoset.surface;
    const Mesh mesh = {geoset.vertices.bytes.Data(), geoset.vertices.format, geoset.indices.Data(), {}};
    geoset.surface = 0;
    for (uint32_t corner = 0; corner + 3 <= geoset.indices.Count(); corner += 3)
    {
        const Vec3 first = PositionOf(mesh.Vertex(corner));
        geoset.surface += std::sqrt(Vec3LengthSquared(Vec3Cross(PositionOf(mesh.Vertex(corner + 1)) - first,
                                                                PositionOf(mesh.Vertex(corner + 2)) - first))) /
                          2;
    }
    return geoset.surface;
}
}

float GrFillMeasure(GrModelPart& part, std::span<const GrMatrix> matrices, uint32_t triangles, const GrView* view,
                    float nearest)
{
    // At the most, each triangle is as large as the bound, and as near as its nearest point.
    const GrMatrix& projection = GrViewGetProjectionMatrix(view);
    const float depth = projection.flags & GR_MATRIX_ORTHO ? 1 : std::max(nearest, GR_NEAR_PART);
    const float scale = std::abs(projection.rows[0][0] * projection.rows[1][1]) / (depth * depth);
    const float most = static_cast<float>(triangles) * std::min(1.0f, part.bound.radius * part.bound.radius * scale);
    if (most < (part.IsDynamic() ? FEW_OF_DYNAMIC : FEW_SCREENS))
        return most;
    if (part.IsDynamic())
        return CoveredBy(static_cast<CIGrDynamicGeoset&>(*part.geometry), matrices, triangles, view, part.screens);

    const CIGrGeoset& geoset = part.Static();
    const auto coveredFrom = [&](float eye)
    {
        const float stretched = GrMatrixGetMaxScale(matrices[0]) * depth / std::max(depth, eye);
        return SurfaceOf(geoset) * stretched * stretched * scale / 4;
    };
    // Plants, whose vertices are there only while the device takes them: as if none of them were nearer than that.
    if (geoset.vertices.bytes.IsWritten())
        return std::min(most, coveredFrom(PLANTS_NEAREST * projection.rows[2][2]));
    if (matrices.size() == 1)
        if (const float all = coveredFrom(0); all < FEW_SCREENS)
            return all;
    return CoveredBy({geoset.vertices.bytes.Data(), geoset.vertices.format, geoset.indices.Data(), matrices}, triangles,
                     view, part.screens);
}
