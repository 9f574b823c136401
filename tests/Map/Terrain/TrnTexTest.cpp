#include "../../../tools/Support/TerrainTexture.h"
#include "Base/rtl/Riff.h"
#include "Download/Client/DnBloat.h"
#include "DrawnGround.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Image/ImgDxt.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

namespace
{
Vec3 ColorOf(uint32_t argb)
{
    return {float(argb >> 16 & 255), float(argb >> 8 & 255), float(argb & 255)};
}

using Pixels = std::array<uint32_t, 16>;
Pixels Decode(uint64_t color)
{
    ImgDxtPixels pixels;
    ImgDxtDecodeBlock(pixels, reinterpret_cast<const uint8_t*>(&color), {IMG_DXT_ONE_BIT, IMG_DXT_PLAIN});
    Pixels all;
    std::copy_n(pixels, 16, all.begin());
    return all;
}

// A gentle slope between two colours, as ground has it.
uint64_t MakeBlock(std::mt19937& random)
{
    const Vec3 from = {float(random() % 200), float(random() % 200), float(random() % 200)};
    ImgDxtPixels pixels;
    for (uint32_t i = 0; i < 16; ++i)
    {
        const Vec3 color = from + Vec3{3, 2, 1} * float(i % 4 + i / 4 + random() % 3);
        pixels[i] = 0xFF000000 | uint32_t(color.x) << 16 | uint32_t(color.y) << 8 | uint32_t(color.z);
    }
    return std::bit_cast<uint64_t>(ImgDxtEncodeColor(pixels, 0));
}

std::string FileOf(const char16_t* name)
{
    const Array<uint8_t> bytes = TerrainTexturePainter({1, {60, 60, 60}, {120, 120, 120}, 7}).Encode(name);
    return {bytes.begin(), bytes.end()};
}

std::shared_ptr<const TrnSource> LoadOne(const char16_t* name)
{
    return TrnTexFilesLoad({&name, 1})[0];
}

std::string ContentOf(const char16_t* name)
{
    const FileContent file{FileRef(name)};
    return {file.Bytes().begin(), file.Bytes().end()};
}
}

TEST(TrnTexBlend, LooksLikeTheSameLayersInFloats)
{
    std::mt19937 random(2);
    double error = 0;
    int count = 0;
    for (int i = 0; i < 500; ++i)
    {
        const TrnBlock blocks[] = {{0, MakeBlock(random)},
                                   {random() | uint64_t{random()} << 32, MakeBlock(random)},
                                   {(random() & random()) | uint64_t{random()} << 32, MakeBlock(random)}};
        const Pixels base = Decode(blocks[0].color), blended = Decode(TrnBlendBlocks(blocks[0], blocks[1], blocks[2]));
        for (uint32_t texel = 0; texel < 16; ++texel)
        {
            Vec3 color = ColorOf(base[texel]);
            for (const TrnBlock& layer : std::span(blocks).subspan(1))
                color += (ColorOf(Decode(layer.color)[texel]) - color) * (float(layer.coverage >> 4 * texel & 15) / 15);
            const Vec3 difference = ColorOf(blended[texel]) - color;
            error += std::abs(difference.x + difference.y + difference.z) / 3;
            ++count;
        }
    }
    // Colours that have nothing to do with each other, mixed by chance: no block holds them well.
    EXPECT_LT(error / count, 12);
}

TEST(TrnTexBlend, WhatIsCoveredWhollyIsCopied)
{
    std::mt19937 random(3);
    const uint64_t a = MakeBlock(random), b = MakeBlock(random), c = MakeBlock(random);
    EXPECT_EQ(TrnBlendBlocks({0, a}, {5, b}, {TRN_COVERS_ALL, c}), c);
    EXPECT_EQ(TrnBlendBlocks({0, a}, {TRN_COVERS_ALL, b}, {0, c}), b);
    EXPECT_EQ(TrnBlendBlocks({0, a}, {0, b}, {0, c}), a);

    constexpr uint64_t GREEN = 0x07E0, RED = 0xF800;
    const uint64_t solid = TrnReduceBlocks({GREEN, GREEN, GREEN, GREEN});
    EXPECT_EQ(solid & 0xFFFF, solid >> 16 & 0xFFFF);
    EXPECT_EQ(Decode(solid), Decode(GREEN));
    const Pixels quarters = Decode(TrnReduceBlocks({GREEN, RED, GREEN, RED}));
    EXPECT_EQ(quarters[0], 0xFF00FF00);
    EXPECT_EQ(quarters[15], 0xFFFF0000);
}

TEST(TrnTexFile, IsExpandedOnceAndHasATileForEachSetOfCorners)
{
    const TestRoot root;
    const Owned<HArchive> archive(FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE));
    FileSetDefaultArchive(archive.get());
    char16_t grass[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FileId{410100}, grass);
    const std::string painted = FileOf(u"dds");
    ASSERT_TRUE(FileWrite(Owned<HFile>(FileOpen(grass, FILE_ACCESS_WRITE)).get(), painted.data(), painted.size()));
    const auto first = LoadOne(grass);
    const std::string extended = ContentOf(grass);
    EXPECT_EQ(extended.substr(extended.size() - 4), "ATTX");
    const auto second = LoadOne(grass);
    EXPECT_EQ(ContentOf(grass), extended);
    EXPECT_EQ(first->image, second->image);
    EXPECT_EQ(first->image.size(), 9u);
    EXPECT_NEAR(first->color >> 11, 90 / 8, 2);

    for (uint32_t level = 0; level < TRN_LEVELS - 1; ++level)
        for (uint32_t tile = 1; tile < TRN_TILES; ++tile)
        {
            const uint32_t side = 8u >> level;
            const auto blocks = first->Tile(level, tile);
            const uint64_t corners[] = {blocks[0].coverage & 15, blocks[side - 1].coverage >> 12 & 15,
                                        blocks[side * (side - 1)].coverage >> 48 & 15,
                                        blocks[side * side - 1].coverage >> 60};
            for (uint32_t corner = 0; corner < 4; ++corner)
                EXPECT_EQ(corners[corner] > 7, bool(tile >> corner & 1)) << level << ", " << tile << ", " << corner;
        }
}

// No map has to wait for it then, and changes arrive as differences to what was sent before.
TEST(TrnTexFile, OfTheGameIsExpandedAsItArrives)
{
    const std::filesystem::path programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    for (uint32_t id = 410010; id < 410018; ++id)
    {
        std::ifstream in(programs / "../content/textures" / std::to_string(id), std::ios::binary);
        const std::string sent{std::istreambuf_iterator(in), {}};
        const DnBloatResult arrived =
            DnBloatFile(FileId{id}, {reinterpret_cast<const uint8_t*>(sent.data()), sent.size()});
        const std::string body(arrived.body.begin(), arrived.body.end());
        EXPECT_TRUE(!sent.empty() && body.starts_with(sent) && body.ends_with("ATTX")) << id;
    }
}

// A map from a server may name whatever the player has.
TEST(TrnTexFile, LeavesFilesOutsideOfTheArchiveAsTheyAre)
{
    const TestRoot root;
    const std::string painted = FileOf(u"dds");
    root.Write("own.dds", painted);
    EXPECT_NE(LoadOne(u"C:\\own.dds")->color, 0xFFFF);
    EXPECT_EQ(root.Read("own.dds"), painted);
}

TEST(TrnTexFile, WhatIsNoTextureOfTheGroundIsWhite)
{
    const TestRoot root;
    const std::string painted = FileOf(u"dds");
    std::vector<uint8_t> extended;
    ByteWriter extender(extended);
    ASSERT_TRUE(TrnTexBloat({reinterpret_cast<const uint8_t*>(painted.data()), painted.size()}, extender));
    // Its image is whole: that is expanded again, whether the rest should begin far behind, or there is none, or it is empty.
    const std::string whole(extended.begin(), extended.end());
    const size_t trailer = whole.size() - 12;
    Array<uint8_t> nothing;
    RiffSave(Owned<HRiff>(RiffCreate(1)).get(), nothing);
    struct Case
    {
        size_t begins;
        std::string rest;
    };
    std::string damaged;
    for (const Case& rest : {Case{0x7FFFFFFF}, {trailer}, {trailer, {nothing.begin(), nothing.end()}}})
    {
        std::string place(4, '\0');
        std::memcpy(place.data(), &rest.begins, place.size());
        damaged = whole.substr(0, trailer) + rest.rest + place + whole.substr(trailer + place.size());
        root.Write("damaged.dds", damaged);
        EXPECT_NE(LoadOne(u"C:\\damaged.dds")->color, 0xFFFF) << rest.begins;
    }
    root.Write("text.dds", "no texture");
    for (const char16_t* name : {u"C:\\text.dds", u"C:\\missing.dds"})
    {
        const auto source = LoadOne(name);
        EXPECT_EQ(source->color, 0xFFFF);
        EXPECT_EQ(source->Tile(0, 12)[5].coverage, TRN_COVERS_ALL);
        EXPECT_EQ(source->image[0].size(), 65536u);
    }
    for (size_t length = 0; length < damaged.size(); length += 997)
    {
        std::vector<uint8_t> out;
        ByteWriter writer(out);
        TrnTexBloat({reinterpret_cast<const uint8_t*>(damaged.data()), length}, writer);     // no crash
    }
}

// The game waits for all of them.
TEST(TrnTexFile, HugeFilesLeaveNoRoomForOthers)
{
    const TestRoot root;
    const std::string painted = FileOf(u"dds");
    for (const size_t behind : {0, 32 << 20})
    {
        root.Write("first.dds", painted + std::string(behind, '\0'));
        root.Write("second.dds", painted);
        const char16_t* const names[] = {u"C:\\first.dds", u"C:\\second.dds", u"C:\\first.dds"};
        const auto sources = TrnTexFilesLoad(names);
        ASSERT_EQ(sources.size(), std::size(names));
        EXPECT_EQ(sources[0], sources[2]);
        EXPECT_EQ(sources[1]->color == 0xFFFF, behind > 0);
    }
}

TEST(TrnTexLight, ShadowsAreSoftNearTheEye)
{
    Terrain terrain(BlockRect(1, 1), 0);
    TrnChunk chunk;
    TrnShadowMask mask{};
    for (uint32_t row = 8; row < 264; ++row)
        for (uint32_t byte = 17; byte < 34; ++byte)
            mask[row * TRN_SHADOW_PITCH + byte] = 0xFF;     // the east half
    terrain.shadows[0].code = TrnEncodeShadow(mask);
    terrain.shadows[0].darkCells[0] = 0x80;
    for (int32_t level = 0; level < int32_t{TRN_LEVELS}; ++level)
    {
        chunk.level = level;
        TrnLightMaker light;
        ASSERT_TRUE(light.DecodeShadow(terrain.shadows[0]));
        light.LightRows(terrain, chunk, 0, 32);
        const TrnImage image = light.Encode(static_cast<uint32_t>(level), 0x1234);
        const ImgSize size = {256u >> level, 256u >> level};
        const auto darknessAt = [&](float x, float y) { return ImgSampleAlpha(image.get()[0], IMG_DXT5, size, x, y); };
        EXPECT_EQ(darknessAt(0.3f, 0.5f), 0u) << level;
        EXPECT_EQ(darknessAt(0.9f, 0.5f), 255u) << level;
        EXPECT_EQ(darknessAt(0.01f, 0.01f), 255u) << level;     // a cell that is wholly dark
        const uint32_t edge = darknessAt(0.5f - 0.4f / static_cast<float>(size.width), 0.5f);
        EXPECT_EQ(edge > 0 && edge < 255, level < 2) << level << ": " << edge;
    }
}

TEST(TrnTexLight, ShadowsGoOnBeyondTheBlock)
{
    // Askew over the border between two blocks: what one has in its last column and beyond, the other has in its first.
    Terrain terrain(BlockRect(2, 1), 0);
    for (uint32_t block = 0; block < 2; ++block)
    {
        TrnShadowMask mask{};
        for (uint32_t row = 0; row < TERRAIN_SHADOW_SIDE; ++row)
            for (uint32_t bit = 0; bit < TERRAIN_SHADOW_SIDE; ++bit)
                if ((row + bit + block * 256) % 24 < 12)
                    mask[row * TRN_SHADOW_PITCH + bit / 8] |= static_cast<uint8_t>(0x80 >> bit % 8);
        terrain.shadows[block].code = TrnEncodeShadow(mask);
    }
    for (int32_t level = 0; level < int32_t{TRN_LEVELS}; ++level)
    {
        TrnImage images[2];
        for (int32_t block = 0; block < 2; ++block)
        {
            TrnChunk chunk;
            chunk.column = block;
            chunk.level = level;
            TrnLightMaker light;
            ASSERT_TRUE(light.DecodeShadow(terrain.shadows[static_cast<size_t>(block)]));
            light.LightRows(terrain, chunk, 0, 32);
            images[block] = light.Encode(static_cast<uint32_t>(level), 0);
        }
        const ImgSize size = {256u >> level, 256u >> level};
        for (float v = 0.1f; v < 0.9f; v += 0.013f)
        {
            const uint32_t west = ImgSampleAlpha(images[0].get()[0], IMG_DXT5, size, 1, v),
                           east = ImgSampleAlpha(images[1].get()[0], IMG_DXT5, size, 0, v);
            EXPECT_NEAR(static_cast<double>(west), static_cast<double>(east), 24) << level << ": " << v;
        }
    }
}

TEST(TrnTex, CellsFindTheirLayersInTheLargeTexture)
{
    const TestRoot root;
    root.Write("a.dds", FileOf(u"dds"));
    DrawnGround ground(1, 1, 2);
    Terrain& terrain = ground.terrain;
    for (const char16_t* name : {u"C:\\a.dds", u"C:\\A.DDS", u"C:\\a.dds"})
        terrain.textureNames.Add(name);
    terrain.groups = {1, 0, 2};
    terrain.surfaces = {0, 0, 0};
    terrain.looks[0] = 3;
    terrain.textures.At(4, 4) = 1;     // lies below all others
    terrain.textures.At(9, 9) = 2;     // above them
    ground.Finish(ground.Eye(0.5f, 0.5f));
    const std::vector<TrnHighVertex>& vertices = terrain.mesh->highVertices;
    ASSERT_EQ(vertices.size(), TRN_HIGH_VERTICES);

    // Four tiles, two in each direction: which one, and the quarter of it, from the middle of a layer.
    const auto placeOf = [&](uint32_t column, uint32_t row, uint32_t layer)
    {
        const TrnHighVertex* cell = &vertices[4 * (row * 32 + column)];
        const Vec2 middle = (cell[0].layers[layer] + cell[3].layers[layer]) * 0.5f;
        const auto x = static_cast<int>(middle.x * 4), y = static_cast<int>(middle.y * 4);
        const bool isTurned = cell[0].layers[layer].x > cell[3].layers[layer].x;
        return std::array{x / 2 + y / 2 * 2, x % 2 + y % 2 * 2, int(isTurned)};
    };
    EXPECT_EQ(placeOf(0, 0, 0), (std::array{1, 3, 0}));     // the look that the map chose
    EXPECT_EQ(placeOf(0, 0, 1)[0], 0);                      // nothing over it
    // North-west of the corner of texture 1: texture 0 covers the other three.
    EXPECT_EQ(placeOf(3, 3, 0)[0], 2);
    EXPECT_EQ(placeOf(3, 3, 1), (std::array{1, 2, 0}));
    EXPECT_EQ(placeOf(3, 3, 2), (std::array{1, 1, 0}));
    // Texture 2 covers the north-west corner of the cell that begins there: a corner turned about.
    EXPECT_EQ(placeOf(9, 9, 1), (std::array{3, 3, 1}));
}

TEST(TrnTex, AsksTheLightWhetherAPlaceIsInShade)
{
    DrawnGround ground(2, 1, 1);
    TrnShadowMask dark;
    dark.fill(0xFF);
    ground.terrain.shadows[0].code = TrnEncodeShadow(dark);
    ground.terrain.shadows[1].code = TrnEncodeShadow({});
    const Vec3 west = ground.Eye(0.5f, 0.5f), east = ground.Eye(1.5f, 0.5f);
    EXPECT_FALSE(TrnIsInShade(ground.terrain, {west.x, west.y}));     // not known yet
    ground.Finish(west);
    EXPECT_TRUE(TrnIsInShade(ground.terrain, {west.x, west.y}));
    EXPECT_FALSE(TrnIsInShade(ground.terrain, {east.x, east.y}));
    EXPECT_FALSE(TrnIsInShade(ground.terrain, {west.x - 1e5f, west.y}));
}

TEST(TrnTex, TheLightOfTheMapMayChange)
{
    DrawnGround ground(1, 1, 1);
    Terrain& terrain = ground.terrain;
    Shape(terrain, [](uint32_t, uint32_t) { return 0.0f; });
    ground.Finish(ground.Eye(0.5f, 0.5f));
    const HGrTexture before = terrain.mesh->chunks.Find(0, 0)->lightTexture.get();
    TrnTexSetSunElevation(terrain, 0.1f);
    TrnTexSetColor(terrain, 0xFF8000);
    TrnFlushTasks(terrain);
    EXPECT_LT(terrain.intensity.At(9, 9), 100);
    EXPECT_EQ(terrain.color, 0x28A0);
    EXPECT_NE(terrain.mesh->chunks.Find(0, 0)->lightTexture.get(), before);
    TrnTexSetColor(terrain, 0x0A0A0A);
    EXPECT_EQ(terrain.color, 0x0841);
}

TEST(TrnTex, AMapOfTheWholeTerrainCanLieOverIt)
{
    DrawnGround ground(2, 2, 2);
    ground.Finish(ground.Eye(0.5f, 0.5f));
    const HGrMaterial before = ground.terrain.mesh->chunks.Find(0, 0)->material.get();
    const std::vector<uint32_t> pixels(64, 0x80FF0000);
    auto* level = reinterpret_cast<uint8_t*>(const_cast<uint32_t*>(pixels.data()));
    const Owned<HGrTexture> texture(GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {8, 8}, 1}));
    TrnTexSetWholeTexture(ground.terrain, texture.get());
    TrnTexSetMode(ground.terrain, TrnLook::WHOLE);
    EXPECT_NE(ground.terrain.mesh->chunks.Find(0, 0)->material.get(), before);
    TrnTexSetMode(ground.terrain, TrnLook::NORMAL);
}
