#include "Net/Client/Groups/CharMsg.h"

#include "Net/Client/GcApi.h"
#include "Net/Client/Groups/CiMsg.h"
#include "Net/Client/NetRun.h"
#include "Support/CheckRecorder.h"

namespace
{
class CharMsg : public NetRun
{
protected:
    CharMsg()
    {
        Do(
            [&]
            {
                GcConnInit(server.Port());
                ExeAddress address;
                ExeAddrParse(&address, u"127.0.0.1", 1);
                GcRequestGameConnect(1, 2, address, 3, 0, 0);
            });
        server.Accept();
        server.SendKey();
        EXPECT_TRUE(HasEvent(GcEvent::GAME_CONNECT,
                             std::string(4, '\0') + Word(1) + Word(2) + Address() + Word(3) + std::string(8, '\0')));
    }

    static std::string Address()
    {
        ExeAddress address;
        ExeAddrParse(&address, u"127.0.0.1", 1);
        return {reinterpret_cast<const char*>(&address), sizeof(address)};
    }

    // What the server receives when the client calls.
    template <uint32_t ID, typename Proc>
    GameOut<ID> Sent(Proc proc)
    {
        Do(proc);
        const uint32_t* record = server.Next();
        if (!record || record[0] != ID)
        {
            ADD_FAILURE() << "not message " << ID;
            return {};
        }
        return *reinterpret_cast<const GameOut<ID>*>(record);
    }

    Server server{m_keys, MSG_PROTOCOL_GAME};
};

std::vector<uint32_t> Numbers(size_t count)
{
    std::vector<uint32_t> numbers(count);
    for (size_t i = 0; i < count; ++i)
        numbers[i] = static_cast<uint32_t>(i + 1);
    return numbers;
}

template <typename T, uint32_t MAX>
std::vector<T> Items(const MsgArray<T, MAX>& array)
{
    return {array.items, array.items + array.count};
}
}

TEST_F(CharMsg, RequestsArriveAsTheyWereMeant)
{
    const auto skill = Sent<32>([] { CharMsgSend32(1, 2, 3, 4); });
    EXPECT_EQ(skill.agent, 1u);
    EXPECT_EQ(skill.skill, 2u);
    EXPECT_EQ(skill.copy, 3u);
    EXPECT_EQ(skill.target, 4u);

    const GamePosition position = {{1.5f, -2.5f}, 7, 9};
    const auto walk = Sent<65>([&] { CharMsgSend65(position, {3, 4}, 5); });
    EXPECT_EQ(walk.position.y, -2.5f);
    EXPECT_EQ(walk.plane, 7u);
    EXPECT_EQ(walk.destination.x, 3);
    EXPECT_EQ(walk.directionCode, 5u);

    const auto drawing = Sent<47>([] { CharMsgSend47(1, std::array{GameCell{-1, 2}}); });
    EXPECT_EQ(Items(drawing.points), std::vector<uint32_t>{0x0002FFFF});

    const auto service = Sent<56>([] { CharMsgSend56(5, 1000, Numbers(2)); });
    EXPECT_EQ(service.value, 1000u);
    EXPECT_EQ(service.kind, 5u);

    const auto quote = Sent<80>([] { CharMsgSend80(1, true, 2, Numbers(2), 3, Numbers(1)); });
    EXPECT_EQ(quote.flag, 1u);
    EXPECT_EQ(quote.wantedValue, 3u);

    const auto name = Sent<82>([] { CharMsgSend82(1, std::u16string(200, u'x').c_str()); });
    EXPECT_EQ(std::u16string(name.name), std::u16string(121, u'x'));

    Do(CiCliMsgSend102);
    EXPECT_EQ(server.Receive(2), std::string("\x66\0", 2));
}

TEST_F(CharMsg, ListsAreCutOrRefused)
{
    const auto attributes = Sent<16>([] { CharMsgSend16(1, Numbers(20), Numbers(20)); });
    EXPECT_EQ(Items(attributes.attributes), Numbers(16));
    EXPECT_EQ(Items(attributes.ranks), Numbers(16));
    EXPECT_EQ(Items(Sent<96>([] { CharMsgSend96(1, Numbers(9)); }).skills), Numbers(8));

    CheckRecorder checks;
    Do(
        []
        {
            CharMsgSend47(1, std::vector<GameCell>(17));
            CharMsgSend56(1, 2, Numbers(5));
            CharMsgSend73(std::vector<uint8_t>(257));
            CharMsgSend78(1, 2, Numbers(17), nullptr, 3, {}, nullptr);
            CharMsgSend80(1, true, 2, {}, 3, Numbers(17));
        });
    EXPECT_EQ(checks.Take(), 5u);
    Sent<44>([] { CharMsgSend44(); });     // the next that arrives
}

TEST_F(CharMsg, TradesNameQuantitiesOnlyWhenThereAreSome)
{
    const auto plain = Sent<78>([] { CharMsgSend78(1, 2, Numbers(2), nullptr, 3, Numbers(1), nullptr); });
    EXPECT_EQ(Items(plain.given), Numbers(2));
    EXPECT_EQ(plain.gold, 3u);
    EXPECT_EQ(Items(plain.wanted), Numbers(1));

    const uint8_t quantities[] = {9};
    const auto counted = Sent<81>([&] { CharMsgSend78(1, 2, Numbers(2), nullptr, 3, Numbers(1), quantities); });
    EXPECT_EQ(Items(counted.givenQuantities), (std::vector<uint8_t>{1, 1}));
    EXPECT_EQ(Items(counted.wantedQuantities), std::vector<uint8_t>{9});
}
