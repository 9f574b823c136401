#include "Model/MdlDecomp.h"

#include "CompactFile.h"
#include "Model/MdlDecompInt.h"
#include "Model/MdlInt.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace
{
Bytes Sheet(const CompactSheet& sheet, float firstLevel, float secondLevel, const std::vector<CompactSheet>& more = {})
{
    MdlGeometryHeader header = {};
    header.reduction[0] = firstLevel;
    header.reduction[1] = secondLevel;
    header.materialCount = header.stageCount = 1;
    const Bytes material =
        BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0}, uint8_t{0});
    Bytes sections = Joined({material, BytesOf(static_cast<uint32_t>(1 + more.size())), sheet.Geoset()});
    for (const CompactSheet& another : more)
        Append(sections, another.Geoset());
    return CompactGeometry(header, MDL_FILE_GEOSETS, sections);
}

// A chunk as the client loads it.
struct Loaded
{
    explicit Loaded(const Bytes& compact)
    {
        isExpanded = ModelBloatGeometry(compact, chunk);
        content.textureNames = names;
        result = isExpanded ? ModelFileParseGeometry(chunk, content) : MDL_CUT_OFF;
    }
    Loaded(const Loaded&) = delete;

    const char16_t* names[1] = {u"skin"};
    bool isExpanded;
    Bytes chunk;
    MdlGeometryContent content;
    MdlResult result;
};

Bytes File(const std::vector<std::pair<uint32_t, Bytes>>& chunks, uint32_t type = MDL_FILE_TYPE)
{
    ChunkedFile file;
    file.riff.reset(RiffCreate(type));
    for (const auto& [id, chunk] : chunks)
        file.Add(id, chunk);
    const std::string bytes = file.Save();
    return {bytes.begin(), bytes.end()};
}
Bytes ChunkOf(const Bytes& file, MdlChunk id)
{
    MdlChunks chunks(file);
    const std::span<const uint8_t> chunk = chunks.Get(id);
    return {chunk.begin(), chunk.end()};
}

const Bytes SKIN = Joined({BytesOf(uint32_t{1}), NamesChunk({u"skin"})});

Bytes WholeModel()
{
    return File({{MDL_COMPACT_GEOMETRY, Sheet(CompactSheet(12), 0.3f, 1)},
                 {MDL_COMPACT_SKELETON, CompactSkeleton().Chunk()},
                 {MDL_COMPACT_TEXTURES, SKIN},
                 {MDL_COMPACT_OUTLINE, BytesOf(uint32_t{2}, uint32_t{1}, std::array<float, 4>{1, 2, 3, 4})},
                 {MDL_COMPACT_OBSTACLES,
                  BytesOf(uint32_t{1}, uint32_t{1}, uint32_t{0}, uint32_t{1}, std::array<float, 4>{1, 2, 3, 4})},
                 {MDL_COMPACT_PICTURE, BytesOf(uint32_t{1}, uint32_t{0}, uint32_t{1}, uint32_t{16}, uint32_t{77})}},
                MDL_FILE_TYPE_PICTURE);
}
}

TEST(MdlDecomp, VerticesAreUnpacked)
{
    const CompactSheet sheet(4);
    const Loaded loaded(Sheet(sheet, 0, 0));
    ASSERT_EQ(loaded.result, MDL_LOADED);
    const MdlGeoset& geoset = loaded.content.geosets[0];
    EXPECT_EQ(geoset.format, GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORD0);
    ASSERT_EQ(geoset.vertexCount, sheet.positions.size());
    for (size_t i = 0; i < sheet.positions.size(); ++i)
    {
        std::array<float, 8> vertex;
        std::memcpy(vertex.data(), geoset.vertices.data() + i * sizeof vertex, sizeof vertex);
        const Vec3& p = sheet.positions[i];
        const Vec2& uv = sheet.texCoords[i];
        const std::array<float, 8> expected = {p.x, p.y, p.z, 0, 0, 1, uv.x, uv.y};
        for (size_t k = 0; k < expected.size(); ++k)
            EXPECT_NEAR(vertex[k], expected[k], 4e-5f) << i << ", " << k;
    }
    for (const auto& level : geoset.indices)
        EXPECT_TRUE(std::ranges::equal(level, sheet.indices));
}

TEST(MdlDecomp, LevelsOfDetailGrowCoarser)
{
    CompactSheet sheet(20);
    sheet.seams = {{5 * 21 + 5, {1, 2}}};
    const Loaded loaded(Sheet(sheet, 0.3f, 1));
    ASSERT_EQ(loaded.result, MDL_LOADED);
    const auto& levels = loaded.content.geosets[0].indices;
    EXPECT_EQ(levels[0].size(), sheet.indices.size());
    EXPECT_LT(levels[1].size(), levels[0].size() * 9 / 10);
    EXPECT_LT(levels[2].size(), levels[1].size());
    // What meets other pieces stays.
    EXPECT_NE(std::ranges::find(levels[1], 5 * 21 + 5), levels[1].end());

    // Not worth a level of its own; and not wanted.
    const Loaded fine(Sheet(sheet, 0.0001f, 1));
    EXPECT_EQ(fine.content.geosets[0].indices[1].size(), sheet.indices.size());
    EXPECT_LT(fine.content.geosets[0].indices[2].size(), sheet.indices.size() / 2);
    sheet.head.flags = MDL_COMPACT_KEEP_FIRST_LEVEL | MDL_COMPACT_KEEP_SECOND_LEVEL | MDL_COMPACT_IS_DETAIL;
    const Loaded whole(Sheet(sheet, 0.3f, 1));
    EXPECT_EQ(whole.content.geosets[0].indices[2].size(), sheet.indices.size());
    EXPECT_TRUE(whole.content.geosets[0].isDetail);
}

// Hundreds of meshes that each need as much as one may would take minutes. Those that come late keep all triangles.
TEST(MdlDecomp, MeshesShareTheWorkOfTheirLevels)
{
    const CompactSheet sheet(20);
    CompactSheet heap(42);
    for (Vec3& position : heap.positions)
        position = {std::fmod(position.x, 3.0f), std::fmod(position.y, 3.0f), 0};
    const Loaded loaded(Sheet(heap, 0.3f, 1, {sheet}));
    ASSERT_EQ(loaded.content.geosets.size(), 2u);
    EXPECT_EQ(loaded.content.geosets[1].indices[2].size(), sheet.indices.size());
}

TEST(MdlDecomp, ListsOfTheGeometryArriveWhole)
{
    const MdlStreakSet set = {1, -1, -1, 0};
    MdlStreak streak = {};
    streak.duration = 1;
    const Bytes sections =
        Joined({BytesOf(uint32_t{1}, MdlLight{0, 1, 2, 3, 0.5f, 10, 20}),
                BytesOf(uint32_t{1}, MdlFileLightAnimation{1, 0, 0, 1, 0, 0}, 0.5f, 3.0f),
                BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0}, uint8_t{0}),
                BytesOf(uint32_t{1}, MdlFileMesh{3, 3}, std::array<uint16_t, 3>{0, 1, 2}, Vec3{}, Vec3{1, 0, 0},
                        Vec3{0, 1, 0}),
                BytesOf(uint32_t{1}, uint32_t{1}, set, streak),
                BytesOf(uint32_t{2}, uint32_t{0}, uint32_t{1}, MdlVisibilityAction{MdlVisibilityKind::LIGHT, 0})});
    MdlGeometryHeader header = {};
    header.materialCount = header.stageCount = 1;
    const Bytes compact = CompactGeometry(header, 0x2 | 0x40 | 0x10 | 0x200 | 0x100, sections);
    const Loaded loaded(compact);
    ASSERT_EQ(loaded.result, MDL_LOADED);
    EXPECT_EQ(loaded.content.lights[0].end, 20);
    EXPECT_EQ(loaded.content.lightAnimations[0].intensity.At(50000), 3);
    EXPECT_EQ(loaded.content.collision[0].vertices[2], (Vec3{0, 1, 0}));
    EXPECT_EQ(loaded.content.streaks[0].duration, 1);
    EXPECT_EQ(loaded.content.visibilityActions[1].size(), 1u);

    Bytes chunk;
    for (size_t length = 5; length < compact.size(); ++length)
        EXPECT_FALSE(ModelBloatGeometry(std::span(compact).first(length), chunk)) << length;
}

TEST(MdlDecomp, AFileBecomesItsStreams)
{
    const Bytes compact = WholeModel();
    const ModelExpanded expanded = ModelExpand(compact, u"x", {});
    EXPECT_TRUE(expanded.isWhole);
    EXPECT_EQ(RiffGetFileType(expanded.model), MDL_FILE_TYPE_PICTURE);
    EXPECT_EQ(RiffGetFileType(expanded.collision), MDL_FILE_TYPE);
    EXPECT_EQ(ChunkOf(expanded.model, MDL_TEXTURES), NamesChunk({u"skin"}));
    EXPECT_FALSE(ChunkOf(expanded.model, MDL_GEOMETRY).empty());
    EXPECT_FALSE(ChunkOf(expanded.model, MDL_SKELETON).empty());
    EXPECT_EQ(ChunkOf(expanded.collision, MDL_OUTLINE).size(), 24u);
    EXPECT_EQ(ChunkOf(expanded.collision, MDL_OBSTACLES).size(), 32u);
    EXPECT_EQ(expanded.picture, BytesOf(uint32_t{77}));     // without the header before it
    EXPECT_TRUE(expanded.pictureMask.empty());
}

TEST(MdlDecomp, ADamagedChunkIsLeftOut)
{
    Bytes cutOff = CompactSkeleton().Chunk();
    cutOff.pop_back();
    const ModelExpanded expanded = ModelExpand(File({{MDL_COMPACT_SKELETON, cutOff},
                                                     {MDL_COMPACT_GEOMETRY, Sheet(CompactSheet(3), 0, 0)},
                                                     {MDL_COMPACT_TEXTURES, SKIN},
                                                     {MDL_COMPACT_SOUNDS, BytesOf(uint32_t{2}, uint32_t{0})}}),
                                               u"x", {});
    EXPECT_FALSE(expanded.isWhole);
    EXPECT_TRUE(ChunkOf(expanded.model, MDL_SKELETON).empty());
    EXPECT_TRUE(ChunkOf(expanded.model, MDL_SOUNDS).empty());
    EXPECT_FALSE(ChunkOf(expanded.model, MDL_GEOMETRY).empty());

    for (const Bytes& other : {Bytes(), Bytes{1, 2, 3}, File({}, 3)})
        EXPECT_TRUE(ModelExpand(other, u"x", {}).model.empty());
}

// The game would expand it anew whenever it loads it.
TEST(MdlDecomp, WhatNobodyCouldLoadIsLeftOut)
{
    const auto expand = [](const Bytes& names)
    {
        return ModelExpand(File({{MDL_COMPACT_GEOMETRY, Sheet(CompactSheet(3), 0, 0)}, {MDL_COMPACT_TEXTURES, names}}),
                           u"x", {});
    };
    EXPECT_TRUE(expand(SKIN).isWhole);
    const ModelExpanded refused = expand({});
    EXPECT_FALSE(refused.isWhole);
    EXPECT_TRUE(MdlIsWholeFile(refused.model));
}

TEST(MdlDecomp, ASkeletonOfEndlessKeysIsLeftOut)
{
    constexpr uint16_t KEYS = 0xFFFF;
    Bytes bone = BytesOf(MdlFileBone{}, std::array<uint16_t, 3>{0, KEYS, 0});
    bone.resize(bone.size() + 4 * KEYS);     // a byte for each time and angle
    for (const uint32_t bones : {2, 10})
    {
        CompactSkeleton skeleton;
        skeleton.bones = BytesOf(bones, bones);
        for (uint32_t i = 0; i < bones; ++i)
            Append(skeleton.bones, bone);
        EXPECT_EQ(ModelExpand(File({{MDL_COMPACT_SKELETON, skeleton.Chunk()}}), u"x", {}).isWhole, bones == 2);
    }
}

TEST(MdlDecomp, FilesThatAreCutOffAreRefused)
{
    const Bytes whole = WholeModel();
    EXPECT_FALSE(ModelBloatFile(FileId{420000}, std::span(whole).first(whole.size() - 1)));
}

// Checks must not fail, whatever arrives.
TEST(MdlDecomp, BearsAnyDamage)
{
    const Bytes whole = WholeModel();
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round)
    {
        Bytes damaged = whole;
        for (int i = 0; i < 3; ++i)
            damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
        ModelExpand(damaged, u"x", {});
    }
}

TEST(MdlDecomp, ThreadsExpandSideBySide)
{
    const Bytes compact = WholeModel();
    const ModelExpanded expected = ModelExpand(compact, u"x", {});
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] { EXPECT_EQ(ModelExpand(compact, u"x", {}).model, expected.model); });
    for (std::thread& thread : threads)
        thread.join();
}

TEST(MdlDecomp, TheArchiveKeepsTheStreams)
{
    constexpr FileId MODEL{420000}, WALK{420002};
    const TestRoot root;
    const HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
    FileSetDefaultArchive(archive);
    const auto hasStream = [](FileId file, MdlStream stream) { return FileArchiveFindStream(nullptr, file, stream); };

    // An animation file that nobody has expanded yet.
    const Bytes walk = File({{MDL_COMPACT_SKELETON, CompactSkeleton({{9, 0, 100}}).Chunk()}});
    const Owned<HFile> file(FileOpenId(WALK, FILE_ACCESS_WRITE));
    ASSERT_TRUE(FileWrite(file.get(), walk.data(), walk.size()));
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(WALK, name);
    const Bytes references = Joined({BytesOf(uint32_t{1}), NamesChunk({name})});
    const Bytes picture = BytesOf(uint32_t{1}, uint32_t{0}, uint32_t{1}, uint32_t{16}, uint32_t{77});
    const Bytes model = File({{MDL_COMPACT_SKELETON, CompactSkeleton().Chunk()},
                              {MDL_COMPACT_ANIMATION_FILES, references},
                              {MDL_COMPACT_PICTURE, picture}},
                             MDL_FILE_TYPE_PICTURE);

    std::shared_ptr<ModelBloatState> state;
    EXPECT_TRUE(ModelBloatFile(MODEL, model, &state));
    EXPECT_TRUE(hasStream(MODEL, MDL_STREAM_BLOATED_MODEL));
    EXPECT_TRUE(hasStream(MODEL, MDL_STREAM_COLLISION));
    EXPECT_FALSE(hasStream(MODEL, MDL_STREAM_PICTURE));
    EXPECT_TRUE(ModelBloatFile(MODEL, model, &state));
    EXPECT_TRUE(hasStream(MODEL, MDL_STREAM_PICTURE));
    EXPECT_FALSE(state);

    FileIdToNameNoStream(MODEL, name);
    const MdlFileRecords records = ModelFileLoad(name);
    EXPECT_EQ(records.skeleton->content->sequences.size(), 2u);

    EXPECT_FALSE(IMdlDecompUnpackUiImpostor(MODEL));     // its compact file isn't there
    HandleClose(archive);
    ModelDataFlush();
    ExeShutdown();
}
