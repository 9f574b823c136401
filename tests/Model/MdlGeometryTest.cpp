#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatConst.h"
#include "Model/MdlInt.h"
#include "ModelFile.h"

#include <gtest/gtest.h>

namespace
{
const char16_t* const NAMES[] = {u"skin", u"glow"};

MdlResult Read(const Bytes& chunk, MdlGeometryContent& content)
{
    content.textureNames = NAMES;
    content.binaryMaterialNames = NAMES;
    return ModelFileParseGeometry(chunk, content);
}

// One emitter with two sources, the second on the earlier location, and a plane.
void AddEmitter(GeometryFile& file, uint32_t material)
{
    MdlEmitter emitter = {};
    emitter.bone = -1;
    emitter.material = material;
    emitter.sourceCount = 2;
    emitter.planeCount = 1;
    MdlFileSource late = {};
    late.location = 4;
    MdlFileSource early = {};
    early.location = 1;
    file.emitters = BytesOf(emitter, late, early, MdlFilePlane{{0, 0, 1, 5}, 6}, uint32_t{2});
    file.header.emitterSize = static_cast<uint32_t>(file.emitters.size());
    file.header.emitterCount = 1;
    file.header.sourceCount = 2;
    file.header.planeCount = 1;
}

void AddEmitters(GeometryFile& file, uint32_t count, uint32_t sourcesOfEach)
{
    MdlEmitter emitter = {};
    emitter.bone = -1;
    emitter.sourceCount = sourcesOfEach;
    for (uint32_t i = 0; i < count; ++i)
        Append(file.emitters, BytesOf(emitter));
    for (uint32_t i = 0; i < count * sourcesOfEach; ++i)
        Append(file.emitters, BytesOf(MdlFileSource{}));
    file.header.emitterSize = static_cast<uint32_t>(file.emitters.size());
    file.header.emitterCount = count;
    file.header.sourceCount = count * sourcesOfEach;
}

void AddCloth(GeometryFile& file, uint32_t count, uint16_t constraintsOfEach)
{
    MdlFileCloth cloth = {};
    cloth.iterations = 31;
    cloth.constraintCounts[0] = constraintsOfEach;
    const size_t size = sizeof cloth + constraintsOfEach * (2 * sizeof(uint16_t) + sizeof(float));
    file.header.flags = MDL_FILE_CLOTH;
    file.cloth = BytesOf(static_cast<uint32_t>(count * size), count);
    for (uint32_t i = 0; i < count; ++i)
    {
        Append(file.cloth, BytesOf(cloth));
        file.cloth.resize(2 * sizeof(uint32_t) + (i + 1) * size);
    }
}

// Two ranges of bones, a coarser level without any triangles, and a seam.
Bytes SkinnedGeoset()
{
    const MdlFileGeoset geoset = {0, 1, {3, 3, 0}, 3, 0x17, 2, 3, 1};
    constexpr std::array<uint16_t, 3> INDICES = {2, 1, 0};
    struct Vertex
    {
        Vec3 position;
        uint32_t range;
        Vec3 normal;
        Vec2 texCoords;
    };
    return BytesOf(geoset, INDICES, std::array<Vertex, 3>{{{{}, 0, {}, {}}, {{}, 1, {}, {}}, {{}, 1, {}, {7, 8}}}},
                   std::array<uint32_t, 2>{1, 2}, std::array<uint32_t, 3>{5, 2, 8}, MdlSeam{1, {33, 44}});
}

// Something in every section.
GeometryFile Everything()
{
    GeometryFile file;
    file.header.flags = MDL_FILE_CLOTH | MDL_FILE_LIGHTNING;
    file.header.fileFlags = MDL_FILE_SWAYS | 0x10;
    file.header.hasSlots = 1;
    file.header.lightCount = 1;
    file.header.lightAnimationCount = 1;
    file.lights = BytesOf(MdlLight{1, 10, 20, 30, 1, 0, 0, {}}, MdlFileLightAnimation{1, 0, 1, 1, 0, 0}, 0.7f,
                          MdlLightColor{1, 2, 3}, 0.123456f, 9.0f);

    // Two materials: one stage, and two. Then the columns.
    file.header.materialCount = 2;
    file.header.stageCount = 3;
    file.materials = BytesOf(MdlFileMaterial{MDL_FILE_MATERIAL_TWO_SIDED, 8, 77, 0, 1}, MdlFileMaterial{0, 2, 0, 1, 2},
                             std::array<uint16_t, 3>{0x42, 0xA, 0x10}, std::array<int8_t, 3>{0, 1, -2},
                             std::array<uint32_t, 3>{55, 0, 0}, std::array<uint8_t, 3>{0, 3, 7},
                             std::array<uint8_t, 3>{0, 0x81, 0x7F}, std::array<uint8_t, 3>{0x21, 5, 0});

    file.header.binaryMaterialCount = 1;
    file.header.binaryStageCount = 1;
    file.header.constantCount = 1;
    file.header.binaryTransformCount = 1;
    file.binaryMaterials =
        BytesOf(MdlFileBinaryMaterial{0, 1, 0, 1, 1, 1}, uint16_t{0}, uint8_t{1}, uint8_t{2},
                uint32_t{MDL_CONSTANT_FLOAT}, uint32_t{88}, std::array<char, 5>{"glow"}, uint32_t{0}, uint32_t{99});

    MdlFileCloth cloth = {};
    cloth.rangeCount = 1;
    cloth.rangeBoneCount = 1;
    cloth.iterations = 2;
    cloth.vertexCount = 4;
    cloth.indexCount = 3;
    cloth.pinnedCount = 1;
    cloth.constraintCounts[0] = 1;
    cloth.coarseVertexCount = 3;
    const Bytes body = BytesOf(cloth, uint32_t{1}, uint32_t{3}, uint32_t{0}, std::array<Vec3, 4>{},
                               std::array<uint16_t, 3>{0, 1, 2}, std::array<uint16_t, 2>{1, 2}, 12.5f,
                               std::array<float, 3>{0.5f, 0.25f, 0.25f}, std::array<uint16_t, 3>{2, 1, 0});
    file.cloth = BytesOf(static_cast<uint32_t>(body.size()), uint32_t{1});
    Append(file.cloth, body);

    MdlLightning lightning = {};
    lightning.sourceCount = 1;
    lightning.targetCount = 1;
    file.header.lightningCount = 1;
    file.lightning = BytesOf(lightning, MdlLightningSource{}, MdlLightningTarget{2, 0, {3, 4}, 5});

    file.header.geosetCount = 2;
    Append(file.geosets, SkinnedGeoset());

    file.header.collisionCount = 1;
    file.header.wallCount = 1;
    constexpr std::array<uint16_t, 1> ONE_INDEX = {0};
    file.collision =
        BytesOf(MdlFileMesh{1, 1}, ONE_INDEX, Vec3{1, 2, 3}, uint32_t{0}, MdlFileMesh{1, 1}, ONE_INDEX, Vec3{});

    file.header.streakSetCount = 1;
    file.header.streakCount = 1;
    file.streaks = BytesOf(MdlStreakSet{1, -1, 9, 0}, MdlStreak{});

    file.header.visibilityActionCount = 1;
    file.visibility = BytesOf(uint32_t{1}, MdlVisibilityAction{MdlVisibilityKind::CLOTH, 0});
    AddEmitter(file, 1);
    return file;
}
}

TEST(MdlGeometry, ReadsEverySection)
{
    MdlGeometryContent content;
    ASSERT_EQ(Read(Everything().Chunk(), content), MDL_LOADED);
    EXPECT_EQ(content.options, uint32_t{MDL_GEOMETRY_WORLD_BONE | MDL_GEOMETRY_FULL_PASS | MDL_GEOMETRY_SWAYS});
    EXPECT_EQ(content.boneCount, 10u);     // the streaks follow the last one

    const MdlLightAnimation& animation = content.lightAnimations[0];
    EXPECT_EQ(animation.color.times[0], 70000) << "the product in single precision";
    EXPECT_EQ(animation.intensity.times[0], 12345);
    EXPECT_EQ(animation.intensity.At(0), 9);

    ASSERT_EQ(content.materials.size(), 2u);
    const MdlMaterial& first = content.materials[0];
    EXPECT_EQ(first.flags, uint32_t{GR_MATERIAL_TWO_SIDED});
    EXPECT_EQ(first.sortOrder, 11u);
    EXPECT_EQ(first.colorTrack, 77u);
    EXPECT_EQ(first.stages[0].slot, 0u);
    EXPECT_TRUE(first.stages[0].hasSecondTexture);
    EXPECT_EQ(first.stages[0].flags, uint32_t{GR_LAYER_TRANSFORM}) << "an alpha part without an input is none";
    EXPECT_EQ(first.stages[0].textureTrack, 55u);
    const MdlMaterial& second = content.materials[1];
    EXPECT_EQ(second.options, uint32_t{MDL_MATERIAL_LIT | MDL_MATERIAL_ONE_LEVEL}) << "particles use it";
    EXPECT_EQ(second.program, 1u);
    EXPECT_EQ(second.stages[0].operation, GR_OP_ADD_TO_FADED);
    EXPECT_TRUE(second.stages[0].isCube);
    EXPECT_EQ(second.stages[0].slot, 4u);
    EXPECT_EQ(second.stages[1].texArray, -2);
    EXPECT_EQ(second.stages[1].slot, MDL_NO_SLOT);

    const MdlBinaryMaterial& binary = content.binaryMaterials[0];
    EXPECT_EQ(binary.name, 1u);
    EXPECT_EQ(binary.textures[0].slot, 1u);
    EXPECT_EQ(binary.textureTracks[0], 99u);
    EXPECT_STREQ(content.constants[binary.firstConstant].name, "glow");
    EXPECT_EQ(content.constants[0].constant, GrMatConstDefineVector("glow"));
    EXPECT_EQ(content.constants[0].track, 88u);

    const MdlCloth& cloth = content.cloth[0];
    EXPECT_EQ(cloth.bones[0], 3u);
    EXPECT_EQ(cloth.constraints[0][0].second, 2u);
    EXPECT_EQ(cloth.constraints[0][0].length, 12.5f);
    EXPECT_EQ(cloth.places[0].weights[0], 0.5f);
    EXPECT_EQ(cloth.places[0].vertices[0], 2u);
    EXPECT_EQ(content.lightningTargets[0].location, 5u);

    const MdlGeoset& skinned = content.geosets[1];
    EXPECT_TRUE(skinned.isDetail);
    EXPECT_EQ(skinned.indices[1].data(), skinned.indices[0].data());
    EXPECT_TRUE(skinned.indices[2].empty());
    EXPECT_EQ(skinned.bones[2], 8u);
    EXPECT_EQ(skinned.seams[0].key[1], 44u);
    EXPECT_EQ(content.collision[0].vertices[0], (Vec3{1, 2, 3}));

    EXPECT_EQ(content.sources[0].location, 1u);
    EXPECT_EQ(content.sources[0].rank, 0u);
    EXPECT_EQ(content.planes[0].response, GrCloudResponse::STOP);
    EXPECT_EQ(content.visibilityActions[0][0].kind, MdlVisibilityKind::CLOTH);
}

TEST(MdlGeometry, RefusesWhatIsCutOffOrTooLong)
{
    Bytes bytes = Everything().Chunk();
    for (size_t size = 0; size < bytes.size(); ++size)
    {
        MdlGeometryContent content;
        EXPECT_NE(Read(Bytes(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(size)), content), MDL_LOADED)
            << size;
    }
    bytes.push_back(0);
    MdlGeometryContent content;
    EXPECT_EQ(Read(bytes, content), MDL_BYTES_LEFT);
}

TEST(MdlGeometry, RefusesWhatMakesNoSense)
{
    const auto setGeoset = [](GeometryFile& file, size_t at, uint32_t value)
    { std::memcpy(&file.geosets[at], &value, sizeof value); };
    constexpr size_t INDICES = sizeof(MdlFileGeoset);
    constexpr size_t RANGES = INDICES + 3 * sizeof(uint16_t) + 3 * 24;
    const struct
    {
        const char* what;
        std::function<void(GeometryFile&)> spoil;
        MdlResult result;
    } cases[] = {
        {"texture without a name", [](GeometryFile& f) { f.materials[sizeof(MdlFileMaterial) + 8] = 2; },
         MDL_BAD_MATERIALS},
        {"stage of no material", [](GeometryFile& f) { f.materials[7] = 0; }, MDL_BAD_MATERIALS},
        {"unknown program", [](GeometryFile& f) { f.materials[6] = 3; }, MDL_BAD_MATERIALS},
        {"unknown coordinates", [](GeometryFile& f) { f.materials[sizeof(MdlFileMaterial) + 2] = 0xF0; },
         MDL_BAD_MATERIALS},
        {"geoset without its material", [](GeometryFile& f) { f.geosets[0] = 1; }, MDL_BAD_GEOSETS},
        {"index without its vertex", [](GeometryFile& f) { f.geosets[INDICES] = 3; }, MDL_BAD_GEOSETS},
        {"five bones in a range", [&](GeometryFile& f) { setGeoset(f, RANGES, 5); }, MDL_BAD_GEOSETS},
        {"bone of no model", [&](GeometryFile& f) { setGeoset(f, RANGES + 4, 0x10000); }, MDL_BAD_GEOSETS},
        {"too many seams",
         [](GeometryFile& f)
         {
             constexpr uint32_t COUNT = MDL_SEAMS_MAX + 1;
             const MdlFileGeoset geoset = {0, 0, {3, 3, 3}, COUNT, 0x1, 1, 1, COUNT};
             f.geosets =
                 BytesOf(geoset, std::array<uint16_t, 3>{0, 1, 2}, std::array<Vec3, COUNT>{}, uint32_t{1}, uint32_t{0});
             for (uint32_t vertex = 0; vertex < COUNT; ++vertex)
                 Append(f.geosets, BytesOf(MdlSeam{vertex, {1, 2}}));
         },
         MDL_BAD_GEOSETS},
        {"vertex of no range",
         [](GeometryFile& f)
         {
             f.geosets = SkinnedGeoset();
             f.geosets[INDICES + 3 * sizeof(uint16_t) + sizeof(Vec3)] = 2;
         },
         MDL_BAD_GEOSETS},
        {"vertices beyond all bytes", [&](GeometryFile& f) { setGeoset(f, offsetof(MdlFileGeoset, vertexCount), ~0u); },
         MDL_BAD_GEOSETS},
        {"emitter without its material", [](GeometryFile& f) { AddEmitter(f, 1); }, MDL_BAD_EMITTERS},
        {"too many emitters", [](GeometryFile& f) { AddEmitters(f, MDL_EMITTERS_MAX + 1, 1); }, MDL_BAD_EMITTERS},
        {"too many sources of one", [](GeometryFile& f) { AddEmitters(f, 1, MDL_SOURCES_MAX + 1); }, MDL_BAD_EMITTERS},
        {"too many sources of all",
         [](GeometryFile& f) { AddEmitters(f, MDL_RECORDS_MAX / MDL_SOURCES_MAX + 1, MDL_SOURCES_MAX); },
         MDL_BAD_EMITTERS},
        {"too many planes of one",
         [](GeometryFile& f)
         {
             MdlEmitter emitter = {};
             emitter.bone = -1;
             emitter.planeCount = f.header.planeCount = MDL_PLANES_MAX + 1;
             f.emitters = BytesOf(emitter);
             f.emitters.resize(sizeof emitter + emitter.planeCount * (sizeof(MdlFilePlane) + sizeof(uint32_t)));
             f.header.emitterSize = static_cast<uint32_t>(f.emitters.size());
             f.header.emitterCount = 1;
         },
         MDL_BAD_EMITTERS},
        {"too many pieces of cloth", [](GeometryFile& f) { AddCloth(f, MDL_CLOTH_MAX + 1, 0); }, MDL_BAD_CLOTH},
        {"too many ranges",
         [](GeometryFile& f)
         {
             constexpr uint32_t COUNT = MDL_RANGES_MAX + 1;
             const MdlFileGeoset geoset = {0, 0, {3, 3, 3}, 3, 0x7, COUNT, COUNT, 0};
             f.geosets = BytesOf(geoset, std::array<uint16_t, 3>{0, 1, 2}, std::array<float, 3 * 7>{});
             for (uint32_t i = 0; i < 2 * COUNT; ++i)
                 Append(f.geosets, BytesOf(uint32_t{i < COUNT}));
         },
         MDL_BAD_GEOSETS},
        {"cloth that takes too long", [](GeometryFile& f) { AddCloth(f, 1, 0xFFFF); }, MDL_BAD_CLOTH},
        {"too much lightning",
         [](GeometryFile& f)
         {
             f.header.flags = MDL_FILE_LIGHTNING;
             f.header.lightningCount = MDL_LIGHTNING_MAX + 1;
             MdlLightning lightning = {};
             lightning.sourceCount = lightning.targetCount = 1;
             f.lightning = BytesOf(lightning);
             f.lightning.resize(f.header.lightningCount * sizeof lightning);
             Append(f.lightning, BytesOf(MdlLightningSource{}, MdlLightningTarget{}));
         },
         MDL_BAD_LIGHTNING},
        {"light whose time is no number",
         [](GeometryFile& f)
         {
             f.header.lightCount = 1;
             f.header.lightAnimationCount = 1;
             f.lights = BytesOf(MdlLight{}, MdlFileLightAnimation{1, 0, 0, 1, 0, 0}, NAN, 1.0f);
         },
         MDL_BAD_LIGHTS},
        {"too many actions at a time",
         [](GeometryFile& f)
         {
             f.header.visibilityActionCount = 1;
             f.visibility = BytesOf(MDL_RECORDS_MAX + 1);
             f.visibility.resize(sizeof(uint32_t) + (MDL_RECORDS_MAX + 1) * sizeof(MdlVisibilityAction));
         },
         MDL_BAD_VISIBILITY_ACTIONS},
        {"action on nothing",
         [](GeometryFile& f)
         {
             f.header.visibilityActionCount = 1;
             f.visibility = BytesOf(uint32_t{1}, MdlVisibilityAction{MdlVisibilityKind::GEOSET, 1});
         },
         MDL_BAD_VISIBILITY_ACTIONS},
    };
    for (const auto& c : cases)
    {
        GeometryFile file;
        c.spoil(file);
        MdlGeometryContent content;
        EXPECT_EQ(Read(file.Chunk(), content), c.result) << c.what;
    }
}

TEST(MdlGeometry, StagesLoseWhatContradictsItself)
{
    const struct
    {
        uint32_t file, core;
    } cases[] = {
        {0x1 | 0x4, GR_LAYER_INPUT_ADDED | GR_LAYER_PART_COLOR},
        {0x3 | 0x4, 0},           // two kinds of alpha: none, and so no input for it
        {0x2 | 0x4 | 0x8, 0},     // both inputs
        {0x2 | 0x8 | 0x1000, GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA},
        {0x10 | 0x80, GR_LAYER_NO_COLOR | GR_LAYER_CLAMP_U},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ModelConvertStageFlags(c.file), c.core) << std::hex << c.file;
}
