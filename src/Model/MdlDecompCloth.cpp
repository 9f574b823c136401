#include "Model/MdlDecompInt.h"
#include "Model/MeshPairs.h"
#include "Model/MeshReduce.h"

#include <cmath>
#include <numeric>

namespace
{
constexpr float SHORTEST = 0.001f;     // constraints below that would pull nothing
constexpr uint32_t MOST_CONSTRAINTS = 0xFFFF;
constexpr uint32_t MOST_INDICES = 2 * MOST_CONSTRAINTS;     // an edge has two triangles, a triangle three edges

// What all cloaks of a file may still take.
struct Work
{
    MeshWork meshes;
    uint64_t placesLeft = 1 << 23;     // vertices by triangles: a cloak that needs more has no coarse level
};

struct Cloth
{
    MdlCompactCloth head;
    std::span<const uint8_t> ranges;        // their bone counts and bones
    std::vector<uint32_t> vertexRanges;     // of the pinned vertices, or of all
    std::vector<uint8_t> vertices;
    std::vector<uint16_t> indices;
    std::span<const uint8_t> shapes;
    std::vector<float> weights;     // of all vertices; none when no record gives any

    MeshView View() const
    {
        const GrFvf sets = (1u << head.texCoordSets) - 1;
        return {GR_FVF_POSITION | sets << GR_FVF_TEXCOORD_SHIFT, vertices, indices};
    }
};

struct Constraints
{
    std::vector<std::array<uint16_t, 2>> ends;
    std::vector<float> lengths;
};

// The first vertices, which are simulated when the cloth is far away, and where the others lie among them.
struct CoarseLevel
{
    uint32_t vertexCount = 0;
    std::vector<uint16_t> indices;
    Constraints constraints;
    std::vector<std::array<float, 3>> weights;
    std::vector<std::array<uint16_t, 3>> corners;
};

bool ReadWeights(ByteReader& in, Cloth& cloth)
{
    if (!cloth.head.weightCount)
        return true;
    cloth.weights.resize(cloth.head.vertexCount);
    for (const auto& [vertex, weight] : in.ReadList<MdlCompactClothWeight>(cloth.head.weightCount))
    {
        if (vertex >= cloth.weights.size())
            return false;
        cloth.weights[vertex] = static_cast<float>(weight) / 255;
    }
    return true;
}

bool Read(ByteReader& in, Cloth& cloth)
{
    MdlCompactCloth& head = cloth.head = in.Read<MdlCompactCloth>();
    if (in.HasFailed() || head.texCoordSets > GR_FVF_TEXCOORD_SETS || head.pinnedCount > head.vertexCount ||
        head.indexCount > MOST_INDICES)
        return false;
    const GrFvf format = cloth.View().format;
    cloth.ranges = in.Bytes((uint64_t{head.rangeCount} + head.rangeBoneCount) * sizeof(uint32_t));
    cloth.vertexRanges = in.ReadList<uint32_t>(head.flags & MDL_CLOTH_SKINNED ? head.vertexCount : head.pinnedCount);
    cloth.vertices = in.ReadList<uint8_t>(head.vertexCount * GrFvfGetSize(format));
    cloth.indices = in.ReadList<uint16_t>(head.indexCount);
    cloth.shapes = in.Bytes(head.shapeCount * sizeof(MdlClothShape));
    return ReadWeights(in, cloth) && !in.HasFailed() && MeshIsSound(cloth.View());
}

// Along each edge that isn't all pinned and, when the cloth resists bending, across it.
Constraints FindConstraints(const Cloth& cloth, std::span<const uint16_t> indices)
{
    MeshView mesh = cloth.View();
    mesh.indices = indices;
    Constraints found;
    MeshPairs known(2 * indices.size());
    const auto add = [&](uint16_t a, uint16_t b)
    {
        const uint16_t first = std::min(a, b), second = std::max(a, b);
        const auto next = static_cast<uint32_t>(found.ends.size());
        const float length = std::sqrt(Vec3LengthSquared(mesh.Position(first) - mesh.Position(second)));
        if (second < cloth.head.pinnedCount || !(length > SHORTEST && length < INFINITY) ||
            known.FindOrAdd(first, second, next) != next)
            return;
        found.ends.push_back({first, second});
        found.lengths.push_back(length);
    };
    for (size_t i = 0; i < indices.size(); ++i)
        add(indices[i], indices[i % 3 == 2 ? i - 2 : i + 1]);
    if (!cloth.head.bends)
        return found;

    const MeshAdjacency adjacency = MeshReduceAdjBuild(mesh, MDL_WELD_TOLERANCE);
    // The corner that a triangle has besides two others.
    const auto opposite = [&](size_t triangle, uint16_t a, uint16_t b)
    {
        const std::span<const uint16_t> corners = indices.subspan(3 * triangle, 3);
        return static_cast<uint16_t>(corners[0] + corners[1] + corners[2] - a - b);
    };
    for (size_t i = 0; i < indices.size(); ++i)
        if (const int32_t neighbour = adjacency.byIndex[i]; neighbour != -1)
        {
            const uint16_t a = indices[i], b = indices[i % 3 == 2 ? i - 2 : i + 1];
            add(opposite(i / 3, a, b), opposite(static_cast<size_t>(neighbour), a, b));
        }
    return found;
}

// The old numbers of the vertices in their new order: the pinned ones, the others that the coarse level uses, the rest.
std::vector<uint16_t> OrderVertices(const Cloth& cloth, std::span<const uint16_t> coarseIndices)
{
    std::vector<uint16_t> order;
    std::vector<bool> isPlaced(cloth.head.vertexCount);
    const auto place = [&](uint32_t vertex)
    {
        if (!isPlaced[vertex])
            order.push_back(static_cast<uint16_t>(vertex));
        isPlaced[vertex] = true;
    };
    for (uint32_t pinned = 0; pinned < cloth.head.pinnedCount; ++pinned)
        place(pinned);
    std::ranges::for_each(coarseIndices, place);
    std::ranges::for_each(cloth.indices, place);
    for (uint32_t unused = 0; unused < cloth.head.vertexCount; ++unused)
        place(unused);
    return order;
}

template <typename Value>
void Reorder(std::vector<Value>& values, std::span<const uint16_t> order)
{
    const size_t size = values.size() / order.size();     // of what belongs to a vertex
    const std::vector<Value> old = values;
    for (size_t i = 0; i < order.size(); ++i)
        std::copy_n(old.begin() + static_cast<ptrdiff_t>(order[i] * size), size,
                    values.begin() + static_cast<ptrdiff_t>(i * size));
}

void Renumber(std::vector<uint16_t>& indices, std::span<const uint16_t> order)
{
    std::vector<uint16_t> numbers(order.size());
    for (size_t i = 0; i < order.size(); ++i)
        numbers[order[i]] = static_cast<uint16_t>(i);
    for (uint16_t& index : indices)
        index = numbers[index];
}

// Where a point lies in a triangle, by the areas between it and each side. No numbers when all are in one place.
std::array<float, 3> PlaceIn(const Vec3& point, const std::array<Vec3, 3>& corners)
{
    std::array<float, 3> weights;
    float sum = 0;
    for (size_t i = 0; i < 3; ++i)
    {
        const Vec3 toB = corners[(i + 1) % 3] - point, toC = corners[(i + 2) % 3] - point;
        sum += weights[i] = std::sqrt(Vec3LengthSquared(Vec3Cross(toB, toC)));
    }
    for (float& weight : weights)
        weight /= sum;
    return weights;
}

// Ties each vertex that the coarse level lacks to the triangle that comes nearest to it.
bool Bind(const MeshView& mesh, CoarseLevel& coarse, Work& work)
{
    const uint64_t places = (mesh.VertexCount() - coarse.vertexCount) * (coarse.indices.size() / 3);
    if (places > work.placesLeft)
        return false;
    work.placesLeft -= places;
    for (size_t vertex = coarse.vertexCount; vertex < mesh.VertexCount(); ++vertex)
    {
        const Vec3 point = mesh.Position(vertex);
        float nearest = INFINITY;
        std::array<float, 3> weights = {};
        std::array<uint16_t, 3> corners = {};
        for (size_t i = 0; i < coarse.indices.size(); i += 3)
        {
            const std::array<uint16_t, 3> triangle = {coarse.indices[i], coarse.indices[i + 1], coarse.indices[i + 2]};
            const std::array<Vec3, 3> places = {mesh.Position(triangle[0]), mesh.Position(triangle[1]),
                                                mesh.Position(triangle[2])};
            const std::array<float, 3> in = PlaceIn(point, places);
            const Vec3 reached = places[0] * in[0] + places[1] * in[1] + places[2] * in[2];
            if (const float distance = Vec3LengthSquared(reached - point); distance < nearest)
            {
                nearest = distance;
                weights = in;
                corners = triangle;
            }
        }
        if (nearest == INFINITY)
            return false;
        coarse.weights.push_back(weights);
        coarse.corners.push_back(corners);
    }
    return true;
}

// Brings the vertices into an order that suits the coarse level. An empty one when the cloth can have none.
CoarseLevel MakeCoarseLevel(Cloth& cloth, Work& work)
{
    CoarseLevel coarse;
    if (cloth.head.flags & MDL_CLOTH_NO_COARSE_LEVEL || cloth.head.pinnedCount == cloth.head.vertexCount)
        return coarse;
    const MeshView mesh = cloth.View();
    std::vector<uint16_t> pinned(cloth.head.pinnedCount);
    std::iota(pinned.begin(), pinned.end(), 0);
    const Array<uint16_t> reduced = MeshReduceByCount(mesh, MeshReduceAdjBuild(mesh, MDL_WELD_TOLERANCE), pinned,
                                                      cloth.head.indexCount / 6, work.meshes);
    if (reduced.IsEmpty())
        return coarse;

    coarse.indices.assign(reduced.begin(), reduced.end());
    const std::vector<uint16_t> order = OrderVertices(cloth, coarse.indices);
    Renumber(coarse.indices, order);
    Renumber(cloth.indices, order);
    Reorder(cloth.vertices, order);
    if (cloth.head.flags & MDL_CLOTH_SKINNED)
        Reorder(cloth.vertexRanges, order);
    if (!cloth.weights.empty())
        Reorder(cloth.weights, order);

    coarse.vertexCount = *std::ranges::max_element(coarse.indices) + 1u;
    if (!ModelClothValidate(coarse.vertexCount, coarse.indices, cloth.head.pinnedCount) ||
        !Bind(cloth.View(), coarse, work))
        return {};
    coarse.constraints = FindConstraints(cloth, coarse.indices);
    return coarse;
}

template <typename Value>
void Append(ByteWriter& out, const std::vector<Value>& values)
{
    out.WriteList(std::span<const Value>(values));
}

void Write(ByteWriter& out, const Cloth& cloth, const Constraints& constraints, const CoarseLevel& coarse)
{
    const MdlCompactCloth& from = cloth.head;
    std::span<const float> weights = cloth.weights;
    if (!weights.empty())
        weights = weights.subspan(from.pinnedCount);

    MdlFileCloth head = {};
    head.rangeCount = from.rangeCount;
    head.rangeBoneCount = from.rangeBoneCount;
    head.material = from.material;
    head.flags = from.flags;
    if (coarse.indices.empty())
        head.flags |= MDL_CLOTH_NO_COARSE_LEVEL;
    head.drag = from.drag;
    head.iterations = from.iterations;
    head.bends = from.bends;
    head.texCoordSets = from.texCoordSets;
    head.vertexCount = from.vertexCount;
    head.indexCount = from.indexCount;
    head.pinnedCount = from.pinnedCount;
    head.shapeCount = from.shapeCount;
    head.weightCount = static_cast<uint16_t>(weights.size());
    head.constraintCounts[0] = static_cast<uint16_t>(constraints.ends.size());
    head.constraintCounts[1] = static_cast<uint16_t>(coarse.constraints.ends.size());
    head.coarseVertexCount = static_cast<uint16_t>(coarse.vertexCount);
    head.coarseIndexCount = static_cast<uint32_t>(coarse.indices.size());
    out.Write(head);

    out.Bytes(cloth.ranges);
    Append(out, cloth.vertexRanges);
    Append(out, cloth.vertices);
    Append(out, cloth.indices);
    out.Bytes(cloth.shapes);
    out.WriteList(weights);
    for (const Constraints* level : {&constraints, &coarse.constraints})
    {
        Append(out, level->ends);
        Append(out, level->lengths);
    }
    Append(out, coarse.indices);
    Append(out, coarse.weights);
    Append(out, coarse.corners);
}

bool BloatOne(ByteReader& in, ByteWriter& out, Work& work)
{
    Cloth cloth;
    if (!Read(in, cloth))
        return false;
    const CoarseLevel coarse = MakeCoarseLevel(cloth, work);
    const Constraints constraints = FindConstraints(cloth, cloth.indices);
    if (constraints.ends.size() > MOST_CONSTRAINTS || coarse.constraints.ends.size() > MOST_CONSTRAINTS)
        return false;
    Write(out, cloth, constraints, coarse);
    return true;
}
}

bool ModelBloatCloth(ByteReader& in, ByteWriter& out)
{
    const uint32_t size = in.U32(), count = in.U32();
    ByteReader records(in.Bytes(size));
    if (in.HasFailed() || count == 0)
        return false;
    std::vector<uint8_t> bytes;
    ByteWriter expanded(bytes);
    Work work;
    for (uint32_t i = 0; i < count; ++i)
        if (!BloatOne(records, expanded, work))
            return false;
    if (!records.AtEnd() || bytes.size() > UINT32_MAX)
        return false;
    out.U32(static_cast<uint32_t>(bytes.size()));
    out.U32(count);
    out.Bytes(bytes);
    return true;
}
