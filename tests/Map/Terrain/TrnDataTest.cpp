#include "Engine/Terrain/TrnCodec.h"
#include "Support/CheckRecorder.h"
#include "TerrainFixture.h"

#include <gtest/gtest.h>

#include <limits>

namespace
{
std::vector<uint8_t> Bytes(std::initializer_list<int> values)
{
    return {values.begin(), values.end()};
}

// A place in the full form, found by the sizes of what stands before it.
struct FullForm
{
    std::vector<uint8_t> bytes;
    static constexpr size_t CHUNK = 5, SIZE = 8 + CHUNK;

    template <typename T>
    FullForm& Put(size_t position, T value)
    {
        std::memcpy(&bytes[position], &value, sizeof value);
        return *this;
    }
};
}

TEST(TrnBits, AreReadFromTheHighestOn)
{
    const auto bytes = Bytes({0xA5, 0x00, 0xFF});
    TrnBitReader in(bytes);
    EXPECT_EQ(in.Peek(8), 0xA5u);
    in.Skip(8);
    EXPECT_EQ(in.Read(16), 0x00FFu);
    EXPECT_TRUE(in.IsAtEnd());
    EXPECT_EQ(in.Read(1), 0u);

    const std::vector<uint8_t> many(40, 0x5A);
    TrnBitReader aligned(many);
    aligned.Read(11);
    aligned.Align();
    EXPECT_EQ(aligned.BytesRead(), 2u);
    for (int i = 0; i < 9; ++i)
        EXPECT_EQ(aligned.Read(32), 0x5A5A5A5Au);
    EXPECT_EQ(aligned.BytesRead(), 38u);
}

TEST(TrnHuffman, RefusesLengthsThatNoCodeHas)
{
    const struct
    {
        std::array<uint32_t, 4> counts;
        bool isSound;
    } cases[] = {{{0, 1, 1, 2}, true}, {{0, 3, 0, 0}, false}, {{0, 2, 1, 0}, false}, {{0, 0, 0, 0}, true}};
    for (const auto& c : cases)
    {
        std::vector<uint8_t> bytes;
        ByteWriter out(bytes);
        TerrainBitWriter bits(out);
        bits.Write(11 - 1, 8);
        for (uint32_t length = 1; length <= TrnHuffman::LONGEST; ++length)
            bits.Write(length < c.counts.size() ? c.counts[length] : 0, 11);
        for (const uint32_t symbol : {2, 0, 1, 3})
            bits.Write(symbol, 10);
        bits.Write(0b110, 3);
        bits.Write(0, 13);
        bits.Align();
        TrnBitReader in(bytes);
        TrnHuffman huffman;
        ASSERT_EQ(huffman.Read(in), c.isSound);
        if (c.isSound && c.counts[1])
        {
            EXPECT_EQ(huffman.Decode(in), 1u);
        }
    }
    // Far more symbols than there are.
    const std::vector<uint8_t> bytes(200, 0xFF);
    TrnBitReader in(bytes);
    EXPECT_FALSE(TrnHuffman().Read(in));
}

TEST(TrnHeights, ComeBackWithinFiveUnits)
{
    Terrain terrain(BlockRect(2, 1), 0);
    ShapeHills(terrain);
    terrain.heights.At(5, 5) = -9000;     // differences that need an escape
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    WriteTerrainHeights(terrain.heights, out);
    ByteReader in(bytes);
    MsGrid<float> heights(terrain.columns, terrain.rows);
    ASSERT_TRUE(TrnDecodeHeights(in, heights));
    EXPECT_TRUE(in.AtEnd());
    for (uint32_t row = 0; row < terrain.rows; ++row)
        for (uint32_t column = 0; column < terrain.columns; ++column)
            ASSERT_NEAR(heights.At(column, row), terrain.heights.At(column, row), 5) << column << ", " << row;
    EXPECT_EQ(heights.At(terrain.columns, 3), heights.At(terrain.columns - 1, 3));
    for (size_t length = 0; length + 1 < bytes.size(); length += 7)
    {
        ByteReader cut(std::span<const uint8_t>(bytes).first(length));
        EXPECT_FALSE(TrnDecodeHeights(cut, heights)) << length;
    }
}

TEST(TrnShadow, RunsAreCodedRowByRow)
{
    TrnShadowMask mask{};
    mask[0] = 0xFF;
    mask[1] = 0xC0;
    std::vector<uint8_t> code = TrnEncodeShadow(mask);
    EXPECT_EQ(std::vector(code.begin(), code.begin() + 6), Bytes({0, 10, 255, 8, 255, 18}));
    EXPECT_EQ(code.size(), 4u + 271 * 2);
    std::mt19937 random(3);
    for (uint8_t& byte : mask)
        byte = random() % 3 ? uint8_t(0xFF) : static_cast<uint8_t>(random());
    code = TrnEncodeShadow(mask);
    TrnShadowMask decoded;
    ASSERT_TRUE(TrnDecodeShadow(code, decoded));
    EXPECT_EQ(decoded, mask);
    code.pop_back();
    EXPECT_FALSE(TrnDecodeShadow(code, decoded));
    EXPECT_FALSE(TrnDecodeShadow(std::vector<uint8_t>(600, 255), decoded));
}

TEST(Terrain, CoversItsMapInWholeBlocks)
{
    const struct
    {
        float width;
        uint32_t columns;
    } cases[] = {{6144, 64}, {3100, 32}, {3200, 64}, {0, 64}};
    for (const auto& c : cases)
    {
        const OwnedTerrain terrain = TrnCreate({100, 0, 100 + c.width, 3072}, 0);
        EXPECT_EQ(terrain->columns, c.columns);
        EXPECT_EQ(terrain->rect, (Rect{100, 0, 100 + 96.0f * static_cast<float>(c.columns), 3072}));
    }
    CheckRecorder checks;
    TrnCreate({0, 0, 400000, 3072}, 0);
    EXPECT_GT(checks.Take(), 0u);
}

TEST(Terrain, IsTheSameAfterItWasExpandedAndRead)
{
    Terrain made(BlockRect(2, 3), 0);
    ShapeHills(made);
    std::mt19937 random(7);
    for (uint32_t row = 0; row < made.rows; ++row)
        for (uint32_t column = 0; column < made.columns; ++column)
            made.textures.At(column, row) = random() % 3;
    made.textures.RepeatEdges();
    made.looks[32 * 32 / 4 + 5 * 32 / 4 + 2] = 0b11'10'01'00;     // in the second block
    made.groups = {0, 1, 1};
    made.surfaces = {16, 2, 12};
    made.shadows[4].code = {1, 2, 3};
    made.shadows[4].darkCells[127] = 9;
    made.viewDistance = 8 * MAP_BLOCK;
    made.color = 0x1234;
    made.shine = {.strength = 0.5f, .scale = 300, .normalScale = 2, .height = 20};

    const MsName wave = MsNameIntern(u"wave");
    const OwnedTerrain read = ImportFrom(made.rect, FullOf(made), MAP_SHINE_HAS_NORMALS, {u"wave", u"a", u"b", u"c"});
    ASSERT_TRUE(read);
    EXPECT_EQ(read->columns, 64u);
    EXPECT_EQ(read->rows, 96u);
    for (uint32_t row = 0; row < made.rows; ++row)
        for (uint32_t column = 0; column < made.columns; ++column)
        {
            ASSERT_NEAR(read->heights.At(column, row), made.heights.At(column, row), 5);
            ASSERT_EQ(read->textures.At(column, row), made.textures.At(column, row));
        }
    for (uint32_t i = 0; i < 4; ++i)
        EXPECT_EQ(read->LookOf(32 + 8 + i, 5), i);
    EXPECT_EQ(read->LookOf(8 + 1, 5), 0u);
    EXPECT_EQ(read->groups, made.groups);
    EXPECT_EQ(read->surfaces, made.surfaces);
    EXPECT_EQ(read->shadows[4].code, made.shadows[4].code);
    EXPECT_EQ(read->shadows[4].darkCells, made.shadows[4].darkCells);
    EXPECT_EQ(read->viewDistance, made.viewDistance);
    EXPECT_NEAR(read->sunElevation, made.sunElevation, 0.01f);
    EXPECT_NEAR(read->ambient, 0.55f, 0.01f);
    EXPECT_EQ(read->color, 0x1234);
    EXPECT_EQ(read->shine.strength, 0.5f);
    EXPECT_EQ(read->shine.height, 20);
    EXPECT_EQ(read->textureNames.Count(), 3u);
    EXPECT_EQ(read->shineTexture, wave.get());
}

TEST(Terrain, LevelGroundIsLitByTheHeightOfTheSun)
{
    Terrain made(BlockRect(1, 1), 0);
    Shape(made, [](uint32_t column, uint32_t) { return column < 16 ? 0.0f : -960.0f; });
    const OwnedTerrain read = ImportFrom(made.rect, FullOf(made));
    ASSERT_TRUE(read);
    EXPECT_NEAR(read->intensity.At(5, 5), 251, 1);
    EXPECT_EQ(read->intensity.At(15, 5), 255);     // the wall faces west, where the sun stands
    EXPECT_EQ(read->bounds[0].top, -960);
    EXPECT_EQ(read->bounds[0].bottom, 0);
}

TEST(Terrain, BlocksReachToTheFirstCornersOfTheNextOnes)
{
    Terrain made(BlockRect(3, 3), 0);
    Shape(made, [](uint32_t column, uint32_t row)
          { return static_cast<float>(-100 * static_cast<int>(column) - static_cast<int>(row)); });
    for (uint32_t block = 0; block < made.bounds.size(); ++block)
    {
        const uint32_t column = block % 3 * 32, row = block / 3 * 32;
        EXPECT_EQ(made.bounds[block].bottom, made.heights.At(column, row)) << block;
        EXPECT_EQ(made.bounds[block].top, made.heights.At(column + 32, row + 32)) << block;
    }
}

TEST(Terrain, EmptyListsAndNoTexturesAreFine)
{
    Terrain made(BlockRect(1, 1), 0);
    made.groups.clear();
    made.surfaces = {1, 2, 3};
    const OwnedTerrain read = ImportFrom(made.rect, FullOf(made), MAP_SHINE_HAS_NORMALS);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->groups, Bytes({0}));
    EXPECT_EQ(read->surfaces, Bytes({1}));
    EXPECT_FALSE(read->shineTexture);

    made.groups = {0, 1};
    made.surfaces = {5};
    EXPECT_EQ(ImportFrom(made.rect, FullOf(made))->surfaces, Bytes({5, 0}));
}

TEST(Terrain, TexturesThatTheMapLacksAreLeftOut)
{
    Terrain made(BlockRect(1, 1), 0);
    made.groups = {0, 1, 2};
    made.textures.At(3, 4) = 1;
    made.textures.At(5, 6) = 2;
    made.textures.At(7, 8) = 9;
    const OwnedTerrain read = ImportFrom(made.rect, FullOf(made), 0, {u"a", u"b"});
    ASSERT_TRUE(read);
    EXPECT_EQ(read->textures.At(3, 4), 1);
    EXPECT_EQ(read->textures.At(5, 6), 0);
    EXPECT_EQ(read->textures.At(7, 8), 0);
}

TEST(Terrain, DamagedOnesAreRefused)
{
    constexpr Rect RECT = BlockRect(1, 1);
    Terrain made(RECT, 0);
    const FullForm whole = {FullOf(made)};
    ASSERT_TRUE(ImportFrom(RECT, whole.bytes, 0, {u"a"}));
    EXPECT_FALSE(ImportFrom(BlockRect(2, 1), whole.bytes, 0, {u"a"}));     // others count on the map's size
    EXPECT_FALSE(ImportFrom(RECT, {}));

    constexpr size_t SIZE = FullForm::SIZE, HEIGHTS = SIZE + 26 + FullForm::CHUNK;
    const FullForm damaged[] = {
        FullForm(whole).Put(0, 7u),
        FullForm(whole).Put(SIZE, 0u),
        FullForm(whole).Put(SIZE, 64u),
        FullForm(whole).Put(SIZE + 8, -1.0f),
        FullForm(whole).Put(SIZE + 12, 2.0f),
        FullForm(whole).Put(SIZE + 18, std::numeric_limits<float>::quiet_NaN()),
        FullForm(whole).Put(HEIGHTS + 500, std::numeric_limits<float>::quiet_NaN()),
        FullForm(whole).Put(HEIGHTS + 500, 1e20f),
    };
    for (const FullForm& form : damaged)
        EXPECT_FALSE(ImportFrom(RECT, form.bytes, 0, {u"a"})) << &form - damaged;
    for (size_t length = 0; length < whole.bytes.size(); length += 13)
        EXPECT_FALSE(ImportFrom(RECT, std::span(whole.bytes).first(length), 0, {u"a"})) << length;

    std::vector<uint8_t> compact = CompactOf(made), out;
    ByteWriter writer(out);
    MsProgress progress;
    for (size_t length = 0; length < compact.size(); length += 5)
        EXPECT_FALSE(TrnBloat(RECT, std::span(compact).first(length), progress, writer)) << length;
    compact[13] = 255;     // the sun beyond the zenith
    EXPECT_FALSE(TrnBloat(RECT, compact, progress, writer));
}
