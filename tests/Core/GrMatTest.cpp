#include "TestImage.h"
#include "TestMaterialData.h"
#include "TestModel.h"

#include "Graphics/Core/GrTexCube.h"
#include "Support/TestRoot.h"

namespace
{
Owned<HGrTexture> MakeTexture(uint32_t argb = 0xFFFFFFFF, uint32_t flags = 0)
{
    return Owned<HGrTexture>(GrTextureCreate(TestImage({4, 4}, argb).view, flags));
}

Owned<HGrMaterial> Create(const std::vector<GrMatLayer>& layers, uint32_t flags = 0, uint32_t order = GR_SORT_DEFAULT)
{
    return Owned<HGrMaterial>(GrMaterialCreate(layers, flags, order));
}

CIGrMaterial& ObjectOf(const Owned<HGrMaterial>& material)
{
    return *HandleGetObject(material.get(), GR_KEY_MATERIAL);
}

GrMaterialDrawInfo InfoOf(const Owned<HGrMaterial>& material)
{
    return GrMaterialGetDrawInfo(ObjectOf(material));
}

struct Pass
{
    std::vector<GrMatStage> records;
    bool isGiven, isLast;
};

// As a device asks that can do so many records at once.
std::vector<Pass> PassesOf(const Owned<HGrMaterial>& material, uint32_t most = 8)
{
    std::vector<Pass> passes;
    uint32_t counts[16];
    do
    {
        const auto i = static_cast<uint32_t>(passes.size());
        counts[i] = most;
        Pass pass = {std::vector<GrMatStage>(most), false, false};
        uint32_t flags;
        pass.isGiven =
            DdiMaterialGetPass(InfoOf(material).description, i, counts, pass.records.data(), &flags, &pass.isLast);
        pass.records.resize(counts[i]);
        passes.push_back(pass);
    } while (!passes.back().isLast && passes.size() < std::size(counts));
    return passes;
}
}

TEST(GrMat, EqualMaterialsAreOne)
{
    const auto texture = MakeTexture(), other = MakeTexture();
    const std::vector<GrMatLayer> layers = {{texture.get(), GR_OP_REPLACE}, {other.get(), GR_OP_SCREEN}};
    const auto first = Create(layers), same = Create(layers), later = Create(layers, 0, 12),
               lone = Create({{other.get(), GR_OP_REPLACE}});
    EXPECT_EQ(&ObjectOf(first), &ObjectOf(same));
    EXPECT_NE(&ObjectOf(first), &ObjectOf(later));
    EXPECT_EQ(InfoOf(first).description, InfoOf(later).description);
    EXPECT_EQ(InfoOf(first).textureSet, InfoOf(later).textureSet);
    EXPECT_NE(InfoOf(first).description, InfoOf(lone).description);

    // A layer that replaces all hides those below it.
    const auto hidden =
        Create({{texture.get(), GR_OP_ADD}, {texture.get(), GR_OP_SCREEN}, {other.get(), GR_OP_REPLACE}});
    EXPECT_EQ(&ObjectOf(hidden), &ObjectOf(lone));
}

TEST(GrMat, TranslucencyChoosesTheSortOrder)
{
    const auto texture = MakeTexture();
    const struct
    {
        std::vector<uint32_t> operations;
        uint32_t layerFlags, flags, order;
        uint32_t expectedOrder;
        bool isTranslucent, isMixed;
    } cases[] = {
        {{1, 1}, 0, 0, 0, 2, false, false},
        {{3, 3}, 0, GR_MATERIAL_SORTED, 0, 11, true, false},
        {{7}, 0, GR_MATERIAL_SORTED, 2, 11, true, true},
        {{7}, GR_LAYER_ALPHA_TEST, 0, 0, 2, false, false},
        {{7}, 0, 0, 9, 9, true, true},
        {{0}, 0, GR_MATERIAL_STENCIL_SUBTRACT, 0, 13, false, false},
        {{0}, 0, 0, 9, 2, false, false},
    };
    for (const auto& c : cases)
    {
        std::vector<GrMatLayer> layers;
        for (const uint32_t operation : c.operations)
            layers.push_back({texture.get(), GrLayerOp{operation}, c.layerFlags});
        const auto material = Create(layers, c.flags, c.order);
        const GrMaterialDrawInfo info = InfoOf(material);
        EXPECT_EQ(info.sortOrder, c.expectedOrder) << c.operations[0] << ' ' << c.order;
        EXPECT_EQ(bool(info.materialFlags & GR_MAT_TRANSLUCENT), c.isTranslucent);
        EXPECT_EQ(bool(info.materialFlags & GR_MAT_MIXED), c.isMixed);
        // Only where parts can't change places does their sorting matter.
        EXPECT_EQ(info.creationFlags & GR_MATERIAL_SORTED, c.isMixed ? c.flags & GR_MATERIAL_SORTED : 0);
    }
}

TEST(GrMat, RefusesWhatDoesntGoTogether)
{
    const auto texture = MakeTexture();
    CheckRecorder checks;
    EXPECT_FALSE(Create({}));
    EXPECT_FALSE(Create({{texture.get(), GrLayerOp{GR_LAYER_OPS}}}));
    EXPECT_FALSE(Create({{texture.get(), GR_OP_REPLACE}}, 0, 17));
    EXPECT_FALSE(Create({{nullptr, GR_OP_REPLACE}}));
    EXPECT_FALSE(Create({{texture.get(), GR_OP_REPLACE, GR_LAYER_NO_COLOR}}));
    EXPECT_FALSE(
        Create({{texture.get(), GR_OP_REPLACE, GR_LAYER_INPUT_ADDED | GR_LAYER_PART_COLOR | GR_LAYER_LIGHT_COLOR}}));
    EXPECT_FALSE(Create(std::vector<GrMatLayer>(33, {texture.get(), GR_OP_ADD})));
    // Coordinate sets 0 and 2 without 1.
    const GrMatPassStage stages[] = {{texture.get()}, {.texture = texture.get(), .texArray = 2}};
    const GrMatPass pass = {0, stages};
    EXPECT_EQ(GrMaterialCreateEx({&pass, 1}), nullptr);
    EXPECT_EQ(checks.Take(), 8);
}

TEST(GrMat, TextureSetsFollowChangedTextures)
{
    const auto texture = MakeTexture(0xFFFF0000, GR_TEX_MODIFIABLE);
    const Owned<HGrTexture> shared(GrTextureDuplicate(texture.get()));
    const auto material = Create({{texture.get(), GR_OP_REPLACE}});
    const auto idOf = [&]
    {
        uint32_t count;
        const uint32_t* ids = DdiMaterialGetTextures(InfoOf(material).textureSet, &count);
        return count == 1 ? ids[0] : GR_ID_NONE;
    };
    EXPECT_EQ(idOf(), GrTextureGetId(shared.get()));
    GrTextureAdjustColors(texture.get(), {.saturation = 0});
    EXPECT_EQ(idOf(), GrTextureGetId(texture.get()));
    EXPECT_NE(idOf(), GrTextureGetId(shared.get()));
}

TEST(GrMat, WaitingMaterialsAreReadyWithTheirTextures)
{
    TestRoot root;
    Array<uint8_t> bytes;
    GrImageEncode(bytes, u".tga", TestImage({4, 4}, 1).view);
    root.Write("a.tga", std::string(bytes.begin(), bytes.end()));
    const Owned<HGrTexture> texture(GrTextureLoad(u"C:\\a.tga"));
    const auto waits = Create({{texture.get(), GR_OP_REPLACE}}, GR_MATERIAL_WAITS),
               draws = Create({{texture.get(), GR_OP_REPLACE}});
    EXPECT_TRUE(GrMaterialIsReady(draws.get()));
    EXPECT_EQ(GrMaterialIsReady(waits.get()), GrTextureIsIdle(*GrTextureFromHandle(texture.get())));
    while (!GrTextureIsIdle(*GrTextureFromHandle(texture.get())))
        GrTextureFrameUpdate();
    EXPECT_TRUE(GrMaterialIsReady(waits.get()));
}

// ---- Passes --------------------------------------------------------------------------------------------------------

TEST(GrMat, LayersBecomePasses)
{
    const auto texture = MakeTexture();
    // The alpha part of a lone layer makes the stage; then nothing is left.
    const auto lone = Create({{texture.get(), GR_OP_REPLACE, GR_LAYER_INPUT_ADDED | GR_LAYER_PART_COLOR}});
    std::vector<Pass> passes = PassesOf(lone);
    ASSERT_EQ(passes.size(), 1);
    ASSERT_EQ(passes[0].records.size(), 2);
    EXPECT_EQ(passes[0].records[0].colorOp, 3);
    EXPECT_EQ(passes[0].records[0].alphaOp, GR_STAGE_NONE);
    EXPECT_EQ(passes[0].records[0].args, GR_ARG_TEXTURE_COLOR | GR_ARG_COMBINE_COLOR_A);
    EXPECT_EQ(passes[0].records[0].texture, 0);
    EXPECT_EQ(passes[0].records[1].colorOp, 0);
    EXPECT_EQ(passes[0].records[1].alphaOp, GR_STAGE_END);

    // Two that fit together need two passes on a device with one stage.
    const auto two =
        Create({{texture.get(), GR_OP_ADD}, {.texture = texture.get(), .operation = GR_OP_ADD, .texArray = 1}});
    EXPECT_EQ(PassesOf(two).size(), 1);
    passes = PassesOf(two, 2);
    ASSERT_EQ(passes.size(), 2);
    EXPECT_EQ(passes[1].records[0].texture, 1);
    EXPECT_EQ(passes[1].records[0].texArray, 1);
    EXPECT_EQ(passes[1].records[1].colorOp, 3);

    // With no room for a stage, or past the last pass, the device gets something harmless to draw.
    uint32_t counts[2] = {1, 8}, flags;
    GrMatStage records[8];
    bool isLast = false;
    EXPECT_FALSE(DdiMaterialGetPass(InfoOf(two).description, 0, counts, records, &flags, &isLast));
    EXPECT_EQ(counts[0], 2);
    EXPECT_EQ(records[1].alphaOp, GR_STAGE_END);
    EXPECT_TRUE(isLast);
}

TEST(GrMat, StagesAreGivenAsTheyAre)
{
    const auto texture = MakeTexture(), other = MakeTexture();
    const GrMatPassStage first[] = {{.texture = texture.get(), .args = 1, .flags = GR_LAYER_LAST_DEPTH},
                                    {.texture = nullptr, .args = 1, .colorOp = 23, .texArray = -2},
                                    {.texture = other.get(), .args = 1, .texArray = 1}};
    const GrMatPassStage second[] = {{.texture = other.get()}};
    const GrMatPass passes[] = {{0, first}, {21, second}};
    const Owned<HGrMaterial> material(GrMaterialCreateEx(passes));
    const std::vector<Pass> given = PassesOf(material);
    ASSERT_EQ(given.size(), 2);
    EXPECT_EQ(given[0].records.size(), 4);
    EXPECT_EQ(given[0].records[1].texture, -1);
    EXPECT_EQ(given[0].records[2].texture, 1);
    EXPECT_EQ(given[0].records[3].flags, GR_LAYER_LAST_DEPTH);
    EXPECT_EQ(given[1].records[1].colorOp, 7);
    EXPECT_EQ(InfoOf(material).materialFlags & (GR_MAT_BUMP | GR_MAT_GENERATED | GR_MAT_TRANSLUCENT),
              GR_MAT_BUMP | GR_MAT_GENERATED);
    EXPECT_EQ(GrMaterialGetTexArrayCount(ObjectOf(material)), 2);
    EXPECT_FALSE(PassesOf(material, 3)[0].isGiven);
}

TEST(GrMat, ProgramsKeepTheirCodeAndNames)
{
    const uint8_t code[] = {1, 2, 3};
    const char* names[] = {"skyHazeScale"};
    const Owned<HGrMaterialProgram> pixel(GrMaterialProgramCreate(GrProgramKind::PIXEL, code, names)),
        vertex(GrMaterialProgramCreate(GrProgramKind::VERTEX, code));
    const auto texture = MakeTexture();
    const GrMatProgramTexture textures[] = {{texture.get()}};
    const GrMatProgramPass pass = {pixel.get(), vertex.get(), 7, textures};
    const Owned<HGrMaterial> material(GrMaterialCreateFromPrograms({&pass, 1})),
        same(GrMaterialCreateFromPrograms({&pass, 1}));
    EXPECT_EQ(&ObjectOf(material), &ObjectOf(same));
    // Programs can't tell by themselves whether they take light.
    const Owned<HGrMaterial> lit(GrMaterialCreateFromPrograms({&pass, 1}, GR_MATERIAL_LIT));
    EXPECT_FALSE(InfoOf(material).materialFlags & GR_MAT_LIT);
    EXPECT_TRUE(InfoOf(lit).materialFlags & GR_MAT_LIT);
    const GrMatStage end = PassesOf(material)[0].records[1];
    const DdiProgram program = DdiMaterialGetProgram(end.program), program2 = DdiMaterialGetProgram2(end.program2);
    EXPECT_EQ(program.byteCount, 3);
    ASSERT_EQ(program.constantCount, 1);
    EXPECT_STREQ(program.constantNames[0], "skyHazeScale");
    EXPECT_EQ(program2.constantCount, 0);

    CheckRecorder checks;
    const GrMatProgramPass mixedUp = {vertex.get(), nullptr, 7, textures};
    EXPECT_EQ(GrMaterialCreateFromPrograms({&mixedUp, 1}), nullptr);
    EXPECT_EQ(checks.Take(), 1);
}

// ---- Data ----------------------------------------------------------------------------------------------------------

TEST(GrMatData, DescribesAMaterial)
{
    const auto texture = MakeTexture(), other = MakeTexture();
    const HGrTexture textures[] = {texture.get(), other.get()};
    const uint32_t transforms[] = {5};
    TestMaterialData data;
    data.Text("DX9S").Word(4).Word(77);
    data.AddHeader({.texArrays = 2, .textures = 2, .transforms = 1, .sortOrder = 4, .flags = 0x80});
    data.AddLayers({{0, 0, -1, 0, 1}, {6, 1, 0, 0x400, 0}, {6, -9, -1, 0, 99}});
    const Owned<HGrMaterial> material(GrMaterialCreateFromData(data.bytes, textures, transforms, 0x3E0));
    EXPECT_TRUE(GrMaterialIsReady(material.get()));
    const GrMaterialDrawInfo info = InfoOf(material);
    EXPECT_EQ(info.sortOrder, 7);
    EXPECT_TRUE(info.materialFlags & GR_MAT_TRANSLUCENT);
    EXPECT_EQ(GrMaterialGetTransformCount(ObjectOf(material)), 6);

    // In the order of the layers, whatever pass they stand in.
    std::vector<GrMatStage> stages;
    for (const Pass& pass : PassesOf(material))
        stages.insert(stages.end(), pass.records.begin(), pass.records.end() - 1);
    ASSERT_EQ(stages.size(), 3);
    EXPECT_EQ(stages[0].texture, 1);
    EXPECT_EQ(stages[1].texture, 0);
    EXPECT_EQ(stages[1].texTransform, 5);
    EXPECT_EQ(stages[2].texture, -1);     // the set has no 99
    EXPECT_EQ(stages[2].texArray, -2);

    const DdiMaterialChunk chunk = DdiMaterialGetChunk(info.description, 0x53395844);
    ASSERT_EQ(chunk.size, 12);
    EXPECT_EQ(chunk.chunk[8], 77);
    EXPECT_EQ(chunk.transforms[0], 5);
}

TEST(GrMatData, WhatLacksTexturesOrTransformsDrawsNothing)
{
    const auto texture = MakeTexture();
    const HGrTexture textures[] = {texture.get(), texture.get()};
    const struct
    {
        TestMaterialData::Header header;
        bool isReady;
    } cases[] = {{{}, true},
                 {{.textures = 3}, false},
                 {{.transforms = 1}, false},
                 {{.texArrays = 9}, false},
                 {{.transforms = 9}, false}};
    for (const auto& c : cases)
    {
        const Owned<HGrMaterial> material(
            GrMaterialCreateFromData(TestMaterialData().AddHeader(c.header).bytes, textures));
        EXPECT_EQ(GrMaterialIsReady(material.get()), c.isReady);
    }
    const Owned<HGrMaterial> empty(GrMaterialCreateFromData(TestMaterialData().bytes, {}));
    EXPECT_FALSE(GrMaterialIsReady(empty.get()));
}

// Chunks may lie about their sizes and about where their lists are.
TEST(GrMatData, DamagedChunksCountAsMissing)
{
    const auto texture = MakeTexture();
    const HGrTexture textures[] = {texture.get()};
    const auto isGiven = [&](const TestMaterialData& data)
    {
        const Owned<HGrMaterial> material(GrMaterialCreateFromData(data.bytes, textures));
        EXPECT_TRUE(GrMaterialIsReady(material.get()));
        return PassesOf(material)[0].isGiven;
    };
    const TestMaterialData::Layer layer = {3, 0, -1, 0, 0};
    EXPECT_TRUE(isGiven(TestMaterialData().AddHeader({}).AddLayers({layer})));
    for (const size_t count : {0, 33})
        EXPECT_FALSE(isGiven(TestMaterialData().AddHeader({}).AddLayers({count, layer}))) << count << " layers";

    // Behind the file's header and the first chunk: the second one's tag, its size, the count, five offsets.
    constexpr size_t SIZE_AT = 8 + 32 + 4, OFFSETS_AT = SIZE_AT + 8;
    for (const size_t at : {SIZE_AT, OFFSETS_AT, OFFSETS_AT + 16})
        for (const uint32_t wrong : {45u, 0x7FFFFFFCu, 0xFFFFFFF0u, 0xFFFFFFF8u, 0xFFFFFFFFu})
        {
            TestMaterialData data;
            data.AddHeader({}).AddLayers({layer});
            std::memcpy(&data.bytes[at], &wrong, sizeof wrong);
            EXPECT_FALSE(isGiven(data)) << wrong << " at " << at;
        }
}

TEST(GrMatData, ComesFromFiles)
{
    TestRoot root;
    root.Write("a.amat", TestMaterialData().AddHeader({.textures = 0, .sortOrder = 11}).String());
    root.Write("b.amat", "AMAT but no more");
    root.Write("endless.amat", TestMaterialData().AddHeader({.textures = 0}).String() + std::string(2 << 20, '\0'));
    const Owned<HGrMaterial> first(GrMaterialCreateFromFile(u"C:\\a.amat", {})),
        same(GrMaterialCreateFromFile(u"C:\\a.amat", {})), damaged(GrMaterialCreateFromFile(u"C:\\b.amat", {})),
        endless(GrMaterialCreateFromFile(u"C:\\endless.amat", {})),
        missing(GrMaterialCreateFromFile(u"C:\\c.amat", {}));
    EXPECT_EQ(&ObjectOf(first), &ObjectOf(same));
    EXPECT_EQ(InfoOf(first).sortOrder, 9);     // waits for the file
    for (const auto* material : {&damaged, &endless, &missing})
    {
        InfoOf(*material);
        EXPECT_FALSE(GrMaterialIsReady(material->get()));
    }
    // One that was missing may be there the next time.
    root.Write("c.amat", TestMaterialData().AddHeader({.textures = 0}).String());
    const Owned<HGrMaterial> later(GrMaterialCreateFromFile(u"C:\\c.amat", {}));
    GrMaterialFilesUpdate();
    InfoOf(later);
    EXPECT_TRUE(GrMaterialIsReady(later.get()));
}

// However many a map's models name, each as large as may be.
TEST(GrMatData, FilesHaveTheirRoomTogether)
{
    TestRoot root;
    root.Write("a.amat", TestMaterialData().AddHeader({.textures = 0}).String() + std::string(1'000'000, '\0'));
    std::u16string name = u"C:\\a.amat";
    const auto isReady = [&](const Owned<HGrMaterial>& material)
    {
        InfoOf(material);
        return GrMaterialIsReady(material.get());
    };
    std::vector<Owned<HGrMaterial>> materials;
    for (int i = 0; i < 40; ++i, name.insert(2, u"\\."))
    {
        materials.emplace_back(GrMaterialCreateFromFile(name.c_str(), {}));
        EXPECT_EQ(isReady(materials.back()), i < 33) << i;
    }
    materials.clear();
    EXPECT_TRUE(isReady(Owned<HGrMaterial>(GrMaterialCreateFromFile(name.c_str(), {}))));
}

// ---- Debug modes ---------------------------------------------------------------------------------------------------

TEST(GrDebug, ModesChangeHowTheDeviceClears)
{
    TestDevice test;
    const struct
    {
        uint32_t mode, overlay, flags, color;
    } cases[] = {{1, 1, DDI_CLEAR_DEPTH, 5},
                 {3, 0, DDI_CLEAR_DEPTH | DDI_CLEAR_TARGET, 0x80},
                 {4, 0, DDI_CLEAR_DEPTH | DDI_CLEAR_TARGET, 0x80},
                 {5, 0, DDI_CLEAR_DEPTH, 5},
                 {0, 0, DDI_CLEAR_DEPTH, 5}};
    for (const auto& c : cases)
    {
        GrDeviceSetDebugMode(test.device, c.mode);
        GrDeviceClear(test.device, DDI_CLEAR_DEPTH, 5);
        GrDeviceFlush(test.device);
        uint32_t overlay = 9, flags = 0, color = 0;
        for (const DdiRecorder::Packet& packet : test.layer.Take())
            if (const auto* mode = packet.As<DdiOverlayMode>())
                overlay = mode->mode;
            else if (const auto* clear = packet.As<DdiClear>())
            {
                flags = clear->flags;
                color = clear->color;
            }
        EXPECT_EQ(overlay, c.overlay) << c.mode;
        EXPECT_EQ(flags, c.flags) << c.mode;
        EXPECT_EQ(color, c.color) << c.mode;
    }
}
