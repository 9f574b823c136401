#include "Model/MeshReduceAdj.h"

#include "Model/MeshPairs.h"

#include <cmath>

namespace
{
constexpr size_t MOST_VERTICES = 0x10000;     // that 16-bit indices can name
constexpr uint32_t NONE = ~0u;

// Places that are compared, for each vertex. When thousands lie in one cell, the last ones stay by themselves.
constexpr uint64_t MOST_COMPARED = 4096;

// The places found so far, in cells by the sum of their coordinates.
class Places
{
public:
    Places(const MeshView& mesh, float tolerance, MeshAdjacency& found)
        : m_mesh(mesh), m_toleranceSquared(tolerance * tolerance), m_cellSize(10 * tolerance), m_found(found)
    {
        const size_t count = mesh.VertexCount();
        m_buckets.Resize(std::bit_ceil(count), {NONE, NONE});
        m_places.Resize(count);
        m_comparisonsLeft = MOST_COMPARED * count;
        found.place.Resize(count);
        found.nextTwin.Resize(count);
    }

    void Add(uint32_t vertex)
    {
        const Vec3 position = m_mesh.Position(vertex);
        const uint32_t cell = CellOf(position);
        uint32_t place = NONE;
        for (uint32_t near = 0; near < 3 && place == NONE; ++near)
            place = Find(cell + near, position);
        if (place == NONE)
        {
            place = vertex;
            AddPlace(vertex, cell, position);
        }
        else
        {
            m_found.nextTwin[vertex] = m_found.nextTwin[place];
            m_found.nextTwin[place] = static_cast<uint16_t>(vertex);
        }
        m_found.place[vertex] = static_cast<uint16_t>(place);
    }

private:
    struct Bucket
    {
        uint32_t first, last;
    };
    struct Place
    {
        Vec3 position;
        uint32_t cell;
        uint32_t next;     // in the bucket
    };

    uint32_t CellOf(const Vec3& position) const
    {
        constexpr float FARTHEST = 1e9f;
        const float cell = (position.x + position.y + position.z) / m_cellSize;
        return std::abs(cell) < FARTHEST ? static_cast<uint32_t>(static_cast<int32_t>(cell) - 1) : 0;
    }

    Bucket& BucketOf(uint32_t cell) { return m_buckets[cell & (m_buckets.Count() - 1)]; }

    // The oldest place of the cell that is near enough.
    uint32_t Find(uint32_t cell, const Vec3& position)
    {
        for (uint32_t vertex = BucketOf(cell).first; vertex != NONE && m_comparisonsLeft;)
        {
            --m_comparisonsLeft;
            const Place& place = m_places.Data()[vertex];
            if (place.cell == cell && Vec3LengthSquared(place.position - position) <= m_toleranceSquared)
                return vertex;
            vertex = place.next;
        }
        return NONE;
    }

    void AddPlace(uint32_t vertex, uint32_t cell, const Vec3& position)
    {
        m_found.nextTwin[vertex] = static_cast<uint16_t>(vertex);
        m_places[vertex] = {position, cell, NONE};
        Bucket& bucket = BucketOf(cell);
        (bucket.first == NONE ? bucket.first : m_places[bucket.last].next) = vertex;
        bucket.last = vertex;
    }

    const MeshView& m_mesh;
    float m_toleranceSquared;
    float m_cellSize;
    uint64_t m_comparisonsLeft;
    MeshAdjacency& m_found;
    Array<Bucket> m_buckets;
    Array<Place> m_places;     // by their first vertex
};

// The triangle behind each edge: the one that runs along it the other way. True when two run along one the same way.
template <typename NameOf>
bool FindNeighbours(Array<int32_t>& neighbours, std::span<const uint16_t> indices, NameOf&& nameOf)
{
    bool hasDoubles = false;
    MeshPairs edges(indices.size());
    const auto forEdges = [&](auto&& visit)
    {
        for (uint32_t first = 0; first < indices.size(); first += 3)
            for (uint32_t k = 0; k < 3; ++k)
                visit(first + k, nameOf(indices[first + k]), nameOf(indices[first + (k + 1) % 3]));
    };
    forEdges([&](uint32_t edge, uint16_t a, uint16_t b) { hasDoubles |= edges.FindOrAdd(a, b, edge / 3) != edge / 3; });
    neighbours.Resize(indices.size());
    forEdges([&](uint32_t edge, uint16_t a, uint16_t b) { neighbours[edge] = static_cast<int32_t>(edges.Find(b, a)); });
    return hasDoubles;
}
}

bool MeshIsSound(const MeshView& mesh)
{
    const size_t count = mesh.VertexCount();
    return mesh.format & GR_FVF_POSITION && count && count <= MOST_VERTICES && !mesh.indices.empty() &&
           mesh.indices.size() % 3 == 0 && *std::max_element(mesh.indices.begin(), mesh.indices.end()) < count;
}

MeshAdjacency MeshReduceAdjBuild(const MeshView& mesh, float tolerance)
{
    MeshAdjacency found;
    if (!ED_CHECK(MeshIsSound(mesh)))
        return found;
    Places places(mesh, tolerance, found);
    for (uint32_t vertex = 0; vertex < mesh.VertexCount(); ++vertex)
        places.Add(vertex);
    FindNeighbours(found.byIndex, mesh.indices, [](uint16_t vertex) { return vertex; });
    found.hasDoubles =
        FindNeighbours(found.byPlace, mesh.indices, [&](uint16_t vertex) { return found.place[vertex]; });
    return found;
}
