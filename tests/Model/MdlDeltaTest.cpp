#include "CompactFile.h"
#include "Model/MdlDecompInt.h"

#include <gtest/gtest.h>

#include <random>

TEST(MdlDelta, ReadsTimes)
{
    const struct
    {
        Bytes bytes;
        uint32_t last, beforeLast;
        std::optional<uint32_t> value;
    } cases[] = {
        {{0x45}, 0, 0, 5},
        {{0x03}, 10, 4, 13},
        {{0x0A}, 10, 4, {}},     // would fall back to 6
        {{0xC1, 0x01}, 0, 0, 65},
        {{0xFF, 0xFF, 0xFF, 0xFF, 0x1F}, 0, 0, 0xFFFFFFFF},
        {{0xFF, 0xFF, 0xFF, 0xFF, 0x20}, 0, 0, {}},
        {{0xFF, 0xFF, 0xFF, 0xFF}, 0, 0, {}},
        {{}, 0, 0, {}},
    };
    for (const auto& c : cases)
    {
        ByteReader in(c.bytes);
        EXPECT_EQ(ExpandUnsignedDeltaDeltaVLEToDword(in, c.last, c.beforeLast), c.value);
        EXPECT_TRUE(!c.value || in.AtEnd());
    }
}

TEST(MdlDelta, ReadsAngles)
{
    const struct
    {
        Bytes bytes;
        uint16_t last;
        std::optional<uint16_t> value;
    } cases[] = {
        {{0x45}, 100, 95}, {{0x05}, 100, 105},          {{0xC1, 0x80, 0x07}, 0, 8191},
        {{0x80}, 0, {}},   {{0x80, 0x80, 0x08}, 0, {}}, {{}, 0, {}},
    };
    for (const auto& c : cases)
    {
        ByteReader in(c.bytes);
        EXPECT_EQ(ExpandSignedDeltaVLEToWord(in, c.last), c.value);
    }
}

TEST(MdlDelta, ReadsWhatWasWritten)
{
    std::mt19937 random(7);
    std::vector<uint32_t> times;
    std::vector<std::array<uint16_t, 3>> angles;
    uint32_t time = 0;
    for (int i = 0; i < 2000; ++i)
    {
        times.push_back(time += random() >> (12 + random() % 20));
        angles.push_back({static_cast<uint16_t>(random()), static_cast<uint16_t>(i * 3), 0});
    }
    const Bytes timeCodes = TimeCodes(times), angleCodes = AngleCodes(angles);

    ByteReader in(timeCodes);
    uint32_t last = 0, beforeLast = 0;
    for (const uint32_t expected : times)
    {
        ASSERT_EQ(ExpandUnsignedDeltaDeltaVLEToDword(in, last, beforeLast), expected);
        beforeLast = std::exchange(last, expected);
    }
    EXPECT_TRUE(in.AtEnd());

    in = ByteReader(angleCodes);
    std::array<uint16_t, 3> before = {};
    for (const auto& key : angles)
        for (size_t i = 0; i < 3; ++i)
            ASSERT_EQ(ExpandSignedDeltaVLEToWord(in, std::exchange(before[i], key[i])), key[i]);
    EXPECT_TRUE(in.AtEnd());
}
