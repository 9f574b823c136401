#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Net/Client/Groups/TextPieces.h"

#include <gtest/gtest.h>

#include <bit>
#include <set>
#include <string>

namespace
{
class GameChannel
{
public:
    GameChannel()
    {
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
    }
    ~GameChannel()
    {
        MsgChannelRelease(m_channel);
        GcGameUnregister();
    }

    const MsgChannel* operator->() const { return m_channel; }

    template <uint32_t ID>
    bool Receive(const GameIn<ID>& message) const
    {
        return m_channel->Incoming(ID)->handler(&message.messageId, nullptr);
    }

private:
    MsgChannel* m_channel;
};

std::u16string Text(const Array<char16_t>& text)
{
    return text.Data();
}
}

TEST(GroupsTest, HaveEveryMessageButThoseThatBreakAConnection)
{
    const GameChannel channel;
    const std::set<uint32_t> notIn = {15, 79, 85, 127, 142, 331, 340, 368, 479},
                             notOut = {9, 14, 17, 21, 26, 29, 49, 121, 146, 155};
    for (uint32_t id = 0; id < GAME_IDS_END; ++id)
    {
        EXPECT_EQ(channel->Incoming(id) == nullptr, notIn.contains(id) || id > 484) << "id " << id;
        EXPECT_EQ(channel->Outgoing(id) == nullptr, notOut.contains(id) || id > 195) << "id " << id;
    }
}

namespace
{
uint32_t s_quantity;

struct Receiver
{
    static void On(const In::ItemQuantity& in) { s_quantity = in.quantity; }
    static bool On(const In::ItemFile& in) { return in.file != FILE_ID_NONE; }
};
}

TEST(GroupsTest, AReceiverTakesItsMessages)
{
    const GameReceiver<Receiver> receiver;
    const GameChannel channel;
    EXPECT_TRUE(channel.Receive(In::ItemQuantity{.item = ItemId(5), .quantity = 6}));
    EXPECT_EQ(s_quantity, 6u);
    EXPECT_TRUE(channel.Receive(In::ItemFile{.file = FileId(1)}));
    EXPECT_FALSE(channel.Receive(In::ItemFile{}));
    EXPECT_TRUE(channel.Receive(In::ItemProfession{})) << "nobody takes it";
    GameSetHandler(In::ItemQuantity::ID, nullptr);
    GameSetHandler(In::ItemFile::ID, nullptr);
}

// Both numbers of a point come with their signs.
TEST(MsgCell, HasTwoNumbersInOneWord)
{
    const uint32_t word = 0xFFFF0001;
    EXPECT_EQ(std::bit_cast<MsgCell>(word), (MsgCell{1, -1}));
}

TEST(TextPieces, JoinsWhatBelongsTogether)
{
    TextPieces pieces;
    EXPECT_TRUE(pieces.Take().IsEmpty());
    pieces.Add(u"AB");
    pieces.Add(u"CD");
    EXPECT_EQ(Text(pieces.Take()), u"ABCD");
    pieces.Add(u"");
    EXPECT_EQ(pieces.Take().Count(), 1u) << "an empty text is one";

    // A server can't fill the memory with one.
    for (int i = 0; i < 1000; ++i)
        pieces.Add(std::u16string(121, u'x').c_str());
    const size_t length = Text(pieces.Take()).size();
    EXPECT_GT(length, 60000u);
    EXPECT_LE(length, 65536u);
}
