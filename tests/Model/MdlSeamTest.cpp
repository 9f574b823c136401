#include "CompactFile.h"
#include "Core/TestDevice.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrModelInt.h"
#include "Model/MdlDecompInt.h"
#include "Model/MdlInt.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <map>
#include <numbers>

namespace
{
constexpr uint8_t ARM = 0, HAND = 1;
constexpr uint32_t SIDES = 14, ROWS = 24;     // of each half
constexpr float LENGTH = 30, RADIUS = 5;

// One half of a limb: a tube that is closed at its outer end, and meets the other half at a height of 0. Around that both bones
// move it.
class HalfLimb
{
public:
    explicit HalfLimb(float way, uint8_t bone)
    {
        for (uint32_t row = 0; row <= ROWS; ++row)
            for (uint32_t side = 0; side < SIDES; ++side)
            {
                const float part = static_cast<float>(row) / ROWS;
                const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / SIDES;
                const float wide = RADIUS * (row == ROWS ? 0 : 1 + 0.06f * std::sin(9 * part));
                m_positions.push_back(
                    {wide * std::cos(angle), wide * std::sin(angle), way * LENGTH * part + (way > 0 ? 0.01f : 0)});
            }
        for (uint32_t row = 0; row < ROWS; ++row)
            for (uint32_t side = 0; side < SIDES; ++side)
            {
                const uint32_t next = (side + 1) % SIDES, first = row * SIDES, above = first + SIDES;
                AddTriangle(first + side, first + next, above + side, way > 0);
                AddTriangle(first + next, above + next, above + side, way > 0);
            }
        m_ranges = {{4 * SIDES, {ARM, HAND}}, {static_cast<uint16_t>(m_positions.size() - 4 * SIDES), {bone}}};
    }

    Bytes Chunk() const
    {
        MdlGeometryHeader header = {};
        header.reduction[0] = 0.25f;
        header.reduction[1] = 1;
        header.materialCount = header.stageCount = 1;
        const Bytes material =
            BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0}, uint8_t{0});
        Bytes chunk;
        EXPECT_TRUE(ModelBloatGeometry(CompactGeometry(header, MDL_FILE_GEOSETS | MDL_FILE_MATRIX_INDEX,
                                                       Joined({material, BytesOf(uint32_t{1}), Geoset()})),
                                       chunk));
        return chunk;
    }

private:
    struct Range
    {
        uint16_t count;
        Bytes bones;
    };

    void AddTriangle(uint32_t a, uint32_t b, uint32_t c, bool isUpright)
    {
        if (m_positions[a] == m_positions[b] || m_positions[b] == m_positions[c])
            return;
        for (const uint32_t corner : isUpright ? std::array{a, b, c} : std::array{a, c, b})
            m_indices.push_back(static_cast<uint16_t>(corner));
    }

    Bytes Geoset() const
    {
        const auto count = static_cast<uint32_t>(m_positions.size());
        Bytes bytes = BytesOf(MdlCompactGeoset{.indexCount = static_cast<uint32_t>(m_indices.size()),
                                               .vertexCount = count,
                                               .texCoordSets = 1,
                                               .rangeCount = 2,
                                               .boneCount = 3,
                                               .seamCount = SIDES});
        ByteWriter out(bytes);
        out.WriteList(std::span<const uint16_t>(m_indices));
        out.WriteList(std::span<const Vec3>(m_positions));
        for (uint32_t i = 0; i < count; ++i)
            out.Write(std::array<uint16_t, 2>{0x8000, 0x4000});
        out.Write(std::array<uint16_t, 2>{1, 1});     // one run of texture coordinates each way
        out.Write(std::array{static_cast<uint16_t>(count), static_cast<uint16_t>(count)});
        out.Write(std::array<int16_t, 2>{});
        for (uint32_t i = 0; i < count; ++i)
            out.Write(std::array<uint16_t, 2>{});
        for (const Range& range : m_ranges)
            out.U16(range.count);
        for (const Range& range : m_ranges)
            out.U8(static_cast<uint8_t>(range.bones.size()));
        for (const Range& range : m_ranges)
            out.Bytes(range.bones);
        for (uint32_t side = 0; side < SIDES; ++side)
            out.Write(MdlSeam{side, {77, side}});
        return bytes;
    }

    std::vector<Vec3> m_positions;
    std::vector<uint16_t> m_indices;
    std::vector<Range> m_ranges;
};

// The hand turns by a third of a circle within a second.
Bytes BaseChunk()
{
    const MdlQuat turned = {0.5f, 0, 0, 0.8660254f};
    SkeletonFile file;
    file.header.flags = MDL_FILE_COMPOSITE_BASE;
    file.AddBone({{}, ARM + 1u}, BytesOf(std::array<uint16_t, 3>{0, 2, 0}, MdlTime{0}, MDL_SECOND, MdlQuat{}, turned));
    return file.Chunk();
}

// Edges that belong to one triangle only, where all corners are now.
size_t CountOpenEdges(const MdlInstance& instance, uint32_t level)
{
    GrModel& model = *GrIdFromHandle(GR_ID_MODEL, instance.model.get());
    std::map<std::array<float, 3>, uint32_t> places;
    std::map<std::pair<uint32_t, uint32_t>, int> edges;
    for (const MdlGeoset& geoset : instance.geometry->content->geosets)
    {
        const size_t size = geoset.vertices.size() / geoset.vertexCount;
        const auto placeOf = [&](uint16_t vertex)
        {
            Vec3 position;
            uint32_t range;
            std::memcpy(&position, &geoset.vertices[vertex * size], sizeof position);
            std::memcpy(&range, &geoset.vertices[vertex * size + sizeof position], sizeof range);
            const auto first = std::accumulate(geoset.rangeCounts.begin(), geoset.rangeCounts.begin() + range, 0u);
            Vec3 sum;
            for (uint32_t bone = 0; bone < geoset.rangeCounts[range]; ++bone)
                sum += GrMatrixTransformPoint(*GrModelGetBoneMatrix(model, geoset.bones[first + bone]), position);
            return places.try_emplace({sum.x, sum.y, sum.z}, static_cast<uint32_t>(places.size())).first->second;
        };
        const std::span<const uint16_t> indices = geoset.indices[level];
        for (size_t i = 0; i < indices.size(); ++i)
        {
            const uint32_t a = placeOf(indices[i]), b = placeOf(indices[i % 3 == 2 ? i - 2 : i + 1]);
            if (a != b)
                ++edges[std::minmax(a, b)];
        }
    }
    return static_cast<size_t>(std::ranges::count_if(edges, [](const auto& edge) { return edge.second % 2 != 0; }));
}
}

TEST(MdlSeam, StaysClosedAtEachLevelWhileItMoves)
{
    const TestDevice device;
    const TestRoot root;
    ModelSetCacheHold(true);
    const auto save = [&root](const char* name, uint32_t id, const Bytes& chunk, const char16_t* texture)
    {
        ChunkedFile file;
        file.Add(id, chunk);
        file.Add(MDL_TEXTURES, NamesChunk({texture}));
        root.Write(name, file.Save());
    };
    save("base.mdl", MDL_SKELETON, BaseChunk(), u"none");
    save("arm.mdl", MDL_GEOMETRY, HalfLimb(1, ARM).Chunk(), u"sleeve");
    save("hand.mdl", MDL_GEOMETRY, HalfLimb(-1, HAND).Chunk(), u"glove");

    const Owned<HModel> person(ModelCreateSkeleton(u"C:\\base.mdl", {}, MODEL_READY_AT_ONCE));
    const char16_t* const pieces[] = {u"C:\\arm.mdl", u"C:\\hand.mdl"};
    ModelCombineParts(person.get(), pieces);
    const MdlInstance& instance = *MdlGetInstance(person.get());
    ASSERT_EQ(instance.geometry->content->geosets.size(), 2u);
    for (const MdlGeoset& geoset : instance.geometry->content->geosets)
    {
        EXPECT_LT(geoset.indices[1].size(), 0.7f * static_cast<float>(geoset.indices[0].size()));
        EXPECT_LT(geoset.indices[2].size(), geoset.indices[1].size());
    }
    for (int moment = 0; moment < 5; ++moment)
    {
        std::vector<HGrModel> list;
        ModelAnimate(person.get(), &list, 0.2f);
        for (uint32_t level = 0; level < MDL_DETAIL_LEVELS; ++level)
            EXPECT_EQ(CountOpenEdges(instance, level), 0u) << "level " << level << " at moment " << moment;
    }
    ModelSetCacheHold(false);
}
