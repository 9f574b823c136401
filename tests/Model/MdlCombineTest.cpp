#include "Core/TestDevice.h"
#include "Graphics/Core/GrModel.h"
#include "Model/MdlCombineMesh.h"
#include "Model/MdlInt.h"
#include "ModelFile.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
// Hips with a chest and a leg; on the chest an arm, and on that a hand.
enum Bone : uint32_t
{
    HIPS = 0,
    CHEST = 1,
    LEG = 2,
    ARM = 3,
    HAND = 4
};
constexpr ModelLocationId GRIP{0x5F19EA9B};

struct Corner
{
    Vec3 position;
    uint32_t range;
    Vec3 normal;
    Vec2 texture;
};
static_assert(sizeof(Corner) == 36);

struct Piece
{
    std::array<Corner, 3> corners;
    std::vector<std::vector<uint32_t>> ranges;
    std::vector<MdlSeam> seams;
    const char16_t* texture = u"skin";
    uint8_t slot = 0;     // from 1
};

class MdlCombineTest : public testing::Test
{
protected:
    MdlCombineTest()
    {
        ModelSetCacheHold(true);
        SkeletonFile file;
        file.header.flags = MDL_FILE_COMPOSITE_BASE;
        for (const uint32_t parent : {HIPS, HIPS, CHEST, ARM})
            file.AddBone({{}, parent + 1}, BytesOf(std::array<uint16_t, 3>{}));
        file.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(GRIP), {1, 2, 3}, HAND, 0}));
        ChunkedFile riff;
        riff.Add(MDL_SKELETON, file.Chunk());
        m_root.Write("base.mdl", riff.Save());
    }
    ~MdlCombineTest() override
    {
        m_person.reset();
        ModelDataFlush();
        ModelSetCacheHold(false);
    }

    // The person that wears the pieces.
    const MdlInstance& Combine(const std::vector<Piece>& pieces, uint32_t flags = 0)
    {
        std::vector<std::u16string> names;
        for (const Piece& piece : pieces)
            names.push_back(Save(piece));
        std::vector<const char16_t*> files;
        for (const std::u16string& name : names)
            files.push_back(name.c_str());
        m_person.reset(ModelCreateSkeleton(u"C:\\base.mdl", {}, flags));
        ModelCombineParts(m_person.get(), files);
        return *MdlGetInstance(m_person.get());
    }
    static Corner CornerOf(const MdlGeoset& geoset, uint32_t vertex)
    {
        Corner corner;
        std::memcpy(&corner, &geoset.vertices[vertex * sizeof corner], sizeof corner);
        return corner;
    }
    // The transforms that a corner follows.
    static std::vector<uint32_t> BonesOf(const MdlGeoset& geoset, uint32_t vertex)
    {
        const uint32_t range = CornerOf(geoset, vertex).range;
        const auto first =
            geoset.bones.begin() + std::accumulate(geoset.rangeCounts.begin(), geoset.rangeCounts.begin() + range, 0);
        return {first, first + geoset.rangeCounts[range]};
    }

private:
    std::u16string Save(const Piece& piece)
    {
        GeometryFile file;
        file.header.hasSlots = 1;
        file.materials = BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0},
                                 uint8_t{0}, piece.slot);
        std::vector<uint32_t> counts, bones;
        for (const auto& range : piece.ranges)
        {
            counts.push_back(static_cast<uint32_t>(range.size()));
            bones.insert(bones.end(), range.begin(), range.end());
        }
        const auto count = [](const auto& list) { return static_cast<uint32_t>(list.size()); };
        file.geosets = BytesOf(MdlFileGeoset{0, 0, {3, 3, 3}, 3, 0x17, count(counts), count(bones), count(piece.seams)},
                               std::array<uint16_t, 3>{0, 1, 2}, piece.corners);
        ByteWriter out(file.geosets);
        out.WriteList(counts);
        out.WriteList(bones);
        out.WriteList(piece.seams);

        ChunkedFile riff;
        riff.Add(MDL_GEOMETRY, file.Chunk());
        riff.Add(MDL_TEXTURES, NamesChunk({piece.texture}));
        const std::string name = "piece" + std::to_string(m_count++) + ".mdl";
        m_root.Write(name, riff.Save());
        return u"C:\\" + std::u16string(name.begin(), name.end());
    }

    TestDevice m_device;
    TestRoot m_root;
    uint32_t m_count = 0;
    Owned<HModel> m_person;
};

constexpr MdlSeam WRIST = {0, {11, 12}};

Piece Sleeve()
{
    return {{{{{0, 0, 0}, 1, {0, 0, 1}, {0.5f, 0.5f}}, {{1, 0, 0}, 0, {}, {}}, {{0, 1, 0}, 0, {}, {}}}},
            {{ARM}, {CHEST, ARM}},
            {WRIST}};
}
Piece Glove()
{
    return {{{{{0, 0, 0.1f}, 1, {0, 1, 0}, {0.5f, 0.5f}}, {{2, 0, 0}, 0, {}, {}}, {{0, 2, 0}, 0, {}, {}}}},
            {{HAND}, {HAND, ARM}},
            {WRIST}};
}
}

TEST_F(MdlCombineTest, PiecesOfOneMaterialAreSewnTogether)
{
    const MdlInstance& person = Combine({Sleeve(), Glove()});
    ASSERT_TRUE(person.Has(MDL_IS_LOADED));
    const MdlGeometryContent& content = *person.geometry->content;
    ASSERT_EQ(content.geosets.size(), 1u);
    const MdlGeoset& geoset = content.geosets[0];
    EXPECT_EQ(content.materials.size(), 1u);
    EXPECT_EQ(geoset.vertexCount, 5u);
    ASSERT_EQ(geoset.indices[0].size(), 6u);
    EXPECT_EQ(geoset.indices[0][0], geoset.indices[0][3]) << "the corner on the wrist";
    EXPECT_EQ(CornerOf(geoset, geoset.indices[0][0]).normal, (Vec3{0, 0, 1}));

    // Nothing but the seam follows the chest, so arm and hand are left, with the bones that they hang on.
    EXPECT_EQ(BonesOf(geoset, geoset.indices[0][0]), (std::vector<uint32_t>{0, 1}));
    EXPECT_EQ(BonesOf(geoset, geoset.indices[0][1]), std::vector<uint32_t>{0});
    EXPECT_EQ(BonesOf(geoset, geoset.indices[0][4]), std::vector<uint32_t>{1});
    EXPECT_EQ(GrModelGetBoneCount(person.model.get()), 2u);
    EXPECT_EQ(person.skeleton->content->motions[0]->bones.size(), 4u);
}

TEST_F(MdlCombineTest, SeamsHoldBetweenMaterials)
{
    Piece glove = Glove();
    glove.texture = u"leather";
    const MdlInstance& person = Combine({Sleeve(), glove});
    const auto geosets = person.geometry->content->geosets;
    ASSERT_EQ(geosets.size(), 2u);
    const uint32_t a = geosets[0].indices[0][0], b = geosets[1].indices[0][0];
    EXPECT_EQ(CornerOf(geosets[0], a).position, CornerOf(geosets[1], b).position);
    EXPECT_EQ(CornerOf(geosets[0], a).normal, CornerOf(geosets[1], b).normal);
    EXPECT_EQ(BonesOf(geosets[0], a), BonesOf(geosets[1], b));
}

TEST_F(MdlCombineTest, BonesHangTogetherAsBefore)
{
    // The leg stands between the chest and what hangs on it.
    Piece body = Sleeve();
    body.ranges = {{LEG}, {HIPS}};
    body.seams.clear();
    const MdlInstance& person = Combine({body, Glove()});
    const MdlSkeletonContent& skeleton = *person.skeleton->content;
    std::vector<uint32_t> back;
    for (const MdlBone& bone : skeleton.motions[0]->bones)
        back.push_back(bone.flags & MDL_BONE_PARENT);
    EXPECT_EQ(back, (std::vector<uint32_t>{0, 0, 0, 0, 3}));     // the leg comes last
    EXPECT_EQ(skeleton.lastDepth, 2u);
    EXPECT_EQ(skeleton.locations[0].bone, 3u);
    EXPECT_EQ(skeleton.sequences.size(), 1u);
}

TEST_F(MdlCombineTest, WhatLacksATextureOfItsOwnIsLeftOut)
{
    Piece glove = Glove();
    glove.slot = 2;
    EXPECT_EQ(Combine({Sleeve(), glove}).geometry->content->geosets.size(), 2u);
    const MdlInstance& person = Combine({Sleeve(), glove}, MODEL_ONLY_OWN_TEXTURES);
    EXPECT_EQ(person.geometry->content->geosets.size(), 1u);
    EXPECT_TRUE(person.skeleton->content->locations.empty());
}

TEST_F(MdlCombineTest, WhoWearsTheSameSharesItsShape)
{
    const MdlInstance& person = Combine({Sleeve(), Glove()});
    const Owned<HModel> other(ModelCreateSkeleton(u"C:\\base.mdl", {}, 0));
    const auto shareAfter = [&](std::vector<const char16_t*> pieces)
    {
        ModelCombineParts(other.get(), pieces);
        return MdlGetInstance(other.get())->geometry->parts == person.geometry->parts;
    };
    EXPECT_TRUE(shareAfter({u"C:\\piece0.mdl", u"C:\\piece1.mdl"}));
    EXPECT_FALSE(shareAfter({u"C:\\piece0.mdl"}));
}

TEST_F(MdlCombineTest, PiecesForOtherSkeletonsAreLeftOut)
{
    Piece tail = Sleeve();
    tail.ranges[0] = {HAND + 1};
    EXPECT_EQ(Combine({tail, Glove()}).geometry->content->geosets[0].indices[0].size(), 3u);
    EXPECT_FALSE(Combine({tail}).Has(MDL_IS_LOADED));
}

namespace
{
// So many vertices, one after the other in each range.
struct Crowd
{
    Crowd(uint32_t vertexCount, const std::vector<std::array<uint32_t, 2>>& pairs)
        : vertices(vertexCount), counts(pairs.size(), 2)
    {
        for (uint32_t i = 0; i < vertexCount; ++i)
            vertices[i] = {{static_cast<float>(i), 0, 0}, i % static_cast<uint32_t>(pairs.size())};
        for (const auto& pair : pairs)
            bones.insert(bones.end(), pair.begin(), pair.end());
        geoset.format = GR_FVF_POSITION | GR_FVF_MATRIX_INDEX;
        geoset.vertexSize = sizeof(Vertex);
        geoset.vertexCount = vertexCount;
        geoset.vertices = {reinterpret_cast<const uint8_t*>(vertices.data()), vertices.size() * sizeof(Vertex)};
        geoset.rangeCounts = counts;
        geoset.bones = bones;
        geoset.indices.fill(indices);
    }

    struct Vertex
    {
        Vec3 position;
        uint32_t range;
    };
    std::vector<Vertex> vertices;
    std::vector<uint32_t> counts, bones;
    std::vector<uint16_t> indices = {0, 1, 2};
    MdlGeoset geoset = {};
};
}

TEST(MdlMeshCombiner, KeepsToWhatVerticesAndIndicesCanName)
{
    constexpr uint32_t BONES = 40;
    std::vector<std::array<uint32_t, 2>> pairs;
    for (uint32_t a = 0; a < BONES; ++a)
        for (uint32_t b = a + 1; b < BONES && pairs.size() < 300; ++b)
            pairs.push_back({a, b});
    const Crowd many(300, pairs), large(40000, {{0, 1}});
    std::vector<uint32_t> transforms(BONES);
    std::iota(transforms.begin(), transforms.end(), 0);
    std::vector<bool> followed(BONES);
    MdlMeshCombiner combiner(followed);
    combiner.Add(many.geoset, 0, 0);
    combiner.Add(large.geoset, 1, 0);
    combiner.Add(large.geoset, 1, 0);
    EXPECT_FALSE(combiner.Plan()) << "some follow other bones than they should";
    ASSERT_EQ(combiner.Count(), 3u) << "both large ones together would have too many vertices";

    MdlMemory memory(1 << 20);
    const MdlGeoset together = combiner.Write(0, transforms, memory);
    EXPECT_EQ(together.rangeCounts.size(), 256u);
    for (uint32_t i = 0; i < together.vertexCount; ++i)
    {
        Crowd::Vertex vertex;
        std::memcpy(&vertex, &together.vertices[i * together.vertexSize], sizeof vertex);
        ASSERT_LT(vertex.range, 256u);
        const auto& wanted = pairs[static_cast<size_t>(vertex.position.x)];
        const auto bones = together.bones.subspan(2 * vertex.range, 2);
        EXPECT_TRUE(std::ranges::find_first_of(bones, wanted) != bones.end()) << "no bone of its own at " << i;
    }
}
