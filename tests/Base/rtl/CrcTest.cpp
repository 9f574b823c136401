#include "Base/rtl/Crc.h"

#include <gtest/gtest.h>

#include <vector>

TEST(Crc, AgreesWithItsDefinitionAtEveryLengthAndPlace)
{
    EXPECT_EQ(CrcCompute(0, "123456789", 9), 0xCBF43926);
    EXPECT_EQ(CrcCompute(0x1234, nullptr, 0), 0x1234u);

    std::vector<uint8_t> bytes(700);
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = static_cast<uint8_t>(i * 37 ^ i >> 3);

    // Bit by bit, and the routine's own result for what came before.
    for (size_t start : {0, 1, 7})
    {
        uint32_t expected = 0xFFFFFFFF;
        for (size_t length = 0; start + length < bytes.size(); ++length)
        {
            const uint8_t* from = bytes.data() + start;
            ASSERT_EQ(CrcCompute(0, from, length), ~expected) << start << " " << length;
            ASSERT_EQ(CrcCompute(CrcCompute(0, from, length / 3), from + length / 3, length - length / 3), ~expected);
            expected ^= from[length];
            for (int bit = 0; bit < 8; ++bit)
                expected = expected >> 1 ^ (expected & 1 ? 0xEDB88320 : 0);
        }
    }
}
