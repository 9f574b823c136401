#include "Net/Msg/MsgArgs.h"

#include "Messages/AuthMsg.h"
#include "Net/Msg/AnyMessage.h"
#include "Net/Msg/MsgPack.h"

#include <gtest/gtest.h>

namespace
{
constexpr uint32_t PROTOCOL = 0x22;

#define MESSAGE(ID, TOKENS) {MSG_FORMAT<ID, TOKENS>},
constexpr MsgOut OUTGOING[] = {
#include "Messages/AuthOut.inc"
};
#undef MESSAGE

template <uint32_t ID>
void ExpectSameBytes(const MsgChannel& channel, std::mt19937& random)
{
    const MsgEntry& entry = *channel.Outgoing(ID);
    for (int i = 0; i < 8; ++i)
    {
        const AnyMessage message(entry.format, random);
        AuthOut<ID> record;
        ASSERT_EQ(sizeof record, message.record.size());
        std::memcpy(&record, message.record.data(), sizeof record);
        MsgPacker packer;
        ASSERT_TRUE(packer.PackArgs(entry, MsgArgsOf(record))) << ID;
        ASSERT_EQ(std::string(packer.Packed().begin(), packer.Packed().end()), message.wire) << ID;
    }
}
}

TEST(MsgArgs, SayTheSameAsTheirRecord)
{
    MsgChannelRegister(PROTOCOL, MsgSide::OWN, OUTGOING, {});
    MsgChannel* channel = MsgChannelAcquire(PROTOCOL, MsgSide::OWN);
    std::mt19937 random{23};
#define MESSAGE(ID, TOKENS) ExpectSameBytes<ID>(*channel, random);
#include "Messages/AuthOut.inc"
#undef MESSAGE
    MsgChannelRelease(channel);
    MsgChannelUnregister(PROTOCOL, MsgSide::OWN);
}
