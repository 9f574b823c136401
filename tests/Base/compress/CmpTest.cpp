#include "Base/compress/CmpApi.h"
#include "Base/compress/CmpHuff.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>
#include <string>
#include <vector>

namespace
{
using Bytes = std::vector<uint8_t>;

Bytes FromHex(std::string_view text)
{
    Bytes bytes;
    for (size_t i = 0; i < text.size(); i += 2)
        bytes.push_back(static_cast<uint8_t>(std::stoul(std::string(text.substr(i, 2)), nullptr, 16)));
    return bytes;
}

Bytes FromText(std::string_view text)
{
    return Bytes(text.begin(), text.end());
}

Bytes Compress(const Bytes& source, const Bytes& reference = {})
{
    Bytes block(source.size());
    block.resize(CmpCompress(block, source, reference));
    return block;
}

// Text that repeats itself more and less closely.
Bytes MakeProse(size_t size, uint32_t seed)
{
    std::mt19937 random(seed);
    std::vector<std::string> words;
    for (size_t i = 0; i < 700; ++i)
    {
        std::string& word = words.emplace_back();
        for (size_t length = 2 + random() % 9; length > 0; --length)
            word += static_cast<char>('a' + random() % 26 * (random() % 26) / 26);
    }
    std::string text;
    while (text.size() < size)
        text +=
            words[random() % words.size() * (random() % words.size()) / words.size()] + (random() % 9 ? " " : ".\n");
    text.resize(size);
    return FromText(text);
}

Bytes MakeNoise(size_t size)
{
    std::mt19937 random(5);
    Bytes bytes(size);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random());
    return bytes;
}

// Bytes 0 to 255, four times over.
Bytes MakeRamp()
{
    Bytes bytes(1024);
    std::iota(bytes.begin(), bytes.end(), uint8_t{0});
    return bytes;
}

// These blocks come from another encoder than ours.
const Bytes PROSE_BLOCK =
    FromHex("3D1D01023D159E048410420810420821070821841E8D938FF4340F72082167029C09909390064E8344002084A081031B"
            "5D011A381B069DD8EB6177392A4B4D21");
const std::string PROSE =
    "To be, or not to be: To be, or not to b" + std::string(259, '!') + " To be, or not to b" + std::string(21, '!');

// Every local match here is shorter than our encoder would make it: the header asks for no bias.
const Bytes SHORT_MATCH_BLOCK =
    FromHex("1E1D010002428F09082174A12184104284104208093C12218F03082121841042E0009008EC000E68"
            "198246830ED57D080000082B");

// Copies from the ramp, near and far from each other, one of them at the very place that is expected.
const Bytes REFERENCE_BLOCK =
    FromHex("3113501279348FE4C9E3C1A37A38801E0821841021841042841042081042082140082184000E44540"
            "8C004058906A9C183D0231FE4638247B6C20806F6F4325D00D841B1");
}

TEST(Cmp, ReadsBlocksOfAnotherEncoder)
{
    Bytes prose(PROSE.size());
    ASSERT_TRUE(CmpDecompress(prose, PROSE_BLOCK));
    EXPECT_EQ(prose, FromText(PROSE));

    std::string shortMatches = "abcdefdab";
    while (shortMatches.size() < 109)
        shortMatches += shortMatches[shortMatches.size() - 5];
    shortMatches += 'A';
    while (shortMatches.size() < 366)
        shortMatches += shortMatches[shortMatches.size() - 101];
    Bytes bytes(366);
    ASSERT_TRUE(CmpDecompress(bytes, SHORT_MATCH_BLOCK));
    EXPECT_EQ(bytes, FromText(shortMatches));

    const Bytes ramp = MakeRamp();
    Bytes expected = {7};
    const auto copy = [&](size_t from, size_t length)
    {
        expected.insert(expected.end(), ramp.begin() + static_cast<long>(from),
                        ramp.begin() + static_cast<long>(from + length));
    };
    copy(100, 20);
    expected.push_back(8);
    copy(121, 10);
    copy(631, 30);
    copy(158, 6);
    for (int i = 0; i < 25; ++i)
        expected.push_back(expected[expected.size() - 6]);
    copy(492, 100);
    copy(479, 50);
    Bytes copied(expected.size());
    ASSERT_TRUE(CmpDecompress(copied, REFERENCE_BLOCK, ramp));
    EXPECT_EQ(copied, expected);
    EXPECT_FALSE(CmpDecompress(copied, REFERENCE_BLOCK));
}

TEST(Cmp, GivesBackWhatItCompressed)
{
    Bytes mixed = MakeProse(300000, 1);
    const Bytes noise = MakeNoise(120000);
    mixed.insert(mixed.end(), noise.begin(), noise.end());
    mixed.insert(mixed.end(), 100000, 'x');
    const Bytes older = MakeProse(90000, 2);
    Bytes newer = older;
    newer.erase(newer.begin() + 700, newer.begin() + 900);
    newer.insert(newer.begin() + 40000, {'n', 'e', 'w', 's'});

    const struct
    {
        const char* name;
        Bytes source, reference;
        size_t most;     // bytes that the block may take
    } cases[] = {
        {"nothing", {}, {}, 0},
        {"seven bytes", Bytes(7, 'a'), {}, 7},
        {"one byte over and over", Bytes(100000, 'a'), {}, 400},
        {"noise", noise, {}, noise.size()},
        {"mixed", mixed, {}, 230000},
        {"a newer version", newer, older, 200},
        {"an unrelated reference", older, noise, 40000},
        {"a reference of quite another size", older, MakeProse(300000, 2), 40000},
    };
    for (const auto& c : cases)
    {
        const Bytes block = Compress(c.source, c.reference);
        EXPECT_LE(block.size(), c.most) << c.name;
        Bytes back(c.source.size());
        EXPECT_TRUE(CmpDecompress(back, block, c.reference)) << c.name;
        EXPECT_EQ(back, c.source) << c.name;
    }
}

TEST(Cmp, RefusesDamagedBlocks)
{
    const Bytes source = MakeProse(20000, 3);
    const Bytes block = Compress(source);
    Bytes back(source.size());
    for (size_t length = 0; length < block.size(); length += 4)
        EXPECT_FALSE(CmpDecompress(back, std::span(block).first(length))) << "cut to " << length;

    const struct
    {
        const char* name;
        std::string_view block;
    } cases[] = {
        {"an unknown method", "00000020"},
        {"more symbols than the alphabet has", "001E0102"},
        {"a run past the first symbol", "3001000200000000"},
        {"too many short codes", "000400020000006C"},
    };
    for (const auto& c : cases)
    {
        // The zeros behind would do for a whole stream of symbols that take no bits.
        Bytes damaged = FromHex(c.block);
        damaged.resize(200);
        EXPECT_FALSE(CmpDecompress(back, damaged)) << c.name;
    }

    const Bytes longer(source.size() + 4);
    EXPECT_FALSE(CmpDecompress(back, longer)) << "stored length above the uncompressed one";
}

TEST(Cmp, RefusesBuffersThatOverlap)
{
    CheckRecorder checks;
    Bytes bytes(100);
    EXPECT_EQ(CmpCompress(std::span(bytes).first(60), std::span(bytes).last(41)), 0u);
    EXPECT_FALSE(CmpDecompress(std::span(bytes).first(60), std::span(bytes).last(41)));
    EXPECT_EQ(checks.Take(), 2u);
}

TEST(CmpHuff, GivesShortCodesTheLargestValues)
{
    const uint32_t frequencies[] = {8, 4, 2, 2, 0};
    const CmpHuffEncoder encoder = CmpHuffBuildTable(frequencies, nullptr);
    ASSERT_EQ(encoder.count, 4u);
    const CmpHuffCode expected[] = {{1, 1}, {1, 2}, {1, 3}, {0, 3}};
    for (size_t i = 0; i < 4; ++i)
    {
        EXPECT_EQ(encoder.codes[i].code, expected[i].code) << i;
        EXPECT_EQ(encoder.codes[i].length, expected[i].length) << i;
    }
}

// Such counts would need a code of 39 bits.
TEST(CmpHuff, LimitsTheLengthOfCodes)
{
    std::vector<uint32_t> frequencies = {1, 1};
    while (frequencies.size() < 40)
        frequencies.push_back(frequencies[frequencies.size() - 1] + frequencies[frequencies.size() - 2]);

    Bytes stream(400);
    CmpWordWriter writer(stream);
    const CmpHuffEncoder encoder = CmpHuffBuildTable(frequencies, &writer);
    for (size_t symbol = 0; symbol < 40; ++symbol)
        CmpHuffWriteSymbol(encoder, writer, symbol);
    stream.resize(writer.Finish());

    double filled = 0;
    for (size_t symbol = 0; symbol < 40; ++symbol)
    {
        EXPECT_LE(encoder.codes[symbol].length, CMP_MAX_CODE_LENGTH);
        filled += std::ldexp(1.0, -encoder.codes[symbol].length);
    }
    EXPECT_EQ(filled, 1);

    CmpWordReader reader(stream);
    CmpHuffDecoder decoder;
    ASSERT_TRUE(CmpHuffReadTable(reader, 40, decoder));
    for (int symbol = 0; symbol < 40; ++symbol)
    {
        const CmpHuffDecoder::Symbol read = decoder.Decode(static_cast<uint32_t>(reader.Window() >> 32));
        EXPECT_EQ(read.symbol, symbol);
        reader.Skip(read.length);
    }
}

TEST(CmpHuff, CodesTheOnlySymbolWithNoBits)
{
    Bytes stream(16);
    CmpWordWriter writer(stream);
    const uint32_t frequencies[] = {0, 0, 0, 9, 0};
    CmpHuffBuildTable(frequencies, &writer);
    writer.Write(4, 5);
    writer.Finish();

    CmpWordReader reader(stream);
    CmpHuffDecoder decoder;
    ASSERT_TRUE(CmpHuffReadTable(reader, 5, decoder));
    EXPECT_EQ(decoder.Decode(0x12345678).symbol, 3);
    EXPECT_EQ(decoder.Decode(0x12345678).length, 0u);
    EXPECT_EQ(reader.Read(4), 5u);
}
