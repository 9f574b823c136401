#include "Base/rtl/Riff.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
std::span<const uint8_t> BytesOf(std::string_view text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string TextOf(std::span<const uint8_t> bytes)
{
    return std::string(bytes.begin(), bytes.end());
}

std::string Chunk(uint32_t id, std::string_view body)
{
    std::string chunk;
    for (const uint32_t word : {id, static_cast<uint32_t>(body.size())})
        for (int shift = 0; shift < 32; shift += 8)
            chunk += static_cast<char>(word >> shift);
    return chunk += body;
}

std::string Save(HRiff file)
{
    Array<uint8_t> output;
    RiffSave(file, output);
    return TextOf({output.Data(), output.Count()});
}

void Write(HRiff file, uint32_t id, std::string_view body)
{
    Array<uint8_t>* const bytes = RiffBeginChunk(file, id);
    ASSERT_TRUE(bytes);
    bytes->Append(BytesOf(body));
    RiffEndChunk(file, id);
}
}

TEST(Riff, ReadsChunksInPlaceAndStopsAtACutOne)
{
    const std::string image =
        "ffhd\3" + Chunk(7, "seven") + Chunk(8, "") + Chunk(9, "nine") + Chunk(10, "ten").substr(0, 10);
    const HRiff file = RiffOpen(RIFF_IN_PLACE, BytesOf(image));
    ASSERT_TRUE(file);
    EXPECT_EQ(reinterpret_cast<const char*>(RiffGetChunk(file, 7).data()), image.data() + 13);
    EXPECT_EQ(TextOf(RiffGetChunk(file, 9)), "nine");
    EXPECT_TRUE(RiffGetChunk(file, 8).empty());
    EXPECT_TRUE(RiffGetChunk(file, 10).empty());
    EXPECT_EQ(Save(file), "ffhd\3" + Chunk(7, "seven") + Chunk(9, "nine"));
    HandleClose(file);
    EXPECT_FALSE(RiffOpen(RIFF_IN_PLACE | RIFF_WHOLE, BytesOf(image)));
}

TEST(Riff, RefusesFilesOfCountlessChunks)
{
    std::string image = "ffhd\3";
    for (uint32_t id = 0; id < 1024; ++id)
        image += Chunk(id, "x");
    image += Chunk(7, "y");
    const Owned<HRiff> file(RiffOpen(RIFF_WHOLE, BytesOf(image)));
    ASSERT_TRUE(file);
    EXPECT_EQ(TextOf(RiffGetChunk(file.get(), 7)), "y");
    RiffReleaseChunk(file.get(), 7);
    EXPECT_FALSE(RiffOpen(RIFF_WHOLE, BytesOf(image + Chunk(1024, "x"))));
}

TEST(Riff, WritesChunksInTheOrderInWhichTheyCame)
{
    const HRiff file = RiffOpen(RIFF_WRITABLE, BytesOf("ffhd\2" + Chunk(1, "one") + Chunk(2, "two")));
    Write(file, 3, "three");
    Write(file, 1, "uno");
    EXPECT_EQ(Save(file), "ffhd\2" + Chunk(1, "uno") + Chunk(2, "two") + Chunk(3, "three"));
    HandleClose(file);

    const HRiff empty = RiffCreate(5);
    EXPECT_EQ(Save(empty), "ffhd\5");
    HandleClose(empty);
}

TEST(Riff, RefusesWhatIsNoChunkedFile)
{
    for (const std::string_view image : {"ffh", "ffhd", "ffhd\x9", "ffhx\1", "RIFF\1 and more"})
    {
        EXPECT_EQ(RiffGetFileType(BytesOf(image)), 0u) << image;
        EXPECT_FALSE(RiffOpen(0, BytesOf(image))) << image;
    }
}

TEST(Riff, KeepsChunksInUseAsTheyAre)
{
    CheckRecorder checks;
    const std::string image = "ffhd\1" + Chunk(1, "one");
    const HRiff file = RiffOpen(RIFF_IN_PLACE | RIFF_WRITABLE, BytesOf(image));
    RiffGetChunk(file, 1);
    EXPECT_FALSE(RiffBeginChunk(file, 1));     // somebody reads it
    RiffReleaseChunk(file, 1);
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_TRUE(RiffBeginChunk(file, 1));
    EXPECT_TRUE(RiffGetChunk(file, 1).empty());     // it is being written
    RiffReleaseChunk(file, 1);
    EXPECT_EQ(checks.Take(), 2u);
    RiffEndChunk(file, 1);
    HandleClose(file);

    const HRiff readOnly = RiffOpen(RIFF_IN_PLACE, BytesOf(image));
    EXPECT_FALSE(RiffBeginChunk(readOnly, 2));
    EXPECT_EQ(checks.Take(), 1u);
    HandleClose(readOnly);
}
