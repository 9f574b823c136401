#include "Model/MeshReduce.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/PriQ.h"
#include "Model/MeshPairs.h"

#include <array>
#include <cmath>
#include <memory>

namespace
{
constexpr float BORDER_WEIGHT = 100;
constexpr float SEAM_WEIGHT = 100;
constexpr float FOLD_PENALTY = 4;     // on what turns a triangle over, or squeezes its texture
constexpr float LEAST_AREA = 0.001f;
constexpr float LEAST_TEXTURE_LEFT = 0.6f;

// A vertex with more triangles stays as it is: each change at a vertex looks at all of them again.
constexpr uint32_t MOST_TRIANGLES_AROUND = 256;

constexpr uint64_t MOST_LOOKS = 2000;     // of all the work, for each corner of the mesh

constexpr uint32_t NONE = ~0u;

// The squared distance to a set of planes, weighted by area: x * x, x * y, x * z, x, y * y, y * z, y, z * z, z, 1.
struct Quadric
{
    std::array<float, 10> terms{};
    float weight = 0;

    static Quadric OfPlane(const Vec3& n, const Vec3& point, float area, float factor = 1)
    {
        const float d = -Vec3Dot(n, point);
        Quadric quadric = {
            {n.x * n.x, n.x * n.y, n.x * n.z, n.x * d, n.y * n.y, n.y * n.z, n.y * d, n.z * n.z, n.z * d, d * d}, area};
        for (float& term : quadric.terms)
            term *= area * factor;
        return quadric;
    }

    Quadric& operator+=(const Quadric& other)
    {
        for (size_t i = 0; i < terms.size(); ++i)
            terms[i] += other.terms[i];
        weight += other.weight;
        return *this;
    }

    // The distance times the weight.
    float At(const Vec3& p) const
    {
        const auto& t = terms;
        const float sum = p.x * (p.x * t[0] + 2 * (p.y * t[1] + p.z * t[2] + t[3])) +
                          p.y * (p.y * t[4] + 2 * (p.z * t[5] + t[6])) + p.z * (p.z * t[7] + 2 * t[8]) + t[9];
        return std::sqrt(std::abs(sum) * weight);
    }
};

// The same for the squared distance to a set of texture coordinates.
struct TextureQuadric
{
    float weight = 0, u = 0, v = 0, squares = 0;

    static TextureQuadric OfPoint(const Vec2& uv, float weight)
    {
        return {weight, weight * uv.x, weight * uv.y, weight * Vec2LengthSquared(uv)};
    }

    TextureQuadric& operator+=(const TextureQuadric& other)
    {
        weight += other.weight;
        u += other.u;
        v += other.v;
        squares += other.squares;
        return *this;
    }

    // As a length in space, times the weight: the side of the area that the coordinates' distance slides over.
    float At(const Vec2& uv) const
    {
        constexpr float AREA_TO_SQUARE = 1.4142135f * 0.15915494f;
        if (weight <= 0)
            return 0;
        const float sum = Vec2LengthSquared(uv) * weight - 2 * (uv.x * u + uv.y * v) + squares;
        const float distance = std::sqrt(std::max(sum, 0.0f) / weight);
        return std::sqrt(distance * weight * AREA_TO_SQUARE) * weight;
    }
};

struct Vertex
{
    Vec3 position;
    Vec2 uv;
    Quadric quadric;
    TextureQuadric texture;
    uint32_t firstCorner = NONE;
    uint32_t triangleCount = 0;
    bool isLocked = false;
};

// A triangle's corners are 3t to 3t + 2. Each also holds the edge from there to the triangle's next corner.
struct Corner
{
    uint32_t next;     // at the same vertex
    uint32_t edge;     // NONE when the triangle is gone
    uint16_t vertex;
};

struct Edge
{
    std::array<uint16_t, 2> ends;
    uint8_t removedEnd = 0;     // which one its collapse would remove
    bool isBorder = false;
    bool isSeam = false;
    uint32_t triangleCount = 0;
    float cost = 0;
    PriQLink link;

    uint16_t Removed() const { return ends[removedEnd]; }
    uint16_t Kept() const { return ends[!removedEnd]; }
};

uint32_t After(uint32_t corner)
{
    return corner % 3 == 2 ? corner - 2 : corner + 1;
}
uint32_t Before(uint32_t corner)
{
    return corner % 3 == 0 ? corner + 2 : corner - 1;
}

// Edge collapse by quadric error metrics.
//
// Between two collapses, the triangles whose corners have edges are the mesh as it is now. Each vertex has the error of all
// planes that were around it and around those that went into it, and each edge stands in the queue with what its collapse
// has cost when something last changed at its ends. Lengths are in the mesh's units, and weights are areas.
class Reducer
{
public:
    Reducer(const MeshView& mesh, const MeshAdjacency& adjacency, std::span<const uint16_t> keptVertices,
            uint64_t mostLooks)
        : m_hasTexture(mesh.format & GR_FVF_TEXCOORD0),
          m_mostLooks(std::min(MOST_LOOKS * mesh.indices.size(), mostLooks)), m_adjacency(adjacency)
    {
        AddVertices(mesh);
        AddTriangles(mesh.indices);
        HoldBordersAndSeams();
        JoinTwins();
        for (const uint16_t kept : keptVertices)
            ForTwins(kept, [this](uint16_t twin) { m_vertices[twin].isLocked = true; });
    }

    // Collapses edges up to a cost, and up to a number of collapses.
    void Run(float mostCost, uint32_t mostCollapses)
    {
        for (uint32_t edge = 0; edge < m_edgeCount; ++edge)
            UpdateCost(m_edges[edge]);
        while (mostCollapses && !m_queue.IsEmpty() && m_queue.First()->cost < mostCost && !IsTired())
            mostCollapses -= Collapse(*m_queue.Pop());
    }

    uint64_t Looks() const { return m_looks; }

    Array<uint16_t> Indices() const
    {
        Array<uint16_t> indices;
        indices.Reserve(m_corners.Count());
        for (const Corner& corner : m_corners)
            if (corner.edge != NONE)
                indices.Append(corner.vertex);
        return indices;
    }

private:
    void AddVertices(const MeshView& mesh)
    {
        // Near the origin the quadrics lose less to rounding.
        const Vec3 origin = mesh.Position(mesh.indices[0]);
        m_vertices.Resize(mesh.VertexCount());
        for (size_t i = 0; i < m_vertices.Count(); ++i)
        {
            m_vertices[i].position = mesh.Position(i) - origin;
            if (m_hasTexture)
                m_vertices[i].uv = mesh.TexCoord(i);
        }
        m_edgeTo.Resize(m_vertices.Count(), NONE);
    }

    void AddTriangles(std::span<const uint16_t> indices)
    {
        MeshPairs edges(indices.size());
        m_edges = std::make_unique<Edge[]>(indices.size());
        m_corners.Resize(indices.size(), {NONE, NONE, 0});
        for (uint32_t first = 0; first < indices.size(); first += 3)
        {
            const uint16_t* v = &indices[first];
            if (v[0] == v[1] || v[1] == v[2] || v[2] == v[0])
                continue;     // it can't be seen, and its edges would lead nowhere
            for (uint32_t k = 0; k < 3; ++k)
                AddCorner(first + k, v[k], v[(k + 1) % 3], edges);
            const TrianglePlane plane = PlaneOf(first);
            const Quadric quadric = Quadric::OfPlane(plane.normal, m_vertices[v[0]].position, plane.area);
            for (uint32_t k = 0; k < 3; ++k)
                m_vertices[v[k]].quadric += quadric;
        }
        for (Vertex& vertex : m_vertices)
            vertex.texture = TextureQuadric::OfPoint(vertex.uv, m_hasTexture ? vertex.quadric.weight : 0);
    }

    void AddCorner(uint32_t corner, uint16_t from, uint16_t to, MeshPairs& edges)
    {
        const uint32_t index = edges.FindOrAdd(std::min(from, to), std::max(from, to), m_edgeCount);
        Edge& edge = m_edges[index];
        if (index == m_edgeCount)
        {
            edge.ends = {from, to};
            ++m_edgeCount;
        }
        ++edge.triangleCount;
        const int32_t neighbour = m_adjacency.byPlace[corner];
        edge.isBorder |= neighbour == -1;
        edge.isSeam |= neighbour != m_adjacency.byIndex[corner];

        Vertex& vertex = m_vertices[from];
        m_corners[corner] = {vertex.firstCorner, index, from};
        vertex.firstCorner = corner;
        ++vertex.triangleCount;
    }

    struct TrianglePlane
    {
        Vec3 normal;
        float area;
    };
    TrianglePlane PlaneOf(uint32_t corner) const
    {
        const Vec3& a = PositionAt(corner);
        const Vec3 normal = Vec3Cross(PositionAt(After(corner)) - a, PositionAt(Before(corner)) - a);
        const float length = std::sqrt(Vec3LengthSquared(normal));
        return length > 0 ? TrianglePlane{normal / length, length / 2} : TrianglePlane{{}, 0};
    }

    // Planes that stand on the triangles along borders and seams make it costly to leave these.
    void HoldBordersAndSeams()
    {
        for (uint32_t corner = 0; corner < m_corners.Count(); ++corner)
        {
            const uint32_t index = m_corners[corner].edge;
            if (index == NONE || !(m_edges[index].isBorder || m_edges[index].isSeam))
                continue;
            const Edge& edge = m_edges[index];
            const float factor = (edge.isBorder ? BORDER_WEIGHT : 0) + (edge.isSeam ? SEAM_WEIGHT : 0);
            Vertex &a = m_vertices[edge.ends[0]], &b = m_vertices[edge.ends[1]];
            const TrianglePlane plane = PlaneOf(corner);
            const Vec3 normal = Vec3NormalizeTo(Vec3Cross(plane.normal, b.position - a.position));
            const Quadric quadric = Quadric::OfPlane(normal, a.position, plane.area, factor);
            a.quadric += quadric;
            b.quadric += quadric;
        }
    }

    // Vertices at one place have one error.
    void JoinTwins()
    {
        for (uint32_t place = 0; place < m_vertices.Count(); ++place)
        {
            if (m_adjacency.place[place] != place || !HasTwins(static_cast<uint16_t>(place)))
                continue;
            Quadric quadric;
            TextureQuadric texture;
            ForTwins(static_cast<uint16_t>(place),
                     [&](uint16_t twin)
                     {
                         quadric += m_vertices[twin].quadric;
                         texture += m_vertices[twin].texture;
                     });
            ForTwins(static_cast<uint16_t>(place),
                     [&](uint16_t twin)
                     {
                         m_vertices[twin].quadric = quadric;
                         m_vertices[twin].texture = texture;
                     });
        }
    }

    // --- Looking around ---

    const Vec3& PositionAt(uint32_t corner) const
    {
        return m_vertices.Data()[m_corners.Data()[corner].vertex].position;
    }

    bool HasTwins(uint16_t vertex) const { return m_adjacency.nextTwin[vertex] != vertex; }

    // All vertices at a vertex's place, that one first.
    template <typename Visit>
    void ForTwins(uint16_t vertex, Visit&& visit) const
    {
        uint16_t twin = vertex;
        do
        {
            ++m_looks;
            visit(twin);
        } while ((twin = m_adjacency.nextTwin[twin]) != vertex);
    }

    // The corners at a vertex. Those of triangles that are gone leave the list on the way.
    template <typename Visit>
    void ForCorners(uint16_t vertex, Visit&& visit)
    {
        Corner* corners = m_corners.Data();
        for (uint32_t* link = &m_vertices.Data()[vertex].firstCorner; *link != NONE;)
        {
            if (corners[*link].edge == NONE)
            {
                *link = corners[*link].next;
                continue;
            }
            const uint32_t corner = *link;
            ++m_looks;
            visit(corner);
            link = &corners[corner].next;
        }
    }

    // The edges at a vertex with their other ends; those between two triangles come twice.
    template <typename Visit>
    void ForEdges(uint16_t vertex, Visit&& visit)
    {
        const Corner* corners = m_corners.Data();
        ForCorners(vertex,
                   [&](uint32_t corner)
                   {
                       const uint32_t before = Before(corner);
                       visit(corner, corners[After(corner)].vertex);
                       visit(before, corners[before].vertex);
                   });
    }

    bool IsTired() const { return m_looks > m_mostLooks; }

    // --- Costs ---

    void UpdateCost(Edge& edge)
    {
        if (edge.link.IsLinked())
            m_queue.Remove(edge);
        edge.cost = FindCost(edge);
        m_queue.Insert(edge);
    }

    // Also chooses the end that goes.
    float FindCost(Edge& edge)
    {
        const Vertex &a = m_vertices.Data()[edge.ends[0]], &b = m_vertices.Data()[edge.ends[1]];
        if (a.triangleCount + b.triangleCount > MOST_TRIANGLES_AROUND || IsTired())
            return INFINITY;
        Quadric quadric = a.quadric;
        quadric += b.quadric;
        TextureQuadric texture = a.texture;
        texture += b.texture;
        const float weight = quadric.weight + texture.weight;
        const auto costOfLosing = [&](const Vertex& removed, const Vertex& kept)
        {
            if (removed.isLocked)
                return INFINITY;
            if (weight <= 0)
                return 0.0f;     // nothing around it has an area
            const float cost = (quadric.At(kept.position) + texture.At(kept.uv)) / weight;
            return cost < INFINITY ? cost : INFINITY;     // what is no number would spoil the queue's order
        };
        const float costA = costOfLosing(a, b), costB = costOfLosing(b, a);
        edge.removedEnd = costB <= costA;
        const float cost = std::min(costA, costB);
        return cost < INFINITY && Folds(edge) ? cost * FOLD_PENALTY : cost;
    }

    bool Folds(const Edge& edge)
    {
        if (MovesAlone(edge))
            return FoldsBy(edge.Removed(), edge.Kept());
        bool folds = false;
        ForTwins(edge.Removed(),
                 [&](uint16_t twin) { folds = folds || FoldsBy(twin, FindPartner(twin, edge.Kept())); });
        return folds;
    }

    // Whether some triangle would turn over, or much of the texture vanish, if one vertex moved onto another.
    bool FoldsBy(uint16_t moved, uint16_t onto)
    {
        const Vertex* vertices = m_vertices.Data();
        const Vertex &from = vertices[moved], &to = vertices[onto];
        bool folds = false;
        float area = 0, texture = 0, textureLeft = 0;
        ForCorners(moved,
                   [&](uint32_t corner)
                   {
                       const uint16_t second = m_corners.Data()[After(corner)].vertex;
                       const uint16_t third = m_corners.Data()[Before(corner)].vertex;
                       const Vertex &b = vertices[second], &c = vertices[third];
                       const Vec3 side = c.position - b.position;
                       const Vec3 normal = Vec3Cross(side, from.position - b.position);
                       area += std::sqrt(Vec3LengthSquared(normal));
                       texture += std::abs(Vec2Cross(c.uv - b.uv, from.uv - b.uv));
                       if (second == onto || third == onto)
                           return;
                       const Vec3 after = Vec3Cross(side, to.position - b.position);
                       folds |= Vec3Dot(after, normal) < LEAST_AREA ||
                                (area >= LEAST_AREA && Vec3LengthSquared(after) < LEAST_AREA * LEAST_AREA);
                       textureLeft += std::abs(Vec2Cross(c.uv - b.uv, to.uv - b.uv));
                   });
        return folds || LEAST_TEXTURE_LEFT * texture > textureLeft;
    }

    // The vertex at the kept one's place whose texture coordinates are nearest: the one on the same side of the seam.
    uint16_t FindPartner(uint16_t vertex, uint16_t kept) const
    {
        if (!m_hasTexture || !HasTwins(kept) || IsTired())
            return kept;
        uint16_t partner = kept;
        float nearest = INFINITY;
        ForTwins(kept,
                 [&](uint16_t twin)
                 {
                     const float distance = Vec2LengthSquared(m_vertices[twin].uv - m_vertices[vertex].uv);
                     if (distance < nearest)
                     {
                         nearest = distance;
                         partner = twin;
                     }
                 });
        return partner;
    }

    // Not so along a seam, whose sides stay together; but an edge between twins has no sides.
    bool MovesAlone(const Edge& edge) const
    {
        const uint16_t a = edge.ends[0], b = edge.ends[1];
        return (!HasTwins(a) && !HasTwins(b)) || m_adjacency.place[a] == m_adjacency.place[b];
    }

    // --- Collapsing ---

    // Collapses the edge together with those beside it on other sides of a seam. False when one of these costs more:
    // then the edge waits in the queue until that is due too.
    bool Collapse(Edge& edge)
    {
        const uint16_t removed = edge.Removed(), kept = edge.Kept();
        if (MovesAlone(edge))
        {
            Merge(removed, kept);
            return true;
        }

        float cost = edge.cost;
        m_parallel.Clear();
        ForTwins(removed,
                 [&](uint16_t twin)
                 {
                     ForEdges(twin,
                              [&](uint32_t corner, uint16_t other)
                              {
                                  if (m_adjacency.place[other] != m_adjacency.place[kept])
                                      return;
                                  cost = std::max(cost, m_edges[m_corners[corner].edge].cost);
                                  m_parallel.Append({twin, other});
                              });
                 });
        if (cost > edge.cost)
        {
            edge.cost = cost;
            m_queue.Insert(edge);
            return false;
        }
        for (const auto& [from, to] : m_parallel)
            Merge(from, to);
        // Those that went already weigh twice from now on, so that what collapsed onto a seam stays there.
        ForTwins(removed, [&](uint16_t twin) { Merge(twin, FindPartner(twin, kept)); });
        return true;
    }

    // Moves the triangles of one vertex to another. Those that have both end.
    void Merge(uint16_t removed, uint16_t kept)
    {
        ForEdges(removed,
                 [&](uint32_t corner, uint16_t other)
                 {
                     if (other == kept)
                         RemoveTriangle(corner / 3);
                 });
        ForEdges(kept, [&](uint32_t corner, uint16_t other) { m_edgeTo[other] = m_corners[corner].edge; });
        ForEdges(removed, [&](uint32_t corner, uint16_t other) { MoveEdge(corner, other, removed, kept); });
        MoveCorners(removed, kept);

        m_vertices[kept].quadric += m_vertices[removed].quadric;
        m_vertices[kept].texture += m_vertices[removed].texture;
        ForEdges(kept,
                 [&](uint32_t, uint16_t other)
                 {
                     if (const uint32_t edge = std::exchange(m_edgeTo[other], NONE); edge != NONE)
                         UpdateCost(m_edges[edge]);
                 });
    }

    void RemoveTriangle(uint32_t triangle)
    {
        for (uint32_t corner = 3 * triangle; corner < 3 * triangle + 3; ++corner)
            if (const uint32_t edge = std::exchange(m_corners[corner].edge, NONE); edge != NONE)
            {
                LeaveEdge(m_edges[edge]);
                --m_vertices[m_corners[corner].vertex].triangleCount;
            }
    }

    // An edge without triangles is gone.
    void LeaveEdge(Edge& edge)
    {
        if (--edge.triangleCount == 0)
            edge.link.Unlink();
    }

    // The edge that the corner holds leads to the kept vertex from now on: it joins the one that does, or becomes it.
    void MoveEdge(uint32_t corner, uint16_t other, uint16_t removed, uint16_t kept)
    {
        uint32_t& there = m_edgeTo[other];
        uint32_t& index = m_corners[corner].edge;
        Edge& edge = m_edges[index];
        if (there == NONE)
        {
            there = index;
            edge.ends[edge.ends[1] == removed] = kept;
        }
        else if (there != index)
        {
            LeaveEdge(edge);
            index = there;
            ++m_edges[there].triangleCount;
        }
    }

    void MoveCorners(uint16_t removed, uint16_t kept)
    {
        Vertex &from = m_vertices[removed], &to = m_vertices[kept];
        uint32_t last = NONE;
        ForCorners(removed,
                   [&](uint32_t corner)
                   {
                       m_corners[corner].vertex = kept;
                       last = corner;
                   });
        if (last == NONE)
            return;
        m_corners[last].next = to.firstCorner;
        to.firstCorner = std::exchange(from.firstCorner, NONE);
        to.triangleCount += std::exchange(from.triangleCount, 0);
    }

    bool m_hasTexture;
    const uint64_t m_mostLooks;
    mutable uint64_t m_looks = 0;
    const MeshAdjacency& m_adjacency;
    Array<Vertex> m_vertices;
    Array<Corner> m_corners;
    std::unique_ptr<Edge[]> m_edges;
    uint32_t m_edgeCount = 0;
    PriQ<Edge, &Edge::link, SmallestFirst<&Edge::cost>> m_queue;

    struct Pair
    {
        uint16_t removed, kept;
    };
    Array<Pair> m_parallel;       // edges of one collapse
    Array<uint32_t> m_edgeTo;     // by vertex, from the one at hand; NONE between uses
};

Array<uint16_t> Reduce(const MeshView& mesh, const MeshAdjacency& adjacency, std::span<const uint16_t> keptVertices,
                       float mostCost, uint32_t mostCollapses, MeshWork& work)
{
    if (!ED_CHECK(MeshIsSound(mesh)) || !ED_CHECK(adjacency.byPlace.Count() == mesh.indices.size()))
        return {};
    Reducer reducer(mesh, adjacency, keptVertices, work.looksLeft);
    reducer.Run(mostCost, mostCollapses);
    work.looksLeft -= std::min(work.looksLeft, reducer.Looks());
    return reducer.Indices();
}
}

Array<uint16_t> MeshReduceByCost(const MeshView& mesh, const MeshAdjacency& adjacency,
                                 std::span<const uint16_t> keptVertices, float mostCost, MeshWork& work)
{
    return Reduce(mesh, adjacency, keptVertices, mostCost, ~0u, work);
}

Array<uint16_t> MeshReduceByCount(const MeshView& mesh, const MeshAdjacency& adjacency,
                                  std::span<const uint16_t> keptVertices, uint32_t triangleCount, MeshWork& work)
{
    // Each collapse takes two triangles.
    const size_t triangles = mesh.indices.size() / 3;
    const size_t collapses = triangles > triangleCount ? (triangles - triangleCount) / 2 : 0;
    return Reduce(mesh, adjacency, keptVertices, INFINITY, static_cast<uint32_t>(collapses), work);
}
