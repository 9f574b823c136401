#include "Graphics/Image/Font/FntBuiltin.h"
#include "Graphics/Image/Font/FntColor.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Graphics/Image/Font/FntGeo.h"
#include "Graphics/Image/Font/FntHist.h"
#include "Support/CheckRecorder.h"

#include "../../tools/font/GlyphWriter.h"

#include <gtest/gtest.h>

#include <cctype>
#include <random>

namespace
{
using Bytes = std::vector<uint8_t>;

GlyphBitmap MakeGlyph(uint32_t top, uint32_t width, std::vector<uint8_t> levels)
{
    return {top, width, static_cast<uint32_t>(levels.size()) / width, std::move(levels)};
}

Bytes Encode(const GlyphBitmap& glyph)
{
    GlyphWriter writer;
    writer.Write(glyph);
    return writer.Bytes();
}

FntGlyph GlyphAt(uint32_t offset)
{
    FntGlyph glyph = {};
    glyph.offset = offset;
    return glyph;
}
}

TEST(FntRle, ReadsWhatTheStreamSays)
{
    const uint8_t full[] = {0x00, 0xF0, 0x00, 0xAA};
    FntRleReader reader;
    FntRleOpen(reader, full);
    uint8_t coverage = 0;
    EXPECT_TRUE(FntRleReadPixel(reader, coverage));
    EXPECT_EQ(coverage, 255);
    EXPECT_FALSE(FntRleReadPixel(reader, coverage));
    EXPECT_EQ(FntRleGetEnd(reader), 3u);     // the last nibble only fills its byte
    EXPECT_FALSE(reader.isDamaged);
}

TEST(FntRle, GivesBackEveryBitmap)
{
    std::mt19937 random(1);
    GlyphWriter writer;
    std::vector<GlyphBitmap> glyphs;
    for (int i = 0; i < 200; ++i)
    {
        const uint32_t width = random() % (i % 10 ? 20 : 128) + 1, height = random() % 30 + 1;
        std::vector<uint8_t> levels(width * height);
        const uint32_t kind = random() % 4;
        for (uint8_t& level : levels)
            level = static_cast<uint8_t>(kind == 0   ? random() % 16
                                         : kind == 1 ? random() % 40 / 39 * 15
                                         : kind == 2 ? 15
                                                     : 0);
        glyphs.push_back(MakeGlyph(random() % 128, width, levels));
        writer.Write(glyphs.back());
    }

    FntBytes streams = writer.Bytes();
    for (const GlyphBitmap& glyph : glyphs)
    {
        FntRleReader reader;
        FntRleOpen(reader, streams);
        ASSERT_EQ(reader.top, glyph.top);
        ASSERT_EQ(reader.width, glyph.width);
        ASSERT_EQ(reader.height, glyph.height);
        for (const uint8_t level : glyph.levels)
        {
            uint8_t coverage = 1;
            ASSERT_TRUE(FntRleReadPixel(reader, coverage));
            ASSERT_EQ(coverage, FntRleLevelTable[level]);
        }
        ASSERT_FALSE(reader.isDamaged);
        streams = streams.subspan(FntRleGetEnd(reader));
    }
    EXPECT_TRUE(streams.empty());
}

TEST(FntRle, DamagedStreamsEndAndSaySo)
{
    const Bytes stream = Encode(MakeGlyph(3, 9, std::vector<uint8_t>(90, 7)));
    for (size_t length = 0; length < stream.size(); ++length)
    {
        const Bytes cut(stream.begin(), stream.begin() + static_cast<ptrdiff_t>(length));
        FntGlyph glyph = {};
        EXPECT_EQ(FntGlyphMeasureStream(glyph, cut, 0, 0), 0u) << length;
        FntHistogram histogram;
        EXPECT_EQ(FntHistBuild(histogram, cut), cut.empty()) << length;
    }
    FntGlyph glyph = {};
    EXPECT_EQ(FntGlyphMeasureStream(glyph, Bytes{0x00, 0x50, 0x00}, 0, 0), 0u);     // no such mode
    EXPECT_EQ(FntGlyphMeasureStream(glyph, Bytes{0x00, 0xF0, 0x05}, 0, 0), 0u);     // a run of more than the pixels
}

TEST(FntHist, FindsPeaksAndPercentiles)
{
    GlyphWriter writer;
    writer.Write(MakeGlyph(0, 10, {0, 0, 0, 0, 1, 1, 5, 5, 5, 15}));
    writer.Write(MakeGlyph(0, 2, {1, 15}));
    FntHistogram histogram;
    ASSERT_TRUE(FntHistBuild(histogram, writer.Bytes()));
    EXPECT_EQ(histogram.counts[0], 4u);
    EXPECT_EQ(histogram.counts[255], 2u);
    EXPECT_EQ(FntHistFindPeak(histogram, 1, 254), 102);     // as often as 165, but lower
    EXPECT_EQ(FntHistPercentile(histogram, 1, 254, 0), 102);
    EXPECT_EQ(FntHistPercentile(histogram, 1, 254, 50), 165);
    EXPECT_EQ(FntHistPercentile(histogram, 2, 50, 50), 2);
}

TEST(FntGlyph, TableFindsGlyphsThatShareABucket)
{
    FntGlyphTable table;
    FntGlyphTableSetSize(table, 4);
    EXPECT_EQ(FntGlyphTableFind(table, 5), nullptr);
    for (const uint16_t code : {5, 9, 6, 13, 9})
        FntGlyphTableInsert(table, code, GlyphAt(code * 10u + static_cast<uint32_t>(table.glyphs.Count())));
    for (const uint16_t code : {5, 6, 13})
        EXPECT_EQ(FntGlyphTableFind(table, code)->offset / 10, code);
    EXPECT_EQ(FntGlyphTableFind(table, 9)->offset, 96u);     // the later one
    EXPECT_EQ(FntGlyphTableFind(table, 17), nullptr);
    size_t count = 0;
    for (FntGlyph* glyph = nullptr; (glyph = FntGlyphTableNext(table, glyph));)
        ++count;
    EXPECT_EQ(count, 5u);
}

// Every window of a glyph against its bitmap, into a buffer that holds something already.
TEST(FntGlyph, DrawsOnlyWhatTheWindowShows)
{
    std::vector<uint8_t> levels(5 * 4);
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = static_cast<uint8_t>(i % 3 ? i % 16 : 0);
    const GlyphBitmap bitmap = MakeGlyph(2, 5, levels);
    const Bytes data = Encode(bitmap);
    for (int32_t x0 = -3; x0 < 7; ++x0)
        for (int32_t y0 = -1; y0 < 8; ++y0)
            for (const int32_t side : {1, 3, 9})
            {
                constexpr int32_t PITCH = 12;
                Bytes buffer(PITCH * PITCH, 110);
                FntGlyphDraw(GlyphAt(0), buffer.data(), data, PITCH, {x0, y0, x0 + side, y0 + side});
                for (int32_t y = 0; y < PITCH; ++y)
                    for (int32_t x = 0; x < PITCH; ++x)
                    {
                        const int32_t column = x0 + x, row = y0 + y - 2;
                        const bool drawn = x < side && y < side && column >= 0 && column < 5 && row >= 0 && row < 4;
                        const uint8_t coverage =
                            drawn ? FntRleLevelTable[levels[static_cast<size_t>(row * 5 + column)]] : uint8_t{0};
                        ASSERT_EQ(buffer[static_cast<size_t>(y * PITCH + x)], std::max<uint8_t>(coverage, 110))
                            << x0 << ", " << y0 << ", " << side;
                    }
            }
}

TEST(FntGlyph, ProfilesTellWhereTheInkIs)
{
    // Ink in rows 4 to 11 of a cell of 8: the lower half, and more than the cell.
    std::vector<uint8_t> levels(6 * 8, 0);
    for (size_t row = 0; row < 8; ++row)
        levels[row * 6 + 2] = levels[row * 6 + 4] = 15;
    const Bytes data = Encode(MakeGlyph(4, 6, levels));
    FntGlyph glyph = {};
    FntGlyphSetProfile(glyph, data, {8, 8}, 127, true);
    EXPECT_EQ(glyph.profile.left[0], FNT_NO_INK);
    EXPECT_EQ(glyph.profile.end[1], 0u);
    EXPECT_EQ(glyph.profile.left[2], 2u);
    EXPECT_EQ(glyph.profile.end[3], 5u);
    FntGlyphSetProfile(glyph, data, {8, 8}, 127, false);
    EXPECT_EQ(glyph.profile.end[0], 6u);

    CheckRecorder expected;
    FntGlyphSetProfile(glyph, data, {8, 0}, 127, true);
    EXPECT_EQ(expected.Take(), 1u);
}

TEST(FntPen, LettersMoveTogetherAndOthersStandApart)
{
    const FntProfile high = {{0, 0, FNT_NO_INK, FNT_NO_INK}, {9, 9, 0, 0}, 3, true};     // ink above, like P
    const FntProfile low = {{FNT_NO_INK, FNT_NO_INK, 0, 0}, {0, 0, 9, 9}, 3, true};      // ink below, like a comma
    const FntProfile box = {{}, {4, 4, 4, 4}, 1, false};

    FntPen pen;
    FntPenClear(pen);
    EXPECT_EQ(FntPenPlace(pen, high, 0, false), 0u);
    EXPECT_EQ(FntPenCommit(pen, high, 1), 10u);
    EXPECT_EQ(FntPenPlace(pen, low, 0, false), 7u);     // a third of its width under the other
    EXPECT_EQ(FntPenCommit(pen, low, 1), 17u);
    EXPECT_EQ(FntPenPlace(pen, box, 0, false), 17u) << "drawn over the letter before it";
    EXPECT_EQ(FntPenCommit(pen, box, 0), 21u);
    EXPECT_EQ(FntPenAdvanceBlank(pen, 5), 21u);
    EXPECT_EQ(pen.x, 26u);
}

TEST(FntBand, CutsLinesIntoTextures)
{
    const struct
    {
        ImgSize text;
        uint32_t bandCount;
        FntBandTextures textures;
    } cases[] = {
        {{100, 21}, 1, {1, {128, 32}, {128, 32}, 8, 8}},
        {{600, 21}, 3, {1, {256, 128}, {256, 128}, 9, 9}},
        {{600, 250}, 3, {3, {256, 256}, {256, 256}, 9, 9}},
        {{250, 14}, 1, {1, {256, 32}, {256, 32}, 9, 9}},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.text.width);
        FntBand band;
        FntBandInit(band, static_cast<float>(c.text.height), {0, 0}, {0, 0, 10000, 10000}, c.text);
        const FntBandTextures textures = FntBandLayout(band);
        EXPECT_EQ(textures.count, c.textures.count);
        EXPECT_EQ(textures.fullSize, c.textures.fullSize);
        EXPECT_EQ(textures.lastSize, c.textures.lastSize);
        EXPECT_EQ(textures.levelCount, c.textures.levelCount);
        FntBandRect rect;
        int32_t end = 0;
        uint32_t count = 0;
        for (; FntBandGetRect(band, count, rect); ++count)
        {
            EXPECT_EQ(rect.window.x0, end - 1);     // the column that both have
            end = rect.window.x1;
        }
        EXPECT_EQ(count, c.bandCount);
        EXPECT_EQ(end, static_cast<int32_t>(c.text.width) + 1);
    }
}

// Wherever a line lies, its quads cover what the clip rectangle leaves of it, side by side, and show the right columns.
TEST(FntBand, QuadsCoverWhatIsVisible)
{
    std::mt19937 random(5);
    const auto number = [&](float from, float to)
    { return from + (to - from) * static_cast<float>(random() % 10000) / 10000; };
    for (int round = 0; round < 3000; ++round)
    {
        const auto side = [&](uint32_t most) { return static_cast<uint32_t>(random() % most + 1); };
        const ImgSize text = {side(1200), side(60)};
        const float height = number(5, 80), scale = height / static_cast<float>(text.height);
        const float width = static_cast<float>(text.width) * scale;
        const Vec2 origin = {number(-900, 900), number(-60, 60)};
        const float left = number(-500, 500), low = number(-50, 50);
        const Rect clip = {left, low, left + number(0, 900), low + number(0, 90)};

        FntBand band;
        FntBandInit(band, height, origin, clip, text);
        FntBandRect rect;
        uint32_t count = 0;
        while (FntBandGetRect(band, count, rect))
            ++count;
        FntQuads quads;
        FntGeoBuild(quads, {origin.x, origin.y, 0}, clip, height, text, band, count);
        ASSERT_EQ(quads.vertices.Count(), 4 * count);
        ASSERT_EQ(quads.indices.Count(), 6 * count);
        ASSERT_EQ(quads.ends.Last(), 4 * count);

        const float x0 = std::max(origin.x, clip.x0), x1 = std::min(origin.x + width, clip.x1);
        const float y0 = std::max(origin.y, clip.y0), y1 = std::min(origin.y + height, clip.y1);
        if (!count)
        {
            ASSERT_TRUE(x1 - x0 < scale + 0.1f || y1 - y0 < scale + 0.1f) << "visible text is missing";
            continue;
        }
        ASSERT_FLOAT_EQ(quads.vertices[0].x, x0);
        ASSERT_FLOAT_EQ(quads.vertices[2].y, y0);
        ASSERT_GT(quads.vertices.Last().x, x1 - 0.1f);
        ASSERT_GT(quads.vertices[0].y, y1 - scale - 0.1f);
        for (uint32_t i = 1; i < count; ++i)
            ASSERT_EQ(quads.vertices[4 * i].x, quads.vertices[4 * i - 3].x);
    }
}

TEST(FntColor, RampsFromEdgeToCore)
{
    const uint32_t* plain = FntColorGet(IMG_ARGB_8888, 0xFF808080, {0, 255, 255, 255});
    for (uint32_t coverage = 0; coverage < 256; ++coverage)
        ASSERT_EQ(plain[coverage], coverage << 24 | 0x808080);
    EXPECT_EQ(plain[256 * 16], 0xF0000000);     // black behind nothing
    EXPECT_EQ(plain[256 * 16 + 255], 0xFF808080);
    EXPECT_EQ(plain[256], 0u);     // and so are the clear pixels around an outline
    for (uint32_t coverage = 1; coverage < 256; ++coverage)
        ASSERT_EQ(plain[256 + coverage], plain[coverage]);

    const uint32_t* shaded = FntColorGet(IMG_ARGB_8888, 0xC0806020, {10, 100, 150, 200});
    EXPECT_EQ(shaded[10] >> 24, 0u);
    EXPECT_EQ(shaded[55] >> 24, 0x60u);
    EXPECT_EQ(shaded[90] & 0xFFFFFF, 0x554015u);     // darker at the edge
    EXPECT_EQ(shaded[150], 0xC0806020);
    EXPECT_EQ(shaded[200], 0xC0F5CA60);     // brighter in the core
    FntColorFlush(true);
}

TEST(FntColor, TablesAreSharedUntilTheyAreOld)
{
    static uint32_t s_packed;
    s_packed = 0;
    FntColorSetPack(
        [](ImgPixelFormat, uint32_t argb)
        {
            ++s_packed;
            return argb;
        });
    const auto get = [](uint32_t argb) { return FntColorGet(IMG_ARGB_4444, argb, {0, 255, 255, 255}); };
    const uint32_t* table = get(0xFF112233);
    EXPECT_EQ(get(0xFF112233), table);
    get(0xFF332211);
    EXPECT_EQ(s_packed, 2 * FNT_COLOR_TABLE_SIZE);

    for (int frame = 0; frame < 6000; ++frame)
        FntColorFlush(false);
    get(0xFF112233);
    EXPECT_EQ(s_packed, 2 * FNT_COLOR_TABLE_SIZE) << "freed a frame too early";
    FntColorFlush(false);
    get(0xFF332211);
    EXPECT_EQ(s_packed, 3 * FNT_COLOR_TABLE_SIZE) << "kept for too long";
    FntColorFlush(true);
    FntColorSetPack(nullptr);
}

TEST(FntConv, DrawsEffectsBehindTheGlyph)
{
    // One full pixel in a band of 7 x 6.
    constexpr uint32_t WIDTH = 7, HEIGHT = 6, AT = 2 * WIDTH + 3;
    Bytes band(WIDTH * HEIGHT, 0);
    band[AT] = 255;
    std::vector<uint32_t> table(FNT_COLOR_TABLE_SIZE);
    for (uint32_t i = 0; i < table.size(); ++i)
        table[i] = i;     // so that a pixel tells which place it came from
    table[256] = 0;       // nothing over nothing
    const auto convert = [&](uint32_t effects)
    {
        std::vector<uint16_t> texture(16 * 16, 0xEEEE);
        uint8_t* levels[] = {reinterpret_cast<uint8_t*>(texture.data())};
        const uint8_t* coverages[] = {band.data()};
        FontConvert({levels, 16, {2, 8}, 2}, coverages, {WIDTH, HEIGHT}, 1, effects, table.data());
        std::vector<uint16_t> pixels;
        for (uint32_t i = 0; i < 16 * 16; ++i)
        {
            const uint32_t x = i % 16 - 2, y = i / 16 - 8;
            if (x < WIDTH && y < HEIGHT)
                pixels.push_back(texture[i]);
            else
                EXPECT_EQ(texture[i], 0xEEEE) << "written outside the band";
        }
        return pixels;
    };
    const struct
    {
        uint32_t effects;
        uint32_t glyph;      // where the full pixel comes from
        uint32_t count;      // other pixels that show something
        uint32_t nearby;     // one of them
        uint32_t from;
    } cases[] = {
        {0, 255, 0, AT + 1, 0},
        {0x02, 255, 0, AT + 1, 0},     // no effect of the pixels
        {0x41, 255, 0, AT + 1, 0},     // two at once: none
        {FNT_EFFECT_WIDE, 255, 1, AT + 1, 255},
        {FNT_EFFECT_SHADOW, 256 + 255, 1, AT + WIDTH + 1, 256 * 16},
        {FNT_EFFECT_SHADOW_ABOVE, 256 + 255, 1, AT - WIDTH - 1, 256 * 16},
        {FNT_EFFECT_OUTLINE, 256 * 8 + 255, 8, AT - 1, 256 * 8},
        {FNT_EFFECT_GLOW, 256 * 2 + 255, 24, AT + 2 * WIDTH - 2, 256 * 2},
    };
    for (const auto& c : cases)
    {
        const std::vector<uint16_t> pixels = convert(c.effects);
        EXPECT_EQ(pixels[AT], c.glyph) << c.effects;
        EXPECT_EQ(pixels[c.nearby], c.from) << c.effects;
        EXPECT_EQ(static_cast<uint32_t>(std::count_if(pixels.begin(), pixels.end(), [](uint16_t p) { return p; })),
                  c.count + 1)
            << c.effects;
    }
    EXPECT_EQ(convert(FNT_EFFECT_INVERTED)[AT], 0);

    CheckRecorder expected;
    uint16_t untouched = 7;
    uint8_t* levels[] = {reinterpret_cast<uint8_t*>(&untouched)};
    const uint8_t* coverages[] = {band.data()};
    FontConvert({levels, 1, {0, 0}, 2}, coverages, {WIDTH, HEIGHT}, 1, 0, table.data());
    EXPECT_EQ(expected.Take(), 1u);
    EXPECT_EQ(untouched, 7);
}

TEST(FntBuiltin, HasEveryCharacterWhole)
{
    const FntBuiltinDesc font = FntBuiltinGetDesc();
    uint32_t offset = 0, code = font.firstCodePoint;
    for (; offset < font.glyphs.size(); ++code)
    {
        FntRleReader reader;
        FntRleOpen(reader, font.glyphs.subspan(offset));
        EXPECT_LE(reader.width, font.cell.width) << code;
        // Letters have one row more, below the cell, for the room around them.
        EXPECT_LE(reader.top + reader.height, font.cell.height + (std::isalpha(static_cast<int>(code)) ? 1 : 0))
            << code;
        FntGlyph glyph = {};
        const size_t length = FntGlyphMeasureStream(glyph, font.glyphs, offset, 0);
        ASSERT_GT(length, 3u) << code;
        offset += static_cast<uint32_t>(length);
    }
    EXPECT_EQ(code, 127u);
    EXPECT_EQ(offset, font.glyphs.size());
}
