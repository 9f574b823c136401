#include "TestDevice.h"
#include "TestImage.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/GrTexCube.h"
#include "Graphics/Core/GrTexData.h"
#include "Graphics/Core/GrTexSheet.h"
#include "Support/TestRoot.h"

#include <random>

namespace
{
constexpr ImgSize FULL = {64, 64};
constexpr uint32_t RED = 0xFFFF0000, BLUE = 0xFF0000FF;
constexpr char16_t FILE_NAME[] = u"C:\\a.tga";

uint32_t LevelsOf(HGrTexture texture)
{
    return DdiTextureGetInfo(GrTextureGetId(texture)).levelCount;
}

void WriteTexture(const TestRoot& root, const std::string& name, ImgSize size, uint32_t argb)
{
    Array<uint8_t> bytes;
    ASSERT_TRUE(GrImageEncode(bytes, name.ends_with("dds") ? u".dds" : u".tga", TestImage(size, argb).view));
    root.Write(name, std::string(bytes.begin(), bytes.end()));
}

// A DDS file with six faces of any size.
void WriteCube(const TestRoot& root, const std::string& name, ImgSize size)
{
    constexpr size_t HEADER_BYTES = 128, KIND_BYTE = 113;
    constexpr char CUBE_WITH_ALL_FACES = '\xFE';
    Array<uint8_t> bytes;
    ASSERT_TRUE(GrImageEncode(bytes, u".dds", TestImage(size, RED).view));
    std::string file(bytes.begin(), bytes.end());
    const std::string face = file.substr(HEADER_BYTES);
    for (uint32_t i = 1; i < IMG_CUBE_FACES; ++i)
        file += face;
    file[KIND_BYTE] = CUBE_WITH_ALL_FACES;
    root.Write(name, file);
}

// What the device shows while a texture has no pixels: nothing.
bool IsPlaceholder(HGrTexture texture)
{
    const std::vector<uint32_t> pixels = DevicePixels(texture);
    return pixels.size() == 16 &&
           std::all_of(pixels.begin(), pixels.end(), [](uint32_t argb) { return !(argb >> 24); });
}

void RunFrame()
{
    GrTextureResetWork();
    GrTextureFrameUpdate();
    GrTextureCubeFrameUpdate();
}

void ForgetUnread()
{
    constexpr TimeMs HOUR = 3600000;
    CIGrTexture2dData::ReleaseUnread(TimeGetMs() + HOUR);
}

// Files are read beside the frames, and looked at now and then.
void WaitFor(HGrTexture texture)
{
    while (!GrTextureIsIdle(*GrTextureFromHandle(texture)))
        RunFrame();
}
}

TEST(GrTex, MakesTheLevelsThatAnImageLacks)
{
    const TestImage one(FULL, RED), three(FULL, RED, 3);
    const struct
    {
        const ImgView& image;
        uint32_t flags, levels;
    } cases[] = {{one.view, 0, 7},
                 {one.view, GR_TEX_ONE_LEVEL, 1},
                 {three.view, 0, 7},
                 {three.view, GR_TEX_KEEP_LEVEL_COUNT, 3},
                 {three.view, GR_TEX_ONE_LEVEL, 1}};
    for (const auto& c : cases)
    {
        const HGrTexture texture = GrTextureCreate(c.image, c.flags);
        EXPECT_EQ(LevelsOf(texture), c.levels) << c.flags;
        EXPECT_EQ(DevicePixels(texture, c.levels - 1).back(), RED);
        HandleClose(texture);
    }

    // An image that is handed over is freed, whether it can be kept as it is or not.
    for (const uint32_t levels : {0u, 1u})
    {
        ImgView given = {GrImageAlloc(IMG_ARGB_8888, FULL, levels), nullptr, IMG_ARGB_8888, FULL, 1};
        std::fill_n(reinterpret_cast<uint32_t*>(given.levels[0]), FULL.width * FULL.height, BLUE);
        const HGrTexture texture = GrTextureCreate(given, GR_TEX_TAKE_PIXELS);
        EXPECT_EQ(DevicePixels(texture, 6)[0], BLUE);
        HandleClose(texture);
    }
}

TEST(GrTex, RefusesImagesThatCantBeTextures)
{
    CheckRecorder checks;
    const TestImage odd({48, 64}, RED), small({2, 64}, RED);
    EXPECT_EQ(GrTextureCreate(odd.view), nullptr);
    EXPECT_EQ(GrTextureCreate(small.view), nullptr);
    EXPECT_EQ(GrTextureCreateEmpty(IMG_P_8, FULL), nullptr);
    EXPECT_EQ(GrTextureCreateEmpty(IMG_ARGB_8888, FULL, 3), nullptr);
    EXPECT_EQ(checks.Take(), 4);
}

TEST(GrTex, DuplicatesChangeWithoutEachOther)
{
    const TestImage red(FULL, RED);
    const HGrTexture first = GrTextureCreate(red.view, GR_TEX_MODIFIABLE), second = GrTextureDuplicate(first);
    EXPECT_EQ(GrTextureGetId(first), GrTextureGetId(second));
    const uint32_t clones = GrTextureGetCloneCount();
    GrTextureAdjustColors(second, {.saturation = 0});
    EXPECT_EQ(GrTextureGetCloneCount(), clones + 1);
    EXPECT_EQ(DevicePixels(first)[0], RED);
    EXPECT_NE(DevicePixels(second)[0], RED);

    // Alone with its data, it changes where it is.
    GrTextureAdjustColors(second, {.brightness = 1});
    EXPECT_EQ(GrTextureGetCloneCount(), clones + 1);
    EXPECT_EQ(DevicePixels(second)[0], 0xFFFFFFFF);
    HandleClose(first);
    HandleClose(second);

    const HGrTexture fixed = GrTextureCreate(red.view), same = GrTextureDuplicate(fixed);
    EXPECT_EQ(GrTextureFromHandle(fixed), GrTextureFromHandle(same));
    CheckRecorder checks;
    GrTextureAdjustColors(fixed, {.saturation = 0});
    EXPECT_EQ(checks.Take(), 1);
    EXPECT_EQ(DevicePixels(same)[0], RED);
    HandleClose(fixed);
    HandleClose(same);
}

// Any number of creatures can have a large texture, each in a colour of its own.
TEST(GrTex, CopiesOfHugePicturesHaveNoRoomTogether)
{
    constexpr uint32_t SIDE = 16384, FIT = 3;
    const Owned<HGrTexture> huge(GrTextureCreateEmpty(IMG_DXT1, {SIDE, SIDE}));
    const TestImage red({4, 4}, RED);
    const Owned<HGrTexture> dot(GrTextureCreate(red.view));
    const auto copyFits = [&](Owned<HGrTexture>& copy)
    {
        copy.reset(GrTextureDuplicate(huge.get()));
        GrTextureBlt(copy.get(), {0, 0}, dot.get());
        return DdiTextureGetInfo(GrTextureGetId(copy.get())).size.width == SIDE;
    };
    Owned<HGrTexture> copies[FIT + 1];
    for (uint32_t i = 0; i <= FIT; ++i)
        EXPECT_EQ(copyFits(copies[i]), i < FIT) << i;
    copies[0].reset();
    EXPECT_TRUE(copyFits(copies[FIT]));
}

TEST(GrTex, ANewTextureIsClearWhereNothingWasCopied)
{
    const TestImage red({16, 16}, RED);
    const HGrTexture source = GrTextureCreate(red.view), texture = GrTextureCreateEmpty(IMG_ARGB_8888, FULL);
    GrTextureBlt(texture, {32, 32}, source);
    const std::vector<uint32_t> pixels = DevicePixels(texture);
    for (uint32_t i = 0; i < pixels.size(); ++i)
    {
        const uint32_t x = i % FULL.width, y = i / FULL.width;
        ASSERT_EQ(pixels[i], x >= 32 && x < 48 && y >= 32 && y < 48 ? RED : 0) << x << ' ' << y;
    }
    // Numbers near the top of their range don't wrap into the texture.
    GrTextureBltRect(texture, {~0u, 0}, source, {0, 0, ~0u, ~0u});
    GrTextureBltRect(texture, {0, 0}, source, {~0u - 4, 0, ~0u, ~0u});
    GrTextureBltRect(texture, {0, 0}, source, {0, 0, 16, 16}, 9);
    EXPECT_EQ(DevicePixels(texture), pixels);
    HandleClose(source);
    HandleClose(texture);
}

// Textures come from files: whoever changes them can't know their format.
TEST(GrTex, WhatAFormatCantDoIsLeftOut)
{
    const TestImage red({16, 16}, RED);
    const HGrTexture source = GrTextureCreate(red.view);
    for (const ImgPixelFormat format : {IMG_DXT1, IMG_DXT5, IMG_DXTN, IMG_A_8, IMG_VU_88, IMG_R_32F, IMG_RGB_565})
    {
        const HGrTexture texture = GrTextureCreateEmpty(format, {16, 16});
        GrTextureBlt(texture, {0, 0}, source, IMG_BLT_KEEP_ALPHA);
        GrTextureBlt(texture, {0, 0}, source, IMG_BLT_KEEP_COLOR);
        GrTextureBltRect(texture, {3, 5}, source, {0, 0, 7, 7});
        GrTextureAdjustColors(texture, {.saturation = 0});
        GrTextureApplyUnpack(texture, IMG_UNPACK_LOWER);
        EXPECT_EQ(GrTextureSampleAlpha(texture, 0.5f, 0.5f, 99), 255);
        HandleClose(texture);
    }
    const TestImage half({16, 16}, 0x80FF0000);
    const HGrTexture clear = GrTextureCreate(half.view), texture = GrTextureCreateEmpty(IMG_DXT5, {16, 16});
    GrTextureBlt(texture, {0, 0}, clear);
    EXPECT_EQ(GrTextureSampleAlpha(texture, 0.5f, 0.5f, 99), 0x80);
    for (const HGrTexture each : {source, clear, texture})
        HandleClose(each);
}

// What was to be copied may lie in a file that is missing, or be a file's pixels that the device alone has now.
TEST(GrTex, CopiesFromWhateverAFileLeft)
{
    TestRoot root;
    WriteTexture(root, "a.tga", FULL, RED);
    const HGrTexture missing = GrTextureLoad(u"C:\\none.tga"), first = GrTextureCreateEmpty(IMG_ARGB_8888, FULL),
                     second = GrTextureCreateEmpty(IMG_ARGB_8888, FULL);
    GrTextureBlt(first, {0, 0}, missing);
    GrTextureBlt(second, {0, 0}, first);
    EXPECT_EQ(DevicePixels(second), std::vector<uint32_t>(FULL.width * FULL.height));

    const HGrTexture file = GrTextureLoad(FILE_NAME, GR_TEX_RELOADABLE);
    WaitFor(file);
    DdiTextureReleaseSource(GrTextureGetId(file));
    GrTextureBlt(second, {0, 0}, file);
    WaitFor(second);
    EXPECT_EQ(DevicePixels(second)[0], RED);
    for (const HGrTexture texture : {missing, first, second, file})
        HandleClose(texture);
}

// The same changes, some put off for want of time or pixels, end in the same pictures as at once.
TEST(GrTex, ChangesThatWaitEndAsIfMadeAtOnce)
{
    TestRoot root;
    WriteTexture(root, "a.tga", FULL, RED);
    const auto run = [](uint32_t seed, bool atOnce, bool isLoaded, bool forgets = false)
    {
        std::mt19937 random(seed);
        GrTextureResetWork();
        GrTextureSetWorkBudget(!atOnce);
        std::vector<HGrTexture> textures;
        for (uint32_t i = 0; i < 4; ++i)
        {
            const TestImage image(
                FULL, [&](uint32_t x, uint32_t y) { return 0x80000000 | x * 0x40000 | y * i; }, 7);
            textures.push_back(i ? GrTextureCreate(image.view, GR_TEX_MODIFIABLE)
                                 : GrTextureLoad(FILE_NAME, GR_TEX_MODIFIABLE | GR_TEX_ONLY_SOURCE));
        }
        if (isLoaded)
            WaitFor(textures[0]);
        for (int step = 0; step < 100; ++step)
        {
            const uint32_t at = random() % textures.size(), other = (at + 1 + random() % 3) % textures.size();
            const uint32_t x = random() % FULL.width, y = random() % FULL.height, mode = random() % 2;
            switch (random() % 8)
            {
            case 0:
                GrTextureAdjustColors(textures[at], {.hue = 0.5f, .value = 0.9f});
                break;
            case 1:
                GrTextureApplyUnpack(textures[at], IMG_UNPACK_LOWER);
                break;
            case 2:
                // Another texture takes the place of one that others may still copy from.
                HandleClose(std::exchange(textures[at], GrTextureDuplicate(textures[other])));
                break;
            default:
                GrTextureBltRect(textures[at], {x, y}, textures[other], {y, x, FULL.width, FULL.height}, 0, mode);
                break;
            }
            if (const bool frameEnds = random() % 16 == 0; frameEnds && !atOnce)
                RunFrame();
            if (forgets)
                ForgetUnread();
        }
        std::vector<std::vector<uint32_t>> pictures;
        for (const HGrTexture texture : textures)
        {
            WaitFor(texture);
            pictures.push_back(DevicePixels(texture));
            HandleClose(texture);
        }
        GrTextureSetWorkBudget(true);
        return pictures;
    };
    for (uint32_t seed = 0; seed < 20; ++seed)
    {
        const auto expected = run(seed, true, true);
        EXPECT_TRUE(run(seed, false, true) == expected) << "for want of time, seed " << seed;
        EXPECT_TRUE(run(seed, false, false) == expected) << "for want of pixels, seed " << seed;
        EXPECT_TRUE(run(seed, false, true, true) == expected) << "with pixels that come and go, seed " << seed;
    }
}

TEST(GrTex, TellsDevicesWhatChanged)
{
    TestDevice test;
    const TestImage red(FULL, RED), small({16, 16}, BLUE);
    const HGrTexture texture = GrTextureCreate(red.view, GR_TEX_MODIFIABLE), source = GrTextureCreate(small.view);
    const uint32_t id = GrTextureGetId(texture);
    const auto upload = [&]
    {
        DdiTextureGetInfo(id);
        GrIdMarkResident(GrDeviceGetDefaultId(), GR_ID_TEXTURE, id);
    };
    upload();

    // Small changes: one rectangle around all of them.
    GrTextureBlt(texture, {0, 16}, source);
    GrTextureBlt(texture, {32, 0}, source);
    GrDeviceFlush(test.device);
    auto packets = test.layer.Take(DdiOp::TEXTURE_CHANGED);
    ASSERT_EQ(packets.size(), 1);
    const DdiRect rect = packets[0].As<DdiTextureChanged>()->rect;
    EXPECT_EQ(std::tie(rect.x0, rect.y0, rect.x1, rect.y1), std::make_tuple(0, 0, 48, 32));

    // Into the device's copy, which has another format.
    std::vector<uint16_t> copy(FULL.width * FULL.height, 0xFFFF);
    void* level = copy.data();
    const uint32_t pitch = FULL.width * 2;
    DdiTextureBltRect(id, &level, IMG_RGB_565, {0, 0}, {FULL.width, FULL.height}, &pitch, rect, 1);
    EXPECT_EQ(copy[0], 0xF800);
    EXPECT_EQ(copy[16 * FULL.width], 0x001F);
    EXPECT_EQ(copy[48], 0xFFFF);

    // The whole texture: the device drops it, and rectangles are no news until it has asked again.
    GrTextureRemoveLevel(texture, true);
    GrTextureBlt(texture, {0, 0}, source);
    GrDeviceFlush(test.device);
    packets = test.layer.Take();
    EXPECT_EQ(std::count_if(packets.begin(), packets.end(), [](auto& p) { return p.Op() == DdiOp::TEXTURE_CHANGED; }),
              0);
    EXPECT_EQ(std::count_if(packets.begin(), packets.end(), [](auto& p) { return p.Op() == DdiOp::RELEASE_RESOURCE; }),
              1);
    EXPECT_EQ(DdiTextureGetInfo(id).size.width, FULL.width / 2);
    HandleClose(texture);
    HandleClose(source);
}

// Of a rectangle, a device halves what is left of its smallest levels. Nobody can halve a normal map.
TEST(GrTex, NormalMapsReachDevicesWhole)
{
    TestDevice test;
    const TestImage red(FULL, RED, 7);
    const ImgView map = {GrImageAlloc(IMG_DXTN, FULL), nullptr, IMG_DXTN, FULL, 7};
    GrImageBlt(map, red.view);
    const HGrTexture source = GrTextureCreate(map);
    const HGrTexture texture = GrTextureCreate(map, GR_TEX_MODIFIABLE | GR_TEX_TAKE_PIXELS);
    const uint32_t id = GrTextureGetId(texture);
    DdiTextureGetInfo(id);
    GrIdMarkResident(GrDeviceGetDefaultId(), GR_ID_TEXTURE, id);
    GrTextureBlt(texture, {0, 0}, source);
    GrDeviceFlush(test.device);
    const auto packets = test.layer.Take();
    const auto tells = [&](DdiOp op) { return std::ranges::any_of(packets, [op](auto& p) { return p.Op() == op; }); };
    EXPECT_TRUE(tells(DdiOp::RELEASE_RESOURCE));
    EXPECT_FALSE(tells(DdiOp::TEXTURE_CHANGED));
    HandleClose(texture);
    HandleClose(source);
}

TEST(GrTex, OffersTheFormatsNearestToItsOwn)
{
    const struct
    {
        ImgPixelFormat format;
        std::vector<ImgPixelFormat> expected;
    } cases[] = {
        {IMG_RGB_565,
         {IMG_RGB_565, IMG_RGB_555, IMG_ARGB_1555, IMG_ARGB_4444, IMG_RGB_888, IMG_XRGB_8888, IMG_ARGB_8888}},
        {IMG_DXT1, {IMG_DXT1, IMG_DXT3, IMG_ARGB_1555, IMG_ARGB_4444, IMG_ARGB_8888}},
        {IMG_DXT5, {IMG_DXT5, IMG_ARGB_4444, IMG_ARGB_8888}},
        {IMG_L_8,
         {IMG_L_8, IMG_AL_88, IMG_RGB_565, IMG_RGB_555, IMG_ARGB_1555, IMG_ARGB_4444, IMG_RGB_888, IMG_XRGB_8888,
          IMG_ARGB_8888}},
        {IMG_RGB_888, {IMG_RGB_888, IMG_ARGB_8888, IMG_RGB_565, IMG_RGB_555, IMG_ARGB_1555, IMG_ARGB_4444}},
        {IMG_VU_88, {IMG_VU_88}},
    };
    for (const auto& c : cases)
    {
        const HGrTexture texture = GrTextureCreateRenderTargetEx(FULL, c.format, false);
        std::vector<ImgPixelFormat> offered;
        ImgPixelFormat format;
        uint32_t bits;
        while (
            DdiTextureGetDeviceFormat(GrTextureGetId(texture), static_cast<uint32_t>(offered.size()), &format, &bits))
            offered.push_back(format);
        EXPECT_EQ(offered, c.expected) << c.format;
        EXPECT_EQ(bits, 0);
        HandleClose(texture);
    }
}

TEST(GrTexLoad, FilesAreReadOnceForAll)
{
    TestRoot root;
    WriteTexture(root, "a.tga", FULL, RED);
    const HGrTexture first = GrTextureLoad(FILE_NAME), same = GrTextureLoad(u"c:\\A.TGA"),
                     flat = GrTextureLoad(FILE_NAME, GR_TEX_ONE_LEVEL);
    EXPECT_EQ(GrTextureFromHandle(first), GrTextureFromHandle(same));
    EXPECT_NE(GrTextureGetId(first), GrTextureGetId(flat));
    WaitFor(first);
    WaitFor(flat);
    EXPECT_EQ(LevelsOf(first), 7);
    EXPECT_EQ(LevelsOf(flat), 1);
    EXPECT_EQ(DevicePixels(flat)[0], RED);

    // One that may change shares the pixels until it does; later loads have the file's.
    const HGrTexture changing = GrTextureLoad(FILE_NAME, GR_TEX_MODIFIABLE);
    EXPECT_EQ(GrTextureGetId(first), GrTextureGetId(changing));
    GrTextureAdjustColors(changing, {.brightness = 1});
    HandleClose(first);
    HandleClose(same);
    const HGrTexture later = GrTextureLoad(FILE_NAME);
    WaitFor(later);
    EXPECT_EQ(DevicePixels(later)[0], RED);
    EXPECT_EQ(DevicePixels(changing)[0], 0xFFFFFFFF);
    for (const HGrTexture texture : {flat, changing, later})
        HandleClose(texture);
}

// Files of half a megabyte can say that they are as large.
TEST(GrTexLoad, HugePicturesHaveNoRoomTogether)
{
    struct Data final : CIGrTextureData
    {
        Data() : CIGrTextureData(0) {}
        GrTextureKind GetKind() const override { return GrTextureKind::FLAT; }
        GrLoadError TakeFile(std::span<const uint8_t>) override { return JudgeFile({4096, 4096}); }
        bool HasPixels() const override { return false; }
        void SetPlaceholder() override {}
    };
    constexpr size_t FIT = 6;
    std::vector<GrRef<Data>> all;
    for (size_t i = 0; i <= FIT; ++i)
    {
        all.emplace_back(new Data);
        for (int load = 0; load < 2; ++load)     // the second takes the place of the first
            EXPECT_EQ(all[i]->TakeFile({}), i < FIT ? GR_LOAD_OK : GR_LOAD_TOO_MUCH) << i;
    }
    all.erase(all.begin());
    EXPECT_EQ(all.back()->TakeFile({}), GR_LOAD_OK);
}

// Each of those who show one in colours of their own would wait for all its pixels.
TEST(GrTexLoad, HugePicturesArentChanged)
{
    TestRoot root;
    WriteTexture(root, "a.tga", {2048, 1024}, RED);
    for (const bool isShownAlready : {false, true})
    {
        const Owned<HGrTexture> shown(isShownAlready ? GrTextureLoad(FILE_NAME) : nullptr);
        if (shown)
            WaitFor(shown.get());
        const Owned<HGrTexture> changing(GrTextureLoad(FILE_NAME, GR_TEX_MODIFIABLE));
        GrTextureAdjustColors(changing.get(), {.brightness = 1});
        WaitFor(changing.get());
        EXPECT_TRUE(IsPlaceholder(changing.get())) << isShownAlready;
    }
}

TEST(GrTexLoad, APlaceholderStandsForWhatIsNoTexture)
{
    TestRoot root;
    WriteTexture(root, "odd.tga", {48, 64}, RED);
    WriteTexture(root, "tiny.tga", {2, 2}, RED);
    root.Write("text.tga", "no picture");
    root.Write("cursor.tga", "no picture");
    WriteTexture(root, "flat.dds", FULL, RED);
    const struct
    {
        const char16_t* name;
        uint32_t flags;
    } cases[] = {{u"C:\\odd.tga", 0},
                 {u"C:\\tiny.tga", 0},
                 {u"C:\\text.tga", GR_TEX_MODIFIABLE},
                 {u"C:\\cursor.tga", GR_TEX_CURSOR | GR_TEX_MODIFIABLE},
                 {u"C:\\none.tga", GR_TEX_RELOADABLE}};
    for (const auto& c : cases)
    {
        const HGrTexture texture = GrTextureLoad(c.name, c.flags);
        WaitFor(texture);
        EXPECT_TRUE(IsPlaceholder(texture));
        if (c.flags == GR_TEX_RELOADABLE)
            DdiTextureReleaseSource(GrTextureGetId(texture));
        if (c.flags & GR_TEX_MODIFIABLE)
        {
            const HGrTexture copy = GrTextureDuplicate(texture);
            GrTextureAdjustColors(texture, {.brightness = 1});
            HandleClose(copy);
        }
        EXPECT_TRUE(IsPlaceholder(texture));
        HandleClose(texture);
    }

    // Devices make a cube by its width alone: faces that are higher would run over.
    WriteCube(root, "tall.dds", {4, 64});
    for (const char16_t* name : {u"C:\\flat.dds", u"C:\\tall.dds"})
    {
        const HGrTextureCube cube = GrTextureCubeLoad(name);
        WaitFor(cube);
        const uint32_t id = GrTextureGetId(cube);
        EXPECT_EQ(DdiTextureGetKind(id), GrTextureKind::CUBE);
        EXPECT_EQ(DdiTextureGetInfo(id).size.width, 4);
        EXPECT_EQ(DdiTextureGetInfo(id).size.height, 4);
        uint32_t pixels[16 * 16] = {RED};
        DdiTextureCubeBlt(id, 5, pixels, {IMG_ARGB_8888, 16, 0});
        EXPECT_EQ(pixels[0] >> 24, 0);
        HandleClose(cube);
    }
    WriteCube(root, "square.dds", FULL);
    const HGrTextureCube cube = GrTextureCubeLoad(u"C:\\square.dds");
    WaitFor(cube);
    EXPECT_EQ(DdiTextureGetInfo(GrTextureGetId(cube)).levelCount, 7);
    HandleClose(cube);
}

TEST(GrTexLoad, ReloadableTexturesFetchTheirPixelsAgain)
{
    TestRoot root;
    WriteTexture(root, "a.tga", FULL, RED);
    const HGrTexture texture = GrTextureLoad(FILE_NAME, GR_TEX_RELOADABLE);
    WaitFor(texture);
    EXPECT_EQ(DevicePixels(texture)[0], RED);
    const uint32_t id = GrTextureGetId(texture);
    DdiTextureReleaseSource(id);
    WriteTexture(root, "a.tga", FULL, BLUE);
    EXPECT_EQ(DdiTextureGetInfo(id).size.width, 4);     // until the file is read
    WaitFor(texture);
    EXPECT_EQ(DevicePixels(texture)[0], BLUE);

    // A file that has gone leaves the placeholder, and nobody asks for it again.
    DdiTextureReleaseSource(id);
    std::filesystem::remove(root / "a.tga");
    DdiTextureGetInfo(id);
    WaitFor(texture);
    EXPECT_TRUE(IsPlaceholder(texture));
    DdiTextureReleaseSource(id);
    HandleClose(texture);

    // Whoever wants to change the pixels keeps them in memory, whatever others ask of the same file.
    WriteTexture(root, "a.tga", FULL, RED);
    const HGrTexture changing = GrTextureLoad(FILE_NAME, GR_TEX_MODIFIABLE),
                     passing = GrTextureLoad(FILE_NAME, GR_TEX_RELOADABLE);
    WaitFor(changing);
    EXPECT_FALSE(DdiTextureGetInfo(GrTextureGetId(changing)).flags & GR_TEX_RELOADABLE);
    GrTextureAdjustColors(changing, {.brightness = 1});
    EXPECT_EQ(DevicePixels(changing)[0], 0xFFFFFFFF);
    EXPECT_EQ(DevicePixels(passing)[0], RED);
    HandleClose(changing);
    HandleClose(passing);
}

TEST(GrTex, PaintersMakePixelsThatOnlyTheDeviceHad)
{
    const TestImage red(FULL, RED);
    const Owned<HGrTexture> texture(GrTextureCreate(red.view));
    GrTextureSetPainter(texture.get(),
                        [](const ImgView& to) { ImgBltLevels(to, TestImage(FULL, BLUE, to.levelCount).view); });
    EXPECT_EQ(DevicePixels(texture.get())[0], RED);
    DdiTextureReleaseSource(GrTextureGetId(texture.get()));
    EXPECT_EQ(DevicePixels(texture.get())[0], BLUE);
}

TEST(GrTexLoad, WhatOthersWereMadeFromIsReadAgainAfterAWhile)
{
    TestRoot root;
    WriteTexture(root, "a.tga", FULL, RED);
    const Owned<HGrTexture> source(GrTextureLoad(FILE_NAME, GR_TEX_MODIFIABLE | GR_TEX_ONLY_SOURCE)),
        made(GrTextureCreateEmpty(IMG_ARGB_8888, FULL, 0, 0));
    const auto make = [&]
    {
        GrTextureBlt(made.get(), {0, 0}, source.get());
        WaitFor(made.get());
        return DevicePixels(made.get())[0];
    };
    EXPECT_EQ(make(), RED);
    WriteTexture(root, "a.tga", FULL, BLUE);
    EXPECT_EQ(make(), RED);
    ForgetUnread();
    EXPECT_EQ(make(), BLUE);

    // What was changed is in no file.
    GrTextureAdjustColors(source.get(), {.brightness = 1});
    EXPECT_EQ(make(), 0xFFFFFFFF);
    ForgetUnread();
    EXPECT_EQ(make(), 0xFFFFFFFF);
}

TEST(GrTexCube, HasSixFacesWithAllLevels)
{
    const ImgSize size = {16, 16};
    ImgCube cube = {ImgMemAllocCube(IMG_ARGB_8888, size, 1), IMG_ARGB_8888, size, 1};
    for (uint32_t face = 0; face < IMG_CUBE_FACES; ++face)
        std::fill_n(reinterpret_cast<uint32_t*>(cube.faces[face][0]), size.width * size.height, 0xFF000000 + face);
    const HGrTextureCube texture = GrTextureCubeCreate(cube, GR_TEX_TAKE_PIXELS);
    const uint32_t id = GrTextureGetId(texture);
    EXPECT_EQ(DdiTextureGetInfo(id).levelCount, 5);
    for (uint32_t face = 0; face < IMG_CUBE_FACES; ++face)
    {
        uint32_t last = 0;
        DdiTextureCubeBlt(id, face, &last, {IMG_ARGB_8888, 4, 4});
        EXPECT_EQ(last, 0xFF000000 + face);
    }

    CheckRecorder checks;
    GrTextureAdjustColors(texture, {.brightness = 1});
    EXPECT_EQ(checks.Take(), 1);
    HandleClose(texture);
}

// ---- Sheets --------------------------------------------------------------------------------------------------------

TEST(GrTexSheet, FillsRowsOfOneHeightFirst)
{
    const HGrTextureSheet sheet = GrTextureSheetCreate({256, 256});
    EXPECT_TRUE(GrTextureSheetCanFit(sheet, {16, 16}));     // leaves no trace
    const struct
    {
        ImgSize size;
        ImgRect expected;
    } cases[] = {{{256, 16}, {0, 0, 256, 16}}, {{32, 16}, {0, 16, 32, 32}}, {{32, 16}, {32, 16, 64, 32}}};
    std::vector<HGrTexture> textures;
    for (const auto& c : cases)
    {
        ImgRect rect;
        textures.push_back(GrTextureSheetGetTexture(sheet, c.size, rect));
        EXPECT_EQ(rect, c.expected);
    }
    HandleClose(textures[1]);
    HandleClose(textures[2]);
    ImgRect rect;
    const HGrTexture rest = GrTextureSheetGetTexture(sheet, {256, 240}, rect);
    EXPECT_TRUE(rest);
    EXPECT_TRUE(GrTextureSheetIsFull(sheet));
    EXPECT_FALSE(GrTextureSheetCanFit(sheet, {1, 1}));
    HandleClose(sheet);
    HandleClose(rest);     // rectangles may outlive their sheet
    HandleClose(textures[0]);
}

TEST(GrTexSheet, RectanglesNeverOverlapAndComeBackWhole)
{
    constexpr uint32_t SIDE = 256;
    CIGrTextureSheet* sheet = GrTextureSheetCreateObject({SIDE, SIDE}, IMG_ARGB_8888, GR_TEX_ONE_LEVEL);
    struct Region
    {
        GrRef<CIGrTexture> texture;
        ImgRect rect;
        uint32_t color;
    };
    std::vector<Region> regions;
    std::mt19937 random(5);
    const auto checkAll = [&]
    {
        if (regions.empty())
            return;
        std::vector<uint32_t> pixels(SIDE * SIDE);
        DdiTextureBlt(GrTextureGetId(*regions[0].texture), pixels.data(), {IMG_ARGB_8888, SIDE * 4, 0});
        for (const Region& region : regions)
            for (uint32_t y = region.rect.y0; y < region.rect.y1; ++y)
                for (uint32_t x = region.rect.x0; x < region.rect.x1; ++x)
                    ASSERT_EQ(pixels[y * SIDE + x], region.color);
    };
    for (uint32_t step = 1; step <= 3000; ++step)
    {
        if (regions.size() > 100 || (!regions.empty() && random() % 3 == 0))
        {
            std::swap(regions[random() % regions.size()], regions.back());
            regions.pop_back();
        }
        const ImgSize size = {1 + uint32_t(random()) % 40, 8 * (1 + uint32_t(random()) % 4)};
        const TestImage source({64, 64}, 0xFF000000 | step);
        Region region = {{}, {}, 0xFF000000 | step};
        region.texture = GrTextureSheetUpload(*sheet, size, source.view, region.rect);
        if (region.texture)
            regions.push_back(std::move(region));
        if (step % 300 == 0)
            checkAll();
    }
    regions.clear();
    ImgRect rect;
    const TestImage whole({SIDE, SIDE}, RED);
    EXPECT_TRUE(GrTextureSheetUpload(*sheet, {SIDE, SIDE}, whole.view, rect));
    GrTextureSheetRelease(sheet);
}
