#include "Ui/Game/Shared/Agent/GmAgentLabel.h"

#include "../../../../tools/Support/Server.h"
#include "Events/AgentEvents.h"
#include "GameControls/WindowFixture.h"
#include "Text/TextNames.h"

class GmAgentLabelTest : public WindowTest
{
protected:
    GameServer m_server;
};

TEST_F(GmAgentLabelTest, ProfessionsAreShortened)
{
    const struct
    {
        uint32_t primary, secondary;
        int32_t level;
        const char* shown;
    } cases[] = {
        {3, 0, GM_LEVEL_NONE, "Al"}, {3, 0, 7, "Al 7"},         {3, 5, 7, "Al/Or 7"},   {3, 5, GM_LEVEL_NONE, "Al/Or"},
        {0, 0, 7, "Level 7"},        {0, 0, GM_LEVEL_NONE, ""}, {77, 99, 7, "Level 7"},
    };
    Open(GmAgentLabelProc, GM_AGENT_LABEL_NO_NAME, {}, {200, 20});
    for (const auto& [primary, secondary, level, shown] : cases)
    {
        FrSendMessage(m_opened, GmAgentLabelProfessionsMsg{ProfessionId{primary}, ProfessionId{secondary}, level});
        Settle();
        EXPECT_EQ(Read(m_opened), shown) << primary << ", " << secondary << ", " << level;
    }
}

TEST_F(GmAgentLabelTest, AFrozenLabelStaysAsItIs)
{
    constexpr PlayerId ANA{1}, MIRA{2};
    m_server.Enter(InstanceKind::TOWN);
    m_server.Say(In::PlayerJoin{.player = ANA, .agent = AgentId{7}, .name = u"Ana"});
    m_server.Say(In::PlayerJoin{.player = MIRA, .agent = AgentId{8}, .name = u"Mira"});
    Open(GmAgentLabelProc, 0, {}, {200, 20});
    FrSendMessage(m_opened, GmAgentLabelPlayerMsg{ANA});
    Settle();
    EXPECT_EQ(Read(m_opened), "Ana");
    FrSendMessage(m_opened, GmAgentLabelFollowMsg{false});
    FrSendMessage(m_opened, GmAgentLabelNameMsg{{TEXT_STRING, Lit1(u"Somebody")}});
    FrBroadcast(AgentShown{AgentId{7}});
    Settle();
    EXPECT_EQ(Read(m_opened), "Somebody");
    FrSendMessage(m_opened, GmAgentLabelPlayerMsg{MIRA});
    Settle();
    EXPECT_EQ(Read(m_opened), "Mira");
}
