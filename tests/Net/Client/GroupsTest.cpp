#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/CharMsg.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Net/Client/Groups/TextPieces.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace
{
class GroupsTest : public testing::Test
{
protected:
    GroupsTest()
    {
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
    }
    ~GroupsTest() override
    {
        MsgChannelRelease(m_channel);
        GcGameUnregister();
    }

    template <uint32_t ID>
    bool Receive(const GameIn<ID>& message)
    {
        return m_channel->Incoming(ID)->handler(&message.messageId, nullptr);
    }

    MsgChannel* m_channel;
};

std::u16string Text(const Array<char16_t>& text)
{
    return text.Data();
}
}

TEST_F(GroupsTest, HaveEveryMessageButThoseThatBreakAConnection)
{
    const std::set<uint32_t> notIn = {15, 79, 85, 127, 142, 331, 340, 368, 479},
                             notOut = {9, 14, 17, 21, 26, 29, 49, 121, 146, 155};
    for (uint32_t id = 0; id < GAME_IDS_END; ++id)
    {
        EXPECT_EQ(m_channel->Incoming(id) == nullptr, notIn.contains(id) || id > 484) << "id " << id;
        EXPECT_EQ(m_channel->Outgoing(id) == nullptr, notOut.contains(id) || id > 195) << "id " << id;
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

TEST_F(GroupsTest, AReceiverTakesItsMessages)
{
    const GameReceiver<Receiver> receiver;
    EXPECT_TRUE(Receive(In::ItemQuantity{.item = ItemId(5), .quantity = 6}));
    EXPECT_EQ(s_quantity, 6u);
    EXPECT_TRUE(Receive(In::ItemFile{.file = FileId(1)}));
    EXPECT_FALSE(Receive(In::ItemFile{}));
    EXPECT_TRUE(Receive(In::ItemProfession{})) << "nobody takes it";
    GameSetHandler(In::ItemQuantity::ID, nullptr);
    GameSetHandler(In::ItemFile::ID, nullptr);
}

// What the character client reads otherwise than it came.
TEST(CharMsgRead, MakesOneThingOfSeveralMessages)
{
    const In::AttributeRanks ranks{.lists = {7, {1, 2, 3, 4, 5, 6, 7}}};
    const CharAttributeLists lists = CharReadAttributes(ranks);
    EXPECT_TRUE(std::ranges::equal(lists.attributes, std::array{1, 2}));
    EXPECT_TRUE(std::ranges::equal(lists.ranks, std::array{3, 4}));
    EXPECT_TRUE(std::ranges::equal(lists.effectiveRanks, std::array{5, 6}));

    const CharDefinition player =
        CharReadDefinition(In::PlayerJoin{.appearance = 0x00700001, .secondaryProfession = 4, .flags = 5});
    EXPECT_EQ(player.profession, 7u);
    EXPECT_EQ(player.secondaryProfession, 4u);
    const CharDefinition npc = CharReadDefinition(In::NpcDefine{.skinFile = FileId(2), .profession = 3, .level = 20});
    EXPECT_EQ(npc.skinFile, FileId(2));
    EXPECT_EQ(npc.secondaryProfession, 0u);
    EXPECT_EQ(npc.level, 20u);

    const MsgHero data{.hero = HeroId(3), .level = 9, .disabled = 1};
    EXPECT_EQ(CharReadHero(In::HeroDataAdd{.data = data}).appearance, 0u);
    const CharHero mercenary = CharReadHero(
        In::MercenaryDataAdd{.data = data, .appearance = 8, .components = {1, 2}, .colors = {3}, .name = u"Ana"});
    EXPECT_EQ(mercenary.hero, HeroId(3));
    EXPECT_EQ(mercenary.flags, CHAR_HERO_DISABLED);
    EXPECT_EQ(mercenary.components[1], 2u);
    EXPECT_EQ(std::u16string(mercenary.name), u"Ana");
    const CharHero offered = CharReadHero(In::HeroOffer::Entry{.hero = HeroId(11), .a = 12, .c = 13, .flag = 1});
    EXPECT_EQ(offered.level, 20u);
    EXPECT_EQ(offered.c, 13u);
    EXPECT_EQ(offered.flags, CHAR_HERO_OFFER_FLAG);

    const In::SkillBarLoad bar{.skills = {3, {}}, .copies = {5, {4, 5, 6, 7, 8}}};
    EXPECT_TRUE(std::ranges::equal(CharReadSkillCopies(bar), std::array{4, 5, 6}));

    // Both numbers of a point come with their signs.
    In::CompassPing ping{};
    const uint32_t word = 0xFFFF0001;
    std::memcpy(static_cast<void*>(&ping.cell), &word, sizeof word);
    EXPECT_EQ(ping.cell, (MsgCell{1, -1}));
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
