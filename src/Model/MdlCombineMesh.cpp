#include "Model/MdlCombineMesh.h"

#include "Base/rtl/Log.h"
#include "Graphics/Core/GrFvf.h"
#include "Model/MdlInt.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr uint32_t MOST_VERTICES = 0x10000;     // that 16-bit indices can name
constexpr size_t MOST_RANGES = 256;             // that a byte of a vertex can name
constexpr uint32_t TEXCOORDS = ~(GR_FVF_TEXCOORD0 - 1);

// The bones of each range.
std::vector<MdlBoneSet> RangesOf(const MdlGeoset& geoset)
{
    std::vector<MdlBoneSet> ranges(geoset.rangeCounts.size());
    auto next = geoset.bones.begin();
    for (size_t i = 0; i < ranges.size(); ++i)
        for (uint32_t bone = 0; bone < geoset.rangeCounts[i]; ++bone)
            ranges[i].Add(*next++);
    return ranges;
}

template <typename Value>
Value ReadAt(const uint8_t* vertex, size_t offset)
{
    Value value;
    std::memcpy(&value, vertex + offset, sizeof value);
    return value;
}
}

void MdlBoneSet::Add(uint32_t bone)
{
    const auto end = m_bones.begin() + m_count;
    const auto place = std::lower_bound(m_bones.begin(), end, bone);
    if (m_count == MOST || (place != end && *place == bone))
        return;
    std::copy_backward(place, end, end + 1);
    *place = bone;
    ++m_count;
}

uint32_t MdlBoneSet::CountShared(const MdlBoneSet& other) const
{
    return static_cast<uint32_t>(std::ranges::count_if(Bones(), [&other](uint32_t bone)
                                                       { return std::ranges::binary_search(other.Bones(), bone); }));
}

void MdlMeshCombiner::Add(const MdlGeoset& geoset, uint32_t material, uint32_t visibilityGroup)
{
    const Kind kind = {material, visibilityGroup, geoset.isDetail, geoset.format};
    const auto suits = [&](const Mesh& mesh)
    { return mesh.kind == kind && mesh.sourceVertices + geoset.vertexCount <= MOST_VERTICES; };
    auto mesh = std::ranges::find_if(m_meshes, suits);
    if (mesh == m_meshes.end())
        mesh = m_meshes.insert(mesh, Mesh{kind});
    mesh->sourceVertices += geoset.vertexCount;
    mesh->parts.push_back({&geoset, {}});
}

bool MdlMeshCombiner::Plan()
{
    for (size_t mesh = 0; mesh < m_meshes.size(); ++mesh)
    {
        m_meshes[mesh].vertices.reserve(m_meshes[mesh].sourceVertices);
        for (Part& part : m_meshes[mesh].parts)
            PlanPart(mesh, part);
    }
    for (auto& [key, seam] : m_seams)
        CloseSeam(seam);
    return m_isWhole;
}

void MdlMeshCombiner::PlanPart(size_t meshIndex, Part& part)
{
    constexpr uint32_t UNKNOWN = ~0u;
    Mesh& mesh = m_meshes[meshIndex];
    const MdlGeoset& geoset = *part.geoset;
    const std::vector<MdlBoneSet> ranges = RangesOf(geoset);
    std::vector<uint32_t> numbers(ranges.size(), UNKNOWN);     // in the mesh
    const bool isIndexed = geoset.format & GR_FVF_MATRIX_INDEX;
    const uint32_t rangeOffset = ModelVertexAttrOffset(geoset.format, GR_FVF_MATRIX_INDEX);

    part.vertices.reserve(geoset.vertexCount);
    auto seam = geoset.seams.begin();
    const uint8_t* source = geoset.vertices.data();
    for (uint32_t vertex = 0; vertex < geoset.vertexCount; ++vertex, source += geoset.vertexSize)
    {
        const uint32_t range = isIndexed ? ReadAt<uint32_t>(source, rangeOffset) : 0;
        if (seam != geoset.seams.end() && seam->vertex == vertex)
        {
            part.vertices.push_back(PlanSeamVertex(meshIndex, *seam++, source, ranges[range]));
            continue;
        }
        if (numbers[range] == UNKNOWN)
        {
            numbers[range] = FindRange(mesh, ranges[range]);
            for (const uint32_t bone : ranges[range].Bones())
                m_followed[bone] = true;
        }
        part.vertices.push_back(static_cast<uint32_t>(mesh.vertices.size()));
        mesh.vertices.push_back({source, numbers[range], nullptr});
    }
}

// Vertices of one mesh that also have the same place in the texture become one.
uint32_t MdlMeshCombiner::PlanSeamVertex(size_t meshIndex, const MdlSeam& record, const uint8_t* source,
                                         const MdlBoneSet& bones)
{
    Mesh& mesh = m_meshes[meshIndex];
    const GrFvf format = mesh.kind.format;
    const auto [entry, isNew] = m_seams.try_emplace(record.key);
    Seam& seam = entry->second;
    if (isNew)
    {
        seam.position = ReadAt<Vec3>(source, 0);
        if (format & GR_FVF_NORMAL)
            seam.normal = ReadAt<Vec3>(source, ModelVertexAttrOffset(format, GR_FVF_NORMAL));
    }
    for (const uint32_t bone : bones.Bones())
        if (std::ranges::find(seam.bones, bone) == seam.bones.end())
            seam.bones.push_back(bone);

    for (const Seam::Copy& copy : seam.copies)
        if (copy.mesh == meshIndex &&
            (!(format & TEXCOORDS) || ModelTexCoordsEqual(format, mesh.vertices[copy.vertex].source, source)))
            return static_cast<uint32_t>(copy.vertex);
    seam.copies.push_back({meshIndex, mesh.vertices.size()});
    mesh.vertices.push_back({source, 0, &seam});
    return static_cast<uint32_t>(mesh.vertices.size() - 1);
}

// All its vertices follow the same bones: those that something else follows too, so that no bone is kept for it alone.
void MdlMeshCombiner::CloseSeam(Seam& seam)
{
    const auto isFollowed = [this](uint32_t bone) { return m_followed[bone]; };
    if (std::ranges::any_of(seam.bones, isFollowed))
        std::erase_if(seam.bones, std::not_fn(isFollowed));
    if (seam.bones.size() > MdlBoneSet::MOST)
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "too many seam groups for combine");
    MdlBoneSet bones;
    for (const uint32_t bone : seam.bones)
        bones.Add(bone);
    for (const uint32_t bone : bones.Bones())
        m_followed[bone] = true;
    for (const Seam::Copy& copy : seam.copies)
        m_meshes[copy.mesh].vertices[copy.vertex].range = FindRange(m_meshes[copy.mesh], bones);
}

// When there are too many, the one that is most alike.
uint32_t MdlMeshCombiner::FindRange(Mesh& mesh, const MdlBoneSet& bones)
{
    auto range = std::ranges::find(mesh.ranges, bones);
    if (range == mesh.ranges.end() && mesh.ranges.size() < MOST_RANGES)
        range = mesh.ranges.insert(range, bones);
    else if (range == mesh.ranges.end())
    {
        m_isWhole = false;
        range = std::ranges::max_element(mesh.ranges, {},
                                         [&bones](const MdlBoneSet& other) { return bones.CountShared(other); });
    }
    return static_cast<uint32_t>(range - mesh.ranges.begin());
}

MdlGeoset MdlMeshCombiner::Write(size_t meshIndex, std::span<const uint32_t> transforms, MdlMemory& memory) const
{
    const Mesh& mesh = m_meshes[meshIndex];
    MdlGeoset geoset = {};
    geoset.material = mesh.kind.material;
    geoset.isDetail = mesh.kind.isDetail;
    geoset.format = mesh.kind.format | GR_FVF_MATRIX_INDEX;
    geoset.vertexSize = GrFvfGetSize(geoset.format);
    geoset.vertexCount = static_cast<uint32_t>(mesh.vertices.size());

    // They stand in the order of their ranges.
    std::vector<uint32_t> next(mesh.ranges.size() + 1);
    for (const Vertex& vertex : mesh.vertices)
        ++next[vertex.range + 1];
    std::partial_sum(next.begin(), next.end(), next.begin());
    std::vector<uint16_t> places(mesh.vertices.size());
    const std::span<uint32_t> words = memory.New<uint32_t>(places.size() * geoset.vertexSize / sizeof(uint32_t));
    auto* vertices = reinterpret_cast<uint8_t*>(words.data());
    for (size_t i = 0; i < places.size(); ++i)
    {
        const uint32_t place = next[mesh.vertices[i].range]++;
        places[i] = static_cast<uint16_t>(place);
        WriteVertex(mesh, mesh.vertices[i], vertices + size_t{place} * geoset.vertexSize);
    }
    geoset.vertices = {vertices, words.size_bytes()};

    for (uint32_t level = 0; level < MDL_DETAIL_LEVELS; ++level)
    {
        const auto isLikeLast = [level](const Part& part)
        { return level > 0 && part.geoset->indices[level].data() == part.geoset->indices[level - 1].data(); };
        if (std::ranges::all_of(mesh.parts, isLikeLast))
        {
            geoset.indices[level] = geoset.indices[level - 1];
            continue;
        }
        size_t count = 0;
        for (const Part& part : mesh.parts)
            count += part.geoset->indices[level].size();
        const std::span<uint16_t> indices = memory.New<uint16_t>(count);
        auto to = indices.begin();
        for (const Part& part : mesh.parts)
            to = std::ranges::transform(part.geoset->indices[level], to,
                                        [&](uint16_t index) { return places[part.vertices[index]]; })
                     .out;
        geoset.indices[level] = indices;
    }

    std::vector<uint32_t> counts, bones;
    for (const MdlBoneSet& range : mesh.ranges)
    {
        counts.push_back(static_cast<uint32_t>(range.Bones().size()));
        for (const uint32_t bone : range.Bones())
            bones.push_back(transforms[bone]);
    }
    geoset.rangeCounts = memory.Copy<uint32_t>(counts);
    geoset.bones = memory.Copy<uint32_t>(bones);
    return geoset;
}

void MdlMeshCombiner::WriteVertex(const Mesh& mesh, const Vertex& vertex, uint8_t* to)
{
    const GrFvf format = mesh.kind.format;
    const size_t head = sizeof(Vec3);
    const size_t rest = head + (format & GR_FVF_MATRIX_INDEX ? sizeof(uint32_t) : 0);     // of the source
    std::memcpy(to, vertex.seam ? reinterpret_cast<const uint8_t*>(&vertex.seam->position) : vertex.source, head);
    std::memcpy(to + head, &vertex.range, sizeof vertex.range);
    uint8_t* attributes = to + head + sizeof vertex.range;
    std::memcpy(attributes, vertex.source + rest, GrFvfGetSize(format) - rest);
    if (vertex.seam && format & GR_FVF_NORMAL)
        std::memcpy(attributes, &vertex.seam->normal, sizeof(Vec3));
}
