#include "Net/Client/Groups/CharMsg.h"

#include "Net/Client/GcApi.h"
#include "Net/Client/Groups/GameMsg.h"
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
                GcRequestGameConnect(1, MapId(2), address, 3, 0, 0);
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

template <typename T = uint32_t>
std::vector<T> Numbers(size_t count)
{
    std::vector<T> numbers(count);
    for (size_t i = 0; i < count; ++i)
        numbers[i] = static_cast<T>(i + 1);
    return numbers;
}
constexpr auto Items = Numbers<ItemId>;

template <typename T, uint32_t MAX>
std::vector<T> All(const MsgArray<T, MAX>& array)
{
    return {array.begin(), array.end()};
}
}

TEST_F(CharMsg, RequestsArriveAsTheyWereMeant)
{
    const auto skill = Sent<32>([] { GameSend(Out::HeroUseSkill{.skill = SkillId(2), .target = AgentId(4)}); });
    EXPECT_EQ(skill.skill, SkillId(2));
    EXPECT_EQ(skill.target, AgentId(4));

    const PathPos position = {1.5f, -2.5f, 7, 9};
    const auto walk = Sent<65>([&] { GameSend(Out::Walk{.place = position, .way = {3, 4}, .directionCode = 5}); });
    EXPECT_EQ(PathPos(walk.place), (PathPos{1.5f, -2.5f, 7, 0}));
    EXPECT_EQ(walk.way.y, 4);

    const auto drawing = Sent<47>([] { CharMsgSend47(1, std::array{MsgCell{-1, 2}}); });
    EXPECT_EQ(All(drawing.cells), std::vector{(MsgCell{-1, 2})});

    const auto service = Sent<56>([] { CharMsgSend56(5, 1000, Numbers(2)); });
    EXPECT_EQ(service.value, 1000u);
    EXPECT_EQ(service.kind, 5u);

    const auto quote = Sent<80>([] { CharMsgSend80(1, true, 2, Items(2), 3, Items(1)); });
    EXPECT_EQ(quote.flag, 1u);
    EXPECT_EQ(quote.wantedValue, 3u);

    const std::u16string longName(200, u'x');
    const auto name = Sent<82>([&] { GameSend(Out::AccountNameSet{.kind = 1, .name = longName.c_str()}); });
    EXPECT_EQ(std::u16string(name.name), longName.substr(0, 121));
}

TEST_F(CharMsg, ListsAreCutOrRefused)
{
    const auto attributes = Sent<16>([] { CharMsgSend16(AgentId(1), Numbers(20), Numbers(20)); });
    EXPECT_EQ(All(attributes.attributes), Numbers(16));
    EXPECT_EQ(All(attributes.ranks), Numbers(16));
    EXPECT_EQ(All(Sent<96>([] { CharMsgSend96(AgentId(1), Numbers<SkillId>(9)); }).skills), Numbers<SkillId>(8));

    CheckRecorder checks;
    Do(
        []
        {
            CharMsgSend47(1, std::vector<MsgCell>(17));
            CharMsgSend56(1, 2, Numbers(5));
            CharMsgSend78(1, 2, Items(17), nullptr, 3, {}, nullptr);
            CharMsgSend80(1, true, 2, {}, 3, Items(17));
        });
    EXPECT_EQ(checks.Take(), 4u);
    Sent<44>([] { GameSend(Out::ActionCancel{}); });     // the next that arrives
}

TEST_F(CharMsg, TradesNameQuantitiesOnlyWhenThereAreSome)
{
    const auto plain = Sent<78>([] { CharMsgSend78(1, 2, Items(2), nullptr, 3, Items(1), nullptr); });
    EXPECT_EQ(All(plain.given), Items(2));
    EXPECT_EQ(plain.gold, 3u);
    EXPECT_EQ(All(plain.wanted), Items(1));

    const uint8_t quantities[] = {9};
    const auto counted = Sent<81>([&] { CharMsgSend78(1, 2, Items(2), nullptr, 3, Items(1), quantities); });
    EXPECT_EQ(All(counted.givenQuantities), (std::vector<uint8_t>{1, 1}));
    EXPECT_EQ(All(counted.wantedQuantities), std::vector<uint8_t>{9});
}
