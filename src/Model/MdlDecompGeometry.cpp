#include "Model/MdlDecompInt.h"
#include "Model/MdlInt.h"
#include "Model/MeshReduce.h"

#include <cmath>

namespace
{
// --- Geosets ---

constexpr float WORTH_A_LEVEL = 0.9f;     // of the indices, at most

constexpr uint16_t PACKED_SIGN = 0x8000;     // of z

// Directions are stored as their x and y.
std::vector<Vec3> UnpackVectors(std::span<const std::array<uint16_t, 2>> packed)
{
    std::vector<Vec3> vectors;
    vectors.reserve(packed.size());
    for (const auto& [a, b] : packed)
    {
        const float x = static_cast<float>(a) * (2.0f / 0xFFFF) - 1;
        const float y = static_cast<float>(b & ~PACKED_SIGN) * (2.0f / 0x7FFF) - 1;
        const float z = std::sqrt(1 - std::min(x * x + y * y, 1.0f));
        vectors.push_back({x, y, b & PACKED_SIGN ? -z : z});
    }
    return vectors;
}

// The whole part of texture coordinates, which stays the same for runs of them.
class WholeParts
{
public:
    void ReadLengths(ByteReader& in, uint32_t count) { m_lengths = in.ReadList<uint16_t>(count); }
    void ReadValues(ByteReader& in) { m_values = in.ReadList<int16_t>(m_lengths.size()); }

    // False when no run reaches this far.
    bool AddNext(float& coordinate)
    {
        while (m_run < m_lengths.size() && m_used == m_lengths[m_run])
        {
            ++m_run;
            m_used = 0;
        }
        if (m_run == m_lengths.size())
            return false;
        ++m_used;
        coordinate += m_values[m_run];
        return true;
    }

private:
    std::vector<uint16_t> m_lengths;
    std::vector<int16_t> m_values;
    size_t m_run = 0;
    uint32_t m_used = 0;
};

bool ReadTexCoords(ByteReader& in, uint64_t count, std::vector<Vec2>& texCoords)
{
    const uint16_t uRuns = in.U16(), vRuns = in.U16();
    WholeParts u, v;
    u.ReadLengths(in, uRuns);
    v.ReadLengths(in, vRuns);
    u.ReadValues(in);
    v.ReadValues(in);
    const auto fractions = in.ReadList<std::array<uint16_t, 2>>(count);
    if (in.HasFailed())
        return false;
    texCoords.reserve(fractions.size());
    for (const auto& fraction : fractions)
    {
        constexpr float TO_FRACTION = 1.0f / 0xFFFF;
        Vec2& uv = texCoords.emplace_back(Vec2{fraction[0] * TO_FRACTION, fraction[1] * TO_FRACTION});
        if (!u.AddNext(uv.x) || !v.AddNext(uv.y))
            return false;
    }
    return true;
}

// The levels of detail. One that would save little is like the level before.
std::array<Array<uint16_t>, 2> MakeLevels(const MeshView& mesh, std::span<const MdlSeam> seams,
                                          const std::array<float, 2>& costs, MeshWork& work)
{
    std::array<Array<uint16_t>, 2> levels;
    for (Array<uint16_t>& level : levels)
        level.Append(mesh.indices);
    if ((!(costs[0] > 0) && !(costs[1] > 0)) || work.looksLeft == 0)
        return levels;

    const MeshAdjacency adjacency = MeshReduceAdjBuild(mesh, MDL_WELD_TOLERANCE);
    std::vector<uint16_t> kept;
    for (const MdlSeam& seam : seams)
        kept.push_back(static_cast<uint16_t>(seam.vertex));
    for (size_t i = 0; i < levels.size(); ++i)
    {
        if (costs[i] > 0)
            if (Array<uint16_t> reduced = MeshReduceByCost(mesh, adjacency, kept, costs[i], work);
                static_cast<float>(mesh.indices.size()) * WORTH_A_LEVEL > static_cast<float>(reduced.Count()))
            {
                levels[i] = std::move(reduced);
                continue;
            }
        if (i > 0)
            levels[i] = levels[i - 1];
    }
    return levels;
}

void WriteWords(ByteWriter& out, std::span<const uint8_t> bytes)
{
    for (const uint8_t byte : bytes)
        out.U32(byte);
}

bool BloatGeoset(ByteReader& in, const MdlGeometryHeader& header, ByteWriter& out, MeshWork& work)
{
    const auto from = in.Read<MdlCompactGeoset>();
    if (in.HasFailed() || from.indexCount == 0 || from.vertexCount == 0 || from.texCoordSets > GR_FVF_TEXCOORD_SETS)
        return false;

    const auto indices = in.ReadList<uint16_t>(from.indexCount);
    const auto positions = in.ReadList<Vec3>(from.vertexCount);
    const auto readVectors = [&](bool areThere)
    { return UnpackVectors(in.ReadList<std::array<uint16_t, 2>>(areThere ? from.vertexCount : 0)); };
    const std::vector<Vec3> normals = readVectors(true);
    const std::vector<Vec3> tangents = readVectors(from.flags & MDL_COMPACT_TANGENTS);
    const std::vector<Vec3> binormals = readVectors(from.flags & MDL_COMPACT_BINORMALS);
    std::vector<Vec2> texCoords;
    if (!ReadTexCoords(in, uint64_t{from.vertexCount} * from.texCoordSets, texCoords))
        return false;
    const auto rangeVertexCounts = in.ReadList<uint16_t>(from.rangeCount);
    const std::span<const uint8_t> rangeBoneCounts = in.Bytes(from.rangeCount), bones = in.Bytes(from.boneCount);
    const auto seams = in.ReadList<MdlSeam>(from.seamCount);
    const auto isThere = [&](const MdlSeam& seam) { return seam.vertex < from.vertexCount; };
    if (in.HasFailed() || !MdlAreUsable(positions) || !std::ranges::all_of(seams, isThere))
        return false;

    const ModelVertexLayout layout =
        ModelBuildVertexFormat(true, !tangents.empty(), !binormals.empty(), header.flags & MDL_FILE_MATRIX_INDEX,
                               from.texCoordSets, from.rangeCount);
    const GrFvf format = ModelVertexFormatToGraphics(layout.modelFormat);
    std::vector<uint8_t> vertices(size_t{from.vertexCount} * layout.vertexSize);
    const MeshView mesh = {format, vertices, indices};
    if (!ModelInterleaveVertices(vertices, format, from.vertexCount,
                                 {positions, normals, tangents, binormals, texCoords, rangeVertexCounts}) ||
        !MeshIsSound(mesh))
        return false;

    const auto levels = MakeLevels(mesh, seams,
                                   {from.flags & MDL_COMPACT_KEEP_FIRST_LEVEL ? 0 : header.reduction[0],
                                    from.flags & MDL_COMPACT_KEEP_SECOND_LEVEL ? 0 : header.reduction[1]},
                                   work);
    const std::span<const uint16_t> lists[MDL_DETAIL_LEVELS] = {indices, levels[0], levels[1]};
    MdlFileGeoset geoset = {from.material, (from.flags & MDL_COMPACT_IS_DETAIL) != 0};
    for (size_t i = 0; i < MDL_DETAIL_LEVELS; ++i)
        geoset.indexCounts[i] = static_cast<uint32_t>(lists[i].size());
    geoset.vertexCount = from.vertexCount;
    geoset.format = layout.modelFormat;
    geoset.rangeCount = from.rangeCount;
    geoset.boneCount = from.boneCount;
    geoset.seamCount = from.seamCount;
    out.Write(geoset);
    for (size_t i = 0; i < MDL_DETAIL_LEVELS; ++i)
        if (i == 0 || lists[i].size() != lists[i - 1].size())
            out.WriteList(lists[i]);
    out.Bytes(vertices);
    WriteWords(out, rangeBoneCounts);
    WriteWords(out, bones);
    out.WriteList(std::span<const MdlSeam>(seams));
    return true;
}

// --- The geometry chunk ---

class GeometryBloater
{
public:
    GeometryBloater(std::span<const uint8_t> compact, std::vector<uint8_t>& chunk)
        : m_in(compact), m_chunk(chunk), m_out(chunk)
    {
    }

    bool Run();

private:
    static constexpr uint32_t MOST_CONSTANTS = 0xFF;
    static constexpr uint32_t STAGES_END = 0x80;
    static constexpr uint32_t MOST_SLOTS = 7;
    static constexpr uint32_t MOST_STREAK_SETS = 32;

    struct Step
    {
        uint32_t flag;     // 0: always there
        bool (GeometryBloater::*bloat)();
    };
    static const Step STEPS[];

    bool SetCount(MdlGeometrySection section, uint32_t count)
    {
        return MdlSetSectionCount(MDL_GEOMETRY_TABLE[section], {reinterpret_cast<uint8_t*>(&m_header), sizeof m_header},
                                  count);
    }

    template <MdlGeometrySection SECTION, uint32_t MOST = UINT32_MAX>
    bool Copy()
    {
        const uint32_t count = m_in.U32();
        m_out.Bytes(MdlTakeSection(m_in, MDL_GEOMETRY_TABLE[SECTION], count));
        return count <= MOST && SetCount(SECTION, count);
    }

    // What a mesh of these tells of itself ends with its counts, and neither may be 0.
    template <MdlGeometrySection SECTION>
    bool CopyMeshes()
    {
        const MdlShape& shape = MDL_GEOMETRY_TABLE[SECTION].record;
        const uint32_t count = m_in.U32();
        for (uint32_t i = 0; i < count; ++i)
        {
            const std::span<const uint8_t> mesh = MdlTakeRecords(m_in, shape, 1);
            if (mesh.empty())
                return false;
            const auto head = ByteReader(mesh.subspan(shape.head - sizeof(MdlFileMesh))).Read<MdlFileMesh>();
            if (head.indexCount == 0 || head.vertexCount == 0)
                return false;
            m_out.Bytes(mesh);
        }
        return SetCount(SECTION, count);
    }

    bool CopyMaterials()
    {
        m_out.Bytes(MdlTakeMaterials(m_in, m_header));
        m_out.Bytes(MdlTakeBinaryMaterials(m_in, m_header));
        return true;
    }

    bool BloatCloth() { return ModelBloatCloth(m_in, m_out); }

    bool CopyLightning()
    {
        const uint64_t count = m_in.U32(), sources = m_in.U32(), targets = m_in.U32();
        m_out.Bytes(m_in.Bytes(count * sizeof(MdlLightning) + sources * sizeof(MdlLightningSource) +
                               targets * sizeof(MdlLightningTarget)));
        m_header.lightningCount = static_cast<uint16_t>(count);
        return count && sources && targets && count <= UINT16_MAX;
    }

    bool BloatGeosets()
    {
        m_header.geosetCount = m_in.U32();
        if (m_header.geosetCount > MDL_GEOSETS_MAX)
            return false;
        MeshWork work;
        for (uint32_t i = 0; i < m_header.geosetCount; ++i)
            if (!BloatGeoset(m_in, m_header, m_out, work))
                return false;
        return true;
    }

    bool CopyStreaks()
    {
        const uint32_t sets = m_in.U32(), streaks = m_in.U32();
        m_out.Bytes(MdlTakeSection(m_in, MDL_GEOMETRY_TABLE[MDL_SECTION_STREAK_SETS], sets));
        m_out.Bytes(MdlTakeSection(m_in, MDL_GEOMETRY_TABLE[MDL_SECTION_STREAKS], streaks));
        return sets && sets <= MOST_STREAK_SETS && streaks && SetCount(MDL_SECTION_STREAK_SETS, sets) &&
               SetCount(MDL_SECTION_STREAKS, streaks);
    }

    bool CopyEmitters()
    {
        m_header.emitterSize = m_in.U32();
        m_header.emitterCount = m_in.U32();
        m_header.sourceCount = m_in.U32();
        m_header.planeCount = m_in.U32();
        m_out.Bytes(m_in.Bytes(m_header.emitterSize));
        return m_header.emitterCount && m_header.sourceCount;
    }

    ByteReader m_in;
    std::vector<uint8_t>& m_chunk;
    ByteWriter m_out;
    MdlGeometryHeader m_header = {};
};

constexpr uint32_t FlagOf(MdlGeometrySection section)
{
    return MDL_GEOMETRY_TABLE[section].flag;
}

const GeometryBloater::Step GeometryBloater::STEPS[] = {
    {FlagOf(MDL_SECTION_LIGHTS), &GeometryBloater::Copy<MDL_SECTION_LIGHTS, MDL_LIGHTS_MAX>},
    {FlagOf(MDL_SECTION_LIGHT_ANIMATIONS), &GeometryBloater::Copy<MDL_SECTION_LIGHT_ANIMATIONS>},
    {0, &GeometryBloater::CopyMaterials},
    {MDL_FILE_CLOTH, &GeometryBloater::BloatCloth},
    {MDL_FILE_LIGHTNING, &GeometryBloater::CopyLightning},
    {MDL_FILE_GEOSETS, &GeometryBloater::BloatGeosets},
    {FlagOf(MDL_SECTION_COLLISION), &GeometryBloater::CopyMeshes<MDL_SECTION_COLLISION>},
    {FlagOf(MDL_SECTION_WALLS), &GeometryBloater::CopyMeshes<MDL_SECTION_WALLS>},
    {FlagOf(MDL_SECTION_STREAKS), &GeometryBloater::CopyStreaks},
    {FlagOf(MDL_SECTION_VISIBILITY_ACTIONS), &GeometryBloater::Copy<MDL_SECTION_VISIBILITY_ACTIONS>},
    {MDL_FILE_EMITTERS, &GeometryBloater::CopyEmitters},
};

bool GeometryBloater::Run()
{
    const std::span<const uint8_t> header = m_in.Bytes(MDL_COMPACT_GEOMETRY_HEADER_SIZE);
    if (m_in.HasFailed())
        return false;
    std::memcpy(&m_header, header.data(), header.size());
    if (m_header.materialCount > MDL_MATERIALS_MAX || m_header.binaryMaterialCount > MDL_MATERIALS_MAX ||
        m_header.constantCount > MOST_CONSTANTS || m_header.binaryTransformCount > MOST_CONSTANTS ||
        m_header.stageCount >= STAGES_END || m_header.hasSlots > MOST_SLOTS)
        return false;
    m_out.Write(m_header);
    for (const Step& step : STEPS)
        if ((!step.flag || m_header.flags & step.flag) && (!(this->*step.bloat)() || m_in.HasFailed()))
            return false;
    std::memcpy(m_chunk.data(), &m_header, sizeof m_header);
    return m_in.AtEnd();
}
}

bool ModelBloatGeometry(std::span<const uint8_t> compact, std::vector<uint8_t>& chunk)
{
    return GeometryBloater(compact, chunk).Run();
}
