#include "Net/Client/Groups/GameMsg.h"

#include "Messages/CharacterMsg.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/NetRun.h"

namespace
{
class GameMsg : public NetRun
{
protected:
    GameMsg()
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
}

TEST_F(GameMsg, RequestsArriveAsTheyWereMeant)
{
    const auto skill = Sent<32>([] { GameSend(Out::HeroUseSkill{.skill = SkillId(2), .target = AgentId(4)}); });
    EXPECT_EQ(skill.skill, SkillId(2));
    EXPECT_EQ(skill.target, AgentId(4));

    const PathPos position = {1.5f, -2.5f, 7, 9};
    const auto walk = Sent<65>([&] { GameSend(Out::Walk{.place = position, .way = {3, 4}, .directionCode = 5}); });
    EXPECT_EQ(PathPos(walk.place), (PathPos{1.5f, -2.5f, 7, 0}));
    EXPECT_EQ(walk.way.y, 4);

    const auto drawing = Sent<47>([] { GameSend(Out::CompassDraw{.stroke = 1, .cells = {1, {{-1, 2}}}}); });
    ASSERT_EQ(drawing.cells.count, 1u);
    EXPECT_EQ(drawing.cells.items[0], (MsgCell{-1, 2}));

    const std::u16string longName(200, u'x');
    const auto name = Sent<82>([&] { GameSend(Out::AccountNameSet{.kind = 1, .name = longName.c_str()}); });
    EXPECT_EQ(std::u16string(name.name), longName.substr(0, 121));
}
