#include "CompactFile.h"
#include "Core/TestDevice.h"
#include "Graphics/Core/GrCloth.h"
#include "Model/MdlDecompInt.h"
#include "Model/MdlInt.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <optional>

namespace
{
// A curtain of squares, which hangs from its first row.
struct Curtain
{
    explicit Curtain(uint16_t edge) : sheet(edge)
    {
        head.texCoordSets = 1;
        head.vertexCount = static_cast<uint16_t>(sheet.positions.size());
        head.indexCount = static_cast<uint32_t>(sheet.indices.size());
        head.pinnedCount = static_cast<uint16_t>(edge + 1);
        head.flags = MDL_CLOTH_SKINNED;
        head.iterations = 3;
    }

    Bytes Section() const
    {
        MdlCompactCloth all = head;
        all.weightCount = static_cast<uint16_t>(weights.size());
        Bytes record = BytesOf(all);
        ByteWriter out(record);
        for (uint32_t i = 0; i < head.rangeCount; ++i)
            out.U32(1);
        for (uint32_t i = 0; i < head.rangeBoneCount; ++i)
            out.U32(0);
        for (uint32_t i = 0; i < (head.flags & MDL_CLOTH_SKINNED ? head.vertexCount : head.pinnedCount); ++i)
            out.U32(i);     // tells the vertex's old number
        for (size_t i = 0; i < head.vertexCount; ++i)
        {
            out.Write(sheet.positions[i]);
            out.Write(sheet.texCoords[i]);
        }
        out.WriteList(std::span<const uint16_t>(sheet.indices));
        out.WriteList(std::span<const MdlCompactClothWeight>(weights));
        return Joined({BytesOf(static_cast<uint32_t>(record.size()), uint32_t{1}), record});
    }

    CompactSheet sheet;
    MdlCompactCloth head = {};
    std::vector<MdlCompactClothWeight> weights;
};

struct Vertex
{
    Vec3 position;
    Vec2 uv;
};
using Pair = std::array<uint16_t, 2>;

struct Expanded
{
    MdlFileCloth head;
    std::vector<uint32_t> oldNumbers;
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    std::vector<float> weights;
    std::array<std::vector<Pair>, 2> ends;
    std::array<std::vector<float>, 2> lengths;
    std::vector<uint16_t> coarseIndices;
    std::vector<std::array<float, 3>> placeWeights;
    std::vector<std::array<uint16_t, 3>> placeVertices;
};

// The last one of several.
std::optional<Expanded> Expand(const Bytes& section)
{
    Bytes bytes;
    ByteReader compact(section);
    ByteWriter out(bytes);
    if (!ModelBloatCloth(compact, out))
        return {};
    ByteReader in(bytes);
    EXPECT_EQ(in.U32(), bytes.size() - 8);
    Expanded cloth;
    for (uint32_t left = in.U32(); left > 0; --left)
    {
        cloth = {};
        const MdlFileCloth& head = cloth.head = in.Read<MdlFileCloth>();
        cloth.oldNumbers = in.ReadList<uint32_t>(head.flags & MDL_CLOTH_SKINNED ? head.vertexCount : head.pinnedCount);
        cloth.vertices = in.ReadList<Vertex>(head.vertexCount);
        cloth.indices = in.ReadList<uint16_t>(head.indexCount);
        cloth.weights = in.ReadList<float>(head.weightCount);
        for (size_t level = 0; level < 2; ++level)
        {
            cloth.ends[level] = in.ReadList<Pair>(head.constraintCounts[level]);
            cloth.lengths[level] = in.ReadList<float>(head.constraintCounts[level]);
        }
        cloth.coarseIndices = in.ReadList<uint16_t>(head.coarseIndexCount);
        const uint32_t places = head.coarseVertexCount ? head.vertexCount - head.coarseVertexCount : 0;
        cloth.placeWeights = in.ReadList<std::array<float, 3>>(places);
        cloth.placeVertices = in.ReadList<std::array<uint16_t, 3>>(places);
    }
    EXPECT_TRUE(in.AtEnd());
    return cloth;
}
}

TEST(MdlDecompCloth, ConstraintsFollowTheEdges)
{
    // Two triangles: four sides and a diagonal; across it lie the two corners that it doesn't touch.
    const struct
    {
        uint16_t pinned;
        uint8_t bends;
        size_t constraints;
    } cases[] = {{0, 0, 5}, {0, 1, 6}, {2, 0, 4}, {4, 1, 0}};
    for (const auto& c : cases)
    {
        Curtain curtain(1);
        curtain.head.pinnedCount = c.pinned;
        curtain.head.bends = c.bends;
        const auto cloth = Expand(curtain.Section());
        ASSERT_TRUE(cloth);
        EXPECT_EQ(cloth->ends[0].size(), c.constraints);
        for (size_t i = 0; i < cloth->ends[0].size(); ++i)
        {
            const Vec3 side =
                cloth->vertices[cloth->ends[0][i][0]].position - cloth->vertices[cloth->ends[0][i][1]].position;
            EXPECT_FLOAT_EQ(cloth->lengths[0][i], std::sqrt(Vec3LengthSquared(side)));
        }
        const bool canBeCoarse = c.pinned > 0 && c.pinned < 4;
        EXPECT_EQ(cloth->head.flags & MDL_CLOTH_NO_COARSE_LEVEL, canBeCoarse ? 0 : MDL_CLOTH_NO_COARSE_LEVEL);
        EXPECT_EQ(cloth->head.coarseVertexCount, canBeCoarse ? 4 : 0);
    }
}

TEST(MdlDecompCloth, TheCoarseLevelComesFirst)
{
    Curtain curtain(12);
    curtain.weights = {{40, 255}, {3, 255}, {100, 51}};
    const auto cloth = Expand(curtain.Section());
    ASSERT_TRUE(cloth);
    const uint32_t pinned = cloth->head.pinnedCount, coarse = cloth->head.coarseVertexCount;
    EXPECT_FALSE(cloth->head.flags & MDL_CLOTH_NO_COARSE_LEVEL);
    EXPECT_LT(coarse, cloth->vertices.size() * 3 / 4);
    EXPECT_LT(cloth->coarseIndices.size(), cloth->indices.size() * 3 / 4);
    EXPECT_FALSE(cloth->ends[1].empty());
    for (const Pair& ends : cloth->ends[1])
        EXPECT_LT(std::max(ends[0], ends[1]), coarse);

    // The vertices changed places, and all that belongs to them went with them.
    for (uint32_t i = 0; i < cloth->vertices.size(); ++i)
    {
        const uint32_t old = cloth->oldNumbers[i];
        EXPECT_EQ(cloth->vertices[i].position, curtain.sheet.positions[old]);
        EXPECT_EQ(cloth->vertices[i].uv, curtain.sheet.texCoords[old]);
        if (i < pinned)
            EXPECT_EQ(old, i);
        else
            EXPECT_FLOAT_EQ(cloth->weights[i - pinned], old == 40 ? 1 : old == 100 ? 0.2f : 0);
    }
    for (size_t i = 0; i < cloth->indices.size(); ++i)
        EXPECT_EQ(cloth->oldNumbers[cloth->indices[i]], curtain.sheet.indices[i]);

    // The others lie near the triangle that carries them.
    for (uint32_t i = 0; i < cloth->placeWeights.size(); ++i)
    {
        Vec3 place;
        for (size_t k = 0; k < 3; ++k)
        {
            EXPECT_LT(cloth->placeVertices[i][k], coarse);
            place += cloth->vertices[cloth->placeVertices[i][k]].position * cloth->placeWeights[i][k];
        }
        EXPECT_LT(Vec3LengthSquared(place - cloth->vertices[coarse + i].position), 0.7f);
    }
}

// Each may take a second, and a file can have dozens: those that come late have no coarse level.
TEST(MdlDecompCloth, CloaksShareTheWorkOfTheirLevels)
{
    const Bytes one = Curtain(55).Section();
    const std::vector<uint8_t> record(one.begin() + 8, one.end());
    const auto size = static_cast<uint32_t>(record.size());
    const auto second = Expand(Joined({BytesOf(2 * size, uint32_t{2}), record, record}));
    ASSERT_TRUE(second);
    EXPECT_TRUE(second->head.flags & MDL_CLOTH_NO_COARSE_LEVEL);
    EXPECT_FALSE(Expand(one)->head.flags & MDL_CLOTH_NO_COARSE_LEVEL);
}

TEST(MdlDecompCloth, ACoarseLevelHangsOnItsPinnedVertices)
{
    const struct
    {
        std::vector<uint16_t> indices;
        uint32_t pinned;
        bool holds;
    } cases[] = {
        {{0, 1, 2, 2, 1, 3}, 1, true}, {{0, 1, 2, 3, 4, 5}, 1, false},     // the second triangle falls off
        {{0, 1, 2, 3, 4, 5}, 4, true}, {{0, 2, 3}, 2, false},              // vertex 1 hangs on nothing
        {{0, 1, 2}, 0, false},         {{}, 1, false},
        {{0, 1, 9}, 1, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ModelClothValidate(6, c.indices, c.pinned), c.holds);
}

TEST(MdlDecompCloth, RefusesWhatCannotBeCloth)
{
    const Curtain whole(3);
    const Bytes section = whole.Section();
    for (size_t length = 0; length < section.size(); ++length)
        EXPECT_FALSE(Expand({section.begin(), section.begin() + static_cast<ptrdiff_t>(length)}));

    const auto isRefused = [](auto&& change)
    {
        Curtain curtain(3);
        change(curtain);
        return !Expand(curtain.Section());
    };
    EXPECT_TRUE(isRefused([](Curtain& c) { c.sheet.indices[5] = 16; }));
    EXPECT_TRUE(isRefused([](Curtain& c) { c.weights = {{16, 1}}; }));
    EXPECT_TRUE(isRefused([](Curtain& c) { c.head.pinnedCount = 17; }));
    EXPECT_TRUE(isRefused([](Curtain& c) { c.head.texCoordSets = 9; }));

    // Vertices in one place, or nowhere, have no constraint between them.
    EXPECT_FALSE(isRefused(
        [](Curtain& c)
        {
            c.sheet.positions.assign(16, Vec3{});
            c.sheet.positions[9].x = NAN;
        }));
}

// The whole way, from the compact file to a model that the graphics core accepts.
TEST(MdlDecompCloth, ModelsWearIt)
{
    const TestDevice device;
    const TestRoot root;
    for (const bool isSkinned : {false, true})
    {
        Curtain curtain(8);
        curtain.head.flags = isSkinned ? MDL_CLOTH_SKINNED : 0;
        curtain.head.drag = 1;
        curtain.head.rangeCount = curtain.head.rangeBoneCount = curtain.head.vertexCount;

        MdlGeometryHeader header = {};
        header.materialCount = header.stageCount = 1;
        const Bytes material =
            BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0}, uint8_t{0});
        ChunkedFile file;
        file.Add(MDL_COMPACT_SKELETON, CompactSkeleton().Chunk());
        file.Add(MDL_COMPACT_GEOMETRY, CompactGeometry(header, MDL_FILE_CLOTH, Joined({material, curtain.Section()})));
        file.Add(MDL_COMPACT_TEXTURES, Joined({BytesOf(uint32_t{1}), NamesChunk({u"skin"})}));
        const std::string compact = file.Save();
        const ModelExpanded expanded =
            ModelExpand({reinterpret_cast<const uint8_t*>(compact.data()), compact.size()}, u"curtain", {});
        root.Write(isSkinned ? "skinned.mdl" : "pinned.mdl", {expanded.model.begin(), expanded.model.end()});

        const Owned<HModel> model(ModelCreateDefault(isSkinned ? u"C:\\skinned.mdl" : u"C:\\pinned.mdl", {}));
        const MdlInstance& instance = *MdlGetInstance(model.get());
        ASSERT_EQ(instance.cloth.size(), 1u);
        EXPECT_EQ(GrClothSetLevel(instance.cloth[0].get(), 1), 1u);
    }
    ModelDataFlush();
}
