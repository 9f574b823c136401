#include "CompositeFiles.h"
#include "Core/TestImage.h"
#include "Graphics/Core/GrModelInt.h"

namespace
{
// Of what is at a pixel of the clothes' texture, whose sides are 512.
uint32_t AlphaAt(HComposite composite, uint32_t x, uint32_t y, float side = 512)
{
    const Owned<HModel> model(CompositeGetModel(composite));
    const ModelSlotTexture clothes = ModelGetTexture(model.get(), COMPOSITE_TARGET_CLOTHES);
    return GrTextureSampleAlpha(clothes.texture.get(), (static_cast<float>(x) + 0.5f) / side,
                                (static_cast<float>(y) + 0.5f) / side);
}
}

TEST_F(CompositeFiles, ClothesArePaintedWhereTheirPlacesAre)
{
    WriteTexture(CLOTH, {512, 256}, 200);
    const Owned<HCompositePlayer> knight = MakeKnight();
    CompositePlayerSetItem(knight.get(), ITEM_CHEST, 0, 1);
    CompositeProcessPending();
    for (const CompositeRect& rect :
         ConstCompositeGetRects(ProfessionId{KNIGHT}, 0, COMPOSITE_TARGET_CLOTHES, COMPOSITE_CHEST))
    {
        EXPECT_NEAR(AlphaAt(knight.get(), rect.left, rect.top), 200, 3);
        EXPECT_NEAR(AlphaAt(knight.get(), rect.right - 1, rect.bottom - 1), 200, 3);
    }
    EXPECT_EQ(AlphaAt(knight.get(), 400, 200), 0u) << "the hands";
}

// Half of the texture arrives first; it is drawn larger until the other has come.
TEST_F(CompositeFiles, SmallerTexturesStandInForThoseToCome)
{
    WriteTexture(FileId{IdNumber(CLOTH) + 1}, {256, 128}, 100);
    const Owned<HCompositePlayer> knight = MakeKnight();
    CompositePlayerSetItem(knight.get(), ITEM_CHEST, 0, 1);
    CompositeProcessPending();
    EXPECT_NEAR(AlphaAt(knight.get(), 20, 20), 100, 3);
    EXPECT_TRUE(CompositeTextureCacheGet(CLOTH, COMPOSITE_CACHE_FROM_FULL).isSubstitute);

    WriteTexture(CLOTH, {512, 256}, 200);
    CompositeProcessPending();
    EXPECT_NEAR(AlphaAt(knight.get(), 20, 20), 200, 3);
}

// File servers send any size, and such a texture would be twice as large.
TEST_F(CompositeFiles, NothingStandsInForTexturesThatNobodyCanWear)
{
    for (const ImgSize size : {ImgSize{16384, 4}, {512, 512}, {100, 100}, {1, 1}})
    {
        WriteTexture(FileId{IdNumber(CLOTH) + 1}, size, 100);
        EXPECT_FALSE(CompositeTextureCacheGet(CLOTH, COMPOSITE_CACHE_FROM_FULL).isSubstitute) << size.width;
        CompositeCachesFlush();
    }
}

// A file can name any number of clothes whose own textures never come.
TEST_F(CompositeFiles, TexturesThatStandInHaveAnEnd)
{
    constexpr uint32_t FIRST = 500'000, MANY = 100;
    const ImgView half = {GrImageAlloc(IMG_ARGB_8888, {256, 256}, 1), nullptr, IMG_ARGB_8888, {256, 256}, 1};
    std::memset(half.levels[0], 100, 256 * 256 * sizeof(uint32_t));
    Array<uint8_t> bytes;
    ASSERT_TRUE(GrImageEncode(bytes, u".tga", half));
    GrImageFree(half.levels);
    uint32_t count = 0;
    for (uint32_t file = FIRST; file < FIRST + 2 * MANY; file += 2)
    {
        Write(FileId{file + 1}, {bytes.begin(), bytes.end()});
        const CompositeCached cached = CompositeTextureCacheGet(FileId{file}, COMPOSITE_CACHE_FROM_FULL);
        EXPECT_TRUE(cached.isSubstitute);
        count += DdiTextureGetInfo(GrTextureGetId(cached.texture.get())).size.width == 512;
    }
    EXPECT_GT(count, MANY / 2);
    EXPECT_LT(count, MANY);
}

// A character is put together anew when one has come, also for a cape.
TEST_F(CompositeFiles, CapesWaitForTheirFullTexture)
{
    WriteTexture(FileId{IdNumber(CAPE_CLOTH) + 1}, {256, 128}, 100);
    const Owned<HCompositePlayer> knight = MakeKnight();
    const Owned<HModel> model(CompositeGetModel(knight.get()));
    const auto shown = [&model]
    { return GrRef(GrIdFromHandle(GR_ID_MODEL, MdlGetInstance(model.get())->model.get())); };
    CompositePlayerSetEmblemColor(knight.get(), 1);
    CompositeProcessPending();
    const GrRef<GrModel> first = shown();
    CompositeProcessPending();
    EXPECT_EQ(shown().Get(), first.Get());
    WriteTexture(CAPE_CLOTH, {512, 256}, 200);
    CompositeProcessPending();
    EXPECT_NE(shown().Get(), first.Get());
}

// Whoever leads a guild can change its cape thousands of times between two frames.
TEST_F(CompositeFiles, OfManyEmblemsOnlyTheLastIsPainted)
{
    const Owned<HCompositePlayer> knight = MakeKnight();
    const Owned<HModel> model(CompositeGetModel(knight.get()));
    const auto countClones = [&](uint32_t emblems)
    {
        const uint32_t before = GrTextureGetCloneCount();
        for (uint32_t i = 0; i < emblems; ++i)
            CompositePlayerSetEmblem(knight.get(), {1 + i, 2, 3, 0, 1, 1, 0}, 0);
        CompositeProcessPending();
        GrTextureFinishPending(ModelGetTexture(model.get(), COMPOSITE_TARGET_EMBLEM).texture.get());
        return GrTextureGetCloneCount() - before;
    };
    const uint32_t clones = countClones(1);
    EXPECT_GT(clones, 0u);
    EXPECT_EQ(countClones(20), clones);
}

TEST_F(CompositeFiles, ItemsWithoutAPictureShowTheDefault)
{
    const Owned<HGrTexture> none(LoadUiTexture(ITEM_PAINTED, ITEM_COMPOSITE, 0, 0));
    const Owned<HGrTexture> usual(ModelFileLoadUiTexture(IdNumber(GeometryOf(ITEM_CHEST)), 0));
    EXPECT_TRUE(none);
    EXPECT_TRUE(usual);
}

// Files say any size, and a bag shows a hundred of them, each in colours of its own.
TEST_F(CompositeFiles, OnlyTheShownPartOfAnItemsPictureIsDyed)
{
    constexpr FileId PICTURE{54560}, MASK{54561};
    constexpr uint32_t RED_DYE = 5, ALPHA = 200;
    WriteTexture(PICTURE, {512, 512}, ALPHA);
    WriteTexture(MASK, {512, 512}, 255);
    const uint32_t before = GrTextureGetCloneCount();
    const Owned<HGrTexture> dyed(ModelFileLoadUiTextureDyed(IdNumber(GeometryOf(ITEM_CHEST)), 0, RED_DYE, 1));
    EXPECT_NEAR(DevicePixels(dyed.get()).back() >> 24, ALPHA, 10);
    EXPECT_EQ(GrTextureGetCloneCount(), before);
}

// Each has textures of its own, which fill the memory, and keep a picture waiting.
TEST_F(CompositeFiles, CrowdsAreLessDetailedAndComeOneAfterTheOther)
{
    constexpr size_t PEOPLE = 200, CROWD = 700;
    WriteTexture(FileId{IdNumber(CLOTH) + 1}, {256, 128}, 100);     // with half the detail
    std::vector<Owned<HCompositePlayer>> people;                    // each nearer than those before
    const auto dress = [&people](uint32_t flags)
    {
        const Vec3 place = {static_cast<float>(CROWD - people.size()), 0, 0};
        auto made = CompositePlayerCreate(flags, CompositeResolution::FULL,
                                          CharDataMakeField(APPEARANCE_PROFESSION, KNIGHT), place);
        CompositePlayerSetItem(made.composite.get(), ITEM_CHEST, 0, 1);
        return std::move(made.composite);
    };
    while (people.size() < PEOPLE)
        people.push_back(dress(COMPOSITE_ONE_OF_MANY));
    const auto isShown = [](const auto& somebody) { return !Shown(somebody.get()).empty(); };
    const auto countShown = [&] { return std::ranges::count_if(people, isShown); };
    const Owned<HCompositePlayer> player = dress(0);
    CompositeProcessPending();
    EXPECT_LT(countShown(), 20) << "also as long as files are on the way";
    EXPECT_TRUE(isShown(player));
    EXPECT_TRUE(isShown(people.back()));
    EXPECT_FALSE(isShown(people.front()));

    WriteTexture(CLOTH, {512, 256}, 200);
    for (uint32_t frame = 0; frame < 10; ++frame)
        CompositeProcessPending();
    EXPECT_EQ(countShown(), PEOPLE);
    EXPECT_NEAR(AlphaAt(people.front().get(), 20, 20), 200, 3);
    EXPECT_NEAR(AlphaAt(people.back().get(), 20, 20), 100, 3);
    EXPECT_NEAR(AlphaAt(player.get(), 20, 20), 200, 3);

    while (people.size() < CROWD)
        people.push_back(dress(COMPOSITE_ONE_OF_MANY));
    for (uint32_t frame = 0; frame < 20; ++frame)
        CompositeProcessPending();
    EXPECT_LT(countShown(), 600);
    EXPECT_TRUE(isShown(people.back()));
    people.erase(people.begin(), people.begin() + PEOPLE);
    for (uint32_t frame = 0; frame < 20; ++frame)
        CompositeProcessPending();
    EXPECT_EQ(countShown(), CROWD - PEOPLE) << "when others have gone";
}

// A server can name another kind of creature without end.
TEST_F(CompositeFiles, SkinsOfCreaturesDontFillTheMemory)
{
    constexpr uint32_t KINDS = 2000;
    WriteTexture(CLOTH, {4, 4}, 100);
    g_modelServices.getDefinition = [](uint32_t) { return ModelCharacter{SKELETON_FILE, CLOTH}; };
    const auto wolf = CompositeCreateMonster(AgentId{1}, 0, {});     // without anybody, all of them go
    for (uint32_t kind = 1; kind < KINDS; ++kind)
        CompositeCreateMonster(AgentId{2}, kind, {});
    uint32_t kept = 0;
    for (uint32_t kind = 0; kind < KINDS; ++kind)
        kept += Owned<HGrTexture>(CompositeSkinCacheFind(kind)) != nullptr;
    EXPECT_GT(kept, 100u);
    EXPECT_LT(kept, 500u);
}

// A server colours creatures and sets their size; 0 is the natural one.
TEST_F(CompositeFiles, CreaturesHaveTheirSize)
{
    static uint32_t s_color;
    g_modelServices.getAgentColor = [](AgentId) { return s_color; };
    for (const auto& [color, scale] : {std::pair(0u, 1.0f), {100u << 24, 1.0f}, {50u << 24, 0.5f}})
    {
        s_color = color;
        const auto wolf = CompositeCreateMonster(AgentId{1}, 7, {});
        EXPECT_FLOAT_EQ(wolf.scale, scale);
        EXPECT_FLOAT_EQ(ModelGetScale(wolf.model.get()), scale);
    }
}
