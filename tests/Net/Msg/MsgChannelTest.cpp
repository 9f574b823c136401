#include "Net/Msg/MsgChannel.h"

#include "Net/Msg/MsgPerf.h"
#include "Net/TestClock.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{
constexpr uint32_t PROTOCOL = 0x11;
constexpr uint32_t PROTOCOL_LARGE = 0x91;

bool Accept(const uint32_t*, void*)
{
    return true;
}

uint32_t Code(MsgField type, uint32_t tag, uint32_t max)
{
    return MsgFieldCode(type, tag, max);
}
}

TEST(MsgFormat, RecordsHaveRoomForEveryField)
{
    const struct
    {
        MsgFormat format;
        uint32_t size, bound;
    } cases[] = {
        {MSG_FORMAT<1, "-">, 4, 4},
        {MSG_FORMAT<1, "w0.1, w2.1, i2, w3">, 32, 32},
        {MSG_FORMAT<1, "i4, s64, h20, s26">, 208, 208},
        {MSG_FORMAT<1, "a92x1, b16">, 116, 116},
        {MSG_FORMAT<1, "i4, g11{i1, i1}">, 100, 108},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(MsgGetLayout(c.format).size, c.size);
        EXPECT_EQ(MsgGetLayout(c.format).bound, c.bound);
    }
}

TEST(MsgFormat, BrokenRulesAreFound)
{
    using enum MsgField;
    const std::vector<uint32_t> broken[] = {
        {},
        {1, Code(INTEGER, 0, 0)},
        {1, Code(INTEGER_K, 0, 5)},
        {1, Code(BLOCK, 0, 0)},
        {1, Code(BLOCK_H, 0, 516)},
        {1, Code(TEXT, 1, 31)},
        {1, Code(TEXT, 0, 32)},
        {1, Code(TEXT, 1, 258)},
        {1, Code(COUNT, 0, 8)},
        {1, Code(COUNT, 0, 8), Code(WORD, 0, 0), Code(ARRAY, 0, 0)},
        {1, Code(COUNT, 2, 129), Code(ARRAY, 0, 0)},
        {1, Code(COUNT, 15, 0x20000), Code(ARRAY, 0, 0)},     // its size would wrap to nothing
        {1, Code(ARRAY, 0, 0)},
        {1, Code(GROUP, 0, 4)},
        {1, Code(GROUP, 0, 0), Code(WORD, 0, 0)},
        {1, Code(GROUP, 0, 129), Code(WORD, 0, 0)},
        {1, Code(GROUP, 0, 4), Code(WORD, 0, 0), Code(GROUP, 0, 4), Code(WORD, 0, 0)},
        {1, Code(GROUP, 0, 128), Code(BLOCK, 0, 64)},
        {1, 13},
    };
    for (const auto& format : broken)
        EXPECT_TRUE(MsgGetLayout(format, 512).fault) << "case " << &format - broken;
}

TEST(MsgChannel, GroupsShareAChannelButNoIds)
{
    const MsgOut firstOut[] = {{MSG_FORMAT<3, "i4">}};
    const MsgIn firstIn[] = {{MSG_FORMAT<3, "s2048">, Accept}};
    const MsgIn secondIn[] = {{MSG_FORMAT<40, "-">, Accept}};
    MsgChannelRegister(PROTOCOL, MsgSide::OWN, firstOut, firstIn);
    MsgChannelRegister(PROTOCOL, MsgSide::OWN, {}, secondIn);

    CheckRecorder checks;
    MsgChannelRegister(PROTOCOL, MsgSide::OWN, firstOut, {});
    EXPECT_EQ(checks.Take(), 1u) << "an id twice";
    MsgChannelRegister(PROTOCOL, MsgSide::OWN, {}, std::array{MsgIn{MSG_FORMAT<5, "-">, nullptr}});
    EXPECT_EQ(checks.Take(), 1u) << "no handler";

    MsgChannel* channel = MsgChannelAcquire(PROTOCOL, MsgSide::OWN);
    ASSERT_TRUE(channel);
    EXPECT_EQ(channel->IncomingBound(), 4100u);
    EXPECT_EQ(MsgChannelGetFormat(channel, 3)->recordSize, 8u);
    EXPECT_TRUE(MsgChannelGetIncoming(channel, 40));
    for (const uint32_t id : {0u, 5u, 39u, 41u, 65535u})
        EXPECT_FALSE(MsgChannelGetIncoming(channel, id)) << id;
    EXPECT_EQ(checks.Take(), 0u) << "a server may name any id";
    EXPECT_FALSE(MsgChannelGetFormat(channel, 40));
    EXPECT_EQ(checks.Take(), 1u);

    MsgChannelRegister(PROTOCOL, MsgSide::OWN, std::array{MsgOut{MSG_FORMAT<6, "-">}}, {});
    EXPECT_EQ(checks.Take(), 1u) << "in use";

    // A connection may outlive the registration.
    MsgChannelUnregister(PROTOCOL, MsgSide::OWN);
    EXPECT_FALSE(MsgChannelAcquire(PROTOCOL, MsgSide::OWN));
    EXPECT_TRUE(MsgChannelGetIncoming(channel, 40));
    MsgChannelRelease(channel);
}

TEST(MsgChannel, ServersMaySendLargerFieldsThanClients)
{
    const MsgOut large[] = {{MSG_FORMAT<3, "s512">}};
    CheckRecorder checks;
    MsgChannelRegister(PROTOCOL, MsgSide::OWN, large, {});
    EXPECT_EQ(checks.Take(), 1u);
    MsgChannelRegister(PROTOCOL, MsgSide::PEER, large, {});
    MsgChannelRegister(PROTOCOL_LARGE, MsgSide::OWN, large, {});
    EXPECT_EQ(checks.Take(), 0u);
    MsgChannelUnregister(PROTOCOL, MsgSide::OWN);
    MsgChannelUnregister(PROTOCOL, MsgSide::PEER);
    MsgChannelUnregister(PROTOCOL_LARGE, MsgSide::OWN);
}

TEST(MsgPerf, RatesCoverTheLastSeconds)
{
    TestClock clock(512 * 2000);
    for (int i = 0; i < 8; ++i)     // pushes out what earlier tests of this process counted
    {
        MsgPerfAdd(MsgDirection::SENT, 0);
        MsgPerfAdd(MsgDirection::RECEIVED, 0);
        TimeAdvance(512 * 20);
    }
    MsgPerfAdd(MsgDirection::SENT, 999);
    EXPECT_EQ(MsgPerfGetRate(MsgDirection::SENT), 0u) << "the time of one bucket alone gives no rate";
    TimeAdvance(1024);
    MsgPerfAdd(MsgDirection::SENT, 2048);
    EXPECT_EQ(MsgPerfGetRate(MsgDirection::SENT), 2000u);
    EXPECT_EQ(MsgPerfGetRate(MsgDirection::RECEIVED), 0u);
    TimeAdvance(10'000);
    EXPECT_EQ(MsgPerfGetRate(MsgDirection::SENT), 0u);
}
