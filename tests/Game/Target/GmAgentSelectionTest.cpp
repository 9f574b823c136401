#include "Ui/Game/Target/GmAgentSelection.h"

#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Engine/Agent/Agent.h"
#include "Engine/Map/Map.h"
#include "GameControls/GameFixture.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Shared/Agent/GmAgentStatus.h"
#include "Ui/GameControls/UiCtlDlg.h"

namespace
{
constexpr AgentId ANA{7}, MIRA{8};

class GmAgentSelectionTest : public GameWindowTest
{
protected:
    enum : uint32_t     // numbers of children
    {
        STATUS,
        BACK,
        CLEAR
    };

    GmAgentSelectionTest()
    {
        EXPECT_TRUE(MapLoad(u"(null)"));
        AvStartup();
        m_server.Enter(InstanceKind::FIELD);
        Join(PlayerId(1), ANA, u"Ana");
        Join(PlayerId(2), MIRA, u"Mira");
        Open(GmAgentSelectionProc, 0, {}, {300, 60});
    }
    ~GmAgentSelectionTest() override
    {
        FrDestroyChildren(FR_ROOT);
        AgRemoveAllAgents(true);
        AvShutdown();
        MapUnload();
    }

    float Opacity() const { return FrFind(At(STATUS))->alpha; }
};

class Back : public CtlInstance
{
public:
    void See(const UiCtlBackColorMsg& in) { s_color = in.color; }

    static inline uint32_t s_color;
};
constexpr FrRow<Back> BACK_ROWS[] = {FrOn<UiCtlBackColorMsg, &Back::See>};
constinit const FrClass BACK_PROC = {.rows = BACK_ROWS};
}

TEST_F(GmAgentSelectionTest, ShowsTheTargetUntilItIsLetGo)
{
    EXPECT_EQ(Read(m_opened), "");
    EXPECT_FALSE(FrIsVisible(At(CLEAR)));

    AvSelectSetTarget(MIRA);
    Settle();
    EXPECT_EQ(Read(m_opened), "Level 0 | Mira");
    Click(At(CLEAR));
    EXPECT_EQ(AvSelectGetTarget(), AgentId{});
    EXPECT_EQ(Read(m_opened), "");
}

TEST_F(GmAgentSelectionTest, AnotherTargetFadesIn)
{
    AvSelectSetTarget(MIRA);
    EXPECT_EQ(Opacity(), 1);
    AvSelectSetTarget(ANA);
    EXPECT_FLOAT_EQ(Opacity(), 0.6f);
    m_user.Wait(0.3f);
    EXPECT_EQ(Opacity(), 1);
    AvSelectSet(ANA, MIRA);
    EXPECT_EQ(Opacity(), 1) << "only another one was chosen by itself";
}

TEST_F(GmAgentSelectionTest, OnlyTheSameOnesBarFadesToItsNewColor)
{
    constexpr uint32_t HEALTH = 3, OVERLAY = 5;
    const auto isFading = [&]
    {
        AvUpdate(0.05f);
        m_user.Wait(0.05f);
        return FrFind(At(STATUS, HEALTH))->layers[OVERLAY].Count() == 1;
    };
    AvCharSetStateFlags(MIRA, CHAR_POISONED);
    AvUpdate(0.05f);
    AvSelectSetTarget(MIRA);
    m_user.Wait(1);
    AvSelectSetTarget(ANA);
    EXPECT_FALSE(isFading());
    AvCharSetStateFlags(ANA, CHAR_POISONED);
    EXPECT_TRUE(isFading());
}

TEST_F(GmAgentSelectionTest, OffersWhatCanBeDoneWithTheTarget)
{
    constexpr uint32_t ACTIONS = 0, MENU = 0, BUTTON = 0, LIST = 1;
    AvSelectSetTarget(MIRA);
    Settle();
    Click(At(STATUS, ACTIONS, MENU, BUTTON));
    EXPECT_EQ(Read(At(STATUS, ACTIONS, MENU, LIST)), "Follow | Trade | Tell the party");
}

// As shy animals do that strike back.
TEST_F(GmAgentSelectionTest, WhoeverBecomesAnEnemyHasTheColorOfOne)
{
    constexpr uint32_t FOES = 0x666F6573, RED = 0xC03F0000;
    FrHandlerPush(At(BACK), &BACK_PROC);
    AvSelectSetTarget(MIRA);
    const uint32_t before = Back::s_color;
    EXPECT_NE(before, RED);
    for (const uint32_t tag : {FOES, 0u})
    {
        m_server.Say(In::AgentTag{.agent = MIRA, .tag = tag});
        AvUpdate(0.1f);
        Settle();
        EXPECT_EQ(Back::s_color, tag ? RED : before);
    }
}

// Members of a party arrive one after the other.
TEST_F(GmAgentSelectionTest, AMemberWhoComesLaterHasALevelThen)
{
    constexpr PlayerId ODO{3};
    m_server.Say(In::PlayerDefine{.player = ODO, .name = u"Odo"});
    Open(GmAgentStatusProc, GM_AGENT_STATUS_HEALTH | GM_AGENT_STATUS_MEMBER, {}, {300, 22});
    FrSendMessage(m_opened, GmAgentStatusPlayerMsg{ODO});
    Settle();
    EXPECT_EQ(Read(m_opened), "Odo");
    Join(ODO, AgentId{9}, u"Odo");
    Settle();
    EXPECT_EQ(Read(m_opened), "Level 0 | Odo");
}
