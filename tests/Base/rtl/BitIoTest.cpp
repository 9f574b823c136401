#include "Base/rtl/BitIo.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

TEST(BitIo, ReadsBackWhatItWrote)
{
    std::mt19937 random(1);
    std::vector<std::pair<uint32_t, uint32_t>> fields = {{3, 5}, {5, 1}, {32, 0xFFFFFFFF}, {0, 0}};
    for (int i = 0; i < 1000; ++i)
    {
        const uint32_t bits = random() % 33;
        fields.emplace_back(bits, bits ? random() >> (32 - bits) : 0);
    }
    Array<uint8_t> bytes;
    BitWriter writer(bytes);
    for (const auto& [bits, value] : fields)
        writer.Write(bits, value);
    writer.Flush();
    EXPECT_EQ(bytes[0], 0x0D);

    BitReader reader({bytes.Data(), bytes.Count()});
    for (const auto& [bits, value] : fields)
        ASSERT_EQ(reader.Read(bits), value);
    EXPECT_FALSE(reader.Failed());
    EXPECT_EQ(reader.BytesUsed(), bytes.Count());
}

TEST(BitIo, MarksReadersThatRanOut)
{
    const uint8_t bytes[] = {0xAB};
    BitReader reader(bytes);
    EXPECT_EQ(reader.Read(16), 0xABu);
    EXPECT_TRUE(reader.Failed());
    EXPECT_TRUE(reader.IsEnd());
    EXPECT_EQ(reader.Read(8), 0u);

    BitReader whole(bytes);
    whole.Read(8);
    EXPECT_EQ(whole.Read(0), 0u);
    EXPECT_FALSE(whole.Failed());
}

TEST(BitIo, RefusesValuesTooWideForTheirField)
{
    CheckRecorder checks;
    Array<uint8_t> bytes;
    BitWriter writer(bytes);
    writer.Write(3, 8);
    writer.Write(33, 0);
    writer.Flush();
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_TRUE(bytes.IsEmpty());
}
